#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGeRegion.h"
#include "host/modeler/bodies/MIxENTITY.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// The lines of a precise view: edges and silhouettes of a fine tessellation, split where triangles come to lie in front
// of them. Lines that coincide are there once, and a visible one wins. Edges between faces that run smoothly into each
// other count only where they are a silhouette. Dashed edges that go on as one line have the name of the first.
//
// All is in the frame of the eye, which looks down its z axis: larger z is nearer. Bodies may touch and overlap; where
// they pierce each other no line is made, but for whole ones in what a section cuts. What lies less than two tolerances
// behind a round face shows, which is 2 mm in a view at 1 : 50.
struct PreciseLines {
  struct Body {
    MIxBODY body;
    OlGeMatrix3d toEye = {};  // rigid, perhaps mirrored
    bool isCut = true;        // by a section; shafts and bolts are left whole
    bool isClear = false;     // hides nothing, as glass in a shaded view
    double tolerance = 0;     // if it may be coarser than the others
  };
  struct Options {
    double tolerance = 0.001;  // between chord and surface; lines nearer to each other than twice this coincide
    bool keepsHidden = true;
    bool areAllDashed = false;  // as those of reference bodies, and not only hidden ones
    double shortLine = 0;       // dashed ones up to this length go on around corners: alone they would have no gaps
    std::optional<double> cutAt = {};  // a section: what is nearer than this z is taken away, and whole bodies that are
  };

  struct Line {
    enum EKind : std::uint8_t { CutBorder, Edge, Silhouette };

    std::int32_t body;  // its index
    EKind kind;
    std::int32_t entity;  // the modeller's id of the edge, of a silhouette's face, or of the body that is cut
    bool isHidden;
    std::vector<OlGePoint2d> points;
  };
  struct CutFace {
    std::int32_t body;
    std::vector<OlGeLoop> loops;  // with the material to their left
  };

  PreciseLines(std::span<const Body> bodies, const Options& options);

  std::vector<Line> lines;
  std::vector<CutFace> cutFaces;
  std::vector<CutFace> wholeFaces;  // outlines of what bodies that are left whole have before the section
  std::size_t triangleCount = 0;    // of all bodies, as they were tessellated
};
