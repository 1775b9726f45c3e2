#pragma once

#include "host/graphics/software/GRxCoverage.h"
#include "host/graphics/software/GRxProjection.h"

#include <algorithm>
#include <span>

// The triangles of a primitive on the screen. All that it is made of must outlive it.
class GRxMesh {
 public:
  GRxMesh(const GRxPrimitive& primitive, const GRxProjection& projection, const GRxRasterPaint& paint,
          std::span<const GRxRasterVertex> vertices)
      : m_primitive(primitive), m_projection(projection), m_paint(paint), m_vertices(vertices) {}

  static std::size_t CountOf(const GRxPrimitive& primitive);  // of triangles
  std::size_t Count() const { return CountOf(m_primitive); }

  // The near plane leaves a triangle, a piece or two of it, or nothing: use(a, b, c).
  template <class F>
  void ForEachPiece(std::size_t triangle, F use) const {
    const std::array<std::size_t, 3> points = PointsOf(triangle);
    if (std::max({points[0], points[1], points[2]}) >= m_vertices.size()) return;
    const GRxRasterVertex &a = m_vertices[points[0]], &b = m_vertices[points[1]], &c = m_vertices[points[2]];
    const int hidden = (a.normal[3] <= 0) + (b.normal[3] <= 0) + (c.normal[3] <= 0);
    if (hidden == 0) return use(a, b, c);
    if (hidden == 3) return;
    std::array<GRxRasterVertex, 4> rest;
    const int corners = Cut(points, rest);
    for (int i = 2; i < corners; ++i) use(rest[0], rest[i - 1], rest[i]);
  }

  // Those of them that such a piece may touch.
  static CRect PixelsOf(const CRect& pixels, const GRxRasterVertex& a, const GRxRasterVertex& b,
                        const GRxRasterVertex& c) {
    constexpr double c_margin = 1.0 / 128;  // the rasteriser moves corners a little
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    return CRect(RECT{FirstPixel(left - c_margin, pixels.left, pixels.right),
                      FirstPixel(top - c_margin, pixels.top, pixels.bottom),
                      FirstPixel(right + c_margin, pixels.left, pixels.right),
                      FirstPixel(bottom + c_margin, pixels.top, pixels.bottom)});
  }

  static constexpr int c_all = -1;
  void Paint(GRxRaster& raster, std::size_t triangle, int piece = c_all) const;

 private:
  std::array<std::size_t, 3> PointsOf(std::size_t triangle) const {
    const std::size_t first = 3 * triangle;
    if (m_primitive.indices.empty()) return {first, first + 1, first + 2};
    return {m_primitive.indices[first], m_primitive.indices[first + 1], m_primitive.indices[first + 2]};
  }
  int Cut(const std::array<std::size_t, 3>& points, std::array<GRxRasterVertex, 4>& rest) const;

  const GRxPrimitive& m_primitive;
  const GRxProjection& m_projection;
  const GRxRasterPaint& m_paint;
  std::span<const GRxRasterVertex> m_vertices;
};
