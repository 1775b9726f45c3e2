/*
 * Draws one view of a model into a display list: the bodies are moved into the frame of an eye
 * that looks at the focus, their lines are worked out in the model's measure, and these are then
 * scaled, cropped and closed up over the break on paper. The helper class first sorts the bodies
 * into groups, from which its Fill draws. Lines have to be drawn before the extent is measured,
 * and the extent places break lines, border and label. The functions of Projection at the end do
 * the same for boxes, so their rule for the break must agree with the cropping of lines.
 */
#include "app/drawingviews/Projection.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "app/drafting/Dimensions.h"
#include "app/drafting/TextStyles.h"
#include "app/drawing/Plot.h"
#include "app/drawingviews/PreciseLines.h"
#include "app/drawingviews/SectionHatching.h"
#include "app/drawingviews/ViewedModel.h"
#include "drawingviews/view/DLxViewEnums.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <vector>

namespace sheet {
namespace {

constexpr double c_tolerance = 0.002;  // on paper: a tenth of the narrowest line
constexpr double c_shortLine = 0.4;    // on paper: not much longer than a dash with its gap
// Camera puts the focus at z = -c_eyeDistance for the eye, and the plane of a section goes through
// the focus. IsCut and LinesOf take their plane from this constant, so another value must reach
// all three.
constexpr double c_eyeDistance = 1;    // any will do: the projection is parallel
constexpr double c_labelHeight = 0.5, c_labelGap = 0.5;

// Keeps of each straight piece the stretch that `keep` answers, as shares of it.
template <class Keep>
Figure Trimmed(const Figure& figure, Keep keep) {
  // Pieces stay one polyline as long as nothing between them is cut away. Two whole pieces and the
  // first half of a third give one line of four points; a gap starts a new line.
  Figure kept;
  for (const std::vector<OlGePoint3d>& line : figure.lines) {
    bool goesOn = false;
    for (std::size_t i = 1; i < line.size(); ++i) {
      const OlGeVector3d way = line[i] - line[i - 1];
      const auto [enters, leaves] = keep(line[i - 1], way);
      // The answer may reach beyond the piece or come in reverse. From -0.5 to 0.3 becomes 0 to
      // 0.3, while 2 to 1 leaves nothing, as from is then not below to.
      const double from = std::max(enters, 0.0), to = std::min(leaves, 1.0);
      if (from < to && !(goesOn && from == 0)) kept.lines.push_back({line[i - 1] + way * from});
      if (from < to) kept.lines.back().push_back(line[i - 1] + way * to);
      // Comparing with exactly 1, and with exactly 0 above, works because the clamping yields
      // these very values.
      goesOn = from < to && to == 1;
    }
  }
  return kept;
}

// The share `nearest` leads to the point of the endless line that is closest to the centre, and
// `half` is half the chord. With radius 5, from (-10, 3) along (20, 0), they are 0.5 and 4 / 20 =
// 0.2, so 0.3 to 0.7 stays: x from -4 to 4. A line that misses the circle has a half of 0 and so
// an empty stretch.
Figure WithinCircle(const Figure& figure, double radius) {
  return Trimmed(figure, [&](const OlGePoint3d& start, const OlGeVector3d& way) {
    const double square = way.dotProduct(way), nearest = -start.asVector().dotProduct(way) / square;
    const OlGeVector3d off = start.asVector() + way * nearest;
    const double half = std::sqrt(std::max(0.0, radius * radius - off.dotProduct(off)) / square);
    return std::pair(nearest - half, nearest + half);
  });
}

// What lies left of x, or with a side of 1 right of it.
Figure Beside(const Figure& figure, double x, double side) {
  return Trimmed(figure, [&](const OlGePoint3d& start, const OlGeVector3d& way) {
    // An upright piece has no crossing to divide by: it stays whole or goes. One exactly at x
    // stays on either side.
    if (way.x == 0) return std::pair(0.0, (start.x - x) * side >= 0 ? 1.0 : 0.0);
    // With x = 4, a piece from 2 to 10 crosses at 0.25: the right side keeps 0.25 to 1, the left 0
    // to 0.25. Crossings outside the piece are left to the clamping in Trimmed.
    const double crossing = (x - start.x) / way.x;
    return way.x * side > 0 ? std::pair(crossing, 1.0) : std::pair(0.0, crossing);
  });
}

// Upright, with a zigzag in its middle. Shading ends in a straight line, so there the zigzag stands below the body.
Figure BreakLine(double x, const BBox& box, bool isShaded) {
  constexpr double c_overshoot = 0.25, c_zig = 0.13;
  // The zigzag reaches 2 * c_zig = 0.26 up and down from y. In a shaded view y is 0.39 below the
  // box, so its top still stays 0.13 clear of it.
  const double y = isShaded ? box.min.y - 3 * c_zig : box.Center().y;
  return Figure().Polyline({{x, std::min(box.min.y - c_overshoot, y - 3 * c_zig), 0},
                            {x, y - 2 * c_zig, 0},
                            {x - c_zig, y - c_zig, 0},
                            {x + c_zig, y + c_zig, 0},
                            {x, y + 2 * c_zig, 0},
                            {x, box.max.y + c_overshoot, 0}});
}

// One view on paper, from its origin.
class Drafter {
 public:
  Drafter(const Projection& view, const ViewedModel& model) : m_view(view), m_scale(view.Scale()) {
    const OlGeMatrix3d toEye = view.ToEye();
    for (const ViewedModel::Body& body : model.Bodies()) {
      if (body.solid.IsNULL()) {  // known by its triangles alone
        // Without a solid there is nothing to work out lines from, so such a body adds only to the
        // box.
        TGxSceneContext alone(nullptr);
        if (TGxSceneNode* node = body.node.GetTarget())
          m_boxOfMeshes.Extend(node->BoundingBox(&alone).TransformedBy(toEye * body.place));
        continue;
      }
      const BBox seen = mix::get_entity_box(body.solid).TransformedBy(toEye * body.place);
      const bool isBeside = IsBesideDetail(seen);
      // Outside the detail only a body that the section cuts goes on, and with a tolerance of its
      // own: at 10 : 1 it has 0.002 where the others have 0.0002, at 1 : 2 both have 0.004.
      if (isBeside && !IsCut(seen)) continue;
      (view.IsReference(body) ? m_references : m_bodies)
          .push_back({.body = body.solid,
                      .toEye = toEye * body.place,
                      .isCut = !view.IsWhole(body),
                      .isClear = view.IsShaded() && body.material.GetTransparency() < 1,
                      .tolerance = isBeside ? c_tolerance / std::min(m_scale, 1.0) : 0});
    }
  }

