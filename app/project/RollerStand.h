#pragma once

#include "host/utility/WString.h"

class Drawing;
class Workspace;

// One product with something of everything: a roller between two brackets on a scanned base, standing on the scan of a
// machine table. The bracket has a sketch, work geometry and annotations, and below its bore a window.
struct RollerStand {
  static constexpr const char16_t *c_name = u"stand.assembly", *c_bracket = u"bracket.part";
  static constexpr double c_firstWindow = 1.2;  // its diameter

  // The documents, which are not saved yet, and the file of the table. Throws std::runtime_error when that fails.
  static void Make(Workspace& workspace, std::size_t scannedPoints);

  // On an empty A3 sheet, of the viewed model that has the assembly's name.
  static void DrawOn(Drawing& drawing);

  // What a parametric modeller would do: the sketch's circle, the body's hole and the dimension on the sheet.
  static void SetWindow(Workspace& workspace, Drawing& drawing, double diameter);
};
