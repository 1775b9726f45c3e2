/*
 * Checks scene documents, styles and the application object against real databases. PartDocument
 * either fills a database with a box and a red style or restores one from bytes, so a test can
 * save the first kind and compare it with the second. The style tests follow use counts through
 * assignment, copying and deletion, and the others cover the services a document lends to its
 * nodes, edit events, the type tree and the event at the end of the application.
 */
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/SVxApp.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/styles/FBxStyleRef.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <gtest/gtest.h>

// Something with a style, as parts have it.
class StyledPart : public RDxPart {
  RSE_CLASS(StyledPart)
 public:
  StyledPart() = default;
  explicit StyledPart(const RSeStream* stream) : RDxPart(stream) {}
  FBxStyleRef<FWxRenderingStyle> style;
};

// The tests that restore and copy a part expect its style to come along, so the field has to be
// registered.
RSE_REGISTER_FIELDS(StyledPart, RDxPart, RSeField(&Self::style))

namespace {

// A part document with one box in it, made or restored.
struct PartDocument {
  RSeDatabase database;
  FWxSceneDoc document{&database, IFxDocument::Part};

  PartDocument() {
    RSeSegment* scene = database.CreateSegment(u"PmGraphicsSegment");
    scene->AddRoot(RSe::New<TGxGroupNode>(scene));

    RSeSegment* model = database.CreateSegment(u"PmModelSegment");
    auto* partition = RSe::New<MIxPartition>(model);
    auto* body = RSe::New<RDxBody>(model);
    body->SetBody(mix::make_box(partition, {3, 2, 1}));
    auto* part = RSe::New<StyledPart>(model);
    // Roots are numbered from 1 in the order they are added, so the part is 1 and the body 2.
    // ModelRoot relies on this.
    model->AddRoot(part);
    model->AddRoot(body);

    auto* red = RSe::New<FWxRenderingStyle>(model, WString(u"Red"));
    red->SetRenderAttributes(GRxMaterial(GRxColor(1, 0, 0, 1)));
    red->SetTextureFileName(u"bricks.png");
    // Style() looks in this collection, so a style left out of it would not be found by name.
    document.GetStylesManager()->MakeCollection(FBxStylesManager::c_RenderingCollection, model)->AddStyle(red);
    part->style = FBxStyleRef<FWxRenderingStyle>(red);
  }
  // The document is made on an empty database that is filled only afterwards, so it has to find
  // its segment and scene later than its own construction.
  explicit PartDocument(const RSeBytes& stored) { EXPECT_FALSE(database.Restore(stored).IsError()); }

  // Gives null if the root is of another type. The model segment must exist, as it is used
  // unchecked.
  template <class T>
  T* ModelRoot(std::uint32_t number) {
    return dynamic_cast<T*>(database.FindSegment(u"PmModelSegment")->Root(number).GetTarget());
  }
  FWxRenderingStyle* Style(const WString& name) {
    auto* collection = document.GetStylesManager()->GetCollection(FBxStylesManager::c_RenderingCollection);
    return collection ? dynamic_cast<FWxRenderingStyle*>(collection->GetStyleByName(name)) : nullptr;
  }
};

}  // namespace

TEST(FWxSceneDoc, ComesBackWithBodyAndStyles) {
  PartDocument made;
  const MIxBODY body = made.ModelRoot<RDxBody>(2)->GetBody();
  ASSERT_EQ(mix::get_all_faces(body).size(), 6u);
  const RSeBytes stored = made.database.Save();
  // The first document stays alive beside the restored one, so the two body handles can be
  // compared.
  PartDocument restored(stored);

  ASSERT_TRUE(restored.document.SceneRoot().HasTarget());
  EXPECT_EQ(SVxDocUtil::DocumentOf(restored.document.SceneRoot()), &restored.document);
  EXPECT_EQ(restored.document.GetSegment()->Name(), u"PmGraphicsSegment");

  const MIxBODY again = restored.ModelRoot<RDxBody>(2)->GetBody();
  EXPECT_NE(again, body);
  // The whole handles differ, but their low 32 bits survive saving and restoring.
  EXPECT_EQ(static_cast<std::uint32_t>(again.Value()), static_cast<std::uint32_t>(body.Value()));
  EXPECT_EQ(mix::get_all_faces(again).size(), 6u);

  FWxRenderingStyle* red = restored.Style(u"Red");
  ASSERT_NE(red, nullptr);
  EXPECT_EQ(red->GetRenderAttributes(), GRxMaterial(GRxColor(1, 0, 0, 1)));
  EXPECT_EQ(red->GetTextureFileName(), u"bricks.png");
  // The restored part is the one user. A count that was stored and then raised again by the
  // restored reference would be 2.
  EXPECT_EQ(red->GetUseCount(), 1);
  EXPECT_EQ(restored.ModelRoot<StyledPart>(1)->style.GetTarget(), red);
}

