/*
 * Shoots rays and frustums at display lists and checks whether they hit and at which point. The
 * fixture holds one list: New puts items into it, Ray and Area wrap a line or four planes in a
 * selection context, and Pick hands that to the list, which asks its items. Further tests go past
 * the list and ask a pick region, a cached shape or a single mesh directly, or let a select action
 * search a tree index and report to a selector. Several of them send the same geometry along two
 * routes, which have to agree.
 */
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/rtree/CRTree.h"
#include "host/rtree/CRTreeTraverser.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/lists/TGxIndexKey.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// The long side runs along x + y = 4, so (3, 3) is outside the triangle but inside its box.
const std::vector<GRxPoint3f> c_pickedCorners{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}};
const std::vector<std::uint32_t> c_pickedTriangle{0, 1, 2};

class PickTest : public testing::Test {
 protected:
  PickTest() { list = RSe::New<TGxDisplayList>(segment); }

  // The list becomes the owner, so RemoveAll(true) between two cases destroys the item.
  template <class T, class... A>
  T* New(A&&... arguments) {
    T* item = RSe::New<T>(segment, std::forward<A>(arguments)...);
    list->Add(item);
    return item;
  }

  // Straight down from z = 10 to z = -10.
  std::optional<OlGePoint3d> Ray(double x, double y, double aperture = 0.1) {
    // The eye is the start of the ray, which keeps the aperture equally wide all the way down. An
    // eye further back would make it widen.
    TGxDLSelectionContext context(nullptr, nullptr, {{x, y, 10}, {x, y, -10}}, {x, y, 10}, aperture);
    return Pick(context);
  }
  // What stands over a rectangle.
  std::optional<OlGePoint3d> Area(double left, double bottom, double right, double top) {
    // Each plane is a point and a normal that faces inwards. None of them limits z, so the height
    // of an item doesn't matter.
    FrustumTraverserContext frustum;
    frustum.AddPlane({left, 0, 0}, {1, 0, 0});
    frustum.AddPlane({right, 0, 0}, {-1, 0, 0});
    frustum.AddPlane({0, bottom, 0}, {0, 1, 0});
    frustum.AddPlane({0, top, 0}, {0, -1, 0});
    TGxDLSelectionContext context(nullptr, nullptr, &frustum);
    return Pick(context);
  }
  std::optional<OlGePoint3d> Pick(TGxDLSelectionContext& context) {
    // Without a hit the point is dropped, so no caller can compare against a leftover one.
    OlGePoint3d hit;
    return list->Qualify(&context, hit) ? std::optional(hit) : std::nullopt;
  }

  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  TGxDisplayList* list;
};

