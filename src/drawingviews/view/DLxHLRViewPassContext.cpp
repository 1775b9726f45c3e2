/*
 * Draws the bodies of a drawing view in their place on the sheet, pass by pass, and highlights
 * bodies there. DrawPasses picks a mode, then a Framing aims the draw target's camera and viewport
 * at the model. The opaque passes follow, and a transparent one if there is need for it. A pass
 * switches render styles, tells the view which case is running and lets the bodies draw. Styles,
 * filters and camera are held by local objects, so the order of their declarations is also the
 * order in which things are put back.
 */
#include "drawingviews/view/DLxHLRViewPassContext.h"

#include "drawingviews/targets/LineStrategies.h"
#include "drawingviews/targets/TransparencyFilters.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/EdgeLook.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/DLxHilitedDraw.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

using Style = TGxRenderStyle;
using View = DLxHLRViewNode;

// Those that the passes switch as they go.
static constexpr std::uint32_t c_stylesOfPasses = Style::Faces | Style::Edges | Style::HiddenLines |
                                                  Style::Silhouettes | Style::TransparentContent |
                                                  Style::EdgesAndSilhouettes | Style::BlankFaces;

// The context and its graphics context must not be null, as both are used at once. DoRender has
// checked them before it comes here.
DLxHLRViewPassContext::DLxHLRViewPassContext(RSeRef<DLxHLRViewNode> view, TGxRenderContext* context,
                                             TGxPrimAttrCtx* attributes, const OlGeMatrix3d& transform,
                                             const CRect& clipRect, bool clip, const OlGePoint3d& corner1,
                                             const OlGePoint3d& corner2, std::int32_t zoneIndex)
    : DLxHLRViewPassContext(view, context->GraphicsContext(), attributes, transform, clipRect, clip, corner1, corner2,
                            zoneIndex) {
  // Only this constructor sets it. TransparentPass hands it on to the raster nodes, so a context
  // that is meant for DrawPasses is made this way.
  m_render = context;
}

// View, graphics and target are held as references, so this object must not outlive them.
DLxHLRViewPassContext::DLxHLRViewPassContext(RSeRef<DLxHLRViewNode> view, TGxGraphicsContext* graphics,
                                             TGxPrimAttrCtx* attributes, const OlGeMatrix3d& transform,
                                             const CRect& clipRect, bool clip, const OlGePoint3d& corner1,
                                             const OlGePoint3d& corner2, std::int32_t zoneIndex)
    : m_view(*view.GetTarget()),
      m_graphics(*graphics),
      m_attributes(attributes),
      m_target(*graphics->GetDrawTarget()),
      m_transform(transform),
      m_clipRect(clipRect),
      m_isClipped(clip),
      m_corner1(corner1),
      m_corner2(corner2),
      m_zoneIndex(zoneIndex) {}

void DLxHLRViewPassContext::SetStyle(std::uint32_t style, bool on) { m_graphics.SetRenderStyle(style, on); }

// --- Looking through the view's camera -------------------------------------------------------------------------------

// While it lives, the draw target shows the model where the view lies on the sheet.
class DLxHLRViewPassContext::Framing {
 public:
  // The view's own camera keeps the window and the depths of passes, not those of highlights.
  enum EPurpose { ForPasses, ForHighlight };
  Framing(DLxHLRViewPassContext& context, EPurpose purpose);
  ~Framing();

  bool IsInSight() const { return m_isInSight; }

 private:
  void AnnounceCamera(const BBox& onSheet, const GRxWorldCamera& camera);
  void LookThrough(GRxWorldCamera camera, CRect pixels);

  DLxHLRViewPassContext& m_context;
  EPurpose m_purpose;
  // Declared before m_state and therefore destroyed after it: the destructor's body runs first,
  // then the pushed state goes, then the kept camera.
  KeptCamera m_sheetCamera;
  GRxPushedState m_state;
  // Null as long as nothing was announced. The destructor pops the camera state from this target,
  // which need not be m_target.
  GRxDrawTarget* m_announcedTo = nullptr;
  // Stays false when no pixel of the view lies in the viewport. The target's camera has then not
  // been set, so callers must not draw.
  bool m_isInSight = false;
};

