#pragma once

#include <string>
#include <utility>

// For doubles and hooks that note what they are told.
struct CallLog {
  std::string calls;
  void Note(const std::string& call) { calls += (calls.empty() ? "" : " ") + call; }
  std::string Take() { return std::exchange(calls, {}); }
};
