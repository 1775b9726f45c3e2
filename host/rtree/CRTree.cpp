/*
 * Keeps boxed items in an R-tree whose nodes hold their children in a ring. Fill packs a whole set
 * at once from the top down. Insert descends to a leaf and splits nodes on the way back up where
 * they overflow. Remove takes out an entry, dissolves nodes left too small and inserts their
 * entries anew. A node's box must stay around those of its children, since FindLeaf and Traverse
 * skip whole subtrees by it.
 */
#include "host/rtree/CRTree.h"

#include "host/rtree/CRTreeTraverser.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <memory>
#include <stdexcept>
#include <utility>

namespace {

// Squared diagonal: what nodes are kept small by.
double SizeOf(const BBox& box) {
  const OlGeVector3d diagonal = box.max - box.min;
  return box.IsEmpty() ? 0 : diagonal.dotProduct(diagonal);
}

double SizeWith(BBox box, const BBox& added) {
  box.Extend(added);
  return SizeOf(box);
}

// What is sorted in place of a box: small, so that many share a line of the cache.
struct Key {
  std::array<float, 3> middle;
  std::uint32_t item;
};

Key KeyOf(const BBox& box, std::size_t item) {
  const OlGePoint3d middle = box.IsEmpty() ? OlGePoint3d() : box.Center();
  // NaN fails the comparison too, so it becomes 0 like infinities and huge values; nth_element
  // needs keys that can be ordered.
  const auto sortable = [](double value) { return std::abs(value) < 1e30 ? static_cast<float>(value) : 0; };
  return {{sortable(middle.x), sortable(middle.y), sortable(middle.z)}, static_cast<std::uint32_t>(item)};
}

std::size_t WidestAxis(std::span<const Key> keys) {
  std::array<float, 3> least = keys.front().middle, most = least;
  for (const Key& key : keys)
    for (std::size_t axis = 0; axis < 3; ++axis) {
      least[axis] = std::min(least[axis], key.middle[axis]);
      most[axis] = std::max(most[axis], key.middle[axis]);
    }
  const float x = most[0] - least[0], y = most[1] - least[1], z = most[2] - least[2];
  return x >= y && x >= z ? 0 : y >= z ? 1 : 2;
}

// Calls f(group) for so many groups of neighbours, all of about one size. Halves them where they are spread most.
template <class F>
void ForEachGroup(std::span<Key> keys, std::size_t groups, const F& f) {
  if (groups == 1) return f(keys);
  // 20 keys in 3 groups: half is 20 * 1 / 3 = 6 for one group, and the other 14 become 7 and 7.
  const std::size_t half = keys.size() * (groups / 2) / groups;
  std::nth_element(keys.begin(), keys.begin() + static_cast<std::ptrdiff_t>(half), keys.end(),
                   [axis = WidestAxis(keys)](const Key& a, const Key& b) { return a.middle[axis] < b.middle[axis]; });
  ForEachGroup(keys.first(half), groups / 2, f);
  ForEachGroup(keys.subspan(half), groups - groups / 2, f);
}

CRTreeNode* MakeEntry(const BBox& box, void* item) {
  auto* entry = new CRTreeNode;
  entry->box = box;
  entry->item = item;
  entry->flags = CRTreeNode::Entry;
  return entry;
}

// A search tests all children of the nodes that it enters, so nodes are filled with far fewer than they may have.
constexpr std::size_t c_filledChildren = 8;

// Gives the node the items, of which it can hold so many. Children are made one after the other, so that they lie
// together in memory; each is in the tree before the next is made, which may fail.
void FillNode(CRTreeNode& node, std::span<const CRTree::Item> items, std::span<Key> keys, std::size_t capacity) {
  if (capacity == c_filledChildren) {
    for (const Key& key : keys) node.AddChild(MakeEntry(items[key.item].box, items[key.item].item));
    return;
  }
  // For 20 items and a capacity of 64, each is 8 and count is (20 + 7) / 8 = 3 children.
  const std::size_t each = capacity / c_filledChildren, count = (keys.size() + each - 1) / each;
  for (std::size_t i = 0; i < count; ++i) node.AddChild(new CRTreeNode);
  node.SetKind(CRTreeNode::Internal);
  CRTreeNode* child = node.FirstChild();
  ForEachGroup(keys, count, [&](std::span<Key> group) {
    FillNode(*std::exchange(child, node.ChildAfter(child)), items, group, each);
  });
  // The children were added while still empty, so only now are their boxes known.
  node.RecomputeBox();
}

}  // namespace

