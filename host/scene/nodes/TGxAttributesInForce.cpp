/*
 * Tracks, on a walk down and up the scene, which attributes count for the occurrence at hand. Push
 * opens a level: it enters attributes that were waiting for this path, then takes the node's own,
 * which enter at once or wait for the path they name; Pop undoes one Push. Entries stay sorted by
 * where they come from, and the look-ups, the stack and the drawing key read that one list.
 * Visibility also uses the levels, which remember where hiding began and how strong a show may
 * still arrive.
 */
#include "host/scene/nodes/TGxAttributesInForce.h"

#include "host/scene/nodes/TGxSceneAttributes.h"

#include <algorithm>
#include <bit>
#include <tuple>
#include <utility>

namespace {

bool Shows(TGxAttribute& visibility) { return static_cast<TGxSceneVisibilityAttr&>(visibility).IsVisible(); }

std::uint64_t Mixed(std::uint64_t value) {
  value = (value ^ value >> 31) * 0xbf58476d1ce4e5b9;
  value = (value ^ value >> 29) * 0x94d049bb133111eb;
  return value ^ value >> 32;
}

}  // namespace

// --- Along the path --------------------------------------------------------------------------------------------------

void TGxAttributesInForce::Push(const TGxScenePath& path, const TGxAttributeStack* own) {
  m_levels.push_back({static_cast<std::uint32_t>(m_waiting.size()), HiddenSince(), m_levels.back().strongestShow});
  m_isStackCurrent = false;
  // With nothing waiting the table may still have no buckets, and BucketOf would index into
  // nothing.
  if (!m_waiting.empty()) TakeArrivals(path);
  if (!own) return;
  std::uint32_t index = 0;
  for (const SmartPtr<TGxAttribute>& attribute : *own)
    if (!m_isLightWeight || !attribute->SkipInLWG()) Take(path, attribute, index++);
}

void TGxAttributesInForce::Pop() {
  const Level& level = m_levels.back();
  if (level.hasEntries)
    std::erase_if(m_entries, [depth = Depth()](const Entry& entry) { return entry.depth == depth; });
  for (; m_waiting.size() > level.waiting; m_waiting.pop_back())
    BucketOf(m_waiting.back().lastNode) = m_waiting.back().next;
  m_levels.pop_back();
  m_isStackCurrent = false;
}

void TGxAttributesInForce::Take(const TGxScenePath& path, const SmartPtr<TGxAttribute>& attribute,
                                std::uint32_t index) {
  const auto entry = [&](Entry::EUse use) {
    return Entry{attribute, &attribute->GetTypeId(), Depth(), index, Depth(), use, attribute->IsVisibilityAttr()};
  };
  const TGxAttribute::Reach reach = attribute->GetReach();
  if (reach.kind == TGxAttribute::Reach::Everybody) {
    Enter(entry(Entry::FromItsNode));
  } else {
    if (reach.isListedEverywhere) Enter(entry(Entry::OnlyListed));
    if (reach.kind == TGxAttribute::Reach::Nobody) return;
    const bool goesOn = reach.kind == TGxAttribute::Reach::Occurrence;
    // Keeps a pointer to the path but notes its last node apart, so the attribute's path must not
    // change until Pop.
    Expect(path, {entry(goesOn ? Entry::FromItsPath : Entry::OnlyAtItsPath), reach.path, {}, 0, 0});
  }
  for (TGxScenePath& exception : attribute->GetExceptionPaths())
    if (!exception.Empty()) Expect(path, {entry(Entry::Excepted), nullptr, std::move(exception), 0, 0});
}

