// Two people at work in one folder. Who has edited nothing in a document writes no file of it, and hears of no trouble
// for it; what somebody has edited is saved, or he is told; and nothing of the other's is lost.

#include "app/annotations/Notebook.h"
#include "app/annotations/PartAnnotations.h"
#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "app/glyphs/Interfaces.h"
#include "app/glyphs/Placing.h"
#include "app/model/Decal.h"
#include "app/sketch/SketchNodes.h"
#include "app/view/Canvas.h"
#include "app/work/WorkGeometry.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/Meanwhile.h"

#include <sys/stat.h>

#include <filesystem>
#include <functional>
#include <list>
#include <map>
#include <random>

namespace {

constexpr const char16_t *c_cube = u"cube.part", *c_pin = u"pin.part", *c_top = u"top.assembly",
                         *c_plant = u"plant.assembly";
// Plant places top and top places the cube twice; the pin stands in nothing until an edit puts it
// into plant.
constexpr const char16_t* c_documents[] = {c_cube, c_pin, c_top, c_plant};  // each may place those before it

PMxBodyNode& BodyIn(Document& document) { return *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget(); }
// Searches directly below the scene root, where the fixture puts a second body beside the part;
// BodyIn searches below the part's node. Neither tests what FindChild gives, so the document must
// have such a body.
TGxBodyDLNode& ShellIn(Document& document) {
  return *FindChild<TGxBodyDLNode>(*document.SceneRoot().GetTarget()).GetTarget();
}

void AddCube(Workspace& in, double x) {
  Document& cube = *in.Open(c_cube);
  Part(cube).Add(mix::make_box(cube.Partition(), {1, 1, 1}, At(x)));
}

constexpr double c_usual = 0.1;
// Draws one frame of all four documents, each in a view that is dropped again; a smaller tolerance
// asks for a finer drawing. Afterwards the workspace has opened every document, which Work relies
// on.
void Look(Workspace& in, double tolerance = c_usual, bool isShaded = true) {
  for (const char16_t* name : c_documents) {
    RecordedView view(*in.Open(name));
    view.context.SetModelTolerance(tolerance);
    view.context.SetRenderStyle(TGxRenderStyle::Shaded, isShaded);
    view.Frame();
  }
}

std::vector<std::uint8_t> Read(const WString& path) {
  std::vector<std::uint8_t> bytes;
  EXPECT_TRUE(ReadWholeFile(path, bytes));
  return bytes;
}

// --- What people do --------------------------------------------------------------------------------------------------

struct Deed {
  const char* name;
  std::function<void(Workspace&, int)> run;  // the number is another each time
  // Otherwise the one document whose file the deed changes; Work counts it as edited by that
  // person until a save takes it.
  const char16_t* edited = nullptr;          // null: he only looks
};

const Deed c_looks[] = {
    {"from near", [](Workspace& in, int) { Look(in, 0.0005); }},
    {"from afar", [](Workspace& in, int) { Look(in, 1); }},
    {"as lines", [](Workspace& in, int) { Look(in, c_usual, false); }},
    {"into an active part",
     [](Workspace& in, int) {
       // Nothing takes this back, so the next save meets a part that is still active.
       Part(*in.Open(c_cube)).Node().Activate();
       Look(in);
     }},
    {"at a part that is edited in place",
     [](Workspace& in, int) {
       Assembly top = *in.OpenAssembly(c_top);
       top.Activate({top.Model().Instances().front()->Id()});
       Look(in);
       top.Activate();
     }},
    {"at a part that is rolled back",
     [](Workspace& in, int) {
       // Static, since the box that stands in for the body is made in its partition, which thus
       // outlives the call.
       static Document aside;
       Part part(*in.Open(c_cube));
       part.RollBack({{BodyIn(*in.Open(c_cube)).GetNodeId(), mix::make_box(aside.Partition(), {1, 1, 2})}});
       Look(in);
       part.RollForward();
     }},
    {"at a sketch that is edited",
     [](Workspace& in, int) {
       Document& cube = *in.Open(c_cube);
       TGxScenePath path;
       path.Push(&Part(cube).Node());
       path.Push(FindChild<SCxSketchNode>(Part(cube).Node()));
       const EditedSketch edited(*cube.SceneRoot().GetTarget(), path);
       Look(in);
     }},
    {"at a section",
     [](Workspace& in, int) {
       TGxSceneNode& top = in.OpenAssembly(c_top)->Node();
       const SmartPtr<TGxAttribute> cut = new TGxSceneSliceCapAttr;
       top.AttachAttribute(cut);
       Look(in);
       top.DetachAttribute(cut);
     }},
    {"at a component that is dragged",
     [](Workspace& in, int) {
       const Assembly top = *in.OpenAssembly(c_top);
       Assembly::Drag drag(top, {top.Model().Instances().front()->Id()});
       drag.MoveTo(At(1, 2, 3));
       Look(in);
     }},
    {"in other colours",
     [](Workspace& in, int n) {
       // This first frame draws in the old colour, so the second has to take up a change in
       // documents already drawn. The scheme is shared by all workspaces; the fixture's destructor
       // puts it back.
       Look(in);
       CurrentScheme().SetWorkPlaneColor({0.001f * static_cast<float>(n), 1, 0, 0.2f});
       Look(in);
     }},
    {"at a component on the cursor",
     [](Workspace& in, int) {
       const Placing placing(*in.OpenAssembly(c_top), c_pin);
       Look(in);
     }},
};

// The number keeps each edit different from the last, as Work expects an accepted save to change
// the file's bytes. In sixty deeds the hole goes from 0.201 to at most 0.26, clear of the 0.3 it
// starts with; n = 100 would meet it.
const Deed c_edits[] = {
    {"a body", [](Workspace& in, int n) { AddCube(in, 2 + n); }, c_cube},
    {"a hole", [](Workspace& in, int n) { Part::SetHole(BodyIn(*in.Open(c_cube)), 0.2 + 0.001 * n); }, c_cube},
    {"a note", [](Workspace& in, int n) { Notebook(*in.Open(c_cube)).Pin(Format(u"Check %d", n), {}); }, c_cube},
    {"the colour of what stands beside the part",
     [](Workspace& in, int n) {
       ShellIn(*in.Open(c_cube)).SetFaceColor(GRxColor(0.001f * static_cast<float>(n), 1, 0, 1), 0);
     },
     c_cube},
    {"a sketch that is hidden, then",
     [](Workspace& in, int n) {
       const auto node = FindChild<SCxSketchNode>(Part(*in.Open(c_cube)).Node());
       Sketch& sketch = *RSe::Cast<Sketch>(node->GetSketch().GetTarget());
       // Carries the edit from the second time on, when the sketch is hidden already. For n = 4
       // the entity goes to (0.4, 3), away from the lines between y = 0 and y = 1.
       sketch.Move(sketch.Entities().at(0), {0.1 * n, 3, 0});
       sketch.SetVisible(false);
     },
     c_cube},
    {"a place", [](Workspace& in, int n) { in.OpenAssembly(c_top)->Move(1, At(0, 0, 7 + n)); }, c_top},
    {"a positional state",
     [](Workspace& in, int n) { in.OpenAssembly(c_top)->Model().AddPositionalState(Format(u"Open %d", n)); }, c_top},
    {"a component", [](Workspace& in, int n) { in.OpenAssembly(c_plant)->Place(c_pin, At(0, n)); }, c_plant},
};

class SharedFolder : public SettingsTest {
 protected:
  const FWxColorScheme colors = CurrentScheme();
  const ScratchFolder folder;

