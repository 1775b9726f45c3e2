/*
 * Turns the stored description of a sheet, from paper and border to tables, view frames and
 * section marks, into lines and text. Types with Draw return a Plot, in which On picks the layer
 * that the next figures go to. Those with Fill write to a display list directly, since they set
 * attributes, ids or visibility, or sort their curves by layer. Tables share one path: Draw
 * collects columns and rows, and TablePlot lays them out from the corner. Nothing is kept between
 * calls, so a changed member shows once Draw or Fill runs again.
 */
#include "app/drawing/SheetStructure.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/WithheldItems.h"
#include "app/drafting/Dimensions.h"
#include "app/drafting/Hatching.h"
#include "app/drawing/SheetItems.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/view/FWxColorScheme.h"

#include <algorithm>

namespace sheet {
namespace {

GRxTextStyleTemplate Lettering(double height) { return DraftStyle(height).font; }

TGxDisplayListItem* NewPolyline(TGxDisplayList& list, const std::vector<OlGePoint3d>& points) {
  auto* line = RSe::New<TGxDisplayListPolyLine>(&list);
  line->SetPoints(points);
  return line;
}

TGxDisplayListItem* NewRectangle(TGxDisplayList& list, const BBox& box) {
  // The front line is taken as the whole outline, so that one item can carry the box's attributes
  // and id.
  return NewPolyline(list, Figure().Rectangle(box.min, box.max).lines.front());
}

// Where the zones between two ends of the frame begin and end. What is left over goes to those in the corners.
std::vector<double> ZoneEdges(double from, double middle, double to) {
  constexpr double c_zone = 5, c_narrowest = 2.5;
  constexpr int c_mostOnASide = 12;
  std::vector<double> edges{from};
  // Counts outwards from the middle, so the zones are symmetrical about the sheet and not the
  // frame. From 2 to 41 with middle 21 the edges are 2, 6, 11, 16, 21, 26, 31, 36, 41: an edge at
  // 1 lies outside, and one at 41 is too close to the end. At most 23 inner edges arise, hence 24
  // zones, as many as ZonedBorder has letters.
  for (int i = 1 - c_mostOnASide; i < c_mostOnASide; ++i)
    if (const double edge = middle + i * c_zone; edge > from + c_narrowest && edge < to - c_narrowest)
      edges.push_back(edge);
  edges.push_back(to);
  return edges;
}

// A frustum, and to its right what is seen of it from the left.
void DrawFirstAngleSign(Plot& plot, const OlGePoint3d& centre) {
  const auto at = [&](double x, double y) { return centre + OlGeVector3d(x, y, 0); };
  // The small end faces left, so both circles are visible edges; their radii, 0.3 and 0.15, are
  // half the heights of the frustum's two ends.
  plot.On(Layer::Form)
      .Polygon({at(-0.8, -0.15), at(-0.2, -0.3), at(-0.2, 0.3), at(-0.8, 0.15)})
      .Circle(at(0.5, 0), 0.3)
      .Circle(at(0.5, 0), 0.15)
      .Line(at(-0.92, 0), at(0.92, 0))
      .Line(at(0.5, -0.38), at(0.5, 0.38));
}

Plot TablePlot(const TableLayout& table, const OlGePoint3d& corner) {
  Plot plot;
  plot.On(Layer::Outline) = table.Frame(corner, c_sheetStyle);
  plot.On(Layer::Form) = table.Content(corner, c_sheetStyle);
  return plot;
}

}  // namespace

// --- The sheet and its forms -----------------------------------------------------------------------------------------

// A program without hooks finds both colours here.
void Paper::Fill(TGxDisplayList& list) const {
  const FWxColorScheme& scheme = CurrentScheme();
  // Cleared first, so that filling the same list again does not pile up colours. The sheet's
  // colour then holds for the list, and the boundary carries its own.
  list.SetAttributes(nullptr);
  list.PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(&list, scheme.Get2DSheetColor(), 0));
  TGxDisplayListItem* boundary = NewRectangle(list, Box());
  boundary->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(&list, scheme.Get2DSheetBorderColor(), 0));
  list.Add(boundary, SheetItemId::Boundary);
}

