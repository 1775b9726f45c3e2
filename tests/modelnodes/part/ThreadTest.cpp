/*
 * Puts threads on the faces of shafts and holes and checks the textured passes that show them: how
 * they wind, where they end, when they are left out and whether they outlast a saved document.
 * ThreadedPart makes the body and remembers its node and face, so a shaft or hole must be added
 * before threads are set. Setting them repopulates the node's display list, from whose entity for
 * the face the passes are then read.
 */
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/core/Children.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "tests/modelnodes/body/BodyRequest.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr double c_turn = 2 * std::numbers::pi;

// The plane count is zero, so no plane bounds the thread.
NMxThreadData Thread(double pitch, bool rightHanded = true) { return {pitch, 0, {}, {}, {}, {}, true, rightHanded}; }
// The normals of the two planes point at each other, so the thread lies on the side that both
// face: between 2 and 4 for ThreadBetween(2, 4).
NMxThreadData ThreadBetween(double low, double high) {
  return {0.5, 2, {0, 0, low}, {0, 0, 1}, {0, 0, high}, {0, 0, -1}, true, true};
}

// A body with a thread on one of its faces.
struct ThreadedPart {
  Document document;
  Part part{document};
  PMxBodyNode* node = nullptr;
  MIxFACE face;

  void AddShaft(double bottom, double top, double height) {
    node = &part.Add(mix::make_cone(document.Partition(), bottom, top, height));
    face = mix::get_all_faces(node->GetModelerBody()).front();
  }
  void AddHole(double radius, double height) {  // around the origin
    // The box is shifted by half its width, so that the hole's axis is the z axis, as the angles
    // measured around it require.
    node = &part.Add(mix::make_box(document.Partition(), {6, 6, height}, OlGeMatrix3d::translation({-3, -3, 0})));
    part.SetHole(*node, radius);
    // The tests count on this order of faces: the hole's wall is the last, and the first is flat.
    face = mix::get_all_faces(node->GetModelerBody()).back();
  }
  void SetThreads(std::vector<NMxThreadData> threads) {
    NMxThreadUtil::SetThreads(face, std::move(threads));
    // Threads set on the face show in the display list only once it is populated again. Tests that
    // set threads repeatedly on one face rely on this.
    node->Invalidate(false, TGxSceneNode::Rebuild);
    node->PopulateWhenNeeded();
  }

  TGxBodyDLEntity& Entity() const { return *node->GetBodyDL()->GetEntityItem({face, MIxDualCurrency::c_anyType}); }
  // Null if the face's entity has no such attribute; tests for threads that are left out accept
  // that as well as an empty first pass.
  SmartPtr<TGxMultiPassPrimAttr> Passes() const {
    return RSe::Cast<TGxMultiPassPrimAttr>(Entity().FindAttribute(TGxPrimitiveAttrType::MultiPass).get());
  }
};

// Where the picture shows the same, there is one line of the thread: it must climb by the pitch in each turn.
TEST(Thread, WindsAroundItsFace) {
  struct Case {
    const char* name;
    bool isHole;
    double bottom, top;
    bool rightHanded;
  };
  constexpr double height = 3, pitch = 0.7;
  for (const Case& c : {Case{"shaft", false, 1, 1, true},
                        {"left-handed shaft", false, 1, 1, false},
                        {"hole", true, 1.5, 1.5, true},
                        {"left-handed hole", true, 1.5, 1.5, false},
                        {"tapered", false, 1, 0.8, true},
                        {"strongly conical", false, 3, 0.5, false}}) {
    SCOPED_TRACE(c.name);
    ThreadedPart shown;
    if (c.isHole) shown.AddHole(c.bottom, height);
    else shown.AddShaft(c.bottom, c.top, height);
    shown.SetThreads({Thread(pitch, c.rightHanded)});
    // The frame must come first, because the level shown decides which mesh is read below.
    RecordedView(shown.document).Frame();

    const TGxBodyDLEntity& entity = shown.Entity();
    const auto* mesh =
        dynamic_cast<TGxDisplayListMesh*>(entity.ItemAt(shown.node->GetBodyDL()->GetBuilder()->GetShownLevel()));
    ASSERT_TRUE(mesh && mesh->GetTextureCoordinates() && shown.Passes());
    const auto texture = shown.Passes()->At(0)->Find(TGxPrimitiveAttrType::Texture);
    const OlGeMatrix3d& toPicture = static_cast<TGxTexturePrimAttr&>(*texture).GetTransform();

    // Length along the face for each unit of height: 1 for a cylinder, and about 1.30 for the
    // strong cone, as hypot(2.5, 3) / 3.
    const double slant = std::hypot(c.top - c.bottom, height) / height;  // the pitch counts along the face
    const auto lineAt = [&](std::size_t i) {
      const OlGePoint3d point = mesh->GetPoints()[i];
      const GRxTexCoord2 place = (*mesh->GetTextureCoordinates())[i];
      const double climb = point.z * slant / pitch * (c.rightHanded ? 1 : -1);
      // Texture place plus turns climbed less the turn of the point's angle, which is the same
      // along a right thread. On a right-handed cylinder, half a pitch up and half a turn round
      // add 0.5 and take away 0.5.
      return (toPicture * OlGePoint3d(place.u, place.v, 0)).x + climb - std::atan2(point.y, point.x) / c_turn;
    };
    ASSERT_GT(mesh->GetPoints().size(), 10u);
    // Whole turns do not count, because the picture repeats; this also removes the jump of atan2
    // from half a turn to minus half a turn.
    for (std::size_t i = 1; i < mesh->GetPoints().size(); ++i)
      EXPECT_NEAR(std::remainder(lineAt(i) - lineAt(0), 1), 0, 1e-4);
  }
}

