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
  m_held = Checksum(bytes);
  m_stamp = stamp;
  return true;
}

// The time and the size of a file may be the same after somebody else has saved it, so what it holds decides.
std::optional<SharedFile::EOutcome> SharedFile::OutcomeWithoutWriting(std::uint64_t stored,
                                                                      const MayReplace& mayReplace) {
  SharedFile now(m_path);
  std::vector<std::uint8_t> bytes;
  if (!now.Read(bytes)) return {};
  const bool isEdited = IsEdited(stored), isOthers = now.m_held != m_held;
  // Others may have made the same edit, or copied the file back.
  if (now.m_held == stored || (!isEdited && !isOthers)) {
    m_held = now.m_held;
    m_stamp = now.m_stamp;
    m_unedited = stored;
    return Unchanged;
  }
  if (!isOthers || (mayReplace && mayReplace(bytes, isEdited))) return {};
  return isEdited ? HasChanged : LeftToOthers;
}

SharedFile::EOutcome SharedFile::Write(std::span<const std::uint8_t> bytes, std::uint64_t stored,
                                       const MayReplace& mayReplace, Patience& patience) {
  const FolderLock lock(m_path, patience);
  const std::optional<EOutcome> known = OutcomeWithoutWriting(stored, mayReplace);  // others may have been quicker
  if (known) return *known;
  if (!ReplaceFile(m_path, bytes)) return Failed;
  m_held = m_unedited = Checksum(bytes);
  m_stamp = FileStamp(m_path);
  return Written;
}
