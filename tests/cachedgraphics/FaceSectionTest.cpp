// Sections in the plane of a face, as one gets them by choosing that face: one sees what stays as if it had been
// modelled so, wherever the part stands, from its models as from the cache.

#include "app/mesh/MeshFolder.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/cachedgraphics/OracleFixture.h"

#include <numbers>

namespace {

// The section lies in this plane, which is the top of the lower plates and the level of both
// shoulders. So it coincides with faces, and where the first angle's leg rises to 3.5 it also cuts
// through material.
constexpr double c_height = 2.1;  // of the face
constexpr const char16_t *c_whole = u"whole.assembly", *c_stays = u"stays.assembly";

// x runs fastest, then y, then z, so a corner's index is 1 for high x plus 2 for high y plus 4 for
// high z: corner 5 is high x, low y, high z. The triangles rely on that order.
Scan ScanBox(const OlGePoint3d& low, const OlGePoint3d& high) {
  Scan scan;
  for (const double z : {low.z, high.z})
    for (const double y : {low.y, high.y})
      for (const double x : {low.x, high.x}) scan.points.emplace_back(OlGePoint3d(x, y, z));
  // Two triangles a face, in the order low z, high z, low y, high y, low x, high x. They run
  // counter-clockwise seen from outside: 0, 2, 3 has its normal towards low z.
  scan.triangles = {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                    2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5};
  return scan;
}

// A plate with another one on it, two angles with shoulders at that height, and the same plates as meshes.
void Fill(Document& document, bool isWhole) {
  Part part(document);
  const auto addBox = [&](double x, double y, double z, const OlGeVector3d& size) {
    part.Add(mix::make_box(document.Partition(), size, At(x, y, z)));
  };
  const auto addAngle = [&](double x, std::vector<OlGePoint2d> profile) {
    // The quarter turn about x takes (x, y, z) to (x, -z, y), so the profile stands upright and
    // the extrusion runs from 0 to -3 in y. The shift by 3 brings it to the 0 to 3 of the boxes.
    part.Add(mix::make_extrusion(document.Partition(), {.outline = std::move(profile), .height = 3},
                                 At(x, 3) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis)));
  };
  addBox(0, 0, 0, {6, 3, c_height});
  MeshFolder(document).Import(ScanBox({0, 5, 0}, {6, 8, c_height}));
  if (isWhole) {
    addBox(1, 1, c_height, {2, 1, 1});
    addAngle(8, {{0, 0}, {3, 0}, {3, c_height}, {1.5, c_height}, {1.5, 3.5}, {0, 3.5}});
    // The shoulder of this one faces down: it is 1.5 wide below the plane and 3 above, so a box
    // 1.5 wide must remain. The angle before it leaves one that is 3 wide.
    addAngle(12, {{0, 0}, {1.5, 0}, {1.5, c_height}, {3, c_height}, {3, 3.5}, {0, 3.5}});
    MeshFolder(document).Import(ScanBox({1, 6, c_height}, {3, 7, 3}));
  } else {
    addBox(8, 0, 0, {3, 3, c_height});
    addBox(12, 0, 0, {1.5, 3, c_height});
  }
}

TEST(FaceSection, ShowsWhatStaysAsIfItWereModelledSo) {
  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(1.1, OlGeVector3d(1, 2, 3).normalize());
  OlGeMatrix3d mirrored, uneven;
  mirrored(2, 2) = -1, uneven(1, 1) = 1.5;
  const std::pair<const char*, OlGeMatrix3d> places[] = {
      {"as modelled", {}},
      {"turned and mirrored", turned * mirrored},
      {"far away and unevenly scaled", OlGeMatrix3d::translation({1e6, -2e6, 3e5}) * turned * uneven},
  };
  for (const auto& [name, place] : places) {
    ScratchFolder folder;
    CachedWorkspace workspace(folder.path);
    Fill(workspace.New(u"whole.part"), true);
    Fill(workspace.New(u"stays.part"), false);
    workspace.NewAssembly(c_whole).Place(u"whole.part", place);
    workspace.NewAssembly(c_stays).Place(u"stays.part", place);
    ASSERT_TRUE(workspace.SaveAll());

    // Meshes show no edges under a section, so the other one has one too, beyond all of it.
    const auto look = [&, place = place](AMxAssmNode& root, std::int32_t mode, double height, CachedAssembly* cached) {
      const auto section = PushAttr<TGxSceneSliceCapAttr>(root);
      section->SetSlicingMode(mode);
      section->SetPlane(0, OlGePlane({0, 0, height}, -OlGeVector3d::kZAxis).transformBy(place));
      section->SetPlane(1, OlGePlane({0, 0, 0}, OlGeVector3d::kYAxis).transformBy(place));  // where bodies end
      Canvas canvas(1, 1, 240, 180);
      CanvasView view(canvas, 0, &root);
      if (cached) cached->ShowIn(view.Walk(), view.Context());
      else CachedAssembly::ShowModelsIn(view.Walk());
      // The box is given, not measured, and reaches up to the 3.5 of the angles, so both
      // assemblies are framed alike although one ends at 2.1.
      const BBox box = BBox({0, 0, 0}, {15, 8, 3.5}).TransformedBy(place);
      view.From(place * OlGeVector3d(0.7, -1, 1.3), box, place * OlGeVector3d::kZAxis).Draw();
      Sight sight{canvas.Target().Picture().colors, {}, {}};
      const auto hits = PickAt(view, PlaceOf(view.Context().GetCamera(), place * OlGePoint3d(0.5, 1.5, c_height)));
      // Taken back to the part's own coordinates, where the height is 2.1 for each place. Without
      // a hit the origin stands in, and its z of 0 fails the check.
      const OlGePoint3d picked = hits.empty() ? OlGePoint3d() : place.inverse() * hits.front().selection->GetPoint();
      EXPECT_NEAR(picked.z, c_height, 1e-3);
      return sight;
    };
    // At height 9 the plane clears plates that are 2.1 high, so this picture has a section that
    // removes nothing.
    const Sight wanted = look(workspace.OpenAssembly(c_stays)->Node(), TGxSceneSliceCapAttr::OnePlane, 9, nullptr);
    const std::unique_ptr<CachedAssembly> cached = workspace.OpenLightWeight(c_whole);
    for (const std::int32_t mode : {TGxSceneSliceCapAttr::OnePlane, TGxSceneSliceCapAttr::CutByEither}) {
      SCOPED_TRACE(testing::Message() << name << ", mode " << mode);
      const auto otherPixels = [&](CachedAssembly* from) {
        return look(workspace.OpenAssembly(c_whole)->Node(), mode, c_height, from).PixelsOtherThan(wanted);
      };
      EXPECT_LT(otherPixels(nullptr), 100);  // of lines
      EXPECT_LT(otherPixels(cached.get()), 100);
    }
  }
}

}  // namespace
