/*
 * Checks the geometry classes by properties that must hold for whatever input is drawn, such as a
 * matrix times its inverse being the identity, and by a few cases worked out by hand. Random
 * supplies the drawn points and vectors, and c_tight is the tolerance where rounding adds up over
 * several steps. The hand-made cases cover what random input hardly ever meets: opposite vectors,
 * parallel planes, points on one line and empty boxes.
 */
#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/geometry/OlGePlane.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

namespace {

constexpr double c_pi = std::numbers::pi;

// Every instance starts from the same seed, so a failing round can be repeated. Numbers lie
// between -size and size.
struct Random {
  std::mt19937 engine{3};
  double Number(double size = 1) { return std::uniform_real_distribution<double>(-size, size)(engine); }
  OlGeVector3d Vector(double size = 1) {
    const double x = Number(size), y = Number(size);
    return {x, y, Number(size)};
  }
  OlGePoint3d Point(double size = 1) { return OlGePoint3d() + Vector(size); }
};

// Points of long ways through space differ by rounding only.
constexpr OlGeTol c_tight(1e-9, 1e-9);

}  // namespace

TEST(OlGeMatrix3d, ProductsAndInversesStayExactlyAffine) {
  Random random;
  for (int i = 0; i < 200; ++i) {
    const OlGePoint3d centre = random.Point(100);
    // The scale factor is between 1 and 3, so the product always has an inverse of moderate size.
    const OlGeMatrix3d a = OlGeMatrix3d::rotation(random.Number(9), random.Vector(), centre) *
                           OlGeMatrix3d::scaling(2 + random.Number(), random.Point(50)) *
                           OlGeMatrix3d::mirroring(OlGePlane(random.Point(10), random.Vector()));
    const OlGeMatrix3d back = a.inverse(), none = a * back;
    for (const OlGeMatrix3d& matrix : {a, back, none}) {
      // The last row is compared without tolerance, as even a tiny rest there would make the
      // matrix count as a projection.
      EXPECT_EQ(matrix(3, 3), 1.0);
      EXPECT_TRUE(matrix(3, 0) == 0 && matrix(3, 1) == 0 && matrix(3, 2) == 0);
    }
    EXPECT_TRUE(none.isEqualTo(OlGeMatrix3d::kIdentity, c_tight));
    EXPECT_TRUE((back * (a * centre)).isEqualTo(centre, c_tight));
  }
}

TEST(OlGeMatrix3d, InvertsProjectionsAndRefusesSingularOnes) {
  const OlGeMatrix3d projection{{{1.5, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, -1.002, -0.2}, {0, 0, -1, 0}}};
  EXPECT_TRUE((projection * projection.inverse()).isEqualTo({}, c_tight));
  // The last row makes w equal to -z, here 5, so the point goes to (0.3, 0.8, 0.962) after the
  // division. The way back works only if both products divide by w.
  const OlGePoint3d p(1, 2, -5);
  EXPECT_TRUE((projection.inverse() * (projection * p)).isEqualTo(p, c_tight));

  // The third row minus the second equals the second minus the first, so the determinant is 0. The
  // inverse is then exactly the identity.
  const OlGeMatrix3d flat{{{1, 2, 3, 4}, {4, 5, 6, 4}, {7, 8, 9, 4}, {0, 0, 0, 1}}};
  EXPECT_TRUE(flat.inverse().isEqualTo({}, {0, 0}));
  // The determinant is only about 1e-21, yet the matrix can be inverted. A fixed limit on the
  // determinant would wrongly refuse it.
  OlGeMatrix3d tiny = OlGeMatrix3d::scaling(1e-7);
  tiny.setTranslation({1e6, 0, 0});
  EXPECT_DOUBLE_EQ(tiny.inverse().scale(), 1e7);
}

TEST(OlGeVector3d, RotatesOntoAnother) {
  Random random;
  const OlGeVector3d x = OlGeVector3d::kXAxis;
  // The same direction, the opposite one, which leaves the axis open, and a target five times as
  // long, whose length must not be taken over.
  std::vector<std::pair<OlGeVector3d, OlGeVector3d>> pairs = {{x, x}, {x, -x}, {OlGeVector3d::kZAxis, x * 5}};
  for (int i = 0; i < 50; ++i) pairs.emplace_back(random.Vector(), random.Vector());
  for (const auto& [from, to] : pairs) {
    const OlGeVector3d turned = from.rotateTo(to, {}) * from;
    EXPECT_TRUE((turned / turned.length()).isEqualTo(to / to.length(), c_tight));
    EXPECT_NEAR(turned.length(), from.length(), 1e-12);
  }
  // A given axis also says which way round opposite vectors go.
  const OlGeMatrix3d half = x.rotateTo(-x, OlGeVector3d::kYAxis);
  EXPECT_TRUE((half * OlGeVector3d::kYAxis).isEqualTo(OlGeVector3d::kYAxis));
  EXPECT_TRUE((half * x).isEqualTo(-x));
  // A zero vector has no direction to turn to, so the answer is the identity.
  EXPECT_TRUE(x.rotateTo({}, {}).isEqualTo({}));
}

