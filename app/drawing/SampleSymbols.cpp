/*
 * Lays out samples of annotation classes on a sheet, each with a small feature to refer to. The
 * functions for each group call Catalogue::Add, which takes the next cell, makes a view there,
 * draws the feature and puts the annotation on it. Features and annotations meet by plain
 * coordinates, so moving a feature means moving the points given with it. The order of calls
 * decides the places: a new sample pushes those after it one cell on.
 */
#include "app/drawing/SampleDrawings.h"

#include "app/drafting/Hatching.h"
#include "app/model/Places.h"

#include <numbers>

using namespace sheet;

namespace {

constexpr double c_pi = std::numbers::pi;

// Cells of 5 by 5.6 centimetres, row by row. The origin of each is in its middle.
class Catalogue {
 public:
  explicit Catalogue(Drawing& drawing) : m_drawing(drawing) {}

  // The caller names the item class, so content isn't deduced and can be given as a bare braced
  // list.
  template <class Item>
  void Add(const Figure& feature, typename Item::Content content, const Figure& thin = {}) {
    constexpr int c_columns = 8;
    // Cell 0 has its middle at (3.15, 26.2), cell 9 at (8.25, 20.5). The 39 samples take five
    // rows; a sixth would have its middle at -2.3, below the sheet.
    const OlGePoint3d middle = P(3.15 + 5.1 * (m_cells % c_columns), 26.2 - 5.7 * (m_cells / c_columns));
    ++m_cells;
    DraftView& view = m_drawing.Add<DraftView>({middle, {P(-2.45, -2.4), P(2.45, 2.3)}, {}, 1, 0.24});
    AddItem<Sketch>(Inside(view), Curves().Add(Layer::Outline, feature).Add(Layer::Annotation, thin));
    const WString name = AddItem<Item>(Inside(view), std::move(content)).Node()->GetMeta()->Name();
    // The name is read from the item's node, which exists only after AddItem, so the label follows
    // by an edit.
    view.Edit([&](ViewFrame& frame) { frame.label = name; });
  }

