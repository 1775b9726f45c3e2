// Edits in any order, among sections, busy documents, saving and closing: the cached scene shows what the live one
// does.

#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/sketch/Sketch.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/cachedgraphics/OracleFixture.h"
#include "tests/support/CachedScene.h"
#include "tests/support/Meanwhile.h"

#include <list>
#include <optional>
#include <random>
#include <span>

namespace {

// Runs the same edits on two copies of a small rig, one in a cached session and one in a live
// session, and compares what their windows show. A SmallRig writes the starting documents of each
// copy. A User turns dice into edits of whichever workspace it is handed, so two users with equal
// seeds stay in step as long as their workspaces hold the same. Together owns the folders, users
// and sessions, and mixes the edits with looking, saving, reopening and drawing while busy. The
// fixed tests at the end put chosen edits through InBoth instead. Drags have to end before the
// sessions they belong to.
constexpr const char16_t *c_rig = TestRig::c_name, *c_frame = u"frame.assembly", *c_pair = u"pair.assembly";
constexpr const char16_t *c_pad = TestRig::c_pad, *c_post = u"post.part", *c_sheet = u"sheet.part";
// Index 0 is the root, and the order keeps placements free of cycles, since AnyComponent picks
// only from names after the edited one.
constexpr const char16_t* c_documents[] = {c_rig, c_frame, c_pair, c_pad, c_post, c_sheet};  // each may place the later
// The split relies on the assemblies coming first: a new name has to go into its own half, and
// both counts must follow.
constexpr auto c_assemblies = std::span(c_documents).first<3>(), c_parts = std::span(c_documents).last<3>();

void AddRing(Document& document, KWxComponentNode& component, const OlGeMatrix3d& place) {
  Sketch& sketch = *RSe::New<Sketch>(document.Model(), place);
  sketch.Circle(sketch.Point({}), 3.3);
  Show(sketch, component);
}

// Three levels of plain parts, which are quick to draw.
struct SmallRig : ScratchFolder {
  // Builds from the bottom up, so each assembly finds the documents it places already there.
  SmallRig() {
    CachedWorkspace workspace(path);
    Document &pad = workspace.New(c_pad), &post = workspace.New(c_post);
    Part(pad).Add(mix::make_box(pad.Partition(), TestRig::c_padSize));
    Part(post).Add(mix::make_box(post.Partition(), {1.7, 1.9, 5.3}));
    AddRing(post, Part(post).Node(), At(0.9, 0.9, 2.1));
    MeshFolder(workspace.New(c_sheet)).Import(ScanSheet(5, 4, 1.3, 3));

    Assembly pair = workspace.NewAssembly(c_pair);
    pair.Place(c_pad);
    pair.Place(c_post, At(5.1, 0.3));
    Assembly frame = workspace.NewAssembly(c_frame);
    frame.Repeat(c_pair, {}, {Repetition::Row(2, {0.2, 6.1, 0.3})});
    frame.Place(c_sheet, At(-6.2, 0.1));
    Assembly rig = workspace.NewAssembly(c_rig);
    rig.Place(c_frame, At(-18, -3));
    rig.Place(c_frame, At(12, 4) * OlGeMatrix3d::rotation(0.5, OlGeVector3d::kZAxis));
    rig.Repeat(c_pad, At(-8, -14), {Repetition::Row(2, {5.5, 0.1, 0.2}), Repetition::Row(2, {0.3, 5.2, 0.1})});
    // The workspace ends with this constructor, so the sessions opened on the folder later find
    // only what is saved here.
    EXPECT_TRUE(workspace.SaveAll());
  }
};

// Somebody at work. Two with the same seed do the same to the same documents.
class User {
 public:
  void Seed(std::uint32_t seed) { m_dice.seed(seed); }
  // Has to come before the workspace of the drag is closed.
  void LetGo() { m_drag.reset(); }

