/*
 * Checks when a drawing of a body may serve other occurrences too, and how the body learns how
 * many of them there are. The tests drive RealizeNode, whose work depends on the action set in the
 * context: KeepSharedNode hands the context's drawing to the body, OfferSharedNode puts a fitting
 * one back into the context, and Realize settles whether sharing is allowed. Counter plays the
 * assembly that answers the body's question about instances, and it has to be gone before the body
 * is.
 */
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "host/framework/model/IFxDocument.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneEvents.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/view/TGxInstancingStatistic.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "tests/modelnodes/body/BodyRequest.h"

#include <gtest/gtest.h>

namespace {

using Realization = TGxRealizationContext;

class BodySharingTest : public testing::Test {
 protected:
  // The path runs from the root of the scene through the part to the box. SharedLevels is a static
  // switch and not one of this context, so the destructor has to turn it off again for later
  // tests.
  BodySharingTest() {
    for (TGxSceneNode* node :
         std::initializer_list<TGxSceneNode*>{document.SceneRoot().GetTarget(), &part.Node(), &box})
      render.Push(node);
    Realization::EnableFeature(Realization::SharedLevels, true);
  }
  ~BodySharingTest() override { Realization::EnableFeature(Realization::SharedLevels, false); }

  bool IsOffered() {
    context.SetRealizeAction(Realization::OfferSharedNode);
    box.RealizeNode(&context);
    return context.CurrentSpatialLODNode() == drawing;
  }

  ShownPart shown;
  Document& document = shown.document;
  Part& part = shown.part;
  PMxBodyNode& box = shown.box;
  TGxRenderContext render{&shown.view.context};
  Realization context{&render};
  ISpatialLODNode* drawing = new ISpatialLODNode;  // the cache deletes it
};

TEST_F(BodySharingTest, ADrawingIsOfferedToOccurrencesThatLookTheSame) {
  EXPECT_FALSE(IsOffered());
  context.CurrentSpatialLODNode(drawing);
  context.SetFlag(Realization::MayShareGeometry, true);
  context.SetRealizeAction(Realization::KeepSharedNode);
  box.RealizeNode(&context);
  EXPECT_TRUE(IsOffered());

  // The opacity sits on the root, above the body, so the look changes although the body and its
  // path do not. The new render context takes over the path alone.
  const auto opacity = PushAttr<KWxBodyTransparencyAttr>(*document.SceneRoot().GetTarget(), 1, 0.5f);
  TGxRenderContext fresh(&shown.view.context);
  fresh.Path(render.Path());
  Realization other(&fresh);
  other.SetRealizeAction(Realization::OfferSharedNode);
  box.RealizeNode(&other);
  EXPECT_EQ(other.CurrentSpatialLODNode(), nullptr);

  // The context still holds the drawing from the last offer, so a false answer means that the body
  // took it out again, and not only that it added nothing.
  drawing->SetStale(true);
  EXPECT_FALSE(IsOffered());
  EXPECT_FALSE(box.UseGeometrySharing());
}

TEST_F(BodySharingTest, CachedOccurrencesOfOneLookShareADrawingOfTheirOwn) {
  TGxCachedGraphicsSceneNode leaf;
  TGxCompiledSceneNode ofCached(&leaf, nullptr, {}, {}), ofLive(&box, nullptr, {}, {});
  const auto standUnder = [&](PMxPartDrawAttr& look, TGxCompiledSceneNode& compiled) {
    render.SetCompiledAttribute(new PMxCompiledBodyAttribute(render));
    PMxCompiledBodyAttribute::Of(render)->SetDrawAttr(&look);
    render.CompiledSceneNode(&compiled);
  };
  // Two style objects of one name, so that shaded and alsoShaded differ in the objects they point
  // to but not in what these say.
  FWxRenderingStyle brass(u"Brass"), copy(u"Brass");
  PMxPartDrawAttr shaded(&brass, &brass), alsoShaded(&copy, &copy), wires(&brass, &brass);
  wires.SetDrawMode(PMxPartDrawAttr::WireFrame);
  context.SetFlag(Realization::SharesPerDrawAttribute, true);

  standUnder(shaded, ofCached);
  context.SetRealizeAction(Realization::Realize);
  box.RealizeNode(&context);
  EXPECT_TRUE(context.TestFlag(Realization::DrawAttributeNodeChosen));
  context.CurrentSpatialLODNode(drawing);
  context.SetFlag(Realization::MayShareGeometry, true);
  context.SetRealizeAction(Realization::KeepSharedNode);
  box.RealizeNode(&context);

  standUnder(alsoShaded, ofCached);
  EXPECT_TRUE(IsOffered());
  standUnder(wires, ofCached);
  EXPECT_FALSE(IsOffered());
  // The look is the one that was just offered a drawing. Only the compiled node differs, which now
  // stands for a live body.
  standUnder(alsoShaded, ofLive);
  EXPECT_FALSE(IsOffered());
}

TEST(BodySharing, DrawAttributesThatSayTheSameHaveOneKey) {
  Document document;
  const RSeRef<FWxRenderingStyle> style = RSe::New<FWxRenderingStyle>(document.Graphics(), u"Brass");
  const auto copy = [&] { return FWxRenderingStyle::CreateStyle(RSe::TransientSegment(), u"Brass", 0, style); };
  const RSeRef<FWxRenderingStyle> brass = copy(), sameBrass = copy(), darkBrass = copy();
  darkBrass->SetRenderAttributes(GRxMaterial(GRxColor(0.3f, 0.2f, 0, 1)));

  const std::uint64_t key = PMxPartDrawAttr(brass, brass).DrawingKey();
  EXPECT_EQ(PMxPartDrawAttr(sameBrass, sameBrass).DrawingKey(), key);
  EXPECT_NE(PMxPartDrawAttr(darkBrass, brass).DrawingKey(), key);
  EXPECT_NE(PMxPartDrawAttr(brass, darkBrass).DrawingKey(), key);
  for (const auto change : std::initializer_list<void (*)(PMxPartDrawAttr&)>{
           [](PMxPartDrawAttr& look) { look.SetDrawMode(PMxPartDrawAttr::WireFrame); },
           [](PMxPartDrawAttr& look) { look.SetAttrLevel(PMxPartDrawAttr::Body); },
           [](PMxPartDrawAttr& look) { look.SetPriority(2); }}) {
    PMxPartDrawAttr other(brass, brass);
    change(other);
    EXPECT_NE(other.DrawingKey(), key);
  }
  // The copies were made in the transient segment and are deleted by hand here. The style they
  // were made from stays with the document.
  for (const auto& made : {brass, sameBrass, darkBrass}) delete made.GetTarget();
}

TEST(BodySharing, OnlyThePartsOwnLookIsShared) {
  ShownPart shown;
  BodyRequest request(shown);
  const auto mayShare = [&] { return request.Ask(Realization::Realize).TestFlag(Realization::MayShareGeometry); };
  EXPECT_TRUE(mayShare());
  PMxPartDrawAttr other;
  request.Inputs().SetDrawAttr(&other);
  EXPECT_FALSE(mayShare());
  // The other attribute is still set. The flag, which says that it is the part's own, is all that
  // makes sharing possible again.
  request.render.GetStatistics()->flags = TGxRenderStatistics::DrawAttributeIsParts;
  EXPECT_TRUE(mayShare());
}

// Has a body stand in an assembly that holds it so many times.
class Counter : public RSeObjectObserver, private IFxDocument {
 public:
  std::int32_t asked = 0;

