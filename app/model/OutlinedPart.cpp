/*
 * Builds a square plate, one drilled hole and a circular pattern of that hole as features in the
 * model, then a component node that shows each of them through an outline. The pattern's outline
 * takes the hole's outline as its member, so the hole's has to exist first. The outlines are
 * refreshed once all are registered, and only after that does the component go below the scene
 * root.
 */
#include "app/model/OutlinedPart.h"

#include "app/model/Document.h"
#include "app/model/FeatureOutlinesNode.h"
#include "app/model/Features.h"
#include "framework/outlines/KWxComponentNode.h"
#include "framework/outlines/PMxPatternOutline.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/runtime/RSeNew.h"

namespace {

ToolFeature* MakeFeature(Document& document, const MIxBODY& tool) {
  auto* body = RSe::New<RDxBody>(document.Model());
  body->SetBody(tool);
  return RSe::New<ToolFeature>(document.Model(), body);
}

template <class Outline, class Feature, class... A>
Outline* AddOutline(KWxComponentNode* component, std::uint32_t id, Feature* feature, A... arguments) {
  auto* outline = RSe::New<Outline>(component, RSeRef<KWxComponentNode>(component), feature, arguments...);
  component->AddFeatureOutline(feature, id, outline);
  return outline;
}

}  // namespace

RSeRef<KWxComponentNode> MakeOutlinedPart(Document& document) {
  constexpr double side = 4, height = 0.5;
  ToolFeature* plate = MakeFeature(document, mix::make_box(document.Partition(), {side, side, height}));
  // Equal radii make the cone a cylinder, as high as the plate is thick. Its axis passes through
  // (3.3, 2), so the edge ends at x = 3.65, inside the side of 4.
  ToolFeature* hole = MakeFeature(document, mix::make_cone(document.Partition(), 0.35, 0.35, height,
                                                           OlGeMatrix3d::translation({side / 2 + 1.3, side / 2, 0})));
  auto* holes =
      RSe::New<CircularPattern>(document.Model(), hole, 6u, OlGePoint3d(side / 2, side / 2, 0), OlGeVector3d::kZAxis);

  auto* component = RSe::New<KWxComponentNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()), false);
  AddOutline<PMxSingleFeatureOutline>(component, 1, plate, PMxFeatureOutline::General);
  auto* drilled = AddOutline<PMxSingleFeatureOutline>(component, 2, hole, PMxFeatureOutline::SingleHole);
  AddOutline<PMxPolarPatternOutline>(component, 3, holes, false)->AddMember(drilled);
  for (const auto& [id, outline] : component->FeatureOutlines()) outline->Refresh();

  component->AddChild(RSe::New<FeatureOutlinesNode>(component, component));
  document.SceneRoot()->AddChild(component);
  return component;
}
