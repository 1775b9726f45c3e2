// What a view shows of a body depends on how close it looks, not on what it saw before.
#include "app/custom/ConstructionBodies.h"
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
