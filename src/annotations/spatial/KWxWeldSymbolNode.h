#pragma once

#include "annotations/spatial/AnnotationFamily.h"
#include "framework/attributes/BoolAttr.h"

class DUxWeldFeatureSymConstraint;

// The symbol of a weld. All of them are switched together, whatever is said of other annotations.
class KWTG_API KWxWeldSymbolNode : public FilledByHook<KWxWeldSymbolNode, KWx3DSymbolNode> {
  RSE_CLASS(KWxWeldSymbolNode)
 public:
  class Extra;

  explicit KWxWeldSymbolNode(RSeRef<DUxWeldFeatureSymConstraint> constraint);  // which is its annotation too
  explicit KWxWeldSymbolNode(const RSeStream* stream) : FilledByHook(stream) {}
  ~KWxWeldSymbolNode() override;

  RSeRef<DUxWeldFeatureSymConstraint> GetSymbolConstraint() const { return m_constraint; }

  using KWx3DAnnotationNode::IsVisible;
  bool IsVisible(const TGxScenePath& path, const TGxAttributeStack& attributes) const override;
  void AddToXML(TGxXMLContext* xml) const override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

 private:
  friend FilledByHook;
  static HookHead<Extra> c_pExtra;

  void LoadMigrate(RSeStream& stream);
  void FixPtrsMigrate(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  void QueueFormerFeatureSymbol(std::uint16_t version);

  RSeRef<DUxWeldFeatureSymConstraint> m_constraint;
};

template <class Below>
class WeldLifeHook : public Below {
 public:
  virtual void OnInitialize(KWxWeldSymbolNode&) {}
  virtual void OnTerminate(KWxWeldSymbolNode&) {}
  virtual bool OnEvent(KWxWeldSymbolNode&, const RSeEvent&) { return true; }  // the node calls neither this
  virtual void Erased(KWxWeldSymbolNode*, void*) {}                           // nor this
};
class KWTG_API KWxWeldSymbolNode::Extra
    : public AnnotationHook<KWxWeldSymbolNode, WeldLifeHook<HookChain<Extra, c_pExtra>>> {};

// Shows or hides all weld symbols below it. Without one they follow the beads.
class KWTG_API KWxGlobalWeldSymbolVisibilityAttribute : public BoolAttr<TGxAttribute> {
  RSE_CLASS(KWxGlobalWeldSymbolVisibilityAttribute)
 public:
  using BoolAttr::BoolAttr;
};

// The former base of weld symbols; only there so that old documents can be read.
class KWTG_API KWxFeatureSymNode : public TGxDisplayListNode {
  RSE_CLASS(KWxFeatureSymNode)
 public:
  KWxFeatureSymNode() = default;
  explicit KWxFeatureSymNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
};
