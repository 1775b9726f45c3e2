/*
 * Tests the caps that close a sectioned body by their summed area, their direction, the state
 * flags a draw leaves and the calls that reach the draw target. CappedBody joins a shown body with
 * a render and a realization context and gets caps in two ways: drawn at once, or collected into
 * buffers by a first capping pass with a capper and a second one without. Several later tests hand
 * the capper object the cut body that an earlier draw left in the builder's source mesh map, so
 * that draw has to come first. The last test collects from several threads into one context.
 */
#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/caps/BodyDLSliceCapObject.h"
#include "bodydl/caps/CapMeshGathering.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/solid/BodyDLCutting.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxRetainedSceneNode.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Settings.h"

#include <atomic>
#include <cmath>
#include <numbers>
#include <thread>

namespace {

using Slicing = GRxSlicerCapper::ESlicing;
using Context = TGxCapperContext;
using View = TGxGraphicsContext;

class CapsTest : public SettingsTest {};

// What stays is the side a normal points to. For a box from x = 0 to 3 and the normal +x, a plane
// at x = 1 keeps the part beyond 1, one at x = 4 keeps nothing and one at x = -1 keeps the whole
// box.
GRxSlicerCapper1Q1H3Q CutBy(Slicing slicing, std::vector<OlGePlane> planes) {
  GRxSlicerCapper1Q1H3Q capper;
  capper.SetPlanes(slicing, planes);
  return capper;
}

// Of triangles that look away from what the planes leave.
template <class Points, class Indices>
double AreaOf(const Points& points, const Indices& triangles, const GRxSlicerCapper& capper) {
  double area = 0;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const OlGePoint3d a = points[triangles[i]], b = points[triangles[i + 1]], c = points[triangles[i + 2]];
    // The cross product is twice as long as the triangle's area and points to the side the
    // triangle faces by its winding.
    const OlGeVector3d normal = (b - a).crossProduct(c - a);
    area += normal.length() / 2;
    bool isOutward = normal.length() < 1e-6;  // a sliver looks anywhere
    // Facing away from one plane is enough, since a cut by two planes has caps in both. The factor
    // -0.999 allows a tilt of about 2.5 degrees and takes the plane normals to be of length one.
    for (std::int32_t k = 0; k < capper.GetPlaneCount(); ++k)
      isOutward = isOutward || normal.dotProduct(capper.GetPlane(k).normal()) < -0.999 * normal.length();
    EXPECT_TRUE(isOutward);
  }
  return area;
}

// A thread's indices count from the first point of its own coordinate buffer. Both ForEach calls
// must therefore visit the threads in the same order, because points[thread++] pairs the buffers
// by position alone.
double CollectedArea(const Context& context, const GRxSlicerCapper& capper) {
  std::vector<std::vector<GRxPoint3f>> points;
  context.TSCapperFaceCoords.ForEach([&](const std::vector<float>& buffer) {
    auto& own = points.emplace_back();
    // Three floats make a point. The loop reads i + 1 and i + 2 unchecked, so the length of a
    // buffer must be a multiple of three.
    for (std::size_t i = 0; i < buffer.size(); i += 3) own.push_back({buffer[i], buffer[i + 1], buffer[i + 2]});
  });
  double area = 0;
  std::size_t thread = 0;
  context.TSCapperFaceConns.ForEach(
      [&](const std::vector<std::uint32_t>& triangles) { area += AreaOf(points[thread++], triangles, capper); });
  return area;
}

// A body whose caps are asked for in both ways.
struct CappedBody : ShownBody {
  using ShownBody::ShownBody;

  // The order of these members matters: the realization is built on render, and context refers to
  // something the realization hands out.
  TGxRenderContext render{&view};
  TGxRealizationContext realization{&render};
  Context& context = *realization.CapperContext();

