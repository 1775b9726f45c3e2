/*
 * Checks how display lists keep their slots, ids and ownership, and whether a whole tree of them
 * survives saving, cloning, optimizing and damage. The first tests build small lists from single
 * lines: an item starts without a parent, a list that adds it becomes its owner, and a list that
 * takes it as a remote item merely shows it. The later tests share a fixture that builds one small
 * body, and a common check goes over that body again after it was restored or cloned.
 */
#include "host/graphics/targets/GRxStateTarget.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListAction.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListOptimizer.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using Item = RSeRef<TGxDisplayListItem>;

class DisplayListTest : public testing::Test {
 protected:
  TGxDisplayList* List() { return RSe::New<TGxDisplayList>(segment); }
  // Without a list the line has no parent yet, so a test can watch who takes it over. With one it
  // is appended.
  Item Line(TGxDisplayList* list = nullptr) {
    TGxDisplayListItem* line = RSe::New<TGxDisplayListLine>(segment, OlGePoint3d(), OlGePoint3d(1, 0, 0));
    if (list) list->Add(line);
    return line;
  }

  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
};

TEST_F(DisplayListTest, SlotsAreFilledOnce) {
  TGxDisplayList& list = *List();
  const Item a = Line(), b = Line(), c = Line();
  // Arguments are slot, item and id. A slot past the end grows the list: filling slot 3 of an
  // empty one gives size 4, with 0 to 2 empty.
  EXPECT_TRUE(list.Add(3, a, 30));
  EXPECT_EQ(list.Size(), 4);
  EXPECT_FALSE(list.GetItem(0).HasTarget());
  EXPECT_FALSE(list.Add(3, b, 31));
  EXPECT_FALSE(list.Add(-1, b, 31));
  EXPECT_FALSE(b->GetParent().HasTarget());  // still the caller's
  EXPECT_TRUE(list.Add(1, b, 10));
  EXPECT_TRUE(list.AddFront(c, 5));

  EXPECT_EQ(list.FindItem(10), b);
  // AddFront moved everything up by one: a went from slot 3 to 4, b from 1 to 2, and c took slot
  // 0.
  EXPECT_EQ(list.GetItem(4), a);
  EXPECT_FALSE(list.FindItem(99).HasTarget());
  // Slots 1 and 3 are empty by now; closing them leaves c, b and a.
  list.Compact();
  EXPECT_EQ(list.Size(), 3);
  EXPECT_TRUE(list.IsConsistent());
}

TEST_F(DisplayListTest, ItemsBelongToTheirParentAlone) {
  TGxDisplayList *owner = List(), *user = List();
  const Item own = Line(owner), taken = Line(owner), fallen = Line(owner);
  user->AddRemoteItem(own);
  user->Add(taken);  // and stands in both
  // Deleting an item directly must leave its slot empty rather than dangling.
  delete fallen.GetTarget();
  EXPECT_FALSE(owner->GetItem(2).HasTarget());
  EXPECT_TRUE(owner->IsConsistent());
  EXPECT_TRUE(user->IsConsistent());

  // A list takes along what it owns. The second Add made user the parent of taken, so that goes,
  // while own was merely shown and stays.
  delete user;
  EXPECT_TRUE(own.HasTarget());
  EXPECT_TRUE(taken.IsTargetDeleted());
  owner->AddRemoteItem(own);  // a second slot
  // One item stands in two slots of its own parent here, yet it must be destroyed once, not once
  // per slot.
  owner->RemoveAll(true);
  EXPECT_TRUE(own.IsTargetDeleted());
}

