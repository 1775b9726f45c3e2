// The root, instance and pattern nodes by themselves.
#include "framework/core/Children.h"
#include "framework/outlines/PMxFeatureOutline.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/services/IFxComponentInstanceUtil.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxXMLContext.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/OldPart.h"

namespace {

using Instance = AMxComponentInstanceNode;
using Pattern = AMxComponentPatternNode;
using Element = AMxComponentPatternElementNode;
using Nodes = std::vector<RSeRef<TGxSceneNode>>;

Nodes NodesOf(const TGxScenePath& path) { return {path.begin(), path.end()}; }

RDxPassiveOccPath Ids(const InstanceIds& ids) {
  RDxPassiveOccPath path;
  for (const std::uint32_t id : ids) path.PushBack(id);
  return path;
}

// Reads the flag from the dump as text. An attribute that is not dumped gives "(none)", which
// counts as valid here.
bool IsBoxInvalid(Instance& node) { return DumpedAttribute(node, u"InvalidCachedBBox") == "true"; }

class Changes : public RSeOneObjectObserver {
 public:
  // The event mask has all bits set, so the choice of what counts is left to OnEvent.
  explicit Changes(RSeIDed* subject) : RSeOneObjectObserver(subject, ~RSeEventSet{0}, 1, 0, nullptr) {}
  int Take() { return std::exchange(m_count, 0); }

 private:
  // Adds 1 for ObjectChanged and 0 for anything else. The running count is also the result, so it
  // is true from the first change until Take resets it.
  bool OnEvent(const RSeEvent* event) override { return m_count += event->Event() == RSeEvent::ObjectChanged; }
  int m_count = 0;
};

// Walks down the nested pattern once: outer repeats rows, a row element holds an inner pattern,
// and an element of that holds a member. Each reference is found below the one before it, so their
// order must stay. The chain ends at the member whose id is repeated[0].
class AssemblyNodesTest : public MachineTest {
 protected:
  AMxAssmNode& root = top.Node();
  Instance& instance = *top.NodeOf(single);
  Pattern& outer = *FindChild<Pattern>(root).GetTarget();
  Element& row = *FindChild<Element>(outer).GetTarget();
  Pattern& inner = *FindChild<Pattern>(row).GetTarget();
  Element& element = *FindChild<Element>(inner).GetTarget();
  AMxComponentPatternInstanceNode& member = *FindChild<AMxComponentPatternInstanceNode>(element).GetTarget();

