#include "framework/nodes/CAxViewNode.h"

#include "app/model/Document.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/PartObjects.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"
#include "tests/support/OldVersion.h"

#include <gtest/gtest.h>

namespace {

// Writes down what it is asked, and builds a line.
struct Hook : CAxViewNode::Extra {
  std::string log;
  RSeRef<RSeIDed> model;

  void OnInitialize(CAxViewNode*, RSeRef<RSeIDed> of) override { log += "initialize ", model = of; }
  void OnTerminate(CAxViewNode*, RSeRef<RSeIDed> of) override { log += "terminate ", model = of; }
  bool OnEvent(CAxViewNode*, const RSeEvent* event) override {
    log += "event ";
    return event->Event() == RSeEvent::ObjectChanged;
  }
  void Erased(CAxViewNode*, void*) override { log += "erased "; }
  void UpdateNodes(CAxViewNode* node) override {
    log += "update ";
    node->Invalidate(false, TGxSceneNode::Appearance);  // tells the views
  }
  void BuildDisplayList(CAxViewNode* node, TGxGraphicsContext*) override {
    log += "build ";
    TGxDisplayListBuilder::GenItemLine(node->GetDisplayList(), {0, 0, 0}, {1, 0, 0});
  }
  void SetMatrix(CAxViewNode* node) override { node->SetMatrix(OlGeMatrix3d::translation({0, 0, 9})); }

  std::string Take() { return std::exchange(log, {}); }
};

class CAxViewNodeTest : public testing::Test {
 protected:
  CAxViewNode* MakeNode(RSeRef<RSeIDed> model) {
    auto* node = RSe::New<CAxViewNode>(document.Graphics());
    node->SetModel(model);
    document.SceneRoot()->AddChild(node);
    return node;
  }