  void Fill(TGxDisplayList& list) {
    if (!m_view.IsRaster()) DrawLines();
    const bool showsMeshes = m_view.IsShaded() && !m_boxOfMeshes.IsEmpty();
    // A raster view has no lines to measure, and in a shaded one the meshes reach beyond the
    // lines, so both take the box of the bodies.
    BBox extent = m_view.IsRaster() || showsMeshes ? BoxOfBodies() : BoxOfLines();
    const bool showsAny = !extent.IsEmpty();
    if (!showsAny) extent = {{}, {}};  // so that somebody finds it, and can correct it
    if (m_view.IsDetail()) m_plot.On(Layer::Annotation).Circle({}, m_view.detailRadius * m_scale);
    if (m_view.IsBroken() && showsAny)
      for (const double gap : {0.0, Projection::c_gapOfBreak})
        m_plot.On(Layer::Annotation).Add(BreakLine(m_view.breakFrom * m_scale + gap, extent, m_view.IsShaded()));
    m_plot.AddTo(list);
    AddReferenceLines(list);
    AddBorder(list, extent);
    AddLabel(list, extent);
  }

 private:
  // Nothing of it is seen. What a section cuts there stays, no finer than at full size: hatching depends on neighbours.
  bool IsBesideDetail(const BBox& seen) const {
    // The distance from the focus to the box along each axis, 0 where the box spans it: 3 to 5 and
    // -5 to -3 both give 3, -1 to 2 gives 0. All is in the model's measure here, so the radius is
    // not scaled.
    const double x = std::max({seen.min.x, 0.0, -seen.max.x}), y = std::max({seen.min.y, 0.0, -seen.max.y});
    return m_view.IsDetail() && std::hypot(x, y) > m_view.detailRadius;
  }
  bool IsCut(const BBox& seen) const {
    return m_view.isSection && seen.min.z < -c_eyeDistance && seen.max.z > -c_eyeDistance;
  }

