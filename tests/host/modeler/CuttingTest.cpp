/*
 * Cuts triangle meshes with planes and compares the resulting caps with areas, outline lengths and
 * loop counts worked out by hand. Solids are faceted, turned by MeshOf into single precision
 * triangles and loaded into the fixture's body. Cut then runs the cross section, checks that the
 * result is well formed and sums it up in a Cap. Later tests feed it awkward meshes: steps in the
 * plane, open sheets, cracks, and one body cut by several threads.
 */
#include "FacetedBody.h"
#include "host/geometry/OlGePlane.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/modeler/meshes/MIxMeshUtil.h"
#include "host/modeler/meshes/QMMesh.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"

#include <memory>
#include <random>
#include <thread>

namespace {

// As a display list hands it over: single precision, each face with its own points.
MIxMeshData MeshOf(const std::vector<FacetedFace>& faces) {
  MIxMeshData all;
  for (const FacetedFace& face : faces) {
    std::vector<float> values;
    for (const OlGePoint3d& p : face.points)
      for (double coordinate : {p.x, p.y, p.z}) values.push_back(static_cast<float>(coordinate));
    // Points are not shared between faces, so neighbours meet only by having equal coordinates,
    // and loading has to join them.
    all.Combine(MIxMeshData(values, {face.indices.begin(), face.indices.end()}));
    all.Combine(MIxMeshData(values, {0, 0, 0}));  // an edge
  }
  return all;
}

struct Cap {
  // Good says that the cut succeeded, also when it found nothing. Fallback says that the mesh was
  // turned down and that another way of cutting should be tried.
  bool good = false, fallback = false;
  // Both stay 0 when the plane misses the body.
  double area = 0, outline = 0;
  std::size_t loops = 0;
};

std::vector<OlGePoint3d> Square(const OlGePlane& plane, double size) {
  OlGePoint3d origin;
  OlGeVector3d u, v;
  plane.getCoordSystem(origin, u, v);
  // Goes round from u towards v. The corners lie size away from the origin along both axes, so the
  // side is twice the size.
  return {origin + (-u - v) * size, origin + (u - v) * size, origin + (u + v) * size, origin + (v - u) * size};
}

Cap Cut(QMTxBlendrixBody& body, const OlGeVector3d& normal, const std::vector<OlGePoint3d>& polygon) {
  Cap cap;
  QMTxBlendrixContext context;
  QMTxBlendrixBody* raw;
  cap.good = MIxMeshUtil::CrossSection(&body, raw, &context, normal, polygon, cap.fallback);
  // Takes ownership at once, so the early return below frees the result too. The raw pointer has
  // no initial value, so the cross section must set it in every case, to null on failure.
  const std::unique_ptr<QMTxBlendrixBody> result(raw);
  EXPECT_EQ(cap.good, result != nullptr);
  // A good cut without a mesh is one that met nothing.
  if (!result || !result->GetMesh()) return cap;

  std::vector<float> values;
  std::vector<std::uint32_t> triangles, segments;
  EXPECT_TRUE(MIxMeshUtil::GetMeshData(result->GetMesh(), values, triangles));
  const auto point = [&](std::uint32_t i) {
    return OlGePoint3d(values.at(3 * i), values.at(3 * i + 1), values.at(3 * i + 2));
  };
  // Marks the points that some triangle uses. A point left unmarked is a stray one.
  std::vector<bool> used(values.size() / 3);
  for (std::size_t i = 0; i < triangles.size(); i += 3) {
    const OlGePoint3d a = point(triangles[i]), b = point(triangles[i + 1]), c = point(triangles[i + 2]);
    // The area is signed and the normal may have any length. For a right triangle with legs of 1
    // and the normal (0, 0, 2) the product is 2, and halving it twice gives 0.5.
    const double area = (b - a).crossProduct(c - a).dotProduct(normal) / normal.length() / 2;
    // A triangle wound against the normal would cover others, and the plain sum could hide it. The
    // small allowance is for slivers in single precision.
    EXPECT_GT(area, -1e-4) << "triangles overlap";
    cap.area += area;
    for (int k = 0; k < 3; ++k) used[triangles[i + k]] = true;
  }
  EXPECT_EQ(std::count(used.begin(), used.end(), false), 0);

  // Fills values anew. The lambda holds them by reference, so from here on it looks up points of
  // the outline.
  EXPECT_TRUE(MIxMeshUtil::GetMeshOutlines(context.GetContext(), result->GetMesh(), values, segments));
  std::vector<std::int32_t> ends(values.size() / 3);
  for (std::size_t i = 0; i < segments.size(); i += 2) {
    cap.outline += point(segments[i]).distanceTo(point(segments[i + 1]));
    // Each start takes one away and each end adds one, so all zeros mean that the segments close
    // into loops.
    --ends.at(segments[i]);
    ++ends.at(segments[i + 1]);
    // Points are expected to be numbered along their loop, so only the closing segment leads to a
    // lower number: 0-1, 1-2, 2-0 counts one loop.
    cap.loops += segments[i + 1] < segments[i];
  }
  EXPECT_EQ(ends, std::vector<std::int32_t>(ends.size()));
  EXPECT_EQ(segments.back(), segments.front()) << "callers add a segment between them";
  return cap;
}

class Cutting : public testing::Test {
 protected:
  void Load(const MIxBODY& solid, double tolerance) {
    // Loading replaces the previous mesh, so one test can run many solids through the same body.
    const MIxMeshData mesh = MeshOf(Facet(solid, {.tolerance = tolerance}).faces);
    body.InitializeMesh(mesh.GetValues(), mesh.GetIndices());
  }

