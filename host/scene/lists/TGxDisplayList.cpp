/*
 * Keeps child items in ordered slots and draws, boxes, picks, stores and copies them under an
 * optional transform. Whether a child is the list's own is read from the child's parent, so adding
 * goes through Adopt and dropping through Release, which may be handed borrowed items too.
 * Documents hold ownership as one flag per slot: Load keeps the flags, and FixPtrs must follow to
 * resolve the references and set the parents. In a switch the index selects the child, so
 * KeepsSlots decides whether a removal leaves a gap or closes it.
 */
#include "host/scene/lists/TGxDisplayList.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

// Which children are the list's own is not a field but the children's business, so these steps are written out.
template <>
struct RSeRow<TGxDisplayList> {
  using Parent = TGxDisplayListItem;
  static constexpr UTxLiteralStr name = u"TGxDisplayList";
  static constexpr auto Save = &TGxDisplayList::Save;
  static constexpr auto Load = &TGxDisplayList::Load;
  static constexpr auto FixPtrs = &TGxDisplayList::FixPtrs;
  static constexpr auto Clone = &TGxDisplayList::Clone;
  static constexpr auto SeedPtrs = &TGxDisplayList::SeedPtrs;
};
RSE_REGISTER(TGxDisplayList)

RSE_REGISTER_PLAIN(TGxDisplayListSwitch, TGxDisplayList)
RSE_REGISTER_PLAIN(TGxDisplayListLOD, TGxDisplayListSwitch)
RSE_REGISTER_FIELDS(TGxDisplayListMask, TGxDisplayList, RSeField(&Self::m_mask).Named(u"Mask"))

TGxDisplayList::~TGxDisplayList() { RemoveAll(true); }

// --- Adding and finding ----------------------------------------------------------------------------------------------

bool TGxDisplayList::Owns(const TGxDisplayListItem& item) const { return item.GetParent().GetTarget() == this; }

// Climbs the parents from this list. Adding asks it first, so a list cannot take in itself or one
// that it stands in: if A is the parent of B, adding A to B fails.
bool TGxDisplayList::IsWithin(const TGxDisplayListItem& item) const {
  for (const TGxDisplayList* list = this; list; list = list->GetParent().GetTarget())
    if (list == &item) return true;
  return false;
}

// All checks come before the first change, so a refused item keeps its parent and id. Filling the
// slot is left to the caller.
bool TGxDisplayList::Adopt(const RSeRef<TGxDisplayListItem>& item, std::uint32_t id) {
  TGxDisplayListItem* child = item.GetTarget();
  if (!child || (child->AsList() && IsWithin(*child))) return false;
  child->SetParent(this);
  child->SetId(id);
  return true;
}

bool TGxDisplayList::Add(RSeRef<TGxDisplayListItem> item, std::uint32_t id) {
  if (!Adopt(item, id)) return false;
  m_slots.push_back(item);
  return true;
}

bool TGxDisplayList::Add(std::int32_t index, RSeRef<TGxDisplayListItem> item, std::uint32_t id) {
  // Adopt stands last because it alone changes the item. An index past the end passes the middle
  // test, as GetItem answers empty there.
  if (index < 0 || GetItem(index).GetTarget() || !Adopt(item, id)) return false;
  // With 2 slots and index 5 the list grows to 6: slots 2 to 4 stay empty and the item goes into
  // slot 5.
  if (index >= Size()) m_slots.resize(static_cast<std::size_t>(index) + 1);
  m_slots[static_cast<std::size_t>(index)] = item;
  return true;
}

bool TGxDisplayList::AddFront(RSeRef<TGxDisplayListItem> item, std::uint32_t id) {
  if (!Adopt(item, id)) return false;
  m_slots.push_back(item);
  // Moves the appended item to the front and keeps the order of the others: a, b, x becomes x, a,
  // b.
  std::rotate(m_slots.begin(), m_slots.end() - 1, m_slots.end());
  return true;
}

bool TGxDisplayList::AddRemoteItem(RSeRef<TGxDisplayListItem> item) {
  TGxDisplayListItem* child = item.GetTarget();
  // Borrowed lists pass the same test as adopted ones, since a walk goes through both alike.
  if (!child || (child->AsList() && IsWithin(*child))) return false;
  m_slots.push_back(item);
  return true;
}

