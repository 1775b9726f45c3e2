/*
 * Checks that merged display lists, rebuilt batch by batch after an edit, hold the same as lists
 * merged from scratch. A tiled sheet big enough for more than one batch is filled at two levels,
 * then a table of edits runs in sequence on that one body, so a step starts from what the steps
 * before it left. MergedOf takes snapshots of the merged items, which serve both to count how many
 * outlive an edit and to compare contents with a full rebuild. A second test edits a small body
 * many times and checks that it does not spread over more batches.
 */
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Settings.h"

#include <functional>

namespace {

// Faces in two batches, edges in three.
MIxBODY MakeTiles(const RSeRef<MIxPartition>& partition) {
  constexpr std::uint32_t c_side = 46;
  static_assert(c_side * c_side > BodyBatches::c_size);
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t y = 0; y <= c_side; ++y)
    for (std::uint32_t x = 0; x <= c_side; ++x) {
      // A row has c_side + 1 = 47 points, so the next point up is here + 47 and the one diagonally
      // across is here + 48. The first tile gets corners 0, 1, 48, 47, in order around the square.
      // The last row and column add points but start no tile.
      const auto here = static_cast<std::uint32_t>(points.size());
      points.push_back({1.0 * x, 1.0 * y, 0});
      if (x < c_side && y < c_side)
        corners.insert(corners.end(), {here, here + 1, here + c_side + 2, here + c_side + 1});
    }
  return mix::make_quads(partition, points, corners);
}

// A merged mesh or line set, in the order of drawing.
struct Merged {
  // This reference does not keep the item alive: HasTarget turns false once the item is replaced,
  // which is how survivors of an edit are counted.
  RSeRef<TGxDisplayListItem> item;
  bool hasColor;
  std::vector<GRxPoint3f> points;
  std::vector<GRxDisplayListMeshIds> ids;
  // Leaves item out, because a full rebuild may put the same contents into new items.
  bool operator==(const Merged& other) const {
    return hasColor == other.hasColor && points == other.points && ids == other.ids;
  }
};

std::vector<Merged> MergedOf(const BodyDLEngine& engine, std::int32_t level) {
  std::vector<Merged> all;
  for (TGxDisplayList* coalesced : {engine.GetCoalescedFaceDL(), engine.GetCoalescedEdgeDL()}) {
    const TGxDisplayList& groups = *coalesced->GetItem(level)->AsList();
    for (std::int32_t i = 0; i < groups.Size(); ++i) {
      TGxDisplayListItem& group = *groups.GetItem(i).GetTarget();
      const auto add = [&](auto& item) {
        all.push_back({&item,
                       bool(group.FindAttribute(TGxPrimitiveAttrType::ColorMaterial)),
                       {item.GetPoints().begin(), item.GetPoints().end()},
                       item.GetIds()});
      };
      // A group that is a list holds its mesh as first item; otherwise the group itself is the
      // line set. The casts are to references, so an item of another type throws instead of being
      // passed over.
      if (group.AsList()) add(dynamic_cast<TGxDisplayListMesh&>(*group.AsList()->GetItem(0).GetTarget()));
      else add(dynamic_cast<TGxDisplayListPolyLineSet&>(group));
    }
  }
  return all;
}

class BatchesTest : public SettingsTest {};

}  // namespace

TEST_F(BatchesTest, AnEditMergesItsBatchesAgainAndGivesWhatMergingAllDoes) {
  ShownBody tiles(MakeTiles);
  TGxBodyDLBuilder& builder = tiles.builder;
  const std::vector<MIxFACE> faces = mix::get_all_faces(tiles.body);
  const std::vector<MIxEDGE> edges = mix::get_all_edges(tiles.body);
  const auto invalidate = [&](const MIxENTITY& live) { builder.InvalidateEntity({live, MIxDualCurrency::c_anyType}); };
  const auto color = [&](const MIxFACE& face) {
    builder.GetAttributes(face, true)->Push(new TGxColorMaterialPrimAttr(GRxColor(1, 0, 0, 1), 1));
  };
  const std::int32_t levels[] = {builder.AddLevel({0.001}), builder.AddLevel({0.01})};
  for (const std::int32_t level : levels) builder.PopulateLevelOfDetail(level);
  ASSERT_EQ(MergedOf(builder, levels[0]).size(), 5u);  // the second batch has faces and edges

  // The steps depend on their order. In the first, one of the two face batches and one of the
  // three edge batches are merged again, so 5 - 2 = 3 items stay; in the second only a face batch
  // is, so 4 stay.
  const struct {
    const char* what;
    std::function<void()> edit;
    std::int32_t kept;  // merged items
  } steps[] = {
      {"a face and an edge", [&] { invalidate(faces[5]), invalidate(edges.back()); }, 3},
      {"the face that gave its group the look", [&] { color(faces[0]), invalidate(faces[0]); }, 4},
      {"faces deleted around the end of a batch, their slots kept",
       [&] {
         for (std::size_t i = 1000; i < BodyBatches::c_size + 9; ++i) builder.DeleteFace(faces[i], true);
       },
       2},
      {"one added, the lists compacted",
       [&] { builder.AddFace(faces[1500], nullptr, 0, false), builder.CompactLists(); }, 5},
      {"one filled alone while another waits",
       [&] {
         invalidate(faces[7]), invalidate(faces.back());
         builder.PopulateLevelOfDetail(tiles.Entity(faces[7]), levels[0], true);
       },
       3},
      {"a colour elsewhere, which is announced",
       [&] { invalidate(faces[7]), color(faces.back()), builder.InvalidateCoalesced(); }, 0},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(step.what);
    const std::vector<Merged> before[] = {MergedOf(builder, levels[0]), MergedOf(builder, levels[1])};
    step.edit();
    for (const std::int32_t i : {0, 1}) {
      EXPECT_FALSE(builder.Levels().IsCoalesced(levels[i]));
      EXPECT_TRUE(builder.PopulateLevelOfDetail(levels[i]));
      EXPECT_TRUE(builder.IsLODComplete(levels[i]));
      EXPECT_EQ(std::ranges::count_if(before[i], [](const Merged& each) { return each.item.HasTarget(); }), step.kept);
      // This copy has to be taken before BuildCoalescedDLs, which merges everything anew and so
      // gives the reference to compare with.
      const std::vector<Merged> edited = MergedOf(builder, levels[i]);
      builder.BuildCoalescedDLs(levels[i]);
      EXPECT_TRUE(edited == MergedOf(builder, levels[i]));
    }
  }
  EXPECT_TRUE(tiles.list.IsConsistent());
}

TEST_F(BatchesTest, ASmallBodyStaysOneBatchHoweverOftenItIsEdited) {
  ShownBody box;
  const MIxFACE face = mix::get_all_faces(box.body).front();
  // If a face added again took a fresh slot every time, this many rounds would carry it past the
  // first batch and give a third merged item. The two expected are one mesh for the faces and one
  // line set for the edges.
  for (std::uint32_t i = 0; i < BodyBatches::c_size; ++i) {
    box.list.DeleteFace(face, false);
    box.list.AddFace(face, nullptr, 0, false);
  }
  EXPECT_EQ(MergedOf(box.builder, box.Prepare()).size(), 2u);
}
