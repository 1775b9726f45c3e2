/*
 * Holds the behaviour that scene nodes share: a stack of attributes, the groups the node was added
 * to, and the ways a change is told. A change goes to the watches through Announce, then to the
 * notifier's observers through PostChanged. For an attribute that is attached or detached, its
 * reach decides whether all places or one occurrence hear of it. Initialize and Terminate bracket
 * the tie to the model object in the tag map.
 */
#include "host/scene/nodes/TGxSceneNode.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"

#include <algorithm>

RSE_REGISTER_ROW(
    TGxSceneNode, RSeIDed,
    static constexpr std::tuple fields{RSeField(&Self::m_attributes), RSeField(&Self::m_sceneFlags)};
    static void BeforeSave(Self* node, RSeStream&) { node->StoreAttributes(); })

namespace {

// A deep copy placed in the owner's segment, so that the copy and its source share no attributes.
// A null stack gives null.
SmartPtr<TGxAttributeStack> CopyOf(const SmartPtr<TGxAttributeStack>& stack, const TGxSceneNode* owner) {
  if (!stack) return nullptr;
  const RSe::Owner place(owner);
  const SmartPtr<TGxAttributeStack> copy =
      static_cast<TGxAttributeStack*>(RSeCloneCommander().Copy({stack.get()}, place.segment).front());
  if (place.storage == RSe::Saved) return copy;
  copy->Placement()->storage = place.storage;
  for (const SmartPtr<TGxAttribute>& attribute : *copy) attribute->Placement()->storage = place.storage;
  return copy;
}

}  // namespace

TGxSceneNode::TGxSceneNode(bool) {}
TGxSceneNode::TGxSceneNode(const RSeStream* stream) : RSeIDed(stream) {}
TGxSceneNode::TGxSceneNode(const TGxSceneNode& other)
    : RSeIDed(other), m_sceneFlags(other.m_sceneFlags), m_attributes(CopyOf(other.m_attributes, this)) {}

TGxSceneNode& TGxSceneNode::operator=(const TGxSceneNode& other) {
  if (this == &other) return *this;
  m_sceneFlags = other.m_sceneFlags;
  m_attributes = CopyOf(other.m_attributes, this);
  return *this;
}

// Overrides of OnTerminate are out of reach by now, as the derived parts are gone, so only the tag
// map entry is dropped here.
TGxSceneNode::~TGxSceneNode() { TGxSceneTagMap::Get().DetachNode(this); }

void TGxSceneNode::Accept(TGxVisitor* visitor) {
  const TGxVisitedNode visited(visitor->Context(), this);
  if (visitor->Takes(*this)) visitor->Visit(RSeRef<TGxSceneNode>(this));
}

void TGxSceneNode::Render(TGxRenderContext* context) {
  if (context) context->NothingHere();
}

void TGxSceneNode::Select(TGxSelectionContextBase* context) {
  if (context) context->NothingHere();
}

void TGxSceneNode::Invalidate(bool, std::int32_t code) { NotifyChanges(code); }

void TGxSceneNode::NotifyChanges(std::int32_t kind) {
  // Views keep nothing of a group or instance itself, so for Transform (3) these need just a new
  // place. A content node with the same code, or any node with Appearance (5), is told as All.
  const bool hasOnlyMoved = kind == Transform && SceneRole() != ESceneRole::Content;
  Announce({hasOnlyMoved ? TGxNodeChange::Place : TGxNodeChange::All});
  PostChanged();
}

