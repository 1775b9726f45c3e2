/*
 * Checks which level of detail a view is given, when that level is filled and what is left of it
 * after edits, timeouts and deletions. ShownBody::Prepare is the usual way in: it takes a
 * tolerance, sees that a level for the view exists and is filled, and returns its number.
 * EnsureLevelOfDetail chooses or makes a level without filling it, PopulateLevelOfDetail fills
 * one, and QueryLevelOfDetail only looks. Later tests take the modeller away with Passivate, after
 * which levels can come only from items that are already there. Items are counted throughout, 6
 * faces and 12 edges making a full box.
 */
#include "host/modeler/bodies/MIxFACET.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Settings.h"

#include <map>

namespace {

// Passes everything on and counts what is asked for.
class CountingFaceter : public TGxBodyDLSolidFaceter {
 public:
  // Links both ways: the faceter needs the builder to put its items in, and the builder has to
  // call this object from now on. Tests create it after the first filling, so that only later
  // requests are counted.
  explicit CountingFaceter(ShownBody& shown) {
    SetBuilder(&shown.builder);
    shown.builder.SetFaceter(this);
  }
  // Counts the faces asked for, whether or not they succeed, and only those that come as a list.
  bool FacetFaces(std::span<const MIxFACE> wanted) override {
    faces += static_cast<std::int32_t>(wanted.size());
    return TGxBodyDLSolidFaceter::FacetFaces(wanted);
  }
  std::int32_t faces = 0;
};

using FillingTest = SettingsTest;

}  // namespace

TEST_F(FillingTest, AViewGetsOneLevelAndKeepsIt) {
  ShownBody box;
  EXPECT_TRUE(box.list.IsConsistent());
  const std::int32_t level = box.Prepare();
  EXPECT_EQ(level, 0);
  EXPECT_TRUE(box.builder.GetLODs().IsComplete(level));
  EXPECT_TRUE(box.builder.GetLODs().IsMustBeSaved(level));
  EXPECT_EQ(box.ItemsAt(level), 6 + 12);
  EXPECT_TRUE(box.list.IsConsistent());

  // Nothing changed, so nothing is done.
  CountingFaceter faceter(box);
  // Taken before the second Prepare; an equal count afterwards shows that no pass over the level
  // was recorded, and the zero faces show that the modeller was not asked.
  const std::uint32_t count = box.builder.GetIncFacetCount(level);
  EXPECT_EQ(box.Prepare(), level);
  EXPECT_FALSE(box.builder.PopulateLevelOfDetail(&box.view, level));
  EXPECT_EQ(faceter.faces, 0);
  EXPECT_EQ(box.builder.GetIncFacetCount(level), count);
}

TEST_F(FillingTest, CloserViewsGetFinerLevels) {
  ShownBody ball([](const auto& partition) { return mix::make_torus(partition, 0, 1); });
  // The view at 0.005 is served by the level made for 0.01, while 0.0005 needs a new one. Going
  // back to 0.01 must find the first level again rather than the finest that exists.
  const std::int32_t coarse = ball.Prepare(0.01);
  const std::int32_t near = ball.Prepare(0.005);
  EXPECT_EQ(near, coarse) << "one level serves a range of views";
  const std::int32_t fine = ball.Prepare(0.0005);
  ASSERT_NE(fine, coarse);
  const auto triangles = [&](std::int32_t level) {
    const MIxFACE face = mix::get_all_faces(ball.body).front();
    return dynamic_cast<TGxDisplayListMesh&>(*ball.Entity(face)->ItemAt(level)).GetTriangleCount();
  };
  EXPECT_GT(triangles(fine), 4 * triangles(coarse));
  EXPECT_TRUE(ball.list.IsConsistent());
  EXPECT_EQ(ball.Prepare(0.01), coarse);
}