  // The author's workspace ends with the constructor, so each test starts from the files alone and
  // has to load them. The documents hold what the deeds reach for: a body with a hole, a sketch, a
  // body beside the part and placed components.
  SharedFolder() {
    CachedWorkspace author(folder.path);
    Document& cube = author.New(c_cube);
    Part part(cube);
    PMxBodyNode& body = part.Add(mix::make_box(cube.Partition(), {1, 1, 1}));
    Part::SetHole(body, 0.3);
    // KeepsWhatIsUnknownToOneWhoOnlyLooks searches the cube's file for the class identifier of
    // this decal, so the cube has to carry one.
    PushAttr<Decal>(body, mix::get_all_faces(body.GetModelerBody())[2], DrawSign(cube.Graphics()),
                    Placed({0.3, 0, 0.5}, OlGeVector3d::kXAxis, OlGeVector3d::kZAxis, 0.5), false);
    body.Invalidate(false, TGxSceneNode::Rebuild);
    WorkGeometry(part.Node()).AddPlane(u"Lid", At(0, 0, 1)).SetVisible(false);  // a shown one follows the parts' size
    WorkGeometry(part.Node()).AddSystem(u"Seat", At(1));  // stored otherwise once it was loaded, though nobody edits it
    Sketch& sketch = *RSe::New<Sketch>(cube.Model());
    for (int i = 0; i < 8; ++i) sketch.Line(sketch.Point({0.1 * i, 0, 0}), sketch.Point({0.1 * i, 1, 0}));
    Show(sketch, part.Node());
    cube.SceneRoot()->AddChild(
        RSe::New<TGxBodyDLNode>(cube.Graphics(), mix::make_box(cube.Partition(), {1, 1, 1}, At(0, 3))));

    Document& pin = author.New(c_pin);
    Part(pin).Add(mix::make_box(pin.Partition(), {0.2, 0.2, 2}));
    Assembly top = author.NewAssembly(c_top);
    top.Place(c_cube);
    top.Place(c_cube, At(0, 5));
    author.NewAssembly(c_plant).Place(c_top);
    // As fine as the finest look, "from near", and done before the save, so no look asks for more
    // than the author has drawn.
    Look(author, 0.0005);
    EXPECT_TRUE(author.SaveAll());
  }
  ~SharedFolder() override { CurrentScheme() = colors; }

