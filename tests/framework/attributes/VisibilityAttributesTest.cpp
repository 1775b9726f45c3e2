#include "framework/attributes/VisibilityAttributes.h"

#include "app/model/Document.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/view/TGxXMLContext.h"

#include <gtest/gtest.h>

namespace {

using Named = std::vector<std::pair<WString, WString>>;

Named DumpOf(IDumpObj& object) {
  RSeDumpAttrs attrs;
  object.Dump_Attributes(attrs);
  return attrs.Attrs();
}

class VisibilityAttributesTest : public testing::Test {
 protected:
  template <class A>
  SmartPtr<A> Cloned(const SmartPtr<A>& attribute) {
    return static_cast<A*>(RSeCloneCommander().Copy({attribute.get()}, document.Graphics()).at(0));
  }

  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
};

TEST_F(VisibilityAttributesTest, ComeBackWithTheirNode) {
  PushAttr<KWxUserVisibilityAttr>(root, 7, false);
  PushAttr<AGxVisibilityAttr>(root, false);
  PushAttr<KWxLegallyVisibleAttr>(root, -3, false);
  PushAttr<KWxOpacityAttr>(root);
  PushAttr<KWxBodyTransparencyAttr>(root, 2, -1.5f)->SetOverride(true);
  PushAttr<KWxBodyVisibilityAttr>(root, 1, false);  // never stored

  Document loaded(document.Save());
  const TGxSceneNode& node = *loaded.SceneRoot().GetTarget();
  const auto user = FindAttr<KWxUserVisibilityAttr>(node);
  const auto bodies = FindAttr<AGxVisibilityAttr>(node);
  const auto legal = FindAttr<KWxLegallyVisibleAttr>(node);
  const auto opacity = FindAttr<KWxOpacityAttr>(node);
  const auto transparency = FindAttr<KWxBodyTransparencyAttr>(node);
  ASSERT_TRUE(user && bodies && legal && opacity && transparency);
  EXPECT_FALSE(user->IsVisible() || bodies->IsVisible() || legal->IsVisible());
  EXPECT_EQ(user->GetPriority().value, 7);
  EXPECT_EQ(legal->GetPriority().value, -3);
  EXPECT_TRUE(opacity->IsOpaque());
  EXPECT_EQ(transparency->GetTransparency(), -1.5f);
  EXPECT_TRUE(transparency->GetOverride());
  EXPECT_FALSE(FindAttr<KWxBodyVisibilityAttr>(node));

  // What was before the attribute belongs to the session that made it.
  EXPECT_EQ(DumpOf(*FindAttr<KWxUserVisibilityAttr>(root)).back(),
            std::pair(WString(u"PreviousPriorityVal"), WString(u"7")));
  EXPECT_EQ(DumpOf(*user).back().second, u"0");
}

TEST_F(VisibilityAttributesTest, ClonesKeepTheTransparencyButNotTheOpacity) {
  const auto transparency = Cloned(PushAttr<KWxBodyTransparencyAttr>(root, 2, 0.25f));
  EXPECT_EQ(transparency->GetTransparency(), 0.25f);
  EXPECT_EQ(transparency->GetPriority().value, 2);
  EXPECT_FALSE(Cloned(PushAttr<KWxOpacityAttr>(root))->IsOpaque());
  EXPECT_FALSE(Cloned(PushAttr<KWxUserVisibilityAttr>(root, 1, false))->IsVisible());
}

TEST_F(VisibilityAttributesTest, ANodeIsVisibleUnlessItsUserSaysNo) {
  const auto isVisible = [&] { return KWxUserVisibilityAttr::IsNodeUserVisible(document.SceneRoot()); };
  EXPECT_TRUE(KWxUserVisibilityAttr::IsNodeUserVisible({}));
  EXPECT_TRUE(isVisible());
  PushAttr<AGxVisibilityAttr>(root, false);  // another role
  EXPECT_TRUE(isVisible());
  const auto user = PushAttr<KWxUserVisibilityAttr>(root, -1, true);
  EXPECT_TRUE(isVisible());
  user->SetVisibility(false);
  EXPECT_FALSE(isVisible());
}

// Its descriptor says scene visibility attribute, its class does not.
TEST_F(VisibilityAttributesTest, SketchDimensionsAreNoSceneVisibility) {
  const auto dimensions = PushAttr<SCxSketchDimensionVisibilityAttr>(root);
  EXPECT_TRUE(RSeMeta<TGxSceneVisibilityAttr>::Get()->IsMetaBaseOf(dimensions->GetMeta()));
  EXPECT_FALSE(RSe::Cast<TGxSceneVisibilityAttr>(dimensions.get()));
  EXPECT_FALSE(root.GetAttributeStack()->FindVisibilityAttr());
}

TEST_F(VisibilityAttributesTest, DescribeThemselves) {
  struct Glass : KWxBodyTransparencyAttr {
    using KWxBodyTransparencyAttr::KWxBodyTransparencyAttr;
    float GetTransparency() override { return 0.5f; }
  };
  const SmartPtr<Glass> glass = new Glass(0, 0.25f);
  const Named dump = DumpOf(*glass);
  ASSERT_GE(dump.size(), 2u);
  EXPECT_EQ(Named(dump.end() - 2, dump.end()), (Named{{u"alpha", u"0.250"}, {u"Alpha Override", u"false"}}));
  CStringArray lines;
  glass->AddToDump(lines);
  ASSERT_GE(lines.GetSize(), 4);
  EXPECT_EQ(lines.GetAt(lines.GetSize() - 3), u"0.500000") << "what the derived class answers";

  EXPECT_EQ(DumpOf(*SmartPtr(new KWxOpacityAttr)).back(), std::pair(WString(u"Opaque"), WString(u"true")));

  TGxXMLContext xml;
  SmartPtr(new KWxUserVisibilityAttr(0, true))->AddToXML(&xml);
  ASSERT_EQ(xml.Root().children.size(), 1u);
  const TGxXMLContext::Node& level = *xml.Root().children[0];
  EXPECT_EQ(level.tag, u"attr");
  EXPECT_EQ(*level.Attribute(u"type"), u"KWxUserVisibilityAttr");
  ASSERT_EQ(level.children.size(), 1u);
  EXPECT_TRUE(level.children[0]->isBase);
}

}  // namespace