  MIxPartition partition;
  QMTxBlendrixBody body{nullptr};
};

TEST_F(Cutting, GivesTheTrueArea) {
  // The plate is the box with a hole of radius 3 about (5, 4). Cut across at y = 4, it leaves 10 -
  // 6 = 4 of its length in two pieces of 2 by 2, with area 8 and outline 16. The slanting plane
  // halves six edges of the cube and gives a regular hexagon with sides of 2 * sqrt(2). A plane
  // that only touches a side gives nothing.
  const struct {
    const char* name;
    MIxBODY solid;
    OlGePlane plane;
    double area, outline;
    std::size_t loops;
  } cases[] = {
      {"box", mix::make_box(&partition, {10, 8, 2}), {{0, 0, 1}, {0, 0, 1}}, 80, 36, 1},
      {"box from below", mix::make_box(&partition, {10, 8, 2}), {{0, 0, 1}, {0, 0, -1}}, 80, 36, 1},
      {"box, slanting",
       mix::make_box(&partition, {4, 4, 4}),
       {{2, 2, 2}, {1, 1, 1}},
       12 * std::sqrt(3.0),
       12 * std::sqrt(2.0),
       1},
      {"plate", MakePlate(&partition, {}), {{0, 0, 1}, {0, 0, 1}}, 80 - 9 * c_pi, 36 + 6 * c_pi, 2},
      {"plate, across its hole", MakePlate(&partition, {}), {{5, 4, 1}, {0, 1, 0}}, 8, 16, 2},
      {"cylinder", mix::make_cone(&partition, 3, 3, 5), {{0, 0, 2}, {0, 0, 1}}, 9 * c_pi, 6 * c_pi, 1},
      {"sphere", mix::make_torus(&partition, 0, 3), {{0, 0, 3}, {1, 2, 3}}, 9 * c_pi, 6 * c_pi, 1},
      {"torus, flat", mix::make_torus(&partition, 5, 1), {{0, 0, 1}, {0, 0, 1}}, 20 * c_pi, 20 * c_pi, 2},
      {"torus, upright", mix::make_torus(&partition, 5, 1), {{0, 0, 0}, {1, 0, 0}}, 2 * c_pi, 4 * c_pi, 2},
      {"upper side", mix::make_box(&partition, {10, 8, 2}), {{0, 0, 2}, {0, 0, 1}}, 0, 0, 0},
      {"lower side", mix::make_box(&partition, {10, 8, 2}), {{0, 0, 0}, {0, 0, 1}}, 0, 0, 0},
      {"above", mix::make_box(&partition, {10, 8, 2}), {{0, 0, 3}, {0, 0, 1}}, 0, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Load(c.solid, 1e-3);
    const Cap cap = Cut(body, c.plane.normal(), Square(c.plane, 30));
    EXPECT_TRUE(cap.good && !cap.fallback);
    // The allowance is relative, so it is zero for the cases that expect nothing, and those must
    // come out as exactly 0.
    EXPECT_NEAR(cap.area, c.area, 2e-3 * c.area);
    EXPECT_NEAR(cap.outline, c.outline, 2e-3 * c.outline);
    EXPECT_EQ(cap.loops, c.loops);
  }
}

// A second plane leaves a part of the polygon.
TEST_F(Cutting, StaysInsideThePolygon) {
  // The strip from x = 4 to 6 passes 1 to each side of the hole's centre. One segment beyond it
  // has about 8.25, so the strip loses 2 * (14.14 - 8.25) = 11.77 of its 16 and keeps about 4.23,
  // in two pieces.
  const double half = std::acos(1.0 / 3), segment = 9 * (half - std::sin(half) / 3);  // of a circle beyond x = 1
  const struct {
    const char* name;
    MIxBODY solid;
    double left, right, area;
    std::size_t loops;
  } cases[] = {
      {"half the box", mix::make_box(&partition, {10, 8, 2}), -20, 5, 40, 1},
      {"through the hole", MakePlate(&partition, {}), -20, 5, 40 - 4.5 * c_pi, 1},
      {"beside the hole", MakePlate(&partition, {}), -20, 9, 72 - 9 * c_pi, 2},
      {"a strip over the hole", MakePlate(&partition, {}), 4, 6, 16 - 2 * (9 * c_pi / 2 - segment), 2},
      {"outside", MakePlate(&partition, {}), -20, -1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Load(c.solid, 1e-4);
    // The polygon runs counter-clockwise about the normal and reaches far beyond the body in y, so
    // only left and right cut anything off.
    const Cap cap = Cut(body, {0, 0, 1}, {{c.left, -20, 1}, {c.right, -20, 1}, {c.right, 20, 1}, {c.left, 20, 1}});
    EXPECT_TRUE(cap.good);
    EXPECT_NEAR(cap.area, c.area, 1e-3 * c.area);
    EXPECT_EQ(cap.loops, c.loops);
  }
}

// Planes through points of the mesh meet it in loops that touch themselves and each other.
TEST_F(Cutting, ManagesPlanesThroughPoints) {
  // A fixed seed and the generator's standardised sequence repeat the same planes in each run.
  std::mt19937 random(1);
  for (const SampleBody& sample : AllSampleBodies()) {
    SCOPED_TRACE(sample.name);
    const MIxBODY solid = sample.make(&partition, {});
    Load(solid, 0.5);
    std::vector<OlGePoint3d> points;
    for (const FacetedFace& face : Facet(solid, {.tolerance = 0.5}).faces)
      points.insert(points.end(), face.points.begin(), face.points.end());
    for (int i = 0; i < 120; ++i) {
      const OlGePoint3d a = points[random() % points.size()], b = points[random() % points.size()];
      const OlGePoint3d c = points[random() % points.size()];
      const OlGeVector3d normal = (b - a).crossProduct(c - a);
      // Points that coincide or nearly lie on one line give no usable plane.
      if (normal.length() < 1e-3) continue;
      // The four quarters about that point make the whole.
      const std::vector<OlGePoint3d> whole = Square({a, normal}, 40);
      double quarters = 0;
      for (int k = 0; k < 4; ++k) {
        // Quarter k runs from the centre to the middle of the side before the corner, to the
        // corner, and to the middle of the side after it. Its inner sides pass through a point of
        // the mesh, so a piece lost or counted twice there shows in the sum.
        const OlGePoint3d &corner = whole[k], before = whole[(k + 3) % 4], after = whole[(k + 1) % 4];
        quarters +=
            Cut(body, normal, {a, before + (corner - before) * 0.5, corner, corner + (after - corner) * 0.5}).area;
      }
      EXPECT_NEAR(Cut(body, normal, whole).area, quarters, 1e-3);
    }
  }
}

// A step as high as the plane is a face already, whichever side is cut away, also when it was written to six digits.
TEST_F(Cutting, EndsAtFacesInThePlane) {
  const float profile[6][2] = {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}};  // x and z, counter-clockwise
  std::vector<float> values;
  // Points 0 to 5 lie at y = 0, and the same profile follows at y = 1 as 6 to 11.
  for (float y : {0, 1})
    for (const auto& [x, z] : profile) values.insert(values.end(), {x, y, z});
  std::vector<std::uint32_t> triangles;
  // The far side takes the same triangles with two corners exchanged, so that both sides face
  // outwards.
  for (const auto& [a, b, c] : std::vector<std::array<std::uint32_t, 3>>{{0, 1, 3}, {1, 2, 3}, {0, 3, 5}, {3, 4, 5}})
    triangles.insert(triangles.end(), {a, b, c, a + 6, c + 6, b + 6});
  for (std::uint32_t i = 0; i < 6; ++i) {
    const std::uint32_t next = (i + 1) % 6;
    triangles.insert(triangles.end(), {i, i + 6, next + 6, i, next + 6, next});
  }
  for (const float rounding : {0.f, 2e-6f}) {
    // Index 2 is the corner at x = 2, y = 0, and index 9 the one at x = 1, y = 1. Raising only
    // these bends the step a little, so it no longer lies exactly in the plane.
    values[3 * 2 + 2] = 1 + rounding;  // two opposite corners of the step
    values[3 * 9 + 2] = 1 + rounding;
    body.InitializeMesh(values, triangles);
    for (const double up : {1, -1}) {
      const OlGePlane plane({0, 0, 1}, {0, 0, up});
      const Cap cap = Cut(body, plane.normal(), Square(plane, 9));
      EXPECT_TRUE(cap.good);
      // At height 1 the upper block measures 1 by 1. The step beside it must not be added, which
      // would give 2.
      EXPECT_NEAR(cap.area, 1, 1e-5) << rounding;
      EXPECT_NEAR(cap.outline, 4, 1e-5) << rounding;
    }
  }
}

TEST_F(Cutting, OpenMeshesAreLeftToOthers) {
  std::vector<FacetedFace> faces = Facet(mix::make_box(&partition, {1, 1, 1}), {}).faces;
  // Without one side the mesh encloses nothing, so there is no inside to fill.
  faces.pop_back();
  const MIxMeshData sheet = MeshOf(faces);
  body.InitializeMesh(sheet.GetValues(), sheet.GetIndices());
  const Cap cap = Cut(body, {0, 0, 1}, Square({{0, 0, 0.5}, {0, 0, 1}}, 9));
  EXPECT_TRUE(!cap.good && cap.fallback);

  body.InitializeMesh({}, {});
  EXPECT_EQ(body.GetMesh(), nullptr);
  // Nothing to cut is a success, unlike an open mesh.
  EXPECT_TRUE(Cut(body, {0, 0, 1}, Square({{0, 0, 0.5}, {0, 0, 1}}, 9)).good);
  const float values[] = {0, 0, 0, 1, 0, 0, 0, std::nanf(""), 0, 0, 1, 0};
  // Only the first triangle remains. The second uses the point that is not a number, the third an
  // index past the four points, and the last has the same corner twice.
  const std::uint32_t indices[] = {0, 1, 3, 0, 1, 2, 0, 1, 9, 1, 1, 3};
  body.InitializeMesh(values, indices);
  EXPECT_EQ(body.GetTriangleCount(), 1);
}

TEST_F(Cutting, ClosesCracks) {
  std::vector<FacetedFace> faces = Facet(MakePebble(&partition, {}), {.tolerance = 0.01}).faces;
  for (std::size_t i = 0; i < faces.size(); ++i)
    for (OlGePoint3d& p : faces[i].points) p = p + OlGeVector3d(1e-3, -5e-4, 2e-3) * std::sin(i * 1.7);
  const MIxMeshData cracked = MeshOf(faces);
  body.InitializeMesh(cracked.GetValues(), cracked.GetIndices());
  EXPECT_FALSE(QMM::FindOpenPoints(*body.GetMesh()).empty());
  // Works on the body in place, and no open points may be left.
  MIxMeshUtil::CloseCracks(body);
  EXPECT_TRUE(QMM::FindOpenPoints(*body.GetMesh()).empty());
}

// Faces that were made one by one divide their common edges differently.
TEST_F(Cutting, BridgesCracks) {
  std::vector<FacetedFace> faces;
  // The tolerance is divided by 4 before each use: 0.01 for the first face, 0.0025 for the second.
  // Their common circles therefore get different points.
  double tolerance = 0.04;
  for (const MIxFACE& face : mix::get_all_faces(mix::make_cone(&partition, 3, 3, 5)))
    faces.push_back(Facet(face, {.tolerance = tolerance /= 4}).faces.at(0));
  const MIxMeshData cracked = MeshOf(faces);
  body.InitializeMesh(cracked.GetValues(), cracked.GetIndices());
  for (double angle = 0.01; angle < c_pi; angle += 0.1) {
    SCOPED_TRACE(angle);
    const OlGePlane plane({0, 0, 0}, {std::cos(angle), std::sin(angle), 0});
    const Cap cap = Cut(body, plane.normal(), Square(plane, 9));
    EXPECT_TRUE(cap.good);
    // The planes contain the axis of the cylinder, so each cap is a rectangle of 6 by 5, whatever
    // the angle.
    EXPECT_NEAR(cap.area, 30, 0.1);
    EXPECT_EQ(cap.loops, 1);
  }
}

TEST_F(Cutting, RunsOnSeveralThreads) {
  Load(MakePlate(&partition, {}), 1e-3);
  std::vector<std::thread> threads;
  std::array<double, 4> areas{};
  // The lambda refers to the array element itself, so each thread adds to its own number and no
  // lock is needed. The body is shared, while Cut makes a context of its own per call.
  for (double& area : areas)
    threads.emplace_back([&] {
      // Runs through the heights 0.1 to 1.9 and leaves out 0 and 2, where the plane would lie in a
      // side and give no area.
      for (int i = 1; i < 20; ++i) {
        const OlGePlane plane({0, 0, i * 0.1}, {0, 0, 1});
        area += Cut(body, plane.normal(), Square(plane, 20)).area;
      }
    });
  for (std::thread& thread : threads) thread.join();
  for (double area : areas) EXPECT_NEAR(area, 19 * (80 - 9 * c_pi), 1);
}

}  // namespace
