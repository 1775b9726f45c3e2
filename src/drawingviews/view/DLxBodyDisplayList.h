#pragma once

#include "drawingviews/targets/DrawTargetScopes.h"
#include "drawingviews/view/DLxViewEnums.h"
#include "framework/core/Hook.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <functional>

class DLxBodySurrogate;
class DLxBodySurrogateRef;
class DLxHLRBodyDataNode;
class DLxHLRViewNode;
class DLxViewInstance;
class FWxRenderingStyle;
class ISpatialLODNode;
class MIxDualCurrency;
class PMxBodyNode;
class PMxPartDrawAttr;
class TGxAttribute;
class TGxAttributeStack;
class TGxCachedRenderItem;
class TGxMeshBodyNode;
class TGxRealizationContext;
class TGxRenderContext;
class TGxSceneContext;
class TGxSceneNode;
class TGxSelectionContextBase;

// Stands for one body of the model in a drawing view, which owns it. It holds no graphics: it asks its hook for the
// node that has them, and draws, bounds and picks that under its own transform.
class KWTG_API DLxBodyDisplayList : public TGxDisplayList {
  RSE_CLASS(DLxBodyDisplayList)
 public:
  class Extra;

  // Goes with a request for the body's node.
  struct BodyRecord {
    RSeIDed* m_pSource = nullptr;      // out: what stands for the body in the spatial database
    std::uint32_t m_bodyHashCode = 0;  // out: of its triangles; 0: none
    bool m_bUseSpatialLOD = false;
    bool m_bForNestedView = false;
  };

  DLxBodyDisplayList(RSeRef<DLxHLRViewNode> view, RSeRef<DLxBodySurrogateRef> body, const OlGeMatrix3d& transform,
                     std::int32_t kind, bool listFlag);
  explicit DLxBodyDisplayList(const RSeStream* stream) : TGxDisplayList(stream) {}
  ~DLxBodyDisplayList() override;

  RSeRef<DLxBodySurrogateRef> GetBodySurrogateRef() const { return m_bodySurrogate; }
  void SetBodySurrogateRef(RSeRef<DLxBodySurrogateRef> body) { m_bodySurrogate = body; }  // for old documents
  bool GetListFlag() const { return m_bListFlag; }                                        // stored for the application
  const OlGeMatrix3d& BodyTransform() const { return GetTransform() ? *GetTransform() : OlGeMatrix3d::kIdentity; }

  // Among the item's flags: it hides others in a retained scene, and does so only while the view is not shaded.
  enum EOcclusion : std::uint32_t { Occludes = 0x20, OnlyUnlessShaded = 0x40 };

  // What the hook answers. View and kind are kept, until the list is saved or loaded.
  RSeRef<TGxSceneNode> GetTessellation(BodyRecord* record = nullptr);
  RSeRef<PMxBodyNode> GetPMxBodyNode(BodyRecord* record = nullptr);
  DLxBodySurrogate* GetBodySurrogate();
  RSeRef<DLxHLRViewNode> GetHLRViewNode();
  RSeRef<DLxViewInstance> GetViewInstance();
  std::int32_t GetKind();  // DLxViewEnums::EBodyKind

  bool IsReadyToDraw();
  void CreateDataNode();
  void ResetTransientData();
  void DestroyTransientData();

  void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  void DrawCachedGraphics(TGxRenderContext* context, TGxGraphicsContext* graphics, RSeRef<TGxSceneNode> node);

  // Brings the body's look into force. The caller ends it with PopAttributes, or drops the context.
  void ApplyAttributes(TGxRenderContext* context, RSeRef<TGxSceneNode> node, bool usesLevels, bool attach);

