/*
 * Finds the items of a display list that a pick can reach through a tree of their boxes, and lets
 * just these qualify. Update has to run before Qualify when the list has changed: it collects an
 * entry per item, with its box in the outer coordinates, then moves a few boxes in the tree or
 * loads it afresh. The tree holds addresses of elements of m_entries, so that vector must keep its
 * storage while the tree is in use. Entries without a box are kept apart and asked at each pick.
 */
#include "host/scene/lists/TGxItemIndex.h"

#include "host/rtree/CRTreeTraverser.h"
#include "host/runtime/RSeMetaType.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxPickReach.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Items of constant screen size, those that turn to the viewer and those fixed to the window have no lasting box.
constexpr std::int32_t c_placing[] = {TGxPrimitiveAttrType::NonScalable, TGxPrimitiveAttrType::Billboard,
                                      TGxPrimitiveAttrType::ScreenSpace};

bool IsPlacedByView(const TGxPrimAttrCtx& inForce) {
  return std::ranges::any_of(c_placing, [&](std::int32_t type) { return inForce.Find(type) != nullptr; });
}

bool HoldsWhatTheViewPlaces(TGxDisplayList& list) {
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    TGxDisplayListItem* child = list.GetItem(i).GetTarget();
    if (!child) continue;
    if (std::ranges::any_of(c_placing, [&](std::int32_t type) { return bool(child->FindAttribute(type)); }) ||
        (child->AsList() && HoldsWhatTheViewPlaces(*child->AsList())))
      return true;
  }
  return false;
}

// Other classes of lists choose among their children, and items of another list do not know that they stand here.
// What is empty may be filled by its first draw.
bool MayBeAskedByItsChildren(TGxDisplayList& list) {
  if (list.GetMeta() != RSeMeta<TGxDisplayList>::Get() && !RSe::Cast<TGxDisplayListMask>(&list)) return false;
  for (std::int32_t i = 0; i < list.Size(); ++i)
    if (const TGxDisplayListItem* child = list.GetItem(i).GetTarget(); child && child->GetParent().GetTarget() != &list)
      return false;
  return list.Size() > 0;
}

template <class Visit>
class Visiting : public TGxPickReach {
 public:
  Visiting(const TGxPickRegion& region, Visit visit) : TGxPickReach(region), m_visit(visit) {}

  std::int32_t VisitEntry(const CRTreeNode&, void* entry) override {
    m_visit(entry);
    return 1;
  }

 private:
  Visit m_visit;
};

}  // namespace

bool TGxItemIndex::Serves(const TGxDisplayList* list) const {
  // The size is compared too, so a list that has gained or lost children since the last update is
  // not served.
  return m_isCurrent && list && m_list.GetTarget() == list && m_size == list->Size();
}

void TGxItemIndex::Update(TGxDisplayList* list, TGxDLContext& context) {
  if (Serves(list)) return;
  TGxPrimAttrCtx none;
  // Collect dereferences the attributes, so an empty set stands in when the caller has none.
  TGxDLContext request(context.GetGraphicsContext(), context.GetPrimAttrCtx() ? context.GetPrimAttrCtx() : &none);
  std::vector<Entry> entries;
  entries.reserve(m_entries.size());
  if (list) Collect(*list, nullptr, request, entries);
  // MoveTo takes the entries by const reference, so they are still whole for Load when it
  // declines.
  if (!MoveTo(entries)) Load(std::move(entries));
  m_list = list;
  m_size = list ? list->Size() : 0;
  m_isCurrent = true;
}

void TGxItemIndex::Collect(TGxDisplayListItem& item, const OlGeMatrix3d* toOutside, TGxDLContext& context,
                           std::vector<Entry>& entries) {
  TGxPrimAttrCtx::Scope scope(*context.GetPrimAttrCtx(), nullptr);  // the box of a text depends on its style
  item.EnterAttributes(scope);
  if (IsPlacedByView(*context.GetPrimAttrCtx())) return entries.push_back({&item, {}});

  TGxDisplayList* list = item.AsList();
  if (!list || !MayBeAskedByItsChildren(*list)) {
    // This list stays one entry. If the view places something inside it, no box would hold for
    // long, so it gets none and is asked at each pick.
    BBox box = list && HoldsWhatTheViewPlaces(*list) ? BBox() : item.BoundingBox(&context);
    if (toOutside) box = box.TransformedBy(*toOutside);
    // An infinite box, or one that is not a number, has no place in the tree and is dropped, not
    // the item.
    return entries.push_back({&item, std::isfinite(box.Diagonal()) ? box : BBox()});
  }

  OlGeMatrix3d within;
  if (list->GetTransform()) {
    // The list's own transform applies first, then those around it. The pointer to the local
    // matrix is good for the calls below, which end before it does.
    within = toOutside ? *toOutside * *list->GetTransform() : *list->GetTransform();
    toOutside = &within;
  }
  for (std::int32_t i = 0; i < list->Size(); ++i)
    if (TGxDisplayListItem* child = list->GetItem(i).GetTarget()) Collect(*child, toOutside, context, entries);
}

// False, with nothing changed, when loading is due or cheaper.
bool TGxItemIndex::MoveTo(const std::vector<Entry>& entries) {
  if (entries.size() != m_entries.size()) return false;
  std::vector<std::size_t> moved;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    // Gaining or losing a box would move the entry between the tree and m_boxless, which is left
    // to Load.
    if (entries[i].box.IsEmpty() != m_entries[i].box.IsEmpty()) return false;
    if (!entries[i].box.IsEmpty() && std::memcmp(&entries[i].box, &m_entries[i].box, sizeof(BBox))) moved.push_back(i);
  }
  // Of 100 entries, 6 may move and a seventh means loading. Below 16 entries a single move does.
  if (moved.size() > entries.size() / 16) return false;

  for (std::size_t i : moved) {
    // The old box is needed to find the entry in the tree, so this comes before the copy below.
    m_tree.Remove(&m_entries[i], &m_entries[i].box);
    m_tree.Insert(entries[i].box, &m_entries[i]);
  }
  // Copying into the existing elements keeps the addresses that the tree and m_boxless hold.
  std::ranges::copy(entries, m_entries.begin());
  return true;
}

void TGxItemIndex::Load(std::vector<Entry> entries) {
  // The entries must be in their final place before their addresses are taken.
  m_entries = std::move(entries);
  m_boxless.clear();
  std::vector<CRTree::Item> boxed;
  boxed.reserve(m_entries.size());
  for (Entry& entry : m_entries) {
    if (entry.box.IsEmpty()) m_boxless.push_back(&entry);
    else boxed.push_back({entry.box, &entry});
  }
  m_tree.Fill(boxed);
}

bool TGxItemIndex::Qualify(TGxDLSelectionContext& context, OlGePoint3d& hit) const {
  std::vector<const Entry*> near = m_boxless;
  Visiting reached(context.Region(), [&](void* entry) { near.push_back(static_cast<const Entry*>(entry)); });
  m_tree.Apply(reached);
  // The entries lie in one vector, so sorting by address restores the order of the list. With the
  // strict comparison below, the earlier of two items at equal depth wins, however the tree was
  // walked.
  std::ranges::sort(near);

  TGxPickRegion::Hit nearest;
  for (const Entry* entry : near) {
    OlGePoint3d point;
    if (!TGxDLSelectAction().QualifyInContext(entry->item, &context, point)) continue;
    if (const double depth = context.Region().DepthOf(point); depth < nearest.depth) nearest = {depth, point};
  }
  if (nearest) hit = nearest.point;
  return static_cast<bool>(nearest);
}
