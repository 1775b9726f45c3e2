/*
 * Builds small known inputs for tests of the graphics cache: a cube as triangles with one edge,
 * wrapped in a leaf, and four documents that place one another. SampleModel links the documents in
 * its constructor; Cache() then takes the structure from the top one and hangs one shared leaf on
 * three occurrence paths.
 */
#pragma once

#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/scene/retained/TGxCacheShape.h"

#include <array>

inline const GRxMaterial c_red{GRxColor(0.8f, 0.1f, 0.1f, 1)}, c_blue{GRxColor(0.1f, 0.1f, 0.8f, 1)};

inline OlGeMatrix3d At(double x, double y = 0, double z = 0) { return OlGeMatrix3d::translation({x, y, z}); }
inline UFRxPassiveOccPath Path(const WString& key) { return UFRxPassiveOccPath(key); }

// A red cube of side 1 around the origin, four points a side.
inline TGxCacheShape::Piece CubeFaces() {
  TGxCacheShape::Piece cube;
  cube.style.material = c_red;
  cube.style.faceCulling = GRxCulling::HidesBackFaces;
  for (int side = 0; side < 6; ++side) {
    const int axis = side / 2;
    const float sign = side % 2 ? 1 : -1;
    // Two triangles share the four points of a side, so side 2 uses points 8 to 11.
    for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) cube.indices.push_back(4 * side + corner);
    for (const auto& [u, v] : {std::pair(-0.5f, -0.5f), {0.5f, -0.5f}, {0.5f, 0.5f}, {-0.5f, 0.5f}}) {
      std::array<float, 3> point{}, normal{};
      // Multiplying u by the sign keeps corners 0, 1, 2 counterclockwise as seen from outside on
      // both sides of an axis. Without it three of the six sides would wind against their normals,
      // which matters as back faces are hidden.
      point[axis] = sign / 2, point[(axis + 1) % 3] = sign * u, point[(axis + 2) % 3] = v;
      normal[axis] = sign;
      cube.points.push_back({point[0], point[1], point[2]});
      cube.normals.push_back({normal[0], normal[1], normal[2]});
    }
  }
  return cube;
}

// With one edge: the top one at x = 0.5.
inline std::shared_ptr<const TGxCacheLeaf> CubeLeaf(TGxSceneNode::ENodeType kind = TGxSceneNode::Body) {
  TGxCacheShape::Piece edge;
  edge.kind = edge.Lines;
  edge.points = {{0.5f, -0.5f, 0.5f}, {0.5f, 0.5f, 0.5f}};
  edge.indices = {0, 1};
  const auto shape = std::make_shared<TGxCacheShape>(std::vector{CubeFaces(), edge});
  return std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{.id = 7, .kind = kind, .shape = shape, .bodyFlags = 0x10});
}

// The top places the sub-assembly as 1 and 2 and the bolt as 3; the sub-assembly places bolt and nut as 1 and 2.
struct SampleModel {
  UFRxDocument top, sub, bolt, nut;

  SampleModel() {
    std::uint64_t stamp = 100;
    for (const auto& [record, path] : {std::pair(&top, u"top"), {&sub, u"sub"}, {&bolt, u"bolt"}, {&nut, u"nut"}}) {
      record->Path(path);
      record->Type(record == &top || record == &sub ? UFRxDocument::Assembly : UFRxDocument::Part);
      // Each document gets its own stamp: 101 for top, 102 for sub, 103 for bolt and 104 for nut.
      record->Stamp(++stamp);
    }
    top.Component()->AddInstance(1, sub.Rep()).Name(u"sub:1");
    top.Component()->AddInstance(2, sub.Rep());
    top.Component()->AddInstance(3, bolt.Rep());
    sub.Component()->AddInstance(1, bolt.Rep());
    sub.Component()->AddInstance(2, nut.Rep());
  }

  CGx::CacheFile Cache() {
    CGx::CacheFile cache;
    cache.TakeStructure(top);
    const auto leaf = CubeLeaf();
    // These are the three places of the bolt: as 1 in either sub-assembly, and directly under the
    // top. The nut, at 1:2 and 2:2, gets no item.
    for (const char16_t* key : {u"1:1", u"2:1", u"3"}) cache.items.push_back({key, leaf});
    return cache;
  }
};
