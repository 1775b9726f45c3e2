#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/runtime/RSeStream.h"

#include <span>
#include <vector>

// Single-precision points, directions and texture coordinates: what meshes are made of. Arrays of them are copied and
// stored as blocks.
struct GRxPoint3f {
  float x = 0, y = 0, z = 0;

  constexpr GRxPoint3f() = default;
  constexpr GRxPoint3f(float x, float y, float z) : x(x), y(y), z(z) {}
  explicit constexpr GRxPoint3f(const OlGePoint3d& p)
      : x(static_cast<float>(p.x)), y(static_cast<float>(p.y)), z(static_cast<float>(p.z)) {}
  constexpr operator OlGePoint3d() const { return {x, y, z}; }
  constexpr bool operator==(const GRxPoint3f&) const = default;
};

struct GRxVector3f {
  float x = 0, y = 0, z = 0;

  constexpr GRxVector3f() = default;
  constexpr GRxVector3f(float x, float y, float z) : x(x), y(y), z(z) {}
  explicit constexpr GRxVector3f(const OlGeVector3d& v)
      : x(static_cast<float>(v.x)), y(static_cast<float>(v.y)), z(static_cast<float>(v.z)) {}
  constexpr operator OlGeVector3d() const { return {x, y, z}; }
  constexpr bool operator==(const GRxVector3f&) const = default;
};

struct GRxTexCoord2 {
  float u = 0, v = 0;
  constexpr bool operator==(const GRxTexCoord2&) const = default;
};

// From x, y and z by turns; what is left over is dropped.
inline std::vector<GRxPoint3f> GRxPointsOf(std::span<const float> coordinates) {
  std::vector<GRxPoint3f> points;
  points.reserve(coordinates.size() / 3);
  for (std::size_t i = 0; i + 2 < coordinates.size(); i += 3)
    points.emplace_back(coordinates[i], coordinates[i + 1], coordinates[i + 2]);
  return points;
}

template <>
inline constexpr bool RSeIsPlainData<GRxPoint3f> = true;
template <>
inline constexpr bool RSeIsPlainData<GRxVector3f> = true;
template <>
inline constexpr bool RSeIsPlainData<GRxTexCoord2> = true;
