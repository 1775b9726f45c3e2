#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/images/GRxTextStyle.h"
#include "host/utility/WString.h"

#include <cmath>
#include <span>
#include <vector>

class TGxDisplayList;
class TGxTextStyleManager;

// What a draughtsman puts on paper: lines, filled triangles and lettering. A value, in the xy plane; z stays 0. Angles
// are radians, counter-clockwise from the x axis.
struct Figure {
  struct Label {
    WString text;
    OlGePoint3d origin;  // where the baseline begins
    OlGeVector3d direction;
    GRxTextStyleTemplate font;

    BBox Box() const;
  };

  // Which point of a text's rectangle is meant, as shares of its width and of the height of its capitals.
  struct Anchor {
    double along = 0, up = 0;
  };
  static constexpr Anchor c_lowerLeft{0, 0}, c_lowerCentre{0.5, 0};
  static constexpr Anchor c_left{0, 0.5}, c_centre{0.5, 0.5}, c_right{1, 0.5};

  std::vector<std::vector<OlGePoint3d>> lines;
  std::vector<OlGePoint3d> triangles;  // three corners each
  std::vector<Label> labels;

  Figure& Line(const OlGePoint3d& from, const OlGePoint3d& to);  // nothing when they are one point
  Figure& Polyline(std::vector<OlGePoint3d> points);
  Figure& Polygon(std::vector<OlGePoint3d> corners);
  Figure& Rectangle(const OlGePoint3d& corner, const OlGePoint3d& opposite);
  Figure& Arc(const OlGePoint3d& centre, double radius, double from, double sweep);
  Figure& Circle(const OlGePoint3d& centre, double radius);
  Figure& Fill(std::span<const OlGePoint3d> convexCorners);
  Figure& Disc(const OlGePoint3d& centre, double radius);
  Figure& Text(const WString& text, const OlGePoint3d& at, const GRxTextStyleTemplate& font,
               const Anchor& anchor = c_lowerLeft, const OlGeVector3d& direction = OlGeVector3d::kXAxis);
  Figure& Add(const Figure& other);
  Figure& TransformBy(const OlGeMatrix3d& similarity);  // of the plane; lettering grows with it

  bool IsEmpty() const { return lines.empty() && triangles.empty() && labels.empty(); }
  BBox Box() const;

  // Appends items with id 0 and without attributes. The labels' fonts are entered among the styles, which must be in
  // force when the list is drawn.
  void AddTo(TGxDisplayList& list, TGxTextStyleManager& styles) const;
};

// Plane geometry.
inline OlGeVector3d Heading(double angle) { return {std::cos(angle), std::sin(angle), 0}; }
inline OlGeVector3d LeftOf(const OlGeVector3d& v) { return {-v.y, v.x, 0}; }
inline OlGeVector3d Unit(OlGeVector3d v) { return v.normalize(); }
inline OlGePoint3d Midpoint(const OlGePoint3d& a, const OlGePoint3d& b) { return a + (b - a) / 2; }
inline double AngleOf(const OlGeVector3d& v) { return std::atan2(v.y, v.x); }
double SweepFrom(double from, double to);              // counter-clockwise: at least 0, less than a turn
OlGeVector3d Readable(const OlGeVector3d& direction);  // it or its opposite: text is read from below or from the right

// Curves are drawn with chords that stay within this distance, a hundredth of a millimetre, but with no more than so
// many for one.
inline constexpr double c_sag = 0.001, c_mostChords = 7200;

// Points on an arc whose axes may be any two vectors. They are five degrees apart at most.
std::vector<OlGePoint3d> SampleArc(const OlGePoint3d& centre, const OlGeVector3d& u, const OlGeVector3d& v, double from,
                                   double sweep);
