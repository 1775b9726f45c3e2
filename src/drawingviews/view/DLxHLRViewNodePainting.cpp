// What every draw of a view comes to: its own lines, its stored picture, or its bodies, on the screen or beside it.

#include "drawingviews/view/DLxHLRViewNodePainting.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/HiddenItem.h"
#include "drawingviews/pictures/ViewLighting.h"
#include "drawingviews/targets/DLxScaledLineWeightsDrawTarget.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/targets/DrawTargetScopes.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/FWxThumbnailUtil.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/utility/UTxUtil.h"

#include <algorithm>
#include <cmath>

namespace {

// In x and y. A box that lies wholly beside the sheet stays as it is.
BBox ClippedToSheet(const BBox& box, double width, double height) {
  // Only x and y are cut: on a sheet 20 wide, -2 to 30 becomes 0 to 20.
  const BBox clipped({std::max(box.min.x, 0.0), std::max(box.min.y, 0.0), box.min.z},
                     {std::min(box.max.x, width), std::min(box.max.y, height), box.max.z});
  // Cutting a box that lies beside the sheet would turn it inside out: 25 to 30 on a width of 20
  // would become 25 to 20. Merely touching the border does not count as overlapping.
  const bool overlaps = box.max.x > 0 && box.max.y > 0 && box.min.x < width && box.min.y < height;
  return overlaps && width > 0 && height > 0 ? clipped : box;
}

// With `fitsNumbers` a rectangle that 32 bits cannot hold shrinks in proportion.
CRect PixelsOf(const BBox& box, GRxDrawTarget& target, bool fitsNumbers) {
  const OlGePoint2d a = target.WorldToDevice(box.min), b = target.WorldToDevice(box.max);
  const double farthest = std::max({std::abs(a.x), std::abs(a.y), std::abs(b.x), std::abs(b.y)});
  // All four numbers share one factor. If the farthest is twice INT32_MAX, the scale is 0.5 and
  // the rectangle keeps its shape.
  const double scale = fitsNumbers && farthest > INT32_MAX ? INT32_MAX / farthest : 1;
  CRect pixels(a.x * scale, a.y * scale, b.x * scale, b.y * scale);
  // The device may count y the other way, which swaps the corners.
  pixels.Normalize();
  return pixels;
}

}  // namespace

std::unique_ptr<DLxHLRViewNode::Painting> DLxHLRViewNode::NewPainting(TGxRenderContext& context,
                                                                      TGxPrimAttrCtx* attributes) {
  if (IsRetaining()) return NewRetainedPainting(context, attributes);
  return std::make_unique<Painting>(*this, context, attributes);
}

