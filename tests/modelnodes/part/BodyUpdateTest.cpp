/*
 * Edits bodies that have been drawn or loaded and checks that no more is renewed than the edit
 * calls for, and that nothing is left out. The work is measured by a log that the modeller fills
 * as it makes triangles, and reading the count empties that log, so each count covers the time
 * since the one before. Pictures are compared as sets of triangles and lines, because a partial
 * update may draw the same shapes in another order. The later tests cover saved documents and
 * bodies that are consumed.
 */
#include "app/custom/OtherBodies.h"
#include "framework/core/Children.h"
#include "host/framework/model/ModelObjects.h"
#include "host/framework/model/NMxBodyManager.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/view/TGxToleranceList.h"
#include "tests/host/modeler/FacetedBody.h"
#include "tests/support/PartFixture.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

#include <array>
#include <numbers>
#include <optional>
#include <set>

namespace {

// The triangles and lines of a frame, in whatever order they were drawn.
using Corner = std::array<float, 3>;
using ShownTriangles = std::multiset<std::array<Corner, 3>>;

// Takes primitives apart into single shapes, with or without indices. A multiset keeps duplicates,
// so a shape drawn twice by mistake makes a difference.
ShownTriangles Shown(RecordedView& view) {
  ShownTriangles picture;
  for (const GRxPrimitive& primitive : view.Frame()) {
    const bool isFilled = primitive.kind == GRxPrimitive::Triangles;
    const std::size_t corners = isFilled ? 3 : 2, step = primitive.kind == GRxPrimitive::LineStrip ? 1 : corners;
    const std::size_t count = primitive.indices.empty() ? primitive.points.size() : primitive.indices.size();
    for (std::size_t first = 0; first + corners <= count; first += step) {
      // The third corner of a line stays at zero. Sorting the corners afterwards makes the
      // direction of a line and the starting corner of a triangle irrelevant, but also hides which
      // way a triangle faces.
      std::array<Corner, 3> shape{};
      for (std::size_t i = 0; i < corners; ++i) {
        const auto& [x, y, z] = primitive.points[primitive.indices.empty() ? first + i : primitive.indices[first + i]];
        shape[i] = {x, y, z};
      }
      std::ranges::sort(shape);
      picture.insert(shape);
    }
  }
  return picture;
}

class BodyUpdateTest : public SettingsTest {
 protected:
  BodyUpdateTest() {
    preferences.SetMinLoopDiameterFactor(1e-9);  // has the modeller note each face before it makes triangles
    // The modeller writes through this pointer into a member, so the destructor has to withdraw it
    // before the member is gone.
    mix::set_faceter_log(&m_calls);
  }
  ~BodyUpdateTest() override { mix::set_faceter_log(nullptr); }

  // Since the last question.
  std::ptrdiff_t TessellatedFaces() { return std::ranges::count(std::exchange(m_calls, {}), "simplify_face"); }
  bool WasModellerAsked() const { return !m_calls.empty(); }

