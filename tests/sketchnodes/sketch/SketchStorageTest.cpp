// Layouts, older versions and clones.
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeMigration.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "sketchnodes/sketch/DimensionItems.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SCxImageNode.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "sketchnodes/sketch/SketchProxies.h"
#include "tests/sketchnodes/sketch/SketchFixture.h"
#include "tests/support/OldVersion.h"

namespace {

using Ref = RSeRef<RSeIDed>;
using Item = RSeRef<TGxDisplayListItem>;
constexpr std::uint32_t c_id = 77;

// Each value goes out with its own C++ type, so the suffix or cast of a literal decides what is
// written.
template <class... V>
void Put(RSeStream& stream, const V&... values) {
  (stream.Write(values), ...);
}

// Writes a map by hand: head, number of entries, then key and value in pairs. The two types stand
// there only when there are entries, so an empty map is just two numbers.
void PutMap(RSeStream& stream, std::initializer_list<std::pair<Ref, Ref>> entries) {
  Put(stream, 0x30000006u, static_cast<std::uint32_t>(entries.size()));
  if (entries.size()) Put(stream, RSeStream::c_genericType, RSeStream::c_genericType);
  for (const auto& [key, value] : entries) Put(stream, key, value);
}

// The tests put nodes in the document, let StoreAs write one class in the layout of a chosen
// version, and look at what comes back after saving and loading.
class SketchStorageTest : public SketchTest {
 protected:
  template <class T, class... A>
  T& New(A&&... arguments) {
    return *RSe::New<T>(document.Graphics(), std::forward<A>(arguments)...);
  }
  template <class Node, class... A>
  Node& Shown(A&&... arguments) {
    Node& node = New<Node>(std::forward<A>(arguments)...);
    root.AddChild(&node);
    return node;
  }
  template <class T>
  T& CloneOf(T& source) {
    return *static_cast<T*>(RSeCloneCommander().Copy({&source}, document.Graphics())[0]);
  }
  // The x of the end serves as the line's name: it survives storage, and a test reads it back with
  // EndOf.
  static Item LineIn(TGxDisplayListNode& node, double x) {
    return TGxDisplayListBuilder::GenItemLine(node.GetDisplayList(), {}, {x, 0, 0});
  }
  // Gives 0 for no item or no line, so lines in these tests end at 1 or more.
  static double EndOf(Item line) { return As<TGxDisplayListLine>(line) ? As<TGxDisplayListLine>(line)->GetEnd().x : 0; }

  // The model objects in these documents are roots of the model segment, from 2 on.
  template <class T>
  RSeRef<T> Model() {
    const RSeRef<T> model = RSe::New<T>(document.Model());
    document.Model()->AddRoot(model);
    return model;
  }
  // Counts the nodes that wait for an id and empties the queue, so each load is counted alone.
  std::size_t TakeQueued() { return std::exchange(nodeIds.queued, {}).size(); }