  // One draw in that section state, on behalf of the realization.
  void Draw(std::uint8_t section, GRxSlicerCapper* capper, std::uint8_t state = 0,
            std::int32_t mask = BodyDrawMask::Faces) {
    auto& attachment = static_cast<TGxGCAttachedCapper&>(*view.GetAttachment(TGxGCAttachment::Capper));
    target.calls.clear();
    // Level and state start afresh, so what a test reads afterwards stems from this draw. The
    // capper held by the context is not reset, which lets a second pass use the one from the
    // first.
    context.Level(-1);
    context.State(state);
    view.SectionState(static_cast<std::uint8_t>(View::SlicingOn | section));
    // Ties the view's capper attachment to the realization for this one draw. The closing
    // Begin(nullptr) unties it again, so later drawing in the view is not done on its behalf.
    attachment.Begin(&realization);
    list.Draw(mask, &view, view.GetPrimAttrCtx(), capper);
    attachment.Begin(nullptr);
  }

  // Caps lie before the faces that end in their plane.
  std::vector<GRxPrimitive> Drawn(bool caps) const {
    std::vector<GRxPrimitive> found;
    for (const GRxCall& call : target.calls)
      for (const GRxPrimitive& drawn : call.primitives)
        if (drawn.kind == GRxPrimitive::Triangles && (drawn.state->depthPriority == 1) == caps) found.push_back(drawn);
    return found;
  }

  // The capper is taken by value because Draw gets a pointer through which it can be changed. The
  // caller's capper stays as it was and can serve for both ways of capping.
  double DrawnArea(GRxSlicerCapper capper) {
    Draw(View::CompleteLevelsOnly, &capper);
    double area = 0;
    for (const GRxPrimitive& cap : Drawn(true)) area += AreaOf(cap.points, cap.indices, capper);
    return area;
  }

  // The buffers would add up over several calls, so they are emptied first. The second pass gets
  // no capper and closes the cut with the one that the first pass left in the context.
  double CollectedArea(GRxSlicerCapper capper) {
    context.TSCapperFaceCoords.Clear();
    context.TSCapperFaceConns.Clear();
    Draw(View::FirstCappingPass, &capper);
    Draw(View::SecondCappingPass, nullptr);
    // The leading :: is needed, as the member of the same name hides the free function here.
    return ::CollectedArea(context, capper);
  }

  // The key depends on the context's level, which Draw sets back to -1 before drawing. Ask for it,
  // or for CapBody, after the draw it is meant to describe.
  BLxSourceMeshMap::BlendKey Key() const { return {DrawnFaces(builder, context.Level()), context.Level()}; }
  QMTxBlendrixBody* CapBody() { return builder.CachedSourceMesh().FindBlendBody(Key()); }
};

// The hole has radius 2 and its axis passes through (4, 3). The plane x = 4 thus leaves 6 - 4 = 2
// of the width, at a thickness of 1.
MIxBODY MakeDrilledPlate(const RSeRef<MIxPartition>& partition) {
  const MIxBODY plate = mix::make_box(partition, {8, 6, 1});
  mix::set_hole(plate, 2);
  return plate;
}

