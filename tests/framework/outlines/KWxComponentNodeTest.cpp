/*
 * Tests component nodes, which own the outlines of their features by id: hooks, activation of
 * bodies, drawing, copying and dumping, and above all saving and loading. The fixture makes nodes
 * and outlines in a document. A second fixture stores chosen classes in the layout of an older
 * version, loads the result into another document and compares what comes back. Values an old
 * layout lacks have to take their defaults, and numbers that make no sense must end in an
 * exception. Hooks are mostly declared after the objects are made, so their logs start with the
 * step being tested.
 */
#include "framework/outlines/KWxComponentNode.h"

#include "app/model/Document.h"
#include "app/model/OutlinedPart.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/outlines/PMxBodyOutline.h"
#include "framework/outlines/PMxPatternOutline.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/services/IFxRemoveZSKDataFromGraphicsSegmentUtil.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/runtime/RSeMigration.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "host/utility/Held.h"
#include "host/utility/UTxState.h"
#include "tests/support/Objects.h"
#include "tests/support/OldVersion.h"

#include <gtest/gtest.h>

namespace {

// Writes down what it is asked.
struct Hook : KWxComponentNode::Extra {
  std::string log;
  void OnInitialize(KWxComponentNode*, RSeRef<RSeIDed> model) override {
    log += model.HasTarget() ? "initialize " : "initialize-nothing ";
  }
  void OnTerminate(KWxComponentNode* node, RSeRef<RDxComponent>) override {
    // Tells whether the outlines were still there, since they have to be gone before the hook
    // hears of the end.
    log += node->FeatureOutlines().empty() ? "terminate " : "terminate-with-outlines ";
  }
  // Empties the log, so that the next expectation starts from nothing.
  std::string Take() { return std::exchange(log, {}); }
};

template <class T>
T* FirstIn(RSeSegment* segment) {
  const std::vector<T*> all = ObjectsIn<T>(segment);
  // Null if the segment has no such object. With several, callers get the first, so tests remove
  // older ones where it matters.
  return all.empty() ? nullptr : all.front();
}

KWxComponentNode* ComponentOf(Document& document) { return FirstIn<KWxComponentNode>(document.Graphics()); }

class KWxComponentNodeTest : public testing::Test {
 protected:
  KWxComponentNode* MakeNode() {
    // The last argument decides whether the node is a surrogate.
    return RSe::New<KWxComponentNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()), false);
  }
  PMxSingleFeatureOutline* AddOutline(KWxComponentNode* node, std::uint32_t id) {
    auto* feature = RSe::New<RDxFeature>(document.Model());
    auto* outline =
        RSe::New<PMxSingleFeatureOutline>(node, RSeRef<KWxComponentNode>(node), feature, PMxFeatureOutline::Flange);
    // The node owns the outline from here on; the pointer returned is for looking at it.
    node->AddFeatureOutline(feature, id, outline);
    return outline;
  }

  Document document;
};

TEST_F(KWxComponentNodeTest, TellsItsHookUnlessItIsASurrogate) {
  Hook hook;
  KWxComponentNode* node = MakeNode();
  AddOutline(node, 1);
  EXPECT_EQ(hook.Take(), "initialize ");
  node->Destroy(false);
  EXPECT_EQ(hook.Take(), "terminate ");
  // A surrogate stays silent both when it is made and when it is destroyed.
  RSe::New<KWxComponentNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()), true)->Destroy(false);
  EXPECT_EQ(hook.Take(), "");
}

TEST_F(KWxComponentNodeTest, KeepsTheFirstOutlineOfAnId) {
  KWxComponentNode* node = MakeNode();
  PMxSingleFeatureOutline* first = AddOutline(node, 1);
  auto* feature = RSe::New<RDxFeature>(document.Model());
  // Lives on the stack, which works because the node refuses it and so never comes to own it.
  PMxSingleFeatureOutline second(RSeRef<KWxComponentNode>(node), feature, PMxFeatureOutline::Flange);
  EXPECT_FALSE(node->AddFeatureOutline(feature, 1, &second));
  EXPECT_EQ(node->GetFeatureOutline(1u), first);
  // A refused outline must not be found by its feature either, even though the feature itself is
  // new to the node.
  EXPECT_FALSE(node->GetFeatureOutline(RSeRef<RDxNode>(feature)));
}

