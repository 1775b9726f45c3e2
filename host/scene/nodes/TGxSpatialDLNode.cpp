#include "host/scene/nodes/TGxSpatialDLNode.h"

#include "host/rtree/CRTree.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

template <>
struct RSeRow<TGxSpatialDLNode> {
  using Parent = TGxDisplayListNode;
  static constexpr UTxLiteralStr name = u"TGxSpatialDLNode";
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxSpatialDLNode)

namespace {

// Items of constant screen size, and those that turn to the viewer, have no lasting box.
bool IsPlacedByView(TGxDisplayListItem& item) {
  constexpr std::uint32_t placing = 1u << TGxPrimitiveAttrType::NonScalable | 1u << TGxPrimitiveAttrType::Billboard;
  if (const SmartPtr<TGxPrimAttrStack> attributes = item.GetAttributes(); attributes && attributes->Contains(placing))
    return true;
  const TGxDisplayList* list = item.AsList();
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (TGxDisplayListItem* child = list->GetItem(i).GetTarget(); child && IsPlacedByView(*child)) return true;
  return false;
}

}  // namespace

TGxSpatialDLNode::TGxSpatialDLNode(bool) {}
TGxSpatialDLNode::TGxSpatialDLNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
TGxSpatialDLNode::TGxSpatialDLNode(const TGxSpatialDLNode& other)
    : TGxDisplayListNode(other), m_useSpatialIndex(other.m_useSpatialIndex) {}
TGxSpatialDLNode& TGxSpatialDLNode::operator=(const TGxSpatialDLNode& other) {
  TGxDisplayListNode::operator=(other);
  m_useSpatialIndex = other.m_useSpatialIndex;
  return *this;
}
TGxSpatialDLNode::~TGxSpatialDLNode() = default;

void TGxSpatialDLNode::Invalidate(bool deep, std::int32_t code) {
  m_index.reset();
  TGxDisplayListNode::Invalidate(deep, code);
}

void TGxSpatialDLNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayList* list = GetDisplayList().GetTarget();
  if (!list || !m_useSpatialIndex) return TGxDisplayListNode::OnRender(context, attributes);
  CheckSpatialDB(context->GraphicsContext(), attributes);
  OnRender(*m_index, list, context, attributes);
}

void TGxSpatialDLNode::OnRender(CRTree&, TGxDisplayList*, TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayListNode::OnRender(context, attributes);  // a recorded list serves every view, so nothing is left out
}

// A selector judges the list as a whole.
void TGxSpatialDLNode::OnSelect(TGxSelectionContextBase* context, TGxDisplayList* list, TGxPrimAttrCtx* attributes) {
  if (m_useSpatialIndex && !GetSelector()) CheckSpatialDB(context->GraphicsContext(), attributes);
  if (m_useSpatialIndex && !GetSelector() && m_indexHoldsAll) OnSelect(context, m_index.get(), attributes);
  else TGxDisplayListNode::OnSelect(context, list, attributes);
}

void TGxSpatialDLNode::OnSelect(TGxSelectionContextBase* context, CRTree* index, TGxPrimAttrCtx* attributes) {
  const std::optional<TGxPickRegion> region = TGxPickRegion::Of(*context, context->NetXform());
  if (!region) return;
  TGxDLSelectionContext pick(context, attributes, *region);
  TGxDLSelectAction().Apply(index, &pick);
  if (pick.NearestItem().HasTarget())
    context->TakeHit(new TGxSelection(pick.NearestItem(), context->NetXform() * pick.NearestPoint()));
}

void TGxSpatialDLNode::CheckSpatialDB(TGxGraphicsContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayList* list = GetDisplayList().GetTarget();
  if (m_index && IsIndexCurrent(list)) return;
  m_index = std::make_unique<CRTree>();
  m_indexed.clear();
  m_indexHoldsAll = true;
  TGxDLContext request(context, attributes);
  for (std::int32_t i = 0; list && i < list->Size(); ++i) {
    TGxDisplayListItem* item = m_indexed.emplace_back(list->GetItem(i)).GetTarget();
    if (!item) continue;
    const BBox box = item->BoundingBox(&request);
    if (box.IsEmpty() || IsPlacedByView(*item)) m_indexHoldsAll = false;
    else m_index->Insert(box, item);
  }
}

bool TGxSpatialDLNode::IsIndexCurrent(const TGxDisplayList* list) const {
  if (std::cmp_not_equal(m_indexed.size(), list ? list->Size() : 0)) return false;
  for (std::size_t i = 0; i < m_indexed.size(); ++i)
    if (m_indexed[i] != list->GetItem(static_cast<std::int32_t>(i)) || m_indexed[i].IsTargetDeleted()) return false;
  return true;
}
