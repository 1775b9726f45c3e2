// The picture that a drawing view keeps for when its model is not there, and pictures of it for others.

#include "drawingviews/pictures/ImageExport.h"
#include "drawingviews/pictures/OffScreenDrawing.h"
#include "drawingviews/pictures/ViewLighting.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "drawingviews/view/DLxHLRViewNodePainting.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/documents/FWxLightingStyle.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/FWxThumbnailUtil.h"
#include "host/framework/services/IFxDrawingViews.h"
#include "host/graphics/images/GRxImage.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/utility/UTxProfiler.h"

#include <algorithm>
#include <utility>

// Paints a drawing view beside the screen, keeps the result as its stored picture, shows that
// picture again and writes pictures to files. RenewImageCache and GenerateImageCache paint through
// PaintImage and copy the pixels into m_cachedImage; DrawCachedImage later lays them over the box
// that they were made for. The pixels, m_imageCacheBox and the ImageIsValid flag belong together
// and are set in one place, after the painting has succeeded. CreateShadedImage takes a separate
// way through PaintShaded, and its pixels go to a file instead of the stored picture.
static constexpr double c_inchesPerUnit = 1 / 2.54;

// An empty box has no usable corners to subtract, so it counts as having no extent.
static OlGeVector3d ExtentOf(const BBox& box) { return box.IsEmpty() ? OlGeVector3d() : box.max - box.min; }

bool DLxHLRViewNode::HasPlacedImage() const {
  return m_cachedImage.GetTarget() && m_cachedImage->HasImage() && !IsEmptyBBox(m_imageCacheBox);
}

bool DLxHLRViewNode::IsImageDue(TGxGraphicsContext* graphics) {
  // The graphics context may be null, as it is from RenewImageCache. A view with dead bodies is
  // not due, so the picture that it still has is not replaced by one painted without them.
  return (IsShaded(graphics) || IsRasterView()) && !IsLinePrintPass(graphics) && !IsCachedImageValid() &&
         !c_pExtra->HasDeadBodies(this);
}

bool DLxHLRViewNode::IsCachedImageValid() const {
  const TGxPersistentImage* image = m_cachedImage.GetTarget();
  // Pixels alone do not suffice: without a model box the picture counts as not valid, which makes
  // a new one due.
  if (!image || !image->HasImage() || IsEmptyBBox(m_persistentShadedModelBBox)) return false;
  return image->IsValid() || IsViewFlagOn(ImageIsValid);
}

// --- Making it -------------------------------------------------------------------------------------------------------

CRect DLxHLRViewNode::CalculateRectUsingPreferCachedImageResolution(const BBox& box) {
  constexpr std::int32_t c_longestSide = 4096;
  // A unit is taken as a centimetre. Ten units at 300 dots per inch come to 10 * 300 / 2.54, about
  // 1181 pixels.
  const OlGeVector3d extent = ExtentOf(box) * (c_pExtra->GetPreferCachedImageResolution(this) * c_inchesPerUnit);
  CRect pixels(0, 0, extent.x, extent.y);
  // Both sides shrink by the same factor, which keeps the proportions: 8192 by 2048 has an excess
  // of 2 and becomes 4096 by 1024.
  if (const std::int32_t longer = std::max(pixels.right, pixels.bottom); longer > c_longestSide) {
    const float excess = static_cast<float>(longer) / c_longestSide;
    pixels = {0, 0, static_cast<float>(pixels.right) / excess, static_cast<float>(pixels.bottom) / excess};
  }
  // A very thin or empty box can come down to 0 pixels; at least one each way keeps the picture
  // from having no size.
  return {0, 0, std::max(pixels.right, 1), std::max(pixels.bottom, 1)};
}

// Whoever is realizing the view wants no part in its picture.
std::unique_ptr<GRxOffScreen> DLxHLRViewNode::PaintImage(TGxRenderContext* context, TGxPrimAttrCtx* attributes,
                                                         const BBox& box) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return nullptr;
  const CurrentRealization none(nullptr);
  // A null pointer for a view that is not a raster view means that no flag is set. The setter has
  // a name so that it lasts until MakePicture has returned.
  const GCFlagSetter raster(IsRasterView() ? graphics : nullptr, IsShaded(graphics)
                                                                     ? TGxGraphicsContext::MakesShadedImage
                                                                     : TGxGraphicsContext::MakesUnshadedImage);
  return NewPainting(*context, attributes)->MakePicture(box);
}

