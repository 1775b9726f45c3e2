// The attributes that replace a body or a place, and which of them counts.
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/runtime/RSeClone.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/OldPart.h"

namespace {

using Position = AMxPositionOverrideAttribute;
using Replacement = AMxNodeOverrideAttribute;

// Adds to MachineTest the pieces that most tests here build by hand: a record of where an
// occurrence is, and a position override that points at it.
class OverridesTest : public MachineTest {
 protected:
  AMxAssmNode& root = top.Node();

  // The ids run from the top assembly inwards, so {left, first} means the first cube of the left
  // pair. The record is made in the document's model, and nothing checks here that the ids lead
  // anywhere; several tests rely on that.
  AmRxOccurrenceOverride* Record(const InstanceIds& ids) {
    RDxPassiveOccPath path;
    for (const std::uint32_t id : ids) path.PushBack(id);
    return RSe::New<AmRxOccurrenceOverride>(document.Model(), path);
  }
  // The place is told in two parts: subAssembly leads to the assembly, nodeId names the component
  // inside it. The result moves that component to x = 7 but is not attached to root. A caller that
  // wants it to act must push or attach it.
  SmartPtr<Position> PositionIn(const InstanceIds& subAssembly, std::uint32_t nodeId, const UTxGUID& state = {},
                                std::uint32_t flags = 0) {
    auto* position = RSe::New<AmRxPositionOverride>(document.Model(), nodeId, At(7), state, flags);
    return RSe::New<Position>(&root, &root, Record(subAssembly), position);
  }
};

// "outer.assembly" holds the top one; both have places for the second cube of the left pair, each told by its x.
TEST(PositionLookUp, TheEditTargetDecidesWhichOverrideCounts) {
  // The values serve as an index into assemblies below, so their order must match that array.
  enum EWho { Outer, Top };
  // Always carries a null GUID, InForce the positional state its own assembly has set, and Other a
  // fresh GUID that no assembly has set.
  enum EState { Always, InForce, Other };
  // Serves as an index into edited below. Nothing skips Activate altogether, while TheOuter
  // activates the empty path, which is the outer assembly itself.
  enum EEdited { Nothing, TheOuter, TheTop, ThePair, ANeighbour };
  struct Given {
    EWho who;
    EState state;
  };
  struct Case {
    const char* what;
    std::vector<Given> given;  // the first moves to x = 1, and so on
    EEdited edited;
    // The number of the override that should win, counted from 1, or 0 if the cube should stay
    // where it was placed. In the second case the first override has x = 1 and the state in force,
    // the second has x = 2 and no state; 1 is expected, so a matching state beats a later entry.
    double x;
  };
  const Case cases[] = {
      {"the last of equals", {{Outer, Always}, {Outer, Always}}, TheOuter, 2},
      {"a state before none", {{Outer, InForce}, {Outer, Always}}, TheOuter, 1},
      {"the outermost before others", {{Outer, Always}, {Top, Always}}, TheOuter, 1},
      {"the same in a window of its own", {{Outer, Always}, {Top, Always}}, Nothing, 1},
      {"another state", {{Outer, Other}, {Top, Always}}, TheOuter, 2},
      {"the state of a sub-assembly", {{Top, InForce}}, TheOuter, 0},
      {"the same, edited in place", {{Top, InForce}, {Top, Other}}, TheTop, 1},
      {"nothing from around what is edited", {{Outer, Always}, {Outer, InForce}}, TheTop, 0},
      {"nor from further out", {{Outer, Always}, {Top, Always}}, ThePair, 0},
      {"outside of what is edited", {{Outer, InForce}, {Top, InForce}}, ANeighbour, 1},
      {"no states without an edit target", {{Top, Always}, {Outer, InForce}}, Nothing, 1},
  };
  for (const Case& c : cases) {
    Machine m;
    Assembly outer = m.workspace.NewAssembly(u"outer.assembly");
    const std::uint32_t placed = outer.Place(u"top.assembly"), neighbour = outer.Place(u"pair.assembly");
    const InstanceIds occurrence{placed, m.left, m.second};
    Assembly assemblies[] = {outer, m.top};
    // Each assembly gets a state of its own, so an override made for the state of one does not
    // match the other.
    for (Assembly& assembly : assemblies) assembly.SetPositionalState(UTxGUID::New());

    double x = 0;
    for (const auto& [who, state] : c.given) {
      AMxAssmNode& node = assemblies[who].Node();
      RDxPassiveOccPath ids;
      // The same cube is reached by a longer path from the outer assembly: {placed, left} there,
      // {left} in the top one. The id of the cube itself goes into the position override.
      if (who == Outer) ids.PushBack(placed);
      ids.PushBack(m.left);
      const UTxGUID guid = state == Always    ? UTxGUID()
                           : state == InForce ? assemblies[who].Model().GetPositionalState()
                                              : UTxGUID::New();
      PushAttr<Position>(node, &node, RSe::New<AmRxOccurrenceOverride>(&node, ids),
                         RSe::New<AmRxPositionOverride>(&node, m.second, At(++x), guid, 0u));
    }
    const InstanceIds edited[] = {{}, {}, {placed}, {placed, m.left}, {neighbour}};
    if (c.edited != Nothing) outer.Activate(edited[c.edited]);

    // A matrix depends on the way down to the node, so the whole path is pushed, beginning with
    // the outer root, and the last node is asked with that context.
    const auto xOf = [&](const InstanceIds& ids) {
      TGxSceneContext context;
      context.Push(&outer.Node());
      for (const RSeRef<TGxSceneNode>& node : outer.PathOf(ids)) context.Push(node);
      return context.Path().Top()->Matrix(&context).translation().x;
    };
    EXPECT_EQ(xOf(occurrence), c.x) << c.what;
    // The right pair shares its nodes with the left one, so an override that ignored the path
    // would show up here.
    EXPECT_EQ(xOf({placed, m.right, m.second}), 0) << c.what;
    // Without a context the node still gives its own place; overrides do not write to it.
    EXPECT_EQ(m.pair.NodeOf(m.second)->Matrix(nullptr), At(0, 2));
  }
}

TEST_F(OverridesTest, OfNestedAssembliesTheOutermostReplacesABody) {
  const MIxBODY tall = mix::make_box(workspace.Open(u"pair.assembly")->Partition(), {1, 1, 3});
  // Made in the pair itself, this replacement applies to both of its uses in the top assembly. The
  // one from Drill is made in the top assembly for the left use alone.
  PMxBodyNode& ofPair = *pair.ReplaceBody({first}, body.GetNodeId(), tall);
  PMxBodyNode& ofTop = Drill({left, first});
  const auto shownIn = [&](const Assembly& assembly, const InstanceIds& occurrence) {
    TGxSceneContext context;
    context.Push(&assembly.Node());
    for (const RSeRef<TGxSceneNode>& node : assembly.PathOf(occurrence)) context.Push(node);
    // PathOf ends at the component, so the part's root and the body are pushed by hand to complete
    // the path.
    context.Push(&cube.Node());
    context.Push(&body);
    return body.GetOverrideBodyNode(&context);
  };
  EXPECT_EQ(shownIn(top, {left, first}), &ofTop);
  EXPECT_EQ(shownIn(top, {right, first}), &ofPair);
  EXPECT_EQ(shownIn(pair, {first}), &ofPair);

  // With the left pair as edit target the replacement from the top assembly no longer counts, and
  // the pair's own shows through.
  top.Activate({left});
  EXPECT_EQ(shownIn(top, {left, first}), &ofPair) << "as by itself, while it is edited in place";
}

TEST_F(OverridesTest, APositionThatLeadsNowhereMovesNothing) {
  UFRxOccurrence known;
  const SmartPtr<Position> ofModel = PositionIn({left}, first), bereft = PositionIn({right}, first);
  ofModel->SetUFRxOccurrence(&known);
  EXPECT_EQ(bereft->GetOccurrencePath()->Top(), pair.NodeOf(first));
  // The attribute stays alive without its position override; it then reports itself as not valid.
  delete bereft->GetPositionOverride().GetTarget();
  EXPECT_FALSE(bereft->IsValid());
  EXPECT_EQ(ofModel->GetOccurrencePath(), nullptr);
  // Three kinds of dead end are told apart. An unknown sub-assembly gives no path at all, a part
  // in place of an assembly gives an empty one, and an unknown last id gives a path that stops at
  // the pair.
  EXPECT_EQ(PositionIn({99}, first)->GetOccurrencePath(), nullptr);
  EXPECT_TRUE(PositionIn({single}, first)->GetOccurrencePath()->Empty()) << "a part has no instances";
  EXPECT_EQ(PositionIn({left}, 99)->GetOccurrencePath()->Top(), &pair.Node());

  PushAttr<KWxOpacityAttr>(root);
  // All of them now hang on the top assembly at once, and the cubes must still be drawn as placed.
  for (const SmartPtr<Position>& position : {ofModel, bereft, PositionIn({single}, first), PositionIn({left}, 99)})
    root.GetAttributeStack()->Push(position);
  RecordedView view(document);
  EXPECT_EQ(CubesIn(view), c_asPlaced);
}

TEST_F(OverridesTest, AReplacementThatLeadsNowhereReplacesNothing) {
  PMxBodyNode& drilled = Drill({single});
  // Each call leaves its attribute on root, so the drawing further down also proves that none of
  // these replacements takes effect. A null record gets no original id.
  const auto replacing = [&](AmRxOccurrenceOverride* record, std::uint32_t originalId, PMxBodyNode* node) {
    if (record) record->SetOriginalNodeId(drilled.GetNodeId(), originalId);
    return PushAttr<Replacement>(root, node, record, &root, false);
  };
  EXPECT_TRUE(replacing(nullptr, 0, &drilled)->GetOccurrencePath()->Empty());
  EXPECT_TRUE(replacing(Record({left, first}), 999, &drilled)->GetOccurrencePath()->Empty());
  EXPECT_EQ(replacing(Record({left}), body.GetNodeId(), &drilled)->GetOccurrencePath(), nullptr) << "not a part";
  EXPECT_EQ(replacing(Record({99}), body.GetNodeId(), &drilled)->GetOccurrencePath(), nullptr);
  EXPECT_EQ(replacing(Record({left, first}), body.GetNodeId(), nullptr)->GetOccurrencePath(), nullptr);

  UFRxOccurrence occurrence;
  // While the occurrence is unresolved, late has its node and its original id but replaces
  // nothing: the only drilled cube is the one at "0 0" from Drill.
  occurrence.TargetStatus(EUFRxTargetStatus::Unresolved);
  const SmartPtr<Replacement> late = replacing(Record({right, first}), body.GetNodeId(), nullptr);
  late->SetUFRxOccurrence(&occurrence);
  late->SetOverrideNode(&occurrence, &drilled);
  EXPECT_EQ(late->GetOriginalBodyNodeId(), body.GetNodeId());
  RecordedView view(document);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"0 0"}, {"0 0 drilled"}));

  occurrence.TargetStatus(EUFRxTargetStatus::Loadable);
  // The status was changed on the occurrence alone, so the scene is told that its appearance is
  // out of date before it is drawn again.
  root.Invalidate(true, TGxSceneNode::Appearance);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"0 0", "20 0"}, {"0 0 drilled", "20 0 drilled"}));
}

