/*
 * Turns what nodes say about themselves into changes that are announced to the owner of the
 * occurrences, and drops compiled attributes at once when a node goes. It also tells which of two
 * occurrences comes first in the tree, and leads a context from one to another. A node may show in
 * several places, so a change counts only where its path fits the occurrence's own.
 */
#include "host/scene/walk/TGxOccurrence.h"

#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/walk/TGxOccurrences.h"

#include <ranges>

namespace {

bool PathEndsWith(const TGxOccurrence* occurrence, std::span<const RSeRef<TGxSceneNode>> end) {
  // Compared from the node upwards: under Root, G, M a path of G, M fits and one of H, M does not.
  // An empty path fits every occurrence.
  for (const RSeRef<TGxSceneNode>& node : end | std::views::reverse) {
    if (!occurrence || !node.IsLoaded() || occurrence->node != node.GetTarget()) return false;
    occurrence = occurrence->parent;
  }
  return true;
}

// Compiled attributes may hold what goes with the node's document, and the next update may come later than that.
void ForgetCompiled(TGxOccurrence& occurrence) {
  occurrence.compiled = {};
  for (TGxOccurrence* child = occurrence.firstChild; child; child = child->next)
    if (child->node) ForgetCompiled(*child);
}

}  // namespace

void TGxOccurrence::OnNodeChanged(const TGxNodeChange& change) {
  if (!PathEndsWith(this, change.path)) return;
  switch (change.kind) {
    case TGxNodeChange::All:
      return owner->Announce(*this, All);
    case TGxNodeChange::Place:
      return owner->Announce(*this, Place);
    case TGxNodeChange::Box:
      return owner->Announce(*this, Box);
    case TGxNodeChange::Uncovered:
      // Only a hidden occurrence has anything to take in here; for others no change is passed on.
      return owner->Announce(*this, isHidden ? All : 0);
    case TGxNodeChange::Removed:
      return owner->Announce(*this, Gone);
    case TGxNodeChange::Children:
      return owner->Announce(*this, Children);
    case TGxNodeChange::HiddenChild:
      return owner->Announce(*this, hasHiddenChildren ? Children : 0);
    case TGxNodeChange::ChildAppended:
      return owner->AnnounceChild(*this, change.child);
    case TGxNodeChange::LevelsDropped:
      return owner->Listener().OnLevelsDropped(*this, change.levels);
  }
}

void TGxOccurrence::OnNodeGone() {
  node = nullptr;
  // This cannot wait for the owner to act on the announcement, and it reaches the whole subtree,
  // whose attributes may hold the same things.
  ForgetCompiled(*this);
  owner->Announce(*this, Gone);
}

bool TGxOccurrence::IsBefore(const TGxOccurrence& other) const {
  const TGxOccurrence *mine = this, *theirs = &other;
  while (mine->depth > theirs->depth) mine = mine->parent;
  while (theirs->depth > mine->depth) theirs = theirs->parent;
  // Brought to the same depth they coincide, so one is above the other, or they are the same. A
  // parent comes before what is below it, and an occurrence is not before itself, as sorting
  // requires.
  if (mine == theirs) return depth < other.depth;
  while (mine->parent != theirs->parent) mine = mine->parent, theirs = theirs->parent;
  // Now they are children of one parent. An occurrence below a child of rank 1 comes before
  // everything below a child of rank 3, however deep either lies.
  return mine->rank < theirs->rank;
}

TGxOccurrence::OtherWatch::OtherWatch(TGxOccurrence& of, TGxSceneNode& watched) : occurrence(of), node(&watched) {
  // The node is given this very object, so it must stay at its address until the destructor takes
  // it out.
  node->Watches().Add(*this);
}

TGxOccurrence::OtherWatch::~OtherWatch() {
  if (node) node->Watches().Remove(*this);
}

// What is said about one of the node's own occurrences is not about this one.
void TGxOccurrence::OtherWatch::OnNodeChanged(const TGxNodeChange& change) {
  if (!change.path.empty() || change.kind == TGxNodeChange::Uncovered) return;
  // A new place or new children of the watched node are not this occurrence's own, so such kinds
  // are replaced by a default change.
  const bool holdsAsItIs = change.kind == TGxNodeChange::Box || change.kind == TGxNodeChange::LevelsDropped;
  occurrence.OnNodeChanged(holdsAsItIs ? change : TGxNodeChange());
}

void TGxOccurrence::OtherWatch::OnNodeGone() {
  node = nullptr;
  occurrence.compiled = {};
  occurrence.OnNodeChanged({});
}

void TGxOccurrenceCursor::MoveTo(const TGxOccurrence* occurrence) {
  if (!occurrence || (occurrence->depth < m_path.size() && m_path[occurrence->depth] == occurrence)) {
    // An occurrence stands in m_path at its depth, so popping down to depth + 1 leaves it on top.
    for (; m_path.size() > (occurrence ? occurrence->depth + 1 : 0); m_path.pop_back()) m_context.Pop();
    return;
  }
  // The parent's call pops back to the nearest occurrence in common. From Root, A, B to Root, C it
  // pops B and A, and then only C is pushed.
  MoveTo(occurrence->parent);
  m_path.push_back(occurrence);
  m_context.Push(occurrence->node);
}

void TGxOccurrenceCursor::Enter(const TGxOccurrence& occurrence) {
  MoveTo(&occurrence);
  m_context.SetCompiledAttribute(occurrence.compiled);
  m_context.TakeNothingHere();
}
