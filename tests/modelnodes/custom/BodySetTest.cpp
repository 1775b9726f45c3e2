/*
 * Checks the nodes that show bodies of a body set: when they draw edges, when their display lists
 * are filled, and what becomes of them on loading older documents. The hooks are local objects
 * that count calls, so a test can tell a filling from a mere redraw. Older documents are imitated
 * by storing a node in its version 0 layout and loading the result.
 */
#include "framework/core/Children.h"
#include "host/framework/model/PartObjects.h"
#include "host/runtime/RSeCodec.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "modelnodes/custom/MBxBodyDLNode.h"
#include "modelnodes/part/PMxBodyNodeWrapper.h"
#include "tests/modelnodes/OtherBodiesFixture.h"
#include "tests/support/OldVersion.h"

namespace {

class BodySetTest : public OtherBodiesTest {
 protected:
  // Stands before the set, which is built from it.
  const OlGeMatrix3d place = OlGeMatrix3d::translation({0, 0, 3});
  BodySet set{document, place};
};

TEST_F(BodySetTest, OnlyWhatIsNoMemberInsistsOnItsEdges) {
  for (const bool isMember : {true, false}) {
    MBxBodyNode& node = set.Add(Cube(), isMember);
    RecordedView view(document);
    view.context.SetRenderStyle(TGxRenderStyle::Edges, false);
    EXPECT_EQ(view.Frame(GRxPrimitive::Lines).empty(), isMember);
    // A body that is no member draws its edges although the view has them off. It must do so
    // without leaving the style changed for what is drawn next.
    EXPECT_FALSE(view.context.IsRenderStyleOn(TGxRenderStyle::Edges | TGxRenderStyle::EdgesAndSilhouettes));
    EXPECT_NEAR(PickedHeight(view), 0, 1e-6);
    // The next round looks at the whole document, so this body must be gone by then.
    node.Destroy(false);
  }
}

TEST_F(BodySetTest, TheHookHearsOfEachFillingAndOfNoOtherFrame) {
  struct Hook : MBxBodyNode::Extra {
    void DisplayListPopulated(MBxBodyNode*) override { ++told; }
    int told = 0;
  } hook;
  MBxBodyNode& node = set.Add(Cube());
  EXPECT_TRUE(hook.told);
  RecordedView view(document);
  // Each road must fill an emptied node exactly once by itself. Only Rebuild empties it: after a
  // change of appearance the following frame draws without telling the hook.
  const std::pair<const char*, std::function<void()>> roads[] = {
      {"frame", [&] { view.Frame(); }},
      {"box", [&] { node.BoundingBox(nullptr); }},
      {"saving", [&] { node.ReFacetBeforeSaving(); }},
      {"saving by program", [&] { node.PrepareForProgramaticSave(); }},
      {"wrapper", [&] { RSe::New<PMxBodyNodeWrapper>(RSe::TransientSegment(), &node, 0)->Destroy(false); }}};
  for (const auto& [name, fill] : roads) {
    node.Invalidate(false, TGxSceneNode::Rebuild);
    hook.told = 0;
    fill();
    EXPECT_EQ(std::exchange(hook.told, 0), 1) << name;
    node.Invalidate(false, TGxSceneNode::Appearance);
    view.Frame();
    EXPECT_EQ(hook.told, 0) << name;
  }
  auto* copy = RSe::New<MBxBodyNode>(document.Graphics(), &part.Node(), &node, Cube(3));
  EXPECT_TRUE(hook.told && copy->IsBodySetMember() && copy->GetBodySet() == node.GetBodySet());
}

TEST_F(BodySetTest, OldDocumentsLoseTheirSketchPlanesAndGainFlags) {
  set.Add(Cube(), false);
  Document current(part.Save());
  EXPECT_EQ(FindChild<MBxSketchPlaneNode>(Part(current).Node())->Matrix(nullptr) * OlGePoint3d(), OlGePoint3d(0, 0, 3));
  EXPECT_FALSE(FindChild<MBxBodyNode>(Part(current).Node())->IsBodySetMember());

  // Version 0 stores a reference to the set but no membership flag. The node was added as no
  // member, so the true expected with a set can only come from that reference.
  for (const bool hasSet : {true, false}) {
    StoreAs<MBxSketchPlaneNode>(document, 0, [&](const MBxSketchPlaneNode&, RSeStream& stream) {
      stream.Write(RSeRef<RSeIDed>());
      RSeCodec<OlGeMatrix3d>::Save(place, stream);
      stream.Write(false);
    });
    StoreAs<MBxBodyNode>(document, 0, [&](const MBxBodyNode& node, RSeStream& stream) {
      stream.Write(hasSet ? node.GetBodySet() : RSeRef<RDxBodySet>());
    });
    Document old(part.Save());
    EXPECT_FALSE(FindChild<MBxSketchPlaneNode>(Part(old).Node()).HasTarget());
    EXPECT_EQ(FindChild<MBxBodyNode>(Part(old).Node())->IsBodySetMember(), hasSet);
    EXPECT_NEAR(ShownArea(old), 24, 1e-6);
  }
}

TEST_F(BodySetTest, TheHookOfAnOldListNodeFillsItBeforeItIsDrawn) {
  struct Hook : MBxBodyDLNode::Extra {
    void PreRender(MBxBodyDLNode* node) override {
      if (!node->IsPopulated()) node->Populate();
    }
    void Populate(MBxBodyDLNode* node) override {
      ++fillings;
      node->SetPopulated(true);
    }
    int fillings = 0;
  } hook;
  // The cast picks the constructor that takes a stream. The node starts unfilled, the first
  // rendering fills it and the second finds it filled. A change of colour empties it again, hence
  // the second filling.
  auto* node = RSe::New<MBxBodyDLNode>(document.Graphics(), static_cast<const RSeStream*>(nullptr));
  node->Render(nullptr);
  node->Render(nullptr);
  EXPECT_EQ(hook.fillings, 1);
  node->Invalidate(false, TGxSceneNode::Color);
  node->Render(nullptr);
  EXPECT_EQ(hook.fillings, 2);
}

}  // namespace