  // The caller sets colour and line style.
  void DrawHighlighted(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  void DrawHighlightedInSpatialDB(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<TGxSceneNode> node);
  void DrawHighlightedCachedItem(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<RSeIDed> tree,
                                 TGxCachedRenderItem* item);
  void DrawHighlightedEdge(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<PMxBodyNode> body,
                           const MIxDualCurrency& edge);
  void DrawHighlightedFace(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<PMxBodyNode> body,
                           const MIxDualCurrency& face);

  BBox ComputeBoundingBox(TGxSceneContext* context);  // before the transform; asked of the body once
  BBox BoundingBox(TGxDLContext* context = nullptr) override;

  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  virtual void Select(TGxSelectionContextBase* context);
  virtual void MapParentForClone(RSeCloneCommander* commander);

  // Enter the body in the view's retained scene: drawingviews/retained/.
  bool RegisterWithNestedView(TGxSceneContext* context);
  RSeRef<TGxSceneNode> AddToNestedView(TGxGraphicsContext* graphics, BodyRecord* record, bool add);

 private:
  class Drawing;
  static HookHead<Extra> c_pExtra;

  // A drawing shows no simplified body: while it lives, the view, which may be null, allows none.
  class TrueShape {
   public:
    explicit TrueShape(TGxGraphicsContext* view) : m_view(view), m_wasAllowed(view && view->GetOkToUseGiftWrapped()) {
      if (m_view) m_view->SetOkToUseGiftWrapped(false);
    }
    ~TrueShape() {
      if (m_view) m_view->SetOkToUseGiftWrapped(m_wasAllowed);
    }
    TrueShape(const TrueShape&) = delete;

   private:
    TGxGraphicsContext* m_view;
    bool m_wasAllowed;
  };

  bool HasLiveBody();
  bool IsInSight(TGxSceneNode& node);
  // In its place and with its look in force.
  void DrawNode(TGxGraphicsContext& graphics, TGxSceneNode& node, bool usesLevels,
                const std::function<void(TGxRenderContext&)>& draw);
  void AddDrawAttribute(TGxAttributeStack& look, TGxRenderContext& context, bool usesLevels);
  SmartPtr<TGxAttribute> ShadedLook(const RSeRef<FWxRenderingStyle>& material, std::int32_t priority);

  // For the view's retained scene: drawingviews/retained/.
  void DrawRetained(TGxGraphicsContext& graphics);
  void RealizeBody(TGxSceneNode& node, const BodyRecord& record, TGxRenderContext& render,
                   TGxRealizationContext& realization);
  ISpatialLODNode* SharedDrawingOf(TGxSceneNode& node, TGxGraphicsContext* graphics, std::uint32_t hash);

  void BeforeSave(RSeStream&) { DestroyTransientData(); }
  void Load(RSeStream&) { ResetTransientData(); }
  void LoadMigrate(RSeStream& stream);
  void FixPtrsMigrate(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(DLxBodyDisplayList* clone, RSeCloneCommander* commander);

  RSeRef<DLxBodySurrogateRef> m_bodySurrogate;
  bool m_bListFlag = false;

  RSeRef<DLxHLRViewNode> m_view;
  RSeOwningRef<DLxHLRBodyDataNode> m_dataNode;
  BBox m_bounds;
  bool m_bReady = false;
};

class KWTG_API DLxBodyDisplayList::Extra
    : public HookChain<DLxBodyDisplayList::Extra, DLxBodyDisplayList::c_pExtra, true> {
 public:
  using HookChain::HookChain;
  virtual bool IsTessaly() const { return false; }

  // The node of a part's body, of a mesh, or from the cache. The record may be null.
  virtual RSeRef<TGxSceneNode> GetTessellation(DLxBodyDisplayList*, BodyRecord*) { return {}; }
  virtual RSeRef<PMxBodyNode> GetPMxBodyNode(DLxBodyDisplayList*, BodyRecord*) { return {}; }
  virtual bool ComputeListFlag(DLxBodyDisplayList*) { return false; }  // for the oldest documents

  // The body's look: in a shaded view the material, else the attribute. Asked only in the first two attribute modes.
  virtual bool GetShadedMaterial(DLxBodyDisplayList*, RSeRef<FWxRenderingStyle>& /*material*/,
                                 std::int32_t& /*priority*/) {
    return false;
  }
  virtual SmartPtr<TGxAttribute> GetDrawAttribute(DLxBodyDisplayList*, bool& isPartsOwn);
  virtual SmartPtr<PMxPartDrawAttr> GetPartDrawAttr(DLxBodyDisplayList*);  // for the colour of edges

  virtual RSeRef<DLxHLRViewNode> GetHLRViewNode(DLxBodyDisplayList*) { return {}; }
  virtual std::int32_t GetBodyKind(DLxBodyDisplayList*) { return DLxViewEnums::KindNotAsked; }
  virtual void OnDestroy(DLxBodyDisplayList*) {}
  virtual void PopulateMeshEdges(RSeRef<TGxMeshBodyNode>) {}

  enum EAttributeMode : std::int32_t { WithoutLook = 0, LookOfPart = 1, LookOfOccurrence = 2 };
  virtual std::int32_t GetAttributeMode(DLxBodyDisplayList*) { return WithoutLook; }
  virtual void Select(DLxBodyDisplayList&) const {}
  virtual DLxBodySurrogate* GetBodySurrogate(DLxBodyDisplayList*) { return nullptr; }
};

// While it lives, the view's camera stands at the origin: cached bodies bring themselves into its eye's coordinates.
class KWTG_API TGxCGDrawingCachedImageStrategy {
 public:
  explicit TGxCGDrawingCachedImageStrategy(TGxGraphicsContext& view);
  virtual ~TGxCGDrawingCachedImageStrategy() = default;

 private:
  KeptCamera m_camera;
  GRxPushedState m_state;
};
