/*
 * Tests bodies whose smooth faces are shaped by a cage of points and quads. Small builders make
 * the cages, and SeamsOf gathers what neighbouring faces say at the points they share, so that
 * normals and curvatures can be compared across edges. Other tests count triangles to see that
 * fineness follows the shape, change a body through its recipe, compare a patch's own bound on its
 * bend with samples, and feed in folded or flattened quads. The cages rely on consistent winding
 * and on shared corner numbers; otherwise the quads would not join into one surface.
 */
#include "FacetedBody.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/modeler/shapes/MIxQuadPatches.h"
#include "host/modeler/shapes/MIxRecipe.h"

#include <algorithm>
#include <cmath>

namespace {

// What the faces of a body say at the points that they share.
struct Seam {
  // Both lists run in step: entry i of each comes from the same facet point. A point inside a face
  // has one entry.
  std::vector<OlGeVector3d> normals;
  std::vector<OlGePoint2d> curvatures;
};
using Seams = std::map<std::array<double, 3>, Seam>;

// Points meet only if their coordinates are exactly equal. If two faces differed in the last bit,
// each would get an entry of its own and no break would show.
Seams SeamsOf(const TSxBODY& body, double tolerance) {
  Seams seams;
  for (const TSxFACE& face : body.get_all_faces()) {
    std::vector<OlGePoint3d> points;
    std::vector<OlGeVector3d> normals;
    std::vector<OlGePoint2d> curvatures;
    std::vector<std::int32_t> indices;
    EXPECT_TRUE(face.facet_face(tolerance, points, normals, curvatures, indices));
    for (std::size_t i = 0; i < points.size(); ++i) {
      Seam& seam = seams[{points[i].x, points[i].y, points[i].z}];
      seam.normals.push_back(normals[i]);
      seam.curvatures.push_back(curvatures[i]);
    }
  }
  return seams;
}

double LargestBreak(const Seams& seams) {
  double largest = 0;
  for (const auto& [point, seam] : seams)
    for (const OlGeVector3d& normal : seam.normals)
      largest = std::max(largest, (normal - seam.normals.front()).length());
  return largest;
}

// Three quads meet at eight of its corners.
TEST(Freeform, FacesMeetWithoutABreakButForCreases) {
  MIxPartition partition;
  const TSxBODY pebble(MakePebble(&partition, {}));
  EXPECT_LT(LargestBreak(SeamsOf(pebble, 0.01)), 1e-9);

  // A crease that fades out at both ends, and one that runs all around.
  const std::vector<TSxEDGE> edges = pebble.get_all_edges();
  mix::set_edge_flags(edges[0], TSxEDGE::Creased);
  // Setting a flag must keep the edges as they are, as the loop below goes on using the list
  // fetched before.
  EXPECT_EQ(pebble.get_all_edges(), edges);
  // Picks the edges centred on z = 0, the ring of eight around the middle of the pebble.
  for (const TSxEDGE& edge : edges)
    if (std::abs(edge.get_entity_box(false, false).Center().z) < 1e-9) mix::set_edge_flags(edge, TSxEDGE::Creased);
  const Seams seams = SeamsOf(pebble, 0.01);
  // A difference of 0.2 is an angle of about 11.5 degrees.
  EXPECT_GT(LargestBreak(seams), 0.2);
  for (const auto& [point, seam] : seams) {
    // Looks only well below the ring, where the faces must still meet within 0.02, about 1.1
    // degrees.
    if (point[2] > -0.5) continue;
    for (const OlGeVector3d& normal : seam.normals) EXPECT_LT((normal - seam.normals.front()).length(), 0.02);
  }
}

TEST(Freeform, AnyNumberOfQuadsMayMeet) {
  for (std::uint32_t count : {3u, 5u, 8u}) {
    // Point 0 is the centre in which all quads meet.
    std::vector<OlGePoint3d> cage{{0, 0, 0.5}};
    std::vector<std::uint32_t> corners;
    for (std::uint32_t i = 0; i < 2 * count; ++i) {  // spokes and, further out, the corners between them
      const double angle = c_pi * i / count, radius = i % 2 ? 1.5 : 1;
      // The uneven heights keep the star from being flat or regular.
      cage.push_back({radius * std::cos(angle), radius * std::sin(angle), 0.4 * std::sin(1.7 * i)});
      // Centre, spoke, outer corner, next spoke. The remainder leads the last quad back to the
      // first spoke: for three quads and i = 4 it is 0, 5, 6, 1.
      if (i % 2 == 0) corners.insert(corners.end(), {0, i + 1, i + 2, (i + 2) % (2 * count) + 1});
    }
    MIxPartition partition;
    const TSxBODY star(mix::make_quads(&partition, cage, corners));
    EXPECT_LT(LargestBreak(SeamsOf(star, 0.001)), 1e-9) << count;
    mix::set_edge_flags(star.get_all_faces()[0].get_all_edges()[0], TSxEDGE::Creased);  // fades out in the middle
    const Seams seams = SeamsOf(star, 0.001);
    const OlGePoint3d middle = star.get_all_vertices()[0].get_position(false);
    // Throws if no face gives exactly the position of the vertex.
    const Seam& seam = seams.at({middle.x, middle.y, middle.z});
    // One normal from each quad. They must agree even though a creased edge ends here.
    EXPECT_EQ(seam.normals.size(), count);
    for (const OlGeVector3d& normal : seam.normals) EXPECT_LT((normal - seam.normals[0]).length(), 1e-9) << count;
  }
}

// A closed cage, long and even, with a spike at one end.
MIxBODY MakeSpikedRod(MIxPartition& partition, double spike) {
  // Each ring has 4 points, so c_last = 44 is the first number of the twelfth ring.
  constexpr std::uint32_t c_rings = 12, c_last = 4 * (c_rings - 1);
  std::vector<OlGePoint3d> cage;
  // The two caps come first, the lower one reversed to face down. The sides follow with four quads
  // between each pair of rings, 46 quads in all.
  std::vector<std::uint32_t> corners{3, 2, 1, 0, c_last, c_last + 1, c_last + 2, c_last + 3};
  for (std::uint32_t i = 0; i < 4 * c_rings; ++i) {
    cage.push_back({std::cos(i * c_pi / 2), std::sin(i * c_pi / 2), double(i / 4)});
    // The next point on the same ring: 6 goes to 7, and 7 goes back to 4.
    const std::uint32_t next = i / 4 * 4 + (i + 1) % 4;
    if (i < c_last) corners.insert(corners.end(), {i, next, next + 4, i + 4});
  }
  // Pulls one corner of the lower cap sideways; with a spike of 12 its x goes from 1 to 13.
  cage[0].x += spike;
  return mix::make_quads(&partition, cage, corners);
}

TEST(Freeform, EachPatchIsAsFineAsItNeeds) {
  MIxPartition partition;
  const MIxBODY even = MakeSpikedRod(partition, 0), spiked = MakeSpikedRod(partition, 12);
  for (const double tolerance : {0.1, 0.03, 0.004}) {
    const std::vector<FacetedFace> faces = Facet(spiked, {.tolerance = tolerance}).faces;
    // Face 30 is the side quad between rings 7 and 8, far from the spike, and must not get finer
    // because of it.
    EXPECT_EQ(faces[30].indices.size(), Facet(even, {.tolerance = tolerance}).faces[30].indices.size());
    // Face 0 is the cap that holds the spike.
    EXPECT_GT(faces[0].indices.size(), 4 * faces[30].indices.size());
    EXPECT_GT(VolumeOfClosed(faces), 0);
  }
}

// Those that are not named keep their triangles and normals.
TEST(Freeform, ResizingNamesTheFacesThatChange) {
  MIxPartition partition;
  const MIxBODY rod = MakeSpikedRod(partition, 0);
  MIxRecipe recipe = mix::get_recipe(rod);
  const mix::Refinement fine{.tolerance = 0.004};
  // Refers to recipe, so each call applies the changes made to it since the last one. The bounds
  // say how many faces may be reported as changed.
  const auto expectResized = [&](std::size_t fewest, std::size_t most) {
    const std::vector<FacetedFace> before = Facet(rod, fine).faces;
    const mix::FaceChanges changes = mix::resize(rod, recipe);
    EXPECT_EQ(changes.all, mix::get_all_faces(rod));
    EXPECT_GE(changes.modified.size(), fewest);
    EXPECT_LE(changes.modified.size(), most);
    const std::vector<FacetedFace> after = Facet(rod, fine).faces;
    // The same index means the same face before and after, as resizing keeps the faces and their
    // order.
    for (std::size_t i = 0; i < before.size(); ++i)
      if (!std::ranges::count(changes.modified, before[i].face)) {
        EXPECT_EQ(before[i].indices, after[i].indices) << i;
        EXPECT_TRUE(std::ranges::equal(before[i].normals, after[i].normals)) << i;
      }
  };
  // An unchanged recipe must report no face.
  expectResized(0, 0);
  recipe.points[0].x += 12;
  // Point 0 is a corner of three quads, but at least five must change, since a point also shapes
  // the faces around its own. The upper bound is well below the 46 faces of the rod.
  expectResized(5, 20);
  // The cage point now lies at x = 13; the surface is only drawn towards it, so the test asks for
  // no more than 4.
  EXPECT_GT(mix::get_entity_box(rod).max.x, 4);
  // One flag per edge; the entries added here are 0.
  recipe.edgeFlags.resize(mix::get_all_edges(rod).size());
  recipe.edgeFlags[0] = TSxEDGE::Creased;  // fades out at both ends, so it changes normals alone
  expectResized(2, 20);

  // Swaps two points and renumbers the corners to match, so the shape stays the same and only the
  // numbering differs.
  std::swap(recipe.points[0], recipe.points[1]);
  for (std::uint32_t& corner : recipe.corners)
    if (corner < 2) corner = 1 - corner;
  EXPECT_TRUE(mix::resize(rod, recipe).all.empty()) << "its vertices would change places";
}

// Each triangle becomes three quads.
struct Cage {
  // The given points stay in front, so the triangles' numbers remain valid; middles and centres
  // are appended.
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> corners;

