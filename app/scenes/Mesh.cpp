/*
 * Draws triangle meshes that are made by scanning modelled solids and imported through a
 * MeshFolder. DrawLooks varies colour, role, section and texture, DrawHiding switches off one node
 * at a time on each level of the folder tree, and DrawPicking marks facets with a FacetSelection
 * that observes the view. The scene scans the bracket once and lends it to the two helpers that
 * need it, and each helper saves a picture of its own. Where pictures share a document, a state
 * stays until it is changed, so the order of the steps matters.
 */
#include "app/mesh/FacetSelection.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <filesystem>
#include <numbers>

namespace {

constexpr double c_pitch = 0.22, c_warp = 0.03;  // centimetres
const OlGeVector3d c_meshFrom{0.55, -1, 0.5};

// On its feet, with the bore along y.
MIxBODY MakeBracket(Document& document, double x) {
  return MakeBody(
      document.Partition(), Bracket{},
      OlGeMatrix3d::translation({x, 0, 0}) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis));
}

Scan ScanBracket(double x = 0) {
  // The solid lives in this document only as long as the scan is being made; what leaves the
  // function is the Scan alone.
  Document workshop;
  return ScanCasting(MakeBracket(workshop, x), c_pitch, c_warp);
}

// As if the scanner had not seen behind the left foot.
Scan WithGap(const Scan& whole) {
  // All points are copied, even those that no triangle will use afterwards, so that the indices in
  // the remaining triangles stay valid.
  Scan seen{whole.points, {}};
  for (std::size_t i = 0; i < whole.TriangleCount(); ++i) {
    // Only the first corner of a triangle is measured. The gap therefore follows whole triangles,
    // and one that reaches into the ball with another corner stays.
    if (OlGePoint3d(whole.points[whole.triangles[3 * i]]).distanceTo({-5, -0.9, -3}) < 0.62) continue;
    seen.triangles.insert(seen.triangles.end(), &whole.triangles[3 * i], &whole.triangles[3 * i] + 3);
    // There is one colour for each three indices, so both lists have to leave out the same
    // triangles.
    seen.colors.push_back(whole.colors[i]);
  }
  return seen;
}

void PhotographRatingPlate(const WString& path) {
  Canvas photo(1, 1, 480, 280);
  {
    // The inner block ends the overlay before the photo is saved.
    CanvasOverlay plate(photo, 0);
    plate.Fill(0, 0, 480, 280, {0.55f, 0.45f, 0.2f, 1});
    plate.Fill(10, 10, 460, 260, {0.95f, 0.85f, 0.55f, 1});
    plate.Write(240, 205, u"GEAR UNIT", 40, true);
    // The lines stand at 145, 95 and 45, each with a thin rule 12 below its baseline.
    float baseline = 145;
    for (const char16_t* line : {u"Type  SG 26-2", u"Ratio  3.25 : 1", u"Oil  0.4 l, VG 220"}) {
      plate.Fill(36, baseline - 12, 408, 2, CanvasOverlay::c_ink);
      plate.Write(40, baseline, line, 24);
      baseline -= 50;
    }
  }
  photo.Save(path);
}

void DrawDeviationScale(Canvas& canvas, std::int32_t panel) {
  CanvasOverlay overlay(canvas, panel);
  const float width = 160, left = 20, bottom = overlay.Height() - 28;
  // One strip for each unit of width, with x mapped to the range from -1 to 1: x = 0 gives -1, x =
  // 80 gives 0 and the last strip, x = 159, gives 0.9875. This puts the label 0 at the middle of
  // the scale.
  for (float x = 0; x < width; ++x) overlay.Fill(left + x, bottom, 1, 10, DeviationColor(2 * x / width - 1));
  overlay.Write(left + 6, bottom - 14, u"-0.3", 10, true);
  overlay.Write(left + width / 2, bottom - 14, u"0", 10, true);
  overlay.Write(left + width, bottom - 14, u"+0.3 mm", 10, true);
}

void Show(Canvas& canvas, std::int32_t panel, Document& document, const WString& caption,
          const OlGeVector3d& from = c_meshFrom) {
  CanvasView(canvas, panel, document.SceneRoot()).From(from).Draw();
  canvas.Caption(panel, caption);
}

