#include "host/scene/nodes/TGxCustomGraphicsNodes.h"

#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>

template <>
struct RSeRow<TGxClientGraphicsCollectionNode> {
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"TGxClientGraphicsCollectionNode";
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxClientGraphicsCollectionNode)

template <>
struct RSeRow<TGxCustomGraphicsNode> {
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"TGxCustomGraphicsNode";
  static constexpr std::tuple fields{RSeField(&TGxCustomGraphicsNode::m_clientId)};
};
RSE_REGISTER(TGxCustomGraphicsNode)

template <>
struct RSeRow<TGxCustomGraphicsGroupDLNode> {
  using Parent = TGxDisplayListNode;
  static constexpr UTxLiteralStr name = u"TGxCustomGraphicsGroupDLNode";
  static constexpr std::tuple fields{RSeField(&TGxCustomGraphicsGroupDLNode::m_allowSlicing),
                                     RSeField(&TGxCustomGraphicsGroupDLNode::m_onlyInEditContext)};
};
RSE_REGISTER(TGxCustomGraphicsGroupDLNode)

bool TGxCustomGraphicsGroupDLNode::IsVisibleInView(CWnd* frame) const {
  return m_visibleViews.empty() || std::ranges::find(m_visibleViews, frame) != m_visibleViews.end();
}

void TGxCustomGraphicsGroupDLNode::InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* attribute,
                                                    TGxRenderContext* context, const GRxMaterial& cap) {
  TGxDataUtil::InitSlicerCapper(capper, attribute, context, cap, true);
}

void TGxCustomGraphicsGroupDLNode::Draw(TGxRenderContext* context, TGxPrimAttrCtx* attributes,
                                        GRxSlicerCapper1Q1H3Q* capper) {
  TGxDisplayList* list = GetDisplayList().GetTarget();
  TGxGraphicsContext* graphics = context->GraphicsContext();
  if (!list || !graphics) return;
  if (!capper) return list->Draw(graphics, attributes);

  struct SlicedList : GRxSliceCapObject {
    SlicedList(TGxDisplayList* l, TGxGraphicsContext* g, TGxPrimAttrCtx* a) : list(l), graphics(g), attributes(a) {}
    void Draw(GRxDrawTarget*) override { list->Draw(graphics, attributes); }
    BBox GetBoundingBox() override {
      TGxDLContext request(graphics, attributes);
      return list->BoundingBox(&request);
    }
    TGxDisplayList* list;
    TGxGraphicsContext* graphics;
    TGxPrimAttrCtx* attributes;
  } sliced(list, graphics, attributes);
  capper->Draw(graphics->GetDrawTargetStack(), sliced);
}
