#pragma once

#include "cachedgraphics/scene/CachedGroupNodes.h"
#include "host/framework/styles/FBx.h"

#include <memory>

class BLxCGSourceMeshMap;

// The cached leaves of bodies. They take their looks from the attributes above them as live bodies do, and close the
// cuts of sections with no model loaded (CachedBodyCaps.h).

// A solid, a surface or one body of several.
class KWTG_API PMxCachedGraphicsBodyNode : public CachedLeafNode {
  RSE_CLASS(PMxCachedGraphicsBodyNode)
 public:
  explicit PMxCachedGraphicsBodyNode(RSeRef<KWxCachedGraphicsComponentNode> owner);
  ~PMxCachedGraphicsBodyNode() override;

  // TGxRealizationContext::ESceneNodeFlags. Every capping pass sets them anew.
  void SetFlags(std::int32_t flags) { m_bodyFlags = flags; }
  FBx::BodyType GetType() const;
  FBx::BodyUse GetUse() const;
  bool IsMultiBody() const;

  // The closed meshes that its caps are cut from, made at the first call. An empty map is never dropped.
  BLxCGSourceMeshMap& CachedCGSourceMesh();
  void ClearCachedCGSourceMesh();

  void Compile(TGxCompileContext* context) override;
  std::int32_t GetDrawHints(TGxRenderContext* context) override;
  bool IsVisible(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  ENodeType NodeType() const override { return Body; }
  RSeRef<TGxInstanceNode> InstanceObserver() override { return ObserverOfOwner(); }

 protected:
  TGxCacheLook LookIn(TGxRenderContext& context) override;

 private:
  std::int32_t m_bodyFlags = 0;
  std::unique_ptr<BLxCGSourceMeshMap> m_sourceMeshes;
};

// Its owner is the cached mesh feature.
class KWTG_API KWxCachedGraphicsMeshBodyNode : public CachedLeafNode {
  RSE_CLASS(KWxCachedGraphicsMeshBodyNode)
 public:
  using CachedLeafNode::CachedLeafNode;

  void Compile(TGxCompileContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  ENodeType NodeType() const override { return MeshBody; }
  RSeRef<TGxInstanceNode> InstanceObserver() override { return ObserverOfOwner(); }

 protected:
  TGxCacheLook LookIn(TGxRenderContext& context) override;
};
