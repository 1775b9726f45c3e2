#pragma once

#include "annotations/spatial/AnnotationFamily.h"
#include "host/framework/model/AnnotationObjects.h"

// The kinds of 3D annotations. All that they show comes from their hooks.

// The members of a class that has a mask list, is initialised at once and has a hook of its own.
#define KWTG_ANNOTATION_MEMBERS(T)                              \
  RSE_CLASS(T)                                                  \
 public:                                                        \
  class Extra;                                                  \
  explicit T(RSeRef<DUx3DAnnotation> annotation);               \
  explicit T(const RSeStream* stream) : FilledByHook(stream) {} \
  ~T() override;                                                \
                                                                \
 private:                                                       \
  friend FilledByHook;                                          \
  static HookHead<Extra> c_pExtra;

// A class and its hook, where that is all.
#define KWTG_ANNOTATION(T, ...)                            \
  class KWTG_API T : public FilledByHook<T, __VA_ARGS__> { \
    KWTG_ANNOTATION_MEMBERS(T)                             \
  };                                                       \
  class KWTG_API T::Extra : public AnnotationHook<T, HookChain<T::Extra, T::c_pExtra>> {};

KWTG_ANNOTATION(KWx3daChamferNoteNode, KWx3DNoteNode)
KWTG_ANNOTATION(KWx3daHoleNoteNode, KWx3DNoteNode)
KWTG_ANNOTATION(KWx3daThreadNoteNode, KWx3DNoteNode)
KWTG_ANNOTATION(KWx3daAngDimNode, KWx3DDimensionNode)
KWTG_ANNOTATION(KWx3daDiaDimNode, KWx3DDimensionNode)
KWTG_ANNOTATION(KWx3daLinDimNode, KWx3DDimensionNode)
KWTG_ANNOTATION(KWx3daRadDimNode, KWx3DDimensionNode)
KWTG_ANNOTATION(KWx3daDatumIdNode, KWx3DSymbolNode)
KWTG_ANNOTATION(KWx3daGDTNode, KWx3DSymbolNode, Stands::AlsoOnScreen)
KWTG_ANNOTATION(KWx3daSurfTxtNode, KWx3DSymbolNode, Stands::AlsoOnScreen)

// --- Text on a leader: its hook hears of each draw beforehand --------------------------------------------------------

class KWTG_API KWx3daLeaderTextNode : public FilledByHook<KWx3daLeaderTextNode, KWx3DSymbolNode> {
  KWTG_ANNOTATION_MEMBERS(KWx3daLeaderTextNode)
};

template <class Below>
class PreRenderHook : public FillingHook<KWx3daLeaderTextNode, Below> {
 public:
  virtual void PreRender(RSeRef<DUx3DAnnotation>) {}
};
class KWTG_API KWx3daLeaderTextNode::Extra
    : public DrawingHook<KWx3daLeaderTextNode, PreRenderHook<HookChain<Extra, c_pExtra>>> {};

// --- Free text -------------------------------------------------------------------------------------------------------

class KWTG_API KWx3daTextNode : public FilledByHook<KWx3daTextNode, KWx3DSymbolNode, Stands::AlsoOnScreen> {
  KWTG_ANNOTATION_MEMBERS(KWx3daTextNode)
 public:
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;  // without items on the screen
};

// The node calls none of these.
template <class Below>
class TextLifeHook : public Below {
 public:
  virtual void OnInitialize(KWx3daTextNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWx3daTextNode*, RSeRef<DUx3DAnnotation>) {}
  virtual void Erased(KWx3daTextNode*, void*) {}
};
class KWTG_API KWx3daTextNode::Extra : public AnnotationHook<KWx3daTextNode, TextLifeHook<HookChain<Extra, c_pExtra>>> {
};

// --- Several annotations as one --------------------------------------------------------------------------------------

// Its children show; it draws nothing itself, and is populated only on request.
class KWTG_API KWx3daCompositeNode : public KWx3DAnnotationNode {
  RSE_CLASS(KWx3daCompositeNode)
 public:
  class Extra;

  explicit KWx3daCompositeNode(RSeRef<DUx3DAnnotation> annotation);
  explicit KWx3daCompositeNode(const RSeStream* stream) : KWx3DAnnotationNode(stream) {}
  ~KWx3daCompositeNode() override;

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;
  void PopulateDL() override;

 private:
  static HookHead<Extra> c_pExtra;
};

class KWTG_API KWx3daCompositeNode::Extra : public HookChain<Extra, c_pExtra> {
 public:
  virtual void SetSelector(KWx3daCompositeNode& node) { node.SetSelector(nullptr); }
  virtual bool IsTessaly() const { return false; }
  virtual void PopulateDL(KWx3daCompositeNode&) {}
  virtual void Render(KWx3daCompositeNode& node, TGxRenderContext& context) { DrawAnnotationList(node, &context); }
  virtual void SetTextStyleManagerAttribute(KWx3daCompositeNode&) {}
};

#undef KWTG_ANNOTATION
#undef KWTG_ANNOTATION_MEMBERS