  // Answers what was done.
  std::string Edit(Workspace& workspace) {
    m_workspace = &workspace;
    // Throws 0 to 3 and wraps 3 round to 0, so the rig is edited half the time, the frame and the
    // pair a quarter each.
    m_level = Below(std::size(c_assemblies) + 1) % std::size(c_assemblies);
    // An entry listed twice is twice as likely, so placing comes up in 2 of 21 throws. Reordering
    // or adding entries changes what a given seed does, including the fixed one of OneSequence.
    static constexpr std::pair<const char*, void (User::*)()> c_edits[] = {
        {"place", &User::Place},       {"place", &User::Place},           {"repeat", &User::Repeat},
        {"count", &User::Count},       {"delete", &User::Delete},         {"move", &User::Move},
        {"suppress", &User::Suppress}, {"unsuppress", &User::Unsuppress}, {"hide", &User::Hide},
        {"colour", &User::Color},      {"position", &User::Position},     {"replace body", &User::ReplaceBody},
        {"restore", &User::Restore},   {"drill", &User::Drill},           {"paint part", &User::PaintPart},
        {"weld", &User::Weld},         {"sketch", &User::AddSketch},      {"section", &User::Section},
        {"drag", &User::Drag},         {"add body", &User::AddBody},      {"hide body", &User::HideBody}};
    const auto [name, edit] = c_edits[Below(std::size(c_edits))];
    // Begun before the edit runs, because the edit appends the components and ids it picks. Drag,
    // Section and Restore may change the level afterwards, so for them this name can differ from
    // the assembly that is edited.
    m_story = name + (" in " + ToUtf8(c_assemblies[m_level]));
    (this->*edit)();
    return m_story;
  }

 private:
  // The count must not be 0, so callers deal with empty lists first.
  std::uint32_t Below(std::size_t count) { return m_dice() % count; }
  // Each channel is 0, 0.5 or 1. Braces evaluate from left to right, so the throws have a fixed
  // order.
  GRxColor AnyColor() { return {Below(3) / 2.f, Below(3) / 2.f, Below(3) / 2.f, 1}; }
  OlGeMatrix3d AnyPlace() {
    // The rig is spread wider than its sub-assemblies: x runs from about -22.6 to 22.4 there, and
    // from about -10 to 10 in the others.
    const double reach = m_level == 0 ? 0.45 : 0.2;
    const OlGeVector3d to{(Below(101) - 50.13) * reach, (Below(61) - 30.17) * reach, Below(90) * 0.1 + 0.237};
    return OlGeMatrix3d::translation(to) * OlGeMatrix3d::rotation(Below(63) * 0.1, OlGeVector3d::kZAxis);
  }
  const char16_t* AnyComponent() {
    // For the rig this is 2, which allows the frame or the pair; for the pair it is 0, and the
    // choice falls to the parts without a throw for the kind.
    const std::size_t lower = std::size(c_assemblies) - 1 - m_level;
    const char16_t* name =
        lower && Below(2) ? c_assemblies[m_level + 1 + Below(lower)] : c_parts[Below(std::size(c_parts))];
    m_story += " " + ToUtf8(name);
    return name;
  }

  // Looks the assembly up anew by the current level, so an edit that sets m_level must do so
  // before calling this.
  Assembly Edited() const { return m_workspace->OpenAssembly(c_assemblies[m_level]).value(); }

  // Null in an empty assembly. The newest are the likeliest, so that edits meet.
  const InstanceModel* AnyInstance(const Assembly& assembly) {
    std::vector<InstanceModel*> all = assembly.Model().Instances();
    // Instances without a file are left out, since the name of the file is read below and by
    // AnyOccurrence.
    std::erase_if(all, [](const InstanceModel* instance) { return !instance->File(); });
    if (all.empty()) return nullptr;
    // One throw in three takes the last, the others take any. Among four instances the last thus
    // comes up 1/3 + 2/3 * 1/4, or half the time.
    const InstanceModel* chosen = all[Below(3) ? Below(all.size()) : all.size() - 1];
    m_story += " " + std::to_string(chosen->Id()) + "=" + ToUtf8(chosen->File()->Name());
    return chosen;
  }
  // Answers 0 in an empty assembly, and the callers pass that on as the id.
  std::uint32_t AnyId() {
    const InstanceModel* instance = AnyInstance(Edited());
    return instance ? instance->Id() : 0;
  }
  // Collects a path of ids that starts in the edited assembly and goes one level down with each
  // id. It is empty if that assembly is.
  InstanceIds AnyOccurrence() {
    InstanceIds ids;
    for (const InstanceModel* instance = AnyInstance(Edited()); instance;) {
      ids.push_back(instance->Id());
      const WString& name = instance->File()->Name();
      // Below an assembly that is not suppressed the path goes on three times in four, so it may
      // end at a sub-assembly as well as at a part. The throw comes last and is skipped when the
      // path has to end anyway.
      const bool goesOn = name.ends_with(u".assembly") && !instance->IsSuppressed() && Below(4);
      instance = goesOn ? AnyInstance(m_workspace->OpenAssembly(name).value()) : nullptr;
    }
    return ids;
  }
  Document& EditedDocument() const { return *m_workspace->Open(c_assemblies[m_level]); }

