/*
 * Links a drawn line to an RDxLine3 and leaves its extent to a hook. The static list methods work
 * on a list they are given, so a hook can use them on the one it receives; the boundary methods
 * read and move the line in the node's own list. Observing is a friend and so reaches Model() and
 * the private save and restore steps, while AttributeIn gives the base the attribute that
 * FindAttribute finds.
 */
#pragma once

#include "sketchnodes/work/WorkFeatureNode.h"
#include "sketchnodes/work/WorkProxies.h"

// Shows a work axis: a line with a grip at each end. The hook builds the items, which alone know the ends.
class KWTG_API KWxWorkaxisNode : public Observing<KWxWorkaxisNode, WorkFeatureNode> {
  RSE_CLASS(KWxWorkaxisNode)
 public:
  class Extra;

  KWxWorkaxisNode(RSeRef<RDxComponent> component, RSeRef<RDxLine3> line);
  explicit KWxWorkaxisNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxWorkaxisNode() override;

  // The hook makes the node; without an override the result is empty.
  static RSeRef<KWxWorkaxisNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                RSeRef<RDxLine3> line, bool flag);

  RSeRef<RDxLine3> GetLine() const { return m_line; }
  KWxWorkAxisAttribute* FindAttribute(TGxAttributeStack* stack);  // null without

  static void BuildDisplayList(const RSeRef<TGxDisplayList>& list, const OlGePoint3d& first, const OlGePoint3d& second,
                               SmartPtr<KWxWorkaxisProxy> proxy, bool endsVisible);
  static void UpdateDisplayList(const RSeRef<TGxDisplayList>& list, const OlGePoint3d& first,
                                const OlGePoint3d& second);
  bool GetDisplayBoundary(OlGePoint3d& first, OlGePoint3d& second);  // false, and nothing changed, without a line
  // Moves the existing items and creates none, so it has no effect on a list that is still empty.
  // The scene is not told.
  void SetDisplayBoundary(const OlGePoint3d& first, const OlGePoint3d& second);

  // The hook does the work. The first two do not tell the scene.
  void AutoResize();
  void RebuildDisplay();
  void UpdateDisplay();
  void ResizeDisplay(BBox box);

  bool GetEditTargetScenePath(TGxScenePath& path) const override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Select(TGxSelectionContextBase* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(KWxWorkaxisNode); }
  ENodeType NodeType() const override { return WorkAxis; }
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  RSeRef<RDxLine3> Model() const { return m_line; }
  WorkFeatureAttribute* AttributeIn(TGxAttributeStack* stack) override { return FindAttribute(stack); }
  void BeforeSave(RSeStream&);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  // Changes m_matrix and the ends of the line together, so that the axis keeps its place in the
  // component.
  void PostRestoreMigrateMatrix();
  void RebuildOldList();

  RSeRef<RDxLine3> m_line;
};

// UpdateCache gets a WorkCacheReason. It is called while the scene is walked or told of a change: it must not
// invalidate.
class KWTG_API KWxWorkaxisNode::Extra : public HookChain<KWxWorkaxisNode::Extra, KWxWorkaxisNode::c_pExtra> {
 public:
  // The constructor calls this only when there is a line, unlike BuildDisplayList, which can get
  // an empty one.
  virtual void SetVisible(RSeRef<RDxLine3>) {}
  virtual void InitializeData(KWxWorkaxisNode*) {}
  virtual void OnInitialize(KWxWorkaxisNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxWorkaxisNode*, RSeRef<RDxLine3>) {}
  virtual bool OnEvent(KWxWorkaxisNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxWorkaxisNode*, void*) {}
  virtual void SetSelector(KWxWorkaxisNode*) {}
  virtual void SetupAttributes(KWxWorkaxisNode*) {}
  virtual void UpdateCache(KWxWorkaxisNode*, std::uint32_t) {}
  virtual bool IsTessaly() const { return false; }
  virtual RSeRef<KWxWorkaxisNode> BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*, RSeRef<RDxLine3>, bool) {
    return {};
  }
  // The default adds nothing to the list, so GetDisplayBoundary gives false for a new node that no
  // hook has filled.
  virtual void BuildDisplayList(RSeRef<TGxDisplayList>, RSeRef<RDxComponent>, RSeRef<RDxLine3>, KWxWorkaxisNode*) {}
  virtual void UpdateDisplay(RSeRef<TGxDisplayList>, RSeRef<RDxComponent>, RSeRef<RDxLine3>, KWxWorkaxisNode*) {}
  virtual void ResizeDisplay(BBox, RSeRef<RDxLine3>, KWxWorkaxisNode*) {}
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
  // Gets the same arguments as UpdateDisplay, but the node does not invalidate afterwards; telling
  // the scene is left to the hook or to whoever called AutoResize or RebuildDisplay.
  virtual void AutoResize(RSeRef<TGxDisplayList>, RSeRef<RDxComponent>, RSeRef<RDxLine3>, KWxWorkaxisNode*) {}
};