void DLxHLRViewNode::GenerateImageCache(TGxRenderContext* context, TGxPrimAttrCtx* attributes, const BBox& box) {
  static bool s_wasTimed = false;
  const UTxLog::CTimeCapturer timing("DLxHLRViewNode::GenerateImageCache", s_wasTimed, !s_wasTimed);
  // Read before the painting, because asking for a blank image further down can change the answer.
  const bool hadPixels = m_cachedImage.GetTarget() && m_cachedImage->HasImage();
  // Taken back first, so that a painting that fails leaves the picture marked as out of date.
  if (m_cachedImage.GetTarget()) m_cachedImage->SetValid(false);

  if (const std::unique_ptr<GRxOffScreen> picture = PaintImage(context, attributes, box)) {
    if (!m_cachedImage.HasTarget()) m_cachedImage.Reset(RSe::New<TGxPersistentImage>(this));
    GRxImage* image = m_cachedImage->GetNewBlankImage();
    if (image && FillImage(*image, *picture, GetBackgroundColor()) && m_cachedImage->SetValid(true)) {
      // Written only when the new pixels are in. After a failure it therefore still describes the
      // former picture, which the code below brings back.
      m_imageCacheBox = box;
      return SetViewFlag(ImageIsValid);
    }
  }

  // The former picture is better than none.
  if (!hadPixels || !m_cachedImage.GetTarget() || m_imageCacheBox.IsEmpty()) return;
  GRxImage* image = m_cachedImage->GetNewBlankImage();
  m_cachedImage->SetHasImage(true);
  m_cachedImage->FillImageFromCache(image);
}

namespace {

// Nobody's window. Bodies set a line style, which the hidden-line pass replaces, only under a pattern for it.
struct NoWindow {
  NoWindow() {
    style.SetHiddenLinePattern(0xF0F0);
    graphics.SetVisualStyle(&style);
  }

  // The order matters: the graphics context points to the style and the render context to the
  // graphics context. Members are destroyed in reverse, so whatever is pointed to outlives its
  // user.
  TGxVisualStyle style;
  TGxGraphicsContext graphics;
  TGxRenderContext context{&graphics};
};

}  // namespace

// The box is stored for every view, so it is worked out here and not left to who looks. Without one a picture is due.
void DLxHLRViewNode::RenewImageCache() {
  // Asked before the box is fetched, since an empty stored box is itself a reason for a picture,
  // and fetching it may fill it.
  const bool isDue = !(IsRetaining() && UseRetainedRenderForImageCache()) && IsImageDue(nullptr);
  const BBox box = GetPersistentShadedModelBBox();
  if (!isDue) return;
  NoWindow none;
  // A fresh target knows nothing of where the view stands, so it is given the view's matrix before
  // painting.
  none.graphics.GetDrawTarget()->SetModelingMatrix(Matrix(nullptr));
  GenerateImageCache(&none.context, none.graphics.GetPrimAttrCtx(), box);
}

void DLxHLRViewNode::GenerateImageCache(TGxRenderContext* context, GRxImage& image, const OlGeMatrix3d& transform,
                                        const BBox& box) {
  if (!context || !context->GraphicsContext()) return;
  if (IsRetaining()) UpdateImageFromRetainedNode(*context, transform, box);
  // Stored pixels are taken even if they are no longer valid. Only if there are none, or they
  // cannot be copied, is the view painted anew, and that painting goes to the caller without being
  // stored.
  if (m_cachedImage.GetTarget() && m_cachedImage->HasImage() && m_cachedImage->FillImageFromCache(&image)) return;
  if (const auto picture = PaintImage(context, context->GraphicsContext()->GetPrimAttrCtx(), box))
    FillImage(image, *picture, GetBackgroundColor());
}

// --- Showing it ------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::DrawCachedImage(TGxRenderContext* context) {
  if (!IsViewFlagOn(HasLegacyBounds)) ComputeModelBoundsForLegacyDrawing(context);
  GRxImage* image = m_cachedImage.GetTarget() ? m_cachedImage->GetImage() : nullptr;
  if (!image) return;
  image->SetTextureMode(GRxImage::Replace);

  constexpr std::uint32_t c_stateOfPictures = 0xa000;
  TGxGraphicsContext& graphics = *context->GraphicsContext();
  GRxDrawTarget& target = *graphics.GetDrawTarget();
  const GRxPushedState state(&target, GRxState::DepthRange | GRxState::Color | GRxState::ModelingMatrix,
                             c_stateOfPictures);
  target.SetDepthRange(c_nearestOfBodies, 1);
  // The box of the picture comes before that of the model: a picture made for a box 10 wide is
  // still drawn 10 wide after the model has grown to 12, and so is not stretched.
  const BBox box = (HasPlacedImage() ? m_imageCacheBox : GetPersistentShadedModelBBox()).TransformedBy(Matrix(nullptr));
  DrawImageQuad(target, *image, box.IsEmpty() ? BBox({}, {}) : box, DepthOfPictures(graphics.GetCamera()),
                TilesToDraw(target));
}

