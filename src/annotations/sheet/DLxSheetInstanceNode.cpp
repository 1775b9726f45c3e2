/*
 * Draws a sheet as paper, a border colour and the node's own list, and answers for its size,
 * colours and box. Questions of looks go through the getters to the hook, whose defaults come back
 * to the node's list and stored size. OnRender gathers what the hook says, has DrawPaperAndList
 * draw, then records the result in the render statistics. BeforeSave copies the hook's size into
 * the stored fields, from which the default hook answers after a load.
 */
#include "annotations/sheet/DLxSheetInstanceNode.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/HiddenItem.h"
#include "annotations/sheet/SheetMigration.h"
#include "annotations/sheet/WithheldItems.h"
#include "framework/core/Registry.h"
#include "host/framework/documents/SVxApp.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTxUtil.h"

#include <optional>

template <>
struct RSeRow<DLxSheetInstanceNode> {
  using N = DLxSheetInstanceNode;
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxSheetInstanceNode";
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&N::m_model), RSeField(&N::m_zMax), RSeField(&N::m_zMin),
                                     RSeField(&N::m_width), RSeField(&N::m_height)};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(DLxSheetInstanceNode)
KWTG_HOOK(DLxSheetInstanceNode, c_pExtra)

DLxSheetInstanceNode::DLxSheetInstanceNode(RSeRef<DLxSheetInstance> sheet) : Thin(sheet) {
  SetVisibility(true);
  // The hook gets to set up the text styles before SetUp runs.
  c_pExtra->SetUpTextStyleManager(this, sheet);
  SetUp();
  SetDefaultSize();
}

// Serves new sheets and those of version 0, which stored no size: paper of 40 by 40, with z from 0
// to 100.
void DLxSheetInstanceNode::SetDefaultSize() { m_zMin = 0, m_zMax = 100, m_width = m_height = 40; }

// --- What it looks like ----------------------------------------------------------------------------------------------

GRxColor DLxSheetInstanceNode::GetSheetColor() { return c_pExtra->GetSheetColor(this); }
GRxColor DLxSheetInstanceNode::GetSheetBorderColor() { return c_pExtra->GetSheetBorderColor(this); }
double DLxSheetInstanceNode::GetSheetWidth() { return c_pExtra->GetSheetWidth(this); }
double DLxSheetInstanceNode::GetSheetHeight() { return c_pExtra->GetSheetHeight(this); }
double DLxSheetInstanceNode::GetSheetZMax() { return c_pExtra->GetSheetZMax(this); }
double DLxSheetInstanceNode::GetSheetZMin() { return c_pExtra->GetSheetZMin(this); }

// Falls back to the given colour in two cases: there is no item, or the item has no colour
// attribute of its own.
static GRxColor ColorOf(const RSeRef<TGxDisplayListItem>& item, const GRxColor& otherwise) {
  if (!item.HasTarget()) return otherwise;
  auto* color = RSe::Cast<TGxColorMaterialPrimAttr>(item->FindAttribute(TGxPrimitiveAttrType::ColorMaterial).get());
  return color ? color->GetColor() : otherwise;
}

static RSeRef<TGxDisplayListItem> BoundaryIn(const RSeRef<TGxDisplayList>& list, std::int32_t depth) {
  return list.HasTarget() ? list->FindItem(SheetItemId::Boundary, depth) : nullptr;
}

RSeRef<TGxDisplayListItem> DLxSheetInstanceNode::Extra::GetBoundaryDisplay(DLxSheetInstanceNode* node,
                                                                           TGxGraphicsContext*) {
  // Looks at depth 0, while GetSheetBorderColor accepts any depth. For the same list, one may find
  // a boundary where the other finds none.
  return BoundaryIn(node->GetDisplayList(), 0);
}

GRxColor DLxSheetInstanceNode::Extra::GetSheetColor(DLxSheetInstanceNode* node) {
  // The display list is itself an item, so a colour set on the whole list is the paper's. Without
  // one the paper is light grey.
  return ColorOf(node->GetDisplayList(), {0.93f, 0.93f, 0.93f, 1});
}

GRxColor DLxSheetInstanceNode::Extra::GetSheetBorderColor(DLxSheetInstanceNode* node) {
  return ColorOf(BoundaryIn(node->GetDisplayList(), TGxDisplayList::c_anyDepth), {});
}

// --- Drawing, picking, boxes -----------------------------------------------------------------------------------------

void DLxSheetInstanceNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  // Without a graphics context nothing is drawn, and the statistics keep their former flags.
  if (!graphics) return;
  const bool isModelSpace = c_pExtra->IsOrlaModelSpaceSheet(this);
  const RSeRef<TGxDisplayListItem> boundary = c_pExtra->GetBoundaryDisplay(this, graphics);
  if (isModelSpace) DLxDisplayListUtils::DrawHilited(graphics, boundary, false, nullptr, false);
  // Declared out here and not inside the condition, so that it lasts until the end of the method
  // and still covers the list that DrawPaperAndList draws.
  std::optional<HiddenItem> withoutBoundary;
  if (!isModelSpace && ShowsOnlyTheDrawing(context) && boundary.HasTarget())
    withoutBoundary.emplace(*boundary.GetTarget());

  // Asked once, so that the paper drawn and the colour given to the scheme below are the same.
  const GRxColor paper = GetSheetColor();
  DrawPaperAndList(*context, attributes, paper);

  std::uint32_t& flags = context->GetStatistics()->flags;
  // Cleared first and then set if needed, or a sheet drawn after one of model space would keep
  // that one's flag.
  flags &= ~std::uint32_t{TGxRenderStatistics::IsModelSpaceSheet};
  if (isModelSpace) flags |= TGxRenderStatistics::IsModelSpaceSheet;
  if (UTxUtil::IsVornick()) CurrentScheme().UpdateKorvadForegroundColor(paper);
}

void DLxSheetInstanceNode::DrawPaperAndList(TGxRenderContext& context, TGxPrimAttrCtx* attributes,
                                            const GRxColor& paper) {
  const TGxGraphicsContext& graphics = *context.GraphicsContext();
  GRxDrawTarget* target = graphics.GetDrawTarget();
  // Restores depth test and colour when the method ends, so both changes below also reach the list
  // but not what is drawn after this node.
  const GRxPushedState state(target, GRxState::DepthTest | GRxState::Color);
  target->EnableDepthTest(false);
  const GRxColor border = GetSheetBorderColor();

  // Two ways lead to paper: an ordinary draw on the screen under a hook that isn't Tessaly, or the
  // render style SheetPaper in any draw. If neither holds, only the rectangle is left out; the
  // list is still drawn.
  const bool isOnViewersScreen = !ShowsOnlyTheDrawing(&context) && !c_pExtra->IsTessaly();
  if (isOnViewersScreen || graphics.IsRenderStyleOn(TGxRenderStyle::SheetPaper)) {
    const double w = GetSheetWidth(), h = GetSheetHeight();
    // Two triangles that share the diagonal from the origin to (w, h). At the default size they
    // are (0,0), (0,40), (40,40) and (40,40), (0,0), (40,0).
    const OlGePoint3d corners[] = {{0, 0, 0}, {0, h, 0}, {w, h, 0}, {w, h, 0}, {0, 0, 0}, {w, 0, 0}};
    target->SetColor(paper);
    target->DrawTriangles(corners);
  }
  // Set after the paper, which has changed the current colour, and also when no paper was drawn.
  // The list therefore starts in the border colour.
  target->SetColor(border);
  TGxSpatialDLNode::OnRender(&context, attributes);
}

void DLxSheetInstanceNode::Select(TGxSelectionContextBase* context) { c_pExtra->Select(this, context); }

// The model space box needs a context and a model as well as the hook's consent. If one is
// lacking, the sheet gets the ordinary box of its base class.
BBox DLxSheetInstanceNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  return HasModelSpaceBox(context) ? GetOrlaMSBoundingBox(context) : Thin::OnBoundingBox(context, attributes);
}

BBox DLxSheetInstanceNode::GetOrlaMSBoundingBox(TGxSceneContext* context) {
  return HasModelSpaceBox(context) ? c_pExtra->GetOrlaMSBoundingBox(this, context)
                                   : TGxDisplayListNode::BoundingBox(context);
}

// Both of the above ask the same, or they would call each other for ever.
bool DLxSheetInstanceNode::HasModelSpaceBox(const TGxSceneContext* context) {
  return m_model.HasTarget() && context && c_pExtra->IsOrlaModelSpaceSheet(this);
}

void DLxSheetInstanceNode::AddToXML(TGxXMLContext* xml) const {
  // Must come before the base class writes, so that the XML isn't made from views that are still
  // being computed. The default hook has nothing to wait for.
  c_pExtra->WaitForPreciseViews();
  Thin::AddToXML(xml);
}

// --- Documents -------------------------------------------------------------------------------------------------------

void DLxSheetInstanceNode::BeforeSave(RSeStream&) {
  // Asks the hook through the getters, since the fields may differ from what it answers. Under the
  // default hook each field is just assigned its own value.
  m_zMax = GetSheetZMax();
  m_zMin = GetSheetZMin();
  m_width = GetSheetWidth();
  m_height = GetSheetHeight();
}

void DLxSheetInstanceNode::LoadMigrate(RSeStream& stream) {
  stream.Read(m_model);
  // Version 0 ends after the model. Reading on would take the next object's data for sizes.
  if (StoredVersionIn(stream) == 0) return SetDefaultSize();
  // The order is that of the stream, with the maximum of z before the minimum; it must stay as it
  // is.
  for (double* size : {&m_zMax, &m_zMin, &m_width, &m_height}) stream.Read(*size);
}

UTxResult DLxSheetInstanceNode::PostRestoreMigrate(RSeMetaContext&) {
  // Only queues work for this node; the sheet isn't changed during the restore.
  QueueInSceneSegment(this, {RSeMeta<DLxSheetInstanceNode>::Get(), 1});
  return {};
}