// Stands in for a body and counts how often it is activated, even if it was active before.
struct SomeBody : RSeIDed, ActivatableBody {
  explicit SomeBody(bool active) : active(active) {}
  bool IsActive() const override { return active; }
  void Activate() override { active = true, ++activations; }
  bool active;
  int activations = 0;
};
struct WithBodies : KWxComponentNode {
  std::vector<SomeBody*> bodies;
  void GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) override {
    // SomeBody is no PMxBodyNode, so nothing of that class may be called through these references.
    for (SomeBody* body : bodies) nodes.push_back(RSeRef<PMxBodyNode>::UncheckedCast(body));
  }
};

TEST_F(KWxComponentNodeTest, ActivatesAllBodiesOrNone) {
  WithBodies node;
  // A node without bodies counts as active.
  EXPECT_TRUE(node.IsActive());
  SomeBody active(true), passive(false);
  node.bodies = {&active, &passive};
  EXPECT_FALSE(node.IsActive());
  // One passive body makes the node passive, so this activates both, the active one included. The
  // second call finds the node active and does nothing, which leaves each count at 1.
  node.Activate();
  node.Activate();
  EXPECT_TRUE(node.IsActive());
  EXPECT_EQ(active.activations, 1);
  EXPECT_EQ(passive.activations, 1);

  struct : WithBodies {
    // Activate asks this override and not the bodies themselves, so the passive body is left
    // alone.
    bool IsActive() override { return true; }
  } asItSays;
  SomeBody untouched(false);
  asItSays.bodies = {&untouched};
  asItSays.Activate();
  EXPECT_EQ(untouched.activations, 0);
}

// --- Stored and loaded

std::string Picture(Document& document) {
  // The calls with their arguments, one to a line, so that two documents can be compared as text.
  // Target, view and walk are new for each picture, so nothing is left over from an earlier one.
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  TGxSceneWalk(document.SceneRoot(), &view).Frame();
  std::string log;
  for (const GRxCall& call : target.calls) log += call.operation + ' ' + call.arguments + '\n';
  return log;
}

std::string Text(const TGxXMLContext::Node& element) {
  std::string text = '<' + ToUtf8(element.tag);
  for (const auto& [name, value] : element.attributes) text += ' ' + ToUtf8(name) + '=' + ToUtf8(value);
  text += '>' + ToUtf8(element.text);
  // Children follow within their parent, so nesting and order count in the comparison too.
  for (const auto& child : element.children) text += Text(*child);
  return text + "</>";
}
std::string Xml(Document& document) {
  TGxXMLContext xml;
  document.SceneRoot()->AddToXML(&xml);
  return Text(xml.Root());
}

TEST_F(KWxComponentNodeTest, ComesBackWithTheSamePicture) {
  MakeOutlinedPart(document);
  const std::string picture = Picture(document);
  // Makes sure there is something to compare, as two empty pictures would be equal as well.
  EXPECT_NE(picture.find("DrawCurve"), std::string::npos);
  Hook hook;
  Document loaded(document.Save());
  EXPECT_EQ(hook.Take(), "initialize ");
  EXPECT_EQ(Picture(loaded), picture);
  EXPECT_EQ(Xml(loaded), Xml(document));

  KWxComponentNode* node = ComponentOf(loaded);
  ASSERT_EQ(node->FeatureOutlines().size(), 3u);
  const RSeRef<RDxFeature> hole = node->GetFeatureOutline(2u)->GetFeature();
  // Looking up by feature and by id has to lead to the same outline after loading.
  EXPECT_EQ(node->GetFeatureOutline(hole), node->GetFeatureOutline(2u));
  delete hole.GetTarget();
  EXPECT_EQ(node->FeatureOutlines().size(), 2u) << "outlines observe their features again";
}

