// Add-ins that act at once when they hear of something: while documents are saved, edited and undone, while components
// are deleted, and while a sheet follows its models.

#include "app/drawing/Drawing.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/ViewedModel.h"
#include "app/mesh/MeshFolder.h"
#include "app/model/Announce.h"
#include "app/sketch/Sketch.h"
#include "app/work/WorkGeometry.h"
#include "host/runtime/RSeTransactions.h"
#include "sketchnodes/work/WorkFeatureNode.h"
#include "tests/cachedgraphics/OracleFixture.h"

#include <cmath>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

namespace {

// Does the same each time that it hears of something, but does not answer itself.
struct AddIn : RSeObjectObserver {
  // Each event takes two neighbouring bits, the lower for before it and the upper for after it.
  // For an event numbered 3 these would be bits 6 and 7.
  static constexpr RSeEventSet c_beforeStoring = RSeEventSet{1} << 2 * RSeEvent::DatabaseSaved,
                               c_afterStoring = RSeEventSet{2} << 2 * RSeEvent::DatabaseSaved,
                               c_going = RSeEventSet{1} << 2 * RSeEvent::ObjectGoes;

  // The add-in is registered by its address, so it must not be moved or copied afterwards. That is
  // why the tests build it in place, and in a deque where their number varies.
  AddIn(const RSeRef<RSeIDed>& subject, RSeEventSet events, std::function<void()> act) : act(std::move(act)) {
    RSeNotifier::NotifyOnEventTo(subject, events, this);
  }
  // An act that changes its own subject would lead here again, so nested calls are dropped. The
  // flag is written after act, so act may destroy the subject but not the add-in. An act that
  // throws leaves the add-in silent from then on.
  bool OnEvent(const RSeEvent*) override {
    if (std::exchange(isActing, true)) return false;
    act();
    isActing = false;
    return false;
  }
  std::function<void()> act;
  bool isActing = false;
};

// --- While documents are saved, and components deleted ---------------------------------------------------------------

constexpr const char16_t *c_cube = u"cube.part", *c_plate = u"plate.part", *c_top = u"top.assembly";

// Saves two parts, each a box of 4, and an assembly that has the cube at its origin and the plate
// 8 along x. The author's workspace is gone when a test begins, so tests start from the files.
struct AddInsInAssemblies : testing::Test {
  AddInsInAssemblies() {
    CachedWorkspace author(folder.path);
    for (const char16_t* name : {c_cube, c_plate}) {
      Document& part = author.New(name);
      Part(part).Add(mix::make_box(part.Partition(), {4, 4, 4}));
    }
    Assembly top = author.NewAssembly(c_top);
    cube = top.Place(c_cube), plate = top.Place(c_plate, At(8));
    EXPECT_TRUE(author.SaveAll());
  }

