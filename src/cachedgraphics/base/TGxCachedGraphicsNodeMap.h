#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/IDumpObj.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

class PMxBodyNode;
class TGxSceneNode;
class UFRxRep;

// An occurrence, or one of its work features, stands elsewhere than its model says.
struct PositionOverrideData {
  bool isSet = false;
  std::uint32_t kind = 0;  // a CGx::InstanceType: an instance is the occurrence itself, all else its child `nodeId`
  std::uint32_t nodeId = 0;
  OlGeMatrix3d transform;
};

// What is shown in place of the bodies of one occurrence, by the id of the body. An entry may be empty.
using OverrideBodyMap = std::map<std::uint32_t, RSeRef<PMxBodyNode>>;

// The books of one cached scene, kept by its builder: which node stands for a key (CachedKeys.h), and what the next
// refresh has to know of that key. It owns no node.
class TGxCachedGraphicsNodeMap : public IDumpObj {
 public:
  // False, and nothing changes, while another node lives under the key.
  bool Add(const WString& key, RSeRef<TGxSceneNode> node);
  TGxSceneNode* Find(const WString& key) const;
  TGxSceneNode* Find(const UFRxPassiveOccPath& path) const { return Find(path.MakePassiveKey()); }
  bool Remove(const WString& key);
  void RemoveStalePaths(UFRxRep* root);  // occurrences that the model has lost, unless their assembly is pending

  // Its graphics must be refreshed.
  void SetDirty(const WString& key) { m_dirty.insert(key); }
  bool IsDirty(const WString& key) const { return m_dirty.contains(key); }
  bool IsDirtyMapEmpty() const { return m_dirty.empty(); }
  void CleanDirtyMap() { m_dirty.clear(); }

  // It has been handed over to its model.
  void SetDeferred(const WString& key, bool deferred) { m_deferred[key] = deferred; }
  bool IsDeferred(const WString& key) const;

  // Its update waits for a busy document.
  void SetPending(const WString& key, bool pending);
  bool IsPending(const WString& key) const { return m_pending.contains(key); }
  bool HasPending() const { return !m_pending.empty(); }

  void AddOverride(const WString& key, const OverrideBodyMap& bodies);  // those that are there already stay
  OverrideBodyMap GetOverrideMap(const WString& key) const;
  const std::map<WString, OverrideBodyMap>& GetOverrideMap() const { return m_bodyOverrides; }
  void CleanOverrideMap() { m_bodyOverrides.clear(); }

  bool AddPositionOverride(const WString& key, const PositionOverrideData& position);
  bool FindPositionOverrides(const WString& key, std::vector<PositionOverrideData>& found) const;  // appends
  void CleanPositionOverrideMap() { m_positionOverrides.clear(); }

  std::map<WString, WString>& SelectedDesignViews() { return m_designViews; }

  void Dump_Name(std::list<WString>& names) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  struct KeyHash {
    std::size_t operator()(const WString& key) const noexcept;
  };

  bool IsBelowPending(UFRxPassiveOccPath path) const;
  RSeDumpTableAttr DumpNodes() const;

  std::unordered_map<WString, RSeRef<TGxSceneNode>, KeyHash> m_nodes;
  std::set<WString> m_dirty;
  std::map<WString, bool> m_deferred;
  std::set<WString> m_pending;
  std::map<WString, OverrideBodyMap> m_bodyOverrides;
  std::multimap<WString, PositionOverrideData> m_positionOverrides;
  std::map<WString, WString> m_designViews;
};
