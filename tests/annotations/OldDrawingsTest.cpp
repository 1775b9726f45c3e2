/*
 * Loads drawings whose nodes were saved in the layout of another class version and checks what
 * they turn into. A test fills the fixture's drawing; ReloadAs gives the database a writer for one
 * class and version, saves, and keeps the result in loaded; Loaded then collects nodes of a class
 * from the sheet of that result. The drawing in memory stays the source, so one test can reload it
 * several times with different versions and values. Tuples returned by the value functions stand
 * in stream order, and their element types decide how much is written.
 */
#include "annotations/emblems/SymbolNodes.h"
#include "annotations/sheet/DLxSectionViewCutterNode.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "annotations/sheet/StructureNodes.h"
#include "framework/core/Children.h"
#include "host/runtime/RSeMigration.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "tests/annotations/SheetFixture.h"
#include "tests/support/OldVersion.h"

#include <memory>

namespace {

class OldDrawingTest : public SheetTest {
 protected:
  // ReloadAs replaces this drawing, so nodes have to be fetched through Loaded again after a
  // reload.
  std::unique_ptr<Drawing> loaded;

  // Saves with the own part of T as these values, and loads that.
  template <class T, class Values>
  void ReloadAs(std::uint16_t version, Values values) {
    RSeMetaType* type = RSeMeta<T>::Get();
    // The writer runs during Save, after this statement, so type and values are captured by copy.
    // The parent's part is saved in its present layout and only T's own part is replaced.
    drawing.Database().StoreAs(type, version, [type, values](const void* object, RSeStream& stream) {
      type->Parent()->_Save(const_cast<void*>(object), stream);
      // The fold over the comma writes from left to right, which makes tuple order stream order.
      // An empty tuple writes nothing after the parent's part.
      std::apply([&](const auto&... value) { (stream.Write(value), ...); }, values(*static_cast<const T*>(object)));
    });
    loaded = std::make_unique<Drawing>(drawing.Save());
  }

