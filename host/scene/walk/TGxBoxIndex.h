#pragma once

#include "host/geometry/BBox.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

class TGxFrustumContext;

// The inside of up to six planes, made ready to test many boxes. Without any it holds everything.
class TGxVolume {
 public:
  TGxVolume() = default;
  explicit TGxVolume(const TGxFrustumContext& frustum);

  // A box that lies close outside of an edge may count as partly inside.
  enum EHolds { Nothing, Part, Whole };
  EHolds Holds(const BBox& box) const;

 private:
  struct Side {
    OlGeVector3d inwards;
    double offset;
  };
  std::array<Side, 6> m_sides{};
  std::int32_t m_count = 0;
};

// World boxes by the numbers of what lies in them. Loaded in bulk when a tree first pays, then updated in place; new
// boxes wait beside the tree until there are enough of them to load it again.
class TGxBoxIndex {
 public:
  void Set(std::uint32_t id, const BBox& box);  // an empty box takes the number out, as does one that is no numbers
  const BBox& At(std::uint32_t id) const;
  static BBox Sound(const BBox& box);  // as it would be kept

  BBox Bounds();  // exact

  struct Hit {
    double distance;  // along the ray, to where it enters the box; negative when it starts beyond
    std::uint32_t id;
  };
  // What a line passes through or comes nearer to than the radius; in no order. The direction is a unit vector. With
  // the distance from the point the radius may grow.
  void AlongLine(const OlGePoint3d& point, const OlGeVector3d& direction, double radius, double growth,
                 std::vector<Hit>& hits);

  void Within(const TGxVolume& volume, std::vector<std::uint32_t>& ids);  // at least partly; in no order

 private:
  // In depth-first order: a node's first child follows it, and whoever misses a node goes on at `skip`.
  struct Node {
    BBox box;
    std::uint32_t parent;
    std::uint32_t skip;
    std::uint32_t first, count;  // its boxes in m_order

    bool IsLeaf() const { return count <= c_leafSize; }
  };
  struct Entry {
    BBox box;
    std::uint32_t leaf = c_none;  // or c_loose
  };
  struct Centre {
    std::array<float, 3> at;
    std::uint32_t id;
  };
  static constexpr std::uint32_t c_none = ~0u, c_loose = c_none - 1;
  static constexpr std::uint32_t c_leafSize = 6;

  void Prepare();
  void Build(std::uint32_t parent, std::vector<Centre>& centres, std::uint32_t first, std::uint32_t count);
  BBox BoxOf(std::uint32_t node) const;
  template <class Holds, class Found>
  void Search(Holds holds, Found found);

  std::vector<Entry> m_entries;  // by number
  std::vector<Node> m_nodes;
  std::vector<std::uint32_t> m_order;  // numbers as the leaves have them; c_none for one that was taken out
  std::vector<std::uint32_t> m_loose;  // beside the tree; their boxes may be empty by now
  std::size_t m_changes = 0;           // since the tree was loaded
  std::optional<BBox> m_bounds;        // until a box changes
  bool m_hasHadBounds = false;
};