  void Place() {
    // Thrown in a statement of its own, as in the other edits that throw for several things: C++
    // leaves the order of arguments open, and a seed should mean the same sequence with every
    // compiler.
    const char16_t* name = AnyComponent();
    Edited().Place(name, AnyPlace());
  }
  void Repeat() {
    const char16_t* name = AnyComponent();
    Edited().Repeat(name, AnyPlace(), {Repetition::Row(2, {0.31, 0.43, 2.57})});
  }
  void Count() {
    const std::vector<PatternModel*> patterns = Edited().Model().All<PatternModel>();
    if (patterns.empty()) return;
    const PatternModel& pattern = *patterns[Below(patterns.size())];
    // Draws from 0 up to the present count of the first repetition, so this edit never raises it:
    // 2 becomes 0, 1 or 2, and 0 stays 0.
    Edited().SetCount(pattern.Id(), Below(pattern.Repetitions().front().count + 1));
  }
  void Delete() { Edited().Delete(AnyId()); }
  void Move() {
    const std::uint32_t id = AnyId();
    Edited().Move(id, AnyPlace());
  }
  void Suppress() { Edited().SetSuppressed(AnyId(), true); }
  // Covers all three assemblies, whatever level was drawn, and throws no dice.
  void Unsuppress() {
    for (const char16_t* name : c_assemblies)
      for (Assembly assembly = m_workspace->OpenAssembly(name).value(); auto* instance : assembly.Model().Instances())
        if (instance->IsSuppressed()) assembly.SetSuppressed(instance->Id(), false);
  }
  void Hide() { Edited().SetHidden(Touch(AnyOccurrence()), true); }
  // Not passed through Touch, so a colour alone gives Restore nothing to pick.
  void Color() {
    const InstanceIds occurrence = AnyOccurrence();
    Edited().SetColor(occurrence, AnyColor());
  }
  void Position() {
    const InstanceIds occurrence = Touch(AnyOccurrence());
    Edited().SetPosition(occurrence, AnyPlace());
  }
  void ReplaceBody() {
    const MIxBODY body = mix::make_box(EditedDocument().Partition(), {1.13, 2.21, 3.07 + Below(4)});
    // The id is that of the pad's body wherever the occurrence leads, which may be to another part
    // or to an assembly.
    const std::uint32_t bodyId = TestRig::PadBody(*m_workspace).GetNodeId();
    Edited().ReplaceBody(Touch(AnyOccurrence()), bodyId, body);
  }
  void Restore() {
    if (m_touched.empty()) return;
    const auto& [level, occurrence] = m_touched[Below(m_touched.size())];
    // The ids of an occurrence mean something only from the assembly in which it was picked, so
    // that level comes back with them.
    m_level = level;
    m_story += " " + testing::PrintToString(occurrence);
    // Undoes all three kinds of change, since the entry does not tell which one was made. It stays
    // in the list and may be drawn again, even after a reopening that dropped the change.
    Edited().SetHidden(occurrence, false);
    Edited().RestoreBodies(occurrence);
    Edited().RestorePosition(occurrence);
  }
  // The hole ranges from 0.4 to 1.5 in steps of 0.1.
  void Drill() { Part::SetHole(TestRig::PadBody(*m_workspace), 0.4 + 0.1 * Below(12)); }
  void PaintPart() {
    const char16_t* name = c_parts[Below(std::size(c_parts))];
    m_story += " " + ToUtf8(name);
    Part(*m_workspace->Open(name)).SetColor(AnyColor());
  }
  void AddBody() {
    Document& post = *m_workspace->Open(c_post);
    Part(post).Add(mix::make_box(post.Partition(), {0.9, 1.1, 1.3}, At(0, 0, 5.5 + Below(40) * 0.13)));
  }
  void HideBody() {
    PMxBodyNode& body = TestRig::PadBody(*m_workspace);
    if (Below(2)) body.SetVisible(nullptr, false);
    else body.SetInvisible(nullptr, false);
  }
  void Drag() {  // goes on during the next edits
    // Drawn again while a drag is under way, this edit only ends it; the next draw can start
    // another.
    if (m_drag) return LetGo();
    m_level = 0;
    const InstanceIds occurrence = AnyOccurrence();
    m_drag.emplace(Edited(), occurrence).MoveTo(AnyPlace());
  }
  void Weld() { Edited().Weld({mix::make_box(EditedDocument().Partition(), {5, 1, 1}, AnyPlace())}); }
  void AddSketch() { AddRing(EditedDocument(), Edited().Node(), AnyPlace()); }
  void Section() {
    m_level = 0;
    // The old section goes first, so that there is one at most. One throw in three then leaves the
    // rig uncut.
    Edited().Node().DetachAttribute(FindAttr<TGxSceneSliceCapAttr>(Edited().Node()));
    if (!Below(3)) return;
    auto* section = new TGxSceneSliceCapAttr;  // on the heap, since it is not to be stored
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    // The plane lies at a y between -15.37 and 7.63.
    section->SetPlane(0, OlGePlane({0, Below(24) - 15.37, 0}, OlGeVector3d::kYAxis));
    Edited().Node().AttachAttribute(section);
  }

