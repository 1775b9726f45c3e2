#pragma once

#include "host/geometry/BBox.h"

class GRxCamera;

// While it lives, the camera's depth limits hold the whole scene, however little of that is looked at: beyond them all
// depths are one, and in perspective what stands before them is cut open. That is only what comes nearer to the eye
// than a thousandth of the target's distance; and what has strayed some thousand windows away from what a parallel view
// looks at does not count. The scene keeps to the farther nine tenths of the depths: what shows through everything is
// drawn in the first.
class TGxWholeDepth {
 public:
  TGxWholeDepth(GRxCamera& camera, const BBox& scene);
  ~TGxWholeDepth();  // limits that somebody has set meanwhile stay
  TGxWholeDepth(const TGxWholeDepth&) = delete;
  TGxWholeDepth& operator=(const TGxWholeDepth&) = delete;

 private:
  struct Limits {
    double nearZ, farZ;
    bool operator==(const Limits&) const = default;
  };
  static Limits LimitsOf(const GRxCamera& camera);
  static Limits Apart(Limits limits, const GRxCamera& camera, const BBox& scene);

  GRxCamera& m_camera;
  const Limits m_before, m_whole;
};
