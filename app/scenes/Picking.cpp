/*
 * Picks in a drawing of a holed box, at three cursors and within one rectangle, and shows the
 * result in a panel each. A panel is drawn once to give the pick its view; the hits then go into a
 * Selection that observes the walk, and a second drawing shows them. DrawRed finally lays the
 * cursor or the rectangle over the picture, and the names of all hits are collected for the
 * report.
 */
#include "app/view/Picking.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/lists/TGxFrustumContext.h"

namespace {

using Hits = std::vector<TGxSelectionContextBase::Hit>;

// What lies in a rectangle of a parallel view.
Hits PickWithin(CanvasView& view, const Place& low, const Place& high) {
  const GRxWorldCamera& camera = view.Context().GetCamera();
  // ToWorld turns a point of the camera's space into one of the world, so taking away the camera's
  // position leaves only the direction of its axis.
  const OlGeVector3d up = camera.ToWorld({0, 1, 0}) - camera.GetPosition();
  const OlGeVector3d right = camera.ToWorld({1, 0, 0}) - camera.GetPosition();
  TGxFrustumContext frustum;
  // The normals point inwards: right and up at the low corner, left and down at the high one. All
  // four planes run along the line of sight, which fits a parallel view only. There is no plane in
  // front or behind, so things at every depth can be hit.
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
void DrawRed(CanvasView& view, Canvas& canvas, std::int32_t panel, const std::vector<Place>& places) {
  GRxDrawTarget& target = canvas.Target();
  // Keeps the changes below, such as the missing depth test, from reaching later drawings on the
  // same target.
  const GRxPushedState state(&target);
  target.SetViewport(canvas.Panel(panel));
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

  Canvas canvas(2, 2);
  std::string all;
  const auto draw = [&](std::int32_t panel, const Place& low, const Place& high) {
    Selection selection(document.SceneRoot());
    CanvasView view(canvas, panel, document.SceneRoot());
    view.From({0.6, -1.4, 1.1}).Draw();

    // A cursor is passed as two equal places, so a rectangle is recognised by its width: 0.8 to
    // 0.97 is an area, 0.25 to 0.25 is not.
    const bool isArea = low.x < high.x;
    const Hits hits = isArea ? PickWithin(view, low, high) : PickAt(view, low);
    selection.Add(hits);
    view.Walk().AddObserver(&selection);
    view.Draw();
    constexpr double c_arm = 0.02;
    // The first corner is repeated at the end to close the outline.
    if (isArea) DrawRed(view, canvas, panel, {low, {high.x, low.y}, high, {low.x, high.y}, low});
    // The two strokes cross at low, which is the cursor, or the first corner of a rectangle.
    DrawRed(view, canvas, panel, {{low.x - c_arm, low.y}, {low.x + c_arm, low.y}});
    DrawRed(view, canvas, panel, {{low.x, low.y - c_arm}, {low.x, low.y + c_arm}});

    std::string names;
    for (const auto& hit : hits) names += (names.empty() ? "" : ", ") + NameOf(IdentityOf(*hit.selection));
    // For a rectangle the caption has only the number of hits; their names still go into the
    // report.
    canvas.Caption(panel, FromUtf8(isArea ? std::to_string(hits.size()) + " faces and edges" : names));
    all += (all.empty() ? "" : "; ") + names;
  };
  for (std::int32_t panel = 0; const Place& cursor : {Place{0.25, 0.65}, {0.5, 0.62}, {0.4, 0.455}})
    draw(panel++, cursor, cursor);
  draw(3, {0.8, 0.15}, {0.97, 0.6});
  pictures.Save(canvas, u"picking", all);
}
