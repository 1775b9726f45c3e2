#pragma once

#include "cachedgraphics/base/BuilderLink.h"
#include "cachedgraphics/base/TGxCachedGraphicsNodeMap.h"
#include "framework/core/Export.h"
#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/scene/retained/TGxCachedGraphicsSceneBuilder.h"

#include <map>
#include <memory>
#include <vector>

class AMxCachedGraphicsInstanceNode;
class AMxCachedGraphicsPatternElementNode;
class AMxCachedGraphicsPatternNode;
class FWxSceneDoc;
class KWxCachedGraphicsClientFeatureNode;
class KWxCachedGraphicsComponentNode;
class KWxCachedGraphicsCustomBodyNode;
class KWxCachedGraphicsCustomGraphicsGroupDLContainerNode;
class KWxCachedGraphicsCustomGraphicsGroupDLNode;
class KWxCachedGraphicsCustomNode;
class KWxCachedGraphicsMeshBodyNode;
class KWxCachedGraphicsMeshFeatureNode;
class KWxCachedGraphicsMeshGroupNode;
class PMxCachedGraphicsBodyNode;
class S3xCachedGraphicsSketch3dNode;
class SCxCachedGraphicsSketchNode;
class TGxCachedGraphicsSketchDisplayListNode;
class UFRxComponent;
class UFRxDocument;
class UFRxInstance;
class UFRxLWNotificationManager;

// Builds and keeps the scene through which an assembly is shown from its graphics cache: one instance node for each
// occurrence of the light-weight model, and below it a component node that the cache fills with leaves. The nodes live
// in the transient segment and are found again by their keys (CachedKeys.h). The root component node owns the builder.
//
// A null parent means the root component node. A node of another class than is looked for counts as missing.
class KWTG_API KWxCachedGraphicsSceneBuilder : public TGxCachedGraphicsSceneBuilder {
 public:
  enum EUpdateContext : std::uint32_t { NoUpdateContext = 0, WithDesignViews = 2, WithPositionOverrides = 4 };

  // Builds the tree of instances. Each argument may be null, and none is owned. The manager is by default that of the
  // root's component; without any no instance is made.
  KWxCachedGraphicsSceneBuilder(UFRxRep* rootRep, AMxCachedGraphicsInstanceNode* rootInstance,
                                KWxCachedGraphicsComponentNode* rootComponent, TGxSpatialDBBridge* bridge,
                                UFRxLWNotificationManager* notifications);
  ~KWxCachedGraphicsSceneBuilder() override;

  BuilderLink Link() const { return BuilderLink(m_anchor); }
  UFRxRep* GetRootRep() { return m_rootRep; }
  KWxCachedGraphicsComponentNode* GetCachedGraphicsRootComponentNode() const;
  void AddUpdateContext(EUpdateContext context) { m_updateContext |= context; }

  // --- Nodes by key --------------------------------------------------------------------------------------------------

  void Add(const WString& key, RSeRef<TGxSceneNode> node) override;  // nothing while another lives under the key
  bool Remove(const WString& key) override;
  RSeRef<TGxSceneNode> Find(const WString& key) override;
  RSeRef<TGxSceneNode> Find(const UFRxPassiveOccPath& path) override;
  AMxCachedGraphicsInstanceNode* FindInstanceNode(const WString& key) const;  // null without
  AMxCachedGraphicsInstanceNode* FindInstanceNode(const UFRxPassiveOccPath& path) const;

  // The occurrence from which the paths of a cache and of its metadata are counted; empty for the root.
  void SetLocalRootOccPath(RSeRef<TGxSceneNode> component) override;
  void SetLocalRootOccPath(const WString& key) override { m_localRoot = key; }
  WString GetLocalRootOccPath() override { return m_localRoot; }

