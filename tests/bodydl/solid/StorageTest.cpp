/*
 * Checks what survives when a display list is saved, loaded, copied or read from older layouts.
 * Stored builds a document with a 3 by 2 by 1 box and roots an Owner in its graphics segment; Save
 * turns the document into bytes, a second Document reads them, and ListIn fetches the list from
 * there. A loaded list works without the modeller until Activate binds it to its body. Levels
 * differ by their saved mark: saved ones are written, while others live only in memory and in
 * copies. The tests with StoreAs replace the writer of one type to produce old data and then load
 * it.
 */
#include "bodydl/engine/PMxFaceProxy.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/core/Registry.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/view/TGxToleranceList.h"
#include "tests/support/BodyDL.h"
#include "tests/support/OldPart.h"
#include "tests/support/Settings.h"

#include <algorithm>
#include <functional>
#include <map>
#include <random>
#include <ranges>

namespace {

// As nodes do: embeds a display list.
class Owner : public RSeIDed {
  RSE_CLASS(Owner)
 public:
  Owner() = default;
  // Reads the base first and the list after it, from the one stream that both share.
  explicit Owner(const RSeStream* stream) : RSeIDed(stream), list(stream) {}
  TGxBodyDisplayList list;
};

}  // namespace

template <>
struct RSeRow<Owner> {
  using Parent = RSeIDed;
  using Embedded = std::tuple<TGxBodyDisplayList>;
  static constexpr UTxLiteralStr name = u"BodyDLOwner";
  static constexpr std::tuple fields{RSeField(&Owner::list)};
};
RSE_REGISTER(Owner)

namespace {

// A document with a box whose display list is stored.
struct Stored {
  // The members are initialised in this order and each needs those before it: the body needs the
  // partition, the owner the graphics segment, and the two references the owner.
  Document part;
  MIxBODY body = mix::make_box(part.Partition(), {3, 2, 1});
  Owner* owner = RSe::New<Owner>(part.Graphics());
  TGxBodyDisplayList& list = owner->list;
  TGxBodyDLBuilder& builder = *list.GetBuilder();

  Stored() {
    // Makes the owner reachable from the segment, which is how ListIn finds it again after
    // loading.
    part.Graphics()->AddRoot(owner);
    // The 7 is user data, which a later test reads back from a loaded face.
    for (const MIxFACE& face : mix::get_all_faces(body)) list.AddFace(face, nullptr, 7, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) list.AddEdge(edge, nullptr, 0, true);
  }
  std::int32_t Fill(double tolerance, bool isSaved) {
    const std::int32_t level = builder.AddLevel({tolerance, 0, 0}, isSaved);
    builder.PopulateLevelOfDetail(level);
    return level;
  }
};

// Takes the root that was added last, so a test that adds another Owner is given that one. The
// cast is unchecked: the last root has to be an Owner.
TGxBodyDisplayList& ListIn(const Document& part) {
  return static_cast<Owner*>(part.Graphics()->Root(part.Graphics()->Roots()).GetTarget())->list;
}

// Counts faces and edges together, 18 for a full box, by adding one for each entity that has an
// item at the level.
std::int32_t ItemsAt(TGxBodyDisplayList& list, std::int32_t level) {
  std::int32_t count = 0;
  ForEachEntity(list.GetBuilder()->GetDisplayList(),
                [&](BodyEntity& entity) { count += entity.ItemAt(level) != nullptr; });
  return count;
}

class StorageTest : public SettingsTest {};

}  // namespace

