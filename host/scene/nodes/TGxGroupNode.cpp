/*
 * Keeps an ordered list of children and, in each child, a reference back to the group, so that
 * both sides know of each other. Changes to the list go through methods that keep the two in step
 * and then tell the watches, except for the silent append. Children being destroyed are first
 * noted in a second list and swept out together, either when enough have gathered or when
 * GetChildren is asked. Walks, boxes and path searches pass through the group to its children.
 * After loading, copying or cloning, the back references are set up again from the list.
 */
#include "host/scene/nodes/TGxGroupNode.h"

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxXMLContext.h"

#include <algorithm>

template <>
struct RSeRow<TGxGroupNode> {
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"TGxGroupNode";
  static constexpr std::tuple fields{
      RSeField(&TGxGroupNode::m_children).Followed(RSeFollow::ExceptToItself).WithoutGaps()};
  // These hooks call LinkChildren, as the references from child to group are not among the fields
  // here.
  static constexpr auto FixPtrs = &TGxGroupNode::FixPtrs;
  static constexpr auto PostClone = &TGxGroupNode::PostClone;
  static constexpr auto SeedPtrs = &TGxGroupNode::SeedPtrs;
};
RSE_REGISTER(TGxGroupNode)

TGxGroupNode::TGxGroupNode(const TGxGroupNode& other) : TGxSceneNode(other), m_children(other.GetChildren()) {
  LinkChildren();
}

TGxGroupNode& TGxGroupNode::operator=(const TGxGroupNode& other) {
  TGxSceneNode::operator=(other);
  // GetChildren sweeps the other group's list first, so children that are on their way out are not
  // copied.
  m_children = other.GetChildren();
  LinkChildren();
  return *this;
}

// Nothing stops a child from being added twice: it then stands twice in the list, but names this
// group once. The link is made before the watches are told, so they find both sides complete.
void TGxGroupNode::AddChild(RSeRef<TGxSceneNode> child) {
  if (!child.HasTarget()) return;
  m_children.push_back(child);
  Link(child);
  Watches().Tell({.kind = TGxNodeChange::ChildAppended, .child = child});
  PostChanged();
}

void TGxGroupNode::AppendChildSilently(RSeRef<TGxSceneNode> child) {
  const TGxSceneNode* node = child.GetTarget();
  if (!node) return;
  // The child's own groups are asked first. A new child does not name this group, so filling a
  // group with 1000 new nodes never scans the growing list.
  const bool wasAdded = std::ranges::count(node->m_groups, RSeRef<TGxGroupNode>(this)) > 0;
  if (wasAdded && std::ranges::count(m_children, child) > 0) return;
  m_children.push_back(child);
  Link(child);
}

void TGxGroupNode::RemoveChild(RSeRef<TGxSceneNode> child) {
  // Erases the child at every place where it stands. If it stood nowhere, nobody is told.
  if (!std::erase(m_children, child)) return;
  if (TGxSceneNode* node = child.GetTarget()) {
    std::erase(node->m_groups, RSeRef<TGxGroupNode>(this));
    // The child's watches get the short path from this group to the child, which tells this place
    // from others where it may still stand.
    const RSeRef<TGxSceneNode> here[] = {this, child};
    node->Watches().Tell({TGxNodeChange::Removed, here});
  }
  NotifyChildrenChanged();
}

void TGxGroupNode::RemoveAllChildren() {
  if (m_children.empty()) return;
  // The list is emptied before any child is destroyed. LetGo then finds it empty and returns at
  // once, and the loop runs over a copy that nobody else changes.
  const auto children = std::exchange(m_children, {});
  for (const RSeRef<TGxSceneNode>& child : children)
    if (TGxSceneNode* node = child.GetTarget()) node->Destroy(true);
  NotifyChildrenChanged();
}

void TGxGroupNode::NotifyChildrenChanged() {
  Watches().Tell({TGxNodeChange::Children});
  PostChanged();
}

// Views learn it from the child.
void TGxGroupNode::LetGo(const RSeRef<TGxSceneNode>& child) {
  if (m_children.empty()) return;
  m_leaving.push_back(child);
  // Sweeps once half of the list is leaving. When 1000 children go one by one, this happens at the
  // 500th, then after 250 more, and so on, instead of a pass for each.
  if (2 * m_leaving.size() >= m_children.size()) CloseGaps();
  PostChanged();
}

