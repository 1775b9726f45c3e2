// What every draw of a view comes to: its own lines, its stored picture, or its bodies, on the screen or beside it.

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/MarkedAttributes.h"
#include "drawingviews/pictures/OffScreenDrawing.h"
#include "drawingviews/pictures/ViewLighting.h"
#include "drawingviews/targets/DLxScaledLineWeightsDrawTarget.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/targets/DrawTargetScopes.h"
#include "drawingviews/view/DLxHLRRasterNode3D.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "drawingviews/view/RetainedViewScopes.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/FWxThumbnailUtil.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/retained/TGxRetainedRenderContext.h"

#include <algorithm>
#include <cmath>
#include <optional>

using Realization = TGxRealizationContext;
using Retained = TGxRetainedSceneNode;

namespace {

// In x and y. A box that lies wholly beside the sheet stays as it is.
BBox ClippedToSheet(const BBox& box, double width, double height) {
  const BBox clipped({std::max(box.min.x, 0.0), std::max(box.min.y, 0.0), box.min.z},
                     {std::min(box.max.x, width), std::min(box.max.y, height), box.max.z});
  const bool overlaps = box.max.x > 0 && box.max.y > 0 && box.min.x < width && box.min.y < height;
  return overlaps && width > 0 && height > 0 ? clipped : box;
}

// With `fitsNumbers` a rectangle that 32 bits cannot hold shrinks in proportion.
CRect PixelsOf(const BBox& box, GRxDrawTarget& target, bool fitsNumbers) {
  const OlGePoint2d a = target.WorldToDevice(box.min), b = target.WorldToDevice(box.max);
  const double farthest = std::max({std::abs(a.x), std::abs(a.y), std::abs(b.x), std::abs(b.y)});
  const double scale = fitsNumbers && farthest > INT32_MAX ? INT32_MAX / farthest : 1;
  CRect pixels(a.x * scale, a.y * scale, b.x * scale, b.y * scale);
  pixels.Normalize();
  return pixels;
}

}  // namespace

class DLxHLRViewNode::Painting {
 public:
  Painting(DLxHLRViewNode& view, TGxRenderContext& render, TGxPrimAttrCtx* attributes, bool forImage)
      : m_view(view),
        m_render(render),
        m_graphics(*render.GraphicsContext()),
        m_target(*m_graphics.GetDrawTarget()),
        m_attributes(attributes),
        m_forImage(forImage) {}

  void AnnounceDeferredItems();
  void DrawLines();
  std::unique_ptr<GRxOffScreen> DrawWithFaces(const BBox& box);

 private:
  bool IsPrinting() const { return m_graphics.TestFlagAll(TGxGraphicsContext::Printing); }
  bool IsNested() const { return m_realization && m_realization->IsNestedViewNode(); }

  void ChooseRoad();
  void BeginOffScreen(std::optional<OffScreenDrawing>& drawing, const BBox& box);
  double LineWeightScale(GRxOffScreen& picture);
  void LightPicture();
  void DrawFromImage();
  void DrawFromModel();
  bool DrawRetained();
  bool DrawRetainedZones();
  void RenderRetained(Retained& retained, bool isPlaced, bool isOffScreen);
  void DrawZones();
  void DoRender(bool bodies, bool lines) {
    m_view.DoRender(&m_render, m_attributes, m_isShaded, {}, false, {}, {}, bodies, lines, -1);
  }

  DLxHLRViewNode& m_view;
  TGxRenderContext& m_render;
  TGxGraphicsContext& m_graphics;
  GRxDrawTarget& m_target;
  TGxPrimAttrCtx* m_attributes;
  Realization* const m_realization = GetRealizationContext();
  const bool m_forImage;