TEST_F(PickTest, EachKindOfItemIsHitWhereItIs) {
  // In the cases below, style 0 reads the indices as triangles and style 1 as segments.
  const auto indexed = [&](std::int32_t style, const std::vector<std::uint32_t>& indices) {
    auto* mesh = New<TGxDisplayListIndexedMesh>();
    mesh->SetCoordinateSet(RSe::New<TGxCoordinateSet>(segment, c_pickedCorners));
    mesh->SetCoordinateIndexSet(RSe::New<TGxCoordinateIndexSet>(segment, indices));
    mesh->SetStyle(style);
  };
  const auto text = [&](const WString& letters) {
    // With this hot spot the text reaches both ways along y from its origin: the ray hits it at
    // 0.5 and the rectangle at -0.5.
    New<TGxDisplayListText>(letters, OlGePoint3d(), OlGeVector3d(0, 1, 0))->SetHotSpot(4);
  };
  const struct {
    const char* kind;
    std::function<void()> make;
    OlGePoint3d on;       // hit by a ray there, at this very point
    OlGePoint2d beside;   // too far for the aperture
    OlGePoint2d within;   // the middle of a small rectangle that meets it
    OlGePoint2d outside;  // one that does not, though inside its box or next to it
  } cases[] = {
      {"mesh",
       [&] { TGxDisplayListBuilder::GenItemMesh(list, c_pickedCorners, c_pickedTriangle, {}); },
       {1, 1, 0},
       {3, 3},
       {2, 1},
       {3, 3}},
      {"polyline",
       [&] { New<TGxDisplayListPolyLine>()->SetPoints(c_pickedCorners); },
       {2, 2, 0},
       {1, 1},
       {2, 0},
       {1, 1}},
      {"polyline set",
       [&] {
         // AddPoint extends the last polyline, so the two run from (0, 0) to (9, 0) and from (0,
         // 4) to (0, 9). They aren't joined: (0, 3) lies in the gap and must miss.
         auto* set = New<TGxDisplayListPolyLineSet>();
         set->AddPolyline(std::span(c_pickedCorners).first(2));
         set->AddPoint({9, 0, 0});
         set->AddPolyline(std::span(c_pickedCorners).last(1));
         set->AddPoint({0, 9, 0});
       },
       {6, 0, 0},
       {0, 3},
       {0, 7},
       {2, 2}},
      {"line",
       [&] {
         TGxDisplayListBuilder::GenItemLine(list, {0, 0, 1}, {4, 4, 1});
       },
       {2, 2, 1},
       {2, 1},
       {3, 3},
       {1, 3}},
      {"point",
       [&] {
         TGxDisplayListBuilder::GenItemHotPoint(list, {1, 2, 3}, 1);
       },
       {1, 2, 3},
       {1.2, 2},
       {1, 2},
       {1.2, 2}},
      {"text", [&] { text(u"ABCDEFGH"); }, {0, 0.5, 0}, {0.5, 0}, {0, -0.5}, {0.5, 0}},
      {"indexed triangles",
       [&] {
         // Index 7 has no point, and the last 1 begins a triangle that never ends. Both are passed
         // over, and the triangle 0, 1, 2 is still hit.
         indexed(0, {0, 1, 2, 0, 1, 7, 1});
       },
       {1, 1, 0},
       {3, 3},
       {2, 1},
       {3, 3}},
      {"indexed segments",
       [&] {
         // The same in pairs: 0 and 1 make a segment, 9 has no point and the last 2 has no
         // partner. So nothing leads to the third corner, and (0, 2) stays empty.
         indexed(1, {0, 1, 0, 9, 2});
       },
       {1, 0, 0},
       {1, 1},
       {2, 0},
       {0, 2}},
      {"cone",
       [&] { New<TGxDisplayListCone>(OlGePoint3d(), OlGeVector3d(0, 0, 1), 2.f, 0.f, 1.f); },
       {0, 0, 2},
       {1.2, 0},
       {0.5, 0.5},
       {1.2, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.kind);
    // The list is emptied first, so that nothing but the item of this case can answer.
    list->RemoveAll(true);
    c.make();
    // The ray knows x and y alone; the height has to come from the item, such as 3 for the point
    // and 1 for the line.
    const auto hit = Ray(c.on.x, c.on.y);
    ASSERT_TRUE(hit);
    EXPECT_LT(hit->distanceTo(c.on), 1e-5) << hit->x << ' ' << hit->y << ' ' << hit->z;
    EXPECT_FALSE(Ray(c.beside.x, c.beside.y));
    EXPECT_TRUE(Area(c.within.x - 0.05, c.within.y - 0.05, c.within.x + 0.05, c.within.y + 0.05));
    EXPECT_FALSE(Area(c.outside.x - 0.05, c.outside.y - 0.05, c.outside.x + 0.05, c.outside.y + 0.05));
    // This area surrounds the item and none of its planes cuts it, so lying wholly inside has to
    // count as well.
    EXPECT_TRUE(Area(-10, -10, 10, 10));
  }
}

// Not where it first comes within the aperture: a slope that rises towards the eye as it passes by, and a rim from the
// side, of which the front counts.
TEST_F(PickTest, ACurveIsHitWhereItPassesTheRay) {
  constexpr std::uint32_t c_count = 200;
  std::vector<std::uint32_t> segments;
  // Pairs of neighbours, so that the indexed mesh and the cached lines draw the same curve as the
  // polylines.
  for (std::uint32_t i = 1; i < c_count; ++i) segments.insert(segments.end(), {i - 1, i});
  std::vector<GRxPoint3f> slope, rim;
  for (std::uint32_t i = 0; i < c_count; ++i) {
    const double share = i / (c_count - 1.0), angle = 6.2831853 * share;
    // On the slope z equals x. The rim is a circle of radius 1 that passes x = 0.6 twice, at z =
    // 0.8 and at z = -0.8, and the upper place is nearer to the eye.
    slope.emplace_back(OlGePoint3d(share, 0, share));
    rim.emplace_back(OlGePoint3d(std::sin(angle), 0, -std::cos(angle)));
  }
  const struct {
    const char* kind;
    std::function<void(const std::vector<GRxPoint3f>&)> make;
  } cases[] = {{"polyline", [&](auto& points) { New<TGxDisplayListPolyLine>()->SetPoints(points); }},
               {"polyline set", [&](auto& points) { New<TGxDisplayListPolyLineSet>()->AddPolyline(points); }},
               {"indexed segments", [&](auto& points) {
                  auto* mesh = New<TGxDisplayListIndexedMesh>();
                  mesh->SetCoordinateSet(RSe::New<TGxCoordinateSet>(segment, points));
                  mesh->SetCoordinateIndexSet(RSe::New<TGxCoordinateIndexSet>(segment, segments));
                  mesh->SetStyle(1);
                }}};
  const std::pair<const std::vector<GRxPoint3f>*, OlGePoint3d> curves[] = {{&slope, {0.5, 0, 0.5}},
                                                                           {&rim, {0.6, 0, 0.8}}};
  for (const auto& [points, expected] : curves) {
    for (const auto& [kind, make] : cases) {
      SCOPED_TRACE(kind);
      list->RemoveAll(true);
      make(*points);
      // The ray passes the curve at a distance of 0.02, well within the aperture of 0.1. The slope
      // is in reach from about x = 0.402 to 0.598; taking its highest point there would be about
      // 0.14 off, far more than the 0.02 allowed.
      const auto hit = Ray(expected.x, 0.02);
      ASSERT_TRUE(hit);
      EXPECT_LT(hit->distanceTo(expected), 0.02) << hit->x << ' ' << hit->z;
    }
    TGxCacheShape::Piece lines;
    lines.kind = TGxCacheShape::Piece::Lines;
    lines.points = *points, lines.indices = segments;
    TGxCacheShape::Hits hits;
    const OlGePoint3d eye(expected.x, 0.02, 10);
    // The same ray as above, from z = 10 to z = -10, put to the cached lines without a list.
    TGxCacheShape({lines}).Pick(TGxPickRegion({eye, eye - OlGeVector3d(0, 0, 20)}, eye, 0.1), hits);
    EXPECT_LT(hits.line.point.distanceTo(expected), 0.02) << "cached";
  }
}

// Large enough that not every triangle is looked at; a change must not leave old answers behind.
// The facets of a bore, seen along its axis: a ray may lie in one of them.
TEST_F(PickTest, ATriangleSeenFromItsEdgeIsHitNowhere) {
  for (int turn = 0; turn < 90; ++turn) {
    // Far from the origin and turned differently each time, the corners are rounded differently
    // too, so the ray leaves the triangle's plane by another tiny amount in each turn.
    const OlGeMatrix3d place = OlGeMatrix3d::translation({700, -300, 20}) * OlGeMatrix3d::rotation(turn, {1, 2, 3});
    const auto at = [&](double x, double y, double z) { return place * OlGePoint3d(x, y, z); };
    const TGxPickRegion region({at(0.5, 0, 1000), at(0.5, 0, -1000)}, at(0.5, 0, 1000), 0);
    TGxPickRegion::Hit hit;
    // The first two corners lie on the ray itself, so it runs within the plane of the triangle and
    // no single depth would be right.
    EXPECT_FALSE(region.HitTriangle(at(0.5, 0, -1), at(0.5, 0, 1), at(0.48, 0.1, 1), hit)) << turn << ' ' << hit.depth;
  }
}

TEST_F(PickTest, LargeMeshesAreHitEverywhere) {
  constexpr std::uint32_t c_side = 30;
  std::vector<GRxPoint3f> stairs;
  std::vector<std::uint32_t> triangles;
  for (std::uint32_t step = 0; step < c_side; ++step)
    for (std::uint32_t i = 0; i < c_side; ++i) {
      // Each step is a row of 30 squares, 0.1 higher than the row before. The squares share no
      // corners, which makes 3600 points and 1800 triangles.
      const auto x = static_cast<float>(i), y = static_cast<float>(step), z = y / 10;
      const auto first = static_cast<std::uint32_t>(stairs.size());
      stairs.insert(stairs.end(), {{x, y, z}, {x + 1, y, z}, {x + 1, y + 1, z}, {x, y + 1, z}});
      for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) triangles.push_back(first + corner);
    }
  auto mesh = TGxDisplayListBuilder::GenItemMesh(list, stairs, triangles, {});
  const auto expectSteps = [&](double rise) {
    for (std::uint32_t i = 0; i < c_side; ++i) {
      // This goes diagonally over the stairs, from (29.6, 0.3) at height 0 to (0.6, 29.3) at 29
      // times the rise. With an aperture of 0 a near miss can't pass for a hit.
      const auto hit = Ray(c_side - i - 0.4, i + 0.3, 0);
      ASSERT_TRUE(hit) << i;
      EXPECT_NEAR(hit->z, i * rise, 1e-6);
    }
    EXPECT_FALSE(Ray(c_side + 0.1, 1, 0));
  };
  expectSteps(0.1);
  // The rise turns from 0.1 into -0.2. The mesh was picked before, so whatever it kept for the
  // search must not outlive SetPoints.
  for (GRxPoint3f& point : stairs) point.z *= -2;
  mesh->SetPoints(stairs);
  expectSteps(-0.2);

  list->RemoveAll(true);
  auto* indexed = New<TGxDisplayListIndexedMesh>();
  auto* points = RSe::New<TGxCoordinateSet>(segment, stairs);
  indexed->SetCoordinateSet(points);
  indexed->SetCoordinateIndexSet(RSe::New<TGxCoordinateIndexSet>(segment, triangles));
  expectSteps(-0.2);
  for (GRxPoint3f& point : stairs) point.z /= -2;
  // Here the coordinate set changes and the mesh isn't told, yet its next pick has to use the new
  // heights.
  points->Set(stairs);
  expectSteps(0.1);
}

