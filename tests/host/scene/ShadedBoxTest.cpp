/*
 * Draws a coloured cube with the software target and judges the lighting by a few pixels. The
 * cube's arrays become a mesh in the display list of a node, the node hangs below a group, and a
 * walk over that group draws through a view onto the target. The camera is placed first and then
 * fitted to the walk's bounds, so the bounds have to be available before the first frame.
 */
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <gtest/gtest.h>

#include <array>

namespace {

// A cube of side 1 around the origin, four points a side.
struct Cube {
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> indices;

  // Six sides of four points make 24 points and 36 indices. Corners are not shared between sides,
  // because each side needs its own normal there.
  Cube() {
    for (int axis = 0; axis < 3; ++axis) {
      for (const float side : {-0.5f, 0.5f}) AddSide(axis, side);
    }
  }

  void AddSide(int axis, float side) {
    const auto first = static_cast<std::uint32_t>(points.size());
    for (const auto& [u, v] :
         {std::pair(-0.5f, -0.5f), std::pair(0.5f, -0.5f), std::pair(0.5f, 0.5f), std::pair(-0.5f, 0.5f)}) {
      // Starts at zero, so the normal keeps a single component, side * 2, which is 1 or -1.
      std::array<float, 3> point{}, normal{};
      point[axis] = side;
      point[(axis + 1) % 3] = side > 0 ? u : -u;  // counter-clockwise from outside
      point[(axis + 2) % 3] = v;
      normal[axis] = side * 2;
      points.push_back({point[0], point[1], point[2]});
      normals.push_back({normal[0], normal[1], normal[2]});
    }
    // Two triangles that share the diagonal from 0 to 2, counted from the first point of this
    // side.
    for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
  }
};

}  // namespace

// From nothing to a picture: the whole road in one go.
TEST(ShadedBox, ShowsItsSidesAsTheLightFallsOnThem) {
  // The names bind to the members of Cube in the order in which they are declared there.
  const auto [points, normals, indices] = Cube();

  RSeDatabase db;
  RSeSegment* s = db.CreateSegment(u"PmGraphicsSegment");
  auto* root = RSe::New<TGxGroupNode>(s);
  auto* node = RSe::New<TGxDisplayListNode>(s);
  root->AddChild(node);
  auto box = TGxDisplayListBuilder::GenItemMesh(node->GetDisplayList(), points, indices, normals);
  box.GetTarget()->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(s, GRxColor(0.8f, 0.3f, 0.2f, 1), 1));
  GRxDisplay display({0, 0, 400, 300});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(root, &view);
  view.GetCamera().SetPositionTargetUpVector({3, -4, 3}, {0, 0, 0}, {0, 0, 1});
  // 4.0 / 3 is the shape of the display, 400 by 300.
  view.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  target.Clear(GRxBuffer::ColorAndDepth);
  walk.Frame();

  // The eye at (3, -4, 3) looks more squarely at the front, which faces -y, than at the side and
  // the top. These two it sees at equal angles, hence their equal colours.
  const GRxColor front = target.GetPixel(145, 190), side = target.GetPixel(270, 180), top = target.GetPixel(200, 70);
  EXPECT_GT(front.red, side.red + 0.05f);  // the viewer stands more in front
  EXPECT_EQ(side, top);
  EXPECT_GT(side.red, 2 * side.green);
  EXPECT_EQ(target.GetPixel(20, 20), target.GetBackgroundColor());
  const ScratchFolder folder;
  EXPECT_TRUE(target.SaveImage(folder.path + u"box.png"));
}