TEST_F(StorageTest, SavedLevelsShowBeforeTheModellerIsThere) {
  Stored box;
  // Filled just like the saved level, so that the saved mark is the only reason for its absence
  // after loading.
  const std::int32_t unsaved = box.Fill(0.001, false);
  const std::int32_t saved = box.Fill(0.01, true);
  box.list.SetFaceColor({1, 0, 0, 1}, 2);

  Document loaded(box.part.Save());
  TGxBodyDisplayList& list = ListIn(loaded);
  TGxBodyDLBuilder& builder = *list.GetBuilder();
  EXPECT_TRUE(list.IsConsistent());
  EXPECT_FALSE(builder.IsActive());
  EXPECT_FALSE(list.GetFixIncompleteLODs());
  EXPECT_TRUE(builder.IsLODComplete(saved));
  // The unsaved level is not merely empty after loading; its number is no longer valid at all.
  EXPECT_FALSE(builder.GetLODs().IsValid(unsaved));
  EXPECT_EQ(ItemsAt(list, saved), 18);
  EXPECT_EQ(ItemsAt(list, unsaved), 0);
  EXPECT_EQ(list.GetBoundingBox().max.x, 3);
  const auto look = list.GetAttributes(BodyGroup::Faces, false)->Find(TGxPrimitiveAttrType::ColorMaterial);
  EXPECT_EQ(dynamic_cast<TGxColorMaterialPrimAttr&>(*look).GetColor().red, 1);

  // Bound to the body of its own document.
  EXPECT_TRUE(list.Activate(loaded.Partition()));
  const MIxFACE face = mix::get_all_faces(loaded.Partition()->GetBodies().front()).front();
  ASSERT_NE(list.GetEntityItem({face, 255}), nullptr);
  // This is the value given to AddFace in Stored, so the entity found through the body's face is
  // the stored one and not a new one.
  EXPECT_EQ(list.GetEntityItem({face, 255})->GetUserData(), 7);
  EXPECT_TRUE(list.IsConsistent());
}

TEST_F(StorageTest, WhatOnlyClaimsToBeAFaceIsRefused) {
  Stored box;
  // Files a plain mesh under a face's identifier. Saving accepts it, and it is the reading that
  // has to notice the wrong type and throw.
  box.builder.GetFaceList()->Add(RSe::New<TGxDisplayListMesh>(box.owner), BodyItemId::Of(BodyItemId::Face));
  RSeDatabase loaded;
  EXPECT_THROW(loaded.Restore(box.part.Save()), UTxException);
}

TEST_F(StorageTest, HowAListIsToBeDrawnIsStoredAndHowItWasDrawnLastIsNot) {
  Stored box;
  const auto aspects = {BodyDLEngine::NoGeometryResourcesAspect, BodyDLEngine::CoalescedItemsAspect,
                        BodyDLEngine::AnalysisAspect};
  // All three are set alike, and only the first may still be set after loading.
  for (const auto aspect : aspects) box.builder.SetAspect(aspect, true);
  const Document loaded(box.part.Save());
  for (const auto aspect : aspects)
    EXPECT_EQ(ListIn(loaded).GetBuilder()->HasAspect(aspect), aspect == BodyDLEngine::NoGeometryResourcesAspect);
}

TEST_F(StorageTest, CopiesStandOnTheirOwn) {
  Stored box;
  const std::int32_t saved = box.Fill(0.01, true);
  const std::int32_t unsaved = box.Fill(0.001, false);
  RSeCloneCommander commander;
  // The copy goes into the same segment but is not yet a root, so until then nothing but this
  // pointer leads to it.
  auto* copy = static_cast<Owner*>(commander.Copy({box.owner}, box.part.Graphics()).front());
  TGxBodyDisplayList& list = copy->list;
  EXPECT_TRUE(list.IsConsistent());
  EXPECT_EQ(ItemsAt(list, saved), 18);
  // A copy in memory takes unsaved levels along too, unlike a file.
  EXPECT_EQ(ItemsAt(list, unsaved), 18);
  EXPECT_TRUE(list.GetBuilder()->IsLODComplete(unsaved));

  // Now the last root, so ListIn returns the copy and no longer the original.
  box.part.Graphics()->AddRoot(copy);
  const Document loaded(box.part.Save());
  EXPECT_EQ(ItemsAt(ListIn(loaded), saved), 18);
  EXPECT_EQ(ItemsAt(ListIn(loaded), unsaved), 0) << "the copy stores no more than the original";
  EXPECT_TRUE(ListIn(loaded).IsConsistent());

  // Emptying the original shows that the two share neither items nor binding: the copy stays full
  // and active.
  box.list.ClearAll();
  EXPECT_EQ(ItemsAt(list, saved), 18);
  EXPECT_TRUE(list.GetBuilder()->IsActive());
  EXPECT_TRUE(list.IsConsistent());
}

