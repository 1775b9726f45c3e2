#pragma once

#include "framework/core/Export.h"
#include "host/modeler/meshes/MIxMeshFacetSelector.h"
#include "host/modeler/meshes/MIxMeshFittingData.h"
#include "host/runtime/RSeTransactions.h"

#include <memory>

class TGxMeshBodyNode;

// What a mesh body node keeps for picking its triangles: the selector, and the surfaces that were fitted. The node owns
// it; undo and redo empty it. Without a selector nothing is picked.
class KWTG_API TGxMeshSelectData : public RSeTransactedData {
 public:
  explicit TGxMeshSelectData(TGxMeshBodyNode* owner) : m_owner(owner) {}
  ~TGxMeshSelectData() override { Destory(); }

  void InvalidateData() override { Destory(); }
  void ValidateData() override { static_cast<void>(m_selector.release()); }  // somebody else has the selector
  void Destory();

  // Has the owner make the selector, or turns that to the owner's present mesh.
  virtual void InitializeMeshFacetSelector();
  bool HasSelector() const { return m_selector != nullptr; }

  virtual void BeginFacetSelection(const MIxFacetSelectorData& brush);
  virtual void ContinueFaceSelection(const OlGePoint3d& from, const OlGeVector3d& direction);
  virtual void ApplyFaceSelection(bool add);
  virtual void EndFaceSelection();
  virtual void GetBrushedTriangles(std::vector<std::uint32_t>& triangles);
  virtual bool DirectSelectTriangle(const OlGePoint3d& from, const OlGeVector3d& direction, std::uint32_t& triangle);
  virtual bool DirectSelectTriangles(const OlGePoint3d& from, const OlGeVector3d& direction,
                                     std::vector<std::uint32_t>& triangles);

  // A fit of type Any is kept, and answers all later requests for some of its seeds: whatever their point and
  // tolerance, and whatever has become of the mesh.
  virtual bool FittingMeshGeometry(MIxMesh::MeshFittingType type, const std::vector<std::uint32_t>& seeds,
                                   const OlGePoint3d& point, double tolerance, MIxMeshFittingData& fit);

 private:
  const MIxMeshFittingData* FindFit(std::vector<std::uint32_t> seeds) const;

  TGxMeshBodyNode* m_owner;  // may be null
  std::unique_ptr<MIxMeshFacetSelector> m_selector;
  std::vector<MIxMeshFittingData> m_fits;
};
