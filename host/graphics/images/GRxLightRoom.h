#pragma once

#include "host/geometry/OlGePoint3d.h"

#include <cstdint>

// A room of lights as a polished sphere would mirror it: white where the reflected direction meets a light. Needed only
// while an image is filled from it.
class GRxLightRoom {
 public:
  virtual ~GRxLightRoom() = default;
  virtual bool Meets(const OlGeVector3d& direction) const = 0;  // of unit length
};

// Long lights around an axis. The angle is 2 pi / lights; of each the light covers `dutyCycle`, counted from axis2.
class GRxCylinderLightRoom : public GRxLightRoom {
 public:
  GRxCylinderLightRoom(double angle, double dutyCycle, const OlGeVector3d& axis1, const OlGeVector3d& axis2,
                       std::int32_t, bool);
  bool Meets(const OlGeVector3d& direction) const override;

 private:
  double m_angle, m_dutyCycle;
  OlGeVector3d m_start, m_side;  // unit axes around the room
};

// Ring lights about axis1, evenly spread from one pole to the other; each covers `ring2` of its share.
class GRxRingLightRoom : public GRxLightRoom {
 public:
  GRxRingLightRoom(double ring1, double ring2, std::int32_t lights, const OlGeVector3d& axis1,
                   const OlGeVector3d& axis2, std::int32_t, bool);
  bool Meets(const OlGeVector3d& direction) const override;

 private:
  double m_dutyCycle;
  std::int32_t m_lights;
  OlGeVector3d m_axis;
};