// Faces are slices of merged arrays, which edits, copies and emptied levels leave behind at any time.
TEST_F(StorageTest, WhateverHappensToALevelItsFacesReadAsNewOnes) {
  // Writes out the point of every corner instead of comparing arrays: indices {0, 1, 2, 0, 2, 3}
  // give six points. Where a face's slice begins and how its points are numbered thus make no
  // difference, while the order of the triangles does.
  const auto facesOf = [](TGxBodyDisplayList& list, std::int32_t level) {
    std::map<std::int32_t, std::vector<GRxPoint3f>> corners;
    ForEachEntity<TGxBodyDLEntity>(list.GetBuilder()->GetFaceList(), [&](TGxBodyDLEntity& face) {
      const auto& mesh = dynamic_cast<TGxDisplayListMesh&>(*face.ItemAt(level));
      for (const std::uint32_t corner : mesh.GetConnectivity())
        corners[face.GetPassiveId()].push_back(mesh.GetPoints()[corner]);
    });
    return corners;
  };
  Stored box;
  const std::int32_t level = box.Fill(0.01, true), other = box.Fill(0.001, false);
  // The reference is taken from the fresh level before anything is changed, and every later
  // reading is held against it.
  const auto asNew = facesOf(box.list, level);
  const std::vector<MIxFACE> faces = mix::get_all_faces(box.body);

  MIxFACE face;
  // The changes capture by reference, so each acts on whatever face the loop has just chosen.
  const std::function<void()> changes[] = {
      [&] {
        box.list.InvalidateEntity({face, MIxDualCurrency::c_anyType});
      },
      [&] { box.list.DeleteFace(face, true), box.list.AddFace(face, nullptr, 0, false); },
      [&] { box.list.DeleteFace(face, false), box.list.AddFace(face, nullptr, 0, true); },
      [&] { box.list.GetAttributes(face, true)->Push(new TGxColorMaterialPrimAttr(GRxColor(1, 0, 0, 1), 1)); },
      [&] { box.list.InvalidateCoalesced(); },
      [&] { box.list.CompactLists(); },
      [&] {
        box.builder.PopulateLevelOfDetail(box.list.GetEntityItem({face, 255}), level, false);
      },
      [&] { box.builder.PopulateLevelOfDetail(other); },
      [&] { box.builder.DeleteLevel(other), box.builder.AddLevel({0.001}); },
  };
  // A fixed seed gives the same sequence at every run, so a failing round can be repeated. The
  // remainder is used for choosing because the standard fixes the numbers of mt19937 but not those
  // of its distributions.
  std::mt19937 random(1);
  for (std::int32_t round = 0; round < 40; ++round) {
    SCOPED_TRACE(round);
    // Three changes pile up before anything is refilled, so a change often meets a level that is
    // incomplete or a merged array that is out of date.
    for (std::int32_t i = 0; i < 3; ++i) {
      face = faces[random() % faces.size()];
      changes[random() % std::size(changes)]();
      ASSERT_TRUE(box.list.IsConsistent());
    }
    // Copied before the level is refilled, so the copy inherits the damage and has to be mended by
    // itself. It is not made a root, hence the unique_ptr that deletes it at the end of the round.
    const std::unique_ptr<RSeVMeta> copy(RSeCloneCommander().Copy({box.owner}, box.part.Graphics()).front());
    for (TGxBodyDisplayList* list : {&box.list, &static_cast<Owner&>(*copy).list}) {
      list->GetBuilder()->PopulateLevelOfDetail(level);
      ASSERT_TRUE(list->IsConsistent());
      EXPECT_TRUE(facesOf(*list, level) == asNew);
      EXPECT_TRUE(list->GetBoundingBox().max == OlGePoint3d(3, 2, 1));
    }
    const Document loaded(box.part.Save());
    // The loaded list is read without being filled, so the file must already hold every face as it
    // was when new.
    EXPECT_TRUE(facesOf(ListIn(loaded), level) == asNew);
  }
}

TEST_F(StorageTest, OldEntitiesAreFoundByTheirPositions) {
  Stored box;
  box.Fill(0.01, true);
  std::int32_t faces = 0, edges = 0;
  StoreAs<TGxBodyDLEntity>(box.part, 1, [&](const TGxBodyDLEntity& entity, RSeStream& stream) {
    // The old layout names an entity by its place among its own kind, times 4: the third face
    // writes 8, and so does the third edge. The counters run on between calls, so the document can
    // be saved only once with this writer.
    stream.Write(4 * (entity.IsFace() ? faces++ : edges++));
    stream.Write(entity.GetUserData());
  });
  StoreBuildersWithPlaces(box.part);
  StoreAs<TGxBodyLODSpec>(box.part, 0,
                          [](const TGxBodyLODSpec& spec, RSeStream& stream) { stream.Write(spec.tolerance); });

  Document loaded(box.part.Save());
  TGxBodyDisplayList& list = ListIn(loaded);
  const MIxBODY body = loaded.Partition()->GetBodies().front();
  EXPECT_EQ(list.GetBuilder()->GetLODs().SpecOf(0).tolerance, 0.01);
  // The refusal must leave the list as it was, since the same list is activated with the right
  // body next.
  EXPECT_FALSE(list.ActivatePreR6({})) << "a body that lost its faces";
  EXPECT_TRUE(list.ActivatePreR6(body));
  EXPECT_TRUE(list.IsConsistent());
  std::int32_t position = 0;
  ForEachEntity<TGxBodyDLEntity>(list.GetBuilder()->GetFaceList(), [&](TGxBodyDLEntity& face) {
    // Faces have to be bound in the order in which the body lists them, as the place was all that
    // the file knew.
    EXPECT_EQ(face.GetEntity().GetEntity(), mix::get_all_faces(body)[position++]);
  });
}

