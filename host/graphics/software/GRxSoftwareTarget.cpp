/*
 * Collects what is drawn in bands and paints it once the pixels are needed. Drawing arrives
 * through Emit, which hands shapes to the bands and carries out clears, saves and restores itself.
 * They work on the current frame, the off-screen picture's or else the target's own, so what waits
 * is finished before another frame becomes current or the pixels are read. With smooth edges the
 * own frame is averaged into a second one, which stays valid until Emit next draws, clears, saves
 * or restores.
 */
#include "host/graphics/software/GRxSoftwareTarget.h"

#include "host/graphics/software/GRxThreads.h"
#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/ImageFile.h"
#include "host/utility/LargePages.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

// The colour handed to GRxPackColor is black, so it contributes nothing but the alpha.
std::uint32_t PackedPixel(const GRxColor& color) {
  return color.ToGdi() | GRxPackColor(GRxFloat4{0, 0, 0, color.alpha});
}

// Colours are mixed with the background's as far as that is not covered. Whoever lays the picture over another one
// mixes them with that, by their opacity.
void TakeOut(const GRxColor& background, std::span<std::uint8_t> image) {
  if (background.alpha >= 1) return;
  const GRxFloat4 behind = GRxUnpackColor(PackedPixel(background));
  for (std::size_t i = 0; i < image.size(); i += 4) {
    std::uint32_t pixel;
    std::memcpy(&pixel, &image[i], 4);
    GRxFloat4 color = GRxUnpackColor(pixel);
    const float opacity = color[3];
    // Without opacity there is nothing to divide by, and at full opacity no background is mixed
    // in.
    if (opacity == 0 || opacity == 1) continue;
    // Solves mixed = own * opacity + behind * (1 - opacity) for own: 0.75 over a white background
    // at opacity 0.25 gives (0.75 - 0.75) / 0.25 = 0, so black was drawn.
    color = (color - behind * (1 - opacity)) / opacity;
    color[3] = opacity;
    pixel = GRxPackColor(color);
    std::memcpy(&image[i], &pixel, 4);
  }
}

}  // namespace

GRxSoftwareTarget::GRxSoftwareTarget(GRxDisplay* display, EEdges edges, std::int32_t dotsPerPixel)
    : GRxStateTarget(display) {
  // Samples count along one side: 3 dots per pixel with smooth edges make 6, thus 36 samples to a
  // pixel of the display. Zero or fewer dots count as 1.
  const std::int32_t smoothing = edges == Smooth ? 2 : 1, samples = std::max(dotsPerPixel, 1) * smoothing;
  const CRect screen = GetViewport();
  m_frame = GRxFrame(std::max(screen.Width(), 0) * samples, std::max(screen.Height(), 0) * samples,
                     PackedPixel(answers.background));
  m_frame.samples = samples;
  m_frame.smoothing = smoothing;
}

// Its answer changes when an off-screen picture begins or ends, so Finish has to run before that,
// or what waits would land in the wrong frame.
GRxFrame& GRxSoftwareTarget::Frame() {
  GRxOffScreen* picture = CurrentOffScreen();
  return picture ? picture->frame : m_frame;
}

const GRxFrame& GRxSoftwareTarget::Picture() {
  Finish();
  if (Frame().smoothing == 1) return Frame();
  // Asking again without drawing in between costs nothing: Emit resets the flag.
  if (std::exchange(m_isAveraged, true)) return m_averaged;
  if (m_averaged.colors.empty()) m_averaged = m_frame.ForAverage();
  constexpr std::size_t c_manySamples = 2'000'000;
  const std::int32_t rows = m_averaged.height;
  const std::size_t parts = m_frame.colors.size() < c_manySamples ? 1 : GRxThreadCount();
  GRxInParallel(parts, [&](std::size_t part) {
    // The end of one part is the start of the next, so each row is averaged exactly once: 10 rows
    // in 4 parts split at 0, 2, 5, 7 and 10.
    const auto rowOf = [&](std::size_t number) { return static_cast<std::int32_t>(rows * number / parts); };
    m_frame.AverageInto(m_averaged, rowOf(part), rowOf(part + 1));
  });
  return m_averaged;
}

GRxColor GRxSoftwareTarget::GetPixel(std::int32_t x, std::int32_t y) {
  const GRxFrame& picture = Picture();
  if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return {};
  const GRxFloat4 color = GRxUnpackColor(picture.colors[picture.At(x, y)]);
  return {color[0], color[1], color[2], color[3]};
}

bool GRxSoftwareTarget::SaveImage(const WString& path, double dotsPerInch) {
  const GRxFrame& picture = Picture();
  std::vector<std::uint8_t> image = picture.ToImage();
  // Works on the copy, so the frame keeps its mixed colours and can be drawn on further.
  if (ImageFormatOf(path) == EImageFormat::Png && !CurrentOffScreen()) TakeOut(answers.background, image);
  return WriteImageFile(path, picture.width, picture.height, image.data(), dotsPerInch);
}

