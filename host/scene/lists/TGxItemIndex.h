#pragma once

#include "host/geometry/BBox.h"
#include "host/rtree/CRTree.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <vector>

class TGxDisplayList;
class TGxDisplayListItem;
class TGxDLContext;
class TGxDLSelectionContext;

// The leaves of a display list by their boxes, so that a pick asks only those near it. It meets the same items as a
// pick of the whole list, and in the same order. Owned by the list's node; items may die meanwhile.
class TGxItemIndex {
 public:
  // Whoever changes the list says so. Nothing is worked out until the next Update.
  void Invalidate() { m_isCurrent = false; }

  // Takes over what has changed. Items that only moved are moved in the tree; otherwise it is loaded anew.
  void Update(TGxDisplayList* list, TGxDLContext& context);

  bool Serves(const TGxDisplayList* list) const;

  // Does the pick meet the list, and where, in the coordinates around it? The nearest hit counts.
  bool Qualify(TGxDLSelectionContext& context, OlGePoint3d& hit) const;

  CRTree& Tree() { return m_tree; }  // its items mean nothing to others

 private:
  struct Entry {
    RSeRef<TGxDisplayListItem> item;  // a leaf, or a list that can only be asked as a whole
    BBox box;                         // empty: it has no lasting one, and every pick asks it
  };

  static void Collect(TGxDisplayListItem& item, const OlGeMatrix3d* toOutside, TGxDLContext& context,
                      std::vector<Entry>& entries);
  bool MoveTo(const std::vector<Entry>& entries);
  void Load(std::vector<Entry> entries);

  RSeRef<TGxDisplayList> m_list;
  std::int32_t m_size = 0;  // of the list: what was appended is noticed without a word
  bool m_isCurrent = false;
  std::vector<Entry> m_entries;  // in the order of drawing; the tree points into them
  std::vector<const Entry*> m_boxless;
  CRTree m_tree;
};
