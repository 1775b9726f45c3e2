/*
 * Four scenes save a test assembly to a folder, open it again and draw it, to tell what its
 * graphics cache can show without the models. Each scene starts with SaveRig, so that nothing left
 * by an earlier run is drawn. Session then opens the rig in a workspace of its own, while DrawLive
 * opens the same documents as models for comparison. The captions count the files a workspace has
 * read so far, so the order of opening, deleting and drawing is part of what a picture shows.
 */
#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedPreview.h"
#include "app/cached/CachedWorkspace.h"
#include "app/cached/TestRig.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <algorithm>
#include <numbers>
#include <stdexcept>

namespace {

constexpr std::int32_t c_panelWidth = 800, c_panelHeight = 560;
const BBox c_whole({-31, -20, -2}, {31, 20, 10});

// The workspace and the rig live just for this call, so whatever is drawn later has to come from
// the written files. A save that succeeds but leaves a message still throws.
void SaveRig(const WString& folder) {
  DeleteFolder(folder);
  CachedWorkspace workspace(folder);
  const TestRig rig(workspace);
  if (!workspace.SaveAll() || !workspace.Messages().empty())
    throw std::runtime_error(ToUtf8(workspace.Messages().back()));
}

// Works on its own copy of the names, so the workspace keeps its record. The name is added when
// there is exactly one: "part files opened: 1 (x.part)", but for none or two the number alone.
WString PartsRead(const Workspace& workspace) {
  std::vector<WString> parts = workspace.FilesRead();
  std::erase_if(parts, [](const WString& name) { return !name.ends_with(u".part"); });
  return Format(u"part files opened: %u", static_cast<std::uint32_t>(parts.size())) +
         (parts.size() == 1 ? u" (" + parts[0] + u")" : u"");
}

// The rig as another session finds it.
struct Session {
  // A rig that opens but does not come from the cache is refused too; otherwise a panel drawn from
  // models could pass for a cached one.
  explicit Session(const WString& folder) : workspace(folder), rig(workspace.OpenLightWeight(TestRig::c_name)) {
    if (!rig || !rig->IsFromCache()) throw std::runtime_error(ToUtf8(workspace.Messages().back()));
  }

  // ShowIn has to come before the drawing, as it ties the rig to the walk and context of this one
  // view. The caption is put together after the drawing, so part files opened by the drawing
  // itself are counted.
  void Draw(Canvas& canvas, std::int32_t panel, const WString& caption, const BBox& box = c_whole) {
    CanvasView view(canvas, panel, &rig->Root());
    rig->ShowIn(view.Walk(), view.Context());
    view.From(TestRig::c_from, box).Zoom(1.1).Draw();
    canvas.Caption(panel, caption + u"; " + PartsRead(workspace));
  }

  // Must stay declared before the rig: members are initialised in this order and the rig is opened
  // from the workspace. They are destroyed in reverse, so the rig goes first.
  CachedWorkspace workspace;
  std::unique_ptr<CachedAssembly> rig;
};

// The caller's prepare gets the root before the view exists, which lets a scene attach a section
// first. The workspace is new for each call, so the caption counts the files of this panel alone.
template <class Prepare>
void DrawLive(Canvas& canvas, std::int32_t panel, const WString& folder, const BBox& box, Prepare prepare) {
  Workspace workspace(folder);
  const Assembly rig = workspace.OpenAssembly(TestRig::c_name).value();
  prepare(rig.Node());
  CanvasView(canvas, panel, &rig.Node()).From(TestRig::c_from, box).Zoom(1.1).Draw();
  canvas.Caption(panel, u"from the models; " + PartsRead(workspace));
}

void DrawPick(Canvas& canvas, std::int32_t panel, Session& session) {
  CanvasView view(canvas, panel, &session.rig->Root());
  session.rig->ShowIn(view.Walk(), view.Context());
  view.From(TestRig::c_from, BBox({2, -2, 0}, {22, 14, 9})).Draw();
  // Positions are fractions of the view, so this is its middle. The path of the first hit becomes
  // a chain of ids: 2 and then 7 read "2 > 7". Without a hit the chain stays empty.
  const auto hits = PickAt(view, {0.5, 0.5});
  WString ids;
  for (const std::uint32_t id : hits.empty() ? InstanceIds() : OccurrenceAlong(hits.front().path))
    ids += Format(ids.empty() ? u"%u" : u" > %u", id);
  canvas.Caption(panel, u"closer; picked in the middle: instance " + ids + u"; " + PartsRead(session.workspace));
}

}  // namespace

SCENE(cached, "a test rig from its models and from its graphics cache, also when the files of its parts have gone") {
  const WString folder = u"out/cached";
  SaveRig(folder);
  Canvas canvas(2, 2, c_panelWidth, c_panelHeight);
  DrawLive(canvas, 0, folder, c_whole, [](AMxAssmNode&) {});
  // This session is a temporary and ends with the statement, before any part file is deleted.
  Session(folder).Draw(canvas, 1, u"from the cache");

  CachedWorkspace files(folder);
  // The documents are copied because the range-for keeps the copy alive, whereas the result of
  // ReadCache that holds the list may be gone before the first pass.
  for (const CGx::CacheFile::Document& document : std::vector(files.ReadCache(TestRig::c_name).value().file->documents))
    if (document.path.ends_with(u".part")) DeleteFile(files.PathOf(document.path));
  // Opened after the deletion, so neither opening nor drawing can fall back on a part file.
  Session session(folder);
  session.Draw(canvas, 2, u"with all part files deleted");
  DrawPick(canvas, 3, session);
  pictures.Save(canvas, u"cached", ToUtf8(PartsRead(session.workspace)));
}

