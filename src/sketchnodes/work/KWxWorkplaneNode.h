#pragma once

#include "sketchnodes/work/WorkFeatureNode.h"
#include "sketchnodes/work/WorkProxies.h"

// Shows a work plane: a see-through rectangle with a border, and grips and a label that start hidden.
class KWTG_API KWxWorkplaneNode : public Observing<KWxWorkplaneNode, WorkFeatureNode> {
  RSE_CLASS(KWxWorkplaneNode)
 public:
  class Extra;

  KWxWorkplaneNode(RSeRef<RDxComponent> component, RSeRef<RDxPlane> plane);
  // Without the attribute by which the user hides it.
  KWxWorkplaneNode(RSeRef<RDxComponent> component, RSeRef<RDxPlane> plane, const OlGePoint3d& lowerLeft,
                   const OlGePoint3d& upperRight);
  KWxWorkplaneNode();  // without items
  explicit KWxWorkplaneNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxWorkplaneNode() override;

  static RSeRef<KWxWorkplaneNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                 RSeRef<RDxPlane> plane, bool flag);

  RSeRef<RDxPlane> GetPlane() const { return m_plane; }
  KWxWorkPlaneAttribute* FindAttribute(TGxAttributeStack* stack);  // null without
  static bool IsFilledIn(const TGxGraphicsContext* view);          // else only its outline shows

  // In the frame of the node; either may hold the larger coordinates. The items follow only through UpdateBox.
  const OlGePoint3d& GetLowerLeft() const { return m_lowerLeft; }
  void SetLowerLeft(const OlGePoint3d& corner) { m_lowerLeft = corner; }
  const OlGePoint3d& GetUpperRight() const { return m_upperRight; }
  void SetUpperRight(const OlGePoint3d& corner) { m_upperRight = corner; }

  static void BuildDisplayList(OlGePoint3d& lowerLeft, OlGePoint3d& upperRight, RSeRef<TGxDisplayList> list,
                               bool withProxy, const WString& label, RSeRef<RDxComponent> component,
                               RSeRef<RDxPlane> plane);
  // Moves the items; an empty label leaves the text as it is.
  static void UpdateBox(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight, RSeRef<TGxDisplayList> list,
                        const WString& label);
  void CreateEmptyLabel();
  bool IsLabelEmpty();

  // The hook does the work. RebuildDisplay does not tell the scene.
  void UpdateDisplay();
  void RebuildDisplay();
  void ResizeDisplay(const BBox& box);

  bool GetEditTargetScenePath(TGxScenePath& path) const override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Select(TGxSelectionContextBase* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(KWxWorkplaneNode); }
  ENodeType NodeType() const override { return WorkPlane; }
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;
  void Render(TGxRenderContext* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  virtual void InvalidateSafelyDuringMigration(bool deep, std::int32_t code);  // asks no hook

 protected:
  void FixBorderPointsOfBasePlane();

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  RSeRef<RDxPlane> Model() const { return m_plane; }
  WorkFeatureAttribute* AttributeIn(TGxAttributeStack* stack) override { return FindAttribute(stack); }
  void BeforeSave(RSeStream&);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  void InitializeWith(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight);

  RSeRef<RDxPlane> m_plane;
  OlGePoint3d m_lowerLeft, m_upperRight;
};

// UpdateCache gets a WorkCacheReason. It is called while the scene is walked or told of a change: it must not
// invalidate.
class KWTG_API KWxWorkplaneNode::Extra : public HookChain<KWxWorkplaneNode::Extra, KWxWorkplaneNode::c_pExtra> {
 public:
  virtual void SetVisible(RSeRef<RDxPlane>) {}
  virtual void InitializeData(KWxWorkplaneNode*) {}
  virtual void OnInitialize(KWxWorkplaneNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxWorkplaneNode*, RSeRef<RDxPlane>) {}
  virtual bool OnEvent(KWxWorkplaneNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxWorkplaneNode*, void*) {}
  virtual void SetSelector(KWxWorkplaneNode*) {}
  virtual void SetupAttributes(KWxWorkplaneNode*) {}
  virtual void UpdateCache(KWxWorkplaneNode*, std::uint32_t, bool) {}
  virtual bool IsTessaly() const { return false; }
  virtual RSeRef<KWxWorkplaneNode> BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*, RSeRef<RDxPlane>, bool) {
    return {};
  }
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
  virtual void UpdateDisplay(RSeRef<RDxComponent>, RSeRef<RDxPlane>, KWxWorkplaneNode*, bool) const {}
  virtual void ResizeDisplay(const BBox&, RSeRef<RDxPlane>, KWxWorkplaneNode*) const {}
  virtual bool FixBorderPointsOfBasePlane(RSeRef<RDxComponent>, RSeRef<RDxPlane>, KWxWorkplaneNode*) const {
    return false;
  }
};