 private:
  std::vector<std::string_view> m_calls;
};

// The box has 6 faces. Drilling it renews 3, the two that are pierced and the wall of the hole,
// and so does a change of the radius. Filling the hole renews only the 2 pierced ones, since the
// wall no longer exists.
TEST_F(BodyUpdateTest, OnlyTheFacesThatAHoleTouchesAreTessellated) {
  ShownPart shown;
  const auto pictureWithHole = [&](double radius) {
    shown.part.SetHole(shown.box, radius);
    return Shown(shown.view);
  };
  const ShownTriangles plain = Shown(shown.view);
  EXPECT_EQ(TessellatedFaces(), 6);
  const ShownTriangles drilled = pictureWithHole(0.3);
  EXPECT_EQ(TessellatedFaces(), 3);
  EXPECT_NE(drilled, plain);
  EXPECT_NE(pictureWithHole(0.6), drilled);
  EXPECT_EQ(TessellatedFaces(), 3);

  EXPECT_EQ(pictureWithHole(0.3), drilled);
  EXPECT_EQ(pictureWithHole(0), plain);
  EXPECT_EQ(TessellatedFaces(), 3 + 2);
  EXPECT_TRUE(shown.box.GetBodyDL()->IsConsistent());
  EXPECT_TRUE(shown.box.ActivatedEntitiesAreOK());
  Shown(shown.view);
  EXPECT_FALSE(WasModellerAsked());
}

TEST_F(BodyUpdateTest, AResizedBodyIsStillClosed) {
  const auto shaft = [](double length) {
    return MIxRevolution{.profile = {{0, 0}, {1, 0}, {1, 1}, {0.7, 1}, {0.7, 2}, {0.5, 2}, {0.5, length}, {0, length}}};
  };
  for (const double length : {2.5, 4.0, 8.0}) {
    SCOPED_TRACE(length);
    Document document;
    Part part(document);
    PMxBodyNode& body = part.Add(mix::make_revolution(document.Partition(), shaft(3)));
    RecordedView view(document);
    view.Frame();
    ASSERT_TRUE(part.Resize(body, shaft(length)));
    EXPECT_TRUE(body.IsDisplayListValid()) << "most faces are as they were";

    std::vector<FacetedFace> shown;
    for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles)) {
      FacetedFace& face = shown.emplace_back();
      face.points.assign(drawn.points.begin(), drawn.points.end());
      face.normals.assign(drawn.normals.begin(), drawn.normals.end());
      face.indices.assign(drawn.indices.begin(), drawn.indices.end());
    }
    // The profile gives a cylinder of radius 1 and one of 0.7, both 1 long, and one of 0.5 for the
    // rest. For length 4 that is pi * (1 + 0.49 + 0.5), about 6.25. The margin of 0.2 allows for
    // flat facets on round faces.
    EXPECT_NEAR(VolumeOfClosed(shown), std::numbers::pi * (1 + 0.49 + 0.25 * (length - 2)), 0.2);
  }
}

// Neither more nor fewer than the body has.
void ExpectAllEntities(PMxBodyNode& node) {
  std::vector<TGxBodyDLEntity*> entities;
  node.GetBodyDL()->GetDLEntities(0, entities);
  const MIxBODY body = node.GetModelerBody();
  EXPECT_EQ(entities.size(), mix::get_all_faces(body).size() + mix::get_all_edges(body).size());
}

TEST_F(BodyUpdateTest, EdgesFollowTheFaces) {
  ShownPart shown;
  Shown(shown.view);
  shown.part.SetHole(shown.box, 0.3);
  // No frame is drawn after the edit, so the edges have to be up to date from the edit itself.
  const MIxBODY body = shown.box.GetModelerBody();
  for (const MIxFACE& face : mix::get_all_faces(body)) {
    std::vector<MIxDualCurrency> edges;
    shown.box.GetEdgeList({face, 0}, edges);
    EXPECT_EQ(edges.size(), mix::get_all_edges(face).size());
    for (const MIxDualCurrency& edge : edges) EXPECT_TRUE(shown.box.GetBodyDL()->GetEntityItem(edge));
  }
  ExpectAllEntities(shown.box);
}

TEST_F(BodyUpdateTest, AnEditIsCompleteHoweverLittleTheNodeKnows) {
  ShownPart shown;
  shown.part.SetHole(shown.box, 0.3);
  Document document(shown.part.Save());
  PMxBodyNode& loaded = *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget();
  {
    // Lasts until the closing brace. The activation inside it fails, so the edit that follows
    // meets a loaded node that is not active.
    const PMxBodyNode::Extra noModeller(true);
    loaded.Activate();
    EXPECT_FALSE(loaded.IsActive());
  }
  Part::SetHole(loaded, 0.4);
  RecordedView view(document);
  Shown(view);
  ExpectAllEntities(loaded);

  loaded.FaceEdges().Clear();  // as in documents that lack these
  Part::SetHole(loaded, 0.5);
  Shown(view);
  ExpectAllEntities(loaded);
}

TEST_F(BodyUpdateTest, ALoadedPartIsAsFineAsTheViewWantsOnceItIsActive) {
  ShownPart shown;
  shown.part.SetHole(shown.box, 0.3);
  TGxToleranceList coarse;
  coarse.Add(0.05);
  shown.box.SetMustBeSavedTolerances(coarse);
  Document document(shown.part.Save());
  RecordedView view(document);
  view.context.SetModelTolerance(0.002);
  const auto corners = [&] {
    std::size_t count = 0;
    for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles)) count += drawn.indices.size();
    return count;
  };
  // Before activation the view gets only the coarse level that was saved, although it asks for
  // 0.002. The second activation further down must not make the frame record anything again.
  const std::size_t saved = corners();
  Part(document).Node().Activate();
  EXPECT_GT(corners(), saved);
  Part(document).Node().Activate();
  view.Frame();
  EXPECT_FALSE(view.HasRecorded());
}