TEST_F(CapsTest, CloseTheCutAndLeaveHolesOpen) {
  const OlGeVector3d x = OlGeVector3d::kXAxis, y = OlGeVector3d::kYAxis, z = OlGeVector3d::kZAxis;
  // The cases share these three bodies, so caps kept from the planes of an earlier case would show
  // up as a wrong area.
  CappedBody box, plate(&MakeDrilledPlate);
  CappedBody torus([](const auto& partition) { return mix::make_torus(partition, 3, 1); });
  const double disc = std::numbers::pi;

  const struct {
    const char* name;
    CappedBody& body;
    GRxSlicerCapper1Q1H3Q capper;
    // The box is 3 x 2 x 1. Askew, the plane climbs from z = 0.5 to 1 while x goes from 0 to 1.5:
    // sqrt(2.5) * 2 = sqrt(10). The quarter has 1.5 * 1 at x = 1 and 2 * 1 at y = 0.5, together
    // 3.5. Three quarters lose only the corner below both planes, which leaves 0.5 + 1. A torus
    // shows two discs of area pi, or at z = 1 a ring of (16 - 4) * pi; half of it shows half of
    // each, pi + 6 * pi.
    double area;
    // Facets only approximate round shapes, so holes and tori need more room than the box. A
    // tolerance of 0 demands that no cap area is drawn at all.
    double tolerance;
  } cases[] = {
      {"box", box, CutBy(Slicing::Half, {{{1, 0, 0}, x}}), 2, 1e-5},
      {"box, along a face", box, CutBy(Slicing::Half, {{{0, 0, 0}, x}}), 0, 1e-5},
      {"box, askew", box, CutBy(Slicing::Half, {{{0, 0, 0.5}, x * -1.0 + z * 3.0}}), std::sqrt(10), 1e-4},
      {"box, beside the plane", box, CutBy(Slicing::Half, {{{-1, 0, 0}, x}}), 0, 0},
      {"box, gone", box, CutBy(Slicing::Half, {{{4, 0, 0}, x}}), 0, 0},
      {"box, a quarter", box, CutBy(Slicing::QuarterStays, {{{1, 0, 0}, x}, {{0, 0.5, 0}, y}}), 3.5, 1e-4},
      {"box, three quarters", box, CutBy(Slicing::ThreeQuartersStay, {{{1, 0, 0}, x}, {{0, 0.5, 0}, y}}), 1.5, 1e-4},
      {"box, a slab", box, CutBy(Slicing::QuarterStays, {{{1, 0, 0}, x}, {{2, 0, 0}, -x}}), 4, 1e-5},
      {"plate through the hole", plate, CutBy(Slicing::Half, {{{4, 0, 0}, x}}), 2, 0.02},
      {"plate across the hole", plate, CutBy(Slicing::Half, {{{0, 0, 0.5}, -z}}), 48 - 4 * disc, 0.2},
      {"torus through its axis", torus, CutBy(Slicing::Half, {{{0, 0, 0}, y}}), 2 * disc, 0.1},
      {"torus across its axis", torus, CutBy(Slicing::Half, {{{0, 0, 1}, z}}), 12 * disc, 0.4},
      {"half a torus", torus, CutBy(Slicing::QuarterStays, {{{0, 0, 0}, y}, {{0, 0, 1}, z}}), 7 * disc, 0.4},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const double drawn = test.body.DrawnArea(test.capper);
    EXPECT_NEAR(drawn, test.area, test.tolerance);
    EXPECT_TRUE(test.body.context.State() & Context::CapsDone);
    // Both ways cut the same facets, so for round bodies they must agree far more closely with
    // each other than with the exact area.
    EXPECT_NEAR(test.body.CollectedArea(test.capper), drawn, 1e-5);
    EXPECT_TRUE(test.body.list.IsConsistent());
  }
}

TEST_F(CapsTest, FollowTheBody) {
  CappedBody box;
  const auto capper = CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}});
  EXPECT_NEAR(box.DrawnArea(capper), 2, 1e-5);
  // The first draw may have left a cut body for the old faces. The new box has a section of 3 x 3
  // = 9, so an area of 2 would mean that the old caps were shown again.
  box.list.ClearAll();
  for (const MIxFACE& face : mix::get_all_faces(mix::make_box(box.part.Partition(), {3, 3, 3})))
    box.list.AddFace(face, nullptr, 0, false);
  EXPECT_NEAR(box.DrawnArea(capper), 9, 1e-5);
}

// Without the modeller, finer levels are subdivided ones, whose faces do not meet exactly.
TEST_F(CapsTest, CloseSubdividedLevels) {
  preferences.SetFacetingOptions(TGxDisplayPreferences::ChecksCribbingMemory);
  machine.memoryTotal = 1000;
  CappedBody torus([](const auto& partition) { return mix::make_torus(partition, 3, 1); });
  const auto capper = CutBy(Slicing::Half, {{{0, 0.3, 0}, OlGeVector3d::kYAxis}});
  // This level is filled while the modeller's body is still at hand. After Passivate the finer
  // level asked for below has to be derived from it, so these steps cannot change places.
  const std::int32_t source = torus.builder.AddLevel({0.01, 0, 0}, true);
  torus.builder.GetLODs().At(source)->isEnhanced = true;
  torus.builder.PopulateLevelOfDetail(source);
  torus.list.Passivate(torus.part.Partition());
  ASSERT_TRUE(torus.builder.IsCribbedLevel(torus.Prepare(0.001)));
  EXPECT_NEAR(torus.DrawnArea(capper), 2 * std::numbers::pi, 0.1);
  // A gap between faces could make the body pass for an open one, whose caps go to the graphics
  // system. The flag must stay clear although the subdivided faces do not meet exactly.
  EXPECT_FALSE(torus.context.State() & Context::LeftToGraphicsSystem);
}

