/*
 * Drives render targets in memory and checks what a recording target has noted: the calls with
 * their arguments as text, the primitives, and the state in force. One helper issues a long fixed
 * sequence of operations, so that two logs can be compared entry by entry and a Push and Pop can
 * be tried around heavy use. The other tests take one rule at a time: restoring state, matching
 * contexts, numbering and sharing lists, moving slicing planes with a list, and mapping points
 * between world and device.
 */
#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxChangeData.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "tests/support/Colors.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>

namespace {

// A context with a fixed name and kind. For DeferredItems, GetInterface hands out the address of
// the id vector dressed up as an IUnknown; it is no COM object, so a reader has to cast it back to
// the vector and may use it only while this context lives. For other kinds it gives null.
class NamedContext : public GRxLogicalContext {
 public:
  NamedContext(WString name, std::int32_t kind, std::vector<std::uint32_t> ids = {})
      : m_name(std::move(name)), m_kind(kind), m_ids(std::move(ids)) {}
  WString GetName() override { return m_name; }
  std::int32_t GetKind() override { return m_kind; }
  IUnknown* GetInterface() override { return m_kind == DeferredItems ? reinterpret_cast<IUnknown*>(&m_ids) : nullptr; }

 private:
  WString m_name;
  std::int32_t m_kind;
  std::vector<std::uint32_t> m_ids;
};

// Every operation once, with arguments that differ from each other.
void CallEverything(GRxDrawTarget& target) {
  // The segment below uses indices 2 and 3, so this array needs its fourth point; the triangle
  // needs only the first three.
  const GRxPoint3f points[] = {{1, 2, 3}, {4, 5, 6}, {7, 8, 10}, {1, 1, 1}};
  const OlGePoint3d doubles[] = {{1, 2, 3}, {4, 5, 6}, {7, 8, 10}};
  const std::uint32_t triangle[] = {0, 1, 2}, segment[] = {2, 3};
  const OlGePlane plane({1, 0, 0}, {0, 1, 0});
  const GRxWorldCamera camera(4, 3);
  GRxLight light;
  light.direction = {0, 1, 0};
  GRxChangeData changes;
  NamedContext context(u"view", GRxLogicalContext::RasterView);
  const OlGeLineSeg3d line({0, 0, 0}, {1, 0, 0});

  // Matched by the Pop at the end, so the settings made in between don't outlast this helper.
  target.Push(0x80000002, 0x2);
  target.SetCamera(camera);
  target.SetModelingMatrix(OlGeMatrix3d::translation({1, 2, 3}));
  target.SetViewport(CRect(1, 2, 301, 402));
  target.SetLineStyle(GRxLineStyle(3, 2.5f));
  target.SetColor(c_red);
  target.SetMaterial(GRxMaterial(GRxColor(0, 1, 0, 0.5f)));
  target.SetFaceCulling(1);
  target.EnableDepthTest(false);
  target.EnableDepthModify(false);
  target.SetDepthFunction(4);
  target.SetDepthPriority(7);
  target.SetDepthRange(0.1, 0.2);
  target.SetMarkerStyle(nullptr);
  target.SetDrawTo(0);
  target.EnableTexture(true, nullptr, false);
  target.EnableTexture(-1, true, nullptr);
  target.SetTextureMatrix(OlGeMatrix3d::scaling(2));
  target.SetTextureCoordinateSet(-2);
  target.EnableTransparency(true);
  target.SetBlendedTransparency(6, 7);
  target.EnableClipping(true);
  target.SetClipRegion(CRect(5, 6, 70, 80));
  target.EnableLighting(false);
  target.AddLight(light);
  target.AddSlicingPlanes({&plane, 1}, true);
  target.ApplyLogicalContext(&context);
  target.UnApplyLogicalContext(&context);
  // The id the target returns is used for drawing and then deleting, so the sequence leaves none
  // of its own lists behind.
  const std::int32_t list = target.BeginList();
  target.DrawIndexedMesh(points, triangle);
  target.EndList();
  target.DrawList(list);
  target.DeleteList(list);
  target.ApplyRealizationList(changes);
  target.DrawTriMesh(points, triangle);
  target.DrawLineSet(points, segment);
  target.DrawLineMesh(points, segment);
  target.DrawLineStrip(points);
  target.DrawLine(doubles[0], doubles[1]);
  target.DrawTriFan(points);
  target.DrawTriangles(doubles);
  target.DrawCurve(&line);
  target.DrawCurve(GRxCurve(&line));
  target.DrawMarker2D(doubles[0], 5, 2);
  target.DrawMarker3D(doubles[1], 6, 3);
  target.DrawPoints(points);
  target.DrawText(doubles[0], {1, 0, 0}, {0, 1, 0}, u"text", GRxTextStyle());
  target.DrawRawPointCloudBuffer(points, 3, true);
  target.Clear(GRxBuffer::ColorAndDepth);
  // The result of Save goes straight into Restore, as that of BeginOffScreen does into
  // EndOffScreen below, so a wrapper must also pass return values back, not just arguments on.
  target.Restore(target.Save(4, CRect(1, 1, 2, 2)), 4);
  target.BeginTile(1);
  target.EndTile(2);
  target.EndOffScreen(target.BeginOffScreen(BBox({0, 0, 0}, {1, 1, 1}), CRect(0, 0, 3, 4), c_red, 1));
  target.PushbackRenderCameraState({}, 2, {}, camera, true, {}, {}, {}, 1, 2, 3);
  target.PopRenderCameraState();
  target.Pop();
}

TEST(GRxDrawTargetSurrogate, PassesEveryOperationOnAsItCame) {
  GRxRecordingTarget direct, wrapped;
  GRxDrawTargetSurrogate inner, outer;
  // Calls enter at outer, go through inner and end in wrapped, so an operation that either
  // surrogate drops or alters shows up as a difference from direct.
  GRxDrawTargetStack stack(&wrapped);
  stack.Push(&inner);
  stack.Push(&outer);
  ASSERT_EQ(stack.Top(), &outer);
  CallEverything(direct);
  CallEverything(*stack.Top());

  // Without a lower bound, two empty logs would pass as equal. The sizes are asserted, not just
  // expected, because the loop indexes both logs with the same i.
  ASSERT_GT(direct.calls.size(), 50u);
  ASSERT_EQ(wrapped.calls.size(), direct.calls.size());
  for (std::size_t i = 0; i < direct.calls.size(); ++i) {
    EXPECT_EQ(wrapped.calls[i].operation, direct.calls[i].operation);
    EXPECT_EQ(wrapped.calls[i].arguments, direct.calls[i].arguments) << direct.calls[i].operation;
    EXPECT_EQ(wrapped.calls[i].primitives.size(), direct.calls[i].primitives.size()) << direct.calls[i].operation;
  }

  stack.Pop();
  EXPECT_EQ(stack.Top(), &inner);
  stack.Pop();
  // The third Pop for two pushes: the target at the bottom stays.
  stack.Pop();
  EXPECT_EQ(stack.Top(), &wrapped);
}

TEST(GRxStateTarget, PopRestoresEverythingWhateverTheMask) {
  GRxRecordingTarget target;
  // A value set before the Push, so that going back to 3 tells restoring apart from resetting to
  // defaults.
  target.SetDepthPriority(3);
  NamedContext context(u"view", GRxLogicalContext::RasterView);
  target.Push(0x1);
  CallEverything(target);
  // The helper has undone its own settings by now, so these are the changes that the Pop below has
  // to take back, although the mask was just 0x1.
  target.SetColor(c_red);
  target.SetDepthPriority(9);
  target.SetViewport(CRect(0, 0, 1, 1));
  target.ApplyLogicalContext(&context);
  target.Pop();
  EXPECT_EQ(target.GetColor(), GRxColor(0, 0, 0, 1));
  EXPECT_EQ(target.calls.back().state->depthPriority, 3);
  EXPECT_EQ(target.GetViewport(), CRect(0, 0, 1000, 1000));
  EXPECT_TRUE(target.Contexts().empty());

  // One Pop too many is noted as unbalanced, while the depth stays at 0 and the state is left as
  // it was.
  target.Pop();
  EXPECT_EQ(target.calls.back().arguments, "unbalanced");
  EXPECT_EQ(target.calls.back().pushDepth, 0);
  EXPECT_EQ(target.calls.back().state->depthPriority, 3);
}

TEST(GRxStateTarget, ContextsAreMatchedByNameAndKind) {
  GRxRecordingTarget target;
  for (const char16_t* name : {u"a", u"b", u"a"}) {
    // Destroyed at the end of each turn, so the target has to keep the name and kind themselves
    // and not a pointer to the context.
    NamedContext gone(name, GRxLogicalContext::PreciseView);
    target.ApplyLogicalContext(&gone);
  }
  NamedContext other(u"a", GRxLogicalContext::RasterView), same(u"a", GRxLogicalContext::PreciseView);
  // Same name but another kind, so nothing is removed.
  target.UnApplyLogicalContext(&other);
  EXPECT_EQ(target.Contexts().size(), 3u);
  target.UnApplyLogicalContext(&same);  // the latest
  ASSERT_EQ(target.Contexts().size(), 2u);
  EXPECT_EQ(target.Contexts()[1].name, u"b");

  // Codes are noted but never kept; new deferred items replace the old ones.
  target.ApplyLogicalContext(GRxOpensContent);
  EXPECT_EQ(target.calls.back().arguments, "83");
  NamedContext first(u"", GRxLogicalContext::DeferredItems, {1, 2}), second(u"", GRxLogicalContext::DeferredItems, {3});
  target.ApplyLogicalContext(&first);
  target.ApplyLogicalContext(&second);
  // Two contexts left from above plus one set of deferred items. Had the code been kept, or the
  // first set as well, there would be more than three.
  ASSERT_EQ(target.Contexts().size(), 3u);
  EXPECT_EQ(target.Contexts()[2].ids, std::vector<std::uint32_t>{3});
}

TEST(GRxStateTarget, ListsShareTheArraysOfAResourceAndCopyOthers) {
  GRxRecordingTarget target;
  auto mesh = std::make_shared<std::vector<GRxPoint3f>>(3);
  GRxGeometryResource resource(mesh);
  std::vector<GRxPoint3f> loose(3, GRxPoint3f(1, 2, 3));
  const std::uint32_t triangle[] = {0, 1, 2};
  std::int32_t id, inner;
  {
    const GRxOpenList list(&target);
    id = list.Id();
    target.DrawIndexedMesh(*mesh, triangle, {}, {}, {}, 0, -1, &resource);
    {
      const GRxOpenList nested(&target);
      inner = nested.Id();
      target.DrawIndexedMesh(loose, triangle);
    }
    target.DrawLineStrip(GRxDrawTarget::Points(loose));
  }
  // Overwrites the array after recording: a list that had only borrowed it would no longer show
  // (1, 2, 3) below.
  loose.assign(3, {});
  // The mesh and the line strip; what was drawn while the nested list was open went to that one
  // alone.
  ASSERT_EQ(target.FindList(id)->size(), 2u);
  ASSERT_EQ(target.FindList(inner)->size(), 1u);
  // The same address, not just equal points, proves that the array is shared.
  EXPECT_EQ(target.FindList(id)->front().points.data(), mesh->data());
  EXPECT_EQ(target.FindList(inner)->front().points[2], GRxPoint3f(1, 2, 3));

  target.DrawList(id);
  EXPECT_EQ(target.calls.back().primitives.size(), 2u);
}

// After days of turning a large assembly.
TEST(GRxStateTarget, AfterTheHighestIdListsGetThoseThatAreFree) {
  // The using declaration makes the counter public here, so the test can set it near its end
  // without recording two billion lists.
  struct : GRxRecordingTarget {
    using GRxStateTarget::m_lastList;
  } target;
  // The temporary opens and closes a list within one expression; the list itself remains, so its
  // id stays taken.
  const auto record = [&] { return GRxOpenList(&target).Id(); };
  constexpr std::int32_t highest = std::numeric_limits<std::int32_t>::max();
  EXPECT_EQ(record(), 1);
  target.m_lastList = highest - 1;
  EXPECT_EQ(record(), highest);
  // Counting on from the highest id would overflow. The search finds 1 still in use by the first
  // list, so 2 is the next one free.
  EXPECT_EQ(record(), 2);
}

// What one list has recorded serves many places: its planes go with it, and those around it stay.
TEST(GRxStateTarget, PlanesOfAListMoveWithItAndJoinThoseAroundIt) {
  GRxRecordingTarget target;
  const auto cutAt = [&](double x) { target.AddSlicingPlanes(std::array{OlGePlane({x, 0, 0}, {1, 0, 0})}); };
  std::int32_t outer;
  {
    const GRxPushedState state(&target);
    cutAt(7);  // of whatever is drawn meanwhile
    const GRxOpenList list(&target);
    outer = list.Id();
    cutAt(2);
    std::int32_t inner;
    {
      // Declared before the list, so it is destroyed after it: the list closes first, then the Pop
      // takes the plane at 1 away from what outer draws next.
      const GRxPushedState stateOfInner(&target);
      const GRxOpenList nested(&target);
      inner = nested.Id();
      cutAt(1);
      target.DrawLine({}, {1, 0, 0});
    }
    // Moves the inner plane from 1 to 11, so outer holds a line cut at 2 and 11, then one cut at 2
    // only.
    target.DrawMovedList(inner, OlGeMatrix3d::translation({10, 0, 0}));
    target.DrawLine({}, {1, 0, 0});
  }
  cutAt(5000);
  // At 100 the cuts are 5000, 102, 111 and 5000, 102. The plane at 5000 belongs to the
  // surroundings and doesn't move, and the one at 7 was never part of the list. The second turn,
  // at 200, would go wrong if the first had changed the recorded planes.
  for (const double x : {100.0, 200.0}) {
    target.DrawMovedList(outer, OlGeMatrix3d::translation({x, 0, 0}));
    std::vector<std::vector<double>> cuts;
    for (const GRxPrimitive& line : target.calls.back().primitives) {
      cuts.emplace_back();
      for (const GRxDrawView::Slice& slice : line.view->slices) cuts.back().push_back(slice.planes[0].origin().x);
    }
    EXPECT_EQ(cuts, (std::vector<std::vector<double>>{{5000, x + 2, x + 11}, {5000, x + 2}}));
  }
}

// Sizes of views are computed from these: what goes there and back must be the same to far less than a pixel.
TEST(GRxStateTarget, MapsBetweenWorldAndDevice) {
  GRxDisplay display(CRect(0, 0, 800, 600));
  GRxRecordingTarget target(&display);
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    GRxWorldCamera camera;
    camera.SetProjectionType(projection);
    camera.SetPositionTargetUpVector({300, -400, 300}, {0, 0, 0}, OlGeVector3d::kZAxis);
    // The box is centred on the camera's target, and the ratio is that of the display, so the
    // points tried below lie within the view and their depths strictly between 0 and 1.
    camera.Fit(BBox({-100, -100, -50}, {100, 100, 50}), 800.0 / 600);
    target.SetCamera(camera);
    for (const OlGePoint3d& world : {OlGePoint3d(0, 0, 0), OlGePoint3d(90, -80, 40), OlGePoint3d(-99, 5, -50)}) {
      double depth;
      const OlGePoint2d device = target.WorldToDevice(world, depth);
      EXPECT_GT(depth, 0);
      EXPECT_LT(depth, 1);
      EXPECT_LT(target.DeviceToWorld(device, depth).distanceTo(world), 1e-8);
      // Stays set for the following points and for the middle below, which must still land at
      // (400, 300): mapping from world ignores this matrix, and only DeviceToModel takes it off,
      // giving (-1, -2, -3) for the origin.
      target.SetModelingMatrix(OlGeMatrix3d::translation({1, 2, 3}));
      EXPECT_LT(target.DeviceToModel({device.x, device.y, depth}).distanceTo(world - OlGeVector3d(1, 2, 3)), 1e-8);
    }
    const OlGePoint2d middle = target.WorldToDevice({0, 0, 0});
    EXPECT_NEAR(middle.x, 400, 1e-6);
    EXPECT_NEAR(middle.y, 300, 1e-6);

    // A length across the view at the target.
    const double distance = camera.GetDistance();
    // (8, 6, 0) is 10 long and at right angles to the line of sight, as 300 * 8 - 400 * 6 = 0, and
    // to the up vector. It therefore lies at the target's distance and shifts the point along x
    // alone.
    const OlGePoint2d aside = target.WorldToDevice({8, 6, 0});
    EXPECT_NEAR(target.WorldToDevice(10.0, distance), aside.x - middle.x, 1e-6);
  }
}

}  // namespace
