/*
 * Answers which points of a cloud are visible, from two sources: picks and extents sift the cells
 * of the files, while VisitVisiblePoints goes over m_drawn, the shares that the last Draw stored
 * once the cache had filled them in. Picks, visits and measurements each make a new sieve from the
 * filter and the hidden regions, and m_isScanVisible leaves out whole scans, so a changed setting
 * counts from the next one. EndQuery ends the cache's work before it lets go of the observer.
 */
#include "host/pointcloud/capture/ALVQuery.h"

#include "host/platform/CRect.h"
#include "host/pointcloud/capture/ILVVisiblePointVisitor.h"

#include <algorithm>
#include <cstring>

namespace {

// The foremost point on each pixel of a rectangle, which lies within the view.
class PickedPixels {
 public:
  PickedPixels(const LVCameraProjection& camera, const CRect& rect)
      : m_camera(camera),
        m_rect(rect),
        m_toCube(camera.projection.matrix * camera.view.matrix),
        m_depths(static_cast<std::size_t>(rect.Width()) * rect.Height(), BBox::c_far),
        m_foremost(m_depths.size()) {
    // The third row of the view matrix, taken as a plane, gives a point's depth: a row (0, 0, 1,
    // -5) puts a point with z = 8 at depth 3. Smaller is nearer.
    const auto& [x, y, z, d] = camera.view.matrix.entry[2];
    m_depth = {{x, y, z}, d};
  }

  // Turns the rectangle's edges from pixels to the cube's -1 to 1, where y runs upwards. In a view
  // 200 wide with left = 0, pixel 50 becomes 2 * 50 / 200 - 1 = -0.5.
  void Narrow(LVSieve& sieve) const {
    const auto x = [&](double pixel) { return 2 * (pixel - m_camera.left) / m_camera.width - 1; };
    const auto y = [&](double pixel) { return 1 - 2 * (pixel - m_camera.top) / m_camera.height; };
    sieve.Narrow(m_toCube, BBox({x(m_rect.left), y(m_rect.top), -1}, {x(m_rect.right), y(m_rect.bottom), 1}), true);
  }

  double NearestDepth(const OlCell& cell) const { return m_depth.Least(cell.Box()); }
  // A pixel without a point still has c_far, so nothing is hidden until each pixel is filled. With
  // depths 3 and 7, a cell that begins at 8 is hidden and one that begins at 6 is not. Needs at
  // least one pixel.
  bool Hides(const OlCell& cell) const { return std::ranges::max(m_depths) < NearestDepth(cell); }
  bool IsEmpty() const { return std::ranges::min(m_depths) == BBox::c_far; }

  void Add(const OlGePoint3d& point, std::int32_t scan) {
    const OlGePoint3d inCube = m_toCube * point;
    const double x = m_camera.left + (1 + inCube.x) / 2 * m_camera.width - m_rect.left;
    const double y = m_camera.top + (1 - inCube.y) / 2 * m_camera.height - m_rect.top;
    // Tested before the casts, which would turn -0.3 into pixel 0, and written as a negation so
    // that NaN is turned away too.
    if (!(x >= 0 && x < m_rect.Width() && y >= 0 && y < m_rect.Height())) return;
    const std::size_t pixel = static_cast<std::size_t>(y) * m_rect.Width() + static_cast<std::size_t>(x);
    if (const double depth = m_depth.Value(point); depth < m_depths[pixel]) {
      m_depths[pixel] = depth;
      m_foremost[pixel] = {point, scan};
    }
  }

  void AppendTo(LVBuffer<LVIntersectionPixel>& pixels) const {
    std::size_t i = 0;
    for (std::int32_t y = m_rect.top; y < m_rect.bottom; ++y)
      for (std::int32_t x = m_rect.left; x < m_rect.right; ++x, ++i)
        if (const auto& [point, scan] = m_foremost[i]; m_depths[i] < BBox::c_far)
          pixels.push_back({.x = x, .y = y, .depth = m_depths[i], .point = point, .scanIndex = scan});
  }

 private:
  const LVCameraProjection& m_camera;
  CRect m_rect;
  OlGeMatrix3d m_toCube;
  OlHalfSpace m_depth;                                           // its value is that of a point
  std::vector<double> m_depths;                                  // row by row
  std::vector<std::pair<OlGePoint3d, std::int32_t>> m_foremost;  // and its scan
};

struct SegmentPoints : ALVRefObject {};

}  // namespace