TEST_F(StorageTest, SavedLevelsFollowTheWantedTolerances) {
  Stored box;
  const std::int32_t unsaved = box.Fill(0.5, false);
  const std::int32_t kept = box.Fill(0.01, true);
  box.Fill(0.1, true);
  TGxToleranceList wanted;
  // Five percent off the saved 0.01, which is near enough to keep that level. The 0.1 level is not
  // wanted and goes, 0.001 is added, and the unsaved 0.5 is left alone.
  wanted.Add(0.0105);
  wanted.Add(0.001);
  box.list.SetMustBeSavedTolerances(wanted);
  EXPECT_TRUE(box.builder.IsLODComplete(kept)) << "near enough";
  EXPECT_TRUE(box.builder.IsLODComplete(unsaved));
  TGxToleranceList now;
  box.list.GetMustBeSavedTolerances(now);
  ASSERT_EQ(now.Size(), 2);
  // The tolerance reported is that of the level that was kept, 0.01, and not the 0.0105 that was
  // asked for.
  EXPECT_EQ(now[0], 0.01);
  EXPECT_EQ(now[1], 0.001);
  EXPECT_TRUE(box.list.IsConsistent());

  Document loaded(box.part.Save());
  wanted.Clear();
  wanted.Add(0.1);
  ListIn(loaded).SetMustBeSavedTolerances(wanted);
  // The loaded list has not been activated, so giving up its only filled level would leave nothing
  // to show.
  EXPECT_TRUE(ListIn(loaded).GetBuilder()->IsLODComplete(kept)) << "nobody could fill another";

  ListIn(loaded).ClearAll();  // as by a change that comes before anybody has activated it
  ListIn(loaded).GetMustBeSavedTolerances(now);
  EXPECT_EQ(now.Size(), 2);
}

TEST_F(StorageTest, NothingIsKeptOfALevelThatAWrapWentAround) {
  preferences.SetMinIcosaWrapTolerance(0.05);
  Stored box;
  box.Fill(0.001, true);
  // Coarser than the 0.05 set above, so this level takes over the items of the fine one instead of
  // having its own made.
  const std::int32_t wrap = box.Fill(0.2, false);
  ASSERT_EQ(ItemsAt(box.list, wrap), 18);
  Document loaded(box.part.Save());
  EXPECT_EQ(ItemsAt(ListIn(loaded), wrap), 0);
  EXPECT_TRUE(ListIn(loaded).IsConsistent());

  TGxToleranceList others;
  others.Add(0.01);
  // The fine level is not among the wanted ones and goes, and here the borrowed items go with it.
  box.list.SetMustBeSavedTolerances(others);
  EXPECT_EQ(ItemsAt(box.list, wrap), 0);
  EXPECT_TRUE(box.list.IsConsistent());
}

TEST_F(StorageTest, BeforeASaveTheSavedLevelsAreFilled) {
  Stored box;
  // The first call only sets up a saved level; it takes the second one to fill it.
  box.list.FillInRequiredDisplayLists();
  EXPECT_TRUE(box.builder.GetLODs().HasSavedLevel());
  EXPECT_EQ(ItemsAt(box.list, 0), 0) << "never drawn";
  box.list.FillInRequiredDisplayLists();
  EXPECT_EQ(ItemsAt(box.list, 0), 18);

  // A box has the same triangles at every level, so one is enough.
  TGxToleranceList both;
  both.Add(0.011111111);
  both.Add(0.1);
  box.list.SetMustBeSavedTolerances(both);
  box.list.FillInRequiredDisplayLists();
  // Of the two wanted levels only level 0 is filled, and the list has to be consistent with the
  // other left empty.
  EXPECT_TRUE(box.builder.IsLODComplete(0));
  EXPECT_FALSE(box.builder.IsLODComplete(1));
  EXPECT_TRUE(box.list.IsConsistent());
}

