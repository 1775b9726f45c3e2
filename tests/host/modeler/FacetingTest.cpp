/*
 * Checks what the faceter delivers for the sample bodies and how it behaves on bad input and under
 * time limits. The parameterised tests build one body each, facet it at several refinements and
 * compare the triangles with the known volume, the exact surface and the edges. The later tests
 * need no sample: they look at texture coordinates, single edges, stale faces, time-outs and the
 * mesh manager. Order matters in those on time-outs and on the manager, because a forced time-out,
 * a refinement or a registered manager affects later calls.
 */
#include "FacetedBody.h"
#include "host/utility/UTxResultMessageParent.h"

#include <cmath>
#include <limits>

namespace {

// A new fixture is made for each test and body, so no body is left over in the partition from
// another test.
class Faceting : public testing::TestWithParam<SampleBody> {
 protected:
  MIxPartition partition;
};
INSTANTIATE_TEST_SUITE_P(Bodies, Faceting, testing::ValuesIn(AllSampleBodies()),
                         [](const auto& info) { return std::string(info.param.name); });

// At every fineness the triangles close, and the volume goes towards the true one.
TEST_P(Faceting, ClosesAtEveryTolerance) {
  const MIxBODY body = GetParam().make(&partition, c_place);
  ASSERT_FALSE(body.IsNULL());
  const double finest = VolumeOfClosed(Facet(body, {.tolerance = 1e-3}).faces);
  // Without a formula the finest result is its own truth. The check below then holds by itself,
  // and the loop still tests that coarser runs come closer step by step.
  const double truth = GetParam().volume ? GetParam().volume : finest;
  EXPECT_NEAR(finest, truth, 1e-3 * truth);

  // Infinity lets the first and coarsest run pass with any error.
  double previous = std::numeric_limits<double>::infinity();
  // The list must go from coarse to fine, as each error is compared with the one before. The first
  // entry names its type so that the list's type can be deduced.
  for (const mix::Refinement& refinement :
       {mix::Refinement{}, {.tolerance = 0.3}, {.tolerance = 0.03}, {.tolerance = 0.01}}) {
    const double off = std::abs(VolumeOfClosed(Facet(body, refinement).faces) - truth);
    // Bodies with flat faces alone may give the same triangles every time; the 1e-9 absorbs
    // rounding there.
    EXPECT_LE(off, previous + 1e-9) << refinement.tolerance;
    previous = off;
  }
  // Only the checks inside VolumeOfClosed matter here: limits on angle and edge length must not
  // open the surface either.
  VolumeOfClosed(Facet(body, {.tolerance = 0.1, .angle = 11, .maxEdgeLength = 0.9}).faces);
}

TEST_P(Faceting, KeepsItsTolerances) {
  const MIxBODY body = GetParam().make(&partition, c_place);
  for (double tolerance : {0.2, 0.01})
    for (const FacetedFace& face : Facet(body, {.tolerance = tolerance}).faces) {
      const MIxSURFACE surface = mix::get_surface_equation(face.face);
      double worst = 0;
      for (std::size_t i = 0; i < face.indices.size(); i += 3) {
        OlGeVector3d middle;
        // Sums up the centroid of the triangle, the point at which its distance from the surface
        // is measured.
        for (int k = 0; k < 3; ++k) middle += face.points[face.indices[i + k]].asVector() / 3;
        const OlGePoint3d point = OlGePoint3d() + middle;
        // Takes the centroid to surface parameters and back to a point on the face; the distance
        // between the two is the error of the triangle.
        worst = std::max(worst, mix::face_position(face.face, mix::param_surface(surface, point)).distanceTo(point));
      }
      EXPECT_LE(worst, tolerance);
    }

  const double angle = 9, length = 0.7;
  for (const FacetedFace& face : Facet(body, {.angle = angle}).faces)
    for (std::size_t i = 0; i < face.indices.size(); ++i) {
      // Next corner within the same triangle: 3 goes to 4, and 5 goes back to 3.
      const std::size_t next = i % 3 == 2 ? i - 2 : i + 1;
      const double cosine = face.normals[face.indices[i]].dotProduct(face.normals[face.indices[next]]);
      // Each direction of a cell may turn by 9 degrees, so a diagonal may reach 18, a cosine of
      // about 0.951.
      EXPECT_GE(cosine, std::cos(2 * angle * c_pi / 180)) << "the diagonal of a cell turns in both directions";
    }
  for (const FacetedFace& face : Facet(body, {.maxEdgeLength = length}).faces)
    for (const FacetedFace::Border& border : face.borders) {
      // Measures the first piece of the border, which ends at b when there are no points between.
      const std::int32_t next = border.first >= 0 ? border.first : border.b;
      EXPECT_LE(face.points[border.a].distanceTo(face.points[next]), length + 1e-9);
    }
}

// Each edge is announced to both its faces, with the same points, exactly from vertex to vertex.
TEST_P(Faceting, AnnouncesEdges) {
  const MIxBODY body = GetParam().make(&partition, c_place);
  std::map<MIxEDGE, std::vector<std::vector<OlGePoint3d>>> lines;
  for (const FacetedFace& face : Facet(body, {.tolerance = 0.01}).faces) {
    EXPECT_EQ(face.borders.size(), mix::get_all_edges(face.face).size());
    for (const FacetedFace::Border& border : face.borders) {
      std::vector<OlGePoint3d> line{face.points[border.a]};
      // With first at -1 the loop does not run and the line is just its two ends.
      for (std::int32_t i = border.first; i >= 0 && i <= border.last; ++i) line.push_back(face.points[i]);
      line.push_back(face.points[border.b]);
      // The two faces may run along an edge in opposite directions. Lines are turned to begin at
      // the start vertex, and the distance must be exactly 0 for that, so ends have to be the
      // vertex positions bit for bit.
      if (mix::get_position(mix::get_start_vertex(border.edge)).distanceTo(line.front()) > 0)
        std::reverse(line.begin(), line.end());
      lines[border.edge].push_back(line);
    }
  }
  EXPECT_EQ(lines.size(), mix::get_all_edges(body).size());
  for (const auto& [edge, both] : lines) {
    // Stops the test here, since both[1] is read below.
    ASSERT_EQ(both.size(), 2);
    std::vector<OlGePoint3d> alone;
    // Uses the tolerance of the faces above, so that an edge cut on its own must give the same
    // number of points.
    mix::tessellate_edge(edge, alone, 0.01, 10000);
    ASSERT_EQ(both[0].size(), alone.size());
    ASSERT_EQ(both[1].size(), alone.size());
    EXPECT_EQ(alone.front().distanceTo(mix::get_position(mix::get_start_vertex(edge))), 0);
    EXPECT_EQ(alone.back().distanceTo(mix::get_position(mix::get_end_vertex(edge))), 0);
    // A full circle has one vertex and is met from both sides, so it may come the other way round.
    for (const auto& line : both)
      for (std::size_t i = 0; i < line.size(); ++i)
        EXPECT_EQ(std::min(line[i].distanceTo(alone[i]), line[line.size() - 1 - i].distanceTo(alone[i])), 0);
  }
}

// Texture coordinates are mended where they jump by more than half a turn, which must happen at the seam alone.
TEST(FacetingOfRoundFaces, JumpsOnlyAtTheSeam) {
  MIxPartition partition;
  for (double ring : {0.0, 5.0}) {
    const FacetCollector output = Facet(mix::make_torus(&partition, ring, 1), {});
    const FacetedFace& face = output.faces.front();
    // A cosine of 0.99 is about 8 degrees; the two normals must differ by more.
    EXPECT_LT(face.normals[0].dotProduct(face.normals[1]), 0.99) << "the centre is found from the first two normals";
    for (std::size_t i = 0; i < face.indices.size(); i += 3) {
      const auto [low, high] =
          std::minmax({face.uvs[face.indices[i]].x, face.uvs[face.indices[i + 1]].x, face.uvs[face.indices[i + 2]].x});
      // Leaves a gap around half a turn. Coordinates 0.1 and 0.5 span 0.4, below 1.88; 0.1 and 6.2
      // span 6.1, above 3.77, and are known to cross the seam.
      EXPECT_TRUE(high - low < 0.6 * c_pi || high - low > 1.2 * c_pi);
    }
  }
}

TEST(FacetingOfEdges, FollowsToleranceAndLimit) {
  MIxPartition partition;
  const MIxEDGE circle = mix::get_all_edges(mix::make_cone(&partition, 10, 10, 1)).front();
  std::vector<OlGePoint3d> points;
  // Starts at the limit passed below, so even tolerance 0 must stay under 10000 points. After that
  // each looser tolerance must give strictly fewer.
  std::size_t previous = 10000;
  for (double tolerance : {0.0, 1e-4, 1e-3, 1e-2, 1e-1}) {
    mix::tessellate_edge(circle, points, tolerance, 10000);
    EXPECT_LT(points.size(), previous) << tolerance;
    previous = points.size();
  }
  // A sag of 1e-4 on radius 10 would take about 700 chords, so here the limit decides.
  mix::tessellate_edge(circle, points, 1e-4, 7);
  EXPECT_EQ(points.size(), 7);
  const OlGeMatrix3d up = OlGeMatrix3d::translation({0, 0, 4});
  mix::tessellate_edge(circle, points, 1, 100, &up);
  EXPECT_EQ(points.front().z, 4);
  // The vector still holds points from the last call; a tolerance that is not a number must empty
  // it.
  mix::tessellate_edge(circle, points, std::nan(""), 100);
  EXPECT_TRUE(points.empty());
}

TEST(FacetingFailures, AnnounceTheFaceAndGoOn) {
  MIxPartition partition;
  const MIxBODY gone = mix::make_box(&partition, {1, 1, 1}), box = mix::make_box(&partition, {1, 1, 1});
  std::vector<MIxFACE> faces = mix::get_all_faces(box);
  const MIxFACE stale = mix::get_all_faces(gone).front();
  mix::delete_entity(gone);
  // The list is now one face of the box, the stale one, then the other five. Index 2 is therefore
  // the second face of the box.
  faces.insert(faces.begin() + 1, stale);

  UTxResultMessageParent messages;
  FacetCollector output;
  mix::MIxFACET faceter(&output);
  // Spoils one living face, so that two kinds of failure lie side by side at 1 and 2.
  faceter.set_refinement(faces[2], std::nan(""), 0, 0, 0, true);
  EXPECT_TRUE(faceter.compute(faces).IsError());
  EXPECT_TRUE(messages.HasMessages());
  messages.AbortMessages();
  ASSERT_EQ(output.faces.size(), 7);
  for (std::size_t i = 0; i < 7; ++i) EXPECT_EQ(output.faces[i].points.empty(), i == 1 || i == 2) << i;

  // A time-out ends the run.
  output.faces.clear();
  // Has to be set before the timers are made.
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(2);
  {
    mix::zsk_timer_interrupt_enabler off(false, 1, true, false, false);
    // An error alone is allowed, because one face of the box still has the tolerance that is not a
    // number. It just must not come with a time-out.
    EXPECT_FALSE(faceter.compute(mix::get_all_faces(box)).IsError() && off.IsTimeout());
    output.faces.clear();
  }
  // Gives the whole box a usable tolerance again, so that the error expected below can come from
  // the time-out alone.
  faceter.set_refinement(box, 0.1, 0, 0, 0, true);
  mix::zsk_timer_interrupt_enabler timer(true, 1, true, false, false);
  // Comes after the timer is made, which is still expected to time out; only later timers are
  // spared.
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
  EXPECT_TRUE(faceter.compute(mix::get_all_faces(box)).IsError());
  EXPECT_TRUE(timer.SuccessToEnable() && timer.IsTimeout());
  // Two of the six faces were begun before the run ended.
  EXPECT_EQ(output.faces.size(), 2);
}

TEST(FacetingInTime, EndsWhenItsSecondsAreOver) {
  MIxPartition partition;
  const MIxBODY box = mix::make_box(&partition, {1, 1, 1});
  UTxResultMessageParent messages;
  FacetCollector output;
  mix::MIxFACET faceter(&output);
  // 0 seconds means no limit, and a huge number must not overflow into a short one.
  for (const auto& [seconds, isOver] : {std::pair(0.0, false), {1e300, false}, {1e-9, true}}) {
    const mix::zsk_timer_interrupt_enabler timer(true, seconds, true, false, false);
    EXPECT_EQ(faceter.compute(mix::get_all_faces(box)) == mix::c_timeIsUp, isOver) << seconds;
    EXPECT_EQ(timer.IsTimeout(), isOver) << seconds;
  }
  messages.AbortMessages();
}

TEST(FacetingOfOneFace, ReportsToTheManager) {
  MIxPartition partition;
  const MIxFACE face = mix::get_all_faces(mix::make_cone(&partition, 2, 2, 3)).front();
  FacetCollector output;
  EXPECT_TRUE(mix::facet_face(face).IsError()) << "nobody listens";
  mix::MixTriMeshMgr* manager = mix::make_mesh_mgr(&output, &partition);
  // The faceter is a temporary and gone after this line, so the refinement must stay with the face
  // for facet_face to find it.
  mix::MIxFACET(&output).set_refinement(face, 0.01, 0, 0, 0, true);
  EXPECT_FALSE(mix::facet_face(face).IsError());
  const std::size_t fine = output.faces.at(0).points.size();
  // Back to the default refinement, which must give fewer points than 0.01 did.
  mix::set_entity_refinement(face, {}, false);
  EXPECT_FALSE(mix::facet_face(face).IsError());
  EXPECT_LT(output.faces.at(1).points.size(), fine);
  mix::clean_mesh_mgr(manager);
}

}  // namespace