  template <class Node>
  std::vector<Node*> Loaded() const {
    std::vector<Node*> nodes;
    // Keeps the order of the children, so at(0) in the tests is the first node of that class on
    // the sheet.
    for (Node* node : ChildrenOf<Node>(loaded->SheetNode())) nodes.push_back(node);
    return nodes;
  }
};

TEST_F(OldDrawingTest, StructureNodesWithNeitherModelObjectNorListAreDeleted) {
  for (const bool hasModel : {true, false})
    for (const bool hasList : {true, false}) {
      // Four nodes cover the combinations of model object and list. The first has both, so it must
      // survive and can be examined at index 0.
      auto& node = Bare<DLxSketchNode>();
      if (!hasModel) delete node.Logical().GetTarget();
      if (!hasList) delete node.GetDisplayList().GetTarget();
    }
  loaded = std::make_unique<Drawing>(drawing.Save());
  // A save in the present version keeps all four; only the old version below removes the one with
  // neither, leaving 4 - 1 = 3.
  EXPECT_EQ(Loaded<DLxSketchNode>().size(), 4u);
  // The own part of the base class in version 0 is the model reference, a matrix and a flag. The
  // scale of 3 comes back from Matrix and the false as an invisible node.
  ReloadAs<DLxAnnotationInstanceNode>(
      0, [](auto& node) { return std::tuple(node.Logical(), OlGeMatrix3d::scaling(3), false); });
  ASSERT_EQ(loaded->SheetNode().GetChildren().size(), 3u);
  EXPECT_EQ(Loaded<DLxSketchNode>()[0]->Matrix(nullptr).scale(), 3);
  EXPECT_FALSE(Loaded<DLxSketchNode>()[0]->IsVisible());
}

TEST_F(OldDrawingTest, EmblemsWithoutModelObjectAreDestroyedByTheApplicationOnly) {
  Bare<DLxWeldNode>();
  // The second weld has an empty emblem reference, so it is the one whose survival differs between
  // the two loads.
  Bare<DLxWeldNode>().SetEmblem({});
  const auto load = [&] {
    ReloadAs<DUxEmblemNode>(0, [](auto& node) { return std::tuple(node.GetEmblem(), true); });
    return Loaded<DLxWeldNode>().size();
  };
  EXPECT_EQ(load(), 1u);
  // It counts by existing: while this default hook object lives, the weld without an emblem
  // survives loading, giving 2 nodes instead of 1. It must therefore come after the first check.
  const DUxEmblemNode::Extra defaults;
  EXPECT_EQ(load(), 2u);
}

TEST_F(OldDrawingTest, ADraftViewsListIsCompacted) {
  const RSeRef<TGxDisplayList> list = Bare<DLxDraftViewNode>().GetDisplayList();
  AddLine(list, 1), AddLine(list, 2);
  // The removed line leaves its slot in the count: the list still has size 2 after a load in
  // version 1, and size 1 once version 0 has compacted it.
  list->RemoveAt(0, true);
  for (const std::uint16_t version : {1, 0}) {
    ReloadAs<DLxDraftViewNode>(version, [](auto& node) { return std::tuple(node.Logical()); });
    EXPECT_EQ(Loaded<DLxDraftViewNode>().at(0)->GetDisplayList()->Size(), version == 0 ? 1 : 2);
  }
}

TEST_F(OldDrawingTest, ASheetKeepsItsSizeAndEachOfItsDraftViewsOnce) {
  // Bare has already put the view on the sheet, so this adds it a second time. With the sketch
  // that follows, the sheet starts with three children: view, view, sketch.
  drawing.SheetNode().AddChild(&Bare<DLxDraftViewNode>());
  Bare<DLxSketchNode>();
  const auto stored = [&] {
    const DLxSheetInstanceNode::Extra defaults;
    DLxSheetInstanceNode& node = loaded->SheetNode();
    return std::vector{node.GetSheetZMax(), node.GetSheetZMin(), node.GetSheetWidth(), node.GetSheetHeight()};
  };
  const auto isMended = [&] {
    const auto& children = loaded->SheetNode().GetChildren();
    // Mended means two children with a draft view at index 1, so the view that is kept comes last
    // rather than in its first place.
    return children.size() == 2 && RSe::Cast<DLxDraftViewNode>(children[1].GetTarget());
  };
  loaded = std::make_unique<Drawing>(drawing.Save());
  EXPECT_EQ(stored(), (std::vector<double>{100, 0, 42, 29.7}));
  EXPECT_FALSE(isMended());
  // Four different numbers show that z max, z min, width and height are read in this order.
  ReloadAs<DLxSheetInstanceNode>(1, [](auto& node) { return std::tuple(node.Logical(), 4.0, 3.0, 2.0, 1.0); });
  EXPECT_EQ(stored(), (std::vector<double>{4, 3, 2, 1}));
  EXPECT_TRUE(isMended());
  ReloadAs<DLxSheetInstanceNode>(0, [](auto& node) { return std::tuple(node.Logical()); });
  // Version 0 holds no size, so fixed values are used: 40 by 40, not the 42 by 29.7 of the drawing
  // that was saved.
  EXPECT_EQ(stored(), (std::vector<double>{100, 0, 40, 40}));
  EXPECT_TRUE(isMended());
}

TEST_F(OldDrawingTest, AFillsOriginAndScaleBecomeItsTransform) {
  drawing.Add<sheet::RegionFill>({{{0, 0}, {1, 0}, {0, 1}}});
  // The layout shared by versions 0 and 1: a flag, four colour parts, the origin, the region and
  // the box. Version 1 appends a scale.
  const auto values = [](const DLxSketchRegionFillNode& node) {
    return std::tuple(true, 0.25f, 0.5f, 0.75f, 1.0f, P(3, 4, 5), node.GetRegion(), BBox(P(1, 1), P(2, 2)));
  };
  const auto check = [&](const OlGePoint3d& placed) {
    DLxSketchRegionFillNode& fill = *Loaded<DLxSketchRegionFillNode>().at(0);
    EXPECT_EQ(fill.Matrix(nullptr) * P(1, 1), placed);
    EXPECT_NE(fill.GetSelector(), nullptr) << "it is initialised";
    RSeDumpAttrs dumped, expected;
    fill.Dump_Attributes(dumped);
    expected.AddAttr(u"%FN7Fill Color", {0.25, 0.5, 0.75, 1});
    expected.AddAttr(u"%FN4Edges uses fill color", true);
    expected.AddAttr(u"", u"");
    expected.AddAttr(u"BBox_Min", P(1, 1));
    expected.AddAttr(u"BBox_Max", P(2, 2));
    // Compares from the back, so a dump may begin with other attributes; its last five must be
    // these, in this order. The dump has to be at least that long.
    EXPECT_TRUE(std::equal(expected.Attrs().rbegin(), expected.Attrs().rend(), dumped.Attrs().rbegin()));
  };
  ReloadAs<DLxSketchRegionFillNode>(0, values);
  // Without a scale the origin only shifts: (1, 1) + (3, 4) = (4, 5). The origin's z of 5 does not
  // show in the result.
  check(P(4, 5));
  ReloadAs<DLxSketchRegionFillNode>(1, [&](auto& node) { return std::tuple_cat(values(node), std::tuple(2.0)); });
  // The scale applies before the shift: 2 * 1 + 3 = 5 and 2 * 1 + 4 = 6.
  check(P(5, 6));
  // Version 2 stores a whole matrix at the end in place of origin and scale, so (1, 1) lands on
  // (7, 7).
  ReloadAs<DLxSketchRegionFillNode>(2, [](auto& node) {
    return std::tuple(true, 0.25f, 0.5f, 0.75f, 1.0f, node.GetRegion(), BBox(P(1, 1), P(2, 2)),
                      OlGeMatrix3d::scaling(7));
  });
  check(P(7, 7));
}

TEST_F(OldDrawingTest, AHatchsOriginAndScaleBecomeItsPatternsTransform) {
  auto& hatch = NodeOf<DLxSketchRegionHatchNode>(drawing.Add<sheet::RegionHatch>({}));
  // The line ends at (1, 1), the corner that the transform moves in the checks below.
  AddLine(hatch.GetDisplayList(), 1);
  const DLxSketchRegionHatchNode::Extra defaults;  // whose box shows the transform
  ReloadAs<DLxSketchRegionHatchNode>(0, [](auto& node) { return std::tuple(P(3, 4, 5), node.Logical(), 2.0); });
  EXPECT_EQ(BoxOf(*Loaded<DLxSketchRegionHatchNode>().at(0)).max, P(5, 6));
  // Still version 0, but the data ends before the scale. It then counts as 1, so the corner is at
  // (4, 5) instead of (5, 6).
  ReloadAs<DLxSketchRegionHatchNode>(0, [](auto& node) { return std::tuple(P(3, 4, 5), node.Logical()); });
  EXPECT_EQ(BoxOf(*Loaded<DLxSketchRegionHatchNode>().at(0)).max, P(4, 5));
}

TEST_F(OldDrawingTest, CrossHatchesWaitForTheApplicationExceptInTheViewer) {
  Bare<DLxCrossHatchNode>();
  const struct {
    std::uint16_t version;
    bool isViewer;
    std::size_t queued;
  } cases[] = {{0, false, 1}, {1, false, 1}, {1, true, 0}, {2, false, 0}};
  for (const auto& [version, isViewer, queued] : cases) {
    // Made for each case before the load, so that queued holds what this one load asked for.
    RSeRecordingMigrator migrator(u"DLxFixCrossHatchNodesInWrongSegmentMigrator");
    machine.viewer = isViewer;
    ReloadAs<DLxCrossHatchNode>(version, [](auto& node) { return std::tuple(node.Logical()); });
    EXPECT_EQ(migrator.queued.size(), queued);
    // The node keeps its model object whether or not a migration was queued.
    EXPECT_TRUE(Loaded<DLxCrossHatchNode>().at(0)->Logical().HasTarget());
  }
}

TEST_F(OldDrawingTest, ACutterDropsItsFormerAttributesAndRefusesLaterVersions) {
  Bare<DLxSectionViewCutterNode>().SetSketchInstance(New<DLxSketchInstance>());
  const SmartPtr<TGxPrimitiveAttr> former = New<TGxDepthPriorityPrimAttr>(1, 0);
  // Version 1 has two attributes ahead of the sketch instance. They must be read to reach it, yet
  // the walk below may find no object of their type in the loaded segment.
  ReloadAs<DLxSectionViewCutterNode>(1,
                                     [&](auto& node) { return std::tuple(former, former, node.GetSketchInstance()); });
  EXPECT_TRUE(Loaded<DLxSectionViewCutterNode>().at(0)->GetSketchInstance().HasTarget());
  loaded->Segment()->StartWalk();
  while (const RSePlacement* placed = loaded->Segment()->NextPlacement()) EXPECT_NE(placed->type, former->GetMeta());

  // Version 0 has no own part, so the cutter loads without a sketch instance.
  ReloadAs<DLxSectionViewCutterNode>(0, [](auto&) { return std::tuple(); });
  EXPECT_FALSE(Loaded<DLxSectionViewCutterNode>().at(0)->GetSketchInstance().HasTarget());
  EXPECT_THROW(
      ReloadAs<DLxSectionViewCutterNode>(VersionAfter<DLxSectionViewCutterNode>(), [](auto&) { return std::tuple(); }),
      UTxException);
}

TEST_F(OldDrawingTest, OfALaterEmblemOnlyTheBaseIsRead) {
  Bare<DLxWeldNode>();
  // Unlike the cutter, a weld of a later version loads without an exception: the emblem kept by
  // its base class is there, while its own typed reference stays empty.
  ReloadAs<DLxWeldNode>(VersionAfter<DLxWeldNode>(), [](auto& node) { return std::tuple(node.Model()); });
  EXPECT_TRUE(Loaded<DLxWeldNode>().at(0)->GetEmblem().HasTarget());
  EXPECT_FALSE(Loaded<DLxWeldNode>().at(0)->Model().HasTarget());
}

}  // namespace
