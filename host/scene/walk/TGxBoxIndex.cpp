/*
 * Keeps one box per number and answers which of them a volume or a line meets, and what box holds
 * them all. Set stores a box at once and refits the nodes above it, while the tree itself is
 * loaded in Prepare, which Search runs before it looks. Numbers that came after the last load wait
 * in m_loose, so a search goes through the tree first and then through that list. An entry's leaf
 * tells where its number stands: in a node, in m_loose or nowhere.
 */
#include "host/scene/walk/TGxBoxIndex.h"

#include "host/scene/lists/TGxFrustumContext.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>
#include <utility>

namespace {

// Twice the centre: enough to compare, and right for unlimited boxes too.
float Middle(double low, double high) { return static_cast<float>(std::clamp(low + high, -1e30, 1e30)); }

// Brings the centres on one side of a plane before those on the other, and answers how many they are. The plane halves
// the space where they are spread most, or else, when that leaves one side nearly empty, their number.
template <class Centre>
std::uint32_t Divide(std::span<Centre> centres) {
  std::array<float, 3> low = centres[0].at, high = low;
  for (const Centre& centre : centres)
    for (std::size_t i = 0; i < 3; ++i)
      low[i] = std::min(low[i], centre.at[i]), high[i] = std::max(high[i], centre.at[i]);
  std::size_t axis = 0;
  for (std::size_t i = 1; i < 3; ++i)
    if (high[i] - low[i] > high[axis] - low[axis]) axis = i;

  const float middle = (low[axis] + high[axis]) / 2;
  auto border = std::partition(centres.begin(), centres.end(), [=](const Centre& c) { return c.at[axis] < middle; });
  // Of 80 centres, a plane that leaves 10 or fewer on one side gives way to a split into 40 and
  // 40. When all centres coincide, none lies below the middle and the same happens, so neither
  // part is empty and the recursion in Build ends.
  if (std::min(border - centres.begin(), centres.end() - border) <= std::ssize(centres) / 8) {
    border = centres.begin() + std::ssize(centres) / 2;
    std::ranges::nth_element(centres, border, {}, [=](const Centre& centre) { return centre.at[axis]; });
  }
  return static_cast<std::uint32_t>(border - centres.begin());
}

}  // namespace

TGxVolume::TGxVolume(const TGxFrustumContext& frustum) : m_count(frustum.Size()) {
  for (std::int32_t i = 0; i < m_count; ++i) {
    const auto& [point, normal] = frustum.At(i);
    // A point is inside when its dot product with the normal is at least this offset.
    m_sides[i] = {normal, normal.dotProduct(point.asVector())};
  }
}

TGxVolume::EHolds TGxVolume::Holds(const BBox& box) const {
  EHolds holds = Whole;
  for (std::int32_t i = 0; i < m_count; ++i) {
    const auto& [inwards, offset] = m_sides[i];
    const double x1 = inwards.x * box.min.x, y1 = inwards.y * box.min.y, z1 = inwards.z * box.min.z;
    const double x2 = inwards.x * box.max.x, y2 = inwards.y * box.max.y, z2 = inwards.z * box.max.z;
    // The greater product on each axis belongs to the corner furthest inwards, the smaller to the
    // one furthest out. For inwards (1, 0, 0) and offset 5, a box from x = 2 to 4 is outside, one
    // from 4 to 6 partly inside, and one from 6 to 8 whole as far as this plane goes.
    if (std::max(x1, x2) + std::max(y1, y2) + std::max(z1, z2) < offset) return Nothing;
    if (std::min(x1, x2) + std::min(y1, y2) + std::min(z1, z2) < offset) holds = Part;
  }
  return holds;
}

// --- Keeping it ------------------------------------------------------------------------------------------------------

BBox TGxBoxIndex::Sound(const BBox& box) {
  // One NaN among the coordinates makes the sum NaN, and so do infinities of opposite sign; either
  // way the box is kept as empty.
  const double sum = box.min.x + box.max.x + box.min.y + box.max.y + box.min.z + box.max.z;
  return std::isnan(sum) ? BBox() : box;
}

