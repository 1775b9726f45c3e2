#pragma once

#include "framework/core/Observing.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "modelnodes/glyphs/AMxRelationshipsManager.h"

class AMxConstraintNode;

// Holds the glyphs of an assembly's constraints, below its root. It comes out of a document empty and unmoved.
class KWTG_API AMxConstraintGroupNode : public TGxGroupNode {
  RSE_CLASS(AMxConstraintGroupNode)
 public:
  AMxConstraintGroupNode() = default;
  explicit AMxConstraintGroupNode(const RSeStream* stream) : TGxGroupNode(stream) {}

  void SetTransform(const OlGeMatrix3d& transform);
  AMxRelationshipsManager* GetRelationshipsManagement() { return &m_relationships; }
  void ResetRelationshipsMgrStatus() { m_relationships.ResetStatus(); }
  RSeRef<AMxConstraintNode> GetConstraintNode(RSeRef<RDxAssyConstraint> constraint);  // empty without

  void AddChild(RSeRef<TGxSceneNode> child) override;  // takes nothing but constraint nodes
  void Invalidate(bool deep, std::int32_t code) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }

 private:
  UTxResult Clone(AMxConstraintGroupNode* target, RSeCloneCommander* commander);

  OlGeMatrix3d m_transform;
  AMxRelationshipsManager m_relationships;
};

// The glyph of one constraint; never stored. The hook fills and places its list, and decides what a pick meets.
class KWTG_API AMxConstraintNode : public Observing<AMxConstraintNode, TGxDisplayListNode> {
  RSE_CLASS(AMxConstraintNode)
 public:
  class Extra;
  enum EFlag : std::uint32_t { DLPopulated = 1 };

  explicit AMxConstraintNode(RSeRef<RDxAssyConstraint> constraint);
  explicit AMxConstraintNode(const RSeStream* stream) : Observing(stream) {}
  ~AMxConstraintNode() override;

  RSeRef<RDxAssyConstraint> GetConstraint() const { return m_constraint; }
  RSeRef<AMxConstraintGroupNode> GetConstraintGroupNode() const { return m_group; }
  void SetParentConsGPNode(RSeRef<AMxConstraintGroupNode> group) { m_group = group; }

  bool IsFlagOn(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags) { m_flags |= flags; }
  void UnsetFlag(std::uint32_t flags) { m_flags &= ~flags; }

  // It is set as the relationships manager answers it, and read as one more; 0 while it is not set.
  double GetPositionOffset() const { return 1 + m_offset; }
  void SetPositionOffset(double offset) { m_offset = offset; }
  bool IsPositionOffsetSet() const { return m_offset >= 0; }

  using Observing::IsVisible;
  bool IsVisible() const { return m_isVisible; }
  void SetVisibility(bool visible);

  void SetComponent(RSeRef<RDxComponentInstance> instance);
  void LoadImages();

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  const std::type_info& GetTypeId() const override { return typeid(*this); }

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  void Populate(TGxSceneContext* context);

  RSeRef<RDxAssyConstraint> m_constraint;
  std::uint32_t m_flags = 0;
  RSeRef<AMxConstraintGroupNode> m_group;
  double m_offset = -1;
  bool m_isVisible = true;
};

class KWTG_API AMxConstraintNode::Extra : public HookChain<AMxConstraintNode::Extra, AMxConstraintNode::c_pExtra> {
 public:
  virtual void InitializeData(AMxConstraintNode*) {}
  virtual void OnInitialize(AMxConstraintNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(AMxConstraintNode*) {}
  virtual void PopulateGlyph(AMxConstraintNode*, TGxSceneContext*) {}  // the list may hold former items
  virtual bool OnEvent(AMxConstraintNode*, const RSeEvent*) { return false; }
  virtual void Erased(AMxConstraintNode*, void*) {}
  virtual void Select(AMxConstraintNode*, TGxSelectionContextBase*) {}
  virtual void SetComponent(AMxConstraintNode*, RSeRef<RDxComponentInstance>) {}
  virtual void LoadImages(AMxConstraintNode*) {}  // before every draw, pick and box
};
