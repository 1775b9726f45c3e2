#pragma once

#include "framework/core/Hook.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/RSeSegment.h"
#include "host/utility/UTxResult.h"

class RSeCloneCommander;
class RSeMetaContext;

// Between a node class and its scene base: the node may observe model objects, and whatever happens to it or to them
// goes to the class's hook.
//
//   class KWTG_API KWxClientFeatureNode : public Observing<KWxClientFeatureNode, TGxClientGraphicsCollectionNode> {
//     ...
//    private:
//     friend Observing;
//     RSeRef<RDxClientFeature> Model() const { return m_clientFeature; }
//     static HookHead<Extra> c_pExtra;
//   };
//
// The hook has the same four operations, with the node put first. The first two get the model too where the hook takes
// it. A class that does more than forward overrides and calls Observing's. Its destructor calls Terminate: any later
// the node would not reach the hook. In the row of a class that is stored, `PostRestore = &T::InitializeRestored`.
template <class Self, class Base>
class Observing : public Base, public RSeObjectObserver {
 public:
  using Base::Base;

  void OnInitialize([[maybe_unused]] RSeRef<RSeIDed> model) override {
    if constexpr (requires(Self * node) { Self::c_pExtra->OnInitialize(node, model); })
      Self::c_pExtra->OnInitialize(Node(), model);
    else Self::c_pExtra->OnInitialize(Node());
  }
  void OnTerminate() override {
    if constexpr (requires(Self * node) { Self::c_pExtra->OnTerminate(node, node->Model()); })
      Self::c_pExtra->OnTerminate(Node(), Node()->Model());
    else Self::c_pExtra->OnTerminate(Node());
  }
  bool OnEvent(const RSeEvent* event) override { return Self::c_pExtra->OnEvent(Node(), event); }
  void Erased(void* subject) override { Self::c_pExtra->Erased(Node(), subject); }

 protected:
  UTxResult InitializeRestored(RSeMetaContext&) {
    this->Initialize(Node()->Model());
    return {};
  }

  // The same for `PostClone`; what is still being loaded initialises itself later.
  UTxResult InitializeCloned(Self*, RSeCloneCommander*) {
    const RSeSegment* segment = RSe::SegmentOf(static_cast<const RSeVMeta*>(this));
    if (Node()->Model().HasTarget() && !(segment && segment->IsLoading())) this->Initialize(Node()->Model());
    return {};
  }

 private:
  Self* Node() { return static_cast<Self*>(this); }
};
