#pragma once

#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ViewedModel.h"
#include "host/platform/SharedFile.h"

#include <optional>

// A designer's day with the roller stand: it is opened from its files and shown in four windows, which stay open. All
// throw std::runtime_error when a file cannot be read or written.
class ProjectSession {
 public:
  enum EWindow { PartWindow, AssemblyWindow, CachedWindow, SheetWindow };  // the panels of the canvas

  static void CreateFiles(const WString& folder, std::size_t scannedPoints);  // in place of all that is in the folder

  // Shows the cached window before anything else is opened. The canvas has four panels, and outlives the session.
  ProjectSession(const WString& folder, Canvas& canvas);

  const std::vector<WString>& FilesReadForCachedWindow() const { return m_readFirst; }
  CanvasView& View(EWindow window);

  void Draw();  // all windows
  void SetWindowOfBracket(double diameter);
  void Save();  // what was edited here; what somebody else has saved stays so

 private:
  void SaveDrawing();

  CachedWorkspace m_workspace;
  std::unique_ptr<CachedAssembly> m_stand;
  std::vector<WString> m_readFirst;
  std::optional<ViewedModel> m_model;
  std::optional<Drawing> m_drawing;
  SharedFile m_drawingFile;
  std::optional<CanvasView> m_cachedView, m_liveView, m_partView;
  std::optional<SheetView> m_sheetView;
};
