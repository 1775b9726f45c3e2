/*
 * Builds the tree in one go: the constructor gathers the pieces that have a usable box, and
 * Builder halves them recursively. A node is entered before those below it, and piece numbers are
 * entered leaf by leaf. ForEachReached depends on this order, as it walks without a stack, either
 * on to the next node or past a whole branch.
 */
#include "host/geometry/OlGeBoxTree.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

class OlGeBoxTree::Builder {
 public:
  struct Piece {
    std::array<float, 3> middle;
    std::uint32_t number;
  };

  Builder(OlGeBoxTree& tree, const std::function<BBox(std::uint32_t)>& boxOf) : m_tree(tree), m_boxOf(boxOf) {}

  // Halves the pieces where they are spread most, down to single leaves.
  BBox Add(std::span<Piece> pieces) {
    const std::size_t at = m_tree.m_nodes.size();
    // The pieces below this node will start at the present end of m_pieces. The box and the end of
    // the branch are known only after the recursion and are filled in then.
    m_tree.m_nodes.push_back({{}, static_cast<std::uint32_t>(m_tree.m_pieces.size()), 0});
    BBox box;
    if (pieces.size() <= c_leaf) {
      for (const Piece& piece : pieces) {
        m_tree.m_pieces.push_back(piece.number);
        box.Extend(m_boxOf(piece.number));
      }
    } else {
      // Cuts at a multiple of the leaf size, so that leaves are well filled: 40 pieces give (2 +
      // 1) / 2 * 16 = 16 and leave 24, which split into 16 and 8. Above 16 pieces neither part is
      // ever empty.
      const std::size_t half = (pieces.size() / c_leaf + 1) / 2 * c_leaf;
      std::ranges::nth_element(pieces, pieces.begin() + static_cast<std::ptrdiff_t>(half), {},
                               [axis = WidestAxis(pieces)](const Piece& piece) { return piece.middle[axis]; });
      box = Add(pieces.first(half));
      box.Extend(Add(pieces.subspan(half)));
    }
    // The node is reached by its index, because the recursion may have moved the vector's storage
    // and a reference taken earlier would dangle.
    m_tree.m_nodes[at].box = box;
    m_tree.m_nodes[at].after = static_cast<std::uint32_t>(m_tree.m_nodes.size());
    return box;
  }

 private:
  static constexpr std::size_t c_leaf = 16;

  static std::size_t WidestAxis(std::span<const Piece> pieces) {
    std::array<float, 3> low = pieces.front().middle, high = low;
    for (const Piece& piece : pieces)
      for (std::size_t k = 0; k < 3; ++k) {
        low[k] = std::min(low[k], piece.middle[k]);
        high[k] = std::max(high[k], piece.middle[k]);
      }
    const float x = high[0] - low[0], y = high[1] - low[1], z = high[2] - low[2];
    return x >= y && x >= z ? 0 : y >= z ? 1 : 2;
  }

  OlGeBoxTree& m_tree;
  const std::function<BBox(std::uint32_t)>& m_boxOf;
};

OlGeBoxTree::OlGeBoxTree(std::size_t count, const std::function<BBox(std::uint32_t)>& boxOf) {
  std::vector<Builder::Piece> pieces;
  pieces.reserve(count);
  for (std::uint32_t number = 0; number < count; ++number) {
    const BBox box = boxOf(number);
    const OlGePoint3d middle = box.Center();
    if (!box.IsEmpty() && std::isfinite(middle.x + middle.y + middle.z))  // what is no number cannot be sorted
      pieces.push_back({{float(middle.x), float(middle.y), float(middle.z)}, number});
  }
  m_pieces.reserve(pieces.size());
  if (!pieces.empty()) Builder(*this, boxOf).Add(pieces);
  m_nodes.shrink_to_fit();
}
