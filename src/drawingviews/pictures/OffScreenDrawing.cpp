/*
 * Draws part of a view into an off-screen picture, and draws finished pictures back as textured
 * rectangles. An OffScreenDrawing is open from its construction until Show, Take or the destructor
 * ends it, whichever comes first. Meanwhile the scene manager uses a font manager made for the
 * device at the bottom of the target's chain. DepthOfPictures and DrawImageQuad serve the way back
 * to the screen.
 */
#include "drawingviews/pictures/OffScreenDrawing.h"

#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/targets/DrawTargetScopes.h"
#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxTextStyle.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/view/TGxSceneManager.h"

#include <utility>

GRxDrawTarget& BottomOf(GRxDrawTarget& target) { return target.GetTarget() ? BottomOf(*target.GetTarget()) : target; }

// Fonts belong to the device that they were made for.
OffScreenDrawing::Fonts::Fonts(GRxDrawTarget& target) {
  GRxGraphicsFactory* factory = BottomOf(target).GetFactory();
  std::unique_ptr<GRxFontManager> fonts(factory ? factory->CreateFontManager() : nullptr);
  const GRxFontManager* inUse = TGxSceneManager::Get()->GetFontManager();
  for (std::int32_t i = 0; fonts && inUse && i < inUse->Size(); ++i) fonts->AddFont(inUse->At(i));
  // Pushed even when null, because the destructor pops in any case. Ownership is given up only
  // after the push, so the fonts are not lost if that throws.
  TGxSceneManager::Get()->PushFontManager(fonts.get());
  fonts.release();
}

OffScreenDrawing::Fonts::~Fonts() { delete TGxSceneManager::Get()->PopFontManager(); }

OffScreenDrawing::OffScreenDrawing(TGxGraphicsContext& view, const BBox& box, const CRect& pixels,
                                   const GRxColor& background, float quality)
    : m_view(view),
      m_fonts(std::in_place, *view.GetDrawTarget()),
      m_picture(view.BeginDrawShaded(box, pixels, background, quality)) {}

OffScreenDrawing::~OffScreenDrawing() {
  try {
    // After Show or Take this finds nothing to end and no picture; otherwise it ends the drawing
    // and drops the picture.
    Take();
  } catch (const std::bad_alloc&) {  // which nobody misses in a picture that is dropped
  }
}

void OffScreenDrawing::End(GRxOffScreen* shown) {
  // The fonts also mark the drawing as open, so a second call, as from the destructor after Take,
  // does nothing.
  if (!m_fonts) return;
  // Reset before the view is told, so that the drawing counts as ended even if the next call
  // throws.
  m_fonts.reset();
  m_view.EndDrawShaded(shown);  // gives the view its camera back
}

void OffScreenDrawing::Show() {
  End(m_picture.get());
  // The view has been given the picture to show, so it must not be deleted from here.
  m_picture.release();
}

std::unique_ptr<GRxOffScreen> OffScreenDrawing::Take() {
  // Null tells the view to show nothing. The picture goes to the caller, and a second Take returns
  // null.
  End(nullptr);
  return std::move(m_picture);
}

bool FillImage(GRxImage& image, GRxOffScreen& picture, const GRxColor& background) {
  if (!image.FillFromBitmap(picture.GetDC()->GetCurrentObject(CDC::c_bitmap), background.ToGdi())) return false;
  image.SetTolerance(c_leastAlphaShown);
  return true;
}

double DepthOfPictures(const GRxCamera& camera) {
  double nearZ, farZ;
  camera.GetDepthLimits(nearZ, farZ);
  // Midway between the depth limits, moved by the camera's z: limits of -10 and 30 with the camera
  // at 5 give 15.
  return (nearZ + farZ) / 2 + camera.GetPosition().z;
}

void DrawImageQuad(GRxDrawTarget& target, GRxImage& image, const BBox& box, double z, std::int32_t tiles) {
  const auto at = [z](double x, double y) { return GRxPoint3f(OlGePoint3d(x, y, z)); };
  // Runs round the rectangle from its lowest corner; texCoords follows the same order, so a change
  // to one needs the same change in the other.
  const GRxPoint3f corners[] = {at(box.min.x, box.min.y), at(box.max.x, box.min.y), at(box.max.x, box.max.y),
                                at(box.min.x, box.max.y)};
  const GRxVector3f normals[] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  const GRxTexCoord2 texCoords[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  // Colour and modelling matrix are not restored here, so a caller that needs them back pushes
  // them first, as DrawCachedImage does.
  target.SetColor(target.GetBackgroundColor());
  target.SetModelingMatrix(OlGeMatrix3d::kIdentity);
  ForEachTile(target, tiles, [&] {
    // Opened anew for each tile; the texture state is popped before the bracket closes.
    const ContextCodeBracket picture(target, GRxOpensCachedImage, GRxClosesCachedImage);
    const GRxPushedState state(&target, GRxState::Texture);
    target.EnableTexture(true, &image, false);
    target.DrawTriFan(corners, normals, {}, texCoords);
  });
}
