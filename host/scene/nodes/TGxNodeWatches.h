#pragma once

#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <span>

class TGxSceneNode;

// What has become of a node, as precisely as it is known: views do no more than that takes.
struct TGxNodeChange {
  enum EKind : std::uint8_t {
    All,            // the node, and with it all below it
    Place,          // only where they stand
    Box,            // its extent; it is drawn as before
    Uncovered,      // where it is hidden, something below it may show now
    Removed,        // it no longer stands where `path` says
    Children,       // its list of children; those that stay are as they were
    HiddenChild,    // a child that views have passed over
    ChildAppended,  // `child`, and nothing else
    LevelsDropped,  // `levels` of detail: what was drawn of them is of no use to anybody
  };

  EKind kind = All;
  std::span<const RSeRef<TGxSceneNode>> path = {};  // only the occurrences whose path ends like this
  RSeRef<TGxSceneNode> child = {};
  std::span<const std::int32_t> levels = {};
};

// Stands in the list of one node and is told what becomes of it. It takes note, and changes no list meanwhile.
class TGxNodeWatch {
 public:
  TGxNodeWatch() = default;
  TGxNodeWatch(const TGxNodeWatch&) = delete;
  TGxNodeWatch& operator=(const TGxNodeWatch&) = delete;

  virtual void OnNodeChanged(const TGxNodeChange& change) = 0;
  virtual void OnNodeGone() = 0;  // the watch is off the list already

 protected:
  ~TGxNodeWatch() = default;

 private:
  friend class TGxNodeWatches;
  TGxNodeWatch* m_previous = nullptr;
  TGxNodeWatch* m_next = nullptr;
};

// Who shows a node: a member of every node. A change costs a node that nobody shows one test, and others no search.
// Copies of a node start without watchers.
class TGxNodeWatches {
 public:
  TGxNodeWatches() = default;
  TGxNodeWatches(const TGxNodeWatches&) {}
  TGxNodeWatches& operator=(const TGxNodeWatches&) { return *this; }
  ~TGxNodeWatches();

  void Add(TGxNodeWatch& watch);
  void Remove(TGxNodeWatch& watch);

  void Tell(const TGxNodeChange& change) const {
    for (TGxNodeWatch* watch = m_first; watch; watch = watch->m_next) watch->OnNodeChanged(change);
  }

 private:
  TGxNodeWatch* m_first = nullptr;
};
