#pragma once

#include "framework/attributes/BoolAttr.h"
#include "framework/core/Hook.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <array>

class DUx3daView;
class KWxComponentNode;
class RSeOneObjectObserver;

// Groups the 3D annotations of one annotation view below the node of its component.
class KWTG_API KWx3daViewNode : public TGxGroupNode {
  RSE_CLASS(KWx3daViewNode)
 public:
  class Extra;

  explicit KWx3daViewNode(RSeRef<DUx3daView> view = {}) : m_view(view) {}  // not initialised yet
  explicit KWx3daViewNode(const RSeStream* stream) : TGxGroupNode(stream) {}
  ~KWx3daViewNode() override;

  // Both answer empty references for a component that is not there.
  static RSeRef<KWx3daViewNode> Create3daViewNode(RSeRef<KWxComponentNode> component, RSeRef<DUx3daView> view);
  static RSeRef<KWx3daViewNode> Get3daViewNode(RSeRef<KWxComponentNode> component);  // the first

  RSeRef<DUx3daView> Get3daView() const { return m_view; }

  // The application's, one for each of two purposes; not owned. Whoever removes one says so.
  RSeOneObjectObserver* GetObserver(std::size_t which) const { return m_observers.at(which); }
  void SetObserver(std::size_t which, RSeOneObjectObserver* observer) { m_observers.at(which) = observer; }
  void OnRemoveObs(RSeOneObjectObserver* observer);

  void AddToXML(TGxXMLContext* xml) const override;  // with its annotations
  bool PassesVisitFilter(TGxNodeVisitFilter* filter) override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

 private:
  static HookHead<Extra> c_pExtra;

  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(KWx3daViewNode* source, RSeCloneCommander* commander);

  RSeRef<DUx3daView> m_view;
  std::array<RSeOneObjectObserver*, 2> m_observers{};
};

class KWTG_API KWx3daViewNode::Extra : public HookChain<KWx3daViewNode::Extra, KWx3daViewNode::c_pExtra> {
 public:
  virtual void OnInitialize(KWx3daViewNode&, RSeRef<RSeIDed>) const {}
  virtual void OnTerminate(KWx3daViewNode&) const {}
};

// Show or hide the 3D annotations outside of component instances, and those inside.
class KWTG_API KWx3dAnnoNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWx3dAnnoNodeVisAttribute)
 public:
  using BoolAttr::BoolAttr;
};
class KWTG_API KWx3dCompAnnoNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWx3dCompAnnoNodeVisAttribute)
 public:
  using BoolAttr::BoolAttr;
};
