#include "bodydl/analysis/TGxToleranceAnalysisAttribute.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/services/IFx3daUtils.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/support/CachedEditTarget.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

namespace {

class Assembly : public IFxDocument {
  EType GetDocumentType() const override { return IFxDocument::Assembly; }
  bool IgnoresNeverVisible() const override { return false; }
};

class Annotations : public IFx3daUtils {
 public:
  std::vector<MIxDualCurrency> faces;

 private:
  void GetToleranceFaces(std::vector<MIxDualCurrency>& result, bool&) const override { result = faces; }
};

TEST(ToleranceStatus, ColoursTheFacesOfThePartThatIsEditedInItsAssembly) {
  using Status = TGxToleranceAnalysisAttribute::Status;
  ShownPart shown;
  Assembly assembly;
  Annotations annotations;
  RSeInterfaceSet& services = *RSe::InterfaceSet(&shown.document.Database());
  services.Add(UTxGuidForIFxDocument, &assembly);
  services.Add(UTxGuidForIFx3daUtils, &annotations);
  const auto analysis = PushAttr<TGxToleranceAnalysisAttribute>(shown.part.Node());
  for (const MIxFACE& face : mix::get_all_faces(shown.box.GetModelerBody()))
    annotations.faces.emplace_back(face, MIxDualCurrency::c_anyType);
  analysis->AddFaceStatus(annotations.faces[0], Status(0));
  analysis->AddFaceStatus(annotations.faces[1], Status(1));

  // Counts a face only if its colour, culling and slicing all match. Uncut faces hide their backs,
  // but a cut body is open to view, so there culling must be off and slices present.
  const auto countFaces = [&](std::int32_t status, bool isCut = false) {
    const GRxColor wanted = TGxToleranceAnalysisAttribute::GetColor(Status(status), false);
    shown.document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    return std::ranges::count_if(shown.view.Frame(GRxPrimitive::Triangles), [&](const GRxPrimitive& faces) {
      const std::int32_t hidden = isCut ? GRxCulling::Off : GRxCulling::HidesBackFaces;
      return faces.state->material.GetColor() == wanted && faces.state->faceCulling == hidden &&
             faces.view->slices.empty() != isCut;
    });
  };
  EXPECT_EQ(countFaces(0), 0);

  TGxScenePath edited;
  edited.Push(&shown.part.Node());
  PushAttr<TGxEditTargetAttr>(*shown.document.SceneRoot().GetTarget(), edited);
  // Of the six faces one was given status 0 and one status 1. The other four, which have none of
  // their own, must show the colour of status 2.
  for (const auto& [status, count] : {std::pair{0, 1}, {1, 1}, {2, 4}}) EXPECT_EQ(countFaces(status), count) << status;
  const auto section = PushAttr<TGxSceneSliceCapAttr>(shown.part.Node());
  section->SetPlane(0, OlGePlane({1, 0, 0}, OlGeVector3d::kXAxis));
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  EXPECT_EQ(countFaces(2, true), 4);
  section->SetSlicingMode(TGxSceneSliceCapAttr::Off);
  const CachedEditTarget cached(*shown.document.SceneRoot().GetTarget(), edited);
  EXPECT_EQ(countFaces(0), 1);
  // Without the assembly service the edit target alone is not enough, and the colours go.
  services.Remove(UTxGuidForIFxDocument);
  EXPECT_EQ(countFaces(0), 0);
}

}  // namespace
