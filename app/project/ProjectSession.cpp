/*
 * Writes the files of the stand, and in a session opens, shows, edits and saves them. The
 * constructor draws the cached window from the lightweight stand first and only then opens the
 * full documents, since the list of files read for that window must not contain theirs. Failures
 * surface through Require, which turns messages of the workspace into exceptions.
 */
#include "app/project/ProjectSession.h"

#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/Redraws.h"
#include "app/project/RollerStand.h"
#include "host/platform/Files.h"
#include "host/utility/UTx.h"

#include <stdexcept>

static constexpr const char16_t* c_drawing = u"stand.drawing";

// A new message counts as a failure even when the step itself reports success. `toldBefore` is the
// number of messages that were there before the step, so that old ones do not fail it.
static void Require(bool hasWorked, const Workspace& workspace, std::size_t toldBefore = 0) {
  if (workspace.Messages().size() > toldBefore) throw std::runtime_error(ToUtf8(workspace.Messages().back()));
  if (!hasWorked) throw std::runtime_error("no access to " + ToUtf8(workspace.PathOf(c_drawing)));
}

static void AimAtStand(CanvasView& view) { view.From({0.6, -1, 0.5}, BBox({-18, -15, -3}, {18, 15, 10})).Zoom(1.3); }

void ProjectSession::CreateFiles(const WString& folder, std::size_t scannedPoints) {
  DeleteFolder(folder);
  CachedWorkspace workspace(folder);
  RollerStand::Make(workspace, scannedPoints);
  // Declared before the drawing, so that it outlives the views in there that name this model.
  const ViewedModel model(RollerStand::c_name, *workspace.Find(RollerStand::c_name));
  Drawing drawing;
  RollerStand::DrawOn(drawing);
  Require(workspace.SaveAll() && ReplaceFile(workspace.PathOf(c_drawing), drawing.Save()), workspace);
}

ProjectSession::ProjectSession(const WString& folder, Canvas& canvas)
    : m_workspace(folder),
      m_stand(m_workspace.OpenLightWeight(RollerStand::c_name)),
      m_drawingFile(m_workspace.PathOf(c_drawing)) {
  Require(true, m_workspace);
  AimAtStand(m_cachedView.emplace(canvas, CachedWindow, &m_stand->Root()));
  m_stand->ShowIn(m_cachedView->Walk(), m_cachedView->Context());
  m_cachedView->Draw();
  m_readFirst = m_workspace.FilesRead();

  AimAtStand(m_liveView.emplace(canvas, AssemblyWindow, &m_stand->Root()));
  CachedAssembly::ShowModelsIn(m_liveView->Walk());

  Document* bracket = m_workspace.Open(RollerStand::c_bracket);
  std::vector<std::uint8_t> sheet;
  Require(m_drawingFile.Read(sheet), m_workspace);
  m_partView.emplace(canvas, PartWindow, bracket->SceneRoot())
      .From({0.45, -1, 0.3}, BBox({-6, -1, -7.5}, {7.5, 2, 3.5}));

  m_model.emplace(RollerStand::c_name, *m_workspace.Open(RollerStand::c_name));
  // The checksum is that of the drawing as it would be saved now, not of the bytes just read,
  // because SaveDrawing hands over a checksum of the same form.
  m_drawingFile.SetUnedited(Checksum(m_drawing.emplace(sheet).Save()));
  m_sheetView.emplace(canvas, SheetWindow, *m_drawing);
}

CanvasView& ProjectSession::View(EWindow window) {
  // In the order of EWindow, whose value is the index.
  CanvasView* views[] = {&*m_partView, &*m_liveView, &*m_cachedView, &*m_sheetView};
  return *views[window];
}

void ProjectSession::Draw() {
  const PointCloud table = PointCloud::AllIn(*m_workspace.Open(RollerStand::c_name)).at(0);
  m_partView->Draw();
  DrawSettled(*m_liveView, table);
  DrawSettled(*m_cachedView, table);
  m_sheetView->Draw();
}

void ProjectSession::SetWindowOfBracket(double diameter) { RollerStand::SetWindow(m_workspace, *m_drawing, diameter); }

void ProjectSession::Save() {
  const std::size_t told = m_workspace.Messages().size();
  // Throws before the drawing is written when the models cannot be saved.
  Require(m_workspace.SaveAll(), m_workspace, told);
  SaveDrawing();
}

void ProjectSession::SaveDrawing() {
  const RSeBytes bytes = m_drawing->Save();
  SharedFile::Patience patience;
  const SharedFile::EOutcome outcome = m_drawingFile.Save(
      Checksum(bytes), [&]() -> const RSeBytes& { return bytes; }, {}, patience);
  if (outcome == SharedFile::HasChanged)
    throw std::runtime_error(ToUtf8(c_drawing) + " was saved by somebody else meanwhile, and stays so");
  // Measured against the present count no message is new, so the outcome alone decides.
  Require(outcome != SharedFile::Failed, m_workspace, m_workspace.Messages().size());
}
