/*
 * Checks that triangle meshes and polylines subdivide onto the same smooth curve. The tests build
 * small indexed meshes, mark some triangle edges as curved by giving a direction at both ends, and
 * pass them through Mesh::Subdivided. The results are measured against the unit sphere, against
 * polylines subdivided on their own, or against a flat plane. Border points are compared exactly,
 * since two neighbours that round differently would leave a crack between them.
 */
#include "host/graphics/values/GRxEnhancedMeshUtils.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>

namespace {

// An edge is named by its place in connectivity: edge k starts at corner k and ends at the next
// corner of the same triangle. Curved edges have a bit in edgeFlags and two entries in
// edgeNormals, one for either end; the other edges have no entries there.
struct Mesh {
  std::vector<std::uint32_t> connectivity;
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<GRxTexCoord2> texCoords;
  std::vector<GRxVector3f> edgeNormals;
  std::vector<std::uint32_t> edgeFlags;

  Mesh Subdivided(std::int32_t n) const {
    Mesh fine;
    GRxEnhancedMeshUtils::SubdivideAllTriangles(n, false, true, connectivity, points, normals, edgeNormals, edgeFlags,
                                                {}, texCoords, fine.connectivity, fine.points, fine.normals,
                                                fine.texCoords);
    return fine;
  }

  // Connectivity must be complete before the first call, as it sets the number of flag words. Bits
  // go by edge index but directions by order of calls, so callers go through the edges in
  // ascending order to keep both in step.
  void FlagEdge(std::uint32_t edge, const GRxVector3f& bend1, const GRxVector3f& bend2) {
    // One bit per index, rounded up to whole words: 12 indices need (12 + 31) / 32 = 1 word. Later
    // calls resize to the same length and keep the bits already set.
    edgeFlags.resize((connectivity.size() + 31) / 32);
    // The first edge has the highest bit, so edge 2 sets 0x20000000.
    edgeFlags[edge / 32] |= 0x80000000u >> edge % 32;
    edgeNormals.push_back(bend1);
    edgeNormals.push_back(bend2);
  }
};

// Compares without a tolerance, so that finding a point in a PointSet means that all three
// coordinates are equal.
struct Less {
  bool operator()(const GRxPoint3f& a, const GRxPoint3f& b) const {
    return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z);
  }
};
using PointSet = std::set<GRxPoint3f, Less>;

GRxVector3f Towards(const GRxPoint3f& p, float sign = 1) { return {sign * p.x, sign * p.y, sign * p.z}; }

// An eighth of the unit sphere as a face: four triangles, whose outer edges lie on three great circles.
Mesh SphereFace(float x, float y, float z) {
  // Puts the middle points on the sphere too, as h * h + h * h = 1. The arguments are 1 or -1 and
  // choose the eighth.
  const float h = std::sqrt(0.5f);
  Mesh face;
  face.points = {{x, 0, 0}, {x * h, y * h, 0}, {0, y, 0}, {0, y * h, z * h}, {0, 0, z}, {x * h, 0, z * h}};
  face.connectivity = {0, 1, 5, 1, 2, 3, 3, 4, 5, 1, 3, 5};
  for (const GRxPoint3f& p : face.points) face.normals.push_back(Towards(p));
  // The outer edges only. Edges 1, 5, 8 and 9 to 11 lie between the middle points and stay without
  // a flag.
  for (std::uint32_t edge : {0, 2, 3, 4, 6, 7}) {
    const std::uint32_t triangle = edge / 3 * 3;
    // The end wraps within the triangle: edge 2 runs from corner 2 back to corner 0, not on to
    // corner 3 of the next triangle.
    const GRxPoint3f &a = face.points[face.connectivity[edge]],
                     &b = face.points[face.connectivity[triangle + (edge + 1) % 3]];
    face.FlagEdge(edge, Towards(a), Towards(b));
  }
  return face;
}

