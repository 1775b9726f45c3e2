#pragma once

#include "framework/core/Export.h"
#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <cstdint>
#include <memory>

class FWxSceneDoc;
class PMxPartNode;
class UFRxComponent;
class UFRxRep;

// Walks a live scene or a cached one and notes what a cache says of each occurrence besides its graphics: flags,
// matrix, place in patterns, overrides and sketch blocks. A value; its copies share the records.
//
// Paths begin below the walk's root, which has the empty one. A live walk names occurrences by the instances of the
// occurrence model, so live instance nodes must know theirs; it loads no component.
class KWTG_API AMxCachedGraphicsDataCollector {
 public:
  enum ECollectMethod : std::int32_t {
    Instance = 0,   // the root's own instances
    Part = 2,       // the sketch blocks of a part
    Overrides = 3,  // as Instance
    All = 4,        // all occurrences, however deep
  };
  using MetaDatumPtr = std::shared_ptr<CGx::CacheMetaDatum>;
  using BodyOverrides = CGx::CacheMetaDatum::BodyOverrideMap;
  using PositionOverrides = CGx::CacheMetaDatum::PositionOverrideMap;

  explicit AMxCachedGraphicsDataCollector(ECollectMethod method = All, bool cached = false,
                                          const OlGeMatrix3d& rootTransform = OlGeMatrix3d::kIdentity)
      : m_method(method), m_isCached(cached), m_rootTransform(rootTransform) {}

  // --- Before a walk ------------------------------------------------------------------------------------------------
  void SetCollectContext(ECollectMethod method, bool cached) {
    m_method = method;
    m_isCached = cached;
  }
  bool IsCollectInstance() const { return m_method == Instance; }
  bool IsCollectOverrides() const { return m_method == Overrides; }
  bool IsCollectAll() const { return m_method == All; }

  void SetFrontPendingPath(const UFRxPassiveOccPath& path) { m_frontPath = path; }  // goes before every path
  void SetAllowInvalidKey(bool allow) { m_allowsInvalidKey = allow; }  // blocks without sketch or path are noted too

  // Whether the walk's root is, and so stands in its positional state. What it places never does.
  void SetShownByItself(bool shown) { m_isShownByItself = shown; }

  // Who says which live instances are suppressed, and where the walk's root stands in that one's assembly.
  void SetPathContext(UFRxRep* rep, const UFRxPassiveOccPath& path) {
    m_rep = rep;
    m_pathContext = path;
  }

  // --- Walks; each adds to the map. 0: there was no document to walk ------------------------------------------------
  std::int32_t TraverseSceneRoot(RSeRef<TGxGroupNode> root);
  std::int32_t TraverseAssemblyScene(RSeRef<TGxGroupNode> root) { return TraverseSceneRoot(root); }
  std::int32_t TraverseAssemblyScene(UFRxComponent* component);
  std::int32_t TraverseAssemblyScene(UFRxInstance* instance);  // whose id joins the front path
  std::int32_t TraversePartScene(RSeRef<TGxGroupNode> root) { return TraverseSceneRoot(root); }
  std::int32_t TraversePartScene(UFRxComponent* component);

  CGx::CacheMetaDataMap& GetPktMap() { return m_packets; }
  void ClearPktMap() { m_packets.clear(); }
  std::uint64_t GetOpenedRepCount() const { return m_openedReps; }  // for callers to keep; a walk begins at 0
  void SetOpenedRepCount(std::uint64_t count) { m_openedReps = count; }

  // --- What lies on the stack of a live assembly's node; they add to the map. False for an empty node ---------------
  static bool CollectBodyOverrides(RSeRef<TGxSceneNode> node, BodyOverrides& overrides);
  static bool CollectPositionOverrides(RSeRef<TGxSceneNode> node, PositionOverrides& overrides, bool ofState = true);

  // What a node id means in the sub-assembly of that occurrence, whose document is loaded for it.
  static bool FindPositionOverride(UFRxOccurrence* occurrence, std::uint32_t nodeId, UFRxPassiveOccPath& path,
                                   CGx::InstanceType::Enum& type);

  // --- The steps of a walk. `working` holds the pattern path down to the group; entries are copies of it ------------
  void IterateComponentNode(RSeRef<TGxGroupNode> group, TGxSceneContext* context, MetaDatumPtr& working,
                            bool collectComponentData);
  void IteratePartNode(RSeRef<TGxGroupNode> group, TGxSceneContext* context, MetaDatumPtr& working);
  void IterateSketchNode(RSeRef<TGxGroupNode> sketch, TGxSceneContext* context, MetaDatumPtr& working);
  void CollectComponentData(RSeRef<TGxGroupNode> group, const TGxScenePath& path);
  void CollectSketchData(RSeRef<TGxGroupNode> sketch, TGxSceneContext* context, const TGxScenePath& path);
  void CollectSuppressedPatternData(RSeRef<TGxGroupNode> group, const TGxScenePath& path, MetaDatumPtr& working);
  WString MakeOccPathKey(const TGxScenePath& path) const { return OccurrenceOf(path).MakePassiveKey(); }

 private:
  class NodeView;
  enum class EScene { Component, Part };

  void VisitChildren(TGxGroupNode& group, EScene scene, TGxSceneContext& context, MetaDatumPtr& working);
  void VisitPatternGroup(TGxGroupNode& group, std::uint32_t id, TGxSceneContext& context, MetaDatumPtr& working);
  void VisitSketch(TGxGroupNode& sketch, TGxSceneContext& context, MetaDatumPtr& working);
  void VisitInstance(const NodeView& instance, EScene scene, TGxSceneContext& context, CGx::CacheMetaDatum& working);
  void VisitRigidInstance(const NodeView& instance, TGxSceneContext& context, CGx::CacheMetaDatum& working);

  UFRxPassiveOccPath OccurrenceOf(const TGxScenePath& path) const;
  bool IsSuppressed(const NodeView& instance, const UFRxPassiveOccPath& occurrence, EScene scene) const;
  bool LeavesOut(const TGxSceneNode& node) const { return m_isCached && !node.IsCachedNode(); }
  void MarkAsComponent(CGx::CacheMetaDatum& datum, const NodeView& group, const UFRxPassiveOccPath& occurrence) const;

  ECollectMethod m_method;
  UFRxPassiveOccPath m_frontPath;
  CGx::CacheMetaDataMap m_packets;
  RSeRef<TGxGroupNode> m_root;
  bool m_isCached;
  OlGeMatrix3d m_rootTransform;  // noted for the walk's root
  bool m_isShownByItself = true;
  bool m_allowsInvalidKey = false;
  std::uint64_t m_openedReps = 0;
  UFRxRep* m_rep = nullptr;
  UFRxPassiveOccPath m_pathContext;
};

// The document's part root, or the first child of it that is a part's node. Empty without either.
KWTG_API RSeRef<PMxPartNode> FindPartSceneNode(FWxSceneDoc* document);

inline OlGeMatrix3d MatrixFromCacheTransform(const CGx::Matrix& transform) { return transform.ToMatrix3d(); }
