#include "app/Picking.h"
#include "app/Document.h"
#include "app/InteractiveBody.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/scene/TGxFrustumContext.h"

#include <array>

namespace {

// What lies in a rectangle of a parallel view.
TGxFrustumContext Around(const GRxWorldCamera& camera, const Place& low, const Place& high) {
  const OlGeVector3d up = camera.ToWorld({0, 1, 0}) - camera.GetPosition();
  const OlGeVector3d right = camera.ToWorld({1, 0, 0}) - camera.GetPosition();
  TGxFrustumContext frustum;
  frustum.AddPlane(WindowPoint(camera, low), right);
  frustum.AddPlane(WindowPoint(camera, low), up);
  frustum.AddPlane(WindowPoint(camera, high), -right);
  frustum.AddPlane(WindowPoint(camera, high), -up);
  return frustum;
}

std::string NameOf(const MIxDualCurrency& identity) {
  return (identity.Type() == static_cast<std::int32_t>(MIxKind::Face) ? "face " : "edge ") +
         std::to_string(identity.GetId());
}

// A line through places of the view, in front of everything.
void DrawRed(View& view, Sheet& sheet, std::int32_t panel, const std::vector<Place>& places) {
  GRxDrawTarget& target = sheet.Target();
  const GRxPushedState state(&target);
  target.SetViewport(sheet.Panel(panel));
  target.SetCamera(view.Context().GetCamera());
  target.SetModelingMatrix({});
  target.EnableDepthTest(false);
  target.SetColor(GRxColor(0.85f, 0.1f, 0.1f, 1));
  target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, 2));
  std::vector<OlGePoint3d> points;
  for (const Place& place : places) points.push_back(WindowPoint(view.Context().GetCamera(), place));
  target.DrawLineStrip(points);
}

}  // namespace

SCENE(picking, "what lies under a cursor, and within a rectangle") {
  Document part;
  const MIxBODY plate = mix::make_box(part.Partition(), {8, 6, 2});
  mix::set_hole(plate, 1.6);
  auto* body = RSe::New<InteractiveBody>(part.Graphics(), plate);
  body->SetFaceMaterial(GRxMaterial(GRxColor(0.42f, 0.6f, 0.78f, 1)));
  part.SceneRoot()->AddChild(body);

  Sheet sheet(2, 2);
  std::string all;
  const auto draw = [&](std::int32_t panel, const Place& low, const Place& high) {
    View view(sheet, panel, part.SceneRoot());
    view.From({0.6, -1.4, 1.1});
    body->Highlight({});
    view.Draw();

    TGxSelectionContextBase pick(&view.Context());
    TGxFrustumContext frustum = Around(view.Context().GetCamera(), low, high);
    const bool isArea = low.x < high.x;
    if (isArea) pick.Frustum(&frustum);
    else AimAt(pick, low, 4);
    view.Walk().Select(&pick);

    std::vector<MIxDualCurrency> found;
    std::string names;
    for (const TGxSelectionContextBase::Hit& hit : pick.Hits()) {
      found.push_back(IdentityOf(*hit.selection));
      names += (names.empty() ? "" : ", ") + NameOf(found.back());
    }
    body->Highlight(found);
    view.Draw();
    constexpr double c_arm = 0.02;
    if (isArea) DrawRed(view, sheet, panel, {low, {high.x, low.y}, high, {low.x, high.y}, low});
    DrawRed(view, sheet, panel, {{low.x - c_arm, low.y}, {low.x + c_arm, low.y}});
    DrawRed(view, sheet, panel, {{low.x, low.y - c_arm}, {low.x, low.y + c_arm}});
    sheet.Caption(panel, FromUtf8(isArea ? std::to_string(found.size()) + " faces and edges" : names));
    all += (all.empty() ? "" : "; ") + names;
  };
  for (std::int32_t panel = 0; const Place& cursor : {Place{0.25, 0.65}, {0.5, 0.62}, {0.4, 0.455}})
    draw(panel++, cursor, cursor);
  draw(3, {0.8, 0.15}, {0.97, 0.6});
  pictures.Save(sheet, u"picking", all);
}