void TGxSceneNode::PostChanged() {
  RSeEvent changed(this, RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(changed);
}

void TGxSceneNode::Announce(const TGxNodeChange& change) {
  m_watches.Tell(change);
  if (!m_isPassedOver) return;
  // A change at one occurrence leaves the mark on, since other places may still be passed over.
  m_isPassedOver = !change.path.empty();  // told everywhere, views pass it over anew or not at all
  // The group's path is the node's without its last entry: root, group, node gives root, group.
  // The test keeps the size of an empty path from wrapping below zero.
  const auto above = change.path.first(change.path.empty() ? 0 : change.path.size() - 1);
  for (const RSeRef<TGxGroupNode>& group : m_groups)
    if (group.IsLoaded()) group->m_watches.Tell({TGxNodeChange::HiddenChild, above});
}

// Views know nothing below a hidden node, so those on the way are told as well.
void TGxSceneNode::AnnounceAt(const TGxScenePath& occurrence, TGxNodeChange::EKind kind) {
  // The path must have a first node, and must stay unchanged during the call: the spans handed to
  // the watches point into it.
  const std::span<const RSeRef<TGxSceneNode>> path(occurrence.begin(), occurrence.end());
  Announce({TGxNodeChange::Uncovered});
  std::vector<RSeRef<TGxSceneNode>> below{path.front()};  // and the groups into which that was moved since
  // The list grows while it is walked, hence the index. If the root of the path stands in G, and G
  // in H, it becomes root, G, H; skipping what is already listed also ends a cycle.
  for (std::size_t i = 0; i < below.size(); ++i) {
    if (!below[i].IsLoaded()) continue;
    for (const RSeRef<TGxGroupNode>& group : below[i]->m_groups) {
      if (group == this || std::ranges::count(below, group)) continue;
      below.push_back(group);
      if (group.IsLoaded()) group->Announce({TGxNodeChange::Uncovered});
    }
  }
  // For the path A, B, C with Place, A hears Uncovered with A, B hears Uncovered with A, B, and C
  // hears Place with the whole path. The last node gets the kind, even where the attribute sits on
  // another node.
  for (std::size_t size = 1; size <= path.size(); ++size)
    if (const RSeRef<TGxSceneNode>& node = path[size - 1]; node.IsLoaded())
      node->Announce({size == path.size() ? kind : TGxNodeChange::Uncovered, path.first(size)});
  PostChanged();
}

bool TGxSceneNode::PassOverIn(const RSeRef<TGxSceneNode>& group) {
  const bool isKnown = std::find(m_groups.begin(), m_groups.end(), group) != m_groups.end();
  m_isPassedOver |= isKnown;
  return isKnown;
}

void TGxSceneNode::Destroy(bool) {
  const RSeFailuresDropped dropped;  // it goes all the same
  // The list is emptied first, so a group that takes the node off it while letting go does not
  // disturb the loop.
  for (const RSeRef<TGxGroupNode>& group : std::exchange(m_groups, {}))
    if (group.GetTarget()) group->LetGo(this);
  delete this;
}

void TGxSceneNode::AddToDump(CStringArray& lines) {
  lines.Add(GetMeta()->Name());
  lines.Add(u"Node Id");
  lines.Add(Format(u"%u", GetNodeId()));
  if (!m_attributes) return;
  for (const SmartPtr<TGxAttribute>& attribute : *m_attributes) attribute->AddToDump(lines);
}

void TGxSceneNode::AddToXML(TGxXMLContext* context) const {
  const TGxXMLContext::Element level = context->Level(u"node", u"TGxSceneNode");
  if (!m_attributes) return;
  for (const SmartPtr<TGxAttribute>& attribute : *m_attributes) attribute->AddToXML(context);
}

void TGxSceneNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  RSeIDed::Dump_Children(kind, name, children);
  if (kind != AllChildren || !m_attributes) return;
  for (const SmartPtr<TGxAttribute>& attribute : *m_attributes) children.push_back(attribute.get());
}

const std::type_info& TGxSceneNode::GetTypeId() const { return typeid(*this); }

void TGxSceneNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  TGxGraphicsContext* graphics = render ? render->GraphicsContext() : nullptr;
  if (!graphics || context->GetRealizeAction() != TGxRealizationContext::Realize) return;
  if (NodeType() == PointCloud) return context->RenderingMode(TGxRealizationReport::RendersEveryFrame);

  const GCRenderStyleSetter recording(graphics, TGxRenderStyle::RecordingList);
  const GRxOpenList list(graphics->GetDrawTarget());
  // Without a positive id there is no list to record into, so Render is not run and no list is
  // reported.
  if (list.Id() <= 0) return;
  Render(render);
  context->SetRenderList(list.Id());
}

void TGxSceneNode::RealizeWithoutList(TGxRealizationContext* context) {
  if (!context || context->GetRealizeAction() != TGxRealizationContext::Realize) return;
  if (NodeType() == PointCloud) context->RenderingMode(TGxRealizationReport::RendersEveryFrame);
  else Render(context->GetRenderContext());
}

BBox TGxSceneNode::BoxBelow(const RSeRef<TGxSceneNode>& below, TGxSceneContext* context, BoxQuery query) {
  TGxSceneNode* node = below.GetTarget();
  if (!node) return {};
  // By itself the node below answers in its own frame, and its matrix brings that here: x from 0
  // to 1, moved by 10, gives 10 to 11. With a context the answer is in world space already, and
  // the matrix would count twice.
  if (!context) return (node->*query)(nullptr).TransformedBy(node->Matrix(nullptr));
  const TGxVisitedNode visited(context, below);
  return (node->*query)(context);
}

