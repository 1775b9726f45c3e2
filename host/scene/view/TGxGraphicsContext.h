#pragma once

#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/scene/view/TGxValue.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

class GRxDisplay;
class TGxGCAttachment;
class TGxGroundPlane;
class TGxPrimAttrCtx;
class TGxRealizationContext;
class TGxVisualStyle;

// What a view draws just now. Independent bits.
struct TGxRenderStyle {
  enum ERenderStyle : std::uint32_t {
    Faces = 0x1,
    Edges = 0x2,
    HiddenLines = 0x4,
    Vertices = 0x10,
    WorkPlaneFill = 0x20,
    Silhouettes = 0x40,  // of meshes; for bodies the visual style says it
    Shaded = 0x80,       // off: a line drawing of bodies, silhouettes included; meshes stay shaded
    TransparentPass = 0x100,
    TransparentContent = 0x200,  // or analysis; stays on once drawn
    RecordingList = 0x800,
    ShadowPass = 0x1000,
    OpaqueFaces = 0x2000,
    EdgesAndSilhouettes = 0x10000,  // exactly styles 0x1, 0x2 and 0x40
    NoSketchImages = 0x40000,
    SilhouettesOnly = 0x800000,
    EdgesOnly = 0x1000000,
    SheetPaper = 0x2000000,
    NoSilhouettes = 0x4000000,
    Style20000000 = 0x20000000,
    BlankFaces = 0x40000000,  // for drawing views
    AlwaysSetsLineStyle = 0x80000000,
  };
};

// What a pass over a drawing prints. Several at once.
enum EDrawingPrintPass : std::uint32_t {
  PrintViews1 = 1,
  PrintViews2 = 2,
  PrintPass4 = 4,
  PrintRegionFills = 8,
  PrintRegionHatches = 16,
  PrintStructureNodes = 32,
  PrintEmblems = 64,  // and Orla content
  PrintCrossHatches = 128,
  PrintImages1 = 256,
  PrintImages2 = 512,
};

// The state of one view: where it draws, from where it looks, how fine and in which style. Does not own its target.
class TGxGraphicsContext {
 public:
  explicit TGxGraphicsContext(GRxDrawTarget* target = nullptr);  // without one it draws where nothing shows
  TGxGraphicsContext(const TGxGraphicsContext&) = delete;
  TGxGraphicsContext& operator=(const TGxGraphicsContext&) = delete;
  ~TGxGraphicsContext();

  GRxDrawTarget* GetDrawTarget() const { return m_targets.Top(); }  // never null
  GRxDrawTargetStack& GetDrawTargetStack() { return m_targets; }
  GRxDisplay* GetDisplay() const;  // the target's device; null when that is no display
  GRxWorldCamera& GetCamera() { return m_camera; }
  const GRxWorldCamera& GetCamera() const { return m_camera; }
  TGxPrimAttrCtx* GetPrimAttrCtx() const { return m_primAttrs.get(); }  // never null

  TGX_GET(const TGxVisualStyle*, VisualStyle, nullptr)  // not owned
  TGX_GET(TGxGroundPlane*, GroundPlane, nullptr)        // not owned

  // Of edges and outlines: their own, unless the visual style wants them to contrast with the screen.
  GRxColor LineColor(const GRxColor& own) const;

  // --- How fine: up to TGxDisplayPreferences::MaxFacetingMagnification, whatever is set here ------------------------
  // The largest distance between a surface and its triangles, in model units and above 0. Unless it is set it follows
  // the camera: as many pixels at the target as the device tolerance says.
  double GetModelTolerance() const;
  void SetModelTolerance(double tolerance) { m_modelTolerance = tolerance; }  // 0: follow the camera again
  bool IsModelToleranceSet() const { return m_modelTolerance > 0; }

  TGX_GET(double, DerivedDeviceTolerance, 1.0)  // pixels; below 1 for output of high quality
  TGX_GET(double, MaxFacetLength, 0)            // of bodies drawn anew, as a share of their diagonal; 0: no limit
  TGX_GET(std::int32_t, SpecialHandlerMask, 0)  // bits 0 to 7, while an analysis is drawn
  TGX_GET(bool, OkToFacet, true)                // false during a pick
  TGX_GET(bool, OkToUseGiftWrapped, true)       // simplified levels
  TGX_BOTH(bool, UseFinestCompleteLOD, false)
  TGX_BOTH(bool, UsingGPUCapping, false)
  TGX_BOTH(bool, UseRapidRT, false)
  TGX_GET(bool, LastDrawNotFastEnough, false)
  TGX_GET(std::int32_t, LastDrawTime, 0)  // milliseconds
  TGX_GET(bool, IsAnimating, false)