  PreciseLines LinesOf(std::span<const PreciseLines::Body> bodies, bool areAllDashed) const {
    // Dividing by the scale turns lengths on paper into the model's: at 1 : 50 the tolerance is
    // 0.002 / 0.02 = 0.1, and short lines go up to 20.
    return PreciseLines(bodies, {.tolerance = c_tolerance / m_scale,
                                 .keepsHidden = m_view.showsHidden,
                                 .areAllDashed = areAllDashed,
                                 .shortLine = c_shortLine / m_scale,
                                 .cutAt = m_view.isSection ? std::optional(-c_eyeDistance) : std::nullopt});
  }

  void DrawLines() {
    const PreciseLines found = LinesOf(m_bodies, false);
    for (const PreciseLines::Line& line : found.lines)
      m_plot.On(line.isHidden ? Layer::Hidden : Layer::Outline).Add(OnPaper(line));
    const double reach = m_view.IsDetail() ? m_view.detailRadius * m_scale : BBox::c_far;
    m_plot.On(Layer::Hatching).Add(Cropped(HatchingOf(found, m_scale, 2 * c_tolerance, reach)));
    // Reference bodies get a run of their own, so they and the others don't hide each other. Only
    // its lines are used: cut reference bodies have no hatching.
    for (const PreciseLines::Line& line : LinesOf(m_references, true).lines) m_referenceLines.Add(OnPaper(line));
  }

  Figure OnPaper(const PreciseLines::Line& line) const {
    std::vector<OlGePoint3d> points;
    for (const OlGePoint2d& point : line.points) points.emplace_back(point.x * m_scale, point.y * m_scale, 0);
    return Cropped(Figure().Polyline(std::move(points)));
  }

  Figure Cropped(Figure figure) const {
    // The circle is around the focus, so it has to come before the break moves anything.
    if (m_view.IsDetail()) figure = WithinCircle(figure, m_view.detailRadius * m_scale);
    if (!m_view.IsBroken()) return figure;
    // With a break from 2 to 10 at full size the shift is 8 - 0.4 = 7.6. A line from 0 to 12
    // becomes 0 to 2 and 2.4 to 4.4, which leaves the gap of 0.4 on paper at whatever scale.
    Figure right = Beside(figure, m_view.breakTo * m_scale, 1);
    right.TransformBy(OlGeMatrix3d::translation({-m_view.ShiftOfBreak() * m_scale, 0, 0}));
    return Beside(figure, m_view.breakFrom * m_scale, -1).Add(right);
  }

  BBox BoxOfLines() {
    const double radius = m_view.detailRadius * m_scale;
    // A detail has the square around its circle even if nothing is in it, so it doesn't count as
    // empty in Fill.
    BBox box = m_view.IsDetail() ? BBox({-radius, -radius, 0}, {radius, radius, 0}) : m_referenceLines.Box();
    box.Extend(m_plot.On(Layer::Outline).Box());
    return box;
  }

  BBox BoxOfBodies() const {
    BBox box = m_boxOfMeshes;
    for (const auto* bodies : {&m_bodies, &m_references})
      for (const PreciseLines::Body& body : *bodies)
        box.Extend(mix::get_entity_box(body.body).TransformedBy(body.toEye));
    box = m_view.OnPaper(box);
    // OnPaper keeps the depth, which has no place on the sheet.
    if (!box.IsEmpty()) box.min.z = box.max.z = 0;
    return box;
  }

  void AddReferenceLines(TGxDisplayList& list) const {
    if (m_referenceLines.IsEmpty()) return;
    TGxDisplayList& lines = AddLayerList(list, Layer::Centre);
    // The style has to be pushed before the lines are added, and the list of their own keeps it
    // from the rest of the view.
    lines.PushAttribute(RSe::New<TGxLineStylePrimAttr>(&list, ReferenceLineStyle(), 0));
    m_referenceLines.AddTo(lines, TextStylesOf(list));
  }

