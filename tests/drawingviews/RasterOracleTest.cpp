// Raster views against rays that are traced through exact solids.

#include "app/view/Picking.h"
#include "drawingviews/view/DLxHLRBodyDataNode.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "tests/drawingviews/ViewFixture.h"

#include <cmath>
#include <numbers>

namespace {

using Point = OlGePoint3d;
using Vector = OlGeVector3d;

// A box, an upright cylinder and a sphere, which stand around each other without touching.
constexpr Point c_boxLow{-2.5, -1, -1.5}, c_boxHigh{0, 1, 0.5}, c_foot{1.2, 0.4, -2}, c_centre{-0.6, 0.3, 1.9};
constexpr double c_cylinderRadius = 0.8, c_cylinderHeight = 3, c_sphereRadius = 1;

// The part of a ray that lies in a solid.
struct Span {
  // Starting at 1e-4 rather than 0 keeps the surface that a sample lies on from hiding it, even
  // where rounding makes a tangent ray cut in slightly.
  double from = 1e-4, to = 1e9;

  // From the box's top at 0.5, with -1.5 as the low bound, speed 1 gives -2 and 0, which leaves
  // nothing, so the point is open; speed -1 gives 2 and 0, so the box hides it.
  Span& Between(double start, double speed, double low, double high) {
    // A ray parallel to the planes is judged by its start, and one within a face counts as
    // outside. An end of 0 stays, as later cuts can only lower it.
    if (std::abs(speed) < 1e-12) return to = start > low + 1e-9 && start < high - 1e-9 ? to : 0, *this;
    const double a = (low - start) / speed, b = (high - start) / speed;
    return from = std::max(from, std::min(a, b)), to = std::min(to, std::max(a, b)), *this;
  }
  // The bounds are the roots of a*t*t + 2*b*t + c. The caller zeroes the z parts to turn the ball
  // into an endless cylinder.
  Span& Within(const Vector& start, const Vector& speed, double radius) {
    const double a = speed.dotProduct(speed), b = start.dotProduct(speed),
                 c = start.dotProduct(start) - radius * radius;
    if (a < 1e-12) return to = c < -1e-9 ? to : 0, *this;
    // A miss gives a negative value; clamped to 0, it makes both roots equal, so the span is
    // empty.
    const double root = std::sqrt(std::max(b * b - a * c, 0.0));
    return from = std::max(from, (-b - root) / a), to = std::min(to, (-b + root) / a), *this;
  }
  bool Exists() const { return from < to; }
};

// The solid that a point belongs to is tested too, so its own back edges come out hidden.
bool IsHidden(const Point& p, const Vector& toEye) {
  const Span box = Span()
                       .Between(p.x, toEye.x, c_boxLow.x, c_boxHigh.x)
                       .Between(p.y, toEye.y, c_boxLow.y, c_boxHigh.y)
                       .Between(p.z, toEye.z, c_boxLow.z, c_boxHigh.z);
  const Span cylinder = Span()
                            .Between(p.z, toEye.z, c_foot.z, c_foot.z + c_cylinderHeight)
                            .Within({p.x - c_foot.x, p.y - c_foot.y, 0}, {toEye.x, toEye.y, 0}, c_cylinderRadius);
  return box.Exists() || cylinder.Exists() || Span().Within(p - c_centre, toEye, c_sphereRadius).Exists();
}

// Along all edges and outlines.
std::vector<Point> Samples(const Vector& toEye) {
  constexpr int c_steps = 80;
  const Vector size = c_boxHigh - c_boxLow, side = toEye.crossProduct(Vector::kZAxis);
  // Both span the plane across the line of sight, in which the sphere's outline lies. From
  // straight above or below, side vanishes and the x axis steps in.
  const Vector u = side.length() > 1e-6 ? side * (1 / side.length()) : Vector::kXAxis, v = toEye.crossProduct(u);
  std::vector<Point> samples;
  for (int step = 0; step < c_steps; ++step) {
    const double t = (step + 0.5) / c_steps, c = std::cos(2 * std::numbers::pi * t),
                 s = std::sin(2 * std::numbers::pi * t);
    for (const double a : {0, 1}) {
      for (const double b : {0, 1})
        for (const Vector& at : {Vector(t, a, b), Vector(a, t, b), Vector(a, b, t)})
          samples.push_back(c_boxLow + Vector(at.x * size.x, at.y * size.y, at.z * size.z));
      samples.push_back(c_foot + Vector(c * c_cylinderRadius, s * c_cylinderRadius, a * c_cylinderHeight));
      // Seen along its axis, the cylinder has only its rims for outlines.
      if (side.length() > 1e-6)
        samples.push_back(c_foot + u * ((2 * a - 1) * c_cylinderRadius) + Vector(0, 0, t * c_cylinderHeight));
    }
    samples.push_back(c_centre + (u * c + v * s) * c_sphereRadius);
  }
  return samples;
}

// All are unit vectors, as Samples needs. The last fourteen climb from z = -13/14 to 13/14, so
// only the two literal ones point exactly along z.
std::vector<Vector> TwentyDirections() {
  std::vector<Vector> directions{{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  for (int i = 0; i < 14; ++i) {
    const double z = (2 * i - 13) / 14.0, turn = 2.4 * i + 0.3;
    directions.emplace_back(std::sqrt(1 - z * z) * std::cos(turn), std::sqrt(1 - z * z) * std::sin(turn), z);
  }
  return directions;
}

class RasterOracle : public ViewTest {
 protected:
  SheetWindow<GRxSoftwareTarget> screen;
  TGxRenderContext context{&screen.graphics};

  void Draw() {
    screen.target.Clear(GRxBuffer::ColorAndDepth);
    view.DoRender(&context, screen.graphics.GetPrimAttrCtx(), true, {}, false, {}, {}, true, false, -1);
  }
};

TEST_F(RasterOracle, AgreesFromTwentyDirectionsInEitherOrderOfTheBodies) {
  const RSeRef<MIxPartition> partition = model.Partition();
  std::vector<std::pair<PMxBodyNode*, Vector>> bodies{
      {&Box(c_boxHigh - c_boxLow), c_boxLow - Point()},
      {&part.Add(mix::make_cone(partition, c_cylinderRadius, c_cylinderRadius, c_cylinderHeight)), c_foot - Point()},
      {&part.Add(mix::make_torus(partition, 0, c_sphereRadius)), c_centre - Point(0, 0, c_sphereRadius)}};
  view.SetCachedScale(4);
  hook.hiddenLayer->LineStyle({GRxLineStyle::DrawingSolid, 3});
  screen.graphics.SetDerivedDeviceTolerance(0.2);

  for (const Vector& toEye : TwentyDirections()) {
    GRxWorldCamera camera;
    // The up vector may not be parallel to the line of sight.
    camera.SetPositionTargetUpVector(Point() + toEye * 10, {},
                                     std::abs(toEye.z) == 1 ? Vector::kYAxis : Vector::kZAxis);
    std::vector<Point> shown, hidden;  // in pixels
    for (const Point& sample : Samples(toEye)) {
      // Scale 4 at ten pixels a unit makes 40 pixels, and rows count downwards.
      const Point eye = camera.GetViewingMatrix() * sample;
      (IsHidden(sample, toEye) ? hidden : shown).emplace_back(200 + 40 * eye.x, 150 - 40 * eye.y, 0);
    }
    // Neighbouring samples are at most about 3.1 pixels apart, on the sphere's outline (2 pi * 40
    // / 80), so a radius of 3 leaves no gaps along a shown line.
    std::erase_if(hidden, [&](const Point& pixel) {  // a visible line covers it
      return std::ranges::any_of(shown, [&](const Point& other) { return other.distanceTo(pixel) < 3; });
    });

    for (int order = 0; order < 2; ++order) {
      view.DeleteBodies();
      view.ClearPersistentShadedModelBBox();
      view.SetViewCamera(camera);
      // Two reversals bring the list back, so each direction meets the same two orders.
      std::ranges::reverse(bodies);
      for (const auto& [node, place] : bodies) Add(*node, place);
      Draw();
      const auto agreeing = [&](const std::vector<Point>& pixels, const GRxColor& color) {
        return std::ranges::count_if(
            pixels, [&](const Point& p) { return screen.target.GetPixel(int(p.x), int(p.y)) == color; });
      };
      // Shown and hidden samples share one quota, with two in a hundred allowed to miss.
      const double share =
          double(agreeing(shown, c_black) + agreeing(hidden, c_red)) / double(shown.size() + hidden.size());
      EXPECT_GE(share, 0.98) << toEye.x << " " << toEye.y << " " << toEye.z;
    }
  }
}

TEST_F(RasterOracle, APickAtHalfSizeFindsTheEdgeAndItsHighlightCoversIt) {
  // At five pixels a unit the front face covers columns 170 to 270 and rows 90 to 150.
  PMxBodyNode& body = Box({20, 10, 12});
  Add(body, {-6, 0, 0});
  view.SetCachedScale(0.5);
  Draw();
  ASSERT_EQ(screen.target.GetPixel(270, 120), c_black);

  // As the hook would: from the sheet through the view's camera into the model.
  TGxSelectionContextBase pick(&screen.graphics);
  // This is x 13.9 and z 6 in the model, 0.1 to the left of the right edge at x = 14.
  pick.PickPoint(view.GetViewCamera().ToWorld({(26.95 - 20) / 0.5, (18 - 15) / 0.5, 0}));
  pick.PickDirection(view.GetViewCamera().GetViewDirection());
  pick.Aperture(0.4);
  view.SelectBodies(&pick);
  ASSERT_EQ(pick.Hits().size(), 1u);
  const RSeRef<DLxHLRBodyDataNode> place(pick.Hits()[0].path.Top());
  view.DrawEdge(&screen.graphics, screen.graphics.GetPrimAttrCtx(), place->GetBodyDisplayList(),
                place->GetPMxBodyNode(), IdentityOf(*pick.Hits()[0].selection), {}, {}, false);

  const auto isHighlighted = [&](std::int32_t x, std::int32_t y) {
    return screen.target.GetPixel(x - 1, y).blue + screen.target.GetPixel(x, y).blue > 0.9f;
  };
  // Twenty pixels above and below the picked spot, so the highlight has to follow the edge and not
  // just mark the spot.
  EXPECT_TRUE(isHighlighted(270, 100) && isHighlighted(270, 140));
  // The left and the top edge of the same face must stay unlit.
  EXPECT_FALSE(isHighlighted(170, 120) || isHighlighted(220, 90));
}

}  // namespace
