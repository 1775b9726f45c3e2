/*
 * Covers the outlines that stand for features: how they draw their wires or box, fill display
 * lists, gather members and vanish with their features. The fixture makes outlines, registers them
 * with a component node under a model object and an id, and draws them into a recording target,
 * whose calls become a line of words to compare. Hooks are local objects that work for as long as
 * they exist. Because the node owns registered outlines and composites point to them, an outline
 * has to be released before it is deleted.
 */
#include "framework/outlines/PMxFeatureOutline.h"

#include "app/model/Document.h"
#include "framework/outlines/KWxComponentNode.h"
#include "framework/outlines/PMxFeatureOutlineCollector.h"
#include "framework/outlines/PMxPatternOutline.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <gtest/gtest.h>

namespace {

using CurveCache = WireGeometry::CurveCache;
const OlGeMatrix3d c_up = OlGeMatrix3d::translation({0, 0, 5});

class FeatureOutlineTest : public testing::Test {
 protected:
  template <class Outline, class Model>
  Outline* Make(RSeRef<Model> model, std::uint32_t id) {
    auto* outline = RSe::New<Outline>(node, RSeRef<KWxComponentNode>(node), model, PMxFeatureOutline::General);
    // Refused if the id is taken. Once added, the outline is owned by the node, and callers keep a
    // plain pointer.
    EXPECT_TRUE(node->AddFeatureOutline(model, id, outline));
    return outline;
  }
  PMxSingleFeatureOutline* MakeSingle(std::uint32_t id) {
    auto* outline = Make<PMxSingleFeatureOutline>(RSeRef<RDxFeature>(RSe::New<RDxFeature>(document.Model())), id);
    // One curve from 0 to 2 along x and one polyline of three points. The box is given separately
    // and does not follow from the wires, which reach farther.
    outline->SetGeometry(WireGeometry({&segment}, {{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}}), {{0, 0, 0}, {1, 1, 1}});
    return outline;
  }

  // What is drawn, a word for each call, and that the target is left as it was.
  std::string Drawn(PMxFeatureOutline* outline, CurveCache* cache = nullptr) {
    GRxRecordingTarget target;
    TGxGraphicsContext view(&target);
    target.SetModelingMatrix(c_up);
    // Forgets the call that set the matrix, so that the log holds nothing but the drawing.
    target.calls.clear();
    outline->Draw(&view, OlGeMatrix3d::translation({1, 0, 0}), cache);
    std::string words;
    for (const GRxCall& call : target.calls)
      if (call.operation.starts_with("Draw")) words += call.operation.substr(4) + ' ';
    EXPECT_EQ(target.GetModelingMatrix(), c_up);
    // The last call has to be back at depth 0, so pushes and pops match. An outline that draws
    // nothing may leave no calls.
    EXPECT_EQ(target.calls.empty() ? 0 : target.calls.back().pushDepth, 0);
    return words;
  }

  Document document;
  KWxComponentNode* node = RSe::New<KWxComponentNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()), false);
  OlGeLineSeg3d segment{{0, 0, 0}, {2, 0, 0}};
};

TEST_F(FeatureOutlineTest, DrawsWiresOrElseItsBox) {
  PMxSingleFeatureOutline* outline = MakeSingle(1);
  EXPECT_EQ(Drawn(outline), "Curve LineStrip ");
  outline->SetGeometry({}, {{0, 0, 0}, {1, 2, 3}});
  // Without wires the box is drawn instead, as six polylines.
  EXPECT_EQ(Drawn(outline), "LineStrip LineStrip LineStrip LineStrip LineStrip LineStrip ");
  EXPECT_EQ(WireGeometry::Box(outline->GetBox()).Polylines().back().back(), OlGePoint3d(1, 2, 3));
  outline->SetGeometry({}, {});
  EXPECT_EQ(Drawn(outline), "");
}

TEST_F(FeatureOutlineTest, KeepsDrawnCurvesInTheCallersCache) {
  PMxSingleFeatureOutline* outline = MakeSingle(1);
  CurveCache cache;
  EXPECT_EQ(Drawn(outline, &cache), "Curve Curve LineStrip ") << "from the cache, and once more by itself";
  // The curve is cached, the polyline is not.
  ASSERT_EQ(cache.size(), 1u);
  const GRxCurve* drawn = cache.begin()->second;
  EXPECT_EQ(drawn->Points().back(), OlGePoint3d(2, 0, 0));
  Drawn(outline, &cache);
  // The second drawing has to find the curve of the first and not replace it.
  EXPECT_EQ(cache.begin()->second, drawn);
  // The cache holds plain pointers, so its owner deletes the curves.
  delete drawn;
}

