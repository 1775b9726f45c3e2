// The instance node of previews by itself.
#include "host/scene/nodes/TGxVisitorUtils.h"
#include "host/scene/retained/TGxSpatialDBFactory.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

#include <stdexcept>

namespace {

// Counts how often it is drawn and emits a marker, whose recorded state tells whether depth was
// being written at that moment.
class Leaf : public TGxSceneNode {
 public:
  void Render(TGxRenderContext* context) override {
    ++draws;
    context->GraphicsContext()->GetDrawTarget()->DrawMarker3D(OlGePoint3d(), 1);
  }
  // The width follows `size`, so a test can change the box and see whether an old one is still in
  // use.
  BBox BoundingBox(TGxSceneContext*) override { return {{}, {size, 1, 1}}; }

  int draws = 0;
  double size = 1;
};

class RetainedVisitor : public TGxRenderVisitor {
 public:
  using TGxRenderVisitor::TGxRenderVisitor;
  // This answer makes the preview treat the visit as a retained one.
  std::int32_t VisitorType() override { return RetainedRendering; }
};

// The leaf stands in a group that is twice in the preview.
class PreviewTest : public MachineTest {
 protected:
  // Both instances show `inner`, so one full drawing of the preview draws the leaf two times. That
  // is the 2 in the tables below.
  PreviewTest() {
    inner.AddChild(&leaf);
    outer.AddChild(&once);
    outer.AddChild(&twice);
  }
  // Both hooks are static and would outlive the test, along with lambdas that refer to its local
  // variables.
  ~PreviewTest() override {
    TGxVisitorUtils::s_retainedRenderer = {};
    TGxSpatialDBFactory::s_maker = {};
  }