  ScratchFolder folder;
  std::uint32_t cube = 0, plate = 0;
};

// The cache shows no colour that is in no file, and serves where the file has the last one.
TEST_F(AddInsInAssemblies, MayEditAndStoreAPartWheneverSomethingIsSaved) {
  // heard names the document whose save is heard; what gets painted is the plate. isInFile tells
  // whether the last colour reaches the plate's file: paint from before it is written does, later
  // paint needs another save by the workspace. Save of the document itself does not count as one.
  struct {
    const char* name;
    const char16_t* heard;
    RSeEventSet when;
    void (*act)(Workspace&, const std::function<void()>& paint);
    bool isInFile;
  } const cases[] = {
      {"notes the save", c_plate, AddIn::c_beforeStoring, [](Workspace&, const auto& paint) { paint(); }, true},
      {"keeps a copy first", c_plate, AddIn::c_beforeStoring,
       [](Workspace& in, const auto& paint) { in.Find(c_plate)->Save(), paint(); }, true},
      {"saves it before", c_cube, AddIn::c_beforeStoring,
       [](Workspace& in, const auto& paint) { paint(), in.Save(c_plate); }, true},
      {"saves all amid that", c_plate, AddIn::c_afterStoring,
       [](Workspace& in, const auto& paint) { paint(), in.SaveAll(); }, true},
      {"notes it too late", c_plate, AddIn::c_afterStoring, [](Workspace&, const auto& paint) { paint(); }, false},
      {"stores a copy of that", c_plate, AddIn::c_afterStoring,
       [](Workspace& in, const auto& paint) { paint(), in.Find(c_plate)->Save(); }, false},
      {"notes another's save", c_top, AddIn::c_beforeStoring, [](Workspace&, const auto& paint) { paint(); }, false},
      {"only looks into it", c_top, AddIn::c_beforeStoring,
       [](Workspace& in, const auto&) { Part(*in.Find(c_plate)).Node().Activate(); }, true},
  };
  // Both go on counting from case to case, so that no case repeats a place of the cube or a colour
  // from an earlier one.
  double y = 0;
  float n = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    {
      CachedWorkspace workspace(folder.path);
      for (const char16_t* name : {c_cube, c_plate, c_top}) workspace.Open(name);
      const auto paint = [&] { Part(*workspace.Find(c_plate)).SetColor({++n / 100, 0, 0, 1}); };
      workspace.OpenAssembly(c_top)->Move(cube, At(0, ++y));  // or the former cache may do
      const AddIn addIn(&workspace.Find(each.heard)->Database(), each.when, [&] { each.act(workspace, paint); });
      EXPECT_TRUE(workspace.SaveAll());
      EXPECT_EQ(workspace.Messages(), std::vector<WString>());
    }
    CachedWorkspace later(folder.path);
    const std::unique_ptr<CachedAssembly> top = later.OpenLightWeight(c_top);
    Workspace live(folder.path);
    RigView shown(top->Root()), models(live.OpenAssembly(c_top)->Node());
    top->ShowIn(shown.view.Walk(), shown.view.Context());
    // The picture from the cache has to agree with that of the live models, apart from a few
    // pixels. When the last colour is not in the plate's file, the cache must not serve for it and
    // a second file is read.
    EXPECT_LE(shown.Look().PixelsOtherThan(models.Look()), 12);
    EXPECT_EQ(later.FilesRead().size(), each.isInFile ? 1u : 2u);
  }
}

TEST_F(AddInsInAssemblies, MayDrawAndSaveWhileComponentsAreDeleted) {
  CachedWorkspace workspace(folder.path);
  const std::unique_ptr<CachedAssembly> scene = workspace.OpenLightWeight(c_top);
  RigView window(scene->Root());
  scene->ShowIn(window.view.Walk(), window.view.Context());
  Assembly top = scene->Edit();
  const std::uint32_t rows = top.Repeat(c_cube, {}, {Repetition::Row(3, {9, 0, 0}), Repetition::Row(2, {0, 9, 0})});
  window.Draw();
  InstanceIds watched = top.InstancesOf(rows);
  watched.push_back(plate);
  std::deque<AddIn> addIns;
  // Each add-in draws the live window, saves, and then opens and draws what was saved, all while a
  // component is on its way out. Neither the scene nor the file may be half changed at that time.
  for (const std::uint32_t id : watched)
    addIns.emplace_back(top.Model().Find(id), AddIn::c_going, [&] {
      window.Draw();
      EXPECT_TRUE(workspace.Save(c_top));
      Workspace later(folder.path);
      RigView(later.OpenAssembly(c_top)->Node()).Draw();
    });
  EXPECT_TRUE(top.SetCount(rows, 2) && top.Delete(cube) && top.Delete(plate) && top.Delete(rows));
  window.Draw();
  EXPECT_TRUE(window.view.Walk().Bounds().IsEmpty());
  EXPECT_TRUE(workspace.SaveAll());
  EXPECT_TRUE(Workspace(folder.path).OpenAssembly(c_top)->Model().Instances().empty());
}

// --- While something is edited, undone or aborted --------------------------------------------------------------------

using Heights = std::vector<double>;

