#pragma once

#include "framework/core/Observing.h"
#include "host/scene/nodes/TGxGroupNode.h"

class GRxSlicerCapper;
class InvalidatedFaceDataMap;
class RDxMeshFeature;
class RDxMeshFolder;
class RDxNode;
class TGxGraphicsContext;
class TGxMeshBodyNode;
class TGxMeshFeatureNode;
class TGxMeshGroupNode;
class TGxPrimAttrCtx;

// The meshes of a part stand in a tree of three levels: folders, their features, and the bodies of these. This is what
// the nodes of the upper two have in common. They stand for a `Subject` of the model, and above nodes of class `Child`,
// which the application adds.
template <class Self, class Subject, class Child>
class MeshBranchNode : public Observing<Self, TGxGroupNode> {
  using Base = Observing<Self, TGxGroupNode>;

 public:
  using Base::IsVisible;
  bool IsVisible() const;  // as the user chose

  // Gives the attribute no priority, without which it loses against a shown node below: that is up to the hook.
  void SetVisible(bool visible, RDxNode* model);

  // While the node has no id: has the model of a migrated body below it loaded. False when there was no need.
  bool ForceMigrateLoadDCNode() const;

  std::uint32_t GetNodeId() const override;
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void Invalidate(bool deep, std::int32_t code) override;  // a rebuild goes on to the children
  void Invalidate(const InvalidatedFaceDataMap& faces);
  bool Has2DComponent() const override { return false; }
  void AddToDump(CStringArray& lines) override;
  const std::type_info& GetTypeId() const override { return typeid(Self); }

  virtual void CtorInit();

  // The bodies below it that the user has not hidden, uncut.
  virtual void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper);

 protected:
  friend Base;

  explicit MeshBranchNode(RSeRef<Subject> subject = {}) : m_subject(subject) {}
  explicit MeshBranchNode(const RSeStream* stream) : Base(stream) {}

  // The ends of the constructors, without a subject and with one.
  void StartAttributes();
  void Start();

  RSeRef<Subject> Model() const { return m_subject; }
  void SetModelOnce(RSeRef<Subject> subject);
  void AppendChildren(std::vector<RSeRef<Child>>& nodes) const;
  RSeRef<Child> LastChildWith(std::uint32_t id) const;

  RSeRef<Subject> m_subject;
  std::uint32_t m_nodeId = 0;
};

extern template class KWTG_API MeshBranchNode<TGxMeshFeatureNode, RDxMeshFeature, TGxMeshBodyNode>;
extern template class KWTG_API MeshBranchNode<TGxMeshGroupNode, RDxMeshFolder, TGxMeshFeatureNode>;