  // Copies node together with others in one pass. Node goes last, so back() is its clone. An
  // object listed in others is cloned too, and the clone of node then refers to that copy instead
  // of the one it was made from.
  template <class T>
  T& CloneOf(T& node, std::vector<RSeVMeta*> others = {}) {
    others.push_back(&node);
    return *static_cast<T*>(RSeCloneCommander().Copy(others, document.Graphics()).back());
  }
  // Goes through the stored bytes, so the result shares no nodes with document. The caller must
  // keep the pointer for as long as it uses nodes found in it.
  std::unique_ptr<Document> Reloaded() { return std::make_unique<Document>(document.Save(), IFxDocument::Assembly); }
};

// --- Instances -------------------------------------------------------------------------------------------------------

TEST_F(AssemblyNodesTest, TheBoxOfAComponentIsAskedForOnceAndCarriedIntoTheInstancesFrame) {
  // Answers with a box from (10,0,0) to (12,3,4) in a frame moved by 10 along x. Taken back into
  // the instance's own frame this is (0,0,0) to (2,3,4), which is the maximum expected below.
  struct Boxes : IFxComponentInstanceUtil {
    BBox GetBox(RSeRef<TGxSceneNode>) const override { return ++asked, box; }
    OlGeMatrix3d GetMatrix(RSeRef<TGxSceneNode>) const override { return At(10); }
    BBox box{{10, 0, 0}, {12, 3, 4}};
    mutable int asked = 0;
  } boxes;
  RSeInterfaceSet& services = *RSe::StaticInterfaceSet();
  // The interface set is shared by the whole process, so the service found here is kept and put
  // back at the end.
  IFxInterface* applications = services.Find(UTxGuidForIFxComponentInstanceUtil);
  services.Remove(UTxGuidForIFxComponentInstanceUtil);
  instance.UpdateBoundingBox();  // there is nobody to ask
  services.Add(UTxGuidForIFxComponentInstanceUtil, &boxes);
  EXPECT_TRUE(IsBoxInvalid(instance) && instance.CompBoundingBox().IsEmpty());
  {
    // While this Extra lives, Render does not ask for the box. The braces end its life before the
    // renders that should ask.
    const Instance::Extra notTheApplications;
    instance.Render(nullptr);
  }
  EXPECT_EQ(boxes.asked, 0);
  instance.Render(nullptr);
  // The box is valid after the first Render, so the second must not ask again.
  instance.Render(nullptr);
  EXPECT_EQ(boxes.asked, 1);
  EXPECT_EQ(instance.CompBoundingBox().max, OlGePoint3d(2, 3, 4));

  // An empty answer is still an answer: the flag is cleared and the box lies at the origin, so the
  // service is not asked over and over.
  boxes.box = {};
  member.UpdateBoundingBox();
  EXPECT_FALSE(IsBoxInvalid(member));
  EXPECT_EQ(member.CompBoundingBox().min, OlGePoint3d());

  // No such document exists, so the instance is a gap without a component node, and updating
  // leaves its box invalid.
  Instance& gap = *top.NodeOf(top.Place(u"missing.part"));
  EXPECT_FALSE(gap.GetComponentNode().HasTarget());
  gap.UpdateBoundingBox();
  EXPECT_TRUE(IsBoxInvalid(gap));
  // The local boxes dies with this test and must not stay registered. The checks above are EXPECT,
  // which carry on after a failure, so this line is still reached.
  services.Add(UTxGuidForIFxComponentInstanceUtil, applications);
}

TEST_F(AssemblyNodesTest, AFrameFillsTheBoxesOfWhatItShows) {
  RecordedView(document).Frame();
  // The box is in the instance's frame, not the top's: the cubes at y 0 and 2 reach to y = 3, and
  // x ends at 1 rather than 21.
  EXPECT_EQ(top.NodeOf(right)->CompBoundingBox().max, OlGePoint3d(1, 3, 1));
  EXPECT_EQ(member.CompBoundingBox().max, OlGePoint3d(1, 1, 1));
}

TEST_F(AssemblyNodesTest, OnlySomeChangesOfAComponentDropItsBox) {
  // Each row gives a field id, whether the change is cumulative, and whether the box is dropped.
  // Id 16 drops it only when cumulative, 18 does so without that, and 17 leaves it alone even when
  // cumulative.
  const std::tuple<std::int32_t, bool, bool> cases[] = {
      {18, false, true}, {16, true, true}, {16, false, false}, {17, true, false}};
  for (const auto& [id, cumulative, drops] : cases) {
    BBox crossed({0, 0, 0}, {1, 2, 3});
    // With y swapped the corners are (0,2,0) and (1,0,3). The setter has to put them in order, so
    // the maximum reads (1,2,3) again.
    std::swap(crossed.min.y, crossed.max.y);
    instance.SetCompBoundingBox(crossed);
    ASSERT_EQ(instance.CompBoundingBox().max, OlGePoint3d(1, 2, 3));
    UFRxNotificationField change(static_cast<EUFRxFieldID>(id), cumulative);
    instance.RespondToChange(&change, nullptr);
    EXPECT_EQ(IsBoxInvalid(instance), drops) << id;
    EXPECT_EQ(instance.CompBoundingBox().IsEmpty(), drops) << id;
  }
}

TEST_F(AssemblyNodesTest, AStoredBoxCountsUnlessItIsEmptyOrAPoint) {
  // A flat box has no volume but still has an extent, so it survives storing; the single point
  // given to member does not. The instance left never got a box at all.
  instance.SetCompBoundingBox({{0, 0, 0}, {1, 1, 0}});
  member.SetCompBoundingBox({{1, 1, 1}, {1, 1, 1}});
  // Set just to show that observing is not stored: the loaded instance dumps false.
  instance.SetObserving(true);
  const auto loaded = Reloaded();
  const Assembly again = Assembly::In(*loaded);
  EXPECT_FALSE(IsBoxInvalid(*again.NodeOf(single)));
  EXPECT_EQ(DumpedAttribute(*again.NodeOf(single), u"Observing"), "false");
  EXPECT_TRUE(IsBoxInvalid(*again.NodeOf(member.GetId())));
  EXPECT_TRUE(IsBoxInvalid(*again.NodeOf(left)));
}

TEST_F(AssemblyNodesTest, AnInstanceThatStaysWhereItIsTellsNobody) {
  Changes changes(&instance);
  // The instance was placed without a matrix, so At(0) is where it already stands.
  instance.SetPosition(At(0));
  EXPECT_EQ(changes.Take(), 0);
  instance.SetPosition(At(1));
  EXPECT_EQ(changes.Take(), 1);
}

TEST_F(AssemblyNodesTest, OnlyItsOwnerDestroysTheGlyphOfFreedoms) {
  const auto glyphOf = [](const Instance& node) -> RSeRefBase { return node.GetDOFNode(); };
  auto* glyph = RSe::New<AMxDOFNode>(&root, RSeRef<RDxComponentInstance>());
  auto* owner = RSe::New<Instance>(&root, nullptr, glyph, At(0));
  const RSeRefBase given = glyphOf(*owner);
  // As the last child of the root, the owner is stored with the document and is found again by
  // back() after loading.
  root.AddChild(owner);
  {
    // Both copies refer to the owner's glyph without owning it. They die at the closing brace, and
    // the check of given further down would fail if either took the glyph along.
    Instance copy(*owner), assigned;
    assigned = *owner;
    EXPECT_TRUE(glyphOf(copy) == given && glyphOf(assigned) == given);
  }
  // The glyph is not cloned here, so this clone refers to the owner's glyph and must spare it when
  // destroyed.
  CloneOf(*owner).Destroy(false);
  // With the glyph cloned in the same pass, the clone has one of its own, which goes when the
  // clone is destroyed while the first one stays.
  Instance& clone = CloneOf(*owner, {glyph});
  const RSeRefBase cloned = glyphOf(clone);
  clone.Destroy(false);
  EXPECT_TRUE(cloned.IsTargetDeleted() && given.HasTarget());

  const auto loaded = Reloaded();
  const RSeRef<Instance> again(loaded->SceneRoot()->GetChildren().back());
  const RSeRefBase restored = glyphOf(*again.GetTarget());
  // A loaded instance owns its loaded glyph. Destroying both instances must therefore end both
  // glyphs.
  again->Destroy(false);
  owner->Destroy(false);
  EXPECT_TRUE(restored.IsTargetDeleted() && given.IsTargetDeleted());
}

TEST_F(AssemblyNodesTest, PathsLeadAsFarAsTheIds) {
  const RSeRef<TGxSceneNode> part = &cube.Node(), rightNode = top.NodeOf(right), secondNode = pair.NodeOf(second);
  struct Case {
    InstanceIds ids;
    bool withComponent;
    Nodes nodes;
  };
  // An empty list and an unknown first id give an empty path, and an unknown id further down ends
  // the path at the last node found, as {right, 99} does. With withComponent, the component's node
  // follows the last instance. Between a sub-assembly's instance and an instance inside it stands
  // the sub-assembly's own root, and a pattern member is reached through both pattern levels from
  // its single id.
  const Case cases[] = {
      {{}, true, {}},
      {{99}, true, {}},
      {{single}, false, {&instance}},
      {{single}, true, {&instance, part}},
      {{right, second}, true, {rightNode, &pair.Node(), secondNode, part}},
      {{right, 99}, true, {rightNode}},
      {{repeated[0]}, false, {&outer, &row, &inner, &element, &member}},
  };
  for (const auto& [ids, withComponent, nodes] : cases)
    EXPECT_EQ(NodesOf(root.GetInstanceScenePath(Ids(ids), withComponent)), nodes) << testing::PrintToString(ids);
  EXPECT_EQ(NodesOf(root.GetNodeScenePath(repeated[0])), (Nodes{&outer, &row, &inner, &element, &member}));
  EXPECT_EQ(NodesOf(root.GetNodeScenePath(99)), Nodes());
  // The relative path starts at the innermost pattern, so outer and row are not in it. A member
  // without parents has an empty one.
  EXPECT_EQ(NodesOf(member.RelativePath()), (Nodes{&inner, &element, &member}));
  EXPECT_TRUE(AMxComponentPatternInstanceNode(nullptr, nullptr, {}, nullptr).RelativePath().Empty());
}

TEST_F(AssemblyNodesTest, InstancesAreFoundBelowTheRootFirstThenFromTheLastPatternOn) {
  EXPECT_EQ(root.GetInstanceNodeOf(repeated[0]), &member);
  // The id of a pattern is not that of an instance, so nothing is found for it.
  EXPECT_FALSE(root.GetInstanceNodeOf(rows).HasTarget());
  Instance& later = *top.NodeOf(top.InstancesOf(top.Repeat(u"cube.part", {}, {Repetition()}))[0]);
  // Ids are doubled on purpose to show the order of the search: the member of the pattern added
  // last now hides the one in the older pattern.
  later.SetId(repeated[0]);
  EXPECT_EQ(root.GetInstanceNodeOf(repeated[0]), &later);
  Instance& last = *top.NodeOf(top.Place(u"cube.part"));
  // A third node with the same id hangs directly below the root, and is found before any pattern
  // is searched.
  last.SetId(repeated[0]);
  EXPECT_EQ(root.GetInstanceNodeOf(repeated[0]), &last);
}

TEST_F(AssemblyNodesTest, DestroyingInstancesSparesWhatTheyShare) {
  // This takes away the four cubes of the pattern, and the next line one of the two pairs. The
  // cube and pair documents must live on, since the remaining three cubes are drawn from them.
  outer.Destroy(true);
  top.NodeOf(left)->Destroy(true);
  RecordedView view(document);
  EXPECT_EQ(CubesIn(view), (Cubes{"0 0", "20 0", "20 2"}));
}

TEST_F(AssemblyNodesTest, TheyDescribeThemselves) {
  UFRxInstance record;
  record.Name(u"cube:1");
  instance.SetUFRxInstance(&record);
  std::list<WString> names;
  instance.Dump_Name(names);
  EXPECT_EQ(names.back(), u"\"cube:1\"");
  EXPECT_EQ(DumpedAttribute(*top.NodeOf(right), u"Id"), std::to_string(right));

  // The dump writes the low 32 bits of an address as eight hexadecimal digits, so the pointer is
  // cut down in the same way.
  const auto address = [](const RSeIDed& node) {
    return ToUtf8(Format(u"%08lx", static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(&node))));
  };
  EXPECT_TRUE(DumpOf(element).ends_with("|Parent AMxComponentPatternNode|" + address(inner) + '|'));
  EXPECT_TRUE(DumpOf(member).ends_with("|Parent AMxComponentPatternElementNode|" + address(element) +
                                       "|Grandparent AMxComponentPatternNode|" + address(inner) + '|'));

