#pragma once

#include "framework/core/Observing.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxValue.h"

class RDxComponentInstance;

// Shows or hides glyphs of degrees of freedom. Each has one that hides it.
class KWTG_API AMxDOFAttribute : public TGxSceneVisibilityAttr {
  RSE_CLASS(AMxDOFAttribute)
 public:
  explicit AMxDOFAttribute(bool visible = true, std::int32_t priority = 1);
  explicit AMxDOFAttribute(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}
};

// Arrows for the ways in which an instance can still move, in front of the model and 50 pixels to the unit. The hook
// fills and places its list; the instance's node owns it.
class KWTG_API AMxDOFNode : public Observing<AMxDOFNode, TGxDisplayListNode> {
  RSE_CLASS(AMxDOFNode)
 public:
  class Extra;
  enum EFlag : std::uint32_t { DLPopulated = 1, AdaptiveAssembly = 2, Excluded = 4 };  // the last two leave it empty

  explicit AMxDOFNode(RSeRef<RDxComponentInstance> instance);
  explicit AMxDOFNode(const RSeStream* stream) : Observing(stream) {}
  ~AMxDOFNode() override;

  RSeRef<RDxComponentInstance> ComponentInstance() const { return m_instance; }
  std::uint32_t GetRelativeId() const { return m_relativeId; }

  bool IsFlagOn(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags) { m_flags |= flags; }
  void UnsetFlag(std::uint32_t flags) { m_flags &= ~flags; }
  void MigrateExcluded();  // asks the hook; never takes the flag back

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  const std::type_info& GetTypeId() const override { return typeid(*this); }
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToXML(TGxXMLContext* xml) const override;

  // Marks of the hook, shown in dumps.
  TGX_IS(bool, Observing, false)
  TGX_IS(bool, Destroy, false)

 protected:
  void GenVector(RSeRef<TGxDisplayList> list, const OlGeVector3d& direction, bool slides, bool turns);
  void GenArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction, double length,
                    double radius);

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  void Populate(TGxSceneContext* context);
  void Empty();

  void BeforeSave(RSeStream&) { Empty(); }
  void Load(RSeStream&) { UnsetFlag(DLPopulated); }
  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RDxComponentInstance> m_instance;
  std::uint32_t m_flags = 0;
  std::uint32_t m_relativeId = 0;
};

class KWTG_API AMxDOFNode::Extra : public HookChain<AMxDOFNode::Extra, AMxDOFNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void InitializeData(AMxDOFNode*, RSeRef<RDxComponentInstance>) {}  // before it has attributes
  virtual bool IsExcluded(RSeRef<RDxComponentInstance>) { return false; }
  virtual bool IsAdaptive(RSeRef<RDxComponentInstance>) { return false; }
  virtual bool IsAssembly(RSeRef<RDxComponentInstance>) { return false; }
  virtual void InitializeForComponent(AMxDOFNode*, RSeRef<RDxComponentInstance>) {}  // it is made, or loaded
  virtual void OnInitialize(AMxDOFNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(AMxDOFNode*) {}
  virtual void PopulateDOF(AMxDOFNode*, TGxSceneContext*) {}  // the list may hold former items
  virtual void GenVector(AMxDOFNode*, RSeRef<TGxDisplayList>, const OlGeVector3d&, bool /*slides*/, bool /*turns*/) {}
  virtual bool OnEvent(AMxDOFNode*, const RSeEvent*) { return false; }
  virtual void Erased(AMxDOFNode*, void*) {}
};
