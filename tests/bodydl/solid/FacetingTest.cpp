/*
 * Turns sample bodies into triangles and lines at chosen tolerances and checks the result against
 * the modeller's own geometry, along with what happens when a face fails, the tolerance is no
 * number or time runs out. FillLevel carries the geometric tests: it adds a level, sets its flags,
 * has the builder fill it and hands back the number under which BodySurface reads the items. Other
 * tests drive a faceter by hand, where SetLevel and BeginFaceting come before the faces and
 * EndFaceting after them. The last tests need no body and feed small index and point arrays to the
 * mesh and border helpers.
 */
#include "bodydl/engine/FacetingRun.h"
#include "bodydl/solid/BodyEdgeBends.h"
#include "bodydl/solid/BodyFaceMesh.h"
#include "tests/support/BodySurface.h"
#include "tests/support/Settings.h"

#include <limits>
#include <numbers>

namespace {

using FacetingTest = SettingsTest;

// The enhanced flag is set between adding and populating, since the items are made by
// PopulateLevelOfDetail. The checks are EXPECT and not ASSERT because a fatal assertion can only
// stand in a function that returns void, so a caller gets its level number even after a failure.
std::int32_t FillLevel(ShownBody& shown, const BodyLevelSpec& spec, bool isEnhanced = false) {
  const std::int32_t level = shown.builder.AddLevel(spec);
  shown.builder.GetLODs().At(level)->isEnhanced = isEnhanced;
  shown.builder.PopulateLevelOfDetail(level);
  EXPECT_TRUE(shown.builder.GetLODs().IsComplete(level));
  EXPECT_TRUE(shown.list.IsConsistent());
  return level;
}

// Has to run before the level is filled, as the wish for texture belongs to the face entity and
// not to the items made from it.
void SetNeedTexture(const ShownBody& shown) {
  ForEachEntity(shown.builder.GetFaceList(), [](BodyEntity& face) { face.SetNeedsTexture(true); });
}

}  // namespace

TEST_F(FacetingTest, TheModellerIsCalledInItsOrder) {
  using Calls = std::vector<std::string_view>;
  using Facet = void (*)(TGxBodyDLFaceter&, const MIxFACE&, const MIxEDGE&);
  // Each row holds one way of asking, the items it must leave and the modeller calls it must
  // cause, in order. A box face counts as 5 items, itself and its 4 edges, whereas an edge alone
  // is 1 and never starts the faceter. The lambdas capture nothing, which is what lets them
  // convert to the plain function pointer.
  const struct {
    const char* what;
    Facet facet;
    std::int32_t items;
    Calls calls;
  } cases[] = {
      {"nothing",
       [](auto& faceter, auto&, auto& edge) { faceter.FacetFaces({}), faceter.FacetEdge(edge, false); },
       0,
       {}},
      {"an edge",
       [](auto& faceter, auto&, auto& edge) { faceter.FacetEdge(edge, true); },
       1,
       {"nop_bb_begin", "nop_bb_end"}},
      {"faces",
       [](auto& faceter, auto& face, auto&) {
         // A span over the one face, so the list variant is exercised with the smallest list that
         // is not empty.
         faceter.FacetFaces({&face, 1});
       },
       5,
       {"initialize_faceter", "nop_bb_begin", "make_mesh_mgr", "simplify_face", "restore_face", "nop_bb_end",
        "clean_mesh_mgr", "terminate_faceter"}},
      {"an edge, then its face",
       [](auto& faceter, auto& face, auto& edge) { faceter.FacetEdge(edge, true), faceter.FacetFace(face, false); },
       5,
       {"nop_bb_begin", "initialize_faceter", "make_mesh_mgr", "simplify_face", "facet_face", "restore_face",
        "reset_refinement", "nop_bb_end", "clean_mesh_mgr", "terminate_faceter"}},
  };
  preferences.SetMinLoopDiameterFactor(1e-9);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ShownBody box;
    const std::int32_t level = box.builder.AddLevel({});
    const MIxFACE face = mix::get_all_faces(box.body).front();
    Calls calls;
    // Recording starts only once the box and its level exist, so the log holds nothing but the
    // run. The inner block ends the run before the log is taken away; closing calls such as
    // terminate_faceter would otherwise be missing from it.
    mix::set_faceter_log(&calls);
    {
      const FacetingRun run(*box.builder.GetFaceter(), level);
      c.facet(*box.builder.GetFaceter(), face, mix::get_all_edges(face).front());
    }
    mix::set_faceter_log(nullptr);
    EXPECT_EQ(calls, c.calls);
    EXPECT_EQ(box.ItemsAt(level), c.items);
  }
}

