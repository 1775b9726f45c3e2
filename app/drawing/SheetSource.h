#pragma once

// Something outside the drawings that they show, and that only takes note of its changes: many edits cost one update.
// Sheets have all of these catch up before they are drawn, picked, printed or saved.
class SheetSource {
 public:
  static void CatchUpAll();
  virtual void CatchUp() = 0;  // next to nothing while there is no news

  SheetSource(const SheetSource&) = delete;
  SheetSource& operator=(const SheetSource&) = delete;

 protected:
  SheetSource();
  ~SheetSource();
};
