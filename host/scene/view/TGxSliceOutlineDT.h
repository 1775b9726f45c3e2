#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

class GRxSlicerCapper;

// A filter that draws the outline of a cut in place of the geometry. Stands on its caller's stack.
class TGxSliceOutlineDT : public GRxDrawTargetSurrogate {
 public:
  TGxSliceOutlineDT(GRxSlicerCapper* capper, const GRxColor& color) : m_capper(capper), m_color(color) {}

  void DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors colors, TexCoords texCoords,
                       std::int32_t first, std::int32_t last, GRxGeometryResource* resource) override;

 private:
  GRxSlicerCapper* m_capper;  // may be null: nothing is cut
  GRxColor m_color;
};
