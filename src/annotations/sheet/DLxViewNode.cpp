/*
 * Draws what the user points at in a drawing's views, namely borders and edges, and readies views
 * after loading or copying. The hook finds the display items; the code here sets matrix,
 * attributes and state around each draw and puts them back. Both kinds of view share DrawBorder
 * and differ in the values of their Border. Edges lie deeper in nested lists, so Highlight first
 * enters those lists through InItsLists. The migrators at the end tidy old draft views and their
 * sheets.
 */
#include "annotations/sheet/DLxViewNode.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Children.h"
#include "framework/core/Registry.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxMarkedItem.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <limits>
#include <utility>

template <>
struct RSeRow<DLxViewNode> {
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxViewNode";
  static constexpr std::tuple fields{RSeField(&DLxViewNode::m_model)};
  static constexpr auto PostRestore = &DLxViewNode::PostRestore;
  static constexpr auto PostClone = &DLxViewNode::PostClone;
};
RSE_REGISTER(DLxViewNode)
KWTG_HOOK(DLxViewNode, c_pExtra)

template <>
struct RSeRow<DLxDraftViewNode> {
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxDraftViewNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&DLxDraftViewNode::m_model)};
  static constexpr auto PostRestoreMigrate = &DLxDraftViewNode::PostRestoreMigrate;
  static constexpr auto PostClone = &DLxDraftViewNode::PostClone;
};
RSE_REGISTER(DLxDraftViewNode)
KWTG_HOOK(DLxDraftViewNode, c_pExtra)

using namespace DLxDisplayListUtils;

// --- Borders ---------------------------------------------------------------------------------------------------------

namespace {

struct Border {
  RSeRef<TGxDisplayListItem> item;
  RSeRef<RSeIDed> view;
  std::int32_t priority;  // of its visibility
  // True if a highlighted border is to remain visible until it is next drawn without highlight.
  bool staysAfterHighlight;
};

void DrawBorder(TGxGraphicsContext* graphics, DLxAnnotationInstanceNode& node, const Border& border, bool highlighted,
                bool hiliteDraw) {
  if (!graphics) return;
  const GRxPushedState state(graphics->GetDrawTarget(), GRxState::Camera | GRxState::ModelingMatrix |
                                                            GRxState::LineStyle | GRxState::Color | GRxState::Material);
  // The qualified call skips any override of Matrix in the view classes, so both kinds are placed
  // by the same rule.
  graphics->GetDrawTarget()->SetModelingMatrix(node.DLxAnnotationInstanceNode::Matrix(nullptr));
  if (!border.item.HasTarget()) return;
  const SmartPtr<TGxPrimitiveAttr> own = border.item->FindAttribute(TGxPrimitiveAttrType::Visibility);
  // An item without a visibility attribute counts as visible. This is read before the code below
  // changes the visibility.
  const bool wasVisible = !own || own->ShowsItem();

  if (highlighted) {
    // The border is usually hidden between draws, so it is made visible before it is highlighted.
    SetItemVisibility(border.item, true, border.priority, true);
    GRxColor color = GetPreSelectionColor(border.view);
    DrawHilited(graphics, border.item, hiliteDraw, &color, false);
  } else {
    const TGxMarkedItem marked(*border.item.GetTarget());
    marked.Push(RSe::New<TGxColorMaterialPrimAttr>(border.item, GetScreenColor(border.view), 1));
    border.item->Draw(graphics, graphics->GetPrimAttrCtx());
  }
  // Take a hidden border of a draft view. Highlighting leaves it visible, a change, so the node is
  // invalidated; highlighting it again changes nothing; drawing it plainly hides it and
  // invalidates once more. A model view's border ends hidden every time, so it invalidates only if
  // it was visible before.
  const bool staysVisible = highlighted && border.staysAfterHighlight;
  if (!staysVisible) SetItemVisibility(border.item, false, border.priority, true);
  if (staysVisible != wasVisible) node.Invalidate(false, TGxSceneNode::Appearance);  // views have recorded the other
}

// Of each level the visibility counts, else the layer; of the levels the highest priority, the innermost of equals.
bool IsShown(const TGxDisplayListItem& item) {
  bool isShown = true;
  std::int32_t priority = std::numeric_limits<std::int32_t>::min();
  for (const TGxDisplayListItem* level = &item; level; level = level->GetParent().GetTarget()) {
    SmartPtr<TGxPrimitiveAttr> attribute = level->FindAttribute(TGxPrimitiveAttrType::Visibility);
    if (!attribute) attribute = level->FindAttribute(TGxPrimitiveAttrType::Layer);
    // Levels are walked from the item outwards, and an equal priority is passed over, so the inner
    // one wins. An item hidden at 1 in a list shown at 4 is shown; with both at 4 it is hidden. If
    // no level has an attribute, the item is shown.
    if (!attribute || attribute->GetPriority() <= priority) continue;
    priority = attribute->GetPriority();
    isShown = attribute->ShowsItem();
  }
  return isShown;
}

}  // namespace

