#pragma once

#include "host/geometry/OlGePlane.h"
#include "host/pointcloud/capture/ILVData.h"
#include "host/pointcloud/capture/LVCellCache.h"
#include "host/pointcloud/capture/LVExtents.h"

#include <optional>

class ILVVisiblePointVisitor;

class ILVQueryObserver {
 public:
  virtual ~ILVQueryObserver() = default;
  virtual void OnQueryUpdated() = 0;  // on the query's thread: there are more points to draw
};

// One way of showing a cloud: which scans and regions are visible, how it is cropped, and the points that drawing has
// brought into memory. It belongs to the thread that draws, but for what says otherwise.
//
// Picks and extents come from the files, whatever is loaded.
class ALVQuery : public ALVRefObject {
 public:
  explicit ALVQuery(ILVData* data);
  ILVData* GetData() const { return m_data.get(); }

  // At first all is as the project says. Region "0" is that of the points in none.
  void SetScanVisibility(const WString& id, bool visible);
  void SetRegionVisibility(const WString& id, bool visible);
  // Not owned. Each operation asks it anew, and never on the query's thread; what it answers as moved is asked there.
  void SetSpatialFilter(ALVSpatialFilter* filter) { m_filter = filter; }

  void RealizeViews();  // reads the indexes of the visible scans, ahead of the next frame
  void ResetQuery();    // forgets what was drawn, and what drawing missed
  void EndQuery();      // joins the thread and drops the points; the observer is not called again

  LVBox GetExtents() const;  // of the points that are visible and kept

  // The same for windows, which do not wait for a slow disk: cells that it has not delivered soon count whole, until
  // the thread has read them and tells the observer. Whoever needs the exact extents, as they stood then, may wait for
  // them.
  LVBox MeasureExtents();
  bool AreExtentsMeasured() const { return m_extents && m_extents->IsExact(); }
  LVBox GetMeasuredExtents() const;

  // The points of the last frame. The handle is null when there was none.
  void* GetPointCloudHandle() { return m_drawn.empty() ? nullptr : this; }
  void VisitVisiblePoints(void* handle, ILVVisiblePointVisitor* visitor) const;

  // The observer is not owned; it hears after each batch that the thread has read, and last with nothing pending.
  void SetQueryObserver(ILVQueryObserver* observer) { m_observer = observer; }
  std::uint32_t GetPendingCount() const { return m_cache.Pending(); }  // from any thread
  void WaitUntilRead() { m_cache.WaitUntilIdle(); }                    // and the observer has heard of it
  std::uint64_t GetLoadedPoints() const { return m_cache.LoadedPoints(); }

  // Whether a visible point falls on one of these pixels. With a buffer, the foremost of each is added to it.
  bool PickPoints(const LVCameraProjection& camera, std::int32_t x, std::int32_t y, std::int32_t width,
                  std::int32_t height, LVBuffer<LVIntersectionPixel>* pixels) const;

  // Our files do not divide their scans into segments. These answer what is set here, and count their calls.
  struct Segmentation {
    std::optional<std::uint32_t> segment;
    bool hasPoints = false;
    std::optional<OlGePlane> plane;
    std::int32_t segmentCalls = 0, pointCalls = 0, fitCalls = 0;
  };
  Segmentation segmentation;
  bool GetPixelSegment(const LVIntersectionPixel* pixel, std::uint32_t& segment, const WString& scan);
  bool GetSegmentPoints(const WString& scan, std::int32_t segment, ALVRefObject*& points);  // with a count to give back
  bool FitSegmentPlane(ALVRefObject* points, const OlGePoint3d& at, OlGePoint3d& origin, OlGeVector3d& normal);

  // --- For LVDrawPoints ----------------------------------------------------------------------------------------------
  struct Share {  // of a cell
    std::int32_t scan;
    const OlCell* cell;
    std::uint32_t wanted = 0;
    LVCellCache::Points loaded = nullptr;

    std::span<const CellPoint> Points() const {
      return {loaded->data(), std::min<std::size_t>(wanted, loaded->size())};
    }
  };
  LVSieve Sieve() const { return LVSieve(m_filter, m_hiddenRegions); }
  std::vector<Share> CellsIn(const LVSieve& sieve) const;  // of the visible scans, those it does not reject
  LVCellCache::Points Loaded(const OlCell& cell) const { return m_cache.Loaded(cell); }  // null for nothing
  // Fills in what is loaded, and has the rest read. Valid until the next call.
  const std::vector<Share>& Draw(const LVCellCache::Viewer& viewer, std::vector<Share> shares, std::uint64_t budget,
                                 LVCellCache::Patience patience);

 private:
  ~ALVQuery() override { EndQuery(); }
  std::shared_ptr<LVExtents> ExtentsToRead() const;

  LVAutoPtr<ILVData> m_data;
  std::vector<bool> m_isScanVisible;
  std::set<std::uint32_t> m_hiddenRegions;  // by their slots
  ALVSpatialFilter* m_filter = nullptr;
  std::vector<Share> m_drawn;
  std::shared_ptr<LVExtents> m_extents;  // null until they are measured
  std::atomic<ILVQueryObserver*> m_observer = nullptr;
  LVCellCache m_cache;
};