  RSeRecordingMigrator nodeIds{u"TGxSceneNodeIdMigrator"};
};

TEST_F(SketchStorageTest, EveryVersionOfThePlanarNodeLoads) {
  const auto point = Model<RDxPoint2>();
  const auto constraint = Model<RDxDistance2>();
  const auto text = Model<RDxString>();
  auto& node = Shown<SCxSketchNode>(Model<RDxPlanarSketch>());
  const Item first = LineIn(node, 1), glyph = LineIn(node, 2), label = LineIn(node, 3);
  const OlGeMatrix3d plane = OlGeMatrix3d::translation({1, 2, 3});

  // Each version writes the fields of the one before and perhaps more: texts from 1, flags from 3,
  // the id from 4. Versions 2, 5 and 6 add no field here, yet below 2 loading has to give the
  // constraints a list of their own, and below 6 the node has to wait for an id.
  for (std::uint16_t version = 0; version <= 6; ++version) {
    SCOPED_TRACE(version);
    StoreAs<SCxSketchNode>(document, version, [&](const SCxSketchNode&, RSeStream& stream) {
      Put(stream, node.GetSketch(), plane);
      // The point stands twice, and the look-up after loading must give the first entry, the line
      // ending at 1.
      PutMap(stream, {{point, first}, {point, label}});
      PutMap(stream, {{constraint, glyph}});
      Put(stream, true);
      if (version >= 1) PutMap(stream, {{text, label}});
      if (version >= 3) Put(stream, 0x104u);
      if (version >= 4) Put(stream, c_id);
    });
    Document loaded(document.Save());
    SCxSketchNode& old = NodeIn<SCxSketchNode>(loaded);
    EXPECT_EQ(old.Matrix(nullptr), plane);
    EXPECT_TRUE(old.GetVisibilityCache());
    EXPECT_EQ(EndOf(old.LookUp(RSeRef<RDxGeometry2>(loaded.Model()->Root(2)))), 1);
    EXPECT_EQ(EndOf(old.LookUp(RSeRef<RDxString>(loaded.Model()->Root(4)))), version >= 1 ? 3 : 0);
    EXPECT_EQ(old.GetNodeId(), version >= 4 ? c_id : 0);
    // Flags come from the stream from version 3 on; older nodes start with 0x16, that is bits
    // 0x10, 4 and 2.
    for (std::uint32_t flag = 1; flag <= 0x100; flag <<= 1)
      EXPECT_EQ(old.IsFlagOn(flag), bool((version >= 3 ? 0x104 : 0x16) & flag)) << flag;
    EXPECT_EQ(TakeQueued(), version < 6 ? 1u : 0u);

    RSeRef<TGxDisplayList> constraints;
    ASSERT_EQ(old.GetConstraintsDL(constraints), version < 2);
    const Item moved = old.LookUp(RSeRef<RDxConstraint2>(loaded.Model()->Root(3)));
    ASSERT_EQ(EndOf(moved), 2);
    // Before version 2 the glyph lay among the other items; loading moves it into the constraint
    // list without losing its map entry.
    EXPECT_EQ(moved->GetParent(), version < 2 ? constraints : old.GetDisplayList());
    EXPECT_TRUE(old.GetDisplayList()->IsConsistent());
    old.SetAttributeStack(nullptr);  // it was made hidden
    EXPECT_EQ(LoggedView(loaded.SceneRoot()).Frame().size(), 3u);
  }
}

TEST_F(SketchStorageTest, WithoutASketchOnlyTheOldestWaitForAnIdAndNoneInTheViewer) {
  Shown<SCxSketchNode>(RSeRef<RDxPlanarSketch>());
  // At version 1 a node without a sketch waits for an id, but not in the viewer; at version 2 it
  // doesn't wait at all.
  for (const auto& [version, isViewer, waits] :
       {std::tuple<std::uint16_t, bool, bool>{1, false, true}, {2, false, false}, {1, true, false}}) {
    machine.viewer = isViewer;
    StoreAs<SCxSketchNode>(document, version, [](const SCxSketchNode&, RSeStream& stream) {
      Put(stream, Ref(), OlGeMatrix3d());
      PutMap(stream, {}), PutMap(stream, {}), Put(stream, false), PutMap(stream, {});
    });
    Document loaded(document.Save());
    EXPECT_EQ(TakeQueued(), waits);
    EXPECT_EQ(NodeIn<SCxSketchNode>(loaded).GetDisplayList()->Size(), 0);
  }
}

TEST_F(SketchStorageTest, EveryVersionOfTheNodeInSpaceLoads) {
  const auto point = Model<RDxPoint3>();
  const auto constraint = Model<RDxConstraint3>();
  auto& node = Shown<S3xSketch3dNode>(Model<RDxSketch3d>());
  const Item first = LineIn(node, 1), glyph = LineIn(node, 2);
  for (std::uint16_t version = 0; version <= 4; ++version) {
    SCOPED_TRACE(version);
    // Constraints join from version 1, a further flag from 2 and the id from 3.
    StoreAs<S3xSketch3dNode>(document, version, [&](const S3xSketch3dNode&, RSeStream& stream) {
      Put(stream, node.GetSketch3d());
      PutMap(stream, {{point, first}});
      Put(stream, true);
      if (version >= 1) PutMap(stream, {{constraint, glyph}});
      if (version >= 2) Put(stream, false);
      if (version >= 3) Put(stream, c_id);
    });
    Document loaded(document.Save());
    auto& old = NodeIn<S3xSketch3dNode>(loaded);
    EXPECT_EQ(EndOf(old.LookUp(RSeRef<RDxGeometry3>(loaded.Model()->Root(2)))), 1);
    EXPECT_EQ(EndOf(old.LookUp(RSeRef<RDxConstraint3>(loaded.Model()->Root(3)))), version >= 1 ? 2 : 0);
    EXPECT_EQ(old.GetNodeId(), version >= 3 ? c_id : 0);
    EXPECT_EQ(TakeQueued(), version < 4 ? 1u : 0u);
    RSeDumpAttrs dumped;
    old.Dump_Attributes(dumped);
    RSeDumpAttrs expected;
    expected.AddAttr(u"DisplayListValid", version < 2);
    // The fourth entry from the end is compared whole with one made by AddAttr. It is true below
    // version 2, where the stream has no such field, and from then on the stored false.
    EXPECT_EQ(dumped.Attrs().end()[-4], expected.Attrs()[0]);
  }
}

TEST_F(SketchStorageTest, EveryVersionOfPicturesAndBlocksLoads) {
  auto& picture = Shown<SCxImageNode>(Model<RDxPlanarSketch>(), Model<RDxPicture>());
  auto& block = Shown<SCxRigidSetInstanceNode>(Model<RDxRigidSetInstance2>(), OlGeMatrix3d());
  for (std::uint16_t version = 0; version <= 3; ++version) {
    SCOPED_TRACE(version);
    StoreAs<SCxImageNode>(document, version, [&](const SCxImageNode&, RSeStream& stream) {
      Put(stream, picture.GetPicture(), picture.GetSketch(), 5u);
      // Drops out after version 2, while the two fields below come in at 1 and 2. Its true is read
      // as transparency mode 1; version 3 leaves the mode at 0.
      if (version <= 2) Put(stream, true);
      if (version >= 1) Put(stream, true);
      if (version >= 2) Put(stream, c_id);
    });
    // The block is tested in versions 0 and 1, so the comparison serves as the version: rounds 1
    // to 3 all store it as 1.
    StoreAs<SCxRigidSetInstanceNode>(document, version >= 1, [&](const SCxRigidSetInstanceNode&, RSeStream& stream) {
      Put(stream, block.GetLogical());
      if (version >= 1) Put(stream, c_id);
    });
    Document loaded(document.Save());
    auto& old = NodeIn<SCxImageNode>(loaded);
    EXPECT_TRUE(As<RDxPlanarSketch>(old.GetSketch()) && As<RDxPicture>(old.GetPicture()));
    EXPECT_EQ(old.GetCntrItemID(), 5u);
    EXPECT_EQ(old.GetTransparencyMode(), version <= 2 ? 1 : 0);
    EXPECT_EQ(old.IsImageFile(), version >= 1);
    EXPECT_EQ(old.GetNodeId(), version >= 2 ? c_id : 0);
    EXPECT_EQ(NodeIn<SCxRigidSetInstanceNode>(loaded).GetNodeId(), version >= 1 ? c_id : 0);
    EXPECT_TRUE(NodeIn<SCxRigidSetInstanceNode>(loaded).GetLogical().HasTarget());
    // The picture waits below 3 and the block below 1: 2, 1, 1 and 0 nodes over the rounds.
    EXPECT_EQ(TakeQueued(), std::size_t(version < 3) + (version < 1));
  }
}

TEST_F(SketchStorageTest, SavingHasTheHookRefreshWhatIsCached) {
  Sketch& sketch = *RSe::New<Sketch>(document.Model(), OlGeMatrix3d::scaling(2));
  SCxSketchNode& node = Show(sketch, root);
  // Makes both cached values stale, so that the right ones can only come from the hook during the
  // save.
  node.SetMatrix({});
  node.SetVisibilityCache(false);
  const RSeBytes saved = document.Save();
  // A hook that does nothing takes over during loading; the values must therefore come from the
  // saved bytes.
  const SCxSketchNode::Extra mute;
  Document loaded(saved);
  EXPECT_EQ(NodeIn<SCxSketchNode>(loaded).Matrix(nullptr).scale(), 2);
  EXPECT_TRUE(NodeIn<SCxSketchNode>(loaded).GetVisibilityCache());
}

TEST_F(SketchStorageTest, AnImposedLookKeepsAllButItsDimming) {
  GRxLineStyle style(GRxLineStyle::Solid, 3);
  // 40,000 is more than a signed 16-bit number holds but fits an unsigned one, the type in which
  // the count is stored.
  style.dashes.assign(40'000, 0.5);
  // The numbers differ from each other, so two fields swapped in the layout can't go unnoticed.
  style.definition = 2, style.scale = 4, style.spare1 = 5, style.spare2 = 6, style.spare3 = true;
  const auto imposed = PushAttr<KWxOccGraphicsAttribute>(root, GRxColor(0.1f, 0.2f, 0.3f, 0.4f), style, 0x1F);
  imposed->SetClientId(c_id);
  EXPECT_EQ(SmartPtr(&CloneOf(*imposed))->Flags(), 0x1Fu);

  // The first round reads what the class writes, the second the bytes written by hand; both must
  // give the same attribute.
  for (const bool byHand : {false, true}) {
    if (byHand)
      StoreAs<KWxOccGraphicsAttribute>(document, 0, [&](const KWxOccGraphicsAttribute&, RSeStream& stream) {
        using Short = std::uint16_t;
        Put(stream, 0.1f, 0.2f, 0.3f, 0.4f, Short{1}, 3.0f, Short{0}, Short{0}, Short{2}, Short{40'000});
        stream.Write(style.dashes.data(), 40'000);
        // scale, the 4, lies between the two spares. The flags are 0x0F, since storage leaves out
        // the bit 0x10 that a clone keeps.
        Put(stream, 5.0f, 4.0f, 6.0f, true, 0x0Fu, c_id);
      });
    Document loaded(document.Save());
    const auto stored = FindAttr<KWxOccGraphicsAttribute>(*loaded.SceneRoot().GetTarget());
    EXPECT_EQ(stored->GetColor(), imposed->GetColor());
    EXPECT_TRUE(stored->GetLineStyle() == style);
    EXPECT_EQ(stored->Flags(), 0x0Fu);
    EXPECT_EQ(stored->GetClientId(), c_id);
  }
}

TEST_F(SketchStorageTest, ProxiesAndDimensionsHaveTheirLayouts) {
  const auto constraint = Model<RDxRadius2>();
  const auto geometry = Model<RDxPoint2>();
  const auto sketch = Model<RDxPlanarSketch>();
  const auto text = Model<RDxString>();
  TGxDisplayList& list = *Shown<TGxDisplayListNode>().GetDisplayList().GetTarget();
  auto& item = New<KWxRadialDimensionItem>(constraint);
  list.Add(&item);
  item.SetModelProxy(&New<KWxGeoConstraintModelProxy>(Loading{}));
  list.SetModelProxy(&New<KWxStringProxy>(text));
  // The proxy's text is gone before the save, and it must come back as a null reference.
  delete text.GetTarget();
  StoreAs<KWxRadialDimensionItem>(document, 0, [&](const auto&, RSeStream& stream) { Put(stream, constraint, true); });
  StoreAs<KWxGeoConstraintModelProxy>(
      document, 0, [&](const auto&, RSeStream& stream) { Put(stream, constraint, geometry, sketch, 9u, -5); });

  // Loads twice: the first load reads the layouts written by hand, the second those the classes
  // write themselves.
  Document loaded(Document(document.Save()).Save());
  TGxDisplayList& stored = *NodeIn<TGxDisplayListNode>(loaded).GetDisplayList().GetTarget();
  auto& radius = *As<KWxRadialDimensionItem>(stored.GetItem(0));
  const auto& glyph = dynamic_cast<KWxGeoConstraintModelProxy&>(*radius.GetModelProxy());
  EXPECT_TRUE(radius.IsValid());
  EXPECT_EQ((std::vector<Ref>{radius.GetRadiusConstraint(), glyph.GetRSeRef(), glyph.GetGeom(), glyph.GetSketch()}),
            (std::vector<Ref>{loaded.Model()->Root(2), loaded.Model()->Root(2), loaded.Model()->Root(3),
                              loaded.Model()->Root(4)}));
  EXPECT_EQ(std::pair(int(glyph.GetConType()), glyph.GetConNum()), std::pair(9, -5));
  EXPECT_EQ(dynamic_cast<KWxStringProxy&>(*stored.GetModelProxy()).GetString(), Ref());
}

TEST_F(SketchStorageTest, ClonesLeaveBehindWhatNamesTheirSource) {
  auto& picture = New<SCxImageNode>(Model<RDxPlanarSketch>(), Model<RDxPicture>());
  picture.SetCntrItem(5), picture.SetNodeId(c_id), picture.IsImageFile(true);
  SCxImageNode& copy = CloneOf(picture);
  // The clone keeps the picture and the file flag, but neither the item nor the id.
  EXPECT_TRUE(copy.IsImageFile() && !copy.GetCntrItemID() && !copy.GetNodeId());
  EXPECT_EQ(copy.GetPicture(), picture.GetPicture());

  auto& block = New<SCxRigidSetInstanceNode>(Model<RDxRigidSetInstance2>(), OlGeMatrix3d::scaling(2));
  block.SetNodeId(c_id);
  SCxRigidSetInstanceNode& bare = CloneOf(block);
  EXPECT_TRUE(!bare.GetLogical().HasTarget() && !bare.GetNodeId() && bare.Matrix(nullptr).scale() == 2);

  const SmartPtr override(&New<SCxInstancePositionOverrideAttribute>(&block, OlGeMatrix3d::scaling(3)));
  override->SetPriority(4);
  const SmartPtr cloned(&CloneOf(*override));
  EXPECT_TRUE(!cloned->GetOwnerInstance().HasTarget() && cloned->GetTransform().scale() == 3);
  // A clone forgets the owner; a copy by constructor keeps it and starts at priority 0 instead of
  // 4.
  const SCxInstancePositionOverrideAttribute copied(*override);
  EXPECT_TRUE(copied.GetOwnerInstance().GetTarget() == &block && copied.GetPriority().value == 0);

  auto& dimension = New<KWxLinearDimensionItem>(Model<RDxDistance2>());
  EXPECT_FALSE(CloneOf(dimension).IsValid());
  dimension.SetValid();
  EXPECT_TRUE(CloneOf(dimension).IsValid());

  auto& route = New<S3xSketch3dNode>(Model<RDxSketch3d>());
  route.SetNodeId(c_id), route.SetVisibilityCache(true), route.GeomMapSet(Model<RDxPoint3>(), LineIn(route, 1));
  S3xSketch3dNode& twin = CloneOf(route);
  // The map names items of the source's list, so the clone starts with an empty one.
  EXPECT_TRUE(twin.GetVisibilityCache() && !twin.GetNodeId() && twin.GeomMapBegin() == twin.GeomMapEnd());
}

TEST_F(SketchStorageTest, TextStylesAreThoseOfTheOwnersDocument) {
  Document other;
  const RSeRef<RDxPlanarSketch> sketch = Model<RDxPlanarSketch>();
  // The node lies in the other document but shows a sketch of this one. The two managers differ
  // because each is taken from the document of its owner, not of the sketch.
  auto* elsewhere = RSe::New<SCxSketchNode>(other.Graphics(), sketch);
  TGxTextStyleManager* ofSketch = KWxTextStyleMgrAttribute(sketch).GetTextStyleManager();
  TGxTextStyleManager* ofNode = KWxTextStyleMgrAttribute(3, elsewhere).GetTextStyleManager();
  EXPECT_TRUE(ofSketch && ofNode && ofSketch != ofNode);
  EXPECT_FALSE(KWxTextStyleMgrAttribute(RSeRef<RDxPlanarSketch>()).GetTextStyleManager());
}

}  // namespace
