/*
 * Compares the box index with a plain look at each box while boxes are moved, added and taken out,
 * and then tries it on boxes without limits or without valid numbers. The vector all mirrors the
 * index by number and serves as the reference for bounds, lines and volumes. Lines are judged by
 * Meets, which shares no code with the index. The random numbers start from a fixed seed, so a
 * failing round can be repeated.
 */
#include "host/scene/walk/TGxBoxIndex.h"

#include "host/scene/lists/TGxFrustumContext.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

class Boxes {
 public:
  BBox Random() {
    const OlGePoint3d corner(At(100), At(100), At(100));
    // Edges of at most 6 in a space of 100 keep the boxes sparse, so that a line misses most of
    // them.
    return {corner, corner + OlGeVector3d(At(6), At(6), At(6))};
  }
  double At(double limit) { return std::uniform_real_distribution<double>(0, limit)(m_random); }
  std::uint32_t Number(std::uint32_t limit) { return static_cast<std::uint32_t>(At(limit)); }

 private:
  std::mt19937 m_random{1};
};

// Whether some point of the line lies in the box, found by clipping the line plane by plane.
bool Meets(const BBox& box, const OlGePoint3d& point, const OlGeVector3d& direction) {
  // The stretch of the line still inside, measured along the direction. It starts out far in both
  // directions, since the line has no beginning.
  double from = -1e9, to = 1e9;
  const double origin[] = {point.x, point.y, point.z}, slope[] = {direction.x, direction.y, direction.z};
  const double low[] = {box.min.x, box.min.y, box.min.z}, high[] = {box.max.x, box.max.y, box.max.z};
  for (int axis = 0; axis < 3; ++axis) {
    // A line parallel to these two planes gives nothing to divide by. It lies between them along
    // its whole length or nowhere.
    if (slope[axis] == 0) {
      if (origin[axis] < low[axis] || origin[axis] > high[axis]) return false;
      continue;
    }
    // With origin 0, slope 1 and a box from 2 to 4 this gives 2 and 4. A slope of -1 gives -2 and
    // -4, so min and max put the two in order.
    const double a = (low[axis] - origin[axis]) / slope[axis], b = (high[axis] - origin[axis]) / slope[axis];
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
  }
  // A line that just touches the box counts as meeting it.
  return from <= to;
}

}  // namespace

// Through loading, moving, taking out and adding, the index finds what a look at each box finds.
TEST(TGxBoxIndex, AgreesWithLookingAtEachBox) {
  Boxes boxes;
  std::vector<BBox> all(500);
  TGxBoxIndex index;
  for (std::uint32_t id = 0; id < all.size(); ++id) index.Set(id, all[id] = boxes.Random());

  for (int round = 0; round < 200; ++round) {
    // Numbers below 500 replace a box, higher ones may add one. Numbers skipped by the resize stay
    // empty in the mirror and must not turn up in an answer.
    const std::uint32_t id = boxes.Number(700);
    if (id >= all.size()) all.resize(id + 1);
    // Each fourth round sets an empty box, which takes the entry out.
    index.Set(id, all[id] = round % 4 ? boxes.Random() : BBox());

    BBox bounds;
    for (const BBox& box : all) bounds.Extend(box);
    const BBox answer = index.Bounds();
    ASSERT_TRUE(answer.min == bounds.min && answer.max == bounds.max);

    const OlGePoint3d point(boxes.At(100), boxes.At(100), boxes.At(100));
    OlGeVector3d direction =
        round % 3 ? OlGeVector3d(boxes.At(2) - 1, boxes.At(2) - 1, boxes.At(2) - 1) : OlGeVector3d::kZAxis;
    direction.normalize();
    std::vector<TGxBoxIndex::Hit> hits;
    index.AlongLine(point, direction, 0, 0, hits);
    std::vector<std::uint32_t> found, expected;
    for (const TGxBoxIndex::Hit& hit : hits) found.push_back(hit.id);
    for (std::uint32_t i = 0; i < all.size(); ++i) {
      if (!all[i].IsEmpty() && Meets(all[i], point, direction)) expected.push_back(i);
    }
    // The index may answer in any order, whereas the expected numbers are gathered in ascending
    // order.
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found, expected) << "round " << round;

    TGxFrustumContext frustum;  // all with x above and y below the point's
    frustum.AddPlane(point, OlGeVector3d::kXAxis);
    frustum.AddPlane(point, -OlGeVector3d::kYAxis);
    found.clear();
    expected.clear();
    index.Within(TGxVolume(frustum), found);
    for (std::uint32_t i = 0; i < all.size(); ++i) {
      // A box that lies partly inside is enough, so its farthest corner towards each plane
      // decides.
      if (!all[i].IsEmpty() && all[i].max.x >= point.x && all[i].min.y <= point.y) expected.push_back(i);
    }
    std::sort(found.begin(), found.end());
    ASSERT_EQ(found, expected) << "round " << round;
  }
}

TEST(TGxBoxIndex, TakesUnlimitedBoxesAndWhatIsNoNumber) {
  TGxBoxIndex index;
  for (std::uint32_t id = 0; id < 100; ++id) {
    const double x = id;
    index.Set(id, {{x, 0, 0}, {x + 0.5, 1, 1}});
  }
  index.Set(100, {{-BBox::c_far, 5, 5}, {BBox::c_far, 6, 6}});
  // A box with a corner that is not a number must neither be found nor spoil the search for
  // others.
  index.Set(101, {{NAN, 0, 0}, {1, 1, 1}});

  std::vector<TGxBoxIndex::Hit> hits;
  // At y = 5.5 the line passes above the small boxes, which end at 1, and enters the unlimited one
  // at z = 5, which is 15 from its start.
  index.AlongLine({42.2, 5.5, -10}, OlGeVector3d::kZAxis, 0, 0, hits);
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_EQ(hits[0].id, 100u);
  EXPECT_DOUBLE_EQ(hits[0].distance, 15);

  hits.clear();
  // Box 42 ends at 42.5 and box 43 begins at 43, so both are 0.25 away.
  index.AlongLine({42.75, 0.5, -10}, OlGeVector3d::kZAxis, 0.3, 0, hits);  // between two boxes, within the radius
  EXPECT_EQ(hits.size(), 2u);
  hits.clear();
  index.AlongLine({42.75, 0.5, -10}, OlGeVector3d::kZAxis, 0, 0.03, hits);  // which has grown to 0.3 there
  EXPECT_EQ(hits.size(), 3u);  // the unlimited one reaches to where the radius has no limit
}