  TGxXMLContext xml;
  member.AddToXML(&xml);
  WString levels;
  // Follows the first child from level to level. A class puts its base class inside its own
  // element, so the types read from the most derived one to TGxSceneNode.
  for (const TGxXMLContext::Node* level = &xml.Root(); !level->children.empty();)
    levels += *(level = level->children[0].get())->Attribute(u"type") + u' ';
  EXPECT_EQ(levels, u"AMxComponentPatternInstanceNode AMxComponentInstanceNode TGxInstanceNode TGxSceneNode ");
}

// --- Patterns --------------------------------------------------------------------------------------------------------

TEST_F(AssemblyNodesTest, TheHookIsAskedForAnIdUntilItGivesOne) {
  // An id of 0 means that the hook has none to give. The counter shows how often it was asked.
  struct Hook : Pattern::Extra {
    std::uint32_t GetNodeId(Pattern*) override { return ++asked, id; }
    std::uint32_t id = 0;
    int asked = 0;
  } hook;
  Pattern pattern(RSeRef<RDxComponentPattern>{});
  EXPECT_EQ(pattern.GetNodeId(), 0u);
  // Once by the constructor and once by GetNodeId, as the first answer was 0.
  EXPECT_EQ(hook.asked, 2);
  hook.id = 70;
  pattern.PreCompile(nullptr);
  // The pattern took 70 in PreCompile and keeps it, so the new number must not show.
  hook.id = 71;
  EXPECT_EQ(pattern.GetNodeId(), 70u);

  element.SetId(55);
  Pattern& clone = CloneOf(inner);
  // Changed after the cloning: the clone has taken 71 already, while its element keeps the 55 it
  // was copied with.
  hook.id = 72;
  EXPECT_EQ(clone.GetNodeId(), 71u) << "a clone of a pattern gets a new one at once";
  EXPECT_EQ(FindChild<Element>(clone)->GetId(), 55u);
  EXPECT_EQ(FindChild<Element>(clone)->GetParentNode(), &clone);
}