  // What the graphics system does by itself.
  enum EFeature : std::int32_t {
    NoDummyPass = 1,
    FadesInactiveParts = 5,
    DetectsInstancing = 7,
    MakesCaps = 8,
  };
  bool IsFeatureEnabled(std::int32_t feature) const {
    return feature >= 0 && feature < 32 && m_features >> feature & 1;
  }
  void EnableFeature(EFeature feature, bool on) { SetBits(m_features, 1u << feature, on); }

  // --- Flags, styles, passes ---------------------------------------------------------------------------------------
  enum EFlags : std::uint32_t {
    MakesUnshadedImage = 0x2,  // of a raster view; also: no frustum culling while cribbing
    MakesShadedImage = 0x4,
    FacetsToTheEnd = 0x8,  // no time-out, no saved levels, and the node is activated
    MayInterruptFaceting = 0x10,
    FacetingTimerArmed = 0x20,  // set before a frame: faceting may run out of time. Only the walk clears both
    Printing = 0x400,
    FinestSavedLevelWillDo = 0x800,
    DrawingViewRealizes = 0x2000,
    LevelAttached = 0x4000,  // as an attachment of this kind
    NoScreenSpaceAnnotations = 0x8000,
    Retains2DGraphics = 0x20000,
    LightWeight = 0x40000,  // shows an assembly from its cache
  };
  bool TestFlagAll(std::uint32_t flags) const { return (m_flags & flags) == flags; }
  bool TestFlagAny(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags, bool on) { SetBits(m_flags, flags, on); }
  std::uint32_t Flags() const { return m_flags; }

  // How section views cut. A word of its own, set anew for each node.
  enum ESectionState : std::uint8_t {
    SlicingOn = 0x1,
    FirstCappingPass = 0x2,
    SecondCappingPass = 0x4,
    CapperTakesMatrix = 0x8,
    KeepsSourceMeshes = 0x10,
    CompleteLevelsOnly = 0x20,
  };
  TGX_BOTH(std::uint8_t, SectionState, 0)

  bool IsRenderStyleOn(std::uint32_t style) const { return m_renderStyles & style; }
  bool IsRenderStyleForQVROn(std::uint32_t style) const { return IsRenderStyleOn(style); }
  void SetRenderStyle(std::uint32_t style, bool on) { SetBits(m_renderStyles, style, on); }
  std::uint32_t RenderStyles() const { return m_renderStyles; }

  bool IsDrawingPrintPass(std::uint32_t pass) const { return m_printPasses & pass; }
  bool SetDrawingPrintPass(std::uint32_t pass, bool on) {  // answers the former state
    const bool was = IsDrawingPrintPass(pass);
    SetBits(m_printPasses, pass, on);
    return was;
  }

  // --- Attachments -------------------------------------------------------------------------------------------------
  TGxGCAttachment* GetAttachment(std::uint32_t kind) const;         // null without one of the kind
  void SetAttachment(std::unique_ptr<TGxGCAttachment> attachment);  // in place of the one of its kind

  // --- Pictures beside the screen ----------------------------------------------------------------------------------
  // Between the two calls this view draws into a picture of its own, seen straight down on the box. Null on failure;
  // the end is due in any case. It shows the picture and destroys it; with null the picture stays the caller's.
  GRxOffScreen* BeginDrawShaded(const BBox& box, const CRect& pixels, const GRxColor& background, float quality);
  void EndDrawShaded(GRxOffScreen* picture);

  // Around everything that draws to the view; they nest.
  void OnStartingFrame() { ++m_openFrames; }
  void OnEndingFrame() { --m_openFrames; }
  bool IsInFrame() const { return m_openFrames > 0; }

 private:
  static void SetBits(std::uint32_t& word, std::uint32_t bits, bool on) { word = on ? word | bits : word & ~bits; }

