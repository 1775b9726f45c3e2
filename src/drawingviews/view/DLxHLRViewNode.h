#pragma once

#include "annotations/sheet/DLxViewNode.h"
#include "drawingviews/targets/ViewLogicalContexts.h"
#include "drawingviews/view/DLxViewEnums.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/graphics/values/GRxColor.h"
#include "host/scene/retained/TGxCachedBrokenZoneItem.h"
#include "host/scene/retained/TGxRetainedSceneNode.h"

#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

class DLxBodyDisplayList;
class DLxBodySurrogate;
class DLxBodySurrogateRef;
class DLxDrawing;
class DLxHLRRasterNode;
class DLxHLRRasterNode3D;
class DLxHLRViewPassContext;
class FBxLayerStyle;
class FWxLightingStyle;
class FWxSceneDoc;
class GRxImage;
class MIxDualCurrency;
class PMxBodyNode;
class TGxCachedRenderItem;
class TGxDrawingIDBufferCondition;
class TGxPersistentImage;
class UFRxRep;

// One view of a model on a drawing sheet. It owns a display list for each body that it shows, and asks its hook
// (DLxHLRViewNodeExtra.h) for all that depends on the drawing.
//
// A precise view shows the lines that the application has put into its own display list. A raster view, and the faces
// of a shaded one, are drawn from the bodies, in passes (DLxHLRViewPassContext.h). Of those a picture is kept for when
// the model is not there.
//
// A point of the model is seen on the sheet at centre + scale * (x, y of the view camera's eye). Depth is never scaled.
class KWTG_API DLxHLRViewNode : public DLxViewNode, public HiddenLineView {
  RSE_CLASS(DLxHLRViewNode)
 public:
  class Extra;
  using BodyLists = std::vector<RSeRef<DLxBodyDisplayList>>;

  DLxHLRViewNode();
  explicit DLxHLRViewNode(RSeRef<DLxViewInstance> view);
  explicit DLxHLRViewNode(const RSeStream* stream);  // gets its children when it is restored
  DLxHLRViewNode(const DLxHLRViewNode&) = delete;
  ~DLxHLRViewNode() override;

  void InitializeTransientData();
  void TerminateTransientData();

  // --- What it is: DLxHLRViewNode.cpp ------------------------------------------------------------------------------

  enum EViewFlags : std::uint32_t {
    HasContent = 0x1,
    UsesParent = 0x2,
    Raster = 0x4,  // for the default hook and for retained scenes, as the next
    Shaded = 0x8,
    ImageIsValid = 0x10,  // never stored
    HasLegacyBounds = 0x20,
    BodiesAreNew = 0x40,
    AllowsAccessFlags = 0x80,  // of the 3D child: 0x20 and 0x40
    ApplicationFlag = 0x100,
    RetainsWhileImageIsStale = 0x200,
  };
  bool IsViewFlagOn(std::uint32_t mask) const { return m_viewFlags & mask; }
  void SetViewFlag(std::uint32_t mask) { m_viewFlags |= mask; }
  void UnsetViewFlag(std::uint32_t mask) { m_viewFlags &= ~mask; }

  // For the hook, which keeps them in step with the drawing. They only store.
  const GRxWorldCamera& GetViewCamera() const { return m_viewCamera; }
  void SetViewCamera(const GRxWorldCamera& camera) { m_viewCamera = camera; }
  double GetCachedScale() const { return m_cachedScale; }
  void SetCachedScale(double scale) { m_cachedScale = scale; }
  const OlGePoint2d& GetCachedCenter() const { return m_cachedCenter; }
  void SetCachedCenter(const OlGePoint2d& center) { m_cachedCenter = center; }
  const UTxGUID& GetLightingStyleId() const { return m_lightingStyleId; }  // that the picture was made with
  void SetLightingStyleId(const UTxGUID& id) { m_lightingStyleId = id; }
  void SetBrowserViewName(const WString& name) { m_browserViewName = name; }
  const OlGePoint3d& CurrentSelectionPoint() const { return m_currentSelectionPoint; }
  void CurrentSelectionPoint(const OlGePoint3d& point) { m_currentSelectionPoint = point; }

  using DLxViewNode::DrawViewBorder;
  virtual void DrawViewBorder(TGxGraphicsContext* graphics, bool highlight);

