#pragma once

#include "app/drawing/Drawing.h"
#include "app/drawingviews/ViewedModel.h"
#include "app/model/Document.h"
#include "app/model/Part.h"

// A bracket with its bush, open as the model "bearing block". The bore runs along y, and z is up.
struct BearingBlock {
  static constexpr const char16_t* c_name = u"bearing block";
  static constexpr OlGePoint3d c_focus{0, 0.9, 0};  // on the axis, in the middle of the bracket

  Document document;
  Part part{document};
  PMxBodyNode& bracket = AddBracket();
  PMxBodyNode& bush = AddBush();
  ViewedModel model{c_name, document};

  // On an empty A3 sheet: three views, a section, a detail of it, a shaded picture, and dimensions.
  void DrawOn(Drawing& drawing) const;

 private:
  PMxBodyNode& AddBracket();
  PMxBodyNode& AddBush();
};
