#include "host/utility/UTxUtil.h"

#include "host/utility/UTxState.h"

#include <cstdlib>

UTxState& UTxState::Get() {
  static auto* state = new UTxState;  // outlives every static that asks it
  return *state;
}

bool UTxUtil::IsVornick() { return UTxState::Get().viewer; }
bool UTxUtil::IsTessalyX() { return UTxState::Get().fullApplication; }
bool UTxUtil::IsTessalyView() { return UTxState::Get().viewMode; }
bool UTxUtil::IsServer() { return UTxState::Get().server; }

std::int32_t UTxUtil::GetDebugNumber(std::int32_t number) {
  const auto& numbers = UTxState::Get().debugNumbers;
  const auto found = numbers.find(number);
  return found == numbers.end() ? 0 : found->second;
}

void UTxUtil::SetDebugNumber(std::int32_t number, std::int32_t value) { UTxState::Get().debugNumbers[number] = value; }

void UTxUtil::GetMemoryStats(std::uint32_t& used, std::uint32_t& reserved, std::uint32_t& total) {
  const UTxState& state = UTxState::Get();
  used = state.memoryUsed;
  reserved = state.memoryReserved;
  total = state.memoryTotal;
}

bool UTxUtil::EnvVarExistsAndIsNonzeroInteger(const char* name) {
  const auto& environment = UTxState::Get().environment;
  const auto found = environment.find(name);
  return found != environment.end() && std::strtol(found->second.c_str(), nullptr, 10) != 0;
}

HKEY UTxUtil::GetSystemKey() { return nullptr; }
WString UTxUtil::GetSystemPreferencesKeyString() { return u"System\\Preferences"; }

bool UTxPref_Reg::OpenKey(HKEY, const WString& path, bool) {
  m_path = path;
  return UTxState::Get().preferences.contains(path);
}

bool UTxPref_Reg::Read(const WString& name, bool& value) const {
  const auto& preferences = UTxState::Get().preferences;
  const auto key = preferences.find(m_path);
  if (key == preferences.end()) return false;
  const auto found = key->second.find(name);
  if (found == key->second.end()) return false;
  value = found->second;
  return true;
}