TEST_F(DisplayListTest, RemovingDetachesOrDestroys) {
  // Item 7 stands at slot 1 of 3. Removing it by item or id closes the gap and leaves 2 slots,
  // RemoveAt empties the slot but keeps it, and RemoveAll leaves none.
  const struct {
    const char* name;
    std::function<void(TGxDisplayList&, const Item&, bool)> remove;
    std::int32_t sizeAfter;
  } ways[] = {
      {"item", [](auto& list, auto& item, bool destroy) { list.Remove(item, destroy); }, 2},
      {"id", [](auto& list, auto&, bool destroy) { list.Remove(7, destroy); }, 2},
      {"slot", [](auto& list, auto&, bool destroy) { list.RemoveAt(1, destroy); }, 3},
      {"all", [](auto& list, auto&, bool destroy) { list.RemoveAll(destroy); }, 0},
  };
  for (const auto& way : ways) {
    for (const bool destroy : {false, true}) {
      SCOPED_TRACE(testing::Message() << way.name << ' ' << destroy);
      TGxDisplayList& list = *List();
      Line(&list);
      const Item item = Line();
      list.Add(item, 7);
      Line(&list);
      way.remove(list, item, destroy);
      EXPECT_EQ(list.Size(), way.sizeAfter);
      EXPECT_EQ(item.IsTargetDeleted(), destroy);
      // What follows holds for detached items, which lose their parent but keep their id; a
      // destroyed one can't be asked.
      if (destroy) continue;
      EXPECT_FALSE(item->GetParent().HasTarget());
      EXPECT_EQ(item->GetId(), 7u);
      EXPECT_TRUE(list.Add(item, 7));  // comes back
      EXPECT_TRUE(list.IsConsistent());
    }
  }
}

TEST_F(DisplayListTest, GivesUpAllItemsOfOneIdAtOnce) {
  TGxDisplayList& owner = *List();
  const Item lent = Line(&owner);
  // The id belongs to the item and not to the slot, so TakeAll matches it in a list that merely
  // shows it, too.
  lent->SetId(7);
  for (TGxDisplayList* list : {List(), static_cast<TGxDisplayList*>(RSe::New<TGxDisplayListSwitch>(segment))}) {
    // A switch must not move its other items, so it keeps 4 slots and reports where each taken
    // item stood. A plain list closes up to 1 slot and reports -1.
    const bool keepsSlots = RSe::Cast<TGxDisplayListSwitch>(list);
    const Item first = Line(), other = Line(), last = Line();
    list->Add(first, 7);
    list->Add(other, 8);
    list->AddRemoteItem(lent);
    list->Add(last, 7);

    std::vector<std::tuple<Item, std::int32_t, bool>> taken;
    for (const auto& [item, slot, isOwn] : list->TakeAll(7)) taken.emplace_back(item, slot, isOwn);
    EXPECT_EQ(taken, (decltype(taken){{first, keepsSlots ? 0 : -1, true},
                                      {lent, keepsSlots ? 2 : -1, false},
                                      {last, keepsSlots ? 3 : -1, true}}));
    EXPECT_EQ(list->Size(), keepsSlots ? 4 : 1);
    EXPECT_EQ(list->GetItem(keepsSlots ? 1 : 0), other);
    EXPECT_FALSE(first->GetParent().HasTarget());
    EXPECT_EQ(lent->GetParent().GetTarget(), &owner);
    EXPECT_TRUE(list->TakeAll(7).empty());
  }
}

TEST_F(DisplayListTest, SwitchesKeepTheirLevelsInPlace) {
  auto* levels = RSe::New<TGxDisplayListLOD>(segment);
  const Item coarse = Line(levels), fine = Line(levels);
  // In a plain list fine would have moved to slot 0. Here the slot number is the level, so slot 0
  // stays behind empty, even after Compact.
  levels->Remove(coarse, true);
  levels->Compact();
  EXPECT_EQ(levels->GetItem(1), fine);
}

TEST_F(DisplayListTest, NoListGoesIntoItself) {
  TGxDisplayList *outer = List(), *inner = List();
  EXPECT_TRUE(outer->Add(inner));
  // inner already lies in outer, so this would close a ring. A list that shows itself is the
  // shortest ring and is refused as well.
  EXPECT_FALSE(inner->Add(outer));
  EXPECT_FALSE(inner->AddRemoteItem(inner));
  EXPECT_TRUE(outer->IsConsistent());
}