  // What the hook answers.
  bool IsRasterView() const;
  bool IsShaded(TGxGraphicsContext* graphics);  // never in the pass that prints lines; the context may be null
  bool IsPreview() const;
  bool IsOverlay();
  bool IsRefBodyShaded() const;
  bool IsNoAHLCompute() const;
  bool IsRefAndNonRefTreatmentSeparate();
  bool IsDeferredUpdateDocument() const;
  bool IsCached();
  bool LoadCachedGraphics();
  DLxViewEnums::EViewStyleEnumValue GetViewStyle();
  DLxViewEnums::EViewReferenceDataState GetReferenceDataState();
  double GetReferenceDataCullPercent() const;
  OlGeMatrix3d GetPlacementXform();
  OlGeMatrix3d GetViewModelXform(bool scaled);
  GRxColor GetBackgroundColor();
  virtual void GetSheetInfo(double& zMax, double& zMin, double& width, double& height);
  bool GetViewInfo(double& value1, double& value2, double& value3, double& value4, double& scale) override;
  virtual RSeRef<FBxLayerStyle> GetVisibleEdgeStyle();
  virtual RSeRef<FBxLayerStyle> GetHiddenEdgeStyle();
  virtual RSeRef<FBxLayerStyle> GetReferenceBodyEdgeStyle();
  const WString& GetBrowserViewName() const override;

  GRxColor GetHighlightColor();
  FWxSceneDoc* GetModelDoc(UFRxRep* representation);
  TGxSpatialDBBridge* GetSpatialDBBridge();  // which highlights bodies from the cache; may be null

  bool IsVisible(TGxSceneContext*) override { return IsVisible(); }
  using DLxViewNode::IsVisible;
  void UseParent(bool on) override;  // on: the view drops its bodies
  bool GetUseParent() override { return IsViewFlagOn(UsesParent); }

  static void FlushStyleSensitiveCaches() { ++m_globalStyleRevCounter; }
  static std::int32_t m_globalStyleRevCounter;

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToXML(TGxXMLContext* xml) const override;
  void PreClone(RSeCloneCommander* commander) const override;

  // --- Its bodies --------------------------------------------------------------------------------------------------

  // `kind` is a DLxViewEnums::EBodyKind; a body of any other is never drawn. An occluder hides what lies behind it in
  // a retained scene.
  void AddBody(RSeRef<DLxBodySurrogateRef> body, const OlGeMatrix3d& transform, std::int32_t visibilityId,
               std::int32_t kind, bool listFlag, bool isOccluder, bool onlyUnlessShaded);
  const BodyLists& GetFaceList() const { return m_faceList; }
  const BodyLists& GetReferenceBodyList() const { return m_referenceBodyList; }
  bool HasReferenceData();
  void DeleteBodies();
  void DeleteBodies(BodyLists& lists);
  void RemoveAllBodies();  // from the children only, which are filled again when they are needed

  std::int32_t GetBodyDisplayListVisibilityID(RSeRef<DLxBodyDisplayList> list);  // -1: none
  void ClearBodyDisplayListVisibilityMap() { m_bodyDisplayListVisibilityMap.clear(); }
  void AddVisibleBody(RSeRef<DLxBodySurrogate> body) { m_bodyVisibilityMap.insert(body); }
  std::int32_t IsBodyVisible(RSeRef<DLxBodySurrogate> body);  // all are, until one is named
  void ClearBodyVisibilityMap() { m_bodyVisibilityMap.clear(); }
  bool HasBodyDL(const std::vector<RSeRef<TGxDisplayListItem>>& items);

  // The transient children through which bodies are drawn and picked.
  void InitializeRasterNode();
  void TerminateRasterNode(bool destroy);
  void PopulateHLRRasterNode();
  void PopulateHLRRasterNode(const BodyLists& lists, std::int32_t kind);
  bool IsRasterNodeValid(TGxGraphicsContext* graphics);

  // --- Boxes, camera, changes, picks: DLxHLRViewNodeBounds.cpp -----------------------------------------------------

