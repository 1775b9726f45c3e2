#pragma once

#include "framework/core/Hook.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/UTxResult.h"

class RSeCloneCommander;
class RSeMetaContext;

// Most classes of a drawing are a name, a class of model objects and a hook of their own that sets the node up. Each
// level of a class is set up, the base first: at the end of its constructor, and whenever the node is initialised.
//
//   class KWTG_API DLxLinDimNode : public ThinNode<DLxLinDimNode, DLxLinDimInstance, DLxEmblemNode> {
//     KWTG_THIN_NODE(DLxLinDimNode)
//   };
//   KWTG_SET_UP_HOOK(DLxLinDimNode);
template <class Self, class M, class Base>
class KWTG_API ThinNode : public Base {
 public:
  using ModelClass = M;

  void OnInitialize(RSeRef<RSeIDed> model) override {
    Base::OnInitialize(model);
    SetUp();
  }

 protected:
  using Thin = ThinNode;

  ThinNode() = default;
  explicit ThinNode(RSeRef<M> model) : Base(model) {}  // sets nothing up: the node is no Self yet
  explicit ThinNode(const RSeStream* stream) : Base(stream) {}

  void SetUp() { Self::c_pExtra->SetSelector(static_cast<Self*>(this)); }

  // For rows whose class is set up once more after cloning, or after loading.
  UTxResult SetUpClone(Self*, RSeCloneCommander*) { return SetUp(), UTxResult(); }
  UTxResult SetUpRestored(RSeMetaContext&) { return SetUp(), UTxResult(); }
};

// The same with a reference of the model object's own class, which the row lists.
template <class Self, class M, class Base>
class KWTG_API TypedNode : public ThinNode<Self, M, Base> {
 public:
  RSeRef<M> Model() const { return m_model; }

 protected:
  using Thin = TypedNode;

  TypedNode() = default;
  explicit TypedNode(RSeRef<M> model) : ThinNode<Self, M, Base>(model), m_model(model) {}
  explicit TypedNode(const RSeStream* stream) : ThinNode<Self, M, Base>(stream) {}

  RSeRef<M> m_model;
};

// How the hooks of these classes begin.
template <class Node, class Extra, HookHead<Extra>& Head>
class KWTG_API SetUpHook : public HookChain<Extra, Head, true> {
 public:
  using HookChain<Extra, Head, true>::HookChain;

  virtual void SetSelector(Node*) {}  // may come several times for one node
  virtual bool IsTessaly() const { return false; }
};

// At the top of such a class: all but its constructor from a model object.
#define KWTG_HOOKED_NODE(T)                             \
  RSE_CLASS(T)                                          \
  class Extra;                                          \
  explicit T(const RSeStream* stream) : Thin(stream) {} \
                                                        \
 private:                                               \
  template <class, class, class>                        \
  friend class ThinNode;                                \
  static HookHead<Extra> c_pExtra;                      \
                                                        \
 public:

// With the usual one.
#define KWTG_THIN_NODE(T) \
  KWTG_HOOKED_NODE(T)     \
  explicit T(RSeRef<ModelClass> model) : Thin(model) { SetUp(); }

// Below the class, when its hook has no further operations.
#define KWTG_SET_UP_HOOK(T)                                              \
  class KWTG_API T::Extra : public SetUpHook<T, T::Extra, T::c_pExtra> { \
   public:                                                               \
    using SetUpHook::SetUpHook;                                          \
  }