ALVQuery::ALVQuery(ILVData* data)
    : m_data(data), m_cache([this] {
        // Loads the pointer once, so that a null stored by another thread cannot come between the
        // test and the call.
        if (ILVQueryObserver* observer = m_observer) observer->OnQueryUpdated();
      }) {
  for (std::int32_t i = 0; i < data->getScanCount(); ++i) m_isScanVisible.push_back(data->getScanInfo(i)->visible);
  for (std::int32_t i = 0; i < data->getRegionCount(); ++i)
    if (const LVRegionInfo* region = data->getRegionInfoAt(i); region->valid && !region->visible)
      m_hiddenRegions.insert(region->slot);
}

void ALVQuery::SetScanVisibility(const WString& id, bool visible) {
  for (std::int32_t i = 0; i < m_data->getScanCount(); ++i)
    if (LVIsSameName(m_data->getScanInfo(i)->id, id)) m_isScanVisible[i] = visible;
}

void ALVQuery::SetRegionVisibility(const WString& id, bool visible) {
  const auto set = [&](std::uint32_t slot) {
    if (visible) m_hiddenRegions.erase(slot);
    else m_hiddenRegions.insert(slot);
  };
  if (id == u"0") set(0);
  for (std::int32_t i = 0; i < m_data->getRegionCount(); ++i)
    if (const LVRegionInfo* region = m_data->getRegionInfoAt(i); LVIsSameName(region->id, id)) set(region->slot);
}

void ALVQuery::RealizeViews() {
  for (std::int32_t scan = 0; scan < m_data->getScanCount(); ++scan)
    if (m_isScanVisible[scan]) m_data->File(scan).Cells();
}

void ALVQuery::ResetQuery() {
  m_drawn.clear();
  m_cache.ForgetWants();
}

void ALVQuery::EndQuery() {
  m_drawn.clear();
  m_cache.End();
  m_observer = nullptr;
}

std::shared_ptr<LVExtents> ALVQuery::ExtentsToRead() const {
  auto extents = std::make_shared<LVExtents>(Sieve());
  for (std::int32_t scan = 0; scan < m_data->getScanCount(); ++scan)
    if (m_isScanVisible[scan]) extents->Add(m_data->File(scan));
  return extents;
}

LVBox ALVQuery::GetExtents() const {
  const std::shared_ptr<LVExtents> extents = ExtentsToRead();
  extents->ReadOn();
  return LVBox(extents->SoFar());
}

LVBox ALVQuery::MeasureExtents() {
  const auto readOn = [](LVExtents& extents) {
    return extents.ReadOn(std::chrono::steady_clock::now() + LVCellCache::c_longestRead);
  };
  // Replacing the extents also ends an errand for the former ones: at its next turn its weak
  // pointer finds nothing, and it reports that it is done.
  m_extents = ExtentsToRead();
  if (readOn(*m_extents)) return LVBox(m_extents->SoFar());
  // Copied before the errand is set, since the thread may then read on in the same extents.
  const LVBox soFar(m_extents->SoFar());
  const auto readLater = [=, measured = std::weak_ptr(m_extents)] {
    const std::shared_ptr<LVExtents> extents = measured.lock();  // unless others have taken their place
    return !extents || readOn(*extents);
  };
  // If the errand is not taken, the rest is read here to the end, however long that takes.
  return m_cache.SetErrand(readLater) ? soFar : GetMeasuredExtents();
}

LVBox ALVQuery::GetMeasuredExtents() const {
  if (!m_extents) return {};
  m_extents->ReadOn();
  return LVBox(m_extents->SoFar());
}

// Goes over the drawn shares once per visible scan, so that the visitor gets each scan in one
// piece. Scans hidden since the last frame are left out; those shown since have no shares yet.
void ALVQuery::VisitVisiblePoints(void* handle, ILVVisiblePointVisitor* visitor) const {
  if (handle != this || !visitor) return;
  const LVSieve sieve = Sieve();
  std::vector<CellPoint> points;
  for (std::int32_t scan = 0; scan < m_data->getScanCount(); ++scan) {
    if (!m_isScanVisible[scan]) continue;
    LVScanProperties properties;
    std::memcpy(properties.id, &m_data->File(scan).Head().id, sizeof properties.id);
    properties.index = scan;
    properties.pointKind = LVScanProperties::Lidar;
    visitor->BeginScan(properties);
    visitor->BeginNode({});
    for (const Share& share : m_drawn) {
      if (share.scan != scan) continue;
      // Sifting changes the list, so it gets a copy and the drawn share stays whole. The buffer is
      // used again: the pointer given to the visitor holds only until the next share.
      points.assign(share.Points().begin(), share.Points().end());
      sieve.Sift(*share.cell, points);
      visitor->VisitPoints(points.data(), static_cast<std::uint32_t>(points.size()));
    }
    visitor->Clear();
    visitor->ResetScan();
  }
}

