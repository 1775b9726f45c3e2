#include "host/scene/walk/TGxBoxIndex.h"

#include "host/scene/lists/TGxFrustumContext.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

bool HoldsNumbers(const BBox& box) {
  const double sum = box.min.x + box.max.x + box.min.y + box.max.y + box.min.z + box.max.z;
  return !std::isnan(sum);
}

// Twice the centre: enough to compare, and right for unlimited boxes too.
OlGePoint3d Middle(const BBox& box) { return {box.min.x + box.max.x, box.min.y + box.max.y, box.min.z + box.max.z}; }

}  // namespace

void TGxBoxIndex::Set(std::uint32_t id, const BBox& newBox) {
  const BBox box = HoldsNumbers(newBox) ? newBox : BBox();
  if (id >= m_boxes.size()) {
    if (box.IsEmpty()) return;
    m_boxes.resize(id + 1);
    m_leaves.resize(id + 1, c_none);
  }
  const bool wasEmpty = m_boxes[id].IsEmpty();
  m_boxes[id] = box;
  if (m_leaves[id] == c_none) {
    if (wasEmpty && !box.IsEmpty()) m_loose.push_back(id);
    return;
  }
  ++m_changes;
  for (std::uint32_t node = m_leaves[id]; node != c_none; node = m_nodes[node].parent) m_nodes[node].box = BoxOf(node);
}

// From what lies below: a leaf's boxes, or the two children.
BBox TGxBoxIndex::BoxOf(std::uint32_t index) const {
  const Node& node = m_nodes[index];
  BBox box;
  for (std::uint32_t i = 0; i < node.count; ++i) box.Extend(m_boxes[m_order[node.first + i]]);
  if (node.count) return box;
  const Node& left = m_nodes[index + 1];
  box = left.box;
  box.Extend(m_nodes[left.skip].box);
  return box;
}

// Loads the tree again when much has come beside it, or has moved within it.
void TGxBoxIndex::Prepare() {
  constexpr std::size_t few = 32;
  if (m_loose.size() <= few + m_order.size() / 64 && m_changes <= few + 2 * m_order.size()) return;
  m_order.clear();
  std::fill(m_leaves.begin(), m_leaves.end(), c_none);
  for (std::uint32_t id = 0; id < m_boxes.size(); ++id) {
    if (!m_boxes[id].IsEmpty()) m_order.push_back(id);
  }
  m_nodes.clear();
  m_loose.clear();
  m_changes = 0;
  if (!m_order.empty()) Build(c_none, 0, static_cast<std::uint32_t>(m_order.size()));
}

// Halves the boxes where their centres are spread most. Answers the node after the last one made.
std::uint32_t TGxBoxIndex::Build(std::uint32_t parent, std::uint32_t first, std::uint32_t count) {
  const auto index = static_cast<std::uint32_t>(m_nodes.size());
  m_nodes.push_back({{}, parent, 0, first, 0});
  if (count <= c_leafSize) {
    m_nodes[index].count = count;
    for (std::uint32_t i = 0; i < count; ++i) m_leaves[m_order[first + i]] = index;
  } else {
    const auto begin = m_order.begin() + first;
    BBox centres;
    for (std::uint32_t i = 0; i < count; ++i) centres.Extend(Middle(m_boxes[begin[i]]));
    const OlGeVector3d spread = centres.max - centres.min;
    double OlGePoint3d::*axis = spread.x >= spread.y && spread.x >= spread.z ? &OlGePoint3d::x
                                : spread.y >= spread.z                       ? &OlGePoint3d::y
                                                                             : &OlGePoint3d::z;
    std::nth_element(begin, begin + count / 2, begin + count, [this, axis](std::uint32_t a, std::uint32_t b) {
      return Middle(m_boxes[a]).*axis < Middle(m_boxes[b]).*axis;
    });
    Build(index, first, count / 2);
    Build(index, first + count / 2, count - count / 2);
  }
  m_nodes[index].skip = static_cast<std::uint32_t>(m_nodes.size());
  m_nodes[index].box = BoxOf(index);
  return m_nodes[index].skip;
}

BBox TGxBoxIndex::Bounds() {
  Prepare();
  BBox bounds = m_nodes.empty() ? BBox() : m_nodes.front().box;
  for (std::uint32_t id : m_loose) bounds.Extend(m_boxes[id]);
  return bounds;
}

template <class Meets, class Found>
void TGxBoxIndex::Search(Meets meets, Found found) {
  Prepare();
  const auto test = [&](std::uint32_t id) {
    if (!m_boxes[id].IsEmpty() && meets(m_boxes[id])) found(id);
  };
  for (std::uint32_t index = 0; index < m_nodes.size();) {
    const Node& node = m_nodes[index];
    if (node.box.IsEmpty() || !meets(node.box)) {
      index = node.skip;
      continue;
    }
    for (std::uint32_t i = 0; i < node.count; ++i) test(m_order[node.first + i]);
    ++index;
  }
  for (std::uint32_t id : m_loose) test(id);
}

void TGxBoxIndex::AlongLine(const OlGePoint3d& point, const OlGeVector3d& direction, double radius, double growth,
                            std::vector<Hit>& hits) {
  // A direction of exactly 0 would make 0 / 0 on the faces of a box.
  const auto inverse = [](double d) { return 1 / (std::abs(d) > 1e-150 ? d : 1e-150); };
  const OlGeVector3d slope(inverse(direction.x), inverse(direction.y), inverse(direction.z));
  double entry = 0;
  const auto meets = [&](const BBox& box) {
    double margin = radius;
    if (growth > 0) margin += growth * (box.Center().distanceTo(point) + box.Diagonal() / 2);  // at the furthest corner
    const double x1 = (box.min.x - margin - point.x) * slope.x, x2 = (box.max.x + margin - point.x) * slope.x;
    const double y1 = (box.min.y - margin - point.y) * slope.y, y2 = (box.max.y + margin - point.y) * slope.y;
    const double z1 = (box.min.z - margin - point.z) * slope.z, z2 = (box.max.z + margin - point.z) * slope.z;
    entry = std::max({std::min(x1, x2), std::min(y1, y2), std::min(z1, z2)});
    return entry <= std::min({std::max(x1, x2), std::max(y1, y2), std::max(z1, z2)});
  };
  Search(meets, [&](std::uint32_t id) { hits.push_back({entry, id}); });
}

void TGxBoxIndex::InFrustum(const TGxFrustumContext& frustum, std::vector<std::uint32_t>& ids) {
  // Outside means: the corner that lies furthest inwards is still behind one of the planes.
  const auto meets = [&frustum](const BBox& box) {
    for (std::int32_t i = 0; i < frustum.Size(); ++i) {
      const auto& [point, normal] = frustum.At(i);
      const OlGePoint3d corner(normal.x > 0 ? box.max.x : box.min.x, normal.y > 0 ? box.max.y : box.min.y,
                               normal.z > 0 ? box.max.z : box.min.z);
      if ((corner - point).dotProduct(normal) < 0) return false;
    }
    return true;
  };
  Search(meets, [&](std::uint32_t id) { ids.push_back(id); });
}
