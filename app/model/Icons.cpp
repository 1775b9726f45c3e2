/*
 * Paints a square picture in software and supplies it to the marker styles under a resource
 * number. The tile is drawn first and the sign over it; with the depth test off, that order
 * decides what is on top.
 */
#include "app/model/Icons.h"

#include "host/graphics/images/GRxFont.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"

#include <algorithm>

namespace {

constexpr std::int32_t c_side = 4 * GRxMarkerStyle::c_size;  // pixels; sharp on a fine screen too

// The picture goes from -1 to 1. The round ends of a wide line make the corners.
void DrawTile(GRxDrawTarget& target, const GRxColor& color) {
  target.SetColor(color);
  target.SetLineStyle({GRxLineStyle::Solid, c_side / 2.0f});
  // The line is half the picture wide, which is 1 in these units. Along a square at 0.5 it
  // therefore reaches out to 1 and in to the centre, and leaves no hole.
  const OlGePoint3d middle[] = {{-0.5, -0.5, 0}, {0.5, -0.5, 0}, {0.5, 0.5, 0}, {-0.5, 0.5, 0}, {-0.5, -0.5, 0}};
  target.DrawLineStrip(middle);
}

void DrawSign(GRxDrawTarget& target, const WString& sign) {
  GRxTextStyleTemplate font{.height = 1, .weight = GRxTextStyleTemplate::c_bold};
  BBox ink;
  for (const GRxTextStyle::Letter& letter : GRxTextStyle(font).Set(sign)) {
    for (const OlGePoint2d& corner : {letter.At(letter.glyph->low), letter.At(letter.glyph->high)})
      ink.Extend(OlGePoint3d(corner.x, corner.y, 0));
  }
  // A sign without ink, such as a blank, leaves the plain tile.
  if (ink.IsEmpty()) return;
  constexpr double c_room = 1.4;
  // The ink was measured at height 1, so this scales its longer side to 1.4 of the picture's 2:
  // ink 2 wide gives 0.7. The 1.0 keeps a small sign such as a dot from being blown up.
  font.height = static_cast<float>(c_room / std::max({ink.max.x - ink.min.x, ink.max.y - ink.min.y, 1.0}));
  target.SetColor({1, 1, 1, 1});
  target.DrawText(OlGePoint3d() - ink.Center().asVector() * font.height, OlGeVector3d::kXAxis, OlGeVector3d::kYAxis,
                  sign, GRxTextStyle(font));
}

}  // namespace

void SupplyIcon(std::int32_t resourceId, const WString& sign, const GRxColor& color) {
  GRxDisplay display(CRect(0, 0, c_side, c_side));
  GRxSoftwareTarget target(&display, GRxSoftwareTarget::Smooth);
  // The tile's own colour at alpha 0, so that its smoothed edges do not blend towards another
  // colour.
  target.answers.background = {color.red, color.green, color.blue, 0};
  target.Clear(GRxBuffer::Color);
  target.EnableDepthTest(false);
  DrawTile(target, color);
  DrawSign(target, sign);

  GRxImage image;
  image.SetSize(c_side, c_side);
  std::ranges::copy(target.Picture().ToImage(), image.GetPixels());
  GRxMarkerStyle::Supply(resourceId, image);
}
