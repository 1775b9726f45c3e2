#pragma once

#include "host/geometry/OlGeMatrix3d.h"

#include <array>
#include <cstdint>

// The planes around what a pick through a rectangle of the screen can reach: up to six. A value.
class TGxFrustumContext {
 public:
  struct Plane {
    OlGePoint3d point;
    OlGeVector3d normal;  // points inwards
  };

  void AddPlane(const OlGePoint3d& point, const OlGeVector3d& inwardNormal);  // a seventh is left out
  void Transform(const OlGeMatrix3d& matrix);

  std::int32_t Size() const { return m_count; }
  const Plane& At(std::int32_t index) const { return m_planes[index]; }

 private:
  std::array<Plane, 6> m_planes;
  std::int32_t m_count = 0;
};
