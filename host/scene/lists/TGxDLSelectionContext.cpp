/*
 * Carries a pick through display lists: a selector turns the query into a region, asks either the
 * list or its index, and wraps the nearest leaf as the selection. The context holds that region in
 * the coordinates of the item being asked, together with the matrix from there to the list, and a
 * Frame changes both as the walk descends and restores them when it ends. The action asks single
 * items, so it must first enter the lists above them, outermost first. Hit points come back in the
 * innermost frame and have to be brought outwards before the caller sees them.
 */
#include "host/scene/lists/TGxDLSelectionContext.h"

#include "host/rtree/CRTree.h"
#include "host/rtree/CRTreeTraverser.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxIndexKey.h"
#include "host/scene/lists/TGxItemIndex.h"
#include "host/scene/lists/TGxPickReach.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <cmath>

RSE_REGISTER_TRANSIENT(TGxSelection, RSeCountedObj)

TGxSelectionController* TGxSelectionController::Get() {
  static TGxSelectionController controller;
  return &controller;
}

// --- Selector --------------------------------------------------------------------------------------------------------

SmartPtr<TGxSelection> TGxDisplayListSelector::PickNearest(TGxDisplayList& list, TGxPickQuery& pick,
                                                           const OlGeMatrix3d& toWorld) {
  const std::optional<TGxPickRegion> region = TGxPickRegion::Of(pick, toWorld);
  if (!region) return nullptr;
  TGxGraphicsContext* graphics = pick.PickedView();
  TGxDLSelectionContext context(&pick, graphics ? graphics->GetPrimAttrCtx() : nullptr, *region);
  context.SetSelector(this);
  OlGePoint3d hit;
  // An index answers only for the list it serves; any other list is asked directly.
  const bool isMet = m_index && m_index->Serves(&list) ? m_index->Qualify(context, hit) : list.Qualify(&context, hit);
  return isMet ? new TGxSelection(context.NearestItem(), toWorld * hit) : nullptr;
}

void TGxDisplayListSelector::OnHit(TGxDisplayListItem* item, const OlGePoint3d& point) {
  m_hits.emplace_back(item, point);
}

// --- Context ---------------------------------------------------------------------------------------------------------

static TGxPickRegion RegionOf(const TraverserContextBase* traverser) {
  // A traverser of another kind, or none, leaves this frustum without planes.
  TGxFrustumContext frustum;
  if (const auto* planes = dynamic_cast<const FrustumTraverserContext*>(traverser))
    for (const FrustumTraverserContext::Plane& plane : planes->Planes()) frustum.AddPlane(plane.point, plane.normal);
  return TGxPickRegion(frustum);
}

TGxDLSelectionContext::TGxDLSelectionContext(TGxPickQuery* selection, const TGxPrimAttrCtx* attributes,
                                             TraverserContextBase* traverser)
    : TGxDLSelectionContext(selection, attributes, RegionOf(traverser)) {
  // Set in the body, because a constructor that delegates cannot initialise members as well.
  m_traverser = traverser;
}

TGxDLSelectionContext::TGxDLSelectionContext(TGxPickQuery* selection, const TGxPrimAttrCtx* attributes,
                                             const TGxPickRegion& region)
    : m_selection(selection), m_region(region) {
  if (attributes) m_attributes = *attributes;
  if (selection) m_flag = selection->GetFlag();
}

TGxDLSelectionContext::Frame::~Frame() {
  if (!m_outer) return;
  m_context.m_region = m_outer->region;
  m_context.m_matrix = m_outer->matrix;
}

void TGxDLSelectionContext::Frame::Enter(const OlGeMatrix3d& matrix) {
  // Saved only on the first Enter, so one restore in the destructor undoes any number of them.
  if (!m_outer) m_outer = {m_context.m_region, m_context.m_matrix};
  // The region moves inwards by the inverse, while the matrix grows on the right to lead outwards.
  // With a shift of +10 in x, a region around x = 12 becomes one around x = 2, and a point met at
  // 2 maps back to 12.
  m_context.m_region = m_context.m_region.TransformedBy(matrix.inverse());
  m_context.m_matrix = m_context.m_matrix * matrix;
  // Gathers this frame's matrices alone, whereas the context's matrix also holds what outer frames
  // entered.
  m_entered = m_entered * matrix;
}

void TGxDLSelectionContext::Frame::ToOutside(OlGePoint3d& point) const {
  if (m_outer) point = m_entered * point;
}

