#pragma once

#include "annotations/sheet/DLxAnnotationInstanceNode.h"
#include "annotations/sheet/ThinNode.h"
#include "host/runtime/RSeNotifier.h"

#include <memory>

// The cutting line of a section view, which follows the sketch that it was drawn in.
class KWTG_API DLxSectionViewCutterNode
    : public ThinNode<DLxSectionViewCutterNode, DLxSectionViewCutterInstance, DLxAnnotationInstanceNode> {
  KWTG_HOOKED_NODE(DLxSectionViewCutterNode)
  explicit DLxSectionViewCutterNode(RSeRef<DLxSectionViewCutterInstance> cutter);
  ~DLxSectionViewCutterNode() override;

  RSeRef<DLxSectionViewCutterInstance> Logical() const;

  // For the hook. It is asked to observe a sketch that is set; the node owns the observer, and ends the one before.
  RSeRef<DLxSketchInstance> GetSketchInstance() const { return m_sketch; }
  void SetSketchInstance(RSeRef<DLxSketchInstance> sketch);
  void SetSketchObserver(std::unique_ptr<RSeObjectObserver> observer) { m_sketchObserver = std::move(observer); }
  bool OnObserverEvent(const RSeEvent* event);  // what that observer calls

  void OnInitialize(RSeRef<RSeIDed> model) override;

 private:
  void LoadMigrate(RSeStream& stream);
  void FixPtrsMigrate(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<DLxSketchInstance> m_sketch;
  std::unique_ptr<RSeObjectObserver> m_sketchObserver;
};

class KWTG_API DLxSectionViewCutterNode::Extra
    : public HookChain<DLxSectionViewCutterNode::Extra, DLxSectionViewCutterNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual bool OnEvent(DLxSectionViewCutterNode*, const RSeEvent*) { return false; }
  virtual void SetSelector(DLxSectionViewCutterNode*) {}
  virtual bool IsTessaly() const { return false; }
  virtual void InitializeCutter(DLxSectionViewCutterNode*, RSeRef<DLxSectionViewCutterInstance>) {}  // a new node
  virtual void ObserveSketch(DLxSectionViewCutterNode*) {}
};