  // Notes the occurrence with the current level for Restore and hands it back, so that the call
  // can wrap an argument.
  InstanceIds Touch(const InstanceIds& occurrence) { return m_touched.emplace_back(m_level, occurrence).second; }

  std::mt19937 m_dice;
  // Set by each Edit and stale once that workspace is closed, so nothing but an edit may use it.
  Workspace* m_workspace = nullptr;
  std::size_t m_level = 0;  // among the assemblies
  std::string m_story;
  std::optional<Assembly::Drag> m_drag;
  std::vector<std::pair<std::size_t, InstanceIds>> m_touched;
};

// The same work in two folders, of which only one is ever opened from its cache.
class Together : public testing::Test {
 protected:
  void SetUp() override {
    // Counted before the sessions open and again after they close, so whatever they create has to
    // be gone by then.
    m_transient = handmade::TransientObjects();
    Open();
  }
  void TearDown() override {
    Close();
    EXPECT_EQ(handmade::TransientObjects(), m_transient);
  }

  // Stops at the first failure, so the story ends with the step that failed. The pauses have dice
  // of their own, and changing their table leaves the throws of the users alone.
  void Work(std::uint32_t seed, int edits) {
    for (User& user : m_users) user.Seed(seed);
    m_dice.seed(seed);
    m_story = "seed " + std::to_string(seed) + ": ";
    static constexpr void (Together::*c_pauses[])() = {
        &Together::GoOn,    &Together::GoOn,         &Together::GoOn,          &Together::GoOn,
        &Together::Look,    &Together::Look,         &Together::Look,          &Together::Look,
        &Together::SaveAll, &Together::SaveOne,      &Together::DrawWhileBusy, &Together::SaveAndReopen,
        &Together::GiveUp,  &Together::LetOthersEdit};
    // With 4 of 14 pauses doing nothing, several edits often pile up before the next frame.
    for (int i = 0; i < edits && !HasFailure(); ++i) {
      Edit(cached->workspace, live->workspace);
      (this->*c_pauses[m_dice() % std::size(c_pauses)])();
    }
    if (!HasFailure()) Look();
  }

