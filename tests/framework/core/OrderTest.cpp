// Libraries that derive from a class find its virtual operations by their places.

#include "bodydl/analysis/TGxAnalysisStyle.h"
#include "bodydl/solid/TGxBodyDLFaceter.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

// A place in the class's table; other compilers than these lay out pointers to operations in their own ways.
#if defined(__x86_64__) && defined(__GNUC__)

template <class Class, class Operation>
std::ptrdiff_t PlaceOf(Operation Class::*operation) {
  std::ptrdiff_t place;
  std::memcpy(&place, &operation, sizeof place);
  return place;
}

TEST(Operations, KeepTheirOrder) {
  using View = DLxHLRViewNode::Extra;
  using Feature = KWxClientFeatureNode::Extra;
  const struct {
    const char* name;
    std::vector<std::ptrdiff_t> places;
  } classes[] = {
      {"the hook of views",
       {PlaceOf(&View::GetEdgeItems), PlaceOf(&View::PopulateTesselations), PlaceOf(&View::LoadCachedGraphics),
        PlaceOf(&View::IsPreview), PlaceOf(&View::IsViewLabelVisible), PlaceOf(&View::GetPrintScale),
        PlaceOf(&View::GetBrowserViewName), PlaceOf(&View::DrawToIDBuffer), PlaceOf(&View::GetChromaKey),
        PlaceOf(&View::GetReferenceDataState), PlaceOf(&View::GetModelRoot), PlaceOf(&View::GetRepresentationData),
        PlaceOf(&View::IsRefBodyShaded), PlaceOf(&View::GetUFRxInstance), PlaceOf(&View::IsDeferredUpdateDocument)}},
      {"the hook of client features",
       {PlaceOf(&Feature::Erased), PlaceOf(&Feature::UpdateCache), PlaceOf(&Feature::IsTessaly),
        PlaceOf(&Feature::BuildSceneNode), PlaceOf(&Feature::GetEditTargetScenePath)}},
      {"views",
       {PlaceOf<DLxHLRViewNode, void(TGxGraphicsContext*, bool)>(&DLxHLRViewNode::DrawViewBorder),
        PlaceOf(&DLxHLRViewNode::GetSheetInfo), PlaceOf(&DLxHLRViewNode::GetVisibleEdgeStyle)}},
      {"bodies",
       {PlaceOf(&PMxBodyNode::ReFacetBeforeSaving), PlaceOf(&PMxBodyNode::PrepareForProgramaticSave),
        PlaceOf(&PMxBodyNode::PopulateBodyDL), PlaceOf(&PMxBodyNode::PopulateBodyOutline),
        PlaceOf(&PMxBodyNode::ShouldDrawBodyOutline)}},
      {"analysis styles",
       {PlaceOf(&TGxAnalysisStyle::Invalidate), PlaceOf(&TGxAnalysisStyle::OnApply),
        PlaceOf(&TGxAnalysisStyle::SetMaxFacetLength), PlaceOf(&TGxAnalysisStyle::ColorsFaces)}},
      {"faceters",
       {PlaceOf(&TGxBodyDLFaceter::EndFaceting), PlaceOf(&TGxBodyDLFaceter::GetBoundingBox),
        PlaceOf(&TGxBodyDLFaceter::SetBuilder), PlaceOf(&TGxBodyDLFaceter::HasRunOutOfTime)}},
  };
  for (const auto& [name, places] : classes) EXPECT_TRUE(std::ranges::is_sorted(places)) << name;
}

#endif

TEST(Hooks, HaveOneTableEach) {
  EXPECT_EQ(sizeof(KWxWeldbeadInstanceNode::Extra), sizeof(KWxWeldbeadNode::Extra));
  EXPECT_EQ(sizeof(KWxSimulationInstanceNode::Extra), sizeof(KWxSimulationNode::Extra));
}

}  // namespace
