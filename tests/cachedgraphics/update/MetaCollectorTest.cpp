// What is collected of live and cached scenes, and how scene paths become occurrence paths.
#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/update/KwTgPathUtil.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/services/IFxAssembly.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "tests/cachedgraphics/MetaFixture.h"

namespace meta {
namespace {

using CollectorTest = MetaTest;

// Joins the keys in the order of the map, so that one string comparison checks both which entries
// there are and how they are sorted. The empty key of the root shows as "<>".
template <class Map>
std::string KeysOf(const Map& map) {
  std::string keys;
  for (const auto& entry : map) keys += "<" + ToUtf8(entry.first.MakePassiveKey()) + ">";
  return keys;
}

TEST_F(CollectorTest, EachOccurrenceHasItsFlagsPlaceAndPatternPath) {
  top.Adopt(*top.New<KWxWeldbeadInstanceNode>(nullptr, nullptr, At(80)), 8, bolt);
  // The pattern path reads in pairs: pattern 7, element 2, and inside that pattern 11, element 3.
  top.Place(9, bolt, 90, {7, 2, 11, 3});
  top[1].GetUFRxInstance()->Suppressed(true);
  SetNodeUserVisibility(&sub[6], false);
  // The last argument becomes the place of the root's entry. The other places stay relative to the
  // owning assembly: 2 is at 20, yet 2:5 is expected at 50, not 70.
  Collector collector(Collector::All, false, At(-1));
  EXPECT_EQ(collector.TraverseAssemblyScene(top.record.Component()), 1);

  const struct {
    const char16_t* key;
    std::uint32_t flags;
    double x;
    PatternPath pattern;
  } expected[] = {
      {u"", 1, -1, {}},      {u"1", 2 | 16, 10, {}},     {u"2", 2, 20, {}},
      {u"2:5", 2, 50, {}},   {u"2:6", 2 | 2048, 60, {}}, {u"3", 4, 30, {7, 1}},
      {u"4", 4, 40, {7, 2}}, {u"8", 8, 80, {}},          {u"9", 4, 90, {7, 2, 11, 3}},
  };
  // The loop looks up expected keys and would pass over a surplus entry, so the size is compared
  // first.
  ASSERT_EQ(collector.GetPktMap().size(), std::size(expected));
  for (const auto& [key, flags, x, pattern] : expected) {
    const CGx::CacheMetaDatum& datum = *collector.GetPktMap().at(Path(key));
    EXPECT_EQ(datum.GetFlags(), flags) << ToUtf8(key);
    EXPECT_EQ(XOf(datum.GetTransform()), x) << ToUtf8(key);
    EXPECT_EQ(datum.GetPatternPath(), pattern) << ToUtf8(key);
  }
}

TEST_F(CollectorTest, OnlyTheMethodForAllGoesIntoSubAssembliesAndNeverLoadsOne) {
  EXPECT_EQ(KeysOf(top.Collect(Collector::Instance)), "<><1><2><3><4>");
  EXPECT_EQ(KeysOf(top.Collect(Collector::Overrides)), "<><1><2><3><4>");
  EXPECT_EQ(KeysOf(top.Collect(Collector::Part)), "<1><2>");
  sub.isLoaded = false;
  EXPECT_EQ(KeysOf(top.Collect()), "<><1><2><3><4>");
  EXPECT_EQ(Collector().TraverseAssemblyScene(sub.record.Component()), 0);
  EXPECT_FALSE(sub.isLoaded);

  sub.isLoaded = true;
  sub.Place(12, top, 0);  // they place each other
  // The walk notes 2:12 but does not enter top a second time, which would never end. That 2:12
  // follows 2:6 shows that ids are ordered as numbers, not as text.
  EXPECT_EQ(KeysOf(top.Collect()), "<><1><2><2:5><2:6><2:12><3><4>");
  sub.Remove(12);
}

TEST_F(CollectorTest, AWalkFromAnInstanceCountsFromItsOwnerAndAsksTheRootAboutSuppression) {
  Collector collector;
  EXPECT_EQ(collector.TraverseAssemblyScene(top[2].GetUFRxInstance()), 1);
  EXPECT_EQ(KeysOf(collector.GetPktMap()), "<2><2:5><2:6>");

  top.record.Rep()->SetInstanceSuppressed(Path(u"2:5"), true);
  top.record.Rep()->SetSuppressedByLegacySysLOD(Path(u"2:6"), true);
  for (const auto& [context, isSuppressed] : {std::pair{u"2", true}, {u"3", false}}) {
    Collector below(Collector::Instance);
    // The context goes in front of a key when suppression is looked up, but does not become part
    // of the key. Key 5 is asked for as 2:5 in the first round, which is suppressed, and as 3:5 in
    // the second, which is not.
    below.SetPathContext(top.record.Rep(), Path(context));
    below.TraverseSceneRoot(sub.node);
    for (const char16_t* key : {u"5", u"6"})
      EXPECT_EQ(below.GetPktMap().at(Path(key))->IsFlagOn(Type::Suppressed), isSuppressed);
  }
}

TEST_F(CollectorTest, ASecondVisitChangesOnlyFlagsAndPlace) {
  Collector collector;
  collector.TraverseSceneRoot(top.node);
  // Without a pattern path, 3 leaves pattern 7 and moves to 33. The second walk finds the entry of
  // the first and renews its flags and transform, but {7, 1} stays, so a regrouping takes a new
  // collector to be seen.
  top.Place(3, bolt, 33);
  collector.TraverseSceneRoot(top.node);
  const CGx::CacheMetaDatum& datum = *collector.GetPktMap().at(Path(u"3"));
  EXPECT_EQ(datum.GetFlags(), Type::Instance);
  EXPECT_EQ(XOf(datum.GetTransform()), 33);
  EXPECT_EQ(datum.GetPatternPath(), (PatternPath{7, 1}));
}

TEST_F(CollectorTest, PatternsAndElementsWithoutIdsAreNumbered) {
  AssemblyModel unnamed;
  // Zero means that there is no id. The three instances share one pattern, so they share its
  // made-up number. An element without an id is numbered by its position, which makes 1 for the
  // first and 3 for the third, while 7 is kept.
  unnamed.Place(1, bolt, 0, {0, 0});
  unnamed.Place(2, bolt, 0, {0, 7});
  unnamed.Place(3, bolt, 0, {0, 0});
  // Made-up pattern numbers run on from one collection to the next, so the order of these two
  // counts, and the first number is read from the result instead of being fixed here.
  const auto first = unnamed.Collect(), second = unnamed.Collect();
  const std::uint32_t madeUp = first.at(Path(u"1"))->GetPatternPath()[0];
  EXPECT_EQ(first.at(Path(u"1"))->GetPatternPath(), (PatternPath{madeUp, 1}));
  EXPECT_EQ(first.at(Path(u"2"))->GetPatternPath(), (PatternPath{madeUp, 7}));
  EXPECT_EQ(first.at(Path(u"3"))->GetPatternPath(), (PatternPath{madeUp, 3}));
  EXPECT_EQ(second.at(Path(u"1"))->GetPatternPath(), (PatternPath{madeUp + 1, 1}));
}

TEST_F(CollectorTest, AnEmptyElementIsNotedAtItsAssemblyAndThatEntryIsItsOwn) {
  // This makes an element without an instance in it. No occurrence can carry the path {8, 2}, so
  // it is noted at 2, the occurrence of the assembly that has the pattern, which also gains the
  // Pattern flag.
  TGxGroupNode& empty = sub.GroupAt({8, 2});
  const CGx::CacheMetaDatum datum = *top.Collect().at(Path(u"2"));
  std::vector<PatternPath> suppressed;
  datum.GetSuppressedPatternPaths(suppressed);
  EXPECT_EQ(suppressed, (std::vector<PatternPath>{{8, 2}}));
  EXPECT_EQ(datum.GetFlags(), Type::Instance | Type::Pattern);

  Collector collector(Collector::All, false, At(3));
  auto working = std::make_shared<CGx::CacheMetaDatum>();
  working->PushPatternPath(8);
  collector.CollectSuppressedPatternData(&empty, {}, working);
  *working = {};
  // The working datum was overwritten after the call. That the entry still has pattern path 8
  // shows that the collector stored a copy. Its transform is the one given to the constructor.
  const CGx::CacheMetaDatum& made = *collector.GetPktMap().at({});
  EXPECT_EQ(made.GetFlags(), Type::Component | Type::Pattern);
  EXPECT_EQ(made.GetPatternPath(), PatternPath{8});
  EXPECT_EQ(XOf(made.GetTransform()), 3);
}

// One of three overrides survives: the body for 2:6 is flagged as null, and the override for 1
// loses its occurrence. The result hangs at the root's entry, not at the occurrence it changes.
TEST_F(CollectorTest, BodyOverridesNeedAnOccurrenceAndABody) {
  PartModel drilled, empty;
  empty.body.SetModelerBodyNullFlag(true);
  top.OverrideBody(u"2:5", 17, drilled.body);
  top.OverrideBody(u"2:6", 17, empty.body);
  top.OverrideBody(u"1", 17, drilled.body)->SetUFRxOccurrence(nullptr);
  EXPECT_EQ(top.Collect().at({})->GetBodyOverrideMap(), (Collector::BodyOverrides{{Path(u"2:5"), 17}}));
}

TEST_F(CollectorTest, PositionOverridesOfTheStateInForceComeFirst) {
  struct State : IFxAssembly {
    UTxGUID GetPositionalState() const override { return UTxGUID::FromName(u"open"); }
  } state;
  RSe::InterfaceSet(top.node)->Add(UTxGuidForIFxAssembly, &state);
  auto* plane = sub.New<KWxWorkplaneNode>();
  plane->SetNodeId(9);
  sub.node->AddChild(plane);

  // Node 105 turns out to be instance 5 of sub, so its overrides are keyed 2:5 with kind 2, while
  // the plane, node 9, stays at 2 with kind 32. Of the three for 105, the one for "closed" is
  // dropped, and the one for "open" comes before the one without a state, although it was added
  // later.
  top.OverridePosition(u"2", sub, 105, 1);
  top.OverridePosition(u"2", sub, 105, 2, state.GetPositionalState());
  top.OverridePosition(u"2", sub, 105, 3, UTxGUID::FromName(u"closed"));
  top.OverridePosition(u"2", sub, 9, 4);
  top.OverridePosition(u"2", sub, 999, 5);  // no such node
  TGxScenePath dragged;
  dragged.Push(&top[1]);
  PushAttr<AMxPositionOverrideAttribute>(*top.node.GetTarget(), dragged, At(6));

  const auto moved = [](std::uint32_t kind, std::uint32_t id, double x) {
    return CGx::NodeData{true, kind, id, CGx::Matrix(At(x))};
  };
  EXPECT_EQ(top.Collect().at({})->GetPositionOverrideMap(),
            (Collector::PositionOverrides{{Path(u"1"), moved(2, 0, 6)},
                                          {Path(u"2"), moved(32, 9, 4)},
                                          {Path(u"2:5"), moved(2, 105, 2)},
                                          {Path(u"2:5"), moved(2, 105, 1)}}));
  // The state is a local of this test, so it has to be taken off the node, which lives longer.
  RSe::InterfaceSet(top.node)->Remove(UTxGuidForIFxAssembly);
}

// --- Sketch blocks ---------------------------------------------------------------------------------------------------

// Sketch 5 of the bolt places block 2, which shows sketch 9, and block 3, whose sketch is missing.
class SketchCollectorTest : public MetaTest {
 protected:
  // Keeps the ids of sketches and blocks and leaves out other nodes. That gives keys such as
  // 5:2:9:4: sketch 5, block 2, sketch 9, block 4.
  struct Paths : IFxAssemblyPathUtil {
    bool GetSketchPath(const TGxScenePath& path, UFRxPassiveOccPath& ids) override {
      for (const auto& node : path)
        if (node->NodeType() == TGxSceneNode::PlanarSketch || node->NodeType() == TGxSceneNode::RigidSetInstance)
          ids.PushBack(node->GetNodeId());
      return true;
    }
  };