RSeRef<TGxDisplayListItem> TGxDisplayList::GetItem(std::int32_t index) const {
  if (index < 0 || index >= Size()) return {};
  const RSeRef<TGxDisplayListItem>& item = m_slots[static_cast<std::size_t>(index)];
  return item.IsTargetDeleted() ? RSeRef<TGxDisplayListItem>() : item;
}

RSeRef<TGxDisplayListItem> TGxDisplayList::FindItem(std::uint32_t id, std::int32_t depth) const {
  for (const RSeRef<TGxDisplayListItem>& item : m_slots)
    if (const TGxDisplayListItem* child = item.GetTarget(); child && child->GetId() == id) return item;
  // Lists below are searched only once no direct child matches, each to its full depth before the
  // next, so a deep match in the first list wins over a shallow one in the second. Depth 1 reaches
  // the children's children and stops there; a negative depth is handed down unchanged and so
  // never runs out.
  for (std::size_t i = 0; depth != 0 && i < m_slots.size(); ++i) {
    TGxDisplayListItem* child = m_slots[i].GetTarget();
    if (!child || !child->AsList()) continue;
    const RSeRef<TGxDisplayListItem> found = child->AsList()->FindItem(id, depth > 0 ? depth - 1 : depth);
    if (found.HasTarget()) return found;
  }
  return {};
}

bool TGxDisplayList::HasDrawableItems() const {
  for (const RSeRef<TGxDisplayListItem>& item : m_slots) {
    TGxDisplayListItem* child = item.GetTarget();
    if (child && (!child->AsList() || child->AsList()->HasDrawableItems())) return true;
  }
  return false;
}

// --- Removing --------------------------------------------------------------------------------------------------------

void TGxDisplayList::Release(const RSeRef<TGxDisplayListItem>& item, bool destroy) {
  TGxDisplayListItem* child = item.GetTarget();
  // An item that filled two slots may arrive here twice. The second time it is destroyed or has
  // lost this parent, so nothing more happens.
  if (!child || !Owns(*child)) return;
  if (destroy) delete child;
  else child->SetParent({});
}

// Takes the reference by value, so it stays good while the slots it may have been read from are
// cleared. Every slot with the item is emptied or erased before the item is released.
void TGxDisplayList::Remove(RSeRef<TGxDisplayListItem> item, bool destroy) {
  if (!item.HasTarget() || std::find(m_slots.begin(), m_slots.end(), item) == m_slots.end()) return;
  if (KeepsSlots()) std::replace(m_slots.begin(), m_slots.end(), item, RSeRef<TGxDisplayListItem>());
  else m_slots.erase_if([&](const RSeRef<TGxDisplayListItem>& other) { return other == item; });
  Release(item, destroy);
}

void TGxDisplayList::Remove(std::uint32_t id, bool destroy, std::int32_t depth) {
  if (const RSeRef<TGxDisplayListItem> child = FindItem(id); child.HasTarget()) return Remove(child, destroy);
  const RSeRef<TGxDisplayListItem> deeper = FindItem(id, depth);
  // Goes through the item's parent, so that list's slots change, by its own rule on gaps.
  if (deeper.HasTarget() && deeper->GetParent().HasTarget()) deeper->GetParent()->Remove(deeper, destroy);
}

void TGxDisplayList::RemoveAt(std::int32_t index, bool destroy) {
  const RSeRef<TGxDisplayListItem> item = GetItem(index);
  if (!item.HasTarget()) return;
  // Emptied first, so the search below finds the item only if it fills another slot.
  m_slots[static_cast<std::size_t>(index)] = {};
  // An item that fills another slot too stays the list's, unless it goes.
  if (destroy || std::find(m_slots.begin(), m_slots.end(), item) == m_slots.end()) Release(item, destroy);
}

void TGxDisplayList::RemoveAll(bool destroy) {
  // The slots are moved out first, so the loop walks a local that nothing set off by a child's
  // destruction can change.
  const auto items = std::move(m_slots);
  for (const RSeRef<TGxDisplayListItem>& item : items) Release(item, destroy);
}