SCENE(cachededit, "one part of a cached assembly is drilled twice; while it is busy the view waits") {
  const WString folder = u"out/cachededit";
  SaveRig(folder);
  Session session(folder);
  Canvas canvas(2, 2, c_panelWidth, c_panelHeight);
  const BBox pads({4, -19, -1}, {31, 2, 4});

  session.Draw(canvas, 0, u"as cached: the assembly has drilled one pad", pads);
  // Set inside the block below but used again after it, so the session's workspace must keep the
  // pad's document loaded.
  PMxBodyNode* pad = nullptr;
  {
    // The document is busy until the block ends. Panel 1 has to be drawn inside the block, after
    // the hole has changed, and panel 2 outside it, or the two would not show the waiting and the
    // catching up.
    const BusyDocument command(*session.workspace.Open(TestRig::c_pad));
    pad = &TestRig::PadBody(session.workspace);
    Part::SetHole(*pad, 0.5);
    session.Draw(canvas, 1, u"the pad is being drilled: the view waits", pads);
  }
  session.Draw(canvas, 2, u"the command is over: all pads follow", pads);
  Part::SetHole(*pad, 1);
  session.Draw(canvas, 3, u"drilled wider", pads);
  pictures.Save(canvas, u"cachededit", ToUtf8(PartsRead(session.workspace)));
}

SCENE(cachedsection, "a cached assembly is cut and capped by one plane and by two, beside the live one") {
  const WString folder = u"out/cachedsection";
  SaveRig(folder);
  Canvas canvas(2, 2, c_panelWidth, c_panelHeight);
  const BBox gearbox({-28, -2, -2}, {-4, 16, 10});
  // A turn of 20 degrees, which makes the first plane's normal about (-0.34, 0.94, 0), aslant to
  // the gearbox.
  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(std::numbers::pi / 9, OlGeVector3d::kZAxis);
  std::string read;
  for (const std::int32_t row : {0, 1}) {
    // One function cuts both the live root and the cached one, so the two panels of a row differ
    // just in where their graphics come from. Both planes are set in either row; the mode decides
    // whether the second one counts.
    const auto cut = [&](AMxAssmNode& root) {
      const auto section = PushAttr<TGxSceneSliceCapAttr>(root);
      section->SetSlicingMode(row == 0 ? TGxSceneSliceCapAttr::OnePlane : TGxSceneSliceCapAttr::CutByBoth);
      section->SetPlane(0, OlGePlane({-16, 7, 0}, turned * OlGeVector3d::kYAxis));
      section->SetPlane(1, OlGePlane({0, 0, 3}, -OlGeVector3d::kZAxis));
    };
    DrawLive(canvas, 2 * row, folder, gearbox, cut);
    Session session(folder);
    cut(session.rig->Root());
    session.Draw(canvas, 2 * row + 1, u"from the cache", gearbox);
    // Overwritten by each row, so the note saved with the picture tells of the second row's
    // session.
    read = ToUtf8(PartsRead(session.workspace));
  }
  pictures.Save(canvas, u"cachedsection", read);
}

SCENE(cachedpreview, "a third gearbox follows the pointer and is placed, drawn from its cache alone") {
  const WString folder = u"out/cachedpreview";
  SaveRig(folder);
  Session session(folder);
  Canvas canvas(2, 2, c_panelWidth, c_panelHeight);
  const BBox room({-31, -34, -2}, {31, 20, 20});
  // The turn is applied first and the shift second, so a gearbox turns about its own origin and
  // not about that of the rig.
  const auto at = [](double x, double y, double z, double turn) {
    return OlGeMatrix3d::translation({x, y, z}) * OlGeMatrix3d::rotation(turn, OlGeVector3d::kZAxis);
  };
  // Evaluated as an argument, before Draw runs: documents read by that very drawing appear in the
  // next caption, unlike the part files, which Draw counts afterwards.
  const auto withFiles = [&](const WString& caption) {
    return caption + Format(u"; documents read: %u", static_cast<std::uint32_t>(session.workspace.FilesRead().size()));
  };
  session.Draw(canvas, 0, withFiles(u"the rig"), room);
  {
    // The preview lasts until the block ends, so it is gone before the real gearbox is placed.
    // MoveTo and Place get the same matrix, and panels 2 and 3 should therefore look alike.
    CachedPreview preview(*session.rig, Gearbox::c_name, at(-18, -30, 8, 0.9));
    if (!preview.IsShown()) throw std::runtime_error("the gearbox has no cache");
    session.Draw(canvas, 1, withFiles(u"a preview"), room);
    preview.MoveTo(at(8, -29, 0, 0));
    session.Draw(canvas, 2, withFiles(u"moved"), room);
  }
  session.rig->Edit().Place(Gearbox::c_name, at(8, -29, 0, 0));
  session.Draw(canvas, 3, withFiles(u"placed"), room);
  pictures.Save(canvas, u"cachedpreview", ToUtf8(PartsRead(session.workspace)));
}