TEST(BBox, EmptyBoxesAddNothing) {
  BBox box;
  box.Extend(BBox());
  EXPECT_TRUE(box.IsEmpty());
  EXPECT_EQ(box.Diagonal(), 0);
  box.Extend(OlGePoint3d(1, 2, 3));
  EXPECT_FALSE(box.IsEmpty());
  // Set sorts each coordinate by itself: x is 1 and 3 already, while y comes as 5 and 2 and is
  // swapped.
  box.Set({1, 5, 0}, {3, 2, 0});
  EXPECT_EQ(box.min, OlGePoint3d(1, 2, 0));
  EXPECT_EQ(box.max, OlGePoint3d(3, 5, 0));

  const BBox square({-1, -1, 0}, {1, 1, 0});
  // The corner (1, 1) lies at a distance of √2 and turns onto the y axis, so the new box reaches
  // √2 along both axes.
  const BBox turned = square.TransformedBy(OlGeMatrix3d::rotation(c_pi / 4, OlGeVector3d::kZAxis));
  EXPECT_TRUE(turned.max.isEqualTo({std::sqrt(2), std::sqrt(2), 0}));
  // With min.x at 5 and max.x at 4 the box counts as empty and comes back unchanged: max.y stays 9
  // instead of becoming 27.
  BBox odd;
  odd.min.x = 5;
  odd.max = {4, 9, 9};
  EXPECT_EQ(odd.TransformedBy(OlGeMatrix3d::scaling(3)).max.y, 9);
}

TEST(OlGeCircArc3d, GoesThroughThreePoints) {
  Random random;
  for (int i = 0; i < 100; ++i) {
    const OlGePoint3d a = random.Point(5), b = random.Point(5), c = random.Point(5);
    const OlGeCircArc3d arc(a, b, c), circle(a, b, c, true);
    // The parameter runs from 0 to 1 over the arc, whatever its angle. The full circle therefore
    // ends where it began.
    EXPECT_TRUE(arc.evalPoint(0).isEqualTo(a));
    EXPECT_TRUE(arc.evalPoint(1).isEqualTo(c));
    EXPECT_TRUE(circle.evalPoint(1).isEqualTo(a));
    EXPECT_NEAR(arc.center().distanceTo(b), arc.radius(), 1e-6 * arc.radius());
    // The second point lies on the arc, so its way there and on is no longer than the arc's own angle.
    const OlGeVector3d toB = b - arc.center();
    double angle = std::atan2(toB.dotProduct(arc.axisV()), toB.dotProduct(arc.axisU()));
    // atan2 gives -π to π, but the arc counts from 0 upwards, so -π/2 has to become 3π/2.
    if (angle < 0) angle += 2 * c_pi;
    EXPECT_LT(angle, arc.endAngle());
  }
  // Points on one line have no circle. The radius is then 0 and the centre (1, 1, 0), which is the
  // second point and also halfway between the others.
  const OlGeCircArc3d line({0, 0, 0}, {1, 1, 0}, {2, 2, 0});
  EXPECT_EQ(line.radius(), 0);
  EXPECT_EQ(line.center(), OlGePoint3d(1, 1, 0));
}

