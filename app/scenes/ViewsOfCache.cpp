/*
 * Saves a gearbox to disk, opens it again from its graphics cache and draws three views of it on a
 * titled sheet. It then clicks on three points of the model and writes into the caption what was
 * hit and how many part files were opened. Saving and viewing use separate workspaces, so the
 * second starts with nothing in memory. Failures to save, to open from the cache or to hit
 * something end the scene with an exception.
 */
#include "app/assembly/SampleAssemblies.h"
#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/SampleForms.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/ViewPicks.h"
#include "app/scenes/Scenes.h"
#include "host/platform/Files.h"

#include <algorithm>
#include <stdexcept>

using sheet::ModelView;
using sheet::Projection;

namespace {

void SaveGearbox(const WString& folder) {
  // Clears away files of an earlier run, so that what is opened later was written by this one.
  DeleteFolder(folder);
  CachedWorkspace workspace(folder);
  const Gearbox gearbox(workspace);
  // The last message of the workspace is taken as the reason.
  if (!workspace.SaveAll()) throw std::runtime_error(ToUtf8(workspace.Messages().back()));
}

Projection Seen(const OlGeVector3d& from, const OlGePoint3d& origin, const WString& label) {
  return {.model = Gearbox::c_name,
          .origin = origin,
          .from = from,
          .focus = {0, 0, 3},
          .scale = 0.5,
          .label = label,
          .showsHidden = false,
          .isRaster = true};
}

// Highlights what the view shows at that point of the model, and names its occurrence.
WString Click(SheetView& window, ViewHighlight& highlight, const Projection& view, const OlGePoint3d& inModel) {
  // Needs a window that has been drawn. The point goes from the model to the eye, then by the
  // view's scale and origin onto the sheet.
  const OlGePoint3d seen = view.ToEye() * inModel;
  const auto hits = window.Pick(view.origin + OlGeVector3d(seen.x, seen.y, 0) * view.scale);
  // The type and the instance come from the first hit, while the highlight gets the whole list.
  const auto* picked = hits.empty() ? nullptr : dynamic_cast<const ViewPick*>(&*hits.front().selection);
  if (!picked) throw std::runtime_error("nothing of the gearbox is there");
  highlight.Add(hits);
  WString ids;
  // The path of ids from the outside in, as in "3 > 1"; the first one has no sign before it.
  for (const std::uint32_t id : picked->Occurrence()) ids += Format(ids.empty() ? u"%u" : u" > %u", id);
  return (dynamic_cast<const PickedBody*>(picked) ? u"body of instance " : u"edge of instance ") + ids;
}

}  // namespace

SCENE(cacheddrawing, "a sheet of a gearbox from its graphics cache, with bodies and an edge picked; no part is read") {
  const WString folder = u"out/cacheddrawing";
  SaveGearbox(folder);
  CachedWorkspace workspace(folder);
  const std::unique_ptr<CachedAssembly> gearbox = workspace.OpenLightWeight(Gearbox::c_name);
  // A gearbox that opened without its cache would also give pictures, but would prove nothing
  // here, so it counts as a failure.
  if (!gearbox || !gearbox->IsFromCache()) throw std::runtime_error(ToUtf8(workspace.Messages().back()));
  // Gets a plain pointer to the cached assembly, which is declared earlier and so lives longer
  // than the model.
  const ViewedModel model(Gearbox::c_name, *workspace.Open(Gearbox::c_name), gearbox.get());

  Drawing drawing;
  sheet::Title title = SampleTitle(u"Gearbox", u"NP-3300-00", u"2026-04-09");
  // Text in the title block, not tied to the views: it has to change together with the 0.5 in
  // Seen.
  title.scale = u"1:2";
  drawing.AddForms(title);
  const Projection front = Seen({0, -1, 0}, {11.5, 21, 0}, u"Front");
  Projection top = Seen({0, 0, 1}, {11.5, 10, 0}, u"Top"), shaded = Seen({0.5, -1, 0.6}, {30, 17, 0}, u"Pictorial");
  // Seen from straight above, z is the line of sight and cannot also be up.
  top.up = OlGeVector3d::kYAxis;
  shaded.isShaded = true;
  for (const Projection& view : {front, top, shaded}) drawing.Add<ModelView>(view);

  Canvas canvas(1, 1, 1704, 1240);
  // Declared before the window and so destroyed after it, since the observer is not taken off the
  // walk.
  ViewHighlight highlight(drawing.SceneRoot());
  SheetView window(canvas, 0, drawing);
  // Shows the whole paper with a margin, and draws it before the first click.
  window.Show({{-0.3, -1.1, 0}, drawing.Paper().Box().max + OlGeVector3d(0.3, 0.3, 0)}).Draw();
  window.Walk().AddObserver(&highlight);
  constexpr double c_shaft = Gearbox::c_centreDistance / 2;
  WString told = u"picked: " + Click(window, highlight, shaded, {-c_shaft, 0, 8.5});
  told += u", " + Click(window, highlight, top, {c_shaft, 2.7, Gearbox::c_top});
  told += u", " + Click(window, highlight, top, {0, -Gearbox::c_halfWidth, Gearbox::c_top});
  window.Draw();

  const auto isPart = [](const WString& name) { return name.ends_with(u".part"); };
  told += Format(u"; part files opened: %u",
                 static_cast<std::uint32_t>(std::ranges::count_if(workspace.FilesRead(), isPart)));
  canvas.Caption(0, told);
  pictures.Save(canvas, u"cacheddrawing", ToUtf8(told));
}
