#pragma once

#include "host/geometry/OlGePoint3d.h"

#include <cstdint>
#include <vector>

class MIxBlendrixBody;

// The brush.
struct MIxFacetSelectorData {
  double radius = 0;         // about where the ray meets the mesh, to the middles of triangles
  double creaseAngle = 0.6;  // it stops where the surface bends by more, in radians
};

// Picks triangles of a mesh by their numbers. Rays are in the mesh's frame. Without a body or a mesh nothing is picked.
class MIxMeshFacetSelector {
 public:
  explicit MIxMeshFacetSelector(MIxBlendrixBody* body = nullptr) : m_body(body) {}
  virtual ~MIxMeshFacetSelector() = default;

  // Brushing, in this order. A stroke is any number of dabs; it is added to what is brushed, or taken away from it.
  virtual void BeginFacetSelection(const MIxFacetSelectorData& brush);  // nothing is brushed so far
  virtual void ContinueFaceSelection(const OlGePoint3d& from, const OlGeVector3d& direction);
  virtual void ApplyFaceSelection(bool add);
  virtual void EndFaceSelection();  // a stroke that was not applied is forgotten
  virtual void GetBrushedTriangles(std::vector<std::uint32_t>& triangles);  // sorted

  // The first triangle that the ray meets; all of them, the nearest first.
  virtual bool DirectSelectFacet(const OlGePoint3d& from, const OlGeVector3d& direction, std::uint32_t& triangle);
  virtual bool DirectSelectFacets(const OlGePoint3d& from, const OlGeVector3d& direction,
                                  std::vector<std::uint32_t>& triangles);

  MIxBlendrixBody* GetBody() const { return m_body; }  // not owned
  virtual void ResetSelector(MIxBlendrixBody* body);

 private:
  MIxBlendrixBody* m_body;
  MIxFacetSelectorData m_brush;
  std::vector<std::uint32_t> m_stroke, m_brushed;
};