TEST_F(CapsTest, AreCutFromWhatIsDrawn) {
  preferences.SetMinIcosaWrapTolerance(0.05);
  // A torus with major radius 0 and minor radius 1 is a ball.
  CappedBody ball([](const auto& partition) { return mix::make_torus(partition, 0, 1); });
  const auto capper = CutBy(Slicing::Half, {{ball.list.GetBoundingBox().Center(), OlGeVector3d(1, 2, 3)}});
  ball.Prepare(0.001);
  // A finer level was prepared just before. A cap cut from that one instead of the simplified
  // level shown here would have corners off the wrap and fail the check below.
  ASSERT_TRUE(ball.builder.Levels().At(ball.Prepare(0.2))->isSimplified);
  ASSERT_GT(ball.DrawnArea(capper), 1);

  // Every corner of the cap lies on the surface of the wrap.
  const GRxPrimitive wrap = ball.Drawn(false).at(0), cap = ball.Drawn(true).at(0);
  for (const GRxPoint3f& corner : cap.points) {
    // Measures to the planes of the wrap's triangles, not to the triangles themselves. The start
    // value of 1 fails the check unless some plane comes closer.
    double distance = 1;
    for (std::size_t i = 0; i < wrap.indices.size(); i += 3) {
      const OlGePoint3d a = wrap.points[wrap.indices[i]], b = wrap.points[wrap.indices[i + 1]],
                        c = wrap.points[wrap.indices[i + 2]];
      distance = std::min(distance, std::abs(OlGePlane(a, (b - a).crossProduct(c - a)).signedDistanceTo(corner)));
    }
    EXPECT_LT(distance, 1e-5);
  }
}

TEST_F(CapsTest, AreLitAsTheirPlaneWhateverSliversTheyHave) {
  const std::vector<GRxPoint3f> points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0.5f, 0, 1e-7f}};
  std::vector<GRxVector3f> normals;
  std::vector<GRxTexCoord2> texCoords;
  // The second triangle is a sliver over corners 0 and 1 whose own normal points along y. Counted
  // as much as the first, it would tilt the normals at these corners, yet z has to be exactly 1.
  Context::CalculateVertexData(points, std::vector<std::uint32_t>{0, 1, 2, 0, 3, 1}, normals, texCoords, false);
  for (std::size_t corner = 0; corner < 3; ++corner) EXPECT_EQ(normals[corner].z, 1);
}

TEST_F(CapsTest, TakeTheTrianglesOfListsSwitchesAndIndexedMeshes) {
  Document document;
  const std::vector<GRxPoint3f> points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  const auto indexed = [&](std::vector<std::uint32_t> indices) {
    auto* mesh = RSe::New<TGxDisplayListIndexedMesh>(document.Graphics());
    mesh->SetCoordinateSet(RSe::New<TGxCoordinateSet>(mesh, points));
    mesh->SetCoordinateIndexSet(RSe::New<TGxCoordinateIndexSet>(mesh, indices));
    return mesh;
  };
  auto* list = RSe::New<TGxDisplayList>(document.Graphics());
  auto* choice = RSe::New<TGxDisplayListSwitch>(list);
  list->Add(indexed({0, 1, 2, 0, 1, 3, 2}));  // one beyond the points, one incomplete
  list->Add(choice);
  choice->Add(indexed({2, 1, 0}));
  auto* line = RSe::New<TGxDisplayListPolyLine>(list);
  line->SetPoints(points);
  choice->Add(line);

  using Indices = std::vector<std::uint32_t>;
  // The number shown picks a child of the switch. Child 0 adds 2, 1, 0 moved up by the three
  // points already gathered, hence 5, 4, 3. Child 1, the line, adds one collapsed triangle at
  // index 3. With 2, which is past the last child, or -1 the switch adds nothing. The first mesh
  // keeps just 0, 1, 2 in each case.
  for (const auto& [shown, triangles] :
       {std::pair{0, Indices{0, 1, 2, 5, 4, 3}}, {1, {0, 1, 2, 3, 3, 3}}, {2, {0, 1, 2}}, {-1, {0, 1, 2}}}) {
    MIxMeshData mesh;
    EXPECT_TRUE(GatherListMeshData(*list, shown, mesh));
    EXPECT_EQ(mesh.GetIndices(), triangles) << shown;
  }
}