TEST(FWxSceneDoc, OffersItsServicesToWhatLiesInIt) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"AmGraphicsSegment");
  auto* node = RSe::New<RDxNode>(segment);
  // The node is older than the document, so the link cannot be something set when the node was
  // made.
  EXPECT_EQ(SVxDocUtil::DocumentOf(node), nullptr);
  {
    FWxSceneDoc document(&database, IFxDocument::Assembly);
    SVxDocUtil::SetActiveDocument(&document);
    EXPECT_EQ(SVxDocUtil::DocumentOf(node), &document);
    // The set is fetched once and asked again after a service is removed, so it has to show the
    // current state.
    const RSeInterfaceSet* set = RSe::InterfaceSet(node);
    EXPECT_EQ(RSe::Find<IFxDocument>(set)->GetDocumentType(), IFxDocument::Assembly);
    EXPECT_FALSE(RSe::Find<IFxDocumentData>(set)->IsPartDocument());
    EXPECT_EQ(RSe::Find<IFxSegments>(set)->GetSegment(), segment);
    EXPECT_NE(RSe::Find<IFxMeshContext>(set)->GetBlendrixContext(), nullptr);
    // The node lies in the segment but was not added as a root.
    EXPECT_FALSE(document.SceneRoot().HasTarget());

    // A document may lack a service.
    FWx::InterfaceSet(&document)->Remove(UTxGuidForIFxDocument);
    EXPECT_EQ(RSe::Find<IFxDocument>(set), nullptr);
    // The document is still found, so the way to it does not depend on the IFxDocument entry that
    // was just removed.
    EXPECT_EQ(SVxDocUtil::DocumentOf(node), &document);
  }
  EXPECT_EQ(SVxDocUtil::DocumentOf(node), nullptr);
  EXPECT_EQ(SVxDocUtil::GetActiveDocument(), nullptr);
  // The node still has an interface set once the document is gone, but the document's services
  // have left it.
  EXPECT_EQ(RSe::InterfaceSet(node)->Find(UTxGuidForIFxStyles), nullptr);
}

TEST(FBxStyleRef, CountsItsUses) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"Styles");
  auto* red = RSe::New<FWxRenderingStyle>(segment, WString(u"Red"));
  auto* blue = RSe::New<FWxRenderingStyle>(segment, WString(u"Blue"));
  using Ref = FBxStyleRef<FWxRenderingStyle>;
  {
    // The empty reference c counts for nothing, so red has two uses.
    Ref a(red), b(a), c;
    EXPECT_EQ(red->GetUseCount(), 2);
    // This makes three uses of red; moving b to blue brings it back to two.
    c = b;
    b = Ref(blue);
    // Assigning a reference to itself must neither lose nor add a use.
    a = *&a;
    EXPECT_EQ(red->GetUseCount(), 2);
    EXPECT_EQ(blue->GetUseCount(), 1);
    // Deleting a style that is still in use is allowed, and the reference can tell that its target
    // is gone.
    blue->Delete();
    EXPECT_TRUE(b.IsTargetDeleted());
  }
  EXPECT_EQ(red->GetUseCount(), 0);
}

