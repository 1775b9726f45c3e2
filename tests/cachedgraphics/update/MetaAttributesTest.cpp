// What cached nodes take over from live ones: attributes, and as proxies everything.
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/update/CachedProxyNodes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/framework/styles/FWxMaterialStyle.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "modelnodes/part/CatalogNodes.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "tests/cachedgraphics/MetaFixture.h"

#include <algorithm>

namespace meta {
namespace {

// Checks how cached nodes come by the looks and behaviour of live ones, in two ways. The copy
// functions give a target node attributes of its own that follow the source's value and priority
// when called again, and disappear once the source has lost its own. Proxies stand in for a live
// node instead: they share its attributes, pass picks and drawing on to it, report its changes and
// go when it goes. The last test puts proxies into a cached tree and looks at what is drawn.
class AttributeTransferTest : public testing::Test {
 protected:
  template <class T, class... A>
  T& New(A&&... arguments) {
    return *RSe::New<T>(document.Graphics(), std::forward<A>(arguments)...);
  }

  // The document comes first because the two nodes are made in its graphics segment by their
  // initializers.
  Document document;
  TGxSceneNode &target = New<TGxSceneNode>(), &source = New<TGxSceneNode>();
};

TEST_F(AttributeTransferTest, ANodeKeepsOneCopyOfItsColourAndTakesItAlong) {
  // Clearing a colour that was never set must not even create the attribute list.
  SetNodeColor(&target, nullptr);
  EXPECT_EQ(target.Attributes(), nullptr);

  FWxRenderingStyle &red = New<FWxRenderingStyle>(u"red"), &blue = New<FWxRenderingStyle>(u"blue");
  const auto shownFor = [&](FWxRenderingStyle& style) {
    SetNodeColor(&target, &style);
    const auto attribute = FindAttr<PMxPartDrawAttr>(target);
    EXPECT_EQ(attribute->GetPriority().value, 1);
    EXPECT_EQ(attribute->GetEdgeMaterial(), attribute->GetPartMaterial());
    EXPECT_TRUE(*attribute->GetPartMaterial().GetTarget() == style);
    return attribute->GetPartMaterial();
  };
  const auto first = shownFor(red);
  // The copy lives in the transient segment, apart from the document's own styles.
  EXPECT_EQ(first.GetTargetSegment(), RSe::TransientSegment());
  EXPECT_EQ(shownFor(red), first);
  // A change of the source style is written into the existing copy, so the reference stays the
  // same while the value follows.
  red.SetRenderAttributes(GRxMaterial(GRxColor(0.5f, 0, 0, 1)));
  EXPECT_EQ(shownFor(red), first);

  const auto second = shownFor(blue);
  // Another style brings a new copy, and the old one must be deleted with the change or it would
  // be left without a user.
  EXPECT_TRUE(first.IsTargetDeleted());
  SetNodeColor(&target, nullptr);
  EXPECT_TRUE(second.IsTargetDeleted() && !FindAttr<PMxPartDrawAttr>(target));

  const RSeRef<FWxRenderingStyle> ofTheDocument = &blue;
  // Here the attribute holds the document's own style and not a copy. Replacing it must leave that
  // style alive, while the copy made afterwards goes with the node.
  PushAttr<PMxPartDrawAttr>(target, ofTheDocument, ofTheDocument)->SetPriority(1);
  const auto last = shownFor(red);
  target.Destroy(true);
  EXPECT_TRUE(last.IsTargetDeleted() && ofTheDocument.HasTarget());
}

// Made, changed and removed; `set` and `get` say how an attribute holds a yes or no.
template <class Copy, class Source, class Set, class Get>
void ExpectFollows(void (*copy)(RSeRef<TGxSceneNode>, RSeRef<TGxSceneNode>), TGxSceneNode& target, TGxSceneNode& source,
                   SmartPtr<Source> live, Set set, Get get) {
  // The first pass makes the copy, with priority 7, and the second changes it, to priority 3. A
  // size of 1 after both shows that the copy is updated and not joined by another.
  for (const bool value : {false, true}) {
    set(*live, value);
    live->SetPriority(value ? 3 : 7);
    copy(&target, &source);
    ASSERT_EQ(target.Attributes()->Size(), 1u);
    const SmartPtr<Copy> own = FindAttr<Copy>(target);
    EXPECT_NE(static_cast<TGxAttribute*>(own.get()), live.get());
    EXPECT_EQ(get(*own), value);
    EXPECT_EQ(own->GetPriority(), live->GetPriority());
  }
  // A null source says nothing and leaves the copy alone; a source that exists but has no such
  // attribute takes the copy away.
  copy(&target, nullptr);
  EXPECT_EQ(target.Attributes()->Size(), 1u);
  source.DetachAttribute(live);
  copy(&target, &source);
  EXPECT_TRUE(target.Attributes()->Empty());
}

TEST_F(AttributeTransferTest, CopiesFollowValueAndPriorityAndGoWithTheirSource) {
  ExpectFollows<KWxOpacityAttr>(
      CopyOpacityAttribute, target, source, PushAttr<KWxOpacityAttr>(source), [](auto& a, bool on) { a.SetOpaque(on); },
      [](auto& a) { return a.IsOpaque(); });
  // The override flag is set on the source but must not arrive in the copy. A flag that came along
  // would make the getter false at 0.25, where true is expected.
  ExpectFollows<KWxBodyTransparencyAttr>(
      CopyTransparencyAttribute, target, source, PushAttr<KWxBodyTransparencyAttr>(source, 0, 0.f),
      [](auto& a, bool on) { a.SetTransparency(on ? 0.25f : 0.5f), a.SetOverride(true); },
      [](auto& a) { return a.GetTransparency() == 0.25f && !a.GetOverride(); });
  // The classes differ on purpose: a body's visibility on the source becomes a user visibility on
  // the target.
  ExpectFollows<KWxUserVisibilityAttr>(
      CopyVisibilityAttribute, target, source, PushAttr<KWxBodyVisibilityAttr>(source, 0, true),
      [](auto& a, bool on) { a.SetVisibility(on); }, [](auto& a) { return a.IsVisible(); });

  KWxWorkplaneNode& plane = New<KWxWorkplaneNode>();
  ExpectFollows<KWxWorkPlaneAttribute>(
      CopyWorkFeatureAttribute, target, plane, PushAttr<KWxWorkPlaneAttribute>(plane),
      [](auto& a, bool on) { a.SetVisibility(on); }, [](auto& a) { return a.GetVisibility(); });
  // As base geometry the plane carries the origin kind of attribute, and the same copy function
  // has to handle that class too.
  plane.SetBaseGeometry(true);
  ExpectFollows<KWxOriginWorkPlaneAttribute>(
      CopyWorkFeatureAttribute, target, plane, PushAttr<KWxOriginWorkPlaneAttribute>(plane),
      [](auto& a, bool on) { a.SetUseColorScheme(on); }, [](auto& a) { return a.UseColorScheme(); });
}

TEST_F(AttributeTransferTest, TheStrongestSwitchForAllCountsAndThoseOfTheApplicationStay) {
  const std::uint32_t sketches = KindsSwitchedOffBy(New<KWxSketchNodeVisAttribute>(false));
  SwitchOffBelow(target, sketches);
  EXPECT_EQ(SwitchesInForce(target).KindsOff(), sketches);
  const auto own = PushAttr<KWxSketchNodeVisAttribute>(target, true);
  // The switch set here allows sketches with priority 2 and so beats the one made by the call
  // above, leaving no kind switched off.
  own->SetPriority(2);
  EXPECT_EQ(SwitchesInForce(target).KindsOff(), 0u);
  // Calling again replaces the function's own switch, hence two attributes and not three; with 0
  // it removes that switch and leaves the other.
  SwitchOffBelow(target, sketches);
  EXPECT_EQ(target.Attributes()->Size(), 2u);
  SwitchOffBelow(target, 0);
  EXPECT_EQ(target.Attributes()->Size(), 1u);

  own->SetVisibility(false);
  // A switch with a path counts just where the path ends. With the target alone on it, it holds at
  // the target; once the source is pushed, it holds at the source and no longer at the target.
  own->PersistentPath().LocalPath().Push(&target);
  EXPECT_EQ(SwitchesInForce(target).KindsOff(), sketches);
  own->PersistentPath().LocalPath().Push(&source);
  EXPECT_EQ(SwitchesInForce(target).KindsOff(), 0u);
  EXPECT_EQ(SwitchesInForce(target).KindsOffAt(source), sketches);
}

TEST_F(AttributeTransferTest, OnlyASketchLendsItsTextStyles) {
  SCxSketchNode& sketch = New<SCxSketchNode>(nullptr);
  const auto live = PushAttr<KWxTextStyleMgrAttribute>(sketch, 5, &sketch);
  CopyTextStyleMgrAttribute(&target, &sketch);
  // A source that is not a sketch must neither replace nor remove the styles already copied.
  CopyTextStyleMgrAttribute(&target, &source);
  const auto own = FindAttr<KWxTextStyleMgrAttribute>(target);
  ASSERT_TRUE(own);
  EXPECT_NE(own->GetTextStyleManager(), nullptr);
  // The attribute is a new one but shares the live manager, so text styles are not duplicated; it
  // also must not be saved with a document.
  EXPECT_EQ(own->GetTextStyleManager(), live->GetTextStyleManager());
  EXPECT_EQ(own->GetPriority().value, 5);
  EXPECT_FALSE(RSe::CanPersist(own.get()));
}

TEST_F(AttributeTransferTest, HidingLeavesAloneWhatTheUserHasShown) {
  // The argument is what comes back when the node says nothing, so passing the opposite of the
  // expected value proves that the answer came from an attribute.
  const auto visibility = [&](bool unsaid) { return GetNodeUserVisibility(&target, unsaid), unsaid; };
  SetNodeUserVisibility(&target, true);
  // Showing a node that was not hidden leaves no trace, and showing one that was hidden takes the
  // attribute away again instead of setting it to visible.
  EXPECT_EQ(target.Attributes(), nullptr);
  EXPECT_FALSE(visibility(false));
  SetNodeUserVisibility(&target, false);
  EXPECT_FALSE(visibility(true));
  EXPECT_EQ(FindAttr<KWxUserVisibilityAttr>(target)->GetPriority().value, 4);
  SetNodeUserVisibility(&target, true);
  EXPECT_TRUE(target.Attributes()->Empty());

  // An attribute already there that says visible, even with priority 0, wins over the later call
  // to hide.
  PushAttr<KWxUserVisibilityAttr>(target, 0, true);
  SetNodeUserVisibility(&target, false);
  EXPECT_TRUE(visibility(false));
}

TEST_F(AttributeTransferTest, AWeldHasTheColourOfTheDocumentsMaterial) {
  Part part(document);
  PMxBodyNode& plain = part.Add(mix::make_box(document.Partition(), {1, 1, 1}), GRxColor(1, 0, 0, 1));
  PMxBodyNode& weld = New<PMxBodyNode>(&part.Node(), &plain, plain.GetModelerBody(), PMxBodyNode::Weldment);
  // Without a material in the document the weld falls back to its own colour, as it also does
  // further down when no document is given.
  EXPECT_EQ(GetBodyColor(&document.SceneDoc(), &weld), weld.GetColor());

  FWxMaterialStyle& steel = New<FWxMaterialStyle>(u"steel");
  steel.SetRenderingStyle(&New<FWxRenderingStyle>(u"grey"));
  document.SceneDoc().GetStylesManager()->MakeCollection("Material", document.Graphics())->AddStyle(&steel);
  EXPECT_EQ(GetBodyColor(&document.SceneDoc(), &weld), steel.GetRenderingStyle());
  EXPECT_EQ(GetBodyColor(nullptr, &weld), weld.GetColor());
  // The material's style is for weld bodies; an ordinary body in the same document keeps its own
  // colour.
  EXPECT_EQ(GetBodyColor(&document.SceneDoc(), &plain), plain.GetColor());
}

// --- Proxies ---------------------------------------------------------------------------------------------------------

using Proxy = KWxCachedGraphicsProxyNode;
using ProxyTest = MetaTest;

TEST_F(ProxyTest, EachTypeHasItsClassAndGoesWithItsLiveNode) {
  // The order of the names follows the values of the node type, since the loop uses one number for
  // both.
  const char* names[] = {"Workplane",  "Workaxis",      "Workpoint",  "Sketch", "Sketch3d",
                         "PointCloud", "ClientFeature", "Collection", "Group"};
  for (std::int32_t type = 0; type < 9; ++type) {
    auto* live = top.New<TGxInstanceNode>(At(type));
    const auto hidden = PushAttr<KWxUserVisibilityAttr>(*live, 0, false);
    const RSeRef<Proxy> proxy = Proxy::BuildProxyNode(live, static_cast<Proxy::ENodeType>(type));
    EXPECT_EQ(ToUtf8(proxy->GetMeta()->Name()), std::string("KWxCachedGraphics") + names[type] + "ProxyNode");
    EXPECT_EQ(proxy->Type(), type);
    EXPECT_EQ(XOf(*proxy.GetTarget()), type);
    // The very same attribute object is expected, not an equal copy, so a later change on the live
    // node shows on the proxy without any transfer.
    EXPECT_EQ(FindAttr<KWxUserVisibilityAttr>(*proxy.GetTarget()), hidden);
    live->Destroy(false);
    EXPECT_TRUE(proxy.IsTargetDeleted());
  }
  // A type past the last one yields an empty reference.
  EXPECT_FALSE(Proxy::BuildProxyNode(top.node, static_cast<Proxy::ENodeType>(9)).HasTarget());
}

TEST_F(ProxyTest, PicksAndAttributesGoToTheLiveNodeAndItsChangesComeBack) {
  struct Live : TGxDisplayListNode {
    void Select(TGxSelectionContextBase*) override { calls += "S"; }
    void OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack*) override { calls += "T"; }
    std::string calls;
  } live;
  struct Changes : RSeOneObjectObserver {
    explicit Changes(RSeIDed* subject) : RSeOneObjectObserver(subject, ~RSeEventSet{0}, 1, 0, nullptr) {}
    // Adds 1 for a change event and 0 for others, as the observer is registered for all events.
    bool OnEvent(const RSeEvent* event) override { return count += event->Event() == RSeEvent::ObjectChanged; }
    int count = 0;
  };
  const RSeRef<KWxCachedGraphicsDisplayListProxyNode> proxy(Proxy::BuildProxyNode(&live, Proxy::SketchProxy));
  proxy->Select(nullptr);
  proxy->OnTranslateAttributes(nullptr, nullptr);
  EXPECT_EQ(live.calls, "ST");

