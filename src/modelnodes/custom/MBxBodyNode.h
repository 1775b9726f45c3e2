#pragma once

#include "host/framework/model/ModelObjects.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <vector>

class RDxBodySet;

// Shows a body that belongs to a body set. One that is no member of the set always shows its edges. Its own hook hears
// when the display list has been filled, and picks for it.
class KWTG_API MBxBodyNode : public PMxBodyNode {
  RSE_CLASS(MBxBodyNode)
 public:
  class Extra;
  enum EFlags : std::int32_t { Member = 0x1 };

  // `init`: the hooks are asked for its id and flags, and told of it.
  MBxBodyNode(RSeRef<PMxPartNode> part, RSeRef<RDxBody> body, RSeRef<RDxBodySet> set, std::int32_t flags, bool init);
  // These bodies in the way that the source shows its own.
  MBxBodyNode(RSeRef<PMxPartNode> part, RSeRef<MBxBodyNode> source, const std::vector<MIxBODY>& modelerBodies);
  MBxBodyNode(RSeRef<PMxPartNode> part, RSeRef<MBxBodyNode> source, const MIxBODY& modelerBody);
  explicit MBxBodyNode(const RSeStream* stream) : PMxBodyNode(stream) {}

  RSeRef<RDxBodySet> GetBodySet() const { return m_bodySet; }
  bool IsBodySetMember() const { return m_setFlags & Member; }

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  const std::type_info& GetTypeId() const override { return typeid(PMxBodyNode); }
  void RealizeNode(TGxRealizationContext* context) override;
  void ReFacetBeforeSaving() override;
  void PrepareForProgramaticSave() override;
  void PopulateBodyDL() override;

 private:
  static HookHead<Extra> c_pMBExtra;

  template <class Step>
  void TellingOfFilling(Step step);
  template <class Step>
  void WithItsEdges(TGxGraphicsContext* view, Step draw);
  bool HasCompleteLevel();

  void Load(RSeStream& stream);

  RSeRef<RDxBodySet> m_bodySet;
  std::uint8_t m_setFlags = 0;
};

class KWTG_API MBxBodyNode::Extra : public HookChain<MBxBodyNode::Extra, MBxBodyNode::c_pMBExtra> {
 public:
  virtual void PrepareDraw(MBxBodyNode*) {}  // before it is rendered or realized
  virtual void Select(MBxBodyNode*, TGxSelectionContextBase*) {}
  virtual bool IsTessaly() const { return false; }
  virtual void DisplayListPopulated(MBxBodyNode*) {}
};