TEST_F(AssemblyNodesTest, PatternsAndElementsTellAVisitorsContextBeforeTheyArePushed) {
  struct Visitor : TGxVisitor, TGxSceneContext {
    TGxSceneContext* Context() override { return this; }
    using TGxVisitor::Visit;
    void Visit(RSeRef<TGxSceneNode>) override {}
    std::int32_t VisitorType() override { return Marking; }
    // Notes how deep the path is at the moment of entering, which shows whether the node itself
    // has been pushed yet.
    void EnterGroup(RSeRef<TGxSceneNode>) override { depths += std::to_string(Path().Size()); }
    std::string depths;
  } visitor;
  row.Accept(&visitor);
  // The row is entered at depth 0, the inner pattern at 1 and its two elements at 2. If nodes were
  // pushed first, each number would be one higher.
  EXPECT_EQ(visitor.depths, "0122");
  EXPECT_TRUE(outer.BoundingBox(nullptr).IsEmpty());
  // The last cube starts at x 2 and y 20, so the far corner is (3, 21, 1). The pattern's own box
  // stays empty, since it has no geometry except through its children.
  EXPECT_EQ(outer.NetBoundingBox(nullptr).max, OlGePoint3d(3, 21, 1));
}

// --- The root --------------------------------------------------------------------------------------------------------