  Document document;
  RDxNode* model = RSe::New<RDxFeature>(document.Model());
  Hook hook;
};

TEST_F(CAxViewNodeTest, HandsWhatHappensToItsHook) {
  auto later = std::make_unique<Hook>();
  CAxViewNode* node = MakeNode(model);
  node->Initialize(model);
  EXPECT_EQ(later->Take(), "initialize ");
  later.reset();

  RSeNotifier::NotifyOnEventTo(model, ~0ull, node);
  RSeEvent changed(model, RSeEvent::ObjectChanged, false);
  EXPECT_TRUE(node->OnEvent(&changed));
  EXPECT_EQ(hook.Take(), "event ");
  node->Destroy(false);
  EXPECT_EQ(hook.Take(), "terminate ");
  EXPECT_EQ(hook.model, RSeRef<RSeIDed>(model));

  node = MakeNode(model);
  RSeNotifier::NotifyOnEventTo(model, RSeEventSet{3} << 2 * RSeEvent::ObjectChanged, node);
  delete model;
  EXPECT_EQ(hook.Take(), "erased ");
}

TEST_F(CAxViewNodeTest, IsInitializedWhenItComesBack) {
  CAxViewNode* node = MakeNode(model);
  node->SetMatrix(OlGeMatrix3d::translation({1, 2, 3}));
  node->SetHookFlag(true);
  Document loaded(document.Save());
  EXPECT_EQ(hook.Take(), "initialize ");

  auto* restored = RSe::Cast<CAxViewNode>(loaded.SceneRoot()->GetChildren().at(0).GetTarget());
  ASSERT_TRUE(restored);
  EXPECT_TRUE(RSe::Cast<RDxFeature>(hook.model.GetTarget()));
  EXPECT_EQ(restored->Model(), hook.model);
  EXPECT_TRUE(restored->HookFlag());
  EXPECT_EQ(restored->Matrix(nullptr), OlGeMatrix3d::translation({0, 0, 9})) << "from the hook";
  restored->SetModel({});
  restored->SetMatrix(OlGeMatrix3d::translation({1, 2, 3}));
  EXPECT_EQ(restored->Matrix(nullptr), OlGeMatrix3d::translation({1, 2, 3})) << "its own";

  // As loaded, a pending update does not keep invalidations back; once rebuilt it does, once.
  restored->SetUpdatePending(true);
  restored->Invalidate(false, TGxSceneNode::Appearance);
  EXPECT_EQ(hook.Take(), "");
  restored->Invalidate(false, TGxSceneNode::Rebuild);
  restored->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(hook.Take(), "build update ");
  restored->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(hook.Take(), "build ");
  EXPECT_EQ(restored->GetDisplayList()->Size(), 1) << "built anew, not added to";
}

// Only the base's part can be read, so there is no model to initialise it with.
TEST_F(CAxViewNodeTest, OfALaterVersionStaysAsItIs) {
  MakeNode(model)->Enable2DComponent(true);
  StoreAs<CAxViewNode>(document, VersionAfter<CAxViewNode>(),
                       [](const CAxViewNode& node, RSeStream& stream) { stream.Write(node.Model()); });
  Document loaded(document.Save());
  auto* restored = RSe::Cast<CAxViewNode>(loaded.SceneRoot()->GetChildren().at(0).GetTarget());
  ASSERT_TRUE(restored);
  EXPECT_TRUE(restored->Has2DComponent());
  EXPECT_FALSE(restored->Model().HasTarget());
  EXPECT_EQ(hook.Take(), "");
}

TEST_F(CAxViewNodeTest, DrawsNoShadowWhenSketchesHaveNone) {
  CAxViewNode* node = MakeNode({});
  node->Invalidate(false, TGxSceneNode::Rebuild);
  auto* preferences = TGxDisplayPreferences::GetDisplayPreferences();
  for (const bool shadows : {false, true})
    for (const bool shadowPass : {false, true}) {
      GRxRecordingTarget target;
      TGxGraphicsContext view(&target);
      view.SetRenderStyle(TGxRenderStyle::ShadowPass, shadowPass);
      preferences->SetShadowOption(TGxDisplayPreferences::SketchShadow, shadows);
      TGxRenderContext context(&view);
      context.Push(node);
      node->Render(&context);
      EXPECT_EQ(target.calls.empty(), shadowPass && !shadows);
    }
  preferences->SetShadowOption(TGxDisplayPreferences::SketchShadow, true);
}

TEST_F(CAxViewNodeTest, HasASquareForABoxWhileItIsEmpty) {
  CAxViewNode* node = MakeNode({});
  node->SetMatrix(OlGeMatrix3d::translation({10, 0, 0}));
  TGxSceneContext context;
  context.Push(node);
  const BBox empty = node->BoundingBox(&context);
  EXPECT_EQ(empty.min, OlGePoint3d(7.5, -2.5, 0));
  EXPECT_EQ(empty.max, OlGePoint3d(12.5, 2.5, 0));
  TGxDisplayListBuilder::GenItemLine(node->GetDisplayList(), {0, 0, 0}, {1, 0, 0});
  EXPECT_EQ(node->BoundingBox(&context).max, OlGePoint3d(11, 0, 0));
}

TEST_F(CAxViewNodeTest, ShowsUnlessAnAttributeAboveHidesIt) {
  CAxViewNode* node = MakeNode({});
  const auto isVisible = [&] {
    TGxSceneContext context;
    context.Push(document.SceneRoot());
    context.Push(node);
    return node->IsVisible(&context);
  };
  EXPECT_TRUE(node->IsVisible(nullptr));
  EXPECT_TRUE(isVisible());
  const auto attribute = PushAttr<CAxViewNodeVisAttribute>(*document.SceneRoot().GetTarget(), false);
  EXPECT_FALSE(isVisible());

  Document loaded(document.Save());
  const auto restored = FindAttr<CAxViewNodeVisAttribute>(*loaded.SceneRoot().GetTarget());
  ASSERT_TRUE(restored);
  EXPECT_FALSE(restored->GetVisibility());
  attribute->SetVisibility(true);
  EXPECT_TRUE(isVisible());

  TGxXMLContext xml;
  attribute->AddToXML(&xml);
  const TGxXMLContext::Node& level = *xml.Root().children.at(0);
  EXPECT_EQ(*level.Attribute(u"type"), u"CAxViewNodeVisAttribute");
  ASSERT_EQ(level.children.size(), 2u);
  EXPECT_TRUE(level.children[0]->isBase);
  EXPECT_EQ(level.children[1]->tag, u"member");
  EXPECT_EQ(*level.children[1]->Attribute(u"name"), u"m_bVisible");
  EXPECT_EQ(level.children[1]->text, u"true");
}

}  // namespace
