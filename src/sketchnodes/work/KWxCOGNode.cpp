/*
 * Implements the node for the centre of gravity of a component: its own glyph, which the hook
 * draws, and four children for the point and planes. Drawing, picking and asking for the box first
 * make sure that the glyph is built, and PopulateDisplayList leaves the filling to the hook. A
 * deep invalidation, a new model or termination clears the populated flag. Stored nodes are handed
 * to the hook again after loading, and older documents get the missing nodes by migration.
 */
#include "sketchnodes/work/KWxCOGNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/FilledOnce.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "sketchnodes/work/COGWorkNodes.h"
#include "sketchnodes/work/WorkGlyphs.h"

using namespace workglyph;

RSE_REGISTER_FIELDS(KWxCOGAttribute, TGxSceneVisibilityAttr, RSeField(&Self::m_visibilityCache))

template <>
struct RSeRow<KWxCOGNode> {
  using Parent = TGxDisplayListNode;
  using N = KWxCOGNode;
  static constexpr UTxLiteralStr name = u"KWxCOGNode";
  static constexpr std::uint16_t version = 1;
  static constexpr bool passesBaseResult = true;
  // A clone takes over the component but not the centre or the flags, so it does not pass for
  // populated on the strength of items that belong to the original.
  static constexpr std::tuple fields{RSeField(&N::m_component), RSeField(&N::m_centre).NotCloned(),
                                     RSeField(&N::m_flags).NotCloned()};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(KWxCOGNode)
KWTG_HOOK(KWxCOGNode, c_pExtra)

// Gives the parts and assemblies of documents from before centres of gravity one each.
class KWxCreateCOGNodeMigrator : public RSeSegmentMigrator {
 public:
  KWxCreateCOGNodeMigrator() : RSeSegmentMigrator(u"KWxCreateCOGNodeMigrator") {}
  void Migrate(RSeSegmentMigrationContext* context) override {
    ForEachQueued<KWxComponentNode>(context, [](KWxComponentNode& node) {
      // The constructor adds the point and the three planes itself, so this one call brings five
      // nodes into the tree.
      node.AddChild(RSe::New<KWxCOGNode>(&node, node.GetLogicalComponent()));
    });
  }
};
static KWxCreateCOGNodeMigrator s_createCOGNodes;

KWxCOGAttribute::KWxCOGAttribute(bool visible, bool visibilityCache, std::int32_t priority)
    : TGxSceneVisibilityAttr(visible), m_visibilityCache(visibilityCache) {
  // Set apart, because the base constructor is given only the visibility. The cached visibility is
  // an independent value and may differ from it.
  SetPriority(priority);
}

KWxCOGNode::KWxCOGNode(RSeRef<RDxComponent> component) : m_component(component) {
  Enable2DComponent(true);  // its box does not tell how far it reaches on the screen
  // A new centre starts hidden. The children look up this attribute before a save to decide
  // whether their items are worth building.
  PushAttr<KWxCOGAttribute>(*this, false, false, 1);
  TGxDisplayList& list = *m_displayList.GetTarget();
  PushInFront(list);
  PushScreenSize(list);
  Push<TGxSelectablePrimAttr>(list, false, c_own);
  // DLPopulated is left out, since the list has no glyph yet.
  m_flags = OutofDate | UseBBox;
  AddChildren();
  // Comes last, so that the hook meets a node that already has its attributes, flags and children.
  c_pExtra->InitializeNode(this, component);
}

// Must be called from this destructor: once a base destructor runs, virtual calls no longer reach
// the overrides of this class, such as OnTerminate.
KWxCOGNode::~KWxCOGNode() { Terminate(); }

void KWxCOGNode::AddChildren() {
  using Plane = KWxCOGWorkplaneNode;
  const RSeRef<KWxCOGNode> self(this);
  AddChild(RSe::New<KWxCOGWorkpointNode>(this, self));
  // Each child gets a reference to this node, from which it reads its position and the visibility.
  for (const Plane::EKind kind : {Plane::XY, Plane::ZY, Plane::XZ}) AddChild(RSe::New<Plane>(this, self, kind));
}

bool KWxCOGNode::GetCachedCGWithUnits(CString& text, const OlGeMatrix3d& matrix) const {
  return c_pExtra->GetCachedCGWithUnits(this, text, matrix);
}

void KWxCOGNode::PopulateDisplayList(TGxSceneContext* context) {
  // Not deep, because a deep one would come back to DropGlyph and clear the list that is about to
  // be filled.
  Invalidate(false, Rebuild);
  // Has to live until the hook has returned, so it needs a name; a temporary would end with its
  // own statement.
  const StoredPlaceKept place(*this);
  c_pExtra->PopulateDisplayList(this, context);
}

void KWxCOGNode::GenVector(RSeRef<TGxDisplayList> list, const OlGeVector3d& vector, GRxMaterial& material) {
  c_pExtra->GenVector(this, list, vector, material);
}

void KWxCOGNode::GhostGlyph(bool ghost) { c_pExtra->GhostGlyph(this, ghost); }

void KWxCOGNode::GenArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction,
                              double length, double radius) {
  AddArrowhead(list, tip, direction, length, radius);
}