TEST_F(CapsTest, TheFirstPassTellsTheCapperWhereTheBodyLies) {
  // The plane at 1 cuts the box, the one at 4 removes it and the one at -1 misses it. A body that
  // is missed gets the flag IsWhole under ReadsOnly and no flag otherwise.
  const struct {
    double plane;
    std::uint8_t state;
    std::uint32_t flags;
  } cases[] = {
      {1, 0, CapperFlags::IsCut},
      {4, 0, CapperFlags::IsCutAway},
      {4, Context::ReadsOnly, CapperFlags::IsCutAway},
      {-1, 0, 0},
      {-1, Context::ReadsOnly, CapperFlags::IsWhole},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    CappedBody box;
    // Stands for a flag the caller has set, which must survive when the pass adds its own.
    constexpr std::uint32_t c_own = 0x100;
    auto capper = CutBy(Slicing::Half, {{{test.plane, 0, 0}, OlGeVector3d::kXAxis}});
    capper.SetFlags(c_own);
    box.Draw(View::FirstCappingPass, &capper, test.state);
    EXPECT_TRUE(box.Drawn(false).empty());
    ASSERT_TRUE(box.context.SlicerCapper());
    EXPECT_EQ(box.context.SlicerCapper()->GetFlags(), c_own | test.flags);
    // For a body that is cut, the pass notes the blend key but makes no cap body yet, so the key
    // is known while CapBody still finds nothing.
    EXPECT_EQ(box.builder.CachedSourceMesh().HasBlendKey(box.Key()), test.flags == CapperFlags::IsCut);
    EXPECT_FALSE(box.CapBody());
  }
}

TEST_F(CapsTest, TheSecondPassTellsTheViewWhatItFound) {
  CappedBody box;
  box.builder.NeedAlwaysClearCachedMesh(true);
  // With edges alone there are no caps to make and the work counts as done. With faces but no
  // capper from a first pass CapsDone stays clear, and just the wish to clear the mesh is
  // reported.
  box.Draw(View::SecondCappingPass, nullptr, 0, BodyDrawMask::Edges);
  EXPECT_EQ(box.context.State(), Context::CapsDone);
  box.Draw(View::SecondCappingPass, nullptr);  // no capper was handed over
  EXPECT_EQ(box.context.State(), Context::AlwaysClearsMesh);

  // A body of another document than the view's is cut in the second context.
  BodyDLSliceCapObject::InterimMIMeshContext ofView, ofOthers;
  box.context.MeshContext(0, &ofView);
  box.context.OverrideMeshContext(&ofOthers);
  EXPECT_NEAR(box.CollectedArea(CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}})), 2, 1e-5);
  EXPECT_EQ(box.context.State(), Context::CapsDone | Context::AlwaysClearsMesh);
  // The override takes precedence over the context set for index 0: the cut mesh is entered in
  // ofOthers, and ofView stays empty.
  EXPECT_EQ(ofView.GetBlendrixContext()->GetMeshContextMap()->Size(), 0u);
  EXPECT_EQ(ofOthers.GetBlendrixContext()->GetMeshContextMap()->Size(), 1u);
}

