/*
 * Holds a picture as a frame of packed colors and turns it into a bitmap or an image file on
 * request. Both are made from the frame, so what somebody paints into the DC does not reach the
 * saved file.
 */
#include "host/graphics/targets/GRxOffScreen.h"

#include "host/graphics/values/GRxColor.h"
#include "host/graphics/values/GRxFloat4.h"
#include "host/platform/ImageFile.h"

GRxOffScreen::GRxOffScreen(const CRect& place, const GRxColor& background)
    : frame(place.Width(), place.Height(), background.ToGdi() | GRxPackColor(GRxFloat4{0, 0, 0, background.alpha})),
      m_rect(place) {}

CDC* GRxOffScreen::GetDC() {
  m_bitmap = HostBitmap(frame.width, frame.height, 32);
  for (std::int32_t y = 0; y < frame.height; ++y) {
    // Bitmap rows run the other way: of 10 rows, frame row 0 goes to row 9.
    std::uint8_t* to = m_bitmap.Pixel(0, frame.height - 1 - y);
    for (std::int32_t x = 0; x < frame.width; ++x, to += 4) {
      const std::uint32_t color = frame.colors[frame.At(x, y)];
      // The color 0x80112233 becomes the bytes 11, 22, 33, 80.
      to[0] = color >> 16 & 255;
      to[1] = color >> 8 & 255;
      to[2] = color & 255;
      to[3] = color >> 24;
    }
  }
  m_dc.SelectBitmap(&m_bitmap);
  return &m_dc;
}

bool GRxOffScreen::SaveBitmap(const WString& path) const {
  return WriteImageFile(path, frame.width, frame.height, frame.ToImage().data(), 96.0);
}
