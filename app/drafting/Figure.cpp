/*
 * Collects plane drawings as chords, triangles and labels, measures and transforms them, and turns
 * them into display list items. The shape methods build on a few others: lines, polygons and arcs
 * end in Polyline, discs in Fill. Each returns the figure, so that calls can be chained. The
 * functions on angles and directions serve the shapes here as well as the dimension layouts.
 */
#include "app/drafting/Figure.h"

#include "app/drafting/TextStyles.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"

#include <algorithm>
#include <numbers>
#include <numeric>

static constexpr double c_turn = 2 * std::numbers::pi;

double SweepFrom(double from, double to) {
  // std::fmod keeps the sign of the difference, so a turn is added to negative results: from 90
  // degrees to 0 gives -90, then 270.
  const double sweep = std::fmod(to - from, c_turn);
  return sweep < 0 ? sweep + c_turn : sweep;
}

OlGeVector3d Readable(const OlGeVector3d& direction) {
  constexpr double c_upright = 1e-6;
  // The tolerance keeps vertical text reading upwards, though rounding may leave its x a hair to
  // either side of zero.
  const bool isUpright = std::abs(direction.x) < c_upright * direction.length();
  return (isUpright ? direction.y : direction.x) < 0 ? -direction : direction;
}

std::vector<OlGePoint3d> SampleArc(const OlGePoint3d& centre, const OlGeVector3d& u, const OlGeVector3d& v, double from,
                                   double sweep) {
  constexpr double c_fewest = 72;  // steps in a turn
  const double radius = std::max(u.length(), v.length());
  if (!std::isfinite(sweep) || !std::isfinite(radius)) return {};
  // A chord over the angle s strays r * (1 - cos(s / 2)) from the arc, which solved for s gives
  // this count. Radius 10 needs about 222 steps in a turn, so 56 for a quarter. The inner minimum
  // keeps std::acos in its range when the radius is smaller than the sag, or zero.
  const double stepsInATurn =
      std::clamp(std::numbers::pi / std::acos(1 - std::min(c_sag / radius, 1.0)), c_fewest, c_mostChords);
  // A sweep of more than a turn gets no more steps than one turn, and the smallest sweep still
  // gets one.
  const int steps = std::max(1, static_cast<int>(std::ceil(std::min(std::abs(sweep) / c_turn, 1.0) * stepsInATurn)));
  std::vector<OlGePoint3d> points;
  points.reserve(static_cast<std::size_t>(steps) + 1);
  for (int i = 0; i <= steps; ++i) {
    const double angle = from + sweep * i / steps;
    points.push_back(centre + u * std::cos(angle) + v * std::sin(angle));
  }
  return points;
}

BBox Figure::Label::Box() const {
  const GRxTextStyle style(font);
  const OlGeVector3d along = direction * style.Width(text), up = LeftOf(direction) * style.Height();
  BBox box(origin, origin + along + up);
  // For slanted text one diagonal does not span the rectangle; both together take in all four
  // corners.
  box.Extend(BBox(origin + along, origin + up));
  return box;
}

Figure& Figure::Line(const OlGePoint3d& from, const OlGePoint3d& to) {
  return from == to ? *this : Polyline({from, to});
}

Figure& Figure::Polyline(std::vector<OlGePoint3d> points) {
  if (points.size() > 1) lines.push_back(std::move(points));
  return *this;
}

Figure& Figure::Polygon(std::vector<OlGePoint3d> corners) {
  if (!corners.empty()) corners.push_back(corners.front());
  return Polyline(std::move(corners));
}

Figure& Figure::Rectangle(const OlGePoint3d& corner, const OlGePoint3d& opposite) {
  return Polygon({corner, {opposite.x, corner.y, 0}, opposite, {corner.x, opposite.y, 0}});
}

Figure& Figure::Arc(const OlGePoint3d& centre, double radius, double from, double sweep) {
  return Polyline(SampleArc(centre, {radius, 0, 0}, {0, radius, 0}, from, sweep));
}