// Each of two on one shaft.
TEST(Thread, ShowsBetweenItsPlanesOnly) {
  ThreadedPart shown;
  shown.AddShaft(1, 1, 6);
  shown.SetThreads({ThreadBetween(2, 4), ThreadBetween(5, 6)});

  GRxDisplay display({0, 0, 400, 400});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(shown.document.SceneRoot(), &view);
  // The camera looks along y from the negative side, so the shaft's line at x = 0, y = -1, which
  // is sampled below, is the one nearest to it.
  view.GetCamera().SetPositionTargetUpVector({0, -50, 3}, {0, 0, 3}, {0, 0, 1});
  view.GetCamera().Fit(walk.Bounds(), 1);
  // Without lighting, differences in green come from the thread's picture and not from shading.
  target.EnableLighting(false);
  target.Clear(GRxBuffer::ColorAndDepth);
  walk.Frame();
  // WorldToDevice is used after the frame, so the target gets the camera and an identity matrix
  // for points in world coordinates.
  target.SetCamera(view.GetCamera());
  target.SetModelingMatrix({});

  // Of the light within one pitch.
  const auto contrast = [&](double from) {
    float least = 1, most = 0;
    // About 25 samples cover 0.5, the pitch of both threads, so a window inside a thread meets its
    // lightest and darkest parts.
    for (double z = from; z < from + 0.5; z += 0.02) {
      const OlGePoint2d pixel = target.WorldToDevice(OlGePoint3d(0, -1, z));
      const float green = target.GetPixel(static_cast<std::int32_t>(pixel.x), static_cast<std::int32_t>(pixel.y)).green;
      least = std::min(least, green), most = std::max(most, green);
    }
    return most - least;
  };
  // Each window of 0.5 stays clear of the threads: the one from 1.45 ends before 2, and the one
  // from 4.45 before 5.
  for (const double z : {0.5, 1.45, 4.05, 4.45}) EXPECT_LT(contrast(z), 0.01) << z;
  for (const double z : {2.03, 2.7, 3.45, 5.03, 5.45}) EXPECT_GT(contrast(z), 0.3) << z;
}

// Its picture is soft: drawn twice it would be darker.
TEST(Thread, IsDrawnOnceThoughItsFaceIsProcessedAgain) {
  ThreadedPart shown;
  shown.AddShaft(1, 1, 6);
  shown.SetThreads({Thread(0), ThreadBetween(2, 4), ThreadBetween(5, 6)});
  PMxBodyNode::ProcessThreadData(shown.face, *shown.node->GetBodyDL());
  // The thread without pitch gives no pass and the other two give one each; if the second run
  // added its own there would be four.
  EXPECT_EQ(shown.Passes()->Size(), 2);
}