// The application's hooks, in one view that lasts.
TEST_F(KWxComponentNodeTest, ShowsWhatBecomesOfItsFeatures) {
  // Comes with three outlines, of which number 2 is that of a hole.
  KWxComponentNode* node = MakeOutlinedPart(document).GetTarget();
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(document.SceneRoot(), &view);
  const auto drawCurves = [&] {
    // Counts the curves of this one frame. View and walk stay the same from frame to frame, unlike
    // in Picture, so what an earlier frame prepared can be used again.
    target.calls.clear();
    walk.Frame();
    return target.Find("DrawCurve").size();
  };
  const std::size_t all = drawCurves();
  EXPECT_EQ(drawCurves(), 0u) << "from its list";
  const RSeRef<RDxFeature> hole = node->GetFeatureOutline(2u)->GetFeature();
  // One invalid outline is enough to have all curves of the node drawn again, not just its own.
  node->InvalidateFeatureOutline(hole);
  EXPECT_EQ(drawCurves(), all);
  delete hole.GetTarget();
  EXPECT_EQ(drawCurves(), 12u) << "the edges of the plate";
}

TEST_F(KWxComponentNodeTest, IsStoredWithoutAComponentToo) {
  // The reference to the component is empty, so the hook hears of no model when the node is
  // loaded.
  RSe::New<KWxComponentNode>(document.Graphics(), RSeRef<RDxComponent>(), false);
  Hook hook;
  Document loaded(document.Save());
  EXPECT_EQ(hook.Take(), "initialize-nothing ");
}

TEST_F(KWxComponentNodeTest, ForgetsWhatWasChosenForAllOccurrences) {
  KWxComponentNode* node = MakeNode();
  // The one that has to go: a user's choice with no path and the default priority. The next has a
  // local path, the one after is not local and the last is of another class, so each of these
  // differs from it in one respect and stays.
  PushAttr<KWxUserVisibilityAttr>(*node, TGxAttributePriority(), false);
  PushAttr<KWxUserVisibilityAttr>(*node, TGxAttributePriority(1), false)->PersistentPath().LocalPath().Push(node);
  PushAttr<KWxUserVisibilityAttr>(*node, TGxAttributePriority(2), false)->PersistentPath().SetLocal(false);
  PushAttr<AGxVisibilityAttr>(*node, false)->SetPriority(3);
  Document loaded(document.Save());
  std::vector<std::int32_t> kept;
  for (const auto& attribute : *ComponentOf(loaded)->GetAttributeStack())
    kept.push_back(attribute->GetPriority().value);
  EXPECT_EQ(kept, (std::vector{1, 2, 3}));
}

// Only the base's part can be read. The node still follows its component.
TEST_F(KWxComponentNodeTest, OfANewerReleaseIsInitializedAndStaysAsVisibleAsItWas) {
  PushAttr<KWxUserVisibilityAttr>(*MakeNode(), TGxAttributePriority(), false);
  // A version this reader does not know, with a number in place of the usual fields. The component
  // cannot be read from it, hence the hook's "nothing".
  StoreAs<KWxComponentNode>(document, VersionAfter<KWxComponentNode>(),
                            [](const KWxComponentNode&, RSeStream& stream) { stream.Write(1.5); });
  Hook hook;
  Document loaded(document.Save());
  EXPECT_EQ(hook.Take(), "initialize-nothing ");
  // In the current version this attribute would be dropped on loading, as the test before shows.
  // Here it stays.
  EXPECT_TRUE(FindAttr<KWxUserVisibilityAttr>(*ComponentOf(loaded)));
}

TEST_F(KWxComponentNodeTest, IsCopiedWithItsOutlines) {
  KWxComponentNode* node = MakeNode();
  PMxSingleFeatureOutline* outline = AddOutline(node, 4);
  outline->SetGeometry(WireGeometry({}, {{{0, 0, 0}, {1, 0, 0}}}), {{0, 0, 0}, {1, 2, 3}});
  auto* copy = static_cast<KWxComponentNode*>(RSeCloneCommander().Copy({node}, document.Graphics()).at(0));
  EXPECT_EQ(copy->GetLogicalComponent(), node->GetLogicalComponent());
  auto* copied = static_cast<PMxSingleFeatureOutline*>(copy->GetFeatureOutline(4u));
  ASSERT_TRUE(copied);
  EXPECT_NE(copied, outline);
  // The copy has an outline of its own, but both stand for the same feature. The box is copied
  // along, the wires are not.
  EXPECT_EQ(copied->GetFeature(), outline->GetFeature());
  EXPECT_EQ(copied->GetBox().max, OlGePoint3d(1, 2, 3));
  EXPECT_TRUE(copied->Wires().IsEmpty()) << "until it is refreshed";
}

