// Add-ins that fail, as one that keeps a backup does when the disk is full: while things are deleted, documents closed
// and saved, sheets brought up to date, and users done with something.

#include "app/drawing/Drawing.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/ViewedModel.h"
#include "app/glyphs/Constraints.h"
#include "app/glyphs/Interfaces.h"
#include "app/glyphs/Placing.h"
#include "app/model/Announce.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/PlanePreview.h"
#include "app/work/WorkGeometry.h"
#include "tests/cachedgraphics/OracleFixture.h"

#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <vector>

namespace {

struct FailingAddIn : RSeObjectObserver {
  // All bits are set, which subscribes to every kind of event.
  explicit FailingAddIn(const RSeRef<RSeIDed>& subject) { RSeNotifier::NotifyOnEventTo(subject, ~0ull, this); }
  bool OnEvent(const RSeEvent*) override { throw std::runtime_error("disk full"); }
};

// Stands beside a FailingAddIn to show that the others are still told after one has thrown. The
// count is above zero when returned, so the answer is true.
struct CountingAddIn : RSeObjectObserver {
  explicit CountingAddIn(const RSeRef<RSeIDed>& subject) { ObserveChanges(subject, this); }
  bool OnEvent(const RSeEvent*) override { return ++count; }
  int count = 0;
};

// Only the error that FailingAddIn throws is caught. Any other exception goes on and fails the
// test.
bool Fails(const std::function<void()>& act) {
  try {
    act();
    return false;
  } catch (const std::runtime_error&) {
    return true;
  }
}

// "machine.assembly" with a cube, a loose one and a pair of them.
struct FailingAddIns : testing::Test {
  static constexpr const char16_t *c_part = u"cube.part", *c_machine = u"machine.assembly";

  FailingAddIns() {
    // This workspace ends with the constructor. The tests open the saved files in one of their
    // own, which is why the fixture keeps numbers of nodes and not pointers.
    CachedWorkspace author(folder.path);
    Document& part = author.New(c_part);
    body = Part(part).Add(mix::make_box(part.Partition(), {4, 4, 4})).GetNodeId();
    Assembly inner = author.NewAssembly(u"pair.assembly");
    inner.Place(c_part), inner.Place(c_part, At(0, 6));
    Assembly machine = author.NewAssembly(c_machine);
    cube = machine.Place(c_part), loose = machine.PlaceLoose(c_part, At(8)),
    pair = machine.Place(u"pair.assembly", At(-8));
    EXPECT_TRUE(author.SaveAll());
  }