TEST_F(AssemblyNodesTest, TheBodiesOfTheRootAreThoseThatReplaceOthers) {
  // The first two are bodies of the top that replace the cube's body in one occurrence each. The
  // third belongs to the part, so it must not be listed among the root's bodies.
  PMxBodyNode &one = Drill({single}), &other = Drill({left, first}), &standIn = cube.Add(body.GetModelerBody());
  standIn.SetStoredModelerBody(body.GetModelerBody());
  // Ties the part's body to the replacing one, which is how the root can find standIn when it is
  // asked for surrogates.
  other.SetSurrogateNode(&standIn);
  std::vector<RSeRef<PMxBodyNode>> nodes;
  std::vector<MIxBODY> bodies;
  root.GetBodyNodes(nodes);
  root.GetModelerBodies(bodies);
  EXPECT_EQ(nodes, (std::vector<RSeRef<PMxBodyNode>>{&one, &other}));
  EXPECT_EQ(bodies, (std::vector{one.GetModelerBody(), other.GetModelerBody()}));

  const MIxFACE ofPart = mix::get_all_faces(body.GetModelerBody())[0];
  EXPECT_EQ(root.GetBodyNode(mix::get_all_faces(other.GetModelerBody())[0], false), &other);
  // The face belongs to the part's body, not to a replacing one, so it is found just when
  // surrogates are searched, as in the next line.
  EXPECT_EQ(root.GetBodyNode(ofPart, false), nullptr);
  EXPECT_EQ(root.GetBodyNode(ofPart, true), &standIn);
  EXPECT_EQ(root.GetBodyNode(MIxENTITY(), false), nullptr);
  EXPECT_EQ(root.GetBodyNode(other.GetNodeId(), false), &other);
  // With true the id is compared with surrogates, and other is not one.
  EXPECT_EQ(root.GetBodyNode(other.GetNodeId(), true), nullptr);
}

