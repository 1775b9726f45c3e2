#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <map>
#include <set>
#include <vector>

// All that the machine or the user decides. Nothing asks the machine itself, so the program behaves alike everywhere;
// Get() = {} restores the defaults.
struct UTxState {
  static UTxState& Get();

  // How the program runs.
  bool viewer = false;
  bool fullApplication = false;
  bool viewMode = false;
  bool server = false;

  std::map<std::int32_t, std::int32_t> debugNumbers;  // 0 where missing
  std::uint32_t memoryUsed = 0, memoryReserved = 0;   // MiB
  std::uint32_t memoryTotal = 0;                      // MiB; 0 is unknown, which sets no limit
  std::map<std::string, std::string> environment;
  std::map<WString, std::map<WString, bool>> preferences;  // values by name, by the path of their key
  std::set<std::int32_t> pressedKeys;
  std::vector<WString> bugAlerts;  // shown since the start
};