  Cage(std::vector<OlGePoint3d> of, const std::vector<std::uint32_t>& triangles) : points(std::move(of)) {
    // Keyed by the smaller and the larger number, so the two triangles at an edge find the same
    // middle. With a middle each, their quads would not be joined.
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> middles;
    const auto add = [&](const OlGePoint3d& point) {
      points.push_back(point);
      return static_cast<std::uint32_t>(points.size() - 1);
    };
    const auto between = [&](std::uint32_t a, std::uint32_t b) {
      const auto [middle, isNew] = middles.try_emplace(std::minmax(a, b));
      if (isNew) middle->second = add(points[a] + (points[b] - points[a]) / 2);
      return middle->second;
    };
    for (std::size_t i = 0; i < triangles.size(); i += 3) {
      const std::uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
      const std::uint32_t ab = between(a, b), bc = between(b, c), ca = between(c, a);
      const std::uint32_t all = add(points[a] + ((points[b] - points[a]) + (points[c] - points[a])) / 3);
      // Each quad runs from a corner over the middle of a side and the centre to the middle of the
      // other side, which keeps the winding of the triangle.
      corners.insert(corners.end(), {a, ab, all, ca, b, bc, all, ab, c, ca, all, bc});
    }
  }
};

double LargestBendOf(const MIxPatch& patch) {
  constexpr int c_grid = 40;
  double largest = 0;
  for (int i = 0; i <= c_grid; ++i)
    for (int j = 0; j <= c_grid; ++j) {
      const OlGePoint2d uv{double(i) / c_grid, double(j) / c_grid};
      const MIxSurface::Point p = patch.At(uv);
      const OlGeVector3d normal = patch.NormalAt(uv, p);
      // Bounds the second derivative along the normal for parameter steps of at most 1 each way;
      // the mixed term occurs twice, hence the 2.
      largest = std::max(largest, std::abs(p.duu.dotProduct(normal)) + 2 * std::abs(p.duv.dotProduct(normal)) +
                                      std::abs(p.dvv.dotProduct(normal)));
    }
  return largest;
}

// The triangles of a patch are as small as its bend asks. That of a flat tetrahedron is largest in a small spot.
TEST(Freeform, APatchKnowsHowMuchItBendsWhereItsNormalTurnsQuickly) {
  for (const double height : {0.02, 0.5, 3.0}) {
    const Cage cage({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {1, 1, height}}, {0, 2, 1, 0, 1, 3, 1, 2, 3, 2, 0, 3});
    const MIxQuadPatches patches(cage.points, cage.corners, MIxQuadPatches::EdgesOf(cage.corners));
    // A tetrahedron has four triangles, which give twelve quads.
    for (std::int32_t quad = 0; quad < 12; ++quad) {
      const MIxPatch patch(patches.PatchOf(quad));
      // The samples can only miss the true maximum, never exceed it, so a bound below them is
      // certainly too small.
      EXPECT_LE(LargestBendOf(patch), patch.Bend()) << height << ", quad " << quad;
    }
  }
}

TEST(Freeform, EveryNormalIsAUnitVectorAlsoAlongFoldedAndFlattenedQuads) {
  // Points 1 to 6 lie on one line, so the triangles 3 2 4, 2 1 6, 2 6 4 and 4 6 5 have no area.
  const Cage cage({{4, -2, 0}, {6, 0, 0}, {4, 0, 0}, {2, 0, 0}, {1, 0, 0}, {3, 0, 0}, {5, 0, 0}, {3, 2, 0}},
                  {0, 1, 2, 0, 2, 3, 3, 2, 4, 2, 1, 6, 2, 6, 4, 4, 6, 5, 5, 6, 7, 4, 5, 7});
  MIxPartition partition;
  // Unit length is checked for each point by FacetCollector::OnPoint. Eight triangles make the 24
  // faces.
  EXPECT_EQ(Facet(mix::make_quads(&partition, cage.points, cage.corners), {.tolerance = 0.01}).faces.size(), 24u);
}

TEST(Freeform, NormalsOutliveAFold) {
  MIxPartition partition;
  const OlGePoint3d cage[] = {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}};
  // Two quads on the same four points, wound in opposite ways: a closed body without thickness,
  // which turns by 180 degrees at its border.
  const std::uint32_t backToBack[] = {0, 1, 2, 3, 3, 2, 1, 0};
  const std::vector<FacetedFace> faces =
      Facet(mix::make_quads(&partition, cage, backToBack), {.tolerance = 0.01}).faces;
  ASSERT_EQ(faces.size(), 2);
  for (const OlGeVector3d& normal : faces[0].normals) EXPECT_NEAR(normal.z, 1, 1e-9);
  for (const OlGeVector3d& normal : faces[1].normals) EXPECT_NEAR(normal.z, -1, 1e-9);
}

