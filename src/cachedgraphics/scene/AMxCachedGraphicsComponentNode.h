#pragma once

#include "cachedgraphics/scene/CachedPatternNodes.h"
#include "cachedgraphics/scene/KWxCachedGraphicsComponentNode.h"

// One occurrence of an assembly in a cached scene. Its children are instances, patterns and leaves of its own.
class KWTG_API AMxCachedGraphicsComponentNode : public KWxCachedGraphicsComponentNode {
  RSE_CLASS(AMxCachedGraphicsComponentNode)
 public:
  // By the path of the occurrence, counted from this assembly.
  using BodyOverrides = std::multimap<UFRxPassiveOccPath, std::uint32_t>;
  using PositionOverrides = std::multimap<UFRxPassiveOccPath, CGx::NodeData>;

  AMxCachedGraphicsComponentNode() = default;
  explicit AMxCachedGraphicsComponentNode(UFRxRep* rep) : m_rep(rep) {}
  AMxCachedGraphicsComponentNode(std::uint32_t options, UFRxRep* rep);
  AMxCachedGraphicsComponentNode(const WString& fileName, std::uint32_t options, UFRxRep* rep);

  // By the path from the root of the scene.
  RSeRef<AMxCachedGraphicsInstanceNode> GetCachedGraphicsInstanceNode(const UFRxPassiveOccPath& path);
  RSeRef<KWxCachedGraphicsComponentNode> GetCachedGraphicsComponentNode(const UFRxPassiveOccPath& path);

  // The last update found a substitute in place of the assembly, or the reverse: none of its leaves is of use.
  bool ForceDelete() const { return m_forceDelete; }

  using KWxCachedGraphicsComponentNode::AddChild;
  void AddChild(RSeRef<TGxSceneNode> child) override;
  UFRxRep* GetUFRxRep() override;  // without one, that of its instance
  void SetUFRxRep(UFRxRep* rep) override { m_rep = rep; }
  void InvalidateLWRefs() override;
  bool Update(bool full) override;
  // The node is an instance, or a group of them.
  bool DeleteInstance(RSeRef<TGxSceneNode> node, const std::vector<UFRxPassiveOccPath>& kept) override;
  bool TransformInstance(RSeRef<TGxSceneNode> node) override;
  bool ResetCachedBodyTransforms(const OlGeMatrix3d& matrix) override;
  bool ResolveInstances(KWxCachedGraphicsSceneBuilder* builder) override;  // not those in patterns
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  virtual bool InvalidateLWRefs(RSeRef<TGxSceneNode> child);  // true when that changed anything

  // --- Overrides (CachedOverrides.cpp) -------------------------------------------------------------------------------

  void InsertBodyOverride(const UFRxPassiveOccPath& path, std::uint32_t bodyId);
  void InsertPositionOverride(const UFRxPassiveOccPath& path, const PositionOverrideData& position);
  void GetCachedBodyOverrideMap(BodyOverrides& overrides) const { overrides = m_bodyOverrides; }
  void GetCachedPositionOverrideMap(PositionOverrides& overrides) const { overrides = m_positionOverrides; }

  // These replace the maps, and mark what may look different now.
  void UpdateOverrideBodies(const BodyOverrides& overrides);
  void UpdateOverridePositions(const PositionOverrides& overrides, const UFRxPassiveOccPath& occurrence);
  bool DirtyCachedGraphicsBodyNode(const WString& key, std::uint32_t bodyId);

  // Of the assembly's own work features.
  bool ClearPositionOverrides();
  void SetPositionOverride(std::uint32_t nodeId, const OlGeMatrix3d& matrix);

  // From the live assembly, which is loaded. The second asks the assemblies along the path; `prefix` is this one's.
  RSeRef<PMxBodyNode> GetOverrideBodyNode(const UFRxPassiveOccPath& path, std::uint32_t bodyId);
  RSeRef<PMxBodyNode> FindOverrideBodyNode(const UFRxPassiveOccPath& path, std::uint32_t bodyId,
                                           const UFRxPassiveOccPath& prefix);

 private:
  friend AMxCachedGraphicsPatternNode;  // keeps m_patterns

  static bool InvalidateLWRefsBelow(TGxSceneNode* node);
  void DumpOverrides(RSeDumpAttrs& attrs) const;

  UFRxRep* m_rep = nullptr;
  BodyOverrides m_bodyOverrides;
  PositionOverrides m_positionOverrides;
  bool m_forceDelete = false;
  bool m_isSubstitute = false;  // at the last update
  ChildrenById<AMxCachedGraphicsPatternNode, &AMxCachedGraphicsPatternNode::GetNodeId> m_patterns;
};
