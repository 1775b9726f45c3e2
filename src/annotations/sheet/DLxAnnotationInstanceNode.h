#pragma once

#include "annotations/sheet/OptimizedList.h"
#include "framework/core/Hook.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"

class RSeEvent;

// Shows one piece of a drawing's structure: the base of sheets, views, sketches, borders and their like. The hook fills
// its display list; from the second draw on, an optimised copy is drawn in its place. So whoever changes the list, the
// transform or the visibility invalidates the node.
class KWTG_API DLxAnnotationInstanceNode : public TGxSpatialDLNode {
  RSE_CLASS(DLxAnnotationInstanceNode)
 public:
  class Extra;

  DLxAnnotationInstanceNode() = default;
  explicit DLxAnnotationInstanceNode(RSeRef<DLxAnnotationInstance> instance);
  explicit DLxAnnotationInstanceNode(const RSeStream* stream) : TGxSpatialDLNode(stream) {}
  ~DLxAnnotationInstanceNode() override;

  RSeRef<DLxAnnotationInstance> Logical() const { return m_instance; }
  RSeRef<TGxDisplayList> GetOptimizedDL() const { return m_optimized.Get(); }
  bool IsVisible() const { return m_isVisible; }  // hidden, it keeps its box, and its children show
  void SetVisibility(bool visible) { m_isVisible = visible; }

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;  // without a context, the hook's
  void Invalidate(bool deep, std::int32_t code) override { Invalidate(deep, true, code); }
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override;  // of this class, for all below it
  bool IsVisible(TGxSceneContext*) override { return true; }
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;

  virtual void Invalidate(bool deep, bool spatial, std::int32_t code);  // `spatial`: the index of the items too
  virtual void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }
  virtual bool IsOkayToRenderThisPass(TGxRenderContext* context);

 protected:
  static bool IsPrinting(const TGxRenderContext* context, std::uint32_t passes);  // any of these
  void RenderOwnList(TGxRenderContext* context);  // while that is not as it usually is: no copy is made or used

  bool m_isVisible = true;

 private:
  static HookHead<Extra> c_pExtra;

  void Draw(TGxRenderContext* context, bool optimizes);
  void DrawOptimized(TGxRenderContext* context);
  bool IsCopyStandingIn() const { return m_displayList == m_optimized.Get(); }

  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult PostClone(DLxAnnotationInstanceNode* source, RSeCloneCommander* commander);
  void InitializeUnlessLoading();

  RSeRef<DLxAnnotationInstance> m_instance;
  OlGeMatrix3d m_transform;
  OptimizedList m_optimized;
};

class KWTG_API DLxAnnotationInstanceNode::Extra
    : public HookChain<DLxAnnotationInstanceNode::Extra, DLxAnnotationInstanceNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  // Builds the display list. It comes from the constructor, before the node has its own class, and again after loading
  // and cloning, when the list is full.
  virtual void OnInitialize(DLxAnnotationInstanceNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(DLxAnnotationInstanceNode*, RSeRef<DLxAnnotationInstance>) {}
  virtual bool OnEvent(DLxAnnotationInstanceNode*, const RSeEvent*) { return false; }
  virtual void Erased(DLxAnnotationInstanceNode*, void*) {}
  virtual void SetSelector(DLxAnnotationInstanceNode*) {}
  virtual bool IsTessaly() const { return false; }
  virtual BBox BoundingBox() { return {}; }
  virtual WString GetOnk(RSeRef<DLxAnnotationInstance>) { return {}; }  // the object's name in XML
};