TEST_F(CapsTest, ACapperThatIsHandedOnClosesTheCut) {
  constexpr std::uint8_t c_drawsAgain = 0x80;
  const struct {
    // Faces are drawn twice in the third row only, which has the extra section bit, a cap state
    // other than 0 and CapsDone still clear. Once CapsDone is set, the capper takes the outline
    // material of the context instead.
    std::uint8_t section, state, capState;
    std::size_t drawings;
    bool takesOutline;
  } cases[] = {
      {0, 0, 1, 1, false},
      {c_drawsAgain, 0, 0, 1, false},
      {c_drawsAgain, 0, 1, 2, false},
      {c_drawsAgain, Context::CapsDone, 1, 1, true},
  };
  const GRxMaterial red(GRxColor(1, 0, 0, 1));
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    CappedBody box;
    auto capper = CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}});
    capper.SetCapState(test.capState);
    box.context.SetOutlineMaterial(red);
    box.Draw(View::CapperTakesMatrix | test.section, &capper, test.state);
    EXPECT_TRUE(box.context.SlicerCapper());
    EXPECT_TRUE(box.Drawn(true).empty());
    EXPECT_EQ(box.Drawn(false).size(), test.drawings);
    GRxMaterial outline;
    capper.GetOutlineMaterial(nullptr, nullptr, outline);
    EXPECT_EQ(outline == red, test.takesOutline);
  }
}

TEST_F(CapsTest, KeepTheirMeshUntilItIsStale) {
  CappedBody box;
  const auto capper = CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}});
  box.DrawnArea(capper);
  QMTxBlendrixBody* body = box.CapBody();
  // Cleaning up spares a mesh that is not marked as dirty, so this first call changes nothing.
  // After the marking, the same call takes the mesh out of the body but keeps the body, and the
  // next draw fills that same object again.
  box.builder.CleanupCachedQMTSourceMesh();
  ASSERT_TRUE(body && body->GetMesh());
  EXPECT_TRUE(box.builder.DirtyCachedQVRNodeAndSourceMesh());
  box.builder.CleanupCachedQMTSourceMesh();
  EXPECT_FALSE(body->GetMesh());
  EXPECT_NEAR(box.DrawnArea(capper), 2, 1e-5);
  EXPECT_EQ(box.CapBody(), body);

  // From here on the caps are drawn as before, but the cut body is no longer in the map once the
  // draw is over.
  box.builder.NeedAlwaysClearCachedMesh(true);
  EXPECT_NEAR(box.DrawnArea(capper), 2, 1e-5);
  EXPECT_FALSE(box.CapBody());
}

TEST_F(CapsTest, DrawnAtOnceHaveOutlinesOnlyWithoutFaces) {
  CappedBody box;
  const auto capper = CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}});
  // Makes the cut body that CapBody hands to both sources below.
  box.DrawnArea(capper);
  BodyDLSliceCapObject::InterimMIMeshContext service;
  BodyDLSliceCapObject object(nullptr, box.builder.GetFaceList(), &box.view, box.view.GetPrimAttrCtx(),
                              box.builder.GetBBox(), false, false);
  using Capper = TGxBodyDLCapper;
  // The values stand for faces and outlines, alone and together. Drawn directly, faces suppress
  // the outlines, so 3 gives two triangle meshes and no lines. The deferred source collects
  // outlines for 3 as well, and leaves them out only for faces alone.
  for (const std::uint8_t caps : {1, 2, 3}) {
    object.Capper().SetCaps(caps);
    box.target.calls.clear();
    object.Capper().DrawCaps(capper, Capper::Source::Direct(box.CapBody(), &service), &box.view, object, nullptr);
    EXPECT_EQ(box.target.Find("DrawTriMesh").size(), caps & Capper::Faces ? 2u : 0u);  // both sides
    EXPECT_EQ(box.target.Find("DrawLineMesh").size(), caps == Capper::Outlines ? 1u : 0u);

    box.context.TSCapperOutlineConns.Clear();
    object.Capper().DrawCaps(capper, Capper::Source::Deferred(box.CapBody(), service.GetBlendrixContext()), &box.view,
                             object, &box.realization);
    EXPECT_EQ(box.context.TSCapperOutlineConns.Own().empty(), caps == Capper::Faces);
  }
}