TEST_F(AssemblyNodesTest, OnlyARebuildReachesThoseBodies) {
  Changes ofBody(&Drill({single})), ofRoot(&root);
  constexpr std::uint8_t c_ignores = TGxSceneNode::IgnoresInvalidation, c_heeds = TGxSceneNode::HeedsInvalidation;
  // Each row gives a flag to add, the code to invalidate with, and the changes expected at the
  // root and at the replacing body. The first row changes the root alone, since an appearance does
  // not reach the body.
  const std::tuple<std::uint8_t, std::int32_t, int, int> cases[] = {{0, TGxSceneNode::Appearance, 1, 0},
                                                                    {0, TGxSceneNode::Rebuild, 1, 1},
                                                                    {c_ignores, TGxSceneNode::Rebuild, 0, 0},
                                                                    {c_heeds, TGxSceneNode::Rebuild, 1, 1}};
  for (const auto& [flag, code, rootChanges, bodyChanges] : cases) {
    // By the last row the root has both flags, and the one that heeds wins over the one that
    // ignores.
    root.SetAccessFlag(flag, true);  // they add up
    root.Invalidate(true, code);
    EXPECT_EQ(ofRoot.Take(), rootChanges);
    EXPECT_EQ(ofBody.Take(), bodyChanges);
  }
}

TEST_F(AssemblyNodesTest, TheOutlineOfAnAssemblyFeatureIsFoundByAMarkedMember) {
  auto* hole = RSe::New<PMxSingleFeatureOutline>(&root, &root, RSeRef<RDxFeature>(), PMxFeatureOutline::SingleHole);
  root.AddCompositeFeatureOutline(1, hole);
  AMxAssemblyFeatureOutline* features[3];
  for (std::uint32_t i = 0; i < 3; ++i) {
    features[i] = RSe::New<AMxAssemblyFeatureOutline>(&root, &root, RSeRef<RDxAssemblyFeature>(),
                                                      PMxFeatureOutline::GeneralAssembly);
    if (i < 2) features[i]->AddMember(hole);
    // The keys are 9, 8 and 7. The third outline has the lowest key but not the hole, so the
    // search must pass it over and return features[1].
    root.AddCompositeFeatureOutline(9 - i, features[i]);
  }
  EXPECT_EQ(root.GetAssemblyFeatureOutline(hole), nullptr);
  // Until the hole is marked as part of an assembly feature, it is not looked for among the
  // members and the answer is null.
  hole->SetAssemblyFeatureFlag();
  EXPECT_EQ(root.GetAssemblyFeatureOutline(hole), features[1]);
}

TEST_F(AssemblyNodesTest, TheRootsHookComesAfterThatOfAllComponents) {
  // Static because the local classes below cannot use automatic variables of the function around
  // them.
  static std::string calls;
  struct : KWxComponentNode::Extra {
    void OnInitialize(KWxComponentNode*, RSeRef<RSeIDed>) override { calls += "component "; }
    bool OnEvent(KWxComponentNode*, const RSeEvent*) override { return calls += "component ", true; }
  } components;
  struct : AMxAssmNode::Extra {
    void OnInitialize(AMxAssmNode*, RSeRef<RSeIDed>) override { calls += "root "; }
    bool OnEvent(AMxAssmNode*, const RSeEvent*) override { return calls += "root ", false; }
  } roots;
  // The static string outlives the test, so it is emptied in case the test is repeated in the same
  // process.
  calls.clear();
  AMxAssmNode node(root.Logical());
  node.Initialize(root.Logical());
  // The component hook answers true and the root hook false, and the call as a whole gives false.
  EXPECT_FALSE(node.OnEvent(nullptr));
  // One pair each for the constructor, Initialize and OnEvent, always with the component's hook
  // first.
  EXPECT_EQ(calls, "component root component root component root ");
}

