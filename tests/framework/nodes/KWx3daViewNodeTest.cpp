/*
 * Runs the node that shows a 3da view below a component through creation, lookup, saving, copying,
 * filtered visits and XML output, against a live Document. The fixture builds the document, a view
 * in its model and a hook that counts initializations and terminations. Declaring the hook is
 * enough to have it called, so its counts run from the start of a test unless the test sets them
 * back.
 */
#include "framework/nodes/KWx3daViewNode.h"

#include "app/model/Document.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxXMLContext.h"

#include <gtest/gtest.h>

namespace {

struct SpatialViewHook : KWx3daViewNode::Extra {
  // Mutable, since the hook's functions are const and still have to count.
  mutable int initialized = 0, terminated = 0;
  void OnInitialize(KWx3daViewNode&, RSeRef<RSeIDed>) const override { ++initialized; }
  void OnTerminate(KWx3daViewNode&) const override { ++terminated; }
};

class KWx3daViewNodeTest : public testing::Test {
 protected:
  Document document;
  RSeRef<KWxComponentNode> component = RSeRef<KWxComponentNode>::UncheckedCast(document.SceneRoot());
  DUx3daView* view = RSe::New<DUx3daView>(document.Model());
  SpatialViewHook hook;
};

TEST_F(KWx3daViewNodeTest, StandsBelowItsComponent) {
  EXPECT_FALSE(KWx3daViewNode::Create3daViewNode({}, view).HasTarget());
  EXPECT_FALSE(KWx3daViewNode::Get3daViewNode({}).HasTarget());
  EXPECT_FALSE(KWx3daViewNode::Get3daViewNode(component).HasTarget());

  const RSeRef<KWx3daViewNode> node = KWx3daViewNode::Create3daViewNode(component, view);
  KWx3daViewNode::Create3daViewNode(component, view);
  EXPECT_EQ(KWx3daViewNode::Get3daViewNode(component), node);
  // The second call made a node of its own, though the lookup still answers with the first. Both
  // are saved, so loading adds two more: 2 + 2 = 4.
  EXPECT_EQ(hook.initialized, 2);

  Document loaded(document.Save());
  EXPECT_EQ(hook.initialized, 4);
  const auto restored = RSeRef<KWxComponentNode>::UncheckedCast(loaded.SceneRoot());
  EXPECT_TRUE(KWx3daViewNode::Get3daViewNode(restored)->Get3daView().HasTarget());

  EXPECT_EQ(hook.terminated, 0);
  node->Destroy(true);
  EXPECT_EQ(hook.terminated, 1);
}

TEST_F(KWx3daViewNodeTest, ClonesShowTheSameViewAndAreInitializedWithOne) {
  const RSeRef<KWx3daViewNode> node = KWx3daViewNode::Create3daViewNode(component, view);
  auto* empty = RSe::New<KWx3daViewNode>(document.Graphics());
  // Drops the count from creating the first node. Of the two copies made next, only the one with a
  // view is initialized.
  hook.initialized = 0;
  const auto copies = RSeCloneCommander().Copy({node.GetTarget(), empty}, document.Graphics());
  EXPECT_EQ(hook.initialized, 1);
  EXPECT_EQ(static_cast<KWx3daViewNode*>(copies.at(0))->Get3daView(), RSeRef<DUx3daView>(view));
}

TEST_F(KWx3daViewNodeTest, IsLeftOutWithTheAnnotationsAndDescribesThem) {
  const RSeRef<KWx3daViewNode> node = KWx3daViewNode::Create3daViewNode(component, view);
  TGxNodeVisitFilter filter;
  EXPECT_TRUE(node->PassesVisitFilter(nullptr) && node->PassesVisitFilter(&filter));
  filter.SetFilterFlag(TGxNodeVisitFilter::Annotations, true);
  EXPECT_FALSE(node->PassesVisitFilter(&filter));

  // One child, so that the node's level in the XML has two entries: the part of its base class,
  // then the group.
  node->AddChild(RSe::New<TGxGroupNode>(document.Graphics()));
  TGxXMLContext xml;
  node->AddToXML(&xml);
  const TGxXMLContext::Node& level = *xml.Root().children.at(0);
  ASSERT_EQ(level.children.size(), 2u);
  EXPECT_TRUE(level.children[0]->isBase);
  EXPECT_EQ(*level.children[0]->Attribute(u"type"), u"TGxSceneNode");
  EXPECT_EQ(*level.children[1]->Attribute(u"type"), u"TGxGroupNode");

  RSeOneObjectObserver observer(view, 0, RSeNotifier::AtOnce, 0, document.Model());
  node->SetObserver(1, &observer);
  // Names the observer, not its slot; slot 1, where it was set, has to be empty afterwards.
  node->OnRemoveObs(&observer);
  EXPECT_FALSE(node->GetObserver(1));
}

}  // namespace
