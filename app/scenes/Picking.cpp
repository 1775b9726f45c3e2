#include "app/Picking.h"
#include "app/Document.h"
#include "app/Part.h"
#include "app/Scenes.h"
#include "app/Sheet.h"
#include "host/modeler/MIxPartition.h"
#include "host/scene/TGxFrustumContext.h"

namespace {

using Hits = std::vector<TGxSelectionContextBase::Hit>;

// What lies in a rectangle of a parallel view.
Hits PickWithin(View& view, const Place& low, const Place& high) {
  const GRxWorldCamera& camera = view.Context().GetCamera();
  const OlGeVector3d up = camera.ToWorld({0, 1, 0}) - camera.GetPosition();
  const OlGeVector3d right = camera.ToWorld({1, 0, 0}) - camera.GetPosition();
  TGxFrustumContext frustum;
  frustum.AddPlane(WindowPoint(camera, low), right);
  frustum.AddPlane(WindowPoint(camera, low), up);
  frustum.AddPlane(WindowPoint(camera, high), -right);
  frustum.AddPlane(WindowPoint(camera, high), -up);
  TGxSelectionContextBase pick(&view.Context());
  pick.Frustum(&frustum);
  view.Walk().Select(&pick);
  return pick.Hits();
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
  Document document;
  Part part(document);
  part.SetHole(part.Add(mix::make_box(document.Partition(), {8, 6, 2}), {0.85f, 0.84f, 0.8f, 1}), 1.6);

  Sheet sheet(2, 2);
  std::string all;
  const auto draw = [&](std::int32_t panel, const Place& low, const Place& high) {
    Selection selection(document.SceneRoot());
    View view(sheet, panel, document.SceneRoot());
    view.From({0.6, -1.4, 1.1}).Draw();

    const bool isArea = low.x < high.x;
    const Hits hits = isArea ? PickWithin(view, low, high) : PickAt(view, low);
    selection.Add(hits);
    view.Walk().AddObserver(&selection);
    view.Draw();
    constexpr double c_arm = 0.02;
    if (isArea) DrawRed(view, sheet, panel, {low, {high.x, low.y}, high, {low.x, high.y}, low});
    DrawRed(view, sheet, panel, {{low.x - c_arm, low.y}, {low.x + c_arm, low.y}});
    DrawRed(view, sheet, panel, {{low.x, low.y - c_arm}, {low.x, low.y + c_arm}});

    std::string names;
    for (const auto& hit : hits) names += (names.empty() ? "" : ", ") + NameOf(IdentityOf(*hit.selection));
    sheet.Caption(panel, FromUtf8(isArea ? std::to_string(hits.size()) + " faces and edges" : names));
    all += (all.empty() ? "" : "; ") + names;
  };
  for (std::int32_t panel = 0; const Place& cursor : {Place{0.25, 0.65}, {0.5, 0.62}, {0.4, 0.455}})
    draw(panel++, cursor, cursor);
  draw(3, {0.8, 0.15}, {0.97, 0.6});
  pictures.Save(sheet, u"picking", all);
}