std::vector<RSeRef<TGxSceneNode>>& TGxGroupNode::CloseGaps() {
  // Sorted for the binary search below. The children that stay keep their order.
  std::sort(m_leaving.begin(), m_leaving.end());
  std::erase_if(m_children, [this](const RSeRef<TGxSceneNode>& child) {
    return std::binary_search(m_leaving.begin(), m_leaving.end(), child);
  });
  m_leaving.clear();
  return m_children;
}

// With several matches the first in child order wins.
RSeRef<TGxSceneNode> TGxGroupNode::FindChildNode(std::uint32_t id, std::int32_t kind) const {
  for (const RSeRef<TGxSceneNode>& child : GetChildren()) {
    const TGxSceneNode* node = child.GetTarget();
    if (node && node->GetNodeId() == id && (kind == 0 || node->NodeType() == kind)) return child;
  }
  return {};
}

void TGxGroupNode::Accept(TGxVisitor* visitor) {
  // Keeps the group on the visitor's path until this method returns, so the children are met below
  // it. The group itself comes before them.
  const TGxVisitedNode visited(visitor->Context(), this);
  if (visitor->Takes(*this)) visitor->Visit(RSeRef<TGxGroupNode>(this));
  visitor->VisitAllBelow(GetChildren());
}

BBox TGxGroupNode::NetBoundingBox(TGxSceneContext* context) {
  BBox box = BoundingBox(context);
  for (const RSeRef<TGxSceneNode>& child : m_children)
    box.Extend(BoxBelow(child, context, &TGxSceneNode::NetBoundingBox));
  return box;
}

// The child that has the path grow is on it, and so is the group.
template <class Ask>
void TGxGroupNode::ExtendPath(TGxScenePath& path, Ask ask) {
  // The path grows from the bottom up. With A above B above C, C puts itself on, B sees the size
  // go from 0 to 1 and adds itself, then A does the same: C, B, A. The first child that has the
  // path grow ends the search.
  const std::size_t size = path.Size();
  for (const RSeRef<TGxSceneNode>& child : m_children) {
    if (TGxSceneNode* node = child.GetTarget()) ask(*node);
    if (path.Size() > size) return path.Push(this);
  }
}

void TGxGroupNode::FillInstanceScenePath(PassiveOccConstRange& occurrence, TGxScenePath& path) {
  ExtendPath(path, [&](TGxSceneNode& child) { child.FillInstanceScenePath(occurrence, path); });
}

void TGxGroupNode::FillNodeScenePath(std::uint32_t id, TGxScenePath& path) {
  // Asks the children alone; the group's own id is not compared here.
  ExtendPath(path, [&](TGxSceneNode& child) { child.FillNodeScenePath(id, path); });
}

void TGxGroupNode::Destroy(bool deep) {
  const RSeFailuresDropped dropped;
  // Failures are dropped until the whole destruction is over, that of the children included.
  if (deep) RemoveAllChildren();
  TGxSceneNode::Destroy(deep);
}

void TGxGroupNode::RealizeNode(TGxRealizationContext* context) { RealizeWithoutList(context); }

void TGxGroupNode::AddToXML(TGxXMLContext* context) const {
  context->Level(u"node", u"TGxGroupNode", [&] { TGxSceneNode::AddToXML(context); });
}

void TGxGroupNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  TGxSceneNode::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  for (const RSeRef<TGxSceneNode>& child : m_children)
    if (TGxSceneNode* node = child.GetTarget()) children.push_back(node);
}

void TGxGroupNode::Link(const RSeRef<TGxSceneNode>& child) {
  TGxSceneNode* node = child.GetTarget();
  const RSeRef<TGxGroupNode> self(this);
  // One entry per group, however often the child stands in it. This is why LinkChildren can run
  // again without harm.
  if (node && std::ranges::find(node->m_groups, self) == node->m_groups.end()) node->m_groups.push_back(self);
}

void TGxGroupNode::LinkChildren() {
  for (const RSeRef<TGxSceneNode>& child : m_children) Link(child);
}

// Old documents hold groups that list themselves.
void TGxGroupNode::FixPtrs(RSeMetaContext&) {
  // A group below itself would send every walk and box into endless recursion, so this comes
  // before the linking.
  std::erase(m_children, RSeRef<TGxSceneNode>(this));
  LinkChildren();
}

void TGxGroupNode::SeedPtrs(RSeAddrMap& map, std::uint32_t) {
  for (const RSeRef<TGxSceneNode>& child : GetChildren())
    if (TGxSceneNode* node = child.GetTarget()) map.Add(node);
}

UTxResult TGxGroupNode::PostClone(TGxGroupNode*, RSeCloneCommander*) {
  // The children now stand in the clone too and have to name it.
  LinkChildren();
  return {};
}