MIxExtrusion Block(double height) { return {.outline = {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, .height = height}; }

struct Blocks {
  // The blocks are made outside a step, so undoing everything brings them back to height 2 and
  // does not remove them.
  explicit Blocks(int count) {
    while (count--) bodies.push_back(&part.Add(mix::make_extrusion(document.Partition(), Block(2))));
  }
  // Opens no step itself, so the edits belong to whatever step the caller has open. Resize wraps
  // them in one of their own.
  void ResizeEach(double height) {
    for (PMxBodyNode* body : bodies) EXPECT_TRUE(part.Resize(*body, Block(height)));
  }
  void Resize(double height) {
    RSeTxnMgr::Begin();
    ResizeEach(height);
    RSeTxnMgr::Commit();
  }
  Heights All() const {
    Heights heights;
    for (PMxBodyNode* body : bodies) heights.push_back(mix::get_entity_box(body->GetBody()->GetBody()).max.z);
    return heights;
  }
  RSeRef<RSeIDed> Model() const { return part.Node().GetLogicalComponent(); }
  // The sides of a block have a normal with z 0 and the bottom has one with z -1, so a limit of
  // 0.5 leaves just the top.
  FaceOfBody TopOf(int body) const {
    for (const MIxFACE& face : mix::get_all_faces(bodies[body]->GetModelerBody()))
      if (mix::is_PlanarFace(face) && mix::plane_normal(face).z > 0.5) return {bodies[body]->GetBody(), face};
    return {};
  }

  Document document{IFxDocument::Part};
  Part part{document};
  std::vector<PMxBodyNode*> bodies;
};

// The steps of different documents lie in one history, so this takes back what a test did in each
// of them.
int UndoAll() {
  int steps = 0;
  while (RSeTxnMgr::Undo()) ++steps;
  return steps;
}

TEST(AddIns, AnswerEachEditOfAStepInStepsOfTheirOwn) {
  Blocks plates(3), cover(2), label(1);
  {
    // The cover goes by the last plate and the label by the cover: 5 gives 6, and 6 gives 7.
    const AddIn covers(plates.Model(), c_afterChanges, [&] { cover.Resize(plates.All().back() + 1); });
    const AddIn labels(cover.Model(), c_afterChanges, [&] { label.Resize(cover.All().back() + 1); });
    plates.Resize(5);
  }
  for (int round = 0; round < 2; ++round) {
    // In round brackets the first number is a count and the second the height, here three plates
    // of 5. Braces list the heights themselves.
    EXPECT_EQ(plates.All(), Heights(3, 5));
    EXPECT_EQ(cover.All(), Heights(2, 6));
    EXPECT_EQ(label.All(), Heights{7});
    EXPECT_EQ(UndoAll(), 3) << "the last edit's answers are steps; the others became parts of what went on after them";
    for (const Blocks* blocks : {&plates, &cover, &label}) EXPECT_EQ(blocks->All(), Heights(blocks->bodies.size(), 2));
    while (RSeTxnMgr::Redo()) {
    }
  }
}

// The command edits plates, which the cover follows, and the cover itself.
TEST(AddIns, MayFollowWhatIsEditedUndoneAndRedone) {
  // Each letter is one edit in the same step: p sets the next plate to 5, and c sets the cover to
  // the next height from 8 on. With "pcp" the add-in has plates to answer before and after the
  // command's own edit of the cover.
  for (const std::string command : {"p", "pp", "pc", "cp", "cpc", "pcp"})
    for (const bool staysOn : {false, true}) {
      SCOPED_TRACE(command + (staysOn ? ", followed all along" : ""));
      Blocks plates(2), cover(1);
      std::optional<AddIn> follows(std::in_place, plates.Model(), c_afterChanges,
                                   [&] { cover.Resize(plates.All().front() + 1); });
      std::size_t plate = 0;
      double height = 7;
      RSeTxnMgr::Begin();
      for (const char edited : command)
        if (edited == 'c') cover.ResizeEach(++height);
        else EXPECT_TRUE(plates.part.Resize(*plates.bodies[plate++], Block(5)));
      RSeTxnMgr::Commit();
      // Once gone, the add-in cannot answer the undoing and redoing, so these have to bring back
      // its former answers by themselves.
      if (!staysOn) follows.reset();
      const Heights edited = plates.All(), covering = cover.All();
      for (int round = 0; round < 3; ++round) {
        EXPECT_LE(UndoAll(), 2);
        EXPECT_EQ(plates.All(), Heights(2, 2));
        // An add-in that stays on hears that the plates are back at 2 and may set the cover to 2 +
        // 1 = 3.
        EXPECT_LE(cover.All().front(), staysOn ? 3 : 2);
        while (RSeTxnMgr::Redo()) {
        }
        EXPECT_EQ(plates.All(), edited);
        EXPECT_EQ(cover.All(), covering);
      }
    }
}

TEST(AddIns, MayRefuseEachEditOfAStep) {
  Blocks plates(3);
  WorkPlane& lid = WorkGeometry(plates.part.Node()).AddPlane(u"Lid", At(0, 0, 2));
  // A step from before, which the refusals must leave alone: the blocks end at 3, not at 2, and
  // this is the one step that UndoAll still finds.
  plates.Resize(3);
  const auto refuse = [] { RSeTxnMgr::Abort(); };
  const AddIn keepsSizes(plates.Model(), c_afterChanges, refuse), keepsPlanes(&lid, c_afterChanges, refuse);
  RSeTxnMgr::Begin();
  plates.ResizeEach(5);
  lid.SetVisible(false);
  RSeTxnMgr::Commit();
  EXPECT_EQ(plates.All(), Heights(3, 3));
  EXPECT_TRUE(lid.IsVisible());
  EXPECT_EQ(UndoAll(), 1) << "of before";
}

TEST(AddIns, LoseTheirAnswersToWhatIsAborted) {
  Blocks plates(2), cover(1);
  {
    const AddIn covers(plates.Model(), c_afterChanges, [&] { cover.Resize(plates.All().back() + 1); });
    RSeTxnMgr::Begin();
    plates.ResizeEach(5);
  }
  // The add-in is gone by now and does not answer the abort. Its answers were given inside the
  // open step, so they go back with it, although Resize gave them steps of their own.
  RSeTxnMgr::Abort();
  EXPECT_EQ(plates.All(), Heights(2, 2));
  EXPECT_EQ(cover.All(), Heights{2});
  EXPECT_EQ(UndoAll(), 0);
}

TEST(AddIns, LeaveNoStepOfWhatTheyTryWhileAnotherFollows) {
  Blocks plate(1), tried(1), cover(1), triedToo(1);
  double height = 5;
  const auto tries = [&](Blocks& blocks) {
    return [&] {
      RSeTxnMgr::Begin();
      blocks.ResizeEach(++height);
      RSeTxnMgr::Abort();
    };
  };
  // The plate's change sets off a trial that is aborted, and that trial sets off a plain edit of
  // the cover and a second trial. None of these may leave a step, so undoing finds just the
  // plate's.
  const AddIn one(plate.Model(), c_afterChanges, tries(tried)),
      covers(tried.Model(), c_afterChanges, [&] { cover.ResizeEach(++height); }),
      other(tried.Model(), c_afterChanges, tries(triedToo));
  plate.Resize(5);
  EXPECT_EQ(UndoAll(), 1);
}

TEST(AddIns, LeaveAPlaneOnItsFaceWhenOnlyTheirAnswerIsUndone) {
  Blocks plate(1);
  WorkGeometry work(plate.part.Node());
  WorkPlane& onTop = *work.AddPlane(u"Top", plate.TopOf(0), 0);
  {
    // The pin is added in a step of its own and is not put among the plate's bodies, so All() goes
    // on giving the height of the block alone.
    const AddIn addsPin(plate.bodies[0]->GetBody(), c_afterChanges, [&] {
      RSeTxnMgr::Begin();
      plate.part.Add(mix::make_box(plate.document.Partition(), {1, 1, 1}));
      RSeTxnMgr::Commit();
    });
    plate.Resize(5);
  }
  // Looks before the first undo and after each one. The plane has to lie on the face in between
  // too, when the pin is gone and the block is still 5 high, and its node has to agree with it.
  do {
    EXPECT_EQ(onTop.Frame().translation().z, plate.All()[0]);
    EXPECT_EQ(work.NodeOf(onTop)->Matrix(nullptr), onTop.Frame());
  } while (RSeTxnMgr::Undo());
  EXPECT_EQ(plate.All(), Heights{2});
}

TEST(AddIns, MayEditCloseAndUndoWhileAStepIsUndone) {
  enum { Edits, ClosesAnother, ClosesTheSame, Undoes };
  for (const int act : {Edits, ClosesAnother, ClosesTheSame, Undoes}) {
    SCOPED_TRACE(act);
    Blocks cover(2), base(2);
    auto plates = std::make_unique<Blocks>(3), preview = std::make_unique<Blocks>(2);
    for (const double height : {3, 5}) {
      RSeTxnMgr::Begin();
      for (Blocks* blocks : {&base, preview.get(), plates.get()}) blocks->ResizeEach(height);
      RSeTxnMgr::Commit();
    }
    {
      // Runs while the undo is under way. It edits another part, closes one that the same undo
      // changes, closes the very part it hears from, or asks for a further undo, which is refused.
      const AddIn addIn(plates->Model(), c_afterChanges, [&] {
        if (act == Edits) cover.Resize(plates->All().back() + 1);
        if (act == ClosesAnother) preview.reset();
        if (act == ClosesTheSame) plates.reset();
        if (act == Undoes) {
          EXPECT_FALSE(RSeTxnMgr::Undo()) << "this one is half undone";
        }
      });
      EXPECT_TRUE(RSeTxnMgr::Undo());
    }
    // The first pass checks what the undo left, with the blocks at 3, and the second what lies
    // below it, at 2. Parts that the add-in closed are passed over.
    for (const double height : {3, 2}) {
      EXPECT_EQ(base.All(), Heights(2, height));
      for (const Blocks* blocks : {plates.get(), preview.get()})
        if (blocks) {
          EXPECT_EQ(blocks->All(), Heights(blocks->bodies.size(), height));
        }
      UndoAll();
    }
  }
}

TEST(AddIns, MayCloseAPartOfWhichSomethingIsDeleted) {
  using Deletion = std::pair<RSeRef<RSeIDed>, std::function<void()>>;  // of which the add-in hears, and how it happens
  // Each case builds something and returns what to listen to and how to delete it. The deletion is
  // still running when the part closes, so its function uses what it has captured and not plates.
  const std::function<Deletion(Blocks&)> cases[] = {
      [](Blocks& plates) {
        const RSeRef<RDxBody> body = plates.bodies[0]->GetBody();
        return Deletion(body, [=] { delete body.GetTarget(); });
      },
      [](Blocks& plates) {
        const RSeRef<RDxBody> body = plates.bodies[0]->GetBody();
        return Deletion(plates.bodies[0], [=] { delete body.GetTarget(); });
      },
      [](Blocks& plates) {
        auto* sketch = RSe::New<Sketch>(plates.document.Model());
        const EntityRef point = sketch->Point({});
        return Deletion(sketch->Line(point, sketch->Point({1, 0, 0})), [=] { sketch->Erase(point); });
      },
      [](Blocks& plates) {
        MeshFolder folder(plates.document);
        const RSeRef<RDxMeshBody> mesh = folder.Import({}).GetMeshBody();
        // With a second mesh, deleting need not be over when the add-in closes the part at the
        // first.
        folder.Import({});
        return Deletion(mesh, [node = &folder.Node()] { DeleteMeshes(*node); });
      },
  };
  for (const auto& prepare : cases) {
    auto plates = std::make_unique<Blocks>(2);
    const auto [going, deleteIt] = prepare(*plates);
    const AddIn closes(going, AddIn::c_going, [&] { plates.reset(); });
    deleteIt();
    EXPECT_FALSE(plates);
  }
}

// Both are dragged in one step, and never further apart than that.
TEST_F(AddInsInAssemblies, MayKeepThingsCloseThatAreUndoneTogether) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  Blocks bodies(3);
  WorkGeometry work(bodies.part.Node());
  CoordinateSystem& system = work.AddSystem(u"System", {});
  WorkPlane &plane = work.AddPlane(u"Plane", {}), &lid = work.AddPlane(u"Lid", At(0, 0, 2));
  WorkPlane& onTop = *work.AddPlane(u"Top", bodies.TopOf(2), 0);
  Sketch& sketch = *RSe::New<Sketch>(bodies.document.Model());
  const EntityRef points[] = {sketch.Point({}), sketch.Point({})};
  const auto nodeAt = [&](std::uint32_t id) { return top.NodeOf(id)->Matrix(nullptr).translation().x; };
  top.Move(plate, {});

  // set brings thing 0 or 1 to a distance from its start, and both reads where the two are. things
  // are what the add-ins listen to, and need not be the two themselves: blocks are heard through
  // their part.
  struct {
    const char* name;
    std::vector<RSeRef<RSeIDed>> things;
    std::function<void(int thing, double to)> set;
    std::function<Heights()> both;
  } const cases[] = {
      {"components",
       {top.Model().Find(cube), top.Model().Find(plate)},
       [&](int i, double to) { top.Move(i ? plate : cube, At(to)); },
       [&] {
         return Heights{nodeAt(cube), nodeAt(plate)};
       }},
      {"bodies",
       {bodies.Model()},
       [&](int i, double to) { bodies.part.Resize(*bodies.bodies[i], Block(2 + to)); },
       [&] { return bodies.All(); }},
      {"points",
       {&sketch},
       [&](int i, double to) {
         sketch.Move(points[i], {to, 0, 0});
       },
       [&] {
         return Heights{As<SketchPoint>(points[0])->at.x, As<SketchPoint>(points[1])->at.x};
       }},
      {"a plane and one of a system",
       {&system, &plane},
       [&](int i, double to) { i ? plane.SetOffset(At(to)) : system.SetOffset(At(to)); },
       [&] {
         return Heights{system.Members().front()->Frame().translation().x, plane.Offset().translation().x};
       }},
      {"a plane and one on a face",
       {bodies.Model(), &lid},
       [&](int i, double to) {
         // The block starts at height 2, so a lid at 2 + to lies level with its top.
         if (i) lid.SetOffset(At(0, 0, 2 + to));
         else bodies.part.Resize(*bodies.bodies[2], Block(2 + to));
       },
       [&] {
         return Heights{onTop.Frame().translation().z, lid.Frame().translation().z};
       }}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    // Asked at each notice, also during undo and redo. If one thing went straight from 9 back to 0
    // before the other had moved, they would be 9 apart here; while dragged they are at most 1
    // apart.
    const auto compare = [&] { EXPECT_LE(std::abs(each.both()[0] - each.both()[1]), 1); };
    std::deque<AddIn> addIns;
    for (const RSeRef<RSeIDed>& thing : each.things) addIns.emplace_back(thing, c_afterChanges, compare);
    const Heights before = each.both();
    RSeTxnMgr::Begin();
    for (int to = 1; to <= 9; ++to) each.set(0, to), each.set(1, to);
    RSeTxnMgr::Commit();
    const Heights after = each.both();
    EXPECT_TRUE(RSeTxnMgr::Undo());
    EXPECT_EQ(each.both(), before);
    EXPECT_TRUE(RSeTxnMgr::Redo());
    EXPECT_EQ(each.both(), after);
  }
}