  // The order counts: the instances need `inner`, the preview needs `outer`, and the render
  // context needs the view.
  Leaf leaf;
  TGxGroupNode inner, outer;
  TGxInstanceNode once{&inner}, twice{&inner};
  AMxTransientInstanceNode preview{&outer};
  RecordedView view{document};
  TGxRenderContext context{&view.context};
};

TEST_F(PreviewTest, ARetainedVisitDrawsInSecretOrDropsTheAssociation) {
  // Without an association the leaf is drawn normally. With one, the hook has to succeed and also
  // report that it draws, or the association is dropped and nothing is drawn in this visit. When
  // it is kept, the leaf is drawn in secret only if the pass is wanted and the context does not
  // forbid it, as in the last case.
  const struct {
    bool isAssociated, succeeds, draws, wantsPass, forbidsPass;
    bool staysAssociated;
    int leafDraws;
  } cases[] = {{false, true, true, true, false, false, 2}, {true, true, true, false, false, true, 0},
               {true, true, true, true, true, true, 0},    {true, false, true, true, false, false, 0},
               {true, true, false, true, false, false, 0}, {true, true, true, true, false, true, 2}};
  for (const auto& c : cases)
    for (const bool wasRetained : {false, true}) {
      SCOPED_TRACE(&c - cases);
      TGxInstanceNode live(&outer);
      TGxVisitorUtils::s_retainedRenderer = [&](const TGxScenePath& path, RSeRef<TGxInstanceNode>,
                                                TGxVisitor* visitor) {
        EXPECT_EQ(path.Top(), &live);
        // The Retained state is cleared before the hook is asked, even if the visitor arrived with
        // it, so what is found afterwards was set by the hook.
        EXPECT_FALSE(visitor->RendererState(TGxVisitor::Retained));
        visitor->SetRendererState(TGxVisitor::Retained, c.draws);
        return c.succeeds;
      };
      preview.AssociatedInstance(c.isAssociated ? &live : nullptr, {});
      preview.SetAccessFlag(TGxSceneNode::DummyPassWanted, c.wantsPass);
      view.context.EnableFeature(TGxGraphicsContext::NoDummyPass, c.forbidsPass);
      RetainedVisitor visitor(&context, &view.target);
      visitor.SetRendererState(TGxVisitor::Retained, wasRetained);
      leaf.draws = 0;
      view.target.calls.clear();
      preview.Accept(&visitor);

      EXPECT_EQ(preview.IsAssociated(), c.staysAssociated);
      EXPECT_EQ(visitor.RendererState(TGxVisitor::RetainedFailed), c.isAssociated && !c.staysAssociated);
      // The state from before the visit is combined with the answer of the hook: a visitor that
      // came in retained leaves retained, even when the hook did not draw.
      EXPECT_EQ(visitor.RendererState(TGxVisitor::Retained), wasRetained || (c.isAssociated && c.draws));
      EXPECT_EQ(leaf.draws, c.leafDraws);
      // The secret pass draws with depth writing off, an ordinary drawing with it on.
      for (const GRxCall* drawn : view.target.Find("DrawMarker3D"))
        EXPECT_EQ(drawn->state->depthModify, !c.isAssociated);
      // Whichever path was taken, depth writing must be on again after the last call, or later
      // drawings would inherit the change.
      EXPECT_TRUE(view.target.calls.empty() || view.target.calls.back().state->depthModify);
    }
}

TEST_F(PreviewTest, TheRetainedStateComesBackAfterAnException) {
  TGxVisitorUtils::s_retainedRenderer = [](auto&&...) -> bool { throw std::runtime_error("lost"); };
  preview.AssociatedInstance(&once, {});
  RetainedVisitor visitor(&context, &view.target);
  visitor.SetRendererState(TGxVisitor::Retained, true);
  // The state was cleared for the hook, so it would read false here if it were not put back while
  // the exception passes through.
  EXPECT_THROW(preview.Accept(&visitor), std::runtime_error);
  EXPECT_TRUE(visitor.RendererState(TGxVisitor::Retained));
}

TEST_F(PreviewTest, TheSecretVisitorHasAGroupDrawOnce) {
  struct : TGxGroupNode {
    int draws = 0;
    void Render(TGxRenderContext*) override { ++draws; }
  } group;
  // One visitor serves both visits, and the second must not reach Render again.
  TGxDummyRenderVisitor visitor(&context, &view.target);
  group.Accept(&visitor);
  group.Accept(&visitor);
  EXPECT_EQ(group.draws, 1);
}

TEST_F(PreviewTest, ACachedInstanceAnswersForItsBoxWhenThatIsWanted) {
  struct : TGxInstanceNode, CachedBoxSource {
    TGxScenePath askedAt;
    // Adds no bounds and only notes the path. An empty box therefore means that this instance was
    // asked instead of the leaf being measured.
    void AcceptForBBox(TGxVisitor* visitor) override { askedAt = visitor->Context()->Path(); }
  } cached;
  preview.AssociatedInstance(&cached, {});
  // The order matters: `askedAt` keeps its value, so the case in which nobody may ask has to come
  // first.
  for (const bool wanted : {false, true}) {
    preview.SetAccessFlag(TGxSceneNode::DummyPassWanted, wanted);
    TGxBoundsVisitor visitor(&view.context);
    preview.Accept(&visitor);
    EXPECT_EQ(visitor.Bounds().IsEmpty(), wanted);
    EXPECT_EQ(cached.askedAt.Top() == &preview, wanted);
    // What was pushed on the path during the visit has to be popped again.
    EXPECT_TRUE(visitor.Context()->Path().Empty());
  }
}

TEST_F(PreviewTest, ItsBoxIsKeptOnlyOnRequest) {
  // Changes the leaf first and then measures the preview.
  const auto widthAt = [&](double size) { return leaf.size = size, preview.NetBoundingBox(nullptr).max.x; };
  EXPECT_EQ(widthAt(2), 2);
  // Setting the flag keeps nothing by itself. The next query measures 3 and keeps it, so a leaf of
  // 4 still gives 3 until the cache is cleared.
  preview.SetAccessFlag(TGxSceneNode::CachesNetBox, true);
  EXPECT_EQ(widthAt(3), 3);
  EXPECT_EQ(widthAt(4), 3);
  preview.ClearCachedBBox();
  EXPECT_EQ(widthAt(5), 5);
}

TEST_F(PreviewTest, ItBuildsOneTreeWhichNoCopyDestroys) {
  int bridges = 0;
  TGxSpatialDBFactory::s_maker = [&](std::int32_t kind, std::int32_t capacity) {
    // Adds one for a request with just these arguments, so the count shows that the second build
    // reuses the tree of the first.
    bridges += kind == 2 && capacity == 16;
    return nullptr;
  };
  RSeRef<AMxTransientOccurrenceTree> tree;
  {
    AMxTransientInstanceNode builder(&outer);
    builder.BuildLocalOccurrenceTree(&view.context, {});
    builder.BuildLocalOccurrenceTree(&view.context, {});
    EXPECT_EQ(bridges, 1);
    tree = builder.LocalOccurrenceTree();
    // A copy refers to the same tree without owning it. Clearing the copy drops its reference, and
    // the tree lives on with its builder.
    AMxTransientInstanceNode copy(builder);
    EXPECT_EQ(copy.LocalOccurrenceTree(), tree);
    copy.ClearLocalOccurrenceTree();
    EXPECT_FALSE(copy.LocalOccurrenceTree().HasTarget());
    EXPECT_TRUE(tree.HasTarget());
    copy = builder;
    EXPECT_EQ(copy.LocalOccurrenceTree(), tree);
  }
  // The tree ends with its builder at the close of the block, although a copy still referred to
  // it.
  EXPECT_FALSE(tree.HasTarget());
}

// A tree stored through the reference that LocalOccurrenceTree returns is owned by the node,
// unlike one received by copying. It must be destroyed on clearing, on assignment from another
// node and in the destructor.
TEST_F(PreviewTest, ItDestroysTheTreesThatItIsGiven) {
  const auto newTree = [] {
    return RSe::New<AMxTransientOccurrenceTree>(RSe::TransientSegment(), RSeRef<TGxOccurrenceTree>());
  };
  const RSeRef<AMxTransientOccurrenceTree> cleared = newTree(), replaced = newTree(), last = newTree();
  {
    // This `preview` hides the one of the fixture, so that its destructor runs inside the test.
    AMxTransientInstanceNode source(&outer), preview(&outer);
    preview.LocalOccurrenceTree() = cleared;
    preview.ClearLocalOccurrenceTree();
    EXPECT_FALSE(cleared.HasTarget());
    preview.LocalOccurrenceTree() = replaced;
    preview = source;
    EXPECT_FALSE(replaced.HasTarget());
    preview.LocalOccurrenceTree() = last;
  }
  EXPECT_FALSE(last.HasTarget());
}

}  // namespace
