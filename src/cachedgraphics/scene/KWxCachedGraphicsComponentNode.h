#pragma once

#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "framework/outlines/KWxComponentNode.h"

class FWxRenderingStyle;
class KWxCachedGraphicsWeldBeadInstanceNode;
class TGxInstanceNode;

// The base of the groups of a cached scene that stand for a document or a piece of one. It finds and makes its leaves,
// and if it has a cache of its own it loads that when it is first compiled. Never stored.
class KWTG_API KWxCachedGraphicsComponentNode : public KWxComponentNode {
  RSE_CLASS(KWxCachedGraphicsComponentNode)
 public:
  // The options are the mode of the load.
  KWxCachedGraphicsComponentNode() = default;                                      // filled by a node above
  explicit KWxCachedGraphicsComponentNode(std::uint32_t options);                  // from its rep's document
  KWxCachedGraphicsComponentNode(const WString& fileName, std::uint32_t options);  // from that file
  ~KWxCachedGraphicsComponentNode() override;

  // The builder that the node has, or else a new one that ends with the node.
  KWxCachedGraphicsSceneBuilder* MakeSceneBuilder(UFRxRep* rep, AMxCachedGraphicsInstanceNode* instance,
                                                  TGxSpatialDBBridge* bridge, UFRxLWNotificationManager* notifications,
                                                  KWxCachedGraphicsSceneBuilder::EUpdateContext context);
  KWxCachedGraphicsSceneBuilder* GetSceneBuilder() const { return m_builder.Get(); }  // null once it has ended
  void SetSceneBuilder(TGxCachedGraphicsSceneBuilder* builder);

  // The one instance that shows the node.
  RSeRef<TGxInstanceNode> InstanceObserver() const { return m_instance; }
  void SetInstanceObserver(RSeRef<TGxInstanceNode> instance) { m_instance = instance; }
  AMxCachedGraphicsInstanceNode* CachedInstance() const;  // null when that is of another class

  void UseCacheGraphics(bool use) { m_usesCacheGraphics = use; }
  void Replace(const WString& fileName, std::uint32_t options);  // loads again at the next compile

  // Unannounced while a scene is built that no view shows yet.
  using KWxComponentNode::AddChild;
  void AddChild(RSeRef<TGxSceneNode> child, bool announce);
  RSeRef<KWxCachedGraphicsWeldBeadInstanceNode> FindWeldBeadInstanceNode() const;

  // The builder's Find and Remove; an empty path names nothing.
  RSeRef<TGxSceneNode> GetNodeAtOccPath(const WString& key);
  RSeRef<TGxSceneNode> GetNodeAtOccPath(const UFRxPassiveOccPath& path);
  bool RemoveNodeAtOccPath(const WString& key);
  bool RemoveNodeAtOccPath(const UFRxPassiveOccPath& path);

  void Accept(TGxVisitor* visitor) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase*) override {}
  BBox BoundingBox(TGxSceneContext*) override { return {}; }  // the leaves have the boxes
  void Compile(TGxCompileContext*) override {}
  void PreCompile(TGxCompileContext* context) override;
  void Invalidate(bool deep, std::int32_t code) override;  // deep: the children first, which empties every part
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override;
  bool PassesVisitFilter(TGxNodeVisitFilter*) override { return false; }
  void RealizeNode(TGxRealizationContext* context) override;
  bool IsCachedNode() const override { return true; }
  bool OnEvent(const RSeEvent*) override { return false; }
  void Erased(void*) override {}
  void Dump_Name(std::list<WString>& names) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  virtual UFRxRep* GetUFRxRep() { return nullptr; }
  virtual void SetUFRxRep(UFRxRep*) {}
  virtual void InvalidateLWRefs() {}  // the model takes over: what refers to the light-weight one or to live nodes goes

  // Leaves of every kind, not bodies alone. Custom graphics and meshes hang in the groups that their ids name.
  virtual RSeRef<TGxCachedGraphicsSceneNode> GetOrAddCachedBodyNode(std::int32_t id, ENodeType kind, bool announce,
                                                                    const TGxCustomNodeIds& customIds,
                                                                    const TGxMeshNodeIds& meshIds);
  virtual RSeRef<TGxCachedGraphicsSceneNode> GetCachedBodyNode(std::int32_t id, ENodeType kind,
                                                               const TGxCustomNodeIds& customIds,
                                                               const TGxMeshNodeIds& meshIds);
  virtual RSeRef<KWxCachedGraphicsComponentNode> GetCachedMeshFeatureNode(std::int32_t id);
  virtual RSeRef<TGxCachedGraphicsSceneNode> AddCachedBodyNode(std::int32_t id, ENodeType kind, bool announce,
                                                               const TGxCustomNodeIds& customIds,
                                                               const TGxMeshNodeIds& meshIds);

  // Shows what the model shows now. A full update loads it, and adds and removes nodes.
  virtual bool Update(bool /*full*/) { return false; }
  virtual bool DeleteInstance(RSeRef<TGxSceneNode>, const std::vector<UFRxPassiveOccPath>& /*kept*/) { return true; }
  virtual bool TransformInstance(RSeRef<TGxSceneNode>) { return true; }
  virtual bool ResetCachedBodyTransforms(const OlGeMatrix3d&) { return true; }
  virtual bool ResolveInstances(KWxCachedGraphicsSceneBuilder*) { return true; }

  // Adds those that are missing: visible, not selectable, the default look of a part.
  virtual void SetAttributes();
  // On any node of the scene.
  virtual void SetColor(RSeRef<TGxSceneNode> node, RSeRef<FWxRenderingStyle> style);
  virtual void SetVisibility(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source);
  virtual void SetOpacity(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source);
  virtual void SetTransparency(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source);
  virtual void SetTextStyleMgr(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source);

  virtual WString PassivePathStr();  // the key of its instance; empty without one
  virtual bool GetUseFullGfxNode() { return false; }
  virtual bool IsApplyDV() { return false; }  // an update applies the design view
  virtual void SetApplyDV(bool) {}

 protected:
  // Has a leaf that shows a live node let go of it. Unless a local document is being externalized, the leaf goes too.
  // False for any other node.
  static bool DropFullGraphics(TGxSceneNode* node);
  static bool DropEmptySketch(TGxGroupNode& group);  // false for any other group
  void MarkDirty();

  std::unique_ptr<OlGeMatrix3d> m_overrideMatrix;

 private:
  RSeRef<TGxCachedGraphicsSceneNode> MakeLeaf(KWxCachedGraphicsSceneBuilder& builder, ENodeType kind, bool announce,
                                              const TGxCustomNodeIds& customIds, const TGxMeshNodeIds& meshIds);
  void LoadCache(KWxCachedGraphicsSceneBuilder& builder, TGxGraphicsContext* graphics);

  WString m_fileName;
  bool m_isLoaded = false;
  bool m_usesCacheGraphics = false;  // the cache is that of the rep's document
  bool m_ownsBuilder = false;
  std::uint32_t m_options = 0;
  BuilderLink m_builder;
  RSeRef<TGxInstanceNode> m_instance;
};