// How far the flat triangles run away from the unit sphere.
double LargestError(const Mesh& mesh) {
  double error = 0;
  for (std::size_t i = 0; i < mesh.connectivity.size(); i += 3) {
    OlGeVector3d middle;
    // Averages the corners. The centre of a flat triangle lies inside the sphere, so its distance
    // from the origin falls short of 1.
    for (int k = 0; k < 3; ++k) middle += OlGePoint3d(mesh.points[mesh.connectivity[i + k]]).asVector() / 3;
    error = std::max(error, std::abs(1 - middle.length()));
  }
  return error;
}

TEST(GRxEnhancedMeshUtils, FollowsACurvedSurface) {
  const Mesh coarse = SphereFace(1, 1, 1);
  double error = LargestError(coarse);
  // Each round starts from the coarse mesh again, so n doubles from the 1 that the first error
  // stands for.
  for (std::int32_t n : {2, 4, 8}) {
    const Mesh fine = coarse.Subdivided(n);
    EXPECT_EQ(fine.connectivity.size(), coarse.connectivity.size() * n * n);
    const double finer = LargestError(fine);
    EXPECT_LT(finer, error / 3) << n;  // flat triangles halve at each doubling only by a quarter of their error
    error = finer;
    for (std::size_t i = 0; i < fine.points.size(); ++i) {
      const OlGeVector3d radius = OlGePoint3d(fine.points[i]).asVector();
      EXPECT_NEAR(radius.length(), 1, 0.005);
      EXPECT_LT((OlGeVector3d(fine.normals[i]) - radius).length(), 0.05);
    }
  }
}

// Faces that meet, and the polyline between them, which sees the curve from the other side and runs the other way.
TEST(GRxEnhancedMeshUtils, FacesAndEdgesShareTheirBorderPointsExactly) {
  const std::int32_t n = 7;
  const Mesh front = SphereFace(1, 1, 1).Subdivided(n), back = SphereFace(1, 1, -1).Subdivided(n);
  const PointSet frontPoints(front.points.begin(), front.points.end()),
      backPoints(back.points.begin(), back.points.end());

  // Points 2, 1 and 0 form the quarter circle in the plane z = 0, which both faces have in common.
  const Mesh face = SphereFace(1, 1, 1);
  const std::vector<GRxPoint3f> border = {face.points[2], face.points[1], face.points[0]};
  std::vector<GRxVector3f> bends;
  for (const GRxPoint3f& p : border) bends.push_back(Towards(p, -1));
  std::vector<GRxPoint3f> line;
  GRxEnhancedMeshUtils::SubdivideAllEdges(n, border, bends, line);

  // Two segments of n pieces each, with the middle point counted once: 15 points for n = 7.
  ASSERT_EQ(line.size(), 2u * n + 1);
  for (const GRxPoint3f& p : line) {
    EXPECT_TRUE(frontPoints.contains(p));
    EXPECT_TRUE(backPoints.contains(p));
  }

  // Inside the face every new edge belongs to two triangles, on its border to one: no point sits on a neighbour's edge.
  std::map<std::pair<std::uint32_t, std::uint32_t>, int> uses;
  for (std::size_t i = 0; i < front.connectivity.size(); ++i) {
    const std::uint32_t a = front.connectivity[i], b = front.connectivity[i / 3 * 3 + (i + 1) % 3];
    // The smaller index goes first, so both directions of an edge count as one. Counting by index
    // also requires neighbouring triangles to share their new points instead of holding copies.
    ++uses[std::minmax(a, b)];
  }
  // Six outer edges of 7 pieces each give 42 edges with a single triangle.
  EXPECT_EQ(std::ranges::count_if(uses, [](const auto& edge) { return edge.second == 1; }), 6 * n);
  EXPECT_TRUE(std::ranges::all_of(uses, [](const auto& edge) { return edge.second <= 2; }));
}