TEST(AddIns, MayKeepANumberForABodyUnderItsAddress) {
  Blocks plate(1);
  PMxBodyNode& body = *plate.bodies.front();
  int number = 1;
  // Exchanges the number with the one it keeps, so the same function can serve both ways: undoing
  // puts back 1 and keeps 2.
  const auto swap = [&number, other = number]() mutable { std::swap(number, other); };
  RSeTxnMgr::Begin();
  // The number is kept under the address of the body that is resized next. The undo has to bring
  // back both, the number to 1 and the height to 2.
  RSeTxnMgr::KeepValue(&body, swap, &body);
  number = 2;
  plate.ResizeEach(5);
  RSeTxnMgr::Commit();
  EXPECT_TRUE(RSeTxnMgr::Undo());
  EXPECT_EQ(number, 1);
  EXPECT_EQ(plate.All(), Heights{2});
}

TEST_F(AddInsInAssemblies, MayKeepOneComponentWhereAnotherIs) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  const auto place = [&](std::uint32_t id) { return top.NodeOf(id)->Matrix(nullptr).translation().x; };
  const auto move = [&](std::uint32_t id, double x) {
    RSeTxnMgr::Begin();
    top.Move(id, At(x));
    RSeTxnMgr::Commit();
  };
  const AddIn follows(top.Model().Find(cube), c_afterChanges, [&] { move(plate, place(cube) + 8); });
  for (const double x : {10, 20, 30}) move(cube, x);
  // The limit ends the loop should answers given during an undo go on adding steps. Three moves
  // with an answer each make six at most.
  int steps = 0;
  while (steps < 10 && RSeTxnMgr::Undo()) ++steps;
  EXPECT_LE(steps, 6);
  EXPECT_EQ(std::pair(place(cube), place(plate)), std::pair(0.0, 8.0));
  while (steps-- > 0) EXPECT_TRUE(RSeTxnMgr::Redo());
  EXPECT_EQ(std::pair(place(cube), place(plate)), std::pair(30.0, 38.0));
}

