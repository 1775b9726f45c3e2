#pragma once

#include "annotations/sheet/DLxAnnotationInstanceNode.h"
#include "annotations/sheet/ThinNode.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "host/graphics/values/GRxColor.h"

#include <memory>

// Fills a closed region of a sketch with one colour: it draws those faces of a body that look up the z axis, behind the
// lines of the sheet. None of its setters tells the scene.
class KWTG_API DLxSketchRegionFillNode : public TGxBodyDLNode {
  RSE_CLASS(DLxSketchRegionFillNode)
 public:
  class Extra;

  DLxSketchRegionFillNode(RSeRef<DLxSketchRegionInstance> region, const MIxBODY& body, GRxColor color,
                          bool edgesUseFillColor);
  explicit DLxSketchRegionFillNode(const RSeStream* stream);
  ~DLxSketchRegionFillNode() override;

  RSeRef<DLxSketchRegionInstance> GetRegion() const { return m_region; }
  RSeRef<TGxDisplayList> GetDisplayList();
  void SetColor(GRxColor color);  // of the faces; the node's own stays the first one

  void SetScale(double scale);  // about the origin; keeps the translation
  void SetSketchOrig(const OlGePoint3d& origin);
  void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }

  // Without one the fill is not picked. The node takes it over.
  TGxDisplayListSelector* GetSelector() const { return m_selector.get(); }
  void SetSelector(TGxDisplayListSelector* selector);

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  void RealizeNode(TGxRealizationContext* context) override;
  void PopulateBodyDL(const MIxBODY& body) override;
  virtual bool IsOkayToRenderThisPass(TGxRenderContext* context);

  struct StoredColor : GRxColor {};  // as four numbers, not as an object

 private:
  static HookHead<Extra> c_pExtra;

  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(DLxSketchRegionFillNode* source, RSeCloneCommander* commander);

  RSeRef<DLxSketchRegionInstance> m_region;
  StoredColor m_color;
  bool m_edgesUseFillColor = false;
  BBox m_regionBox;  // the last one that was not empty
  OlGeMatrix3d m_transform;
  std::unique_ptr<TGxDisplayListSelector> m_selector;
};

class KWTG_API DLxSketchRegionFillNode::Extra
    : public HookChain<DLxSketchRegionFillNode::Extra, DLxSketchRegionFillNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual void OnInitialize(DLxSketchRegionFillNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(DLxSketchRegionFillNode*, RSeRef<DLxSketchRegionInstance>) {}
  virtual void SetSelector(DLxSketchRegionFillNode*) {}
  virtual bool IsTessaly() const { return false; }
  virtual BBox BoundingBox(DLxSketchRegionFillNode* node, TGxSceneContext* context);  // the body's, else the last one
  virtual void PostClone(DLxSketchRegionFillNode*, RSeCloneCommander*) {}
};

// Hatches such a region with the pattern that the hook puts into its list, under a transform of that list.
class KWTG_API DLxSketchRegionHatchNode
    : public TypedNode<DLxSketchRegionHatchNode, DLxSketchRegionInstance, DLxAnnotationInstanceNode> {
  KWTG_HOOKED_NODE(DLxSketchRegionHatchNode)
  DLxSketchRegionHatchNode(RSeRef<DLxSketchRegionInstance> region, const GRxColor& color);
  ~DLxSketchRegionHatchNode() override { Terminate(); }

  RSeRef<DLxSketchRegionInstance> Logical() const { return m_model; }

  // Of the pattern, not of the node. They tell the scene.
  void SetScale(double scale);
  void SetSketchOrig(const OlGePoint3d& origin);
  void SetTransform(const OlGeMatrix3d& transform) override;

  BBox BoundingBox(TGxSceneContext* context) override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  bool IsOkayToRenderThisPass(TGxRenderContext* context) override;

 private:
  void LoadMigrate(RSeStream& stream);

  OlGeMatrix3d m_patternTransform;
};

class KWTG_API DLxSketchRegionHatchNode::Extra
    : public SetUpHook<DLxSketchRegionHatchNode, DLxSketchRegionHatchNode::Extra, DLxSketchRegionHatchNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  // The default puts the pattern's transform on top of the list's box.
  virtual BBox BoundingBox(DLxSketchRegionHatchNode* node, TGxSceneContext* context);
};