TEST_F(OverridesTest, APathIsFoundAgainWhenANodeOnItWasReplaced) {
  Drill({left, first});
  RecordedView view(document);
  // Drawn once for its effect, so that the replacement has been used with the old body node before
  // that node goes.
  CubesIn(view);
  // Fetched before Destroy, because the new node is to show the same model.
  const RSeRef<RDxBody> model = body.GetBody();
  body.Destroy(false);
  cube.Node().AddChild(RSe::New<PMxBodyNode>(&cube.Node(), &cube.Node(), model, true, PMxBodyNode::None));
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 0"}, {"10 0 drilled"}));
}

TEST_F(OverridesTest, AComponentThatComesBackStandsWhereItWasPlacedFromAbove) {
  // The reference is kept so that the very same node can be put back later.
  const RSeRef<TGxSceneNode> deleted = pair.NodeOf(second);
  pair.Node().RemoveChild(deleted);
  // Attached while its target is missing. Both uses of the pair lack the cube at first; once it
  // returns, the left one stands at 10 + 7 = 17. Its y is 0, not 2, because the override takes the
  // place of the cube's matrix and is not added to it.
  root.AttachAttribute(PositionIn({left}, second));
  RecordedView view(document);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 2", "20 2"}));
  pair.Node().AddChild(deleted);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({"10 2"}, {"17 0"}));
}

