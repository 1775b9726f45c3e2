// What a view shows of a body depends on how close it looks, not on what it saw before.
#include "app/custom/ConstructionBodies.h"
#include "app/model/Freeform.h"
#include "bodydl/tspline/TGxTSBodyDLNode.h"
#include "host/modeler/bodies/MIxMake.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

namespace {

// Of the frame that asks for this fraction of the diagonal.
std::size_t TrianglesAt(RecordedView& view, double tolerance) {
  view.context.SetModelTolerance(2 * tolerance * view.walk.Bounds().Diagonal());
  std::size_t corners = 0;
  for (const GRxPrimitive& faces : view.Frame(GRxPrimitive::Triangles)) corners += faces.indices.size();
  return corners / 3;
}

// Of a look down in perspective from that height, which asks for it ten units below the eye.
std::size_t TrianglesFrom(RecordedView& view, double height, double tolerance) {
  GRxWorldCamera& camera = view.context.GetCamera();
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetPositionTargetUpVector({0, 0, height}, {0, 0, height - 10}, OlGeVector3d::kYAxis);
  camera.SetFieldOfView(-10, 10, -10, 10);
  return TrianglesAt(view, tolerance);
}

// Between two of the standard levels, and nearer to the coarser one.
constexpr double c_far = 0.003;

void ExpectTheSameAfterALookFromNear(Document& document) {
  RecordedView view(document);
  const std::size_t first = TrianglesAt(view, c_far);
  EXPECT_GT(first, 0u);
  EXPECT_EQ(TrianglesAt(view, c_far), first) << "the next frame";
  EXPECT_EQ(TrianglesAt(view, 0.95 * c_far), first) << "a little nearer";
  EXPECT_GT(TrianglesAt(view, c_far / 1.7), first);
  EXPECT_EQ(TrianglesAt(view, c_far), first);
  RecordedView other(document);
  EXPECT_EQ(TrianglesAt(other, c_far), first);
  EXPECT_FALSE(view.context.TestFlagAny(TGxGraphicsContext::LevelAttached));
}

class LevelsInViews : public SettingsTest {
 protected:
  ScratchFolder folder;
  Workspace workspace{folder.path};
  Document& ring = workspace.New(u"ring.part");
  Part part{ring};
  const MIxBODY torus = mix::make_torus(ring.Partition(), 2, 1);
};

}  // namespace

// Neither kind of body may choose an empty level while it draws, as long as there is a filled one.
TEST_F(LevelsInViews, APartDeepInAnAssembly) {
  part.Add(torus);
  workspace.NewAssembly(u"inner.assembly").Place(u"ring.part");
  Document& top = workspace.New(u"top.assembly");
  Assembly::In(top).Place(u"inner.assembly");
  ExpectTheSameAfterALookFromNear(top);
}

TEST_F(LevelsInViews, ConstructionBodies) {
  ConstructionBodies(ring).Add(torus);
  ExpectTheSameAfterALookFromNear(ring);
}

// A view that makes do with stored triangles asks for finer ones too, which nobody subdivides for it.
TEST_F(LevelsInViews, ALoadedPartIsPickedWhereItIsDrawn) {
  preferences.SetFacetingOptions(TGxDisplayPreferences::ChecksCribbingMemory);
  ring.SceneDoc().GetStylesManager()->SetUseEnhancedMeshes(true);
  part.Add(torus);
  Document loaded(part.Save());
  RecordedView view(loaded);
  view.context.SetFlag(TGxGraphicsContext::FinestSavedLevelWillDo, true);
  EXPECT_GT(TrianglesAt(view, 0.0002), 0u);
  TGxSelectionContextBase pick(&view.context);
  pick.PickPoint({2, 0.1, 5});
  pick.PickDirection(-OlGeVector3d::kZAxis);
  pick.Aperture(1e-3);
  view.walk.Select(&pick);
  EXPECT_FALSE(pick.Hits().empty());
}

// Half of the ring is behind the eye then, and the rest so near that it is wanted far finer than its middle would be.
TEST_F(LevelsInViews, APartAfterALookFromWithin) {
  part.Add(torus);
  RecordedView view(ring), other(ring);
  TrianglesFrom(view, 1, 0.03);
  TrianglesFrom(view, 11, 0.002);
  EXPECT_EQ(TrianglesFrom(view, 11, 0.004), TrianglesFrom(other, 11, 0.004));
}

// It has no standard levels: one is made between two others, and takes over some of their looks.
TEST_F(LevelsInViews, AFreeformBodyAfterAnotherLevelWasMade) {
  ring.SceneRoot()->AddChild(RSe::New<TGxTSBodyDLNode>(ring.Graphics(), MakeMouseShell(ring.Partition()), false, false,
                                                       false, TGxTSBodyDLBuilder::VertexWeights()));
  RecordedView view(ring), other(ring);
  for (const double tolerance : {0.02, 0.008, 0.0003, 0.005}) TrianglesFrom(view, 10, tolerance);
  EXPECT_EQ(TrianglesFrom(view, 10, 0.01), TrianglesFrom(other, 10, 0.01));
}

// Also among others that share its drawings in sizes of their own.
TEST_F(LevelsInViews, APartThatIsPlacedLargerIsAsFineAsOneThatWasModelledSo) {
  part.Add(torus);
  for (const double size : {100.0, 0.01}) {
    SCOPED_TRACE(size);
    Document& large = workspace.New(Format(u"%g.part", size));
    Part(large).Add(mix::make_torus(large.Partition(), 2 * size, size));
    const auto trianglesOf = [&](const WString& name, double scale, int others) {
      Document& document = workspace.New(Format(u"%g %g %d.assembly", size, scale, others));
      Assembly assembly = Assembly::In(document);
      for (int i = 0; i < others; ++i) assembly.Place(u"ring.part", At(8 * i));
      assembly.Place(name, OlGeMatrix3d::scaling(scale));
      for (int i = 0; i < others; ++i) assembly.Place(u"ring.part", At(0, 8 * i));
      RecordedView view(document);
      view.context.SetModelTolerance(0.02 * size);
      std::size_t corners = 0;
      for (const GRxPrimitive& faces : view.Frame(GRxPrimitive::Triangles))
        if (std::abs(faces.state->modelingMatrix.scale() / scale - 1) < 1e-6) corners += faces.indices.size();
      return corners / 3;
    };
    const std::size_t wanted = trianglesOf(Format(u"%g.part", size), 1, 0);
    EXPECT_GT(wanted, 100u);
    EXPECT_EQ(trianglesOf(u"ring.part", size, 0), wanted);
    EXPECT_EQ(trianglesOf(u"ring.part", size, 5), wanted);
  }
}
