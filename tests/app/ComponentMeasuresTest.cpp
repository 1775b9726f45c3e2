/*
 * Checks centres of gravity against values that can be worked out by hand, both as CentroidOf
 * computes them and as WorkGeometry shows them. The first test weighs curved bodies against cubes
 * of equal volume in a part; the others use the assembly fixture to scale, move, replace, hide,
 * drag and delete. The shown centre is switched on once and then read again after each change, so
 * it has to follow by itself, except during a drag, where it is asked for again.
 */
#include "app/work/ComponentMeasures.h"

#include "app/glyphs/Freedoms.h"
#include "app/work/WorkGeometry.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "sketchnodes/work/KWxCOGNode.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

#include <cmath>
#include <numbers>

namespace {

// What weighs nothing on its own scale moves the centre by centimetres on that of its neighbour.
TEST(Centroid, IsThatOfTheTrueSurfacesHoweverThinOrRoundTheyAre) {
  constexpr double c_pi = std::numbers::pi;
  struct Case {
    const char* name;
    std::function<MIxBODY(const RSeRef<MIxPartition>&)> make;
    double volume;
  };
  // Volumes from the exact formulas. The needle is a truncated cone, with 0.05² + 0.05 · 0.01 +
  // 0.01² = 0.0031.
  const Case cases[] = {
      {"rod", [](auto& in) { return mix::make_cone(in, 0.5, 0.5, 200); }, c_pi * 0.25 * 200},
      {"needle", [](auto& in) { return mix::make_cone(in, 0.05, 0.01, 200); }, c_pi * 0.0031 * 200 / 3},
      {"ring", [](auto& in) { return mix::make_torus(in, 3, 0.5); }, 2 * c_pi * c_pi * 3 * 0.25}};
  for (const auto& [name, make, volume] : cases) {
    Document document;
    Part part(document);
    part.Add(make(document.Partition()));   // around x = 0
    const double side = std::cbrt(volume);  // of a cube as heavy as the body
    part.Add(mix::make_box(document.Partition(), {side, side, side}, At(100 - side / 2)));
    // Equal weights at x = 0 and x = 100 balance at 50. An error of one percent in the body's
    // volume would move that by about 0.25, so the tolerance allows some 0.02 percent, too little
    // for a coarse faceted surface.
    EXPECT_NEAR(CentroidOf(part.Node())->x, 50, 0.005) << name;
  }
}

class Measured : public MachineTest {};

TEST_F(Measured, UnevenlyScaledPartsWeighWhatTheyFill) {
  OlGeMatrix3d threeLong;
  threeLong(0, 0) = 3;
  Assembly assembly = workspace.NewAssembly(u"scaled.assembly");
  assembly.Place(u"cube.part", At(-1));     // from -1 to 0
  assembly.Place(u"cube.part", threeLong);  // from 0 to 3
  // The plain cube has volume 1 at -0.5 and the stretched one volume 3 at 1.5, which gives (-0.5 +
  // 4.5) / 4 = 1. Equal weights would give 0.5.
  EXPECT_NEAR(CentroidOf(assembly.Node())->x, 1, 1e-6);
}

TEST_F(Measured, AShownCentreFollowsWhatItsAssemblyMovesAndReplaces) {
  WorkGeometry work(top.Node());
  work.ShowCentreOfGravity(true);
  const auto height = [&] { return work.CentreOfGravity().GetCachedCG().z; };
  EXPECT_NEAR(height(), 0.5, 1e-6);
  top.SetPosition({left, second}, At(0, 2, 9));  // one of nine cubes
  // One of nine equal cubes goes up by 9, so the centre rises by 9 / 9 = 1.
  EXPECT_NEAR(height(), 1.5, 1e-6);
  top.RestorePosition({left, second});
  EXPECT_NEAR(height(), 0.5, 1e-6);

  PMxBodyNode* tall =
      top.ReplaceBody({left, second}, body.GetNodeId(), mix::make_box(document.Partition(), {1, 1, 10}));
  // Eight cubes of volume 1 at 0.5 and a body of volume 10 at 5 give (4 + 50) / 18 = 3.
  EXPECT_NEAR(height(), 3, 1e-6);
  KWxUserVisibilityAttr::ShowNode(*tall, false);
  EXPECT_NEAR(CentroidOf(top.Node())->z, 0.5, 1e-6) << "as long as the part's own shows again";
  KWxUserVisibilityAttr::ShowNode(*tall, true);
  top.RestoreBodies({left, second});
  EXPECT_NEAR(height(), 0.5, 1e-6);

  {
    // The drag lasts as long as this block. Nothing keeps the new position, so the centre must be
    // back at 0.5 once the drag is destroyed.
    Assembly::Drag drag(top, {single});
    drag.MoveTo(At(0, 0, 90));
    work.ShowCentreOfGravity(true);
    EXPECT_GT(height(), 5);
  }
  EXPECT_NEAR(height(), 0.5, 1e-6);
}

TEST_F(Measured, ADeletedBodyCountsNoMore) {
  Document& cubes = workspace.New(u"cubes.part");
  Part part(cubes);
  part.Add(mix::make_box(cubes.Partition(), {2, 2, 2}));
  const PMxBodyNode& other = part.Add(mix::make_box(cubes.Partition(), {2, 2, 2}, At(6)));
  const std::uint32_t loose = top.PlaceLoose(u"cubes.part", {});
  ShowFreedoms(top, loose);
  WorkGeometry work(part.Node());
  work.ShowCentreOfGravity(true);

  const RecordedView view(document);
  const auto places = [&] {
    // Where the arrows of the loose component and the part's shown centre are, rounded to
    // thousandths so that the pairs can be compared exactly.
    const double arrows = top.NodeOf(loose)->GetDOFNode()->BoundingBox(nullptr).Center().x;
    return std::pair{std::round(arrows * 1000) / 1000,
                     std::round(work.CentreOfGravity().GetCachedCG().x * 1000) / 1000};
  };
  // The cubes are centred at 1 and 7, which gives 4. Without the second, both arrows and centre
  // must move to 1.
  EXPECT_EQ(places(), std::pair(4.0, 4.0));
  // The body is deleted directly, and neither ShowFreedoms nor ShowCentreOfGravity is called
  // again, so both displays have to notice the loss themselves.
  delete other.GetBody().GetTarget();
  EXPECT_EQ(places(), std::pair(1.0, 1.0));
}

}  // namespace
