// Small files, each of them sound, that multiply one another.
#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "app/view/Canvas.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

#include <gtest/gtest.h>

namespace {

// Writes a chain of assemblies that ends in one part, then opens the top of it and looks at what
// is drawn, reported and saved. The folder is declared before the workspace, which is opened on
// its path.
class Nesting : public testing::Test {
 protected:
  static WString Level(std::size_t number) { return Format(u"%u.assembly", static_cast<std::uint32_t>(number)); }

  template <class Change>
  void SavePart(Change change) {
    Workspace workspace(m_folder.path);
    Document& document = workspace.New(u"cube.part");
    Part part(document);
    part.Add(mix::make_box(document.Partition(), {1, 1, 1}));
    // The change is made to the node of the part before saving, so it is in the file that the
    // assemblies place.
    change(part.Node());
    ASSERT_TRUE(workspace.SaveAll());
  }

  // Each level places the next so often, and the last one the part. No workspace sees more than one of them.
  void SaveLevels(const std::vector<std::uint32_t>& counts, std::size_t first = 0) {
    // With counts of 2 and 3, the first file places the second twice and that one places the part
    // three times, which makes six cubes out of three small files.
    for (std::size_t i = 0; i < counts.size(); ++i) {
      Workspace workspace(m_folder.path);
      // A second call may write over levels of an earlier one, which have to be gone before they
      // are made anew.
      DeleteFile(workspace.PathOf(Level(first + i)));
      Assembly assembly = workspace.NewAssembly(Level(first + i));
      const WString placed = i + 1 < counts.size() ? Level(first + i + 1) : u"cube.part";
      assembly.Repeat(placed, {}, {Repetition::Row(counts[i], {2, 0, 0})});
      ASSERT_TRUE(workspace.Save(Level(first + i)));
    }
  }

  // It is drawn, and saved with all its instances.
  void ExpectGap(CachedWorkspace& workspace, std::size_t instances) {
    const std::unique_ptr<CachedAssembly> top = workspace.OpenLightWeight(Level(0));
    Canvas canvas(1, 1, 32, 24);
    CanvasView view(canvas, 0, &top->Root());
    top->ShowIn(view.Walk(), view.Context());
    view.Draw();
    // Bounds without any extent mean that nothing below the top is shown.
    EXPECT_LE(view.Walk().Bounds().Diagonal(), 0);
    EXPECT_TRUE(
        std::ranges::any_of(workspace.Messages(), [](const WString& m) { return m.ends_with(u"show too much"); }));
    EXPECT_TRUE(workspace.Save(Level(0)));
    // Read by a new workspace, so the number comes from the file and not from what is still open.
    EXPECT_EQ(Workspace(m_folder.path).OpenAssembly(Level(0))->Model().Instances().size(), instances);
  }

  ScratchFolder m_folder;
  CachedWorkspace m_workspace{m_folder.path};
};

TEST_F(Nesting, BeyondTheBudgetLeavesAGapAndAMessage) {
  SavePart([](PMxPartNode&) {});
  // Ten times a thousand to the fourth power is 10'000'000'000'000 cubes.
  SaveLevels({10, 1000, 1000, 1000, 1000});
  ExpectGap(m_workspace, 10);
}

TEST_F(Nesting, ThatIsTooDeepDoesToo) {
  SavePart([](PMxPartNode& part) {
    TGxGroupNode* above = &part;
    // The part alone stays five groups short of the limit. The four assemblies above it add their
    // own depth.
    for (std::uint32_t level = 0; level < RSeLinks::c_deepest - 5; ++level) {
      auto* group = RSe::New<TGxGroupNode>(&part);
      // The new group becomes the one to go on from and is added to the one before, so each round
      // goes a level deeper.
      std::exchange(above, group)->AddChild(group);
    }
  });
  SaveLevels({1, 1, 1, 1});
  ExpectGap(m_workspace, 1);
}

TEST_F(Nesting, CountsTheListsThatAPartRepeats) {
  SavePart([](PMxPartNode& part) {
    auto* node = RSe::New<TGxDisplayListNode>(&part);
    part.AddChild(node);
    TGxDisplayList* above = node->GetDisplayList().GetTarget();
    for (std::int32_t level = 0; level < 21; ++level) {
      auto* list = RSe::New<TGxDisplayList>(&part);
      above->Add(list);
      // The list is now in the one above it twice, once added and once as a remote item. Each
      // level doubles the work: 21 of them reach the innermost list 2'097'152 times for each part,
      // and 10'000 parts are placed.
      std::exchange(above, list)->AddRemoteItem(list);
    }
  });
  SaveLevels({100, 100});
  ExpectGap(m_workspace, 100);
}

TEST_F(Nesting, BelowACacheIsBoundedWhenItsFilesWereReplaced) {
  SavePart([](PMxPartNode&) {});
  // The second level places the part zero times, so what the writer below stores with the top is
  // small.
  SaveLevels({2, 0});
  CachedWorkspace writer(m_folder.path);
  ASSERT_TRUE(writer.Open(Level(0)) && writer.Save(Level(0)));
  // Begins at level 1 and leaves the top as the writer saved it, with its two instances.
  SaveLevels({10, 1000, 1000, 1000, 1000}, 1);
  ExpectGap(m_workspace, 2);
}

// A hundred times a hundred times a hundred stays within the budget, so there is a node at each
// level and no message.
TEST_F(Nesting, OfAMillionOccurrencesIsWhole) {
  SavePart([](PMxPartNode&) {});
  SaveLevels({100, 100, 100});
  for (std::size_t level = 0; level < 3; ++level)
    EXPECT_TRUE(m_workspace.OpenAssembly(Level(level))->Model().Instances().front()->File()->Node().GetTarget());
  EXPECT_EQ(m_workspace.Messages().size(), 0u);
}

}  // namespace
