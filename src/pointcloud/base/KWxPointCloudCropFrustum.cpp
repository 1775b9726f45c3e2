/*
 * Decides which points, voxels and filters a body of eight corners keeps. The corners and the
 * removal flag are the only lasting state; Init derives six planes from them, turned so that the
 * kept side is positive, and Faces does so on demand. The point tests, checkVoxel and the filter
 * conversion all read those planes. Any code that changes the corners or the flag must therefore
 * clear m_hasFaces, as SetCorner, Load and Clone do.
 */
#include "pointcloud/base/KWxPointCloudCropFrustum.h"

#include "host/pointcloud/capture/ALVSpatialFilter.h"
#include "host/runtime/RSeGeometryData.h"

#include <algorithm>
#include <span>

namespace {

// Left, Top, Right and Bottom have to stay at the head of EFace, since the sides are taken as the
// first four planes.
constexpr std::size_t c_sides = 4;  // the first faces

// Seen from the positive side the three points run clockwise: (0, 0, 0), (1, 0, 0), (0, 1, 0) give
// the normal (0, 0, -1).
OlHalfSpace PlaneThrough(const OlGePoint3d& p1, const OlGePoint3d& p2, const OlGePoint3d& p3) {
  const OlGeVector3d normal = (p3 - p1).crossProduct(p2 - p1).normalize();
  return {normal, -normal.dotProduct(p1.asVector())};
}

}  // namespace

KWxPointCloudCropFrustum::KWxPointCloudCropFrustum(const OlGeMatrix3d& box, bool removeOutside)
    : m_removesOutside(removeOutside) {
  // The bits of i choose left, bottom and far, in the order of the corner accessors: corner 0 is
  // (1, 1, 0), top right close, and corner 7 is (0, 0, 1), bottom left far.
  for (int i = 0; i < 8; ++i) m_corners[i] = box * OlGePoint3d(i & 1 ? 0 : 1, i & 2 ? 0 : 1, i & 4 ? 1 : 0);
}

void KWxPointCloudCropFrustum::SetCorner(std::size_t corner, const OlGePoint3d& point) {
  m_corners[corner] = point;
  m_hasFaces = false;
}

bool KWxPointCloudCropFrustum::IsEmpty() const {
  // The far corners have no say: a body that narrows to a single point at its close end counts as
  // empty too.
  return TopLeftClose() == TopRightClose() && TopRightClose() == BottomRightClose() &&
         BottomRightClose() == BottomLeftClose() && BottomLeftClose() == TopLeftClose();
}

// Corners are meant to be named so that right x up leads from close to far.
bool KWxPointCloudCropFrustum::IsMirrored() const {
  OlGeVector3d depth;
  // All four edges are summed, so a single edge of no length does not decide. The plain unit cube
  // gives (0, 0, 1) times (0, 0, 4), which is 4 and not mirrored.
  for (std::size_t i = 0; i < 4; ++i) depth += m_corners[i + 4] - m_corners[i];
  return (TopRightClose() - TopLeftClose()).crossProduct(TopLeftClose() - BottomLeftClose()).dotProduct(depth) < 0;
}

void KWxPointCloudCropFrustum::Init() {
  m_faces[Left] = PlaneThrough(TopLeftClose(), BottomLeftClose(), TopLeftFar());
  m_faces[Top] = PlaneThrough(TopRightClose(), TopLeftClose(), TopRightFar());
  m_faces[Right] = PlaneThrough(TopRightClose(), TopRightFar(), BottomRightClose());
  m_faces[Bottom] = PlaneThrough(BottomLeftClose(), BottomRightClose(), BottomLeftFar());
  m_faces[Close] = PlaneThrough(BottomLeftClose(), TopLeftClose(), BottomRightClose());
  m_faces[Far] = PlaneThrough(BottomLeftFar(), TopRightFar(), TopLeftFar());
  // As named above, the normals of an unmirrored body point inwards, which suits a crop that keeps
  // its inside. Either mirroring or keeping the outside turns them round; both together cancel
  // out.
  if (m_removesOutside == IsMirrored())
    for (OlHalfSpace& face : m_faces) face = face.Other();
  m_hasFaces = true;
}

const std::array<OlHalfSpace, 6>& KWxPointCloudCropFrustum::Faces() {
  if (!m_hasFaces) Init();
  return m_faces;
}