  bool m_isShaded = false;     // faces are drawn
  bool m_cannotShade = false;  // the device: it is handed a picture
  bool m_isOffScreen = false;  // for that, or for the view's own picture
  bool m_fromImage = false;    // the stored picture stands in for the bodies
  bool m_mayUseRetained = false;
  CRect m_pixels;  // that were asked for
};

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::_OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes,
                                                        bool forImage, const BBox& box) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics || graphics->IsRenderStyleOn(TGxRenderStyle::TransparentPass)) return nullptr;

  std::optional<HiddenItem> withoutBorder;
  if (GRxDevice* device = graphics->GetDrawTarget()->GetDevice(); device && device->GetState()->output)
    if (TGxDisplayListItem* border = c_pExtra->GetBorderDisplay(this).GetTarget()) withoutBorder.emplace(*border);
  if (m_useSpatialIndex) CheckSpatialDB(graphics, attributes);  // not of a copy that stands in for the list

  const GCOpenFrame frame(*graphics);
  Painting painting(*this, *context, attributes, forImage);
  if (!forImage) painting.AnnounceDeferredItems();
  if (IsShaded(graphics) || IsRasterView()) return painting.DrawWithFaces(box);
  painting.DrawLines();
  return nullptr;
}

// One of the items that were announced as deferred.
void DLxHLRViewNode::_OnRenderForDisplayList(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  GRxDrawTarget& target = *context->GraphicsContext()->GetDrawTarget();
  const GRxPushedState state(&target, GRxState::Depth | GRxState::ModelingMatrix);
  target.EnableDepthTest(true);
  target.SetColor(DimmedBorderColor());
  const TGxDisplayList* list = GetDisplayList().GetTarget();
  const auto id = static_cast<std::uint32_t>(GetRealizationContext()->ItemIDToRealize());
  if (TGxDisplayListItem* item = list ? list->FindItem(id, TGxDisplayList::c_anyDepth).GetTarget() : nullptr)
    item->Draw(context->GraphicsContext(), attributes);
}

// --- Lines -----------------------------------------------------------------------------------------------------------

// A label that is not there yet, and a border that does not show yet, may come without the rest being realized again.
void DLxHLRViewNode::Painting::AnnounceDeferredItems() {
  const TGxDisplayList* list = m_view.GetDisplayList().GetTarget();
  if (!list || !RealizationHas(Realization::RetainedSceneStandsForView) ||
      RealizationHas(Realization::NoCameraOnlyUpdate))
    return;
  constexpr auto c_label = std::uint32_t(DLxViewEnums::LabelItem), c_border = std::uint32_t(DLxViewEnums::BorderItem);
  std::vector<std::uint32_t> ids;
  if (!list->FindItem(c_label, TGxDisplayList::c_anyDepth).HasTarget()) ids.push_back(c_label);
  if (const TGxDisplayListItem* border = list->FindItem(c_border, TGxDisplayList::c_anyDepth).GetTarget()) {
    const SmartPtr<TGxPrimitiveAttr> visibility = border->FindAttribute(TGxPrimitiveAttrType::Visibility);
    if (!visibility || !visibility->ShowsItem()) ids.push_back(c_border);
  }
  if (ids.empty()) return;
  DLxDeferRealizedLogicContext deferred(std::move(ids));
  m_target.ApplyLogicalContext(&deferred);
}

void DLxHLRViewNode::Painting::DrawLines() {
  if (IsPrinting() && !IsLinePrintPass(&m_graphics)) return;
  const bool isOverlay = !IsPrinting() && m_view.IsOverlay();
  const GRxPushedState state(isOverlay ? &m_target : nullptr, GRxState::DepthPriority);
  if (isOverlay) m_target.SetDepthPriority(c_priorityOfOverlay);
  m_view.TGxSpatialDLNode::OnRender(&m_render, m_attributes);
}