TEST_F(PickTest, ASliceIsHitAsTheWholeMeshWasAlsoAtItsCorners) {
  TGxDisplayListMesh whole, merged;
  for (std::uint32_t i = 0; i < 25; ++i) {
    whole.AddPoint({0.1 * (i % 5), 0.3 * (i / 5), 0.05 * std::sin(i)});
    // The last column and the last row begin no square. For i = 0 the two triangles are 0, 1, 6
    // and 0, 6, 5.
    if (i % 5 < 4 && i < 20)
      for (const std::uint32_t corner : {i, i + 1, i + 6, i, i + 6, i + 5}) whole.AddConnectivity(corner);
  }
  TGxDisplayListMesh first = whole, slice = whole;
  // merged takes the 25 points of first and then those of slice. Once the arrays are shared, slice
  // reads its points from index 25 of merged on, but must still answer as whole does.
  merged.CoalesceMesh(first, true);
  merged.CoalesceMesh(slice, false);
  merged.ShareArraysWith(std::vector{&first, &slice});
  ASSERT_EQ(slice.GetPoints().data(), &merged.GetPoints()[25]);

  int hits = 0;
  for (const OlGeVector3d& along : {OlGeVector3d(0, 0, 9), {1e3, 2e3, -7e3}, {5, 0, 0}, {0, 5, 0}, {3, -1, 2}})
    for (const GRxPoint3f& corner : whole.GetPoints())
      for (const double beside : {0.0, 1e-13, 0.03}) {
        // Aims at the corner itself, beside it by no more than a rounding error, and beside it by
        // 0.03, which is still within the aperture.
        const OlGePoint3d aim = OlGePoint3d(corner) + OlGeVector3d(beside, beside, 0);
        TGxDLSelectionContext context(nullptr, nullptr, {aim - along, aim + along}, aim - along, 0.1);
        OlGePoint3d expected, found;
        const bool isHit = whole.OnQualify(&context, expected);
        ASSERT_EQ(slice.OnQualify(&context, found), isHit);
        EXPECT_EQ(found, expected);
        hits += isHit;
      }
  // There are 5 * 25 * 3 = 375 rays. Two meshes that both missed would agree as well, so enough of
  // the rays must hit.
  EXPECT_GT(hits, 200);
}

