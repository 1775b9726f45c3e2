/*
 * Checks that ArcSegments answers 1 if its first measure is infinite or NaN.
 */
#include "host/geometry/OlGeCurve3d.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(ArcSegments, AreOneWhereTheMeasuresAreNoNumbers) {
  EXPECT_EQ(ArcSegments(INFINITY, 0, 0.1, 0, 0), 1);
  EXPECT_EQ(ArcSegments(1, NAN, 0.1, 0, 0), 1);
}