// Faces meet each other and their edges in the very same points, whatever the level.
TEST_F(FacetingTest, BodiesAreClosed) {
  for (const SampleBody& sample : c_sampleBodies)
    for (const BodyLevelSpec& spec : {BodyLevelSpec{0.1}, {0.01}, {0.0005}, {0.02, 0.1}})
      for (const bool isEnhanced : {false, true}) {
        SCOPED_TRACE(std::string(sample.name) + ", tolerance " + std::to_string(spec.tolerance) + ", length " +
                     std::to_string(spec.maxFacetLength) + (isEnhanced ? ", enhanced" : ""));
        ShownBody shown = Show(sample);
        SetNeedTexture(shown);
        const BodySurface surface(shown, FillLevel(shown, spec, isEnhanced));
        const double volume = VolumeOfClosed(surface.faces);
        // A coarse mesh cuts visibly into a round body, so the volume is compared for the 0.0005
        // spec only, and to one percent. VolumeOfClosed still runs for every spec.
        if (sample.volume > 0 && spec.tolerance < 0.001) {
          EXPECT_NEAR(volume, sample.volume, 0.01 * sample.volume);
        }
        EXPECT_TRUE(surface.LinesLieOnFaces());
        // Tolerances are fractions of the body's diagonal: with 0.01 and a diagonal of 10 the mesh
        // may be off by 0.1, and the factor 1.01 adds a hundredth of that for rounding.
        EXPECT_LE(surface.Deviation(), spec.tolerance * shown.builder.GetDiagonal() * 1.01);

        EXPECT_EQ(surface.lines.size(), mix::get_all_edges(shown.body).size());
        // Line ends are compared for equality and not for nearness, because edges that meet in a
        // vertex must end in one and the same point.
        for (const auto& [edge, points] : surface.lines) {
          EXPECT_EQ(OlGePoint3d(points.front()), mix::get_position(mix::get_start_vertex(edge)));
          EXPECT_EQ(OlGePoint3d(points.back()), mix::get_position(mix::get_end_vertex(edge)));
        }
        for (const FacetedFace& face : surface.faces)
          for (std::size_t i = 0; i < face.points.size(); ++i) {
            // The point is taken back to the surface's parameters to get the true normal there.
            // The length of the difference of two unit normals is nearly their angle in radians,
            // so spline faces may be off by about 3 degrees and others by about 0.06.
            const OlGePoint2d uv = mix::param_surface(mix::get_surface_equation(face.face), face.points[i]);
            const double error = (face.normals[i] - mix::face_normal(face.face, uv)).length();
            ASSERT_LT(error, mix::is_SplineFace(face.face) ? 0.05 : 1e-3) << "patches lead over to each other";
          }
      }
}

