#pragma once

#include "framework/core/Export.h"
#include "host/geometry/OlGePlane.h"
#include "host/pointcloud/capture/FeatureExtractionHelper.h"

class KWxPointCloudZ7Node;
class TGxSelectionContextBase;

// The measures of one pick of a plane, which follow from how large a pixel is at the picked point. In the node's local
// frame, but for the pixel size. Its limits suit clouds in which a unit is a centimetre.
struct KWTG_API Z7PickContext {
  Z7PickContext() = default;
  // The context has a view. Without a point it is the origin.
  Z7PickContext(KWxPointCloudZ7Node* node, TGxSelectionContextBase* context, const OlGePoint3d* point);

  std::uint64_t maxPoints = 5000;
  std::uint64_t minimumPoints = 250;  // fewer give no plane
  double distanceTolerance = 0;
  double angleTolerance = 5;  // degrees
  double precision = 0;       // points closer than this add nothing
  double boxRadius = 0;       // pixels
  OlGePoint3d point;
  WString scan;            // that the point belongs to
  OlGeVector3d direction;  // of the view through the point; of unit length
  double pixelSize = 1;    // in the world
  double inverseScale = 1;
  double acceptanceDistance = 0.1;  // of a segment's plane from the point
};

// A plane that a pick may take.
struct KWTG_API ExtractedPlane {
  OlGePlane plane;
  BBox extent;        // in the plane's own coordinates, flat
  OlGePoint3d point;  // where the pick meets it

  bool Build(const Plane& found, const Z7PickContext& pick);  // false when the pick passes beside its points
  void MeetPick(const Z7PickContext& pick);                   // sets the point
  OlGeMatrix3d ToPlane() const;                               // to the coordinates of the extent
  void FaceViewer(const Z7PickContext& pick);
};

// Finds the planes in the points around a pick.
class KWTG_API PlaneExtractHelper {
 public:
  PlaneExtractHelper(const Z7PickContext& pick, std::uint64_t minimumPlanePoints)
      : m_pick(pick), m_minimumPlanePoints(minimumPlanePoints) {}
  PlaneExtractHelper(const PlaneExtractHelper&) = delete;
  PlaneExtractHelper& operator=(const PlaneExtractHelper&) = delete;
  virtual ~PlaneExtractHelper() = default;

  virtual bool Extract();                                             // true when there are candidates
  std::vector<ExtractedPlane>& Candidates() { return m_candidates; }  // the nearest first

  // Its steps.
  virtual LVIPointCloudData* GetPointData() { return nullptr; }
  virtual bool CheckPointData(LVIPointCloudData*) { return true; }
  virtual bool DetectPlanes(LVIPointCloudData* data, LVBuffer<Plane>* planes);
  virtual void CollectPlanes(LVBuffer<Plane>* planes, std::vector<ExtractedPlane>& candidates);

 protected:
  const Z7PickContext& m_pick;

 private:
  LVBuffer<Plane> m_planes;
  std::vector<ExtractedPlane> m_candidates;
  std::uint64_t m_pointCount = 0;
  std::uint64_t m_minimumPlanePoints;
};