void TGxDLSelectionContext::EnterItem(TGxDisplayListItem& item, TGxPrimAttrCtx::Scope& scope, Frame& frame) {
  static constexpr std::int32_t c_placing[] = {TGxPrimitiveAttrType::NonScalable, TGxPrimitiveAttrType::Billboard,
                                               TGxPrimitiveAttrType::ScreenSpace};
  // Remembered so that the loop below can tell what the item itself brought: an attribute that was
  // in force before keeps its pointer and is not applied a second time.
  const TGxPrimitiveAttr* before[] = {m_attributes.Find(c_placing[0]), m_attributes.Find(c_placing[1]),
                                      m_attributes.Find(c_placing[2])};
  item.EnterAttributes(scope);

  TGxGraphicsContext* graphics = m_selection ? m_selection->PickedView() : m_attributes.GraphicsContext();
  if (!graphics) return;
  for (std::size_t i = 0; i < std::size(c_placing); ++i) {
    TGxPrimitiveAttr* now = m_attributes.Find(c_placing[i]);
    const auto* placement = now == before[i] ? nullptr : dynamic_cast<TGxPlacement*>(now);
    if (!placement) continue;
    GRxDrawTarget& target = *graphics->GetDrawTarget();
    // The context's matrix already includes placements entered earlier in this loop, so the order
    // of the table matters.
    frame.Enter(placement->Around(item.OwnTransform(), target, target.GetModelingMatrix() * m_matrix));
  }
}

void TGxDLSelectionContext::Met(TGxDisplayListItem& leaf, const OlGePoint3d& point) {
  // The selector hears of each leaf, also of those that lie behind the nearest one.
  if (m_selector) m_selector->OnMet(leaf, m_matrix * point);
  const double depth = m_region.DepthOf(point);
  // Of two leaves at equal depth the first stays. Written as a negation, the test also turns away
  // a depth that is not a number.
  if (!(depth < m_nearest.depth)) return;
  m_nearest = {depth, m_matrix * point};
  m_nearestItem = &leaf;
}

// --- Action ----------------------------------------------------------------------------------------------------------

namespace {

// Walks the index as another context would and shows the action what that reaches.
class Reached : public TraverserContextBase {
 public:
  Reached(TraverserContextBase& region, TGxDLSelectAction& action, TGxDLSelectionContext& context)
      : m_region(region), m_action(action), m_context(context) {}

  bool ContainsBox(const BBox& box) override { return m_region.ContainsBox(box); }
  bool IntersectsBox(const BBox& box) override { return m_region.IntersectsBox(box); }
  bool AcceptBox(const BBox& box) override { return m_region.AcceptBox(box); }

  std::int32_t VisitEntry(const CRTreeNode&, void* entry) override {
    TGxDisplayListItem* item = TGxItemOfKey(entry);
    OlGePoint3d point;
    // The item is asked even without a selector; only the report depends on one.
    if (m_action.QualifyInContext(item, &m_context, point) && m_context.GetSelector())
      m_context.GetSelector()->OnHit(item, point);
    return 1;
  }

 private:
  TraverserContextBase& m_region;
  TGxDLSelectAction& m_action;
  TGxDLSelectionContext& m_context;
};

}  // namespace

void TGxDLSelectAction::Apply(CRTree* index, TGxDLSelectionContext* context) {
  if (!index || !context) return;
  // Stands in where the context has no traverser, and must outlive the walk, since Reached keeps a
  // reference.
  TGxPickReach region(context->Region());
  TraverserContextBase* traverser = context->GetTraverser();
  Reached reached(traverser ? *traverser : region, *this, *context);
  index->Apply(reached);
}

// Brings what holds for a list and all above it into force, outermost first.
static void EnterLists(TGxDisplayList* list, TGxDLSelectionContext& context, TGxPrimAttrCtx::Scope& scope,
                       TGxDLSelectionContext::Frame& frame) {
  if (!list) return;
  // The recursion runs before this list is entered: for A holding B, the matrix of A comes first
  // and that of B is multiplied onto it.
  EnterLists(list->GetParent().GetTarget(), context, scope, frame);
  context.EnterItem(*list, scope, frame);
  if (list->GetTransform()) frame.Enter(*list->GetTransform());
}

bool TGxDLSelectAction::QualifyInContext(RSeRef<TGxDisplayListItem> item, TGxDLSelectionContext* context,
                                         OlGePoint3d& hit, TGxFrustumContext* frustum) {
  TGxDisplayListItem* target = item.GetTarget();
  if (!target || !context) return false;
  if (frustum) {
    // The frustum gets a context of its own, so the caller's region and nearest leaf stay as they
    // are. The inner call passes no frustum and therefore goes no further than one level.
    TGxDLSelectionContext within(context->Query(), &context->Attributes(), TGxPickRegion(*frustum));
    within.SetSelector(context->GetSelector());
    return QualifyInContext(item, &within, hit);
  }
  TGxPrimAttrCtx::Scope scope(context->Attributes(), nullptr);
  TGxDLSelectionContext::Frame frame(*context);
  // Starts at the parent; the item itself is not entered here.
  EnterLists(target->GetParent().GetTarget(), *context, scope, frame);
  if (!target->Qualify(context, hit)) return false;
  frame.ToOutside(hit);
  return true;
}
