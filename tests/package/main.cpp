// A part viewer: models a drilled plate and writes a picture of it.

#include "host/framework/ModelObjects.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

// Serves all body nodes: fills their display lists from the modeller.
class BodyNodes : public PMxBodyNode::Extra {
  void PopulateBodyDL(PMxBodyNode* node) override {
    const MIxBODY body = node->GetBody()->GetBody();
    TGxBodyDisplayList& list = *node->GetBodyDL();
    list.SetBody(body);
    for (const MIxFACE& face : mix::get_all_faces(body)) list.AddFace(face, nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) list.AddEdge(edge, nullptr, 0, true);
  }
} s_bodyNodes;

int main(int count, char** arguments) {
  // A document with a body in its model.
  RSeDatabase document;
  RSeSegment* model = document.CreateSegment(u"PmModelSegment");
  auto* body = RSe::New<RDxBody>(model);
  body->SetBody(mix::make_box(RSe::New<MIxPartition>(model), {8, 6, 2}));
  mix::set_hole(body->GetBody(), 1.6);

  // Its scene: a node for the part, and one for the body.
  RSeSegment* graphics = document.CreateSegment(u"PmGraphicsSegment");
  auto* part = RSe::New<PMxPartNode>(graphics, RSe::New<RDxPart>(model));
  part->AddChild(RSe::New<PMxBodyNode>(graphics, part, body, true, PMxBodyNode::None));

  // A view of it, as a picture.
  GRxDisplay display({0, 0, 400, 300});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(part, &view);
  view.GetCamera().SetPositionTargetUpVector({3, -7, 6}, {0, 0, 0}, {0, 0, 1});
  view.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  target.Clear(GRxBuffer::ColorAndDepth);
  walk.Frame();
  return target.SaveImage(FromUtf8(count > 1 ? arguments[1] : "part.png")) ? 0 : 1;
}