void GRxSoftwareTarget::Emit(const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) {
  // Forgetting a saving changes no pixel, so this leaves before the average is invalidated or
  // anything is painted.
  if (primitive.kind == GRxPrimitive::Restore && primitive.buffers == 0) {  // which destructors ask for
    m_saved.erase(primitive.saving);
    return;
  }
  m_isAveraged = false;
  // Only the first request after SetCamera gets here with the flag set; what waits from the
  // earlier camera is painted before that request is handled.
  if (std::exchange(m_hasNewCamera, false)) m_bands.PaintWaiting(Frame());
  switch (primitive.kind) {
    case GRxPrimitive::Clear:
      return ClearBuffers(primitive.buffers);
    case GRxPrimitive::Save:
      return SaveBuffers(primitive);
    case GRxPrimitive::Restore:
      return RestoreBuffers(primitive);
    default:
      return m_bands.Paint(Frame(), primitive, view, movement);
  }
}

void GRxSoftwareTarget::ClearBuffers(std::uint32_t buffers) {
  // What waits was drawn before the clearing; painted later, it would reappear on the cleared
  // frame.
  Finish();
  if (buffers & GRxBuffer::Color) std::ranges::fill(Frame().colors, PackedPixel(answers.background));
  if (buffers & GRxBuffer::Depth) std::ranges::fill(Frame().depths, 0.0f);
}

void GRxSoftwareTarget::SaveBuffers(const GRxPrimitive& request) {
  Finish();
  const GRxFrame& frame = Frame();
  // Takes over the vectors of the last restored saving. Clearing them keeps their capacity, and a
  // buffer that is not requested stays empty, which RestoreBuffers reads as not saved.
  Saved saved = std::exchange(m_restored, {});
  saved.pixels = frame.SamplesOf(request.place);
  const CRect& pixels = saved.pixels;
  const auto save = [&](std::uint32_t buffer, const auto& from, auto& to) {
    to.clear();
    if (!(request.buffers & buffer)) return;
    ReserveInLargePages(to, std::size_t(pixels.Width()) * pixels.Height());
    // The rows are packed without gaps, so restoring advances by the width of the saved rectangle,
    // not by that of the frame.
    for (std::int32_t y = pixels.top; y < pixels.bottom; ++y)
      to.insert(to.end(), from.begin() + frame.At(pixels.left, y), from.begin() + frame.At(pixels.right, y));
  };
  save(GRxBuffer::Color, frame.colors, saved.colors);
  save(GRxBuffer::Depth, frame.depths, saved.depths);
  save(GRxBuffer::Depth, frame.asides, saved.asides);
  m_saved[request.saving] = std::move(saved);
}

void GRxSoftwareTarget::RestoreBuffers(const GRxPrimitive& request) {
  // Takes the entry out of the map: a saving can be restored once, and is gone even if it does not
  // fit the frame below. An unknown one changes nothing.
  const auto found = m_saved.extract(request.saving);
  if (!found) return;
  Finish();
  GRxFrame& frame = Frame();
  Saved& saved = found.mapped();
  const CRect& pixels = saved.pixels;
  if (pixels.right > frame.width || pixels.bottom > frame.height) return;  // of another picture
  const auto restore = [&](std::uint32_t buffer, const auto& from, auto& to) {
    if (!(request.buffers & buffer) || from.empty()) return;
    auto row = from.begin();
    for (std::int32_t y = pixels.top; y < pixels.bottom; ++y, row += pixels.Width())
      std::copy_n(row, pixels.Width(), to.begin() + frame.At(pixels.left, y));
  };
  restore(GRxBuffer::Color, saved.colors, frame.colors);
  restore(GRxBuffer::Depth, saved.depths, frame.depths);
  restore(GRxBuffer::Depth, saved.asides, frame.asides);
  m_restored = std::move(saved);
}

// It begins a frame. Where nobody asks for the pictures, what waits of the last one would keep what has gone since.
// Destructors call it, and painting takes memory: so only what is drawn next has that painted.
void GRxSoftwareTarget::SetCamera(const GRxCamera& camera) {
  m_hasNewCamera = true;
  GRxStateTarget::SetCamera(camera);
}

GRxOffScreen* GRxSoftwareTarget::BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                                                float quality) {
  // What waits belongs to the frame that is current until now.
  Finish();
  return GRxStateTarget::BeginOffScreen(box, pixels, background, quality);
}

void GRxSoftwareTarget::EndOffScreen(GRxOffScreen* picture) {
  try {
    // Must come while the picture is still current, since Finish paints into Frame(). If it
    // throws, the base class still ends the picture, so that later drawing does not go on into it.
    Finish();
  } catch (...) {
    GRxStateTarget::EndOffScreen(nullptr);  // whoever holds the picture deletes it
    throw;
  }
  GRxStateTarget::EndOffScreen(picture);
}