// One follows a drag of the cube. The command had moved the plate by hand before, from where its rule has it.
TEST_F(AddInsInAssemblies, HearOnceOfEachComponentWhenADragThatTheyFollowGoesBack) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  const auto place = [&](std::uint32_t id) { return top.NodeOf(id)->Matrix(nullptr).translation().x; };
  const AddIn follows(top.Model().Find(cube), c_afterChanges, [&] {
    RSeTxnMgr::Begin();
    top.Move(plate, At(place(cube) + 5));
    RSeTxnMgr::Commit();
  });
  int heard = 0;
  const AddIn listens(&top.Model(), c_afterChanges, [&] { ++heard; });
  for (const bool isAborted : {true, false}) {
    RSeTxnMgr::Begin();
    top.Move(plate, At(30));
    for (int x = 1; x <= 50; ++x) top.Move(cube, At(x));
    // Counts from here, so that just the way back is measured. Going back through 50 moves and
    // their answers one by one would give far more than 8 notices.
    heard = 0;
    if (isAborted) RSeTxnMgr::Abort();
    else RSeTxnMgr::Commit(), UndoAll();
    EXPECT_LE(heard, 8);
    // The plate returns to 8, where it stood at first, and not to 5, which the rule gives for a
    // cube at 0.
    EXPECT_EQ(std::pair(place(cube), place(plate)), std::pair(0.0, 8.0));
  }
  RSeTxnMgr::Begin();
  top.Move(cube, At(1));
  RSeTxnMgr::Abort();
  EXPECT_EQ(place(plate), 8) << "where it was put by hand";
}