  // Puts the local root back as it found it.
  class LocalRootKeeper {
   public:
    explicit LocalRootKeeper(KWxCachedGraphicsSceneBuilder& builder)
        : m_builder(builder.Link()), m_key(builder.GetLocalRootOccPath()) {}
    LocalRootKeeper(const LocalRootKeeper&) = delete;
    LocalRootKeeper& operator=(const LocalRootKeeper&) = delete;
    ~LocalRootKeeper() {
      if (m_builder.Get()) m_builder.Get()->SetLocalRootOccPath(m_key);
    }

   private:
    BuilderLink m_builder;
    WString m_key;
  };

  // --- Instances -----------------------------------------------------------------------------------------------------

  // Into a tree that is there already. An occurrence keeps its instance node, and gets a new subtree; a
  // suppressed one gets none.
  bool AddInstance(UFRxInstance* instance, KWxCachedGraphicsComponentNode* parent,
                   const UFRxPassiveOccPath& parentPath);
  bool AddLocalInstance(UFRxInstance* instance, KWxCachedGraphicsComponentNode* parent,
                        const UFRxPassiveOccPath& parentPath);
  bool AddUnresolvedInstance(UFRxInstance* instance, KWxCachedGraphicsComponentNode* parent,
                             const UFRxPassiveOccPath& parentPath);
  // Gives the node a part or assembly node in place of the one it has, and registers it.
  bool AddInstancedNode(RSeRef<AMxCachedGraphicsInstanceNode> node, const UFRxPassiveOccPath& path, bool isCacheUsable,
                        KWxCachedGraphicsComponentNode* parent);

  // The document's own cache is up to date, and shows the design view that was chosen for the occurrence.
  bool CachedGraphicsCanBeUsed(UFRxDocument* document, FWxSceneDoc* sceneDoc, const UFRxPassiveOccPath& path);
  bool IsSuppressedByRoot(UFRxInstance* instance, const UFRxPassiveOccPath& path) const;

  // What is edited in place shows as it is by itself, whatever the assemblies around it replace or move there. Empty
  // while nothing is. It and those assemblies are the caller's to mark as edited.
  void SetEditedInPlace(const UFRxPassiveOccPath& occurrence) { m_editedInPlace = occurrence; }
  const UFRxPassiveOccPath& GetEditedInPlace() const { return m_editedInPlace; }
  bool HasSayWithin(const UFRxPassiveOccPath& assembly, const UFRxPassiveOccPath& occurrence) const;
  bool IsShownByItself(const UFRxPassiveOccPath& assembly) const {  // and so in its positional state
    return assembly.InstanceIds().empty() || assembly == m_editedInPlace;
  }

  static OlGeMatrix3d GetTransform(UFRxInstance* instance);  // loads the assembly that holds it; else the identity
  UFRxInstance* FindUFRxInstance(const UFRxPassiveOccPath& path) const;
  UFRxInstance* FindUFRxInstance(const char16_t* key) const;
  bool ReactCacheGraphicsUFR();

  // --- Loading a cache (KWxCachedGraphicsSceneBuilderLeaves.cpp) -----------------------------------------------------

  bool LoadCachedGraphics(TGxCGIOCmdArgs* args) override;
  bool LoadCachedGraphicsToPreviewSceneNode(FWxSceneDoc* document, TGxCachedGraphicsPreviewSceneNode* preview) override;
  void GetCachedGraphicsDebugInfo(std::vector<TGxCacheDebugNode*>& nodes);

  // The leaf for one item of a cache, found or made. The root occurrence has none.
  RSeRef<TGxCachedGraphicsSceneNode> Add(const WString& key, std::int32_t id, TGxSceneNode::ENodeType kind,
                                         const TGxCustomNodeIds& customIds, const TGxMeshNodeIds& meshIds) override;
  // Without a component the key is that of a rigid set, and a new sketch is the caller's to attach.
  RSeRef<SCxCachedGraphicsSketchNode> GetOrAddSketchNode(RSeRef<KWxCachedGraphicsComponentNode> component,
                                                         const WString& key, std::int32_t sketchId);

