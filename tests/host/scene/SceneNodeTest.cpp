/*
 * Builds small scenes of groups, instances and boxes and checks that visits, paths, bounds,
 * attributes and destruction agree about them. A node can be reached in several ways, directly or
 * through instances, so a place is named by the path from the root and not by the node. Visitors
 * and contexts carry that path down, and with it the attributes in force; lookups by id build it
 * on the way back up, so it has to be reversed. The tag map leads from a model object and a node
 * type to the node.
 */
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "host/scene/nodes/TGxVisitorUtils.h"
#include "host/scene/view/TGxXMLContext.h"
#include "host/scene/walk/TGxOccurrenceTree.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// A unit box with an id, which writes down how it is used.
class BoxNode : public TGxSceneNode {
  RSE_CLASS(BoxNode)
 public:
  BoxNode(std::uint32_t id, std::vector<WString>* log = nullptr) : m_id(id), m_log(log) {}
  explicit BoxNode(const RSeStream* stream) : TGxSceneNode(stream) {}
  // Terminate has to run here: once this destructor is left the object is no longer a BoxNode, and
  // a call from the base class would miss the OnTerminate below. That may still write to the log,
  // so the log has to outlive the node.
  ~BoxNode() override { Terminate(); }

  BBox BoundingBox(TGxSceneContext* context) override {
    const BBox box({0, 0, 0}, {1, 1, 1});
    // With a context the box stands under the net transform of its path, without one in the node's
    // own coordinates.
    return context ? box.TransformedBy(context->NetXform()) : box;
  }
  std::uint32_t GetNodeId() const override { return m_id; }
  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override {
    if (id == m_id) path.Push(this);
  }
  // Boxes count as work geometry, so setting that flag removes them from a visit while groups and
  // instances stay.
  bool PassesVisitFilter(TGxNodeVisitFilter* filter) override {
    return !filter || !filter->GetFilterFlag(TGxNodeVisitFilter::WorkGeometry);
  }
  const std::type_info& GetTypeId() const override { return typeid(BoxNode); }
  void OnInitialize(RSeRef<RSeIDed>) override { Log(u"init"); }
  void OnTerminate() override { Log(u"end"); }

 private:
  void Log(const WString& what) {
    if (m_log) m_log->push_back(what);
  }
  std::uint32_t m_id = 0;
  std::vector<WString>* m_log = nullptr;
};

// An occurrence with an id, below which the path goes on.
class OccurrenceNode : public TGxInstanceNode {
  RSE_CLASS(OccurrenceNode)
 public:
  OccurrenceNode(std::uint32_t id, RSeRef<TGxSceneNode> node) : TGxInstanceNode(node), m_id(id) {}
  explicit OccurrenceNode(const RSeStream* stream) : TGxInstanceNode(stream) {}

  void FillInstanceScenePath(PassiveOccConstRange& range, TGxScenePath& path) override {
    // Reads an id at once, so the range must hold at least one more. A node that does not match
    // leaves range and path untouched, and a sibling can be tried with the same id.
    if (*range.current != m_id) return;
    // The range is shared with the nodes below, so they see the step forward. At the last id the
    // search ends here without entering the instanced node. Pushing after the descent puts the
    // deepest node first.
    if (++range.current != range.end) InstancedNode()->FillInstanceScenePath(range, path);
    path.Push(this);
  }

 private:
  std::uint32_t m_id = 0;
};

// Names the path of every visit by the ids of its nodes; groups and instances count as g and i.
class PathWriter : public TGxVisitor {
 public:
  TGxSceneContext* Context() override { return &m_context; }
  void Visit(RSeRef<TGxInstanceNode>) override { Write(); }
  void Visit(RSeRef<TGxGroupNode>) override { Write(); }
  void Visit(RSeRef<TGxSceneNode>) override { Write(); }
  std::int32_t VisitorType() override { return 9; }
  std::vector<std::string> paths;