// --- Faces -----------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::Painting::ChooseRoad() {
  std::uint32_t& statistics = m_render.GetStatistics()->flags;
  const bool isRaster = m_view.IsRasterView();
  m_isShaded = m_graphics.IsRenderStyleOn(TGxRenderStyle::Faces) || m_view.IsShaded(&m_graphics);
  m_cannotShade = !m_target.DrawShadedOK();
  if (m_cannotShade) statistics |= TGxRenderStatistics::CannotDrawShaded;
  m_isOffScreen = m_cannotShade || m_forImage;
  m_mayUseRetained =
      m_view.UseRetainedRenderForImageCache() && m_realization && !m_realization->TestFlag(Realization::MayRetain);

  bool prefersImage = !isRaster && DLxDisplayListUtils::QueryDrawingOption(&m_view);
  if (prefersImage && m_mayUseRetained && !IsNested()) {  // the retained scene has a picture of its own
    m_realization->SetFlag(Realization::WantsRetainedImage, true);
    m_view.ChangeRetainedNodeStatus(DLxHLRRasterNode3D::DrawingOptionWasOn, true, true);
    prefersImage = false;
  }
  const bool isAnimating = (isRaster || (c_pExtra->IsShaded(&m_view) && IsNested())) && m_graphics.GetIsAnimating() &&
                           (!IsRealizingWholeView() || IsNested());
  const bool hasImage = m_view.m_cachedImage.GetTarget() && m_view.m_cachedImage->HasImage();
  const bool needsBodies =
      RealizationHas(Realization::RetainedSceneStandsForView) && statistics & TGxRenderStatistics::HostOnly;
  m_fromImage =
      !m_forImage && hasImage && !needsBodies && (c_pExtra->HasDeadBodies(&m_view) || prefersImage || isAnimating);
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::Painting::DrawWithFaces(const BBox& box) {
  ChooseRoad();
  const GRxPushedState state(&m_target, OffScreenDrawing::c_changedState);
  if (!m_isOffScreen || !(m_isShaded || m_view.IsRasterView())) {
    if (m_fromImage) DrawFromImage();
    else if (!m_forImage) DrawFromModel();
    return nullptr;
  }

  std::optional<OffScreenDrawing> drawing;
  BeginOffScreen(drawing, box);
  if (!drawing->Picture()) return nullptr;
  EnableEnvironmentMap(m_graphics, SVxDocUtil::DocumentOf(&m_view));
  {
    const StackedFilter<DLxScaledLineWeightsDrawTarget> weights(m_graphics.GetDrawTargetStack(),
                                                                LineWeightScale(*drawing->Picture()), nullptr, true);
    if (m_fromImage) DrawFromImage();
    else DrawFromModel();
  }
  if (m_forImage) return drawing->Take();
  drawing->Show();
  if (m_isShaded && (!IsPrinting() || IsLinePrintPass(&m_graphics)))
    m_view.DrawOwnList(m_graphics, m_attributes, false);
  return nullptr;
}

void DLxHLRViewNode::Painting::BeginOffScreen(std::optional<OffScreenDrawing>& drawing, const BBox& box) {
  BBox onSheet = PadBoundingBox(box).TransformedBy(m_view.Matrix(nullptr));
  double zMax = 0, zMin = 0, width = 0, height = 0;
  c_pExtra->GetSheetInfo(&m_view, zMax, zMin, width, height);
  if (m_cannotShade && !IsOnDevice(m_target, GRxDevice::BlackLines)) onSheet = ClippedToSheet(onSheet, width, height);

  const bool isForCache = !m_cannotShade, hasOwnQuality = IsOnDevice(m_target, GRxDevice::OwnRasterQuality);
  const double usual =
      OffScreenDrawing::c_bestQuality * (isForCache ? 1 : DLxDisplayListUtils::GetCachedImageResolutionFactor(&m_view));
  const double quality = hasOwnQuality ? m_target.GetDrawingRasterQuality(std::max(width, height)) : usual;
  m_pixels = isForCache ? m_view.CalculateRectUsingPreferCachedImageResolution(onSheet)
                        : PixelsOf(onSheet, m_target, hasOwnQuality);
  LightPicture();
  drawing.emplace(m_graphics, onSheet, m_pixels,
                  isForCache ? m_view.GetBackgroundColor() : m_target.GetBackgroundColor(),
                  static_cast<float>(quality));
}

// As the device is lit, or else as the document says.
void DLxHLRViewNode::Painting::LightPicture() {
  GRxDrawTarget& device = BottomOf(m_target);
  FWxSceneDoc* document = SVxDocUtil::DocumentOf(&m_view);
  if (device.GetActiveLights() != 0 || !document) return;
  FWxThumbnailUtil::SetupLightsForOfflineRendering(&m_graphics, &device, document);
  ChooseEnvironmentOf(document);
}

