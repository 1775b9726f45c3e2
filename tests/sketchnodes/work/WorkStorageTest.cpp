// Layouts, older versions and clones.
#include "app/assembly/Assembly.h"
#include "app/work/WorkGeometry.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeGeometryData.h"
#include "sketchnodes/work/WorkMigration.h"
#include "tests/sketchnodes/work/WorkFixture.h"
#include "tests/support/OldPart.h"

#include <string>
#include <utility>

namespace {

using Listed = KWxWorkGeometryVisibilityMigrationContext;
// Differs from 0, the id that nodes have after loading from a version that stored none.
constexpr std::uint32_t c_id = 77;

// Writes nodes in the layouts of earlier versions. A test first builds nodes in the document, then
// chooses a version with one of the Store methods, and then saves and loads. The order of the
// writes is the layout, so a field that came with a later version must stay at its place, such as
// the id ahead of the geometry.
class WorkStorageTest : public BareNodesTest {
 protected:
  // Every flag that the version has is stored as true.
  void StorePlanes(std::uint16_t version) {
    StoreAs<KWxWorkplaneNode>(document, version, [version](const KWxWorkplaneNode& node, RSeStream& stream) {
      Write(stream, node.GetComponent(), node.GetPlane());
      // The id came with version 4, the flag for base geometry with 3 and the one for UCS geometry
      // with 5. Versions 6 and 7 have the fields of 5.
      if (version >= 4) Write(stream, c_id);
      Write(stream, OlGePoint3d(1, 2, 0), OlGePoint3d(3, 4, 0), At(5), true);
      if (version >= 3) Write(stream, true);
      if (version >= 5) Write(stream, true);
    });
  }
  void StoreAxes(std::uint16_t version) {
    StoreAs<KWxWorkaxisNode>(document, version, [version](const KWxWorkaxisNode& node, RSeStream& stream) {
      Write(stream, node.GetComponent(), node.GetLine());
      if (version >= 4) Write(stream, c_id);
      Write(stream, At(5), true);
      if (version >= 3) Write(stream, true);
      // The axis got its UCS flag only with version 7, later than the plane with 5 and the point
      // with 6.
      if (version >= 7) Write(stream, true);
    });
  }
  void StorePoints(std::uint16_t version) {
    StoreAs<KWxWorkpointNode>(document, version, [version](const KWxWorkpointNode& node, RSeStream& stream) {
      Write(stream, node.GetComponent(), node.GetPoint());
      if (version >= 4) Write(stream, c_id);
      Write(stream, At(5));
      // Up to version 4 a point has two more flags here. They are stored as true but come back as
      // false, so loading has to read past them to find the next field.
      if (version <= 4) Write(stream, true, true);
      if (version >= 3) Write(stream, true);
      if (version >= 6) Write(stream, true);
    });
  }
  void StoreAll(std::uint16_t version) { StorePlanes(version), StoreAxes(version), StorePoints(version); }

