/*
 * Draws the sample flange in three views with its forms, all from one set of dimensions. CutFlange
 * builds the section's areas and edges once; AddSectionView shows them as they are, and
 * AddDetailView has DetailOf clip and enlarge them before the same Show. The front view is drawn
 * from the radii directly. Section and front view have their origin on the flange's axis, the
 * detail at its own centre. Notes and tables take millimetres, hence the factors of 10 for lengths
 * and 20 from radius to diameter.
 */
#include "app/drawing/SampleDrawings.h"

#include "annotations/sheet/DLxSketchNode.h"
#include "app/drawing/SampleForms.h"
#include "app/model/Places.h"

#include <algorithm>
#include <numbers>

using namespace sheet;

namespace {

constexpr double c_degree = std::numbers::pi / 180;
const OlGeVector3d c_upright = OlGeVector3d::kYAxis;

// Radii and lengths in centimetres. The hub passes through the plate, and the bush through the hub.
constexpr double c_rim = 7, c_hub = 3, c_seat = 2, c_bore = 1.6, c_pitch = 5.2, c_hole = 0.65;
constexpr double c_plate = 1.6, c_length = 4.8, c_chamfer = 0.2, c_weld = 0.5;
constexpr int c_holes = 6;

// The first two share their height on the sheet, so that the front view's projection lines point
// at the section's rim.
constexpr OlGePoint3d c_front{11.5, 17.3, 0}, c_section{25, 17.3, 0}, c_detail{37, 18, 0};
constexpr OlGePoint3d c_detailCentre{c_plate, c_hub - 0.15, 0};  // in the section
constexpr double c_detailRadius = 1.15, c_detailScale = 2;

OlGePoint3d Polar(double radius, double degrees) { return OlGePoint3d() + Heading(degrees * c_degree) * radius; }
// Clockwise from the top: H1 at 90 degrees, H2 at 30, H3 at -30.
double HoleAngle(int hole) { return 90 - 360.0 * hole / c_holes; }
WString HoleName(int hole) { return u"H" + NumberText(hole + 1); }

OlGeLoop LoopOf(const std::vector<OlGePoint3d>& points) {
  OlGeLoop loop;
  for (const OlGePoint3d& point : points) loop.push_back({point.x, point.y});
  return loop;
}

// --- What the section shows ------------------------------------------------------------------------------------------

OlGeLoop Box(double left, double bottom, double right, double top) {
  return {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
}

// Turns the direction round: Box runs counter-clockwise, and its reverse counts -1 in a region,
// which cuts a hole.
OlGeLoop Reversed(OlGeLoop loop) {
  std::ranges::reverse(loop);
  return loop;
}

// Those above the axis, and their mirror images.
std::vector<OlGeLoop> BothHalves(std::vector<OlGeLoop> loops) {
  // Walks a copy, as push_back may move the elements being walked. Mirroring turns a loop's
  // direction round and Reversed turns it back, so areas stay areas and holes stay holes.
  for (OlGeLoop loop : std::vector(loops)) {
    for (OlGePoint2d& point : loop) point.y = -point.y;
    loops.push_back(Reversed(loop));
  }
  return loops;
}

// The edges are single sides of two points each, which DetailOf relies on when it clips them.
struct Cut {
  HatchedArea plate, hub, bush;
  std::vector<OlGeLoop> welds;
  Figure edges;
};

Cut CutFlange() {
  const OlGeLoop plate{
      {0, c_hub}, {c_plate, c_hub}, {c_plate, c_rim - c_chamfer}, {c_plate - c_chamfer, c_rim}, {0, c_rim}};
  // Spans the plate's whole thickness, from 4.55 to 5.85 above the axis, and runs clockwise to be
  // left out.
  const OlGeLoop hole = Reversed(Box(0, c_pitch - c_hole, c_plate, c_pitch + c_hole));
  const OlGeLoop hub{
      {0, c_seat}, {c_length, c_seat}, {c_length, c_hub - c_chamfer}, {c_length - c_chamfer, c_hub}, {0, c_hub}};
  // Touching parts differ in hatching: plate and hub lean opposite ways, and so do hub and bush,
  // whose lines are also closer.
  Cut cut{{BothHalves({plate, hole}), 45 * c_degree, 0.25},
          {BothHalves({hub}), 135 * c_degree, 0.25},
          {BothHalves({Box(0, c_bore, c_length, c_seat)}), 45 * c_degree, 0.12},
          BothHalves({{{c_plate, c_hub}, {c_plate + c_weld, c_hub}, {c_plate, c_hub + c_weld}}}),
          {}};
  for (const HatchedArea* part : {&cut.plate, &cut.hub, &cut.bush})
    for (const OlGeLoop& loop : part->loops)
      for (std::size_t i = 0; i < loop.size(); ++i)
        cut.edges.Line(P(loop[i].x, loop[i].y), P(loop[(i + 1) % loop.size()].x, loop[(i + 1) % loop.size()].y));
  // The ends of the bore, where the loops of the parts have no side.
  for (const double x : {0.0, c_length}) cut.edges.Line(P(x, -c_bore), P(x, c_bore));
  return cut;
}

// What lies within the detail's circle, enlarged about its centre.
Cut DetailOf(const Cut& whole) {
  // The right factor applies first: the centre moves to the origin, then all grows twofold about
  // it.
  const OlGeMatrix3d enlarge =
      OlGeMatrix3d::scaling(c_detailScale) * OlGeMatrix3d::translation(OlGePoint3d() - c_detailCentre);
  // Counts windings: a part gives 1, the circle 1 and the reversed box -1, so only a point in both
  // part and circle reaches 1, and a hole in the plate stays at 0. The box must enclose all loops,
  // or the -1 would be missing outside it.
  const auto within = [&](std::vector<OlGeLoop> loops) {
    loops.push_back(LoopOf(Figure().Circle(c_detailCentre, c_detailRadius).lines[0]));
    loops.push_back(Reversed(Box(-2 * c_rim, -2 * c_rim, 2 * c_rim, 2 * c_rim)));  // leaves what is inside both
    loops = OlGeRegion(loops, OlGeRegion::Positive).Loops();
    for (OlGeLoop& loop : loops)
      for (OlGePoint2d& point : loop) point = LoopOf({enlarge * P(point.x, point.y)})[0];
    return loops;
  };

  // Copied for the hatch angles and spacings, which stay as in the section; only loops and edges
  // are replaced.
  Cut detail = whole;
  for (HatchedArea* part : {&detail.plate, &detail.hub, &detail.bush}) part->loops = within(part->loops);
  detail.welds = within(whole.welds);
  detail.edges = {};
  for (const std::vector<OlGePoint3d>& edge : whole.edges.lines) {
    const OlGeVector3d along = Unit(edge[1] - edge[0]), toCentre = c_detailCentre - edge[0];
    const double nearest = toCentre.dotProduct(along), off = toCentre.dotProduct(LeftOf(along));
    // Half the chord that the circle cuts from the edge's line, or 0 where they don't meet; then
    // from isn't below to, and the edge is dropped. The hub's top from (4.6, 3) to (0, 3) has
    // nearest 3, off 0.15 in size and half 1.14, so the piece from 1.86 to 4.14 along it stays.
    const double half = std::sqrt(std::max(0.0, c_detailRadius * c_detailRadius - off * off));
    const double from = std::max(0.0, nearest - half), to = std::min(edge[0].distanceTo(edge[1]), nearest + half);
    if (from < to) detail.edges.Line(edge[0] + along * from, edge[0] + along * to);
  }
  // Comes last, as the clipping works in the section's own size.
  detail.edges.TransformBy(enlarge);
  return detail;
}

void Show(const Cut& cut, TGxGroupNode& view) {
  AddItem<Sketch>(view, Curves().Add(Layer::Outline, cut.edges));
  AddItem<CrossHatch>(view, cut.plate);
  AddItem<CrossHatch>(view, cut.hub);
  AddItem<RegionHatch>(view, cut.bush);
  for (const OlGeLoop& weld : cut.welds) AddItem<RegionFill>(view, {weld});
}

// --- The views -------------------------------------------------------------------------------------------------------

void AddFrontView(Drawing& drawing) {
  TGxGroupNode& view = Inside(drawing.Add<DraftView>({c_front, {P(-c_rim, -c_rim), P(c_rim, c_rim)}}));
  std::vector<OlGePoint3d> holes;
  for (int i = 0; i < c_holes; ++i) holes.push_back(Polar(c_pitch, HoleAngle(i)));

  Figure edges, projection;
  for (const double radius : {c_rim, c_rim - c_chamfer, c_hub, c_hub - c_chamfer, c_seat, c_bore})
    edges.Circle({}, radius);
  for (const OlGePoint3d& hole : holes) edges.Circle(hole, c_hole);
  for (const double y : {-c_rim, c_rim}) projection.Line(P(1, y), P(10, y));
  AddItem<Sketch>(view, Curves()
                            .Add(Layer::Outline, edges)
                            .Add(Layer::Annotation, Figure().Circle({}, c_hub + c_weld))
                            .Add(Layer::Construction, projection));
  AddItem<CentreLine>(view, {P(-c_rim, 0), P(c_rim, 0)});
  AddItem<CentrePattern>(view, {{}, holes, c_hole});
  for (int i = 0; i < c_holes; ++i)
    AddItem<HoleTag>(view, {{Polar(6.1, HoleAngle(i) - 9)}, HoleName(i), BalloonShape::None});

  // This sketch is handed to the Cutter as its path, so it must exist first, though its node is
  // hidden.
  Sketch& path = AddItem<Sketch>(view, Curves().Add(Layer::Construction, Figure().Line(P(0, 8), P(0, -8))));
  static_cast<DLxSketchNode*>(path.Node())->SetVisibility(false);
  AddItem<Cutter>(view, {&path, u"C"});

  // 210 and 150 degrees are the directions of H5 and H6, one step of 60 apart.
  AddItem<AngDim>(view,
                  {{}, Polar(6.1, 210), Polar(6.1, 150), Polar(7.9, 180), {.prefix = u"6\u00D7 ", .isExact = true}});
  // The leader starts on the rim of H2; 20 times the radius of 0.65 cm is the diameter of 13 mm.
  AddItem<HoleNote>(view,
                    {{holes[1] + Heading(72 * c_degree) * c_hole, P(6.45, 8.6)}, c_holes, 20 * c_hole, 0, u"H13"});
  AddItem<Frame>(view, {{P(6.57, 8.1)}, {ToleranceSign::Position, u"\u23000.3 \u24C2", u"A", u"B"}});
}

void AddSectionView(Drawing& drawing, const Cut& cut) {
  TGxGroupNode& view = Inside(drawing.Add<DraftView>({c_section, {P(-1, -c_rim), P(c_length, 8.7)}, u"C\u2013C"}));
  Show(cut, view);
  AddItem<CentreLine>(view, {P(0, 0), P(c_length, 0)});
  for (const double y : {-c_pitch, c_pitch}) AddItem<CentreLine>(view, {P(0, y), P(c_plate, y)});
  AddItem<DetailCallout>(view, {c_detailCentre, c_detailRadius, u"D", 65 * c_degree});

  // Measures upright across the axis at x, with place giving the dimension's position along the
  // axis. The wording is a copy, whose prefix is overwritten whatever the caller gave.
  const auto diameter = [&](double x, double radius, double place, Wording wording) {
    wording.prefix = u"\u2300";
    AddItem<LinDim>(view, {P(x, -radius), P(x, radius), c_upright, P(place, 0), wording});
  };
  diameter(0, c_rim, -3.1, {});
  diameter(-0.2, c_pitch, -1.9, {.isExact = true});
  diameter(c_length, c_bore, 6, {.suffix = u" H7"});
  diameter(c_length - c_chamfer, c_hub, 7.6, {.upper = 0, .lower = -0.05});
  // The chamfer cuts off the plate's corner at (1.6, -7), so the second point is where the full
  // thickness begins, at y = -6.8. The hub's length below does the same.
  AddItem<LinDim>(view, {.from = P(0, -c_rim),
                         .to = P(c_plate, c_chamfer - c_rim),
                         .place = P(2.9, -7.9),
                         .wording = {.upper = 0.1, .lower = -0.1}});
  AddItem<LinDim>(view, {.from = P(0, -c_rim),
                         .to = P(c_length, c_chamfer - c_hub),
                         .place = P(2.4, -9),
                         .wording = {.upper = 0.2, .lower = 0}});

  AddItem<Datum>(view, {P(0, -3.8), P(-0.65, -3.8), u"A"});
  AddItem<Datum>(view, {P(6, -c_bore), P(6, -2.15), u"B"});
  AddItem<Frame>(view, {{P(0.6, c_rim), P(0.6, 8), P(1.1, 8)}, {ToleranceSign::RunOut, u"0.05", u"B"}});
  AddItem<Surface>(view, {P(1.3, -c_bore), u"Ra 0.8"});
  // The tip lies halfway along the weld's slope: (1.85, -3.25), between (2.1, -3) and (1.6, -3.5).
  AddItem<Weld>(view,
                {{P(c_plate + c_weld / 2, -c_hub - c_weld / 2), P(2.7, -4.6)}, {.size = u"z5", .isAllAround = true}});
  AddItem<ChamferNote>(view, {{P(c_length - c_chamfer / 2, c_chamfer / 2 - c_hub), P(5.9, -4.1)}, 10 * c_chamfer});
  AddItem<RevisionTag>(view, {{P(8.5, 0)}, u"B", BalloonShape::Triangle});

  // One point each in plate, hub and bush, in the order of the parts list, so that the balloon
  // numbers match its rows.
  const OlGePoint3d inParts[] = {P(1, 6.4), P(3.5, 2.5), P(4, 1.8)};
  for (int i = 0; i < 3; ++i)
    AddItem<Balloon>(view, {{inParts[i], P(3.4 + 1.3 * i, 5.6)}, NumberText(i + 1), BalloonShape::Circle, true});
}

void AddDetailView(Drawing& drawing, const Cut& cut) {
  constexpr double c_radius = c_detailRadius * c_detailScale;
  TGxGroupNode& view =
      Inside(drawing.Add<DraftView>({c_detail, {P(-c_radius, -c_radius), P(c_radius, 3.4)}, u"D", c_detailScale}));
  Show(DetailOf(cut), view);
  AddItem<DetailBoundary>(view, {{}, c_radius});
  // In the detail the weld's corner is at (0, 0.3) and its leg is 1 long; the dimension is given
  // the scale too, as 1 cm drawn is 5 mm of weld.
  const double corner = (c_hub - c_detailCentre.y) * c_detailScale, leg = c_weld * c_detailScale;
  AddItem<LinDim>(
      view,
      {.from = P(0, c_radius), .to = P(leg, corner), .place = P(leg / 2, 2.8), .wording = {.scale = c_detailScale}});
}

// --- Forms and tables ------------------------------------------------------------------------------------------------

void AddForms(Drawing& drawing) {
  const BBox frame = drawing.Paper().Frame();
  drawing.AddForms(SampleTitle(u"Welded flange", u"NP-2041-00", u"2026-03-12", u"B"));
  drawing.Add<PartsList>({AboveTitle(drawing),
                          {{1, u"Plate", u"NP-2041-01", u"S235JR"},
                           {1, u"Hub", u"NP-2041-02", u"S355J2"},
                           {1, u"Bush", u"NP-2041-03", u"CuSn8"}}});

  Revisions revisions{
      {}, {{u"A", u"First issue", u"2025-11-04"}, {u"B", u"Hub turned after welding", u"2026-03-12"}}, 12};
  // Set afterwards because it needs the width: 12 cm left of the frame's right edge, at its top.
  revisions.corner = P(frame.max.x - revisions.width, frame.max.y);
  drawing.Add<RevisionTable>(revisions);

  // Raised from the frame's bottom by eight rows of twice the text height, two more than there are
  // holes.
  Holes holes{P(frame.min.x, frame.min.y + (c_holes + 2) * 2 * c_sheetStyle.font.height)};
  for (int i = 0; i < c_holes; ++i) {
    // Millimetres from the axis: H1 is at (0, 52), H2 at about (45, 26).
    const OlGePoint3d centre = Polar(10 * c_pitch, HoleAngle(i));
    holes.holes.push_back({HoleName(i), centre.x, centre.y, 20 * c_hole});
  }
  drawing.Add<HoleTable>(holes);

  drawing.Add<GeneralNote>({P(12.8, 3.8),
                            u"1. Anneal after welding.\n2. Press in the bush, then ream it.\n"
                            u"3. Break all edges 0.3.\n4. Holes are placed from the axis."});
  drawing.Add<Surface>({.tip = P(36.5, 8.2), .requirement = u"Ra 6.3", .isGeneral = true});
}

}  // namespace

void DrawFlange(Drawing& drawing) {
  const Cut cut = CutFlange();
  AddForms(drawing);
  AddFrontView(drawing);
  AddSectionView(drawing, cut);
  AddDetailView(drawing, cut);
}