TEST(GRxEnhancedMeshUtils, BordersAgreeForAnyDirections) {
  std::mt19937 source(3);
  std::uniform_real_distribution<float> number(-1, 1);
  const auto triple = [&] { return GRxPoint3f(number(source), number(source), number(source)); };
  for (int round = 0; round < 300; ++round) {
    Mesh face;
    face.points = {triple(), triple(), triple()};
    face.connectivity = {0, 1, 2};
    // These directions have any length and no relation to the triangle, so agreement cannot come
    // from a well-shaped surface.
    for (std::uint32_t edge = 0; edge < 3; ++edge) face.FlagEdge(edge, Towards(triple()), Towards(triple()));
    const Mesh fine = face.Subdivided(5);
    const PointSet points(fine.points.begin(), fine.points.end());

    for (std::uint32_t edge = 0; edge < 3; ++edge) {
      // Directions reach faces packed and lines as they are.
      const GRxVector3f bend =
          GRxEnhancedMeshUtils::UnpackDirection(GRxEnhancedMeshUtils::PackDirection(face.edgeNormals[2 * edge]));
      // The line runs from the edge's end to its start, so its directions swap places as well.
      // Only one of them is negated, hence the sign has to be irrelevant at each end separately.
      const std::vector<GRxPoint3f> ends = {face.points[(edge + 1) % 3], face.points[edge]};
      const std::vector<GRxVector3f> bends = {face.edgeNormals[2 * edge + 1], {-bend.x, -bend.y, -bend.z}};
      std::vector<GRxPoint3f> line;
      GRxEnhancedMeshUtils::SubdivideAllEdges(5, ends, bends, line);
      for (const GRxPoint3f& p : line) EXPECT_TRUE(points.contains(p)) << round;
    }
  }
}

TEST(GRxEnhancedMeshUtils, PlainMeshesStayFlatAndBadIndicesDropTheirTriangle) {
  Mesh mesh;
  mesh.points = {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}, {6, 6, 6}};
  // Deliberately not perpendicular to the triangles: without edge flags the normals must not bend
  // anything.
  mesh.normals.assign(4, {0.6f, 0, 0.8f});
  mesh.texCoords = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
  // Index 9 is out of range for four points, so the second triangle has to go.
  mesh.connectivity = {0, 1, 2, 1, 9, 2, 1, 3, 2};
  const Mesh fine = mesh.Subdivided(3);
  EXPECT_EQ(fine.connectivity.size(), 2u * 9 * 3);
  // 4 corners, 2 new points on each of 5 edges and 1 inside each of 2 triangles.
  ASSERT_EQ(fine.points.size(), 16u);
  for (std::size_t i = 0; i < fine.points.size(); ++i) {
    const GRxPoint3f& p = fine.points[i];
    // The first triangle lies in z = 0, the other in z = x + y - 6; they meet where x + y = 6.
    EXPECT_NEAR(p.z, std::max(p.x + p.y - 6, 0.0f), 1e-5);
    EXPECT_NEAR(fine.texCoords[i].u, p.x / 6, 1e-5);
    EXPECT_NEAR(fine.texCoords[i].v, p.y / 6, 1e-5);
  }
  EXPECT_EQ(mesh.Subdivided(1).points, mesh.points);
  // With 0 the indices come back untouched, including the triangle with the bad one.
  EXPECT_EQ(mesh.Subdivided(0).connectivity, mesh.connectivity);
}

TEST(GRxEnhancedMeshUtils, DirectionsPackIntoOneWord) {
  std::mt19937 source(5);
  std::normal_distribution<double> number;
  for (int round = 0; round < 10000; ++round) {
    // Normally distributed coordinates, once normalized, spread evenly over all directions.
    const GRxVector3f d(OlGeVector3d(number(source), number(source), number(source)).normalize());
    const std::uint32_t packed = GRxEnhancedMeshUtils::PackDirection(d);
    const GRxVector3f back = GRxEnhancedMeshUtils::UnpackDirection(packed);
    EXPECT_LT((OlGeVector3d(back) - OlGeVector3d(d)).length(), 1e-4);
    // An unpacked direction must survive further packing bit by bit, or borders would drift apart
    // when one side has been packed more often.
    EXPECT_EQ(GRxEnhancedMeshUtils::UnpackDirection(GRxEnhancedMeshUtils::PackDirection(back)), back);
  }
  // The zero vector has no direction but still has to come back as exactly zero.
  EXPECT_EQ(GRxEnhancedMeshUtils::UnpackDirection(GRxEnhancedMeshUtils::PackDirection({})), GRxVector3f());
}

}  // namespace
