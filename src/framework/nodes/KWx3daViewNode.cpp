/*
 * Ties a group node to one annotation view and tells the hook when that tie begins and ends.
 * Creating, restoring and cloning each call Initialize with the view; OnInitialize adopts the
 * model as view if the node has none, then passes it on to the hook.
 */
#include "framework/nodes/KWx3daViewNode.h"

#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/nodes/TGxVisitor.h"

template <>
struct RSeRow<KWx3daViewNode> {
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"KWx3daViewNode";
  static constexpr bool finishesNewer = true;
  static constexpr std::tuple fields{RSeField(&KWx3daViewNode::m_view)};
  static constexpr auto PostRestore = &KWx3daViewNode::PostRestore;
  static constexpr auto PostClone = &KWx3daViewNode::PostClone;
};
RSE_REGISTER(KWx3daViewNode)
KWTG_REGISTER_BOOL_ATTR(KWx3dAnnoNodeVisAttribute, TGxOccSpecAttribute)
KWTG_REGISTER_BOOL_ATTR(KWx3dCompAnnoNodeVisAttribute, TGxOccSpecAttribute)
KWTG_HOOK(KWx3daViewNode, c_pExtra)

KWx3daViewNode::~KWx3daViewNode() { Terminate(); }

// Does not look for an existing node: a second call for the same component adds another, and
// Get3daViewNode still finds the first. The node is initialised before it joins the parent.
RSeRef<KWx3daViewNode> KWx3daViewNode::Create3daViewNode(RSeRef<KWxComponentNode> component, RSeRef<DUx3daView> view) {
  auto* parent = RSe::Cast<TGxGroupNode>(component.Target());
  auto* node = parent ? RSe::New<KWx3daViewNode>(parent, view) : nullptr;
  if (!node) return {};
  node->Initialize(view);
  parent->AddChild(node);
  return node;
}

RSeRef<KWx3daViewNode> KWx3daViewNode::Get3daViewNode(RSeRef<KWxComponentNode> component) {
  const auto* parent = RSe::Cast<TGxGroupNode>(component.Target());
  return parent ? FindChild<KWx3daViewNode>(*parent) : nullptr;
}

void KWx3daViewNode::OnRemoveObs(RSeOneObjectObserver* observer) {
  // The slot is emptied rather than removed, so the other observer keeps its index. An unknown
  // observer changes nothing.
  std::ranges::replace(m_observers, observer, nullptr);
}

void KWx3daViewNode::AddToXML(TGxXMLContext* xml) const {
  // Calls TGxSceneNode directly, passing over the group's level, and writes the children itself
  // inside this element.
  xml->Level(XmlName::Node, u"KWx3daViewNode", [&] {
    TGxSceneNode::AddToXML(xml);
    for (const TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*this)) child->AddToXML(xml);
  });
}

bool KWx3daViewNode::PassesVisitFilter(TGxNodeVisitFilter* filter) {
  // Without a filter the node is visited; a filter with the annotations flag set keeps it out.
  return !filter || !filter->GetFilterFlag(TGxNodeVisitFilter::Annotations);
}

void KWx3daViewNode::OnInitialize(RSeRef<RSeIDed> model) {
  // A view that is already there wins, though the hook still gets the model as passed.
  if (!m_view.HasTarget()) m_view = RSeRef<DUx3daView>(model);
  c_pExtra->OnInitialize(*this, model);
}

void KWx3daViewNode::OnTerminate() { c_pExtra->OnTerminate(*this); }

UTxResult KWx3daViewNode::PostRestore(RSeMetaContext&) {
  Initialize(m_view);
  return {};
}

UTxResult KWx3daViewNode::PostClone(KWx3daViewNode*, RSeCloneCommander*) {
  const RSeSegment* segment = RSe::SegmentOf(this);
  // While the segment is loading, PostRestore is left to do this. A clone without a view is not
  // initialised here, and one outside a segment counts as not loading.
  if (m_view.HasTarget() && !(segment && segment->IsLoading())) Initialize(m_view);
  return {};
}