  // Listens to every event of the body and enters itself among the body's interfaces as its
  // document. The destructor takes that entry out, because the body outlives the counter in these
  // tests and would keep a dangling pointer.
  Counter(PMxBodyNode& body, std::int32_t count) : m_services(*RSe::InterfaceSet(&body)), m_count(count) {
    RSeNotifier::NotifyOnEventTo(RSeRef<PMxBodyNode>(&body), ~RSeEventSet{}, this);
    m_services.Add(UTxGuidForIFxDocument, this);
  }
  ~Counter() override { m_services.Remove(UTxGuidForIFxDocument); }

 private:
  EType GetDocumentType() const override { return IFxDocument::Assembly; }
  bool IgnoresNeverVisible() const override { return false; }
  // The answer travels back inside the event, hence the const_cast. False is returned for the
  // question as for any other event.
  bool OnEvent(const RSeEvent* event) override {
    if (auto* question = dynamic_cast<const TGxInstancingDetectEvent*>(event)) {
      const_cast<TGxInstancingDetectEvent*>(question)->SetCount(m_count);
      ++asked;
    }
    return false;
  }

  RSeInterfaceSet& m_services;
  std::int32_t m_count;
};

TEST(BodySharing, InstancesAreCountedOnceAndNotWhileTheBodyIsCapped) {
  // Each case asks for Realize twice. The answers 6 and 5 are remembered, so one question is
  // enough, but only 6 is noted in the statistic. The answer 0 is not remembered and the question
  // comes again. A capped body does not ask at all.
  const struct {
    std::int32_t count;
    bool isCut;
    std::int32_t asked;
    std::size_t noted;
  } cases[] = {{6, false, 1, 1}, {5, false, 1, 0}, {0, false, 2, 0}, {6, true, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    ShownPart shown;
    Counter counter(shown.box, c.count);
    PushAttr<TGxSceneSliceCapAttr>(shown.part.Node())->SetSlicingMode(c.isCut);
    shown.view.context.EnableFeature(TGxGraphicsContext::DetectsInstancing, true);
    TGxInstancingStatistic statistic;
    BodyRequest request(shown);
    request.context.SetFlag(Realization::MayRetain, true);
    request.context.InstancingStatistic(&statistic);
    request.Ask(Realization::Realize);
    request.Ask(Realization::Realize);
    EXPECT_EQ(counter.asked, c.asked);
    EXPECT_EQ(statistic.Counts().size(), c.noted);
  }
}

// The part may stand in quite another assembly next time.
TEST(BodySharing, TheCountOfInstancesIsNotSaved) {
  const auto isCounted = [](Document& document, std::int32_t count) {
    PMxBodyNode& body = *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget();
    RecordedView view(document);
    view.context.EnableFeature(TGxGraphicsContext::DetectsInstancing, true);
    Counter counter(body, count);
    BodyRequest request(document, body, view.context);
    request.context.SetFlag(Realization::MayRetain, true);
    request.Ask(Realization::Realize);
    return counter.asked > 0;
  };
  // The counts lie on either side of the step between 5 and 6. The second call finds the answer
  // remembered. Saving makes the body in memory forget it too, which is why the last line expects
  // a new question there.
  for (const std::int32_t count : {2, 20}) {
    SCOPED_TRACE(count);
    ShownPart shown;
    ASSERT_TRUE(isCounted(shown.document, count));
    ASSERT_FALSE(isCounted(shown.document, count));
    Document loaded(shown.part.Save());
    EXPECT_TRUE(isCounted(loaded, count));
    EXPECT_TRUE(isCounted(shown.document, count));
  }
}

}  // namespace
