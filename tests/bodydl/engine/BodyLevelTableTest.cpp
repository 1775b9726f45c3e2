/*
 * Tests how a table of facet levels picks, makes, frees and ranks its entries. Most cases describe
 * a table as a short list of Level values, which the Table helper turns into real entries whose
 * index equals their place in the list, so expected results are plain indices and -1 stands for no
 * level. Requests are BodyLevelSpec values of tolerance, longest facet and handler bits. The tests
 * of wrapped levels also change a preference first, because the answers depend on it.
 */
#include "bodydl/engine/BodyLevelTable.h"
#include "tests/support/Settings.h"

namespace {

BodyLevelSpec Spec(double tolerance, double maxFacetLength = 0, std::int32_t handlers = 0) {
  return {tolerance, maxFacetLength, handlers};
}

// Flags given for a level replace the default Complete rather than add to it: {0.01, Bogus} is
// bogus and also incomplete, while Complete | Bogus is bogus but filled.
enum Flags { None = 0, Complete = 1, Saved = 2, Bogus = 4, Enhanced = 8, Simplified = 16, Free = 32 };

struct Level {
  double tolerance;
  int flags = Complete;
  double maxFacetLength = 0;
  std::int32_t handlers = 0;
  std::int32_t source = -1;
};

BodyLevelTable Table(std::initializer_list<Level> levels,
                     const BodyLevelTable::Rules& rules = BodyLevelTable::c_solid) {
  BodyLevelTable table(rules);
  for (const Level& level : levels) {
    BodyLevel& added = *table.At(table.AddLevel(Spec(level.tolerance, level.maxFacetLength, level.handlers)));
    added.isComplete = level.flags & Complete;
    added.isMustBeSaved = level.flags & Saved;
    added.isBogus = level.flags & Bogus;
    added.isEnhanced = level.flags & Enhanced;
    added.isSimplified = level.flags & Simplified;
    added.source = level.source;
  }
  // Slots are freed only after all levels are in, because AddLevel takes a free slot again.
  // Freeing inside the loop above would give the next level that slot, and indices would no longer
  // match the list.
  for (std::int32_t i = 0; i < table.GetNumLevels(); ++i)
    if (std::data(levels)[i].flags & Free) table.ClearValid(i);
  return table;
}

class BodyLevelTableTest : public SettingsTest {};

}  // namespace

TEST_F(BodyLevelTableTest, FindsTheCoarsestOfTheFinerLevelsNearTheRequest) {
  const struct {
    const char* what;
    std::initializer_list<Level> levels;
    BodyLevelSpec request;
    // The cases put the limit of the spacing test at a factor of three: for a request of 0.01, a
    // level of 0.025 is near, but 0.03 is already too far and is found only without the test.
    std::int32_t nearby;  // with the spacing test
    std::int32_t any;     // without it
  } cases[] = {
      {"no levels", {}, Spec(0.01), -1, -1},
      {"finer before coarser", {{0.02}, {0.008}}, Spec(0.01), 1, 1},
      {"finer before an exact match", {{0.01}, {0.005}}, Spec(0.01), 1, 1},
      {"of the finer ones the coarsest", {{0.004}, {0.008}, {0.006}}, Spec(0.01), 1, 1},
      {"of the coarser ones the finest", {{0.025}, {0.015}, {0.02}}, Spec(0.01), 1, 1},
      {"far away", {{0.1}}, Spec(0.01), -1, 0},
      {"at the spacing factor it is too far", {{0.03}}, Spec(0.01), -1, 0},
      {"free slots do not count", {{0.01, Free}}, Spec(0.01), -1, -1},
      {"bogus ones neither", {{0.01, Bogus}}, Spec(0.01), -1, -1},
      {"next to a bogus one a far one will do", {{0.01, Bogus}, {0.5}}, Spec(0.01), 1, 1},
      {"simplified ones are not asked for", {{0.01, Simplified}}, Spec(0.01), -1, -1},
      {"limited facets, no limit wanted", {{0.01, Complete, 0.1}}, Spec(0.01), -1, 0},
      {"limit wanted, none there", {{0.01}}, Spec(0.01, 0.1), -1, 0},
      {"facets too long", {{0.01, Complete, 0.2}}, Spec(0.01, 0.1), -1, 0},
      {"facets short enough", {{0.01, Complete, 0.05}}, Spec(0.01, 0.1), 0, 0},
      {"a handler is missing", {{0.01, Complete, 0, 1}}, Spec(0.01, 0, 3), -1, 0},
      {"more handlers than wanted", {{0.01, Complete, 0, 7}}, Spec(0.01, 0, 3), 0, 0},
  };
  // Handlers are compared as bits. A request for 3 needs bits 1 and 2, so a level with 7 serves it
  // and a level with 1 does not. A facet length of 0 means no limit, so a level of 0.05 meets a
  // limit of 0.1, but a level with 0 does not.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const BodyLevelTable table = Table(c.levels);
    EXPECT_EQ(table.FindLevel(c.request, false, false, true), c.nearby);
    EXPECT_EQ(table.FindLevel(c.request, false, false, false), c.any);
  }
}

