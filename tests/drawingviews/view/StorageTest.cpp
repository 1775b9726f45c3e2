/*
 * Checks that a view survives storage: saved and loaded as it is, cloned, or rewritten in the
 * layout of an older version and then loaded. StoreAs replaces the stored form of one class by
 * what a lambda writes field by field, and Reload opens the saved bytes as a second document in
 * which the copy is examined. The fixture's view has one model body, one reference body, a name
 * and a picture of 2 by 3. Further tests watch which migrators get queued and what is handed to
 * the application's own migration interface.
 */
#include "drawingviews/view/DLxEdgeVisibilityList.h"
#include "framework/core/Children.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/services/IFxDLx1999MigrateUtil.h"
#include "host/runtime/RSeCodec.h"
#include "host/runtime/RSeMigration.h"
#include "tests/drawingviews/ViewFixture.h"
#include "tests/support/OldVersion.h"

namespace {

// The codec follows from the argument's type, so the type at the call decides the stored form:
// 0x321u goes out as an unsigned number, true as a bool, and text has to be wrapped in WString
// first.
template <class M>
void Write(RSeStream& stream, const M& value) {
  RSeCodec<M>::Save(value, stream);
}

class StoredViews : public ViewTest {
 protected:
  // Owns the document that the views returned by Reload live in.
  std::optional<Document> loaded;
  const BBox box{{21, 16, 0}, {22, 17, 1}};

  StoredViews() {
    Add(Box(), {1, 2, 3});
    Add(Box(), {}, DLxViewEnums::ReferenceBody);
    view.SetBrowserViewName(u"Front");
    view.Invalidate(true, TGxSceneNode::Rebuild);
    view.GetCachedImage()->GetNewBlankImage()->SetSize(2, 3);
    view.GetCachedImage()->SetValid(true);
  }

  // The returned view belongs to the loaded document, so the next Reload ends it and references to
  // it must not be kept across calls.
  View& Reload() {
    loaded.reset();
    loaded.emplace(drawing.Save());
    return *FindChild<View>(*loaded->SceneRoot().GetTarget()).GetTarget();
  }

  // Every flag that the version knows is on, and the face list has a gap.
  View& ReloadAs(std::uint16_t version, std::int32_t style = 2) {
    StoreAs<View>(drawing, version, [=, this](const View& old, RSeStream& stream) {
      // Both ends count: is(16) covers 16 and 17, is(3, 3) version 3 alone.
      const auto is = [version](int first, int last = 17) { return version >= first && version <= last; };
      // The empty first slot is the gap. Version 17 keeps it and loads two entries; the versions
      // before it load only the real one.
      const View::BodyLists faces{{}, old.GetFaceList()[0]};
      // The order of the writes is the stored layout, so a line moved here shifts what is read for
      // the fields after it. From 16 on the flags are one number ahead of the face list; before
      // that they are single bools on both sides of it.
      if (is(16)) Write(stream, 0x321u), Write(stream, faces);
      else Write(stream, true), Write(stream, false), Write(stream, faces), Write(stream, false), Write(stream, true);
      if (is(2)) Write(stream, old.GetReferenceBodyList());
      if (is(3, 3)) Write(stream, faces);
      if (is(4, 5)) Write(stream, true), Write(stream, true);
      if (is(5)) Write(stream, WString(u"Old"));
      if (is(6)) Write(stream, old.GetCachedImage());
      if (is(7)) Write(stream, style);
      if (is(9)) Write(stream, box);
      if (is(10, 11)) Write(stream, BBox({}, {9, 9, 9}));
      if (is(13, 15)) Write(stream, true);
      if (is(14, 15)) Write(stream, true);
    });
    return Reload();
  }

  static std::uint32_t FlagsOf(const View& any) {
    std::uint32_t flags = 0;
    // The bit is shifted until it drops out of the 32-bit number and becomes 0, which ends the
    // loop after 32 flags.
    for (std::uint32_t flag = 1; flag; flag <<= 1) flags |= any.IsViewFlagOn(flag) ? flag : 0;
    return flags;
  }