TEST_F(StorageTest, ALevelThatWasEmptiedForSavingCostsNoCoarserOneItsPlace) {
  ShownBody ring([](const auto& partition) { return mix::make_torus(partition, 2, 1); });
  // The levels are numbered 0, 1, 2 in this order. Level 1 is so close to level 0 that it stays
  // empty, and level 2 must be filled in spite of that empty neighbour.
  for (const double tolerance : {0.001, 0.0012, 0.03}) ring.builder.AddLevel({tolerance}, true);
  ring.list.FillInRequiredDisplayLists();
  EXPECT_TRUE(ring.builder.IsLODComplete(0));
  EXPECT_FALSE(ring.builder.IsLODComplete(1));
  EXPECT_TRUE(ring.builder.IsLODComplete(2));
}

TEST_F(StorageTest, TolerancesForcedForDebuggingTouchSavedLevelsOnly) {
  Stored box;
  box.part.SceneDoc().GetStylesManager()->SetUseEnhancedMeshes(true);
  const std::int32_t unsaved = box.Fill(0.01, false);
  box.Fill(0.0105, true);
  // Equal to the tolerance of the unsaved level, to tempt the code into using that one. Instead
  // the saved level 1 moves from 0.0105 to 0.01, and the number of levels stays at 2.
  TGxDebugPreferences::s_overrideSavedLevels.Add(0.01);
  box.list.FillInRequiredDisplayLists();
  const TGxBodyDLLODSet& levels = box.builder.GetLODs();
  ASSERT_EQ(levels.GetNumLevels(), 2);
  EXPECT_TRUE(levels.IsComplete(unsaved) && !levels.IsMustBeSaved(unsaved));
  // Not enhanced, although the styles manager asks for enhanced meshes.
  EXPECT_TRUE(levels.IsComplete(1) && levels.IsMustBeSaved(1) && !levels.IsEnhanced(1));
  EXPECT_EQ(levels.SpecOf(1).tolerance, 0.01);
}

TEST_F(StorageTest, LevelsCanLieInSegmentsOfTheirOwn) {
  TGxDebugPreferences::s_useMultiSeg = true;
  Stored box;
  // The name becomes the first part of the segment's name, followed by the level's number, as in
  // Part_LOD_seg_1.
  box.part.Graphics()->SetOwnerName(u"Part");
  box.Fill(0.01, false);
  TGxToleranceList one;
  one.Add(0.02);
  box.list.SetMustBeSavedTolerances(one);
  const RSeBytes stored = box.part.Save();  // fills the level first
  const TGxBodyDLEntity* face = box.list.GetEntityItem({mix::get_all_faces(box.body).front(), 255});
  RSeSegment* segment = RSe::SegmentOf(face->ItemAt(1));
  ASSERT_NE(segment, nullptr);
  EXPECT_EQ(segment->Name(), u"Part_LOD_seg_1");
  // The unsaved level has no segment of its own, and its items stay with the display list.
  EXPECT_EQ(RSe::SegmentOf(face->ItemAt(0)), box.part.Graphics());

  Document loaded(stored);
  TGxBodyDisplayList& list = ListIn(loaded);
  // The level must point to the segment of the database it was loaded into, found there by the
  // same name.
  EXPECT_EQ(list.GetBuilder()->GetLODs().At(1)->segment, loaded.Database().FindSegment(u"Part_LOD_seg_1"));
  EXPECT_TRUE(list.GetBuilder()->IsLODComplete(1));
  EXPECT_TRUE(list.IsConsistent());
}

