#pragma once

#include "framework/core/Export.h"

// What a node does with the model is up to the application. Each class whose behaviour depends on it has a nested
// class `Extra` with virtual operations; the application derives from it, and its latest object serves all nodes of the
// class. A default hook at the bottom of each chain is there as long as the library is loaded, so a head is never null.
//
//   class KWxUCSNode : public TGxSceneNode {
//    public:
//     class Extra;
//    private:
//     static HookHead<Extra> c_pExtra;
//   };
//   class KWTG_API KWxUCSNode::Extra : public HookChain<KWxUCSNode::Extra, KWxUCSNode::c_pExtra> { ... };
//
// and in the source file KWTG_HOOK(KWxUCSNode, c_pExtra). Libraries that derive from a hook know its operations by
// their order: that stays, and new ones come last.

struct HookLink {
  HookLink* below = nullptr;
};

// The hook that serves a class: `c_pExtra->OnEvent(this, event)`.
template <class Extra>
struct HookHead {
  HookLink* top = nullptr;
  Extra* operator->() const { return static_cast<Extra*>(top); }
};

// Base of a hook class. A new hook takes over; a hook may go at any time and in any order. In a guarded chain a hook
// made without force leaves a head alone that is the application's own (`IsTessaly`).
template <class Extra, HookHead<Extra>& Head, bool Guarded = false>
class HookChain : private HookLink {
  friend struct HookHead<Extra>;

 public:
  explicit HookChain(bool force = true) {
    if constexpr (Guarded)
      if (!force && Head.top && Head->IsTessaly()) return;
    below = Head.top;
    Head.top = this;
  }
  HookChain(const HookChain&) : HookLink() {}               // a copy serves nobody
  HookChain& operator=(const HookChain&) { return *this; }  // and assigning changes no chain
  virtual ~HookChain() {
    for (HookLink** link = &Head.top; *link; link = &(*link)->below)
      if (*link == this) {
        *link = below;
        return;
      }
  }

 protected:
  struct Aside {};
  explicit HookChain(Aside) {}  // serves nobody
};

// In the source file of a class: the head of its chain, and the default hook.
#define KWTG_HOOK(Node, head)                   \
  constinit HookHead<Node::Extra> Node::head{}; \
  static const Node::Extra s_default##Node##Extra;
