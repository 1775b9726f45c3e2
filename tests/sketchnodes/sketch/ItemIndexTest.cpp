// The index of a spatial node, against the plain walk through its list.
#include "app/view/Picking.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "tests/sketchnodes/sketch/SketchFixture.h"

#include <random>

namespace {

// Counts in two static totals how often lines are asked about a pick and for their box. The totals
// are shared by the lines and outlive a test, so zero them just before the part to be measured.
class CountedLine : public TGxDisplayListLine {
 public:
  using TGxDisplayListLine::TGxDisplayListLine;
  static inline int s_asked = 0, s_bounded = 0;

  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override {
    return ++s_asked, TGxDisplayListLine::OnQualify(context, hit);
  }
  BBox ComputeBox(TGxDLContext* context) override { return ++s_bounded, TGxDisplayListLine::ComputeBox(context); }
};

struct Node : TGxSpatialDLNode {
  using TGxSpatialDLNode::m_useSpatialIndex;
};

struct Selector : TGxDisplayListSelector {
  void OnMet(TGxDisplayListItem& leaf, const OlGePoint3d&) override { met.push_back(&leaf); }
  std::vector<const TGxDisplayListItem*> met;
};

class ItemIndexTest : public testing::Test {
 protected:
  // Lines at the top, in a moved list, in a list of screen size, hidden, behind a switch, and of another list.
  ItemIndexTest() {
    // The cast gives the braced list a single element type; with the switch's own pointer type
    // among the others none could be deduced.
    for (TGxDisplayList* nested : {moved, onScreen, hidden, static_cast<TGxDisplayList*>(choice), borrowing})
      list.Add(nested);
    moved->SetTransform(OlGeMatrix3d::rotation(0.3, OlGeVector3d::kZAxis, {5, 5, 0}));
    onScreen->PushAttribute(new TGxNonScalablePrimAttr(20, {5, 5, 0}, 3, 0));
    hidden->PushAttribute(new TGxVisibilityPrimAttr(false, 0));
    choice->PushAttribute(new TGxSwitchCasePrimAttr(1, 0));
    owner.SetTransform(OlGeMatrix3d::translation({3, 0, 0}));
    // Odd lines go straight into the node's list and even ones into the moved list, 100 each; the
    // tests rely on this when they choose lines by number.
    for (int i = 0; i < 200; ++i) lines.push_back(AddLine(i % 2 ? list : *moved));
    for (int i = 0; i < 4; ++i)
      AddLine(*onScreen), AddLine(*hidden), AddLine(*choice), borrowing->AddRemoteItem(AddLine(owner));
    node.SetSelector(&selector);
  }

  OlGePoint3d Somewhere() { return {place(random), place(random), 0}; }
  CountedLine* AddLine(TGxDisplayList& to) {
    const OlGePoint3d start = Somewhere();
    // The second point only gives an offset between -1 and 1 on each axis: (10, 0) becomes (1,
    // -1). Lines stay short in a field of 10 by 10, so that one pick is near few of them.
    auto* line = new CountedLine(start, start + (Somewhere() - OlGePoint3d(5, 5, 0)) / 5);
    to.Add(line);
    return line;
  }

  std::vector<const TGxDisplayListItem*> Pick(const Place& at, bool indexed) {
    node.m_useSpatialIndex = indexed;
    TGxSelectionContextBase pick(&plan.view.Context());
    AimAt(pick, at, 6);
    node.Select(&pick);
    // Puts the hits of the context behind what the selector was told, so that one comparison
    // covers both and their order.
    for (const auto& hit : pick.Hits()) selector.met.push_back(hit.selection->GetItem().GetTarget());
    return std::exchange(selector.met, {});
  }

  void ExpectTheSameEverywhere() {
    std::size_t hits = 0;
    for (double x = 0.2; x < 0.8; x += 0.035)
      for (double y = 0.2; y < 0.9; y += 0.035) {
        const auto plain = Pick({x, y}, false);
        hits += plain.size();
        ASSERT_EQ(Pick({x, y}, true), plain) << x << ' ' << y;
      }
    // Two empty answers are equal too, so the walk must have met enough for the comparison to mean
    // something.
    EXPECT_GT(hits, 100u);
  }

  std::mt19937 random{1};
  std::uniform_real_distribution<double> place{0, 10};
  TGxDisplayList owner;
  Node node;
  TGxDisplayList& list = *node.GetDisplayList().GetTarget();
  TGxDisplayList *moved = new TGxDisplayList, *onScreen = new TGxDisplayList, *hidden = new TGxDisplayList;
  TGxDisplayList* borrowing = new TGxDisplayList;
  TGxDisplayListSwitch* choice = new TGxDisplayListSwitch;
  std::vector<CountedLine*> lines;
  Selector selector;
  PlanView plan{&node, {{0, 0, -1}, {10, 10, 1}}};
};

TEST_F(ItemIndexTest, MeetsWhatTheWalkMeetsThroughChanges) {
  plan.Picture();
  ExpectTheSameEverywhere();

  for (int i = 0; i < 6; ++i) lines[i]->SetEnd(Somewhere());
  node.Invalidate(false, TGxSceneNode::Geometry);
  ExpectTheSameEverywhere();

  // From here on lines holds 50 dangling pointers; only those from 50 on may still be used.
  for (int i = 0; i < 50; ++i) delete lines[i];  // without a word, as the next
  for (int i = 0; i < 20; ++i) AddLine(list);
  ExpectTheSameEverywhere();
}

TEST_F(ItemIndexTest, IsBuiltForPicksOnlyAndSparesMostItems) {
  plan.Picture();
  node.Invalidate(false, TGxSceneNode::Appearance);
  CountedLine::s_bounded = 0;
  TGxRenderContext render(&plan.view.Context());
  node.Render(&render);
  EXPECT_EQ(CountedLine::s_bounded, 0);

  // The first pick may build the index. The counts then start anew, so that the second shows the
  // cost of an index already built: no box, and fewer than 20 of the 216 lines asked.
  Pick({0.5, 0.5}, true);
  CountedLine::s_bounded = CountedLine::s_asked = 0;
  Pick({0.45, 0.5}, true);
  EXPECT_EQ(CountedLine::s_bounded, 0);
  EXPECT_LT(CountedLine::s_asked, 20);
}

TEST_F(ItemIndexTest, ItemsAreFoundByIdDownToTheDepthAsked) {
  auto* inner = new TGxDisplayList;
  moved->Add(inner);
  const RSeRef<TGxDisplayListItem> deep = AddLine(*inner);
  deep->SetId(9);
  // inner hangs in moved, which hangs in list, so its line is reached at depth 2 and not at 1.
  EXPECT_FALSE(list.FindItem(9).HasTarget() || list.FindItem(9, 1).HasTarget());
  EXPECT_EQ(list.FindItem(9, 2), deep);
  lines[1]->SetId(9);
  // Both now have id 9. The line at the top is found, although moved was added before it.
  EXPECT_EQ(list.FindItem(9, TGxDisplayList::c_anyDepth).GetTarget(), lines[1]);
  for (int i = 0; i < 2; ++i) list.Remove(9u, true, TGxDisplayList::c_anyDepth);
  EXPECT_TRUE(deep.IsTargetDeleted() && inner->Size() == 0);
}

}  // namespace