TEST_F(BodyUpdateTest, AnEditOfOneBodyOfANodeLeavesTheOthersTheirEdges) {
  Document document;
  const MIxBODY plate = mix::make_box(document.Partition(), {3, 2, 1});
  const MIxBODY cube = mix::make_box(document.Partition(), {2, 2, 2}, OlGeMatrix3d::translation({5, 0, 0}));
  PMxBodyNode& both = AddSeveralBodies(document, {plate, cube});
  // GetEdgeList adds to the vector, so the edges of all faces pile up. The cube has 6 faces of 4
  // edges, 24 in all, with each of its 12 edges counted from both sides.
  const auto edgesOfCube = [&] {
    std::vector<MIxDualCurrency> edges;
    for (const MIxFACE& face : mix::get_all_faces(cube)) both.GetEdgeList(MIxDualCurrency(face, 0), edges);
    return edges.size();
  };
  RecordedView(document).Frame();
  Part::SetHole(both, 0.3);
  EXPECT_EQ(edgesOfCube(), 24u) << "told by an event";
  Part(document).Node().Invalidate(InvalidatedFaceDataMap{{both.GetNodeId(plate), mix::set_hole(plate, 0.4)}});
  EXPECT_EQ(edgesOfCube(), 24u) << "told by the part";
}

TEST_F(BodyUpdateTest, AnEditOfABallRenewsNothingElse) {
  Document document;
  const MIxBODY plate = mix::make_box(document.Partition(), {9, 2, 1});
  const MIxBODY ball = mix::make_torus(document.Partition(), 0, 1, OlGeMatrix3d::translation({4, 1, 1}));
  PMxBodyNode& both = AddSeveralBodies(document, {plate, ball});
  RecordedView view(document);
  view.Frame();
  // The plate has 6 faces and the ball has a single one, so after the edit of the ball a count of
  // 1 means that the plate was left alone.
  ASSERT_EQ(TessellatedFaces(), 7);
  const std::vector<MIxFACE> changed = mix::get_all_faces(ball);
  std::vector<MIxFACE> all = mix::get_all_faces(plate);
  all.insert(all.end(), changed.begin(), changed.end());
  both.Invalidate(all, {}, changed, {});
  view.Frame();
  EXPECT_EQ(TessellatedFaces(), 1);
}

TEST_F(BodyUpdateTest, ManyChangesRenewTheWholeBody) {
  // The share of changed faces is 3 / 7, about 0.4286, which lies between the thresholds 0.42 and
  // 0.43. The sign of a threshold does not take part in that comparison, but turns on
  // c_bColorTagChanges. Render data on the body forces a whole renewal even at 0.5.
  struct Case {
    const char* what;
    double threshold;
    bool hasRenderData;
    bool isWhole;
  };
  // A hole changes 3 of 7 faces.
  for (const Case& c : {Case{"a few", 0.43, false, false},
                        {"many", 0.42, false, true},
                        {"a few, with colours", -0.43, false, false},
                        {"many, with colours", -0.42, false, true},
                        {"data for drawing on the body", 0.5, true, true}}) {
    SCOPED_TRACE(c.what);
    ShownPart shown;
    Shown(shown.view);
    const MIxBODY body = shown.box.GetModelerBody();
    const MIxFACE side = mix::get_all_faces(body).back();
    // A colour kept in the display list alone. It survives a partial renewal with a positive
    // threshold, but is lost with a negative one and whenever the whole body is renewed.
    shown.box.GetBodyDL()
        ->GetAttributes(side, true)
        ->Push(RSe::New<TGxColorMaterialPrimAttr>(&shown.box, GRxColor(1, 0, 0, 1), 1));
    if (c.hasRenderData) mix::set_attrib(body, mix::ATTRIB_MIX_RenderData, this);
    preferences.SetIncrInvalidateThresh(c.threshold);
    TessellatedFaces();

    shown.part.SetHole(shown.box, 0.3);
    EXPECT_EQ(shown.box.IsDisplayListValid(), !c.isWhole);
    Shown(shown.view);
    EXPECT_EQ(TessellatedFaces(), c.isWhole ? 7 : 3);
    const SmartPtr<TGxPrimAttrStack> look = shown.box.GetBodyDL()->GetAttributes(side, false);
    EXPECT_EQ(look && !look->IsEmpty(), !c.isWhole && c.threshold > 0);
    if (!c.hasRenderData) {
      EXPECT_EQ(PMxBodyNode::c_bColorTagChanges, c.threshold < 0);
    }
  }
}

