#pragma once

#include "host/utility/WString.h"

#include <cstdint>

using HINSTANCE = void*;

struct UTx {
  static bool DoesFileExist(const WString& path);  // a file or a folder

  // The module that holds a facility's pictures; handed on, never opened.
  static HINSTANCE GetFacilityHInst(std::int32_t facility);

  // Reports damage that the program can live with, and returns at once.
  static void BugAlertBox(const WString& text, bool severe, const WString& more);
};

struct UTxSharedUtil {
  static constexpr std::int32_t c_shiftKey = 16;
  static bool IsKeyPressed(std::int32_t key);
};

// A path takes "\" and "/" alike.
class UTxPath {
 public:
  explicit UTxPath(const WString& path, std::int32_t documentType = 0);

  static WString FileName(const WString& path);  // the part after the last separator
  WString Extension() const;                     // with its dot; empty without one

 private:
  WString m_path;
};

// The path as this machine's file functions take it.
std::string ToNativePath(const WString& path);

// The text of a numbered message; never empty.
WString UTxLoadMessage(std::uint32_t id);
