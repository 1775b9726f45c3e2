// Copies of body nodes: beside their source, with a body of their own, and with the whole model in another document.

#include "app/custom/ConstructionBodies.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeClone.h"
#include "tests/modelnodes/OtherBodiesFixture.h"
#include "tests/support/Objects.h"

#include <numbers>

namespace {

// Adds to the fixture a way to hang a copy into the part and a finer measure of the area that
// shows. The tests recognise which bodies are drawn by the sum of their areas.
class BodyCopiesTest : public OtherBodiesTest {
 protected:
  // A cube of side 2 has 6 * 4 = 24. The hole's wall adds 2 * pi * 0.5 * 2 = 2 pi, and its two
  // openings take away 2 * pi * 0.25 = 0.5 pi, which leaves 1.5 pi more.
  static constexpr double c_cube = 24, c_drilled = c_cube + 1.5 * std::numbers::pi;  // a hole of radius 0.5

  // The commander may come with mappings, which decide what the references of the copy point to.
  // The copy is made in the fixture's document, wherever its source lives.
  PMxBodyNode& AddCopy(PMxBodyNode& source, RSeCloneCommander&& commander = {}) {
    auto& copy = *static_cast<PMxBodyNode*>(commander.Copy({&source}, document.Graphics()).front());
    part.Node().AddChild(&copy);
    return copy;
  }
  static double AreaFromNear(Document& shown) {
    RecordedView view(shown);
    // A finer tolerance brings the facets of a round wall close enough to the true cylinder for
    // the comparison with c_drilled.
    view.context.SetModelTolerance(0.001);
    return ShownArea(view);
  }
};

TEST_F(BodyCopiesTest, AreWholeWheneverTheyAreMade) {
  PMxBodyNode& cube = part.Add(Cube());
  PMxBodyNode& surface = *RSe::New<PMxBodyNode>(document.Graphics(), &part.Node(), Cube(4));  // without a model's body
  part.Node().AddChild(&surface);
  for (const char* now : {"never drawn", "drawn", "changed since"}) {
    SCOPED_TRACE(now);
    PMxBodyNode& copy = AddCopy(cube);
    PMxBodyNode& copyOfSurface = AddCopy(surface);
    // The cube, the surface and a copy of each show 24 apiece.
    EXPECT_NEAR(ShownArea(document), 4 * c_cube, 1e-3);
    for (PMxBodyNode* body : {&copy, &copyOfSurface}) {
      const MIxFACE face = mix::get_all_faces(body->GetModelerBody()).at(0);
      std::vector<MIxDualCurrency> edges;
      body->GetEdgeList({face, 0}, edges);
      EXPECT_EQ(edges.size(), 4u);
    }

    Document loaded(part.Save());
    for (PMxBodyNode* body : ObjectsIn<PMxBodyNode>(loaded.Graphics())) {
      // The identity is taken while the node is still passive. After activation it must lead to a
      // body exactly for the nodes that have a model's body, and to none for the surface and its
      // copy.
      MIxSynchronizedDualCurrency whole = body->Currency();
      body->Activate();
      EXPECT_EQ(mix::is_BODY(whole.GetEntity()), body->GetBody().HasTarget());
    }
    // The copies go before the next pass, which would otherwise find more than four bodies.
    copy.Destroy(false);
    copyOfSurface.Destroy(false);
    part.Node().Invalidate(true, TGxSceneNode::Rebuild);
  }
}

TEST_F(BodyCopiesTest, ShowTheBodyThatTheyGot) {
  PMxBodyNode& cube = part.Add(Cube());
  // The cube is drawn first, so that the copy is made from a node that already has faces to show.
  ShownArea(document);
  auto* own = RSe::New<RDxBody>(document.Model());
  own->SetBody(mix::make_box(document.Partition(), {1, 1, 1}));
  RSeCloneCommander commander;
  // The mapping must be in place before the copy is made. It turns the reference to the cube's
  // body into one to the small box, whose area is 6.
  commander.Map(cube.GetBody().GetTarget(), own);
  AddCopy(cube, std::move(commander));
  EXPECT_NEAR(ShownArea(document), c_cube + 6, 1e-3);
}

TEST_F(BodyCopiesTest, InAnotherDocumentBelongToTheModelThatWasCopiedToo) {
  auto source = std::make_unique<Document>();
  PMxBodyNode& cube = Part(*source).Add(mix::make_box(source->Partition(), {2, 2, 2}));
  ShownArea(*source);
  // The whole model is copied first, and each object is then mapped to its copy at the same
  // position. The copied node thereby refers to the copied model and not to the source.
  const std::vector<RSeIDed*> model = ObjectsIn<RSeIDed>(source->Model());
  const std::vector<RSeVMeta*> copies = RSeCloneCommander().Copy({model.begin(), model.end()}, document.Model());
  RSeCloneCommander commander;
  for (std::size_t i = 0; i < model.size(); ++i) commander.Map(model[i], dynamic_cast<RSeIDed*>(copies[i]));
  PMxBodyNode& copy = AddCopy(cube, std::move(commander));

  // A hole in the source must not show in the copy, and neither must the end of the source
  // document. From the reset on, cube refers to a destroyed node.
  Part::SetHole(cube, 0.3);
  EXPECT_NEAR(AreaFromNear(document), c_cube, 1e-3);
  source.reset();
  EXPECT_NEAR(AreaFromNear(document), c_cube, 1e-3);
  // The copy is attached to its own body and made active before that body is changed, so the new
  // hole reaches what it shows.
  copy.Initialize(copy.GetBody());
  copy.Activate();
  Part::SetHole(copy, 0.5);
  EXPECT_NEAR(AreaFromNear(document), c_drilled, 0.01);
}

TEST_F(BodyCopiesTest, OfConstructionBodiesStayWhenTheyArePicked) {
  ConstructionBodies bodies(document);
  bodies.Add(Cube());
  // The originals are hidden, so the area of 24 comes from the copy alone.
  bodies.Show(false);
  for (const char* now : {"never drawn", "changed since"}) {
    SCOPED_TRACE(now);
    auto& copy =
        *static_cast<AGxMultiBodyNode*>(RSeCloneCommander().Copy({&bodies.Node()}, document.Graphics()).front());
    part.Node().AddChild(&copy);
    RecordedView view(document);
    // Picking comes before the area is measured, because it must not cost the copy its faces,
    // either here or in the saved document.
    EXPECT_NEAR(PickedHeight(view), 0, 1e-6);
    EXPECT_NEAR(ShownArea(document), c_cube, 1e-3);
    Document loaded(part.Save());
    EXPECT_NEAR(ShownArea(loaded), c_cube, 1e-3);
    copy.Destroy(false);
    bodies.Node().Invalidate(false, TGxSceneNode::Rebuild);
  }
}

}  // namespace