  // Each makes one node below a parent of the class that comes before it in its chain; `announce` as for AddChild.
  //   component > client feature > custom node > display list, or container > custom body
  //   component > mesh group > mesh feature > mesh body
  // The leaves take the component, make the links that are missing, and get no id.
  RSeRef<TGxCachedGraphicsSceneNode> MakeCachedGraphicsSceneNode(RSeRef<TGxSceneNode> parent,
                                                                 TGxSceneNode::ENodeType kind, bool announce);
  RSeRef<PMxCachedGraphicsBodyNode> MakeCachedGraphicsBodyNode(RSeRef<TGxSceneNode> parent, bool announce);
  RSeRef<KWxCachedGraphicsClientFeatureNode> MakeCachedGraphicsClientFeatureNode(RSeRef<TGxSceneNode> parent,
                                                                                 const TGxCustomNodeIds& ids,
                                                                                 bool announce);
  RSeRef<KWxCachedGraphicsCustomNode> MakeCachedGraphicsCustomNode(RSeRef<TGxSceneNode> parent,
                                                                   const TGxCustomNodeIds& ids, bool announce);
  RSeRef<KWxCachedGraphicsCustomGraphicsGroupDLContainerNode> MakeCachedGraphicsCustomDLContainerNode(
      RSeRef<TGxSceneNode> parent, const TGxCustomNodeIds& ids, bool announce);
  RSeRef<KWxCachedGraphicsCustomBodyNode> MakeCachedGraphicsCustomBodyNode(RSeRef<TGxSceneNode> parent,
                                                                           const TGxCustomNodeIds& ids, bool announce);
  RSeRef<TGxCachedGraphicsSceneNode> MakeCachedGraphicsCustomDLNode(RSeRef<TGxSceneNode> parent,
                                                                    const TGxCustomNodeIds& ids, bool announce);
  RSeRef<KWxCachedGraphicsMeshGroupNode> MakeCachedGraphicsMeshGroupNode(RSeRef<TGxSceneNode> parent,
                                                                         const TGxMeshNodeIds& ids, bool announce);
  RSeRef<KWxCachedGraphicsMeshFeatureNode> MakeCachedGraphicsMeshFeatureNode(RSeRef<TGxSceneNode> parent,
                                                                             const TGxMeshNodeIds& ids, bool announce);
  RSeRef<KWxCachedGraphicsMeshBodyNode> MakeCachedGraphicsMeshBodyNode(RSeRef<TGxSceneNode> parent,
                                                                       const TGxMeshNodeIds& ids, bool announce);

  // From the component on; only the mesh feature is looked for in its group.
  RSeRef<KWxCachedGraphicsClientFeatureNode> GetCachedGraphicsClientFeatureNode(RSeRef<TGxSceneNode> parent,
                                                                                const TGxCustomNodeIds& ids);
  RSeRef<KWxCachedGraphicsCustomNode> GetCachedGraphicsCustomNode(RSeRef<TGxSceneNode> parent,
                                                                  const TGxCustomNodeIds& ids);
  RSeRef<KWxCachedGraphicsCustomGraphicsGroupDLContainerNode> GetCachedGraphicsCustomGroupDLContainerNode(
      RSeRef<TGxSceneNode> parent, const TGxCustomNodeIds& ids);
  RSeRef<KWxCachedGraphicsCustomGraphicsGroupDLNode> GetCachedGraphicsCustomGroupDLNode(RSeRef<TGxSceneNode> parent,
                                                                                        const TGxCustomNodeIds& ids,
                                                                                        std::int32_t id);
  RSeRef<KWxCachedGraphicsCustomBodyNode> GetCachedGraphicsCustomBodyNode(RSeRef<TGxSceneNode> parent,
                                                                          const TGxCustomNodeIds& ids, std::int32_t id);
  RSeRef<KWxCachedGraphicsMeshGroupNode> GetCachedGraphicsMeshGroupNode(RSeRef<TGxSceneNode> parent,
                                                                        const TGxMeshNodeIds& ids);
  RSeRef<KWxCachedGraphicsMeshFeatureNode> GetCachedGraphicsMeshFeatureNode(RSeRef<TGxSceneNode> group,
                                                                            const TGxMeshNodeIds& ids);
  RSeRef<KWxCachedGraphicsMeshBodyNode> GetCachedGraphicsMeshBodyNode(RSeRef<TGxSceneNode> parent,
                                                                      const TGxMeshNodeIds& ids, std::int32_t id);