void TGxBoxIndex::Set(std::uint32_t id, const BBox& newBox) {
  const BBox box = Sound(newBox);
  if (id >= m_entries.size()) {
    if (box.IsEmpty()) return;
    m_entries.resize(id + 1);
  }
  Entry& entry = m_entries[id];
  entry.box = box;
  m_bounds.reset();
  if (entry.leaf == c_none && !box.IsEmpty()) {
    // The mark keeps the number from being listed twice: it stays in m_loose until the next load,
    // even when its box becomes empty.
    entry.leaf = c_loose;
    m_loose.push_back(id);
  }
  // c_loose and c_none are the two highest values, so this leaves out whatever has no node to
  // refit.
  if (entry.leaf >= c_loose) return;

  // The number's next owner may lie anywhere: it does not inherit the place in the tree.
  const std::uint32_t leaf = box.IsEmpty() ? std::exchange(entry.leaf, c_none) : entry.leaf;
  // The number stands in its leaf's part of m_order, so the search starts there. Its place is kept
  // as c_none, because the ranges of the other nodes must not shift.
  if (box.IsEmpty()) *std::find(m_order.begin() + m_nodes[leaf].first, m_order.end(), id) = c_none;
  ++m_changes;
  for (std::uint32_t node = leaf; node != c_none; node = m_nodes[node].parent) {
    // BoxOf reads only what lies below a node, so the climb goes from the leaf to the root. Once a
    // box comes out the same, nothing above it can change.
    const BBox before = std::exchange(m_nodes[node].box, BoxOf(node));
    if (std::memcmp(&before, &m_nodes[node].box, sizeof before) == 0) break;
  }
}

const BBox& TGxBoxIndex::At(std::uint32_t id) const {
  static constexpr BBox none;
  return id < m_entries.size() ? m_entries[id].box : none;
}

// From what lies below: a leaf's boxes, or the two children.
BBox TGxBoxIndex::BoxOf(std::uint32_t index) const {
  const Node& node = m_nodes[index];
  BBox box;
  if (node.IsLeaf()) {
    for (std::uint32_t id : std::span(m_order).subspan(node.first, node.count))
      if (id != c_none) box.Extend(m_entries[id].box);
  } else {
    box = m_nodes[index + 1].box;
    // The first child's skip is the end of its subtree, and there the second child begins.
    box.Extend(m_nodes[m_nodes[index + 1].skip].box);
  }
  return box;
}

// Loads the tree again when much has come beside it, or has moved within it.
void TGxBoxIndex::Prepare() {
  constexpr std::size_t few = 32;
  // With 25600 places in the tree, up to 132 loose boxes and 51232 changes are put up with.
  // Without a tree, the first 32 boxes stay loose.
  if (m_loose.size() <= few + m_order.size() / 256 && m_changes <= few + 2 * m_order.size()) return;
  std::vector<Centre> centres;
  centres.reserve(m_entries.size());
  for (std::uint32_t id = 0; id < m_entries.size(); ++id) {
    // Numbers with an empty box get no leaf from Build, so the old one must go, or Set would refit
    // a node of the former tree.
    m_entries[id].leaf = c_none;
    if (const auto& [min, max] = m_entries[id].box; min.x <= max.x)
      centres.push_back({{Middle(min.x, max.x), Middle(min.y, max.y), Middle(min.z, max.z)}, id});
  }
  m_order.resize(centres.size());
  m_nodes.clear();
  m_nodes.reserve(centres.size() / 2);
  m_loose = {};
  m_changes = 0;
  if (!centres.empty()) Build(c_none, centres, 0, static_cast<std::uint32_t>(centres.size()));
}

void TGxBoxIndex::Build(std::uint32_t parent, std::vector<Centre>& centres, std::uint32_t first, std::uint32_t count) {
  // An index and not a reference is kept, because the recursion appends to m_nodes and may move
  // it.
  const auto index = static_cast<std::uint32_t>(m_nodes.size());
  if (m_nodes.emplace_back(Node{{}, parent, 0, first, count}).IsLeaf()) {
    for (std::uint32_t i = first; i < first + count; ++i) m_entries[m_order[i] = centres[i].id].leaf = index;
  } else {
    const std::uint32_t some = Divide(std::span(centres).subspan(first, count));
    Build(index, centres, first, some);
    Build(index, centres, first + some, count - some);
  }
  // The subtree is complete only now, so the next free index is the one after it. Seven boxes give
  // root 0 with leaves 1 and 2: leaf 1 skips to 2, leaf 2 and the root to 3. BoxOf needs the
  // children's skip and box, so it comes last.
  m_nodes[index].skip = static_cast<std::uint32_t>(m_nodes.size());
  m_nodes[index].box = BoxOf(index);
}

