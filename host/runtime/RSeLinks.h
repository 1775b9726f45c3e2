#pragma once

#include "host/utility/Held.h"

#include <cstdint>
#include <vector>

class RSeMetaType;

// Whether walks, such as drawing, picking, dumping and deleting, go on through a stored reference.
enum class RSeFollow : std::uint8_t {
  Never,  // it looks up or sideways
  Always,
  ExceptToItself,  // the class drops a reference to the object itself when it fixes its pointers
};

// What leads from one object of a document to another, by their stored indices: whatever an object owns or shares, and
// the references that walks follow. Saving and restoring gather the same links and ask the same of them.
class RSeLinks {
 public:
  // Walks go down by recursion.
  static constexpr std::uint32_t c_deepest = 1000;
  // How many objects of one family (nodes, items, outlines) a walk may meet, each as often as it is reached: room for
  // a million occurrences of a few nodes each. Large documents get more, for each link that they store. Families
  // multiply, as when nodes show lists: such a walk may be as long as going through the whole document that many times.
  static constexpr std::uint64_t c_budget = 1 << 23;
  static constexpr std::uint64_t c_budgetPerLink = 16;

  void SetHolder(std::uint32_t index) { m_holder = index; }  // from which the next links lead
  std::uint32_t Holder() const { return m_holder; }
  void AddHeld(std::uint32_t index) {
    if (index) m_links.push_back({m_holder, index});
  }
  // A link only while the answer of `Following` lives.
  void AddReferred(std::uint32_t index) {
    if (m_follow == RSeFollow::Always || (m_follow == RSeFollow::ExceptToItself && index != m_holder)) AddHeld(index);
  }

  // While the answer lives, the references that are saved or fixed are ones that walks follow. A field says
  // `Followed()`; steps that are written by hand call this, in `Save` and in `FixPtrs`.
  [[nodiscard]] auto Following(RSeFollow follow = RSeFollow::Always) {
    return Held(m_follow, follow == RSeFollow::Never ? m_follow : follow);
  }

  struct Findings {
    const char* flaw = nullptr;         // a circle, a chain that is too long, a walk beyond the budget; or null
    const RSeMetaType* type = nullptr;  // of an object that the flaw concerns
    std::uint64_t repeats = 0;          // the longest walk through all families, in multiples of all that is stored
  };
  // `classes` has each object's by its index, and null where there is no object. Takes time in proportion to objects
  // and links.
  Findings Examine(const std::vector<const RSeMetaType*>& classes) const;

 private:
  struct Link {
    std::uint32_t from, to;
  };

  std::vector<Link> m_links;
  std::uint32_t m_holder = 0;
  RSeFollow m_follow = RSeFollow::Never;
};