TEST_F(BodyLevelTableTest, AmongEqualLevelsTheRulesDecide) {
  const std::initializer_list<Level> equal = {{0.01}, {0.01}, {0.01}};
  EXPECT_EQ(Table(equal).FindLevel(Spec(0.01), false, true, true), 1);
  EXPECT_EQ(Table(equal, BodyLevelTable::c_tSpline).FindLevel(Spec(0.01), false, true, true), 1);
  // With two equal levels finer than the request the two rule sets part: c_solid takes the later
  // one, c_tSpline the earlier.
  const std::initializer_list<Level> finer = {{0.005}, {0.005}};
  EXPECT_EQ(Table(finer).FindLevel(Spec(0.01), false, true, true), 1);
  EXPECT_EQ(Table(finer, BodyLevelTable::c_tSpline).FindLevel(Spec(0.01), false, true, true), 0);
}

TEST_F(BodyLevelTableTest, SavedLevelsServeRequestsTheyAreFineEnoughFor) {
  // The last two levels are decoys: 0.001 is complete but not saved, and 0.0001 is saved but not
  // complete. That is why 0.009 finds nothing although both are finer.
  const BodyLevelTable table = Table({{0.01, Complete | Saved}, {0.05, Complete | Saved}, {0.001}, {0.0001, Saved}});
  // A saved level may be coarser than the request when others are there to choose from: 0.031
  // still gets 0.05, while 0.03 falls to 0.01.
  const struct {
    double tolerance;
    std::int32_t level;
  } cases[] = {{0.5, 1}, {0.05, 1}, {0.031, 1}, {0.03, 0}, {0.01, 0}, {0.009, -1}};
  for (const auto& c : cases) EXPECT_EQ(table.FindSavedLevel(Spec(c.tolerance)), c.level) << c.tolerance;
  EXPECT_EQ(table.FindSavedLevel(Spec(0.05, 0, 1)), -1);

  const BodyLevelTable single = Table({{0.01, Complete | Saved}});
  EXPECT_EQ(single.FindSavedLevel(Spec(0.02)), 0);
  EXPECT_EQ(single.FindSavedLevel(Spec(0.005)), -1);
}

TEST_F(BodyLevelTableTest, TheNearestSuitableLevelMustBeComplete) {
  // An incomplete level is treated differently depending on whether it is saved. For 0.25 the
  // nearest is 0.2, empty and not saved, so it is passed over for 0.05. For 0.02 the nearest is
  // 0.01, empty but saved, and the search ends with -1.
  const BodyLevelTable table = Table({{0.01, Saved}, {0.05}, {0.2, None}, {0.001, Complete | Bogus}});
  EXPECT_EQ(table.FindSuitableSavedLOD(Spec(0.06)), 1);
  EXPECT_EQ(table.FindSuitableSavedLOD(Spec(0.25)), 1);
  EXPECT_EQ(table.FindSuitableSavedLOD(Spec(0.02)), -1) << "nearest is the empty saved one";
  EXPECT_EQ(table.FindSuitableSavedLOD(Spec(0.05, 0.1)), -1);
  EXPECT_EQ(table.FindSuitableSavedLOD(Spec(0.05, -1, 0)), 1);
  EXPECT_EQ(table.FindSuitableSavedLOD(Spec(0.05, 0, 1)), -1);
}

