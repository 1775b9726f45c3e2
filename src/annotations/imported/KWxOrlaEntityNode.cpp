#include "annotations/imported/KWxOrlaEntityNode.h"

#include "annotations/imported/OrlaAttributes.h"
#include "annotations/sheet/DLxTextStyleManager.h"
#include "annotations/sheet/SheetMigration.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDisplayListAction.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/utility/Held.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"

#include <vector>

template <>
struct RSeRow<KWxOrlaEntityNode> {
  using N = KWxOrlaEntityNode;
  using Parent = TGxSpatialDLNode;
  static constexpr UTxLiteralStr name = u"KWxOrlaEntityNode";
  static constexpr std::uint16_t version = 5;
  static constexpr std::tuple fields{RSeField(&N::m_logical).Since(1), RSeField(&N::m_eNodeType).Since(3),
                                     RSeField(&N::m_transform).Since(5), RSeField(&N::m_nodeId).Since(5)};
  static constexpr auto Load = &N::Load;
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto Clone = &N::Clone;
};
RSE_REGISTER(KWxOrlaEntityNode)
KWTG_HOOK(KWxOrlaEntityNode, c_pExtra)

namespace {

constexpr std::int32_t c_optimizerPasses[] = {1, -1, 4, 5, 7, 6, 8, 9, 10, -1, -1, -1, 0};
constinit OptimizingRules s_optimizing(c_optimizerPasses);

constexpr std::uint32_t c_wholeCache = 1;
constexpr std::int32_t c_retainedContent = 7;

// The box of the visible items, through the transforms of nested lists.
class KWxOrlaEntityNodeBBoxAction : public TGxDisplayListAction {
 public:
  const BBox& Box() const { return m_box; }

 private:
  void OnItem(TGxDisplayListItem* item, TGxDLContext* context) override {
    if (context->GetPrimAttrCtx()->IsVisible()) m_box.Extend(item->BoundingBox(context).TransformedBy(m_matrix));
  }
  void OnEnter(TGxDisplayList* list, TGxDLContext*) override {
    m_outer.push_back(m_matrix);
    if (const OlGeMatrix3d* transform = list->GetTransform()) m_matrix = m_matrix * *transform;
  }
  void OnLeave(TGxDisplayList*, TGxDLContext*) override {
    m_matrix = m_outer.back();
    m_outer.pop_back();
  }

  BBox m_box;
  OlGeMatrix3d m_matrix;
  std::vector<OlGeMatrix3d> m_outer;
};

}  // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

KWxOrlaEntityNode::KWxOrlaEntityNode(const RSeRef<RSeIDed>& entity, EOrlaNodeType type)
    : m_logical(entity), m_eNodeType(type) {
  c_pExtra->InitializeData(this);
  c_pExtra->UpdateCache(this, c_wholeCache);
  Initialize(entity);
  c_pExtra->SetSelector(this);
  m_useSpatialIndex = false;
  c_pExtra->SetUpAttributes(this, entity);
}

KWxOrlaEntityNode::~KWxOrlaEntityNode() { Terminate(); }

void KWxOrlaEntityNode::SetUpNodeVisibilityAttribute() { c_pExtra->SetUpNodeVisibilityAttribute(this, m_logical); }

void KWxOrlaEntityNode::Invalidate(bool deep, std::int32_t code) {
  Observing::Invalidate(deep, code);
  m_optimizedDL.Discard();
  m_bBoxValid = false;
  if (code != Appearance) c_pExtra->UpdateCache(this, c_wholeCache);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void KWxOrlaEntityNode::Render(TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics || !graphics->IsDrawingPrintPass(PrintEmblems)) return;
  if (m_optimizedDL.Serves(graphics->GetDrawTarget()->GetDevice(), s_optimizing)) DrawOptimized(context);
  else DrawOwnList(context);
  m_optimizedDL.MakeIfMissing(GetDisplayList(), s_optimizing);
}

void KWxOrlaEntityNode::DrawOptimized(TGxRenderContext* context) {
  const Held list(GetDisplayList(), m_optimizedDL.Get(),
                  [&](RSeRef<TGxDisplayList> drawn) { m_displayList.Exchange(drawn); });
  const Held index(m_useSpatialIndex, false);
  DrawByType(context);
}

void KWxOrlaEntityNode::DrawOwnList(TGxRenderContext* context) {
  TGxGraphicsContext& graphics = *context->GraphicsContext();
  const Held pass(graphics.IsDrawingPrintPass(PrintPass4), true,
                  [&](bool on) { graphics.SetDrawingPrintPass(PrintPass4, on); });
  DrawByType(context);
}

void KWxOrlaEntityNode::DrawByType(TGxRenderContext* context) {
  if (m_eNodeType == InModel) TGxDisplayListNode::Render(context);
  else if (m_eNodeType == OnSheet) RenderInDepthRange(this, context, DepthBand::Imported);
}

