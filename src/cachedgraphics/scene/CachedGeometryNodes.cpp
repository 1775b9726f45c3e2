/*
 * Decides where the cached leaves of work features and sketches stand and whether they show. Work
 * features and 3D sketches ask an attribute reached through the scene context and show when none
 * is found. The leaf of a planar sketch asks its sketch node instead, and compares matrices with
 * it so that a placement applied above is not applied again.
 */
#include "cachedgraphics/scene/CachedGeometryNodes.h"

#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"

RSE_REGISTER_TRANSIENT(KWxCachedGraphicsGeometrySceneNode, TGxCachedGraphicsSceneNode)
RSE_REGISTER_TRANSIENT(S3xCachedGraphicsSketch3dNode, KWxCachedGraphicsGeometrySceneNode)
RSE_REGISTER_TRANSIENT(TGxCachedGraphicsSketchDisplayListNode, KWxCachedGraphicsGeometrySceneNode)

void KWxCachedGraphicsGeometrySceneNode::SetMatrix(const OlGeMatrix3d& matrix) {
  // Stored before views are told, so that one which reads Matrix during the notification gets the
  // new place.
  m_matrix = matrix;
  NotifyChanges(Transform);
}

// --- Work features ---------------------------------------------------------------------------------------------------

#define WORK_FEATURE(Kind, Node, CachedNode, Attribute, ...)             \
  RSE_REGISTER_TRANSIENT(CachedNode, KWxCachedGraphicsGeometrySceneNode) \
  Attribute* CachedNode::FindAttribute(TGxAttributeStack* stack) {       \
    return WorkFeatureNode::FindForRole<Attribute>(*this, stack);        \
  }
#include "framework/attributes/WorkFeatures.def"

bool CachedWorkFeatureNode::IsVisible(TGxSceneContext* context) {
  // AttributeIn leads to the FindAttribute that WORK_FEATURE generates for each kind. No context
  // gives no attribute, and only a found attribute can hide.
  const WorkFeatureAttribute* attribute = context ? AttributeIn(context->AttributeStack().get()) : nullptr;
  return !attribute || attribute->GetVisibility();
}

TGxCacheLook CachedWorkFeatureNode::LookIn(TGxRenderContext& context) {
  TGxCacheLook look;
  look.hasFaces = NodeType() != WorkPlane || KWxWorkplaneNode::IsFilledIn(context.GraphicsContext());
  return look;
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
  // If leaf B has replaced leaf A, the sketch holds B when A dies, so A must leave that reference
  // alone.
  if (sketch && sketch->GetDisplayListNode().GetTarget() == this) sketch->ClearDisplayListNode();
}

RSeRef<SCxCachedGraphicsSketchNode> TGxCachedGraphicsSketchDisplayListNode::GetParent() const {
  return RSeRef<SCxCachedGraphicsSketchNode>(ComponentNode());
}

const OlGeMatrix3d& TGxCachedGraphicsSketchDisplayListNode::Matrix(TGxSceneContext*) {
  constexpr OlGeTol c_tolerance(1e-4, 1e-4);
  // The base is named because a plain call would come back to this override without end.
  const OlGeMatrix3d& own = KWxCachedGraphicsGeometrySceneNode::Matrix(nullptr);
  SCxCachedGraphicsSketchNode* sketch = GetParent().GetTarget();
  // With sketch and leaf both moved by 5 along x, the own matrix would add up to 10; the identity
  // keeps it at 5. A matrix that differs from the sketch's stays in force.
  return sketch && own.isEqualTo(sketch->Matrix(nullptr), c_tolerance) ? OlGeMatrix3d::kIdentity : own;
}

// The blocks in a sketch stand in its plane. For one that is shown by itself the metadata of the cache has that; for
// the definition of a block only this leaf does.
void TGxCachedGraphicsSketchDisplayListNode::SetMatrix(const OlGeMatrix3d& matrix) {
  SCxCachedGraphicsSketchNode* sketch = GetParent().GetTarget();
  // A sketch with no parent moves along with its leaf, and does so before the base call tells
  // views.
  if (sketch && !sketch->GetParent().HasTarget()) sketch->MoveTo(matrix);
  KWxCachedGraphicsGeometrySceneNode::SetMatrix(matrix);
}

bool TGxCachedGraphicsSketchDisplayListNode::IsVisible(TGxSceneContext* context) {
  SCxCachedGraphicsSketchNode* sketch = GetParent().GetTarget();
  return !sketch || sketch->IsVisible(context);
}