  SCxSketchNode& Sketch(std::uint32_t id) {
    auto* made = RSe::New<SCxSketchNode>(bolt.document.Graphics(), nullptr);
    made->SetNodeId(id);
    bolt.node->AddChild(made);
    return *made;
  }
  void Block(SCxSketchNode& in, std::uint32_t id, SCxSketchNode* shown) {
    // A block stands at an x equal to its id, which is why the matrix expected for block 2 is
    // At(2).
    auto* block = RSe::New<SCxRigidSetInstanceNode>(bolt.document.Graphics(), nullptr, At(id));
    block->SetNodeId(id);
    block->SetInstancedNode(shown);
    in.AddChild(block);
  }

  SketchCollectorTest() {
    definition.SetFlag(SCxSketchNode::ForCachedScenes);
    Block(definition, 4, &Sketch(10));
    Block(sketch, 2, &definition);
    Block(sketch, 3, nullptr);
  }

  SCxSketchNode::Extra sketchHook;
  SCxRigidSetInstanceNode::Extra blockHook;
  Paths paths;
  // Declared after the object it offers, so that it is destroyed before it.
  Offered offered{paths};
  SCxSketchNode &sketch = Sketch(5), &definition = Sketch(9);
};

TEST_F(SketchCollectorTest, BlocksAreNotedAlongTheirChainsAndThePlaneOfTheirSketchIfItIsTurned) {
  // Collects afresh at each call, so a changed matrix shows, and returns a copy, because the
  // collected map is gone when the lambda ends.
  const auto sketchesOfBolt = [&] { return top.Collect().at(Path(u"2:5"))->SketchInstances(); };
  EXPECT_EQ(KeysOf(sketchesOfBolt()), "<5:2><5:2:9:4>");
  EXPECT_EQ(sketchesOfBolt().at(Path(u"5:2")), (CGx::SketchBundle{CGx::Matrix(At(2)), 9}));
  sketch.SetMatrix(At(7));
  EXPECT_EQ(sketchesOfBolt().at(Path(u"5")), (CGx::SketchBundle{CGx::Matrix(At(7)), 5}));

  Collector lenient(Collector::Part);
  // This lets in block 3, which shows no sketch and is noted with id 0. Sketch 5 itself has no
  // entry in this walk of the part, although it still stands at 7.
  lenient.SetAllowInvalidKey(true);
  EXPECT_EQ(lenient.TraversePartScene(bolt.record.Component()), 1);
  const auto& own = lenient.GetPktMap().at({})->SketchInstances();
  EXPECT_EQ(KeysOf(own), "<5:2><5:2:9:4><5:3>");
  EXPECT_EQ(own.at(Path(u"5:3")).nodeId, 0u);
}

TEST_F(SketchCollectorTest, ACachedSceneGivesBackWhatWasLaidOverIt) {
  sketch.SetMatrix(At(7));
  sub.GroupAt({8, 2});
  sub.Place(9, bolt, 90, {8, 1, 11, 3});
  top.OverrideBody(u"2:5", 17, bolt.body);
  top.OverridePosition(u"2", sub, 106, 1);
  const CGx::CacheMetaDataMap live = top.Collect();
  // Set by hand, so that the way through the cached scene has auxiliary data to carry as well.
  live.at(Path(u"2:6"))->SetObAuxData(std::make_shared<RSeAuxData>());

  CachedTree cached(top);
  cached.builder.ApplyCacheGraphicsMetaData(live);
  Collector collector(Collector::All, true);
  collector.SetAllowInvalidKey(true);  // a block gets its sketch when the graphics are loaded
  collector.TraverseSceneRoot(&cached.root);
  ASSERT_EQ(KeysOf(collector.GetPktMap()), KeysOf(live));
  for (const auto& [path, datum] : live) {
    CGx::CacheMetaDatum expected = *datum;
    // The cached block 4 has no sketch yet, so its entry is expected with id 0 where the live one
    // has 10. The matrix is kept.
    if (datum->SketchInstances().contains(Path(u"5:2:9:4")))
      expected.PushSketchInstance(Path(u"5:2:9:4"), CGx::Matrix(At(4)), 0);
    EXPECT_TRUE(*collector.GetPktMap().at(path) == expected) << ToUtf8(path.MakePassiveKey());
  }
}

// --- Paths -----------------------------------------------------------------------------------------------------------

TGxScenePath PathOf(std::initializer_list<RSeRef<TGxSceneNode>> nodes) {
  TGxScenePath path;
  for (const auto& node : nodes) path.Push(node);
  return path;
}

TEST_F(CollectorTest, PassivePathsTakeTheIdsOfNodesOrOfInstances) {
  CachedTree cached(top);
  // Sets the node id apart from the instance id, so that the cases can tell which was used: 22 for
  // the node, 2 for the instance.
  top[2].SetId(22);
  // Without its instance, node 6 still counts when node ids are asked for, giving 22:6, but is
  // left out otherwise, giving 2.
  sub[6].SetUFRxInstance(nullptr);
  // A reference whose loading yields null. The conversion stops there and answers false, but the 2
  // pushed before it stays in the output, so a caller cannot take the output as unchanged after a
  // failure.
  const RSeRef<TGxSceneNode> lost(RSeRefBase::Unloaded([] { return nullptr; }, top.document.Graphics()));
  const struct {
    TGxScenePath path;
    bool useNodeIds;
    // The output is appended to, not cleared: 3 becomes 3:2:5. For an empty scene path the answer
    // depends on whether the output already held something.
    const char16_t *before, *after;
    bool answer;
  } cases[] = {
      {{}, false, u"", u"", false},
      {{}, false, u"3", u"3", true},
      {PathOf({top.node, &top[2], sub.node, &sub[5], bolt.node}), false, u"3", u"3:2:5", true},
      {PathOf({top.node, &top[2], sub.node, &sub[6]}), true, u"", u"22:6", true},
      {PathOf({top.node, &top[2], sub.node, &sub[6]}), false, u"", u"2", true},
      {PathOf({&cached.rootInstance, &cached.root, cached.At(u"2"), cached.At(u"2:5")}), true, u"", u"2:5", true},
      {PathOf({&top[2], lost, &sub[5]}), false, u"", u"2", false},
  };
  for (const auto& [path, useNodeIds, before, after, answer] : cases) {
    RDxPassiveOccPath out(Path(before));
    EXPECT_EQ(KwTgPathUtil::PathToPath(path, out, useNodeIds), answer) << ToUtf8(after);
    EXPECT_EQ(ToUtf8(out.MakePassiveKey()), ToUtf8(after));
  }
}

TEST_F(CollectorTest, ActivePathsLeaveOutTheLastInstanceAndBeginAnewAtAnOccurrence) {
  struct Occurrencing : TGxSceneNode {
    bool IsUFRxOccurrencing() const override { return true; }
    UFRxOccurrence* GetUFRxOccurrence() const override { return &occurrence; }
    mutable UFRxOccurrence occurrence;
  } whole;
  whole.occurrence.ActiveOccPath(top.record.Rep()->Resolve(Path(u"1")));
  const auto active = [](const TGxScenePath& path) {
    UFRxActiveOccPath out;
    return KwTgPathUtil::PathToPath(path, out) ? ToUtf8(out.PassiveOccPath().MakePassiveKey()) : "none";
  };
  // An instance at the very end is not counted, which leaves nothing here. In the next path the
  // part's node follows 5, so 5 counts, and the null entry is passed over.
  EXPECT_EQ(active(PathOf({top.node, &top[2]})), "none");
  EXPECT_EQ(active(PathOf({&top[2], nullptr, &sub[5], bolt.node})), "2:5");
  // The occurrence of the middle node is 1. It replaces the 2 gathered before it, and 5 is then
  // added to it.
  EXPECT_EQ(active(PathOf({&top[2], &whole, &sub[5], bolt.node})), "1:5");
}

}  // namespace
}  // namespace meta