  // The leaves of the occurrence of a key.
  RSeRef<TGxCachedGraphicsSceneNode> GetCachedGraphicsComponentSceneNode(const WString& key, std::int32_t id,
                                                                         TGxSceneNode::ENodeType kind);
  RSeRef<PMxCachedGraphicsBodyNode> GetCachedGraphicsBodyNode(const WString& key, std::int32_t id);  // of parts only
  RSeRef<TGxCachedGraphicsSketchDisplayListNode> GetCachedGraphicsSketchNode(const WString& key, std::int32_t id);
  RSeRef<S3xCachedGraphicsSketch3dNode> GetCachedGraphicsSketch3dNode(const WString& key, std::int32_t id);

  // --- Metadata (KWxCachedGraphicsSceneBuilderMetaData.cpp) ----------------------------------------------------------

  bool ApplyCacheGraphicsMetaData(const CGx::CacheMetaDataMap& metaData) override;  // below the local root
  // That of an assembly below one of its occurrences: from its cache if it has one, else from its live scene.
  bool ApplyCacheGraphicsMetaData(RSeRef<AMxCachedGraphicsInstanceNode> node, FWxSceneDoc* document);
  bool ApplyCacheGraphicsMetaDataForPreview(const CGx::CacheMetaDataMap& metaData,
                                            TGxCachedGraphicsPreviewSceneNode* preview) override;

  // The patterns and the weld bead of one entry. Answers the node that then stands for the occurrence; null without.
  AMxCachedGraphicsInstanceNode* ApplyStructure(const UFRxPassiveOccPath& path, const CGx::CacheMetaDatum& datum);
  // These three may replace the node; the pointer then names the new one.
  bool ApplyPatternNode(AMxCachedGraphicsInstanceNode** node, const std::vector<std::uint32_t>& patternPath) override;
  bool ApplySuppressedPatternNodes(AMxCachedGraphicsInstanceNode** node,
                                   const std::vector<std::vector<std::uint32_t>>& patternPaths) override;
  bool ApplyWeldNode(AMxCachedGraphicsInstanceNode** node) override;

  bool ApplyBodyOverrides(AMxCachedGraphicsInstanceNode* node,
                          const std::multimap<UFRxPassiveOccPath, std::uint32_t>& overrides) override;
  bool ApplyPositionOverrides(AMxCachedGraphicsInstanceNode* node,
                              const std::multimap<UFRxPassiveOccPath, CGx::NodeData>& overrides) override;
  bool ApplySketchInstances(RSeRef<AMxCachedGraphicsInstanceNode> node, const UFRxPassiveOccPath& path,
                            const std::map<UFRxPassiveOccPath, CGx::SketchBundle>& sketches, bool announce) override;

  // A pattern path is pairs of pattern id and element id, the outermost first.
  AMxCachedGraphicsPatternElementNode* GetOrCreatePathToElement(TGxGroupNode* group,
                                                                std::vector<std::uint32_t> patternPath);
  AMxCachedGraphicsPatternNode* FindPattern(TGxGroupNode* group, std::uint32_t id, bool nested);
  AMxCachedGraphicsPatternElementNode* FindElement(AMxCachedGraphicsPatternNode* pattern, std::uint32_t id);

