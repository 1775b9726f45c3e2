#pragma once

#include <cstdint>

// Stands in the list of one node and is told what becomes of it.
class TGxNodeWatch {
 public:
  TGxNodeWatch() = default;
  TGxNodeWatch(const TGxNodeWatch&) = delete;
  TGxNodeWatch& operator=(const TGxNodeWatch&) = delete;

  // The node, and with it all below it; or only its list of children, those that stay being as they were.
  virtual void OnNodeChanged(bool childrenOnly) = 0;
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
  bool IsEmpty() const { return !m_first; }

  // The next frame compiles and realizes the node anew wherever it shows, with all below it. The codes are those of
  // TGxSceneNode::Invalidate.
  void Changed(std::int32_t) {
    for (TGxNodeWatch* watch = m_first; watch; watch = watch->m_next) watch->OnNodeChanged(m_childrenOnly);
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
  TGxNodeWatch* m_first = nullptr;
  bool m_childrenOnly = false;
};
