#pragma once

#include "framework/core/Observing.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/view/TGxValue.h"

#include <map>

class BodyDataMap;
class KWxCOGNode;
class MIxBODY;
class MIxENTITY;
class PMxBodyNode;
class PMxCompositeFeatureOutline;
class PMxFeatureOutline;
class RDxBrowserCollector;
class RDxComponent;
class RDxFeature;
class RDxNode;
class SetOfBodyRefs;
class TGxMeshBodyNode;
class TGxMeshFeatureNode;

// A body node as its component sees it: an active one has the modeller's body at hand.
class KWTG_API ActivatableBody {
 public:
  virtual bool IsActive() const = 0;
  virtual void Activate() = 0;

 protected:
  ~ActivatableBody() = default;
};

// Stands for one component of the model, a part or an assembly and their like, and groups what shows it. It owns the
// outlines of the component's features.
class KWTG_API KWxComponentNode : public Observing<KWxComponentNode, TGxGroupNode> {
  RSE_CLASS(KWxComponentNode)
 public:
  class Extra;

  KWxComponentNode();
  // A surrogate stands in for another node for a while. It is not initialised, so the hook hears nothing of it.
  KWxComponentNode(RSeRef<RDxComponent> component, bool surrogate);
  explicit KWxComponentNode(const RSeStream* stream);
  KWxComponentNode(const KWxComponentNode&) = delete;
  KWxComponentNode& operator=(const KWxComponentNode&) = delete;
  ~KWxComponentNode() override;

  // Showing the component as it was at an earlier feature. None of it here.
  virtual bool CreateRollBodyNodes(RSeSegment*, const BodyDataMap&, SetOfBodyRefs*, RSeRef<KWxComponentNode>&);
  virtual bool DeleteRollBodyNodes(bool) { return false; }
  virtual bool ApplyRollToScene(RSeSegment*, RSeRef<KWxComponentNode>, const RSeRef<RDxNode>&, TGxScenePath, bool);
  virtual bool ClearRollFromScene() { return false; }

  virtual void Activate();  // all its bodies, as far as their hook finds them in the modeller
  virtual bool IsActive();  // true also without bodies, and of new ones that no modeller knows

  // What shows the bodies and meshes of the component; empty here. The lists are added to.
  virtual void GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>&) {}
  virtual void GetModelerBodies(std::vector<MIxBODY>&) {}
  virtual RSeRef<PMxBodyNode> GetBodyNode(MIxENTITY entity, bool);
  virtual RSeRef<PMxBodyNode> GetBodyNode(std::uint32_t bodyId, bool);
  virtual RSeRef<TGxMeshBodyNode> GetMeshBodyNode(std::uint32_t id);
  virtual RSeRef<TGxMeshFeatureNode> GetMeshFeatureNode(std::uint32_t id);
  virtual RSeRef<KWxCOGNode> GetCOGNode();  // the centre of gravity, among its children
  virtual TGxScenePath GetNodeScenePath(std::uint32_t) { return {}; }

  bool IsSurrogate() const { return m_isSurrogate; }
  RSeRef<RDxComponent> GetLogicalComponent() const { return m_component; }
  void SetLogicalComponent(RSeRef<RDxComponent> component) { m_component = component; }

  // Outlines by the id of the feature, which all have, and by its model object. Null without.
  PMxFeatureOutline* GetFeatureOutline(std::uint32_t featureId) const;
  PMxFeatureOutline* GetFeatureOutline(RSeRef<RDxNode> feature) const;
  PMxCompositeFeatureOutline* GetCompositeFeatureOutline(PMxFeatureOutline* member) const;
  const std::map<std::uint32_t, RSeOwned<PMxFeatureOutline>>& FeatureOutlines() const { return m_outlines; }

  // For the hook. False when the id is taken; the outline then stays the caller's.
  bool AddFeatureOutline(RSeRef<RDxNode> feature, std::uint32_t featureId, PMxFeatureOutline* outline);
  bool AddCompositeFeatureOutline(std::uint32_t featureId, PMxFeatureOutline* outline);
  // Nothing of the node names the outline any more, and it is the caller's.
  void ReleaseFeatureOutline(PMxFeatureOutline* outline);

  // These ask the hook.
  void DeleteFeatureOutline(RSeRef<RDxNode> feature, bool);
  void InvalidateFeatureOutline(RSeRef<RDxFeature> feature);
  void InvalidateCompositeFeatureOutline(RSeRef<RDxBrowserCollector> feature);

  // What the user chose for all occurrences at once, which is not kept from one session to the next.
  static bool IsVisibilityOfAll(TGxAttribute& ofComponent);

  std::int32_t SecondaryNodeType() const override { return 0x10000; }
  void Dump_Name(std::list<WString>& names) override;  // with that of its document's file
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

  // Marks of the hook, shown in dumps.
  TGX_IS(bool, Observing, false)
  TGX_IS(bool, Destroy, false)

 protected:
  static HookHead<Extra> c_pExtra;

  virtual void SetLogicalComponentInLoad() {}  // for nodes that were stored without one

  // For classes that once stored the outlines themselves. The second finds those of no feature as well.
  void ReadFeatureIdOutlineMap(RSeStream& stream);
  void CreateFeatureRefOutlineMap(bool alsoWithoutFeature = false);

 private:
  friend Observing;
  RSeRef<RDxComponent> Model() const { return m_component; }
  void AdoptOutlines();
  void ForgetVisibilityOfAll();

  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void FixPtrs(RSeMetaContext& context);
  UTxResult PostRestore(RSeMetaContext& context);

  RSeRef<RDxComponent> m_component;
  bool m_isSurrogate = false;
  std::map<std::uint32_t, RSeOwned<PMxFeatureOutline>> m_outlines;
  std::map<RSeRef<RDxNode>, PMxFeatureOutline*> m_outlinesByFeature;  // some of them
};

class KWTG_API KWxComponentNode::Extra : public HookChain<KWxComponentNode::Extra, KWxComponentNode::c_pExtra> {
 public:
  virtual void OnInitialize(KWxComponentNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxComponentNode*, RSeRef<RDxComponent>) {}
  virtual bool OnEvent(KWxComponentNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxComponentNode*, void*) {}
  virtual void InvalidateFeatureOutline(KWxComponentNode*, RSeRef<RDxFeature>) {}
  virtual void DeleteFeatureOutline(KWxComponentNode*, RSeRef<RDxNode>, bool) {}
  virtual void InvalidateCompositeFeatureOutline(KWxComponentNode*, RSeRef<RDxBrowserCollector>) {}
  virtual bool IsTessaly() const { return false; }
};