// Emptiness takes a square root, so it is asked last: of the points that would be removed.
bool KWxPointCloudCropFrustum::TestPoint(const double& x, const double& y, const double& z) {
  const OlGePoint3d point(x, y, z);
  const auto isBelow = [&](const OlHalfSpace& face) { return face.Value(point) < 0; };
  const auto isAbove = [&](const OlHalfSpace& face) { return face.Value(point) > 0; };
  // A value of 0 lies on the face and passes neither test, so such a point is kept by a crop that
  // keeps its inside and removed by one that keeps its outside.
  return (m_removesOutside ? std::ranges::none_of(Faces(), isBelow) : std::ranges::any_of(Faces(), isAbove)) ||
         IsEmpty();
}

bool KWxPointCloudCropFrustum::TestPointWithoutDeep(const double& x, const double& y, const double& z) {
  const auto isBelow = [&](const OlHalfSpace& face) { return face.Value({x, y, z}) < 0; };
  return IsEmpty() || std::ranges::none_of(std::span(Faces()).first(c_sides), isBelow);
}

PointCloudFilterResult KWxPointCloudCropFrustum::checkVoxel(const double* low, const double* high) {
  if (IsEmpty()) return ePCFilterKeepAll;
  const BBox voxel({low[0], low[1], low[2]}, {high[0], high[1], high[2]});
  bool isCut = false;
  for (const OlHalfSpace& face : Faces()) {
    // The voxel lies wholly on one side of the face when even its least value is above 0 or its
    // greatest below. For a unit cube that keeps its inside, a voxel from 2 to 3 on each axis is
    // removed, one from 0.2 to 0.4 kept, and one from 0.5 to 1.5 is partial. One outside near an
    // edge may also come out as partial, which costs point tests but no wrong answer.
    const bool isAbove = face.Least(voxel) > 0, isBelow = face.Greatest(voxel) < 0;
    if (m_removesOutside && isBelow) return ePCFilterRemoveAll;
    if (!m_removesOutside && isAbove) return ePCFilterKeepAll;
    isCut |= !isAbove && !isBelow;
  }
  return isCut ? ePCFilterPartial : m_removesOutside ? ePCFilterKeepAll : ePCFilterRemoveAll;
}

KWxPointCloudCropFrustum KWxPointCloudCropFrustum::TransformedBy(const OlGeMatrix3d& matrix) {
  // Going through SetCorner has the faces rebuilt, and with them the check for mirroring, which
  // the matrix may have changed.
  if (!IsEmpty())
    for (std::size_t i = 0; i < m_corners.size(); ++i) SetCorner(i, matrix * m_corners[i]);
  return *this;
}

KWxPointCloudCropFrustum KWxPointCloudCropFrustum::Translate(const OlGeVector3d& offset) const {
  return KWxPointCloudCropFrustum(*this).TransformedBy(OlGeMatrix3d::translation(offset));
}

ALVSpatialFilter* KWxPointCloudCropFrustum::ConvertToSpatialFilter(bool withEnds) {
  if (IsEmpty()) return nullptr;
  // The same rule as in TestPoint: inside means on the kept side of all planes, outside means on
  // that of any one.
  auto* filter =
      new LVMultiSpatialFilter(m_removesOutside ? LVMultiSpatialFilter::KeptByAll : LVMultiSpatialFilter::KeptByAny);
  for (const OlHalfSpace& face : std::span(Faces()).first(withEnds ? m_faces.size() : c_sides))
    filter->addFilter(new LVPlaneSpatialFilter(face));
  return filter;
}

ALVSpatialFilter* KWxPointCloudCropFrustum::transformFilter(const double* rowMajor) {
  const LVFilterPtr filter(ConvertToSpatialFilter(true));
  ALVSpatialFilter* moved = filter ? filter->transformFilter(LVTransform::fromRowMajor(rowMajor)) : nullptr;
  // Unlike the conversion, this gives a filter for an empty frustum too, one without planes.
  return moved ? moved : new LVMultiSpatialFilter(LVMultiSpatialFilter::KeptByAll);
}

// The faces are left out, as they follow from the corners. Load reads in this same order.
void KWxPointCloudCropFrustum::Save(RSeStream& stream) const {
  for (const OlGePoint3d& corner : m_corners) RSeSaveData(corner, stream);
  stream.Write(m_removesOutside);
}

void KWxPointCloudCropFrustum::Load(RSeStream& stream) {
  for (OlGePoint3d& corner : m_corners) RSeLoadData(corner, stream);
  stream.Read(m_removesOutside);
  m_hasFaces = false;
}

void KWxPointCloudCropFrustum::Clone(KWxPointCloudCropFrustum& target, RSeCloneCommander*) const {
  RSeCloneData(m_corners, target.m_corners);
  target.m_removesOutside = m_removesOutside;
  target.m_hasFaces = false;
}
