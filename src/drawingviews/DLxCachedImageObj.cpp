/*
 * Renders a scene node into an off-screen picture, or loads an image file instead, and later draws
 * that picture as a flat rectangle over the node's bounding box. GenerateImageCache has to succeed
 * before DrawCachedImage shows anything. Both pad the box in the same way, so the picture covers
 * the same region when it is made and when it is drawn. The persistent image is created on first
 * need and lives until it is invalidated.
 */
#include "drawingviews/DLxCachedImageObj.h"

#include "drawingviews/pictures/OffScreenDrawing.h"
#include "drawingviews/pictures/ViewLighting.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Registry.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/graphics/images/GRxImage.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/utility/UTxProfiler.h"
#include "host/utility/UTxUtil.h"

#include <cmath>
#include <utility>

RSE_REGISTER_TRANSIENT(DLxCachedImageObj, RSeIDed)

bool DLxCachedImageObj::HasCachedImage() const { return m_image.GetTarget() && m_image->GetImage(); }

TGxPersistentImage& DLxCachedImageObj::CreateCachedImage() {
  if (!m_image.HasTarget()) m_image = RSe::New<TGxPersistentImage>(RSe::TransientSegment(1));
  return *m_image.GetTarget();
}

// The reference is emptied before the image is deleted, so this object never keeps one to a
// deleted image. Calling it without an image does nothing.
void DLxCachedImageObj::InvalidateCachedImage() { delete std::exchange(m_image, {}).GetTarget(); }

GRxColor DLxCachedImageObj::GetBackgroundColor() {
  // The sheet's colour is asked for once and then kept, so a later change of colour scheme does
  // not alter the background of this object.
  if (!m_backgroundColor) m_backgroundColor = CurrentScheme().Get2DSheetColor();
  return *m_backgroundColor;
}

BBox DLxCachedImageObj::PadBoundingBox() const {
  if (m_bbox.IsEmpty()) return m_bbox;
  const double depth = m_bbox.max.z - m_bbox.min.z;
  // Gives flat drawings some depth: a box of depth 0 gets 0.05 on either side, one of depth 4 gets
  // 0.2.
  const OlGeVector3d pad(0, 0, 0.05 * (depth > 0 ? depth : 1));
  return {m_bbox.min - pad, m_bbox.max + pad};
}

// A hundred dots per inch, but at least about 256 by 256 pixels and at most 2048 by 2048 of them.
CRect DLxCachedImageObj::CalculateRectUsingPreferCachedImageResolution(const BBox& box) {
  constexpr double c_dotsPerUnit = 100 / 2.54, c_largestArea = 2705.99716864, c_fewestPixels = 256 * 256;
  const OlGeVector3d extent = box.IsEmpty() ? OlGeVector3d() : box.max - box.min;
  const double area = extent.x * extent.y;
  // Both sides shrink by the same factor, which keeps the proportions: a box of 100 by 100 is
  // scaled by about 0.52 and comes to about 2048 pixels a side.
  const double scale = c_dotsPerUnit * (area > c_largestArea ? std::sqrt(c_largestArea / area) : 1);
  double width = std::trunc(extent.x * scale), height = std::trunc(extent.y * scale);
  // Keeps the division below from meeting a zero. An empty box becomes 1 by 1 here and then grows
  // to 256 by 256.
  if (width == 0 || height == 0) ++width, ++height;
  // A box of 2 by 1 gives 78 by 39 pixels; the growth of about 4.64 makes that about 362 by 181.
  const double growth = width * height < c_fewestPixels ? std::sqrt(c_fewestPixels / (width * height)) : 1;
  return {0, 0, width * growth, height * growth};
}

bool DLxCachedImageObj::GenerateImageCache(TGxRenderContext* context) {
  static bool s_wasTimed = false;
  const UTxLog::CTimeCapturer timing("DLxCachedImageObj::GenerateImageCache", s_wasTimed, !s_wasTimed);
  // Marked invalid first, so that a failure further on does not leave the old picture passing for
  // a current one.
  if (m_image.GetTarget()) m_image->SetValid(false);
  return context && context->GraphicsContext() && OnRender(*context) && m_image->SetValid(true);
}

void DLxCachedImageObj::GenerateImageCache(TGxRenderContext& context, DLxHLRViewNode& view,
                                           const OlGeMatrix3d& transform, const BBox& box) {
  if (GRxImage* image = CreateCachedImage().GetImage()) view.GenerateImageCache(&context, *image, transform, box);
}

bool DLxCachedImageObj::OnRender(TGxRenderContext& context) {
  TGxGraphicsContext& graphics = *context.GraphicsContext();
  // These scopes end in reverse order: the off-screen drawing is over before the state is
  // restored, and the state is restored before the frame closes.
  const GCOpenFrame frame(graphics);
  const GRxPushedState state(graphics.GetDrawTarget(), OffScreenDrawing::c_changedState);
  const BBox box = PadBoundingBox();
  OffScreenDrawing drawing(graphics, box, CalculateRectUsingPreferCachedImageResolution(box), GetBackgroundColor());
  if (!drawing.Picture()) return false;

  EnableEnvironmentMap(graphics, SVxDocUtil::GetActiveEditingDocument());
  if (m_pImageFile) InvalidateCachedImage();
  else if (m_node.GetTarget()) m_node->Render(&context);
  // Ends the drawing before the bitmap is read and takes ownership of it; the copy in the
  // persistent image is what lasts.
  const std::unique_ptr<GRxOffScreen> picture = drawing.Take();
  if (UTxUtil::EnvVarExistsAndIsNonzeroInteger("_TES_CACHED_BITMAP")) picture->SaveBitmap(u"c:\\temp\\offscreen.bmp");

  GRxImage* image = CreateCachedImage().GetNewBlankImage();
  if (!image) return false;
  // Needed for an image from a file; FillImage sets the same tolerance itself.
  image->SetTolerance(c_leastAlphaShown);
  return m_pImageFile ? image->LoadFile(m_pImageFile) : FillImage(*image, *picture, GetBackgroundColor());
}

void DLxCachedImageObj::DrawCachedImage(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  BBox box = PadBoundingBox();
  if (!graphics || !HasCachedImage() || box.IsEmpty()) return;
  GRxImage& image = *m_image->GetImage();
  image.SetTextureMode(GRxImage::Replace);
  image.SetFlags(true, false);

  GRxDrawTarget& target = *graphics->GetDrawTarget();
  const GRxPushedState state(&target, GRxState::DepthRange | GRxState::Color | GRxState::ModelingMatrix);
  // The size of one device pixel in world units, at the depth where the picture is drawn.
  const double z = DepthOfPictures(graphics->GetCamera()), pixel = target.DeviceToWorld(1.0, z);
  // With a pixel of 0.5, a box of 0.2 by 3 grows by 0.25 on each side to 0.7 by 3.5, so that even
  // a thin line covers a pixel.
  if (pixel > box.max.x - box.min.x || pixel > box.max.y - box.min.y) {  // it would fall between the pixels
    const OlGeVector3d half(pixel / 2, pixel / 2, 0);
    box = {box.min - half, box.max + half};
  }
  DrawImageQuad(target, image, box, z, TilesToDraw(target));
}