DLxHLRViewPassContext::Framing::Framing(DLxHLRViewPassContext& context, EPurpose purpose)
    : m_context(context),
      m_purpose(purpose),
      m_sheetCamera(context.m_graphics),
      m_state(&context.m_target, GRxState::DepthRange | GRxState::Viewport | GRxState::Camera) {
  View& view = context.m_view;
  const BBox onSheet = view.BoxOnSheet();
  // A copy, which FitWindow may change freely. It goes back to the view for passes only.
  GRxWorldCamera camera = view.m_viewCamera;
  const CRect pixels = view.FitWindow(camera, context.m_target, onSheet);
  if (!onSheet.IsEmpty()) {
    const BBox padded = View::PadBoundingBox(onSheet);
    // The greater z goes first: a padded box from z -5 to 10 gives the limits 10 and -5. An empty
    // box leaves the limits that the view's camera had.
    camera.SetDepthLimits(padded.max.z, padded.min.z);
  }
  if (purpose == ForPasses) view.m_viewCamera = camera;

  // Bodies are pressed into the depths from c_nearestOfBodies to 1, so what is drawn nearer than
  // that stays in front of them.
  context.m_target.SetDepthRange(View::c_nearestOfBodies, 1);
  // Comes before LookThrough, so the camera is announced whole, neither shifted nor narrowed to
  // the viewport, and also for a view that is out of sight.
  if (View::IsRealizingWholeView()) AnnounceCamera(onSheet, camera);
  LookThrough(camera, pixels);
}

DLxHLRViewPassContext::Framing::~Framing() {
  // Switched off even if LookThrough returned early and never switched it on.
  m_context.SetStyle(Style::Style20000000, false);
  if (m_purpose == ForHighlight) m_context.m_target.SetCamera(m_sheetCamera.Camera());
  if (m_announcedTo) m_announcedTo->PopRenderCameraState();
}

// Bodies stay out of a view that is realized as a whole. Whoever asked for it learns here how they are seen: the walk,
// that it has to record Render.
void DLxHLRViewPassContext::Framing::AnnounceCamera(const BBox& onSheet, const GRxWorldCamera& camera) {
  constexpr std::uint8_t c_takesCameraStates = 0x1;
  const DLxHLRViewPassContext& piece = m_context;
  const View& view = piece.m_view;
  GRxDrawTarget* taker = &piece.m_target;
  while (taker && !(taker->m_flags & c_takesCameraStates)) taker = taker->GetTarget();
  // The first target down the chain that takes camera states gets it. If there is none, the target
  // that the view draws to does.
  if (!taker) taker = &piece.m_target;
  taker->PushbackRenderCameraState(onSheet, view.m_cachedScale, view.m_cachedCenter, camera, piece.m_isClipped,
                                   piece.m_transform, piece.m_corner1, piece.m_corner2,
                                   static_cast<std::int32_t>(view.m_faceList.size()),
                                   static_cast<std::int32_t>(view.m_referenceBodyList.size()), piece.m_zoneIndex);
  m_announcedTo = taker;
}

// The window covers `whole`; afterwards it covers `part`, with everything where it was.
static void NarrowWindow(GRxCamera& camera, const CRect& whole, const CRect& part) {
  // Pixels are carried over to the window linearly. If pixels 0 to 200 show -10 to 10, the part
  // from 50 to 100 shows -5 to 0. The factor 1.0 keeps the integers from being divided as such.
  // The whole must have a width and a height, which holds here because LookThrough calls this only
  // when some of it is in sight.
  double left, right, bottom, top;
  camera.GetFieldOfView(left, right, bottom, top);
  const auto x = [&](double pixel) {
    return left + (pixel - whole.left) * (right - left) / (1.0 * whole.right - whole.left);
  };
  const auto y = [&](double pixel) {
    return bottom + (pixel - whole.bottom) * (top - bottom) / (1.0 * whole.top - whole.bottom);
  };
  camera.SetFieldOfView(x(part.left), x(part.right), y(part.bottom), y(part.top));
}

// What lies behind these pixels and a few around them, at any depth.
static TGxVolume VolumeBehind(const CRect& pixels, const GRxCamera& camera) {
  constexpr double c_margin = 32;  // markers and thick lines reach beyond their boxes
  // Pixels 100 to 300 become 68 to 332.
  const double left = pixels.left - c_margin, right = pixels.right + c_margin;
  const double top = pixels.top - c_margin, bottom = pixels.bottom + c_margin;
  TGxFrustumContext frustum;
  // Starts with the corner at which the loop ends, so the first plane closes the ring and four
  // corners give four planes. No plane bounds the depth.
  GRxCamera::Ray last = camera.GetRayThrough(right, bottom, pixels);
  for (const auto& [x, y] : {std::pair(left, bottom), {left, top}, {right, top}, {right, bottom}}) {
    const GRxCamera::Ray corner = camera.GetRayThrough(x, y, pixels);
    // Works for both kinds of camera. In perspective the origins coincide and the second factor is
    // the corner's direction. In a parallel view the directions are equal and drop out of the
    // cross product, which leaves the step between the origins. The corners have to go round in
    // this order, or the planes face the other way.
    frustum.AddPlane(corner.origin, last.direction.crossProduct(corner.origin + corner.direction - last.origin));
    last = corner;
  }
  return TGxVolume(frustum);
}

