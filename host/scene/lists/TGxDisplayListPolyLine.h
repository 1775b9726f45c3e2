#pragma once

#include "host/graphics/values/GRxDisplayListMeshIds.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/lists/TGxLinePoints.h"
#include "host/scene/lists/TGxSharedArrays.h"

// One line through its points: an edge, or a curve that was sampled.
class TGxDisplayListPolyLine : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListPolyLine)
 public:
  TGxDisplayListPolyLine() = default;
  explicit TGxDisplayListPolyLine(const RSeStream* stream) : TGxDisplayListItem(stream) {}
  TGxDisplayListPolyLine(const TGxDisplayListPolyLine& other) = default;

  void SetPoints(std::span<const GRxPoint3f> points);
  void SetPoints(std::span<const OlGePoint3d> points);
  void AddPoint(const OlGePoint3d& point);
  void Clear();
  std::span<const GRxPoint3f> GetPoints() const { return m_points.Get(); }  // until the line is changed or merged

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  void AddToDump(CStringArray& lines) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  friend class TGxDisplayListPolyLineSet;

  TGxLinePoints m_points;
};

// Knows how its curve leaves the two ends, so that finer ones can be made.
class TGxDisplayListEnhancedPolyline : public TGxDisplayListPolyLine {
  RSE_CLASS(TGxDisplayListEnhancedPolyline)
 public:
  TGxDisplayListEnhancedPolyline() = default;
  explicit TGxDisplayListEnhancedPolyline(const RSeStream* stream) : TGxDisplayListPolyLine(stream) {}

  const GRxVector3f& GetStartVector() const { return m_start; }
  void SetStartVector(const GRxVector3f& vector) { m_start = vector; }
  const GRxVector3f& GetEndVector() const { return m_end; }
  void SetEndVector(const GRxVector3f& vector) { m_end = vector; }

 private:
  GRxVector3f m_start, m_end;
};

// Many lines drawn as one: the merged edges of a body.
class TGxDisplayListPolyLineSet : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListPolyLineSet)
 public:
  TGxDisplayListPolyLineSet() = default;
  explicit TGxDisplayListPolyLineSet(const RSeStream* stream) : TGxDisplayListItem(stream) {}
  TGxDisplayListPolyLineSet(const TGxDisplayListPolyLineSet& other) = default;

  void SetCounts(std::int32_t points, std::int32_t polylines);  // reserves only
  void AddPolyline(std::span<const GRxPoint3f> points = {});
  void AddPoint(const OlGePoint3d& point);  // to the last polyline; makes the first
  void AddIds(const GRxDisplayListMeshIds& ids) { m_ids.push_back(ids); }
  void Clear();
  void Trim();

  // The lines whose points were added, in their order, give up their own and read them here from now on.
  void SharePointsWith(std::span<TGxDisplayListPolyLine* const> lines) const;

  std::int32_t Size() const { return static_cast<std::int32_t>(m_arrays->starts.size()); }
  std::span<const GRxPoint3f> GetPolyline(std::int32_t index) const;
  const std::vector<GRxPoint3f>& GetPoints() const { return m_arrays->points; }
  const std::vector<GRxDisplayListMeshIds>& GetIds() const { return m_ids; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  void AddToDump(CStringArray& lines) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  struct Arrays {
    std::vector<GRxPoint3f> points;       // of all lines, one after the other
    std::vector<std::uint32_t> starts;    // where each line begins
    std::vector<std::uint32_t> segments;  // two points each, as the draw target takes them

    template <class A, class F>
    static void ForEach(A& arrays, F f) {
      f(arrays.points), f(arrays.starts), f(arrays.segments);
    }
  };
  TGxSharedArrays<Arrays> m_arrays;
  std::vector<GRxDisplayListMeshIds> m_ids;
};