void DrawLooks(Pictures& pictures, const Scan& casting) {
  Canvas canvas(3, 2, 560, 380);
  Document document;
  Part part(document);
  part.Add(MakeBracket(document, 11.5));
  // Import answers with the body, while the colour is set on its parent, the feature.
  TGxMeshFeatureNode& feature = *MeshFolder(document).Import(casting).GetParent().GetTarget();
  const OlGeVector3d from{0.3, -1, 0.45};
  Show(canvas, 0, document, u"a scanned casting, and its solid", from);
  DrawDeviationScale(canvas, 0);
  feature.SetColor({}, true);
  Show(canvas, 1, document, u"coloured as one feature", from);
  // Back to the look of the first picture, so that the next one differs from it by the inactive
  // role alone.
  feature.SetColor({}, false);
  // This is not taken back, because the remaining pictures show other documents.
  PushAttr<PMxPartRoleAttr>(part.Node(), PMxPartRoleAttr::EnabledInactive);
  Show(canvas, 2, document, u"in an inactive component", from);

  Document cut;
  ScanBody& body = *ScanBodyOf(MeshFolder(cut).Import(casting));
  const auto section = PushAttr<TGxSceneSliceCapAttr>(Part(cut).Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  // The plane y = -0.9 passes through (-5, -0.9, -3), the centre of the ball that WithGap leaves
  // out, so the picture after this one shows the cut right where the gap is.
  section->SetPlane(0, OlGePlane({0, -0.9, 0}, OlGeVector3d::kYAxis));
  Show(canvas, 3, cut, u"cut, with its outline", {-0.4, -1, 0.4});
  // The scan is exchanged within the same body, so the section on the part's node goes on cutting
  // it.
  body.SetScan(WithGap(casting));
  Show(canvas, 4, cut, u"with a gap in the scan: capped where it closes", {-0.4, -1, 0.4});

  const std::string photo = "out/mesh-photo.png";
  PhotographRatingPlate(FromUtf8(photo));
  Document patch;
  MeshFolder(patch).Import(ScanSheet(6, 3.5, 0.9, 24), FromUtf8(photo));
  // Removed before the patch is saved, so that the loaded document can have its texture only from
  // the stored bytes.
  std::filesystem::remove(photo);
  Document loaded(patch.Save());
  Show(canvas, 5, loaded, u"a textured patch, loaded after its image file has gone", {0.3, -0.8, 1});
  pictures.Save(canvas, u"mesh", std::to_string(casting.TriangleCount()) + " triangles");
}

// The front folder holds a feature with two flanges and another with one; a second folder holds
// the fourth flange. Hiding the first body, the pair or the front folder thus takes away one, two
// or three of the four.
void DrawHiding(Pictures& pictures) {
  Document document;
  const auto flangeAt = [](double x, double y) {
    Document workshop;
    return ScanCasting(MakeBody(workshop.Partition(), Flange{}, OlGeMatrix3d::translation({x, y, 0})), 0.4, c_warp);
  };
  MeshFolder front(document);
  TGxMeshFeatureNode& pair = front.AddFeature();
  TGxMeshBodyNode& first = front.Add(pair, flangeAt(0, 0));
  front.Add(pair, flangeAt(8, 0));
  front.Import(flangeAt(16, 0));
  MeshFolder(document).Import(flangeAt(8, 9));

  Canvas canvas(2, 2, 560, 300);
  // Taken once while everything is visible. All four pictures use these bounds, so the flanges
  // that remain do not move when others are hidden.
  const BBox all = CanvasView(canvas, 0, document.SceneRoot()).Walk().Bounds();
  const auto show = [&](std::int32_t panel, const WString& caption) {
    CanvasView(canvas, panel, document.SceneRoot()).From({0.1, -1, 0.8}, all).Draw();
    canvas.Caption(panel, caption);
  };
  // Shows the node again after its picture, so that the hidings do not add up. The node is a
  // template parameter because a body, a feature and a folder are passed in turn.
  const auto showWithout = [&](auto& node, std::int32_t panel, const WString& caption) {
    node.SetVisible(false, nullptr);
    show(panel, caption);
    node.SetVisible(true, nullptr);
  };
  show(0, u"two folders, three features, four bodies");
  showWithout(first, 1, u"a body hidden");
  showWithout(pair, 2, u"its feature hidden");
  showWithout(front.Node(), 3, u"its folder hidden");
  pictures.Save(canvas, u"mesh-hiding", "4 bodies");
}

void DrawPicking(Pictures& pictures, const Scan& casting) {
  Canvas canvas(3, 1, 560, 420);
  Document document;
  MeshFolder(document).Import(casting).GetParent()->SetColor({}, true);
  std::string found;
  const auto show = [&](std::int32_t panel, const WString& caption, auto act) {
    FacetSelection selection(document.SceneRoot());
    CanvasView view(canvas, panel, document.SceneRoot());
    view.Walk().AddObserver(&selection);
    // This drawing sets up the view in which act picks; the second one, after act, shows what was
    // marked.
    view.From(c_meshFrom).Zoom(0.85).Draw();
    act(selection, view);
    view.Draw();
    canvas.Caption(panel, caption);
    // Once a plane is fitted, the triangles that belong to the fit are counted, otherwise the
    // marked ones.
    found += (panel ? ", " : "") +
             std::to_string((selection.Fit() ? selection.Fit()->triangles : selection.Triangles()).size());
  };
  const auto stroke = [](FacetSelection& selection, CanvasView& view) {
    // Dabs follow one another at steps of 0.02 along a slanting line: y is 0.4404 at x = 0.36 and
    // 0.3828 at x = 0.52.
    for (double x = 0.36; x < 0.54; x += 0.02) selection.Brush(view, {x, 0.57 - 0.36 * x}, 0.5);
  };
  show(0, u"a click marks one triangle", [](auto& selection, auto& view) { selection.Click(view, {0.44, 0.42}); });
  show(1, u"a brush marks a region, up to sharp edges", stroke);
  show(2, u"a plane fitted to it", [&](auto& selection, auto& view) {
    stroke(selection, view);
    // The tolerance of 0.06 is twice the warp that the casting was scanned with, so the fit leaves
    // room for it.
    selection.FitPlane(2 * c_warp);
  });
  pictures.Save(canvas, u"mesh-picking", found + " triangles");
}

}  // namespace

SCENE(mesh, "a scanned casting: coloured, textured, cut, inactive and hidden; picking facets and fitting a plane") {
  const Scan casting = ScanBracket();
  DrawLooks(pictures, casting);
  DrawHiding(pictures);
  DrawPicking(pictures, casting);
}