TEST_F(KWxComponentNodeTest, IsDumpedWithTheNameOfItsFile) {
  KWxComponentNode* node = MakeNode();
  std::list<WString> unsaved, saved;
  // Dump_Name adds to the list. The first list is taken before the document has a file, the second
  // after.
  node->Dump_Name(unsaved);
  static UFRxDocument record;  // outlives the document
  record.Path(u"/parts/flange.part");
  record.Describe(document.Database());
  node->Dump_Name(saved);
  // The file adds one entry at the end, its name in quotes and without the folders.
  unsaved.push_back(u"\"flange.part\"");
  EXPECT_EQ(saved, unsaved);

  RSeDumpAttrs attrs;
  node->Dump_Attributes(attrs);
  // Counted, so that the entry is there once and not twice.
  EXPECT_EQ(std::ranges::count(attrs.Attrs(), std::pair<WString, WString>(u"%FN7FileName", u"flange.part")), 1);
}

// --- Older versions

class OldVersions : public KWxComponentNodeTest {
 protected:
  // The class's own part is stored as the function writes it.
  template <class T, class Write>
  void StoreAs(std::uint16_t version, Write write) {
    RSeMetaType* type = RSeMeta<T>::Get();
    // Holds for the next Save alone: tests that skip this call for the current version get the
    // current layout. The function runs during that Save, so what it refers to has to live until
    // then.
    document.Database().StoreAs(type, version, [type, write](const void* object, RSeStream& stream) {
      // The part of the parent class comes first, in its own current layout, as readers take the
      // parts in this order.
      type->Parent()->_Save(const_cast<void*>(object), stream);
      write(*static_cast<const T*>(object), stream);
    });
  }
  // The outline as it comes back.
  template <class T>
  T* Reload() {
    // Destroys the document of the previous call, and with it what earlier calls returned.
    loaded = std::make_unique<Document>(document.Save());
    return FirstIn<T>(loaded->Graphics());
  }
  template <class Pattern, class Model>
  Pattern* AddPattern() {
    KWxComponentNode* node = MakeNode();
    auto* model = RSe::New<Model>(document.Model());
    auto* pattern = RSe::New<Pattern>(node, RSeRef<KWxComponentNode>(node), model, true);
    pattern->SetOccurrenceCount(5);
    // The member gets id 1 and the pattern id 2, both in the same new node.
    pattern->AddMember(AddOutline(node, 1));
    node->AddFeatureOutline(model, 2, pattern);
    return pattern;
  }

  OlGeLineSeg3d segment{{0, 0, 0}, {1, 0, 0}};
  std::unique_ptr<Document> loaded;
};

TEST_F(OldVersions, OfComponents) {
  for (const std::uint16_t version : {0, 1}) {
    KWxComponentNode* node = MakeNode();
    AddOutline(node, 1);
    StoreAs<KWxComponentNode>(version, [version](const KWxComponentNode& stored, RSeStream& stream) {
      stream.Write(stored.GetLogicalComponent());
      // Version 0 knows no outlines, version 1 has the map of them. With one outline in the node,
      // the number that comes back equals the version.
      if (version)
        RSeCodec<std::map<std::uint32_t, RSeOwned<PMxFeatureOutline>>>::Save(stored.FeatureOutlines(), stream);
    });
    auto* restored = Reload<KWxComponentNode>();
    EXPECT_TRUE(restored->GetLogicalComponent().HasTarget());
    EXPECT_EQ(restored->FeatureOutlines().size(), version);
    // Without this the next pass would find the old node first, as Reload takes the first one it
    // meets.
    node->Destroy(false);
  }
}

TEST_F(OldVersions, OfFeatureOutlines) {
  KWxComponentNode* node = MakeNode();
  AddOutline(node, 1)->SetComposited();
  // Replaces the part of the base class alone. The feature is in the part of
  // PMxSingleFeatureOutline, which is still stored in its current layout, so it comes back while
  // the composited flag is lost.
  StoreAs<PMxFeatureOutline>(0, [node](const PMxFeatureOutline& stored, RSeStream& stream) {
    stream.Write(RSeRef<KWxComponentNode>(node));
    stream.Write(static_cast<std::uint8_t>(stored.GetFeatureType()));
  });
  auto* outline = Reload<PMxSingleFeatureOutline>();
  EXPECT_EQ(outline->GetFeatureType(), PMxFeatureOutline::Flange);
  EXPECT_FALSE(outline->IsComposited());
  EXPECT_TRUE(outline->GetFeature().HasTarget());
}

