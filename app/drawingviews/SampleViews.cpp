/*
 * Builds a bearing block from two bodies and draws it on a sheet in several views, a section, an
 * enlarged detail and a shaded picture. Bodies and annotations share the constants below, so what
 * is computed from them follows a changed size, while text positions and view origins are fixed
 * numbers. Each view starts as a Projection from Seen, enters the drawing as a ModelView and then
 * takes its annotations in its own frame, with the focus at the origin.
 */
#include "app/drawingviews/SampleViews.h"

#include "annotations/sheet/DLxSketchNode.h"
#include "app/drawing/SampleForms.h"
#include "app/drawingviews/ModelView.h"
#include "app/model/MachineParts.h"
#include "app/model/Places.h"

#include <numbers>

using namespace sheet;

namespace {

constexpr Bracket c_bracket;
constexpr Bush c_bush;
constexpr double c_head = c_bracket.bore / 2 + c_bracket.wall, c_sole = -c_bracket.centreHeight;
constexpr double c_toe = c_bracket.footLength / 2, c_bolt = c_bracket.boltSpacing / 2, c_side = c_bracket.width / 2;
constexpr double c_collar = c_side + c_bush.collarLength;  // how far it stands out, from the middle

// First angle: what is seen from the left stands on the right, what is seen from above below.
constexpr OlGePoint3d c_front{11.5, 21.5, 0}, c_left{22, 21.5, 0}, c_section{28, 21.5, 0}, c_top{11.5, 10, 0};
// Here x runs along the bore from the middle of the bracket and y up from the axis. The callout
// negates x because the section shows that direction reversed; the detail's focus adds both as
// they are.
constexpr OlGePoint3d c_detailCentre{c_side, c_bracket.bore / 2, 0};  // in the section
constexpr double c_detailRadius = 0.8;
const OlGeVector3d c_level = OlGeVector3d::kXAxis, c_upright = OlGeVector3d::kYAxis;

Projection Seen(const OlGeVector3d& from, const OlGePoint3d& origin) {
  return {.model = BearingBlock::c_name, .origin = origin, .from = from, .focus = BearingBlock::c_focus};
}

void AddFrontView(Drawing& drawing) {
  TGxGroupNode& view = Inside(drawing.Add<ModelView>(Seen({0, -1, 0}, c_front)));
  AddItem<CentreLine>(view, {P(-c_head, 0), P(c_head, 0)});
  for (const double x : {-c_bolt, c_bolt})
    AddItem<CentreLine>(view, {P(x, c_sole), P(x, c_sole + c_bracket.footHeight)});
  // The cutter gets a pointer to this sketch, so the sketch is made first. It runs down x = 0,
  // through the axis, and its own line is hidden.
  Sketch& path = AddItem<Sketch>(view, Curves().Add(Layer::Construction, Figure().Line(P(0, 3.3), P(0, -5))));
  static_cast<DLxSketchNode*>(path.Node())->SetVisibility(false);
  AddItem<Cutter>(view, {&path, u"A"});

  // Measured along c_upright, so the ends may differ in x: from c_sole up to 0 is the centre
  // height.
  AddItem<LinDim>(view, {P(-c_toe, c_sole), P(-c_head, 0), c_upright, P(-6.2, -2), {.upper = 0.05, .lower = -0.05}});
  AddItem<LinDim>(view, {P(-c_toe, c_sole), P(-0.9, c_head), c_upright, P(-7.3, -0.9)});
  AddItem<LinDim>(view, {P(c_toe, c_sole), P(c_toe, c_sole + c_bracket.footHeight), c_upright, P(6, -3.5)});
  AddItem<LinDim>(view, {P(-c_toe, c_sole), P(c_toe, c_sole), c_level, P(1.5, -6.2)});
}

void AddTopView(Drawing& drawing) {
  Projection top = Seen({0, 0, 1}, c_top);
  // The view looks along z, so z cannot point up as well. With y up, the collar lies towards the
  // top of the sheet.
  top.up = OlGeVector3d::kYAxis;
  TGxGroupNode& view = Inside(drawing.Add<ModelView>(top));
  AddItem<CentreLine>(view, {P(0, -c_side), P(0, c_collar)});
  for (const double x : {-c_bolt, c_bolt}) AddItem<CentreCross>(view, {P(x, 0), c_bracket.boltHole / 2});
  AddItem<LinDim>(view, {P(-c_bolt, -0.7), P(c_bolt, -0.7), c_level, P(0, -2.2)});
  AddItem<LinDim>(view, {P(-c_toe, -c_side), P(-c_toe, c_side), c_upright, P(-6.2, 0)});
  AddItem<HoleNote>(view,
                    {{P(c_bolt, 0) + Heading(1) * (c_bracket.boltHole / 2), P(5.1, 1.7)}, 2, 10 * c_bracket.boltHole});
}

void AddSideViews(Drawing& drawing) {
  // Seen from the left, the model's y runs to the left, so the collar has negative x here, in the
  // section and in the detail.
  TGxGroupNode& side = Inside(drawing.Add<ModelView>(Seen({-1, 0, 0}, c_left)));
  AddItem<CentreLine>(side, {P(-c_collar, 0), P(c_side, 0)});
  AddItem<LinDim>(side, {P(-c_collar, c_bush.collar / 2), P(c_side, c_head), c_level, P(-0.15, 3.1)});
  AddItem<LinDim>(side, {P(-c_collar, -c_bush.collar / 2),
                         P(-c_collar, c_bush.collar / 2),
                         c_upright,
                         P(-2.2, 0),
                         {.prefix = u"\u2300"}});

  Projection cut = Seen({-1, 0, 0}, c_section);
  cut.label = u"A\u2013A", cut.isSection = true, cut.showsHidden = false;
  TGxGroupNode& section = Inside(drawing.Add<ModelView>(cut));
  AddItem<CentreLine>(section, {P(-c_collar, 0), P(c_side, 0)});
  AddItem<DetailCallout>(section, {P(-c_detailCentre.x, c_detailCentre.y), c_detailRadius, u"B", 2.5});
  for (const auto& [diameter, x, fit] :
       {std::tuple(c_bush.bore, 1.9, u" H7"), std::tuple(c_bush.diameter, 2.9, u" r6")})
    AddItem<LinDim>(
        section,
        {P(c_side, -diameter / 2), P(c_side, diameter / 2), c_upright, P(x, 0), {.prefix = u"\u2300", .suffix = fit}});

  // The detail keeps the section's direction, cut and lack of hidden lines. These changes must
  // follow the section's own Add, or it would get them too.
  cut.origin = {36, 22.5, 0}, cut.label = u"B", cut.scale = 2, cut.detailRadius = c_detailRadius;
  cut.focus = cut.focus + OlGeVector3d(0, c_detailCentre.x, c_detailCentre.y);
  TGxGroupNode& detail = Inside(drawing.Add<ModelView>(cut));
  // These ends are on paper, at twice the size: a collar 0.3 long would reach from -0.6 to 0. The
  // dimension is told the scale for that reason.
  AddItem<LinDim>(detail, {P(-2 * c_bush.collarLength, -0.5), P(0, -0.6), c_level, P(0.7, -2.3), {.scale = cut.scale}});
}

}  // namespace

