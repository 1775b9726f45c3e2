#pragma once

#include "host/utility/WString.h"

#include <cstdint>

using HKEY = struct UTxPreferencesRoot*;  // the root under which all preferences lie; there is only one

// What the program asks about the way it runs. The answers come from UTxState.
struct UTxUtil {
  static bool IsVornick();      // the viewer
  static bool IsTessalyX();     // the full application
  static bool IsTessalyView();  // the full application, viewing only
  static bool IsServer();

  static std::int32_t GetDebugNumber(std::int32_t number);
  static void SetDebugNumber(std::int32_t number, std::int32_t value);

  // In MiB. The memory in use is the sum of the first two; a total of 0 is unknown.
  static void GetMemoryStats(std::uint32_t& used, std::uint32_t& reserved, std::uint32_t& total);

  static bool EnvVarExistsAndIsNonzeroInteger(const char* name);

  // Where the preferences of the whole system lie.
  static HKEY GetSystemKey();
  static WString GetSystemPreferencesKeyString();
};

// Reads preferences; made for one read.
class UTxPref_Reg {
 public:
  bool OpenKey(HKEY root, const WString& path, bool readWrite);  // false when there is none
  bool Read(const WString& name, bool& value) const;             // a missing value leaves `value` alone

 private:
  WString m_path;
};