  // Where the bodies are, in the node's frame, or the picture while the model is not there. Computed when first asked.
  BBox GetPersistentShadedModelBBox() const;
  void ClearPersistentShadedModelBBox() { m_persistentShadedModelBBox = {}; }
  BBox GetRenderSceneBounds(bool withReference);
  void ComputeRenderSceneBounds();
  void ComputeRenderSceneBounds(const BodyLists& lists, const OlGeMatrix3d& modelToView);
  void ClearSceneBoxes() { m_sceneBoxes = {}; }
  void ComputeModelBoundsForLegacyDrawing(TGxRenderContext* context);
  static bool IsEmptyBBox(const BBox& box);                   // or one point
  static void MergeRefBox(BBox& box, const BBox& reference);  // what they share in x and y, and both their depths
  static BBox PadBoundingBox(const BBox& box);                // a tenth deeper at each end

  void SynchronizeCameraSettings(bool hookDone, bool keepCamera);

  void Invalidate(bool deep, std::int32_t code) override;
  void Invalidate(bool deep, bool spatial, std::int32_t code) override;

  void Select(TGxSelectionContextBase* context) override;
  void SelectBodies(TGxSelectionContextBase* context);  // of a raster view; the pick is in the model's space

  // --- Drawing: DLxHLRViewNodeRender.cpp ---------------------------------------------------------------------------

  void RealizeNode(TGxRealizationContext* context) override;
  static TGxRealizationContext* GetRealizationContext();  // of the one view that is being realized; else null
  void Render(TGxRenderContext* context) override;
  using DLxViewNode::OnRender;
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;

