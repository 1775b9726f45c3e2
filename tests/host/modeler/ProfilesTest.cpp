/*
 * Tests bodies made from a flat profile, either extruded to a height or turned about an axis.
 * Descriptions that cannot become a solid must give a null body, and good ones are faceted or
 * sliced and measured against volumes and lengths worked out by hand. The last test resizes bodies
 * in place and replaces only the triangles of the faces reported as modified, so a changed face
 * that goes unreported spoils the volume.
 */
#include "FacetedBody.h"
#include "host/modeler/bodies/MIxSlice.h"
#include "host/modeler/shapes/MIxRecipe.h"

#include <algorithm>
#include <cmath>

namespace {

using Polygon = std::vector<OlGePoint2d>;

const Polygon c_square{{-2, -2}, {2, -2}, {2, 2}, {-2, 2}};
// Its area is 8 + 4 + 2 = 14 and its outline is 24 long, of which 4 lie on the axis x = 0. The
// volumes and lengths below come from these.
const Polygon c_hook{{0, 0}, {6, 0}, {6, 1}, {2, 1}, {2, 3}, {4, 3}, {4, 4}, {0, 4}};  // two walls between x = 2 and 4

TEST(Profiles, ImpossibleExtrusionsAreRefused) {
  // Each case breaks one rule, often narrowly. The holes that meet have centres 1 apart and radii
  // adding up to 1.2; the cross hole at height 1.8 reaches 2.1 in a body 2 high; the one at 1.2
  // comes to 0.9 from the middle, into a hole of radius 1.
  const std::pair<const char*, MIxExtrusion> cases[] = {
      {"no corners", {{}, 1}},
      {"no height", {c_square, 0}},
      {"no area", {{{0, 0}, {1, 1}, {2, 2}}, 1}},
      {"not a number", {{{0, 0}, {1, 0}, {0, std::nan("")}}, 1}},
      {"crosses itself", {{{0, 0}, {4, 0}, {1, 2}, {2, 2}}, 1}},
      {"touches itself", {{{0, 0}, {4, 0}, {4, 2}, {2, 0}, {0, 2}}, 1}},
      {"doubles back", {{{0, 0}, {4, 0}, {3, 0}, {0, 2}}, 1}},
      {"a corner twice", {{{0, 0}, {4, 0}, {4, 0}, {0, 2}}, 1}},
      {"hole outside", {c_hook, 1, {{{3, 2}, 0.3}}}},
      {"hole touches a side", {c_square, 1, {{{1, 0}, 1}}}},
      {"holes meet", {c_square, 1, {{{-0.5, 0}, 0.6}, {{0.5, 0}, 0.6}}}},
      {"cross hole through two walls", {c_hook, 2, {}, {{{3, 1}, 0.3}}}},
      {"cross hole over a step", {c_hook, 2, {}, {{{4.2, 1}, 0.3}}}},
      {"cross hole beside the body", {c_hook, 2, {}, {{{8, 1}, 0.3}}}},
      {"cross hole breaks the top", {c_hook, 2, {}, {{{5, 1.8}, 0.3}}}},
      {"cross hole meets a hole", {c_square, 2, {{{0, 0}, 1}}, {{{1.2, 1}, 0.3}}}},
      {"stud wider than the face", {c_square, 1, {}, {}, {{3, 0}, {3, 1}, {0, 1}}}},
      {"stud on a hole", {c_square, 1, {{{0, 0}, 0.2}}, {}, {{1, 0}, {1, 1}, {0, 1}}}},
      {"stud dips into the body", {c_square, 1, {}, {}, {{1, 0}, {1.5, -0.5}, {1.5, 1}, {0, 1}}}},
      {"stud is open", {c_square, 1, {}, {}, {{1, 0}, {1, 1}}}},
  };
  MIxPartition partition;
  for (const auto& [what, extrusion] : cases) EXPECT_TRUE(mix::make_extrusion(&partition, extrusion).IsNULL()) << what;
  // A possible body must pass, or refusing everything would do. At x = 5 the cross hole meets only
  // the lower arm of the hook.
  EXPECT_FALSE(mix::make_extrusion(&partition, {c_hook, 2, {{{1, 2}, 0.3}}, {{{5, 1}, 0.3}}}).IsNULL());
}

TEST(Profiles, ImpossibleRevolutionsAreRefused) {
  // At distance 3 from the axis a hole meets both arms of the hook and is refused, while at 5, as
  // in the check after the loop, it meets only the lower one.
  const std::pair<const char*, MIxRevolution> cases[] = {
      {"crosses the axis", {c_square}},
      {"crosses itself", {{{1, 0}, {5, 0}, {2, 2}, {3, 2}}}},
      {"a tip", {{{0, 0}, {1, 0}, {0, 1}}}},
      {"hole over the axis", {c_hook, {{{0, 0}, 0.5}}}},
      {"hole through two walls", {c_hook, {{{0, 3}, 0.3}}}},
      {"hole through a cone", {{{1, 0}, {5, 0}, {5, 1}, {1, 2}}, {{{3, 0}, 0.3}}}},
  };
  MIxPartition partition;
  for (const auto& [what, revolution] : cases)
    EXPECT_TRUE(mix::make_revolution(&partition, revolution).IsNULL()) << what;
  EXPECT_FALSE(mix::make_revolution(&partition, {c_hook, {{{0, 5}, 0.3}}}).IsNULL());
}

TEST(Profiles, MayRunEitherWay) {
  MIxPartition partition;
  const Polygon clockwise(c_hook.rbegin(), c_hook.rend());
  EXPECT_NEAR(VolumeOfClosed(Facet(mix::make_extrusion(&partition, {clockwise, 2}), {}).faces), 28, 1e-9);
  // By radii: 16 pi for the core, 32 pi for the lower arm and 12 pi for the upper one.
  EXPECT_NEAR(VolumeOfClosed(Facet(mix::make_revolution(&partition, {clockwise}), {.tolerance = 1e-3}).faces),
              60 * c_pi, 0.1);
}

// Triangles would face inwards where a chord ran through a hole, or through the bore.
TEST(Profiles, ThinWallsOutliveCoarseFacets) {
  MIxPartition partition;
  // The wall is 0.1 thick, so an outer chord that sags by more than that cuts into the bore. The
  // disc's hole reaches 9 + 0.95 and leaves just 0.05. A tolerance of 5 alone would allow far
  // coarser chords.
  const MIxRevolution tube{{{9.9, 0}, {10, 0}, {10, 1}, {9.9, 1}}};
  const MIxRevolution disc{{{0, 0}, {10, 0}, {10, 1}, {0, 1}}, {{{9 * std::cos(0.3), 9 * std::sin(0.3)}, 0.95}}};
  for (const MIxRevolution& revolution : {tube, disc})
    for (double tolerance = 5; tolerance > 0.01; tolerance *= 0.7)
      EXPECT_GT(VolumeOfClosed(Facet(mix::make_revolution(&partition, revolution), {.tolerance = tolerance}).faces), 0);
}

// Through the axis, the plane runs through every vertex and along every seam.
TEST(Profiles, ComeBackAsTheSliceOfTheirBody) {
  MIxPartition partition;
  const MIxBODY body = mix::make_revolution(&partition, {c_hook});
  // Keyed by exact coordinates: in a closed outline every end occurs an even number of times, but
  // only if chords that meet agree to the last bit.
  std::map<std::array<double, 3>, int> ends;
  double length = 0;
  for (const auto& chord : mix::slice_body(body, OlGePlane({}, OlGeVector3d::kYAxis), 1e-3)) {
    length += chord[0].distanceTo(chord[1]);
    for (const OlGePoint3d& end : chord) ++ends[{end.x, end.y, end.z}];
  }
  // The plane shows the profile on both sides of the axis, each time without the 4 that lie on it.
  EXPECT_NEAR(length, 2 * (24 - 4), 0.02);
  for (const auto& [end, count] : ends) EXPECT_EQ(count % 2, 0);
}

// Faces that are not named keep their triangles, and still close with the new ones.
TEST(Profiles, ResizingNamesTheFacesThatChange) {
  MIxPartition partition;
  // The faces and their triangles are taken before the resize, since afterwards the old shape is
  // gone. The same face handles must still be valid, in the same order.
  const auto expectResized = [&](const MIxBODY& body, const auto& shape, std::size_t modified, double volume) {
    const std::vector<MIxFACE> before = mix::get_all_faces(body);
    std::vector<FacetedFace> kept = Facet(body, {.tolerance = 1e-3}).faces;
    const mix::FaceChanges changes = mix::resize(body, shape);
    EXPECT_EQ(changes.all, before);
    EXPECT_EQ(changes.modified.size(), modified);
    for (FacetedFace& face : kept)
      if (std::ranges::count(changes.modified, face.face)) face = Facet(face.face, {.tolerance = 1e-3}).faces.at(0);
    EXPECT_NEAR(VolumeOfClosed(kept), volume, 2e-3 * volume);
  };
  const OlGeMatrix3d place = OlGeMatrix3d::translation({0, 0, 7});
  const MIxBODY plate = mix::make_extrusion(&partition, {c_square, 1, {{{0, 0}, 0.5}}}, place);
  // The top, the bottom and the wall of the hole change; the four outer sides do not.
  expectResized(plate, MIxExtrusion{c_square, 1, {{{0, 0}, 1}}}, 3, 16 - c_pi);
  EXPECT_EQ(mix::get_entity_box(plate).min.z, 7);

  const auto pin = [](double head, double length) {
    return MIxRevolution{{{0, 0}, {head, 0}, {head, 1}, {1, 1}, {1, length}, {0, length}}};
  };
  const MIxBODY turned = mix::make_revolution(&partition, pin(2, 3));
  expectResized(turned, pin(2, 4), 2, 7 * c_pi);
  // A longer shank names only its side and its end, but a wider head names all five faces, one for
  // each side of the profile off the axis. The volume is 9 pi + 3 pi.
  expectResized(turned, pin(3, 4), 5, 12 * c_pi);

  for (const double ring : {0.0, 5.0}) {  // a ball, and a ring: without edges
    const MIxBODY body = mix::make_torus(&partition, ring, 1, place);
    MIxRecipe recipe = mix::get_recipe(body);
    // The body's own recipe changes nothing and must name no face. Doubling the tube then
    // multiplies the ball's volume by 8 and the ring's by 4.
    expectResized(body, recipe, 0, ring ? 10 * c_pi * c_pi : 4 * c_pi / 3);
    recipe.sizes[1] = 2;
    expectResized(body, recipe, 1, ring ? 40 * c_pi * c_pi : 32 * c_pi / 3);
  }

  EXPECT_TRUE(mix::resize(plate, MIxExtrusion{c_square, 1}).all.empty()) << "a face less";
  EXPECT_TRUE(mix::resize(plate, MIxExtrusion{c_square, 1, {{{0, 0}, 3}}}).all.empty()) << "does not fit";
  EXPECT_TRUE(mix::resize(plate, pin(2, 3)).all.empty()) << "another kind";
  // The refused attempts must have left the plate as the last successful resize made it.
  EXPECT_NEAR(VolumeOfClosed(Facet(plate, {.tolerance = 1e-3}).faces), 16 - c_pi, 0.01);
}

}  // namespace