void CRTreeNode::AddChild(CRTreeNode* child) {
  // The last child's next is the first, so lastChild alone gives both ends and appending needs no
  // walk.
  if (childCount) {
    child->next = lastChild->next;
    lastChild->next = child;
    box.Extend(child->box);
  } else {
    child->next = child;
    lastChild = child;
    box = child->box;
  }
  ++childCount;
}

bool CRTreeNode::RemoveChild(CRTreeNode* child) {
  if (!childCount) return false;
  // Starting at the last child makes the first an ordinary case, with one before it. Coming round
  // to the last again means that the child is not here.
  CRTreeNode* before = lastChild;
  while (before->next != child) {
    before = before->next;
    if (before == lastChild) return false;
  }
  before->next = child->next;
  if (child == lastChild) lastChild = before;
  if (--childCount == 0) {
    lastChild = nullptr;
    // A root that lost all its children must take entries again; as an inner node it would give
    // InsertInto no child to choose.
    SetKind(Leaf);
  }
  return true;
}

void CRTreeNode::RecomputeBox() {
  box = {};
  for (CRTreeNode* child = FirstChild(); child; child = ChildAfter(child)) box.Extend(child->box);
}

void CRTree::Insert(const BBox& box, void* item) {
  InsertEntry(MakeEntry(box, item));
  ++m_itemCount;
}

void CRTree::Fill(std::span<const Item> items) {
  Clear();
  if (items.empty()) return;
  std::vector<Key> keys;
  keys.reserve(items.size());
  for (const Item& item : items) keys.push_back(KeyOf(item.box, keys.size()));
  // The smallest power of eight that holds all items: 100 of them go from 8 over 64 to 512, which
  // makes three levels of nodes.
  std::size_t capacity = c_filledChildren;
  while (capacity < items.size()) capacity *= c_filledChildren;

  // Owned here until it is complete, so a failed allocation frees what was built and leaves the
  // tree empty.
  std::unique_ptr<CRTreeNode, void (*)(CRTreeNode*)> root(new CRTreeNode, DeleteTree);
  FillNode(*root, items, keys, capacity);
  m_root = root.release();
  m_root->flags |= CRTreeNode::Root;
  m_itemCount = static_cast<std::int32_t>(items.size());
}

// Leaves m_itemCount alone, since ReinsertOrphan brings back entries that are already counted.
void CRTree::InsertEntry(CRTreeNode* entry) {
  if (!m_root) {
    m_root = new CRTreeNode;
    m_root->flags |= CRTreeNode::Root;
  }
  CRTreeNode* sibling = InsertInto(m_root, entry);
  if (!sibling) return;
  // The old root was split. Both halves go below a new one, so the tree grows at the top and its
  // leaves stay equally deep.
  auto* root = new CRTreeNode;
  root->flags = CRTreeNode::Internal | CRTreeNode::Root;
  m_root->flags &= ~CRTreeNode::Root;
  root->AddChild(m_root);
  root->AddChild(sibling);
  m_root = root;
}

