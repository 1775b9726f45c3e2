#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/modeler/MIxMeshUtil.h"
#include "host/runtime/RSeVMeta.h"

#include <cstdint>
#include <vector>

class MIxBlendrixBody;
class MIxFacetSelectorData;  // the application's brush settings

// A surface fitted to picked triangles of a mesh. Nothing of it is stored.
struct MIxMeshFittingData {
  RSE_VALUE_CLASS(MIxMeshFittingData)

  MIxMesh::MeshFittingType type = MIxMesh::Any;
  std::vector<std::uint32_t> seeds;
  OlGePoint3d closestPoint;
  double tolerance = 0;
};

// Picks triangles of a mesh. This one answers what it was told and notes the calls; the application derives from it.
class MIxMeshFacetSelector {
 public:
  explicit MIxMeshFacetSelector(MIxBlendrixBody* body = nullptr) : m_body(body) {}
  virtual ~MIxMeshFacetSelector() = default;

  // Brushing, in this order.
  virtual void BeginFacetSelection(const MIxFacetSelectorData&) { calls.push_back("BeginFacetSelection"); }
  virtual void ContinueFaceSelection(const OlGePoint3d&, const OlGeVector3d&) {
    calls.push_back("ContinueFaceSelection");
  }
  virtual void ApplyFaceSelection(bool) { calls.push_back("ApplyFaceSelection"); }
  virtual void EndFaceSelection() { calls.push_back("EndFaceSelection"); }
  virtual void GetBrushedTriangles(std::vector<std::uint32_t>& triangles) {
    calls.push_back("GetBrushedTriangles");
    triangles = answer;
  }

  // Picking along a ray.
  virtual bool DirectSelectFacet(const OlGePoint3d&, const OlGeVector3d&, std::uint32_t& triangle) {
    calls.push_back("DirectSelectFacet");
    if (!answer.empty()) triangle = answer.front();
    return !answer.empty();
  }
  virtual bool DirectSelectFacets(const OlGePoint3d&, const OlGeVector3d&, std::vector<std::uint32_t>& triangles) {
    calls.push_back("DirectSelectFacets");
    triangles = answer;
    return !answer.empty();
  }

  MIxBlendrixBody* GetBody() const { return m_body; }  // not owned
  virtual void ResetSelector(MIxBlendrixBody* body) { m_body = body; }

  std::vector<std::uint32_t> answer;
  std::vector<const char*> calls;

 private:
  MIxBlendrixBody* m_body;
};
