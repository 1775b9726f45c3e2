#pragma once

#include "host/modeler/shapes/MIxSurface.h"

#include <span>
#include <vector>

// The freeform surface inside a cage of quads: a bicubic patch for each. Its curvature runs on wherever four quads
// meet, at other corners its tangent planes do. Borders and sharp edges are smooth curves, which end in a corner of the
// cage where there is only one quad, or where more than two of them meet.
//
// Corners of quads are numbered 4 x quad + k, and so are sides: side k leads from corner k to the next one.
class MIxQuadPatches {
 public:
  struct Edge {
    std::int32_t start, end;  // points of the cage
    std::int32_t sides[2];    // the first runs with the edge, the second against it; -1 on a border
    bool isSharp;             // borders always are
  };

  // In the order in which the sides come. None when a side has no length, or an edge two sides that run alike.
  static std::vector<Edge> EdgesOf(std::span<const std::uint32_t> corners);

  MIxQuadPatches(std::span<const OlGePoint3d> cage, std::span<const std::uint32_t> corners, std::vector<Edge> edges);

  const std::vector<OlGePoint3d>& Points() const { return m_points; }  // the surface below each point of the cage
  std::array<OlGePoint3d, 4> BorderOf(std::int32_t edge) const;
  MIxPatch::Net PatchOf(std::int32_t quad) const;

  // Whether the patches beside a smooth edge differ a little in their tangent planes between its ends.
  bool IsUneven(std::int32_t edge) const;

  std::int32_t EdgeAt(std::int32_t side) const { return m_edgeAt[side]; }
  bool RunsAgainst(std::int32_t side) const { return m_edges[m_edgeAt[side]].sides[1] == side; }

 private:
  struct Vertex {
    std::int32_t quads = 0, sharpEdges = 0;
    bool IsInside() const { return sharpEdges < 2; }
    bool IsCorner() const { return sharpEdges > 2 || (sharpEdges == 2 && quads == 1); }
  };
  struct End {
    const Edge& edge;
    int which;  // 0 for the start
    std::int32_t point, opposite;
    bool isSharp;  // a sharp edge may fade out
  };
  End EndOf(const Edge& edge, int which) const;
  template <class Visit>
  void ForEachEnd(Visit visit);  // visit(end, the control point near it)
  static std::int32_t CornerAt(const Edge& edge, int use, int end);
  const OlGePoint3d& ControlAt(std::int32_t side, bool atItsEnd) const {
    return m_onEdge[m_edgeAt[side]][atItsEnd != RunsAgainst(side)];
  }

  void FindFans();
  void PlaceInner(std::span<const OlGePoint3d> cage);
  void PlaceOnEdges(std::span<const OlGePoint3d> cage);
  void PlaceCorners(std::span<const OlGePoint3d> cage);
  void FlattenAtCorners();

  std::vector<std::uint32_t> m_corners;
  std::vector<Edge> m_edges;
  std::vector<std::int32_t> m_edgeAt;  // by side
  std::vector<Vertex> m_vertices;

  // The corners about one point of the cage form fans, which sharp edges divide. By corner: the first one of its fan,
  // and there the size.
  std::vector<std::int32_t> m_fans, m_sizes;

  std::vector<OlGePoint3d> m_inner;                  // inner control points, by corner
  std::vector<std::array<OlGePoint3d, 2>> m_onEdge;  // those on edges, near start and end
  std::vector<OlGePoint3d> m_points;
};
