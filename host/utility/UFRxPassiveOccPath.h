#pragma once

#include "host/utility/WString.h"

#include <compare>
#include <cstdint>
#include <utility>
#include <vector>

// The way from a root assembly down to an occurrence, as the ids of the instances on it.
class UFRxPassiveOccPath {
 public:
  UFRxPassiveOccPath() = default;
  explicit UFRxPassiveOccPath(std::vector<std::uint32_t> ids) : m_ids(std::move(ids)) {}

  // Every run of digits in the key is an id, everything else separates, so keys of parts of an occurrence can be read
  // too. The flag changes nothing: keys have one form only.
  explicit UFRxPassiveOccPath(const WString& key, bool normalise = false);

  // Decimal ids joined by ":"; "0" is the root.
  WString MakePassiveKey() const;

  void PushFront(const UFRxPassiveOccPath& path);
  void PushBack(std::uint32_t id) { m_ids.push_back(id); }
  void PushBack(const UFRxPassiveOccPath& path);
  void PopBack() {
    if (!m_ids.empty()) m_ids.pop_back();
  }
  std::uint32_t Back() const { return m_ids.empty() ? 0 : m_ids.back(); }
  const std::vector<std::uint32_t>& InstanceIds() const { return m_ids; }

  // Negative, zero or positive; a path comes before those that continue it.
  std::int32_t compare(const UFRxPassiveOccPath& path) const;
  bool operator==(const UFRxPassiveOccPath&) const = default;
  auto operator<=>(const UFRxPassiveOccPath&) const = default;

  // The path followed from a representation on: what its Resolve answers.
  template <class Rep, class... A>
  auto ActiveOccPath(Rep* rep, A&&... a) const {
    return rep->Resolve(*this, a...);
  }

 private:
  std::vector<std::uint32_t> m_ids;
};

// The path that goes on with an id, or with another path.
inline UFRxPassiveOccPath Below(UFRxPassiveOccPath path, const auto& idOrPath) {
  path.PushBack(idOrPath);
  return path;
}

// The same path as the model keeps it.
class RDxPassiveOccPath : public UFRxPassiveOccPath {
 public:
  using UFRxPassiveOccPath::UFRxPassiveOccPath;
  explicit RDxPassiveOccPath(const UFRxPassiveOccPath& path) : UFRxPassiveOccPath(path) {}

  // How many ids there is room for; files hold this number.
  std::uint32_t Capacity() const;
};

// What is left of a path while the nodes on it are looked for. The instance that matches advances it.
struct PassiveOccConstRange {
  const std::uint32_t* current = nullptr;
  const std::uint32_t* end = nullptr;
  bool withComponent = false;  // the last occurrence's component node belongs to the result too
};