// Answers the node's new sibling when it had to be split.
CRTreeNode* CRTree::InsertInto(CRTreeNode* node, CRTreeNode* entry) {
  if (node->Is(CRTreeNode::Leaf)) {
    node->AddChild(entry);
  } else {
    CRTreeNode* best = nullptr;
    double leastGrowth = 0;
    for (CRTreeNode* child = node->FirstChild(); child; child = node->ChildAfter(child)) {
      const double growth = SizeWith(child->box, entry->box) - SizeOf(child->box);
      // The first child is taken whatever its growth, so best is set; on a tie the earlier one
      // stays.
      if (best && !(growth < leastGrowth)) continue;
      best = child;
      leastGrowth = growth;
    }
    CRTreeNode* sibling = InsertInto(best, entry);
    // Extending the box would not do: after a split below, best has given children away and may
    // have shrunk.
    node->RecomputeBox();
    if (sibling) node->AddChild(sibling);
  }
  if (node->childCount <= c_maxChildren) return nullptr;
  auto* sibling = new CRTreeNode;
  Split(node, sibling);
  return sibling;
}

// Two children, other ones each time, begin the two halves; then the child that matters most goes where it adds less.
void CRTree::Split(CRTreeNode* node, CRTreeNode* sibling) {
  static std::atomic<std::uint32_t> splits{0};

  std::vector<CRTreeNode*> rest;
  // Collected first, as AddChild rewrites the next pointers that this walk follows.
  for (CRTreeNode* child = node->FirstChild(); child; child = node->ChildAfter(child)) rest.push_back(child);
  node->lastChild = nullptr;
  node->childCount = 0;
  sibling->SetKind(node->Is(CRTreeNode::Leaf) ? CRTreeNode::Leaf : CRTreeNode::Internal);

  const std::size_t count = rest.size();
  const std::size_t first = splits++ % count;
  const std::size_t second = (first + count / 2) % count;
  const auto seed = [&](std::size_t number) { return rest[number ? number - 1 : 0]; };
  CRTreeNode* seeds[] = {seed(first), seed(second)};
  node->AddChild(seeds[0]);
  sibling->AddChild(seeds[1]);
  std::erase_if(rest, [&](CRTreeNode* child) { return child == seeds[0] || child == seeds[1]; });

  while (!rest.empty()) {
    const double sizes[] = {SizeOf(node->box), SizeOf(sibling->box)};
    std::size_t pick = 0;
    double here = 0, there = 0, most = -1;
    for (std::size_t i = 0; i < rest.size(); ++i) {
      const double growth = SizeWith(node->box, rest[i]->box) - sizes[0];
      const double siblingGrowth = SizeWith(sibling->box, rest[i]->box) - sizes[1];
      const double difference = std::abs(growth - siblingGrowth);
      // The child with the clearest preference goes first: growths of 5 and 1 differ by 4 and beat
      // 3 and 2. Among equals the later one wins.
      if (difference < most) continue;
      pick = i;
      here = growth;
      there = siblingGrowth;
      most = difference;
    }
    bool stays = here < there;
    // Equal growth is decided by the smaller resulting size, then by the fewer children; if those
    // are equal too, the child goes to the sibling.
    if (here == there) {
      const double size = here + sizes[0], siblingSize = there + sizes[1];
      stays = size == siblingSize ? node->childCount < sibling->childCount : size < siblingSize;
    }
    (stays ? node : sibling)->AddChild(rest[pick]);
    rest.erase(rest.begin() + static_cast<std::ptrdiff_t>(pick));
  }
}

bool CRTree::Remove(const void* item, const BBox* box) {
  Path path;
  CRTreeNode* entry = m_root ? FindLeaf(m_root, item, box, path) : nullptr;
  if (!entry) return false;
  // FindLeaf adds nodes on its way back up, so the path runs from the leaf to the root.
  path.front()->RemoveChild(entry);
  delete entry;
  if (--m_itemCount == 0) {
    Clear();
    return true;
  }
  CondenseTree(path);
  // CondenseTree may have replaced the root, so m_root is read anew. A root with a single child
  // would only lengthen each search.
  if (m_root->Is(CRTreeNode::Internal) && m_root->childCount == 1) {
    CRTreeNode* child = m_root->lastChild;
    delete m_root;
    m_root = child;
    m_root->flags |= CRTreeNode::Root;
  }
  return true;
}

