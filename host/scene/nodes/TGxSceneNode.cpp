#include "host/scene/nodes/TGxSceneNode.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/platform/CStringArray.h"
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

template <>
struct RSeRow<TGxSceneNode> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxSceneNode";
  static constexpr std::tuple fields{RSeField(&TGxSceneNode::m_attributes), RSeField(&TGxSceneNode::m_sceneFlags)};
};
RSE_REGISTER(TGxSceneNode)

namespace {

SmartPtr<TGxAttributeStack> CopyOf(const SmartPtr<TGxAttributeStack>& stack, const TGxSceneNode* owner) {
  if (!stack) return nullptr;
  SmartPtr<TGxAttributeStack> copy = RSe::New<TGxAttributeStack>(owner);
  for (const SmartPtr<TGxAttribute>& attribute : *stack) copy->Push(attribute);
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

TGxSceneNode::~TGxSceneNode() { TGxSceneTagMap::Get().DetachNode(this); }

void TGxSceneNode::Accept(TGxVisitor* visitor) {
  const TGxVisitedNode visited(visitor->Context(), this);
  if (PassesVisitFilter(visitor->VisitFilter())) visitor->Visit(RSeRef<TGxSceneNode>(this));
}

void TGxSceneNode::Render(TGxRenderContext* context) {
  if (context) context->NothingHere();
}

void TGxSceneNode::Select(TGxSelectionContextBase* context) {
  if (context) context->NothingHere();
}

void TGxSceneNode::Invalidate(bool, std::int32_t code) { NotifyChanges(code); }

void TGxSceneNode::NotifyChanges(std::int32_t kind) {
  m_watches.Changed(kind);
  RSeEvent changed(this, RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(changed);
}

void TGxSceneNode::Destroy(bool) {
  for (const RSeRef<TGxGroupNode>& group : std::exchange(m_groups, {}))
    if (group.GetTarget()) group->RemoveChild(this);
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

  const GCRenderStyleSetter recording(graphics, TGxRenderStyle::RecordingList);
  const GRxOpenList list(graphics->GetDrawTarget());
  if (list.Id() <= 0) return;
  Render(render);
  context->SetRenderList(list.Id());
}

void TGxSceneNode::RealizeWithoutList(TGxRealizationContext* context) {
  if (context && context->GetRealizeAction() == TGxRealizationContext::Realize) Render(context->GetRenderContext());
}

BBox TGxSceneNode::BoxBelow(const RSeRef<TGxSceneNode>& below, TGxSceneContext* context, BoxQuery query) {
  TGxSceneNode* node = below.GetTarget();
  if (!node) return {};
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
  if (!std::exchange(m_isInitialized, false)) return;
  OnTerminate();
  TGxSceneTagMap::Get().DetachNode(this);
}

SmartPtr<TGxAttributeStack> TGxSceneNode::GetAttributeStack() const { return m_attributes; }

void TGxSceneNode::SetAttributeStack(SmartPtr<TGxAttributeStack> stack, const TGxScenePath*, bool) {
  m_attributes = std::move(stack);
  NotifyChanges(Appearance);
}

RSeRef<TGxGroupNode> TGxSceneNode::GetParent() const {
  const RSeRef<TGxSceneNode> self(this);
  for (const RSeRef<TGxGroupNode>& group : m_groups) {
    const TGxGroupNode* target = group.GetTarget();
    if (target && std::ranges::find(target->GetChildren(), self) != target->GetChildren().end()) return group;
  }
  return {};
}

RSeSegment* TGxSceneNode::TransientSegment() const {
  const RSeDatabase* database = RSe::DatabaseOf(this);
  return database ? database->FindSegment({}) : nullptr;
}