bool ALVQuery::PickPoints(const LVCameraProjection& camera, std::int32_t x, std::int32_t y, std::int32_t width,
                          std::int32_t height, LVBuffer<LVIntersectionPixel>* pixels) const {
  const auto rectAt = [](double left, double top, double w, double h) { return CRect(left, top, left + w, top + h); };
  const CRect rect =
      rectAt(x, y, width, height).Intersect(rectAt(camera.left, camera.top, camera.width, camera.height));
  if (rect.IsEmpty()) return false;
  PickedPixels picked(camera, rect);
  LVSieve sieve = Sieve();
  picked.Narrow(sieve);
  std::vector<Share> met = CellsIn(sieve);
  // From near to far, so once one cell is hidden, those after it are too and need not be read. If
  // all pixels are filled up to depth 8, a cell that begins at 9 ends the loop.
  std::ranges::stable_sort(met, {}, [&](const Share& share) { return picked.NearestDepth(*share.cell); });

  std::vector<CellPoint> points;
  for (const Share& share : met) {
    // Without a buffer, one hit on any pixel is the whole answer.
    if (pixels ? picked.Hides(*share.cell) : !picked.IsEmpty()) break;
    points.clear();
    m_data->File(share.scan).Read(*share.cell, 0, share.cell->count, points);
    sieve.Sift(*share.cell, points);
    for (const CellPoint& point : points) picked.Add(point.Point(), share.scan);
  }
  if (pixels) picked.AppendTo(*pixels);
  return !picked.IsEmpty();
}

bool ALVQuery::GetPixelSegment(const LVIntersectionPixel*, std::uint32_t& segment, const WString&) {
  ++segmentation.segmentCalls;
  segment = segmentation.segment.value_or(segment);
  return segmentation.segment.has_value();
}

bool ALVQuery::GetSegmentPoints(const WString&, std::int32_t, ALVRefObject*& points) {
  ++segmentation.pointCalls;
  if (!segmentation.hasPoints) return false;
  points = new SegmentPoints;
  // Counts start at 0, so this one is the caller's, to be given back with DecRefCount.
  points->IncRefCount();
  return true;
}

bool ALVQuery::FitSegmentPlane(ALVRefObject*, const OlGePoint3d&, OlGePoint3d& origin, OlGeVector3d& normal) {
  ++segmentation.fitCalls;
  if (!segmentation.plane) return false;
  origin = segmentation.plane->origin();
  normal = segmentation.plane->normal();
  return true;
}

// Asks the sieve about the box of the whole file first, and goes through its cells only if
// something may stay. The shares borrow their cells, want 0 points and have none loaded as yet.
std::vector<ALVQuery::Share> ALVQuery::CellsIn(const LVSieve& sieve) const {
  std::vector<Share> cells;
  for (std::int32_t scan = 0; scan < m_data->getScanCount(); ++scan) {
    const OlCellFile& file = m_data->File(scan);
    if (!m_isScanVisible[scan] || sieve.Cover(file.Head().box, 0) == OlCover::None) continue;
    sieve.ForEachCell(file, [&](const OlCell& cell, OlCover) { cells.push_back({scan, &cell}); });
  }
  return cells;
}

// The cache's answers are matched to the shares by index, so the wants must keep the order and
// number of the shares. The result refers to m_drawn, which ResetQuery and EndQuery empty as well.
const std::vector<ALVQuery::Share>& ALVQuery::Draw(const LVCellCache::Viewer& viewer, std::vector<Share> shares,
                                                   std::uint64_t budget, LVCellCache::Patience patience) {
  std::vector<LVCellCache::Want> wants;
  wants.reserve(shares.size());
  for (const Share& share : shares) wants.push_back({&m_data->File(share.scan), share.cell, share.wanted});
  std::vector<LVCellCache::Points> loaded = m_cache.Ask(viewer, wants, budget, patience);
  for (std::size_t i = 0; i < shares.size(); ++i) shares[i].loaded = std::move(loaded[i]);
  return m_drawn = std::move(shares);
}
