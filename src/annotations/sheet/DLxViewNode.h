#pragma once

#include "annotations/sheet/DLxAnnotationInstanceNode.h"
#include "annotations/sheet/ThinNode.h"
#include "host/graphics/targets/GRxDrawTarget.h"

#include <vector>

class TGxDisplayListItem;

// A view of a model, as far as the sheet is concerned: its border and the highlights of its edges.
class KWTG_API DLxViewNode : public TypedNode<DLxViewNode, DLxViewInstance, DLxAnnotationInstanceNode> {
  KWTG_THIN_NODE(DLxViewNode)
  DLxViewNode() = default;
  ~DLxViewNode() override { Terminate(); }

  RSeRef<DLxViewInstance> Logical() const { return m_model; }

  void Select(TGxSelectionContextBase* context) override;  // left to the hook
  void OnInitialize(RSeRef<RSeIDed>) override { Thin::OnInitialize(m_model); }
  bool IsOkayToRenderThisPass(TGxRenderContext* context) override;

  // Not highlighted, the border is drawn in the colour of the screen. It is invisible afterwards.
  virtual void DrawViewBorder(TGxGraphicsContext* graphics, bool highlighted, bool hiliteDraw);
  // The edge's item of that number, from 1; with any other number all its items that are visible.
  virtual void DrawEdge(TGxGraphicsContext* graphics, DLxEdgeProxy* edge, bool hiliteDraw, std::int32_t index);
  virtual void UseParent(bool) {}
  virtual bool GetUseParent() { return true; }
  virtual void PreClone(RSeCloneCommander*) const {}

 protected:
  // Of the list and all above it, outermost first; and the end of that.
  static void ApplyParentAttributes(RSeRef<TGxDisplayList> parent, TGxPrimAttrCtx* attributes);
  static void UnApplyParentAttributes(RSeRef<TGxDisplayList> parent, TGxPrimAttrCtx* attributes);

  // While it lives, an item is drawn as in its lists: where they place it, and with their attributes.
  class InItsLists {
   public:
    InItsLists(TGxGraphicsContext& graphics, TGxDisplayListItem& item);
    ~InItsLists();
    InItsLists(const InItsLists&) = delete;
    InItsLists& operator=(const InItsLists&) = delete;

   private:
    TGxGraphicsContext& m_graphics;
    RSeRef<TGxDisplayList> m_list;
    GRxPushedState m_state;
  };

  bool m_isRestoring = false;  // a derived class may set it for the time from its construction to the post-restore

 private:
  void Highlight(TGxGraphicsContext& graphics, const RSeRef<TGxDisplayListItem>& item, bool hiliteDraw);

  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(DLxViewNode* source, RSeCloneCommander* commander);
};

class KWTG_API DLxViewNode::Extra : public SetUpHook<DLxViewNode, DLxViewNode::Extra, DLxViewNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  virtual void AddToScene(DLxViewNode*) {}  // a clone
  virtual void Select(DLxViewNode*, TGxSelectionContextBase*) {}
  virtual RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxViewNode*) { return {}; }
  virtual void GetEdgeItems(DLxViewNode*, DLxEdgeProxy*, std::vector<RSeRef<TGxDisplayListItem>>*) {}
};

// Second base of the view node that draws the model: what logical contexts tell about it.
class KWTG_API HiddenLineView {
 public:
  virtual const WString& GetBrowserViewName() const = 0;
  virtual bool GetViewInfo(double&, double&, double&, double&, double& scale) = 0;

 protected:
  ~HiddenLineView() = default;
};

// A view that holds only what was sketched in it.
class KWTG_API DLxDraftViewNode : public TypedNode<DLxDraftViewNode, DLxDraftViewInstance, DLxAnnotationInstanceNode> {
  KWTG_THIN_NODE(DLxDraftViewNode)
  ~DLxDraftViewNode() override { Terminate(); }

  RSeRef<DLxDraftViewInstance> Logical() const { return m_model; }
  double GetViewScale();

  void Select(TGxSelectionContextBase* context) override;  // left to the hook

  // As that of a view, but a highlighted border stays visible.
  virtual void DrawViewBorder(TGxGraphicsContext* graphics, bool highlighted, bool hiliteDraw);

 private:
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult PostClone(DLxDraftViewNode* source, RSeCloneCommander* commander);
};

class KWTG_API DLxDraftViewNode::Extra : public HookChain<DLxDraftViewNode::Extra, DLxDraftViewNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual bool OnEvent(DLxDraftViewNode*, const RSeEvent*) { return false; }
  virtual void Erased(DLxDraftViewNode*, void*) {}
  virtual void SetSelector(DLxDraftViewNode*) {}
  virtual bool IsTessaly() const { return false; }
  virtual void AddToScene(DLxDraftViewNode*) {}  // a clone
  virtual void Select(DLxDraftViewNode*, TGxSelectionContextBase*) {}
  virtual RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxDraftViewNode*) { return {}; }
  virtual double GetViewScale(DLxDraftViewNode*) { return 1; }
};
