/*
 * Works with files and folders through POSIX calls and the C++ filesystem library, after
 * ToNativePath has turned each WString path into a native one. HostFile wraps a C stream; reading,
 * writing and seeking answer 0 or false while none is open. ReplaceFile fills a Draft beside the
 * target and gives it the target's name only once its bytes are flushed, so that a failure before
 * then leaves the old file as it was. Temporary folders lie where HostState says, or else in a
 * folder private to the process.
 */
#include "host/platform/Files.h"

#include "host/platform/FileRights.h"
#include "host/platform/HostState.h"
#include "host/utility/UTx.h"
#include "host/utility/UTxGUID.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <stdexcept>

#include <algorithm>
#include <atomic>
#include <bit>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <mutex>

namespace fs = std::filesystem;

namespace {

// A folder among the system's temporary files that nobody else can enter.
class PrivateFolder {
 public:
  ~PrivateFolder() {
    std::error_code error;
    // A forked child inherits this object but not the process number, so its exit leaves the
    // parent's folder alone.
    if (m_owner == getpid()) fs::remove_all(m_path, error);
  }

  // Made at the first call of each process; empty when that fails.
  std::string Path() {
    const std::lock_guard lock(m_mutex);
    // In a forked child the numbers differ, so it goes on to make a folder of its own.
    if (m_owner == getpid()) return m_path;
    std::error_code error;
    m_path = (fs::temp_directory_path(error) / "kwtg-XXXXXX").string();
    // The error is tested first: without a temporary directory the path would be relative, and
    // mkdtemp would make the folder in the current one.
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
  // The limit counts the separator added above. `path` is not touched on failure.
  if (folder.size() > c_longest) return false;
  path = folder;
  return true;
}

bool CreateFolder(const WString& path) {
  std::error_code error;
  fs::create_directories(ToNativePath(path), error);
  // create_directories also answers false for a folder that was there before, so what counts is
  // whether there is one now.
  return fs::is_directory(ToNativePath(path), error);
}

bool DeleteFolder(const WString& path) {
  fs::path folder = ToNativePath(path);
  // With a separator or a dot after it, the name of a link means its target.
  while (folder.has_relative_path() && (folder.filename().empty() || folder.filename() == "."))
    folder = folder.parent_path();
  std::error_code error;
  // A root has no relative path and is refused. symlink_status does not follow links, so a link to
  // a folder is refused too and its target keeps its contents.
  return folder.has_relative_path() && fs::is_directory(fs::symlink_status(folder, error)) &&
         fs::remove_all(folder, error) > 0 && !error;
}

bool DeleteFile(const WString& path) { return unlink(ToNativePath(path).c_str()) == 0; }

ScratchFolder::ScratchFolder() {
  if (!GetTempPath(path) || !CreateFolder(path += UTxGUID::New().ToText() + u"/"))
    throw std::runtime_error("there is no folder for temporary files");
}

std::uint64_t FileStamp(const WString& path) {
  struct stat file;
  if (stat(ToNativePath(path).c_str(), &file) != 0) return 0;
  const auto time = static_cast<std::uint64_t>(file.st_mtim.tv_sec) * 1'000'000'000 +
                    static_cast<std::uint64_t>(file.st_mtim.tv_nsec);
  // The top bit is set so that no stamp of an existing file can be 0, the answer when stat fails.
  // The multiplication wraps around, which is well defined for unsigned numbers.
  return (time * 0x9e3779b97f4a7c15 + static_cast<std::uint64_t>(file.st_size)) | std::uint64_t{1} << 63;
}

// Each step can be undone, so no change within one word leaves the sum as it was.
std::uint64_t Checksum(std::span<const std::uint8_t> bytes) {
  // Starting with the length tells apart what the zero padding of the last word would make equal:
  // the bytes {1} and {1, 0} give the same word, but start from 1 and 2.
  std::uint64_t sum = bytes.size();
  for (std::size_t i = 0; i < bytes.size(); i += 8) {
    std::uint64_t word = 0;
    if (i + 8 <= bytes.size()) std::memcpy(&word, &bytes[i], 8);
    else std::memcpy(&word, &bytes[i], bytes.size() - i);
    // The factor is odd and so has an inverse modulo 2^64; exclusive or and rotation can be undone
    // as well.
    sum = std::rotl((sum ^ word) * 0x9E3779B97F4A7C15, 29);
  }
  return sum;
}

bool IsFileSpec(const WString& path) { return !path.empty() && path.find_first_of(u"\\/:") == WString::npos; }

bool HostFile::CreateNew(const WString& path) { return Open(path, O_RDWR | O_CREAT | O_EXCL); }
bool HostFile::Open(const WString& path) { return Open(path, O_RDONLY); }

bool HostFile::Open(const WString& path, int flags) {
  m_file.reset();
  std::error_code error;
  const fs::file_status status = fs::status(ToNativePath(path), error);
  if (fs::is_directory(status) || fs::is_fifo(status)) return false;  // opening a pipe would wait for its other end
  const int descriptor = open(ToNativePath(path).c_str(), flags | O_CLOEXEC, 0666);
  if (descriptor < 0) return false;
  // fdopen does not truncate, whatever its mode says; the file is empty because O_EXCL let only a
  // new one through.
  m_file.reset(fdopen(descriptor, flags == O_RDONLY ? "rb" : "w+b"));
  // When fdopen fails, no stream has taken over the descriptor, so it must be closed here.
  if (!m_file) close(descriptor);
  return m_file != nullptr;
}

// The stream is released first because fclose ends it even when it fails. The result matters:
// fclose writes out what is still buffered.
bool HostFile::Close() { return m_file && std::fclose(m_file.release()) == 0; }

std::uint32_t HostFile::Read(void* bytes, std::uint32_t size) {
  return m_file ? static_cast<std::uint32_t>(std::fread(bytes, 1, size, m_file.get())) : 0;
}

std::uint32_t HostFile::Write(const void* bytes, std::uint32_t size) {
  return m_file ? static_cast<std::uint32_t>(std::fwrite(bytes, 1, size, m_file.get())) : 0;
}

bool HostFile::Seek(std::uint64_t position) {
  // off_t is signed, so a larger position would turn negative.
  return m_file && position <= INT64_MAX && fseeko(m_file.get(), static_cast<off_t>(position), SEEK_SET) == 0;
}

std::uint64_t HostFile::Size() const {
  struct stat status;
  // Bytes still in the stream's buffer are not counted.
  return m_file && fstat(fileno(m_file.get()), &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
}

std::uint32_t HostFile::ReadAt(std::uint64_t position, void* bytes, std::uint32_t size) const {
  std::uint32_t done = 0;
  // pread may deliver less than asked, so this goes on until all is there, the file ends or an
  // error comes. It leaves the stream's own position alone. The limit keeps position + done within
  // off_t.
  while (m_file && done < size && position <= INT64_MAX - std::uint64_t{size}) {
    const ssize_t count =
        pread(fileno(m_file.get()), static_cast<char*>(bytes) + done, size - done, static_cast<off_t>(position + done));
    if (count <= 0) break;
    done += static_cast<std::uint32_t>(count);
  }
  return done;
}

// --- Whole files -----------------------------------------------------------------------------------------------------

namespace {

// Sizes in HostFile are 32 bits wide, so larger contents go in pieces of 1 GiB.
constexpr std::size_t c_largestTransfer = 1u << 30;

// A new file in the folder of another. It goes again unless it is given that one's name.
class Draft {
 public:
  ~Draft() {
    // Deleting may change errno, and the caller of ReplaceFile should still find why it failed.
    const int reason = errno;
    if (!m_path.empty()) DeleteFile(m_path);
    errno = reason;
  }

  bool Create(HostFile& file, const fs::path& beside) {
    static std::atomic<std::uint32_t> drafts = 0;
    do {
      const std::string name = ".draft-" + std::to_string(getpid()) + "-" + std::to_string(++drafts);
      WString path = FromUtf8((beside.parent_path() / name).string());
      // Open can refuse without setting errno; an old EEXIST would then keep the loop going. A
      // name that is really taken leads to the next number.
      errno = 0;
      if (file.CreateNew(path)) m_path = std::move(path);
    } while (m_path.empty() && errno == EEXIST);
    return !m_path.empty();
  }

  bool Rename(const std::string& name) {
    if (std::rename(ToNativePath(m_path).c_str(), name.c_str()) != 0) return false;
    // An empty path tells the destructor that there is nothing left to delete.
    m_path.clear();
    return true;
  }

 private:
  WString m_path;
};

// Without this a power cut may take a file's new name back. Some file systems cannot do it, and some folders may only
// be written; then it is too late to fail for that.
void FlushFolder(const fs::path& folder) {
  const int descriptor = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0) return;
  fsync(descriptor);
  close(descriptor);
}

}  // namespace

bool ReplaceFile(const WString& path, const std::function<bool(HostFile&)>& write) {
  const std::string name = ToNativePath(path);
  struct stat old;
  // lstat looks at a link itself, so a link is refused below instead of being replaced by a
  // regular file.
  const bool exists = lstat(name.c_str(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) {
    errno = S_ISDIR(old.st_mode) ? EISDIR : EPERM;
    return false;
  }
  // Renaming needs rights to the folder only, so without this test a write-protected file would be
  // replaced.
  if (exists && access(name.c_str(), W_OK) != 0) return false;

  // Declared before `file`, so on failure the stream is closed before the draft is deleted.
  Draft draft;
  HostFile file;
  if (!draft.Create(file, name)) return false;
  // The rights are set while the draft is still empty, before any contents could be read under
  // wrong ones.
  if (exists) TakeRights(fileno(file.m_file.get()), name, old);
  // The callback may have closed the file, and then there is no stream left to flush.
  if (!write(file) || !file.m_file) return false;
  std::FILE* written = file.m_file.get();
  // The order matters: fflush hands the buffer to the system, fsync sends it to the disk, and only
  // then may the draft take the name. Renamed earlier, it could be incomplete after a power cut.
  if (std::fflush(written) != 0 || std::ferror(written) || fsync(fileno(written)) != 0 || !file.Close() ||
      !draft.Rename(name))
    return false;
  FlushFolder(fs::path(name).parent_path());
  return true;
}

bool ReplaceFile(const WString& path, std::span<const std::uint8_t> bytes) {
  return ReplaceFile(path, [&](HostFile& file) {
    // With no bytes the loop does not run, and the result is an empty file.
    for (std::size_t done = 0; done < bytes.size(); done += c_largestTransfer) {
      const auto size = static_cast<std::uint32_t>(std::min(bytes.size() - done, c_largestTransfer));
      if (file.Write(bytes.data() + done, size) != size) return false;
    }
    return true;
  });
}

bool ReadWholeFile(const WString& path, std::vector<std::uint8_t>& bytes) {
  HostFile file;
  if (!file.Open(path)) return false;
  std::vector<std::uint8_t> read(file.Size());
  for (std::size_t done = 0; done < read.size(); done += c_largestTransfer) {
    const auto size = static_cast<std::uint32_t>(std::min(read.size() - done, c_largestTransfer));
    // A file that has become shorter since Size was asked fails here, and `bytes` keeps its old
    // contents.
    if (file.ReadAt(done, read.data() + done, size) != size) return false;
  }
  bytes = std::move(read);
  return true;
}
