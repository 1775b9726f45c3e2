/*
 * Turns a profile of radii and heights about the z axis into an indexed triangle mesh. The
 * constructor adds a ring of points for each profile entry, from below, and joins it to the ring
 * before; Indices shows the result as one flat run.
 */
#pragma once

#include "host/graphics/values/GRxPoint3f.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>
#include <utility>
#include <vector>

// The triangles of a round thing, without lids where its profile has none.
struct Turned {
  using Triangle = std::array<std::uint32_t, 3>;
  using Profile = std::vector<std::pair<double, double>>;  // radii and heights, from below; a radius of 0 is one point

  static Profile Ball(int rings) {
    Profile profile{{0, -1}};
    for (int i = 1; i < rings; ++i)
      profile.emplace_back(std::sin(std::numbers::pi * i / rings), -std::cos(std::numbers::pi * i / rings));
    // The poles get an exact 0, since sin(pi) comes out slightly above 0 in floating point and
    // would make a full ring.
    profile.emplace_back(0, 1);
    return profile;
  }

  Turned(const Profile& profile, std::uint32_t sides) {
    std::vector<std::uint32_t> below, ring(sides);
    for (const auto& [radius, height] : profile) {
      for (std::uint32_t i = 0; i < sides; ++i) {
        const double turn = 2 * std::numbers::pi * i / sides;
        if (i == 0 || radius > 0)
          points.emplace_back(OlGePoint3d(radius * std::cos(turn), radius * std::sin(turn), height));
        // At radius 0 every side gets the index of the one point, so the tests below drop
        // triangles without area. Ball(2) with 4 sides gives 6 points and 8 triangles.
        ring[i] = static_cast<std::uint32_t>(points.size() - 1);
      }
      for (std::uint32_t i = 0; i < sides && !below.empty(); ++i) {
        const std::uint32_t next = (i + 1) % sides;
        if (below[i] != below[next]) triangles.push_back({below[i], below[next], ring[next]});
        if (ring[i] != ring[next]) triangles.push_back({below[i], ring[next], ring[i]});
      }
      below = ring;
    }
  }

  // Needs at least one triangle, and the span holds only until triangles changes.
  std::span<const std::uint32_t> Indices() const { return {triangles[0].data(), 3 * triangles.size()}; }

  std::vector<GRxPoint3f> points;
  std::vector<Triangle> triangles;
};
