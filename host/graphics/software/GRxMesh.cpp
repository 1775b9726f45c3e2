/*
 * Counts the triangles of a primitive, cuts those that the near plane crosses and passes one piece
 * or all of them to the rasteriser, with a colour for the whole triangle where points have none.
 */
#include "host/graphics/software/GRxMesh.h"

std::size_t GRxMesh::CountOf(const GRxPrimitive& primitive) {
  // One or two corners left over make no triangle: 8 indices give 2.
  return (primitive.indices.empty() ? primitive.points.size() : primitive.indices.size()) / 3;
}

int GRxMesh::Cut(const std::array<std::size_t, 3>& points, std::array<GRxRasterVertex, 4>& rest) const {
  std::array<GRxProjection::Corner, 3> corners;
  for (int i = 0; i < 3; ++i) corners[i] = GRxProjection::CornerOf(m_primitive, points[i], m_vertices[points[i]].color);
  return m_projection.Cut(corners, rest);
}

void GRxMesh::Paint(GRxRaster& raster, std::size_t triangle, int piece) const {
  const bool hasColor = m_paint.vertexColors && !GRxHasPointColors(m_primitive);
  const GRxFloat4 color = hasColor ? GRxColorAt(m_primitive, triangle, m_paint.diffuse[3]) : GRxFloat4{};
  int next = 0;
  ForEachPiece(triangle, [&](const GRxRasterVertex& a, const GRxRasterVertex& b, const GRxRasterVertex& c) {
    if (piece == c_all || piece == next++) raster.Triangle(a, b, c, hasColor ? &color : nullptr);
  });
}
