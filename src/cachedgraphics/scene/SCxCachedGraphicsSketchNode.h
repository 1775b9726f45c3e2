#pragma once

#include "cachedgraphics/scene/CachedGeometryNodes.h"
#include "cachedgraphics/scene/KWxCachedGraphicsComponentNode.h"

// One planar sketch of a cached part: above the leaf with its curves and the instances of the blocks placed in it.
class KWTG_API SCxCachedGraphicsSketchNode : public KWxCachedGraphicsComponentNode {
  RSE_CLASS(SCxCachedGraphicsSketchNode)
 public:
  // Has the builder make the leaf. The caller sets the key, hangs the node into the scene and registers it.
  SCxCachedGraphicsSketchNode(KWxCachedGraphicsSceneBuilder* builder, std::int32_t sketchId);
  ~SCxCachedGraphicsSketchNode() override;

  WString PassivePathStr() override { return m_key; }
  void PassivePathStr(const WString& key) { m_key = key; }
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  ENodeType NodeType() const override { return PlanarSketch; }

  RSeRef<TGxCachedGraphicsSketchDisplayListNode> GetDisplayListNode() const { return m_displayListNode; }
  void ClearDisplayListNode() { m_displayListNode = {}; }
  bool GetUseFullGfxNode() override;  // as the leaf answers; false without one

  bool IsVisible(TGxSceneContext* context) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }
  virtual void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }  // only stores
  void MoveTo(const OlGeMatrix3d& matrix);                                   // the same, and tells of a move

 private:
  WString m_key;
  std::uint32_t m_nodeId;
  RSeRef<TGxCachedGraphicsSketchDisplayListNode> m_displayListNode;
  OlGeMatrix3d m_matrix;
};
