/*
 * Checks the texture coordinates that decals and weld beads put on display meshes. A decal test
 * adds a body, pushes decals on its node and only then asks for the face's mesh, because asking
 * draws the frame that brings the mesh up to date. Decals are read from coordinate set 1 onwards,
 * while the weld bead handler is called directly on a hand-made mesh and rewrites its coordinates
 * in place. Coordinates from 0 to 1 span the picture, so 0.5 is its middle.
 */
#include "app/model/Decal.h"

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "modelnodes/part/BodySpecialHandlers.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

const OlGeVector3d x = OlGeVector3d::kXAxis, z = OlGeVector3d::kZAxis;

class DecalTest : public testing::Test {
 protected:
  Document document;
  Part part{document};
  RSeRef<TGxPersistentImage> picture = DrawSign(document.Graphics());
  PMxBodyNode* node = nullptr;

  // Also points node at the new body's node. Decals and MeshOf use that one, so a second Add
  // redirects both.
  MIxFACE Add(const MIxBODY& body, std::size_t face = 0) {
    node = &part.Add(body);
    return mix::get_all_faces(body)[face];
  }
  const TGxDisplayListMesh& MeshOf(const MIxFACE& face) const {
    // The frame must come before the list is read, so that decals pushed since the last drawing
    // are laid on the mesh.
    RecordedView(const_cast<Document&>(document)).Frame();
    TGxBodyDisplayList& list = *node->GetBodyDL();
    const TGxBodyDLEntity* entity = list.GetEntityItem({face, MIxDualCurrency::c_anyType});
    // The cast is to a reference, so an item that is no mesh throws std::bad_cast instead of
    // giving null.
    return dynamic_cast<const TGxDisplayListMesh&>(*entity->ItemAt(list.GetBuilder()->GetShownLevel()));
  }
};

// Wherever the picture shows, it is as large as it was made, and its middle lies where it was put.
TEST_F(DecalTest, WrappedPicturesAreNotStretched) {
  constexpr double size = 2;
  struct Case {
    double bottom, top;
  };
  // A cylinder, a cone that narrows, one that widens and one that runs almost to a point.
  for (const Case& c : {Case{2, 2}, {2.4, 1}, {1, 3}, {3, 0.2}}) {
    SCOPED_TRACE(c.top);
    constexpr double height = 4;
    const MIxFACE face = Add(mix::make_cone(document.Partition(), c.bottom, c.top, height));
    const double radius = (c.bottom + c.top) / 2;
    const OlGePoint3d middle(0, -radius, height / 2);
    // The picture's upward direction follows the slanted wall. For 2.4 and 1 the wall at the front
    // goes from y = -2.4 to y = -1 over a height of 4, so the direction is (0, 0.35, 1) and the
    // middle lies at y = -1.7.
    PushAttr<Decal>(*node, face, picture, Placed(middle, x, OlGeVector3d(0, (c.bottom - c.top) / height, 1), size),
                    true);
    const TGxDisplayListMesh& mesh = MeshOf(face);
    const auto places = mesh.GetTextureCoordinates(1);
    ASSERT_TRUE(places);
    ASSERT_EQ(places->size(), mesh.GetPoints().size());
    const auto& points = mesh.GetPoints();
    int compared = 0;
    for (std::size_t i = 0; i < mesh.GetConnectivity().size(); ++i) {
      // Walks the three edges of each triangle. The last corner pairs with the first of the same
      // triangle: i = 5 goes back to 3, not on to 6.
      const std::uint32_t a = mesh.GetConnectivity()[i], b = mesh.GetConnectivity()[i % 3 == 2 ? i - 2 : i + 1];
      const GRxTexCoord2 atA = (*places)[a], atB = (*places)[b];
      // Skips edges with an end more than one picture width from the middle, where the coordinates
      // need not follow the surface.
      if (std::abs(atA.u - 0.5) > 1 || std::abs(atB.u - 0.5) > 1) continue;
      // Turns a difference in coordinates back into a length: 0.25 of a picture of size 2 is 0.5.
      // The tolerance of 0.02 leaves room for mesh edges being chords of a round wall.
      const double shown = std::hypot(atA.u - atB.u, atA.v - atB.v) * size;
      EXPECT_NEAR(shown, OlGePoint3d(points[a]).distanceTo(points[b]), 0.01 * size);
      ++compared;
    }
    // Without this the test would pass if the skip above left out every edge.
    EXPECT_GT(compared, 10);
    for (std::size_t i = 0; i < points.size(); ++i) {  // upright, not mirrored
      if (std::abs((*places)[i].u - 0.5) > 1) continue;
      // The small margins keep points on the middle line, where rounding decides the sign, from
      // counting as right of it on one side of the comparison only.
      EXPECT_EQ((*places)[i].u > 0.5 + 1e-4, points[i].x > 1e-4);
      EXPECT_EQ((*places)[i].v > 0.5, points[i].z > height / 2);
    }
  }
}