TEST_F(BodyUpdateTest, ABodyIsConsumedAsItsBodyManagerSays) {
  struct Reader : IFxBodyManagerUtil {
    bool IsConsumed(RSeRef<TGxSceneNode>, std::uint32_t) const override { return answer; }
    bool answer = false;
  };
  enum EManager { None, Empty, Filled };
  struct Case {
    const char* what;
    EManager manager;
    std::optional<bool> answer;  // without, there is no reader
    bool was, is, canBeShown;
  };
  // Without a manager, or with an empty one, the reader's answer is not used and the old state
  // stays. A filled manager makes the answer count, and without a reader the body is no longer
  // consumed. Showing the body is refused only where a filled manager goes with the answer true.
  for (const Case& c : {Case{"no manager", None, true, false, false, true},
                        {"an empty manager", Empty, true, false, false, true},
                        {"nobody can tell", Empty, false, true, true, true},
                        {"used up", Filled, true, false, true, false},
                        {"back again", Filled, false, true, false, true},
                        {"no reader", Filled, {}, true, false, true}}) {
    SCOPED_TRACE(c.what);
    NMxBodyManager manager;
    manager.SetEmpty(c.manager == Empty);
    Reader reader;
    reader.answer = c.answer.value_or(false);
    ShownPart shown;
    if (c.manager != None) shown.document.Database().Interfaces().Add(c_bodyManagerGuid, &manager);
    if (c.answer) RSe::StaticInterfaceSet()->Add(UTxGuidForIFxBodyManagerUtil, &reader);

    shown.box.SetConsumed(c.was);
    shown.box.Invalidate(false, PMxBodyNode::Rebuild);
    EXPECT_EQ(shown.box.IsConsumed(), c.is);
    shown.box.SetInvisible(nullptr, false);
    shown.box.SetVisible(nullptr, false);
    EXPECT_EQ(shown.box.IsVisible(), c.canBeShown);
    // The set is static and the reader lives for one case only, so the entry must not stay behind.
    RSe::StaticInterfaceSet()->Remove(UTxGuidForIFxBodyManagerUtil);
  }
}

// --- Saved and loaded ------------------------------------------------------------------------------------------------

TEST_F(BodyUpdateTest, ALoadedPartLooksTheSameWithoutTheModeller) {
  RSeBytes stored;
  ShownTriangles picture;
  double tolerance = 0;
  {
    ShownPart shown;
    shown.part.SetHole(shown.box, 0.3);
    TGxToleranceList saved;
    shown.box.GetMustBeSavedTolerances(saved);
    // The same relation as between a saved tolerance and a view elsewhere in these tests. Both
    // views get this value, so that both ask for the level that is stored.
    tolerance = 2 * saved[0] * shown.box.GetBodyDL()->GetBuilder()->GetDiagonal();
    stored = shown.part.Save();
    shown.view.context.SetModelTolerance(tolerance);
    picture = Shown(shown.view);
  }
  TessellatedFaces();

  Document document(stored);
  PMxBodyNode& loaded = *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget();
  RecordedView view(document);
  view.context.SetModelTolerance(tolerance);
  EXPECT_EQ(Shown(view), picture);
  EXPECT_FALSE(WasModellerAsked());
  EXPECT_FALSE(loaded.IsActive());

  // A change finds the body again.
  Part(document).SetHole(loaded, 0);
  EXPECT_LT(Shown(view).size(), picture.size());
  // All 6 faces, and not the 2 that a live part needs when its hole is filled: after loading, the
  // first edit has the whole body tessellated.
  EXPECT_EQ(TessellatedFaces(), 6);
}

}  // namespace
