#pragma once

#include "framework/core/Hook.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

class DUx3DAnnotation;
class FWxSceneDoc;
class RSeEvent;
class RSeOneObjectObserver;
class TGxBodyDLNode;

// Shows one annotation in the space of a model: a note, a symbol or a dimension. The application fills its list; the
// classes in AnnotationNodes.h say when. It owns a second list and a node for the faces that the annotation is about,
// which only the application draws.
class KWTG_API KWx3DAnnotationNode : public TGxDisplayListNode {
  RSE_CLASS(KWx3DAnnotationNode)
 public:
  class Extra;

  explicit KWx3DAnnotationNode(RSeRef<DUx3DAnnotation> annotation);  // not initialised yet
  explicit KWx3DAnnotationNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
  KWx3DAnnotationNode(const KWx3DAnnotationNode&) = delete;
  KWx3DAnnotationNode& operator=(const KWx3DAnnotationNode&) = delete;
  ~KWx3DAnnotationNode() override;

  RSeRef<DUx3DAnnotation> Get3DAnnotation() const { return m_annotation; }
  void Set3DAnnotation(RSeRef<DUx3DAnnotation> annotation) { m_annotation = annotation; }
  RSeRef<KWx3DAnnotationNode> GetParentNode() const { return m_parentNode; }
  void SetParentNode(RSeRef<KWx3DAnnotationNode> parent) { m_parentNode = parent; }
  RSeRef<KWx3DAnnotationNode> GetTransientBaseNode() const { return m_transientBase; }
  void SetTransientBaseNode(RSeRef<KWx3DAnnotationNode> base) { m_transientBase = base; }

  // Both are empty in the oldest weld symbols.
  RSeRef<TGxDisplayList> GetAttachedDisplaylist() const { return m_attachedList; }
  RSeRef<TGxBodyDLNode> GetAnchorNode() const { return m_anchor; }

  // True of whatever was loaded or cloned: populate before saving and cloning.
  bool IsDisplayListValid() const { return m_isListValid; }

  // The application's; not owned. Whoever removes it says so.
  RSeOneObjectObserver* GetObserver() const { return m_observer; }
  void SetObserver(RSeOneObjectObserver* observer) { m_observer = observer; }
  void OnRemoveObs(RSeOneObjectObserver* observer);

  void RefreshStencilMasks();  // takes those of all annotations below its parent

  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void Invalidate(bool deep, std::int32_t code) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override;  // this class's for derived ones too
  bool PassesVisitFilter(TGxNodeVisitFilter* filter) override;
  bool IsVisible(TGxSceneContext* context) override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  ENodeType NodeType() const override { return Annotation3D; }
  std::int32_t SecondaryNodeType() const override { return 0; }
  bool IsSlicingIgnored() const override { return true; }
  void AddChild(RSeRef<TGxSceneNode> child) override;  // all annotations below it are then laid out anew
  void OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack*) override {}

  virtual bool IsVisible(const TGxScenePath& path, const TGxAttributeStack& attributes) const;
  virtual void PopulateDL() {}

  TGxDisplayListMask* MaskList() const;  // its list; null when that is a plain one

 protected:
  void UseMaskList();                                       // in place of the plain one
  BBox BoxOfFacesAndMarks(TGxSceneContext* context) const;  // what it owns beside its list; only views count it in

  bool m_isListValid = false;

 private:
  static HookHead<Extra> c_pExtra;

  void MakeOwnedObjects();
  void SetUpAnchor();
  bool IsHiddenByModel(const TGxScenePath& path) const;
  bool IsEditedInPlace() const;

  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(KWx3DAnnotationNode* target, RSeCloneCommander* commander);
  UTxResult PostClone(KWx3DAnnotationNode* source, RSeCloneCommander* commander);

  RSeRef<DUx3DAnnotation> m_annotation;
  RSeRef<KWx3DAnnotationNode> m_parentNode;
  RSeOwningRef<TGxDisplayList> m_attachedList;
  RSeOwningRef<TGxBodyDLNode> m_anchor;
  std::uint32_t m_nodeId = 0;
  RSeRef<KWx3DAnnotationNode> m_transientBase;
  RSeOneObjectObserver* m_observer = nullptr;
};

class KWTG_API KWx3DAnnotationNode::Extra
    : public HookChain<KWx3DAnnotationNode::Extra, KWx3DAnnotationNode::c_pExtra> {
 public:
  virtual void OnInitialize(KWx3DAnnotationNode&, RSeRef<RSeIDed>) const {}
  virtual void OnEvent(KWx3DAnnotationNode&, const RSeEvent&) const {}  // for the application's own observers
  virtual void OnTerminate(KWx3DAnnotationNode&) const {}
};

// Says, while it lives, that a style of annotations is being edited. These do not nest: the first that goes ends it.
class KWTG_API KWx3DAAnnotationStyleEditNotify {
 public:
  KWx3DAAnnotationStyleEditNotify() { m_bIsEnabled = true; }
  KWx3DAAnnotationStyleEditNotify(const KWx3DAAnnotationStyleEditNotify&) = default;
  ~KWx3DAAnnotationStyleEditNotify() { m_bIsEnabled = false; }

  static bool StyleUpdateInProgress() { return m_bIsEnabled; }

 private:
  static bool m_bIsEnabled;
};

namespace KWx3daSceneUtils {

// With the text styles of the document; null means the active one.
KWTG_API BBox GetBoundingBox(FWxSceneDoc* document, RSeRef<TGxDisplayListItem> item);

}  // namespace KWx3daSceneUtils
