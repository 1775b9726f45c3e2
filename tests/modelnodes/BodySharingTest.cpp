/*
 * Checks when the drawing of one body may be reused for other occurrences, and how often a body
 * asks for the number of its instances. The fixture calls the body node directly: a drawing is
 * stored under one realize action and requested again under another. The free tests go through
 * BodyRequest and read the flags of the context it returns, or the statistic that was handed in.
 */
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/IFxDocument.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneEvents.h"
#include "host/scene/view/TGxInstancingStatistic.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "tests/modelnodes/BodyRequest.h"

#include <gtest/gtest.h>

namespace {

using Realization = TGxRealizationContext;

class BodySharingTest : public testing::Test {
 protected:
  // The path has to run from the scene root through the part to the body, as a real traversal
  // would build it. The sharing feature is switched for the whole class, so the destructor turns
  // it off again for later tests.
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

  // The second context takes over the same path, so the half opacity at the root is the difference
  // that must keep the stored drawing from being offered.
  const auto opacity = PushAttr<KWxBodyTransparencyAttr>(*document.SceneRoot().GetTarget(), 1, 0.5f);
  TGxRenderContext fresh(&shown.view.context);
  fresh.Path(render.Path());
  Realization other(&fresh);
  other.SetRealizeAction(Realization::OfferSharedNode);
  box.RealizeNode(&other);
  EXPECT_EQ(other.CurrentSpatialLODNode(), nullptr);

  drawing->SetStale(true);
  EXPECT_FALSE(IsOffered());
  EXPECT_FALSE(box.UseGeometrySharing());
}

TEST(BodySharing, OnlyThePartsOwnLookIsShared) {
  ShownPart shown;
  BodyRequest request(shown);
  const auto mayShare = [&] { return request.Ask(Realization::Realize).TestFlag(Realization::MayShareGeometry); };
  EXPECT_TRUE(mayShare());
  PMxPartDrawAttr other;
  request.Inputs().SetDrawAttr(&other);
  EXPECT_FALSE(mayShare());
  // The same foreign draw attribute is accepted once the statistics flag says that it belongs to
  // the part.
  request.render.GetStatistics()->flags = TGxRenderStatistics::DrawAttributeIsParts;
  EXPECT_TRUE(mayShare());
}

TEST(BodySharing, InstancesAreCountedOnceAndNotWhileTheBodyIsCapped) {
  struct Assembly : IFxDocument {
    EType GetDocumentType() const override { return IFxDocument::Assembly; }
    bool IgnoresNeverVisible() const override { return false; }
  } assembly;
  struct Counter : RSeObjectObserver {
    bool OnEvent(const RSeEvent* event) override {
      if (auto* question = dynamic_cast<const TGxInstancingDetectEvent*>(event)) {
        // The answer travels back inside the event, which observers receive as const, hence the
        // cast.
        const_cast<TGxInstancingDetectEvent*>(question)->SetCount(count);
        ++asked;
      }
      return false;
    }
    std::int32_t count = 0, asked = 0;
  };
  const struct {
    std::int32_t count;
    bool isCut;
    std::int32_t asked;
    // Two requests follow in each case. Six instances are asked for once and noted, five are asked
    // for once but not noted. An answer of 0 settles nothing, so the second request asks again. A
    // capped body never asks.
    std::size_t noted;
  } cases[] = {{6, false, 1, 1}, {5, false, 1, 0}, {0, false, 2, 0}, {6, true, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    ShownPart shown;
    Counter counter;
    counter.count = c.count;
    RSeNotifier::NotifyOnEventTo(RSeRef<PMxBodyNode>(&shown.box), ~RSeEventSet{}, &counter);
    RSe::InterfaceSet(&shown.box)->Add(UTxGuidForIFxDocument, &assembly);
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
    RSe::InterfaceSet(&shown.box)->Remove(UTxGuidForIFxDocument);
  }
}

}  // namespace