  std::unique_ptr<GRxDrawTarget> m_ownTarget;
  GRxDrawTargetStack m_targets;
  GRxWorldCamera m_camera;
  std::vector<GRxWorldCamera> m_camerasBefore;  // of the open off-screen pictures
  std::unique_ptr<TGxPrimAttrCtx> m_primAttrs;
  std::vector<std::unique_ptr<TGxGCAttachment>> m_attachments;
  double m_modelTolerance = 0;
  std::uint32_t m_features = 0;
  std::uint32_t m_flags = 0;
  std::uint32_t m_renderStyles = TGxRenderStyle::Faces | TGxRenderStyle::Edges | TGxRenderStyle::Shaded;
  std::uint32_t m_printPasses = ~0u;
  std::int32_t m_openFrames = 0;
};

// One frame of a view, within any that is open.
class GCOpenFrame {
 public:
  explicit GCOpenFrame(TGxGraphicsContext& view) : m_view(view) { m_view.OnStartingFrame(); }
  ~GCOpenFrame() { m_view.OnEndingFrame(); }
  GCOpenFrame(const GCOpenFrame&) = delete;
  GCOpenFrame& operator=(const GCOpenFrame&) = delete;

 private:
  TGxGraphicsContext& m_view;
};

// Sets flags for as long as it lives.
class GCFlagSetter {
 public:
  GCFlagSetter(TGxGraphicsContext* context, std::uint32_t flags)
      : m_context(context), m_added(context ? flags & ~context->Flags() : 0) {
    if (m_context) m_context->SetFlag(m_added, true);
  }
  ~GCFlagSetter() {
    if (m_context) m_context->SetFlag(m_added, false);
  }
  GCFlagSetter(const GCFlagSetter&) = delete;
  GCFlagSetter& operator=(const GCFlagSetter&) = delete;

 private:
  TGxGraphicsContext* m_context;
  std::uint32_t m_added;
};

// Switches a render style for as long as it lives.
class GCRenderStyleSetter {
 public:
  GCRenderStyleSetter(TGxGraphicsContext* context, std::uint32_t style, bool on = true)
      : m_context(context), m_style(style), m_wasOn(context && context->IsRenderStyleOn(style)) {
    if (m_context) m_context->SetRenderStyle(style, on);
  }
  ~GCRenderStyleSetter() {
    if (m_context) m_context->SetRenderStyle(m_style, m_wasOn);
  }
  GCRenderStyleSetter(const GCRenderStyleSetter&) = delete;
  GCRenderStyleSetter& operator=(const GCRenderStyleSetter&) = delete;

 private:
  TGxGraphicsContext* m_context;
  std::uint32_t m_style;
  bool m_wasOn;
};

// While it lives, 2D graphics are being retained.
class TGx2DRetainedGraphicsContextHolder : public GCFlagSetter {
 public:
  explicit TGx2DRetainedGraphicsContextHolder(TGxGraphicsContext* context)
      : GCFlagSetter(context, TGxGraphicsContext::Retains2DGraphics) {}
};

// Something that one part of a draw leaves in the graphics context for another.
class TGxGCAttachment {
 public:
  enum EKind : std::uint32_t { ChosenLevel = 0x4000, Capper = 0x40000 };

  explicit TGxGCAttachment(std::uint32_t kind) : m_kind(kind) {}
  virtual ~TGxGCAttachment() = default;
  std::uint32_t Kind() const { return m_kind; }

 private:
  std::uint32_t m_kind;
};

// A number; as the chosen level of detail whoever reads it sets it to -1 at once.
class TGxGCAttachedInt : public TGxGCAttachment {
 public:
  TGxGCAttachedInt(std::uint32_t kind, std::int32_t value) : TGxGCAttachment(kind), m_Value(value) {}
  TGX_GET(std::int32_t, Value, -1)
};

// Tells the capper on whose behalf a node is being cut. Every graphics context has one.
class TGxGCAttachedCapper : public TGxGCAttachment {
 public:
  TGxGCAttachedCapper() : TGxGCAttachment(Capper) {}
  void Begin(TGxRealizationContext* context) { m_context = context; }  // null ends
  TGxRealizationContext* Context() const { return m_context; }

 private:
  TGxRealizationContext* m_context = nullptr;
};
