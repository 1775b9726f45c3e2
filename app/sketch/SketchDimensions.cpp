/*
 * Creates the display items of sketch dimensions and fills them with lines, arrows and value text.
 * For each item class one static hook object both makes items for a matching model and answers the
 * item's calls. On a draw the hook finds the dimension behind the item, and Fill wraps it in a
 * Measured, which brings the geometry into the drawing plane. The layout function of that kind
 * turns this into a Figure, which goes into the item. When something measured is gone, the layout
 * returns an empty Figure, so the item stays blank.
 */
#include "app/sketch/SketchDimensions.h"

#include "app/drafting/Dimensions.h"
#include "app/drafting/TextStyles.h"
#include "app/sketch/Sketch.h"
#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeNew.h"
#include "sketchnodes/sketch/DimensionItems.h"
#include "sketchnodes/sketch/SketchProxies.h"

#include <algorithm>
#include <numbers>
#include <optional>

namespace {

constexpr double c_millimetres = 10;  // in a unit of the model

// A dimension and what it measures, seen in the plane in which it is drawn. What is gone, or is something else than
// the dimension needs, is not found.
class Measured {
 public:
  // Keeps a reference to the dimension, so it must not outlive it. The place is brought into the
  // plane, but the direction stays in the sketch's frame: the layouts that DistanceInSpace chooses
  // from do not read it.
  Measured(const SketchDimension& dimension, double textHeight, const OlGeMatrix3d& toPlane = {})
      : place(toPlane * dimension.state->place),
        direction(dimension.state->direction),
        style(textHeight),
        m_dimension(dimension),
        m_toPlane(toPlane) {}

  std::optional<OlGePoint3d> Point(std::size_t index) const {
    const auto* point = m_dimension.On<SketchPoint>(index);
    return point ? std::optional(m_toPlane * point->at) : std::nullopt;
  }

  // A line whose ends coincide counts as not found, since it has no direction and Offset would
  // divide by its squared length, zero.
  std::optional<Sector::Line> Line(std::size_t index) const {
    const std::vector<OlGePoint3d> p = PointsOf(index, SketchCurve::Line);
    return p.empty() || p[0] == p[1] ? std::nullopt : std::optional(Sector::Line{p[0], p[1]});
  }

  // Of an arc or a circle.
  std::optional<Sector> Round() const {
    // A circle has no start, so its sector begins at angle 0 and sweeps a full turn. ArcLength
    // thus gives its circumference.
    if (const std::vector<OlGePoint3d> p = PointsOf(0, SketchCurve::Circle); !p.empty())
      return Sector::OfArc(p[0], Curve().radius, 0, 2 * std::numbers::pi);
    const std::vector<OlGePoint3d> p = PointsOf(0, SketchCurve::Arc);
    if (p.empty()) return std::nullopt;
    // The points are centre, start and end, and the radius comes from centre and start, not from
    // the curve's radius field.
    double from = AngleOf(p[1] - p[0]), to = AngleOf(p[2] - p[0]);
    // An arc runs counter-clockwise about its normal. Seen from behind it runs clockwise, so the
    // ends change places: from 0 to 90 degrees about -z becomes from 90 round to 0, a sweep of 270
    // degrees.
    if ((m_toPlane * Curve().normal).z < 0) std::swap(from, to);
    return Sector::OfArc(p[0], p[0].distanceTo(p[1]), from, SweepFrom(from, to));
  }

  // Empty unless the curve is of that kind and its points are there. Otherwise SketchCurve::Points
  // has checked their number, so callers may index up to what the kind needs.
  std::vector<OlGePoint3d> PointsOf(std::size_t index, SketchCurve::EKind kind) const {
    const auto* curve = m_dimension.On<SketchCurve>(index);
    std::vector<OlGePoint3d> points = curve && curve->kind == kind ? curve->Points() : std::vector<OlGePoint3d>();
    for (OlGePoint3d& point : points) point.transformBy(m_toPlane);
    return points;
  }

  const SketchCurve& Curve() const { return *m_dimension.On<SketchCurve>(0); }  // once it was found

  const OlGePoint3d place;
  const OlGeVector3d direction;
  const DraftStyle style;

