#pragma once

#include "host/geometry/BBox.h"

#include <cstdint>
#include <vector>

class TGxFrustumContext;

// World boxes by the numbers of what lies in them. Loaded in bulk by the first question and then updated in place; new
// boxes wait beside the tree until there are enough of them to load it again.
class TGxBoxIndex {
 public:
  void Set(std::uint32_t id, const BBox& box);  // an empty box takes the number out

  BBox Bounds();  // exact

  struct Hit {
    double distance;  // along the ray, to where it enters the box; negative when it starts beyond
    std::uint32_t id;
  };
  // What a line passes through or comes nearer to than the radius; in no order. The direction is a unit vector. With
  // the distance from the point the radius may grow.
  void AlongLine(const OlGePoint3d& point, const OlGeVector3d& direction, double radius, double growth,
                 std::vector<Hit>& hits);

  // What lies at least partly inside, or close outside of an edge; in no order.
  void InFrustum(const TGxFrustumContext& frustum, std::vector<std::uint32_t>& ids);

 private:
  // In depth-first order: a node's first child follows it, and whoever misses a node goes on at `skip`.
  struct Node {
    BBox box;
    std::uint32_t parent;
    std::uint32_t skip;
    std::uint32_t first, count;  // of a leaf: its boxes in m_order
  };
  static constexpr std::uint32_t c_none = ~0u;
  static constexpr std::uint32_t c_leafSize = 4;

  void Prepare();
  std::uint32_t Build(std::uint32_t parent, std::uint32_t first, std::uint32_t count);
  BBox BoxOf(std::uint32_t node) const;
  template <class Meets, class Found>
  void Search(Meets meets, Found found);

  std::vector<BBox> m_boxes;            // by number
  std::vector<std::uint32_t> m_leaves;  // by number: its leaf, or none
  std::vector<Node> m_nodes;
  std::vector<std::uint32_t> m_order;  // numbers as the leaves have them
  std::vector<std::uint32_t> m_loose;  // beside the tree; may hold numbers that were taken out
  std::size_t m_changes = 0;           // since the tree was loaded
};
