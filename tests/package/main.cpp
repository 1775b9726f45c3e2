#include "host/graphics/GRxDevice.h"
#include "host/graphics/GRxSoftwareTarget.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxDisplayListBuilder.h"
#include "host/scene/TGxDisplayListMesh.h"
#include "host/scene/TGxDisplayListNode.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxSceneWalk.h"

int main(int count, char** arguments) {
  // A document with one node in its scene.
  RSeDatabase document;
  RSeSegment* graphics = document.CreateSegment(u"PmGraphicsSegment");
  auto* root = RSe::New<TGxGroupNode>(graphics);
  auto* node = RSe::New<TGxDisplayListNode>(graphics);
  root->AddChild(node);

  // Something to see.
  const GRxPoint3f points[] = {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}};
  const GRxVector3f normals[] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  auto mesh = TGxDisplayListBuilder::GenItemMesh(node->GetDisplayList(), points, triangles, normals);
  mesh->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(graphics, GRxColor(0.8f, 0.3f, 0.2f, 1), 1));

  // A view of it, as a picture.
  GRxDisplay display({0, 0, 400, 300});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(root, &view);
  view.GetCamera().SetPositionTargetUpVector({0, -1, 2}, {0, 0, 0}, {0, 0, 1});
  view.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  target.Clear(2 | 4);
  walk.Frame();
  return target.SaveImage(FromUtf8(count > 1 ? arguments[1] : "box.png")) ? 0 : 1;
}
