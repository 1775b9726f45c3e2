#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxPoint3f.h"

#include <cstdint>
#include <vector>

// The triangles of one face on their way from the modeller into a display list item.
struct KWTG_API BodyFaceMesh {
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> connectivity;
  std::vector<GRxTexCoord2> texCoords;    // places on the surface; none, or one a point
  std::vector<std::uint32_t> curvatures;  // packed directions of u and v; none, or two a point
  float scaleU = 1, scaleV = 1;           // what one unit of the surface's own parameters measures in the model

  void Clear();

  // Corner 3 of a polygon and all after it make a triangle with the first corner and the last one.
  void AddCorner(std::int32_t corner, std::uint32_t point);

  // Angles round a closed surface jump back by a full turn somewhere. In a triangle that lies across, the corner beyond
  // becomes a point of its own, a turn further. True when there was one.
  bool MendTextureSeams(float GRxTexCoord2::*angle);

  // Places on the surface become lengths, so that pictures on neighbouring faces have one size.
  void ScaleTextureCoordinates(float u, float v);

  // Whether points lie in several places of the surface, where its directions contradict each other.
  bool CheckInternalCurvatures() const;
};
