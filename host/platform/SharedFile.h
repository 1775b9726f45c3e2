#pragma once

#include "host/utility/WString.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

// The file of a document that others may save too. Known here are what it held when it was last read or written here,
// and what the document is stored as while nobody edits it here.
class SharedFile {
 public:
  explicit SharedFile(const WString& path) : m_path(path) {}

  bool Read(std::vector<std::uint8_t>& bytes);                     // false, with nothing changed, on failure
  void SetUnedited(std::uint64_t stored) { m_unedited = stored; }  // a checksum; none: it counts as edited

  // Those who write by this class in one folder do so in turn. A command waits for others only so long in all, and then
  // goes on regardless: a backup may lock the folder for hours.
  struct Patience {
    std::chrono::milliseconds left{2000};
  };

  // Whether what others have saved since it was read here may go. Null: never.
  using MayReplace = std::function<bool(std::span<const std::uint8_t> others, bool isEdited)>;

  enum EOutcome {
    Written,
    Unchanged,     // there was nothing to write
    LeftToOthers,  // who have saved it; it was not edited here
    HasChanged,    // as before, but it was edited here too
    Failed
  };

  // `stored` is a checksum of what the document is stored as now. `make` answers what to write, and is asked only if it
  // comes to that. Hooks that hear of either may save the document too.
  template <class Make>
  EOutcome Save(std::uint64_t stored, Make make, const MayReplace& mayReplace, Patience& patience) {
    if (const std::optional<EOutcome> known = OutcomeWithoutWriting(stored, mayReplace)) return *known;
    const std::uint64_t before = m_stamp;
    const auto& bytes = make();
    if (m_stamp != before) return Unchanged;  // a hook has saved it, perhaps with later edits than these bytes have
    return Write(bytes, stored, mayReplace, patience);
  }

  std::uint64_t Stamp() const { return m_stamp; }  // of the file that held this; see FileStamp
  bool IsEdited(std::uint64_t stored) const { return stored != m_unedited; }  // since it was last read or saved here

 private:
  std::optional<EOutcome> OutcomeWithoutWriting(std::uint64_t stored, const MayReplace& mayReplace);
  EOutcome Write(std::span<const std::uint8_t> bytes, std::uint64_t stored, const MayReplace& mayReplace,
                 Patience& patience);

  WString m_path;
  std::optional<std::uint64_t> m_held, m_unedited;  // checksums; none: neither read nor written yet
  std::uint64_t m_stamp = 0;
};
