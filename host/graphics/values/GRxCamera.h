#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeMatrix3d.h"

#include <cstdint>

struct CRect;

// A view into a scene: where the eye is, where it looks, and the window and depths it shows. The eye looks down its
// negative z axis. All state lies here; the classes below only add operations, so a copy through the base is whole.
class GRxCamera {
 public:
  enum EProjection : std::int32_t { Parallel = 0, Perspective = 1 };

  // The up vector need not be perpendicular to the view. The window stays as it is.
  void SetPositionTargetUpVector(const OlGePoint3d& position, const OlGePoint3d& target, const OlGeVector3d& up);
  const OlGePoint3d& GetPosition() const { return m_position; }
  const OlGePoint3d& GetTarget() const { return m_target; }
  const OlGeVector3d& GetUpVector() const { return m_up; }
  OlGeVector3d GetViewDirection() const;  // of unit length
  double GetDistance() const { return m_position.distanceTo(m_target); }

  std::int32_t GetProjectionType() const { return m_projection; }
  void SetProjectionType(std::int32_t projection) { m_projection = projection; }

  // The window in x and y of the eye; a perspective camera measures it at the target's distance.
  void SetFieldOfView(double left, double right, double bottom, double top);
  void GetFieldOfView(double& left, double& right, double& bottom, double& top) const;

  // In z of the eye: near > far, both negative in perspective. While a scene is drawn, they move apart to hold it.
  void SetDepthLimits(double nearZ, double farZ);
  void GetDepthLimits(double& nearZ, double& farZ) const;

  OlGeMatrix3d GetViewingMatrix() const;  // world to eye

  // Eye to a cube from -1 to 1, whose z rises away from the eye.
  OlGeMatrix3d GetProjectionMatrix() const;

  // What is seen at a place of the device, in pixels with y down. It begins before all that may stand there.
  struct Ray {
    OlGePoint3d origin;
    OlGeVector3d direction;  // of unit length
  };
  Ray GetRayThrough(double x, double y, const CRect& viewport) const;

 protected:
  OlGePoint3d m_position;
  OlGePoint3d m_target{0, 0, -1};
  OlGeVector3d m_up = OlGeVector3d::kYAxis;
  double m_left = -1, m_right = 1, m_bottom = -1, m_top = 1;
  double m_near = 1, m_far = -1;
  std::int32_t m_projection = Parallel;
};

class GRxEyepointCamera : public GRxCamera {
 public:
  GRxEyepointCamera() = default;
  explicit GRxEyepointCamera(const GRxCamera& camera) : GRxCamera(camera) {}

  OlGePoint3d ToWorld(const OlGePoint3d& eyePoint) const;
  void Dolly(const OlGeVector3d& offset);  // moves eye and target, by so much in the world
};

class GRxWorldCamera : public GRxEyepointCamera {
 public:
  GRxWorldCamera() = default;
  GRxWorldCamera(double width, double height);  // of the window, around the line of sight
  explicit GRxWorldCamera(const GRxCamera& camera) : GRxEyepointCamera(camera) {}

  // Keeps the direction and shows the whole box in a picture of this width / height. Of a larger scene, what stands
  // before and behind the box shows too.
  void Fit(const BBox& box, double aspect);
};