TEST_F(OldVersions, OfBodyOutlines) {
  RSe::New<PMxBodyOutline>(document.Graphics(), RSe::New<RDxBody>(document.Model()));
  StoreAs<PMxBodyOutline>(0, [this](const PMxBodyOutline& stored, RSeStream& stream) {
    stream.Write(stored.GetBody());
    // The number of curves, then the curve itself. There is no box in this version, so it has to
    // come back empty.
    stream.Write(std::uint32_t{1});
    SaveOlGeCurve3dObject(&segment, stream);
  });
  auto* outline = Reload<PMxBodyOutline>();
  EXPECT_TRUE(outline->GetBody().HasTarget());
  EXPECT_EQ(outline->Wires().Curves().size(), 1u);
  EXPECT_TRUE(outline->GetBox().IsEmpty());
}

TEST_F(OldVersions, OfPatternOutlines) {
  PlainList<OlGePoint3d> markers;
  markers.push_back({1, 2, 3});
  auto* pattern = AddPattern<PMxMirrorPatternOutline, RDxMirrorPattern>();
  pattern->SetMarkers(markers);
  pattern->SetOwnWires(WireGeometry({&segment}, {}));
  for (const std::uint16_t version : {0, 1, 2, 3}) {
    // Version 3 is the current one and needs no layout written by hand.
    if (version < 3)
      StoreAs<PMxPatternOutline>(version, [version](const PMxPatternOutline& stored, RSeStream& stream) {
        RSeCodec<std::vector<PMxFeatureOutline*>>::Save(stored.Members(), stream);
        stream.Write(stored.GetOccurrenceCount());
        stream.Write(stored.GetFeature());
        if (version < 1) return;
        // Version 1 adds two numbers and the markers, version 2 a box and a flag.
        stream.Write(std::uint32_t{0});
        stream.Write(std::uint32_t{0});
        RSeCodec<PlainList<OlGePoint3d>>::Save(stored.GetMarkers(), stream);
        if (version < 2) return;
        // A box unlike that of the pattern, which was never set. So the box that comes back is
        // empty except in version 2.
        stream.Write(BBox({0, 0, 0}, {7, 7, 7}));
        stream.Write(true);
      });
    auto* restored = Reload<PMxMirrorPatternOutline>();
    ASSERT_EQ(restored->Members().size(), 1u);
    // Members are pointers to outlines the node owns, so loading has to join them to the same
    // object instead of making another.
    EXPECT_EQ(restored->Members()[0], ComponentOf(*loaded)->GetFeatureOutline(1u));
    EXPECT_EQ(restored->GetOccurrenceCount(), 5u);
    EXPECT_TRUE(restored->GetMirrorPattern().HasTarget());
    EXPECT_EQ(restored->GetMarkers().size(), version >= 1);
    EXPECT_EQ(restored->GetBox().IsEmpty(), version != 2);
    // The pattern's own wires are in no layout before version 3.
    EXPECT_EQ(restored->GetOwnWires().IsEmpty(), version < 3);
  }
}

