/*
 * Keeps the display list of a 3D sketch in step with the sketch, and carries the node through
 * saving, loading and copying. The hook makes the items; this class decides when. A rebuild clears
 * list and maps and has the hook fill them within the same call, while a loaded or copied node
 * goes on with the items it has, so its maps may know less than its list shows.
 */
#include "sketchnodes/sketch/S3xSketch3dNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/model/SketchObjects.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "sketchnodes/sketch/SketchAttributes.h"

template <>
struct RSeRow<S3xSketch3dNode> {
  using Parent = TGxSpatialDLNode;
  using N = S3xSketch3dNode;
  static constexpr UTxLiteralStr name = u"S3xSketch3dNode";
  static constexpr std::uint16_t version = 4;
  // Since names the first version that has a field: a version 2 document brings everything here
  // but m_nodeId.
  static constexpr std::tuple fields{RSeField(&N::m_sketch),
                                     RSeField(&N::m_geometry).NotCloned(),
                                     RSeField(&N::m_visibilityCache),
                                     RSeField(&N::m_constraints).Since(1).NotCloned(),
                                     RSeField(&N::m_isListValid).Since(2).NotCloned(),
                                     RSeField(&N::m_nodeId).Since(3).NotCloned()};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto Load = &N::Load;
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto Clone = &N::Clone;
  static constexpr auto PostClone = &N::InitializeCloned;
};
RSE_REGISTER(S3xSketch3dNode)
KWTG_HOOK(S3xSketch3dNode, c_pExtra)

S3xSketch3dNode::S3xSketch3dNode(const RSeRef<RDxSketch3d>& sketch) : m_sketch(sketch), m_isListValid(true) {
  Initialize(sketch);
  if (sketch.HasTarget()) {
    c_pExtra->UpdateSketchCache(this, sketch);
    // The call names its class because no override of a derived class can be reached from a
    // constructor.
    S3xSketch3dNode::Invalidate(true, Rebuild);
  }
  PushUserVisibility();
}

S3xSketch3dNode::~S3xSketch3dNode() { Terminate(); }

// OnTerminate has to run while Model() still gives the old sketch, and OnInitialize once the new
// one is in place. The rebuild also follows for an empty sketch, as it clears away what showed the
// old one.
void S3xSketch3dNode::SetSketch(RSeRef<RDxSketch3d> sketch) {
  if (sketch == m_sketch) return;
  OnTerminate();
  m_sketch = sketch;
  if (sketch.HasTarget()) OnInitialize(sketch);
  Invalidate(false, Rebuild);
}

bool S3xSketch3dNode::IsActive() { return c_pExtra->IsSketchActive(this); }

void S3xSketch3dNode::AddSplineHandlesToDisplayList(RSeRef<RDxGeometry3>& spline) {
  c_pExtra->AddSplineHandlesToDisplayList(this, spline);
}

void S3xSketch3dNode::RemoveSplineHandlesFromDisplayList() { c_pExtra->RemoveSplineHandlesFromDisplayList(this); }

void S3xSketch3dNode::EraseFromMaps(const RSeRefBase& model) {
  EraseIn(model, m_geometry, m_constraints, m_boxes, m_dots);
}

void S3xSketch3dNode::CleanUp() {
  m_geometry.clear();
  m_constraints.clear();
  m_boxes.clear();
  m_dots.clear();
  // An empty list has no item without an entry, so the maps count as whole again, whatever a copy
  // or a load left in the flag.
  m_areMapsWhole = true;
  ClearDisplayList();
}

// Only Rebuild does work here; the base class hears of it twice, first as Appearance and then as
// the code that CodeForBase makes of it. The hook gets no graphics context and must build without
// one.
void S3xSketch3dNode::Invalidate(bool deep, std::int32_t code) {
  if (code == Rebuild) {
    CleanUp();
    c_pExtra->BuildDisplayList(this, nullptr);
    TGxSpatialDLNode::Invalidate(deep, Appearance);
  }
  TGxSpatialDLNode::Invalidate(deep, CodeForBase(code));
}

bool S3xSketch3dNode::IsVisible(TGxSceneContext* context) {
  const SmartPtr<KWxSketch3dNodeVisAttribute> attribute = FindAttr<KWxSketch3dNodeVisAttribute>(context);
  return !attribute || attribute->GetVisibility();
}

void S3xSketch3dNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  RSeRef<TGxDisplayList> constraints;
  if (!stack || !GetConstraintsDL(constraints)) return;
  const auto chosen = FindAttr<KWxSketchDimsVisAttribute>(context);
  const auto forNow = FindAttr<SCxSketchDimensionVisibilityAttr>(context);
  // The attribute for now goes before the chosen one. With chosen visible and forNow hidden, this
  // call passes false, while the one below still passes true, as it follows the chosen attribute
  // alone.
  if (chosen || forNow)
    ShowConstraints(*stack, *constraints.GetTarget(), forNow ? forNow->IsVisible() : chosen->GetVisibility());
  if (chosen) ShowAndOfferConstraints(*stack, *constraints.GetTarget(), chosen->GetVisibility());
}

void S3xSketch3dNode::Render(TGxRenderContext* context) { TGxDataUtil::RenderSketch(this, context); }

void S3xSketch3dNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  TGxDisplayListNode::Select(context);
}

void S3xSketch3dNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSpatialDLNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"DisplayListValid", m_isListValid);
  attrs.AddAttr(u"DCSegVisiblityCache", m_visibilityCache);
  attrs.AddAttr(u"Observing", false);  // nothing sets these two; who reads dumps expects the lines
  attrs.AddAttr(u"Destroy", false);
}

void S3xSketch3dNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Documents -------------------------------------------------------------------------------------------------------

void S3xSketch3dNode::BeforeSave(RSeStream&) {
  // A sketch that is not loaded is left alone, and the cache is saved with the value it has.
  if (m_sketch.IsLoaded()) c_pExtra->UpdateSketchCache(this, m_sketch);
}

void S3xSketch3dNode::Load(RSeStream& stream) {
  constexpr std::uint16_t c_firstWithConstraints = 1, c_firstThatSaysSo = 2;
  const std::uint16_t version = stream.GetMetaContext().GetMT()->Version();
  // Version 0 and 1 documents lack the flag and count as valid. Version 0 also lacks the
  // constraint map, so its maps are not whole even when m_geometry has entries.
  if (version < c_firstThatSaysSo) m_isListValid = true;
  m_areMapsWhole = version >= c_firstWithConstraints && !m_geometry.empty();  // a copy was saved without them
}

UTxResult S3xSketch3dNode::PostRestoreMigrate(RSeMetaContext&) {
  Initialize(m_sketch);
  QueueForNodeId(this, RSe::SegmentOf(this));
  return {};
}

// The copy gets neither of the stored maps, so it says that they are not whole until its first
// rebuild.
UTxResult S3xSketch3dNode::Clone(S3xSketch3dNode* target, RSeCloneCommander*) {
  target->m_isListValid = true;
  target->m_areMapsWhole = false;
  return {};
}
