/*
 * Checks how annotation nodes fill and draw their display lists, how large they say they are, when
 * they show and what they write to XML. The drawing tests run the same steps on eight node kinds
 * and compare the words that a logging hook collects, which fixes the order of the calls too. The
 * visibility tests build a scene path and an attribute stack by hand and ask the node. Interfaces
 * registered in a document stand on the test's stack, so they are removed before they go out of
 * scope.
 */
#include "annotations/spatial/AnnotationNodes.h"
#include "annotations/spatial/KWxWeldSymbolNode.h"
#include "app/drafting/Figure.h"
#include "app/drafting/Leaders.h"
#include "app/drafting/TextStyles.h"
#include "app/model/Document.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "host/framework/documents/IFxServerDocument.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/framework/services/IFx3daUtils.h"
#include "host/scene/attributes/TGxScreenSpacePrimAttr.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"
#include "modelnodes/part/ModelAttributes.h"
#include "tests/support/CachedEditTarget.h"
#include "tests/support/LoggedView.h"
#include "tests/support/Settings.h"

#include <optional>

namespace {

// Nothing hands a hook to a node: it takes effect by existing while the node works. What it hears
// goes into one string, which the tests compare as a whole.
template <class Node>
struct LoggingHook : Node::Extra {
  void SetSelector(Node*) override { log += "select "; }
  void PopulateDL(Node*) override { log += "populate "; }
  // Repeats in a row count as one, so the tests do not depend on how often the styles are set
  // before the next call.
  void SetTextStyleManagerAttribute(Node*) override { log += log.ends_with("styles ") ? "" : "styles "; }
  void Render(Node* node, TGxRenderContext* context) override {
    // The fixture sets a perspective camera, so "flat" shows that the node switched to a parallel
    // one before it called the hook.
    const bool isParallel = context->GraphicsContext()->GetDrawTarget()->GetCamera().GetProjectionType() == 0;
    log += isParallel ? "flat " : "render ";
    // A change of colour alone has to leave the display list valid, or a second frame would log
    // "populate" again.
    node->Invalidate(false, Node::Color);  // tells the views
  }

  std::string Take() { return std::exchange(log, {}); }
  std::string log;
};

struct LeaderHook : LoggingHook<KWx3daLeaderTextNode> {
  void PreRender(RSeRef<DUx3DAnnotation>) override { log += "before "; }
};

template <class Node>
Node& Make(Document& document) {
  return *RSe::New<Node>(document.Graphics(), RSe::New<DUxWeldFeatureSymConstraint>(document.Model()));
}

template <class Node>
class AnnotationKind : public testing::Test {
 protected:
  AnnotationKind() {
    view.GetCamera().SetProjectionType(GRxCamera::Perspective);
    view.GetDrawTarget()->SetCamera(view.GetCamera());
  }