void DLxHLRViewPassContext::Framing::LookThrough(GRxWorldCamera camera, CRect pixels) {
  GRxDrawTarget& target = m_context.m_target;
  // Intersecting needs left before right and top before bottom.
  pixels.Normalize();
  const CRect inSight = pixels.Intersect(target.GetViewport());
  m_isInSight = !inSight.IsEmpty();
  if (!m_isInSight) return;

  if (m_context.m_isClipped) {
    // Moving the camera one way moves the picture the other way, hence the minus signs. The
    // difference of two points turns the shift into a vector of the model's space. Only the
    // translation of the transform counts here.
    const OlGeVector3d shift = m_context.m_transform.translation();
    camera.Dolly(camera.ToWorld({-shift.x, -shift.y, 0}) - camera.ToWorld({}));
  }
  // Without this the whole window would be squeezed into the pixels in sight: if 100 of 200
  // columns are visible, everything would appear at half its width.
  if (inSight != pixels) NarrowWindow(camera, pixels, inSight);
  m_context.m_graphics.GetCamera() = camera;
  target.SetCamera(camera);
  target.SetViewport(inSight);
  // Needs the narrowed camera together with the pixels it was narrowed to. MayShow tests bodies
  // against this volume.
  m_context.m_inSight = VolumeBehind(inSight, camera);
  m_context.SetStyle(Style::Style20000000, true);
}

// --- Passes ----------------------------------------------------------------------------------------------------------

bool DLxHLRViewPassContext::MayShow(const BBox& body) const {
  // Lines reach beyond the box of their body, so it is grown first: with a reach of 2, 0 to 10 is
  // tested as -2 to 12. An empty box tells nothing, so such a body counts as visible.
  const OlGeVector3d reach(m_reachOfLines, m_reachOfLines, m_reachOfLines);
  return body.IsEmpty() || m_inSight.Holds({body.min - reach, body.max + reach}) != TGxVolume::Nothing;
}

DLxHLRViewPassContext::EMode DLxHLRViewPassContext::ChooseMode() {
  // The realization of a whole view is asked about before the print pass. AllBodiesPass then draws
  // nothing, and the Framing does the announcing.
  if (!m_view.IsRasterView() || View::IsRealizingWholeView()) return AllAtOnce;
  if (View::IsLinePrintPass(&m_graphics)) return NoBodies;
  return m_view.HasReferenceData() ? ModelAndReferenceBodies : ModelBodies;
}

void DLxHLRViewPassContext::DrawPasses() {
  m_view.m_drawBodiesCase = View::NoPass;
  const EMode mode = ChooseMode();
  // Kept before Framing and the passes change styles, and put back after Framing has gone.
  const KeptRenderStyles styles(m_graphics, c_stylesOfPasses);
  const Framing framing(*this, Framing::ForPasses);
  if (!framing.IsInSight()) return;
  const Held running(m_view.m_passes, this);

  // The passes have to stand on the left of the "or": on the right they would not run at all when
  // the style was on already. WasOn tells how it stood before DrawOpaquePasses switched it off.
  const bool hasTransparency = DrawOpaquePasses(mode) || styles.WasOn(Style::TransparentContent);
  if (hasTransparency && !m_graphics.TestFlagAny(TGxGraphicsContext::MakesUnshadedImage)) TransparentPass();
}

bool DLxHLRViewPassContext::DrawOpaquePasses(EMode mode) {
  StackedFilter<TGxOpaqueSurfaceDrawtargetEX> opaque(m_graphics.GetDrawTargetStack(), &m_graphics);
  SetStyle(Style::EdgesAndSilhouettes, true);
  SetStyle(Style::TransparentContent, false);
  SetStyle(Style::Silhouettes, !m_view.IsPreview());
  if (mode == AllAtOnce) {
    AllBodiesPass();
  } else if (mode == ModelBodies) {
    // Faces come first, since their depths decide which lines are visible and which are hidden.
    FacesPass(Model);
    LinePasses(Model);
  } else if (mode == ModelAndReferenceBodies) {
    PassesWithReferenceBodies();
  }
  // Asked while the filter is still stacked, after the passes have gone through it.
  return opaque->HasSeenTransparency();
}

