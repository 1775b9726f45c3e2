// How the cached nodes of an assembly follow its live ones.
#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "tests/cachedgraphics/MetaFixture.h"

#include <functional>

namespace meta {
namespace {

// Notes the paths it is handed in one string, so that a test can check which occurrences an update
// treats, how often and in what order.
struct DesignViews : IFxAssemblyDesignViewUtil {
  void LoadAndDefer(FWxSceneDoc*, UFRxComponent*, const RDxPassiveOccPath&) override {}
  void ReapplyBodyModifiers(FWxSceneDoc*, const RDxPassiveOccPath&, RSeRef<RSeIDed>) override {}
  void Reapply(FWxSceneDoc*, const std::vector<UFRxPassiveOccPath>& paths) override {
    for (const UFRxPassiveOccPath& path : paths) reapplied += "<" + ToUtf8(path.MakePassiveKey()) + ">";
  }
  std::string reapplied;
};

class AssemblyUpdateTest : public MetaTest {
 protected:
  AssemblyUpdateTest() {
    manager.SetActiveDesignView(top.node);
    top.document.SceneDoc().DesignViewManager(&manager);
    // Brings the cached tree level with the live scene, so that a later refresh has just the edits
    // of the test to follow.
    cached.builder.ApplyCacheGraphicsMetaData(top.Collect());
  }
  void Suppress(AssemblyModel& in, std::uint32_t id, bool on) { in[id].GetUFRxInstance()->Suppressed(on); }