  Document document;
  // Stands before the node, so it is there when the node is made. Leader text needs the hook that
  // also logs PreRender.
  std::conditional_t<std::is_same_v<Node, KWx3daLeaderTextNode>, LeaderHook, LoggingHook<Node>> hook;
  Node& node = Make<Node>(document);
  TGxGraphicsContext view;
  TGxRenderContext render{&view};
  TGxSelectionContextBase pick{&view};
  const std::string before = std::is_same_v<Node, KWx3daLeaderTextNode> ? "before " : "";
};
using Kinds = testing::Types<KWx3daChamferNoteNode, KWx3daLinDimNode, KWx3daDatumIdNode, KWx3daLeaderTextNode,
                             KWx3daGDTNode, KWx3daSurfTxtNode, KWx3daTextNode, KWxWeldSymbolNode>;
TYPED_TEST_SUITE(AnnotationKind, Kinds);

// The first box request populates the list and the second finds it valid. Two frames then draw
// without populating, until Invalidate with 0 makes the next one fill it again. PopulateDL fills
// it even when it is valid.
TYPED_TEST(AnnotationKind, IsPopulatedOnceUntilInvalidated) {
  auto& node = this->node;
  EXPECT_EQ(node.MaskList() == nullptr, (std::is_same_v<TypeParam, KWxWeldSymbolNode>));
  node.BoundingBox(&this->render);
  node.BoundingBox(&this->render);
  EXPECT_EQ(this->hook.Take(), "styles populate styles ");
  for (int frame = 0; frame < 2; ++frame) {
    node.Render(&this->render);
    EXPECT_EQ(this->hook.Take(), this->before + "styles render ");
  }
  node.Invalidate(false, 0);
  node.Render(&this->render);
  EXPECT_EQ(this->hook.Take(), this->before + "styles populate render ");
  node.PopulateDL();
  EXPECT_EQ(this->hook.Take(), "styles populate ");
}

// Asking for the box while the list is being filled must not start that again. The box request and
// the direct call populate once each, which makes two.
TEST(TextAnnotation, TheHookMayAskForTheBox) {
  struct Hook : KWx3daTextNode::Extra {
    void PopulateDL(KWx3daTextNode* node) override {
      // The limit lets a node that does recurse fail the count instead of running out of stack.
      if (++calls < 9) node->BoundingBox(nullptr);
    }
    int calls = 0;
  } hook;
  Document document;
  auto& node = Make<KWx3daTextNode>(document);
  node.BoundingBox(nullptr);
  node.PopulateDL();
  EXPECT_EQ(hook.calls, 2);
}

// Three kinds heed a screen-space attribute on their list. They draw with a parallel camera, and
// are neither drawn nor picked while the view refuses such annotations or the document has the
// server interface.
TYPED_TEST(AnnotationKind, OnlySomeKnowThatTheyAreOnTheScreen) {
  constexpr bool knows = std::is_same_v<TypeParam, KWx3daGDTNode> || std::is_same_v<TypeParam, KWx3daSurfTxtNode> ||
                         std::is_same_v<TypeParam, KWx3daTextNode>;
  auto& node = this->node;
  node.GetDisplayList()->PushAttribute(RSe::New<TGxScreenSpacePrimAttr>(&node, 0.5, 0.5, 0));
  // True if neither drawing nor picking reached the hook. The log is left in place, so the check
  // for "flat" can read it afterwards.
  const auto isLeftOut = [&] {
    this->hook.Take();
    node.Render(&this->render);
    node.Select(&this->pick);
    return this->hook.log.empty();
  };
  EXPECT_FALSE(isLeftOut());
  EXPECT_EQ(this->hook.log.find("flat") != std::string::npos, knows);
  {
    const GCFlagSetter unwanted(&this->view, TGxGraphicsContext::NoScreenSpaceAnnotations);
    EXPECT_EQ(isLeftOut(), knows);
  }
  struct : IFxServerDocument {
    FWxSceneDoc* GetServerDocument() const override { return nullptr; }
  } served;
  this->document.Database().Interfaces().Add(UTxGuidForIFxServerDocument, &served);
  EXPECT_EQ(isLeftOut(), knows);
  this->document.Database().Interfaces().Remove(UTxGuidForIFxServerDocument);
}

// The note's own list reaches to x 1 and the attached one to x 9. Without a context, or with one
// that has no view, the text alone is measured; a context with a view takes in the attached list.
TEST(NoteAnnotation, IsAsLargeAsItsTextButForViewsThatShowWhatItIsAbout) {
  Document document;
  auto& node = Make<KWx3daHoleNoteNode>(document);
  for (const auto& [list, x] : {std::pair(node.GetDisplayList(), 1.0), std::pair(node.GetAttachedDisplaylist(), 9.0)})
    Figure().Line({}, {x, 1, 0}).AddTo(*list.GetTarget(), TextStylesOf(*list.GetTarget()));
  TGxGraphicsContext view;
  TGxSceneContext measured, seen(&view);
  EXPECT_EQ(node.BoundingBox(nullptr).max.x, 1);
  EXPECT_EQ(node.BoundingBox(&measured).max.x, 1);
  EXPECT_EQ(node.BoundingBox(&seen).max.x, 9);
}

// The first figure reaches to x 50 but is fixed to the screen, so it must not count. The corner
// (1, 1, 0) of the second moves up 10 with the list and 100 along x with the instance, which gives
// (101, 11, 0).
TEST(TextAnnotation, IsBoundedWhereItIsDrawnWithoutWhatIsOnTheScreen) {
  Document document;
  auto& node = Make<KWx3daTextNode>(document);
  TGxDisplayList& list = *node.GetDisplayList().GetTarget();
  Figure().Line({}, {1, 1, 0}).Line({}, {50, 0, 0}).AddTo(list, TextStylesOf(list));
  list.GetItem(0)->PushAttribute(RSe::New<TGxScreenSpacePrimAttr>(&node, 0, 0, 0));
  Figure().Line({}, {1, 1, 0}).AddTo(list, TextStylesOf(list));
  list.SetTransform(OlGeMatrix3d::translation({0, 10, 0}));

  TGxSceneContext context;
  context.Push(RSe::New<TGxInstanceNode>(document.Graphics(), OlGeMatrix3d::translation({100, 0, 0}), &node));
  context.Push(&node);
  EXPECT_EQ(node.BoundingBox(&context).max, OlGePoint3d(101, 11, 0));
}

// One part is fixed to the screen and the other lies 1000 away in the model. Both orders are
// tried, since the node must not judge the whole list by its first part.
TEST(TextAnnotation, ShowsWhatItHasInTheWindowWhereverItsRestIs) {
  for (const bool isFixedFirst : {true, false}) {
    Document document;
    auto& node = Make<KWx3daTextNode>(document);
    document.SceneRoot()->AddChild(&node);
    TGxDisplayList& list = *node.GetDisplayList().GetTarget();
    for (const bool isFixed : {isFixedFirst, !isFixedFirst}) {
      auto* part = RSe::New<TGxDisplayList>(&list);
      const double x = isFixed ? 0 : 1000;
      Figure().Line({x, 0, 0}, {x + 20, 0, 0}).AddTo(*part, TextStylesOf(list));
      if (isFixed) part->PushAttribute(RSe::New<TGxScreenSpacePrimAttr>(part, 0.5, 0.5, 0));
      list.Add(part);
    }
    EXPECT_FALSE(LoggedView(document.SceneRoot()).Frame().empty()) << isFixedFirst;
  }
}

// With its document the item is as wide as the laid out text. Without one the width comes out at
// less than half, so callers have to pass the document.
TEST(AnnotationItem, IsBoundedWithTheFontsOfItsDocument) {
  Document document;
  auto* list = RSe::New<TGxDisplayList>(document.Graphics());
  const Figure text = Paragraph(u"HH", {}, DraftStyle(7));
  text.AddTo(*list, TextStylesOf(*list));
  document.SceneDoc().SetTextStyleManager(&TextStylesOf(*list));
  EXPECT_NEAR(KWx3daSceneUtils::GetBoundingBox(&document.SceneDoc(), list).max.x, text.Box().max.x, 0.01);
  EXPECT_LT(KWx3daSceneUtils::GetBoundingBox(nullptr, list).max.x, text.Box().max.x / 2);
}

TEST(CompositeAnnotation, LaysOutItsChildrenAnewAndLendsThemEachOthersMasks) {
  Document document;
  auto& composite = Make<KWx3daCompositeNode>(document);
  auto &first = Make<KWx3daGDTNode>(document), &second = Make<KWx3daGDTNode>(document);
  const auto& masks = first.MaskList()->GetStencilWindows()->Masks();
  first.RefreshStencilMasks();
  EXPECT_TRUE(masks.empty());

  composite.AddChild(&first);
  // Makes the list valid, so that the check below shows that it was adding the second child that
  // invalidated it.
  first.PopulateDL();
  composite.AddChild(&second);
  EXPECT_FALSE(first.IsDisplayListValid());
  EXPECT_EQ(second.GetParentNode().GetTarget(), &composite);
  first.RefreshStencilMasks();
  // A frame's own mask comes first, then its sibling's. Invalidating drops them, so they have to
  // be refreshed afterwards.
  EXPECT_EQ(masks, (std::vector<RSeRef<TGxDisplayListMask>>{first.MaskList(), second.MaskList()}));
  first.Invalidate(false, 0);
  EXPECT_TRUE(masks.empty());
}

// --- Visibility ------------------------------------------------------------------------------------------------------

class AnnotationVisibility : public SettingsTest {
 protected:
  using Switch = std::optional<bool>;

