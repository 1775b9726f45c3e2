#pragma once

#include "host/graphics/software/GRxBands.h"
#include "host/graphics/targets/GRxStateTarget.h"

class GRxDisplay;

// Draws pictures in memory, on all cores: what is drawn waits until there is much of it, the picture is asked for,
// buffers are cleared, saved or restored, or an off-screen picture begins or ends.
class GRxSoftwareTarget : public GRxStateTarget {
 public:
  // Smooth edges take four times the memory and about three times as long, with many lines up to six times. Off-screen
  // pictures never have them: their background may be a key colour, which must not mix with what is drawn.
  enum EEdges { Hard, Smooth };

  // Of the display's size; not owned. For print each of its pixels is several dots wide and high: what is measured in
  // pixels is as large as on the screen, and finer.
  explicit GRxSoftwareTarget(GRxDisplay* display, EEdges edges = Hard, std::int32_t dotsPerPixel = 1);

  void Finish() { m_bands.Finish(Frame()); }  // paints what waits

  // Of the screen, or the off-screen picture begun last; in dots, valid until more is drawn.
  const GRxFrame& Picture();
  GRxColor GetPixel(std::int32_t x, std::int32_t y);  // a dot of it, y down; no colour outside

  // PNG or JPEG, by the extension. In a PNG the background shows through as far as it does so itself.
  bool SaveImage(const WString& path, double dotsPerInch = 96.0);

  void SetCamera(const GRxCamera& camera) override;
  GRxOffScreen* BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                               float quality) override;
  void EndOffScreen(GRxOffScreen* picture) override;

 protected:
  bool PaintsOffScreen() const override { return true; }
  void Emit(const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) override;

 private:
  struct Saved {
    CRect pixels;                       // of the frame
    std::vector<std::uint32_t> colors;  // empty: not saved
    std::vector<float> depths;
    std::vector<std::int32_t> asides;
  };

  GRxFrame& Frame();
  void ClearBuffers(std::uint32_t buffers);
  void SaveBuffers(const GRxPrimitive& request);
  void RestoreBuffers(const GRxPrimitive& request);

  GRxFrame m_frame;
  GRxFrame m_averaged;        // with smooth edges: what the frame shows,
  bool m_isAveraged = false;  // unless it has changed since
  GRxBands m_bands;
  bool m_hasNewCamera = false;  // since something was drawn
  std::unordered_map<std::uintptr_t, Saved> m_saved;
  Saved m_restored;  // last: its memory serves the next frame, which mostly saves the same pixels again
};
