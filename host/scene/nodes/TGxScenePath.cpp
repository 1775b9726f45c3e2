/*
 * Keeps a path as a plain list of references, root first, with the rows it is stored by. The
 * searches and comparisons go by the references, while IsValid and LeadsToItsEnd look at the nodes
 * themselves.
 */
#include "host/scene/nodes/TGxScenePath.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"

#include <algorithm>

template <>
struct RSeRow<TGxScenePath> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"TGxScenePath";
  static constexpr std::tuple fields{RSeField(&TGxScenePath::m_nodes)};
};
RSE_REGISTER_VALUE(TGxScenePath)

template <>
struct RSeRow<TGxPersistentScenePath> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"TGxPersistentScenePath";
  using Embedded = std::tuple<TGxScenePath>;
  static constexpr std::tuple fields{RSeField(&TGxPersistentScenePath::m_isLocal),
                                     RSeField(&TGxPersistentScenePath::m_localPath)};
};
RSE_REGISTER_VALUE(TGxPersistentScenePath)

void TGxScenePath::Push(const Node& node) { m_nodes.push_back(node.IsLoaded() ? Node(node.GetTarget()) : node); }

void TGxScenePath::Reverse() { std::reverse(m_nodes.begin(), m_nodes.end()); }

void TGxScenePath::Append(const TGxScenePath& path) {
  m_nodes.reserve(m_nodes.size() + path.Size());  // the path may be this one
  // The count is fixed before the list grows, so a path of 3 appended to itself ends at 6.
  std::copy_n(path.m_nodes.begin(), path.Size(), std::back_inserter(m_nodes));
}

bool TGxScenePath::Contains(const Node& node) const {
  return std::find(m_nodes.begin(), m_nodes.end(), node) != m_nodes.end();
}

bool TGxScenePath::IsValid() const {
  return !Empty() && std::all_of(m_nodes.begin(), m_nodes.end(), [](const Node& node) { return node.HasTarget(); });
}

bool TGxScenePath::LeadsToItsEnd() const {
  // Asked of each neighbouring pair: an instance must show the next node, a group must still hold
  // it, other nodes pass.
  const auto hasLost = [](const Node& node, const Node& next) {
    const auto* instance = RSe::Cast<TGxInstanceNode>(node.GetTarget());
    const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget());
    return (instance && instance->InstancedNode().GetTarget() != next.GetTarget()) ||
           (group && !next->StandsIn(*group));
  };
  // IsValid comes first, as the test calls into the next node.
  return IsValid() && std::adjacent_find(m_nodes.begin(), m_nodes.end(), hasLost) == m_nodes.end();
}

bool TGxScenePath::HasSameRootPath(const TGxScenePath& path) const {
  const auto common = static_cast<std::ptrdiff_t>(std::min(Size(), path.Size()));
  return std::equal(begin(), begin() + common, path.begin());
}

bool TGxScenePath::HasSameTailPath(const TGxScenePath& path) const {
  const auto common = static_cast<std::ptrdiff_t>(std::min(Size(), path.Size()));
  // Comparing zero nodes would succeed, so an empty path is ruled out. B, C against A, B, C
  // compares the last two and matches.
  return common > 0 && std::equal(end() - common, end(), path.end() - common);
}

bool TGxScenePath::LeadsThrough(const TGxScenePath& piece) const {
  return !piece.Empty() && std::search(begin(), end(), piece.begin(), piece.end()) != end();
}

bool TGxScenePath::MakeRelativeTo(const Node& node) {
  auto found = std::find(m_nodes.begin(), m_nodes.end(), node);
  if (found == m_nodes.end()) return false;
  // Erases up to and including the node: A, B, C relative to B leaves C, and relative to C leaves
  // an empty path, still with true.
  m_nodes.erase(m_nodes.begin(), found + 1);
  return true;
}