 private:
  const SketchDimension& m_dimension;
  OlGeMatrix3d m_toPlane;
};

// --- The layout of each kind -----------------------------------------------------------------------------------------

Figure Between(const Measured& m, const OlGePoint3d& a, const OlGePoint3d& b, const OlGeVector3d& direction) {
  // Measures along the direction, not straight from point to point. From (0, 0) to (3, 4) along x
  // the length is 3 and the value 30; Distance passes b - a itself and gets 5, shown as 50.
  const double length = std::abs((b - a).dotProduct(Unit(direction)));
  return LinearDimension(a, b, direction, m.place, NumberText(length * c_millimetres), m.style);
}

Figure Distance(const Measured& m) {
  const auto a = m.Point(0), b = m.Point(1);
  return a && b ? Between(m, *a, *b, *b - *a) : Figure();
}

Figure DirectedDistance(const Measured& m) {
  const auto a = m.Point(0), b = m.Point(1);
  return a && b ? Between(m, *a, *b, m.direction) : Figure();
}

// The extension line of a line starts where it is nearest to the value.
Figure Offset(const Measured& m) {
  // The foot of the perpendicular from the value, kept between the line's ends by the clamp. On a
  // line from (0, 0) to (10, 0) with the value at (12, 3) the factor is 120 / 100 = 1.2, becomes 1
  // and gives the end (10, 0).
  const auto nearest = [&](const Sector::Line& line) {
    const OlGeVector3d along = line.to - line.from;
    return line.from + along * std::clamp((m.place - line.from).dotProduct(along) / along.dotProduct(along), 0.0, 1.0);
  };
  // The second reference may be a line or a point. Since the distance is taken across the first
  // line, sliding along a parallel one changes where the extension line starts but not the value.
  const auto line = m.Line(0), parallel = m.Line(1);
  const auto other = parallel ? nearest(*parallel) : m.Point(1);
  return line && other ? Between(m, nearest(*line), *other, LeftOf(line->to - line->from)) : Figure();
}

Figure AngleOver(const Measured& m, const std::optional<Sector>& sector) {
  return sector ? AngularDimension(*sector, m.place, AngleText(sector->sweep), m.style) : Figure();
}

Figure Angle(const Measured& m) {
  const auto a = m.Line(0), b = m.Line(1);
  return a && b ? AngleOver(m, Sector::Between(*a, *b, m.place)) : Figure();
}

Figure AngleAtPoint(const Measured& m) {
  const auto a = m.Point(0), vertex = m.Point(1), b = m.Point(2);
  return a && vertex && b ? AngleOver(m, Sector::At(*vertex, *a, *b, m.place)) : Figure();
}

Figure ArcLength(const Measured& m) {
  const auto arc = m.Round();
  if (!arc) return {};
  // Radius times sweep in radians: radius 2 and a quarter turn give 3.14, shown in millimetres as
  // 31.4.
  return AngularDimension(*arc, m.place, ArcLengthText(arc->Radius() * arc->sweep * c_millimetres), m.style);
}

Figure Diameter(const Measured& m) {
  const auto round = m.Round();
  if (!round) return {};
  const WString value = DiameterText(2 * round->Radius() * c_millimetres);
  return DiameterDimension(round->vertex, round->Radius(), m.place, value, m.style);
}

Figure Radius(const Measured& m) {
  const auto round = m.Round();
  return round ? RadialDimension(*round, m.place, RadiusText(round->Radius() * c_millimetres), m.style) : Figure();
}

// Along the half of the axis on whose side the value stands.
Figure HalfAxis(const Measured& m, const OlGePoint3d& centre, const OlGeVector3d& half) {
  // The sign of the projection chooses the end. With the centre at the origin, half = (4, 0) and
  // the value at (-3, 2), the product is -12, so the leader goes to (-4, 0).
  const OlGePoint3d tip = (m.place - centre).dotProduct(half) < 0 ? centre - half : centre + half;
  return RadialDimension(centre, tip, m.place, RadiusText(half.length() * c_millimetres), m.style);
}

Figure MajorRadius(const Measured& m) {
  const std::vector<OlGePoint3d> p = m.PointsOf(0, SketchCurve::Ellipse);
  return p.empty() ? Figure() : HalfAxis(m, p[0], p[1] - p[0]);
}

Figure MinorRadius(const Measured& m) {
  const std::vector<OlGePoint3d> p = m.PointsOf(0, SketchCurve::Ellipse);
  // The minor axis is not stored as a point: it is the perpendicular of the major one, as long as
  // the curve's radius. Which way it points does not matter, as HalfAxis turns it towards the
  // value.
  return p.empty() ? Figure() : HalfAxis(m, p[0], LeftOf(Unit(p[1] - p[0])) * m.Curve().radius);
}

// One item class serves the dimensions in space, so the first reference decides the kind: a point
// gives a distance, a line an angle, anything else is tried as an arc or circle.
Figure DistanceInSpace(const Measured& m) { return m.Point(0) ? Distance(m) : m.Line(0) ? Angle(m) : Radius(m); }

// The plane of a dimension in space: it faces the reader, and its x axis is level.
OlGeMatrix3d PlaneOf(const SketchDimension& dimension) {
  // Without a plane yet, all is read in the sketch's own frame. The text height has no effect
  // here, as nothing is drawn.
  const Measured m(dimension, 1);
  OlGePoint3d origin = m.place;
  OlGeVector3d normal = OlGeVector3d::kZAxis;
  if (const auto a = m.Point(0), b = m.Point(1); a && b) {
    // The plane holds both points and the value.
    normal = (*b - *a).crossProduct(m.place - *a);
  } else if (const auto first = m.Line(0), second = m.Line(1); first && second) {
    origin = first->from, normal = (first->to - first->from).crossProduct(second->to - second->from);
  } else if (const auto round = m.Round()) {
    origin = round->vertex, normal = m.Curve().normal;
  }
  // Turns the normal to the side from which the dimension is read; otherwise its text would appear
  // mirrored.
  normal = Unit(normal.dotProduct(m.direction) < 0 ? -normal : normal);
  // Perpendicular to the vertical and to the normal, so it lies level in the plane. For the normal
  // (0, -1, 0) it is (1, 0, 0), and the y axis below becomes (0, 0, 1), so text stands upright. As
  // the normal has unit length, the result shrinks to zero as the plane becomes level.
  OlGeVector3d level = OlGeVector3d::kZAxis.crossProduct(normal);
  if (level.length() < 1e-6) level = OlGeVector3d::kZAxis.crossProduct(m.direction);  // of a plane that is level itself
  if (level.length() < 1e-6) level = OlGeVector3d::kXAxis;
  level.normalize();
  return OlGeMatrix3d().setCoordSystem(origin, level, normal.crossProduct(level), normal);
}

// --- The hooks -------------------------------------------------------------------------------------------------------

using Layout = Figure (*)(const Measured&);

// The item is emptied and marked valid before the checks, so one whose dimension is gone ends up
// blank but valid, and LayOutDimensions does not take it up again.
void Fill(KWxBaseStateDimensionItem& item, const SketchDimension* dimension, Layout layout, bool isBeingDrawn) {
  item.RemoveAll(true);
  item.SetValid();
  const auto* sketch = dimension ? As<SketchContent>(dimension->sketch) : nullptr;
  if (!sketch || !dimension->state) return;

  // Must come before the inverse is taken below, which reads the transform back from the item.
  if (dimension->feature) item.SetTransform(PlaneOf(*dimension));
  const OlGeMatrix3d toPlane = item.GetTransform() ? item.GetTransform()->inverse() : OlGeMatrix3d::kIdentity;
  layout(Measured(*dimension, sketch->TextHeight(), toPlane)).AddTo(item, TextStylesOf(item));
  // Without a view no event is sent; LayOutDimensions tells its node itself, once for a whole
  // pass.
  if (!isBeingDrawn) return;
  DimensionDrawnEvent drawn(dimension->sketch);
  RSeNotifier::NotifyOf(drawn);
}

// The item of a dimension in space refers to its FeatureDimension, which leads on to the
// dimension; in a plane the model is the dimension itself.
const SketchDimension* DimensionOf(const RSeRefBase& model) {
  const auto* feature = As<FeatureDimension>(model);
  return As<SketchDimension>(feature ? feature->dimension : model);
}

// Each makes the items of its class.
struct ItemMaker {
  ItemMaker() { All().push_back(this); }
  virtual KWxBaseStateDimensionItem* New(RSeIDed* model, TGxDisplayList& list) const = 0;  // null for other models