TEST_F(DisplayListTest, BoxesFollowTransformsAndWhatWasSet) {
  TGxDisplayList *outer = List(), *inner = List();
  outer->Add(inner);
  EXPECT_TRUE(outer->BoundingBox().IsEmpty());
  Line(inner);
  inner->SetTransform(OlGeMatrix3d::translation({0, 2, 0}));
  outer->SetTransform(OlGeMatrix3d::scaling(10));
  // The inner transform comes first: (1, 0, 0) moves to (1, 2, 0) and is scaled to (10, 20, 0).
  // The box was asked for before, so an old answer must not be kept.
  EXPECT_EQ(outer->BoundingBox().min, OlGePoint3d(0, 20, 0));
  EXPECT_EQ(outer->BoundingBox().max, OlGePoint3d(10, 20, 0));
  // A box that was set counts as being in the parent's coordinates already: y becomes 1 * 10 = 10,
  // while the shift by 2 would have made it 30.
  inner->SetBoundingBox({{0, 0, 0}, {1, 1, 1}});
  EXPECT_EQ(outer->BoundingBox().max, OlGePoint3d(10, 10, 10));
}

// A body in small: a list of faces with shared attributes, one level that shows a face of the list remotely, a proxy.
class DisplayListDocumentTest : public DisplayListTest {
 protected:
  // Check relies on the slots that come out of this: faces in 0, nothing in 1 to 3, edge in 4 and
  // the remote mesh in 5.
  DisplayListDocumentTest() {
    body = List();
    segment->AddRoot(RSeRef<TGxDisplayList>(body));
    faces = List();
    body->Add(faces, 0x10000000);
    body->SetTransform(OlGeMatrix3d::translation({1, 2, 3}));
    SmartPtr<TGxPrimAttrStack> look = RSe::New<TGxPrimAttrStack>(segment);
    look->Push(RSe::New<TGxColorMaterialPrimAttr>(segment, GRxColor(1, 0.5f, 0, 1), 3));
    look->Push(RSe::New<TGxWorkplaneLabelPrimAttr>(segment, OlGePoint3d(1, 0, 0), OlGePoint3d(2, 0, 0), u"XY", 1));
    faces->SetAttributes(look);

    const std::vector<GRxPoint3f> points{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    const std::vector<std::uint32_t> triangle{0, 1, 2};
    mesh = TGxDisplayListBuilder::GenItemMesh(faces, points, triangle, {}).GetTarget();
    mesh->SetAttributes(look);
    mesh->SetTextureCoordinateSet(1, std::vector<GRxTexCoord2>{{0, 0}, {1, 0}, {0, 1}});
    mesh->SetColors(std::vector<GRxColor>(3, GRxColor(0, 0, 1, 1)));
    // Proxy and mesh point at each other, a ring of references that saving and cloning have to
    // carry over.
    SmartPtr<TGxDLModelProxy> proxy = RSe::New<TGxDLModelProxy>(segment);
    proxy->SetDisplayListItem(mesh);
    mesh->SetModelProxy(proxy);

    auto* edge = RSe::New<TGxDisplayListPolyLine>(segment);
    edge->SetPoints(points);
    body->Add(4, edge, 9);
    body->AddRemoteItem(mesh);
  }

  // The structure as it must come out of a document or a clone.
  static void Check(TGxDisplayList& body) {
    EXPECT_TRUE(body.IsConsistent());
    // The slots read below depend on this size. A failed ASSERT ends Check alone; the calling test
    // goes on.
    ASSERT_EQ(body.Size(), 6);
    ASSERT_TRUE(body.GetTransform());
    EXPECT_EQ(*body.GetTransform(), OlGeMatrix3d::translation({1, 2, 3}));
    TGxDisplayList* faces = body.FindItem(0x10000000)->AsList();
    ASSERT_TRUE(faces);
    EXPECT_EQ(faces->GetParent().GetTarget(), &body);
    auto* mesh = dynamic_cast<TGxDisplayListMesh*>(faces->GetItem(0).GetTarget());
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->GetParent().GetTarget(), faces);
    EXPECT_EQ(body.GetItem(5).GetTarget(), mesh);  // shown, not owned

    // The same address, not just equal content: one stack was given to both and must not come back
    // as two.
    EXPECT_EQ(mesh->GetAttributes().get(), faces->GetAttributes().get());
    auto* color = dynamic_cast<TGxColorMaterialPrimAttr*>(mesh->FindAttribute(2).get());
    ASSERT_TRUE(color);
    EXPECT_EQ(color->GetColor(), GRxColor(1, 0.5f, 0, 1));
    EXPECT_EQ(color->GetPriority(), 3);
    auto* label = dynamic_cast<TGxWorkplaneLabelPrimAttr*>(mesh->FindAttribute(28).get());
    ASSERT_TRUE(label);
    EXPECT_EQ(label->GetLabel(), u"XY");

    EXPECT_EQ(mesh->GetPoints().size(), 3u);
    EXPECT_EQ(mesh->GetConnectivity().ToVector(), (std::vector<std::uint32_t>{0, 1, 2}));
    EXPECT_EQ(mesh->GetColors()[2], GRxColor(0, 0, 1, 1));
    ASSERT_TRUE(mesh->GetTextureCoordinates(1));
    EXPECT_EQ(mesh->GetTextureCoordinates(1).value()[1], (GRxTexCoord2{1, 0}));
    ASSERT_TRUE(mesh->GetModelProxy());
    EXPECT_EQ(mesh->GetModelProxy()->GetDisplayListItem().GetTarget(), mesh);
    auto* edge = dynamic_cast<TGxDisplayListPolyLine*>(body.GetItem(4).GetTarget());
    ASSERT_TRUE(edge);
    EXPECT_EQ(edge->GetPoints().size(), 3u);
    // The points reach (1, 1, 0), and the shift by (1, 2, 3) takes that to (2, 3, 3).
    EXPECT_EQ(body.BoundingBox().max, OlGePoint3d(2, 3, 3));
  }