TEST(OlGeCurve3d, SegmentsKeepAllLimits) {
  OlGeCircArc3d ellipse({}, {3, 0, 0}, {0, 3, 0}, 0, 2 * c_pi);
  // The shear and the halving of y turn the circle of radius 3 into an ellipse, whose curvature
  // changes along the way.
  ellipse.transformBy(OlGeMatrix3d{{{1, 0.3, 0, 0}, {0, 0.5, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}});
  // Each round sets one limit; a 0 switches a limit off.
  for (const auto& [chord, angle, length] : {std::tuple{0.01, 0.0, 0.0}, {0.0, 10.0, 0.0}, {0.0, 0.0, 0.4}}) {
    const std::int32_t count = ellipse.segmentsFor(chord, angle, length);
    // The limits could also be met by far too many segments, so the count has an upper bound.
    EXPECT_LT(count, 200);
    // Starting with the segment before parameter 0 includes the turn at the joint where the
    // ellipse closes.
    OlGeVector3d before = ellipse.evalPoint(0) - ellipse.evalPoint(-1.0 / count);
    for (std::int32_t i = 0; i < count; ++i) {
      const OlGePoint3d from = ellipse.evalPoint(1.0 * i / count), to = ellipse.evalPoint((i + 1.0) / count);
      const OlGePoint3d middle = ellipse.evalPoint((i + 0.5) / count);
      const OlGeVector3d along = to - from;
      EXPECT_TRUE(chord == 0 || OlGeLine3d(from, to).distanceTo(middle) <= chord);
      EXPECT_TRUE(length == 0 || along.length() <= length);
      const double turn = std::atan2(before.crossProduct(along).length(), before.dotProduct(along)) * 180 / c_pi;
      EXPECT_TRUE(angle == 0 || turn <= angle) << turn;
      before = along;
    }
  }
  EXPECT_EQ(OlGeLineSeg3d({}, {3, 0, 0}).segmentsFor(0, 0, 1), 3);
  EXPECT_EQ(OlGeLineSeg3d({}, {3, 0, 0}).segmentsFor(1e-9, 1, 0), 1);
  // An absurdly fine limit must still give a large positive count, not one that has overflowed.
  EXPECT_GT(ellipse.segmentsFor(1e-300, 0, 0), 1000);
}

TEST(OlGePlane, IntersectsAndKeepsItsSides) {
  Random random;
  for (int i = 0; i < 50; ++i) {
    OlGePlane a(random.Point(), random.Vector()), b(random.Point(), random.Vector());
    OlGeLine3d common;
    ASSERT_TRUE(a.intersectWith(b, common));
    for (double t : {0.0, 3.0}) {
      EXPECT_NEAR(a.signedDistanceTo(common.evalPoint(t)), 0, 1e-9);
      EXPECT_NEAR(b.signedDistanceTo(common.evalPoint(t)), 0, 1e-9);
    }
    OlGePoint3d origin;
    OlGeVector3d u, v;
    a.getCoordSystem(origin, u, v);
    EXPECT_TRUE(u.crossProduct(v).isEqualTo(a.normal(), c_tight));

    const OlGePoint3d p = random.Point(3);
    const double before = a.signedDistanceTo(p);
    const OlGeMatrix3d mirror = OlGeMatrix3d::mirroring(b) * OlGeMatrix3d::scaling(2);
    // Scaling by 2 doubles the distance. Its sign must stay although mirroring reverses
    // handedness, so a point keeps its side of the plane.
    EXPECT_NEAR(a.transformBy(mirror).signedDistanceTo(mirror * p), 2 * before, 1e-9);
  }
  for (const OlGeVector3d& axis : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis}) {
    OlGePoint3d origin;
    OlGeVector3d u, v;
    OlGePlane({}, -axis).getCoordSystem(origin, u, v);
    // A unit vector has this sum only if it lies along an axis; (0.6, 0.8, 0) would give 1.4.
    for (const OlGeVector3d& side : {u, v}) EXPECT_EQ(std::abs(side.x) + std::abs(side.y) + std::abs(side.z), 1);
  }
  OlGeLine3d line;
  OlGePoint3d point;
  EXPECT_FALSE(OlGePlane().intersectWith(OlGePlane({0, 0, 1}, OlGeVector3d::kZAxis), line));
  EXPECT_FALSE(OlGePlane().intersectWith(OlGeLine3d({0, 0, 1}, OlGeVector3d::kXAxis), point));

  // The sheet is a parallelogram with corners (0, 0), (2, 0), (3, 1) and (1, 1). At y = 0.9 it
  // reaches from x = 0.9 to 2.9, so 2.5 hits and 0.5 misses, though both lie in its bounding box.
  const OlGeBoundedPlane sheet({}, {2, 0, 0}, {1, 1, 0});
  EXPECT_TRUE(sheet.intersectWith(OlGeLine3d({2.5, 0.9, 5}, OlGeVector3d::kZAxis), point));
  EXPECT_EQ(point, OlGePoint3d(2.5, 0.9, 0));
  EXPECT_FALSE(sheet.intersectWith(OlGeLine3d({0.5, 0.9, 5}, OlGeVector3d::kZAxis), point));
}

TEST(OlGeLine3d, MeetsOnlyWhatIsNear) {
  const OlGeLine3d x({}, OlGeVector3d::kXAxis);
  OlGePoint3d point;
  // The lines pass each other at 1e-8, which still counts as meeting. The last line below lies on
  // x itself, so there is no single point to give.
  EXPECT_TRUE(x.intersectWith(OlGeLine3d({3, 1, 1e-8}, OlGeVector3d(0, -5, 0)), point));
  EXPECT_TRUE(point.isEqualTo({3, 0, 0}));
  EXPECT_FALSE(x.intersectWith(OlGeLine3d({3, 1, 0.1}, OlGeVector3d(0, -5, 0)), point));
  EXPECT_FALSE(x.intersectWith(OlGeLine3d({3, 0, 0}, OlGeVector3d(-2, 0, 0)), point));
}