  Changes changes(proxy.GetTarget());
  live.Invalidate(false, TGxSceneNode::Geometry);
  EXPECT_EQ(changes.count, 1);
  // The proxy has to stop listening to the live node when it is destroyed, or the next change
  // would be sent to a deleted object.
  proxy->Destroy(false);
  live.Invalidate(false, TGxSceneNode::Geometry);  // reaches nobody
}

TEST_F(ProxyTest, ThatOfACollectionIsAsSelectableAsTheCollection) {
  // The derived class makes sure that the attribute is found by what it is derived from and not by
  // its exact type.
  struct Derived : TGxSceneSelectabilityAttr {};
  auto* live = top.New<TGxClientGraphicsCollectionNode>();
  const SmartPtr<Derived> unselectable = new Derived;
  unselectable->SetSelectability(false);
  live->AttachAttribute(unselectable);
  const RSeRef<Proxy> proxy = Proxy::BuildProxyNode(live, Proxy::ClientFeatureProxy);
  // The kind of the live node decides here: a client feature proxy was asked for, but a collection
  // gets a collection proxy.
  EXPECT_EQ(proxy->Type(), Proxy::CollectionProxy);
  EXPECT_FALSE(FindAttr<TGxSceneSelectabilityAttr>(*proxy.GetTarget())->IsSelectable());
}

TEST_F(ProxyTest, ThatOfAGroupShowsTheChildrenWhereTheGroupPlacesThem) {
  auto* group = top.New<PMxCatalogIntermediateNode>();
  group->SetMatrix(At(100));
  group->AddChild(&bolt.body);
  // Group and proxy must give the same bounds. A placement lost on the way would give 0 and one
  // applied twice 200, instead of 100.
  for (TGxSceneNode* node : {static_cast<TGxSceneNode*>(group),
                             static_cast<TGxSceneNode*>(Proxy::BuildProxyNode(group, Proxy::GroupProxy).GetTarget())}) {
    // A visitor gathers bounds, so each node gets a fresh one.
    TGxBoundsVisitor visitor(nullptr);
    node->Accept(&visitor);
    EXPECT_EQ(visitor.Bounds().min.x, 100);
  }
}

TEST_F(ProxyTest, AProxyShowsItsLiveNodeAtTheCachedOccurrence) {
  CachedTree cached(top);
  top.node->AddChild(&cached.rootInstance);
  cached.builder.ApplyCacheGraphicsMetaData(top.Collect());
  // No occurrence 99 exists in the sub-assembly, so there is no cached node to hang a proxy on.
  UFRxPassiveOccPath missing = Path(u"2:99");
  EXPECT_FALSE(Proxy::BuildCachedGraphicsProxyNode(bolt.node, top.node, missing, Proxy::GroupProxy, true).HasTarget());

  Document empty;
  // The cached tree is shown in a document with nothing else in it, so whatever is drawn comes
  // from that tree.
  empty.SceneRoot()->AddChild(&cached.rootInstance);
  RecordedView view(empty);
  // Occurrence 2 stands at 20 and 5 at 50 within it, which makes 70; the box from 69 to 72 leaves
  // some room around it.
  view.context.GetCamera().Fit(BBox({69, -1, -1}, {72, 2, 2}), 4.0 / 3);  // where occurrence 2:5 stands
  const auto drawn = [&] {
    view.Frame();
    return std::ranges::any_of(view.target.calls, [](const GRxCall& call) { return !call.primitives.empty(); });
  };
  for (const Proxy::ENodeType type : {Proxy::GroupProxy, Proxy::WorkplaneProxy}) {
    // Each pass needs a new model because the live node is destroyed at its end.
    PartModel shown;
    RSeRef<TGxSceneNode> live = shown.node;
    if (type == Proxy::WorkplaneProxy)
      live =
          RSe::New<KWxWorkplaneNode>(shown.document.Graphics(), nullptr, nullptr, OlGePoint3d(), OlGePoint3d(1, 1, 0));
    TGxScenePath path;
    for (const RSeRef<TGxSceneNode>& node : std::initializer_list<RSeRef<TGxSceneNode>>{top.node, &top[2], &sub[5]})
      path.Push(node);

    // The path leads through the live occurrences, top, 2 and 5, and the call pushes the live node
    // onto it. The proxy itself goes below the cached part of the matching occurrence 2:5.
    const RSeRef<Proxy> proxy = Proxy::BuildCachedGraphicsProxyNode(live, path, type);
    EXPECT_EQ(path.Top(), live);
    EXPECT_EQ(proxy->GetParent().GetTarget(), cached.At(u"2:5")->InstancedPart());
    EXPECT_TRUE(drawn());
    // Destroying the live node must also take the proxy out of the cached part, not merely stop it
    // from drawing.
    live->Destroy(true);
    EXPECT_FALSE(drawn());
    EXPECT_TRUE(cached.At(u"2:5")->InstancedPart()->GetChildren().empty());
  }
}

}  // namespace
}  // namespace meta
