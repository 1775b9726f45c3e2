#pragma once

#include "annotations/sheet/DLxAnnotationInstanceNode.h"
#include "annotations/sheet/ThinNode.h"
#include "host/graphics/values/GRxColor.h"

class TGxDisplayListItem;

// One sheet of a drawing, and the parent of all that is on it. It draws the paper, from the origin to its size, and
// then its own list. The hook knows what it looks like; the size is stored too, for programs that have no hook.
class KWTG_API DLxSheetInstanceNode
    : public TypedNode<DLxSheetInstanceNode, DLxSheetInstance, DLxAnnotationInstanceNode> {
  KWTG_HOOKED_NODE(DLxSheetInstanceNode)
  explicit DLxSheetInstanceNode(RSeRef<DLxSheetInstance> sheet);
  ~DLxSheetInstanceNode() override { Terminate(); }

  RSeRef<DLxSheetInstance> Logical() const { return m_model; }

  GRxColor GetSheetColor();
  GRxColor GetSheetBorderColor();
  double GetSheetWidth();
  double GetSheetHeight();
  double GetSheetZMax();
  double GetSheetZMin();

  void Select(TGxSelectionContextBase* context) override;  // left to the hook
  void AddToXML(TGxXMLContext* xml) const override;
  using TGxSpatialDLNode::OnRender;
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;

  virtual BBox GetOrlaMSBoundingBox(TGxSceneContext* context);  // of a sheet that holds imported model space

 private:
  void DrawPaperAndList(TGxRenderContext& context, TGxPrimAttrCtx* attributes, const GRxColor& paper);
  bool HasModelSpaceBox(const TGxSceneContext* context);
  void SetDefaultSize();

  void BeforeSave(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  double m_zMax = 0, m_zMin = 0, m_width = 0, m_height = 0;
};

// The defaults answer from the node's list and from what it has stored.
class KWTG_API DLxSheetInstanceNode::Extra
    : public SetUpHook<DLxSheetInstanceNode, DLxSheetInstanceNode::Extra, DLxSheetInstanceNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;  // under the application's own, paper is drawn only with the render style SheetPaper

  virtual void SetUpTextStyleManager(DLxSheetInstanceNode*, RSeRef<DLxSheetInstance>) {}
  virtual RSeRef<TGxDisplayListItem> GetBoundaryDisplay(DLxSheetInstanceNode* node, TGxGraphicsContext*);
  virtual GRxColor GetSheetColor(DLxSheetInstanceNode* node);
  virtual GRxColor GetSheetBorderColor(DLxSheetInstanceNode* node);
  virtual void Select(DLxSheetInstanceNode*, TGxSelectionContextBase*) {}
  virtual double GetSheetZMax(DLxSheetInstanceNode* node) const { return node->m_zMax; }
  virtual double GetSheetZMin(DLxSheetInstanceNode* node) const { return node->m_zMin; }
  virtual double GetSheetWidth(DLxSheetInstanceNode* node) const { return node->m_width; }
  virtual double GetSheetHeight(DLxSheetInstanceNode* node) const { return node->m_height; }
  virtual bool IsOrlaModelSpaceSheet(DLxSheetInstanceNode*) const { return false; }
  virtual BBox GetOrlaMSBoundingBox(DLxSheetInstanceNode*, TGxSceneContext*) { return {}; }
  virtual void WaitForPreciseViews() const {}
};