void DLxHLRViewPassContext::AllBodiesPass() {
  if (View::IsRealizingWholeView()) return;
  const GCRenderStyleSetter shaded(&m_graphics, Style::Shaded, m_view.IsShaded(&m_graphics));
  // Decides on two things: whether the bodies draw their edges, and whether reference bodies are
  // drawn in this mode at all.
  const bool drawsOwnLines = m_view.IsNoAHLCompute();
  SetStyle(Style::Faces, true);
  SetStyle(Style::Edges, drawsOwnLines);
  SetStyle(Style::HiddenLines | Style::Silhouettes, false);
  m_view.SetDrawBodiesCase(View::AllBodiesPass);
  Draw(Model);
  if (drawsOwnLines && m_view.HasReferenceData()) Draw(Reference);
}

void DLxHLRViewPassContext::FacesPass(EBodies bodies) {
  SetStyle(Style::Faces, true);
  SetStyle(Style::Edges | Style::HiddenLines, false);
  // A view that is not shaded draws its faces too, as blank ones, because the line passes need
  // their depths.
  const GCRenderStyleSetter blank(&m_graphics, Style::BlankFaces, !m_view.IsShaded(&m_graphics));
  m_view.SetDrawBodiesCase(View::FacesPass);
  Draw(bodies);
}

void DLxHLRViewPassContext::LinePasses(EBodies bodies) {
  const bool hasOwnLayer =
      bodies == Reference && m_view.GetReferenceDataState() == DLxViewEnums::ReferenceDataInOwnStyle;
  SetStyle(Style::Faces, false);
  SetStyle(Style::Edges, true);
  // Hidden lines go first, so that visible ones are drawn over them. A view with hidden lines
  // removed skips that pass, and HiddenLines is switched off below in either case.
  if (m_view.GetViewStyle() != DLxViewEnums::eHiddenLineRemoved) {
    SetStyle(Style::HiddenLines, true);
    LinePass<TGxDimmedHiddenLineStrategyEX>(
        View::HiddenLinePass, hasOwnLayer ? m_view.GetReferenceBodyEdgeStyle() : m_view.GetHiddenEdgeStyle(), bodies);
  }
  SetStyle(Style::HiddenLines, false);
  const GCRenderStyleSetter replaceable(&m_graphics, Style::AlwaysSetsLineStyle);
  LinePass<TGxVisibleLineStrategyEX>(
      View::VisibleLinePass, hasOwnLayer ? m_view.GetReferenceBodyEdgeStyle() : m_view.GetVisibleEdgeStyle(), bodies);
}

// A layer that is not shown cancels the whole pass, before the view is told of a new case.
template <class Strategy>
void DLxHLRViewPassContext::LinePass(View::EDrawBodiesCase pass, RSeRef<FBxLayerStyle> layer, EBodies bodies) {
  const EdgeLook look(layer);
  if (!look.isShown) return;
  m_view.SetDrawBodiesCase(pass);
  GRxDrawTargetStack& stack = m_graphics.GetDrawTargetStack();
  // Optional because it is needed only for a style with a definition, yet has to last until the
  // bodies are drawn. Being declared before the strategy, it is stacked first and leaves last.
  std::optional<TGxDrawingHSLSStrategyEX> inEyeSpace;
  if (look.style.definition != 0) inEyeSpace.emplace(stack, &m_graphics);
  const Strategy strategy(stack, look.color, look.style);
  // Half the width lies on either side of a line, so a width of 6 reaches 3 beyond the body.
  // MayShow uses this during the pass, and a style without a definition reaches 0.
  const Held reach(m_reachOfLines, look.style.definition != 0 ? std::abs(look.style.width) / 2.0 : 0.0);
  Draw(bodies);
}

// Of the window, and of the viewport: an off-screen picture may be larger.
static CRect PixelsInUse(GRxDrawTarget& target) {
  // A window of 800 by 600 and a viewport of 1000 by 500 at the same origin give 1000 by 600. A
  // device that is no display has its viewport alone.
  const CRect viewport = target.GetViewport();
  const auto* display = dynamic_cast<GRxDisplay*>(target.GetDevice());
  const CRect window = display ? display->GetRect() : viewport;
  return {std::min(window.left, viewport.left), std::min(window.top, viewport.top),
          std::max(window.right, viewport.right), std::max(window.bottom, viewport.bottom)};
}