TEST_F(DecalTest, ProjectedPicturesFallStraightAndOnTheirSideOnly) {
  const MIxFACE face = Add(mix::make_torus(document.Partition(), 0, 2));
  PushAttr<Decal>(*node, face, picture, Placed({0, -2, 2}, x, z, 2), false);
  const TGxDisplayListMesh& mesh = MeshOf(face);
  int shown = 0, hidden = 0;
  for (std::size_t i = 0; i < mesh.GetPoints().size(); ++i) {
    const GRxTexCoord2 place = mesh.GetTextureCoordinates(1).value()[i];
    const GRxPoint3f point = mesh.GetPoints()[i];
    // The picture falls along y from the front, so the sign of the normal's y tells the two sides
    // apart. Points where it is exactly 0 lie on the border and are not checked.
    if (mesh.GetNormals()[i].y < 0) {
      ++shown;
      // Depth plays no part: a point at x = 1 gets u = 1 / 2 + 0.5 = 1 however far back it lies.
      EXPECT_NEAR(place.u, point.x / 2 + 0.5, 1e-5);
      EXPECT_NEAR(place.v, (point.z - 2) / 2 + 0.5, 1e-5);
    } else if (mesh.GetNormals()[i].y > 0) {
      ++hidden;
      // A u beyond 1 is outside the picture, so nothing of it shows there.
      EXPECT_GT(place.u, 1);
    }
  }
  EXPECT_TRUE(shown && hidden);
}

// Meshes that are drawn with a picture.
std::size_t CountPictures(Document& document) {
  std::size_t count = 0;
  // Counts drawn primitives, not decals, so a face that is drawn once for each of two pictures
  // adds two.
  for (const GRxPrimitive& faces : RecordedView(document).Frame(GRxPrimitive::Triangles))
    count += faces.state->texture != nullptr;
  return count;
}

TEST_F(DecalTest, SeveralLieOnOneFaceAndOutliveTheDocument) {
  const MIxFACE front = Add(mix::make_box(document.Partition(), {4, 4, 4}), 2);
  PushAttr<Decal>(*node, front, picture, Placed({1, 0, 1}, x, z, 1), false);
  PushAttr<Decal>(*node, front, picture, Placed({3, 0, 3}, x, z, 1), false);
  const TGxDisplayListMesh& mesh = MeshOf(front);
  // The mesh's own set comes first, then one for each decal in the order they were pushed.
  ASSERT_EQ(mesh.GetSetCount(), 3);
  // The middles are 2 apart in x and the pictures have size 1, so the same point has a u that is 2
  // larger in the first picture.
  EXPECT_NEAR(mesh.GetTextureCoordinates(1)->front().u - mesh.GetTextureCoordinates(2)->front().u, 2, 1e-6);
  EXPECT_EQ(CountPictures(document), 2u);

  const RSeBytes stored = part.Save();
  Document loaded(stored);
  EXPECT_EQ(CountPictures(loaded), 2u);
}

TEST_F(DecalTest, ACloneOfTheNodeLaysThemOnNewTrianglesToo) {
  const MIxFACE front = Add(mix::make_box(document.Partition(), {4, 4, 4}), 2);
  PushAttr<Decal>(*node, front, picture, Placed({1, 0, 1}, x, z, 1), false);
  // From here on node is the copy, so MeshOf reads the copy's display list.
  node = static_cast<PMxBodyNode*>(RSeCloneCommander().Copy({node}, document.Graphics()).front());
  part.Node().AddChild(node);
  // Throws the copied triangles away. The second set can then only come from the copied decal
  // being laid on new ones.
  node->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(MeshOf(front).GetSetCount(), 2);
}

// --- Weld beads ------------------------------------------------------------------------------------------------------

TEST(WeldBead, PicturesRunAlongTheBead) {
  struct Case {
    double angle, length, width;
  };
  TGxBodyDLEntity entity({}, 0);
  // The fourth bead is turned by a quarter, and the last has no width, so its two sides coincide.
  for (const Case& c : {Case{0, 8, 2}, {0.6, 8, 2}, {-1.2, 8, 2}, {1.5707963, 8, 2}, {0.3, 5, 0}}) {
    SCOPED_TRACE(c.angle);
    std::vector<GRxTexCoord2> places;
    // Each step along the bead adds its two sides, so points 0 and 1 lie across from each other
    // and points 0 and 4 are the start and end of one side.
    for (const double along : {0.0, 0.5, 1.0})
      for (const double across : {0.0, 1.0}) {
        const double u = along * c.length, v = across * c.width;
        // Turns the bead by the angle and shifts it by 3, so the handler has to find both its
        // direction and its origin.
        places.push_back({static_cast<float>(3 + u * std::cos(c.angle) - v * std::sin(c.angle)),
                          static_cast<float>(u * std::sin(c.angle) + v * std::cos(c.angle))});
      }
    TGxDisplayListEnhancedMesh mesh;
    mesh.SetTextureCoordinates(places);
    mesh.AddInternalCurvature(1);
    WeldBeadSpecialHandler::Get()->ProcessFaceMesh(entity, &mesh);
    const std::span result = *mesh.GetTextureCoordinates();
    // Results are measured in bead widths: a length of 8 and a width of 2 give a range of 4 in v.
    // Without a width the length of 5 stays as it is.
    const double unit = c.width > 0 ? c.width : 1;
    EXPECT_NEAR(std::abs(result[0].u - result[1].u), c.width > 0 ? 1 : 0, 1e-4);
    EXPECT_NEAR(result[0].u, result[4].u, 1e-4);
    EXPECT_NEAR(std::abs(result[0].v - result[4].v), c.length / unit, 1e-4);
    EXPECT_NEAR(std::min(result[0].u, result[1].u), 0, 1e-4);
    EXPECT_TRUE(mesh.GetInternalCurvatures().empty());
  }
}

}  // namespace
