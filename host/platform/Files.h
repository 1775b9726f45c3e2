#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <span>
#include <vector>

// The folder for files that nobody misses, ending with a separator; false when its path is longer than 259 characters.
// It is this process's alone, and goes with it.
bool GetTempPath(WString& path);

bool CreateFolder(const WString& path);  // with those above it; true also when it is there already
bool DeleteFolder(const WString& path);  // with its contents, asking nothing; false for an empty path and for a link
bool DeleteFile(const WString& path);

// A new folder among the temporary files, which goes with all that is in it. Throws std::runtime_error without room.
struct ScratchFolder {
  ScratchFolder();
  ~ScratchFolder() { DeleteFolder(path); }
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;

  WString path;  // ends with a separator
};

// Another number whenever the file is written anew, made of its time and size; it is not opened. 0: there is none.
std::uint64_t FileStamp(const WString& path);

// Tells whether bytes are the same, on any machine.
[[gnu::abi_tag("kwtg")]] std::uint64_t Checksum(std::span<const std::uint8_t> bytes);

// True for a bare file name, without a folder or drive.
bool IsFileSpec(const WString& path);

// An open file; closes itself. While closed all operations answer false or 0.
class HostFile {
 public:
  bool CreateNew(const WString& path);  // for reading and writing; false when anything has that name, a link too
  bool Open(const WString& path);       // for reading
  bool Close();                         // false when something could not be written

  std::uint32_t Read(void* bytes, std::uint32_t size);  // how many came; 0 at the end
  std::uint32_t Write(const void* bytes, std::uint32_t size);
  bool Seek(std::uint64_t position);

  // Of a file opened for reading. They leave the position alone, so several threads may call them at once.
  std::uint64_t Size() const;
  std::uint32_t ReadAt(std::uint64_t position, void* bytes, std::uint32_t size) const;

 private:
  friend bool ReplaceFile(const WString& path, const std::function<bool(HostFile&)>& write);

  struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  bool Open(const WString& path, int flags);

  std::unique_ptr<std::FILE, Closer> m_file;
};

// Writes a file whole or not at all: beside its place first, and it takes the name only when all is on the disk. What
// had the name stays as it was when anything fails; errno then tells the reason. `write` leaves the file open, and may
// answer false or throw. False for a link, and for whatever else is no plain file that may be written. Whoever may open
// the old file may open the new one, and nobody else.
bool ReplaceFile(const WString& path, const std::function<bool(HostFile&)>& write);
bool ReplaceFile(const WString& path, std::span<const std::uint8_t> bytes);

bool ReadWholeFile(const WString& path, std::vector<std::uint8_t>& bytes);  // false, with nothing changed, on failure
