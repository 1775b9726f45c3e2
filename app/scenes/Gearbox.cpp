/*
 * Builds a gearbox from documents in files and draws it picked, cut, loaded again, and loaded with
 * one part missing. The first two panels use the assembly in memory; the other two open the folder
 * in a new workspace each, so everything has to be saved before them. The scene deletes the
 * housing's file between those two and writes it back at the end.
 */
#include "app/assembly/SampleAssemblies.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <stdexcept>

namespace {

constexpr OlGeVector3d c_gearboxFrom{0.5, -1.5, 0.62};
constexpr double c_zoom = 1.08;

// "instance 7 in instance 2"
WString NameOf(const InstanceIds& occurrence) {
  // The ids come from the outside in, and each is put in front of the text so far: 2 gives
  // "instance 2", then 7 gives "instance 7 in instance 2". No ids give an empty text.
  WString name;
  for (const std::uint32_t id : occurrence)
    name = Format(name.empty() ? u"instance %u" : u"instance %u in ", id) + name;
  return name;
}

void DrawWithPick(Canvas& canvas, std::int32_t panel, Assembly& gearbox) {
  CanvasView view(canvas, panel, &gearbox.Node());
  view.From(c_gearboxFrom).Zoom(c_zoom).Draw();
  // The point is fixed in the view, so another direction, zoom or canvas size can make it hit a
  // different part.
  const auto hits = PickAt(view, {0.335, 0.745});
  Selection selection(&gearbox.Node());
  selection.Add(hits);
  // The selection takes part as an observer of the walk, so the picked part is marked in the
  // second drawing; the first one served the picking.
  view.Walk().AddObserver(&selection);
  view.Draw();
  canvas.Caption(panel, hits.empty() ? u"nothing is picked" : u"picked: " + NameOf(OccurrenceAlong(hits.front().path)));
}

void DrawCut(Canvas& canvas, std::int32_t panel, Assembly& gearbox) {
  const auto section = PushAttr<TGxSceneSliceCapAttr>(gearbox.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({}, OlGeVector3d::kYAxis));
  CanvasView(canvas, panel, &gearbox.Node()).From(c_gearboxFrom, gearbox.KnownBounds()).Zoom(c_zoom).Draw();
  canvas.Caption(panel, u"one plane cuts the whole");
  // The section hangs on the assembly's node and not on the view, so it would cut later views of
  // this assembly as well.
  gearbox.Node().DetachAttribute(section);
}

// As another session finds it.
void DrawFromFiles(Canvas& canvas, std::int32_t panel, const WString& folder) {
  Workspace workspace(folder);
  const std::optional<Assembly> gearbox = workspace.OpenAssembly(Gearbox::c_name);
  if (!gearbox) throw std::runtime_error(ToUtf8(workspace.Messages().back()));
  CanvasView view(canvas, panel, &gearbox->Node());
  view.From(c_gearboxFrom, gearbox->KnownBounds()).Zoom(c_zoom);
  // Counted before and after the drawing, because parts may be read when they are first drawn.
  // With 1 file after opening and 9 after drawing, the caption says 1 and 8 more.
  const auto toOpen = static_cast<std::uint32_t>(workspace.FilesRead().size());
  view.Draw();
  const auto toDraw = static_cast<std::uint32_t>(workspace.FilesRead().size()) - toOpen;
  // Any message takes the place of the counts, which is how the panel with the deleted housing
  // tells what is missing.
  canvas.Caption(panel, workspace.Messages().empty()
                            ? Format(u"loaded: %u file read to open it, %u more to draw it", toOpen, toDraw)
                            : workspace.Messages().front());
}

}  // namespace

SCENE(assembly, "a gearbox made of documents in files: picked, cut, loaded again, and with a part missing") {
  const WString folder = u"out/gearbox";
  DeleteFolder(folder);
  Workspace workspace(folder);
  Gearbox gearbox(workspace);
  const InstanceIds bolts = gearbox.assembly.InstancesOf(gearbox.bolts);
  // The indices 5 and 10 need at least eleven bolts.
  gearbox.assembly.SetHidden({bolts[5]}, true);
  gearbox.assembly.SetColor({bolts[10]}, {0.85f, 0.15f, 0.12f, 1});
  if (!workspace.SaveAll()) throw std::runtime_error(ToUtf8(workspace.Messages().back()));

  Canvas canvas(2, 2, 760, 560);
  DrawWithPick(canvas, 0, gearbox.assembly);
  DrawCut(canvas, 1, gearbox.assembly);
  DrawFromFiles(canvas, 2, folder);
  // This removes the file alone. The workspace still holds the document, so Save below can write
  // it back and leave the folder complete.
  DeleteFile(workspace.PathOf(u"housing.part"));
  DrawFromFiles(canvas, 3, folder);
  workspace.Save(u"housing.part");
  pictures.Save(canvas, u"assembly", "its documents are in " + ToUtf8(folder));
}
