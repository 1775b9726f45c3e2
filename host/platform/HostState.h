#pragma once

#include "host/platform/CWnd.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

// What this machine answers. Everything works without being set; Get() = {} restores the defaults.
struct HostState {
  static HostState& Get();

  std::optional<std::uint32_t> tickCount;  // the real one when not set
  std::optional<WString> tempFolder;       // the system's when not set
  std::vector<std::unique_ptr<CFrameWnd>> windows;
  std::int32_t waitCursors = 0;     // how many are on now
  bool failDeviceContexts = false;  // CreateCompatibleDC answers null
  bool failBitmaps = false;         // CreateDIBSection answers null
  bool refuseModules = false;       // AfxInitExtensionModule answers 0
};