void DLxHLRViewNode::Painting::Show() {
  // In a print the picture is made only on a server. It is made before DrawInFrame because that
  // work runs a painting with a frame of its own.
  if (m_view.IsImageDue(&m_graphics) && (!IsPrinting() || UTxUtil::IsServer()))
    m_view.GenerateImageCache(&m_render, m_attributes, m_view.GetPersistentShadedModelBBox());
  DrawInFrame(m_view.GetPersistentShadedModelBBox());
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::Painting::MakePicture(const BBox& box) {
  // Makes HasImage answer no, so a new picture is painted from the model and not copied from the
  // former one. It is not reset, so this painting is good for pictures only from here on.
  m_forImage = true;
  return DrawInFrame(box);
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::Painting::DrawInFrame(const BBox& box) {
  if (m_graphics.IsRenderStyleOn(TGxRenderStyle::TransparentPass)) return nullptr;
  // Empty unless the device is for output and the view has a border item; it lasts until the
  // drawing below is done.
  std::optional<HiddenItem> withoutBorder;
  if (GRxDevice* device = m_target.GetDevice(); device && device->GetState()->output)
    if (TGxDisplayListItem* border = c_pExtra->GetBorderDisplay(&m_view).GetTarget()) withoutBorder.emplace(*border);
  // Not of a copy that stands in for the list.
  if (m_view.m_useSpatialIndex) m_view.CheckSpatialDB(&m_graphics, m_attributes);
  const GCOpenFrame frame(m_graphics);
  return Draw(box);
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::Painting::Draw(const BBox& box) {
  if (m_view.IsShaded(&m_graphics) || m_view.IsRasterView()) return DrawWithFaces(box);
  DrawLines();
  return nullptr;
}

void DLxHLRViewNode::Painting::DrawLines() {
  // In a print the lines wait for their own pass, or they would be drawn in both.
  if (IsPrinting() && !IsLinePrintPass(&m_graphics)) return;
  const bool isOverlay = !IsPrinting() && m_view.IsOverlay();
  // With a null target there is nothing to save, as the priority is raised only for an overlay on
  // the screen.
  const GRxPushedState state(isOverlay ? &m_target : nullptr, GRxState::DepthPriority);
  if (isOverlay) m_target.SetDepthPriority(c_priorityOfOverlay);
  m_view.TGxSpatialDLNode::OnRender(&m_render, m_attributes);
}

// --- Faces -----------------------------------------------------------------------------------------------------------

bool DLxHLRViewNode::Painting::HasImage() const {
  return !m_forImage && m_view.m_cachedImage.GetTarget() && m_view.m_cachedImage->HasImage();
}

// While a raster view is realized it has to announce its camera, which the picture does not.
bool DLxHLRViewNode::Painting::UsesImage() {
  const bool prefersImage = m_view.IsRasterView() ? m_graphics.GetIsAnimating() && !IsRealizingWholeView()
                                                  : DLxDisplayListUtils::QueryDrawingOption(&m_view);
  // Dead bodies force the stored picture whatever is preferred, but without pixels the answer is
  // no and the model is drawn.
  return HasImage() && (prefersImage || c_pExtra->HasDeadBodies(&m_view));
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::Painting::DrawWithFaces(const BBox& box) {
  // These members steer the helpers called below, so they have to be set before UsesImage,
  // BeginOffScreen or DrawFromModel runs.
  m_isShaded = m_graphics.IsRenderStyleOn(TGxRenderStyle::Faces) || m_view.IsShaded(&m_graphics);
  m_cannotShade = !m_target.DrawShadedOK();
  if (m_cannotShade) m_render.GetStatistics()->flags |= TGxRenderStatistics::CannotDrawShaded;
  if (m_cannotShade && !m_forImage && IsLinePrintPass(&m_graphics)) {  // its picture came in the pass before
    m_view.DrawOwnList(m_graphics, m_attributes, false);
    return nullptr;
  }
  m_isOffScreen = m_cannotShade || m_forImage;
  const bool usesImage = UsesImage();

  const GRxPushedState state(&m_target, OffScreenDrawing::c_changedState);
  // Straight to the target if it can shade and no picture is asked for, or if there are no faces
  // to paint. A picture asked for without faces ends here with null.
  if (!m_isOffScreen || !(m_isShaded || m_view.IsRasterView())) {
    if (usesImage) DrawFromImage();
    else if (!m_forImage) DrawFromModel();
    return nullptr;
  }

  std::optional<OffScreenDrawing> drawing;
  BeginOffScreen(drawing, box);
  if (drawing->Picture()) {
    EnableEnvironmentMap(m_graphics, SVxDocUtil::DocumentOf(&m_view));
    // Ends with this block, so the scaled line weights apply to what goes into the picture and not
    // to the lines drawn after it is shown.
    const StackedFilter<DLxScaledLineWeightsDrawTarget> weights(m_graphics.GetDrawTargetStack(),
                                                                LineWeightScale(*drawing->Picture()), nullptr, true);
    if (usesImage) DrawFromImage();
    else DrawFromModel();
  }
  if (m_forImage) return drawing->Take();
  drawing->Show();
  // The lines go over the picture once it is in place. A print gets them in the line pass instead.
  if (m_isShaded && !IsPrinting()) m_view.DrawOwnList(m_graphics, m_attributes, false);
  return nullptr;
}

void DLxHLRViewNode::Painting::BeginOffScreen(std::optional<OffScreenDrawing>& drawing, const BBox& box) {
  // The padding is added in model coordinates, before the view's matrix, so it is scaled along
  // with the bodies.
  BBox onSheet = PadBoundingBox(box).TransformedBy(m_view.Matrix(nullptr));
  double zMax = 0, zMin = 0, width = 0, height = 0;
  c_pExtra->GetSheetInfo(&m_view, zMax, zMin, width, height);
  if (m_cannotShade && !IsOnDevice(m_target, GRxDevice::BlackLines)) onSheet = ClippedToSheet(onSheet, width, height);

  const bool isForCache = !m_cannotShade, hasOwnQuality = IsOnDevice(m_target, GRxDevice::OwnRasterQuality);
  const double usual =
      OffScreenDrawing::c_bestQuality * (isForCache ? 1 : DLxDisplayListUtils::GetCachedImageResolutionFactor(&m_view));
  const double quality = hasOwnQuality ? m_target.GetDrawingRasterQuality(std::max(width, height)) : usual;
  // A picture for the cache takes its size from the preferred resolution, with its upper limit;
  // one for a device takes the pixels that it will cover there.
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
  // Lights that are already on are left alone, and without a document there is nothing to set them
  // from.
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
  // Relates the width of the picture to the pixels asked for: with a print scale of 0.5, a picture
  // 1000 wide for 4000 pixels gives 0.5 * 1000 / 4000 = 0.125.
  return (m_cannotShade ? c_pExtra->GetPrintScale(&m_view) : 1) * picture.GetRect().Width() / m_pixels.Width();
}

void DLxHLRViewNode::Painting::DrawFromImage() {
  if (m_isShaded || !m_cannotShade) m_view.DrawCachedImage(&m_render);
  // A target that cannot shade gets its lines elsewhere, so they are not drawn here.
  if (!m_cannotShade) m_view.DrawOwnList(m_graphics, m_attributes, m_view.IsOverlay());
}

void DLxHLRViewNode::Painting::DrawFromModel() {
  if (c_pExtra->HasZones(m_view)) DrawZones();
  else DoRender(true, !IsShadedPicture());
}

void DLxHLRViewNode::Painting::DrawZones() {
  // Asked of the graphics context anew, because filters may by now lie over the target that the
  // painting began with.
  GRxDrawTarget& target = *m_graphics.GetDrawTarget();
  ForEachTile(target, TilesToDraw(target), [&] {
    // Put on and taken off for each tile, so that one tile's limits do not reach the next.
    const StackedFilter<OneTile> withinIt(m_graphics.GetDrawTargetStack());
    m_view.DrawClipBrokenShadedZones(&m_render, &m_graphics, m_attributes, m_isShaded, m_cannotShade, {}, {}, {},
                                     nullptr, {}, nullptr, DrawsWholeView);
    // The zones are drawn by now, so the first argument is false where DrawFromModel passes true;
    // the test is the one that decides its second argument there.
    if (!IsShadedPicture()) DoRender(false, true);
  });
}
