#pragma once

#include "host/geometry/BBox.h"

#include <cstdint>
#include <span>
#include <vector>

class CRTreeTraverser;
class OlGeLineSeg3d;
class TraverserContextBase;

// A node of the index, or an entry: a box with the item that it stands for. The children form a ring through their
// next pointers; the parent keeps the last one, and the first is the last one's next.
struct CRTreeNode {
  enum EFlags : std::uint8_t { Entry = 1, Internal = 2, Leaf = 4, Root = 8 };

  BBox box;
  CRTreeNode* next = nullptr;
  union {
    CRTreeNode* lastChild = nullptr;
    void* item;  // of an entry; not owned
  };
  std::uint16_t childCount = 0;
  std::uint8_t flags = Leaf;

  bool Is(EFlags flag) const { return flags & flag; }
  CRTreeNode* FirstChild() const { return childCount ? lastChild->next : nullptr; }
  CRTreeNode* ChildAfter(const CRTreeNode* child) const { return child == lastChild ? nullptr : child->next; }

  void AddChild(CRTreeNode* child);     // as the first one; the box grows
  bool RemoveChild(CRTreeNode* child);  // false when it is none; the box stays
  void RecomputeBox();
  void SetKind(EFlags leafOrInternal) { flags = (flags & ~(Leaf | Internal)) | leafOrInternal; }
};

// The entities of one body by their boxes: a tree of nodes with at most 32 children. It owns its nodes, never the
// items.
class CRTree {
 public:
  CRTree() = default;
  ~CRTree() { Clear(); }
  CRTree(const CRTree&) = delete;
  CRTree& operator=(const CRTree&) = delete;

  void Insert(const BBox& box, void* item);

  // All items at once, in place of what there is: far quicker than one by one, and the nodes overlap less.
  struct Item {
    BBox box;
    void* item;
  };
  void Fill(std::span<const Item> items);

  // With the box that the item was inserted with only what contains it is searched; without one, everything. False when
  // the item is not found.
  bool Remove(const void* item, const BBox* box = nullptr);
  void Clear();

  std::int32_t ItemCount() const { return m_itemCount; }
  const CRTreeNode* Root() const { return m_root; }  // null while empty
  BBox Box() const { return m_root ? m_root->box : BBox(); }

  // Without culling a walk takes everything for being inside.
  void EnableCulling(bool enable) { m_culling = enable; }

  // Has the context visit what it accepts; false when it ended the walk.
  bool Apply(TraverserContextBase& context) const;

  // Hands the entries whose boxes the segment meets, within the tolerance, to the traverser.
  bool Apply(CRTreeTraverser& traverser, const OlGeLineSeg3d& segment, double tolerance) const;

 private:
  static constexpr std::uint16_t c_minChildren = 2;
  static constexpr std::uint16_t c_maxChildren = 32;
  using Path = std::vector<CRTreeNode*>;  // from a leaf up to the root

  void InsertEntry(CRTreeNode* entry);
  CRTreeNode* InsertInto(CRTreeNode* node, CRTreeNode* entry);
  static void Split(CRTreeNode* node, CRTreeNode* sibling);
  static CRTreeNode* FindLeaf(CRTreeNode* node, const void* item, const BBox* box, Path& path);
  void CondenseTree(const Path& path);
  void ReinsertOrphan(CRTreeNode* node);
  static void DeleteTree(CRTreeNode* node);

  CRTreeNode* m_root = nullptr;
  std::int32_t m_itemCount = 0;
  bool m_culling = true;
};
