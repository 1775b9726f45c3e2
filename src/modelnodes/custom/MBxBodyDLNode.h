#pragma once

#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/core/Hook.h"
#include "framework/core/Observing.h"

class RDxBody;

// How older documents show a body of a body set. Only ever loaded or copied; the hook keeps it up to date.
class KWTG_API MBxBodyDLNode : public Observing<MBxBodyDLNode, TGxBodyDLNode> {
  RSE_CLASS(MBxBodyDLNode)
 public:
  class Extra;

  explicit MBxBodyDLNode(const RSeStream* stream) : Observing(stream) {}
  ~MBxBodyDLNode() override;

  RSeRef<RDxBody> Model() const { return m_body; }
  bool IsPopulated() const { return m_isPopulated; }  // the hook's mark, until the next invalidation
  void SetPopulated(bool populated) { m_isPopulated = populated; }

  void Render(TGxRenderContext* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  const std::type_info& GetTypeId() const override { return typeid(MBxBodyDLNode); }
  virtual void Populate();

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RDxBody> m_body;
  bool m_isPopulated = false;
  RSeRef<RSeIDed> m_storedReference;  // documents have it; nothing reads it
};

class KWTG_API MBxBodyDLNode::Extra : public HookChain<MBxBodyDLNode::Extra, MBxBodyDLNode::c_pExtra> {
 public:
  virtual void PreRender(MBxBodyDLNode*) {}
  virtual void Populate(MBxBodyDLNode*) {}
  virtual void OnInitialize(MBxBodyDLNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(MBxBodyDLNode*, RSeRef<RDxBody>) {}
  virtual bool OnEvent(MBxBodyDLNode*, const RSeEvent*) { return false; }
  virtual void Erased(MBxBodyDLNode*, void*) {}
  virtual bool IsTessaly() const { return false; }
};