TEST_F(CapsTest, AreLeftToTheGraphicsSystemOrLeftOut) {
  CappedBody box;
  const auto capper = CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}});

  box.view.EnableFeature(TGxGraphicsContext::MakesCaps, true);
  EXPECT_EQ(box.DrawnArea(capper), 0);
  EXPECT_EQ(box.context.State(), Context::LeftToGraphicsSystem | Context::CapsDone);
  const auto& [corners, normal] = box.context.GetGPUPlane(0);  // which is told where they lie
  for (const OlGePoint3d& corner : corners) EXPECT_NEAR(capper.GetPlane(0).signedDistanceTo(corner), 0, 1e-9);
  // This side of the plane's outline is as long as the body's diagonal, the longest extent a cut
  // through the body can have. The winding of the corners must also agree with the normal.
  EXPECT_NEAR(corners[0].distanceTo(corners[1]), box.builder.GetDiagonal(), 1e-9);
  EXPECT_GT((corners[1] - corners[0]).crossProduct(corners[2] - corners[0]).dotProduct(normal), 0);
  box.view.EnableFeature(TGxGraphicsContext::MakesCaps, false);

  // Caps that the style or the capper does not want count as done, and nothing is left to the
  // graphics system.
  TGxVisualStyle withoutCaps;
  withoutCaps.SetRenderingMode(TGxVisualStyle::WithoutCaps);
  box.view.SetVisualStyle(&withoutCaps);
  EXPECT_EQ(box.DrawnArea(capper), 0);
  EXPECT_EQ(box.context.State(), Context::CapsDone);
  box.view.SetVisualStyle(nullptr);

  auto uncapped = capper;
  uncapped.Reset(0);
  EXPECT_EQ(box.DrawnArea(uncapped), 0);
  EXPECT_EQ(box.context.State(), Context::CapsDone);

  // This step comes last because it spoils the closed box that the steps above need. The caps are
  // now left to the graphics system even though MakesCaps is off again.
  box.list.DeleteFace(mix::get_all_faces(box.body).front(), false);  // nothing tells inside from outside now
  EXPECT_EQ(box.DrawnArea(capper), 0);
  EXPECT_EQ(box.context.State(), Context::LeftToGraphicsSystem | Context::CapsDone);
}

TEST_F(CapsTest, ThatAreMuchSmallerThanTheReferenceAreLeftOut) {
  CappedBody box;
  const auto capper = CutBy(Slicing::QuarterStays, {{{1, 0, 0}, OlGeVector3d::kXAxis}, {{0, 1, 0}, {0, 1, 0}}});
  box.DrawnArea(capper);

  QMTxBlendrixContext cutting;
  QMTxBlendrixBody* body = box.CapBody();
  ASSERT_TRUE(body);
  ListSliceCapObject object(box.builder.GetFaceList(), &box.view, box.view.GetPrimAttrCtx(), box.builder.GetBBox());
  BBox reference;
  TGxBodyDLCapper closing;
  closing.SetReferenceBox(&reference);
  // The capper object holds a pointer to reference, so assigning the variable is enough. The box
  // is read when comparing and overwritten when recording.
  const auto count = [&](std::uint8_t state, const BBox& box1) {
    reference = box1;
    box.target.calls.clear();
    box.context.State(state);
    closing.DrawCaps(capper, {true, body, &cutting}, &box.view, object, &box.realization);
    return box.target.Find("DrawTriMesh").size();
  };
  // The caps measure 1 x 1 and 2 x 1.
  EXPECT_EQ(count(Context::ComparesReferenceBox, {}), 2u);
  // The caps have diagonals of sqrt(2), about 1.41, and sqrt(5), about 2.24. A reference of length
  // 2 drops the first, one of length 3 drops both, and the empty box above drops neither.
  EXPECT_EQ(count(Context::ComparesReferenceBox, {{0, 0, 0}, {2, 0, 0}}), 1u);
  EXPECT_EQ(count(Context::ComparesReferenceBox, {{0, 0, 0}, {3, 0, 0}}), 0u);
  EXPECT_EQ(count(Context::RecordsReferenceBox, {{0, 0, 0}, {3, 0, 0}}), 2u);
  // What is recorded is the box of the larger cap, with sqrt(4 + 1). A box around both caps would
  // measure sqrt(4 + 1 + 1).
  EXPECT_NEAR(reference.Diagonal(), std::sqrt(5), 1e-5);
}