// --- Views of a model ------------------------------------------------------------------------------------------------

void DLxViewNode::Select(TGxSelectionContextBase* context) { c_pExtra->Select(this, context); }

bool DLxViewNode::IsOkayToRenderThisPass(TGxRenderContext* context) {
  return IsPrinting(context, PrintViews1 | PrintViews2);
}

void DLxViewNode::DrawViewBorder(TGxGraphicsContext* graphics, bool highlighted, bool hiliteDraw) {
  const Border border{c_pExtra->GetBorderDisplay(this), m_model, 4, false};
  DrawBorder(graphics, *this, border, highlighted, hiliteDraw);
}

void DLxViewNode::DrawEdge(TGxGraphicsContext* graphics, DLxEdgeProxy* edge, bool hiliteDraw, std::int32_t index) {
  if (!graphics) return;
  const GRxPushedState state(graphics->GetDrawTarget(), GRxState::DepthTest);
  // Keeps geometry in front of the edge from covering its highlight.
  graphics->GetDrawTarget()->EnableDepthTest(false);
  std::vector<RSeRef<TGxDisplayListItem>> items;
  c_pExtra->GetEdgeItems(this, edge, &items);

  // The index counts from 1, so 2 picks items[1], and that item is highlighted without asking
  // IsShown. Zero, a negative index or one beyond the last item means all the shown items instead.
  // The comparison is by value, as index is signed and size() is not.
  if (index >= 1 && std::cmp_less_equal(index, items.size())) return Highlight(*graphics, items[index - 1], hiliteDraw);
  for (const RSeRef<TGxDisplayListItem>& item : items)
    if (item.HasTarget() && IsShown(*item.GetTarget())) Highlight(*graphics, item, hiliteDraw);
}

void DLxViewNode::Highlight(TGxGraphicsContext& graphics, const RSeRef<TGxDisplayListItem>& item, bool hiliteDraw) {
  if (!item.HasTarget()) return;
  // Must live until the draw is done: it puts the item where its lists place it, with their
  // attributes, and its end undoes both.
  const InItsLists placed(graphics, *item.GetTarget());
  GRxColor color = GetPreSelectionColor(m_model);
  DrawHilited(&graphics, item, hiliteDraw, &color, false);
}

// Recurses before it applies, so the outermost list comes first and inner lists can override it.
void DLxViewNode::ApplyParentAttributes(RSeRef<TGxDisplayList> parent, TGxPrimAttrCtx* attributes) {
  if (!parent.HasTarget()) return;
  ApplyParentAttributes(parent->GetParent(), attributes);
  parent->ApplyAttributes(attributes);
}

void DLxViewNode::UnApplyParentAttributes(RSeRef<TGxDisplayList> parent, TGxPrimAttrCtx* attributes) {
  // Goes from the innermost list outwards, the reverse of applying: if A holds B, A and B are
  // applied in that order, then B and A are undone.
  for (; parent.HasTarget(); parent = parent->GetParent()) parent->UnApplyAttributes(attributes);
}