TEST_F(FillingTest, AChangedFaceIsFacetedAlone) {
  ShownBody box;
  const std::int32_t level = box.Prepare();
  CountingFaceter faceter(box);
  // The level stays valid and only loses its completeness, so the next Prepare returns the same
  // number and asks for this one face.
  box.list.InvalidateEntity({mix::get_all_faces(box.body)[2], 255});
  EXPECT_FALSE(box.builder.GetLODs().IsComplete(level));
  EXPECT_TRUE(box.list.IsConsistent());
  EXPECT_EQ(box.Prepare(), level);
  EXPECT_EQ(faceter.faces, 1);
  EXPECT_TRUE(box.builder.GetLODs().IsComplete(level));
  EXPECT_TRUE(box.list.IsConsistent());
}

TEST_F(FillingTest, OneEntityCanBeFilledAlone) {
  ShownBody box;
  // Gives a level that is still empty, which is what lets the next call show the filling of a
  // single face.
  const std::int32_t level = box.builder.EnsureLevelOfDetail(&box.view);
  const MIxFACE face = mix::get_all_faces(box.body).front();
  box.builder.PopulateLevelOfDetail(box.Entity(face), level, false);
  EXPECT_EQ(box.ItemsAt(level), 1 + 4) << "the face brings its edges along";
  EXPECT_FALSE(box.builder.GetLODs().IsComplete(level));
  EXPECT_TRUE(box.list.IsConsistent());
  box.Prepare();
  EXPECT_TRUE(box.builder.GetLODs().IsComplete(level));
  // Prepare adds the 13 items that were missing to the 5 already there.
  EXPECT_EQ(box.ItemsAt(level), 18);
}

TEST_F(FillingTest, OneEntityIsMergedAndCountedOnlyWithIncrementalFaceting) {
  for (const bool isIncremental : {true, false}) {
    SCOPED_TRACE(isIncremental);
    TGxDebugPreferences::s_incrementalFaceting = isIncremental;
    ShownBody box;
    const std::int32_t level = box.builder.EnsureLevelOfDetail(&box.view);
    // Comes before the faces are filled, so that there is a merged list which each face either
    // joins at once or not.
    box.builder.BuildCoalescedDLs(level);
    // Looks the list up anew at every call, since filling may change what it holds.
    const auto mergedGroups = [&] { return box.list.GetCoalescedFaceDL()->GetItem(level)->AsList()->Size(); };
    for (const MIxFACE& face : mix::get_all_faces(box.body))
      box.builder.PopulateLevelOfDetail(box.Entity(face), level, false);
    // All items exist in both rounds, because the six faces bring the twelve edges along.
    EXPECT_EQ(box.ItemsAt(level), 18);
    // With incremental faceting each face counts as one step, six in all, and is merged. Without
    // it the items exist but the level is neither counted, merged nor reported complete.
    EXPECT_EQ(box.builder.GetIncFacetCount(level), isIncremental ? 6u : 0u);
    EXPECT_EQ(box.builder.IsLODComplete(level), isIncremental);
    EXPECT_EQ(mergedGroups(), isIncremental ? 1 : 0);

    box.Prepare();  // has nothing to add, but makes up for the rest
    EXPECT_TRUE(box.builder.IsLODComplete(level));
    EXPECT_EQ(mergedGroups(), 1);
  }
}

TEST_F(FillingTest, RunningOutOfTimeLeavesTheSavedLevel) {
  preferences.SetRefacetingTimeout(1);
  ShownBody box;
  // Filled before the timer is armed, so this level is whole and can serve as the one to fall back
  // on.
  const std::int32_t saved = box.Prepare(0.1);

  box.view.SetFlag(TGxGraphicsContext::FacetingTimerArmed, true);
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(3);
  const std::int32_t interrupted = box.Prepare(0.001);
  EXPECT_NE(interrupted, saved);
  EXPECT_TRUE(box.builder.OnceBeenInterrupted());
  // What had been made of the finer level when time ran out is thrown away, while the older level
  // keeps all its items.
  EXPECT_EQ(box.ItemsAt(interrupted), 0);
  EXPECT_EQ(box.ItemsAt(saved), 18);
  EXPECT_TRUE(box.list.IsConsistent());
  EXPECT_EQ(box.Prepare(0.001), saved) << "until the body may be faceted to the end";

  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
  // Lifting the forced timeout removes the cause, and this call lets the builder try again after
  // the interruption it has remembered.
  box.builder.SetForceRefaceting(true);
  const std::int32_t fine = box.Prepare(0.001);
  EXPECT_NE(fine, saved);
  EXPECT_TRUE(box.builder.GetLODs().IsComplete(fine));
}

