#pragma once

#include "app/drafting/Dimensions.h"
#include "app/drafting/Symbols.h"
#include "app/drawing/Plot.h"
#include "app/drawing/StoredValue.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <numbers>

// What the dimensions, symbols and notes of a sheet hold. Places are centimetres on paper, from the origin of the sheet
// or view that they stand in. Dimensions measure between their places; the sizes that are stated are millimetres.
namespace sheet {

// --- Dimensions ------------------------------------------------------------------------------------------------------

// How a measured value is written.
struct Wording {
  WString prefix = {}, suffix = {};
  double upper = 0, lower = 0;  // deviations
  bool isExact = false;
  double scale = 1;    // of the view
  double leftOut = 0;  // by its break, between the places that are measured: centimetres of the model
  STORES(prefix, suffix, upper, lower, isExact, scale, Since<1>(leftOut))

  DimensionText Of(const WString& value) const;
  DimensionText OfLength(double onPaper, const WString& sign = {}) const;
};

struct Length {
  OlGePoint3d from = {}, to = {};
  OlGeVector3d direction = OlGeVector3d::kXAxis;
  OlGePoint3d place = {};
  Wording wording = {};
  STORES(from, to, direction, place, wording)
  Plot Draw() const;
};

struct Angle {
  OlGePoint3d vertex = {}, first = {}, second = {}, place = {};
  Wording wording = {};
  STORES(vertex, first, second, place, wording)
  Plot Draw() const;
};

struct Radius {
  OlGePoint3d centre = {};
  double radius = 0;
  OlGePoint3d place = {};
  Wording wording = {};
  STORES(centre, radius, place, wording)
  Plot Draw() const;
};

struct Diameter : Radius {
  Plot Draw() const;
};

// Dimensions along a row of points. `place` is on the line of the first, or where the values of ordinates begin.
struct Stations {
  std::vector<OlGePoint3d> points = {};
  OlGeVector3d direction = OlGeVector3d::kXAxis;
  OlGePoint3d place = {};
  Wording wording = {};
  double breakAt = 0;  // how far from the first point: what the wording says to be left out counts across this place
  STORES(points, direction, place, wording, Since<1>(breakAt))

  DimensionText ValueOf(const OlGePoint3d& from, const OlGePoint3d& to) const;
};
struct Chain : Stations {  // from each to the next
  Plot Draw() const;
};
struct Baselines : Stations {  // from the first to each, one outside the other
  Plot Draw() const;
};
struct Ordinates : Stations {  // the same without dimension lines
  Plot Draw() const;
};

// One of those by itself: how far `to` lies from `from`.
struct OneOrdinate : Length {
  Plot Draw() const;
};

// A dimension in a pictorial view: it lies in a plane in space.
template <class Flat>
struct InSpace {
  Flat flat = {};
  OlGeMatrix3d plane = {};
  STORES(flat, plane)

  void Fill(TGxDisplayList& list) const {
    flat.Draw().AddTo(list);
    list.SetTransform(plane);
  }
};

// --- Centres ---------------------------------------------------------------------------------------------------------

struct Axis {
  OlGePoint3d from = {}, to = {};  // of the feature; the line runs on a little
  STORES(from, to)
  Plot Draw() const;
};

struct Cross {
  OlGePoint3d centre = {};
  double radius = 0;
  STORES(centre, radius)
  Plot Draw() const;
};

// A pitch circle, and a radial line through each hole.
struct HoleCircle {
  OlGePoint3d centre = {};
  std::vector<OlGePoint3d> holes = {};
  double holeRadius = 0;
  STORES(centre, holes, holeRadius)
  Plot Draw() const;
};

// --- Symbols ---------------------------------------------------------------------------------------------------------

struct Tolerance {
  LeaderPoints leader = {};
  std::vector<WString> cells = {};
  STORES(leader, cells)
  Plot Draw() const { return ToleranceFrame(leader, cells, c_sheetStyle); }
};

struct DatumFeature {
  OlGePoint3d foot = {}, box = {};
  WString letter = {};
  STORES(foot, box, letter)
  Plot Draw() const { return DatumSymbol(foot, box, letter, c_sheetStyle); }
};

struct Target {
  LeaderPoints leader = {};
  WString area = {}, name = {};
  STORES(leader, area, name)
  Plot Draw() const { return DatumTargetSymbol(leader, area, name, c_sheetStyle); }
};

struct Finish {
  OlGePoint3d tip = {};
  WString requirement = {};
  SurfaceProcess process = SurfaceProcess::Machined;
  OlGeVector3d outwards = OlGeVector3d::kYAxis;
  bool isGeneral = false;  // for all surfaces without a symbol of their own
  STORES(tip, requirement, process, outwards, isGeneral)
  Plot Draw() const {
    return isGeneral ? GeneralSurfaceSymbol(tip, process, requirement, c_sheetStyle)
                     : SurfaceSymbol(tip, outwards, process, requirement, c_sheetStyle);
  }
};

struct Seam {
  LeaderPoints leader = {};
  WeldSeam seam = {};
  STORES(leader, seam.shape, seam.size, seam.length, seam.sides, seam.isAllAround, seam.isOnSite, seam.process)
  Plot Draw() const { return WeldSymbol(leader, seam, c_sheetStyle); }
};

struct Tag {
  LeaderPoints leader = {};
  WString text = {};
  BalloonShape shape = BalloonShape::Circle;
  bool endsInside = false;  // of an outline, with a dot; else on it, with an arrow
  STORES(leader, text, shape, endsInside)
  Plot Draw() const;
};

// --- Notes -----------------------------------------------------------------------------------------------------------

// Lines of text are parted by '\n'.
struct Text {
  OlGePoint3d at = {};
  WString text = {};
  STORES(at, text)
  Plot Draw() const { return Paragraph(text, at, c_sheetStyle); }
};

struct Remark {
  LeaderPoints leader = {};
  WString text = {};
  STORES(leader, text)
  Plot Draw() const { return Leader(leader, text, c_sheetStyle); }
};

// In a box. On the screen, a construction line shows what it is anchored to.
struct BoxedRemark : Remark {
  Plot Draw() const;
};

// With a tolerance below it.
struct ToleratedRemark {
  Remark remark = {};
  std::vector<WString> cells = {};
  STORES(remark, cells)
  Plot Draw() const;
};

struct Drilling {
  LeaderPoints leader = {};
  std::int32_t count = 1;
  double diameter = 0, depth = 0;  // 0: through
  WString fit = {};
  STORES(leader, count, diameter, depth, fit)
  Plot Draw() const;
};

struct Thread {
  LeaderPoints leader = {};
  double diameter = 0, pitch = 0;
  WString fit = {};
  STORES(leader, diameter, pitch, fit)
  Plot Draw() const;
};

struct Chamfer {
  LeaderPoints leader = {};
  double size = 0, angle = std::numbers::pi / 4;
  STORES(leader, size, angle)
  Plot Draw() const;
};

struct Bend {
  LeaderPoints leader = {};
  double angle = 0, radius = 0;  // downwards when the angle is negative
  STORES(leader, angle, radius)
  Plot Draw() const;
};

struct Punch {
  LeaderPoints leader = {};
  WString tool = {};
  double depth = 0;
  STORES(leader, tool, depth)
  Plot Draw() const;
};

}  // namespace sheet