  // Unseen unless highlighted; it gives a raster view its box.
  static void AddBorder(TGxDisplayList& list, const BBox& extent) {
    const OlGeVector3d margin(Projection::c_margin, Projection::c_margin, 0);
    auto* border = RSe::New<TGxDisplayList>(&list);
    Figure().Rectangle(extent.min - margin, extent.max + margin).AddTo(*border, TextStylesOf(list));
    DLxDisplayListUtils::SetItemVisibility(border, false, 1, true);
    list.Add(border, static_cast<std::uint32_t>(DLxViewEnums::BorderItem));
  }

  void AddLabel(TGxDisplayList& list, const BBox& extent) const {
    if (m_view.label.empty()) return;
    // A scale of 0.02 gives 1:50, one of 2 gives 2:1. At full size the label stands without a
    // ratio.
    const WString ratio = m_scale > 1 ? NumberText(m_scale) + u":1" : u"1:" + NumberText(1 / m_scale);
    auto* label = RSe::New<TGxDisplayList>(&list);
    Plot(Figure().Text(m_scale == 1 ? m_view.label : m_view.label + u" (" + ratio + u")",
                       {extent.Center().x, extent.max.y + c_labelGap, 0}, DraftStyle(c_labelHeight).font,
                       Figure::c_lowerCentre))
        .AddTo(*label);
    list.Add(label, static_cast<std::uint32_t>(DLxViewEnums::LabelItem));
  }

  // Only referred to: the view has to outlive its Drafter.
  const Projection& m_view;
  double m_scale;
  std::vector<PreciseLines::Body> m_bodies, m_references;
  BBox m_boxOfMeshes;  // and of cached bodies, as the eye sees them
  Plot m_plot;
  Figure m_referenceLines;
};

}  // namespace

GRxLineStyle ReferenceLineStyle() { return GRxLineStyle::Drafting(GRxLineStyle::DoubleChain, 0.018); }

GRxWorldCamera Projection::Camera() const {
  GRxWorldCamera camera(2.0, 2.0);
  camera.SetPositionTargetUpVector(focus + Unit(from) * c_eyeDistance, focus, up);
  return camera;
}

BBox Projection::OnPaper(const BBox& seen) const {
  if (seen.IsEmpty()) return {};
  double left = seen.min.x, right = seen.max.x;
  // With a break from 2 to 10 at full size, a box from 4 to 12 comes to 2.4 to 4.4, and one from 0
  // to 6 ends at 2.
  if (IsBroken() && left > breakFrom) left = std::max(left, breakTo) - ShiftOfBreak();
  if (IsBroken() && right > breakFrom) right = right > breakTo ? right - ShiftOfBreak() : breakFrom;
  return {{left * Scale(), seen.min.y * Scale(), seen.min.z}, {right * Scale(), seen.max.y * Scale(), seen.max.z}};
}

std::vector<Projection::Piece> Projection::Pieces(const BBox& bodies) const {
  if (bodies.IsEmpty()) return {};
  // The box is already scaled and closed up, as OnPaper gives it, and is only moved to its place
  // on the sheet.
  const BBox box = bodies.TransformedBy(Place());
  const auto between = [&](double left, double right) { return BBox({left, box.min.y, 0}, {right, box.max.y, 0}); };
  if (!IsBroken()) return {{between(box.min.x, box.max.x), {}}};
  const double gap = origin.x + breakFrom * Scale(), gapEnd = gap + c_gapOfBreak;
  std::vector<Piece> pieces;
  // A box on one side of the break gives one piece, and one that just fills the gap gives none.
  // The left piece is not shifted; the shift of the right one is not scaled, as it applies to the
  // model.
  if (box.min.x < gap) pieces.push_back({between(box.min.x, std::min(gap, box.max.x)), {}});
  if (box.max.x > gapEnd)
    pieces.push_back(
        {between(std::max(gapEnd, box.min.x), box.max.x), OlGeMatrix3d::translation({-ShiftOfBreak(), 0, 0})});
  return pieces;
}

void Projection::Fill(TGxDisplayList& list) const {
  if (const ViewedModel* open = ViewedModel::Named(model)) Drafter(*this, *open).Fill(list);
}

}  // namespace sheet