 private:
  Drawing& m_drawing;
  int m_cells = 0;
};

// What the annotations are about.
Figure Block() { return Figure().Rectangle(P(-1.8, -1.8), P(1.8, -0.6)); }
Figure Wedge() { return Figure().Polygon({P(-2, -1.5), P(0.6, -1.5), P(0, 0.3)}); }
Figure Disc() { return Figure().Circle(P(0, 0), 1.6); }
Figure Steps() {
  return Figure().Polygon(
      {P(-2, -2), P(2, -2), P(2, -1.4), P(0.6, -1.4), P(0.6, -1), P(-0.8, -1), P(-0.8, -0.6), P(-2, -0.6)});
}
Figure Hole() { return Figure().Circle(P(-1.6, -1), 0.5); }
Figure HatchedDisc(const OlGePoint3d& centre, double radius) {
  Figure disc = Figure().Circle(centre, radius);
  // Taken while the disc holds nothing but its circle; the hatching at 45 degrees is added after.
  OlGeLoop rim;
  for (const OlGePoint3d& point : disc.lines.front()) rim.push_back({point.x, point.y});
  return disc.Add(Hatch(OlGeRegion({&rim, 1}, OlGeRegion::Positive), c_pi / 4, 0.08));
}
LeaderPoints ToBlock() { return {P(-1.6, -0.6), P(-1.1, 0.8)}; }
// Leaves the rim of Hole straight outwards: at 1.45 radians, from 0.5 to 1.9 from its centre.
LeaderPoints ToHole() { return {P(-1.6, -1) + Heading(1.45) * 0.5, P(-1.6, -1) + Heading(1.45) * 1.9}; }

void AddDimensions(Catalogue& page) {
  page.Add<LinDim>(
      Block(),
      {.from = P(-1.8, -0.6), .to = P(1.8, -0.6), .place = P(0, 0.5), .wording = {.upper = 0.2, .lower = -0.1}});
  page.Add<AngDim>(Wedge(), {P(-2, -1.5), P(0.6, -1.5), P(0, 0.3), P(1.2, -0.3)});
  page.Add<RadDim>(Figure().Arc(P(-1.5, -1.5), 3, 0, c_pi / 2), {P(-1.5, -1.5), 3, P(-0.3, -0.5)});
  page.Add<DiamDim>(Disc(), {{P(0, 0), 1.6, P(0.1, 0.06), {.suffix = u" h6"}}});

  // The outer corners of Steps from left to right; one set serves three classes.
  const Stations steps{.points = {P(-2, -0.6), P(-0.8, -0.6), P(0.6, -1), P(2, -1.4)}, .place = P(0, 0.1)};
  page.Add<ChainDims>(Steps(), {steps});
  page.Add<BaselineDims>(Steps(), {steps});
  page.Add<OrdinateDims>(Steps(), {steps});
  page.Add<OrdinateDim>(Steps(), {{P(-2, -2), P(0.6, -1), OlGeVector3d::kYAxis, P(1.5, 0)}});
}

// On top of a block that is seen isometrically.
void AddPictorialDimensions(Catalogue& page) {
  // Turns by -45 degrees about z first, then tilts about x. Both axes of the flat figure then
  // shrink equally, to 0.816, and lie 30 degrees from the horizontal.
  const OlGeMatrix3d top = OlGeMatrix3d::rotation(-std::acos(1 / std::sqrt(3.0)), OlGeVector3d::kXAxis) *
                           OlGeMatrix3d::rotation(-c_pi / 4, OlGeVector3d::kZAxis);
  // Flattens the feature onto the view, while the dimensions are given flat coordinates and the
  // matrix. Both must use the same matrix, or they would drift apart.
  const auto seen = [&](Figure flat) {
    for (std::vector<OlGePoint3d>& line : flat.lines)
      for (OlGePoint3d& point : line) point = P((top * point).x, (top * point).y);
    return flat;
  };
  page.Add<LinDim3d>(seen(Block()), {{.from = P(-1.8, -0.6), .to = P(1.8, -0.6), .place = P(0, 0.5)}, top});
  page.Add<AngDim3d>(seen(Wedge()), {{P(-2, -1.5), P(0.6, -1.5), P(0, 0.3), P(1.2, -0.3)}, top});
  page.Add<RadDim3d>(seen(Figure().Arc(P(-1.5, -1.5), 3, 0, c_pi / 2)), {{P(-1.5, -1.5), 3, P(0, -1.2)}, top});
  page.Add<DiamDim3d>(seen(Figure().Circle({}, 2)), {{{{}, 2, P(0.1, 0)}}, top});
}

void AddCentres(Catalogue& page) {
  page.Add<CentreLine>(Figure().Rectangle(P(-1.8, -0.7), P(1.8, 0.7)), {P(-1.8, 0), P(1.8, 0)});
  page.Add<CentreCross>(Disc(), {{}, 1.6});
  HoleCircle pattern{.holeRadius = 0.3};
  Figure holes;
  // emplace_back returns the new centre, so each of the five, 72 degrees apart, enters the pattern
  // and is drawn in one step.
  for (int i = 0; i < 5; ++i) holes.Circle(pattern.holes.emplace_back(P(0, 0) + Heading(0.4 * c_pi * i) * 1.5), 0.3);
  page.Add<CentrePattern>(holes, pattern);
  page.Add<DetailBoundary>(Figure().Polyline({P(-1.5, 0), P(0, 0), P(0, -1.5)}), {{}, 1.5, u"E"});
}

void AddSymbols(Catalogue& page) {
  page.Add<Frame>(Block(), {{P(-1.6, -0.6), P(-1.6, 0.8), P(-1.1, 0.8)}, {ToleranceSign::Parallelism, u"0.02", u"A"}});
  page.Add<Datum>(Block(), {P(0, -0.6), P(0, 0.3), u"A"});
  // The leader starts on the rim of the hatched disc, so its centre and radius of 0.2 must match
  // those given below.
  page.Add<DatumTarget>(Block(), {{P(-0.8, -1.2) + Heading(1) * 0.2, P(0.6, 0.9)}, u"\u23004", u"A1"},
                        HatchedDisc(P(-0.8, -1.2), 0.2));
  page.Add<Surface>(Block(), {P(-1, -0.6), u"Ra 1.6"});
  // The tip is in the corner at (-1.9, -1.4), where the upright stands on the base plate.
  page.Add<Weld>(Figure().Rectangle(P(-2.4, -1.8), P(-0.6, -1.4)).Rectangle(P(-2.2, -1.4), P(-1.9, -0.3)),
                 {{P(-1.9, -1.4), P(-1.2, 0.6)},
                  {.size = u"a4", .sides = WeldSeam::BothSides, .isOnSite = true, .process = u"135"}});
  page.Add<Balloon>(Block(), {{P(-0.8, -1.2), P(0.4, 0.9)}, u"12", BalloonShape::Circle, true});
  page.Add<BendTag>(Block(), {ToBlock(), u"3", BalloonShape::Square});
  page.Add<HoleTag>(Hole(), {ToHole(), u"H4", BalloonShape::None});
  page.Add<RevisionTag>(Block(), {{P(0, 0.4)}, u"C", BalloonShape::Triangle});
  page.Add<RevisionSymbol>(Block(), {ToBlock(), u"D", BalloonShape::Hexagon});
}

void AddNotes(Catalogue& page) {
  page.Add<GeneralNote>({}, {P(-2, 0.6), u"Break all edges.\nZinc plated,\n8 \u00B5m at least."});
  page.Add<LeaderText>(Block(), {ToBlock(), u"Hardened\n58 HRC"});
  page.Add<CallOut>(Block(), {{ToBlock(), u"Mark here"}});
  page.Add<CompositeNote>(
      Hole(), {{{P(-1.6, -0.5), P(-1.6, 1.3)}, u"\u230010 H8"}, {ToleranceSign::Position, u"\u23000.1", u"A"}});
  // Notes take millimetres, figures centimetres: Hole's radius of 0.5 is a diameter of 10 here,
  // and the arc of 0.6 below is the thread's 12.
  page.Add<HoleNote>(Hole(), {ToHole(), 4, 10, 15});
  page.Add<ThreadNote>(Hole(), {ToHole(), 12, 1.5, u"6H"}, Figure().Arc(P(-1.6, -1), 0.6, 0.55 * c_pi, 1.5 * c_pi));
  // The tip is the middle of the chamfer from (-0.4, -1) to (-0.8, -0.6), whose legs of 0.4 are
  // the note's 4.
  page.Add<ChamferNote>(Figure().Polygon({P(-2, -1.8), P(-0.4, -1.8), P(-0.4, -1), P(-0.8, -0.6), P(-2, -0.6)}),
                        {{P(-0.6, -0.8), P(0.4, 0.2)}, 4});
  page.Add<BendNote>(Block().Line(P(-1.6, -1.8), P(-1.6, -0.6)), {ToBlock(), c_pi / 2, 2});
  page.Add<PunchNote>(Hole(), {ToHole(), u"Dimple", 1.5});
}

void AddTables(Catalogue& page) {
  // A width of 4.7 from here ends at 2.35, which centres the tables in their cells.
  const OlGePoint3d corner = P(-2.35, 1.5);
  constexpr double c_width = 4.7;
  page.Add<Table>({}, {corner, u"Gear", {{u"m", u"z", u"\u03B1"}, {u"2.5", u"26", u"20\u00B0"}}, c_width});
  page.Add<HoleTable>({}, {corner, {{u"H1", 12, 8, 6}, {u"H2", 40, 8, 9}}, c_width});
  page.Add<RevisionTable>({}, {corner, {{u"A", u"Issued", u"11/25"}, {u"B", u"Slot", u"03/26"}}, c_width});
  page.Add<FreeTable>({}, {corner, u"Fits", {{u"Size", u"\u00B5m"}, {u"32 H7", u"+25/0"}}, c_width});
}

}  // namespace

void DrawAllSymbols(Drawing& drawing) {
  Catalogue page(drawing);
  AddDimensions(page);
  AddPictorialDimensions(page);
  AddCentres(page);
  AddSymbols(page);
  AddNotes(page);
  AddTables(page);
}
