#pragma once

#include "host/geometry/BBox.h"

#include <cstdint>
#include <functional>
#include <vector>

// Many small pieces that never move, as the triangles of a mesh, sorted into boxes within boxes: a search looks at a
// few of them. It takes about ten bytes a piece, and knows them by their numbers only.
class OlGeBoxTree {
 public:
  OlGeBoxTree() = default;
  OlGeBoxTree(std::size_t count, const std::function<BBox(std::uint32_t)>& boxOf);  // those without a box are left out

  bool IsEmpty() const { return m_nodes.empty(); }

  // Calls visit(piece) for the pieces around which mayMeet(box) holds for every box.
  template <class MayMeet, class Visit>
  void ForEachReached(MayMeet mayMeet, Visit visit) const {
    for (std::size_t at = 0; at < m_nodes.size();) {
      const Node& node = m_nodes[at];
      const bool isMet = mayMeet(node.box), isLeaf = node.after == at + 1;
      at = isMet ? at + 1 : node.after;
      if (!isMet || !isLeaf) continue;
      const std::size_t end = at < m_nodes.size() ? m_nodes[at].first : m_pieces.size();
      for (std::size_t i = node.first; i < end; ++i) visit(m_pieces[i]);
    }
  }

 private:
  struct Node {
    BBox box;
    std::uint32_t first;  // of its pieces
    std::uint32_t after;  // the next node that is not below it
  };
  class Builder;

  std::vector<Node> m_nodes;  // each before those below it
  std::vector<std::uint32_t> m_pieces;
};
