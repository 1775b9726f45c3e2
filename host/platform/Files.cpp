#include "host/platform/Files.h"

#include "host/platform/HostState.h"
#include "host/utility/UTx.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <mutex>

namespace fs = std::filesystem;

namespace {

// A folder among the system's temporary files that nobody else can enter.
class PrivateFolder {
 public:
  ~PrivateFolder() {
    std::error_code error;
    if (m_owner == getpid()) fs::remove_all(m_path, error);
  }

  // Made at the first call of each process; empty when that fails.
  std::string Path() {
    const std::lock_guard lock(m_mutex);
    if (m_owner == getpid()) return m_path;
    std::error_code error;
    m_path = (fs::temp_directory_path(error) / "kwtg-XXXXXX").string();
    if (error || !mkdtemp(m_path.data())) return {};
    m_owner = getpid();
    return m_path;
  }

 private:
  std::mutex m_mutex;
  std::string m_path;
  pid_t m_owner = 0;
};

}  // namespace

bool GetTempPath(WString& path) {
  constexpr std::size_t c_longest = 259;
  WString folder;
  if (const auto& set = HostState::Get().tempFolder) {
    folder = *set;
  } else {
    static PrivateFolder own;
    folder = FromUtf8(own.Path());
    if (folder.empty()) return false;
  }
  if (folder.empty() || (folder.back() != u'/' && folder.back() != u'\\')) folder += u'/';
  if (folder.size() > c_longest) return false;
  path = folder;
  return true;
}

bool CreateFolder(const WString& path) {
  std::error_code error;
  fs::create_directories(ToNativePath(path), error);
  return fs::is_directory(ToNativePath(path), error);
}

bool DeleteFolder(const WString& path) {
  std::string folder = ToNativePath(path);
  folder.erase(folder.find_last_not_of('/') + 1);  // with a separator at its end, the name of a link means its target
  std::error_code error;
  return !folder.empty() && fs::is_directory(fs::symlink_status(folder, error)) && fs::remove_all(folder, error) > 0 &&
         !error;
}

bool DeleteFile(const WString& path) { return unlink(ToNativePath(path).c_str()) == 0; }

bool IsFileSpec(const WString& path) { return !path.empty() && path.find_first_of(u"\\/:") == WString::npos; }

bool HostFile::Create(const WString& path) { return Open(path, "w+b"); }
bool HostFile::CreateNew(const WString& path) { return Open(path, "w+bx"); }
bool HostFile::Open(const WString& path) { return Open(path, "rb"); }

bool HostFile::Open(const WString& path, const char* mode) {
  m_file.reset();
  std::error_code error;
  const fs::file_status status = fs::status(ToNativePath(path), error);
  if (fs::is_directory(status) || fs::is_fifo(status)) return false;  // opening a pipe would wait for its other end
  m_file.reset(std::fopen(ToNativePath(path).c_str(), mode));
  return m_file != nullptr;
}

bool HostFile::Close() { return m_file && std::fclose(m_file.release()) == 0; }

std::uint32_t HostFile::Read(void* bytes, std::uint32_t size) {
  return m_file ? static_cast<std::uint32_t>(std::fread(bytes, 1, size, m_file.get())) : 0;
}

std::uint32_t HostFile::Write(const void* bytes, std::uint32_t size) {
  return m_file ? static_cast<std::uint32_t>(std::fwrite(bytes, 1, size, m_file.get())) : 0;
}

bool HostFile::Seek(std::uint64_t position) {
  return m_file && position <= INT64_MAX && fseeko(m_file.get(), static_cast<off_t>(position), SEEK_SET) == 0;
}

std::uint64_t HostFile::Size() const {
  struct stat status;
  return m_file && fstat(fileno(m_file.get()), &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
}

std::uint32_t HostFile::ReadAt(std::uint64_t position, void* bytes, std::uint32_t size) const {
  std::uint32_t done = 0;
  while (m_file && done < size && position <= INT64_MAX - std::uint64_t{size}) {
    const ssize_t count =
        pread(fileno(m_file.get()), static_cast<char*>(bytes) + done, size - done, static_cast<off_t>(position + done));
    if (count <= 0) break;
    done += static_cast<std::uint32_t>(count);
  }
  return done;
}