Figure& Figure::Circle(const OlGePoint3d& centre, double radius) { return Arc(centre, radius, 0, c_turn); }

Figure& Figure::Fill(std::span<const OlGePoint3d> corners) {
  // A fan around the first corner, which is why the corners must be convex: four of them give 0,
  // 1, 2 and 0, 2, 3. Fewer than three give nothing.
  for (std::size_t i = 2; i < corners.size(); ++i)
    triangles.insert(triangles.end(), {corners[0], corners[i - 1], corners[i]});
  return *this;
}

Figure& Figure::Disc(const OlGePoint3d& centre, double radius) {
  constexpr int c_corners = 16;
  std::vector<OlGePoint3d> corners;
  for (int i = 0; i < c_corners; ++i) corners.push_back(centre + Heading(c_turn * i / c_corners) * radius);
  return Fill(corners);
}

Figure& Figure::Text(const WString& text, const OlGePoint3d& at, const GRxTextStyleTemplate& font, const Anchor& anchor,
                     const OlGeVector3d& direction) {
  if (text.empty()) return *this;
  const GRxTextStyle style(font);
  const OlGeVector3d along = Unit(direction);
  // Steps back from the anchor to the start of the baseline: for c_centre and text 20 wide and 4
  // high, 10 back and 2 down.
  const OlGePoint3d origin =
      at - along * (style.Width(text) * anchor.along) - LeftOf(along) * (style.Height() * anchor.up);
  labels.push_back({text, origin, along, font});
  return *this;
}

Figure& Figure::Add(const Figure& other) {
  // `other` must not be this figure, as a vector cannot insert a range of its own elements.
  lines.insert(lines.end(), other.lines.begin(), other.lines.end());
  triangles.insert(triangles.end(), other.triangles.begin(), other.triangles.end());
  labels.insert(labels.end(), other.labels.begin(), other.labels.end());
  return *this;
}

Figure& Figure::TransformBy(const OlGeMatrix3d& similarity) {
  for (std::vector<OlGePoint3d>& line : lines)
    for (OlGePoint3d& point : line) point.transformBy(similarity);
  for (OlGePoint3d& corner : triangles) corner.transformBy(similarity);
  for (Label& label : labels) {
    label.origin.transformBy(similarity);
    // Kept at length one, since Label::Box multiplies it by the width; the scale goes into the
    // font's height instead.
    label.direction = Unit(similarity * label.direction);
    label.font.height = static_cast<float>(label.font.height * similarity.scale());
  }
  return *this;
}

BBox Figure::Box() const {
  BBox box;
  for (const std::vector<OlGePoint3d>& line : lines)
    for (const OlGePoint3d& point : line) box.Extend(point);
  for (const OlGePoint3d& corner : triangles) box.Extend(corner);
  for (const Label& label : labels) box.Extend(label.Box());
  return box;
}

void Figure::AddTo(TGxDisplayList& list, TGxTextStyleManager& styles) const {
  if (!lines.empty()) {
    auto* set = RSe::New<TGxDisplayListPolyLineSet>(&list);
    for (const std::vector<OlGePoint3d>& line : lines)
      set->AddPolyline(std::vector<GRxPoint3f>(line.begin(), line.end()));
    list.Add(set);
  }
  if (!triangles.empty()) {
    // The triangles share no corners, so the indices simply count up.
    std::vector<std::uint32_t> corners(triangles.size());
    std::iota(corners.begin(), corners.end(), 0u);
    TGxDisplayListBuilder::GenItemMesh(&list, triangles, corners, {});
  }
  for (const Label& label : labels) {
    auto* text = RSe::New<TGxDisplayListText>(&list, label.text, label.origin, label.direction);
    text->SetTextStyle(TextStyleId(styles, label.font));
    list.Add(text);
  }
}