TEST(Thread, IsLeftOutWhenItCannotBeDrawn) {
  NMxThreadData invalid = Thread(1), flat = Thread(1), elsewhere = Thread(1);
  invalid.valid = false;
  // Its one plane keeps a zero normal, so it has no side to keep.
  flat.planeCount = 1;
  // The plane lies at 9 and faces up, but the shaft ends at 3, so nothing of the face is left.
  elsewhere.planeCount = 1, elsewhere.startPoint = {0, 0, 9}, elsewhere.startNormal = {0, 0, 1};
  ThreadedPart shown;
  shown.AddShaft(1, 1, 3);
  for (const NMxThreadData& thread :
       {Thread(0), Thread(1e101), Thread(std::numeric_limits<double>::quiet_NaN()), invalid, flat, elsewhere}) {
    shown.SetThreads({thread});
    const auto passes = shown.Passes();
    EXPECT_TRUE(!passes || passes->At(0)->IsEmpty()) << thread.pitch;
  }
  // A thread that is left out must not take the good one after it along.
  shown.SetThreads({invalid, Thread(1)});
  EXPECT_TRUE(shown.Passes());
}

TEST(Thread, NeedsAFaceWithARadius) {
  ThreadedPart shown;
  shown.AddHole(1, 3);
  // Replaces the hole's wall by a flat face of the same body, before the threads are set.
  shown.face = mix::get_all_faces(shown.node->GetModelerBody()).front();
  ASSERT_TRUE(mix::is_PlanarFace(shown.face));
  shown.SetThreads({Thread(1)});
  EXPECT_TRUE(!shown.Passes() || shown.Passes()->At(0)->IsEmpty());
}

TEST(Thread, GoesWithItsFaceAndStaysWithItWhenTheDocumentIsLoaded) {
  ThreadedPart threaded;
  threaded.AddHole(1, 3);
  threaded.SetThreads({Thread(0.5)});
  const auto pitchIn = [](PMxBodyNode& box) {
    NMxThreadData thread;
    NMxThreadUtil::GetThreadData(0, mix::get_all_faces(box.GetModelerBody()).back(), &thread);
    // Zero is what the tests expect for a face without a thread.
    return thread.pitch;
  };
  Document document(threaded.part.Save());
  PMxBodyNode& loaded = *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget();
  // A new radius changes the hole but keeps its face, and so the thread.
  Part::SetHole(loaded, 1.2);
  EXPECT_EQ(pitchIn(loaded), 0.5);
  loaded.PopulateWhenNeeded();
  EXPECT_TRUE(loaded.GetBodyDL()
                  ->GetEntityItem({mix::get_all_faces(loaded.GetModelerBody()).back(), MIxDualCurrency::c_anyType})
                  ->FindAttribute(TGxPrimitiveAttrType::MultiPass));
  // Radius 0 removes the hole together with its face. The hole made next has a new face, which
  // knows of no thread.
  Part::SetHole(loaded, 0);
  Part::SetHole(loaded, 1);
  EXPECT_EQ(pitchIn(loaded), 0);
}

TEST(Thread, IsDrawnOnceOnDemand) {
  ThreadedPart shown;
  shown.AddShaft(1, 1, 3);
  RecordedView view(shown.document);
  view.Frame();
  const MIxDualCurrency face = shown.Entity().GetEntity();
  const auto draw = [&](const NMxThreadData* thread) {
    view.target.calls.clear();
    return shown.node->DrawThreadedFace(face, thread, &view.context, view.context.GetPrimAttrCtx());
  };
  // Without a thread the answer is false and the target gets no call.
  EXPECT_FALSE(draw(nullptr));
  EXPECT_TRUE(view.target.calls.empty());

  const NMxThreadData thread = Thread(0.5);
  EXPECT_TRUE(draw(&thread));
  std::vector<GRxPrimitive> drawn = Drawn(view.target);
  ASSERT_EQ(drawn.size(), 1u) << "the smooth face is there already";
  EXPECT_TRUE(drawn[0].state->texture);
  EXPECT_EQ(drawn[0].texCoords.size(), drawn[0].points.size());
  // Drawing on demand leaves no pass behind in the display list.
  EXPECT_FALSE(shown.Passes());

  // A pitch too large to show still counts as drawn, but the face comes without a texture.
  const NMxThreadData withoutPitch = Thread(1e101);
  EXPECT_TRUE(draw(&withoutPitch));
  drawn = Drawn(view.target);
  ASSERT_EQ(drawn.size(), 1u);
  EXPECT_FALSE(drawn[0].state->texture);
}

}  // namespace
