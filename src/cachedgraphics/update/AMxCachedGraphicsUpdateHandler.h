#pragma once

#include "cachedgraphics/update/KWxCachedGraphicsUpdateHandler.h"
#include "host/cachedgraphics/CGxCacheMetaData.h"

#include <map>
#include <unordered_map>
#include <vector>

class AMxCachedGraphicsInstanceNode;
class AMxCachedGraphicsPatternElementNode;
class AMxCachedGraphicsPatternNode;
class UFRxInstance;

// The handler of a cached assembly. A full update collects the metadata of the assembly's own instances twice, from the
// cached nodes and from the live ones, and makes the first as the second. Any other leaves the instances alone.
class KWTG_API AMxCachedGraphicsUpdateHandler : public KWxCachedGraphicsUpdateHandler {
 public:
  // The transform is that of the instance which shows the node.
  AMxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                 const UFRxPassiveOccPath& path, bool full, const OlGeMatrix3d& transform)
      : KWxCachedGraphicsUpdateHandler(node, component, path, full), m_transform(transform) {}

 protected:
  bool ResolveLiveNode() override;
  bool CollectChanges() override;
  bool CollectMetadata() override;  // false when neither side has anything
  void RemoveStaleNodes() override;
  void AddNewNodes() override;
  void RefreshNodes() override;
  void RemoveIfStale(const Node& cached) override;
  bool Finish() override;

 private:
  using Instance = RSeRef<AMxCachedGraphicsInstanceNode>;
  using PatternPath = CGx::CacheMetaDatum::PatternPath;
  struct Reparenting {
    PatternPath patternPath;
    Instance node;
  };

  // Paths called `entry` begin below the assembly, as in the metadata.
  UFRxPassiveOccPath FullPath(const UFRxPassiveOccPath& entry) const;
  UFRxPassiveOccPath FullPath(const UFRxInstance& instance) const;
  Instance InstanceNodeAt(const UFRxPassiveOccPath& full) const;
  void NoteInstance(std::vector<UFRxInstance*>& list, const UFRxPassiveOccPath& entry) const;

  void DropOverridesOfEdited();  // in place
  bool ShowsAnotherDocument(const UFRxPassiveOccPath& entry) const;
  template <class Gone, class Added, class Kept>
  void CompareMetadata(Gone gone, Added added, Kept kept) const;
  void CompareOccurrences();
  void ComparePatterns();
  void Rehang(const UFRxPassiveOccPath& entry, const PatternPath& from, const PatternPath& to, bool staysInAssembly);
  AMxCachedGraphicsPatternNode* PatternToLeave(AMxCachedGraphicsPatternElementNode* outer, std::uint32_t id);

  void RemoveOccurrences();
  void DestroyEmptiedPatterns();
  void Suppress(const UFRxInstance& instance);
  void Reparent();
  void Unsuppress(UFRxInstance& instance);
  void ApplyLiveMetadata();

  OlGeMatrix3d m_transform;
  CGx::CacheMetaDatum::BodyOverrideMap m_bodyOverrides;  // of the live assembly, as the next
  CGx::CacheMetaDatum::PositionOverrideMap m_positionOverrides;

  // What the comparison has found; the maps go by full paths.
  std::vector<UFRxInstance*> m_toAdd, m_toSuppress, m_toUnsuppress;
  std::map<UFRxPassiveOccPath, Instance> m_toRemove;
  std::map<UFRxPassiveOccPath, Reparenting> m_toReparent;
  std::vector<RSeRef<TGxGroupNode>> m_leftGroups;  // patterns and elements that lose a member, each after its parent
  std::unordered_map<std::uint32_t, RSeRef<AMxCachedGraphicsPatternNode>> m_patternsById;  // looked up so far
};
