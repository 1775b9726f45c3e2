#pragma once

#include "host/graphics/values/GRxDisplayListMeshIds.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/lists/TGxMeshArrays.h"

#include <optional>

// Triangles of one face, or of many that were merged: points with a normal each, three indices a triangle. Arrays of
// colours and texture coordinates have one entry a point, or are empty.
class TGxDisplayListMesh : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListMesh)
 public:
  TGxDisplayListMesh() = default;
  explicit TGxDisplayListMesh(const RSeStream* stream) : TGxDisplayListItem(stream) {}
  TGxDisplayListMesh(const TGxDisplayListMesh& other) = default;  // shares the arrays until one of the two changes

  // Filling piece by piece; SetCounts only reserves, Trim gives back what was reserved in vain.
  void SetCounts(std::int32_t points, std::int32_t indices, bool = false);
  void AddPoint(const OlGePoint3d& point);
  void AddNormal(const OlGeVector3d& normal);
  void AddTextureCoordinate(float u, float v, std::int32_t set = 0);
  void AddColor(const GRxColor& color);
  void AddConnectivity(std::uint32_t vertex);
  void AddPrimLen(std::int32_t length);
  void ReplaceConnectivity(std::int32_t position, std::uint32_t vertex);
  void Trim();

  // Whole arrays. What is read holds until the mesh is changed or merged.
  void SetPoints(std::span<const GRxPoint3f> points);
  void SetPoints(std::span<const OlGePoint3d> points);
  void SetNormals(std::span<const GRxVector3f> normals);
  void SetNormals(std::span<const OlGeVector3d> normals);
  void SetColors(std::span<const GRxColor> colors);
  void SetConnectivity(std::span<const std::uint32_t> connectivity);
  std::span<const GRxPoint3f> GetPoints() const { return m_arrays.Points(); }
  std::span<const GRxVector3f> GetNormals() const { return m_arrays.Normals(); }
  std::span<const GRxColor> GetColors() const { return m_arrays.Colors(); }
  TGxConnectivity GetConnectivity() const { return m_arrays.Connectivity(); }
  std::span<const std::int32_t> GetPrimLens() const { return m_arrays.PrimLens(); }
  std::int32_t GetTriangleCount() const { return static_cast<std::int32_t>(GetConnectivity().size() / 3); }

  // The normal of the nearest vertex. False without normals.
  bool GetNormalAt(const OlGePoint3d& point, GRxVector3f& normal) const;

  // Numbered sets of texture coordinates; the draw target names the one it wants. 0 and up are stored, -1 and -2 are
  // made anew by whoever needs them. None: no such set. Setting a set makes it.
  void SetTextureCoordinates(std::span<const GRxTexCoord2> coordinates, std::int32_t set = 0);
  void SetTextureCoordinateSet(std::int32_t set, std::span<const GRxTexCoord2> coordinates) {
    SetTextureCoordinates(coordinates, set);
  }
  std::optional<std::span<const GRxTexCoord2>> GetTextureCoordinates(std::int32_t set = 0) const;
  std::int32_t GetSetCount() const { return m_arrays.SetCount(); }
  std::int32_t GetTransientSetCount() const { return m_transientSets; }
  void SetTransientSetCount(std::int32_t count);

  // What one unit of the coordinates measures in the model.
  void SetTextureCoordinateScales(float u, float v) { m_scaleU = u, m_scaleV = v; }
  void GetTextureCoordinateScales(float& u, float& v) const { u = m_scaleU, v = m_scaleV; }

  bool GetEnableSilhouettes() const { return m_silhouettes; }
  void SetEnableSilhouettes(bool enable) { m_silhouettes = enable; }

  // Appends everything of another mesh. The first piece of a merged mesh brings its texture-coordinate sets.
  void CoalesceMesh(const TGxDisplayListMesh& piece, bool first);

  // All the pieces that were appended, in their order, give up their arrays and read them in this mesh's from now on.
  void ShareArraysWith(std::span<TGxDisplayListMesh* const> pieces) const;

  // What the pieces of a merged mesh belong to; remote: in another list.
  void AddIds(const GRxDisplayListMeshIds& ids, bool remote);
  const std::vector<GRxDisplayListMeshIds>& GetIds() const { return *m_ids; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  void AddToDump(CStringArray& lines) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  static constexpr std::int32_t c_transientSets = TGxMeshArrays::c_transientSets;

  TGxMeshArrays::Extras& EditExtras() { return m_arrays.Edit().extras.Edit(); }
  std::vector<GRxTexCoord2>& EditSet(std::int32_t set);
  void DrawFaces(GRxDrawTarget& target) const;

  TGxMeshArrays m_arrays;
  float m_scaleU = 1, m_scaleV = 1;
  std::int32_t m_transientSets = 0;
  bool m_silhouettes = true;
  TGxPieceIds m_ids;
};

// Carries packed data from which finer levels of detail are made.
class TGxDisplayListEnhancedMesh : public TGxDisplayListMesh {
  RSE_CLASS(TGxDisplayListEnhancedMesh)
 public:
  TGxDisplayListEnhancedMesh() = default;
  explicit TGxDisplayListEnhancedMesh(const RSeStream* stream) : TGxDisplayListMesh(stream) {}

  // Two a vertex: in the directions of u and v.
  void AddInternalCurvature(std::uint32_t curvature) { m_curvatures.push_back(curvature); }
  void SetInternalCurvatures(std::span<const std::uint32_t> curvatures) {
    m_curvatures.assign(curvatures.begin(), curvatures.end());
  }
  const std::vector<std::uint32_t>& GetInternalCurvatures() const { return m_curvatures; }

  // One bit an edge: edge i is 0x80000000 >> (i & 31) of word i / 32.
  void SetEdgeFlags(std::span<const std::uint32_t> flags) { m_edgeFlags.assign(flags.begin(), flags.end()); }
  const std::vector<std::uint32_t>& GetEdgeFlags() const { return m_edgeFlags; }
  void SetEdgeNormals(std::span<const std::uint32_t> normals) { m_edgeNormals.assign(normals.begin(), normals.end()); }
  const std::vector<std::uint32_t>& GetEdgeNormals() const { return m_edgeNormals; }

  // A unit vector, and one up to length 1, in 32 bits. A round trip stays within 0.001; zero stays zero.
  static std::uint32_t PackNormal(const GRxVector3f& normal);
  static std::uint32_t PackUV(const GRxVector3f& vector);
  static GRxVector3f UnpackNormal(std::uint32_t packed);
  static GRxVector3f UnpackUV(std::uint32_t packed);

 private:
  std::vector<std::uint32_t> m_curvatures, m_edgeFlags, m_edgeNormals;
};