  // The bodies, and with `highlight` the view's own list. A broken view is drawn piece by piece: `transform` moves the
  // piece, and the corners, lower left and upper right, clip it.
  void DoRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes, bool force, const OlGeMatrix3d& transform,
                bool clip, const OlGePoint3d& corner1, const OlGePoint3d& corner2, bool drawBodies, bool highlight,
                std::int32_t zoneIndex);

  // In the state of the moment.
  void DrawBodies(TGxRenderContext* context, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  void DrawBodies(TGxRenderContext* context, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, bool reference);
  void DrawBodies(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, const BodyLists& lists);
  void DrawBody(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, std::uint32_t index);

  enum EDrawBodiesCase : std::int32_t {
    NoPass = 0,
    AllBodiesPass = 1,
    FacesPass = 2,
    HiddenLinePass = 4,
    VisibleLinePass = 8,
    TransparentPass = 16,
  };
  EDrawBodiesCase GetCurrentDrawBodiesCase() const { return EDrawBodiesCase(m_drawBodiesCase >> 8); }
  EDrawBodiesCase GetPrevDrawBodiesCase() const { return EDrawBodiesCase(m_drawBodiesCase & 0xFF); }
  void SetDrawBodiesCase(EDrawBodiesCase pass) { m_drawBodiesCase = m_drawBodiesCase >> 8 | std::uint32_t(pass) << 8; }
  const DLxHLRViewPassContext* RunningPasses() const { return m_passes; }  // null while none draws its bodies

  // --- Highlights and broken views: DLxHLRViewNodeHighlight.cpp ----------------------------------------------------

  // Of the model, where the view shows it. `transform`, `clipRect` and `clip` name the piece of a broken view.
  void DrawBodies(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, const BodyLists& lists,
                  const OlGeMatrix3d& transform, bool clip);
  void DrawBodies(TGxRenderContext* context, TGxPrimAttrCtx* attributes, const BodyLists& lists,
                  const OlGeMatrix3d& transform, bool clip);
  void DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<DLxBodyDisplayList> list,
                 RSeRef<PMxBodyNode> body, std::vector<MIxDualCurrency>& edges, const OlGeMatrix3d& transform,
                 bool clip);
  void DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<DLxBodyDisplayList> list,
                 RSeRef<PMxBodyNode> body, std::vector<MIxDualCurrency>& faces, const OlGeMatrix3d& transform,
                 bool clip);
  void DrawEdge(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<DLxBodyDisplayList> list,
                RSeRef<PMxBodyNode> body, const MIxDualCurrency& edge, const OlGeMatrix3d& transform,
                const CRect& clipRect, bool clip);
  void DrawCurve(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, OlGeCurve3d* curve,
                 const OlGeMatrix3d& transform, const CRect& clipRect, bool clip);
  // Leaves one push of the draw target for the caller to pop.
  void DrawCachedItem(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<DLxBodyDisplayList> list,
                      RSeRef<TGxOccurrenceTree> tree, TGxCachedRenderItem* item, const OlGeMatrix3d& transform,
                      const CRect& clipRect, bool clip, bool content);

  // Of the view's own lines. `index` counts from 1; any other means all of the edge's.
  void DrawEdge(TGxGraphicsContext* graphics, DLxEdgeProxy* edge, bool highlight, std::int32_t index) override;

  enum EDrawMethod : std::int32_t { DrawsWholeView = 0 };  // the others are the hook's
  std::int32_t DrawClipBrokenShadedZones(TGxRenderContext* context, TGxGraphicsContext* graphics,
                                         TGxPrimAttrCtx* attributes, bool isShaded, bool isOffScreen,
                                         RSeRef<DLxBodyDisplayList> list, RSeRef<TGxSceneNode> node,
                                         const MIxDualCurrency& entity, OlGeCurve3d* curve,
                                         RSeRef<TGxOccurrenceTree> tree, TGxCachedRenderItem* item, EDrawMethod method);
  TGxCachedBrokenZoneItem* GetCachedBrokenZone();  // null unless the view is broken

  // For the hook, which draws the pieces.
  void CacheBrokenZone(const OlGePoint2d& first, const OlGePoint2d& second, const OlGeMatrix3d& transform,
                       const CRect& clipRect, bool clip, const OlGePoint3d& corner1, const OlGePoint3d& corner2,
                       std::int32_t zoneIndex);
  void CacheBrokenZoneForEdgeSelection(const OlGePoint3d& corner1, const OlGePoint3d& corner2, std::int32_t zoneIndex);

  // Cover what lies beyond the jagged line of a break, which runs from `first` to `second`: on the side of larger
  // coordinates, or, with a line that runs backwards, on the other.
  using Profile = std::vector<OlGePoint3d>;
  void DrawZonesIsRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first, OlGePoint3d second,
                                      double gapX, double gapY);
  void DrawZonesIsRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first, OlGePoint3d second,
                                      double gapX, double gapY, bool alongX);
  void DrawZonesNoRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first, OlGePoint3d second,
                                      double gapX, double gapY);
  void DrawZonesNoRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first, OlGePoint3d second,
                                      double gapX, double gapY, bool alongX);

  class ShaderContext : public NamedLogicalContext {
   public:
    ShaderContext() : NamedLogicalContext(u"<DLxHLRViewNode::ShaderContext>", ViewZones) {}
  };

  // --- Its picture: DLxHLRViewNodeImage.cpp ------------------------------------------------------------------------

  RSeRef<TGxPersistentImage> GetCachedImage() const { return m_cachedImage; }
  bool IsCachedImageValid() const;
  void RenewImageCache();  // for saving: the picture, if it is missing or out of date, and the box. Frames do so too
  void GenerateImageCache(TGxRenderContext* context, GRxImage& image, const OlGeMatrix3d& transform, const BBox& box);

  // Writes a PNG or JPEG file, by the path's extension. `resolution` is in dots per inch; `message` says what failed.
  bool CreateShadedImage(GRxColor background, std::int32_t resolution, const WString& path, BBox& modelBox,
                         WString& message);

  FWxLightingStyle* GetModelLightingStyle(FWxSceneDoc* model) const;               // may be null
  bool SetupLightsFromModel(TGxGraphicsContext* graphics, GRxDrawTarget* target);  // for the hook; false without model

  // --- For a graphics system that keeps scenes between frames: drawingviews/retained/RetainedView.h ------------------

  static bool IsRetaining();  // there is one
  RSeRef<DLxHLRRasterNode3D> GetRasterNode3D() const { return m_rasterNode3D; }

  // The scene of a model that is shown from cached graphics.
  RSeRef<TGxGroupNode> GetModelRoot();
  RSeRef<TGxGroupNode> InitializeModelRoot();
  void SetModelRoot(RSeRef<TGxGroupNode> root);
  void PopulateHLRRasterNode3D();

  using EClearType = TGxRetainedSceneNode::EClearType;

  void PrepareRealizationContext();
  void DoRealizeNode(TGxRealizationContext* context, TGxRenderContext* render, TGxPrimAttrCtx* attributes,
                     bool drawAnyway, const OlGeMatrix3d& transform, bool clip, bool doIt);
  void PopulateTesselations();
  bool CreateRetainedGraphics(bool force);
  bool RealizeRetainedGraphics(TGxRenderContext* context);
  void RealizeRetainedNode(RSeRef<DLxDrawing> drawing, bool checkAccess, bool force, TGxCompiledSceneNode* source,
                           TGxRealizationContext* context);
  void InternalRealizeRetainedNode(TGxRealizationContext* context);
  ISpatialLODNode* AddSceneNodeToNestedView(TGxSpatialDBBridge* bridge, RSeRef<TGxSceneNode> node,
                                            const OlGeMatrix3d& transform, bool isReference, RSeIDed* source,
                                            ISpatialLODNode* lodNode, bool flag);

  bool MatchRetainedNode(const BodyLists& faceList, const BodyLists& referenceList);  // it holds as many of each
  bool RetainedBodyDLChanged();
  EClearType SyncRetainedNode();
  void BackupRetainedNode();
  void RebuildRetainedNode(bool flag, EClearType clearType, std::int32_t number, TGxCompiledSceneNode* compiled);
  void ClearRetainedNode(EClearType clearType, std::int32_t number);
  void ClearComputeAllFlag();

  // Retain-mode flags of the 3D child, or its access flags.
  void ChangeRetainedNodeStatus(std::uint8_t flag, bool on, bool retainMode);
  bool IsRetainedNodeStateOn(std::uint8_t flag, bool retainMode);
  bool GetRetainedNodePrivateFlags(std::uint32_t mask);  // all of them
  void SetRetainedNodePrivateFlags(std::uint32_t mask, bool on);
  void RetainedNodeAttrChange(EAttrChangeOP operation, TGxRetainedNodeAttr::EAttrType type,
                              const TGxRetainedAttrParam* parameter);
  bool RetainedNodeReady();
  void RetainedNodeReady(bool ready);

  bool UseRetainedNode();
  bool UseRetainedRenderForImageCache();
  bool UseRetainedIDBuffer(TGxDrawingIDBufferCondition* condition);
  std::int32_t DrawToIDBuffer(RSeRef<DLxViewInstance> view);
  bool DrawRetainedNodeToIDBuffer(TGxRetainedRenderContext* context);
  bool IsCachedNodeOpaque(RSeRef<TGxSceneNode> node, TGxGraphicsContext* graphics);

  void _SynchronizeCameraSettings(GRxDrawTarget* target, const BBox& viewBox, const BBox& modelBox,
                                  GRxWorldCamera& camera);
  void _CorrectCamera(const TGxGraphicsContext* graphics, const GRxWorldCamera& camera, bool& corrected);
  void SetViewCameraToRetainedNode(const OlGePoint2d& center, double scale);
  void SetViewCameraToRetainedNode(const BBox& box, const OlGePoint2d& center, double scale,
                                   const GRxWorldCamera& camera);

  // All three may be null: whatever there is; unless it is switched off; and once it has its place in the database.
  TGxRetainedSceneNode* RetainedNode() const;
  TGxRetainedSceneNode* EnabledRetainedNode() const;
  TGxRetainedSceneNode* LinkedRetainedNode() const;

 private:
  friend class DLxHLRViewPassContext;
  friend class ForceRetainedRenderingForImageCache;
  class Painting;  // one draw
  static HookHead<Extra> c_pExtra;

  // Bands of the depth range: a view's own lines lie before all bodies.
  static constexpr double c_nearestOfLines = 0.051, c_farthestOfLines = 0.2, c_nearestOfBodies = 0.21;
  static constexpr std::int32_t c_priorityOfOverlay = 5;

  // While it lives, that is the context which GetRealizationContext answers.
  class CurrentRealization {
   public:
    explicit CurrentRealization(TGxRealizationContext* context);
    ~CurrentRealization();
    CurrentRealization(const CurrentRealization&) = delete;

   private:
    TGxRealizationContext* m_outer;
  };
  static bool NamesBody(const TGxRealizationContext& context);
  static bool RealizationHas(std::uint32_t flag);  // false outside of one, as the next
  static bool IsRealizingWholeView();
  static TGxRealizationContext* RealizedPart();  // null unless one body or a nested view is realized
  static bool IsLinePrintPass(const TGxGraphicsContext* graphics);

  void InvalidateImageAndBoxes();
  bool HasPlacedImage() const;                    // it has pixels, and their box is known
  bool IsImageDue(TGxGraphicsContext* graphics);  // and can be made

  BBox BoxOnSheet();
  CRect FitWindow(GRxWorldCamera& camera, GRxDrawTarget& target, const BBox& onSheet) const;  // answers its pixels
  double ScaleOrOne() const;

  void DrawHLRViewNode(TGxRenderContext* context, TGxPrimAttrCtx* attributes, const OlGeMatrix3d& transform, bool clip,
                       const OlGePoint3d& corner1, const OlGePoint3d& corner2, std::int32_t zoneIndex);
  void DrawOwnList(TGxGraphicsContext& graphics, TGxPrimAttrCtx* attributes, bool isOverlay);
  static GRxColor DimmedBorderColor();

  std::unique_ptr<Painting> NewPainting(TGxRenderContext& context, TGxPrimAttrCtx* attributes);
  void GenerateImageCache(TGxRenderContext* context, TGxPrimAttrCtx* attributes, const BBox& box);
  std::unique_ptr<GRxOffScreen> PaintImage(TGxRenderContext* context, TGxPrimAttrCtx* attributes, const BBox& box);
  std::unique_ptr<GRxOffScreen> PaintShaded(const BBox& box, const CRect& pixels, const GRxColor& background);
  void DrawCachedImage(TGxRenderContext* context);
  CRect CalculateRectUsingPreferCachedImageResolution(const BBox& box);

  // Where the road of a retained scene leaves this one (drawingviews/retained/).
  bool RealizeRetained(TGxRealizationContext& context);  // whether the call was for that road
  std::unique_ptr<Painting> NewRetainedPainting(TGxRenderContext& context, TGxPrimAttrCtx* attributes);
  void UpdateImageFromRetainedNode(TGxRenderContext& context, const OlGeMatrix3d& transform, const BBox& box);
  void SynchronizeRetainedCamera(bool keepCamera);
  void SynchronizeRetainedBodies();
  void InvalidateRetainedNode(bool spatial);
  void DropRetainedNode();
  void LeaveRetainedScene();
  void InitializeRasterNode3D();
  void ClearRasterNode3D();

  // On that road.
  class RetainedRealization;
  class RetainedPainting;
  void RefillRetainedNode();
  bool IsRetainedNodeDirty();

  void BeforeSave(RSeStream& stream);
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  void QueueOldView(std::uint16_t version);
  void DeriveFlagsOfOldView(std::uint16_t version);
  UTxResult Clone(DLxHLRViewNode* clone, RSeCloneCommander* commander);
  UTxResult PostClone(DLxHLRViewNode* source, RSeCloneCommander* commander);
  void RenewRasterNodes();

  // Stored.
  std::uint32_t m_viewFlags = HasLegacyBounds | ApplicationFlag;
  BodyLists m_faceList, m_referenceBodyList;  // owned: DeleteBodies ends them, after all else here forgot them
  WString m_browserViewName;
  RSeOwningRef<TGxPersistentImage> m_cachedImage;
  DLxViewEnums::EViewStyleEnumValue m_eViewStyle = DLxViewEnums::eWireframe;
  BBox m_imageCacheBox;  // that the picture's pixels were made for; without a picture the next
  UTxGUID m_lightingStyleId;

  BodyLists m_bodiesOfOtherKinds;  // owned as well, and nothing else
  std::set<RSeRef<DLxBodySurrogate>> m_bodyVisibilityMap;
  std::unordered_map<RSeRef<DLxBodyDisplayList>, std::int32_t> m_bodyDisplayListVisibilityMap;

  double m_cachedScale = 0;
  OlGePoint2d m_cachedCenter;
  GRxWorldCamera m_viewCamera{2.0, 2.0};
  mutable BBox m_persistentShadedModelBBox;
  struct SceneBoxes {
    BBox model, reference, separate;
  } m_sceneBoxes;                      // by the kind of body, as the view camera's eye sees them
  std::uint32_t m_drawBodiesCase = 0;  // the pass before in the low byte, above it the one that runs
  const DLxHLRViewPassContext* m_passes = nullptr;

  RSeOwningRef<DLxHLRRasterNode> m_rasterNode, m_referenceRasterNode;
  RSeOwningRef<DLxHLRRasterNode3D> m_rasterNode3D;
  ShaderContext m_shaderContext;
  TGxCachedBrokenZoneItem m_cachedBrokenZone;
  OlGePoint3d m_currentSelectionPoint;
};
