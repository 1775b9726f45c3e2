// A part viewer: models a drilled plate, cuts it open, picks the face under a pixel, and writes a picture in which that
// face is lit up.
//
//   viewer plate.png plate.document

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/PartObjects.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/walk/TGxSceneViewObserver.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>
#include <string>

// Null for a node that shows no body of the model.
MIxBODY ModelerBodyOf(RSeRef<RDxBody> model) { return model.HasTarget() ? model->GetBody() : MIxBODY(); }

// Serves all body nodes.
class BodyNodes : public PMxBodyNode::Extra {
 public:
  BodyNodes() : Extra(true) {}

 private:
  // To be drawn: fills the display list from the modeller.
  void PopulateBodyDL(PMxBodyNode* node) override {
    const MIxBODY body = ModelerBodyOf(node->GetBody());
    TGxBodyDisplayList& list = *node->GetBodyDL();
    list.SetBody(body);
    for (const MIxFACE& face : mix::get_all_faces(body)) list.AddFace(face, nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) list.AddEdge(edge, nullptr, 0, true);
  }

  // To be told apart: takes the modeller's number.
  void CtorInit(PMxBodyNode* node, RSeRef<RDxBody> body) override {
    node->SetNodeId(MIxDualCurrency(ModelerBodyOf(body), MIxDualCurrency::c_anyType).GetId());
  }

  // To be picked: says which of the things that the ray meets count. Here faces do.
  void Select(PMxBodyNode* node, TGxSelectionContextBase* pick) override {
    TGxDisplayListSelector selector;
    node->GetBodyDL()->Select(pick, &selector);
    for (const TGxSelection& hit : selector.Hits())
      if (auto* entity = dynamic_cast<TGxBodyDLEntity*>(hit.GetItem().GetTarget()); entity && !entity->IsEdge())
        pick->TakeHit(new TGxSelection(hit.GetItem(), pick->NetXform() * hit.GetPoint()));
  }
} s_bodyNodes;

struct Picked {
  PMxBodyNode* body = nullptr;  // null on a mesh
  MIxDualCurrency face;
  TGxScenePath path;  // to the occurrence
};

// The foremost face that is seen. What is cut away is not picked.
Picked PickAt(const GRxCamera::Ray& ray, TGxSceneWalk& walk, TGxGraphicsContext& view) {
  TGxSelectionContextBase pick(&view);
  pick.PickPoint(ray.origin);
  pick.PickDirection(ray.direction);
  pick.OnlyForemost(true);
  walk.Select(&pick);

  Picked picked;
  double nearest = INFINITY;
  for (const auto& [selection, path] : pick.Hits()) {
    const double distance = selection->GetPoint().distanceTo(ray.origin);
    if (distance >= nearest) continue;
    nearest = distance;
    const auto* entity = dynamic_cast<TGxBodyDLEntity*>(selection->GetItem().GetTarget());  // null on a mesh
    picked = {RSe::Cast<PMxBodyNode>(path.Top().GetTarget()), entity ? entity->GetEntity() : MIxDualCurrency(), path};
  }
  return picked;
}

// Draws a face once more, on top of the picture, as far as it shows there.
class Highlight : public TGxSceneViewObserver {
 public:
  Highlight(TGxSceneNode* root, const Picked& picked) : TGxSceneViewObserver(root), m_picked(picked) {}

  void OnRenderScene(TGxGraphicsContext* view) override {
    constexpr std::int32_t c_aboveTheBodys = 100;  // priority
    TGxColorMaterialPrimAttr blue(GRxMaterial(GRxColor(0, 0.5f, 1, 1)), c_aboveTheBodys);
    TGxDepthPriorityPrimAttr onTop(1, c_aboveTheBodys);
    const GRxPushedState state(view->GetDrawTarget());
    if (!TGxDataUtil::EnterOccurrence(m_picked.path, *view)) return;  // hidden meanwhile
    TGxSceneContext occurrence(view);
    occurrence.Path(m_picked.path);
    TGxFaceCullingPrimAttr hidden(m_picked.body->HiddenSidesOfHighlight(occurrence), c_aboveTheBodys);
    TGxPrimAttrCtx::Scope scope(*view->GetPrimAttrCtx(), view->GetDrawTarget());
    scope.Apply(blue);
    scope.Apply(onTop);
    scope.Apply(hidden);
    m_picked.body->DrawFace(m_picked.face, view, view->GetPrimAttrCtx());
  }

 private:
  Picked m_picked;
};

int main(int count, char** arguments) try {
  if (count < 2 || count > 3) throw std::runtime_error("usage: viewer PICTURE [DOCUMENT]");

  // A document with a body in its model.
  RSeDatabase document;
  RSeSegment* model = document.CreateSegment(u"PmModelSegment");
  auto* body = RSe::New<RDxBody>(model);
  body->SetBody(mix::make_box(RSe::New<MIxPartition>(model), {8, 6, 2}));
  mix::set_hole(body->GetBody(), 1.6);

  // Its scene: a node for the part, and one for the body. The front half is cut away.
  RSeSegment* graphics = document.CreateSegment(u"PmGraphicsSegment");
  auto* part = RSe::New<PMxPartNode>(graphics, RSe::New<RDxPart>(model));
  part->AddChild(RSe::New<PMxBodyNode>(graphics, part, body, true, PMxBodyNode::None));
  const auto section = PushAttr<TGxSceneSliceCapAttr>(*part);
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));

  // A view of it.
  const CRect window(0, 0, 400, 300);
  GRxDisplay display(window);
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(part, &view);
  view.GetCamera().SetPositionTargetUpVector({3, -7, 6}, {0, 0, 0}, {0, 0, 1});
  view.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  const auto draw = [&] {
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
  };
  draw();

  // A click into the hole.
  const Picked picked = PickAt(view.GetCamera().GetRayThrough(200, 120, window), walk, view);
  if (!picked.body) throw std::runtime_error("the click has met no body");
  std::printf("face %d of body %u\n", picked.face.GetId(), picked.body->GetNodeId());
  Highlight highlight(part, picked);
  walk.AddObserver(&highlight);
  draw();
  walk.RemoveObserver(&highlight);

  // The document, with the triangles that a viewer without a modeller needs.
  graphics->AddRoot(part);
  part->ReFacetBeforeSaving();
  if (count == 3 && !ReplaceFile(FromUtf8(arguments[2]), document.Save()))
    throw std::runtime_error(std::string("cannot write ") + arguments[2]);
  if (!target.SaveImage(FromUtf8(arguments[1]))) throw std::runtime_error(std::string("cannot write ") + arguments[1]);
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
