/*
 * Declares a node that ties a model point to its marker, together with the hook interface through
 * which other code steers it. The node keeps the reference to the point and a session flag, and
 * inherits matrix, id and role flags from its bases. Hook implementations derive from Extra and
 * override what they need, since the defaults do nothing or return an empty or false result.
 */
#pragma once

#include "sketchnodes/work/WorkFeatureNode.h"
#include "sketchnodes/work/WorkProxies.h"

// Shows a work point: a marker at the origin of its frame. The hook is asked each time that the matrix is.
class KWTG_API KWxWorkpointNode : public Observing<KWxWorkpointNode, WorkFeatureNode> {
  RSE_CLASS(KWxWorkpointNode)
 public:
  class Extra;

  KWxWorkpointNode(RSeRef<RDxComponent> component, RSeRef<RDxPoint3> point);
  // Leaves component and point unset; they are filled in when the stored fields are read.
  explicit KWxWorkpointNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxWorkpointNode() override;

  // Returns an empty reference unless a hook builds the node.
  static RSeRef<KWxWorkpointNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                 RSeRef<RDxPoint3> point, bool flag);

  RSeRef<RDxPoint3> GetPoint() const { return m_point; }
  KWxWorkPointAttribute* FindAttribute(TGxAttributeStack* stack);  // null without

  bool IsUserVisible() const { return m_isUserVisible; }  // kept for the hook, not stored
  // Just stores the value: neither the scene nor the user visibility attribute is told.
  void SetUserVisible(bool visible) { m_isUserVisible = visible; }

  // Static, so it can fill a list that belongs to no node yet; a list without a target is left
  // alone.
  static void BuildDisplayList(const OlGePoint3d& position, RSeRef<TGxDisplayList> list, RSeRef<RDxComponent> component,
                               RSeRef<RDxPoint3> point);

  bool GetEditTargetScenePath(TGxScenePath& path) const override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Select(TGxSelectionContextBase* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(KWxWorkpointNode); }
  ENodeType NodeType() const override { return WorkPoint; }
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;
  // Not a plain getter: the call can change the node through the hook.
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  bool Has2DComponent() const override;

 private:
  // The base template needs the private members below, such as Model().
  friend Observing;
  // Static, so one chain of hooks serves all work point nodes and must keep data per node apart.
  static HookHead<Extra> c_pExtra;

  RSeRef<RDxPoint3> Model() const { return m_point; }
  // Lets the shared visibility test in WorkFeatureNode find the attribute for this kind of node.
  WorkFeatureAttribute* AttributeIn(TGxAttributeStack* stack) override { return FindAttribute(stack); }
  void BeforeSave(RSeStream&);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  void LoadMigrate(RSeStream& stream);
  UTxResult Clone(KWxWorkpointNode* target, RSeCloneCommander*);

  RSeRef<RDxPoint3> m_point;
  // Starts as false even though the node may be visible; the hook has to set it before relying on
  // it.
  bool m_isUserVisible = false;
};

// UpdateCache gets a WorkCacheReason. It is called while the scene is walked or told of a change: it must not
// invalidate.
class KWTG_API KWxWorkpointNode::Extra : public HookChain<KWxWorkpointNode::Extra, KWxWorkpointNode::c_pExtra> {
 public:
  // Called from the constructor, and just for a point that has a target. It receives the point but
  // not the node.
  virtual void SetVisible(RSeRef<RDxPoint3>) {}
  virtual void InitializeData(KWxWorkpointNode*) {}
  virtual void OnInitialize(KWxWorkpointNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxWorkpointNode*, RSeRef<RDxPoint3>) {}
  virtual bool OnEvent(KWxWorkpointNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxWorkpointNode*, void*) {}
  virtual void SetSelector(KWxWorkpointNode*) {}
  virtual void SetupAttributes(KWxWorkpointNode*) {}
  // Called with Changed when the matrix is asked for and with Saving before a save. Invalidating
  // from here could start another walk that asks for the matrix again.
  virtual void UpdateCache(KWxWorkpointNode*, std::uint32_t) {}
  virtual bool IsTessaly() const { return false; }
  virtual RSeRef<KWxWorkpointNode> BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*, RSeRef<RDxPoint3>, bool) {
    return {};
  }
  // False means that no path was supplied.
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
};
