#pragma once

#include <cstdint>
#include <span>

// Stands in the list of one node and is told what becomes of it.
class TGxNodeWatch {
 public:
  TGxNodeWatch() = default;
  TGxNodeWatch(const TGxNodeWatch&) = delete;
  TGxNodeWatch& operator=(const TGxNodeWatch&) = delete;

  // The node, and with it all below it; or only its list of children, those that stay being as they were.
  virtual void OnNodeChanged(bool childrenOnly) = 0;
  virtual void OnLevelsDropped(std::span<const std::int32_t> levels) = 0;  // of detail
  virtual void OnNodeGone() = 0;                                           // the watch is off the list already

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
  bool IsEmpty() const { return !m_first; }

  // How many nodes have been deleted so far, shown or not.
  static std::uint64_t Deletions() { return s_deletions; }

  // The next frame compiles and realizes the node anew wherever it shows, with all below it. The codes are those of
  // TGxSceneNode::Invalidate.
  void Changed(std::int32_t) {
    for (TGxNodeWatch* watch = m_first; watch; watch = watch->m_next) watch->OnNodeChanged(m_childrenOnly);
  }

  // The node has dropped levels of detail: what was drawn of them is of no use to anybody.
  void LevelsDropped(std::span<const std::int32_t> levels) {
    for (TGxNodeWatch* watch = m_first; watch; watch = watch->m_next) watch->OnLevelsDropped(levels);
  }

  // While it exists, a change of its node is about the list of children only.
  class ChildChange {
   public:
    explicit ChildChange(TGxNodeWatches& watches) : m_watches(watches), m_outer(watches.m_childrenOnly) {
      watches.m_childrenOnly = true;
    }
    ~ChildChange() { m_watches.m_childrenOnly = m_outer; }
    ChildChange(const ChildChange&) = delete;
    ChildChange& operator=(const ChildChange&) = delete;

   private:
    TGxNodeWatches& m_watches;
    bool m_outer;
  };

 private:
  static std::uint64_t s_deletions;

  TGxNodeWatch* m_first = nullptr;
  bool m_childrenOnly = false;
};