TEST(Freeform, CurvatureRunsOnWhereFourQuadsMeet) {
  constexpr std::uint32_t c_around = 9, c_section = 7;
  std::vector<OlGePoint3d> cage;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t i = 0; i < c_around; ++i)
    for (std::uint32_t j = 0; j < c_section; ++j) {
      // The thickness varies between 0.7 and 1.3 around the ring, so the curvature changes from
      // place to place.
      const double u = 2 * c_pi * i / c_around, v = 2 * c_pi * j / c_section, thickness = 1 + 0.3 * std::cos(2 * u);
      const double radius = 4 + thickness * std::cos(v);
      cage.push_back({radius * std::cos(u), radius * std::sin(u), thickness * std::sin(v)});
      // Both directions wrap round: from row 8 next is 0, and from j = 6 above is 0. Thus four
      // quads meet at each of the 63 points.
      const std::uint32_t next = (i + 1) % c_around * c_section, above = (j + 1) % c_section;
      corners.insert(corners.end(), {i * c_section + j, next + j, next + above, i * c_section + above});
    }
  MIxPartition partition;
  const Seams seams = SeamsOf(TSxBODY(mix::make_quads(&partition, cage, corners)), 0.01);
  std::size_t shared = 0;
  for (const auto& [point, seam] : seams) {
    shared += seam.curvatures.size() > 1;
    for (const OlGePoint2d& curvature : seam.curvatures)
      EXPECT_TRUE(std::abs(curvature.x - seam.curvatures.front().x) < 1e-6 &&
                  std::abs(curvature.y - seam.curvatures.front().y) < 1e-6);
  }
  // More than the 63 corners must be shared, so points along the edges have been compared as well.
  EXPECT_GT(shared, 63);
}

}  // namespace