TEST_F(FeatureOutlineTest, BecomesItemsOfADisplayList) {
  PMxSingleFeatureOutline* outline = MakeSingle(1);
  const OlGeMatrix3d matrix = c_up;
  for (const OlGeMatrix3d* where : {static_cast<const OlGeMatrix3d*>(nullptr), &matrix}) {
    auto* graphics = RSe::New<TGxDisplayListNode>(document.Graphics());
    outline->BuildDisplayList(graphics->GetDisplayList(), where);
    EXPECT_EQ(graphics->GetDisplayList()->Size(), 3) << "a curve, and two pieces of a polyline";
    // The curve reaches x = 2 and the polyline y = 1, while z comes from the matrix alone: 5 with
    // it, 0 without.
    EXPECT_EQ(graphics->BoundingBox(nullptr).max, OlGePoint3d(2, 1, where ? 5 : 0));
  }
  outline->Transform(matrix);
  EXPECT_EQ(outline->Wires().Polylines()[0][2], OlGePoint3d(1, 1, 5));
  EXPECT_EQ(outline->GetBox().max, OlGePoint3d(1, 1, 1)) << "until it is refreshed";
}

struct Participants : AMxAssemblyFeatureOutline::Extra {
  // Puts each participant of an assembly feature five units up. Composites do not ask this hook.
  OlGeMatrix3d GetParticipantTransform(const AMxAssemblyFeatureOutline*, RSeRef<RDxFeature>) override { return c_up; }
};

TEST_F(FeatureOutlineTest, ShowsItsMembersWhereTheyBelong) {
  const Participants hook;
  auto* composite =
      Make<PMxCompositeFeatureOutline>(RSeRef<RDxBrowserCollector>(RSe::New<RDxBrowserCollector>(document.Model())), 8);
  auto* assembly =
      Make<AMxAssemblyFeatureOutline>(RSeRef<RDxAssemblyFeature>(RSe::New<RDxAssemblyFeature>(document.Model())), 9);
  PMxSingleFeatureOutline* member = MakeSingle(1);
  PMxSingleFeatureOutline* empty = MakeSingle(2);
  // A member with neither wires nor box, which must add no word to the drawing and not stretch the
  // box.
  empty->SetGeometry({}, {});
  for (PMxMemberOutline* outline :
       {static_cast<PMxMemberOutline*>(composite), static_cast<PMxMemberOutline*>(assembly)}) {
    EXPECT_TRUE(outline->GetBox().IsEmpty());
    EXPECT_EQ(Drawn(outline), "");
    outline->AddMember(member);
    outline->AddMember(empty);
    EXPECT_EQ(Drawn(outline), "Curve LineStrip ");
    // The member's box ends at z = 1. The assembly outline moves it by 5 to 6, the composite
    // leaves it where it is.
    EXPECT_EQ(outline->GetBox().max, OlGePoint3d(1, 1, outline == assembly ? 6 : 1));
    // Each was made with a model object of its own, but GetFeature does not return it.
    EXPECT_FALSE(outline->GetFeature().HasTarget());
  }
  EXPECT_TRUE(assembly->HasMember(member));

  EXPECT_FALSE(node->GetCompositeFeatureOutline(member)) << "not marked yet";
  // The question itself marks the member: nothing else happens between the two lookups, and the
  // second one finds the composite. The same question to the assembly outline had no such effect.
  EXPECT_TRUE(composite->HasMember(member));
  EXPECT_EQ(node->GetCompositeFeatureOutline(member), composite);
  PMxSingleFeatureOutline* other = MakeSingle(3);
  // Marked as composited, but no composite has it as a member, so there is nothing to find.
  other->SetComposited();
  EXPECT_FALSE(node->GetCompositeFeatureOutline(other));
}

// Leaves the outlines of features that go to themselves, or does what an application does.
struct Deleting : KWxComponentNode::Extra {
  bool deletes = false;
  void DeleteFeatureOutline(KWxComponentNode* node, RSeRef<RDxNode> feature, bool) override {
    PMxFeatureOutline* outline = deletes ? node->GetFeatureOutline(feature) : nullptr;
    if (!outline) return;
    // Released first, because the node's map owns the outline and would otherwise keep a pointer
    // to a deleted one.
    node->ReleaseFeatureOutline(outline);
    delete outline;
  }
};