  TGxDisplayList *body, *faces;
  TGxDisplayListMesh* mesh;
};

TEST_F(DisplayListDocumentTest, SurvivesADocument) {
  const RSeBytes bytes = database.Save();
  RSeDatabase restored;
  ASSERT_FALSE(restored.Restore(bytes).IsError());
  RSeSegment* loaded = restored.FindSegment(u"PmGraphicsSegment");
  ASSERT_TRUE(loaded);
  Check(*static_cast<TGxDisplayList*>(loaded->Root(1).GetTarget()));
}

TEST_F(DisplayListDocumentTest, ClonesShareNothingThatCanChange) {
  RSeCloneCommander commander;
  const auto copies = commander.Copy({body}, segment);
  ASSERT_EQ(copies.size(), 1u);
  auto* copy = static_cast<TGxDisplayList*>(copies[0]);
  Check(*copy);
  auto* meshCopy = static_cast<TGxDisplayListMesh*>(copy->GetItem(5).GetTarget());
  EXPECT_NE(meshCopy, mesh);
  EXPECT_NE(meshCopy->GetAttributes().get(), mesh->GetAttributes().get());
  EXPECT_EQ(meshCopy->GetPoints().data(), mesh->GetPoints().data());  // shared until one of them changes
  // The first write separates the arrays, so the original keeps 3 points and the copy has 4, also
  // after the original is gone.
  meshCopy->AddPoint({5, 5, 5});
  EXPECT_EQ(mesh->GetPoints().size(), 3u);
  delete body;
  EXPECT_EQ(meshCopy->GetPoints().size(), 4u);
  EXPECT_TRUE(copy->IsConsistent());
}