TEST_F(StorageTest, OldColoursOfFacesGiveWayToThoseOfTheBody) {
  Stored box;
  box.Fill(0.01, true);
  const std::vector<MIxFACE> faces = mix::get_all_faces(box.body);
  // One attribute object serves two faces, so its priority must be changed once and not once for
  // each face that holds it: 1 becomes 2 for both.
  auto* shared = RSe::New<TGxColorMaterialPrimAttr>(box.owner, GRxColor(1, 0, 0, 1), 1);
  for (const std::size_t i : {0, 1}) box.list.GetAttributes(faces[i], true)->Push(shared);
  box.list.GetAttributes(faces[2], true)->Push(RSe::New<TGxColorMaterialPrimAttr>(box.owner, GRxColor(1, 0, 0, 1), 0));
  // Writes the older layout field by field: the display list, two empty references and then the
  // builder. The reader depends on this order.
  StoreAs<TGxBodyDisplayList>(box.part, 0, [&](const TGxBodyDisplayList&, RSeStream& stream) {
    stream.Write(RSeRef<TGxDisplayList>(box.builder.GetDisplayList()));
    for (int i = 0; i < 2; ++i) stream.Write(RSeRef<TGxDisplayList>());
    RSeCodec<TGxBodyDLBuilder>::Save(box.builder, stream);
  });
  const RSeBytes stored = box.part.Save();

  // A bare database instead of a Document, because the mark for old priorities has to be set
  // before the bytes are read.
  RSeDatabase loaded;
  loaded.SetHasOldColorPriorities(true);
  loaded.Restore(stored);
  RSeSegment* graphics = loaded.FindSegment(u"PmGraphicsSegment");
  TGxBodyDisplayList& list = static_cast<Owner*>(graphics->Root(graphics->Roots()).GetTarget())->list;
  const auto priority = [&](std::int32_t face) {
    return list.GetBuilder()
        ->GetFaceList()
        ->GetItem(face)
        ->FindAttribute(TGxPrimitiveAttrType::ColorMaterial)
        ->GetPriority();
  };
  EXPECT_EQ(priority(0), 2);
  EXPECT_EQ(priority(1), 2);
  // A priority of 0 is not raised, so only the colours stored with 1 are affected.
  EXPECT_EQ(priority(2), 0);
}

TEST_F(StorageTest, FaceProxiesAndDrawAttributesComeBack) {
  Document part;
  auto* proxy = RSe::New<PMxSimpleFaceProxy>(part.Graphics(), std::vector<NMxFeatureId>{{3, 4}, {5, 6}},
                                             OlGePoint3d(1, 2, 3), OlGeVector3d::kZAxis);
  RDxPassiveOccPath path;
  path.PushBack(8);
  path.PushBack(9);
  proxy->SetRelativePath(path);
  // An empty path does not replace one that has been set: 8 and 9 are expected after loading.
  proxy->SetRelativePath({});
  proxy->SetBodyId(12);
  auto* look = RSe::New<PMxPartDrawAttr>(part.Graphics());
  look->SetDrawMode(PMxPartDrawAttr::WireFrame);
  auto* item = RSe::New<TGxDisplayList>(part.Graphics());
  item->SetModelProxy(proxy);
  part.Graphics()->AddRoot(item);
  auto stack = SmartPtr(RSe::New<TGxAttributeStack>(part.Graphics()));
  stack->Push(look);
  part.SceneRoot()->SetAttributeStack(stack);

  Document loaded(part.Save());
  const auto stored = loaded.Graphics()->Root(loaded.Graphics()->Roots());
  const auto back = static_cast<TGxDisplayList*>(stored.GetTarget())->GetModelProxy();
  const auto& face = dynamic_cast<PMxSimpleFaceProxy&>(*back);
  EXPECT_EQ(face.GetFeatureIds(), proxy->GetFeatureIds());
  EXPECT_EQ(face.GetRelativePath().InstanceIds(), path.InstanceIds());
  EXPECT_EQ(face.GetBodyId(), 12u);
  EXPECT_EQ(face.GetPoint(), OlGePoint3d(1, 2, 3));
  // Found by its C++ type, so the stored attribute must come back as the same class and not as a
  // base of it.
  const auto attribute = loaded.SceneRoot()->GetAttributeStack()->Find(typeid(PMxPartDrawAttr));
  EXPECT_EQ(dynamic_cast<PMxPartDrawAttr&>(*attribute).GetDrawMode(), PMxPartDrawAttr::WireFrame);
}

TEST_F(StorageTest, AnUnknownDrawModeIsNotDumped) {
  for (const std::int32_t mode : {0, 1, 2}) {
    PMxPartDrawAttr look;
    look.SetDrawMode(static_cast<PMxPartDrawAttr::EDrawMode>(mode));
    RSeDumpAttrs dump;
    look.Dump_Attributes(dump);
    // The comparison gives 1 or 0, which is the number of entries expected: one for modes 0 and 1,
    // none for 2, which is cast in from outside the known ones.
    EXPECT_EQ(std::ranges::count(dump.Attrs() | std::views::keys, WString(u"DrawMode")), mode < 2);
  }
}
