#pragma once

#include "host/graphics/software/GRxPainter.h"
#include "host/graphics/targets/GRxStateTarget.h"

class GRxDisplay;

// Draws pictures in memory. Triangles that let something shine through are held back until the picture is asked for,
// buffers are cleared, saved or restored, or an off-screen picture begins or ends.
class GRxSoftwareTarget : public GRxStateTarget {
 public:
  explicit GRxSoftwareTarget(GRxDisplay* display);  // of the display's size; not owned

  const GRxFrame& Picture();                          // of the screen, or the off-screen picture begun last
  GRxColor GetPixel(std::int32_t x, std::int32_t y);  // y down; no colour outside
  bool SaveImage(const WString& path, double dotsPerInch = 96.0);  // PNG or JPEG, by the extension

  void Clear(std::uint32_t buffers) override;
  void* Save(std::uint32_t buffers, const CRect& pixels) override;
  void Restore(void* saved, std::uint32_t buffers) override;
  GRxOffScreen* BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                               float quality) override;
  void EndOffScreen(GRxOffScreen* picture) override;

 protected:
  void Emit(const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) override {
    m_painter.Paint(Frame(), primitive, view, movement);
  }

 private:
  struct Saved {
    CRect pixels;
    std::vector<std::uint32_t> colors;  // empty: not saved
    std::vector<float> depths;
  };

  GRxFrame& Frame();

  GRxFrame m_frame;
  GRxPainter m_painter;
  std::vector<std::unique_ptr<Saved>> m_saved;
};
