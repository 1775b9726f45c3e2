#pragma once

#include "host/runtime/RSeRef.h"

#include <cstddef>
#include <vector>

class TGxSceneNode;

// The nodes from a root down to one occurrence. A value: it keeps no node alive.
class TGxScenePath {
  RSE_VALUE_CLASS(TGxScenePath)
 public:
  using Node = RSeRef<TGxSceneNode>;

  void Push(const Node& node);  // one that was loaded on demand under its own reference, so that paths compare
  void Pop() {
    if (!m_nodes.empty()) m_nodes.pop_back();
  }
  Node Top() const { return Empty() ? Node() : m_nodes.back(); }    // the last node
  Node Root() const { return Empty() ? Node() : m_nodes.front(); }  // the first
  std::size_t Size() const { return m_nodes.size(); }
  bool Empty() const { return m_nodes.empty(); }
  void Clear() { m_nodes.clear(); }
  void Reserve(std::size_t count) { m_nodes.reserve(count); }
  void Reverse();
  void Append(const TGxScenePath& path);
  bool Contains(const Node& node) const;

  const Node& operator[](std::size_t i) const { return m_nodes[i]; }
  auto begin() const { return m_nodes.begin(); }
  auto end() const { return m_nodes.end(); }
  bool operator==(const TGxScenePath&) const = default;

  // Not empty, and every node alive.
  bool IsValid() const;
  // The same, and each node on it still shows the next: a suppressed instance shows none, and a component that was
  // deleted has left its group.
  bool LeadsToItsEnd() const;

  // The shorter of the two is the beginning of the longer; an empty path begins every path.
  bool HasSameRootPath(const TGxScenePath& path) const;
  // The same for the end, where an empty path matches none.
  bool HasSameTailPath(const TGxScenePath& path) const;

  // The other path is a piece of this one, or its end. Paths of attributes begin below a root, which need not be this
  // one's. False for an empty one.
  bool LeadsThrough(const TGxScenePath& piece) const;
  bool EndsWith(const TGxScenePath& end) const { return end.Size() <= Size() && HasSameTailPath(end); }

  // Drops the node and all above it. False, and nothing changed, when the node is not on the path.
  bool MakeRelativeTo(const Node& node);

 private:
  std::vector<Node> m_nodes;
};

// The path that an attribute of one occurrence is stored with. Nodes of other documents are lost: save ids for those.
class TGxPersistentScenePath {
  RSE_VALUE_CLASS(TGxPersistentScenePath)
 public:
  bool IsLocal() const { return m_isLocal; }  // within the attribute's own document
  void SetLocal(bool local) { m_isLocal = local; }
  TGxScenePath& LocalPath() { return m_localPath; }
  const TGxScenePath& LocalPath() const { return m_localPath; }

 private:
  bool m_isLocal = true;
  TGxScenePath m_localPath;
};
