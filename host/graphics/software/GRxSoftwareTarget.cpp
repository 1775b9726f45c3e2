#include "host/graphics/software/GRxSoftwareTarget.h"

#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/ImageFile.h"

#include <algorithm>

namespace {

std::uint32_t Packed(const GRxColor& color) { return color.ToGdi() | GRxPackColor(GRxFloat4{0, 0, 0, color.alpha}); }

// Copies a rectangle of a buffer out of a frame, or back into it.
template <class T, class Copy>
void EachRow(const CRect& pixels, const GRxFrame& frame, std::vector<T>& buffer, std::vector<T>& saved, Copy copy) {
  for (std::int32_t y = pixels.top; y < pixels.bottom; ++y) {
    copy(buffer.begin() + frame.At(pixels.left, y), saved.begin() + std::size_t(y - pixels.top) * pixels.Width());
  }
}

}  // namespace

GRxSoftwareTarget::GRxSoftwareTarget(GRxDisplay* display) : GRxStateTarget(display) {
  const CRect screen = GetViewport();
  m_frame = GRxFrame(std::max(screen.Width(), 0), std::max(screen.Height(), 0), Packed(answers.background));
}

GRxFrame& GRxSoftwareTarget::Frame() {
  GRxOffScreen* picture = CurrentOffScreen();
  return picture ? picture->frame : m_frame;
}

const GRxFrame& GRxSoftwareTarget::Picture() {
  m_painter.Finish(Frame());
  return Frame();
}

GRxColor GRxSoftwareTarget::GetPixel(std::int32_t x, std::int32_t y) {
  const GRxFrame& picture = Picture();
  if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return {};
  const GRxFloat4 color = GRxUnpackColor(picture.colors[picture.At(x, y)]);
  return {color[0], color[1], color[2], color[3]};
}

bool GRxSoftwareTarget::SaveImage(const WString& path, double dotsPerInch) {
  const GRxFrame& picture = Picture();
  return WriteImageFile(path, picture.width, picture.height, picture.ToImage().data(), dotsPerInch);
}

void GRxSoftwareTarget::Clear(std::uint32_t buffers) {
  GRxStateTarget::Clear(buffers);
  GRxFrame& frame = Frame();
  m_painter.Finish(frame);
  if (buffers & GRxBuffer::Color) std::ranges::fill(frame.colors, Packed(answers.background));
  if (buffers & GRxBuffer::Depth) std::ranges::fill(frame.depths, 1.0f);
}

void* GRxSoftwareTarget::Save(std::uint32_t buffers, const CRect& pixels) {
  GRxStateTarget::Save(buffers, pixels);
  GRxFrame& frame = Frame();
  m_painter.Finish(frame);
  auto saved = std::make_unique<Saved>();
  saved->pixels = pixels.Intersect(CRect(0, 0, frame.width, frame.height));
  const std::size_t size = std::size_t(saved->pixels.Width()) * saved->pixels.Height();
  const auto out = [&](auto buffer, auto to) { std::copy_n(buffer, saved->pixels.Width(), to); };
  if (buffers & GRxBuffer::Color) {
    saved->colors.resize(size);
    EachRow(saved->pixels, frame, frame.colors, saved->colors, out);
  }
  if (buffers & GRxBuffer::Depth) {
    saved->depths.resize(size);
    EachRow(saved->pixels, frame, frame.depths, saved->depths, out);
  }
  m_saved.push_back(std::move(saved));
  return m_saved.back().get();
}

void GRxSoftwareTarget::Restore(void* handle, std::uint32_t buffers) {
  GRxStateTarget::Restore(handle, buffers);
  const auto found = std::ranges::find(m_saved, handle, &std::unique_ptr<Saved>::get);
  if (found == m_saved.end()) return;
  const std::unique_ptr<Saved> saved = std::move(*found);
  m_saved.erase(found);
  GRxFrame& frame = Frame();
  m_painter.Finish(frame);
  const auto back = [&](auto buffer, auto from) { std::copy_n(from, saved->pixels.Width(), buffer); };
  if (buffers & GRxBuffer::Color && !saved->colors.empty())
    EachRow(saved->pixels, frame, frame.colors, saved->colors, back);
  if (buffers & GRxBuffer::Depth && !saved->depths.empty())
    EachRow(saved->pixels, frame, frame.depths, saved->depths, back);
}

GRxOffScreen* GRxSoftwareTarget::BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background,
                                                float quality) {
  m_painter.Finish(Frame());
  return GRxStateTarget::BeginOffScreen(box, pixels, background, quality);
}

void GRxSoftwareTarget::EndOffScreen(GRxOffScreen* picture) {
  m_painter.Finish(Frame());
  GRxStateTarget::EndOffScreen(picture);
}
