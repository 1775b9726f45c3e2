/*
 * Ties a drawn triad to an RDxUCS and lets a hook take part in its setup, updates and saving.
 * Observing wraps the base node and, as a friend, reaches Model() and the private save and restore
 * steps. The constructor that takes a component builds the items itself, the one without arguments
 * builds none, and the stream constructor leaves the members to the stored fields. KWxUCSAttribute
 * works from outside: IsVisible looks it up for a context and follows its answer.
 */
#pragma once

#include "sketchnodes/work/WorkFeatureNode.h"
#include "sketchnodes/work/WorkProxies.h"

// Shows or hides the triads below its node.
class KWTG_API KWxUCSAttribute : public TGxOccSpecAttribute {
  RSE_CLASS(KWxUCSAttribute)
 public:
  KWxUCSAttribute() : m_isVisible(true), m_useColorScheme(true) {}
  explicit KWxUCSAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  virtual void SetVisibility(bool visible) { m_isVisible = visible; }
  virtual bool GetVisibility() const { return m_isVisible; }
  void SetUseColorScheme(bool use) { m_useColorScheme = use; }

  void AddToXML(TGxXMLContext* xml) const override;

 private:
  // False holds only until the stored fields are read; an attribute made with the default
  // constructor starts with true.
  bool m_isVisible = false;
  bool m_useColorScheme = false;
};

// Shows a user's coordinate system: three arrows with letters, of one size on the screen, in front of the model.
class KWTG_API KWxUCSNode : public Observing<KWxUCSNode, PlacedWorkNode> {
  RSE_CLASS(KWxUCSNode)
 public:
  class Extra;

  KWxUCSNode(RSeRef<RDxComponent> component, RSeRef<RDxUCS> ucs, const OlGeMatrix3d& matrix = {});
  KWxUCSNode();  // without items
  explicit KWxUCSNode(const RSeStream* stream) : Observing(stream) {}
  ~KWxUCSNode() override;

  // Comes wholly from the hook. Without one that overrides it the result is empty, so test it
  // before use.
  static RSeRef<KWxUCSNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document, RSeRef<RDxUCS> ucs,
                                           const OlGeMatrix3d& matrix, bool flag);

  RSeRef<RDxUCS> GetUCS() const { return m_ucs; }
  KWxUCSAttribute* FindAttribute(TGxAttributeStack* stack);  // null without
  bool GetEditTargetScenePath(TGxScenePath& path) const;

  void BuildDisplayList(const OlGeMatrix3d& matrix, RSeRef<TGxDisplayList> list, bool withProxy,
                        RSeRef<RDxComponent> component, RSeRef<RDxUCS> ucs);
  // Of a text style that all scenes share; -1 when it is refused.
  std::int32_t CreateFontID(const WString& face, float height, bool bold, bool italic, bool underlined, float aspect);
  static void UpdateBox(OlGePoint3d&, OlGePoint3d&, RSeRef<TGxDisplayList>) {}  // a triad has no extent to change
  void UpdateDisplay();
  void ResizeDisplay(BBox box);

  void Select(TGxSelectionContextBase* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(KWxUCSNode); }
  bool IsVisible(TGxSceneContext* context) override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  RSeRef<RDxUCS> Model() const { return m_ucs; }
  void BeforeSave(RSeStream&);
  UTxResult PostRestoreMigrate(RSeMetaContext&) { return {}; }  // older versions name no model object

  RSeRef<RDxUCS> m_ucs;
  // The other constructors set this to true; a restored node starts with false, and keeps it if
  // its record is older than version 4.
  bool m_bStoredFlag = false;
};

// The defaults do nothing and return false or an empty reference. Methods that get no node, such
// as SetVisible and GetEditTargetScenePath, have to work from their arguments alone, since one
// chain serves all nodes.
class KWTG_API KWxUCSNode::Extra : public HookChain<KWxUCSNode::Extra, KWxUCSNode::c_pExtra> {
 public:
  virtual void SetVisible(RSeRef<RDxUCS>) {}
  virtual void InitializeData(KWxUCSNode*) {}
  virtual void OnInitialize(KWxUCSNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxUCSNode*, RSeRef<RDxUCS>) {}
  virtual bool OnEvent(KWxUCSNode*, const RSeEvent*) { return false; }
  virtual void Erased(KWxUCSNode*, void*) {}
  virtual void SetSelector(KWxUCSNode*) {}
  virtual void SetupAttributes(KWxUCSNode*) {}
  // Also runs inside Invalidate, so a hook that invalidates the node from here would call itself
  // without end.
  virtual void UpdateCache(KWxUCSNode*, std::uint32_t) {}  // gets a WorkCacheReason
  virtual bool IsTessaly() const { return false; }
  virtual RSeRef<KWxUCSNode> BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*, RSeRef<RDxUCS>, const OlGeMatrix3d&,
                                            bool) {
    return {};
  }
  virtual void UpdateDisplay(RSeRef<TGxDisplayList>, RSeRef<RDxComponent>, RSeRef<RDxUCS>, KWxUCSNode*) {}
  virtual void ResizeDisplay(BBox, RSeRef<RDxUCS>, KWxUCSNode*) {}
  virtual bool GetEditTargetScenePath(TGxScenePath&) const { return false; }
};