std::vector<TGxDisplayList::Taken> TGxDisplayList::TakeAll(std::uint32_t id) {
  const auto isMeant = [id](const RSeRef<TGxDisplayListItem>& item) {
    const TGxDisplayListItem* child = item.GetTarget();
    return child && child->GetId() == id;
  };
  // Slot and ownership are noted before anything changes, because both are lost afterwards. Taking
  // id 7 from a switch with ids 7, 3, 7 answers slots 0 and 2 and leaves two gaps around 3; a
  // plain list answers -1 twice and keeps just 3.
  std::vector<Taken> taken;
  for (std::int32_t i = 0; i < Size(); ++i)
    if (const RSeRef<TGxDisplayListItem>& item = m_slots[static_cast<std::size_t>(i)]; isMeant(item))
      taken.push_back({item, KeepsSlots() ? i : -1, Owns(*item.GetTarget())});
  if (taken.empty()) return taken;
  if (KeepsSlots()) std::replace_if(m_slots.begin(), m_slots.end(), isMeant, RSeRef<TGxDisplayListItem>());
  else m_slots.erase_if(isMeant);
  for (const Taken& each : taken) Release(each.item, false);
  return taken;
}

void TGxDisplayList::Compact() {
  // A switch keeps its gaps, as closing them would give later children another index.
  if (!KeepsSlots()) m_slots.erase_if([](const RSeRef<TGxDisplayListItem>& item) { return !item.HasTarget(); });
}

void TGxDisplayList::SetTransform(const OlGeMatrix3d& transform) {
  m_transform = std::make_unique<OlGeMatrix3d>(transform);
  // Drops any separate stored value, so documents get the new transform as well.
  m_storedTransform = {};
}

std::optional<OlGeMatrix3d> TGxDisplayList::StoredTransform() const {
  // An edited value counts even if it holds nothing: the document then has no transform although
  // the session has one.
  if (m_storedTransform.IsEdited()) return *m_storedTransform;
  return m_transform ? std::optional(*m_transform) : std::nullopt;
}

void TGxDisplayList::SetStoredTransform(const std::optional<OlGeMatrix3d>& transform) {
  if (transform || m_transform) m_storedTransform.Edit() = transform;
}

// --- Drawing, boxes, picking -----------------------------------------------------------------------------------------

namespace {

// Has the target draw under a list's transform.
class TransformedTarget {
 public:
  TransformedTarget(const TGxDisplayList& list, TGxGraphicsContext* graphics) {
    // Without a transform neither the target nor its state is touched.
    if (!list.GetTransform()) return;
    GRxDrawTarget* target = graphics->GetDrawTarget();
    m_state.emplace(target, 0x2);
    // Multiplied on the right, so the list's transform acts on the children's points before those
    // of the lists above.
    target->SetModelingMatrix(target->GetModelingMatrix() * *list.GetTransform());
  }

 private:
  std::optional<GRxPushedState> m_state;
};

}  // namespace

void TGxDisplayList::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // A named local, so that it lives until all children have drawn.
  const TransformedTarget placed(*this, graphics);
  for (std::size_t i = 0; i < m_slots.size(); ++i)  // items may be added while others draw
    if (TGxDisplayListItem* child = m_slots[i].GetTarget()) child->Draw(graphics, attributes);
}

BBox TGxDisplayList::ComputeBox(TGxDLContext* context) {
  BBox box;
  for (const RSeRef<TGxDisplayListItem>& item : m_slots)
    if (TGxDisplayListItem* child = item.GetTarget()) box.Extend(child->BoundingBox(context));
  // The children's boxes are joined in the list's inner coordinates and transformed once,
  // together.
  return m_transform ? box.TransformedBy(*m_transform) : box;
}

// Every child is asked, also after a hit: some pick on their own account.
bool TGxDisplayList::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  TGxDLSelectionContext::Frame frame(*context);
  if (m_transform) frame.Enter(*m_transform);
  // Infinity stands for no hit. With depths 8, 5 and 5 the second child's point is kept, since an
  // equal depth does not replace it.
  double nearest = std::numeric_limits<double>::infinity();
  for (std::size_t i = 0; i < m_slots.size(); ++i) {
    TGxDisplayListItem* child = m_slots[i].GetTarget();
    OlGePoint3d point;
    if (!child || !child->Qualify(context, point)) continue;
    // Measured while the frame is still entered: region and points are then all in the children's
    // coordinates and can be compared.
    const double depth = context->Region().DepthOf(point);
    if (depth < nearest) nearest = depth, hit = point;
  }
  if (std::isinf(nearest)) return false;
  frame.ToOutside(hit);
  return true;
}