// One follows a drag of the cube, and hears of that by its node.
TEST_F(AddInsInAssemblies, LeaveNothingWhereADragHadIt) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  const auto place = [&](std::uint32_t id) {
    // Read from the model, while the add-in hears through the node, so the model has to be up to
    // date when the node tells of the change.
    return RSe::Cast<InstanceModel>(top.Model().Find(id))->GetTransform().translation().x;
  };
  const AddIn follows(top.NodeOf(cube), c_afterChanges, [&] {
    RSeTxnMgr::Begin();
    top.Move(plate, At(place(cube) + 8));
    RSeTxnMgr::Commit();
  });
  for (const bool isAborted : {true, false}) {
    RSeTxnMgr::Begin();
    for (int x = 1; x <= 3; ++x) top.Move(cube, At(x));
    if (isAborted) RSeTxnMgr::Abort();
    else RSeTxnMgr::Commit(), UndoAll();
    EXPECT_EQ(std::pair(place(cube), place(plate)), std::pair(0.0, 8.0));
  }
}

TEST_F(AddInsInAssemblies, SeeTheWholeStepGoneBackInAWindow) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  RigView window(top.Node());
  int drawn = 0;
  // A window that has followed along must look like one opened at this moment. As this runs at
  // each notice, the other component has to be back in place by then as well.
  const auto draws = [&] {
    ++drawn;
    EXPECT_EQ(window.Look().PixelsOtherThan(RigView(top.Node()).Look()), 0);
  };
  const AddIn one(top.NodeOf(cube), c_afterChanges, draws), other(top.NodeOf(plate), c_afterChanges, draws);
  RSeTxnMgr::Begin();
  top.Move(cube, At(0, 20)), top.Move(plate, At(8, 20));
  // The moves were drawn too; from here on the abort alone counts, with one notice for each
  // component.
  drawn = 0;
  RSeTxnMgr::Abort();
  EXPECT_EQ(drawn, 2);
}

