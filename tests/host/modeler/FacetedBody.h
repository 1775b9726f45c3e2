/*
 * Runs the faceter on a body, keeps the triangles face by face and measures the volume they
 * enclose. Facet hands a FacetCollector to a MIxFACET; the callbacks open one FacetedFace per
 * OnBeginFace and fill it, and VolumeOfClosed reads these records while it checks that the surface
 * closes. The tables at the end pair builders of bodies with volumes worked out by hand.
 */
#pragma once

#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"

#include <gtest/gtest.h>

#include <array>
#include <map>

// What a faceting run gave for one face.
struct FacetedFace {
  // a and b are the positions in points of the two ends, first to last those of the points between
  // them. A negative first means that there are none between.
  struct Border {
    MIxEDGE edge;
    std::int32_t a, first, last, b;
  };
  MIxFACE face;
  std::vector<OlGePoint3d> points;
  std::vector<OlGeVector3d> normals;
  std::vector<OlGePoint2d> uvs;
  std::vector<std::int32_t> indices;
  std::vector<Border> borders;
};

// Takes triangles and checks that the calls come as announced.
class FacetCollector : public mix::MixTriMesh {
 public:
  std::vector<FacetedFace> faces;

  // Only stores the counts; OnEndFace holds them against what really came.
  bool OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) override {
    m_points = points;
    m_indices = indices;
    return true;
  }
  // index must run 0, 1, 2 without gaps: the point lands at that position in the record, and the
  // numbers that OnIndex stores are later used to look it up there.
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                       const OlGePoint2d& uv) override {
    EXPECT_EQ(index, faces.back().points.size());
    EXPECT_NEAR(normal.length(), 1, 1e-5);
    faces.back().points.push_back(point);
    faces.back().normals.push_back(normal);
    faces.back().uvs.push_back(uv);
    return index;
  }
  // With three indices stored the size modulo 3 is 0 again, so the fourth call must name corner 0
  // of the next triangle.
  void OnIndex(std::int32_t, std::int32_t corner, std::int32_t point) override {
    EXPECT_EQ(corner, faces.back().indices.size() % 3);
    faces.back().indices.push_back(point);
  }
  void OnEdge(const MIxEDGE& edge, std::int32_t a, std::int32_t first, std::int32_t last, std::int32_t b) override {
    faces.back().borders.push_back({edge, a, first, last, b});
  }
  // Must come before the points, indices and edges of a face, which are written to faces.back();
  // that is undefined while faces is empty.
  void OnBeginFace(const MIxFACE& face) override { faces.emplace_back().face = face; }
  void OnEndFace() override {
    EXPECT_EQ(m_points, faces.back().points.size());
    EXPECT_EQ(m_indices, faces.back().indices.size());
  }

 private:
  std::size_t m_points = 0, m_indices = 0;
};

// An error becomes a failed expectation and not an exception, so the caller still gets the faces
// collected so far.
inline FacetCollector Facet(const MIxENTITY& entity, const mix::Refinement& refinement) {
  FacetCollector output;
  mix::MIxFACET faceter(&output);
  faceter.set_refinement(entity, refinement.tolerance, refinement.angle, 0, refinement.maxEdgeLength, true);
  EXPECT_FALSE(faceter.compute(mix::get_all_faces(entity)).IsError());
  return output;
}

// Six times the volume is the sum over all triangles. A surface is closed when each side of a triangle is met once the
// other way, with exactly the same end points.
inline double VolumeOfClosed(const std::vector<FacetedFace>& faces) {
  // Points are told apart by their exact coordinates. Two faces that compute a shared point with a
  // difference in the last bit get two numbers for it, and the sides there count as open.
  std::map<std::array<double, 3>, std::int32_t> numbers;
  std::map<std::pair<std::int32_t, std::int32_t>, std::int32_t> sides;
  double volume = 0;
  for (const FacetedFace& face : faces)
    for (std::size_t i = 0; i < face.indices.size(); i += 3) {
      std::int32_t corner[3];
      OlGePoint3d p[3];
      OlGeVector3d normal;
      for (int k = 0; k < 3; ++k) {
        const std::int32_t index = face.indices[i + k];
        p[k] = face.points.at(index);
        corner[k] = numbers.try_emplace({p[k].x + 0.0, p[k].y + 0.0, p[k].z + 0.0}, numbers.size()).first->second;
        normal += face.normals[index];
      }
      // Sides are directed: corners 4, 7, 9 count (4,7), (7,9) and (9,4). The neighbour across the
      // first must bring (7,4).
      for (int k = 0; k < 3; ++k) ++sides[{corner[k], corner[(k + 1) % 3]}];
      // Signed volume of the tetrahedron from the origin to the triangle; (1,0,0), (0,1,0),
      // (0,0,1) gives 1/6. Parts outside the body cancel only if the surface is closed.
      volume += p[0].asVector().dotProduct(p[1].asVector().crossProduct(p[2].asVector())) / 6;
      // A triangle without area gives 0 and fails too.
      EXPECT_GT((p[1] - p[0]).crossProduct(p[2] - p[0]).dotProduct(normal), 0) << "a triangle faces inwards";
    }
  // One missing triangle leaves three sides without an opposite, so open would be 3.
  std::int32_t open = 0;
  for (const auto& [side, count] : sides) {
    auto opposite = sides.find({side.second, side.first});
    open += count != 1 || opposite == sides.end() || opposite->second != 1;
  }
  EXPECT_EQ(open, 0) << "sides without exactly one neighbour";
  return volume;
}