void CRTree::Clear() {
  if (m_root) DeleteTree(m_root);
  m_root = nullptr;
  m_itemCount = 0;
}

void CRTree::DeleteTree(CRTreeNode* node) {
  for (CRTreeNode *child = node->FirstChild(), *next; child; child = next) {
    next = node->ChildAfter(child);
    DeleteTree(child);
  }
  delete node;
}

// Entries are matched by pointer; the box serves only to skip inner nodes that do not contain it.
// A box larger than the inserted one may therefore miss the item, while null searches everywhere.
CRTreeNode* CRTree::FindLeaf(CRTreeNode* node, const void* item, const BBox* box, Path& path) {
  CRTreeNode* found = nullptr;
  for (CRTreeNode* child = node->FirstChild(); child && !found; child = node->ChildAfter(child)) {
    if (node->Is(CRTreeNode::Leaf)) found = child->item == item ? child : nullptr;
    else if (!box || child->box.Contains(*box)) found = FindLeaf(child, item, box, path);
  }
  if (found) path.push_back(node);
  return found;
}

// Dissolves the nodes on the path that have too few children left; what hung below them is inserted anew.
void CRTree::CondenseTree(const Path& path) {
  Path orphans;
  for (std::size_t i = 0;; ++i) {
    CRTreeNode* node = path[i];
    if (node->Is(CRTreeNode::Root) || node->childCount >= c_minChildren) node->RecomputeBox();
    if (node->Is(CRTreeNode::Root)) break;
    if (i + 1 == path.size()) throw std::invalid_argument("the path does not lead to the root");
    if (node->childCount >= c_minChildren) continue;
    path[i + 1]->RemoveChild(node);
    orphans.push_back(node);
  }
  // Waits until the boxes along the path are right again, as InsertEntry chooses its way by them.
  for (auto node = orphans.rbegin(); node != orphans.rend(); ++node) ReinsertOrphan(*node);
}

void CRTree::ReinsertOrphan(CRTreeNode* node) {
  for (CRTreeNode *child = node->FirstChild(), *next; child; child = next) {
    // InsertEntry links the child into another ring, so its next must be read before.
    next = node->ChildAfter(child);
    if (node->Is(CRTreeNode::Leaf)) InsertEntry(child);
    else ReinsertOrphan(child);
  }
  delete node;
}

namespace {

// False when the context ended the walk.
bool Traverse(const CRTreeNode* node, TraverserContextBase& context, bool inside) {
  // Once the context contains a box around this one, AcceptBox need not be asked again.
  if (!inside && !context.AcceptBox(node->box)) return true;
  if (node->Is(CRTreeNode::Entry)) return context.VisitEntry(*node, node->item) == 1;
  // 1 goes on to the children, 0 ends the whole walk, and another answer skips the children but
  // goes on with the next node.
  if (const std::int32_t answer = context.VisitNode(*node); answer != 1) return answer != 0;
  for (const CRTreeNode* child = node->FirstChild(); child; child = node->ChildAfter(child))
    if (!Traverse(child, context, inside || context.ContainsBox(child->box))) return false;
  return true;
}

}  // namespace

bool CRTree::Apply(TraverserContextBase& context) const {
  // Without culling the walk starts as inside, so AcceptBox is not called and only VisitNode and
  // VisitEntry steer it. An empty tree counts as walked to the end.
  return !m_root || Traverse(m_root, context, !m_culling || context.ContainsBox(m_root->box));
}

bool CRTree::Apply(CRTreeTraverser& traverser, const OlGeLineSeg3d& segment, double tolerance) const {
  RTreeRayConnectorContext context(traverser, segment, tolerance);
  return Apply(context);
}