// --- Into a file -----------------------------------------------------------------------------------------------------

bool DLxHLRViewNode::CreateShadedImage(GRxColor background, std::int32_t resolution, const WString& path,
                                       BBox& modelBox, WString& message) {
  constexpr auto c_noPicture = u"Requested size is too large!";
  // The comma stores the message and then yields false, so a failure is reported and returned in
  // one step.
  const auto fail = [&](const WString& why) { return message = why, false; };
  // The format is tested before anything of the view is changed.
  if (MimeTypeOf(path).empty()) return fail(u"Not supported file format");
  PrepareEnvironmentTexture();
  SynchronizeCameraSettings(false, true);
  // The boxes are emptied first so that the bounds asked for next are gathered anew.
  ClearSceneBoxes();
  const BBox bodies = GetRenderSceneBounds(true);
  if (IsEmptyBBox(bodies)) return fail(c_noPicture);
  m_persistentShadedModelBBox = bodies;

  constexpr double c_longestSide = 2000;
  const BBox box = PadBoundingBox(bodies).TransformedBy(Matrix(nullptr));
  const OlGeVector3d extent = ExtentOf(box);
  const double longer = std::max(extent.x, extent.y), asked = resolution * c_inchesPerUnit;
  // A longer side of 20 at 300 dots per inch asks for 118.1 dots per unit, or 2362 pixels, so it
  // is held to 2000 / 20 = 100. The file is then told 100 * 2.54 = 254 dots per inch. A side of 0
  // takes the other branch and is not divided by.
  const double dotsPerUnit = longer * asked > c_longestSide ? c_longestSide / longer : asked;

  const std::unique_ptr<GRxOffScreen> picture =
      PaintShaded(box, {0, 0, extent.x * dotsPerUnit, extent.y * dotsPerUnit}, background);
  if (!picture) return fail(c_noPicture);
  // Owns the image that is asked of it next, so it has to live until the export is done.
  const std::unique_ptr<TGxPersistentImage> holder(RSe::New<TGxPersistentImage>(RSe::Unsaved(this)));
  GRxImage* image = holder->GetNewBlankImage();
  if (!image) return fail(u"Can't create GRxImage!");
  if (!FillImage(*image, *picture, background)) return fail(u"Invalid Image!");

  const WString failure = ExportImage(*image, path, dotsPerUnit / c_inchesPerUnit);
  // Handed out even if the export failed, and without the padding that the picture has.
  modelBox = bodies;
  return failure.empty() || fail(failure);
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::PaintShaded(const BBox& box, const CRect& pixels,
                                                          const GRxColor& background) {
  NoWindow none;
  TGxGraphicsContext& graphics = none.graphics;
  // Declared after the window that it draws with, so it is destroyed before it.
  OffScreenDrawing drawing(graphics, box, pixels, background);
  if (!drawing.Picture()) return nullptr;

  GRxDrawTarget& target = *graphics.GetDrawTarget();
  SetupLightsForShadedImage(SVxDocUtil::DocumentOf(this), &target);
  {
    // The inner block ends this before the picture is taken.
    const GRxPushedState state(&target, GRxState::ModelingMatrix);
    target.SetModelingMatrix(Matrix(nullptr));
    graphics.SetRenderStyle(TGxRenderStyle::Shaded, true);
    if (c_pExtra->HasZones(*this)) {
      DrawClipBrokenShadedZones(&none.context, &graphics, graphics.GetPrimAttrCtx(), true, true, {}, {}, {}, nullptr,
                                {}, nullptr, DrawsWholeView);
    } else {
      DoRender(&none.context, graphics.GetPrimAttrCtx(), true, {}, false, {}, {}, true, false, -1);
    }
  }
  return drawing.Take();
}

// --- Its lights ------------------------------------------------------------------------------------------------------

FWxLightingStyle* DLxHLRViewNode::GetModelLightingStyle(FWxSceneDoc* model) const {
  return FWxLightingStyle::DefaultOf(model);
}

bool DLxHLRViewNode::SetupLightsFromModel(TGxGraphicsContext* graphics, GRxDrawTarget* target) {
  auto* drawings = RSe::StaticService<IFxDrawUtil>();
  FWxSceneDoc* model = drawings ? drawings->GetDocument(Logical()) : nullptr;
  if (model) FWxThumbnailUtil::SetupLightsForOfflineRendering(graphics, target, model);
  return model;
}