TEST_F(OldVersions, OfRectangularPatternOutlines) {
  using Direction = PMxRectangularPatternOutline::Direction;
  auto* pattern = AddPattern<PMxRectangularPatternOutline, RDxRectangularPattern>();
  Direction direction{.isEnabled = true, .count = 3, .spacing = 2, .vector = {1, 0, 0}, .isFitted = true};
  // The opposite of what older versions fall back to, so that a value read can be told from a
  // default. The mixed flags below serve the same end.
  direction.isLinear = false;
  direction.hookFlags = {true, false, true};
  pattern->SetDirection1(direction);
  // The two directions differ in their count alone, 3 and 4, which shows below whether they come
  // back in order.
  direction.count = 4;
  pattern->SetDirection2(direction);
  PlainList<OlGeMatrix3d> transforms;
  transforms.push_back(OlGeMatrix3d::translation({1, 2, 3}));
  pattern->SetTransforms(transforms);

  for (const std::uint16_t version : {0, 1, 2, 3, 4, 5, 6}) {
    SCOPED_TRACE(version);
    const auto write = [&](const PMxRectangularPatternOutline& stored, RSeStream& stream) {
      for (const Direction& d : {stored.GetDirection1(), stored.GetDirection2()}) {
        stream.Write(d.isEnabled);
        stream.Write(d.count);
        stream.Write(d.spacing);
        stream.Write(d.vector);
        // From here fields depend on the version: 1 adds isFitted, 2 adds isLinear, a path and two
        // flags, 3 the transforms, 6 the third flag. Version 5 drops the path again.
        if (version >= 1) stream.Write(d.isFitted);
        if (version >= 2) stream.Write(d.isLinear);
        if (version >= 2 && version <= 4) {
          // The number of curves in the path. Version 4 puts a kind before each curve: its first
          // is external and has nothing after it, its second is the segment.
          stream.Write(std::uint32_t{version == 4 ? 2u : 1u});
          if (version == 4) stream.Write(std::int16_t{1});  // an external curve, of which nothing is stored
          if (version == 4) stream.Write(std::int16_t{0});
          SaveOlGeCurve3dObject(&segment, stream);
          stream.Write(OlGePoint3d());
        }
        if (version >= 2) stream.Write(d.hookFlags[0]);
        if (version >= 2) stream.Write(d.hookFlags[1]);
        if (version >= 6) stream.Write(d.hookFlags[2]);
      }
      if (version >= 3) RSeCodec<PlainList<OlGeMatrix3d>>::Save(stored.GetTransforms(), stream);
    };
    StoreAs<PMxRectangularPatternOutline>(version, write);
    auto* restored = Reload<PMxRectangularPatternOutline>();
    std::uint32_t count = 3;
    for (const Direction& d : {restored->GetDirection1(), restored->GetDirection2()}) {
      EXPECT_EQ(d.count, count++);
      EXPECT_EQ(d.vector, OlGeVector3d::kXAxis);
      EXPECT_EQ(d.isFitted, version >= 1);
      EXPECT_EQ(d.isLinear, version < 2);
      // The middle flag was stored as false. The first is known from version 2 on, the third from
      // version 6, and before that they are false.
      EXPECT_EQ(d.hookFlags, (std::array{version >= 2, false, version >= 6}));
    }
    EXPECT_EQ(restored->GetTransforms().size(), version >= 3);

    EXPECT_TRUE(restored->GetDirection1().path.IsEmpty() && restored->GetDirection2().path.IsEmpty());
    // Lasts to the end of this pass. The next one starts with the setting off again, which it
    // needs for the paths to be dropped.
    const Held viewer(UTxState::Get().viewer, true);  // which leaves the paths
    // Given once more, since the Save in the first Reload has used it up.
    StoreAs<PMxRectangularPatternOutline>(version, write);
    // Version 4 has two curves, versions 2 and 3 have one, and the comparison yields 0 for the
    // others.
    const std::size_t curves = version == 4 ? 2 : version == 2 || version == 3;
    EXPECT_EQ(Reload<PMxRectangularPatternOutline>()->GetDirection2().path.Curves().size(), curves);
  }
}

TEST_F(OldVersions, LoseWhatTheApplicationQueuesForRemoval) {
  auto* util = RSe::StaticService<IFxRemoveZSKDataFromGraphicsSegmentUtil>();
  ASSERT_NE(util, nullptr);
  const RSeRef<RSeIDed> object(RSe::New<RDxFeature>(document.Graphics()));
  // Queued twice, though it can be deleted just once. Queuing alone removes nothing; that waits
  // for the migrators.
  for (int twice = 0; twice < 2; ++twice) util->QueueForRemoval(document.Graphics(), object);
  EXPECT_TRUE(object.HasTarget());
  RSe::RunMigrators();
  EXPECT_FALSE(object.HasTarget());
}

