#include "host/platform/SharedFile.h"

#include "host/platform/Files.h"
#include "host/utility/UTx.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

// Held by one at a time of those who ask for it. It keeps nobody else from the files.
class FolderLock {
 public:
  FolderLock(const WString& file, SharedFile::Patience& patience)
      : m_folder(open((std::filesystem::path(ToNativePath(file)).parent_path() / ".").c_str(),
                      O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    const Clock::time_point end = Clock::now() + patience.left;
    while (flock(m_folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK && Clock::now() < end)
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    patience.left = std::max(std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()), {});
  }
  ~FolderLock() {
    if (m_folder >= 0) close(m_folder);
  }
  FolderLock(const FolderLock&) = delete;
  FolderLock& operator=(const FolderLock&) = delete;

 private:
  int m_folder;
};

}  // namespace

// The stamp comes first: one that is too old makes others look again, but one that is too new would hide a change.
bool SharedFile::Read(std::vector<std::uint8_t>& bytes) {
  const std::uint64_t stamp = FileStamp(m_path);
  if (!ReadWholeFile(m_path, bytes)) return false;
  m_checksum = Checksum(bytes);
  m_stamp = stamp;
  return true;
}

SharedFile::EOutcome SharedFile::Write(std::span<const std::uint8_t> bytes, bool mayReplaceOthers, Patience& patience) {
  const std::uint64_t checksum = Checksum(bytes);
  const FolderLock lock(m_path, patience);
  SharedFile now(m_path);
  std::vector<std::uint8_t> held;
  if (!mayReplaceOthers && now.Read(held) && now.m_checksum != m_checksum && now.m_checksum != checksum)
    return HasChanged;
  if (!ReplaceFile(m_path, bytes)) return Failed;
  m_checksum = checksum;
  m_stamp = FileStamp(m_path);
  return Written;
}
