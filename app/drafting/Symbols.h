#pragma once

#include "app/drafting/Leaders.h"

#include <cstdint>

// The symbols of technical drawings, in the proportions of their ISO standards. A leader runs from what is meant to the
// symbol; with one point it only says where the symbol stands, and without any there is no figure.
using LeaderPoints = std::vector<OlGePoint3d>;

// --- Geometric tolerances --------------------------------------------------------------------------------------------

struct ToleranceSign {
  static constexpr const char16_t *Straightness = u"\u23E4", *Flatness = u"\u23E5", *Roundness = u"\u25CB",
                                  *Cylindricity = u"\u232D", *Angularity = u"\u2220", *Perpendicularity = u"\u27C2",
                                  *Parallelism = u"\u2225", *Position = u"\u2316", *Concentricity = u"\u25CE",
                                  *Symmetry = u"\u232F", *RunOut = u"\u2197", *TotalRunOut = u"\u2330";
};

// One row of cells: sign, tolerance, datums. It leads on from the leader's end, to the left if that is where it heads.
Figure ToleranceFrame(const LeaderPoints& leader, const std::vector<WString>& cells, const DraftStyle& style);

// A filled triangle that stands on the feature at `foot`, and the letter in a box that begins at `box`.
Figure DatumSymbol(const OlGePoint3d& foot, const OlGePoint3d& box, const WString& letter, const DraftStyle& style);

// A halved circle: above the size of the area, below the target's name. A target without an area is a point, and gets a
// cross.
Figure DatumTargetSymbol(const LeaderPoints& leader, const WString& area, const WString& name, const DraftStyle& style);

// --- Surfaces and welds ----------------------------------------------------------------------------------------------

enum class SurfaceProcess : std::int32_t { Any, Machined, NotMachined };

// Its tip touches the surface, from which `outwards` leads away.
Figure SurfaceSymbol(const OlGePoint3d& tip, const OlGeVector3d& outwards, SurfaceProcess process,
                     const WString& requirement, const DraftStyle& style);

// Upright, for all surfaces but those that have a symbol of their own: a bare one in brackets stands for these.
Figure GeneralSurfaceSymbol(const OlGePoint3d& tip, SurfaceProcess process, const WString& requirement,
                            const DraftStyle& style);

struct WeldSeam {
  enum EShape : std::int32_t { Fillet, SquareButt, SingleV, Bevel, Plug, Spot };
  enum ESides : std::int32_t { ArrowSide, OtherSide, BothSides };

  EShape shape = Fillet;
  WString size = {}, length = {};  // before and behind the sign
  ESides sides = ArrowSide;
  bool isAllAround = false, isOnSite = false;
  WString process = {};  // in the tail
};

// The reference line leads on from the leader's end.
Figure WeldSymbol(const LeaderPoints& leader, const WeldSeam& seam, const DraftStyle& style);

// --- Balloons and tags -----------------------------------------------------------------------------------------------

enum class BalloonShape : std::int32_t { Circle, Square, Triangle, Hexagon, None };

// A text in a shape whose centre is the leader's last point.
Figure BalloonSymbol(const LeaderPoints& leader, const WString& text, BalloonShape shape, const DraftStyle& style);
