#pragma once

#include "host/modeler/MIxSurface.h"

#include <span>
#include <vector>

// The freeform surface inside a cage of quads: a bicubic patch for each. Its curvature runs on smoothly wherever four
// quads meet, elsewhere its tangent planes do at the corners. Borders and sharp edges are smooth curves, which end in
// a corner of the cage where there is only one quad, or where more than two of them meet.
class MIxQuadPatches {
 public:
  struct Edge {
    std::int32_t start, end;  // points of the cage
    // The quads beside it: 4 x quad + side, where side k leads from corner k to the next one. The first side runs with
    // the edge, the second against it; -1 on a border.
    std::int32_t sides[2];
    bool isSharp;  // borders always are
  };

  MIxQuadPatches(std::span<const OlGePoint3d> cage, std::span<const std::uint32_t> corners, std::vector<Edge> edges);

  const std::vector<OlGePoint3d>& Points() const { return m_points; }  // the surface below each point of the cage
  std::array<OlGePoint3d, 4> BorderOf(std::int32_t edge) const;
  MIxPatch::Net PatchOf(std::int32_t quad) const;

 private:
  // Near a point of the cage lie: at every corner of a quad an inner control point, and on every edge one.
  struct Vertex {
    std::int32_t quads = 0, sharpEdges = 0;
    bool IsInside() const { return sharpEdges < 2; }
    bool IsCorner() const { return sharpEdges > 2 || (sharpEdges == 2 && quads == 1); }
  };
  std::int32_t CornerAt(const Edge& edge, int use, int end) const;
  OlGePoint3d& Near(std::int32_t side, bool atItsEnd);

  void FindFans();
  void PlaceInner(std::span<const OlGePoint3d> cage);
  void PlaceOnEdges(std::span<const OlGePoint3d> cage);
  void PlaceCorners(std::span<const OlGePoint3d> cage);
  void FlattenAtCorners();

  std::span<const std::uint32_t> m_corners;  // during construction
  std::vector<Edge> m_edges;
  std::vector<Vertex> m_vertices;
  std::vector<std::int32_t> m_fans;    // by corner: the first one of those about a point that no sharp edge divides
  std::vector<std::int32_t> m_sizes;   // of fans, at their first corner
  std::vector<std::int32_t> m_edgeOf;  // by side
  std::vector<OlGePoint3d> m_points;
  std::vector<OlGePoint3d> m_inner;                  // by corner
  std::vector<std::array<OlGePoint3d, 2>> m_onEdge;  // near start and end
};
