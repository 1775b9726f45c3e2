#pragma once

#include "cachedgraphics/scene/CachedGroupNodes.h"
#include "framework/attributes/WorkFeatureAttributes.h"

class SCxCachedGraphicsSketchNode;

// The cached leaves of work features and sketches. The attributes that hide the live nodes hide them too.

// One that stands under a matrix of its own.
class KWTG_API KWxCachedGraphicsGeometrySceneNode : public CachedLeafNode {
  RSE_CLASS(KWxCachedGraphicsGeometrySceneNode)
 public:
  using CachedLeafNode::CachedLeafNode;

  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }
  void SetMatrix(const OlGeMatrix3d& matrix) override;  // tells views, also of the same one

  // An override comes by SetMatrix and leaves no mark. When it is cleared the matrix stays, and views are told.
  bool HasOverrideMatrix() const { return false; }
  void ClearOverrideMatrix() { NotifyChanges(Transform); }

  ENodeType NodeType() const override { return Plain; }
  RSeRef<TGxInstanceNode> InstanceObserver() override { return ObserverOfOwner(); }

 private:
  OlGeMatrix3d m_matrix;
};

class KWTG_API CachedWorkFeatureNode : public KWxCachedGraphicsGeometrySceneNode {
 public:
  using KWxCachedGraphicsGeometrySceneNode::KWxCachedGraphicsGeometrySceneNode;
  bool IsVisible(TGxSceneContext* context) override;

 protected:
  virtual const WorkFeatureAttribute* AttributeIn(TGxAttributeStack* stack) = 0;
  TGxCacheLook LookIn(TGxRenderContext& context) override;
};

// FindAttribute: the one for features of a coordinate system, of the origin or of neither, as the secondary node type
// says. Null without.
#define WORK_FEATURE(Kind, Node, CachedNode, Attribute, ...)                                                    \
  class KWTG_API CachedNode : public CachedWorkFeatureNode {                                                    \
    RSE_CLASS(CachedNode)                                                                                       \
   public:                                                                                                      \
    using CachedWorkFeatureNode::CachedWorkFeatureNode;                                                         \
    ENodeType NodeType() const override { return Kind; }                                                        \
    Attribute* FindAttribute(TGxAttributeStack* stack);                                                         \
                                                                                                                \
   private:                                                                                                     \
    const WorkFeatureAttribute* AttributeIn(TGxAttributeStack* stack) override { return FindAttribute(stack); } \
  };
#include "framework/attributes/WorkFeatures.def"

class KWTG_API S3xCachedGraphicsSketch3dNode : public KWxCachedGraphicsGeometrySceneNode {
  RSE_CLASS(S3xCachedGraphicsSketch3dNode)
 public:
  using KWxCachedGraphicsGeometrySceneNode::KWxCachedGraphicsGeometrySceneNode;
  ENodeType NodeType() const override { return Sketch3D; }
  bool IsVisible(TGxSceneContext* context) override;
};

// The curves of a planar sketch, below the sketch's node.
class KWTG_API TGxCachedGraphicsSketchDisplayListNode : public KWxCachedGraphicsGeometrySceneNode {
  RSE_CLASS(TGxCachedGraphicsSketchDisplayListNode)
 public:
  explicit TGxCachedGraphicsSketchDisplayListNode(RSeRef<SCxCachedGraphicsSketchNode> parent);
  ~TGxCachedGraphicsSketchDisplayListNode() override;

  RSeRef<SCxCachedGraphicsSketchNode> GetParent() const;

  // The identity in place of the matrix that the sketch's node has applied already.
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  void SetMatrix(const OlGeMatrix3d& matrix) override;
  bool IsVisible(TGxSceneContext* context) override;
  ENodeType NodeType() const override { return CachedSketch; }
};