  std::map<WString, std::vector<std::uint8_t>> Files() const {
    std::map<WString, std::vector<std::uint8_t>> files;
    for (const char16_t* name : c_documents) files[name] = Read(folder.path + name);
    return files;
  }
};

TEST_F(SharedFolder, HasTheSameFilesWhoeverLooks) {
  // Taken once for all looks: each gets a workspace of its own, but the files carry over from one
  // to the next.
  const auto before = Files();
  for (const Deed& look : c_looks) {
    SCOPED_TRACE(look.name);
    CachedWorkspace workspace(folder.path);
    look.run(workspace, 0);
    EXPECT_TRUE(workspace.SaveAll());
    for (const auto& [name, bytes] : Files()) EXPECT_TRUE(bytes == before.at(name)) << ToUtf8(name);
  }
}

TEST_F(SharedFolder, HasTheOthersFilesAfterASaveOfWhatWasOnlyLookedAt) {
  // All three look before anybody edits, so mine and others hold an outdated cube once theirs has
  // saved.
  Workspace mine(folder.path), others(folder.path), theirs(folder.path);
  Look(mine), Look(others), Look(theirs);
  AddCube(theirs, 3);
  ASSERT_TRUE(theirs.SaveAll());
  const std::vector<std::uint8_t> saved = Read(folder.path + c_cube);
  EXPECT_TRUE(mine.Save(c_cube));
  EXPECT_TRUE(others.SaveAll());
  EXPECT_TRUE(Read(folder.path + c_cube) == saved);

  // Leaves the first half of the file. Mine has not edited the cube, yet its save must write it
  // now; the test asks that the result opens, not which version it holds.
  ASSERT_TRUE(ReplaceFile(folder.path + c_cube, std::span(saved).first(saved.size() / 2)));
  EXPECT_TRUE(mine.Save(c_cube)) << "a damaged one is better replaced";
  EXPECT_TRUE(Workspace(folder.path).Open(c_cube));
}

TEST_F(SharedFolder, KeepsItsFilesWhereNobodyHasEditedAnything) {
  const auto files = [&] {
    std::map<std::string, ino_t> all;  // another one once it is written anew
    // Goes through the whole folder instead of c_documents, so whatever else the workspaces keep
    // there counts too, and a file added or gone changes the map as well.
    for (const auto& entry : std::filesystem::directory_iterator(ToUtf8(folder.path))) {
      struct stat file;
      if (stat(entry.path().c_str(), &file) == 0) all[entry.path().filename()] = file.st_ino;
    }
    return all;
  };
  const auto before = files();
  CachedWorkspace workspace(folder.path);
  Look(workspace);
  EXPECT_TRUE(workspace.SaveAll());
  EXPECT_EQ(files(), before);
}

TEST_F(SharedFolder, TakesTheSameEditFromBoth) {
  Workspace mine(folder.path), theirs(folder.path);
  // The second person asks for the cube after the first has saved it and sets the same 0.2 once
  // more; neither save may be refused.
  for (Workspace* workspace : {&mine, &theirs}) {
    Part::SetHole(BodyIn(*workspace->Open(c_cube)), 0.2);
    EXPECT_TRUE(workspace->SaveAll());
  }
}

TEST_F(SharedFolder, TellsWhoSavesWhatAnotherSavesInTheSameMoment) {
  Workspace mine(folder.path), theirs(folder.path);
  // Different places, so the two versions of the cube differ, and both are edited before either is
  // saved. Their save then runs inside mine and wins.
  AddCube(mine, 3), AddCube(theirs, 4);
  const Meanwhile other(*mine.Open(c_cube), [&] { EXPECT_TRUE(theirs.SaveAll()); });
  EXPECT_FALSE(mine.SaveAll());
  EXPECT_EQ(mine.Messages(), std::vector<WString>{u"cube.part was saved by somebody else meanwhile, and stays so"});
  EXPECT_TRUE(theirs.SaveAll() && theirs.Messages().empty());
}

TEST_F(SharedFolder, KeepsWhatAnAddInEditsAndSavesAmidASave) {
  // Counts on through all eight runs, as the files carry over. Each run edits three times: the
  // first puts cubes at x = 3, 4 (by the add-in) and 5, and the second goes on at 6.
  int n = 0;
  for (const char16_t* name : {c_cube, c_top})
    for (const Meanwhile::EPhase phase : {Meanwhile::Before, Meanwhile::After})
      for (const int storedBefore : {0, 1}) {
        SCOPED_TRACE(testing::Message() << ToUtf8(name) << ", " << phase << ", " << storedBefore);
        CachedWorkspace mine(folder.path);
        const auto editAndSave = [&] {
          // Compares pointers, not text, which works because the loop takes its names from the
          // same constants.
          if (name == c_cube) AddCube(mine, 2 + ++n);
          else mine.OpenAssembly(c_top)->Move(1, At(0, 0, ++n));
          EXPECT_TRUE(mine.SaveAll());
        };
        const Meanwhile addIn(*mine.Open(name), editAndSave, phase, storedBefore);
        editAndSave();
        // Empty once the action has run. Without this check the test would also pass if the save
        // never reached the add-in.
        EXPECT_FALSE(addIn.act);
        const auto saved = Files();
        EXPECT_TRUE(mine.SaveAll());
        EXPECT_TRUE(Files() == saved) << "they lacked the last edit";
        editAndSave();
        EXPECT_EQ(mine.Messages(), std::vector<WString>());
      }
}

TEST_F(SharedFolder, HasNoCacheOfWhatAnotherReplacesWhileItIsWritten) {
  CachedWorkspace mine(folder.path);
  Look(mine);
  mine.OpenAssembly(c_top)->Move(1, At(0, 9));
  const Meanwhile other(*mine.Open(c_top), [&] {  // the cube has had its turn
    Workspace theirs(folder.path);
    AddCube(theirs, 3);
    EXPECT_TRUE(theirs.Save(c_cube));
  });
  EXPECT_TRUE(mine.SaveAll());

  CachedWorkspace later(folder.path);
  const std::unique_ptr<CachedAssembly> top = later.OpenLightWeight(c_top);
  Canvas canvas(1);
  CanvasView view(canvas, 0, &top->Root());
  top->ShowIn(view.Walk(), view.Context());
  view.Draw();
  // A cache of top that was made with the old cube would have spared reading the cube's file. It
  // is listed once, though top places it twice.
  EXPECT_EQ(later.FilesRead(), (std::vector<WString>{c_top, c_cube}));
}

// A colleague has a plug-in with a class that is unknown here, or a newer release of it.
TEST_F(SharedFolder, KeepsWhatIsUnknownToOneWhoOnlyLooks) {
  const WString path = folder.path + c_cube;
  const std::vector<std::uint8_t> known = Read(path);
  const UTxGUID id = RSeMeta<Decal>::Get()->Class();
  // Looks for the identifier's raw bytes as they lie in memory. If they start at 100, the plug-in
  // case raises byte 100, which makes the class unknown, and the newer release raises byte 100 +
  // sizeof id.
  const auto entry = std::ranges::search(known, std::span(reinterpret_cast<const std::uint8_t*>(&id), sizeof id));
  ASSERT_FALSE(entry.empty());
  for (const bool isNewer : {false, true}) {
    SCOPED_TRACE(isNewer ? "of a newer release" : "of a plug-in");
    std::vector<std::uint8_t> bytes = known;
    ++bytes[(isNewer ? entry.end() : entry.begin()) - known.begin()];  // behind the identifier stands the version
    ASSERT_TRUE(ReplaceFile(path, bytes));
    Workspace mine(folder.path), later(folder.path);
    Look(mine), Look(later);
    const WString told =
        isNewer ? u"would be saved without what a newer version has added to its Decal" : u"is shown without its Decal";
    EXPECT_EQ(mine.Messages(), std::vector<WString>{u"cube.part " + told});
    // Edits top alone, at a new place in each pass: its save must go through while the cube's file
    // keeps what mine could not read.
    mine.OpenAssembly(c_top)->Place(c_cube, At(isNewer ? 4 : 3));
    EXPECT_TRUE(mine.SaveAll());
    EXPECT_TRUE(Read(path) == bytes);

    bytes.push_back(0);  // the colleague has saved it again
    ASSERT_TRUE(ReplaceFile(path, bytes));
    EXPECT_TRUE(later.SaveAll());
    EXPECT_TRUE(Read(path) == bytes);
  }
}

TEST_F(SharedFolder, KeepsWhatAnAddInBringsThatIsLoadedLater) {
  const std::vector<std::uint8_t> before = Read(folder.path + c_cube);
  Workspace workspace(folder.path);
  RSeMeta<Decal>::Get()->Unregister();
  workspace.Open(c_cube);
  // Comes before the save, so the class is known again while the loaded document still lacks its
  // decal. Other tests need the registration too.
  RSeMeta<Decal>::Get()->Register();
  EXPECT_EQ(workspace.Messages().size(), 1u);
  EXPECT_TRUE(workspace.SaveAll());
  EXPECT_TRUE(Read(folder.path + c_cube) == before);
}

// --- Days ------------------------------------------------------------------------------------------------------------

// Both look, edit and save, at random. The model of it is which documents each has edited, and which files he has read.
void Work(std::uint32_t seed, int deeds, const WString& folder) {
  struct Person {
    std::unique_ptr<CachedWorkspace> workspace;
    // As of his last opening or, for a file he has saved since, of that save.
    std::map<WString, int> known;  // versions of the files
    std::set<WString> edited;
  };
  Person people[2];
  std::map<WString, int> versions;
  std::minstd_rand dice(seed);
  const auto below = [&](std::size_t count) { return dice() % count; };
  std::string story;
  for (int n = 1; n <= deeds; ++n) {
    Person& person = people[below(2)];
    story += &person == people ? "; A " : "; B ";
    if (!person.workspace || !below(12)) {
      // Drops his unsaved edits along with the old workspace and takes the present versions as the
      // ones he knows.
      person = {std::make_unique<CachedWorkspace>(folder), versions, {}};
      // Opens every document at once; one that was first opened later could be newer than known
      // says, and the model would call it stale.
      Look(*person.workspace);
      story += "opens all";
    } else if (const std::size_t kind = below(5); kind < 3) {
      // Of the five kinds, 0 is a look, 1 and 2 are edits, and 3 and 4 are saves.
      const Deed& deed = kind ? c_edits[below(std::size(c_edits))] : c_looks[below(std::size(c_looks))];
      story += (kind ? "edits " : "looks ") + std::string(deed.name);
      deed.run(*person.workspace, n);
      if (deed.edited) person.edited.insert(deed.edited);
    } else {
      story += "saves all";
      std::map<WString, std::vector<std::uint8_t>> before;
      for (const char16_t* name : c_documents) before[name] = Read(folder + name);
      const std::size_t told = person.workspace->Messages().size();
      std::size_t refused = 0;
      const bool isSaved = person.workspace->SaveAll();
      for (const auto& [name, bytes] : before) {
        const bool isEdited = person.edited.contains(name), isStale = person.known[name] != versions[name];
        // The file changes exactly if he has edited it and nobody has saved it since he read it.
        // An edit of a stale file is refused, and the file stays as the other left it.
        ASSERT_EQ(Read(folder + name) != bytes, isEdited && !isStale) << ToUtf8(name) << story;
        refused += isEdited && isStale;
        if (!isEdited || isStale) continue;
        // If both know version 4 of the cube, A's save makes it 5 for A, and B is stale with 4. A
        // refused edit stays in edited, so each later save must report it again until he opens
        // anew.
        person.known[name] = ++versions[name];
        person.edited.erase(name);
      }
      ASSERT_EQ(isSaved, refused == 0) << story;
      ASSERT_EQ(person.workspace->Messages().size() - told, refused) << story;
    }
  }
}

// A fixed seed tells the same story in each run, but a new entry in c_looks or c_edits changes it.
TEST_F(SharedFolder, KeepsWhatEachHasSaved) { Work(1, 60, folder.path); }

// Looks for new failures: --gtest_also_run_disabled_tests --gtest_shuffle --gtest_repeat=100
TEST_F(SharedFolder, DISABLED_OnAnyDay) { Work(testing::UnitTest::GetInstance()->random_seed(), 60, folder.path); }

}  // namespace