// Treated separately, reference bodies get a depth buffer of their own: they neither hide the model nor does it them.
void DLxHLRViewPassContext::PassesWithReferenceBodies() {
  const KeptRenderStyles shading(m_graphics, Style::Shaded);
  FacesPass(Model);
  const bool isSeparate =
      m_view.GetReferenceDataState() != DLxViewEnums::ReferenceDataNotShown && m_view.IsRefAndNonRefTreatmentSeparate();
  // Treated together, both kinds of faces are drawn before any line, so the faces of one can hide
  // the lines of the other. Reference faces go without Shaded, which the kept styles put back at
  // the end.
  if (!isSeparate) {
    SetStyle(Style::Shaded, false);
    FacesPass(Reference);
    LinePasses(Model);
    return LinePasses(Reference);
  }
  LinePasses(Model);

  // From here on the saved depths have to be handed back on either way out, as nothing owns this
  // pointer. That is why the catch below calls Restore before it throws on.
  void* const depths = m_target.Save(GRxBuffer::Depth, PixelsInUse(m_target));
  try {
    m_target.Clear(GRxBuffer::Depth);
    SetStyle(Style::Shaded, m_view.IsRefBodyShaded());
    FacesPass(Reference);
    LinePasses(Reference);
  } catch (...) {
    m_target.Restore(depths, 0);
    throw;
  }
  // Stands outside the try: within it, a failure here would lead to a second Restore of the same
  // depths.
  m_target.Restore(depths, GRxBuffer::Depth);  // paints what waits, which may fail like any drawing
}

void DLxHLRViewPassContext::TransparentPass() {
  constexpr std::int32_t c_sourceAlpha = 6, c_restOfSourceAlpha = 7;
  const GRxPushedState state(&m_target, GRxState::Transparency | GRxState::DepthModify);
  // Transparent surfaces are still tested against the opaque depths but leave none of their own,
  // so one does not hide another that is drawn later.
  m_target.EnableDepthModify(false);
  // A surface with alpha 0.25 gives a quarter of the colour, and what is there already gives three
  // quarters.
  m_target.SetBlendedTransparency(c_sourceAlpha, c_restOfSourceAlpha);

  const StackedFilter<TGxBlendedTransparentDrawtargetEX> blended(m_graphics.GetDrawTargetStack());
  const StackedFilter<NoOpaqueContentFilter> unpainted(m_graphics.GetDrawTargetStack());
  const GCRenderStyleSetter pass(&m_graphics, Style::TransparentPass);
  SetStyle(Style::Faces, true);
  SetStyle(Style::Edges | Style::Silhouettes, false);
  m_view.SetDrawBodiesCase(View::TransparentPass);
  // Goes through the view and not through Draw with one kind of bodies, so in a raster view this
  // one pass covers the model and the reference bodies that are shown.
  m_view.DrawBodies(m_render, &m_graphics, m_attributes);
}

// --- Highlights ------------------------------------------------------------------------------------------------------

void DLxHLRViewPassContext::DrawHighlight(bool heedsClip, const std::function<void()>& draw) {
  const Framing framing(*this, Framing::ForHighlight);
  if (!framing.IsInSight()) return;
  const GRxPushedState state(&m_target, GRxState::DepthTest | GRxState::Clipping | GRxState::Color);
  // Without the depth test the highlight also shows where other bodies lie in front. Only the
  // eHiddenLine style is drawn that way.
  m_target.EnableDepthTest(m_view.GetViewStyle() != DLxViewEnums::eHiddenLine);
  // When heedsClip is false, clipping stays as the target has it.
  if (heedsClip) m_target.EnableClipping(m_isClipped);
  if (heedsClip && m_isClipped) m_target.SetClipRegion(m_clipRect);
  const GRxColor color = m_view.GetHighlightColor();
  m_target.SetColor(color);
  const StackedFilter<DLxHilitedDraw> tinted(m_graphics.GetDrawTargetStack(),
                                             color);  // bodies set colours of their own
  draw();
}

void DLxHLRViewPassContext::HighlightBodies(const View::BodyLists& lists) {
  DrawHighlight(false, [&] {
    const KeptRenderStyles styles(m_graphics, c_stylesOfPasses);
    SetStyle(Style::Faces, true);
    // Edges and hidden lines join the faces only in a view with hidden lines removed. The styles
    // are kept within the callback, so they are back in place before Framing ends.
    SetStyle(Style::Edges | Style::HiddenLines, m_view.GetViewStyle() == DLxViewEnums::eHiddenLineRemoved);
    for (const RSeRef<DLxBodyDisplayList>& list : lists)
      if (list.GetTarget()) list->DrawHighlighted(&m_graphics, m_attributes);
  });
}