TEST_F(AssemblyNodesTest, TheRootLeavesRollingBackAndFeaturesToItsHook) {
  struct : AMxAssmNode::Extra {
    // The answers depend on the arguments, so the checks below fail if a call reaches the hook
    // with something lost or changed on the way.
    bool CreateRollBodyNodes(AMxAssmNode* node, RSeSegment*, const BodyDataMap& data, SetOfBodyRefs*,
                             RSeRef<KWxComponentNode>& result) override {
      result = node;
      return data.size() == 1;
    }
    bool ApplyRollToScene(AMxAssmNode* node, RSeSegment*, RSeRef<KWxComponentNode> rolled, const RSeRef<RDxNode>&,
                          TGxScenePath path, bool flag) override {
      return rolled == node && path.Size() == 3 && flag;
    }
    bool DeleteRollBodyNodes(AMxAssmNode*, bool flag) override { return flag; }
    bool ClearRollFromScene(AMxAssmNode*) override { return true; }
    void InvalidateAssemblyFeatureOutline(AMxAssmNode*, RSeRef<RDxAssemblyFeature> of) override { feature = of; }
    RSeRef<RDxAssemblyFeature> feature;
  } hook;
  // Called through the base class, to show that the root overrides these functions and passes them
  // on with itself as the first argument.
  KWxComponentNode& component = root;
  RSeRef<KWxComponentNode> rolled;
  EXPECT_TRUE(component.CreateRollBodyNodes(nullptr, {{1, MIxBODY()}}, nullptr, rolled));
  for (const bool flag : {false, true}) {
    // The path has 3 nodes: the instance left, the root of the pair, and the instance first. The
    // flag comes back unchanged in both rounds.
    EXPECT_EQ(component.ApplyRollToScene(nullptr, rolled, {}, top.PathOf({left, first}), flag), flag);
    EXPECT_EQ(component.DeleteRollBodyNodes(flag), flag);
  }
  EXPECT_TRUE(component.ClearRollFromScene());
  RDxAssemblyFeature hole;
  root.InvalidateAssemblyFeatureOutline(&hole);
  EXPECT_EQ(hook.feature, &hole);
}

// --- Older documents -------------------------------------------------------------------------------------------------

// Notes what waits for it, and the node ids that have come along.
class Waiting : public RSeRecordingMigrator {
 public:
  using RSeRecordingMigrator::RSeRecordingMigrator;
  // Lets the base class queue what is being migrated, then looks for a packet at each queued node.
  // Nodes are looked at again on later calls, which does no harm as the ids go into a set.
  void Migrate(RSeSegmentMigrationContext* context) override {
    RSeRecordingMigrator::Migrate(context);
    segment = context->Segment()->Name();
    for (const RSeRef<RSeIDed>& node : queued)
      if (const auto* packet =
              RSeMigrationPacket::RSeMigrationPacketManager::Get().Find<AMxComponentInstanceNodeIdPacket>(
                  node.Target()))
        nodeIds.insert(packet->NodeId());
  }
  WString segment;
  std::set<std::uint32_t> nodeIds;
};

TEST_F(AssemblyNodesTest, OldInstancesWaitForTheirMigrators) {
  // Gives the instance a box that is not empty, for version 2 to store.
  instance.UpdateBoundingBox();
  for (const bool isViewer : {false, true})
    for (std::uint16_t version = 0; version <= 2; ++version) {
      SCOPED_TRACE(version);
      machine.viewer = isViewer;
      Waiting oldest(u"OldestInstances"), ids(u"KWxCacheNodeIdMigrator");
      RSe::TieMigrator(u"AMxComponentInstanceNode", 0, oldest.Name());
      // Writes an instance as each version laid it out: version 0 ends with the id, version 1 adds
      // a second id, and version 2 adds the box. The second id is 100 higher, so that the two
      // cannot be mistaken for each other.
      StoreAs<Instance>(document, version, [version](const Instance& node, RSeStream& stream) {
        Write(stream, node.ComponentInstance(), RSeRef<RSeIDed>(), node.GetId());
        if (version >= 1) Write(stream, node.GetId() + 100);
        if (version >= 2) Write(stream, node.CompBoundingBox());
      });
      const auto loaded = Reloaded();
      Instance* node = Assembly::In(*loaded).NodeOf(single);
      ASSERT_TRUE(node) << "it is initialised";
      EXPECT_EQ(node->GetId(), single);
      // Even a stored box from version 2 is kept but marked invalid, so it will be asked for
      // again.
      EXPECT_TRUE(IsBoxInvalid(*node));
      EXPECT_EQ(node->CompBoundingBox().IsEmpty(), version < 2);
      // The top has 7 instances: the single cube, two pairs and four pattern members. Version 0
      // waits for the migrator tied above, versions 1 and 2 for the one by node id, and in a
      // viewer nothing waits.
      EXPECT_EQ(oldest.queued.size(), !isViewer && version == 0 ? 7u : 0u);
      EXPECT_EQ(oldest.segment, oldest.queued.empty() ? u"" : u"AmModelSegment");
      EXPECT_EQ(ids.queued.size(), !isViewer && version > 0 ? 7u : 0u);
      // The second id reaches the migrator in a packet, so it is there just when something was
      // queued.
      EXPECT_EQ(ids.nodeIds.contains(single + 100), !ids.queued.empty());
    }
}