Plot PlainBorder::Draw() const {
  constexpr double c_mark = 0.5;  // to either side of the frame
  const BBox frame = paper.Frame();
  // The middle of the sheet, not of the frame: with the wider left margin of a 42 cm sheet the
  // frame's middle is 21.5, but the marks belong at 21.
  const OlGePoint3d middle = paper.Box().Center();
  Plot plot;
  Figure& wide = plot.On(Layer::Outline).Rectangle(frame.min, frame.max);
  for (const double x : {frame.min.x, frame.max.x}) wide.Line({x - c_mark, middle.y, 0}, {x + c_mark, middle.y, 0});
  for (const double y : {frame.min.y, frame.max.y}) wide.Line({middle.x, y - c_mark, 0}, {middle.x, y + c_mark, 0});
  return plot;
}

Plot ZonedBorder::Draw() const {
  constexpr double c_band = 0.5;
  const WString letters = u"ABCDEFGHJKLMNPQRSTUVWXYZ";
  const BBox frame = paper.Frame();
  const OlGePoint3d middle = paper.Box().Center();
  const OlGeVector3d band(c_band, c_band, 0);
  Plot plot = PlainBorder{paper}.Draw();
  // The band lies outside the frame and is as wide as the outer half of a centring mark, so those
  // marks cross it exactly.
  Figure& zones = plot.On(Layer::Form).Rectangle(frame.min - band, frame.max + band);

  const std::vector<double> xs = ZoneEdges(frame.min.x, middle.x, frame.max.x);
  for (const double y : {frame.min.y - c_band, frame.max.y})
    for (std::size_t i = 1; i < xs.size(); ++i) {
      // Zone i lies between edges i - 1 and i. The last one draws no line at its far edge, where
      // the corner of the band begins.
      if (i + 1 < xs.size()) zones.Line({xs[i], y, 0}, {xs[i], y + c_band, 0});
      zones.Text(NumberText(i), {(xs[i - 1] + xs[i]) / 2, y + c_band / 2, 0}, c_sheetStyle.font, Figure::c_centre);
    }
  const std::vector<double> ys = ZoneEdges(frame.min.y, middle.y, frame.max.y);
  for (const double x : {frame.min.x - c_band, frame.max.x})
    for (std::size_t i = 1; i < ys.size(); ++i) {
      if (i + 1 < ys.size()) zones.Line({x, ys[i], 0}, {x + c_band, ys[i], 0});
      zones.Text(letters.substr(ys.size() - 1 - i, 1), {x + c_band / 2, (ys[i - 1] + ys[i]) / 2, 0}, c_sheetStyle.font,
                 Figure::c_centre);
    }
  return plot;
}