TEST_F(OldVersions, OfPolarPatternOutlines) {
  auto* pattern = AddPattern<PMxPolarPatternOutline, RDxPolarPattern>();
  pattern->SetAngleStep(0.5);
  pattern->SetBothDirections(true);
  pattern->SetFixedOrientation(true);
  pattern->SetReferencePoint({1, 2, 3});
  for (const std::uint16_t version : {0, 1, 2}) {
    if (version < 2)
      StoreAs<PMxPolarPatternOutline>(version, [version](const PMxPolarPatternOutline& stored, RSeStream& stream) {
        stream.Write(stored.GetAngleStep());
        stream.Write(stored.GetAxisDirection());
        stream.Write(stored.GetAxisPoint());
        if (version) stream.Write(stored.IsBothDirections());
      });
    auto* restored = Reload<PMxPolarPatternOutline>();
    EXPECT_EQ(restored->GetAngleStep(), 0.5);
    EXPECT_EQ(restored->IsBothDirections(), version >= 1);
    EXPECT_EQ(restored->IsFixedOrientation(), version >= 2);
    EXPECT_EQ(restored->GetReferencePoint(), version >= 2 ? OlGePoint3d(1, 2, 3) : OlGePoint3d());
  }
}

// --- What cannot be

TEST_F(OldVersions, LoadWithAnyNumberOfOccurrences) {
  auto* pattern = AddPattern<PMxPolarPatternOutline, RDxPolarPattern>();
  // The largest number the field can hold. A loader that made something for each occurrence would
  // run out of memory here.
  pattern->SetOccurrenceCount(UINT32_MAX);
  EXPECT_EQ(Reload<PMxPolarPatternOutline>()->GetOccurrenceCount(), UINT32_MAX);
}

TEST_F(OldVersions, AreRefusedWhenTheyMakeNoSense) {
  KWxComponentNode* node = MakeNode();
  auto* collector = RSe::New<RDxBrowserCollector>(document.Model());
  auto* composite = RSe::New<PMxCompositeFeatureOutline>(node, RSeRef<KWxComponentNode>(node), collector,
                                                         PMxFeatureOutline::GeneralComposite);
  node->AddCompositeFeatureOutline(1, composite);
  AddOutline(node, 2);
  // The document loads as it is, so a later exception comes from the damage done to it.
  EXPECT_NO_THROW(Reload<KWxComponentNode>());

  // A composite among its own members would never come to an end when walked, so loading has to
  // refuse it.
  composite->AddMember(composite);
  EXPECT_THROW(Reload<KWxComponentNode>(), UTxException) << "it shows itself";
  // Takes the composite out of its own members without deleting it, which makes the document whole
  // again for the checks below.
  composite->NotifyDelete(composite);

  // Numbers that make sense, and others in their places.
  for (const std::uint32_t number : {0u, 0x7fffffffu}) {
    const auto check = [&](const char* what) {
      // With 0 the altered layout has to load, which shows that the layout itself is right. The
      // large number in the same place then has to be what is refused.
      if (number) EXPECT_THROW(Reload<KWxComponentNode>(), UTxException) << what;
      else EXPECT_NO_THROW(Reload<KWxComponentNode>()) << what;
    };
    StoreAs<PMxCompositeFeatureOutline>(0, [&](const PMxCompositeFeatureOutline&, RSeStream& stream) {
      // A list with one entry, where the number stands for the member: 0 is none, the other leads
      // nowhere.
      for (const std::uint32_t value : {RSeContainerTag::Vector, 1u, 1u, RSeStream::c_genericType, number, 0u})
        stream.Write(value);
    });
    check("a member");
    StoreAs<PMxSingleFeatureOutline>(0, [&](const PMxSingleFeatureOutline& stored, RSeStream& stream) {
      stream.Write(stored.GetFeature());
      stream.Write(stored.GetBox());
      // In place of the number of curves. None follow, so a loader that believes the large one
      // would read past the data or ask for far too much memory.
      stream.Write(number);
      RSeCodec<std::vector<std::vector<OlGePoint3d>>>::Save({}, stream);
    });
    check("the count of curves");
    StoreAs<KWxComponentNode>(2, [&](const KWxComponentNode& stored, RSeStream& stream) {
      stream.Write(stored.GetLogicalComponent());
      // A map with one entry, id 1, and the number where its outline belongs.
      for (const std::uint32_t value :
           {RSeContainerTag::Map, 1u, RSeStream::c_genericType, RSeStream::c_genericType, 1u, number})
        stream.Write(value);
    });
    check("an outline");
  }
  // The layouts above were used up by their own Save, so this one is written in the current layout
  // throughout.
  EXPECT_NO_THROW(Reload<KWxComponentNode>()) << "the document itself is as it was";
}

}  // namespace
