/*
 * Checks nodes for dimensions, notes, symbols and tables: their setup hooks, typed references,
 * boxes, drawing passes, picking and list replacement. Most tests put a bare node on the sheet,
 * fill its display list with lines at known heights and read these back from the recording target.
 * Behaviour is varied by local hook objects derived from a node class's Extra, which take effect
 * from their construction to the end of their scope.
 */
#include "annotations/emblems/DimensionNodes.h"
#include "annotations/emblems/NoteNodes.h"
#include "annotations/emblems/SymbolNodes.h"
#include "annotations/emblems/TableNodes.h"
#include "annotations/sheet/WithheldItems.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/view/TGxXMLContext.h"
#include "tests/annotations/SheetFixture.h"

namespace {

using EmblemTest = SheetTest;

// Shared by the hooks below and emptied at the start of each history.
std::string s_log;

// Notes a letter each time its class is set up.
template <class Node>
struct Noting : Node::Extra {
  explicit Noting(char letter) : letter(letter) {}
  void SetSelector(Node*) override { s_log += letter; }
  char letter;
};

TEST_F(EmblemTest, ClassesAreSetUpWhenMadeClonedAndLoadedEachInItsWay) {
  struct : DUxEmblemNode::Extra {
    void OnInitialize(DUxEmblemNode*, RSeRef<RSeIDed>) override { s_log += 'i'; }
  } filling;
  // Hooks of related classes get different letters, so the log shows which were reached and in
  // what order. T and H serve both for symbols and for tables, which are never logged together.
  const Noting<DLxLinDimNode> linear('L');
  const Noting<DLxBaseLineNode> baseline('B');
  const Noting<DLxOrdDimNode> set('S');
  const Noting<DLxOrdinateNode> ordinate('O');
  const Noting<DLxLeaderTextSymbolNode> leader('T');
  const Noting<DLxHoleTagSymbolNode> holeTag('H');
  const Noting<DLxTableNode> table('T');
  const Noting<DLxHoleTableNode> holeTable('H');

  // Yields three groups parted by spaces: what is logged when a node is made, cloned, and loaded
  // from a saved drawing.
  const auto history = [&]<class Node>() {
    s_log.clear();
    Node& node = Bare<Node>();
    s_log += ' ';
    CloneOf(node).Destroy(false);
    s_log += ' ';
    Drawing{drawing.Save()};
    // Leaves the sheet without this node, so the load in the next history does not log it again.
    node.Destroy(false);
    return s_log;
  };
  // After i for initialising, L stands once when made or loaded but twice when cloned. A baseline
  // dimension is never set up twice, an ordinate one also when loaded.
  EXPECT_EQ(history.operator()<DLxLinDimNode>(), "iL iLL iL");
  EXPECT_EQ(history.operator()<DLxBaseLineNode>(), "iB iB iB");
  EXPECT_EQ(history.operator()<DLxOrdDimNode>(), "iS iSS iSS");
  EXPECT_EQ(history.operator()<DLxOrdinateNode>(), "iO iOO iOO");
  // The hook of the leader text comes before that of the hole tag, and cloning runs the pair
  // twice.
  EXPECT_EQ(history.operator()<DLxHoleTagSymbolNode>(), "iTH iTHTH iTH");
  EXPECT_EQ(history.operator()<DLxHoleTableNode>(), "iTH iTHTH iTH");
}

TEST_F(EmblemTest, TypedReferencesSurviveCloningAndSaving) {
  const auto check = [&]<class Node>() {
    Node& node = Bare<Node>();
    Node& clone = CloneOf(node);
    EXPECT_EQ(clone.Model(), node.Model());
    drawing.SheetNode().AddChild(&clone);
    const Drawing loaded(drawing.Save());
    // The clone was added last, so it is the last node even though earlier classes have left
    // theirs on the sheet.
    const Node& back = dynamic_cast<Node&>(*loaded.Nodes().back());
    EXPECT_TRUE(back.Model().HasTarget() && back.Model() == back.GetEmblem()) << ToUtf8(node.GetMeta()->Name());
  };
  // The tuple of null pointers only carries the types; check runs once for each.
  [&]<class... Node>(std::tuple<Node*...>) {
    (check.template operator()<Node>(), ...);
  }(std::tuple<DLxBalloonSymNode*, DLxBendNoteNode*, DLxBendTagNode*, DLxCallOutNode*, DLxChamferNoteNode*,
               DLxDatumIdNode*, DLxDatumTargetNode*, DLxDetailViewBoundaryNode*, DLxGDTNode*, DLxLeaderTextSymbolNode*,
               DLxHoleTagSymbolNode*, DLxPunchNoteNode*, DLxRevisionTagNode*, DLxSurfTXTNode*, DLxWeldNode*>());
}

TEST_F(EmblemTest, BoxesAreFlatExceptThoseOfSpatialDimensionsAndNeverEmpty) {
  // The number is the z expected at the top of the box once the list has a line reaching z = 5:
  // flat nodes give 0, spatial ones 5.
  const std::pair<TGxDisplayListNode*, double> cases[] = {
      {&Bare<DLxLinDimNode>(), 0},   {New<DUxTableNode>(), 0},      {&Bare<DLx3DLinDimNode>(), 5},
      {&Bare<DLx3DAngDimNode>(), 5}, {&Bare<DLx3DRadDimNode>(), 5}, {&Bare<DLx3DDiamDimNode>(), 5}};
  for (const auto& [node, depth] : cases) {
    EXPECT_EQ(std::pair(BoxOf(*node).min, BoxOf(*node).max), std::pair(P(0, 0), P(0, 0)));
    node->GetDisplayList()->Add(New<TGxDisplayListLine>(P(1, 1, 3), P(2, 2, 5)));
    EXPECT_EQ(BoxOf(*node).max, P(2, 2, depth));
  }
  // Its list has a line by now, yet without a context the box is empty.
  EXPECT_TRUE(cases[0].first->BoundingBox(nullptr).IsEmpty());
}

TEST_F(EmblemTest, AnEmblemDrawsInFrontInItsPassWhileItIsVisible) {
  auto& node = Bare<DLxGDTNode>();
  AddLine(node.GetDisplayList(), 1);
  EXPECT_EQ(Render(node).at(0).state->farthest, 0.05f);
  OnlyPass(~std::uint32_t{PrintEmblems});
  EXPECT_TRUE(Render(node).empty());
  // The node draws nothing outside its pass, but the logical context is still closed.
  EXPECT_EQ(target.Find("UnApplyLogicalContext").size(), 1u);

  OnlyPass(PrintEmblems);
  EXPECT_TRUE(IsPicked(node, P(0.5, 1)));
  node.SetVisibility(false);
  Render(node);
  EXPECT_TRUE(target.calls.empty());
  EXPECT_FALSE(IsPicked(node, P(0.5, 1)));
  // Being hidden stops drawing and picking, not the box.
  EXPECT_EQ(BoxOf(node).max, P(1, 1));

  TGxXMLContext xml;
  node.AddToXML(&xml);
  EXPECT_EQ(*xml.Root().children.at(0)->Attribute(u"type"), u"DUxEmblemNode");
}

TEST_F(EmblemTest, ReplacingAListDestroysTheFormerUnlessItIsTheSame) {
  auto& node = Bare<DLxWeldNode>();
  const RSeRef<TGxDisplayList> first = node.GetDisplayList(), second = New<TGxDisplayList>();
  node.ReplaceDisplayList(first);
  EXPECT_TRUE(first.HasTarget());
  node.ReplaceDisplayList(second);
  EXPECT_TRUE(first.IsTargetDeleted());
  EXPECT_EQ(node.GetDisplayList(), second);
}

TEST_F(EmblemTest, NotesOnSheetMetalThatWantASelectorArePickedThroughItOrNotAtAll) {
  struct Choosy : TGxDisplayListSelector {
    bool Accept(std::int32_t, const TGxScenePath&) override { return accepts; }
    bool accepts = true;
  };
  const auto tryOn = [&]<class Node>() {
    Node& note = Bare<Node>();
    AddLine(note.GetDisplayList(), 1);
    EXPECT_TRUE(IsPicked(note, P(0.5, 1)));
    // From here on the class asks for a selector. The note has none yet, so it cannot be picked
    // until one is set and accepts.
    struct : Node::Extra {
      bool UseSelector() override { return true; }
    } hook;
    EXPECT_FALSE(IsPicked(note, P(0.5, 1)));
    Choosy selector;
    note.SetSelector(&selector);
    EXPECT_TRUE(IsPicked(note, P(0.5, 1)));
    selector.accepts = false;
    EXPECT_FALSE(IsPicked(note, P(0.5, 1)));
    selector.accepts = true;
    note.SetVisibility(false);
    EXPECT_FALSE(IsPicked(note, P(0.5, 1)));
  };
  tryOn.operator()<DLxBendNoteNode>();
  tryOn.operator()<DLxPunchNoteNode>();
}

TEST_F(EmblemTest, ACalloutPrintsWithoutTheConstructionItemsOfItsNestedLists) {
  auto& callout = Bare<DLxCallOutNode>();
  TGxDisplayList* nested = AddList(callout.GetDisplayList());
  AddLine(nested, 1, SheetItemId::Construction), AddLine(nested, 2, SheetItemId::Construction), AddLine(nested, 3);
  AddLine(callout.GetDisplayList(), 4, SheetItemId::Construction);
  EXPECT_EQ(HeightsOf(Render(callout)), (std::vector<double>{1, 2, 3, 4}));
  display.GetState()->value = 1;
  EXPECT_EQ(HeightsOf(Render(callout)), (std::vector<double>{3, 4}));
  display.GetState()->value = 0;
  EXPECT_EQ(HeightsOf(Render(callout)), (std::vector<double>{3, 1, 2, 4}));
}

TEST_F(EmblemTest, AFreeTableIsLeftOutOnlyWhereATargetThatCanShadeDrawsNoFaces) {
  auto& table = *New<DUxTableNode>();
  AddLine(table.GetDisplayList(), 1);
  // No pass is on, and the table is still drawn in three of the four cases below.
  OnlyPass(0);
  for (const bool canShade : {false, true})
    for (const bool drawsFaces : {false, true}) {
      target.answers.drawShadedOK = canShade;
      graphics.SetRenderStyle(TGxRenderStyle::Faces, drawsFaces);
      EXPECT_EQ(Render(table).empty(), canShade && !drawsFaces);
    }
  // Relies on the last turn of the loop, where shading and faces are both on and the table is
  // drawn.
  EXPECT_EQ(Render(table).at(0).state->farthest, 0.1f);
}

}  // namespace