TEST_F(FillingTest, RunningOutOfTimeIsNewsOnlyOfALevelThatWasNotMerged) {
  preferences.SetRefacetingTimeout(1);
  for (const bool isMerged : {false, true}) {
    ShownBody box;
    const std::int32_t level = box.builder.AddLevel({0.001});
    // Merging has to come before the filling, as the outcome depends on whether merged lists exist
    // when time runs out.
    if (isMerged) box.builder.BuildCoalescedDLs(level);
    box.view.SetFlag(TGxGraphicsContext::FacetingTimerArmed, true);
    mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(3);
    // The scope lasts to the end of the round, so it encloses both the setting of the interrupt
    // mode and the filling that it applies to.
    const TGxBodyDLBuilder::InterruptScope interrupt(box.builder, &box.view);
    box.builder.SetZSKInterruptMode(&box.view, level);
    // The level is lost either way. If it was not merged, the call reports a change and the count
    // goes to 1; if it was, the call returns false and the count stays at 0.
    EXPECT_EQ(box.builder.PopulateLevelOfDetail(&box.view, level), !isMerged);
    EXPECT_EQ(box.builder.GetIncFacetCount(level), isMerged ? 0u : 1u);
    EXPECT_FALSE(box.builder.GetLODs().IsValid(level));
  }
}

TEST_F(FillingTest, WithoutLeaveToFacetACompleteLevelWillDo) {
  ShownBody box;
  const std::int32_t coarse = box.Prepare(0.1);
  // Without this permission a level made for 0.1 is handed out even to a view that asks for
  // 0.0005; with it restored, the same request gets a level of its own.
  box.view.SetOkToFacet(false);
  EXPECT_EQ(box.Prepare(0.0005), coarse);
  box.view.SetOkToFacet(true);
  EXPECT_NE(box.Prepare(0.0005), coarse);
}

TEST_F(FillingTest, AnAttachedLevelIsTakenOnce) {
  ShownBody box;
  box.Prepare(0.1);
  const std::int32_t fine = box.Prepare(0.0005);
  // The attached level is taken only if the view has neither handlers nor a facet length of its
  // own, as in the first row; one of the two is enough to turn it down.
  const struct {
    std::int32_t handlers;
    double facetLength;
    bool isTaken;
  } cases[] = {{0, 0, true}, {4, 0, false}, {0, 0.1, false}};
  for (const auto& c : cases) {
    box.view.SetMaxFacetLength(c.facetLength);
    box.view.SetSpecialHandlerMask(c.handlers);
    // Flag and attachment are renewed in every round, because the first EnsureLevelOfDetail uses
    // them up.
    box.view.SetFlag(TGxGraphicsContext::LevelAttached, true);
    box.view.SetAttachment(std::make_unique<TGxGCAttachedInt>(TGxGCAttachment::ChosenLevel, 0));
    // At this tolerance the coarse level 0 would not be chosen, so a 0 can come only from the
    // attachment. The model tolerance is a length, hence the factor of the diagonal.
    box.view.SetModelTolerance(0.001 * box.builder.GetDiagonal());
    EXPECT_EQ(box.builder.EnsureLevelOfDetail(&box.view) == 0, c.isTaken);
    EXPECT_NE(box.builder.EnsureLevelOfDetail(&box.view), 0) << "it is used up either way";
  }
  EXPECT_NE(fine, 0);
}