TGxDisplayListItem* TGxDisplayListSwitch::Shown(const TGxPrimAttrCtx& attributes) const {
  // Without the attribute nothing is shown, nor for a case that is negative, past the end or an
  // empty slot.
  const auto* shown = RSe::Cast<TGxSwitchCasePrimAttr>(attributes.Find(TGxPrimitiveAttrType::SwitchCase));
  return shown ? GetItem(shown->GetCase()).GetTarget() : nullptr;
}

void TGxDisplayListSwitch::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const TransformedTarget placed(*this, graphics);
  if (TGxDisplayListItem* child = Shown(*attributes)) child->Draw(graphics, attributes);
}

bool TGxDisplayListSwitch::OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  TGxDLSelectionContext::Frame frame(*context);
  if (GetTransform()) frame.Enter(*GetTransform());
  // Read from the context's copy of the attributes, by the same rule as drawing, so the child that
  // is picked is the one that those attributes show.
  TGxDisplayListItem* child = Shown(context->Attributes());
  if (!child || !child->Qualify(context, hit)) return false;
  frame.ToOutside(hit);
  return true;
}

// --- Documents -------------------------------------------------------------------------------------------------------

using StoredSlots = std::vector<RSeRef<TGxDisplayListItem>>;

// Writes a flag, the matrix if there is one, the slots and then the ownership bytes. Load reads in
// just this order, so the two must change together.
void TGxDisplayList::Save(RSeStream& stream) {
  const std::optional<OlGeMatrix3d> transform = StoredTransform();
  stream.Write(transform.has_value());
  if (transform) stream.Write(*transform);

  // What is not stored with the list leaves no trace in it.
  StoredSlots slots;
  std::vector<std::uint8_t> own;
  for (const RSeRef<TGxDisplayListItem>& item : m_slots) {
    const TGxDisplayListItem* child = item.GetTarget();
    const bool isStored = stream.Stores(child);
    // A child that is not stored vanishes from a plain list but leaves a gap in a switch: a, x, b
    // without x becomes a, b in the one and a, empty, b in the other. Gaps at the end of a switch
    // are cut below, because an index past the end reads as empty anyway.
    if (child && !isStored && !KeepsSlots()) continue;
    slots.push_back(isStored ? item : nullptr);
    own.push_back(isStored && Owns(*child));
  }
  while (KeepsSlots() && !slots.empty() && !slots.back().HasTarget()) slots.pop_back(), own.pop_back();
  const Held following = stream.GetMetaContext().Links().Following();
  RSeCodec<StoredSlots>::Save(slots, stream);
  RSeCodec<decltype(own)>::Save(own, stream);
}

void TGxDisplayList::Load(RSeStream& stream) {
  bool hasTransform;
  stream.Read(hasTransform);
  if (hasTransform) {
    m_transform = std::make_unique<OlGeMatrix3d>();
    stream.Read(*m_transform);
  }
  StoredSlots slots;
  std::vector<std::uint8_t> own;
  RSeCodec<StoredSlots>::Load(slots, stream);
  RSeCodec<decltype(own)>::Load(own, stream);
  // FixPtrs looks up the flags by slot index, so there must be exactly one for each slot.
  if (own.size() != slots.size()) UTX_THROW_BAD_DATA();
  m_slots.resize(slots.size());
  std::ranges::copy(slots, m_slots.begin());
  // Flags are kept only if some slot is empty or borrowed: 1, 0, 1 is kept, while 1, 1, 1 is
  // dropped and later read as all own.
  if (std::ranges::count(own, 0)) m_storedOwn.Edit() = std::move(own);
}

// No stored reference leads to a list that lies inside a node, so each list tells its children whose they are.
void TGxDisplayList::FixPtrs(RSeMetaContext& context) {
  const Held following = context.Links().Following();
  // All references are resolved before the loop below asks for their targets.
  for (RSeRef<TGxDisplayListItem>& item : m_slots) context.AddrVector().Fix(item);
  // Takes the flags out of the member, as they serve this one step only.
  const auto own = std::exchange(m_storedOwn, {});
  for (std::size_t i = 0; i < m_slots.size(); ++i) {
    TGxDisplayListItem* child = own->empty() || (*own)[i] ? m_slots[i].GetTarget() : nullptr;
    // A child that fills two slots is claimed once; the second time it already has this parent.
    if (!child || Owns(*child)) continue;
    context.AddrVector().Claim(*child);
    child->SetParent(this);
  }
}