TEST_F(OverridesTest, WhatIsTransientIsNeitherStoredNorCloned) {
  PMxBodyNode& drilled = Drill({single});
  const SmartPtr<Replacement> replacing = PushAttr<Replacement>(root, &drilled, Record({left, first}), &root, true);
  const SmartPtr<Position> drag = PushAttr<Position>(root, top.PathOf({left}), At(3));
  // A drag is built from a path and a matrix, without a stored record, and so has no positional
  // state.
  EXPECT_TRUE(replacing->IsTransient() && drag->IsValid() && drag->GetPRId().IsNull());

  const std::vector<RSeVMeta*> clones = RSeCloneCommander().Copy({replacing.get(), drag.get()}, document.Graphics());
  const SmartPtr<Replacement> replacingToo = static_cast<Replacement*>(clones[0]);
  const SmartPtr<Position> dragToo = static_cast<Position*>(clones[1]);
  // The copy of the replacement keeps its node but loses the transient mark; the copy of the drag
  // loses its matrix and falls back to At(0).
  EXPECT_FALSE(replacingToo->IsTransient());
  EXPECT_EQ(replacingToo->GetOverrideNode(true), &drilled);
  EXPECT_EQ(dragToo->GetOverrideMatrix(), At(0));

  Document loaded(document.Save(), IFxDocument::Assembly);
  // Root held two replacements, the lasting one from Drill and the transient one. The one found
  // after loading is not transient.
  EXPECT_FALSE(FindAttr<Replacement>(*loaded.SceneRoot().GetTarget())->IsTransient());
  EXPECT_FALSE(FindAttr<Position>(*loaded.SceneRoot().GetTarget()));
}

