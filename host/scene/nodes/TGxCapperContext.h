#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/utility/UTxThreading.h"

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <vector>

class GRxDrawTarget;
class GRxImage;
class GRxSlicerCapper;
class IFxMeshContext;

// What nodes and the walk tell each other about the caps of a section view. One for each realization context; the walk
// clears level and state before each pass. Threads that realize may write the level, the state, the planes and the
// cap buffers at the same time; everything else is one thread's.
class TGxCapperContext {
 public:
  TGxCapperContext();
  ~TGxCapperContext();

  // Null when nothing is capped. A copy of what is given.
  GRxSlicerCapper* SlicerCapper() const { return m_slicerCapper.get(); }
  void SlicerCapper(const GRxSlicerCapper& capper);
  void ClearSlicerCapper();

  // Where bodies are cut: 0 the realization's own document, 1 bodies of others. Not owned, may be null.
  IFxMeshContext* MeshContext(std::int32_t which) const {
    return which >= 0 && which < 2 ? m_meshContexts[which] : nullptr;
  }
  void MeshContext(std::int32_t which, IFxMeshContext* context) { m_meshContexts.at(which) = context; }
  void OverrideMeshContext(IFxMeshContext* context) { m_meshContexts[1] = context; }

  // The level of detail chosen for capping; -1 until then.
  std::int32_t Level() const { return m_level; }
  void Level(std::int32_t level) { m_level = level; }

  enum EState : std::uint8_t {
    InnerSidesShow = 0x1,  // of caps, since the body is see-through or may be open
    CapsDone = 0x2,
    RecordsReferenceBox = 0x4,
    ComparesReferenceBox = 0x8,
    ReadsOnly = 0x10,
    AlwaysClearsMesh = 0x20,
    LeftToGraphicsSystem = 0x80,
  };
  std::uint8_t State() const { return m_state; }
  void State(std::uint8_t state) { m_state = state; }
  void AddState(std::uint8_t bits) { m_state |= bits; }
  void RemoveState(std::uint8_t bits) { m_state &= static_cast<std::uint8_t>(~bits); }

  const OlGeMatrix3d& ModelingMatrix() const { return m_modelingMatrix; }
  void ModelingMatrix(const OlGeMatrix3d& matrix) { m_modelingMatrix = matrix; }

  const GRxMaterial& GetCapperMaterial() const { return m_capperMaterial; }
  void SetCapperMaterial(const GRxMaterial& material) { m_capperMaterial = material; }
  const GRxMaterial& GetOutlineMaterial() const { return m_outlineMaterial; }
  void SetOutlineMaterial(const GRxMaterial& material) { m_outlineMaterial = material; }
  GRxImage* GetCapperImage() const { return m_capperImage; }  // not owned, may be null
  void SetCapperImage(GRxImage* image) { m_capperImage = image; }

  // The pieces of the two slicing planes that a body's caps lie in.
  struct GPUPlane {
    std::array<OlGePoint3d, 3> corners;
    OlGeVector3d normal;
  };
  const GPUPlane& GetGPUPlane(std::int32_t which) const { return m_gpuPlanes.at(which); }
  void SetGPUPlane(std::int32_t which, const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c,
                   const OlGeVector3d& normal);

  // Caps made during a pass, for the walk to draw after it: three coordinates a point, three indices a triangle, two a
  // segment. Indices count within the buffer of the same thread.
  UTxThreading::UTxThreadVectorData<float> TSCapperFaceCoords, TSCapperOutlineCoords;
  UTxThreading::UTxThreadVectorData<std::uint32_t> TSCapperFaceConns, TSCapperOutlineConns;

  // Draws what such buffers hold. Faces turn their outer side to where their triangles run counter-clockwise. The image
  // may be null. `drawMesh`, if given, stands in for the target's DrawTriMesh.
  using DrawMesh = std::function<void(std::span<const GRxPoint3f>, std::span<const std::uint32_t> triangles,
                                      std::span<const GRxVector3f> normals, std::span<const GRxTexCoord2>)>;
  static void DrawFaces(GRxDrawTarget& target, const GRxMaterial& material, GRxImage* image,
                        std::span<const float> coordinates, std::span<const std::uint32_t> triangles,
                        bool innerSidesShow, const DrawMesh& drawMesh = {});
  static void DrawOutline(GRxDrawTarget& target, const GRxMaterial& material, std::span<const float> coordinates,
                          std::span<const std::uint32_t> segments);

  // Normals for cap triangles, and texture coordinates in the plane of the cap when it is textured.
  static void CalculateVertexData(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> triangles,
                                  std::vector<GRxVector3f>& normals, std::vector<GRxTexCoord2>& texCoords,
                                  bool textured);

 private:
  std::unique_ptr<GRxSlicerCapper> m_slicerCapper;
  std::array<IFxMeshContext*, 2> m_meshContexts{};
  std::atomic<std::int32_t> m_level = -1;
  std::atomic<std::uint8_t> m_state = 0;
  OlGeMatrix3d m_modelingMatrix;
  GRxMaterial m_capperMaterial, m_outlineMaterial;
  GRxImage* m_capperImage = nullptr;
  std::array<GPUPlane, 2> m_gpuPlanes;
};
