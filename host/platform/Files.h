#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <cstdio>
#include <memory>

// The folder for files that nobody misses, ending with a separator; false when its path is longer than 259 characters.
// It is this process's alone, and goes with it.
bool GetTempPath(WString& path);

bool CreateFolder(const WString& path);  // with those above it; true also when it is there already
bool DeleteFolder(const WString& path);  // with its contents, asking nothing; false for an empty path and for a link
bool DeleteFile(const WString& path);

// True for a bare file name, without a folder or drive.
bool IsFileSpec(const WString& path);

// An open file; closes itself. While closed all operations answer false or 0.
class HostFile {
 public:
  bool Create(const WString& path);     // for reading and writing; what was in the file is gone
  bool CreateNew(const WString& path);  // the same, but false when anything has that name, a link too
  bool Open(const WString& path);       // for reading
  bool Close();                         // false when something could not be written

  std::uint32_t Read(void* bytes, std::uint32_t size);  // how many came; 0 at the end
  std::uint32_t Write(const void* bytes, std::uint32_t size);
  bool Seek(std::uint64_t position);

  // Of a file opened for reading. They leave the position alone, so several threads may call them at once.
  std::uint64_t Size() const;
  std::uint32_t ReadAt(std::uint64_t position, void* bytes, std::uint32_t size) const;

 private:
  struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  bool Open(const WString& path, const char* mode);

  std::unique_ptr<std::FILE, Closer> m_file;
};