TEST_F(BodyLevelTableTest, NewLevelsKeepTwoStepsAwayFromTheOthers) {
  const BodyLevelTable table = Table({{0.01}, {0.05}});
  // Two steps of factor three make nine. A request of 0.2 is only four times 0.05, so it moves out
  // to 0.05 * 9 = 0.45, whereas 0.5 is ten times and stays. On the fine side 0.005 moves to 0.01 /
  // 9. Requests between existing levels, or equal to one, are left alone.
  const struct {
    double wanted, made;
  } cases[] = {{0.2, 0.45}, {0.5, 0.5}, {0.005, 0.01 / 9}, {0.001, 0.001}, {0.03, 0.03}, {0.01, 0.01}, {0.05, 0.05}};
  for (const auto& c : cases) EXPECT_DOUBLE_EQ(table.AdjustToleranceRequest(c.wanted), c.made);
  EXPECT_DOUBLE_EQ(Table({}).AdjustToleranceRequest(0.2), 0.2);

  // A limit on facet length pins the tolerance under both rule sets, but a wanted handler does so
  // only under c_solid. Where nothing pins it, 0.2 becomes 0.45 as above.
  const struct {
    BodyLevelSpec request;
    bool isExact, isExactForTSplines;
  } limits[] = {{Spec(0.2), false, false}, {Spec(0.2, 0.1), true, true}, {Spec(0.2, 0, 1), true, false}};
  for (const auto& c : limits)
    for (const bool tSpline : {false, true}) {
      // A new table for every case, since MakeLevel adds a level that would shift the next result.
      BodyLevelTable made = Table({{0.01}, {0.05}}, tSpline ? BodyLevelTable::c_tSpline : BodyLevelTable::c_solid);
      const double tolerance = made.SpecOf(made.MakeLevel(c.request)).tolerance;
      EXPECT_DOUBLE_EQ(tolerance, (tSpline ? c.isExactForTSplines : c.isExact) ? 0.2 : 0.45);
    }
}

TEST_F(BodyLevelTableTest, TheFirstLevelIsSavedAndSlotsAreUsedAgain) {
  BodyLevelTable table(BodyLevelTable::c_solid);
  EXPECT_EQ(table.MakeLevel(Spec(0.01)), 0);
  EXPECT_EQ(table.MakeLevel(Spec(0.1)), 1);
  EXPECT_TRUE(table.IsMustBeSaved(0));
  EXPECT_FALSE(table.IsMustBeSaved(1));

  // A view that knows the old level must not take the new one for it.
  table.SetComplete(1, true);
  table.FacetsAdded(1);
  // Read before the slot is freed, so that the count after reuse can be held against it. It may
  // rise but must not start over.
  const std::uint32_t count = table.GetIncFacetCount(1);
  table.ClearValid(1);
  EXPECT_EQ(table.AddLevel(Spec(0.3)), 1);
  EXPECT_FALSE(table.IsComplete(1));
  EXPECT_GE(table.GetIncFacetCount(1), count);
}

TEST_F(BodyLevelTableTest, OutsideTheTableThereIsNothing) {
  BodyLevelTable table = Table({{0.02}});
  // The table has one level, so 1 is the first index past its end. Setters given such an index
  // change nothing and getters return fixed values; the source is then -2, distinct from the -1 of
  // a level that has no source.
  for (const std::int32_t level : {-1, 1, 1000}) {
    table.SetComplete(level, true);
    table.MarkUsed(level);
    // An odd value put in beforehand shows that a failed GetSpec leaves its output argument as it
    // was.
    BodyLevelSpec spec = Spec(7);
    EXPECT_FALSE(table.GetSpec(level, spec));
    EXPECT_EQ(spec, Spec(7));
    EXPECT_FALSE(table.IsValid(level) || table.IsComplete(level) || table.IsEnhanced(level));
    EXPECT_EQ(table.GetSourceLOD(level), -2);
    EXPECT_EQ(table.GetIncFacetCount(level), ~0u);
    EXPECT_EQ(table.SpecOf(level).tolerance, 0);
  }
  EXPECT_EQ(BodyLevelTable(BodyLevelTable::c_tSpline).SpecOf(0).tolerance, 0.01);
}

TEST_F(BodyLevelTableTest, RanksTolerancesOnce) {
  const BodyLevelTable table = Table({{0.01}, {0.03}, {0.01}, {0.02, Free}});
  // Equal tolerances share one rank and the lowest index stands for them, and the freed 0.02 is
  // skipped. The ranks are therefore 0.01 at level 0 and 0.03 at level 1, and rank 2 is already
  // past the end.
  const struct {
    std::int32_t rank;
    double tolerance;
    std::int32_t level;
  } cases[] = {{0, 0.01, 0}, {1, 0.03, 1}, {2, 0, -1}, {4, 0, -1}, {-1, 0, -1}};
  for (const auto& c : cases) {
    // Starts at a value that is no answer, because the level has to be set to -1 when the rank
    // does not exist.
    std::int32_t level = 99;
    EXPECT_EQ(table.GetIthSmallest(c.rank, level), c.tolerance) << c.rank;
    EXPECT_EQ(level, c.level) << c.rank;
  }
}

