/*
 * Stands for one sketch in the cached scene: it gets its curve leaf from the scene builder on
 * construction, passes questions about full graphics on to that leaf, and takes itself off the
 * builder when it dies.
 */
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"

#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "sketchnodes/sketch/SketchAttributes.h"

RSE_REGISTER_TRANSIENT(SCxCachedGraphicsSketchNode, KWxCachedGraphicsComponentNode)

SCxCachedGraphicsSketchNode::SCxCachedGraphicsSketchNode(KWxCachedGraphicsSceneBuilder* builder, std::int32_t sketchId)
    : m_nodeId(static_cast<std::uint32_t>(sketchId)) {
  // Must come before the leaf is added, since the builder makes it.
  SetSceneBuilder(builder);
  m_displayListNode =
      RSeRef<TGxCachedGraphicsSketchDisplayListNode>(AddCachedBodyNode(sketchId, CachedSketch, true, {}, {}));
}

SCxCachedGraphicsSketchNode::~SCxCachedGraphicsSketchNode() {
  // Goes by the current key, so the key must still be the one the node was registered under.
  if (KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder()) builder->Remove(m_key);
}

bool SCxCachedGraphicsSketchNode::GetUseFullGfxNode() {
  return m_displayListNode.HasTarget() && m_displayListNode->GetUseFullGfxNode();
}

void SCxCachedGraphicsSketchNode::MoveTo(const OlGeMatrix3d& matrix) {
  // Compared before SetMatrix() overwrites the old value; the notice follows it, so that listeners
  // already read the new matrix.
  const bool moves = matrix != m_matrix;
  SetMatrix(matrix);
  if (moves) NotifyChanges(Transform);
}

bool SCxCachedGraphicsSketchNode::IsVisible(TGxSceneContext* context) {
  const auto attribute = FindAttr<KWxSketchNodeVisAttribute>(context);
  // A sketch without the attribute counts as visible.
  return !attribute || attribute->GetVisibility();
}
