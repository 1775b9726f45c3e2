/*
 * Add() copies see-through triangles and brings them to the screen at once; Paint() draws them
 * later, when what may lie behind them is there. For that the frame is divided into bands of rows.
 * FillBands() lists for each band the pieces that touch it, and PaintBand() hands these to a
 * GRxLayers, farthest first, then nearest first again for the pixels in which that order failed. A
 * band is painted by one thread, with layers of its own.
 */
#include "host/graphics/software/GRxGlass.h"

#include "host/graphics/software/GRxThreads.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <utility>

namespace {

constexpr std::int32_t c_rowsOfBand = 16;  // few enough for a processor to keep all that it notes of them at hand

// From so much on several threads are worth their start. A triangle costs something of its own.
constexpr std::size_t c_manyWaiting = 50'000;
constexpr double c_manyPixels = 1e6, c_pixelsOfTriangle = 50;

}  // namespace

void GRxGlass::Add(const GRxRasterPaint& paint, const GRxProjection& projection, const GRxPrimitive& primitive) {
  // Numbers run on over the batches, so that what was drawn later has the higher one: after
  // batches of 10 and 5 triangles the next begins at 15.
  const std::size_t first = m_batches.empty() ? 0 : m_batches.back().firstTriangle + m_batches.back().Mesh().Count();
  Batch batch{paint, projection, primitive, {}, first};
  batch.paint.depthWrite = false;  // what lies behind may come later
  batch.primitive.Keep();
  projection.ProjectPoints(primitive, paint, batch.vertices);
  m_batches.push_back(std::move(batch));
}

void GRxGlass::Paint(GRxFrame& frame) {
  if (m_batches.empty()) return;
  // The batches must stay where they are until the end, as each Mesh() refers to members of its
  // batch.
  const std::vector<Batch> batches = std::exchange(m_batches, {});
  FillBands(frame, batches);
  double cost = 0;
  for (const Share& share : m_shares) cost += share.cost;
  // Below a million pixels one thread does it. Any share tells the number of bands, as each has a
  // list for every band, even if it is empty.
  const std::size_t threads = cost < c_manyPixels ? 1 : GRxThreadCount(), bands = m_shares.front().bands.size();
  m_layers.resize(std::max(m_layers.size(), threads));
  std::atomic<std::size_t> next = 0;
  GRxInParallel(threads, [&](std::size_t thread) {
    for (std::size_t i = next++; i < bands; i = next++) PaintBand(frame, m_layers[thread], batches, i);
  });
}

// Each thread finds the bands that a share of the triangles touches.
void GRxGlass::FillBands(const GRxFrame& frame, const std::vector<Batch>& batches) {
  const std::size_t triangles = batches.back().firstTriangle + batches.back().Mesh().Count();
  const std::size_t shares = triangles < c_manyWaiting ? 1 : GRxThreadCount();
  m_shares.resize(shares);
  GRxInParallel(shares, [&](std::size_t i) {
    // With 100,000 triangles and 8 shares, share 3 goes from 37,500 up to 50,000, where share 4
    // begins: none is left out or taken twice.
    FillBands(frame, batches, triangles * i / shares, triangles * (i + 1) / shares, m_shares[i]);
  });
}

void GRxGlass::FillBands(const GRxFrame& frame, const std::vector<Batch>& batches, std::size_t first, std::size_t end,
                         Share& share) {
  share.cost = 0;
  // Rounded up: 1080 rows make 68 bands, and the last has only 8 rows.
  share.bands.resize((frame.height + c_rowsOfBand - 1) / c_rowsOfBand);
  std::int32_t top = 0;
  for (Band& band : share.bands) {
    const std::int32_t bottom = std::min(top + c_rowsOfBand, frame.height);
    // Left and right are the wrong way round at first, so that the first piece sets both.
    band.pixels = CRect(frame.width, std::exchange(top, bottom), 0, bottom);
    band.pieces.clear();
  }

  // The last batch that begins at or before the first triangle. There is one, as the first batch
  // begins at 0.
  auto batch = std::ranges::upper_bound(batches, first, {}, &Batch::firstTriangle) - 1;
  for (; batch != batches.end() && batch->firstTriangle < end; ++batch) {
    const GRxMesh mesh = batch->Mesh();
    const GRxRasterPaint& paint = batch->paint;
    const CRect all =
        CRect(paint.left, paint.top, paint.right, paint.bottom).Intersect(CRect(0, 0, frame.width, frame.height));
    const std::size_t start = std::max(first, batch->firstTriangle) - batch->firstTriangle,
                      last = std::min(end - batch->firstTriangle, mesh.Count());
    for (std::size_t triangle = start; triangle < last; ++triangle) {
      auto number = static_cast<std::uint32_t>(2 * triangle);
      mesh.ForEachPiece(triangle, [&](const GRxRasterVertex& a, const GRxRasterVertex& b, const GRxRasterVertex& c) {
        // A piece off the screen is counted too, as GRxMesh::Paint() counts it. So number 7 is the
        // second piece of triangle 3.
        const Piece piece{0, static_cast<std::uint32_t>(batch - batches.begin()), number++};
        const CRect pixels = GRxMesh::PixelsOf(all, a, b, c);
        if (pixels.IsEmpty()) return;
        // A triangle fills at most half of its box: one of 100 x 40 pixels costs 50 + 2000.
        share.cost += c_pixelsOfTriangle + 0.5 * pixels.Width() * pixels.Height();
        const auto [nearest, farthest] = std::minmax({a.z, b.z, c.z});
        const float depth = paint.DepthAt(Splat(static_cast<float>((nearest + farthest) / 2)))[0];
        // The bottom is the row after the last: with top 10 and bottom 32 it is bands 0 and 1.
        for (std::int32_t i = pixels.top / c_rowsOfBand; i <= (pixels.bottom - 1) / c_rowsOfBand; ++i) {
          Band& band = share.bands[i];
          band.pixels.left = std::min(band.pixels.left, pixels.left);
          band.pixels.right = std::max(band.pixels.right, pixels.right);
          band.pieces.push_back({depth, piece.batch, piece.number});
        }
      });
    }
  }
}

void GRxGlass::PaintBand(GRxFrame& frame, GRxLayers& layers, const std::vector<Batch>& batches,
                         std::size_t band) const {
  CRect pixels = m_shares.front().bands[band].pixels;
  std::vector<Piece> pieces;
  for (const Share& share : m_shares) {
    const Band& part = share.bands[band];
    pixels.left = std::min(pixels.left, part.pixels.left);
    pixels.right = std::max(pixels.right, part.pixels.right);
    pieces.insert(pieces.end(), part.pieces.begin(), part.pieces.end());
  }
  if (pieces.empty()) return;
  // The shares were joined in the order of drawing, and a stable sort keeps that order among equal
  // depths.
  std::ranges::stable_sort(pieces, std::greater(), &Piece::depth);
  const auto paintAll = [&] {
    for (const Piece& piece : pieces) {
      const Batch& batch = batches[piece.batch];
      layers.SetTriangle(static_cast<std::uint32_t>(batch.firstTriangle + piece.number / 2));
      GRxRaster raster(frame, batch.paint, &layers);
      batch.Mesh().Paint(raster, piece.number / 2, piece.number % 2);
    }
  };
  layers.Begin(frame, pixels);
  paintAll();
  std::ranges::reverse(pieces);
  // Each turn does some rows of the band and needs all pieces again, now the nearest first.
  while (layers.BeginSecondRound()) {
    paintAll();
    layers.EndSecondRound();
  }
}
