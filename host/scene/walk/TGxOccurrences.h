#pragma once

#include "host/scene/walk/TGxOccurrence.h"
#include "host/scene/walk/TGxPool.h"
#include "host/scene/walk/TGxSceneWalk.h"

class TGxCompileContext;

// Is told what becomes of the occurrences of a view. The context stands at the occurrence.
class TGxOccurrenceListener {
 public:
  virtual void Compile(TGxOccurrence& occurrence, TGxCompileContext& context, bool hasOnlyMoved) = 0;
  virtual void OnBoxChanged(TGxOccurrence& occurrence, TGxCompileContext& context) = 0;
  virtual void OnLevelsDropped(TGxOccurrence& occurrence, std::span<const std::int32_t> levels) = 0;
  virtual void OnGone(TGxOccurrence& occurrence) = 0;  // or hidden

 protected:
  ~TGxOccurrenceListener() = default;
};

// The occurrences below a root, kept in step with the nodes. These announce their changes; Update looks at those only.
//
// Nothing is kept below a hidden node, and of a hidden child of a group nothing at all, so that a part's dozen hidden
// work features cost its ten thousand occurrences no memory. A hidden instance keeps its place: it may be one of ten
// thousand children, which would all be listed again to show it.
class TGxOccurrences {
 public:
  TGxOccurrences(RSeRef<TGxSceneNode> root, TGxGraphicsContext& view, TGxOccurrenceListener& listener);
  TGxOccurrences(const TGxOccurrences&) = delete;
  TGxOccurrences& operator=(const TGxOccurrences&) = delete;
  ~TGxOccurrences();

  void LeaveOut(TGxSceneWalk::Test test);
  void ChangeAll();

  // Drops what is gone, and has new and changed nodes compiled with all below them. Changes that come meanwhile wait
  // for the next call; after a node has thrown it does all again.
  bool HasChanges() const { return m_isAllDue || !m_announced.empty() || !m_appended.empty(); }
  void Update();

  // For the occurrences.
  void Announce(TGxOccurrence& occurrence, std::uint8_t changes);
  void AnnounceChild(TGxOccurrence& parent, const RSeRef<TGxSceneNode>& child);
  TGxOccurrenceListener& Listener() const { return m_listener; }

 private:
  class Compiler;

  struct Appended {
    TGxOccurrence* parent;
    RSeRef<TGxSceneNode> child;
    std::uint32_t count;  // this one included
  };

  TGxOccurrence& Make(TGxSceneNode& node, TGxOccurrence* parent, TGxOccurrence* before);
  void Drop(TGxOccurrence& occurrence);

  RSeRef<TGxSceneNode> m_rootNode;
  TGxGraphicsContext& m_view;
  TGxOccurrenceListener& m_listener;
  TGxSceneWalk::Test m_leavesOut;

  TGxPool<TGxOccurrence> m_pool;
  TGxOccurrence* m_root = nullptr;
  std::vector<TGxOccurrence*> m_announced;
  std::vector<Appended> m_appended;
  std::uint64_t m_announcements = 0;
  std::uint32_t m_appendCount = 0;
  bool m_isAllDue = true;
};