TEST_F(AddInsInAssemblies, MayStopAComponentThatARedoMoves) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  const auto* model = RSe::Cast<InstanceModel>(top.Model().Find(cube));
  RSeTxnMgr::Begin();
  top.Move(cube, At(30));
  RSeTxnMgr::Commit();
  EXPECT_TRUE(RSeTxnMgr::Undo());
  // Made after the undo, so that it hears the redo and not the first move. The redo brings the
  // cube to 30 and the add-in puts it at 10, which has to stand in both model and node.
  const AddIn stops(model, c_afterChanges, [&] { top.Move(cube, At(10)); });
  EXPECT_TRUE(RSeTxnMgr::Redo());
  EXPECT_EQ(model->GetTransform(), At(10));
  EXPECT_EQ(top.NodeOf(cube)->Matrix(nullptr), At(10));
}

// The command has moved the plate to where it stood.
TEST_F(AddInsInAssemblies, MayMoveAComponentWhenAnotherGoesBackFromAnAbort) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  RSeTxnMgr::Begin();
  top.Move(cube, At(5)), top.Move(plate, At(8));
  {
    // The abort has the plate on its list as well, with 8 as its place. The answer moves it to 20
    // and must not be overwritten by that; it remains as a step that can be undone.
    const AddIn answers(top.Model().Find(cube), c_afterChanges, [&] {
      RSeTxnMgr::Begin();
      top.Move(plate, At(20));
      RSeTxnMgr::Commit();
    });
    RSeTxnMgr::Abort();
  }
  const auto expectAt = [&](double x) {
    EXPECT_EQ(RSe::Cast<InstanceModel>(top.Model().Find(plate))->GetTransform().translation().x, x);
    EXPECT_EQ(top.NodeOf(plate)->Matrix(nullptr).translation().x, x);
  };
  expectAt(20);
  EXPECT_EQ(UndoAll(), 1);
  expectAt(8);
}