// A device with a quality of its own places and scales the picture itself.
double DLxHLRViewNode::Painting::LineWeightScale(GRxOffScreen& picture) {
  if (IsOnDevice(m_target, GRxDevice::OwnRasterQuality)) {
    picture.SetRect({});
    return 1;
  }
  return (m_cannotShade ? c_pExtra->GetPrintScale(&m_view) : 1) * picture.GetRect().Width() / m_pixels.Width();
}

void DLxHLRViewNode::Painting::DrawFromImage() {
  if (m_view.IsRasterView() && !c_pExtra->HasDeadBodies(&m_view) && m_realization && !IsNested()) return;
  if (m_isShaded || !m_cannotShade) m_view.DrawCachedImage(&m_render);
  if (!m_cannotShade && !IsNested() && !RealizationHas(Realization::NestedViewDrawsNothing))
    m_view.DrawOwnList(m_graphics, m_attributes, m_view.IsOverlay());
}

void DLxHLRViewNode::Painting::DrawFromModel() {
  const TGxPersistentImage* image = m_view.m_cachedImage.GetTarget();
  const bool isStale = m_view.IsViewFlagOn(RetainsWhileImageIsStale) && !(image && image->IsValid());
  const bool force =
      (DLxDisplayListUtils::QueryDrawingOption(&m_view) || isStale) && m_forImage && !m_view.UseRetainedNode();
  const ForceRetainedRenderingForImageCache placed(&m_render, &m_view, force);

  const bool isShadedPicture = m_isOffScreen && m_isShaded;  // which the view's own lines stay out of
  if (!c_pExtra->HasZones(m_view)) {
    if (!isShadedPicture || !DrawRetained()) DoRender(true, !isShadedPicture);
  } else if (!isShadedPicture || !DrawRetainedZones()) {
    DrawZones();
  }
}

bool DLxHLRViewNode::Painting::DrawRetained() {
  const bool isWanted =
      !m_realization && m_view.LinkedRetainedNode() ? m_view.UseRetainedRenderForImageCache() : m_mayUseRetained;
  Retained* retained = isWanted ? m_view.EnabledRetainedNode() : nullptr;
  if (!retained) return false;
  const bool isPlaced = retained->LinkedSpatialDBBridgeNode();
  if (!isPlaced && !retained->IsValid(nullptr)) return false;
  RenderRetained(*retained, isPlaced, false);
  return true;
}

bool DLxHLRViewNode::Painting::DrawRetainedZones() {
  Retained* retained = m_view.RetainedNode();
  if (m_realization || !retained || !retained->LinkedSpatialDBBridgeNode() || !m_view.UseRetainedRenderForImageCache())
    return false;
  RenderRetained(*retained, true, m_render.GetStatistics()->flags & TGxRenderStatistics::CannotDrawShaded);
  m_view.ChangeRetainedNodeStatus(DLxHLRRasterNode3D::RendersImage, true, true);
  return true;
}

void DLxHLRViewNode::Painting::RenderRetained(Retained& retained, bool isPlaced, bool isOffScreen) {
  TGxRetainedRenderContext context(&m_render);
  context.LightingId(&m_view.m_lightingStyleId);
  context.SetFlag(TGxRetainedRenderContext::Preview, retained.TestFlag(Retained::Preview));
  context.SetFlag(TGxRetainedRenderContext::OffScreen, isOffScreen);
  retained.Render(&context, true, isPlaced);
}

void DLxHLRViewNode::Painting::DrawZones() {
  GRxDrawTarget& target = *m_graphics.GetDrawTarget();
  const bool isInTiles = IsPrinting() && !RealizationHas(Realization::RetainedSceneStandsForView);
  ForEachTile(target, isInTiles ? target.GetNumberOfTiles() : 1, [&] {
    m_view.DrawClipBrokenShadedZones(&m_render, &m_graphics, m_attributes, m_isShaded, m_cannotShade, {}, {}, {},
                                     nullptr, {}, nullptr, DrawsWholeView);
    if (!m_isOffScreen || !m_isShaded) DoRender(false, true);
  });
}