TEST_F(PickTest, TheNearestOfAllItemsCounts) {
  TGxDisplayListBuilder::GenItemMesh(list, c_pickedCorners, c_pickedTriangle, {});
  auto near = RSe::New<TGxDisplayList>(segment);
  list->Add(near);
  // Halved and then raised to z = 5, it covers x + y up to 2. So (0.5, 0.5) meets it first, while
  // (1.5, 1.5) falls through to the large one.
  near->SetTransform(OlGeMatrix3d::translation({0, 0, 5}) * OlGeMatrix3d::scaling(0.5));
  const auto item = TGxDisplayListBuilder::GenItemMesh(near, c_pickedCorners, c_pickedTriangle, {});
  EXPECT_EQ(*Ray(0.5, 0.5), OlGePoint3d(0.5, 0.5, 5));
  EXPECT_EQ(*Ray(1.5, 1.5), OlGePoint3d(1.5, 1.5, 0));  // past the half-sized one

  TGxDLSelectionContext context(nullptr, nullptr, {{0.5, 0.5, 10}, {0.5, 0.5, -10}}, {0.5, 0.5, 10}, 0);
  ASSERT_TRUE(Pick(context));
  // The nearest item is the mesh, not the list around it, and the point is given in the outer
  // coordinates; in the mesh's own it would be (1, 1, 0).
  EXPECT_EQ(context.NearestItem(), RSeRef<TGxDisplayListItem>(item));
  EXPECT_EQ(context.NearestPoint(), OlGePoint3d(0.5, 0.5, 5));
}

