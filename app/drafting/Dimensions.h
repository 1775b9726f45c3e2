#pragma once

#include "app/drafting/Leaders.h"

#include <optional>

// The layout of dimensions in a plane, with values that stand above their dimension line and are read from below or
// from the right. `place` is where the user has put the value: the dimension line passes through it, and is drawn out
// to it. Arrows turn outside when there is no room between the extension lines. What measures nothing gives an empty
// figure.

// What a dimension says.
struct DimensionText {
  DimensionText(WString text = {}) : value(std::move(text)) {}
  DimensionText(const char16_t* text) : value(text) {}

  WString value;
  WString upper, lower;  // deviations, small and one above the other behind the value
  bool isExact = false;  // in a frame

  double Width(const DraftStyle& style) const;
  Figure Above(const OlGePoint3d& middle, const OlGeVector3d& direction, const DraftStyle& style) const;  // a line
};

// Numbers as drawings show them: no zeros trail, and what is less than a tenth keeps two figures, up to four decimals.
WString NumberText(double number, int decimals = 2);
WString RadiusText(double radius);
WString DiameterText(double diameter);
WString ArcLengthText(double length);
WString AngleText(double radians);
WString DeviationText(double deviation);  // with its sign

// How far two points lie apart in a direction.
Figure LinearDimension(const OlGePoint3d& a, const OlGePoint3d& b, const OlGeVector3d& direction,
                       const OlGePoint3d& place, const DimensionText& text, const DraftStyle& style);

// From each station to the next, on one line through `place`, each step with its text. Where there is no room for it,
// the value stands further out, and narrow neighbours share a dot.
Figure ChainDimension(const std::vector<OlGePoint3d>& stations, const OlGeVector3d& direction, const OlGePoint3d& place,
                      const std::vector<DimensionText>& texts, const DraftStyle& style);

// An angle, and how far the geometry reaches along its two sides; beyond that extension lines take over.
struct Sector {
  struct Reach {
    double nearest = 0, farthest = 0;  // from the vertex
  };
  struct Line {
    OlGePoint3d from, to;
  };

  OlGePoint3d vertex;
  double start = 0, sweep = 0;  // counter-clockwise
  Reach first, second;

  // The one in which `place` lies: of the four between two lines, none for parallel ones; of the two at a vertex.
  static std::optional<Sector> Between(const Line& a, const Line& b, const OlGePoint3d& place);
  static std::optional<Sector> At(const OlGePoint3d& vertex, const OlGePoint3d& a, const OlGePoint3d& b,
                                  const OlGePoint3d& place);
  static Sector OfArc(const OlGePoint3d& centre, double radius, double start, double sweep);
  double Radius() const { return first.farthest; }  // of an arc
};

// Also for the length of an arc.
Figure AngularDimension(const Sector& sector, const OlGePoint3d& place, const DimensionText& text,
                        const DraftStyle& style);

// Along the line from the centre through the tip, on which the value stands as near to `place` as it can.
Figure RadialDimension(const OlGePoint3d& centre, const OlGePoint3d& tip, const OlGePoint3d& place,
                       const DimensionText& text, const DraftStyle& style);

// Of an arc or circle, towards `place`. Where that misses the arc, an extension line carries it on.
Figure RadialDimension(const Sector& arc, const OlGePoint3d& place, const DimensionText& text, const DraftStyle& style);

// Through the centre, towards `place`.
Figure DiameterDimension(const OlGePoint3d& centre, double radius, const OlGePoint3d& place, const DimensionText& text,
                         const DraftStyle& style);