// The occurrence may lie above the attribute's node as well.
void TGxAttributesInForce::Expect(const TGxScenePath& path, Waiting waiting) {
  const bool isThere =
      waiting.entry.use == Entry::OnlyAtItsPath ? path.EndsWith(waiting.Path()) : path.LeadsThrough(waiting.Path());
  if (isThere) return Enter(std::move(waiting.entry));

  if (const Entry& entry = waiting.entry; entry.isVisibility) {
    // Notes what could still uncover something further down. An exception may lift a hiding of
    // whatever priority, so it counts as the highest; an attribute that hides adds nothing.
    const std::int32_t strength = entry.use == Entry::Excepted ? c_highest
                                  : Shows(*entry.attribute)    ? entry.attribute->GetPriority().value
                                                               : c_lowest;
    m_levels.back().strongestShow = std::max(m_levels.back().strongestShow, strength);
  }

  waiting.lastNode = waiting.Path().Top().Value();
  const std::size_t count = m_waiting.size() + 1;
  // The first table has 8 buckets, which do for four waiting; the fifth needs 10 and gets 64.
  // Linking again in the old order keeps the newest at the head of its bucket, which Pop relies on
  // when it takes them off from the back.
  if (m_buckets.size() < 2 * count) {
    m_buckets.assign(std::bit_ceil(8 * count), 0);
    for (std::uint32_t i = 0; i < m_waiting.size(); ++i) Link(i);
  }
  m_waiting.push_back(std::move(waiting));
  Link(static_cast<std::uint32_t>(count - 1));
}

void TGxAttributesInForce::Link(std::uint32_t waiting) {
  m_waiting[waiting].next = std::exchange(BucketOf(m_waiting[waiting].lastNode), waiting + 1);
}

void TGxAttributesInForce::TakeArrivals(const TGxScenePath& path) {
  const std::uint64_t node = path.Top().Value();
  for (std::uint32_t i = BucketOf(node); i; i = m_waiting[i - 1].next) {
    const Waiting& waiting = m_waiting[i - 1];
    // A bucket may mix nodes, and one node may be reached by several paths, so both are checked.
    if (waiting.lastNode == node && path.EndsWith(waiting.Path())) Enter(waiting.entry);
  }
}

void TGxAttributesInForce::Enter(Entry entry) {
  // An attribute from level 1 that arrives at level 3 sorts before those of level 2, so at equal
  // priority the one hung deeper wins. Its depth is 3 all the same, and it leaves with that level.
  const auto place = [](const Entry& of) { return std::tuple(of.owner, of.index, of.use); };
  auto at = m_entries.end();
  while (at != m_entries.begin() && place(entry) < place(at[-1])) --at;
  entry.depth = Depth();
  m_entries.insert(at, std::move(entry));
  m_levels.back().hasEntries = true;
}

std::uint32_t& TGxAttributesInForce::BucketOf(std::uint64_t node) {
  return m_buckets[Mixed(node) & (m_buckets.size() - 1)];
}

// --- Looking up ------------------------------------------------------------------------------------------------------

template <class F>
void TGxAttributesInForce::ForEachInForce(F f) const {
  const Entry* exception = nullptr;
  for (const Entry& entry : m_entries) {
    // Relies on the sorting: the entries of one attribute are neighbours, and Excepted has to come
    // before its other uses. An exception matches itself too, so it is not passed on.
    if (entry.use == Entry::Excepted) exception = &entry;
    if (exception && exception->owner == entry.owner && exception->index == entry.index) continue;
    if (entry.use != Entry::OnlyListed && (entry.use != Entry::OnlyAtItsPath || entry.depth == Depth())) f(entry);
  }
}

template <class Matches>
const TGxAttributesInForce::Entry* TGxAttributesInForce::Winner(Matches matches) const {
  const Entry* winner = nullptr;
  ForEachInForce([&](const Entry& entry) {
    if (matches(entry) && (!winner || entry.attribute->GetPriority().value >= winner->attribute->GetPriority().value))
      winner = &entry;
  });
  return winner;
}

TGxAttribute* TGxAttributesInForce::Find(const std::type_info& type) const {
  const Entry* winner = Winner([&](const Entry& entry) { return TGxIsSameType(*entry.type, type); });
  return winner ? winner->attribute.get() : nullptr;
}

TGxAttribute* TGxAttributesInForce::Find(bool (*matches)(const TGxAttribute&)) const {
  const Entry* winner = Winner([&](const Entry& entry) { return matches(*entry.attribute); });
  return winner ? winner->attribute.get() : nullptr;
}

