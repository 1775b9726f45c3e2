#include "host/graphics/software/GRxGlass.h"

#include "host/graphics/software/GRxCoverage.h"
#include "host/graphics/software/GRxThreads.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <utility>

namespace {

constexpr std::int32_t c_rowsOfBand = 16;  // few enough for a processor to keep all that it notes of them at hand

// From so many pixels on several threads are worth their start. A triangle costs something of its own.
constexpr double c_manyPixels = 1e6, c_pixelsOfTriangle = 50;

}  // namespace

void GRxGlass::Add(const GRxRasterPaint& paint, std::vector<GRxRasterVertex> vertices,
                   std::vector<std::uint32_t> corners) {
  const std::uint32_t first =
      m_batches.empty() ? 0 : m_batches.back().firstTriangle + std::uint32_t(m_batches.back().corners.size() / 3);
  m_batches.push_back({paint, std::move(vertices), std::move(corners), first});
  m_batches.back().paint.depthWrite = false;  // what lies behind may come later
}

void GRxGlass::Paint(GRxFrame& frame) {
  if (m_batches.empty()) return;
  const std::vector<Batch> batches = std::exchange(m_batches, {});
  const std::size_t threads = FillBands(frame, batches) < c_manyPixels ? 1 : GRxThreadCount();
  m_layers.resize(std::max(m_layers.size(), threads));
  std::atomic<std::size_t> next = 0;
  GRxInParallel(threads, [&](std::size_t thread) {
    for (std::size_t i = next++; i < m_bands.size(); i = next++)
      PaintBand(frame, m_layers[thread], batches, m_bands[i]);
  });
}

double GRxGlass::FillBands(const GRxFrame& frame, const std::vector<Batch>& batches) {
  m_bands.resize((frame.height + c_rowsOfBand - 1) / c_rowsOfBand);
  std::int32_t top = 0;
  for (Band& band : m_bands) {
    const std::int32_t bottom = std::min(top + c_rowsOfBand, frame.height);
    band.pixels = CRect(frame.width, std::exchange(top, bottom), 0, bottom);
    band.triangles.clear();
  }

  double covered = 0;
  for (std::uint32_t batch = 0; batch < batches.size(); ++batch) {
    const auto& [paint, vertices, corners, first] = batches[batch];
    const CRect most =
        CRect(paint.left, paint.top, paint.right, paint.bottom).Intersect(CRect(0, 0, frame.width, frame.height));
    for (std::uint32_t corner = 0; corner < corners.size(); corner += 3) {
      const GRxRasterVertex &a = vertices[corners[corner]], &b = vertices[corners[corner + 1]],
                            &c = vertices[corners[corner + 2]];
      constexpr double c_margin = 1.0 / 128;  // the rasteriser moves corners a little
      const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
      const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
      const std::int32_t left = FirstPixel(minX - c_margin, most.left, most.right),
                         right = FirstPixel(maxX + c_margin, most.left, most.right),
                         upper = FirstPixel(minY - c_margin, most.top, most.bottom),
                         lower = FirstPixel(maxY + c_margin, most.top, most.bottom);
      if (left >= right || upper >= lower) continue;
      covered += c_pixelsOfTriangle + 0.5 * (right - left) * (lower - upper);
      const auto [nearest, farthest] = std::minmax({a.z, b.z, c.z});
      const float depth = paint.DepthAt(Splat(static_cast<float>((nearest + farthest) / 2)))[0];
      for (std::int32_t i = upper / c_rowsOfBand; i <= (lower - 1) / c_rowsOfBand; ++i) {
        Band& band = m_bands[i];
        band.pixels.left = std::min(band.pixels.left, left);
        band.pixels.right = std::max(band.pixels.right, right);
        band.triangles.push_back({depth, batch, corner});
      }
    }
  }
  return covered;
}

void GRxGlass::PaintBand(GRxFrame& frame, GRxLayers& layers, const std::vector<Batch>& batches, Band& band) {
  if (band.triangles.empty()) return;
  std::ranges::stable_sort(band.triangles, std::greater(), &Triangle::depth);
  const auto paintAll = [&] {
    for (const Triangle& triangle : band.triangles) {
      const Batch& batch = batches[triangle.batch];
      const auto at = [&](int i) -> const GRxRasterVertex& {
        return batch.vertices[batch.corners[triangle.corner + i]];
      };
      layers.SetTriangle(batch.firstTriangle + triangle.corner / 3);
      GRxRaster(frame, batch.paint, &layers).Triangle(at(0), at(1), at(2));
    }
  };
  layers.Begin(frame, band.pixels);
  paintAll();
  std::ranges::reverse(band.triangles);
  while (layers.BeginSecondRound()) {
    paintAll();
    layers.EndSecondRound();
  }
}