TEST_F(PickTest, WhatIsHiddenOrNotSelectableIsNotPicked) {
  auto item = TGxDisplayListBuilder::GenItemMesh(list, c_pickedCorners, c_pickedTriangle, {});
  // The attribute is there for one pick and is popped again, so the cases don't add up. The last
  // expectation shows that nothing stayed behind.
  const auto pickedUnder = [&](TGxDisplayListItem* where, TGxPrimitiveAttr* attribute) {
    where->MarkAttributes();
    where->PushAttribute(attribute);
    const bool picked = Ray(1, 1).has_value();
    where->GetAttributes()->Pop();
    return picked;
  };
  EXPECT_FALSE(pickedUnder(item.GetTarget(), new TGxSelectablePrimAttr(false, 1)));
  EXPECT_FALSE(pickedUnder(list, new TGxSelectablePrimAttr(false, 1)));
  EXPECT_FALSE(pickedUnder(list, new TGxVisibilityPrimAttr(false, 1)));
  EXPECT_TRUE(pickedUnder(list, new TGxSelectablePrimAttr(true, 1)));
  EXPECT_TRUE(Ray(1, 1));
}

TEST_F(PickTest, SwitchesArePickedAtTheirLevel) {
  auto* levels = New<TGxDisplayListLOD>();
  TGxDisplayListBuilder::GenItemHotPoint(levels, {0, 0, 0}, 1);
  const auto fine = TGxDisplayListBuilder::GenItemHotPoint(levels, {5, 0, 0}, 1);
  // This chooses slot 1, so the point in slot 0 can't be hit. The attribute sits on the outer list
  // and has to reach the switch below it.
  SmartPtr<TGxSwitchCasePrimAttr> level = new TGxSwitchCasePrimAttr(1, 1);
  list->PushAttribute(level);
  EXPECT_FALSE(Ray(0, 0));
  EXPECT_TRUE(Ray(5, 0));

  OlGePoint3d hit;  // the same for one item, asked alone
  TGxDLSelectionContext context(nullptr, nullptr, {{5, 0, 10}, {5, 0, -10}}, {5, 0, 10}, 0.1);
  // Even when asked alone, an item is judged by the attributes of the lists above it: the level
  // lets it through here, and the selectable attribute pushed below stops it. An empty reference
  // is simply not hit.
  EXPECT_TRUE(TGxDLSelectAction().QualifyInContext(fine, &context, hit));
  EXPECT_FALSE(TGxDLSelectAction().QualifyInContext({}, &context, hit));
  list->PushAttribute(new TGxSelectablePrimAttr(false, 1));
  EXPECT_FALSE(TGxDLSelectAction().QualifyInContext(fine, &context, hit));
}