  void Look() {
    Tell("look");
    // Adds the story so far to any failure of the comparison.
    SCOPED_TRACE(m_story);
    ExpectSame(cached->window, live->window);
  }

  // The edit should look up ids and documents in the workspace it is given, not carry them from
  // one to the other.
  void InBoth(const auto& edit) {
    edit(cached->workspace);
    edit(live->workspace);
  }
  void SaveAll() {
    Tell("save all");
    InBoth([](Workspace& workspace) { EXPECT_TRUE(workspace.SaveAll()); });
  }
  // Saves nothing itself: what is unsaved is lost in both folders.
  void Reopen() {
    Tell("reopen");
    Close();
    Open();
  }

  std::optional<CachedSession> cached;
  std::optional<LiveSession> live;

 private:
  void Tell(const std::string& event) { m_story += event + "; "; }
  const char16_t* AnyDocument(const char* purpose) {
    const char16_t* name = c_documents[m_dice() % std::size(c_documents)];
    Tell(purpose + ToUtf8(name));
    return name;
  }
  // Opens the document first, since after a reopening nothing may have asked for it yet.
  static bool Save(Workspace& workspace, const WString& name) { return workspace.Open(name) && workspace.Save(name); }

  void Edit(Workspace& one, Workspace& other) {
    // Only the first user's account is kept; the second is expected to do the same.
    Tell(m_users[0].Edit(one));
    m_users[1].Edit(other);
  }
  void Open() {
    cached.emplace(m_folders[0].path);
    live.emplace(m_folders[1].path);
  }
  void Close() {
    // Drags were begun on assemblies of these sessions, so they end before the sessions do.
    for (User& user : m_users) user.LetGo();
    cached.reset();
    live.reset();
  }

  void GoOn() {}
  void SaveOne() {
    const WString name = AnyDocument("save ");
    InBoth([&](Workspace& workspace) { EXPECT_TRUE(Save(workspace, name)); });
  }
  void DrawWhileBusy() {
    // Only the cached side is busy, and the frame is drawn without comparing, since the live side
    // is not held up. The document is free again when this function returns.
    const BusyDocument command(*cached->workspace.Open(AnyDocument("busy ")));
    cached->window.Draw();
  }
  void SaveAndReopen() {
    SaveAll();
    Reopen();
    // Everything has just been saved, so a rig built from its model here would mean that its cache
    // was refused.
    EXPECT_TRUE(cached->rig->IsFromCache()) << m_story;
  }
  void GiveUp() {  // perhaps with an update that waits, and with what is not saved
    DrawWhileBusy();
    Reopen();
  }
  void LetOthersEdit() {  // who know nothing of caches
    SaveAll();
    // The plain workspaces below open the same folders, so the sessions have to be gone first.
    Close();
    {
      Tell("elsewhere");
      Workspace one(m_folders[0].path), other(m_folders[1].path);
      Edit(one, other);
      // The edit may have begun a drag, which must not outlast the two workspaces of this block.
      for (User& user : m_users) user.LetGo();
      // Saves just the documents that the edit has opened. Changes to the rig itself are dropped
      // in both folders alike, while those further down must show although the rig's cache is
      // older.
      for (const char16_t* name : std::span(c_documents).subspan(1))  // with the root saved no cache would fit
        if (one.Find(name)) {
          EXPECT_TRUE(Save(one, name) && Save(other, name));
        }
    }
    // Closes once more, which does nothing to sessions that are already reset.
    Reopen();
  }