// Several threads may query a level while another one would be made by a draw.
TEST_F(FillingTest, AQueryAnswersWhatADrawWouldTakeAndMakesNothing) {
  ShownBody box;
  TGxRenderContext render(&box.view);
  TGxRealizationContext context(&render);
  // With no level yet the answer is -1, and the count of levels shows that asking did not add one.
  EXPECT_EQ(box.builder.QueryLevelOfDetail(&context), -1);
  EXPECT_EQ(box.builder.GetLODs().GetNumLevels(), 0);
  for (const double tolerance : {0.1, 0.01, 0.001}) {
    const std::int32_t level = box.Prepare(tolerance);
    // The context was built once over the view, and its answer still follows each level that
    // Prepare has just chosen.
    EXPECT_EQ(box.builder.QueryLevelOfDetail(&context), level);
  }
}

TEST_F(FillingTest, AQueryKeepsToWhatIsFilledWhereADrawWouldNot) {
  ShownBody box;
  TGxRenderContext render(&box.view);
  TGxRealizationContext context(&render);
  const std::int32_t saved = box.Prepare(0.1);

  box.builder.OnceBeenInterrupted(true);
  // A builder marked as interrupted would keep to the saved level; this flag makes it produce the
  // fine one all the same.
  box.view.SetFlag(TGxGraphicsContext::FacetsToTheEnd, true);
  EXPECT_NE(box.Prepare(0.001), saved);
  box.view.SetModelTolerance(0.04 * box.builder.GetDiagonal());
  // Level 1 is the fine one. With it gone the saved level is the only filled one, and the query
  // settles for it although it is coarser than 0.04.
  box.builder.DeleteLevel(1);
  EXPECT_EQ(box.builder.QueryLevelOfDetail(&context), saved);

  box.builder.InvalidateAll();
  ASSERT_TRUE(box.list.Passivate(box.part.Partition()));
  // The emptied level still exists but has nothing to show, so a query finds none, whereas a draw
  // is given its number.
  EXPECT_EQ(box.builder.QueryLevelOfDetail(&context), -1);
  EXPECT_EQ(box.builder.EnsureLevelOfDetail(&box.view), saved);
}

TEST_F(FillingTest, ASavedLevelServesViewsThatAreNoFiner) {
  // The using declarations make these overloads callable from the test. The builder has no
  // entities, so the tests below depend on the specs alone.
  struct Builder : TGxBodyDLBuilder {
    using TGxBodyDLBuilder::EnsureLevelOfDetail, TGxBodyDLBuilder::QueryLevelOfDetail;
    using TGxBodyDLBuilder::MakeLevelUnsaved, TGxBodyDLBuilder::NeedMakeFineLevel;
  } builder;
  const std::int32_t saved = builder.EnsureLevelOfDetail(0.001, 0, 0, true, false);
  // With no entities there is nothing to fill, and the check alone makes the level complete.
  builder.CheckCompleteness(saved);
  // An impossible level number, which shows that NeedMakeFineLevel writes to its second argument
  // only when it returns false and a saved level will do.
  std::int32_t level = -7;
  EXPECT_TRUE(builder.NeedMakeFineLevel({0.0001}, level));
  EXPECT_EQ(level, -7);
  EXPECT_FALSE(builder.NeedMakeFineLevel({0.1}, level));
  EXPECT_EQ(level, saved);
  EXPECT_EQ(builder.QueryLevelOfDetail(0.0001, 0, 0, true, false), -1);
  EXPECT_EQ(builder.QueryLevelOfDetail(0.0001, 0, 0, false, false), saved);

  // The level remains, but once it is no longer a saved one it cannot stand in for a coarser view.
  builder.MakeLevelUnsaved(saved);
  EXPECT_TRUE(builder.GetLODs().IsValid(saved));
  EXPECT_TRUE(builder.NeedMakeFineLevel({0.1}, level));
}