  DesignViews views;
  Offered offered{views};
  FWxDesignViewManager manager;
  CachedTree cached{top};
};

// The steps build on each other, so an outline also holds what earlier steps left. In it, brackets
// hold the instances of an assembly, p is a pattern and e an element, a star marks a patterned
// instance and a minus a suppressed one.
TEST_F(AssemblyUpdateTest, EachEditGivesTheTreeAndThePlacesOfTheLiveScene) {
  const struct {
    const char* name;
    // Path of the assembly whose instances are brought up to date, with 0 for the root.
    const char16_t* edited;
    std::function<void()> edit;
    const char *outline, *reapplied;
  } steps[] = {
      {"nothing", u"0", [] {}, "1 2[5 6] p7(e1(*3) e2(*4))", ""},
      {"move", u"0", [&] { top.Place(1, bolt, 11); }, "1 2[5 6] p7(e1(*3) e2(*4))", ""},
      {"add a part", u"2", [&] { sub.Place(8, bolt, 80); }, "1 2[5 6 8] p7(e1(*3) e2(*4))", "<2:8>"},
      {"delete a part", u"2", [&] { sub.Remove(5); }, "1 2[6 8] p7(e1(*3) e2(*4))", ""},
      {"grow the pattern by an assembly", u"0",
       [&] {
         top.Place(9, sub, 90, {7, 3});
       },
       "1 2[6 8] p7(e1(*3) e2(*4) e3(*9[6 8]))", "<9>"},
      {"delete an assembly", u"0", [&] { top.Remove(2); }, "1 p7(e1(*3) e2(*4) e3(*9[6 8]))", ""},
      {"shrink the pattern", u"0", [&] { top.Remove(9); }, "1 p7(e1(*3) e2(*4))", ""},
      {"join an element", u"0",
       [&] {
         top.Place(1, bolt, 12, {7, 1});
       },
       "p7(e1(*3 *1) e2(*4))", "<1>"},
      {"nest one of two members", u"0",
       [&] {
         top.Place(3, bolt, 31, {7, 2, 11, 1});
       },
       "p7(e1(*1) e2(*4 p11(e1(*3))))", "<3>"},
      {"nest the last member", u"0",
       [&] {
         // Element 1 of pattern 7 loses its last member and is removed with it. Two patterns now
         // have the id 11, one below element 2 and one below element 4.
         top.Place(1, bolt, 13, {7, 4, 11, 1});
       },
       "p7(e2(*4 p11(e1(*3))) e4(p11(e1(*1))))", "<1>"},
      {"leave the second of two patterns with one id", u"0",
       [&] {
         // The pattern 11 below element 4 becomes empty and goes, together with that element,
         // while the one below element 2 stays. So a pattern has to be found by its whole path,
         // not by its id.
         top.Place(1, bolt, 14, {7, 2});
       },
       "p7(e2(*4 p11(e1(*3)) *1))", "<1>"},
      {"leave all patterns", u"0", [&] { top.Place(3, bolt, 32); }, "p7(e2(*4 *1)) 3", "<3><3>"},
      {"suppress", u"0", [&] { Suppress(top, 4, true); }, "p7(e2(*-4 *1)) 3", ""},
      {"unsuppress", u"0", [&] { Suppress(top, 4, false); }, "p7(e2(*1 *4)) 3", ""},
      {"an element without instances", u"0",
       [&] {
         top.GroupAt({12, 5});
       },
       "p7(e2(*1 *4)) 3 p12(e5())", ""},
      {"give the id of a member to an assembly", u"0",
       [&] {
         // Id 1 now stands behind 4 in the outline, so its node is made anew and not converted.
         top.Place(1, sub, 15, {7, 2});
       },
       "p7(e2(*4 *1[6 8])) 3 p12(e5())", "<1>"},
      {"give it back to a part", u"0",
       [&] {
         // Both edits come before a single refresh, which therefore meets the same id with another
         // kind of target, not a deletion.
         top.Remove(1);
         top.Place(1, bolt, 16, {7, 2});
       },
       "p7(e2(*4 *1)) 3 p12(e5())", "<1>"},
      {"delete the pattern", u"0", [&] { top.Remove(1), top.Remove(4); }, "3 p12(e5())", ""},
  };
  for (const auto& [name, edited, edit, outline, reapplied] : steps) {
    SCOPED_TRACE(name);
    edit();
    // Cleared after the edit, so that what is compared below comes from this refresh alone.
    views.reapplied.clear();
    cached.Refresh(edited);
    // A mismatch ends the test, since the following steps start from this tree.
    ASSERT_EQ(cached.Outline(), outline);
    EXPECT_EQ(views.reapplied, reapplied);

    const CGx::CacheMetaDataMap live = top.Collect(), shown = cached.Collect();
    ASSERT_EQ(shown.size(), live.size());
    for (const auto& [path, datum] : live) {
      EXPECT_TRUE(*shown.at(path) == *datum) << ToUtf8(path.MakePassiveKey());
      // The root's entry has an empty path and no instance to look up.
      if (path.InstanceIds().empty()) continue;
      const RSeRef<CachedInstance> registered(cached.builder.Find(path));
      ASSERT_TRUE(registered.HasTarget());
      EXPECT_EQ(registered->InstancedNode().HasTarget(), !datum->IsFlagOn(Type::Suppressed));
    }
  }
}

TEST_F(AssemblyUpdateTest, AChangeOfElementAtTheSameDepthLeavesTheInstanceWhereItHangs) {
  top.Place(3, bolt, 30, {7, 2});
  cached.Refresh(u"0");
  // Joining an element from outside a pattern moves the node, as the steps above show. Here 3 goes
  // from element 1 to element 2 of the same pattern and is still expected below e1, yet the design
  // view is reapplied to it.
  EXPECT_EQ(cached.Outline(), "1 2[5 6] p7(e1(*3) e2(*4))");
  EXPECT_EQ(views.reapplied, "<3>");
}

TEST_F(AssemblyUpdateTest, TheRootSuppressesOneOccurrenceOfASubAssemblysInstance) {
  // References, unlike plain pointers, can tell afterwards that their target was deleted.
  const RSeRef<TGxSceneNode> node = cached.At(u"2:5"), part = cached.At(u"2:5")->InstancedNode();
  top.record.Rep()->SetInstanceSuppressed(Path(u"2:5"), true);
  cached.Refresh(u"2");
  EXPECT_EQ(cached.At(u"2:5"), node.GetTarget());
  EXPECT_TRUE(cached.At(u"2:5")->IsSuppressed() && part.IsTargetDeleted());

  top.record.Rep()->SetInstanceSuppressed(Path(u"2:5"), false);
  cached.Refresh(u"2");
  // Suppressing kept the node and deleted the part below it. Unsuppressing replaces the node as
  // well, so a pointer to it must not be kept across the update.
  EXPECT_TRUE(node.IsTargetDeleted());
  EXPECT_FALSE(cached.At(u"2:5")->InstancedPart()->GetChildren().empty());
}

TEST_F(AssemblyUpdateTest, InstancesAreHiddenAndShownButTheAssemblyItselfStaysAsItIs) {
  SetNodeUserVisibility(cached.At(u"2"), false);
  for (const bool visible : {false, true}) {
    SetNodeUserVisibility(&sub[5], visible);
    // The live instance is at 20. A refresh of 2 treats the instances inside it and must leave its
    // own place and visibility alone.
    cached.At(u"2")->SetPosition(At(21));
    cached.Refresh(u"2");
    EXPECT_EQ(KWxUserVisibilityAttr::IsNodeUserVisible(cached.At(u"2:5")), visible);
    EXPECT_FALSE(KWxUserVisibilityAttr::IsNodeUserVisible(cached.At(u"2")));
    EXPECT_EQ(XOf(*cached.At(u"2")), 21);
  }
  EXPECT_EQ(cached.builder.GetLocalRootOccPath(), u"");
}

TEST_F(AssemblyUpdateTest, AnAssemblyLosesItsLastInstanceAndGetsAFirstOne) {
  sub.Remove(5);
  sub.Remove(6);
  for (int round = 0; round < 2; ++round) cached.Refresh(u"2");  // the second finds nothing on either side
  EXPECT_EQ(cached.Outline(), "1 2[] p7(e1(*3) e2(*4))");
  sub.Place(5, bolt, 51, {8, 1});
  cached.Refresh(u"2");
  EXPECT_EQ(cached.Outline(), "1 2[p8(e1(*5))] p7(e1(*3) e2(*4))");
}

TEST_F(AssemblyUpdateTest, AnInstanceOfAFactoryGetsNoNode) {
  top.Place(8, bolt, 0).GetUFRxInstance()->IsInstanceToFactory(true);
  cached.Refresh(u"0");
  EXPECT_EQ(cached.At(u"8"), nullptr);
  EXPECT_EQ(views.reapplied, "");
}

TEST_F(AssemblyUpdateTest, ASubstituteMakesTheAssemblysOwnLeavesGo) {
  auto* plane = sub.New<KWxWorkplaneNode>();
  plane->SetNodeId(9);
  sub.node->AddChild(plane);
  // A leaf with the id and type of the live plane. It survives a plain refresh but goes once sub
  // is a substitute, after which the same id leads to a different node.
  const RSeRef<TGxSceneNode> leaf = cached.builder.Add(u"2", 9, TGxSceneNode::WorkPlane, {}, {});
  cached.Refresh(u"2");
  EXPECT_TRUE(leaf.HasTarget());
  sub.record.Rep()->IsSubstituteRep(true);
  cached.Refresh(u"2");
  EXPECT_TRUE(leaf.IsTargetDeleted());
  EXPECT_TRUE(cached.At(u"2")->InstancedAssembly()->FindChildNode(9, TGxSceneNode::WorkPlane).HasTarget());
}

TEST_F(AssemblyUpdateTest, ClientGraphicsOfTheRootComeAndGoInAnyUpdate) {
  auto* feature = top.New<KWxClientFeatureNode>(nullptr);
  feature->SetNodeId(21);
  top.node->AddChild(feature);
  const auto mirrored = [&] { return cached.root.FindChildNode(21, TGxSceneNode::ClientFeature).HasTarget(); };
  // An update that is not full is enough to take the feature over, and the next one drops it after
  // the live feature is destroyed.
  EXPECT_TRUE(cached.root.Update(false));
  EXPECT_TRUE(mirrored());
  feature->Destroy(true);
  EXPECT_TRUE(cached.root.Update(false));
  EXPECT_FALSE(mirrored());
}

}  // namespace
}  // namespace meta
