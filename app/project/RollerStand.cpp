/*
 * Builds the roller stand from its parts, draws its sheet and changes the window of its bracket.
 * Make works from the inside out: parts first, then the bearing made of them, then the stand, and
 * at last the scan of the table under it. All places derive from the sizes of the bracket and the
 * bush, so that parts, dimensions and balloons move together when a size changes. SetWindow has to
 * change sketch, body and drawing alike, since each holds the diameter for itself.
 */
#include "app/project/RollerStand.h"

#include "app/annotations/PartAnnotations.h"
#include "app/assembly/SampleParts.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/SampleForms.h"
#include "app/drawingviews/ModelView.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/MachineParts.h"
#include "app/model/Places.h"
#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/ScannedTable.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "app/work/WorkLooks.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/Files.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"

#include <numbers>
#include <stdexcept>

namespace {

using std::numbers::pi;

// In a bracket the bore runs along y from the origin, and z is up. The stand has its origin below the roller's middle.
constexpr Bracket c_sizes{.centreHeight = 5.5};
constexpr Bush c_bush;
// Heights on the bracket count from the middle of the bore, so the sole is at -5.5.
constexpr double c_head = c_sizes.bore / 2 + c_sizes.wall, c_sole = -c_sizes.centreHeight,
                 c_toe = c_sizes.footLength / 2;
constexpr double c_instep = c_sole + c_sizes.footHeight, c_bolt = c_sizes.boltSpacing / 2, c_windowAt = -3.3;
// The bracket's sole rests on the base, which puts the axis at 1.4 + 5.5 = 6.9.
constexpr double c_base = 1.4, c_axis = c_base + c_sizes.centreHeight;  // heights
// The bushes begin where the thick part of the roller ends, at 4.8 from the middle.
constexpr double c_roller = 9.6, c_outerFace = c_roller / 2 + c_bush.length;

// --- The bracket -----------------------------------------------------------------------------------------------------

MIxExtrusion BracketWith(double window) {
  // MakeBracket and SetWindow both get their shape here, so a resized bracket differs from a new
  // one in nothing but the window.
  MIxExtrusion shape = c_sizes.Shape();
  shape.holes.push_back({{0, c_windowAt}, window / 2});
  return shape;
}

// On the front face. The window is its last curve.
void SketchBracket(Document& document) {
  Sketch& sketch = *RSe::New<Sketch>(document.Model(), Lying(0), 0.3);
  std::vector<EntityRef> corners;
  for (const OlGePoint2d& corner : c_sizes.Shape().outline) corners.push_back(sketch.Point(P(corner.x, corner.y)));
  // The remainder joins the last corner to the first and so closes the outline.
  for (std::size_t i = 0; i < corners.size(); ++i) sketch.Line(corners[i], corners[(i + 1) % corners.size()]);

  const EntityRef bore = sketch.Point({}), window = sketch.Point(P(0, c_windowAt));
  sketch.ConstructionLine(bore, window);
  sketch.Circle(bore, c_sizes.bore / 2);
  // No other curve may be added after this one, since SetWindow looks for the window from the end.
  // The dimensions below do no harm: it passes over all that is no curve.
  const EntityRef circle = sketch.Circle(window, RollerStand::c_firstWindow / 2);
  // The corners are chosen by their place in the outline, so another order of corners in Shape
  // would move this dimension to other ones.
  sketch.Dimension<RDxDirectedDistance2>({corners[corners.size() - 3], corners[2]}, P(2.5, c_sole - 1.1));
  sketch.Dimension<RDxDistance2>({bore, window}, P(-3.9, c_windowAt / 2));
  sketch.Dimension<RDxDiameter2>({circle}, P(4.4, -3.1));
  Show(sketch, Part(document).Node());
}

// The face of the body that passes a point of its front, a little behind that.
std::int32_t FaceBehind(PMxBodyNode& body, const OlGePoint3d& onFront) {
  // A point of an outline on the front lies on the edge between two faces. At 0.2 behind the front
  // only the side face or the wall of the hole is left.
  return PartAnnotations::FaceAt(*body.GetBody().GetTarget(), Lying(0.2) * onFront);
}

void AnnotateBracket(Document& document, PMxBodyNode& body) {
  PartAnnotations annotations(document);
  const auto add = [&](Annotation::EKind kind, const std::vector<OlGePoint3d>& points, const OlGePoint3d& place,
                       const WString& text = {}) {
    Annotation annotation{kind, body.GetBody(), Lying(0), {}, points, place, text};
    // One face for each point, in the same order.
    for (const OlGePoint3d& point : points) annotation.faces.push_back(FaceBehind(body, point));
    annotations.Add(annotation);
  };
  const auto onCircle = [](double y, double diameter, double radians) {
    return P(0, y) + Heading(radians) * (diameter / 2);
  };
  // The tolerance is that of the bore's axis: its leader continues the dimension line.
  constexpr double c_sizeAt = pi - 0.35;
  add(Annotation::Diameter, {onCircle(0, c_sizes.bore, c_sizeAt)}, onCircle(0, 7.6, c_sizeAt), u" H7");
  add(Annotation::Position, {onCircle(0, c_sizes.bore, c_sizeAt + pi)}, onCircle(0, 7.8, c_sizeAt + pi),
      u"\u23000.05|A");
  add(Annotation::HoleNote, {onCircle(c_windowAt, RollerStand::c_firstWindow, 0.3)}, P(3.6, -2.3), u" THRU");
  add(Annotation::Linear, {P(c_toe - 0.1, c_sole), P(0.6, c_head)}, P(c_toe + 2.2, -1.6));
  add(Annotation::Datum, {P(-c_toe + 0.7, c_sole)}, P(-c_toe + 0.7, c_sole - 2), u"A");
}

void MakeBracket(Workspace& workspace) {
  Document& document = workspace.New(RollerStand::c_bracket);
  Part part(document);
  part.SetColor({0.55f, 0.72f, 0.88f, 1});
  // The body is placed at its full width and reaches from there to the front face, on which the
  // sketch and the annotations lie.
  PMxBodyNode& body =
      part.Add(MakeBody(document.Partition(), BracketWith(RollerStand::c_firstWindow), Lying(c_sizes.width)));
  SketchBracket(document);
  AnnotateBracket(document, body);

  WorkGeometry work(part.Node());
  work.AddOrigin();
  // FaceBehind answers an index into the list of all faces, so it is used on that list at once.
  // The point is on the rim of the bore, which makes this the face that the axis runs through.
  const MIxFACE bore = mix::get_all_faces(body.GetModelerBody()).at(FaceBehind(body, P(c_sizes.bore / 2, 0)));
  work.AddAxis(u"Bore", {body.GetBody(), bore});
  work.AddPlane(u"Middle", OlGeMatrix3d::rotation(pi / 2, OlGeVector3d::kYAxis));
}

// --- The stand -------------------------------------------------------------------------------------------------------

template <class Shape>
WString MakePart(Workspace& workspace, const WString& name, const Shape& shape, const GRxColor& color) {
  NewPart(workspace, name, color).With(shape);
  return name;
}

// Bought, and known only by a scan of it.
WString MakeBase(Workspace& workspace) {
  const MIxExtrusion plate{Octagon(c_toe + 1.5, c_outerFace + 1.2, 0.8), c_base};
  // Holds the exact body only while it is being scanned. The part gets the mesh alone.
  Document casting;
  Scan scan = ScanCasting(MakeBody(casting.Partition(), plate), 0.6, 0.02);
  scan.colors.clear();

  const WString name = u"base.part";
  Document& document = workspace.New(name);
  Part(document).SetColor({0.75f, 0.42f, 0.3f, 1});
  MeshFolder(document).Import(std::move(scan));
  return name;
}

WString MakeBearing(Workspace& workspace) {
  const WString name = u"bearing.assembly";
  // The bracket has to be in the workspace before it can be placed by name; MakePart returns the
  // name of its new part for the same reason.
  MakeBracket(workspace);
  Assembly bearing = workspace.NewAssembly(name);
  bearing.Place(RollerStand::c_bracket);
  bearing.Place(MakePart(workspace, u"bush.part", c_bush, c_brass), Lying(c_bush.length));
  // The row starts half a spacing left of the middle and its second bolt is a whole spacing on, so
  // the two stand at -c_bolt and +c_bolt, on top of the foot.
  bearing.Repeat(MakePart(workspace, u"bolt.part", HexBolt{.length = 2, .threadLength = 1.4}, c_steel),
                 At(-c_bolt, c_sizes.width / 2, c_instep), {Repetition::Row(2, {c_sizes.boltSpacing, 0, 0})});
  return name;
}

// --- The sheet -------------------------------------------------------------------------------------------------------

sheet::Projection Seen(const OlGeVector3d& from, const OlGePoint3d& origin) {
  // The focus is on the roller's axis, so what is added to a view counts from there, and heights
  // of the bracket such as c_sole and c_windowAt can be used on the sheet as they are.
  return {.model = RollerStand::c_name,
          .origin = origin,
          .from = from,
          .focus = {0, 0, c_axis},
          .showsHidden = false,
          .isRaster = true};  // precise lines know no meshes
}

}  // namespace