  // A static inside the function exists as soon as the first maker registers, whatever the order
  // in which static objects are constructed.
  static std::vector<const ItemMaker*>& All() {
    static std::vector<const ItemMaker*> all;
    return all;
  }
};

// Hook and maker for one item class. The model's class follows from what the accessor returns, and
// the proxy from whether that is a planar constraint.
template <class Item, auto ModelOf, Layout layout>
class Dimensions : public Item::Extra, ItemMaker {
  using Model = std::remove_pointer_t<decltype((std::declval<Item>().*ModelOf)().GetTarget())>;
  using Proxy = std::conditional_t<std::is_base_of_v<RDxConstraint2, Model>, KWxDimensionModelProxy,
                                   KWxFeatureDimensionModelProxy>;

  KWxBaseStateDimensionItem* New(RSeIDed* object, TGxDisplayList& list) const override {
    const RSeRef<Model> model = RSe::Cast<Model>(object);
    if (!model.HasTarget()) return nullptr;
    Item* item = RSe::New<Item>(&list, model);
    // Item and proxy refer to each other, so both links are set before the item is handed out.
    item->SetModelProxy(RSe::New<Proxy>(item, model));
    item->GetModelProxy()->SetDisplayListItem(item);
    return item;
  }

  RSeRef<KWxDimensionStateBase> GetDimensionState(Item* item) override {
    const SketchDimension* dimension = DimensionOf((item->*ModelOf)());
    return dimension ? dimension->state.get() : nullptr;
  }