  // First and Second are the attribute types of two switches. An empty switch pushes nothing, so a
  // test can tell one that is absent from one that is off. The node itself is added as the end of
  // the path.
  template <class First, class Second>
  static bool Shows(const KWx3DAnnotationNode& node, std::vector<TGxSceneNode*> above, Switch first, Switch second) {
    TGxScenePath path;
    for (TGxSceneNode* step : above) path.Push(step);
    path.Push(const_cast<KWx3DAnnotationNode*>(&node));
    TGxAttributeStack attributes;
    if (first) attributes.Push(new First(*first));
    if (second) attributes.Push(new Second(*second));
    return node.IsVisible(path, attributes);
  }
  bool Shows(std::vector<TGxSceneNode*> above, Switch own = {}, Switch inComponents = {}) {
    return Shows<KWx3dAnnoNodeVisAttribute, KWx3dCompAnnoNodeVisAttribute>(node, above, own, inComponents);
  }

  Document document;
  KWx3DAnnotationNode& node = Make<KWx3daLinDimNode>(document);
  TGxGroupNode* root = document.SceneRoot().GetTarget();
  TGxGroupNode* group = RSe::New<TGxGroupNode>(document.Graphics());
  KWx3daViewNode* view = RSe::New<KWx3daViewNode>(document.Graphics());
  AMxComponentInstanceNode* instance = RSe::New<AMxComponentInstanceNode>(document.Graphics());
};

// Below a component instance the second switch decides, otherwise the first. If absent, the first
// counts as on and the second as off, so own = true alone does not show a node inside a component.
TEST_F(AnnotationVisibility, FollowsTheSwitchForWhereItStands) {
  EXPECT_TRUE(Shows({root, view}));
  EXPECT_FALSE(Shows({root, view}, false, true));
  EXPECT_FALSE(Shows({root, instance, view}, true));
  EXPECT_FALSE(Shows({root, instance, view}, true, false));
  EXPECT_TRUE(Shows({root, instance, view}, false, true));
}

// The group is being edited. The node shows in a view at the root or below the group, but not in
// one below another group. Straight below the group it needs its own switch to be on.
TEST_F(AnnotationVisibility, WithAnEditTargetNeedsItsViewOrTheRoots) {
  TGxScenePath edited;
  edited.Push(group);
  PushAttr<TGxEditTargetAttr>(*root, edited);
  EXPECT_TRUE(Shows({root, view}));
  EXPECT_TRUE(Shows({root, group, view}));
  EXPECT_FALSE(Shows({root, group}));
  EXPECT_TRUE(Shows({root, group}, true));
  EXPECT_FALSE(Shows({root, RSe::New<TGxGroupNode>(document.Graphics()), view}));
  // The cached target overrides the attribute on the root: with an empty one the node is hidden,
  // although the attribute names the group.
  for (const TGxScenePath& live : {edited, TGxScenePath()}) {
    const CachedEditTarget cached(*root, live);
    EXPECT_EQ(Shows({root, group, view}), !live.Empty());
  }
}

// The model hides paths of three nodes. Root, view and annotation make three and are hidden
// although the switch is on; root and annotation make two and show.
TEST_F(AnnotationVisibility, TheModelAndTheRunModeComeFirst) {
  struct : IFx3daUtils {
    bool IsHiddenInPath(RSeRef<DUx3DAnnotation>, const TGxScenePath& path) override { return path.Size() == 3; }
    void GetToleranceFaces(std::vector<MIxDualCurrency>&, bool&) const override {}
  } model;
  document.Database().Interfaces().Add(UTxGuidForIFx3daUtils, &model);
  EXPECT_FALSE(Shows({root, view}, true));
  EXPECT_TRUE(Shows({root}));
  document.Database().Interfaces().Remove(UTxGuidForIFx3daUtils);

  EXPECT_TRUE(node.IsVisible(nullptr));
  for (bool* mode : {&machine.viewer, &machine.viewMode}) {
    *mode = true;
    EXPECT_FALSE(node.IsVisible(nullptr));
    *mode = false;
  }
}

// The symbol's own switch decides when it is set, whatever that of the beads says; otherwise the
// beads' switch does. With neither, the symbol shows, also inside a component.
TEST_F(AnnotationVisibility, WeldSymbolsHeedTheirOwnSwitchThenThatOfBeads) {
  const auto& weld = Make<KWxWeldSymbolNode>(document);
  const auto shows = Shows<KWxGlobalWeldSymbolVisibilityAttribute, KWxGlobalWeldVisibilityAttribute>;
  EXPECT_TRUE(shows(weld, {root, instance}, {}, {}));
  EXPECT_FALSE(shows(weld, {root}, false, true));
  EXPECT_TRUE(shows(weld, {root}, true, false));
  EXPECT_FALSE(shows(weld, {root}, {}, false));
}

// The level carries the name of the common base class, not of the datum node, and the key that the
// interface gives for the model.
TEST(AnnotationXml, NamesItsModel) {
  Document document;
  struct : IFxObjectNameKey {
    WString GetKey(RSeRef<DUx3DAnnotation>) override { return u"Datum1"; }
  } names;
  document.Database().Interfaces().Add(UTxGuidForIFxObjectNameKey, &names);
  TGxXMLContext xml;
  Make<KWx3daDatumIdNode>(document).AddToXML(&xml);
  document.Database().Interfaces().Remove(UTxGuidForIFxObjectNameKey);
  const TGxXMLContext::Node& level = *xml.Root().children.at(0);
  EXPECT_EQ(*level.Attribute(u"type"), u"KWx3DAnnotationNode");
  ASSERT_TRUE(level.Attribute(u"objectnamekey"));
  EXPECT_EQ(*level.Attribute(u"objectnamekey"), u"Datum1");
}

}  // namespace
