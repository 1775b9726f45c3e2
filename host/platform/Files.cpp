#include "host/platform/Files.h"

#include "host/platform/HostState.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

bool GetTempPath(WString& path) {
  constexpr std::size_t c_longest = 259;
  WString folder;
  if (const auto& set = HostState::Get().tempFolder) {
    folder = *set;
  } else {
    std::error_code error;
    folder = FromUtf8(fs::temp_directory_path(error).string());
    if (error) return false;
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
  std::error_code error;
  return !path.empty() && fs::is_directory(ToNativePath(path), error) &&
         fs::remove_all(ToNativePath(path), error) > 0 && !error;
}

bool IsFileSpec(const WString& path) { return !path.empty() && path.find_first_of(u"\\/:") == WString::npos; }

bool HostFile::Create(const WString& path) { return Open(path, "w+b"); }
bool HostFile::Open(const WString& path) { return Open(path, "rb"); }

bool HostFile::Open(const WString& path, const char* mode) {
  m_file.reset();
  std::error_code error;
  if (fs::is_directory(ToNativePath(path), error)) return false;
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