// Own items are copied with the list, others stay shared, unless they are copied as well.
UTxResult TGxDisplayList::Clone(TGxDisplayList* target, RSeCloneCommander* commander) {
  target->m_transform = m_transform ? std::make_unique<OlGeMatrix3d>(*m_transform) : nullptr;
  target->m_storedTransform = m_storedTransform;
  // Whatever the target held goes before its slots are laid out anew.
  target->RemoveAll(true);
  // Sized once, so the references taken in the loop stay valid and each copy lands at the index of
  // its original. Where there is nothing to copy the slot stays empty.
  target->m_slots.resize(m_slots.size());
  for (std::size_t i = 0; i < m_slots.size(); ++i) {
    TGxDisplayListItem* child = m_slots[i].GetTarget();
    RSeRef<TGxDisplayListItem>& copy = target->m_slots[i];
    if (child && Owns(*child)) {
      copy = commander->ClonePtr(child);
      if (copy.HasTarget()) copy->SetParent(target);
    } else if (child) {
      commander->CloneRef(m_slots[i], copy);
    }
  }
  return {};
}

// Names only the list's own children, the same ones that Clone copies along with it.
void TGxDisplayList::SeedPtrs(RSeAddrMap& map, std::uint32_t) {
  for (const RSeRef<TGxDisplayListItem>& item : m_slots)
    if (TGxDisplayListItem* child = item.GetTarget(); child && Owns(*child)) map.Add(child);
}

// --- The rest --------------------------------------------------------------------------------------------------------

void TGxDisplayList::AddToDump(CStringArray& lines) {
  TGxDisplayListItem::AddToDump(lines);
  lines.Add(u"Items");
  // Counts empty slots too, so 3 may be followed by just two items.
  lines.Add(TGxText(Size()));
  for (const RSeRef<TGxDisplayListItem>& item : m_slots)
    if (TGxDisplayListItem* child = item.GetTarget()) child->AddToDump(lines);
}

void TGxDisplayList::AddToXML(TGxXMLContext* xml) const {
  std::vector<const TGxDisplayListItem*> children;
  for (const RSeRef<TGxDisplayListItem>& item : m_slots)
    if (const TGxDisplayListItem* child = item.GetTarget()) children.push_back(child);
  // Sorts the local pointers and leaves the slots alone. The sort is stable, so children with
  // equal ids keep their order.
  if (xml->SortsDisplayLists())
    std::stable_sort(children.begin(), children.end(),
                     [](const auto* a, const auto* b) { return a->GetId() < b->GetId(); });
  xml->Level(u"list", u"TGxDisplayList", [&] {
    TGxDisplayListItem::AddToXML(xml);
    for (const TGxDisplayListItem* child : children) child->AddToXML(xml);
  });
}

void TGxDisplayList::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  TGxDisplayListItem::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  for (const RSeRef<TGxDisplayListItem>& item : m_slots)
    if (TGxDisplayListItem* child = item.GetTarget()) children.push_back(child);
}

// Whether a walk from one list comes to another.
static bool Reaches(TGxDisplayList& from, const TGxDisplayList& to, std::unordered_set<const TGxDisplayList*>& seen) {
  if (&from == &to) return true;
  // A list seen before has already been searched or is being searched, so shared lists are walked
  // once and a loop among other lists ends here.
  if (!seen.insert(&from).second) return false;
  for (std::int32_t i = 0; i < from.Size(); ++i) {
    TGxDisplayListItem* child = from.GetItem(i).GetTarget();
    if (child && child->AsList() && Reaches(*child->AsList(), to, seen)) return true;
  }
  return false;
}

bool TGxDisplayList::IsConsistent() const {
  for (const RSeRef<TGxDisplayListItem>& item : m_slots) {
    TGxDisplayListItem* child = item.GetTarget();
    if (!child) continue;
    std::unordered_set<const TGxDisplayList*> seen;
    // The test for loops must come before the recursion, which would otherwise never return from a
    // list that contains itself.
    if (TGxDisplayList* list = child->AsList())
      if (Reaches(*list, *this, seen) || !list->IsConsistent()) return false;
    // The owner may be another list, if the child is borrowed; then that one must hold it. A child
    // without a parent passes.
    const TGxDisplayList* owner = child->GetParent().GetTarget();
    if (owner && std::find(owner->m_slots.begin(), owner->m_slots.end(), item) == owner->m_slots.end()) return false;
  }
  return true;
}