TEST_F(PickTest, TheApertureGrowsWithTheDistanceFromTheEye) {
  TGxDisplayListBuilder::GenItemHotPoint(list, {0.5, 0, -10}, 1);
  const OlGeLineSeg3d down({0, 0, 10}, {0, 0, -20});
  TGxDLSelectionContext parallel(nullptr, nullptr, down, down.startPoint(), 0.1);
  // From the eye it is 2 to the start of the ray and 22 to the point, so the aperture there is 0.1
  // * 22 / 2 = 1.1 and reaches the point 0.5 aside. In the parallel case it stays 0.1 and misses.
  TGxDLSelectionContext perspective(nullptr, nullptr, down, {0, 0, 12}, 0.1);  // 11 times as wide at the point
  EXPECT_FALSE(Pick(parallel));
  EXPECT_TRUE(Pick(perspective));
}

// Lines all around the ray, each also seen from the frame of a node that is scaled unevenly, and back from there.
TEST_F(PickTest, TheApertureIsAsWideBehindEveryScale) {
  OlGeMatrix3d stretched;
  stretched(0, 0) = 20, stretched(1, 1) = 0.1;
  const auto turned = [](double angle) { return OlGeMatrix3d::rotation(angle, {1, 2, 3}, {0, 1, 0}); };
  const OlGeLineSeg3d down({0, 0, 10}, {0, 0, -20});
  int hits = 0;
  for (const OlGePoint3d& eye : {down.startPoint(), OlGePoint3d(0, 0, 12)})
    for (const OlGeMatrix3d& toNode : {stretched, turned(2) * stretched * turned(1), OlGeMatrix3d::scaling(7)}) {
      // In the node's frame the round aperture becomes a long ellipse. The moved region must still
      // measure as the plain one does, and so must the one moved back.
      const TGxPickRegion plain(down, eye, 0.1), inNode = plain.TransformedBy(toNode);
      const TGxPickRegion back = inNode.TransformedBy(toNode.inverse());
      for (int i = 0; i < 200; ++i) {
        const OlGePoint3d a(0.2 * std::sin(i), 0.2 * std::cos(3 * i), std::sin(5 * i)), b(std::cos(7 * i), 0.1, -9);
        TGxPickRegion::Hit wanted, found, foundBack;
        const bool isHit = plain.HitSegment(a, b, wanted);
        hits += isHit;
        ASSERT_EQ(inNode.HitSegment(toNode * a, toNode * b, found), isHit) << i;
        ASSERT_EQ(back.HitSegment(a, b, foundBack), isHit) << i;
        if (!isHit) continue;
        // The depth is the same number in both frames, so hits below different transforms can be
        // compared. The point, however, is in the node's frame.
        EXPECT_NEAR(found.depth, wanted.depth, 1e-9);
        EXPECT_TRUE(found.point.isEqualTo(toNode * wanted.point));
        BBox box;
        box.Extend(toNode * a);
        box.Extend(toNode * b);
        // If the box were turned down, a segment that is hit would never be looked at.
        EXPECT_TRUE(inNode.MayMeet(box));
      }
    }
  // Two eyes, three transforms and 200 lines make 1200 tries. The two bounds see to it that both
  // hits and misses occur in number.
  EXPECT_GT(hits, 100);
  EXPECT_LT(hits, 1100);
}