TEST_F(OverridesTest, OldReplacementsArriveWhole) {
  Drill({right, second});
  RSeMetaType *type = RSeMeta<Replacement>::Get(), *oldestParent = RSeMeta<TGxOccSpecAttribute>::Get();
  for (std::uint16_t version = 0; version <= 1; ++version) {
    // Writes the older layouts by hand. Version 0 saves the part of TGxOccSpecAttribute, then the
    // node, the record and the assembly node; version 1 saves the direct parent and then the node
    // alone.
    const auto write = [&](const void* object, RSeStream& stream) {
      const auto& replacing = *static_cast<const Replacement*>(object);
      (version == 0 ? oldestParent : type->Parent())->_Save(const_cast<void*>(object), stream);
      Write(stream, replacing.GetOverrideNode(false));
      if (version == 0) Write(stream, replacing.GetOccurrenceOverride(), replacing.GetAssemblyNode());
    };
    document.Database().StoreAs(type, version, write, version == 0 ? oldestParent : nullptr);
    ASSERT_TRUE(workspace.SaveAll());
    // A second workspace on the same folder reads the files afresh, so the result comes from what
    // was stored.
    Workspace later(folder.path);
    ASSERT_TRUE(later.Open(u"top.assembly")) << version;
    RecordedView view(*later.Find(u"top.assembly"));
    EXPECT_EQ(CubesIn(view), AsPlacedBut({"20 2"}, {"20 2 drilled"})) << version;
  }
}

TEST_F(OverridesTest, TheyDescribeThemselves) {
  // The matrix At(7) row by row; the shift in x is the last number of the first row.
  const std::string rows =
      "|1.000000, 0.000000, 0.000000, 7.000000|..|0.000000, 1.000000, 0.000000, 0.000000|..|"
      "0.000000, 0.000000, 1.000000, 0.000000|..|0.000000, 0.000000, 0.000000, 1.000000|";
  Position drag(top.PathOf({left}), At(7));
  EXPECT_EQ(DumpOf(drag), "Transient Override Matrix()" + rows);

  const std::string dump = DumpOf(*PositionIn({4, 5}, 6, UTxGUID(0xab, 0, 0, {}), 1 | 4));
  EXPECT_TRUE(dump.starts_with("Overrride Data|"));
  // The comparison starts at the state, so what stands between the heading and "|PRId" is left
  // open. The path lists the ids of the record, with the node id in brackets at its end.
  EXPECT_EQ(dump.substr(dump.find("|PRId")),
            "|PRId|(000000ab, 00000000, 00000000, 00000000)|Type|PV Drag (not deletable)|Path, [Node Id]|4, 5, [6]|"
            "Override Matrix()" +
                rows);
  EXPECT_NE(DumpOf(*PositionIn({4}, 6)).find("|Type|IA|"), std::string::npos);
  EXPECT_EQ(DumpedAttribute(*PositionIn({4}, 6), u"PRName"), "(none)");

  // The override belongs to a named state, whose name must still be found after saving and
  // loading, at the end of this test.
  top.SetPosition({left, first}, At(1), top.Model().AddPositionalState(u"Apart"));
  Drill({single}).SetSurrogateNode(&body);
  EXPECT_NE(DumpOf(*FindAttr<Replacement>(root)).find("|Surrogate Flag|Yes|Node Override Surrogate|"),
            std::string::npos);
  ASSERT_TRUE(workspace.SaveAll());
  Workspace later(folder.path);
  EXPECT_EQ(DumpedAttribute(*FindAttr<Position>(later.OpenAssembly(u"top.assembly")->Node()), u"PRName"), "Apart");
}

}  // namespace
