#include "cachedgraphics/scene/CachedGeometryNodes.h"

#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"

KWTG_REGISTER_TRANSIENT(KWxCachedGraphicsGeometrySceneNode, TGxCachedGraphicsSceneNode)
KWTG_REGISTER_TRANSIENT(KWxCachedGraphicsWorkPointNode, KWxCachedGraphicsGeometrySceneNode)
KWTG_REGISTER_TRANSIENT(KWxCachedGraphicsWorkAxisNode, KWxCachedGraphicsGeometrySceneNode)
KWTG_REGISTER_TRANSIENT(KWxCachedGraphicsWorkPlaneNode, KWxCachedGraphicsGeometrySceneNode)
KWTG_REGISTER_TRANSIENT(S3xCachedGraphicsSketch3dNode, KWxCachedGraphicsGeometrySceneNode)
KWTG_REGISTER_TRANSIENT(TGxCachedGraphicsSketchDisplayListNode, KWxCachedGraphicsGeometrySceneNode)

void KWxCachedGraphicsGeometrySceneNode::SetMatrix(const OlGeMatrix3d& matrix) {
  m_matrix = matrix;
  NotifyChanges(Transform);
}

// --- Work features ---------------------------------------------------------------------------------------------------

namespace {

template <class Plain, class Origin, class UCS>
Plain* FindForRole(const TGxSceneNode& node, TGxAttributeStack* stack) {
  switch (stack ? node.SecondaryNodeType() : 0) {
    case WorkFeatureNode::OfUCS:
      return stack->Find<UCS>().get();
    case WorkFeatureNode::OfOrigin:
      return stack->Find<Origin>().get();
    case WorkFeatureNode::Ordinary:
      return stack->Find<Plain>().get();
    default:
      return nullptr;
  }
}

template <class WorkNode>
bool IsShown(WorkNode& node, const TGxSceneContext* context) {
  const WorkFeatureAttribute* attribute = context ? node.FindAttribute(context->AttributeStack().get()) : nullptr;
  return !attribute || attribute->GetVisibility();
}

}  // namespace

bool KWxCachedGraphicsWorkPointNode::IsVisible(TGxSceneContext* context) { return IsShown(*this, context); }
bool KWxCachedGraphicsWorkAxisNode::IsVisible(TGxSceneContext* context) { return IsShown(*this, context); }
bool KWxCachedGraphicsWorkPlaneNode::IsVisible(TGxSceneContext* context) { return IsShown(*this, context); }

TGxCacheLook KWxCachedGraphicsWorkPlaneNode::LookIn(TGxRenderContext& context) {
  TGxCacheLook look;
  look.hasFaces = KWxWorkplaneNode::IsFilledIn(&context);
  return look;
}

KWxWorkPointAttribute* KWxCachedGraphicsWorkPointNode::FindAttribute(TGxAttributeStack* stack) {
  return FindForRole<KWxWorkPointAttribute, KWxOriginWorkPointAttribute, KWxUCSWorkPointAttribute>(*this, stack);
}

KWxWorkAxisAttribute* KWxCachedGraphicsWorkAxisNode::FindAttribute(TGxAttributeStack* stack) {
  return FindForRole<KWxWorkAxisAttribute, KWxOriginWorkAxisAttribute, KWxUCSWorkAxisAttribute>(*this, stack);
}

KWxWorkPlaneAttribute* KWxCachedGraphicsWorkPlaneNode::FindAttribute(TGxAttributeStack* stack) {
  return FindForRole<KWxWorkPlaneAttribute, KWxOriginWorkPlaneAttribute, KWxUCSWorkPlaneAttribute>(*this, stack);
}

// --- Sketches --------------------------------------------------------------------------------------------------------

bool S3xCachedGraphicsSketch3dNode::IsVisible(TGxSceneContext* context) {
  const auto attribute = FindAttr<KWxSketch3dNodeVisAttribute>(context);
  return !attribute || attribute->GetVisibility();
}

TGxCachedGraphicsSketchDisplayListNode::TGxCachedGraphicsSketchDisplayListNode(
    RSeRef<SCxCachedGraphicsSketchNode> parent)
    : KWxCachedGraphicsGeometrySceneNode(parent) {}

// A sketch may have got another leaf since.
TGxCachedGraphicsSketchDisplayListNode::~TGxCachedGraphicsSketchDisplayListNode() {
  SCxCachedGraphicsSketchNode* sketch = GetParent().GetTarget();
  if (sketch && sketch->GetDisplayListNode().GetTarget() == this) sketch->ClearDisplayListNode();
}

RSeRef<SCxCachedGraphicsSketchNode> TGxCachedGraphicsSketchDisplayListNode::GetParent() const {
  return RSeRef<SCxCachedGraphicsSketchNode>(ComponentNode());
}

const OlGeMatrix3d& TGxCachedGraphicsSketchDisplayListNode::Matrix(TGxSceneContext*) {
  constexpr OlGeTol c_tolerance(1e-4, 1e-4);
  const OlGeMatrix3d& own = KWxCachedGraphicsGeometrySceneNode::Matrix(nullptr);
  SCxCachedGraphicsSketchNode* sketch = GetParent().GetTarget();
  return sketch && own.isEqualTo(sketch->Matrix(nullptr), c_tolerance) ? OlGeMatrix3d::kIdentity : own;
}

bool TGxCachedGraphicsSketchDisplayListNode::IsVisible(TGxSceneContext* context) {
  SCxCachedGraphicsSketchNode* sketch = GetParent().GetTarget();
  return !sketch || sketch->IsVisible(context);
}