TEST_F(DisplayListDocumentTest, OptimizedListsShareNoItem) {
  TGxDisplayList* level = List();
  level->AddRemoteItem(mesh);  // another list's
  Line(level);
  // The remote mesh comes out as a copy that the new list owns, so deleting that list takes
  // meshCopy along and leaves mesh alone.
  const RSeRef<TGxDisplayList> copy = TGxDisplayListOptimizer(level).Apply(nullptr);
  ASSERT_TRUE(copy.HasTarget());
  ASSERT_EQ(copy->Size(), 2);
  const Item meshCopy = copy->GetItem(0);
  EXPECT_NE(meshCopy.GetTarget(), mesh);
  EXPECT_EQ(meshCopy->GetParent(), copy);
  delete copy.GetTarget();
  EXPECT_TRUE(meshCopy.IsTargetDeleted());
  EXPECT_FALSE(RSeRef<TGxDisplayListItem>(mesh).IsTargetDeleted());
}

TEST_F(DisplayListDocumentTest, RefusesListsThatContainEachOther) {
  TGxDisplayList* other = List();
  // The ring is body, faces, other and body again. Save refuses it; SaveUnchecked writes it all
  // the same, so that Restore has to find it by itself.
  faces->AddRemoteItem(other);
  other->AddRemoteItem(body);  // nobody sees that until the document is saved
  EXPECT_FALSE(body->IsConsistent());
  EXPECT_THROW(database.Save(), UTxException);
  RSeLayout layout;
  RSeDatabase restored;
  EXPECT_THROW(restored.Restore(database.SaveUnchecked(layout)), UTxException);
}

// Whatever a damaged file holds, it is refused or becomes lists that can be drawn, picked and deleted.
TEST_F(DisplayListDocumentTest, DamagedDocumentsDoNoHarm) {
  auto* indexed = RSe::New<TGxDisplayListIndexedMesh>(segment);
  indexed->SetCoordinateSet(RSe::New<TGxCoordinateSet>(segment, mesh->GetPoints()));
  indexed->SetCoordinateIndexSet(RSe::New<TGxCoordinateIndexSet>(segment, mesh->GetConnectivity().ToVector()));
  faces->Add(indexed);
  auto* edges = RSe::New<TGxDisplayListPolyLineSet>(segment);
  edges->AddPolyline(mesh->GetPoints());
  faces->Add(edges);
  TGxDisplayListBuilder::GenItemHotPoint(faces, {1, 1, 1}, 1);
  const RSeBytes sound = database.Save();

  // With a fixed seed the same bytes are damaged in every run, so the round in a failure message
  // can be repeated.
  std::mt19937 dice(11);
  int refused = 0;
  for (int round = 0; round < 400; ++round) {
    RSeBytes bytes{std::span<const std::uint8_t>(sound)};
    // Three bytes are overwritten: in odd rounds with any value, in even ones with 0 to 7, which
    // can more easily pass for a valid number.
    for (int i = 0; i < 3; ++i)
      bytes[dice() % bytes.size()] = static_cast<std::uint8_t>(round % 2 ? dice() : dice() % 8);
    RSeDatabase restored;
    try {
      restored.Restore(bytes);
    } catch (const UTxException&) {
      ++refused;
      continue;
    }
    RSeSegment* loaded = restored.FindSegment(u"PmGraphicsSegment");
    // The cast is checked because damage may have turned the root into something else. A lost
    // segment or list is acceptable and ends the round.
    auto* list = loaded ? RSe::Cast<TGxDisplayList>(loaded->Root(1).GetTarget()) : nullptr;
    if (!list) continue;
    ASSERT_TRUE(list->IsConsistent()) << round;
    GRxStateTarget target;
    TGxGraphicsContext view(&target);
    list->Draw(&view, nullptr);
    list->BoundingBox();
    // In an undamaged body this ray meets the mesh: less the shift, (1.2, 2.2) is (0.2, 0.2),
    // inside the triangle.
    TGxDLSelectionContext pick(nullptr, nullptr, {{1.2, 2.2, 10}, {1.2, 2.2, -10}}, {1.2, 2.2, 10}, 0.1);
    OlGePoint3d hit;
    list->Qualify(&pick, hit);
    delete list;
  }
  // Without a single refusal the damage would not have reached anything that Restore checks.
  EXPECT_GT(refused, 0);
}

}  // namespace
