#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

#include <vector>

class GRxSlicerCapper;

// A filter that draws the outline of a cut in place of the geometry. Stands on its caller's stack.
class TGxSliceOutlineDT : public GRxDrawTargetSurrogate {
 public:
  TGxSliceOutlineDT(GRxSlicerCapper* capper, const GRxColor& color) : m_capper(capper), m_color(color) {}

  void DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors colors, TexCoords texCoords,
                       std::int32_t first, std::int32_t last, GRxGeometryResource* resource) override;

  // Where the cut faces of two planes meet. After all that encloses a solid, in one space. Nothing for what is open or
  // gets no caps.
  void DrawCrease();

 private:
  // Of a triangle and the line in which both planes meet.
  struct Crossing {
    double position;  // along the line
    OlGePoint3d point;
    bool entersSolid;
  };

  void NoteCrossing(const OlGePoint3d& from, const OlGePoint3d& to);  // of a line in the second plane
  void DrawLines(const std::vector<GRxPoint3f>& ends);                // two points each

  GRxSlicerCapper* m_capper;  // may be null: nothing is cut
  GRxColor m_color;
  std::vector<Crossing> m_crossings;
};