  // As a viewer reads it, and as the view was saved.
  void ExpectAllOfIt(View& copy) {
    const View::Extra viewer;
    // Compares the entire set, so a flag too many fails just like a missing one.
    EXPECT_EQ(FlagsOf(copy), 0x121u);
    EXPECT_EQ(copy.GetBrowserViewName(), u"Front");
    EXPECT_EQ(copy.GetViewStyle(), DLxViewEnums::eHiddenLine);
    EXPECT_EQ(copy.GetLightingStyleId(), UTxGUID::FromName(u"Lamps"));
    // The model body reaches x = 1 + 4 = 5 and z = 3 + 3 = 6. At scale 2 these become 10 and 12 on
    // the sheet, with a margin of 0.5 added. The depth of -10 comes from the reference body at the
    // origin, so that one counts as well.
    EXPECT_EQ(copy.GetPersistentShadedModelBBox().max, OlGePoint3d(10.5, 12.5, -10));
    EXPECT_EQ(copy.GetCachedScale(), 1);
    EXPECT_EQ(copy.GetCachedImage()->GetImage()->GetHeight(), 3);
    EXPECT_TRUE(copy.GetRasterNode3D().HasTarget());
    ASSERT_EQ(copy.GetFaceList().size() + copy.GetReferenceBodyList().size(), 2u);
    EXPECT_EQ(copy.GetFaceList()[0]->BodyTransform().translation(), OlGeVector3d(1, 2, 3));
    EXPECT_TRUE(copy.GetFaceList()[0]->GetBodySurrogateRef().HasTarget());
  }
  void Complete() {
    view.SetLightingStyleId(UTxGUID::FromName(u"Lamps"));
    // Called for its side effect: the box is worked out now and so is there to be stored or
    // cloned.
    view.GetPersistentShadedModelBBox();
    view.SetViewFlag(View::ImageIsValid);
  }
};

TEST_F(StoredViews, LoadAsTheyWereSavedAndDoNotGrowByBeingDrawn) {
  Complete();
  DrawBodies();
  ExpectAllOfIt(Reload());
  const std::size_t size = drawing.Save().size();
  view.InitializeModelRoot();
  view.CreateRetainedGraphics(false);
  // A body of kind 5 is for display only and must not add to the saved size.
  view.AddBody({}, {}, 0, 5, false, false, false);
  DrawBodies();
  EXPECT_EQ(drawing.Save().size(), size);
}

TEST_F(StoredViews, ACloneOutlivesItsSourceAndDraws) {
  drawing.Save();  // which stores the style
  Complete();
  RSeCloneCommander commander;
  view.PreClone(&commander);
  auto& clone = *static_cast<View*>(commander.Copy({&view}, drawing.Graphics())[0]);
  EXPECT_TRUE(view.IsViewFlagOn(View::ImageIsValid));
  // Taken before the source goes, because the clone needs it below and does not bring along a
  // camera to draw with.
  const GRxWorldCamera camera = view.GetViewCamera();
  view.Destroy(true);
  ExpectAllOfIt(clone);

  // The hook still points to the destroyed view and has to follow the clone before anything is
  // drawn.
  bodyHook.view = &clone;
  clone.SetViewCamera(camera), clone.SetCachedCenter({20, 15}), clone.SetCachedScale(2);
  Balanced([&] { clone.DoRender(&render, graphics.GetPrimAttrCtx(), true, {}, false, {}, {}, true, false, -1); });
  EXPECT_EQ(Passes(), "fhVhV");
}

TEST_F(StoredViews, OfEveryOlderVersionLoad) {
  constexpr std::int32_t c_formerShadedStyle = 3;
  // Version 9 stores no shaded flag and does not guess one from the picture, so the flag can only
  // come from the former style number 3.
  EXPECT_TRUE(ReloadAs(9, c_formerShadedStyle).IsViewFlagOn(View::Shaded));
  const View::Extra viewer;
  for (std::uint16_t version = 1; version <= 17; ++version) {
    SCOPED_TRACE(version);
    View& old = ReloadAs(version);
    const bool isShaded = version >= 10;  // stored from 13 on, before that guessed from the picture
    // For example, version 9 gives 0x3, version 10 gives 0x3 | 0x8 = 0xB, version 14 adds 0x4 for
    // 0xF, and from 16 on the stored number 0x321 comes back unchanged.
    EXPECT_EQ(FlagsOf(old), version >= 16 ? 0x321u : 0x3u | (isShaded ? 0x8 : 0) | (version >= 14 ? 0x4 : 0));
    EXPECT_EQ(old.GetFaceList().size(), version == 17 ? 2u : 1u);
    EXPECT_TRUE(old.GetFaceList().back().HasTarget());
    EXPECT_EQ(old.GetReferenceBodyList().size(), version >= 2 ? 1u : 0u);
    EXPECT_EQ(old.GetBrowserViewName(), version >= 5 ? u"Old" : u"");
    EXPECT_EQ(old.GetCachedImage().HasTarget(), version >= 6);
    EXPECT_EQ(old.GetViewStyle(), version >= 7 ? 2 : 0);
    EXPECT_TRUE(old.GetRasterNode3D().HasTarget());
    const BBox shaded = old.GetPersistentShadedModelBBox();
    // Versions 9 and 10 do store the box that starts at 21, but it is not taken over: the result
    // starts at 1. Only from 11 on does the stored one return.
    EXPECT_EQ(shaded.IsEmpty() ? 0 : shaded.min.x, version < 9 ? 0 : version <= 10 ? 1 : 21);
  }
  EXPECT_THROW(ReloadAs(0), UTxException);
}

TEST_F(StoredViews, OfOlderVersionsGetTheirKindFromTheApplicationAndWaitForItsMigrators) {
  hook.isApplication = hook.isShaded = true;
  RSeRecordingMigrator first(u"First"), fourth(u"Fourth"), eighth(u"Eighth");
  RSe::TieMigrator(u"DLxHLRViewNode", 1, u"First");
  RSe::TieMigrator(u"DLxHLRViewNode", 4, u"Fourth");
  RSe::TieMigrator(u"DLxHLRViewNode", 8, u"Eighth");
  for (std::uint16_t version = 1; version <= 13; ++version) {
    first.queued.clear(), fourth.queued.clear(), eighth.queued.clear();
    // With the application answering, even versions that store neither flag end up with 0x8 and
    // 0x4, unlike the 0x3 they get without it.
    EXPECT_EQ(FlagsOf(ReloadAs(version)), 0xFu) << version;
    // The bools serve as counts of 0 or 1: version 1 gives (1, 1, 0), version 4 gives (0, 1, 0)
    // and version 7 gives (0, 0, 1). The migrator tied to 8 is thus queued for 7 alone, not for
    // anything older.
    EXPECT_EQ(std::tuple(first.queued.size(), fourth.queued.size(), eighth.queued.size()),
              (std::tuple<std::size_t, std::size_t, std::size_t>(version == 1, version <= 4, version == 7)));
  }
}

TEST_F(StoredViews, OldBodyListsAreHandedToTheApplication) {
  // Registers itself for as long as it lives. Each round of the loop below makes its own, so the
  // counters start at 0 and the entry is gone before the next one is added.
  struct OldBodies : IFxDLx1999MigrateUtil {
    std::int32_t loaded = 0, fixed = 0;
    OldBodies() { RSe::StaticInterfaceSet()->Add(GetInterfaceGuid(), this); }
    ~OldBodies() override { RSe::StaticInterfaceSet()->Remove(GetInterfaceGuid()); }
    // Counts only references that are still a stored index, that is, not yet resolved to an
    // object.
    void Load(TGxDisplayList*, RSeRef<RSeIDed> old, RSeMetaType*) override { loaded += old.IsStoredIndex(); }
    UTxResult FixPtrs(TGxDisplayList*, RSeMetaContext&, RSeMetaType*) override { return ++fixed, UTxResult(); }
  };
  RSeRecordingMigrator migrator(u"Bodies");
  RSe::TieMigrator(u"DLxBodyDisplayList", 5, u"Bodies");
  const auto reloadAs = [&](std::uint16_t version) {
    StoreAs<DLxBodyDisplayList>(drawing, version, [=](const DLxBodyDisplayList& list, RSeStream& stream) {
      Write(stream, list.GetBodySurrogateRef());
      if (version >= 2) Write(stream, true);
    });
    return Reload().GetFaceList()[0];
  };
  for (std::uint16_t version = 1; version <= 4; ++version) {
    const OldBodies application;
    migrator.queued.clear();
    machine.viewer = version == 3;
    const RSeRef<DLxBodyDisplayList> list = reloadAs(version);
    // Both the model body's list and the reference body's list are rewritten, hence 2 of each.
    // Version 4 resolves its surrogate itself and leaves the application nothing to do.
    EXPECT_EQ(std::pair(application.loaded, application.fixed), version < 4 ? std::pair(2, 2) : std::pair(0, 0));
    EXPECT_EQ(list->GetBodySurrogateRef().HasTarget(), version == 4);
    EXPECT_EQ(list->GetListFlag(), version >= 2) << "the document has no directory of components";
    // In version 3 the machine acts as a viewer, which queues no migration; otherwise there is one
    // for each of the two lists.
    EXPECT_EQ(migrator.queued.size(), version == 3 ? 0u : 2u);
  }
  EXPECT_THROW(reloadAs(0), UTxException);
}

TEST_F(StoredViews, EdgeVisibilityListsOfTheOldestVersionGo) {
  drawing.Model()->AddRoot(RSe::New<DLxEdgeVisibilityList>(drawing.Model()));
  // The root just added is the last one, so the count doubles as its number. The first reload
  // shows that a list of the current version keeps this place, which makes its absence below
  // meaningful.
  const std::uint32_t root = drawing.Model()->Roots();
  Reload();
  EXPECT_TRUE(loaded->Model()->Root(root).HasTarget());

  StoreAs<DLxEdgeVisibilityList>(drawing, 0, [&](const DLxEdgeVisibilityList&, RSeStream& stream) {
    Write(stream, RSeRef<View>(&view));
    Write(stream, std::vector<std::int32_t>{1, 2, 3});
  });
  Reload();
  EXPECT_FALSE(loaded->Model()->Root(root).HasTarget());
}

}  // namespace