  // Only in the update context WithDesignViews.
  void LoadDocAndDeferCachedSceneNodeToRealForDesignView(UFRxRep* rep, const UFRxPassiveOccPath& path);
  void ReapplyDesignView(const std::vector<UFRxPassiveOccPath>& paths);
  void ReapplyBodyDesignViewModifiers(FWxSceneDoc* document, const UFRxPassiveOccPath& path);

  // --- What the next refresh has to know (TGxCachedGraphicsNodeMap.h) ------------------------------------------------

  bool IsCacheDirty() const { return m_isCacheDirty; }  // a refresh is due
  void SetCacheDirty(bool dirty) { m_isCacheDirty = dirty; }
  void SetDirty(const WString& key);  // the cache too
  bool IsDirty(const WString& key) const;
  bool IsDirtyMapEmpty() const;
  void LoadNodesOnDeferredList();  // marks the keys dirty for which a load found no leaf

  void SetDeferred(const WString& key, bool deferred);
  bool IsDeferred(const WString& key) const;
  void SetPending(const WString& key, bool pending);
  bool IsPending(const WString& key) const;
  bool HasPending() const;

  void AddOverride(const WString& key, const OverrideBodyMap& bodies);
  OverrideBodyMap GetOverrideMap(const WString& key) const;
  std::map<WString, OverrideBodyMap> GetOverrideMap() const;
  bool AddPositionOverride(const WString& key, const PositionOverrideData& position);
  bool FindPositionOverrides(const WString& key, std::vector<PositionOverrideData>& found) const;
  WString GetSelectedDVName(const WString& key);  // records an empty name for a key that has none
  void InsertSelectedDVName(const WString& key, const WString& name);

  void CleanDirtyMap();  // with the three below, and the keys of occurrences that have gone
  void CleanOverrideMap();
  void CleanPositionOverrideMap();
  void CleanDVNameMap();

  void Dump_Name(std::list<WString>& names) override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  bool InitSceneGraph();
  bool BuildSceneNodes(UFRxComponent* component, KWxCachedGraphicsComponentNode& parent,
                       const UFRxPassiveOccPath& parentPath, bool forcePositions);
  void BuildInstancedNode(AMxCachedGraphicsInstanceNode& node, UFRxInstance& instance,
                          KWxCachedGraphicsComponentNode& parent, bool forcePositions);
  void LoadOwnCache(const UFRxPassiveOccPath& assembly);
  bool AddSuppressedInstance(UFRxInstance& instance, KWxCachedGraphicsComponentNode& parent,
                             const UFRxPassiveOccPath& path);
  bool ContainsItself(const UFRxRep& rep, const UFRxPassiveOccPath& path) const;
  AMxCachedGraphicsInstanceNode* NewInstanceNode(UFRxInstance& instance, const UFRxPassiveOccPath& path);
  AMxCachedGraphicsInstanceNode* PlaceInstanceNode(UFRxInstance& instance, KWxCachedGraphicsComponentNode& parent,
                                                   const UFRxPassiveOccPath& path);
  void Instantiate(AMxCachedGraphicsInstanceNode& node, const UFRxPassiveOccPath& path,
                   KWxCachedGraphicsComponentNode& component, KWxCachedGraphicsComponentNode& parent);
  KWxCachedGraphicsComponentNode* ParentOrRoot(KWxCachedGraphicsComponentNode* parent) const;
  RSeRef<TGxCachedGraphicsSceneNode> AddToRigidSet(AMxCachedGraphicsInstanceNode& rigidSet, const WString& key,
                                                   std::int32_t sketchId);

  UFRxRep* m_rootRep;
  RSeRef<KWxCachedGraphicsComponentNode> m_rootComponent;
  WString m_localRoot;
  std::unique_ptr<TGxCachedGraphicsNodeMap> m_nodes;
  bool m_isCacheDirty = false;
  UFRxLWNotificationManager* m_notifications;
  std::vector<WString> m_deferredPaths;
  UFRxPassiveOccPath m_editedInPlace;
  BuilderLink::Anchor m_anchor{this};
};
