/*
 * Holds the modeler's faces, boxes, T-splines and triangulation against geometry worked out by
 * hand. The face tests make bodies in a partition of their own and compare what the mix functions
 * say of a face with its facets or with known numbers. The triangulation tests gather loops of
 * points, the outer one counterclockwise and holes clockwise, and pass them to ExpectFilled, which
 * judges the triangles by count, area and sides.
 */
#include "FacetedBody.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/modeler/shapes/MIxTriangulate.h"

#include <cmath>
#include <functional>
#include <random>

namespace {

TEST(Faces, KnowTheirKind) {
  MIxPartition partition;
  // The order matters, as the loop below stops at the first predicate that holds. The cone of 3
  // and 2.5 must be turned down by is_StronglyConicalFace before is_ConicalFace is asked.
  bool (*const kinds[])(const MIxFACE&) = {mix::is_PlanarFace,  mix::is_CylindricalFace, mix::is_StronglyConicalFace,
                                           mix::is_ConicalFace, mix::is_SphericalFace,   mix::is_ToroidalFace,
                                           mix::is_SplineFace};
  const MIxBODY bodies[] = {mix::make_box(&partition, {1, 1, 1}),
                            mix::make_cone(&partition, 1, 1, 1),
                            mix::make_cone(&partition, 3, 1, 1),
                            mix::make_cone(&partition, 3, 2.5, 1),
                            mix::make_torus(&partition, 0, 1),
                            mix::make_torus(&partition, 3, 1),
                            MakePebble(&partition, {})};
  for (int i = 0; i < 7; ++i) {
    const MIxFACE face = mix::get_all_faces(bodies[i]).front();
    int first = 0;
    while (first < 7 && !kinds[first](face)) ++first;
    EXPECT_EQ(first, i);
  }
  const auto edgeOf = [](const MIxBODY& body) { return mix::get_all_edges(body).front(); };
  EXPECT_TRUE(mix::is_LinearEdge(edgeOf(bodies[0])) && !mix::is_CircularEdge(edgeOf(bodies[0])));
  EXPECT_TRUE(mix::is_CircularEdge(edgeOf(bodies[1])));
  EXPECT_TRUE(mix::is_IntcurveEdge(edgeOf(bodies[6])));
}

// For every point of every face: its parameters lead back to it, the derivatives are those of the position, and the
// normal is square to them, on the side that handedness and sense say.
TEST(Faces, ParametersPositionsAndNormalsAgree) {
  MIxPartition partition;
  for (const SampleBody& sample : AllSampleBodies())
    for (const FacetedFace& faceted : Facet(sample.make(&partition, c_place), {.tolerance = 0.2}).faces) {
      SCOPED_TRACE(sample.name);
      const MIxFACE& face = faceted.face;
      const MIxSURFACE surface = mix::get_surface_equation(face);
      for (std::size_t i = 0; i < faceted.points.size(); ++i) {
        const OlGePoint3d& point = faceted.points[i];
        const OlGePoint2d& uv = faceted.uvs[i];
        EXPECT_LT(mix::face_position(face, uv).distanceTo(point), 1e-9);
        // Positions are compared and not parameters, because on a seam or at a pole several
        // parameters belong to one point.
        EXPECT_LT(mix::face_position(face, mix::param_surface(surface, point)).distanceTo(point), 1e-6);
        // Freeform faces even their normals out where three of them meet.
        EXPECT_LT((mix::face_normal(face, uv) - faceted.normals[i]).length(), mix::is_SplineFace(face) ? 0.02 : 1e-5);

        OlGeVector3d du, dv;
        mix::eval_surface(surface, uv, du, dv);
        const double h = 1e-6;
        const OlGeVector3d alongU = (mix::face_position(face, {uv.x + h, uv.y}) - point) / h;
        const OlGeVector3d alongV = (mix::face_position(face, {uv.x, uv.y + h}) - point) / h;
        EXPECT_LT((du - alongU).length() + (dv - alongV).length(), 1e-3);
        const double side = du.crossProduct(dv).dotProduct(faceted.normals[i]);
        // At a pole one derivative vanishes and the triple product with it, so its sign says
        // nothing there.
        const bool isPole = std::abs(side) < 1e-6;
        // A left-handed surface and a reversed face each turn the side round; both together cancel
        // out and must give a positive side.
        EXPECT_TRUE(isPole || (side < 0) == (mix::is_surface_left_handed(surface) != mix::is_ReverseFace(face)));
      }
    }
}

TEST(Faces, PlanesAreExactWhereNothingTurnsThem) {
  MIxPartition partition;
  // A translation leaves directions as they are, so the normal can be compared with == instead of
  // a tolerance.
  const MIxBODY flat = mix::make_box(&partition, {0.7, 0.3, 0.1}, OlGeMatrix3d::translation({0.1, 0.2, 0.3}));
  const OlGeVector3d normal = mix::plane_normal(mix::get_all_faces(flat)[1]);
  EXPECT_TRUE(normal.x == 0 && normal.y == 0 && normal.z == 1);

  const MIxFACE drilled = mix::get_all_faces(MakePlate(&partition, {}))[1];
  EXPECT_EQ(mix::point_in_face({1, 1, 2}, drilled), 1);
  // (5, 4) is on the axis of the hole: within the outer border, yet not on the face.
  EXPECT_EQ(mix::point_in_face({5, 4, 2}, drilled), 0);
  EXPECT_EQ(mix::point_in_face({11, 1, 2}, drilled), 0);
}

TEST(Faces, AxesOfRoundOnes) {
  MIxPartition partition;
  OlGePoint3d point;
  OlGeVector3d axis;
  const MIxFACE hole = mix::get_all_faces(MakePlate(&partition, {})).back();
  ASSERT_TRUE(mix::get_face_axis(hole, point, axis));
  EXPECT_EQ(point, OlGePoint3d(5, 4, 0));
  EXPECT_EQ(axis, OlGeVector3d(0, 0, 1));
  EXPECT_NEAR(mix::get_def_cone(mix::get_surface_equation(hole)).length(), 3, 1e-12);
  // The normal of a hole looks towards its axis.
  const OlGePoint3d start = mix::get_position(mix::get_start_vertex(mix::get_all_edges(hole).front()));
  const OlGeVector3d normal = mix::face_normal(hole, mix::param_surface(mix::get_surface_equation(hole), start));
  EXPECT_GT((point - start).dotProduct(normal), 0);
  EXPECT_FALSE(mix::get_face_axis(mix::get_all_faces(MakePlate(&partition, {})).front(), point, axis));
}

TEST(Faces, Curvatures) {
  MIxPartition partition;
  // A torus with ring 0 and tube 2 is a ball, 1/2 both ways. A cylinder of radius 4 has 1/4 around
  // and 0 along. For ring 5 and tube 1 the tube gives 1; around the axis it is 1 / (5 + 1) on the
  // outside at v = 0 and -1 / (5 - 1) on the inside at v = pi, where the surface bends the other
  // way.
  const struct {
    MIxBODY body;
    OlGePoint2d uv;
    double first, second;
  } cases[] = {{mix::make_torus(&partition, 0, 2), {1, 0.3}, 0.5, 0.5},
               {mix::make_cone(&partition, 4, 4, 1), {0.5, 1}, 0.25, 0},
               {mix::make_torus(&partition, 5, 1), {1, 0}, 1, 1.0 / 6},
               {mix::make_torus(&partition, 5, 1), {1, c_pi}, 1, -1.0 / 4},
               {mix::make_box(&partition, {1, 1, 1}), {0, 0}, 0, 0}};
  for (const auto& c : cases) {
    OlGeVector3d direction;
    double first, second;
    mix::surface_curvature(mix::get_surface_equation(mix::get_all_faces(c.body).front()), c.uv, direction, first,
                           second);
    EXPECT_NEAR(first, c.first, 1e-9);
    EXPECT_NEAR(second, c.second, 1e-9);
  }
}

TEST(Boxes, EncloseTightly) {
  MIxPartition partition;
  for (const SampleBody& sample : AllSampleBodies()) {
    const MIxBODY body = sample.make(&partition, c_place);
    BBox points;
    for (const FacetedFace& face : Facet(body, {.tolerance = 1e-3}).faces) {
      BBox box;
      for (const OlGePoint3d& point : face.points) box.Extend(point);
      points.Extend(box);
      // If adding the points leaves the diagonal of the face's box as it was, none of them lies
      // outside.
      BBox whole = mix::get_entity_box(face.face);
      whole.Extend(box);
      EXPECT_LT(whole.Diagonal() - mix::get_entity_box(face.face).Diagonal(), 1e-9) << sample.name;
    }
    // The opposite bound: the body's box may differ from that of its points by no more than 2
    // percent.
    EXPECT_NEAR(mix::get_entity_box(body).Diagonal(), points.Diagonal(), 0.02 * points.Diagonal()) << sample.name;
  }
}

TEST(TSplines, AreSeenThroughTheirOwnHandles) {
  MIxPartition partition;
  EXPECT_TRUE(TSxBODY(mix::make_box(&partition, {1, 1, 1})).IsNULL());

  // A strip of two quads.
  const std::vector<OlGePoint3d> points{{0, 0, 0}, {1, 0, 0}, {2, 0, 1}, {0, 1, 0}, {1, 1, 0}, {2, 1, 1}};
  // The quads have 8 sides and share the one between points 1 and 4, which leaves 7 edges, 6 of
  // them on the border.
  const std::uint32_t corners[] = {0, 1, 4, 3, 1, 2, 5, 4};
  const TSxBODY strip(mix::make_quads(&partition, points, corners));
  ASSERT_TRUE(strip.is_BODY());
  const std::vector<TSxEDGE> edges = strip.get_all_edges();
  ASSERT_EQ(edges.size(), 7);
  EXPECT_EQ(std::count_if(edges.begin(), edges.end(), [](const TSxEDGE& edge) { return edge.is_on_border(); }), 6);
  // This handle was taken before the flags are set and must still show them, so it may not answer
  // from what it read earlier.
  mix::set_edge_flags(edges[1], TSxEDGE::Creased | TSxEDGE::OnSymmetryBorder);
  EXPECT_TRUE(edges[1].is_creased() && edges[1].is_on_symmetry_border() && !edges[1].is_partial_creased());
  EXPECT_FALSE(edges[0].is_creased());
  EXPECT_EQ(strip.get_all_vertices()[5].get_position(false), points[5]);
  EXPECT_TRUE(TSxFACE(edges[0]).IsNULL());
  EXPECT_EQ(TSxENTITY(edges[2]), edges[2]);

  std::vector<OlGePoint3d> at;
  std::vector<OlGeVector3d> normals;
  std::vector<OlGePoint2d> curvatures;
  std::vector<std::int32_t> indices;
  ASSERT_TRUE(strip.facet_body(0.01, at, normals, curvatures, indices));
  EXPECT_TRUE(at.size() == normals.size() && at.size() == curvatures.size() && indices.size() % 3 == 0);
  // Kept now because facet_face fills the same vector. It has to replace the contents: if it
  // appended, one quad could not come to half of the whole.
  const std::size_t whole = indices.size();
  ASSERT_TRUE(strip.get_all_faces()[0].facet_face(false, 0.01, at, normals, indices));
  EXPECT_EQ(2 * indices.size(), whole);
  ASSERT_TRUE(edges[0].facet_edge(false, 0.01, at));
  EXPECT_EQ(at.front(), points[0]);
  EXPECT_FALSE(TSxFACE().facet_face(false, 0.01, at, normals, indices));
}

// Regions with a known area; every side of the loops must be a side of exactly one triangle.
void ExpectFilled(const std::vector<OlGePoint2d>& points, const std::vector<std::int32_t>& ends) {
  const auto cross = [&](std::int32_t a, std::int32_t b, std::int32_t c) {
    const OlGeVector2d ab = points[b] - points[a], ac = points[c] - points[a];
    return ab.x * ac.y - ab.y * ac.x;
  };
  std::vector<std::int32_t> triangles;
  MIxTriangulate(points, ends, triangles);
  // With every point used as a corner, n points and h holes take n + 2h - 2 triangles. ends counts
  // the outer loop too, so h is ends.size() - 1. A square with a square hole gives 8 + 4 - 4 = 8.
  EXPECT_EQ(triangles.size() / 3, points.size() + 2 * ends.size() - 4);
  // Sides are counted with their direction, since neighbouring triangles run along a common side
  // in opposite ways.
  std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t> sides;
  double area = 0, truth = 0;
  for (std::size_t i = 0; i < triangles.size(); i += 3) {
    const std::int32_t* corner = &triangles[i];
    const double twice = cross(corner[0], corner[1], corner[2]);
    EXPECT_GT(twice, 0);
    area += twice / 2;
    for (int k = 0; k < 3; ++k) ++sides[{corner[k], corner[(k + 1) % 3]}];
  }
  std::int32_t begin = 0;
  for (std::int32_t end : ends) {
    for (std::int32_t i = begin; i < end; ++i) {
      const std::int32_t next = i + 1 == end ? begin : i + 1;
      // The shoelace sum, in which clockwise holes take their area off.
      truth += (points[i].x * points[next].y - points[i].y * points[next].x) / 2;
      // The region lies to the left of its loops, so a triangle with the reversed side would lie
      // outside. The extra parentheses keep the macro from splitting at the comma.
      EXPECT_EQ((sides[{i, next}]), 1);
      EXPECT_EQ((sides[{next, i}]), 0);
    }
    begin = end;
  }
  EXPECT_NEAR(area, truth, 1e-9 * truth);
}

// Adds a loop that runs counterclockwise for a sense of 1 and clockwise for -1. The radius is
// asked anew for each corner, which makes the outline ragged, and ends receives the index after
// the loop's last point.
void AddRing(std::vector<OlGePoint2d>& points, std::vector<std::int32_t>& ends, const OlGePoint2d& centre, int count,
             double sense, std::function<double()> radius) {
  for (int i = 0; i < count; ++i) {
    const double angle = sense * 2 * c_pi * i / count, reach = radius();
    points.push_back({centre.x + reach * std::cos(angle), centre.y + reach * std::sin(angle)});
  }
  ends.push_back(static_cast<std::int32_t>(points.size()));
}

TEST(Triangulation, FillsRaggedRegionsWithHoles) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> ragged(0.3, 1);
  for (int round = 0; round < 200; ++round) {
    std::vector<OlGePoint2d> points;
    std::vector<std::int32_t> ends;
    // The rings cannot meet. Holes reach at most 1.4 and their centres are 3 apart; the farthest
    // get to about 4.24 + 1.4 = 5.64 from the middle. The outer corners keep at least 7.9, and in
    // round 1, the first with holes, the chords between its 6 corners stay beyond 7.9 * cos(pi /
    // 6) = 6.84.
    AddRing(points, ends, {0, 0}, 5 + round, 1, [&] { return 10 * (0.7 + 0.3 * ragged(random)); });
    for (double x : {-3.0, 0.0, 3.0})
      for (double y : {-3.0, 0.0, 3.0})
        if (round % 3) AddRing(points, ends, {x, y}, 3 + round % 17, -1, [&] { return 1.4 * ragged(random); });
    ExpectFilled(points, ends);
    // ExpectFilled does not end the test by itself, so the loop stops here at the first bad round
    // and names it.
    if (testing::Test::HasFailure()) FAIL() << round;
  }
}

TEST(Triangulation, KeepsPointsOnStraightSides) {
  std::vector<OlGePoint2d> points;
  std::vector<std::int32_t> ends;
  const auto addSquare = [&](double low, double high, int steps, bool hole) {
    const OlGePoint2d corners[] = {{low, low}, {high, low}, {high, high}, {low, high}};
    for (int side = 0; side < 4; ++side)
      for (int i = 0; i < steps; ++i) {
        // A hole visits the corners in the order 0, 3, 2, 1 and so runs clockwise. A side leaves
        // out its last corner, which the next side adds as its first.
        const OlGePoint2d a = corners[hole ? (4 - side) % 4 : side], b = corners[hole ? 3 - side : (side + 1) % 4];
        points.push_back({a.x + (b.x - a.x) * i / steps, a.y + (b.y - a.y) * i / steps});
      }
    ends.push_back(static_cast<std::int32_t>(points.size()));
  };
  addSquare(0, 10, 7, false);
  // 28 points must give 28 + 2 - 4 = 26 triangles. Dropping one from the middle of a side would
  // show in the count and in the sides.
  ExpectFilled(points, ends);
  addSquare(1, 4, 3, true);
  addSquare(6, 9, 5, true);
  ExpectFilled(points, ends);
}

}  // namespace