  void BuildDisplayList(Item* item, TGxGraphicsContext* view) override {
    Fill(*item, DimensionOf((item->*ModelOf)()), layout, view != nullptr);
  }
};

// The variable is named after the layout, so a layout can be hooked just once in this scope.
#define HOOK(Item, Accessor, layout) Dimensions<Item, &Item::Accessor, layout> s_##layout
HOOK(KWxLinearDimensionItem, GetDistanceConstraint, Distance);
HOOK(KWxDirectedDimensionItem, GetDistanceConstraint, DirectedDistance);
HOOK(KWxOffsetDimensionItem, GetOffsetConstraint, Offset);
HOOK(KWxAngularDimensionItem, GetAngleConstraint, Angle);
HOOK(KWx3PtAngularDimensionItem, GetAngleConstraint, AngleAtPoint);
HOOK(KWxArcLengthDimensionItem, GetArcLengthConstraint, ArcLength);
HOOK(KWxDiameterDimensionItem, GetDiameterConstraint, Diameter);
HOOK(KWxRadialDimensionItem, GetRadiusConstraint, Radius);
HOOK(KWxMajorRadiusDimensionItem, GetDistanceConstraint, MajorRadius);
HOOK(KWxMinorRadiusDimensionItem, GetDistanceConstraint, MinorRadius);
HOOK(KWxConstraint3DimensionItem, GetDimStateAttr, DistanceInSpace);

}  // namespace

KWxBaseStateDimensionItem* NewDimensionItem(EntityRef dimension, TGxDisplayList& list) {
  const auto* data = As<SketchDimension>(dimension);
  if (!data) return nullptr;
  RSeIDed* model = data->feature ? data->feature.get() : dimension.Target();
  // The makers are asked in the order of the hooks above, and the first that accepts the model
  // wins.
  for (const ItemMaker* maker : ItemMaker::All())
    if (KWxBaseStateDimensionItem* item = maker->New(model, list)) return item;
  return nullptr;
}

// The hooks above hand out a DimensionState. With another state, or none, the item is marked
// invalid and its hook is not called with a null view.
void LayOutWithoutView(KWxBaseStateDimensionItem& item) {
  if (As<DimensionState>(item.GetDimensionState())) item.BuildDisplayList(nullptr);
  else item.SetInvalid();
}