void RollerStand::Make(Workspace& workspace, std::size_t scannedPoints) {
  constexpr double c_journal = c_bush.length + 0.4;
  constexpr SpurGear c_gear{.bore = c_bush.bore};
  // The first step is the longer journal: it passes through the bush, carries the gear and sticks
  // out 0.3 beyond that.
  const Shaft roller{{{c_bush.bore, c_journal + c_gear.width + 0.3}, {4.4, c_roller}, {c_bush.bore, c_journal}}};

  Assembly stand = workspace.NewAssembly(c_name);
  stand.Place(MakeBase(workspace));
  // The ring turns the second bearing by half a circle about z, which takes it from y =
  // -c_outerFace to +c_outerFace with its front outwards again.
  stand.Repeat(MakeBearing(workspace), At(0, -c_outerFace, c_axis), {Repetition::Ring(2, OlGeVector3d::kZAxis)});
  // The shaft starts at its gear end and runs towards -y. Adding the length of the first step puts
  // the thick part between +4.8 and -4.8, right between the bearings.
  stand.Place(MakePart(workspace, u"roller.part", roller, c_steel),
              At(0, 0, c_axis) * Lying(c_roller / 2 + roller.steps[0].length));
  // This leaves 0.4 between the gear and the outer face of the bearing, the same 0.4 by which
  // c_journal is longer than the bush.
  stand.Place(MakePart(workspace, u"gear.part", c_gear, c_brass),
              At(0, 0, c_axis) * Lying(c_roller / 2 + c_journal + c_gear.width));

  // Set on the node of the stand, so the parts themselves are not touched.
  PushAttr<KWxSketchNodeVisAttribute>(stand.Node(), false);
  for (const WorkKind kind : {WorkKind::WorkPlane, WorkKind::WorkAxis})
    SwitchOff(stand.Node(), kind, WorkRole::Ordinary);

  const WString table = workspace.PathOf(u"table.pts");
  // The scan goes straight to the disk, while the documents wait for SaveAll, so the folder may
  // not exist yet.
  if (!CreateFolder(workspace.PathOf(u"")) || !WriteScannedTable(table, scannedPoints))
    throw std::runtime_error("cannot write " + ToUtf8(table));
  PointCloud(*workspace.Find(c_name), table);
}