// Runs as a member's initializer, so the document and the part must stay declared before the
// bodies: members are made in order of declaration.
PMxBodyNode& BearingBlock::AddBracket() {
  return part.Add(MakeBody(document.Partition(), c_bracket, Lying(c_bracket.width)), GRxColor(0.45f, 0.6f, 0.75f, 1));
}

PMxBodyNode& BearingBlock::AddBush() {
  return part.Add(MakeBody(document.Partition(), c_bush, Lying(c_bush.length)), GRxColor(0.85f, 0.62f, 0.3f, 1));
}

void BearingBlock::DrawOn(Drawing& drawing) const {
  drawing.AddForms(SampleTitle(u"Bearing block", u"NP-2107-00", u"2026-04-02"));
  drawing.Add<PartsList>(
      {AboveTitle(drawing), {{1, u"Bracket", u"NP-2107-01", u"EN-GJL-250"}, {1, u"Bush", u"NP-2107-02", u"CuSn8"}}});
  AddFrontView(drawing);
  AddTopView(drawing);
  AddSideViews(drawing);

  Projection picture = Seen({1, 1, 1}, {32, 13.3, 0});
  picture.isShaded = true, picture.showsHidden = false;
  TGxGroupNode& view = Inside(drawing.Add<ModelView>(picture));
  // The numbers follow the rows of the parts list: 1 is the bracket, 2 the bush.
  AddItem<Balloon>(view, {{P(-1.6, -0.9), P(-4.6, 1.2)}, u"1", BalloonShape::Circle, true});
  AddItem<Balloon>(view, {{P(1.75, -0.1), P(3.8, 1.2)}, u"2", BalloonShape::Circle, true});
}