// Somewhere askew.
inline const OlGeMatrix3d c_place =
    OlGeMatrix3d::translation({2, -3, 5}) * OlGeMatrix3d::rotation(0.7, OlGeVector3d(1, 2, 3).normalize());

// One of each kind of body, with its true volume where there is a formula.
struct SampleBody {
  // Becomes part of a test name, so it must be unique and made of letters, digits or underscores.
  const char* name;
  // 0 stands for no formula; the finest faceting then serves as the truth.
  double volume;
  MIxBODY (*make)(const RSeRef<MIxPartition>&, const OlGeMatrix3d&);
};

inline MIxBODY MakePlate(const RSeRef<MIxPartition>& partition, const OlGeMatrix3d& place) {
  const MIxBODY plate = mix::make_box(partition, {10, 8, 2}, place);
  mix::set_hole(plate, 3);
  return plate;
}

// A cube whose sides bulge; four quads a side.
inline MIxBODY MakePebble(const RSeRef<MIxPartition>& partition, const OlGeMatrix3d& place) {
  std::vector<OlGePoint3d> points;
  std::map<std::array<int, 3>, std::uint32_t> numbers;
  std::vector<std::uint32_t> corners;
  // Gives equal lattice points one number, so neighbouring quads share corners. A new point is
  // moved to distance 3 from the origin: (1,1,1) becomes about (1.73,1.73,1.73). The origin itself
  // is never asked for, since one coordinate is always -1 or 1.
  const auto number = [&](int x, int y, int z) {
    const auto [entry, isNew] = numbers.try_emplace({x, y, z}, points.size());
    const double stretch = 3 / OlGeVector3d(x, y, z).length();
    if (isNew) points.push_back({x * stretch, y * stretch, z * stretch});
    return entry->second;
  };
  for (int axis = 0; axis < 3; ++axis)
    for (int side : {-1, 1})
      for (int i = -1; i < 1; ++i)
        for (int j = -1; j < 1; ++j) {
          const auto at = [&](int a, int b) {
            int p[3];
            p[axis] = side;
            p[(axis + 1) % 3] = a;
            p[(axis + 2) % 3] = b;
            return number(p[0], p[1], p[2]);
          };
          const std::uint32_t quad[] = {at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)};
          // In the order of quad the corners run counterclockwise seen from the positive axis, so
          // the opposite side needs them reversed to face outwards.
          if (side > 0) corners.insert(corners.end(), {quad[0], quad[1], quad[2], quad[3]});
          else corners.insert(corners.end(), {quad[3], quad[2], quad[1], quad[0]});
        }
  return mix::make_quads(partition, points, corners, place);
}

inline constexpr double c_pi = 3.14159265358979323846;
// The cone is cut off: 5 pi / 3 * (16 + 4 + 1) = 35 pi. A torus with ring radius 0 is a sphere, 4
// / 3 * 27 pi = 36 pi.
inline constexpr SampleBody c_sampleBodies[] = {
    {"box", 160,
     [](auto& p, auto& m) {
       return mix::make_box(p, {10, 8, 2}, m);
     }},
    {"plate", 160 - 18 * c_pi, MakePlate},
    {"cylinder", 45 * c_pi, [](auto& p, auto& m) { return mix::make_cone(p, 3, 3, 5, m); }},
    {"cone", 35 * c_pi, [](auto& p, auto& m) { return mix::make_cone(p, 4, 1, 5, m); }},
    {"sphere", 36 * c_pi, [](auto& p, auto& m) { return mix::make_torus(p, 0, 3, m); }},
    {"torus", 10 * c_pi* c_pi, [](auto& p, auto& m) { return mix::make_torus(p, 5, 1, m); }},
    {"pebble", 0, MakePebble},
};

// An angle with a hole in each leg; a square head on a chamfered shank; a cup with a conical bore and holes in its rim.
inline constexpr SampleBody c_profileBodies[] = {
    {"angle", 24 * 4 - (4 * 0.25 + 2) * c_pi,
     [](auto& p, auto& m) {
       // The outline has area 16 + 8 = 24 and height 4. The small hole takes 0.25 pi * 4, the
       // other one pi * 2 through a leg.
       return mix::make_extrusion(
           p, {{{0, 0}, {8, 0}, {8, 2}, {2, 2}, {2, 6}, {0, 6}}, 4, {{{1, 4}, 0.5}}, {{{5, 2}, 1}}}, m);
     }},
    {"screw", 72 + (16 + 7.0 / 3) * c_pi,
     [](auto& p, auto& m) {
       // Head 6 * 6 * 2 = 72, shank 4 pi * 4 = 16 pi, chamfer pi / 3 * (4 + 2 + 1) = 7 pi / 3.
       return mix::make_extrusion(
           p, {{{-3, -3}, {3, -3}, {3, 3}, {-3, 3}}, 2, {}, {}, {{2, 0}, {2, 4}, {1, 5}, {0, 5}}}, m);
     }},
    {"cup", (27 + 36 - 7 - 2) * c_pi,
     [](auto& p, auto& m) {
       // Stem 9 pi * 3, rim 36 pi * 1, less a bore of pi * (1 + 2 + 4) and two holes of pi each.
       return mix::make_revolution(
           p, {{{0, 0}, {3, 0}, {3, 3}, {6, 3}, {6, 4}, {2, 4}, {1, 1}, {0, 1}}, {{{4.5, 0}, 1}, {{-3, 3.5}, 1}}}, m);
     }},
};

inline std::vector<SampleBody> AllSampleBodies() {
  std::vector<SampleBody> all(std::begin(c_sampleBodies), std::end(c_sampleBodies));
  all.insert(all.end(), std::begin(c_profileBodies), std::end(c_profileBodies));
  return all;
}