TEST_F(BodyLevelTableTest, SubdividedLevelsHaveACoarserSource) {
  const int enhanced = Complete | Enhanced;
  // Level 2 is 1 / 0.01 = 100 times coarser, which is too much; level 3 is 50 times coarser and is
  // taken.
  EXPECT_EQ(Table({{0.01, Enhanced}, {0.01}, {1, enhanced}, {0.5, enhanced}}).FindCribSource(Spec(0.01)), 3)
      << "neither incomplete nor plain nor a hundred times coarser";
  EXPECT_EQ(Table({{0.01, enhanced}}).FindCribSource(Spec(0.01)), -1) << "not coarser";

  // The last value of an entry is its source, so levels 1 and 2 are both made from level 0. Only
  // strictly coarser ones count: for 0.03 the answer is 0.05, although 0.02 is nearer, and for
  // 0.05 there is none.
  BodyLevelTable table = Table({{0.1, enhanced}, {0.05, Complete, 0, 0, 0}, {0.02, Complete, 0, 0, 0}});
  EXPECT_EQ(table.FindNearestCribbedLevel(Spec(0.01)), 2);
  EXPECT_EQ(table.FindNearestCribbedLevel(Spec(0.03)), 1);
  EXPECT_EQ(table.FindNearestCribbedLevel(Spec(0.05)), -1);

  // One that was made in vain ends further attempts until it is cleared.
  table.ClearValid(2);
  // The slot has just been freed, so the check for bogus cribbed levels must not be limited to
  // valid slots.
  table.SetBogus(2, true);
  EXPECT_TRUE(table.HasBogusCribbedLevel());
  table.ClearBogusCribbedLevel();
  EXPECT_FALSE(table.HasBogusCribbedLevel());
}

TEST_F(BodyLevelTableTest, OnlyCoarseLevelsAreSimplifiedAndOnlyWhenWanted) {
  const BodyLevelTable table = Table({{0.01}, {0.3}, {0.2}});
  EXPECT_EQ(table.FindSimplifiedLOD(), -1);
  // Until this is set no level counts as coarse enough. The bound is inclusive: 0.2 is in the
  // range and 0.19 is not, and a request with handlers stays out at any tolerance.
  preferences.SetMinIcosaWrapTolerance(0.2);
  EXPECT_EQ(table.FindSimplifiedLOD(), 1);
  EXPECT_TRUE(BodyLevelTable::IsInWrapRange(Spec(0.2)));
  EXPECT_FALSE(BodyLevelTable::IsInWrapRange(Spec(0.19)));
  EXPECT_FALSE(BodyLevelTable::IsInWrapRange(Spec(0.2, 0, 1)));
}

// A wrap takes the place of a level when that is merged, as long as a finer one shows the shape of the body.
TEST_F(BodyLevelTableTest, WhereWrapsAreNotAllowedNoLevelIsShownThatBecomesOne) {
  preferences.SetMinIcosaWrapTolerance(0.2);
  // A result of -1 means that no present level will do and a new one is needed. In the second case
  // 0.19 itself lies below the wrap range, but the saved 0.3 lies in it, so the finer 0.01 is
  // shown.
  const struct {
    const char* what;
    std::initializer_list<Level> levels;
    BodyLevelSpec request;
    std::int32_t level;
  } cases[] = {
      {"a fine one in place of an empty one nearby", {{0.01}, {0.3, None}}, Spec(0.3), 0},
      {"also among saved ones", {{0.01, Complete | Saved}, {0.3, Complete | Saved}}, Spec(0.19), 0},
      {"the finest keeps the shape however coarse it is", {{0.3}, {0.5}}, Spec(0.5), 0},
      {"a new one would become a wrap beside a bogus one", {{0.01, Complete | Bogus}}, Spec(0.3), 0},
      {"special handlers get a new one, which does not", {{0.01}}, Spec(0.3, 0, 1), -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Table(c.levels).FindForView({.spec = c.request, .mayFacet = true, .mayWrap = false}), c.level);
  }
}