void RollerStand::DrawOn(Drawing& drawing) {
  using namespace sheet;
  drawing.AddForms(SampleTitle(u"Roller stand", u"NP-3310-00", u"2026-05-11"));
  // The rows stand in the order of the numbers in the balloons below; whoever moves a row has to
  // renumber those.
  drawing.Add<PartsList>({AboveTitle(drawing),
                          {{1, u"Base", u"NP-3310-01", u"EN-GJL-250"},
                           {2, u"Bearing", u"NP-3310-10"},
                           {1, u"Roller", u"NP-3310-02", u"C45"},
                           {1, u"Gear", u"NP-3310-03", u"CuSn12"}}});

  TGxGroupNode& front = Inside(drawing.Add<ModelView>(Seen({0, -1, 0}, P(11, 23.5))));
  AddItem<CentreCross>(front, {{}, c_sizes.bore / 2});
  AddItem<DiamDim>(front, {{P(0, c_windowAt), c_firstWindow / 2, P(4.6, -2.4)}});
  // The dimension starts at the tip of the centre cross, not in the middle of the bore. As it
  // measures along y, from -5.5 to 0, it still shows the centre height of 5.5.
  const OlGePoint3d endOfCross = P(-c_sizes.bore / 2 - c_sheetStyle.overshoot, 0);
  AddItem<LinDim>(front, {P(-c_toe, c_sole), endOfCross, OlGeVector3d::kYAxis, P(-7.4, -2.7)});

  TGxGroupNode& side = Inside(drawing.Add<ModelView>(Seen({-1, 0, 0}, P(30.5, 23.5))));
  // Seen from -x, the +y side of the stand is on the left. The line reaches further there because
  // the journal with the gear sticks out on that side.
  AddItem<CentreLine>(side, {P(-c_outerFace - 2.3, 0), P(c_outerFace + 0.4, 0)});
  AddItem<LinDim>(side, {P(-c_outerFace, c_sole), P(c_outerFace, c_sole), OlGeVector3d::kXAxis, P(0, -8)});

  Projection picture = Seen({1, -1.3, 0.9}, P(12, 10.4));
  picture.isShaded = true, picture.scale = 0.5, picture.label = u"Pictorial";
  TGxGroupNode& view = Inside(drawing.Add<ModelView>(picture));
  const auto balloon = [&](const OlGePoint3d& onModel, const OlGePoint3d& place, const char16_t* number) {
    // ToEye answers in the measure of the model, while items of a view are in that of the sheet:
    // at a scale of 0.5, a point seen 4 to the right of the focus is marked at 2.
    const OlGePoint3d seen = picture.ToEye() * onModel;
    AddItem<Balloon>(view,
                     {{P(seen.x * picture.scale, seen.y * picture.scale), place}, number, BalloonShape::Circle, true});
  };
  balloon({5, 0, c_base}, P(4.6, -4.8), u"1");
  balloon({-1.7, -c_outerFace, c_axis - 1.6}, P(-5.4, 0.5), u"2");
  // On top of the roller, whose diameter is 4.4.
  balloon({0, 0, c_axis + 2.2}, P(-2.3, 2.9), u"3");
  balloon({2.6, c_outerFace + 0.4, c_axis}, P(6, 1.8), u"4");
}

void RollerStand::SetWindow(Workspace& workspace, Drawing& drawing, double diameter) {
  Part part(*workspace.Open(c_bracket));
  Sketch& sketch = *RSe::Cast<Sketch>(FindChild<SCxSketchNode>(part.Node())->GetSketch().GetTarget());
  const auto isCurve = [](const EntityRef& entity) { return As<SketchCurve>(entity) != nullptr; };
  // Searching backwards finds the window, the last curve that SketchBracket made, and skips the
  // dimensions after it. The sketch must hold a curve, as the result is used unchecked.
  sketch.SetRadius(*std::find_if(sketch.Entities().rbegin(), sketch.Entities().rend(), isCurve), diameter / 2);
  part.Resize(*FindChild<PMxBodyNode>(part.Node()).GetTarget(), BracketWith(diameter));
  // Every DiamDim on the sheet is taken for the window's. DrawOn adds just that one, and another
  // for a different hole would be changed along with it.
  for (sheet::DiamDim* dimension : drawing.Items<sheet::DiamDim>())
    dimension->Edit([&](sheet::Diameter& window) { window.radius = diameter / 2; });
}
