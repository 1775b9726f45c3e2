#pragma once

#include "host/pointcloud/capture/ILVData.h"

struct [[gnu::abi_tag("kwtg")]] Plane {
  LVVector3T<double> origin, normal;  // the centre of its points; of unit length, to either side
  LVBuffer<LVVector3T<double>> points;
};

struct PlaneDetectOption {
  bool refits = true;        // each plane to all the points that it has
  double distance = 0;       // how far points may lie from their plane
  double angle = 0;          // in degrees: planes that differ by less,
  double mergeDistance = 0;  // and lie so close, are one
  // Further means of the search, which ours does not have.
  bool usesNormals = false;
  double leastSize = 0.1;
  bool isDirected = false;
  LVVector3T<double> direction{0, 0, -1};
  bool makesOutlines = false;
};

struct FeatureExtractionHelper {
  enum ECode : std::int32_t { Failed = 0, Succeeded = 100 };

  // Finds the planes in which many of the points lie, the largest first, by random samples from a fixed seed.
  static std::int32_t detectPlanes(LVIPointCloudData* data, LVBuffer<Plane>* planes, const PlaneDetectOption& option);
};
