#pragma once

#include "host/geometry/BBox.h"

#include <cstdint>
#include <vector>

// The values of the reality-capture SDK. All places are in the cloud's local frame.

template <class T>
using LVBuffer = std::vector<T>;

template <class T>
struct LVVector3T {
  T x = 0, y = 0, z = 0;

  LVVector3T() = default;
  LVVector3T(T x, T y, T z) : x(x), y(y), z(z) {}
  LVVector3T(const OlGePoint3d& point) : x(point.x), y(point.y), z(point.z) {}
  operator OlGePoint3d() const { return {x, y, z}; }
};

// Empty at first.
class LVBox {
 public:
  LVBox() = default;
  explicit LVBox(const BBox& box) : m_box(box) {}

  bool isEmpty() const { return m_box.IsEmpty(); }
  LVVector3T<double> getMin() const { return m_box.min; }
  LVVector3T<double> getMax() const { return m_box.max; }
  void setBounds(const LVVector3T<double>& a, const LVVector3T<double>& b) { m_box.Set(a, b); }  // in any order

 private:
  BBox m_box;
};

// The identity at first. Arrays hold 16 doubles.
struct LVTransform {
  OlGeMatrix3d matrix;

  static LVTransform fromRowMajor(const double* values) { return From(values, 4, 1); }
  static LVTransform fromColumnMajor(const double* values) { return From(values, 1, 4); }
  void toRowMajor(double* values) const {
    for (int i = 0; i < 16; ++i) values[i] = matrix(i / 4, i % 4);
  }
  LVVector3T<double> operator*(const LVVector3T<double>& point) const { return matrix * OlGePoint3d(point); }

 private:
  static LVTransform From(const double* values, int rowStep, int columnStep) {
    LVTransform transform;
    for (int i = 0; i < 16; ++i) transform.matrix(i / 4, i % 4) = values[i / 4 * rowStep + i % 4 * columnStep];
    return transform;
  }
};
using LVProjection = LVTransform;

// How a view sees a cloud. The eye looks along +z, and the projection leads to a cube from -1 to 1.
struct LVCameraProjection {
  LVTransform view;
  LVProjection projection;
  std::int32_t width = 0, height = 0;
  std::int32_t left = 0, top = 0;  // the view's first pixel on its device, whose y runs down
};

// The foremost point on one pixel.
struct LVIntersectionPixel {
  std::int32_t x = 0, y = 0;
  double depth = 0;  // smaller is nearer
  LVVector3T<double> point;
  std::uint8_t reserved[28] = {};
  std::int32_t scanIndex = 0;
  std::uint8_t reservedEnd[8] = {};
};
static_assert(sizeof(LVIntersectionPixel) == 80);
