/*
 * Draws the signs for constraints and for points that are still free, and finds where they stand
 * beside the geometry. The figures are built about the origin, apart from any sketch. GlyphPlaceOf
 * supplies the anchor and the side to go with them, from a point directly or from the even samples
 * of a curve.
 */
#include "app/sketch/SketchGlyphs.h"

#include "app/drafting/Leaders.h"

#include <cmath>
#include <numbers>

Figure ConstraintGlyph(SketchConstraint::EKind kind) {
  constexpr double a = 0.3;  // how far the sign reaches
  Figure glyph;
  glyph.Rectangle({-0.5, -0.5, 0}, {0.5, 0.5, 0});
  switch (kind) {
    case SketchConstraint::Coincident:
      return glyph.Disc({}, a / 2);
    case SketchConstraint::Horizontal:
      return glyph.Line({-a, 0, 0}, {a, 0, 0});
    case SketchConstraint::Vertical:
      return glyph.Line({0, -a, 0}, {0, a, 0});
    case SketchConstraint::Parallel:
      return glyph.Line({-a, -a, 0}, {0, a, 0}).Line({0, -a, 0}, {a, a, 0});
    case SketchConstraint::Perpendicular:
      return glyph.Line({-a, -a, 0}, {a, -a, 0}).Line({0, -a, 0}, {0, a, 0});
    case SketchConstraint::Tangent:
      return glyph.Circle({0, -0.07, 0}, 0.25).Line({-a - 0.05, 0.2, 0}, {a + 0.05, 0.2, 0});
    case SketchConstraint::Concentric:
      return glyph.Circle({}, a + 0.03).Circle({}, a / 2.5);
    case SketchConstraint::Equal:
      return glyph.Line({-a, -0.12, 0}, {a, -0.12, 0}).Line({-a, 0.12, 0}, {a, 0.12, 0});
  }
  return glyph;
}

Figure FreedomGlyph() {
  DraftStyle small(0.35);
  small.arrowWidth = 0.28;
  Figure glyph;
  // Four leaders, a quarter turn apart, each between the distances 1 and 0.35 from the centre,
  // which stays open.
  for (int quarter = 0; quarter < 4; ++quarter) {
    const OlGeVector3d out = Heading(quarter * std::numbers::pi / 2);
    glyph.Add(LeaderLine({OlGePoint3d() + out, OlGePoint3d() + out * 0.35}, small));
  }
  return glyph;
}

// Off the middle of a curve, where the values of dimensions like to stand. With even samples it stays there while a
// spline is dragged; and at one of them, since the chords between them leave a large spline.
GlyphPlace GlyphPlaceOf(EntityRef geometry) {
  constexpr double c_share = 0.68;
  const OlGeVector3d aslant = Unit({1, 1, 0});
  if (const auto* point = As<SketchPoint>(geometry)) return {point->at, aslant};
  const auto* curve = As<SketchCurve>(geometry);
  const std::vector<OlGePoint3d> samples = curve ? curve->Sample(true) : std::vector<OlGePoint3d>();
  if (samples.empty()) return {};

  // A fractional index into the samples. A line has two, so 0.68 lies between them; a spline of
  // two spans has 33, and 0.68 * 32 = 21.76 is rounded to sample 22. It stays below the last
  // index, so before + 1 exists.
  double along = c_share * static_cast<double>(samples.size() - 1);
  if (curve->kind == SketchCurve::Spline) along = std::round(along);
  const auto before = static_cast<std::size_t>(along);
  const OlGeVector3d step = samples[before + 1] - samples[before];
  // Left of a line, but right of other curves, which is the outside of a counter-clockwise arc. A
  // side of zero length is replaced, so that it remains a unit vector.
  const OlGeVector3d side = Unit(curve->kind == SketchCurve::Line ? LeftOf(step) : -LeftOf(step));
  return {samples[before] + step * (along - static_cast<double>(before)), side.isZeroLength() ? aslant : side};
}
