#pragma once

#include "host/scene/nodes/TGxAttributeStack.h"

#include <cstdint>
#include <limits>
#include <vector>

// The attributes that hold at the end of a path, while the path grows and shrinks. Part of a scene context.
//
// An attribute for one occurrence waits aside until the path gets there, so it costs the other occurrences nothing. It
// then takes the place in the order that its node and that node's stack give it.
class TGxAttributesInForce {
 public:
  void SetLightWeight(bool is) { m_isLightWeight = is; }  // for what is pushed from now on; see SkipInLWG

  // The path has grown by a node with these attributes, which may be null; or it is about to lose its last node.
  void Push(const TGxScenePath& path, const TGxAttributeStack* own);
  void Pop();
  std::uint32_t Depth() const { return static_cast<std::uint32_t>(m_levels.size() - 1); }

  // Outermost first; null while there are none. Those that are always relevant count here wherever they may be for.
  SmartPtr<TGxAttributeStack> Stack() const;

  // The highest priority wins, and the last among equals. Null without any.
  TGxAttribute* Find(const std::type_info& type) const;
  TGxAttribute* Find(bool (*matches)(const TGxAttribute&)) const;

  // What hides a node hides all below it, but for an occurrence that an attribute from above shows or leaves out.
  bool IsHidden() const { return HiddenSince() != 0; }
  bool HidesAllBelow() const;

  // The priority that a child needs to hide itself and all below it; and whether one with these attributes would, were
  // it pushed. False: not known.
  std::int64_t PriorityToHide() const;
  static bool WouldHide(const TGxAttributeStack* own, std::int64_t priorityToHide);

  std::uint64_t DrawingKey() const;  // equal where all DrawingKeys of the attributes are

 private:
  static constexpr std::int32_t c_lowest = std::numeric_limits<std::int32_t>::min();
  static constexpr std::int32_t c_highest = std::numeric_limits<std::int32_t>::max();

  struct Entry {
    enum EUse : std::uint8_t { Excepted, OnlyListed, FromItsNode, FromItsPath, OnlyAtItsPath };

    SmartPtr<TGxAttribute> attribute;
    const std::type_info* type;
    std::uint32_t owner, index;  // its place in the order: the depth of its node, and its number there
    std::uint32_t depth;         // at which it came
    EUse use;
    bool isVisibility;
  };

  // An entry that comes when the path ends like this one.
  struct Waiting {
    Entry entry;
    const TGxScenePath* occurrence;  // the attribute's; null: the exception
    TGxScenePath exception;
    std::uint64_t lastNode;
    std::uint32_t next;  // in its bucket, from 1

    const TGxScenePath& Path() const { return occurrence ? *occurrence : exception; }
  };

  struct Level {
    std::uint32_t waiting = 0;              // how many there were before
    std::uint32_t hiddenAboveSince = 0;     // the depth of the node above that hides this one; 0: none
    std::int32_t strongestShow = c_lowest;  // the highest priority that a waiting entry may win against
    bool hasEntries = false;
  };

  void Take(const TGxScenePath& path, const SmartPtr<TGxAttribute>& attribute, std::uint32_t index);
  void Expect(const TGxScenePath& path, Waiting waiting);
  void Link(std::uint32_t waiting);
  void TakeArrivals(const TGxScenePath& path);
  void Enter(Entry entry);
  std::uint32_t& BucketOf(std::uint64_t node);
  template <class F>
  void ForEachInForce(F f) const;
  template <class Matches>
  const Entry* Winner(Matches matches) const;
  const Entry* Visibility() const;
  std::uint32_t HiddenSince() const;

  std::vector<Level> m_levels{1};  // the first stands for the empty path
  std::vector<Entry> m_entries;    // in their order; an exception before what it excepts
  std::vector<Waiting> m_waiting;
  std::vector<std::uint32_t> m_buckets;  // by the last node of their paths: the latest that waits, from 1
  mutable SmartPtr<TGxAttributeStack> m_stack;
  mutable bool m_isStackCurrent = false;
  bool m_isLightWeight = false;
};