TEST_F(PickTest, TheIndexLeadsToTheItemsAndTheSelectorHearsOfThem) {
  CRTree index;
  for (int i = 0; i < 100; ++i) {
    auto point = TGxDisplayListBuilder::GenItemHotPoint(list, {i * 1.0, 0, 0}, 1);
    point->SetId(i);
    index.Insert(point->BoundingBox(), TGxIndexKey(point));
  }
  // Sorted, so that the order in which the tree yields its items doesn't matter.
  const auto ids = [](const TGxDisplayListSelector& selector) {
    std::vector<std::uint32_t> all;
    for (const TGxSelection& hit : selector.Hits()) all.push_back(hit.GetItem()->GetId());
    std::sort(all.begin(), all.end());
    return all;
  };
  TGxDisplayListSelector bySegment, byArea;
  TGxDLSelectionContext ray(nullptr, nullptr, {{42, 0, 10}, {42, 0, -10}}, {42, 0, 10}, 1.1);
  // The selector gathers all hits, not just the nearest: 41 and 43 are 1 away and within 1.1,
  // while 40 and 44 are 2 away.
  ray.SetSelector(&bySegment);
  TGxDLSelectAction().Apply(&index, &ray);
  EXPECT_EQ(ids(bySegment), (std::vector<std::uint32_t>{41, 42, 43}));

  FrustumTraverserContext frustum;
  // One plane is enough for an area that is open on the other sides; it keeps what lies at x =
  // 96.5 or beyond.
  frustum.AddPlane({96.5, 0, 0}, {1, 0, 0});
  TGxDLSelectionContext area(nullptr, nullptr, &frustum);
  area.SetSelector(&byArea);
  TGxDLSelectAction().Apply(&index, &area);
  EXPECT_EQ(ids(byArea), (std::vector<std::uint32_t>{97, 98, 99}));
}

// An arrow of constant size: far from its centre in the model, near it on the screen.
TEST_F(PickTest, ItemsOfConstantSizeArePickedWhereTheyShow) {
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  GRxWorldCamera camera;
  camera.SetPositionTargetUpVector({0, 0, 10}, {0, 0, 0}, {0, 1, 0});
  camera.SetFieldOfView(-500, 500, -500, 500);  // a pixel a unit
  camera.SetDepthLimits(-1, -100);
  target.SetCamera(camera);
  view.GetCamera() = camera;
  TGxDisplayListBuilder::GenItemHotPoint(list, {1, 0, 0}, 1);
  list->PushAttribute(new TGxNonScalablePrimAttr(50, {0, 0, 0}, 1, 1));

  // This brings the view, and with it the camera, into the context. The other tests pass null
  // here, as their items don't depend on a camera.
  TGxSelectionContextBase selection(&view);
  // The point is 1 away from the centre and shows 50 times as far out. So the ray at x = 50 hits,
  // and the one at its place in the model, x = 1, misses.
  for (const auto& [x, isHit] : {std::pair(50.0, true), std::pair(1.0, false)}) {
    TGxDLSelectionContext context(&selection, nullptr, {{x, 0, 10}, {x, 0, -10}}, {x, 0, 10}, 3);
    const auto hit = Pick(context);
    ASSERT_EQ(hit.has_value(), isHit) << x;
    // For the miss value_or puts in the expected point, so the comparison tells something for the
    // hit alone.
    EXPECT_EQ(hit.value_or(OlGePoint3d(50, 0, 0)), OlGePoint3d(50, 0, 0));
  }
}

}  // namespace