  ScratchFolder folder;
  std::uint32_t body = 0, cube = 0, loose = 0, pair = 0;
};

// What the user is busy with is seen at the nodes while it lives, and leaves nothing behind.
TEST_F(FailingAddIns, LetTheUserBeginAndEndSomething) {
  Workspace workspace(folder.path);
  Assembly top = *workspace.OpenAssembly(c_machine);
  Document& document = *workspace.Open(c_part);
  PMxPartNode& part = Part(document).Node();
  const MIxFACE face = mix::get_all_faces(part.GetBodyNode(body, false)->GetModelerBody()).front();
  // The shared pointer to void still destroys the real type, so that sessions of four kinds can be
  // begun and ended alike.
  const struct {
    const char* name;
    std::function<std::shared_ptr<void>()> begin;
  } cases[] = {
      {"sketch", [&] { return std::make_shared<EditedSketch>(part, TGxScenePath()); }},
      {"plane", [&] { return std::make_shared<PlanePreview>(part, face); }},
      {"component", [&] { return std::make_shared<Placing>(top, c_part); }},
      {"interfaces", [&] { return std::make_shared<InterfaceSession>(top); }},
  };
  // Counts the children and attributes of both nodes, where a session shows itself while it lives.
  const auto shown = [&] {
    std::vector<std::size_t> counts;
    for (const TGxGroupNode* node : std::initializer_list<const TGxGroupNode*>{&top.Node(), &part})
      counts.insert(counts.end(), {node->GetChildren().size(), node->Attributes() ? node->Attributes()->Size() : 0});
    return counts;
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    // The add-ins are attached before the first count, so that whatever they add to the nodes is
    // in both counts.
    const FailingAddIn ofAssembly(&top.Node()), ofPart(&part);
    const auto before = shown();
    std::shared_ptr<void> session = each.begin();
    EXPECT_NE(shown(), before);
    // Ends the session while both add-ins throw. An exception that left its destructor would end
    // the whole program.
    session.reset();
    EXPECT_EQ(shown(), before);
  }
}

TEST_F(FailingAddIns, LetThingsBeDeletedAndDocumentsClosed) {
  // Held by pointer, so that the workspace can be closed in mid-test while the add-ins live on.
  auto workspace = std::make_unique<Workspace>(folder.path);
  Document& document = *workspace->Open(c_part);
  Part part(document);
  WorkPlane& plane = WorkGeometry(part.Node()).AddPlane(u"Seat", {});
  auto* sketch = RSe::New<Sketch>(document.Model());
  Show(*sketch, part.Node());
  // Includes the body, the plane and the sketch, which are deleted below; hence the three fewer.
  const std::size_t children = part.Node().GetChildren().size();
  FailingAddIn ofNode(&part.Node()), ofModel(part.Node().GetLogicalComponent()), ofPlane(&plane.Model()),
      ofSketch(sketch);
  // Attached after `ofModel` to the same component, it has to hear of the deletion although that
  // one throws.
  const CountingAddIn measures(part.Node().GetLogicalComponent());
  delete part.Node().GetBodyNode(body, false)->GetBody().GetTarget();
  EXPECT_EQ(measures.count, 1);
  delete sketch;
  delete &plane.Model();
  EXPECT_EQ(part.Node().GetChildren().size(), children - 3);

  const Assembly top = *workspace->OpenAssembly(c_machine);
  Constrain(top, {}, EndAt(top, cube, {}), EndAt(top, loose, {}));
  RecordedView(*workspace->Find(c_machine)).Frame();
  const FailingAddIn ofGlyphs(top.Node().GetConstraintGroupNode());
  workspace.reset();
  // The add-in outlives its subject and must have been let go by it.
  EXPECT_FALSE(ofNode.HasSubject());
}

TEST_F(FailingAddIns, LetAllViewsOfAModelFollowIt) {
  Workspace workspace(folder.path);
  Document& document = *workspace.Open(c_part);
  Part part(document);
  std::optional<ViewedModel> viewed(std::in_place, c_part, document);
  Drawing drawing;
  // The failing view is added first, and the counting one has to be reached all the same.
  const FailingAddIn fails(&drawing.Add<sheet::ModelView>({.model = c_part, .origin = {12, 8, 0}}));
  const CountingAddIn hears(&drawing.Add<sheet::ModelView>({.model = c_part, .origin = {20, 8, 0}}));
  const auto drill = [&](double radius) { Part::SetHole(*part.Node().GetBodyNode(body, false).GetTarget(), radius); };
  drill(1);
  // The error does come out of CatchUp, but only after the second view has been told.
  EXPECT_TRUE(Fails([&] { viewed->CatchUp(); }));
  EXPECT_EQ(hears.count, 1);
  drill(1.5);
  // The second hole has not been caught up with yet. Letting go of the model must still tell the
  // views, and without throwing, as this happens in a destructor.
  viewed.reset();
  EXPECT_EQ(hears.count, 2);
  // A new ViewedModel tells the views once more, and its constructor has to keep the error to
  // itself, or the test would end here.
  viewed.emplace(c_part, document);
  EXPECT_EQ(hears.count, 3);
}

TEST_F(FailingAddIns, LetOtherDocumentsBeSaved) {
  {
    Workspace workspace(folder.path);
    // The assembly is what has changed, while the add-in fails at the part. SaveAll may report the
    // error, but must have written the assembly.
    workspace.OpenAssembly(c_machine)->Move(cube, At(0, -8));
    const FailingAddIn backup(&workspace.Open(c_part)->Database());
    EXPECT_TRUE(Fails([&] { workspace.SaveAll(); }));
  }
  // The first workspace is gone by now, so the place of the cube can only come from the file.
  Workspace later(folder.path);
  EXPECT_EQ(later.OpenAssembly(c_machine)->NodeOf(cube)->Matrix(nullptr), At(0, -8));
}

}  // namespace