  // Declared after the sessions and so destroyed before them, which is why TearDown has to close
  // the sessions itself.
  SmallRig m_folders[2];
  User m_users[2];
  std::mt19937 m_dice;
  std::string m_story;
  std::size_t m_transient = 0;
};

TEST_F(Together, AnAssemblyThatIsPlacedFromItsModelShowsItsOwnSketches) {
  InBoth([](Workspace& workspace) {
    // The ring is not saved before the pair is placed, so only the open model can supply it.
    AddRing(*workspace.Open(c_pair), workspace.OpenAssembly(c_pair)->Node(), At(0, -4));
    workspace.OpenAssembly(c_rig)->Place(c_pair, At(10, -10));
  });
  Look();
}

// In the assembly that is open, and in one that is placed from its cache.
TEST_F(Together, SketchesOfAssembliesShowTheirBlocksInOnePlace) {
  InBoth([](Workspace& workspace) {
    for (const char16_t* name : {c_pair, c_rig}) {
      Document& assembly = *workspace.Open(name);
      Sketch &layout = *RSe::New<Sketch>(assembly.Model(), At(0, -4, 2)), &outer = *RSe::New<Sketch>(assembly.Model()),
             &inner = *RSe::New<Sketch>(assembly.Model());
      inner.Circle(inner.Point({}), 2);
      outer.Circle(outer.Point({}), 3);
      // Only the layout is shown, and the circles reach it through two blocks: its own place (0,
      // -4, 2) and the block's (6, 1) add up to (6, -3, 2).
      outer.Block(inner, {});
      layout.Block(outer, At(6, 1));
      Show(layout, workspace.OpenAssembly(name)->Node());
    }
  });
  SaveAll();
  Reopen();
  InBoth([](Workspace& workspace) { workspace.OpenAssembly(c_rig)->Place(c_pair, At(10, -10)); });
  Look();
}

// It gets the id of a weld that was never saved there, though the cache above knows it.
TEST_F(Together, ASubAssemblyShowsWhatIsAddedAfterAnEditWasGivenUp) {
  const auto weld = [](Workspace& workspace, double height) {
    workspace.OpenAssembly(c_pair)->Weld(
        {mix::make_box(workspace.Open(c_pair)->Partition(), {2, 2, height}, At(-6, 0, 1))});
  };
  InBoth([&](Workspace& workspace) {
    weld(workspace, 6);
    // Saves the rig alone, so its cache knows the weld while the file of the pair does not.
    EXPECT_TRUE(workspace.Open(c_rig) && workspace.Save(c_rig));
  });
  for (const bool isWeld : {false, true}) {
    // Drops the edit of the round before, so each round adds the first new thing to the pair as it
    // was saved.
    Reopen();
    InBoth([&](Workspace& workspace) {
      // Half as high as the weld given up, so the old body in its place would show.
      if (isWeld) weld(workspace, 3);
      else workspace.OpenAssembly(c_pair)->Place(c_pad, At(8));
    });
    Look();
  }
}

TEST_F(Together, AReplacedBodyOutlivesTheSuppressionOfItsSubAssembly) {
  const auto firstIn = [](const Assembly& assembly) { return assembly.Model().Instances().front()->Id(); };
  InBoth([&](Workspace& workspace) {
    Assembly rig = workspace.OpenAssembly(c_rig).value();
    // The path leads from the rig through its first frame and that frame's first pair to the pad.
    const InstanceIds pad{firstIn(rig), firstIn(*workspace.OpenAssembly(c_frame)),
                          firstIn(*workspace.OpenAssembly(c_pair))};
    const MIxBODY body = mix::make_box(workspace.Open(c_rig)->Partition(), {4, 4, 9});
    EXPECT_TRUE(rig.ReplaceBody(pad, TestRig::PadBody(workspace).GetNodeId(), body));
  });
  SaveAll();
  Reopen();
  // The first look expects the frame to be gone, the second expects it back with the replaced
  // body.
  for (const bool isSuppressed : {true, false}) {
    InBoth([&](Workspace& workspace) {
      Assembly rig = workspace.OpenAssembly(c_rig).value();
      rig.SetSuppressed(firstIn(rig), isSuppressed);
    });
    Look();
  }
}

TEST_F(Together, LineDrawingsFillNoWorkPlanesAndShadeMeshes) {
  using Style = TGxRenderStyle;
  InBoth([](Workspace& workspace) { WorkGeometry(Part(*workspace.Open(c_pad)).Node()).AddPlane(u"Lid", At(0, 0, 5)); });
  SaveAll();
  Reopen();
  // The first round leaves out both styles, the second only the shading. Adding 0 turns the
  // enumerator into an integer, since all values in the braces must have one type.
  for (const std::uint32_t leftOut : {Style::Faces | Style::Shaded, Style::Shaded + 0}) {
    for (RigView* window : {&cached->window, &live->window}) {
      // Switches both on again, so the second round does not inherit what the first left out.
      window->view.Context().SetRenderStyle(Style::Faces | Style::Shaded, true);
      window->view.Context().SetRenderStyle(leftOut, false);
    }
    Look();
  }
}

TEST_F(Together, NoEditIsLostBetweenFramesInWhichSomethingIsSaved) {
  InBoth([](Workspace& workspace) {
    Assembly rig = workspace.OpenAssembly(c_rig).value(), pair = workspace.OpenAssembly(c_pair).value();
    const std::uint32_t suppressed = rig.Model().Instances().front()->Id(), pad = pair.Model().Instances()[0]->Id();
    rig.Place(c_pair, At(-9, 3));
    // The frame is suppressed while the pad inside it moves and comes back before the next frame
    // is drawn. That frame must show the move, though a save lies between the edits.
    rig.SetSuppressed(suppressed, true);
    workspace.Open(c_pad);
    EXPECT_TRUE(workspace.Save(c_pad));
    pair.Move(pad, At(3, -5, 2));
    rig.SetSuppressed(suppressed, false);
  });
  Look();
}

// The frame has been written by then, the others not yet.
TEST_F(Together, WhatAnAddInEditsAmidASaveShowsAtOnceAndLater) {
  for (const bool isSavedAgain : {false, true}) {
    InBoth([&](Workspace& workspace) {
      // Has to live through the save below, in the midst of which its function runs.
      const Meanwhile addIn(*workspace.Open(c_pad), [&] {
        Document& post = *workspace.Open(c_post);
        // Height and side differ between the rounds, so the additions of the second do not cover
        // those of the first.
        Part(post).Add(mix::make_box(post.Partition(), {2, 2, 2}, At(0, 0, isSavedAgain ? 9 : 6)));
        for (const char16_t* name : {c_frame, c_rig})
          workspace.OpenAssembly(name)->Place(c_pad, At(isSavedAgain ? 3 : -3, 9));
      });
      EXPECT_TRUE(workspace.SaveAll());
    });
    Look();
    // The first round reopens with just what the interrupted save wrote; the second also keeps
    // what came too late for it.
    if (isSavedAgain) SaveAll();
    Reopen();
    EXPECT_TRUE(cached->rig->IsFromCache());
    Look();
  }
}

TEST_F(Together, WhatIsDeletedInABusyAssemblyGoesWhenThatIsFree) {
  {
    // Kept to this block, so that the pair is free again by the time the windows are compared.
    const BusyDocument command(*cached->workspace.Open(c_pair));
    InBoth([](Workspace& workspace) {
      Assembly pair = workspace.OpenAssembly(c_pair).value();
      pair.Delete(pair.Model().Instances().back()->Id());
    });
    // Gives the cached scene a frame in which it meets the deletion while the pair is still busy.
    cached->window.Draw();
  }
  Look();
}

TEST_F(Together, ADragGoesOnThroughSavingAndIsNotSaved) {
  // A list does not move its elements, so the first drag stays where it is when the second is
  // added.
  std::list<Assembly::Drag> drags;
  InBoth([&](Workspace& workspace) {
    const Assembly rig = workspace.OpenAssembly(c_rig).value();
    drags.emplace_back(rig, InstanceIds{rig.Model().Instances().front()->Id()}).MoveTo(At(-5, 8));
  });
  SaveAll();
  Look();
  // Close lets go only of the users' drags, so these have to end here, before the workspaces do.
  drags.clear();
  Reopen();
  Look();
}

// A fixed seed makes this run repeatable, unlike the next one, which takes its seed from the test
// run.
TEST_F(Together, OneSequence) { Work(2, 20); }

// Looks for new failures: --gtest_also_run_disabled_tests --gtest_shuffle --gtest_repeat=100
TEST_F(Together, DISABLED_AnySequence) { Work(testing::UnitTest::GetInstance()->random_seed(), 25); }

}  // namespace