SmartPtr<TGxAttributeStack> TGxAttributesInForce::Stack() const {
  if (m_entries.empty()) return nullptr;
  if (!std::exchange(m_isStackCurrent, true)) {
    if (!m_stack || m_stack->UseCount() > 1) m_stack = new TGxAttributeStack;  // the former one stays with its user
    m_stack->Clear();
    const Entry* next = m_entries.data();
    // Adds the entries that are merely listed, in their place between those in force. One whose
    // attribute is the next in force is left to the push below, or it would stand on the stack
    // twice.
    const auto listUpTo = [&](const Entry* end, const TGxAttribute* following) {
      for (; next != end; ++next)
        if (next->use == Entry::OnlyListed && next->attribute.get() != following) m_stack->Push(next->attribute);
    };
    ForEachInForce([&](const Entry& entry) {
      listUpTo(&entry, entry.attribute.get());
      m_stack->Push(entry.attribute);
    });
    listUpTo(m_entries.data() + m_entries.size(), nullptr);
  }
  return m_stack->Empty() ? nullptr : m_stack;
}

std::uint64_t TGxAttributesInForce::DrawingKey() const {
  std::uint64_t key = 0;
  ForEachInForce([&](const Entry& entry) {
    if (const std::uint64_t own = entry.attribute->DrawingKey()) key = Mixed(key + own) + 1;
  });
  return key;
}

// --- Visibility ------------------------------------------------------------------------------------------------------

const TGxAttributesInForce::Entry* TGxAttributesInForce::Visibility() const {
  return Winner([](const Entry& entry) { return entry.isVisibility; });
}

std::uint32_t TGxAttributesInForce::HiddenSince() const {
  const std::uint32_t above = m_levels.back().hiddenAboveSince;
  if (!above && !m_levels.back().hasEntries) {
    // A level without entries is as visible as the one above, unless a show for its last node
    // alone has ended there and a hiding counts again.
    const auto hasEnded = [](const Entry& entry) { return entry.isVisibility && entry.use == Entry::OnlyAtItsPath; };
    if (std::ranges::none_of(m_entries, hasEnded)) return 0;
  }
  const Entry* winner = Visibility();
  if (winner && !Shows(*winner->attribute)) return above ? above : Depth();
  // Hidden since level 2, a show hung on level 4 uncovers nothing, however high its priority, as
  // its owner lies below 2. One from level 1 that arrives at level 4 and wins does uncover, and so
  // does an exception arriving from there.
  const auto uncovers = [&](const Entry& entry) {
    const bool isFromAbove = entry.isVisibility && entry.depth == Depth() && entry.owner <= above;
    return isFromAbove && (entry.use == Entry::Excepted || &entry == winner);
  };
  return above && std::ranges::any_of(m_entries, uncovers) ? 0 : above;
}

bool TGxAttributesInForce::HidesAllBelow() const {
  if (!IsHidden()) return false;
  const std::int32_t strongestShow = m_levels.back().strongestShow;
  const Entry* winner = Visibility();
  // Greater, not equal: a waiting show of priority 5 may win the tie against a hiding of 5. It
  // counts wherever its path leads, so false means only that something below may show.
  return strongestShow == c_lowest || (winner && winner->attribute->GetPriority().value > strongestShow);
}

std::int64_t TGxAttributesInForce::PriorityToHide() const {
  // A child's attribute comes last and wins ties with entries, but must exceed what waits: with
  // entries of 3 and 7 and a waiting show of 4 the answer is 7. In 64 bits the sum cannot
  // overflow.
  std::int64_t priority = std::int64_t{m_levels.back().strongestShow} + 1;
  for (const Entry& entry : m_entries)
    if (entry.isVisibility) priority = std::max<std::int64_t>(priority, entry.attribute->GetPriority().value);
  return priority;
}

// Answers for the common case alone: the node has one word on visibility, and that is for everybody.
bool TGxAttributesInForce::WouldHide(const TGxAttributeStack* own, std::int64_t priorityToHide) {
  if (!own) return false;
  TGxAttribute* visibility = nullptr;
  for (const SmartPtr<TGxAttribute>& attribute : *own)
    if (attribute->IsVisibilityAttr() && std::exchange(visibility, attribute.get())) return false;
  return visibility && !Shows(*visibility) && visibility->GetPriority().value >= priorityToHide &&
         visibility->GetReach().kind == TGxAttribute::Reach::Everybody && visibility->GetExceptionPaths().empty();
}