TEST_F(CapsTest, GoToTheRetainedNodeOfTheirBody) {
  struct Retained : TGxRetainedSceneNode {
    using T = GRxDrawTarget;
    void RecordTriMesh(bool isCap, T*, T::Points, T::Indices triangles, T::Normals, T::Colors, T::TexCoords,
                       std::int32_t, std::int32_t, GRxGeometryResource*) override {
      if (isCap) indices += triangles.size();
    }
    std::size_t indices = 0;
  } retained;
  CappedBody box;
  const auto capper = CutBy(Slicing::Half, {{{1, 0, 0}, OlGeVector3d::kXAxis}});
  box.DrawnArea(capper);
  QMTxBlendrixContext cutting;
  ListSliceCapObject object(box.builder.GetFaceList(), &box.view, box.view.GetPrimAttrCtx(), box.builder.GetBBox());
  box.target.calls.clear();
  box.realization.CurrentRetainedNode(&retained);
  TGxBodyDLCapper().DrawCaps(capper, {true, box.CapBody(), &cutting}, &box.view, object, &box.realization);
  // A rectangular cap takes at least two triangles, hence six indices. The node receives them in
  // place of the draw target, which must see no mesh.
  EXPECT_GE(retained.indices, 6u);
  EXPECT_TRUE(box.target.Find("DrawTriMesh").empty());
}

TEST_F(CapsTest, CanBeCollectedByManyThreads) {
  CappedBody first;
  // Declared after first, in whose document the lists are made, so that they are destroyed before
  // it.
  std::vector<std::unique_ptr<TGxBodyDisplayList>> lists;
  for (int i = 0; i < 48; ++i) {
    auto& list = lists.emplace_back(RSe::New<TGxBodyDisplayList>(first.part.Graphics()));
    for (const MIxFACE& face : mix::get_all_faces(mix::make_torus(first.part.Partition(), 3 + i, 1 + i % 3)))
      list->AddFace(face, nullptr, 0, false);
    // The level is chosen on this one thread, so it is settled before the workers start to
    // collect.
    list->GetBuilder()->ShowLevel(TGxBodyDisplayList::ChooseCappingLevel(*list->GetBuilder(), &first.view));
  }

  const auto capper = CutBy(Slicing::QuarterStays, {{{0, 0, 0}, OlGeVector3d::kXAxis}, {{0, 0, 0}, {0, 1, 0}}});
  IFxMeshContext* service = RSe::Service<IFxMeshContext>(&first.part.Database());
  const auto collect = [&](int threads) {
    // A new realization gives each run empty buffers. The capper and the mesh context are set by
    // hand because no first pass runs here.
    TGxRealizationContext realization(&first.render);
    Context& context = *realization.CapperContext();
    context.SlicerCapper(capper);
    context.MeshContext(0, service);
    std::atomic<std::size_t> next = 0;
    std::vector<std::thread> workers;
    for (int i = 0; i < threads; ++i)
      workers.emplace_back([&] {
        // The atomic counter hands each list to exactly one worker, however the threads
        // interleave, so no caps are counted twice.
        for (std::size_t k = next++; k < lists.size(); k = next++)
          TGxBodyDisplayList::CollectCaps(&realization, *lists[k]->GetBuilder(), &first.view,
                                          first.view.GetPrimAttrCtx(), BodyDrawMask::Faces);
      });
    for (std::thread& worker : workers) worker.join();
    EXPECT_EQ(context.State(), Context::CapsDone);
    return CollectedArea(context, capper);
  };
  const double together = collect(8);
  // A quarter of a torus ends in two discs. Even the thinnest tube, of radius 1, gives pi for
  // each, so 48 bodies exceed 48 * 2 * 3 = 288.
  EXPECT_GT(together, 48 * 2 * 3);
  EXPECT_NEAR(collect(1), together, 1e-6 * together);
  // The second run could still use cut meshes from the first. Without them the third has to cut
  // the bodies anew and must reach the same area.
  for (auto& list : lists) list->GetBuilder()->ClearCachedSourceMesh();
  EXPECT_NEAR(collect(1), together, 1e-6 * together);
}

}  // namespace