TEST_F(FeatureOutlineTest, LeavesNothingDanglingWhenItsFeatureGoes) {
  Deleting hook;
  // The end has to be the same whether the outline goes by itself or the hook deletes it.
  for (const bool deletes : {false, true}) {
    hook.deletes = deletes;
    PMxSingleFeatureOutline* going = MakeSingle(1);
    PMxSingleFeatureOutline* staying = MakeSingle(2);
    auto* composite = Make<PMxCompositeFeatureOutline>(
        RSeRef<RDxBrowserCollector>(RSe::New<RDxBrowserCollector>(document.Model())), 3);
    auto* pattern = RSe::New<PMxMirrorPatternOutline>(
        node, RSeRef<KWxComponentNode>(node), RSeRef<RDxMirrorPattern>(RSe::New<RDxMirrorPattern>(document.Model())),
        false);
    ASSERT_TRUE(node->AddFeatureOutline(pattern->GetMirrorPattern(), 4, pattern));
    pattern->SetOccurrenceCount(2);
    for (PMxFeatureOutline* member :
         {static_cast<PMxFeatureOutline*>(going), static_cast<PMxFeatureOutline*>(staying)}) {
      composite->AddMember(member);
      pattern->AddMember(member);
    }
    // The pattern now shows the first outline twice: directly, and through the composite.
    pattern->AddMember(composite);

    // Taken beforehand, since deleting the feature also ends the outline, after which its pointer
    // must not be used.
    const RSeRef<RDxFeature> feature = going->GetFeature();
    delete feature.GetTarget();
    EXPECT_FALSE(node->GetFeatureOutline(1u));
    EXPECT_FALSE(node->GetFeatureOutline(feature));
    // The composite stays registered and keeps its other member, whereas the pattern loses both
    // the outline and the composite.
    EXPECT_EQ(composite->Members(), std::vector<PMxFeatureOutline*>{staying});
    EXPECT_EQ(pattern->Members(), std::vector<PMxFeatureOutline*>{staying}) << "nor the composite that showed it";
    // The one member left, in the same words as a single outline drawn with a cache.
    EXPECT_EQ(Drawn(pattern), "Curve Curve LineStrip ");
    // Starts from the beginning each time, since releasing removes the entry an iterator would
    // stand on. The second pass needs ids 1 to 4 free again.
    while (!node->FeatureOutlines().empty()) {
      PMxFeatureOutline* outline = node->FeatureOutlines().begin()->second.get();
      node->ReleaseFeatureOutline(outline);
      delete outline;
    }
  }
}

TEST_F(FeatureOutlineTest, IsToldToDropItsSubject) {
  PMxSingleFeatureOutline* outline = MakeSingle(1);
  const RSeRef<RDxFeature> feature = outline->GetFeature();
  // After this event the outline no longer observes its feature, so deleting the feature leaves it
  // registered.
  RSeEvent drop(feature, RSeEvent::DropSubject, true);
  RSeNotifier::NotifyOf(drop);
  delete feature.GetTarget();
  EXPECT_EQ(node->GetFeatureOutline(1u), outline);
}

struct Collecting : PMxFeatureOutlineCollector::Extra {
  PMxFeatureOutline* GetOutlineForNode(PMxFeatureOutlineCollector* collector, RSeRef<RDxNode> feature) override {
    // Adds an outline on the first request and finds the same one on later requests.
    if (!collector->Find(feature))
      collector->AddFeatureOutline(
          feature, new PMxSingleFeatureOutline(collector, RSeRef<RDxFeature>(feature), PMxFeatureOutline::Face));
    return collector->Find(feature);
  }
};

TEST_F(FeatureOutlineTest, IsGatheredByACollector) {
  auto* feature = RSe::New<RDxFeature>(document.Model());
  PMxFeatureOutlineCollector collector;
  EXPECT_FALSE(collector.GetOutlineForNode(feature));
  const Collecting hook;
  PMxFeatureOutline* outline = collector.GetOutlineForNode(feature);
  ASSERT_TRUE(outline);
  EXPECT_EQ(collector.GetOutlineForNode(feature), outline);
  // The feature has its outline already, so this one is refused. It still belongs to the node,
  // which registered it in MakeSingle.
  EXPECT_FALSE(collector.AddFeatureOutline(feature, MakeSingle(1)));
  delete feature;
  EXPECT_EQ(outline->GetFeatureType(), PMxFeatureOutline::Face) << "it observes nothing, so it stays";
}

TEST_F(FeatureOutlineTest, DumpsTypeAndFlags) {
  PMxSingleFeatureOutline* outline = MakeSingle(1);
  const auto dumped = [&] {
    RSeDumpAttrs attrs;
    outline->Dump_Attributes(attrs);
    std::string text;
    for (const auto& [name, value] : attrs.Attrs())
      if (name == u"FeatureType" || name == u"Flags") text += ToUtf8(value) + ' ';
    return text;
  };
  outline->SetComposited();
  outline->SetAssemblyFeatureFlag();
  EXPECT_EQ(dumped(), "General Composited AssemblyFeature ");
  // A type without a name: its entry disappears from the dump, the flags remain.
  outline->SetFeatureType(static_cast<PMxFeatureOutline::EFeatureType>(12));
  EXPECT_EQ(dumped(), "Composited AssemblyFeature ");
}

}  // namespace