 private:
  void Write() {
    // Relies on the walk having put the visited node on the path before Visit is called: box 1 in
    // a group in a group gives gg1.
    std::string text;
    for (const RSeRef<TGxSceneNode>& node : m_context.Path()) {
      if (dynamic_cast<TGxGroupNode*>(node.GetTarget())) text += 'g';
      else if (dynamic_cast<TGxInstanceNode*>(node.GetTarget())) text += 'i';
      else text += std::to_string(node->GetNodeId());
    }
    paths.push_back(text);
  }
  TGxSceneContext m_context;
};

}  // namespace

RSE_REGISTER_TRANSIENT(BoxNode, TGxSceneNode)
RSE_REGISTER_TRANSIENT(OccurrenceNode, TGxInstanceNode)

namespace {

class SceneNodeTest : public testing::Test {
 protected:
  RSeSegment segment{nullptr, u"Graphics"};

  TGxGroupNode* Group(std::initializer_list<TGxSceneNode*> children = {}) {
    auto* group = RSe::New<TGxGroupNode>(&segment);
    for (TGxSceneNode* child : children) group->AddChild(child);
    return group;
  }
  BoxNode* Box(std::uint32_t id) { return RSe::New<BoxNode>(&segment, id); }
  TGxInstanceNode* Instance(TGxSceneNode* node, const OlGeVector3d& offset = {}) {
    return RSe::New<TGxInstanceNode>(&segment, OlGeMatrix3d::translation(offset), node);
  }
};

TEST_F(SceneNodeTest, VisitsGoDownInOrderWithEveryNodeOnThePath) {
  BoxNode *one = Box(1), *two = Box(2), *dead = Box(3);
  TGxGroupNode* part = Group({one, dead});
  TGxGroupNode* root = Group({part, two, Instance(part), Instance(nullptr)});
  delete dead;

  PathWriter all;
  root->Accept(&all);
  // The part is walked twice, as a child of root and below its instance; had the deleted box
  // stayed in it, gg3 and gig3 would show up. The instance without a node is visited all the same
  // and gives the last gi.
  EXPECT_EQ(all.paths, (std::vector<std::string>{"g", "gg", "gg1", "g2", "gi", "gig", "gig1", "gi"}));

  TGxNodeVisitFilter filter;
  filter.SetFilterFlag(TGxNodeVisitFilter::WorkGeometry, true);
  PathWriter filtered;
  filtered.VisitFilter(&filter);
  root->Accept(&filtered);
  EXPECT_EQ(filtered.paths, (std::vector<std::string>{"g", "gg", "gi", "gig", "gi"}));
}

TEST_F(SceneNodeTest, ADestroyedNodeLeavesGroupsInstancesAndTagMap) {
  RSeIDed model;
  BoxNode* box = Box(1);
  // box stands twice in first, and both entries have to go, which leaves one child. Its parent is
  // first, which took it first, though second lists it too.
  TGxGroupNode *first = Group({box, Box(2), box}), *second = Group({box});
  TGxInstanceNode* instance = Instance(box);
  box->Initialize(&model);
  const RSeRef<TGxSceneNode> ref(box);
  EXPECT_EQ(TGxSceneTagMap::Get().GetScene(&model, typeid(BoxNode)), ref);
  EXPECT_EQ(box->GetParent(), RSeRef<TGxGroupNode>(first));

  box->Destroy(false);
  EXPECT_TRUE(ref.IsTargetDeleted());
  EXPECT_EQ(first->GetChildren().size(), 1u);
  EXPECT_TRUE(second->GetChildren().empty());
  EXPECT_FALSE(TGxSceneTagMap::Get().GetScene(&model, typeid(BoxNode)).HasTarget());
  EXPECT_FALSE(instance->InstancedNode().HasTarget());
  EXPECT_TRUE(instance->NetBoundingBox(nullptr).IsEmpty());
}

TEST_F(SceneNodeTest, DestroyTakesWhatStandsBelowOnlyWhenDeep) {
  for (const bool deep : {false, true}) {
    const RSeRef<TGxSceneNode> shown = Box(1), child = Box(2);
    TGxGroupNode* group = Group({Instance(shown.GetTarget()), child.GetTarget()});
    const RSeRef<TGxSceneNode> instance = group->GetChildren().front();
    group->Destroy(deep);
    for (const auto& below : {shown, child, instance}) EXPECT_EQ(below.IsTargetDeleted(), deep);
  }
}

TEST_F(SceneNodeTest, DestroySparesWhatInstancesShare) {
  const RSeRef<TGxSceneNode> shared = Box(1), listed = Box(2), handedOn = Box(3);
  Group({listed.GetTarget()});
  TGxInstanceNode* former = Instance(handedOn.GetTarget());
  // shared has two instances and listed also stands in another group, so both outlive the deep
  // destruction, shared even though both its instances go. former lets go of handedOn before that,
  // which leaves it a single user, so it is destroyed too.
  TGxGroupNode* group = Group({Instance(shared.GetTarget()), Instance(shared.GetTarget()), Instance(listed.GetTarget()),
                               Instance(handedOn.GetTarget())});
  former->SetInstancedNode({});
  group->Destroy(true);
  EXPECT_TRUE(shared.HasTarget());
  EXPECT_TRUE(listed.HasTarget());
  EXPECT_TRUE(handedOn.IsTargetDeleted());
}

// The attributes that a context gathers on its way are those of which it says that they concern it.
TEST_F(SceneNodeTest, AttributesComeIntoForceWhereTheirPathsSay) {
  struct Look : TGxOccSpecAttribute {
    // A null path means that none could be resolved, and the attribute is then in force nowhere.
    // An empty path is different: it begins at the root.
    const TGxScenePath* GetOccurrencePath() override { return isUnresolved ? nullptr : &PersistentPath().LocalPath(); }
    std::vector<TGxScenePath> GetExceptionPaths() override { return exceptions; }
    std::uint32_t GetInclusionFilter() override { return filter; }
    std::vector<TGxScenePath> exceptions;
    std::uint32_t filter = 0;
    bool isUnresolved = false;
  };
  BoxNode* box = Box(1);
  TGxInstanceNode *first = Instance(box), *second = Instance(box);
  TGxGroupNode* root = Group({first, second});
  const auto pathOf = [](const std::vector<TGxSceneNode*>& nodes) {
    TGxScenePath path;
    for (TGxSceneNode* node : nodes) path.Push(node);
    return path;
  };
  // The signs of a row below follow these places in order. For the path {first} they read -++-:
  // not at root, in force at first and at the box below it, but not at the same box reached
  // through second.
  const std::vector<TGxSceneNode*> places[] = {{root}, {root, first}, {root, first, box}, {root, second, box}};
  constexpr std::uint32_t lastOnly = TGxOccSpecAttribute::c_lastNodeOnly;
  const struct {
    const char* name;
    std::vector<TGxSceneNode*> path, exception;
    std::uint32_t filter;
    bool isUnresolved;
    std::string inForce;  // at the places
  } cases[] = {{"everybody", {}, {}, 0, false, "++++"},
               {"an instance", {first}, {}, 0, false, "-++-"},
               {"a shared node", {box}, {}, 0, false, "--++"},
               {"one occurrence of it", {second, box}, {}, 0, false, "---+"},
               {"all but one", {}, {first}, 0, false, "+--+"},
               {"excepted before it begins", {box}, {first}, 0, false, "---+"},
               {"the last node only", {first}, {}, lastOnly, false, "-+--"},
               {"that without a path", {}, {}, lastOnly, false, "----"},
               {"unresolved", {}, {}, 0, true, "----"}};
  for (const auto& row : cases) {
    const SmartPtr<Look> look = new Look;
    look->PersistentPath().LocalPath() = pathOf(row.path);
    // Rows without an exception pass an empty path here. It must except nothing, or the first row
    // could not read ++++.
    look->exceptions = {pathOf(row.exception)};
    look->filter = row.filter;
    look->isUnresolved = row.isUnresolved;
    root->AttachAttribute(look);
    // context is given each path outright, while moving is led from one place to the next; both
    // have to arrive at the same attribute in force.
    TGxSceneContext context, moving;
    std::string inForce;
    for (const auto& place : places) {
      context.Path(pathOf(place));
      moving.MoveTo(pathOf(place));
      EXPECT_EQ(moving.AttributeInForce(typeid(Look)), context.AttributeInForce(typeid(Look))) << row.name;
      inForce += context.AttributeInForce(typeid(Look)) ? '+' : '-';
      EXPECT_EQ(context.Concerns(*look), inForce.back() == '+') << row.name;
      EXPECT_EQ(static_cast<bool>(context.AttributeStack()), inForce.back() == '+') << row.name;
    }
    EXPECT_EQ(inForce, row.inForce) << row.name;
    root->DetachAttribute(look);
  }

  // Each keeps the place in the order that its node gives it, and the edit target is known everywhere.
  const SmartPtr<TGxAttribute> edited = new TGxEditTargetAttr(pathOf({first})), inner = new TGxVisualStyleAttr(2);
  const SmartPtr<TGxVisualStyleAttr> outer = new TGxVisualStyleAttr(1);
  outer->SetPendingPath(pathOf({second, box}));
  root->AttachAttribute(outer);
  root->AttachAttribute(edited);
  second->AttachAttribute(inner);
  TGxSceneContext context;
  context.Path(pathOf(places[3]));
  const SmartPtr<TGxAttributeStack> stack = context.AttributeStack();
  // outer comes into force only at the box, deeper than inner, yet stands first, because root
  // holds it. edited is there although its path leads to first. In the other branch it is the only
  // one left, since outer asks for second and inner hangs on it.
  EXPECT_EQ(std::vector(stack->begin(), stack->end()), (std::vector<SmartPtr<TGxAttribute>>{outer, edited, inner}));
  context.Path(pathOf(places[2]));
  EXPECT_EQ(context.AttributeStack()->Size(), 1u);
}

TEST_F(SceneNodeTest, TheTieToTheModelIsMadeAndEndedOnce) {
  RSeIDed model;
  std::vector<WString> log;
  auto* node = RSe::New<BoxNode>(&segment, 1, &log);
  // Nothing is initialized yet, so this logs nothing. Both calls of Initialize are logged, but the
  // end only once: the destructor calls Terminate again and finds nothing left to end.
  node->Terminate();
  node->Initialize(&model);
  node->Initialize(&model);
  node->Terminate();
  delete node;
  EXPECT_EQ(log, (std::vector<WString>{u"init", u"init", u"end"}));
}

TEST_F(SceneNodeTest, TheTagMapKeepsTheLatestNodeOfEachPair) {
  TGxSceneTagMap map;
  RSeIDed model, other;
  BoxNode *former = Box(1), *latter = Box(2);
  TGxGroupNode* group = Group();
  map.AttachScene(&model, former);
  map.AttachScene(&other, former);
  map.AttachScene(&model, group);
  // Replaces former under the same pair of model and type; the group stays, as its type differs.
  // Detaching former must then clear only its entry under other and leave latter alone.
  map.AttachScene(&model, latter);
  map.DetachNode(former);
  EXPECT_EQ(map.GetScene(&model, typeid(BoxNode)), RSeRef<TGxSceneNode>(latter));
  EXPECT_EQ(map.GetScene(&model, typeid(TGxGroupNode)), RSeRef<TGxSceneNode>(group));
  EXPECT_FALSE(map.GetScene(&other, typeid(BoxNode)).HasTarget());
  EXPECT_EQ(map.DetachScene(&model, typeid(BoxNode))->GetScene(), RSeRef<TGxSceneNode>(latter));
  EXPECT_FALSE(map.DetachScene(&model, typeid(BoxNode)));
}

TEST_F(SceneNodeTest, TheTagMapAnswersAsAPlainTableWhileEntriesComeAndGo) {
  TGxSceneTagMap map;
  std::vector<RSeIDed> models(100);
  std::vector<RSeRef<TGxSceneNode>> nodes(30), expected(models.size());
  for (auto& node : nodes) node = Box(1);
  std::mt19937 random;
  for (int step = 0; step < 2000; ++step) {
    const std::size_t model = random() % models.size();
    const RSeRef<TGxSceneNode> node = nodes[random() % nodes.size()];
    if (step % 11 == 0) {
      // 100 models share 30 nodes, so a node can stand under several models and all its entries
      // have to go, as std::replace does in the table. Step 0 tries this on an empty map, and step
      // 77, a multiple of both 11 and 7, comes here.
      map.DetachNode(node);
      std::replace(expected.begin(), expected.end(), node, RSeRef<TGxSceneNode>());
    } else if (step % 7 == 0) {
      map.DetachScene(&models[model], typeid(BoxNode));
      expected[model] = {};
    } else {
      map.AttachScene(&models[model], expected[model] = node);
    }
    for (std::size_t i = 0; i < models.size(); ++i)
      ASSERT_EQ(map.GetScene(&models[i], typeid(BoxNode)), expected[i]) << "step " << step;
  }
}

TEST_F(SceneNodeTest, BoxesOfNestedInstancesStandUnderAllMatrices) {
  TGxSceneNode* node = Box(1);
  // Each level adds an instance moved by 1 and a group around it, so 150 levels take the unit box
  // from 0..1 to 150..151 in x. The three ways of asking below have to agree on that.
  for (int level = 0; level < 150; ++level) node = Group({Instance(node, {1, 0, 0})});
  const auto expect = [](const BBox& box) {
    EXPECT_EQ(box.min, OlGePoint3d(150, 0, 0));
    EXPECT_EQ(box.max, OlGePoint3d(151, 1, 1));
  };
  expect(node->NetBoundingBox(nullptr));
  TGxSceneContext context;
  const TGxVisitedNode visited(&context, node);
  expect(node->NetBoundingBox(&context));
  TGxBoundsVisitor bounds(nullptr);
  node->Accept(&bounds);
  expect(bounds.Bounds());
}

TEST_F(SceneNodeTest, PathsGrowFromTheNodeThatIsLookedFor) {
  BoxNode *one = Box(1), *two = Box(2);
  TGxGroupNode* inner = Group({one, two});
  TGxGroupNode* root = Group({Box(3), inner});
  TGxScenePath path;
  root->FillNodeScenePath(2, path);
  // The found node pushed itself first and the groups above followed, so until now the path reads
  // two, inner, root.
  path.Reverse();
  TGxScenePath expected;
  for (TGxSceneNode* node : std::initializer_list<TGxSceneNode*>{root, inner, two}) expected.Push(node);
  EXPECT_EQ(path, expected);

  path.Clear();
  root->FillNodeScenePath(4, path);
  EXPECT_TRUE(path.Empty());
}

TEST_F(SceneNodeTest, OccurrencesAreFoundByTheIdsOfTheirInstances) {
  const auto occurrence = [&](std::uint32_t id, TGxSceneNode* node) {
    return RSe::New<OccurrenceNode>(&segment, id, node);
  };
  TGxSceneNode* bolt = occurrence(7, Box(1));
  TGxGroupNode* assembly = Group({occurrence(6, Box(2)), bolt});
  TGxSceneNode *first = occurrence(3, assembly), *second = occurrence(4, assembly);
  TGxGroupNode* root = Group({first, second});

  // first has 3 and is passed over; second matches 4 and leads into the assembly, where 6 fails
  // and 7 matches. The assembly stands under both, so only the ids tell which occurrence is meant.
  // The path ends at bolt, without its box.
  const std::uint32_t ids[] = {4, 7};
  PassiveOccConstRange range{ids, ids + 2, false};
  TGxScenePath path;
  root->FillInstanceScenePath(range, path);
  path.Reverse();
  TGxScenePath expected;
  for (TGxSceneNode* node : std::initializer_list<TGxSceneNode*>{root, second, assembly, bolt}) expected.Push(node);
  EXPECT_EQ(path, expected);
}

TEST_F(SceneNodeTest, SingleOccurrencesAreCompiledAndBounded) {
  TGxGroupNode* part = Group({Box(1)});
  TGxInstanceNode* away = Instance(part, {5, 0, 0});
  TGxGroupNode* root = Group({part, away});
  TGxCompileBuildContext build(nullptr, &segment);
  TGxCompileVisitor compile(&build);
  root->Accept(&compile);
  const std::vector<TGxScenePath>& occurrences = build.NodeList()->Occurrences();
  // Depth first these are root, part, its box, away, part again and its box again; the last path
  // is root, away, part, box, hence 4 nodes. A shorter list has to stop the test here, before it
  // is indexed.
  ASSERT_EQ(occurrences.size(), 6u);
  EXPECT_EQ(occurrences[5].Size(), 4u);

  TGxBoundsVisitor bounds(nullptr);
  // Index 4 is the part below away. The same part also stands in root at 0..1, so bounds from 5 to
  // 6 show that only the chosen occurrence was visited, under its transform.
  TGxVisitorUtils::VisitUsingOccTree(bounds, occurrences[4]);
  EXPECT_EQ(bounds.Bounds().min, OlGePoint3d(5, 0, 0));
  EXPECT_EQ(bounds.Bounds().max, OlGePoint3d(6, 1, 1));
}

TEST_F(SceneNodeTest, EachClassLevelIsAnElementInsideTheNext) {
  TGxGroupNode* group = Group();
  SmartPtr<TGxAttributeStack> stack = RSe::New<TGxAttributeStack>(group);
  stack->Push(RSe::New<TGxSceneVisibilityAttr>(group));
  group->SetAttributeStack(stack);
  TGxXMLContext xml;
  group->AddToXML(&xml);
  // The attribute stack is written at the level of TGxSceneNode, so the attr element is found
  // inside the base element and not directly in that of the group.
  ASSERT_EQ(xml.Root().children.size(), 1u);
  const TGxXMLContext::Node& level = *xml.Root().children[0];
  EXPECT_EQ(*level.Attribute(u"type"), u"TGxGroupNode");
  EXPECT_FALSE(level.isBase);
  ASSERT_EQ(level.children.size(), 1u);
  const TGxXMLContext::Node& base = *level.children[0];
  EXPECT_EQ(*base.Attribute(u"type"), u"TGxSceneNode");
  EXPECT_TRUE(base.isBase);
  ASSERT_EQ(base.children.size(), 1u);
  EXPECT_EQ(base.children[0]->tag, u"attr");
  EXPECT_FALSE(base.children[0]->isBase);
}

TEST_F(SceneNodeTest, ChangesReachObservers) {
  struct Counter : RSeObjectObserver {
    bool OnEvent(const RSeEvent* event) override {
      changes += event->Event() == RSeEvent::ObjectChanged && !event->IsPre();
      return true;
    }
    int changes = 0;
  } counter;
  TGxGroupNode* group = Group();
  // Each event has two bits in the mask, and the odd one asks for the notice after the change, the
  // only one that Counter counts.
  RSeNotifier::NotifyOnEventTo(RSeRef<TGxSceneNode>(group), 1ull << (2 * RSeEvent::ObjectChanged + 1), &counter);
  BoxNode* box = Box(1);

  group->AddChild(box);
  EXPECT_EQ(counter.changes, 1);
  group->RemoveChild(box);
  group->RemoveChild(box);  // a stranger by now
  // The second removal finds no such child and stays silent, so the count goes from 1 to 2 and not
  // to 3.
  EXPECT_EQ(counter.changes, 2);
  group->SetAttributeStack(RSe::New<TGxAttributeStack>(group));
  group->NotifyChanges(TGxSceneNode::Transform);
  EXPECT_EQ(counter.changes, 4);
  // box has left the group, so its change no longer reaches the observer. The 4 so far were
  // adding, removing, the new stack and NotifyChanges.
  box->Invalidate(true, TGxSceneNode::Rebuild);
  EXPECT_EQ(counter.changes, 4);
}

}  // namespace