TEST_F(FillingTest, CoarseViewsShareTheItemsOfAnotherLevel) {
  preferences.SetMinIcosaWrapTolerance(0.05);
  ShownBody box;
  const std::int32_t fine = box.Prepare(0.001);
  const std::int32_t wrapped = box.Prepare(0.2);
  ASSERT_NE(wrapped, fine);
  const TGxBodyDLEntity* face = box.Entity(mix::get_all_faces(box.body).front());
  // Both levels hold the very same item and not an equal one, so filling the far level cost no
  // second mesh.
  EXPECT_EQ(face->ItemAt(wrapped), face->ItemAt(fine));
  EXPECT_TRUE(box.builder.GetLODs().At(wrapped)->isSimplified);
  EXPECT_TRUE(box.list.IsConsistent());

  // Deleting the level that made the items must not take them from the one that borrowed them;
  // InvalidateAll, in contrast, empties it.
  box.builder.DeleteLevel(fine);
  EXPECT_EQ(box.ItemsAt(wrapped), 18) << "shared items stay";
  EXPECT_TRUE(box.list.IsConsistent());
  box.builder.InvalidateAll();
  EXPECT_EQ(box.ItemsAt(wrapped), 0);
  EXPECT_TRUE(box.list.IsConsistent());
}

TEST_F(FillingTest, AFarBodyIsStillCheapAfterAnEdit) {
  preferences.SetMinIcosaWrapTolerance(0.05);
  ShownBody ball([](const auto& partition) { return mix::make_torus(partition, 0, 1); });
  const std::int32_t whole = ball.builder.NumberOfFacetsInLevel(ball.Prepare(0.001));
  ball.Prepare(0.2);
  ball.list.InvalidateEntity({mix::get_all_faces(ball.body).front(), MIxDualCurrency::c_anyType});
  EXPECT_TRUE(ball.list.IsConsistent());
  // The edit has also taken the fine level's face, so there is nothing to share and a coarse mesh
  // is made. The next line checks that this mesh does not end up in the fine level, which has to
  // get all its triangles back.
  EXPECT_LT(ball.builder.NumberOfFacetsInLevel(ball.Prepare(0.2)), whole / 4);
  EXPECT_EQ(ball.builder.NumberOfFacetsInLevel(ball.Prepare(0.001)), whole);
}

TEST_F(FillingTest, WithoutTheModellerAFarBodyIsAWrapOrWhatThereIsOfIt) {
  preferences.SetMinIcosaWrapTolerance(0.05);
  ShownBody box;
  const std::int32_t fine = box.Prepare(0.001);
  ASSERT_TRUE(box.list.Passivate(box.part.Partition()));
  const std::int32_t wrap = box.Prepare(0.2);
  EXPECT_NE(wrap, fine);
  EXPECT_EQ(box.ItemsAt(wrap), 18);
  box.list.InvalidateEntity(box.Entity(mix::get_all_faces(box.body).front())->GetEntity());
  // The modeller is away, so the invalidated face cannot be made again: 18 items less that face
  // leave 17.
  EXPECT_EQ(box.ItemsAt(box.Prepare(0.2)), 17);
  EXPECT_TRUE(box.list.IsConsistent());
}