// Scaled by how long the surface's own parameters are in the middle of the face.
TEST_F(FacetingTest, TexturesFitTheirFaces) {
  // The rows follow the order of c_sampleBodies, which the name check enforces. A zero means that
  // the scale in that direction is not checked, as for both directions of the plate.
  const struct {
    const char* body;
    double u, v;
  } scales[] = {{"box", 1, 1},    {"plate", 0, 0}, {"cylinder", 5, 3}, {"cone", std::sqrt(34), 2.5},
                {"sphere", 3, 3}, {"torus", 0, 1}, {"pebble", 0, 0}};
  for (std::size_t i = 0; i < std::size(c_sampleBodies); ++i) {
    SCOPED_TRACE(scales[i].body);
    ASSERT_STREQ(scales[i].body, c_sampleBodies[i].name);
    ShownBody shown = Show(c_sampleBodies[i]);
    SetNeedTexture(shown);
    const std::int32_t level = FillLevel(shown, {0.002});
    float u, v;
    // The cast to a reference throws when the item is no mesh, so a wrong item type ends the test
    // instead of giving odd scales.
    dynamic_cast<TGxDisplayListMesh&>(*shown.Entity(mix::get_all_faces(shown.body).front())->ItemAt(level))
        .GetTextureCoordinateScales(u, v);
    if (scales[i].u) {
      // The sign of u is left open here while v has to be positive; whether pictures come out
      // mirrored is settled by the triangles below.
      EXPECT_NEAR(std::abs(u), scales[i].u, 1e-4);
    }
    if (scales[i].v) {
      EXPECT_NEAR(v, scales[i].v, 1e-4);
    }

    // No picture is mirrored, and none is squeezed into a triangle across a seam.
    BodySurface(shown, level).ForEachTriangle([&](const FacetedFace& face, const std::int32_t* corners) {
      // The area in texture space keeps its sign: corners (0,0), (1,0), (0,1) give 0.5, and with
      // the last two swapped -0.5. The ratio to the area in space is therefore negative for a
      // mirrored triangle and close to zero for a squeezed one, and both fall below 0.3.
      const OlGePoint2d a = face.uvs.at(corners[0]), b = face.uvs.at(corners[1]), c = face.uvs.at(corners[2]);
      const double area = ((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
      const OlGePoint3d p = face.points[corners[0]];
      const double trueArea = (face.points[corners[1]] - p).crossProduct(face.points[corners[2]] - p).length() / 2;
      // Slivers are passed over, since dividing by an area near zero would make the ratio
      // meaningless.
      if (trueArea > 1e-6) {
        EXPECT_GT(area / trueArea, 0.3);
      }
    });
  }
}

TEST_F(FacetingTest, AFaceThatFailsStaysEmpty) {
  ShownBody plate([](const auto& partition) { return MakePlate(partition, {}); });
  // Taken before the hole is closed, so that the last entry still names the wall that the body is
  // about to lose.
  const std::vector<MIxFACE> faces = mix::get_all_faces(plate.body);
  mix::set_hole(plate.body, 0);  // the wall of the hole is gone, and nobody has told the display list
  // FillLevel also expects the level to be complete, so a face that cannot be made counts as dealt
  // with; isBogus is what tells such a level from a sound one.
  const std::int32_t level = FillLevel(plate, {0.01});
  EXPECT_TRUE(plate.builder.GetLODs().At(level)->isBogus);
  std::int32_t empty = 0;
  for (const FacetedFace& face : BodySurface(plate, level).faces) {
    EXPECT_EQ(face.points.empty(), face.face == faces.back());
    // Adds one for each face without points. The comparison above would also hold if the lost wall
    // were not listed at all, so the total has to be exactly 1.
    empty += face.points.empty();
  }
  EXPECT_EQ(empty, 1);
}

TEST_F(FacetingTest, WhatCannotBeTessellatedIsRefused) {
  ShownBody box;
  // Only the faceter learns of the builder, not the builder of it, so the calls below go straight
  // to this object.
  TGxBodyDLSolidFaceter faceter;
  faceter.SetBuilder(&box.builder);
  const MIxFACE face = mix::get_all_faces(box.body).front();
  const MIxEDGE edge = mix::get_all_edges(box.body).front();
  for (const double tolerance : {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
    // The level is added with an ordinary tolerance and the bad one written in afterwards. That
    // way the refusal under test is the faceter's own, whatever AddLevel makes of such a value.
    const std::int32_t level = box.builder.GetLODs().AddLevel({0.1});
    box.builder.GetLODs().At(level)->spec.tolerance = tolerance;
    faceter.SetLevel(level);
    faceter.BeginFaceting();
    EXPECT_FALSE(faceter.FacetFaces({}));
    EXPECT_FALSE(faceter.FacetFaces({&face, 1}));
    EXPECT_FALSE(faceter.FacetFace(face, true));
    EXPECT_FALSE(faceter.FacetEdge(edge, true));
    faceter.EndFaceting();
    EXPECT_EQ(box.ItemsAt(level), 0);
  }
}

// A document may ask for any.
TEST_F(FacetingTest, NoLevelIsFinerThanAViewCouldWantIt) {
  ShownBody rod([](const auto& partition) { return mix::make_cone(partition, 0.02, 0.02, 1); });
  // Adds and fills a further level at every call, so both sides of each comparison are tessellated
  // afresh under the preferences in force at that moment.
  const auto triangles = [&](const BodyLevelSpec& spec) {
    return rod.builder.NumberOfFacetsInLevel(FillLevel(rod, spec));
  };
  // Anything below 1e-5, zero included, ends up at 1e-5, and a facet length of 1e-9 at 0.002. The
  // comparison of 0.002 with 0.004 shows that above its limit the length does have an effect.
  EXPECT_EQ(triangles({1e-12}), triangles({1e-5}));
  EXPECT_EQ(triangles({0}), triangles({1e-5}));
  EXPECT_EQ(triangles({0.001, 1e-9}), triangles({0.001, 0.002}));
  EXPECT_GT(triangles({0.001, 0.002}), triangles({0.001, 0.004}));
  preferences.SetMaxFacetingMagnification(100);
  // With another magnification the floor lies lower, so 1e-6, which gave no more than 1e-5 would,
  // now gives more triangles.
  EXPECT_GT(triangles({1e-6}), triangles({1e-5}));
}

// Time is no fault of the level's: the next attempt may have more of it.
TEST_F(FacetingTest, WhenTimeRunsOutTheRestIsMissing) {
  ShownBody box;
  const std::int32_t level = box.builder.AddLevel({0.01});
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(2);
  TGxBodyDLFaceter& faceter = *box.builder.GetFaceter();
  faceter.SetLevel(level);
  faceter.BeginFaceting();
  {
    // The timer lives only for this block, so EndFaceting and the later filling run without it.
    const mix::zsk_timer_interrupt_enabler timer(true, 1, true, false, false);
    faceter.FacetFaces(mix::get_all_faces(box.body));
    EXPECT_TRUE(timer.IsTimeout());
  }
  faceter.EndFaceting();
  // Two of the six faces were done when time ran out, and they stay. The level is not marked
  // bogus, so populating it again brings the missing ones, up to 6 faces and 12 edges.
  EXPECT_EQ(BodySurface(box, level).faces.size(), 2);
  EXPECT_FALSE(box.builder.GetLODs().At(level)->isBogus);
  box.builder.PopulateLevelOfDetail(level);
  EXPECT_EQ(box.ItemsAt(level), 18);
}

// Lines made without the faces beside them would never follow those.
TEST_F(FacetingTest, NothingStaysOfARunThatTheModellerHasEnded) {
  // The timer ends with the call, so when the builder's run goes on there is no timer left to ask.
  // The faceter is declared before the box because the builder keeps a pointer to it and must be
  // destroyed first.
  struct Impatient : TGxBodyDLSolidFaceter {
    bool FacetFaces(std::span<const MIxFACE> faces) override {
      const mix::zsk_timer_interrupt_enabler ofModeller(true, 1, true, false, false);
      return TGxBodyDLSolidFaceter::FacetFaces(faces);
    }
  } faceter;
  ShownBody box;
  faceter.SetBuilder(&box.builder);
  box.builder.SetFaceter(&faceter);
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(2);
  // Unlike the run above that was timed from outside, this one keeps nothing, not even the faces
  // already done. Once the forced timeout is lifted with -1, Prepare fills all 18.
  EXPECT_EQ(box.ItemsAt(box.Prepare()), 0);
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
  EXPECT_EQ(box.ItemsAt(box.Prepare()), 18);
}

TEST_F(FacetingTest, SpecialHandlersTreatEveryNewItem) {
  struct Handler : TGxBodyDLSpecialHandler {
    bool ProcessFaceMesh(TGxBodyDLEntity& entity, TGxDisplayListItem* item) override {
      // The item must already hang under its entity when the handler sees it, so that a handler
      // can go from one to the other.
      EXPECT_EQ(item->GetParent().GetTarget(), &entity);
      items.push_back(item);
      return true;
    }
    std::vector<TGxDisplayListItem*> items;
  } ofLevel, ofFace, unwanted;
  ShownBody box;
  // Asking for -1 takes the next free place, which is 0 here. The masks used below count bits by
  // these places: the level's 1 selects place 0, and the face's 2 selects place 1 but not place 2,
  // which would need 4.
  ASSERT_EQ(box.builder.SetSpecialHandler(-1, &ofLevel), 0);
  box.builder.SetSpecialHandler(1, &ofFace);
  box.builder.SetSpecialHandler(2, &unwanted);
  TGxBodyDLEntity* face = box.Entity(mix::get_all_faces(box.body).front());
  face->SetSpecialHandlers(2);
  const std::int32_t level = FillLevel(box, {0.01, 0, 1});
  // One call for each of the 6 faces and 12 edges. The chosen face is treated by its own handler
  // in addition to the level's.
  EXPECT_EQ(ofLevel.items.size(), 6 + 12);
  EXPECT_EQ(ofFace.items, std::vector{face->ItemAt(level)});
  EXPECT_TRUE(unwanted.items.empty());

  // An edge that comes without a face is treated by its own handlers only.
  TGxBodyDLEntity* edge = box.Entity(mix::get_all_edges(box.body).front());
  edge->SetSpecialHandlers(2);
  box.list.InvalidateEntity(edge->GetEntity());
  box.builder.PopulateLevelOfDetail(level);
  EXPECT_EQ(ofLevel.items.size(), 6 + 12);
  EXPECT_EQ(ofFace.items.back(), edge->ItemAt(level));
}

// --- The parts -------------------------------------------------------------------------------------------------------

TEST(BodyFaceMeshTest, PolygonsBecomeFans) {
  BodyFaceMesh mesh;
  for (int corner = 0; corner < 5; ++corner) mesh.AddCorner(corner, 10 + corner);
  // From the fourth corner on the first and the previous corner are repeated, so n corners give n
  // - 2 triangles: five corners give three, all starting at point 10.
  EXPECT_EQ(mesh.connectivity, (std::vector<std::uint32_t>{10, 11, 12, 10, 12, 13, 10, 13, 14}));
}

TEST(BodyFaceMeshTest, SeamsGetPointsOfTheirOwn) {
  constexpr float c_turn = 2 * std::numbers::pi_v<float>;
  // The corner that lies more than half a turn from the other two is the one to move, to their
  // side: 0.1 goes up to about 6.38 beside 6.2 and 6.1, and 6.1 goes down to about -0.18 beside
  // 0.1 and 0.2. In the last row the angles span 3, less than half a turn, and nothing moves.
  const struct {
    float angles[3];
    int moved;  // -1: none
    float to;
  } cases[] = {
      {{0.1f, 6.2f, 6.1f}, 0, 0.1f + c_turn},
      {{6.2f, 0.1f, 6.1f}, 1, 0.1f + c_turn},
      {{0.1f, 0.2f, 6.1f}, 2, 6.1f - c_turn},
      {{1, 4, 2}, -1, 0},
  };
  for (const auto& c : cases) {
    BodyFaceMesh mesh;
    mesh.connectivity = {0, 1, 2, 0, 1, 2};
    for (const float angle : c.angles) {
      mesh.points.push_back({angle, 0, 0});
      mesh.normals.push_back({0, 0, 1});
      mesh.texCoords.push_back({angle, 7});
      // Two values go in per point, the first being its number counted from 1. Entry 6 thus
      // belongs to the added point and must equal that of the point it was copied from.
      mesh.curvatures.insert(mesh.curvatures.end(), {static_cast<std::uint32_t>(mesh.points.size()), 9});
    }
    EXPECT_EQ(mesh.MendTextureSeams(&GRxTexCoord2::u), c.moved >= 0);
    ASSERT_EQ(mesh.points.size(), c.moved >= 0 ? 4 : 3) << "both triangles share the new point";
    if (c.moved < 0) continue;
    EXPECT_EQ(mesh.connectivity[c.moved], 3);
    EXPECT_EQ(mesh.connectivity[3 + c.moved], 3);
    // The new point is a copy in all but the coordinate that was mended: place, v and curvatures
    // are the old ones.
    EXPECT_EQ(mesh.points[3], mesh.points[c.moved]);
    EXPECT_FLOAT_EQ(mesh.texCoords[3].u, c.to);
    EXPECT_EQ(mesh.texCoords[3].v, 7);
    EXPECT_EQ(mesh.curvatures[6], c.moved + 1);
  }
}

TEST(BodyFaceMeshTest, APointWithThreePlacesHasNoDirections) {
  BodyFaceMesh mesh;
  mesh.points.resize(3);
  mesh.texCoords = {{0, 0}, {0, 0}, {0, 0}};
  // Three points in one place count only if their texture places differ: all alike gives false,
  // one at (1,0) gives true. Moving the third point away leaves two that still differ, and that
  // gives false again.
  EXPECT_FALSE(mesh.CheckInternalCurvatures());
  mesh.texCoords[1] = {1, 0};
  EXPECT_TRUE(mesh.CheckInternalCurvatures());
  mesh.points[2] = {1, 0, 0};
  EXPECT_FALSE(mesh.CheckInternalCurvatures());
}

TEST(BodyFaceBorderTest, TrianglesKnowWhichOfTheirSidesAreEdges) {
  // Eleven triangles round point 0. An edge runs along the last one, against it.
  std::vector<std::uint32_t> fan;
  for (std::uint32_t i = 1; i <= 11; ++i) fan.insert(fan.end(), {i, i + 1, 0});
  const GRxVector3f atStart(1, 0, 0), atEnd(0, 0, -1);
  BodyFaceBorder border;
  // The edge visits 0, 12, 11 while the last triangle is {11, 12, 0}, so both of its segments are
  // met backwards and their normals have to be swapped.
  border.AddEdge(std::vector<std::uint32_t>{0, 12, 11}, std::vector<GRxVector3f>{{0, 1, 0}, atStart, atEnd});
  TGxDisplayListEnhancedMesh mesh;
  border.Mark(fan, mesh);
  // Sides are numbered through all triangles, the first in the highest bit. The last triangle has
  // sides 30, 31 and 32: the first two are edges and fill the end of word 0, and the third, from 0
  // to 11, opens word 1 and stays clear.
  EXPECT_EQ(mesh.GetEdgeFlags(), (std::vector<std::uint32_t>{0x80000000u >> 30 | 0x80000000u >> 31, 0}));
  const auto pack = TGxDisplayListEnhancedMesh::PackNormal;
  // Two normals per marked side, in the triangle's direction: side 30 from 11 to 12 has atEnd,
  // atStart, and side 31 from 12 to 0 has atStart and the normal at 0.
  EXPECT_EQ(mesh.GetEdgeNormals(), (std::vector{pack(atEnd), pack(atStart), pack(atStart), pack({0, 1, 0})}));
}
