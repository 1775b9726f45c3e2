/*
 * Builds small meshes, runs them through TGxShading and checks the vertices, normals, indices and
 * texture coordinates that come back. Solids from Turned serve the first two tests, which measure
 * angles corner by corner with the two helpers below; the last test writes out its points and
 * triangles by hand, so that broken ones can be mixed in.
 */
#include "host/scene/lists/TGxShading.h"
#include "tests/host/scene/Turned.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>

namespace {

using Triangle = Turned::Triangle;

OlGeVector3d NormalOf(const TGxShading& shading, const std::vector<Triangle>& triangles, std::size_t corner) {
  // Empty indices mean that the input triangles still index the result, so corner 7 is then corner
  // 1 of triangle 2.
  return shading.normals.at(shading.indices.empty() ? triangles[corner / 3][corner % 3] : shading.indices[corner]);
}

double Degrees(const OlGeVector3d& a, const OlGeVector3d& b) {
  // Both atan2 arguments scale with the two lengths, so neither vector need be normalized, and
  // tiny angles keep their precision, unlike with acos.
  return std::atan2(a.crossProduct(b).length(), a.dotProduct(b)) * 180 / std::numbers::pi;
}

TEST(Shading, FollowsTheSurfaceUpToItsSharpEdgesInWhateverOrderTheTrianglesCome) {
  const struct {
    const char* what;
    Turned::Profile profile;
    std::uint32_t sides;
    // Counts a vertex once per distinct normal: the box has 2 points on the axis plus 4 corners on
    // 2 rings with 3 normals each, 26 in all.
    std::size_t mostVertices;
    double mostDegrees;  // between a triangle and the normal at one of its corners
  } cases[] = {
      {"box", {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 4, 2 + 4 * 6, 0.01},
      {"cylinder", {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 32, 2 + 32 * 4, 8},
      {"chamfer of 45 degrees", {{0, 0}, {1, 0}, {1, 1}, {0.8, 1.2}, {0, 1.2}}, 32, 2 + 32 * 6, 8},
      {"coarse ball", Turned::Ball(7), 14, 2 + 14 * 6, 22},
      {"drill", {{1, 0}, {0, 0.6}}, 60, 60 + 60, 12},
      {"needle", {{1, 0}, {0, 10}}, 60, 60 + 60, 12},
      {"needle of ten thousand triangles", {{1, 0}, {0, 10}}, 10000, 10000 + 256, 12},
  };
  std::mt19937 dice(1);
  for (const auto& c : cases)
    for (int order = 0; order < 3; ++order) {
      Turned solid(c.profile, c.sides);
      // Order 0 keeps the triangles as built. Whole triangles are swapped, so their winding
      // survives, and this must precede Indices().
      if (order > 0) std::ranges::shuffle(solid.triangles, dice);
      const TGxShading shading(solid.points, solid.Indices(), {});
      EXPECT_LE(shading.normals.size(), c.mostVertices) << c.what << ' ' << order;
      double most = 0;
      for (std::size_t i = 0; i < 3 * solid.triangles.size(); ++i) {
        const Triangle& triangle = solid.triangles[i / 3];
        // This c hides the test case of the same name until the inner loop ends.
        const OlGePoint3d a = solid.points[triangle[0]], b = solid.points[triangle[1]], c = solid.points[triangle[2]];
        most = std::max(most, Degrees(NormalOf(shading, solid.triangles, i), (b - a).crossProduct(c - a)));
      }
      EXPECT_LE(most, c.mostDegrees) << c.what << ' ' << order;
    }
}

// A label around a can begins and ends at one edge.
TEST(Shading, IsTheSameOnBothSidesOfATexturesSeam) {
  const Turned can({{1, 0}, {1, 2}}, 32);
  std::vector<GRxTexCoord2> label;
  for (const Triangle& triangle : can.triangles) {
    // Column 31 joins back to column 0, whose points need u = 1 there but 0 in the first column;
    // hence one extra vertex on each of the 2 rings.
    const bool isLast = std::ranges::any_of(triangle, [](std::uint32_t point) { return point % 32 == 31; });
    for (const std::uint32_t point : triangle)
      label.push_back({isLast && point % 32 == 0 ? 1 : static_cast<float>(point % 32) / 32, can.points[point].z / 2});
  }
  const TGxShading bare(can.points, can.Indices(), {}), labelled(can.points, can.Indices(), label);
  EXPECT_EQ(labelled.vertices.size(), can.points.size() + 2);
  for (std::size_t i = 0; i < label.size(); ++i) {
    EXPECT_EQ(labelled.texCoords[labelled.indices[i]], label[i]);
    EXPECT_LT(Degrees(NormalOf(labelled, can.triangles, i), NormalOf(bare, can.triangles, i)), 0.001);
  }
}

TEST(Shading, OfBothSidesOfASheetIsNotSpoiltByDamagedTriangles) {
  constexpr float c_none = std::numeric_limits<float>::quiet_NaN();
  const std::vector<GRxPoint3f> points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {c_none, 0, 0}, {0, 0, 0}};
  const std::vector<std::uint32_t> triangles{0, 1, 2, 0, 2, 1,  // front and back
                                             0, 1, 5,           // there will be more vertices than points
                                             3, 2, 1, 0, 4, 0, 1, 1, 1};
  const TGxShading shading(points, triangles, {});
  ASSERT_EQ(shading.vertices.size(), points.size() + 3);
  // The back face needs its own copies of the three points, as its normal is opposite.
  for (std::size_t i = 0; i < 6; ++i) {
    EXPECT_EQ(shading.vertices[shading.indices[i]], points[triangles[i]]);
    EXPECT_EQ(shading.normals[shading.indices[i]], GRxVector3f(0, 0, i < 3 ? 1 : -1));
  }
  // Index 5 is out of range among 5 points but would be valid among 8 vertices, so all corners of
  // the unusable triangles must point past the new end.
  for (std::size_t i = 6; i < 12; ++i) EXPECT_GE(shading.indices[i], shading.vertices.size());

  const std::vector<std::uint32_t> nowhere{0, 4, 0, 1, 1, 1};
  for (const GRxVector3f& normal : TGxShading(points, nowhere, {}).normals) EXPECT_EQ(normal, GRxVector3f());
}

}  // namespace
