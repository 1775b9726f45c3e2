#pragma once

#include "framework/core/Export.h"
#include "host/pointcloud/cells/OlHalfSpace.h"

#include <array>
#include <cstdint>

class ALVSpatialFilter;
class RSeCloneCommander;
class RSeStream;

enum PointCloudFilterResult : std::int32_t { ePCFilterKeepAll = 0, ePCFilterRemoveAll = 1, ePCFilterPartial = 2 };

// A body of eight corners and six faces that keeps the points inside it, or those outside: a crop, or what a view or a
// cursor sees. A value. While its close corners coincide it is empty, and keeps every point.
class KWTG_API KWxPointCloudCropFrustum {
 public:
  KWxPointCloudCropFrustum() = default;
  explicit KWxPointCloudCropFrustum(bool removeOutside) : m_removesOutside(removeOutside) {}
  // The unit cube under the matrix: x runs to the right, y to the top, z from close to far.
  explicit KWxPointCloudCropFrustum(const OlGeMatrix3d& box, bool removeOutside = true);

  OlGePoint3d TopRightClose() const { return m_corners[0]; }
  OlGePoint3d TopLeftClose() const { return m_corners[1]; }
  OlGePoint3d BottomRightClose() const { return m_corners[2]; }
  OlGePoint3d BottomLeftClose() const { return m_corners[3]; }
  OlGePoint3d TopRightFar() const { return m_corners[4]; }
  OlGePoint3d TopLeftFar() const { return m_corners[5]; }
  OlGePoint3d BottomRightFar() const { return m_corners[6]; }
  OlGePoint3d BottomLeftFar() const { return m_corners[7]; }
  void TopRightClose(OlGePoint3d point) { SetCorner(0, point); }
  void TopLeftClose(OlGePoint3d point) { SetCorner(1, point); }
  void BottomRightClose(OlGePoint3d point) { SetCorner(2, point); }
  void BottomLeftClose(OlGePoint3d point) { SetCorner(3, point); }
  void TopRightFar(OlGePoint3d point) { SetCorner(4, point); }
  void TopLeftFar(OlGePoint3d point) { SetCorner(5, point); }
  void BottomRightFar(OlGePoint3d point) { SetCorner(6, point); }
  void BottomLeftFar(OlGePoint3d point) { SetCorner(7, point); }
  const std::array<OlGePoint3d, 8>& Corners() const { return m_corners; }  // in that order

  bool IsRemoveOutside() const { return m_removesOutside; }
  bool IsEmpty() const;

  // Builds the planes of the faces, which the tests do when they need them.
  void Init();
  enum EFace { Left, Top, Right, Bottom, Close, Far };
  const OlHalfSpace& Face(EFace face) { return Faces()[face]; }  // of a unit normal, to the side that is kept

  // True when the point is kept. A point on a face counts as inside.
  bool TestPoint(const double& x, const double& y, const double& z);
  bool TestPointWithoutDeep(const double& x, const double& y, const double& z);  // by the four sides alone
  PointCloudFilterResult checkVoxel(const double* low, const double* high);

  KWxPointCloudCropFrustum TransformedBy(const OlGeMatrix3d& matrix);  // moves this one too
  KWxPointCloudCropFrustum Translate(const OlGeVector3d& offset) const;

  // The same as filters of the reality-capture SDK, which the caller owns. The first is null for an empty frustum.
  ALVSpatialFilter* ConvertToSpatialFilter(bool withEnds);
  ALVSpatialFilter* transformFilter(const double* rowMajor);

  void Save(RSeStream& stream) const;
  void Load(RSeStream& stream);
  void Clone(KWxPointCloudCropFrustum& target, RSeCloneCommander* commander) const;

 private:
  void SetCorner(std::size_t corner, const OlGePoint3d& point);
  const std::array<OlHalfSpace, 6>& Faces();
  bool IsMirrored() const;

  std::array<OlGePoint3d, 8> m_corners;
  bool m_hasFaces = false;  // they match the corners
  std::array<OlHalfSpace, 6> m_faces;
  bool m_removesOutside = true;
};