void TGxSceneNode::Initialize(RSeRef<RSeIDed> model) {
  m_isInitialized = true;
  TGxSceneTagMap::Get().AttachScene(model, this);
  OnInitialize(model);
}

void TGxSceneNode::Terminate() {
  // Several destructors of one object may call this; the first call clears the flag and the rest
  // do nothing.
  if (!std::exchange(m_isInitialized, false)) return;
  // Runs while the node is still in the tag map, the reverse of the order in Initialize.
  OnTerminate();
  TGxSceneTagMap::Get().DetachNode(this);
}

SmartPtr<TGxAttributeStack> TGxSceneNode::GetAttributeStack() const { return m_attributes; }

void TGxSceneNode::SetAttributeStack(SmartPtr<TGxAttributeStack> stack, const TGxScenePath* only, bool) {
  // Read before the move. Attributes of an old, different stack may have concerned other places,
  // so one path is not enough then; the same stack set again, or a first one, can go by the path.
  const bool replacesOthers = m_attributes && m_attributes != stack;
  m_attributes = std::move(stack);
  StoreAttributes();
  if (only && !only->Empty() && !replacesOthers) AnnounceAt(*only, TGxNodeChange::All);
  else NotifyChanges(Appearance);
}

void TGxSceneNode::AttachAttribute(const SmartPtr<TGxAttribute>& attribute) {
  if (!attribute) return;
  if (!m_attributes) m_attributes = RSe::New<TGxAttributeStack>(RSe::Unsaved(this));
  m_attributes->Push(attribute);
  StoreAttributes();
  NotifyAttributeChanged(*attribute);
}

// A stack that was made for what is on for a while is stored once it has something that is. Nobody tells of what is
// pushed on the stack itself, so each save looks as well.
void TGxSceneNode::StoreAttributes() {
  RSePlacement* placement = m_attributes ? m_attributes->Placement() : nullptr;
  // Goes one way: a stack once saved stays so, even after its last stored attribute is detached.
  if (!placement || placement->storage == RSe::Saved || !RSe::CanPersist(this)) return;
  const auto isStored = [](const SmartPtr<TGxAttribute>& attribute) {
    return RSe::CanPersist(attribute.get()) && attribute->GetMeta()->IsPersistent();
  };
  if (std::ranges::any_of(*m_attributes, isStored)) placement->storage = RSe::Saved;
}

void TGxSceneNode::DetachAttribute(const SmartPtr<TGxAttribute>& attribute) {
  const SmartPtr<TGxAttribute> kept = attribute;  // the reference may be the stack's own
  if (!m_attributes || !kept) return;
  m_attributes->Remove(kept.get());
  NotifyAttributeChanged(*kept);
}

void TGxSceneNode::NotifyAttributeChanged(TGxAttribute& attribute) {
  using Reach = TGxAttribute::Reach;
  const Reach reach = attribute.GetReach();
  const bool isAnywhere = reach.kind == Reach::Everybody || reach.isListedEverywhere;
  // Nobody without a path is treated as everywhere; with a path, just the notifier's observers are
  // told.
  if (isAnywhere || (reach.kind == Reach::Nobody && !reach.path)) return NotifyChanges(Appearance);
  if (reach.kind == Reach::Nobody) return PostChanged();  // its occurrence is gone, or was never found
  // With reach LastNode, a path that ends in an instance yields Place, and one that ends in a
  // content node yields All.
  const bool onlyMoves = reach.kind == Reach::LastNode && reach.path->Top()->SceneRole() == ESceneRole::Instance;
  AnnounceAt(TGxScenePath(*reach.path), onlyMoves ? TGxNodeChange::Place : TGxNodeChange::All);
}

RSeRef<TGxGroupNode> TGxSceneNode::GetParent() const {
  const RSeRef<TGxSceneNode> self(this);
  for (const RSeRef<TGxGroupNode>& group : m_groups) {
    const TGxGroupNode* target = group.GetTarget();
    // The list may name groups that have since dropped the node, so the group's children decide.
    // That search grows with their number; StandsIn avoids it.
    if (target && std::ranges::find(target->GetChildren(), self) != target->GetChildren().end()) return group;
  }
  return {};
}

bool TGxSceneNode::StandsIn(const TGxGroupNode& group) const {
  return std::ranges::find(m_groups, RSeRef<TGxGroupNode>(&group)) != m_groups.end();
}

RSeSegment* TGxSceneNode::TransientSegment() const {
  const RSeDatabase* database = RSe::DatabaseOf(this);
  return database ? database->FindSegment({}) : nullptr;
}