// --- Asking it -------------------------------------------------------------------------------------------------------

BBox TGxBoxIndex::Bounds() {
  if (m_bounds) return *m_bounds;
  if (std::exchange(m_hasHadBounds, true)) Prepare();  // a first frame needs no tree
  BBox bounds = m_nodes.empty() ? BBox() : m_nodes.front().box;
  for (std::uint32_t id : m_loose) bounds.Extend(m_entries[id].box);
  m_bounds = bounds;
  return bounds;
}

template <class Holds, class Found>
void TGxBoxIndex::Search(Holds holds, Found found) {
  Prepare();
  const auto holdsOf = [&](const BBox& box) { return box.IsEmpty() ? TGxVolume::Nothing : holds(box); };
  for (std::uint32_t index = 0; index < m_nodes.size();) {
    const Node& node = m_nodes[index];
    const TGxVolume::EHolds held = holdsOf(node.box);
    if (held == TGxVolume::Part && !node.IsLeaf()) {
      ++index;
      continue;
    }
    // A node's range covers all leaves below it. So a node held as a whole gives its numbers
    // without further tests, a leaf held in part has each box tested, and Nothing makes the range
    // empty.
    for (std::uint32_t id : std::span(m_order).subspan(node.first, held ? node.count : 0))
      if (id != c_none && (held == TGxVolume::Whole || holds(m_entries[id].box))) found(id);
    index = node.skip;
  }
  // Unlike those in the tree, loose numbers may have empty boxes, which holdsOf turns away.
  for (std::uint32_t id : m_loose)
    if (holdsOf(m_entries[id].box)) found(id);
}

void TGxBoxIndex::AlongLine(const OlGePoint3d& point, const OlGeVector3d& direction, double radius, double growth,
                            std::vector<Hit>& hits) {
  // A direction of exactly 0 would make 0 / 0 on the faces of a box.
  const auto inverse = [](double d) { return 1 / (std::abs(d) > 1e-150 ? d : 1e-150); };
  const OlGeVector3d slope(inverse(direction.x), inverse(direction.y), inverse(direction.z));
  // Written by holds and read when a hit is stored. This works because holds never answers Whole:
  // Search then tests each box by itself just before it reports it.
  double entry = 0;
  const auto holds = [&](const BBox& box) {
    double margin = radius;
    if (growth > 0) margin += growth * (box.Center().distanceTo(point) + box.Diagonal() / 2);  // at the furthest corner
    const double x1 = (box.min.x - margin - point.x) * slope.x, x2 = (box.max.x + margin - point.x) * slope.x;
    const double y1 = (box.min.y - margin - point.y) * slope.y, y2 = (box.max.y + margin - point.y) * slope.y;
    const double z1 = (box.min.z - margin - point.z) * slope.z, z2 = (box.max.z + margin - point.z) * slope.z;
    // The line is in the box from its last entry into a pair of faces to its first exit from one.
    // From the origin along x, a box with x from 2 to 5 and y and z from -1 to 1 is entered at 2.
    // The exit is not compared with 0, so boxes behind the point count too.
    entry = std::max({std::min(x1, x2), std::min(y1, y2), std::min(z1, z2)});
    const bool isMet = entry <= std::min({std::max(x1, x2), std::max(y1, y2), std::max(z1, z2)});
    return isMet ? TGxVolume::Part : TGxVolume::Nothing;
  };
  Search(holds, [&](std::uint32_t id) { hits.push_back({entry, id}); });
}

void TGxBoxIndex::Within(const TGxVolume& volume, std::vector<std::uint32_t>& ids) {
  Search([&](const BBox& box) { return volume.Holds(box); }, [&](std::uint32_t id) { ids.push_back(id); });
}
