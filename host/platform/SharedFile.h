#pragma once

#include "host/utility/WString.h"

#include <chrono>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// What is known here of a file that others may write too: what it held when it was last read or written here.
class SharedFile {
 public:
  explicit SharedFile(const WString& path) : m_path(path) {}

  bool Read(std::vector<std::uint8_t>& bytes);  // false, with nothing changed, on failure

  // Those who write by this class in one folder do so in turn. A command waits for others only so long in all, and then
  // goes on regardless: a backup may lock the folder for hours.
  struct Patience {
    std::chrono::milliseconds left{2000};
  };

  // HasChanged: it holds by now what somebody else has written since it was read here, and that is to stay.
  enum EOutcome { Written, HasChanged, Failed };
  EOutcome Write(std::span<const std::uint8_t> bytes, bool mayReplaceOthers, Patience& patience);

  std::optional<std::uint64_t> HeldChecksum() const { return m_checksum; }  // none: neither read nor written yet
  std::uint64_t Stamp() const { return m_stamp; }                           // of the file that held this; see FileStamp

 private:
  WString m_path;
  std::optional<std::uint64_t> m_checksum;
  std::uint64_t m_stamp = 0;
};