TEST_F(AddInsInAssemblies, MayCloseAnAssemblyInWhichAComponentMovesOrIsDeleted) {
  for (const bool isDeleted : {false, true}) {
    std::optional<Workspace> workspace(std::in_place, folder.path);
    Assembly top = *workspace->OpenAssembly(c_top);
    // Closes the workspace from inside the call below, which must still return true.
    const AddIn closes(top.Model().Find(cube), isDeleted ? AddIn::c_going : c_afterChanges, [&] { workspace.reset(); });
    EXPECT_TRUE(isDeleted ? top.Delete(cube) : top.Move(cube, At(5)));
    EXPECT_FALSE(workspace);
  }
}

// The new one may lie where the other lay in memory.
TEST_F(AddInsInAssemblies, ShowAComponentInItsPlaceThatHasReplacedAnotherInOneStep) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_top);
  RSeTxnMgr::Begin();
  top.Move(cube, At(5));
  top.Delete(cube);
  const std::uint32_t other = top.Place(c_cube, At(5));
  top.Move(other, At(9));
  RSeTxnMgr::Commit();
  // The undo takes the new component from 9 back to 5. What the step noted for the deleted cube,
  // which began at 0, must not be applied to it, even if both had the same address.
  EXPECT_TRUE(RSeTxnMgr::Undo());
  EXPECT_EQ(top.NodeOf(other)->Matrix(nullptr).translation().x, 5);
}

// All components are shown where they are again, also from the cache.
TEST_F(AddInsInAssemblies, MayFailWhileComponentsArePutBack) {
  for (const bool failsAtCube : {true, false}) {
    CachedWorkspace workspace(folder.path);
    const std::unique_ptr<CachedAssembly> scene = workspace.OpenLightWeight(c_top);
    RigView window(scene->Root());
    scene->ShowIn(window.view.Walk(), window.view.Context());
    const auto before = window.Look();
    Assembly top = scene->Edit();
    RSeTxnMgr::Begin();
    top.Move(cube, At(0, 10)), top.Move(plate, At(8, 10));
    RSeTxnMgr::Commit();
    // Makes sure that the move can be seen, or equal pictures at the end would prove nothing.
    EXPECT_GT(window.Look().PixelsOtherThan(before), 100);
    const AddIn fails(top.Model().Find(failsAtCube ? cube : plate), c_afterChanges,
                      [] { throw std::runtime_error("disk full"); });
    // The error reaches the caller, yet both components must be back, whichever of them it was
    // raised at.
    EXPECT_THROW(RSeTxnMgr::Undo(), std::runtime_error);
    EXPECT_EQ(window.Look().PixelsOtherThan(before), 0);
  }
}

// --- While a sheet follows -------------------------------------------------------------------------------------------

TEST(AddIns, MayOpenAndCloseModelsWhileASheetFollows) {
  Blocks plate(1), base(1), cover(1);
  std::optional<ViewedModel> viewedPlate(std::in_place, u"plate", plate.document),
      viewedBase(std::in_place, u"base", base.document), viewedCover;
  Drawing drawing;
  auto& view = drawing.Add<sheet::ModelView>({.model = u"plate", .origin = {12, 8, 0}});
  drawing.Add<sheet::ModelView>({.model = u"base", .origin = {22, 8, 0}});
  Canvas canvas(1);
  SheetView window(canvas, 0, drawing);
  window.Draw();
  const AddIn places(&view, c_afterChanges, [&] {
    // Acts at the first notice and leaves later ones alone, since the cover stays open from then
    // on.
    if (viewedCover) return;
    viewedBase.reset();
    viewedCover.emplace(u"cover", cover.document);
    drawing.Add<sheet::ModelView>({.model = u"cover", .origin = {32, 8, 0}});
  });
  // Both models change before the window is drawn, so the view of the base may still be waiting
  // for its turn when the add-in closes its model.
  plate.Resize(5), base.Resize(5);
  window.Draw();
  // The view of the base stays on the sheet though its model is closed, so the two from the start
  // and that of the cover make three.
  EXPECT_EQ(drawing.Items<sheet::ModelView>().size(), 3u);
}

}  // namespace