TEST_F(AssemblyNodesTest, OldPatternsGetTheirIdsFromTheHook) {
  for (std::uint16_t version = 0; version <= 1; ++version) {
    // Neither version writes a node id. Version 1 adds the parent, which version 0 lacks.
    StoreAs<Pattern>(document, version, [version](const Pattern& node, RSeStream& stream) {
      Write(stream, node.ComponentPattern());
      if (version >= 1) Write(stream, node.GetParentNode());
    });
    StoreAs<Element>(document, 0, [](const Element& node, RSeStream& stream) {
      Write(stream, node.GetElement(), node.GetParentNode());
    });
    const auto loaded = Reloaded();
    const TGxScenePath path = Assembly::In(*loaded).PathOf({repeated[0]});
    ASSERT_EQ(path.Size(), 5u);
    // The path runs outer, row, inner, element, member, so index 2 is the inner pattern. It has
    // its id again although the file held none.
    EXPECT_EQ(path[2]->GetNodeId(), inner.GetNodeId());
    EXPECT_EQ(RSeRef<Element>(path[3])->GetId(), element.GetId());
    EXPECT_EQ(RSeRef<Element>(path[3])->GetParentNode(), path[2]);
    // Without a stored parent the pattern has none after loading, whereas the element's parent was
    // written in both rounds.
    EXPECT_EQ(RSeRef<Pattern>(path[2])->GetParentNode(), version == 0 ? nullptr : path[1]);
  }
}

TEST_F(AssemblyNodesTest, OldRootsWaitForWhatTheyLack) {
  struct Case {
    std::uint16_t version;
    bool hasOldReps, hasOldLevel, isSubstitute, isViewer;
    std::size_t centres, substitutes;
  };
  // Centres wait for version 0 alone. Substitutes wait for versions 0 and 1 if the document has
  // old representations or an old level, unless it is a substitute itself. Version 2 needs
  // neither, and a viewer queues nothing.
  const Case cases[] = {{0, false, false, false, false, 1, 0}, {0, true, false, false, false, 1, 1},
                        {1, false, true, false, false, 0, 1},  {1, true, true, true, false, 0, 0},
                        {0, true, true, false, true, 0, 0},    {2, true, true, false, false, 0, 0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    RSeRecordingMigrator centres(u"KWxCreateCOGNodeMigrator"), substitutes(u"AMxRemoveGRxSubstituteInstanceMigrator");
    StoreAs<AMxAssmNode>(document, c.version, [](const AMxAssmNode&, RSeStream&) {});
    machine.viewer = c.isViewer;
    UFRxDocument record;
    record.HasLegacyAssemblySubstituteReps(c.hasOldReps);
    record.HasLegacyLODDispatcherySubstitute(c.hasOldLevel);
    record.Rep()->IsSubstituteRep(c.isSubstitute);
    RSeDatabase database;
    // The record has to be in the database before Restore, which is when the root decides what to
    // wait for.
    record.Describe(database);
    database.Restore(document.Save());
    EXPECT_EQ(centres.queued.size(), c.centres);
    EXPECT_EQ(substitutes.queued.size(), c.substitutes);
  }
}

TEST_F(AssemblyNodesTest, ARootThatWasStoredWithoutItsAssemblyTakesTheDocuments) {
  root.SetLogicalComponent({});
  RDxAssembly assembly;
  RSeDatabase database;
  FWxSceneDoc scene(&database, IFxDocument::Assembly);
  // The scene knows its assembly before anything is restored, so the root that was stored without
  // one can take it from there.
  scene.SetComponent(&assembly);
  database.Restore(document.Save());
  EXPECT_EQ(RSeRef<AMxAssmNode>(scene.SceneRoot())->Logical(), &assembly);
}

}  // namespace