  // Hides by an attribute on the node itself, while the model is not told.
  static void HideAsOfOld(TGxSceneNode& node) { KWxUserVisibilityAttr::ShowNode(node, false); }
  template <class T>
  T& CloneOf(T& source) {
    // Copies into the graphics of the same document. The clone is not added to root, so it is
    // examined by itself.
    return *static_cast<T*>(RSeCloneCommander().Copy({&source}, document.Graphics())[0]);
  }
};

TEST_F(WorkStorageTest, EveryVersionOfThePlaneLoads) {
  Plane();
  machine.fullApplication = true;
  // Records what is queued under this name, so it has to be there before the first document is
  // loaded.
  RSeRecordingMigrator borders(u"KWxBaseWorkPlaneBorderMigrator");
  for (std::uint16_t version = 0; version <= 7; ++version) {
    SCOPED_TRACE(version);
    StorePlanes(version);
    const Document loaded(document.Save());
    auto& plane = NodeIn<KWxWorkplaneNode>(loaded);
    EXPECT_TRUE(plane.GetComponent().HasTarget() && plane.GetVisibilityCache());
    EXPECT_EQ(plane.GetNodeId(), version >= 4 ? c_id : 0);
    EXPECT_EQ(plane.GetLowerLeft(), OlGePoint3d(1, 2, 0));
    EXPECT_EQ(plane.GetUpperRight(), OlGePoint3d(3, 4, 0));
    EXPECT_EQ(plane.Matrix(nullptr), At(5));
    EXPECT_EQ(plane.IsBaseGeometry(), version >= 3);
    EXPECT_EQ(plane.IsUCSGeometry(), version >= 5);
    // The proxy is given only the model object and still arrives at the list of the loaded node,
    // so plane and node are connected again after loading.
    EXPECT_EQ(KWxWorkplaneProxy(part, plane.GetPlane()).GetDisplayListItem(), plane.GetDisplayList());
    // Empties the record for the next round. The borders are migrated for versions 3 to 5 only;
    // older planes have no stored flag for base geometry.
    EXPECT_EQ(std::exchange(borders.queued, {}).size(), version >= 3 && version <= 5 ? 1u : 0u);
  }
}

TEST_F(WorkStorageTest, EveryVersionOfTheAxisLoadsAndKeepsItsEndsInPlace) {
  // The ends differ by (0, 4, 3), which has the length 5, so the converted line can be compared
  // with exactly (5, 0, 0).
  const OlGePoint3d from(1, 2, 3), to(1, 6, 6);
  KWxWorkaxisNode& stored = Shown<KWxWorkaxisNode>(part, Model<RDxLine3>());
  KWxWorkaxisNode::BuildDisplayList(stored.GetDisplayList(), from, to, nullptr, true);
  // The proxy is set on the list as a whole. Where the list is rebuilt on loading, it is found on
  // the line instead.
  stored.GetDisplayList()->SetModelProxy(RSe::New<KWxWorkaxisProxy>(&stored, part, stored.GetLine()));
  for (std::uint16_t version = 0; version <= 7; ++version) {
    SCOPED_TRACE(version);
    StoreAxes(version);
    const Document loaded(document.Save());
    auto& axis = NodeIn<KWxWorkaxisNode>(loaded);
    EXPECT_EQ(axis.GetNodeId(), version >= 4 ? c_id : 0);
    EXPECT_EQ(axis.IsBaseGeometry(), version >= 3);
    EXPECT_EQ(axis.IsUCSGeometry(), version >= 7);

    OlGePoint3d first, second;
    ASSERT_TRUE(axis.GetDisplayBoundary(first, second));
    // Up to version 3 the line is laid along x and the matrix is replaced by one that puts it back
    // between the old ends, so the stored At(5) has no effect. Later versions keep both line and
    // matrix, and the ends are moved by At(5).
    EXPECT_EQ(second - first, version <= 3 ? OlGeVector3d(5, 0, 0) : to - from);
    EXPECT_EQ(axis.Matrix(nullptr) * first, version <= 3 ? from : At(5) * from);
    EXPECT_EQ(axis.Matrix(nullptr) * second, version <= 3 ? to : At(5) * to);

    // Versions 4 and 5 keep their geometry but still get a new list, which has no markers at the
    // ends.
    const bool isRebuilt = version <= 5;
    EXPECT_EQ(LoggedView(&axis).Frame(GRxPrimitive::Marker).size(), isRebuilt ? 0u : 2u);
    EXPECT_EQ(bool(ItemOf<TGxDisplayListLine>(axis, 0).GetModelProxy()), isRebuilt);
  }
}

TEST_F(WorkStorageTest, AnOldAxisWithoutLengthKeepsMatrixAndLine) {
  // Both ends coincide, so there is no direction from which a new matrix could be made. The
  // conversion that version 2 otherwise gets is left out, and the stored matrix stays in force.
  Axis({1, 2, 3}, {1, 2, 3});
  StoreAxes(2);
  const Document loaded(document.Save());
  EXPECT_EQ(NodeIn<KWxWorkaxisNode>(loaded).Matrix(nullptr), At(5));
  EXPECT_EQ(ItemOf<TGxDisplayListLine>(NodeIn<KWxWorkaxisNode>(loaded), 0).GetStart(), OlGePoint3d(1, 2, 3));
}

TEST_F(WorkStorageTest, AnOldAxisStaysInPlaceWhereverTheApplicationHasItsFrame) {
  Part shown(document);
  WorkFeature& feature = WorkGeometry(shown.Node()).AddAxis(u"Slanted", {1, 2, 3}, {0, 3, 4});
  // The extent is chosen along the x axis of the feature's frame and is uneven, from -1 to 4, so
  // that swapped or centred ends would be noticed.
  const OlGePoint3d from = feature.Frame() * OlGePoint3d(-1, 0, 0), to = feature.Frame() * OlGePoint3d(4, 0, 0);
  FindChild<KWxWorkaxisNode>(shown.Node())->SetDisplayBoundary(from, to);
  StoreAxes(3);
  Document loaded(document.Save());
  // The second save starts from the converted axis. If the conversion were applied once more, the
  // ends would move away from where they were.
  Document savedAgain(loaded.Save());
  for (Document* each : {&loaded, &savedAgain}) {
    const RSeRef<KWxWorkaxisNode> axis = FindChild<KWxWorkaxisNode>(Part(*each).Node());
    OlGePoint3d first, second;
    ASSERT_TRUE(axis->GetDisplayBoundary(first, second));
    EXPECT_EQ(axis->Matrix(nullptr) * first, from);
    EXPECT_EQ(axis->Matrix(nullptr) * second, to);
  }
}

TEST_F(WorkStorageTest, EveryVersionOfThePointLoads) {
  // Stored as not weighted, so a weighted point after loading is the work of the loader, which
  // does this up to version 4.
  ItemOf<TGxDisplayListPoint>(Point(), 0).SetWeighted(false);
  for (std::uint16_t version = 0; version <= 6; ++version) {
    SCOPED_TRACE(version);
    StorePoints(version);
    const Document loaded(document.Save());
    auto& point = NodeIn<KWxWorkpointNode>(loaded);
    EXPECT_TRUE(point.GetPoint().HasTarget() && point.GetComponent().HasTarget());
    EXPECT_EQ(point.GetNodeId(), version >= 4 ? c_id : 0);
    EXPECT_EQ(point.Matrix(nullptr), At(5));
    EXPECT_FALSE(point.IsUserVisible() || point.GetVisibilityCache());
    EXPECT_EQ(point.IsBaseGeometry(), version >= 3);
    EXPECT_EQ(point.IsUCSGeometry(), version >= 6);
    EXPECT_EQ(ItemOf<TGxDisplayListPoint>(point, 0).IsWeighted(), version <= 4);
  }
}

TEST_F(WorkStorageTest, WhatTheApplicationHearsDependsOnKindVersionAndRunMode) {
  HideAsOfOld(Plane()), HideAsOfOld(Axis()), HideAsOfOld(Point());
  struct : RSeSegmentMigrator {
    using RSeSegmentMigrator::RSeSegmentMigrator;
    std::string heard;

    RSeSegmentMigrationContext* AllocateContext(RSeSegment* segment) override { return new Listed(segment); }
    void Migrate(RSeSegmentMigrationContext* context) override {
      const auto& listed = static_cast<Listed&>(*context);
      // Adds one letter for each listed node, so "PAO" means one plane, one axis and one point.
      heard += std::string(listed.Workplanes(), 'P') + std::string(listed.Workaxes(), 'A') +
               std::string(listed.Workpoints(), 'O');
      RSeRef<KWxWorkaxisNode> axis;
      // Starts as true so that the false expected below has to be written by GetWorkaxis.
      bool visible = true;
      EXPECT_EQ(listed.GetWorkaxis(0, axis, visible), listed.Workaxes() == 1);
      EXPECT_FALSE(visible);
      // There is at most one axis, so index 1 is out of range. The call must fail and also clear
      // the reference that the call before had filled.
      EXPECT_FALSE(listed.GetWorkaxis(1, axis, visible) || axis.HasTarget());
    }
  } visibility(u"KWxWorkGeometryVisibilityMigrator");
  RSeRecordingMigrator steps[] = {RSeRecordingMigrator(u"Step1"), RSeRecordingMigrator(u"Step2"),
                                  RSeRecordingMigrator(u"Step3")};
  // Every kind of node gets the same three migrators, so one recorder counts a step for all kinds
  // together.
  for (const char16_t* type : {u"KWxWorkplaneNode", u"KWxWorkaxisNode", u"KWxWorkpointNode"})
    for (std::int32_t step = 1; step <= 3; ++step) RSe::TieMigrator(type, step, steps[step - 1].Name());

  // The digits in queued are the counts for the steps 1 to 3. A step is queued for versions up to
  // its own number, so version 2 gives "033" with three kinds of node. Outside the full
  // application points are left out, which gives "222", and a viewer queues nothing and lists just
  // the axis.
  const struct {
    std::uint16_t version;
    bool isViewer, isFullApplication;
    const char *listed, *queued;
  } cases[] = {{0, false, true, "PAO", "333"}, {0, false, false, "PA", "222"}, {0, true, false, "A", "000"},
               {1, false, true, "", "333"},    {2, false, true, "", "033"},    {3, false, true, "", "003"},
               {4, false, true, "", "000"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StoreAll(c.version);
    // The run mode has to be set before loading, since that is when nodes are listed and migrators
    // queued.
    machine.viewer = c.isViewer;
    machine.fullApplication = c.isFullApplication;
    const Document loaded(document.Save());
    std::string queued;
    for (RSeRecordingMigrator& step : steps) queued += std::to_string(std::exchange(step.queued, {}).size());
    EXPECT_EQ(std::exchange(visibility.heard, {}), c.listed);
    EXPECT_EQ(queued, c.queued);
    // Nodes of version 0 have the priority of their visibility raised to 4 in each run mode, even
    // where their kind is not listed. Later versions keep 1.
    for (const RSeRef<TGxSceneNode>& node : loaded.SceneRoot()->GetChildren())
      EXPECT_EQ(FindAttr<KWxUserVisibilityAttr>(*node.GetTarget())->GetPriority().value, c.version == 0 ? 4 : 1);
  }
}

TEST_F(WorkStorageTest, TheModelLearnsWhatTheOldestNodesHid) {
  machine.fullApplication = true;
  WorkGeometry work(Part(document).Node());
  // The one feature that is not hidden, to show that visibility is taken over for each node and
  // not for the whole part.
  work.AddPlane(u"Shown", {});
  HideAsOfOld(*WorkGeometry::NodeOf(work.AddPlane(u"Plane", {})));
  HideAsOfOld(*WorkGeometry::NodeOf(work.AddAxis(u"Axis", {}, OlGeVector3d::kZAxis)));
  HideAsOfOld(*WorkGeometry::NodeOf(work.AddPoint(u"Point", {})));
  StoreAll(0);
  Document loaded(document.Save());
  const std::vector<WorkFeature*> features = WorkGeometry(Part(loaded).Node()).Features();
  ASSERT_EQ(features.size(), 4u);
  for (const WorkFeature* feature : features) EXPECT_EQ(feature->IsVisible(), feature->Name() == u"Shown");
  // The four borders of the visible plane. The axis would add a line if it were drawn.
  EXPECT_EQ(LoggedView(loaded.SceneRoot()).Frame(GRxPrimitive::Lines).size(), 4u);
}

TEST_F(WorkStorageTest, OldFeaturesKeepTheirOwnColours) {
  const GRxColor red(1, 0, 0, 1);
  WorkGeometry work(Part(document).Node());
  work.AddPlane(u"Plane", {}).SetColor(red);
  work.AddAxis(u"Axis", {}, OlGeVector3d::kZAxis).SetColor(red);
  work.AddPoint(u"Point", {}).SetColor(red);
  // The oldest attributes end after visibility, material and line style and say nothing about the
  // colour scheme. Loading has to decide against the scheme, or the red would give way to its
  // colours.
  const auto withoutScheme = [&](const WorkFeatureAttribute& attribute, RSeStream& stream) {
    Write(stream, attribute.GetVisibility(), GRxMaterial(red), GRxLineStyle());
  };
  StoreAs<KWxWorkPlaneAttribute>(document, 0, withoutScheme);
  StoreAs<KWxWorkAxisAttribute>(document, 0, withoutScheme);
  StoreAs<KWxWorkPointAttribute>(document, 0, withoutScheme);
  const Document loaded(document.Save());
  const std::vector<GRxPrimitive> drawn = LoggedView(loaded.SceneRoot()).Frame();
  // At least one primitive for each of the three features, so that the loop below cannot pass for
  // want of something to check.
  EXPECT_GE(drawn.size(), 3u);
  for (const GRxPrimitive& primitive : drawn) {
    // Alpha is left out of the comparison, and only the three colour parts have to be red.
    const GRxColor color = primitive.state->material.GetColor();
    EXPECT_EQ(std::tuple(color.red, color.green, color.blue), std::tuple(1, 0, 0)) << primitive.kind;
  }
}

TEST_F(WorkStorageTest, OlderTriadsAndTheirAttributesHoldNothing) {
  const auto& stored = Shown<KWxUCSNode>(part, Model<RDxUCS>());
  PushAttr<KWxUCSAttribute>(root);
  for (const bool isOld : {true, false}) {
    // The old layout has no fields at all, so nothing is written. A loaded triad then has no model
    // object, the id 0 and the identity as matrix, and nothing of it is drawn.
    StoreAs<KWxUCSNode>(document, isOld ? 3 : 4, [&](const KWxUCSNode&, RSeStream& stream) {
      if (!isOld) Write(stream, part, stored.GetUCS(), c_id, At(5), true);
    });
    StoreAs<KWxUCSAttribute>(document, isOld ? 0 : 1, [&](const KWxUCSAttribute&, RSeStream& stream) {
      if (!isOld) Write(stream, true, false);
    });
    const Document loaded(document.Save());
    auto& triad = NodeIn<KWxUCSNode>(loaded);
    EXPECT_EQ(triad.GetUCS().HasTarget(), !isOld);
    EXPECT_EQ(triad.GetNodeId(), isOld ? 0 : c_id);
    EXPECT_EQ(triad.Matrix(nullptr), isOld ? OlGeMatrix3d() : At(5));
    EXPECT_EQ(LoggedView(loaded.SceneRoot()).Frame().empty(), isOld);
  }
}

TEST_F(WorkStorageTest, TheOldestCentreOfGravityGainsItsChildren) {
  // Without this the children would be saved too, and the four found after loading version 0 would
  // prove nothing. Version 1 takes the missing children as they are.
  Shown<KWxCOGNode>(part).RemoveAllChildren();
  for (const std::uint16_t version : std::initializer_list<std::uint16_t>{0, 1}) {
    StoreAs<KWxCOGNode>(document, version,
                        [&](const KWxCOGNode&, RSeStream& stream) { Write(stream, part, OlGePoint3d(1, 2, 3), 4u); });
    const Document loaded(document.Save());
    auto& centre = NodeIn<KWxCOGNode>(loaded);
    EXPECT_TRUE(centre.IsFlagOn(KWxCOGNode::UseBBox) && !centre.IsFlagOn(KWxCOGNode::OutofDate));
    EXPECT_EQ(centre.GetChildren().size(), version == 0 ? 4u : 0u);
    // The new children stand at the centre that was stored. For version 1 the loop has nothing to
    // visit.
    for (const RSeRef<TGxSceneNode>& child : centre.GetChildren())
      EXPECT_EQ(child->Matrix(nullptr).translation(), OlGeVector3d(1, 2, 3));
  }
}

TEST_F(WorkStorageTest, OldPartsAndAssembliesGainACentreOfGravity) {
  for (const std::uint16_t version : std::initializer_list<std::uint16_t>{2, 5, 7}) {
    OldDocument old;
    old.StorePart(version);
    Document loaded(old.document.Save());
    const RSeRef<KWxCOGNode> centre = Part(loaded).Node().GetCOGNode();
    // Parts below version 7 are given a centre while loading. For version 7 none is added, so the
    // remaining checks are skipped.
    ASSERT_EQ(centre.HasTarget(), version < 7) << version;
    if (!centre.HasTarget()) continue;
    EXPECT_EQ(centre->GetComponent(), Part(loaded).Node().GetLogicalComponent());
    // The added centre is hidden at first, and its marker appears only once it is asked for.
    EXPECT_EQ(LoggedView(loaded.SceneRoot()).Frame(GRxPrimitive::Marker).size(), 0u);
    WorkGeometry(Part(loaded).Node()).ShowCentreOfGravity(true);
    EXPECT_EQ(LoggedView(loaded.SceneRoot()).Frame(GRxPrimitive::Marker).size(), 1u);
  }

  Document assembly(IFxDocument::Assembly);
  Assembly::In(assembly);
  for (const std::uint16_t version : std::initializer_list<std::uint16_t>{0, 1}) {
    // Both versions write no fields, so the version number alone decides whether a centre is
    // added.
    StoreAs<AMxAssmNode>(assembly, version, [](const AMxAssmNode&, RSeStream&) {});
    Document loaded(assembly.Save(), IFxDocument::Assembly);
    EXPECT_EQ(Assembly::In(loaded).Node().GetCOGNode().HasTarget(), version == 0);
  }
}

TEST_F(WorkStorageTest, ClonesKeepWhatTheyShould) {
  KWxWorkplaneNode& plane = Plane();
  plane.SetMatrix(At(5)), plane.SetNodeId(c_id), plane.SetUpperRight({3, 4, 0}), plane.SetUCSGeometry(true);
  // The values set above differ from the defaults, so each one found in the clone must have been
  // copied.
  KWxWorkplaneNode& clone = CloneOf(plane);
  EXPECT_TRUE(clone.Matrix(nullptr) == At(5) && clone.GetNodeId() == c_id && clone.IsUCSGeometry());
  EXPECT_EQ(clone.GetUpperRight(), OlGePoint3d(3, 4, 0));

  KWxWorkpointNode& point = Point();
  point.SetUserVisible(true), point.SetVisibilityCache(true), point.SetMatrix(At(5));
  KWxWorkpointNode& other = CloneOf(point);
  EXPECT_TRUE(other.IsUserVisible() && other.GetVisibilityCache() && other.Matrix(nullptr) == At(5));

  auto& centre = Shown<KWxCOGNode>(part);
  centre.SetCachedCG({1, 2, 3});
  // Unlike the plane and the point, a centre does not hand on what it has cached: the clone is
  // back at the origin and not at (1, 2, 3).
  EXPECT_EQ(CloneOf(centre).GetCachedCG(), OlGePoint3d());
  EXPECT_FALSE(CloneOf(centre).IsFlagOn(~0u));
}

}  // namespace