void KWxOrlaEntityNode::RealizeNode(TGxRealizationContext* context) {
  Realize2D(*this, context, {.contentId = c_retainedContent});
}

void KWxOrlaEntityNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  c_pExtra->TranslateAttributes(this, context, stack);
}

void KWxOrlaEntityNode::Extra::TranslateAttributes(KWxOrlaEntityNode* node, TGxSceneContext* context,
                                                   TGxDLNodePrimAttrStack* stack) {
  if (node->m_eNodeType == OnSheet) return PushDrawingTextStyles(*node, context, stack);
  if (node->m_eNodeType != InModel || !stack) return;
  const SmartPtr<KWxOrlaTextStyleMgrAttribute> attribute = FindAttr<KWxOrlaTextStyleMgrAttribute>(context);
  if (TGxTextStyleManager* styles = attribute ? attribute->GetTextStyleManager() : nullptr)
    stack->Push(NewTextStylesAttr(*node, styles));
}

bool KWxOrlaEntityNode::IsVisible(TGxSceneContext* context) {
  const SmartPtr<KWxOrlaNodeVisAttribute> attribute = FindAttr<KWxOrlaNodeVisAttribute>(context);
  return !attribute || attribute->GetVisibility();
}

// --- Place and extent ------------------------------------------------------------------------------------------------

BBox KWxOrlaEntityNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  if (m_eNodeType != OnSheet) {
    m_bbox = Observing::OnBoundingBox(context, attributes);
    for (const RSeRef<TGxSceneNode>& child : GetChildren())
      if (child.HasTarget()) m_bbox.Extend(child->BoundingBox(context));
  } else if (!m_bBoxValid) {
    KWxOrlaEntityNodeBBoxAction action;
    TGxDLContext request(context ? context->GraphicsContext() : nullptr, attributes);
    action.Apply(m_displayList.GetTarget(), &request);
    m_bbox = action.Box();
    // Who asks for it apart from its drawing has the texts measured without the fonts of that one.
    m_bBoxValid = FindAttr<DLxTextStyleMgrAttribute>(context) != nullptr;
  }
  return m_bbox;
}

const OlGeMatrix3d& KWxOrlaEntityNode::Matrix(TGxSceneContext* context) {
  SmartPtr<AMxPositionOverrideAttribute> position;
  if (m_eNodeType != InModel || !GetPositionOverrideAttributeFromContext(context, this, position))
    return TGxSceneNode::Matrix(context);
  m_overridden = position->GetOverrideMatrix() * m_transform.inverse();
  return m_overridden;
}

bool KWxOrlaEntityNode::GetEditTargetScenePath(TGxScenePath& path) const {
  return m_eNodeType == InModel && c_pExtra->GetEditTargetScenePath(this, path);
}

void KWxOrlaEntityNode::FillNodeScenePath(std::uint32_t id, TGxScenePath& path) {
  if (m_eNodeType == InModel && GetNodeId() == id) path.Push(this);
  else TGxGroupNode::FillNodeScenePath(id, path);
}

// --- Documents -------------------------------------------------------------------------------------------------------

static constexpr UTxLiteralStr c_visibilityMigrator = u"KWxOrlaEntityNodeVisibilityAttrMigrator";

void KWxOrlaEntityNode::Load(RSeStream& stream) {
  if (StoredVersionIn(stream) < 3) m_eNodeType = OnSheet;  // models had none yet
  m_optimizedDL.Discard();
  m_bBoxValid = false;
}

UTxResult KWxOrlaEntityNode::PostRestore(RSeMetaContext&) {
  if (m_logical.HasTarget()) Initialize(m_logical);
  return {};
}

UTxResult KWxOrlaEntityNode::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t version = context.GetMT()->Version();
  PostRestore(context);
  if (version < 2) QueueInSceneSegment(this, {RSeMeta<KWxOrlaEntityNode>::Get(), 2});
  if (m_eNodeType == InModel) {
    QueueForMigration(this, RSe::SegmentOf(this), c_visibilityMigrator, true);
    QueueForMigration(this, m_logical.GetTargetSegment(), UTxLiteralStr(u"KWxCacheNodeIdMigrator"), true);
  }
  return {};
}

UTxResult KWxOrlaEntityNode::Clone(KWxOrlaEntityNode*, RSeCloneCommander*) {
  throw UTxException(UTxException::c_cloneRefused, "metaKWxOrlaEntityNode", 130);
}

static void SetUpVisibility(KWxOrlaEntityNode& node) { node.SetUpNodeVisibilityAttribute(); }
static Migrator<KWxOrlaEntityNode, SetUpVisibility> s_setUpVisibility(c_visibilityMigrator);