TEST(FBxStyleRef, LeadsCopiesToTheStyleThatIsCopiedToo) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"Styles");
  auto* red = RSe::New<FWxRenderingStyle>(segment, WString(u"Red"));
  auto* part = RSe::New<StyledPart>(segment);
  part->style = FBxStyleRef<FWxRenderingStyle>(red);

  // The copies come in the order of the originals: the part first, then the style.
  const std::vector<RSeVMeta*> both = RSeCloneCommander().Copy({part, red}, segment);
  auto* copiedStyle = dynamic_cast<FWxRenderingStyle*>(both[1]);
  EXPECT_EQ(dynamic_cast<StyledPart*>(both[0])->style.GetTarget(), copiedStyle);
  // Each style has one part: red the original, its copy the copied part.
  EXPECT_EQ(std::pair(red->GetUseCount(), copiedStyle->GetUseCount()), std::pair(1, 1));

  // With the style left out of the copying, the new part shares red, which then has two uses.
  const std::vector<RSeVMeta*> alone = RSeCloneCommander().Copy({part}, segment);
  EXPECT_EQ(dynamic_cast<StyledPart*>(alone[0])->style.GetTarget(), red);
  EXPECT_EQ(red->GetUseCount(), 2);
}

TEST(FWxStyle, TellsItsFollowersOnceAfterAnEdit) {
  struct Follower : RSeObjectObserver {
    std::vector<std::uint16_t> edits;
    bool OnEvent(const RSeEvent* event) override {
      if (const auto* edit = dynamic_cast<const FWxStyleEditEvent*>(event)) edits.push_back(edit->EditWord());
      return true;
    }
  } follower;
  // The follower is declared before the style, so it outlives the style that reports to it.
  FWxRenderingStyle style(WString(u"Red"));
  RSeNotifier::NotifyOnEventTo(&style, ~0ull, &follower);
  // Nothing has been edited yet, so this must send no edit event. Of the two calls after
  // MarkEdited(7), the first sends 7 and the second nothing.
  style.UpdateDependents();
  style.MarkEdited(7);
  style.UpdateDependents();
  style.UpdateDependents();
  EXPECT_EQ(follower.edits, (std::vector<std::uint16_t>{7}));
}

TEST(FWxRenderingStyle, CopiesUnderAnotherName) {
  FWxRenderingStyle red(WString(u"Red"));
  red.SetBumpMapScale(3);
  // Gives red a use that the copy must not take over; its own count is still 0 further down.
  red.IncrementUseCount();
  const RSeRef<FWxRenderingStyle> copy = FWxRenderingStyle::CreateStyle(RSe::TransientSegment(), u"Copy", 0, &red);
  EXPECT_EQ(copy->GetStyleName(), u"Copy");
  EXPECT_EQ(copy->GetBumpMapScale(), 3);
  EXPECT_FALSE(red == *copy.GetTarget());
  copy->SetStyleName(u"Red");
  // With equal names the two are equal although red has one use and the copy none, so the name
  // takes part in the comparison and the use count does not.
  EXPECT_TRUE(red == *copy.GetTarget());
  copy->SetRefraction(2);
  EXPECT_FALSE(red == *copy.GetTarget());
  EXPECT_EQ(copy->GetUseCount(), 0);
  copy->Delete();
  EXPECT_TRUE(copy.IsTargetDeleted());
}

TEST(ModelObjects, KnowTheirPlace) {
  const RSeMetaType* hole = RSeMetaType::Get(WString(u"DLxHoleTag"));
  ASSERT_NE(hole, nullptr);
  // The tag has several bases, and each must be found by its registered name.
  for (const char16_t* base : {u"DLxLeaderTextInstance", u"DUxEmblem", u"RSeIDed"})
    EXPECT_TRUE(RSeMetaType::Get(WString(base))->IsMetaBaseOf(hole));
  EXPECT_FALSE(RSeMetaType::Get(WString(u"RDxNode"))->IsMetaBaseOf(hole));
}

TEST(SVxApp, AnnouncesItsEnd) {
  struct Cleaner : RSeOneObjectObserver {
    using RSeOneObjectObserver::RSeOneObjectObserver;
    int ends = 0;
    // The comparison adds 1 only for event 1545 with IsPre() set, so a later announcement of the
    // same event would not be counted twice. The result is the running count turned into a bool.
    bool OnEvent(const RSeEvent* event) override { return ends += event->Event() == 1545 && event->IsPre(); }
  } cleaner(SVxApp::Get(), 1ull << 60, 1, 0, nullptr);
  SVxApp::Get()->End();
  EXPECT_EQ(cleaner.ends, 1);
}