Plot Title::Draw() const {
  struct Field {
    double left, bottom, width, height;
    WString caption, text;
    double textHeight = 0.35;
  };
  // Places count from the block's lower left corner. The fields must tile 18 by 3.6 without gaps,
  // since each draws just its left and top edge and relies on a neighbour or the outline for the
  // others.
  const Field fields[] = {{0, 2.6, 5, 1, u"General tolerances", tolerances},
                          {5, 2.6, 4, 1, u"Drawn by", drawnBy},
                          {9, 2.6, 4, 1, u"Approved by", approvedBy},
                          {13, 2.6, 2.4, 1, u"Scale", scale},
                          {15.4, 2.6, 2.6, 1, {}, {}},
                          {0, 0, 5, 2.6, u"Owner", owner},
                          {5, 0, 6.6, 2.6, u"Title", title, 0.5},
                          {11.6, 1, 6.4, 1.6, u"Drawing number", number, 0.5},
                          {11.6, 0, 1.2, 1, u"Rev.", revision},
                          {12.8, 0, 3.6, 1, u"Date of issue", date},
                          {16.4, 0, 1.6, 1, u"Sheet", page}};
  constexpr double c_margin = 0.12, c_caption = 0.18;
  // The stored corner is the lower right one, so x is shifted by the full width: x = 18 lands on
  // the corner itself.
  const auto at = [&](double x, double y) { return corner + OlGeVector3d(x - c_width, y, 0); };

  Plot plot;
  plot.On(Layer::Outline).Rectangle(at(0, 0), at(c_width, c_height));
  for (const auto& [left, bottom, width, height, caption, text, textHeight] : fields) {
    plot.On(Layer::Form)
        .Polyline({at(left, bottom), at(left, bottom + height), at(left + width, bottom + height)})
        .Text(caption, at(left + c_margin, bottom + height - c_margin - c_caption), Lettering(c_caption))
        .Add(FittedText(text, at(left + width / 2, bottom + (height - c_margin - c_caption) / 2), width - 4 * c_margin,
                        Lettering(textHeight), Figure::c_centre));
  }
  // The middle of the field left without caption and text: 15.4 + 2.6 / 2 and 2.6 + 1 / 2. Moving
  // that field means moving this too.
  DrawFirstAngleSign(plot, at(16.7, 3.1));
  return plot;
}

// --- Tables ----------------------------------------------------------------------------------------------------------

Plot Parts::Draw() const {
  // The widths add up to 18, the width of the title block, and have to keep doing so for the two
  // to line up.
  TableLayout table{
      {},
      {{u"Item", 1.6}, {u"Qty", 1.6}, {u"Name", 5.8, true}, {u"Part number", 4.4, true}, {u"Material", 4.6, true}},
      {},
      true};
  for (const Part& part : parts)
    table.rows.push_back(
        {NumberText(table.rows.size() + 1), NumberText(part.quantity), part.name, part.number, part.material});
  return TablePlot(table, corner);
}

Plot Holes::Draw() const {
  // The shares add up to 1, so the table is exactly as wide as asked.
  TableLayout table{
      u"Holes", {{u"Hole", width * 0.22}, {u"X", width * 0.26}, {u"Y", width * 0.26}, {u"Size", width * 0.26}}, {}};
  for (const Hole& hole : holes)
    table.rows.push_back({hole.tag, NumberText(hole.x), NumberText(hole.y), DiameterText(hole.diameter)});
  return TablePlot(table, corner);
}

Plot Revisions::Draw() const {
  constexpr double c_index = 1.3;
  // The change column takes what the fixed index column leaves of its 68 %: at width 11 the three
  // are 1.3, 6.18 and 3.52. A width below about 1.92 would make it negative.
  TableLayout table{{}, {{u"Rev.", c_index}, {u"Change", width * 0.68 - c_index, true}, {u"Date", width * 0.32}}, {}};
  for (const Revision& revision : revisions) table.rows.push_back({revision.index, revision.change, revision.date});
  return TablePlot(table, corner);
}

Plot Cells::Draw() const {
  // Both the headings and the range of the remaining rows need a first row. If that row is empty,
  // the loop below does not run and nothing is divided by zero.
  if (rows.empty()) return {};
  TableLayout table{title, {}, {rows.begin() + 1, rows.end()}};
  for (const WString& heading : rows.front()) table.columns.push_back({heading, width / rows.front().size()});
  return TablePlot(table, corner);
}

// --- Views and what is drawn in them ---------------------------------------------------------------------------------

