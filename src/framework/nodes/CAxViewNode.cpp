/*
 * Lets the hook decide what the node shows and where. Asking for the matrix has the hook write it
 * first, while the base class does the drawing, picking and measuring. A rebuilding invalidation
 * empties the display list and has the hook fill it again, which also ends the state that Load
 * marks.
 */
#include "framework/nodes/CAxViewNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FilledOnce.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

template <>
struct RSeRow<CAxViewNode> {
  using Parent = TGxSpatialDLNode;
  static constexpr UTxLiteralStr name = u"CAxViewNode";
  static constexpr std::tuple fields{RSeField(&CAxViewNode::m_model), RSeField(&CAxViewNode::m_matrix),
                                     RSeField(&CAxViewNode::m_hookFlag)};
  static void BeforeSave(CAxViewNode* node, RSeStream&) { node->Matrix(nullptr); }  // asks the hook for it
  static constexpr auto Load = &CAxViewNode::Load;
  static constexpr auto PostRestore = &CAxViewNode::InitializeRestored;
};
RSE_REGISTER(CAxViewNode)
KWTG_REGISTER_BOOL_ATTR(CAxViewNodeVisAttribute, TGxOccSpecAttribute)
KWTG_HOOK(CAxViewNode, c_pExtra)

CAxViewNode::~CAxViewNode() { Terminate(); }

void CAxViewNode::Load(RSeStream&) { m_isAsLoaded = true; }

void CAxViewNode::Render(TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  const bool isShadowPass = graphics && graphics->IsRenderStyleOn(TGxRenderStyle::ShadowPass);
  if (isShadowPass && !DisplayPreferences().GetShadowOption(TGxDisplayPreferences::SketchShadow)) return;
  Observing::Render(context);
}

void CAxViewNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  Observing::Select(context);
}

BBox CAxViewNode::BoundingBox(TGxSceneContext* context) {
  BBox box = Observing::BoundingBox(context);
  // The square lies about the origin, not about the point: without a context, a box at (10, 0, 0)
  // grows to reach from (-2.5, -2.5, 0) to (10, 2.5, 0).
  if (box.Diagonal() == 0) {  // empty, or one point
    const BBox square({-2.5, -2.5, 0}, {2.5, 2.5, 0});
    box.Extend(context ? square.TransformedBy(context->NetXform()) : square);
  }
  return box;
}

void CAxViewNode::Invalidate(bool deep, std::int32_t code) {
  // This takes the place of the whole invalidation, whatever the code. The mark goes first, so
  // that an invalidation made by the hook meanwhile takes the normal way. On a node as loaded the
  // mark stays until a rebuild has gone through.
  if (m_isUpdatePending && !m_isAsLoaded) {
    m_isUpdatePending = false;
    return CallOrTakeBack([this] { c_pExtra->UpdateNodes(this); }, [this] { m_isUpdatePending = true; });
  }
  if (code == Rebuild) {
    ClearDisplayList();
    c_pExtra->BuildDisplayList(this, nullptr);
    // Only after the build: if the hook throws, the node still counts as loaded.
    m_isAsLoaded = false;
  }
  Observing::Invalidate(deep, code);
}

const OlGeMatrix3d& CAxViewNode::Matrix(TGxSceneContext*) {
  // While the model is not loaded, the last matrix stands, such as the stored one.
  if (m_model.IsLoaded()) c_pExtra->SetMatrix(this);
  return m_matrix;
}

bool CAxViewNode::IsVisible(TGxSceneContext* context) {
  const SmartPtr<CAxViewNodeVisAttribute> attribute = FindAttr<CAxViewNodeVisAttribute>(context);
  return !attribute || attribute->GetVisibility();
}
