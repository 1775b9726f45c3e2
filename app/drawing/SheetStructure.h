#pragma once

#include "app/drafting/Tables.h"
#include "app/drawing/Plot.h"
#include "app/drawing/StoredValue.h"
#include "host/geometry/OlGeRegion.h"

#include <numbers>

// What the sheet itself, its forms, views and sketches hold. Places are centimetres on paper, from the origin of the
// sheet or view that they stand in; the sizes that tables state are millimetres.
namespace sheet {

// --- The sheet and its forms -----------------------------------------------------------------------------------------

struct Paper {
  double width = 42, height = 29.7;
  STORES(width, height)

  BBox Box() const { return {{}, {width, height, 0}}; }
  BBox Frame() const { return {{2, 1, 0}, {width - 1, height - 1, 0}}; }  // wider on the left, for filing
  void Fill(TGxDisplayList& list) const;                                  // its boundary, and its colour
};

// A frame with centring marks.
struct PlainBorder {
  Paper paper = {};
  STORES(paper)
  Plot Draw() const;
};

// With zones of 50 mm from the middle: numbers from the left, letters from the top.
struct ZonedBorder {
  Paper paper = {};
  STORES(paper)
  Plot Draw() const;
};

struct Title {
  static constexpr double c_width = 18, c_height = 3.6;
  OlGePoint3d corner = {};  // the lower right one
  WString owner = {}, title = {}, number = {}, revision = {}, drawnBy = {}, approvedBy = {}, date = {}, tolerances = {};
  WString scale = u"1:1", page = u"1/1";
  STORES(corner, owner, title, number, revision, drawnBy, approvedBy, date, tolerances, scale, page)
  Plot Draw() const;
};

// --- Tables ----------------------------------------------------------------------------------------------------------

struct Parts {
  struct Part {
    std::int32_t quantity = 1;
    WString name = {}, number = {}, material = {};
    STORES(quantity, name, number, material)
  };
  OlGePoint3d corner = {};  // the lower left one; it is as wide as the title block
  std::vector<Part> parts = {};
  STORES(corner, parts)
  Plot Draw() const;
};

struct Holes {
  struct Hole {
    WString tag = {};
    double x = 0, y = 0, diameter = 0;
    STORES(tag, x, y, diameter)
  };
  OlGePoint3d corner = {};  // the upper left one, as of those below
  std::vector<Hole> holes = {};
  double width = 10;
  STORES(corner, holes, width)
  Plot Draw() const;
};

struct Revisions {
  struct Revision {
    WString index = {}, change = {}, date = {};
    STORES(index, change, date)
  };
  OlGePoint3d corner = {};
  std::vector<Revision> revisions = {};
  double width = 11;
  STORES(corner, revisions, width)
  Plot Draw() const;
};

// Columns of equal width; the first row has the headings.
struct Cells {
  OlGePoint3d corner = {};
  WString title = {};
  std::vector<std::vector<WString>> rows = {};
  double width = 6;
  STORES(corner, title, rows, width)
  Plot Draw() const;
};

// --- Views and what is drawn in them ---------------------------------------------------------------------------------

// Moves all that stands in it. Its border shows only while it is highlighted.
struct ViewFrame {
  static constexpr std::uint32_t c_borderId = 1;
  OlGePoint3d origin = {};
  BBox extent = {};
  WString label = {};  // in the middle above the extent
  double scale = 1;    // at which its content was drawn
  double labelHeight = 0.5;
  STORES(origin, extent, label, scale, labelHeight)

  OlGeMatrix3d Place() const { return OlGeMatrix3d::translation(origin - OlGePoint3d()); }
  void Fill(TGxDisplayList& list) const;
};

// Each is an item of its own, and is picked by itself.
struct Curves {
  struct Curve {
    Layer layer = Layer::Outline;
    std::vector<OlGePoint3d> points = {};
    STORES(layer, points)
  };
  std::vector<Curve> curves = {};
  STORES(curves)

  Curves& Add(Layer layer, const Figure& lines);
  void Fill(TGxDisplayList& list) const;
};

// What the loops go around counter-clockwise; holes run the other way.
struct HatchedArea {
  std::vector<OlGeLoop> loops = {};
  double angle = std::numbers::pi / 4, spacing = 0.25;
  STORES(loops, angle, spacing)
  Plot Draw() const;
};

struct FilledArea {
  OlGeLoop outline = {};
  GRxColor color = {0, 0, 0, 1};
  STORES(outline, color)
};

// Along the first curve of a sketch, which it follows. The section is seen towards the left of that curve.
struct CuttingLine {
  RSeRef<DLxSketchInstance> sketch = {};
  WString letter = {};
  STORES(sketch, letter)
  Plot Draw() const;
};

struct DetailCircle {
  OlGePoint3d centre = {};
  double radius = 1;
  WString letter = {};  // beside it, in that direction
  double letterAngle = std::numbers::pi / 4;
  STORES(centre, radius, letter, letterAngle)
  Plot Draw() const;
};

}  // namespace sheet