static void EnterPlaceOf(const TGxDisplayList* list, GRxDrawTarget& target) {
  if (!list) return;
  // Outer lists first, so that a list B within A gives the matrix M * A * B. The other order would
  // misplace items in nested lists. Lists without a transform add nothing.
  EnterPlaceOf(list->GetParent().GetTarget(), target);
  if (const OlGeMatrix3d* transform = list->GetTransform())
    target.SetModelingMatrix(target.GetModelingMatrix() * *transform);
}

DLxViewNode::InItsLists::InItsLists(TGxGraphicsContext& graphics, TGxDisplayListItem& item)
    : m_graphics(graphics), m_list(item.GetParent()), m_state(graphics.GetDrawTarget(), GRxState::ModelingMatrix) {
  // The state has been saved by now, as members are initialised before this body runs.
  EnterPlaceOf(m_list.GetTarget(), *graphics.GetDrawTarget());
  ApplyParentAttributes(m_list, graphics.GetPrimAttrCtx());
}

// Undoes the attributes here; the matrix follows when m_state is destroyed, after this body.
DLxViewNode::InItsLists::~InItsLists() { UnApplyParentAttributes(m_list, m_graphics.GetPrimAttrCtx()); }

UTxResult DLxViewNode::PostRestore(RSeMetaContext&) {
  m_isRestoring = false;
  return {};
}

UTxResult DLxViewNode::PostClone(DLxViewNode* source, RSeCloneCommander*) {
  m_isRestoring = false;
  // The copy takes its place from the source before the hook adds it to the scene, so it never
  // enters the scene unplaced.
  SetTransform(source->Matrix(nullptr));
  c_pExtra->AddToScene(this);
  return {};
}

// --- Draft views -----------------------------------------------------------------------------------------------------

double DLxDraftViewNode::GetViewScale() { return c_pExtra->GetViewScale(this); }

void DLxDraftViewNode::Select(TGxSelectionContextBase* context) { c_pExtra->Select(this, context); }

void DLxDraftViewNode::DrawViewBorder(TGxGraphicsContext* graphics, bool highlighted, bool hiliteDraw) {
  // Unlike a model view's, this border stays visible after a highlight.
  const Border border{c_pExtra->GetBorderDisplay(this), m_model, 1, true};
  DrawBorder(graphics, *this, border, highlighted, hiliteDraw);
}

UTxResult DLxDraftViewNode::PostClone(DLxDraftViewNode* source, RSeCloneCommander*) {
  SetTransform(source->Matrix(nullptr));
  c_pExtra->AddToScene(this);
  return {};
}

UTxResult DLxDraftViewNode::PostRestoreMigrate(RSeMetaContext&) {
  QueueInSceneSegment(this, {RSeMeta<DLxDraftViewNode>::Get(), 0});
  return {};
}

static void CompactList(TGxDisplayListNode& view) {
  if (TGxDisplayList* list = view.GetDisplayList().GetTarget()) list->Compact();
}
static Migrator<TGxDisplayListNode, CompactList> s_compactLists(u"DLxCompactDLxDraftViewNodeDisplayListMigrator");

// Old sheets may name a draft view more than once.
static void RemoveDuplicates(TGxGroupNode& sheet) {
  // Collected in full before any change, because the second loop alters the children that this one
  // walks. Children A, B, A give A, B, so each view is taken out and put back in one turn only.
  std::vector<DLxDraftViewNode*> views;
  for (DLxDraftViewNode* view : ChildrenOf<DLxDraftViewNode>(sheet))
    if (std::ranges::find(views, view) == views.end()) views.push_back(view);
  for (DLxDraftViewNode* view : views) {
    sheet.RemoveChild(view);
    sheet.AddChild(view);
  }
}
static Migrator<TGxGroupNode, RemoveDuplicates> s_removeDuplicates(u"DLxRemoveDuplicateDLxDraftViewNodeMigrator");