// Without the modeller finer levels come from subdividing, while there is memory, and go when nobody looks.
TEST_F(FillingTest, PassiveBodiesAreSubdivided) {
  preferences.SetFacetingOptions(TGxDisplayPreferences::ChecksCribbingMemory);
  ShownBody ball([](const auto& partition) { return mix::make_torus(partition, 0, 1); });
  TGxBodyDLLODSet& levels = ball.builder.GetLODs();
  const std::int32_t source = ball.builder.AddLevel({0.01, 0, 0}, true);
  // Enhanced has to be set before the filling, and the level must be complete before Passivate, as
  // it is the source that is subdivided later.
  levels.At(source)->isEnhanced = true;
  ball.builder.PopulateLevelOfDetail(source);
  ASSERT_TRUE(levels.IsComplete(source));
  ASSERT_TRUE(ball.list.Passivate(ball.part.Partition()));
  ASSERT_FALSE(ball.builder.IsActive());

  machine.memoryTotal = 1000;
  // With 800 of 1000 in use the view is given the coarse source itself; with 100 in use a finer
  // level is made from it.
  machine.memoryUsed = 800;
  EXPECT_EQ(ball.Prepare(0.001), source) << "no memory";
  machine.memoryUsed = 100;
  const std::int32_t fine = ball.Prepare(0.001);
  ASSERT_NE(fine, source);
  EXPECT_EQ(levels.GetSourceLOD(fine), source);
  EXPECT_TRUE(levels.IsComplete(fine));
  EXPECT_TRUE(ball.list.IsConsistent());
  EXPECT_EQ(ball.Prepare(0.001), fine);

  TGxRealizationContext context;
  // A level 100 behind in use is kept, and one more makes it go, so the limit itself still belongs
  // to the kept side. The deleted number is reported through the context, and the source remains.
  levels.At(fine)->lastUse -= 100;
  ball.list.DeleteOldCribbedLODs(&context);
  EXPECT_TRUE(levels.IsValid(fine));
  levels.At(fine)->lastUse -= 1;
  ball.list.DeleteOldCribbedLODs(&context);
  EXPECT_FALSE(levels.IsValid(fine));
  EXPECT_EQ(context.GetDeletedLODs(), std::vector{fine});
  EXPECT_TRUE(levels.IsComplete(source));
  EXPECT_TRUE(ball.list.IsConsistent());
}

// A view that makes do with saved levels has nothing subdivided: the modeller fills the level when it is there.
TEST_F(FillingTest, SubdividedLevelsCanBeFacetedToo) {
  ShownBody ball([](const auto& partition) { return mix::make_torus(partition, 0, 1); });
  TGxBodyDLLODSet& levels = ball.builder.GetLODs();
  const std::int32_t source = ball.builder.AddLevel({0.01, 0, 0}, true);
  levels.At(source)->isEnhanced = true;
  ball.builder.PopulateLevelOfDetail(source);
  const std::int32_t fine = ball.builder.AddLevel({0.001, 0, 0});
  // Marks the level as one to be subdivided from the source, by hand here since the modeller is
  // still present.
  levels.At(fine)->source = source;

  CountingFaceter faceter(ball);
  ball.view.SetFlag(TGxGraphicsContext::FinestSavedLevelWillDo, true);
  EXPECT_TRUE(ball.builder.PopulateLevelOfDetail(&ball.view, fine));
  // A torus has a single face, so a count of 1 means that the whole level came from the modeller
  // in spite of its source.
  EXPECT_EQ(faceter.faces, 1);
  EXPECT_TRUE(levels.IsComplete(fine));
}

TEST_F(FillingTest, AFaceChangedAfterSubdividingComesFromTheModeller) {
  for (const bool isAlone : {false, true}) {
    ShownBody box;
    TGxBodyDLLODSet& levels = box.builder.GetLODs();
    const std::int32_t source = box.builder.AddLevel({0.01, 0, 0}, true);
    levels.At(source)->isEnhanced = true;
    box.builder.PopulateLevelOfDetail(source);
    const std::int32_t fine = box.builder.AddLevel({0.001, 0, 0});
    levels.At(fine)->source = source;
    // Must choose the level built by hand above; if another were made, the rest would test
    // something else.
    ASSERT_EQ(box.Prepare(0.001), fine);

    TGxBodyDLEntity* face = box.Entity(mix::get_all_faces(box.body).front());
    box.list.InvalidateEntity(face->GetEntity());
    // The same repair is asked for in two ways, by filling the single face or through the view,
    // and both have to leave the level complete.
    if (isAlone) box.builder.PopulateLevelOfDetail(face, fine, false);
    else EXPECT_EQ(box.Prepare(0.001), fine);
    EXPECT_TRUE(levels.IsComplete(fine));
  }
}
