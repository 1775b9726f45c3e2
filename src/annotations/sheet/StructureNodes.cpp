/*
 * Registers the scene nodes for borders, title blocks, callouts, part lists and cross hatches,
 * each with the head of its hook. A registered parent is the next registered class, so the
 * templates between a node and its base do not appear, and a row lists the m_model that its class
 * gets from TypedNode. Little behaviour is added here: cross hatches guard their initialisation
 * and their drawing passes, and questions about a callout's scale go to the hook.
 */
#include "annotations/sheet/StructureNodes.h"

#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <utility>

RSE_REGISTER_FIELDS(DLxDrawBorderNode, DLxSketchNode, RSeField(&Self::m_model))
KWTG_HOOK(DLxDrawBorderNode, c_pExtra)

RSE_REGISTER_PLAIN(DLxDefDrawBorderNode, DLxDrawBorderNode)
KWTG_HOOK(DLxDefDrawBorderNode, c_pExtra)

RSE_REGISTER_FIELDS(DLxTitleBlockNode, DLxSketchNode, RSeField(&Self::m_model))
KWTG_HOOK(DLxTitleBlockNode, c_pExtra)

RSE_REGISTER_FIELDS(DLxDetailViewCalloutNode, DLxAnnotationInstanceNode, RSeField(&Self::m_model))
KWTG_HOOK(DLxDetailViewCalloutNode, c_pExtra)

template <>
struct RSeRow<DLxPartListNode> {
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxPartListNode";
  static constexpr std::tuple fields{RSeField(&DLxPartListNode::m_model)};
  // A clone goes through SetUpClone, so the hook gets SetSelector once more for it.
  static constexpr auto PostClone = &DLxPartListNode::SetUpClone;
};
RSE_REGISTER(DLxPartListNode)
KWTG_HOOK(DLxPartListNode, c_pExtra)

template <>
struct RSeRow<DLxCrossHatchNode> {
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxCrossHatchNode";
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&DLxCrossHatchNode::m_model)};
  static constexpr auto PostRestoreMigrate = &DLxCrossHatchNode::PostRestoreMigrate;
  static constexpr auto PostClone = &DLxCrossHatchNode::PostClone;
};
RSE_REGISTER(DLxCrossHatchNode)
KWTG_HOOK(DLxCrossHatchNode, c_pExtra)

void DLxTitleBlockNode::GetGeomBoundingBox(RSeRef<TGxDisplayList> list, BBox& box) {
  // The box is reset only at the first item that counts, so a missing list, or one with nothing
  // but texts, leaves the caller's box alone. For a text, a line and a circle the reset comes at
  // the line.
  bool isFirst = true;
  for (std::int32_t i = 0; list.HasTarget() && i < list->Size(); ++i) {
    TGxDisplayListItem* item = list->GetItem(i).GetTarget();
    if (!item || RSe::Cast<TGxDisplayListText>(item)) continue;
    if (std::exchange(isFirst, false)) box = {};
    box.Extend(item->BoundingBox(nullptr));
  }
}

double DLxDetailViewCalloutNode::GetParentScale() const { return c_pExtra->GetParentScale(*this); }

// --- Cross hatches ---------------------------------------------------------------------------------------------------

void DLxCrossHatchNode::OnInitialize(RSeRef<RSeIDed> model) {
  // Without a model object neither the base nor the hook is initialised.
  if (m_model.HasTarget()) Thin::OnInitialize(model);
}

void DLxCrossHatchNode::RealizeNode(TGxRealizationContext* context) {
  if (Retains2D()) Realize2D(*this, context);
  else TGxSceneNode::RealizeNode(context);
}

bool DLxCrossHatchNode::IsOkayToRenderThisPass(TGxRenderContext* context) {
  return m_model.HasTarget() && IsPrinting(context, PrintCrossHatches);
}

UTxResult DLxCrossHatchNode::PostRestoreMigrate(RSeMetaContext&) {
  QueueInSceneSegment(this, UTxLiteralStr(u"DLxFixCrossHatchNodesInWrongSegmentMigrator"), true);
  return {};
}

UTxResult DLxCrossHatchNode::PostClone(DLxCrossHatchNode*, RSeCloneCommander*) {
  // Unlike the part list's, this step does not call SetSelector again; it only hands the clone to
  // the hook.
  c_pExtra->AddToScene(this);
  return {};
}