// Items and flag go together: with the flag left on, an empty list would pass for a finished
// glyph.
void KWxCOGNode::DropGlyph() {
  ClearDisplayList();
  UnsetFlag(DLPopulated);
}

void KWxCOGNode::Render(TGxRenderContext* context) {
  EnsureBuilt(context);
  Observing::Render(context);
}

void KWxCOGNode::Select(TGxSelectionContextBase* context) {
  EnsureBuilt(context);
  Observing::Select(context);
}

BBox KWxCOGNode::BoundingBox(TGxSceneContext* context) {
  // Without a context nothing is built, and the answer is a default box.
  if (!context) return {};
  EnsureBuilt(context);
  return AnchorBox(*this, context);
}

void KWxCOGNode::Invalidate(bool deep, std::int32_t code) {
  // Only a deep invalidation costs the glyph; a shallow one passes the code on and keeps the
  // items. The glyph is dropped before the base class hears of it.
  if (deep) DropGlyph();
  Observing::Invalidate(deep, code);
}

void KWxCOGNode::OnInitialize(RSeRef<RSeIDed> model) {
  Observing::OnInitialize(model);
  c_pExtra->SetSelector(this);
  // The items stay for now, but no longer count as populated, because they were made for the model
  // before.
  UnsetFlag(DLPopulated);
}

void KWxCOGNode::OnTerminate() {
  Observing::OnTerminate();
  UnsetFlag(DLPopulated);
}

void KWxCOGNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  // Calls the scene node's version directly, passing over the classes between. The flags below get
  // a line each and only when set, so a new node shows OutofDate and UseBBox but not DLPopulated.
  TGxSceneNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"CGPoint", m_centre);
  if (IsFlagOn(DLPopulated)) attrs.AddAttr(u"Flags", u"DLPopulated");
  if (IsFlagOn(OutofDate)) attrs.AddAttr(u"Flags", u"OutofDate");
  if (IsFlagOn(UseBBox)) attrs.AddAttr(u"Flags", u"UseBBox");
  attrs.AddAttr(u"Observing", false);  // nothing sets these two; who reads dumps expects the lines
  attrs.AddAttr(u"Destroy", false);
}

void KWxCOGNode::AddToXML(TGxXMLContext* xml) const {
  xml->Level(XmlName::Attr, u"KWxCOGNode", [&] { TGxDisplayListNode::AddToXML(xml); });
}

UTxResult KWxCOGNode::PostRestore(RSeMetaContext&) {
  // A restored node has not gone through the constructor that takes a component, so the hook is
  // introduced to it here, with the component that was read.
  c_pExtra->InitializeNode(this, m_component);
  return {};
}

UTxResult KWxCOGNode::PostRestoreMigrate(RSeMetaContext& context) {
  const UTxResult result = PostRestore(context);
  // For stored nodes that have no children yet. PostRestore alone must not add them, or nodes
  // saved with their children would have them twice. Its result is returned only after the
  // children are in place.
  AddChildren();
  return result;
}