void ViewFrame::Fill(TGxDisplayList& list) const {
  if (extent.IsEmpty()) return;
  TGxDisplayListItem* border = NewRectangle(list, extent);
  border->PushAttribute(RSe::New<TGxLineStylePrimAttr>(&list, GRxLineStyle::Drafting(GRxLineStyle::Dashed, 0.025), 0));
  // Hidden in the ordinary picture. The highlight of a sheet view finds the border by its id and
  // shows it while drawing.
  DLxDisplayListUtils::SetItemVisibility(border, false, 1, true);
  list.Add(border, c_borderId);

  // Keeps the larger number whole where it can: 2 gives 2:1, and 0.5 gives 1:2. At scale 1 the
  // label stands alone.
  const WString ratio = scale > 1 ? NumberText(scale) + u":1" : u"1:" + NumberText(1 / scale);
  Plot(Figure().Text(scale == 1 ? label : label + u" (" + ratio + u")",
                     {extent.Center().x, extent.max.y + labelHeight / 2, 0}, Lettering(labelHeight),
                     Figure::c_lowerCentre))
      .AddTo(list);
}

Curves& Curves::Add(Layer layer, const Figure& lines) {
  for (const std::vector<OlGePoint3d>& points : lines.lines) curves.push_back({layer, points});
  return *this;
}

void Curves::Fill(TGxDisplayList& list) const {
  std::map<Layer, TGxDisplayList*> lists;
  for (const Curve& curve : curves) {
    // A new entry starts as null, and the reference writes the list made for it back into the map.
    // So a layer gets one list, at its first curve, and an unused layer gets none.
    TGxDisplayList*& onLayer = lists[curve.layer];
    if (!onLayer) onLayer = &AddLayerList(list, curve.layer);
    onLayer->Add(NewPolyline(list, curve.points));
  }
}

Plot HatchedArea::Draw() const {
  Plot plot;
  plot.On(Layer::Hatching) = Hatch(OlGeRegion(loops, OlGeRegion::Positive), angle, spacing);
  return plot;
}

// Wide at its ends and corners, a chain line between them.
Plot CuttingLine::Draw() const {
  const auto* drawn = RSe::Cast<Sketch>(sketch.GetTarget());
  // Without a sketch, or a first curve of at least two points, there is no direction to draw
  // along, so the plot stays empty.
  if (!drawn || drawn->Get().curves.empty() || drawn->Get().curves.front().points.size() < 2) return {};
  const std::vector<OlGePoint3d>& points = drawn->Get().curves.front().points;
  constexpr double c_wide = 0.6, c_arrow = 1.1;
  const DraftStyle large(0.5);

  Plot plot;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const OlGePoint3d &from = points[i - 1], &to = points[i];
    const OlGeVector3d along = Unit(to - from), sight = LeftOf(along);
    // At most half the segment, so that the two wide ends never overlap. A segment 3 long has 0.6
    // wide, 1.8 chain and 0.6 wide; one 1 long is wide throughout.
    const OlGeVector3d wide = along * std::min(c_wide, from.distanceTo(to) / 2);
    plot.On(Layer::Outline).Line(from, from + wide).Line(to - wide, to);
    plot.On(Layer::Centre).Line(from + wide, to - wide);
    const auto addArrow = [&](const OlGePoint3d& tip, const OlGeVector3d& outwards) {
      // The tip touches the cutting line and the shaft lies behind it, so the arrow points the way
      // the section is seen. The letter stands beside the shaft, moved outwards by its own height
      // to clear it.
      plot.On(Layer::Annotation)
          .Add(LeaderLine({tip, tip - sight * c_arrow}, large))
          .Text(letter, tip - sight * (0.7 * c_arrow) + outwards * large.font.height, large.font, Figure::c_centre);
    };
    // A curve of two points has a single segment, which passes both tests and gets both arrows.
    if (i == 1) addArrow(from + wide / 2, -along);
    if (i + 1 == points.size()) addArrow(to - wide / 2, along);
  }
  return plot;
}

Plot DetailCircle::Draw() const {
  const GRxTextStyleTemplate large = Lettering(0.5);
  // The letter's middle is one letter height outside the circle: with radius 1 and height 0.5 it
  // is 1.5 from the centre, which leaves about 0.25 between circle and letter.
  return Figure()
      .Circle(centre, radius)
      .Text(letter, centre + Heading(letterAngle) * (radius + large.height), large, Figure::c_centre);
}

}  // namespace sheet
