/*
 * Copies a display list so that neighbouring plain lines of equal look become polyline sets.
 * Rebuild walks plain lists recursively, hands lines to LineRun and puts an empty list where an
 * item is still to be cloned. Clone runs once, after the whole walk, and swaps those lists for the
 * clones. A run of lines ends before any other item is added, which preserves the order of lines
 * against the rest.
 */
#include "host/scene/lists/TGxDisplayListOptimizer.h"

#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"

#include <algorithm>
#include <array>
#include <memory>
#include <unordered_set>
#include <vector>

namespace {

// Subclasses do not match, which keeps what they add from being lost and makes the casts in
// LineRun valid.
template <class T>
bool IsExactly(const TGxDisplayListItem& item) {
  return item.GetMeta() == RSeMeta<T>::Get();
}

bool IsPlainLine(const TGxDisplayListItem& item) {
  // A line with an id stays an item of its own, as the id would be lost in a set.
  return item.GetId() == 0 && (IsExactly<TGxDisplayListLine>(item) || IsExactly<TGxDisplayListPolyLine>(item));
}

bool AreEqual(const TGxPrimAttrStack* a, const TGxPrimAttrStack* b) {
  if (a == b) return true;
  // A missing stack equals an empty one. Otherwise the attributes must agree pair by pair in the
  // same order, in priority as in value.
  const std::int32_t size = a ? a->Size() : 0;
  if (size != (b ? b->Size() : 0)) return false;
  for (std::int32_t i = 0; i < size; ++i)
    if (a->At(i)->GetPriority() != b->At(i)->GetPriority() || !(*a->At(i) == *b->At(i))) return false;
  return true;
}

// Appends sets to a list for a run of lines that look alike.
class LineRun {
 public:
  explicit LineRun(TGxDisplayList& list) : m_list(list) {}

  void Add(TGxDisplayListItem& line) {
    const SmartPtr<TGxPrimAttrStack> look = line.GetAttributes();
    if (!AreEqual(look.get(), m_look.get())) End();
    if (m_sets.empty()) m_look = look;
    if (IsExactly<TGxDisplayListPolyLine>(line)) return Add(static_cast<TGxDisplayListPolyLine&>(line).GetPoints());
    const auto& straight = static_cast<TGxDisplayListLine&>(line);
    Add(std::array{GRxPoint3f(straight.GetStart()), GRxPoint3f(straight.GetEnd())});
  }

  void End() {
    for (TGxDisplayListPolyLineSet* set : m_sets) set->Trim();
    m_sets.clear();
  }

 private:
  // Dashes run on where two lines of a set meet, so a line goes into a set that does not end at its start.
  void Add(std::span<const GRxPoint3f> points) {
    if (points.size() < 2) return;
    // Lines from 0 to 1, 1 to 2 and 2 to 3 need two sets: the first line opens set A, the second
    // opens set B because A ends at 1, the third goes into A again. back() has a point to return
    // because NewSet is followed at once by AddPolyline.
    const auto apart = std::ranges::find_if(
        m_sets, [&](const TGxDisplayListPolyLineSet* set) { return set->GetPoints().back() != points.front(); });
    (apart == m_sets.end() ? NewSet() : *apart)->AddPolyline(points);
  }

  TGxDisplayListPolyLineSet* NewSet() {
    auto* set = RSe::New<TGxDisplayListPolyLineSet>(&m_list);
    set->SetAttributes(m_look);
    m_list.Add(set);
    return m_sets.emplace_back(set);
  }

  TGxDisplayList& m_list;
  SmartPtr<TGxPrimAttrStack> m_look;
  std::vector<TGxDisplayListPolyLineSet*> m_sets;
};

// Plain lists are built anew. All else, lists of other classes too, is cloned in one pass at the end.
class Copier {
 public:
  // The id is left to the caller: Apply sets the root's, Add that of a nested list.
  void Rebuild(TGxDisplayList& source, TGxDisplayList& copy) {
    copy.SetFlags(source.GetFlags());
    copy.SetAttributes(source.GetAttributes());
    copy.SetModelProxy(source.GetModelProxy());
    if (source.GetTransform()) copy.SetTransform(*source.GetTransform());

    LineRun lines(copy);
    for (std::int32_t i = 0; i < source.Size(); ++i) {
      TGxDisplayListItem* item = source.GetItem(i).GetTarget();
      if (!item) continue;
      if (IsPlainLine(*item)) {
        lines.Add(*item);
        continue;
      }
      lines.End();
      auto* slot = RSe::New<TGxDisplayList>(&copy);
      copy.Add(slot, item->GetId());
      if (IsExactly<TGxDisplayList>(*item)) Rebuild(*item->AsList(), *slot);
      else CloneLater(*item, copy, copy.Size() - 1);
    }
    lines.End();
  }

  void CloneLater(TGxDisplayListItem& item, TGxDisplayList& list, std::int32_t index) {
    // The position in m_sources is kept because NameRemoteItems may push further sources that have
    // no place, so places and sources do not run in step.
    m_places.push_back({&list, index, m_sources.size()});
    m_sources.push_back(&item);
    if (item.AsList()) NameRemoteItems(*item.AsList());
  }

  void Clone() {
    const std::vector<RSeVMeta*> clones = RSeCloneCommander().Copy(m_sources, RSe::TransientSegment());
    for (const Place& place : m_places) {
      place.list->RemoveAt(place.index, true);
      auto* clone = static_cast<TGxDisplayListItem*>(clones[place.source]);
      if (clone) place.list->Add(place.index, clone, clone->GetId());
    }
    // Adoption waits until the loop over the places is done, since AdoptAll takes whatever has no
    // parent by then.
    for (const Place& place : m_places)
      if (auto* clone = static_cast<TGxDisplayListItem*>(clones[place.source]); clone && clone->AsList())
        AdoptAll(*clone->AsList());
  }

 private:
  // A clone would share the items that belong to lists elsewhere, unless they are named.
  void NameRemoteItems(const TGxDisplayList& list) {
    for (std::int32_t i = 0; i < list.Size(); ++i) {
      TGxDisplayListItem* item = list.GetItem(i).GetTarget();
      if (!item) continue;
      // The insertion fails for an item met before, so one shown by several lists is named here
      // once.
      if (item->GetParent().GetTarget() != &list && m_remote.insert(item).second) m_sources.push_back(item);
      if (item->AsList()) NameRemoteItems(*item->AsList());
    }
  }

  // Their clones belong to the first list that shows them.
  static void AdoptAll(TGxDisplayList& list) {
    for (std::int32_t i = 0; i < list.Size(); ++i) {
      TGxDisplayListItem* item = list.GetItem(i).GetTarget();
      if (!item) continue;
      if (!item->GetParent().HasTarget()) item->SetParent(&list);
      if (item->AsList()) AdoptAll(*item->AsList());
    }
  }

  // Held by an empty list until the clone is there.
  struct Place {
    TGxDisplayList* list;
    std::int32_t index;
    std::size_t source;
  };
  std::vector<Place> m_places;
  std::vector<RSeVMeta*> m_sources;
  std::unordered_set<const TGxDisplayListItem*> m_remote;
};

}  // namespace

RSeRef<TGxDisplayList> TGxDisplayListOptimizer::Apply(const std::int32_t*) {
  if (!m_source) return {};
  // Deletes the unfinished copy if anything below throws; release gives it up only after Clone has
  // run.
  std::unique_ptr<TGxDisplayList> copy(RSe::New<TGxDisplayList>(RSe::TransientSegment()));
  Copier copier;
  if (IsExactly<TGxDisplayList>(*m_source)) {
    copy->SetId(m_source->GetId());
    copier.Rebuild(*m_source, *copy);
  } else {
    copier.CloneLater(*m_source, *copy, 0);
  }
  copier.Clone();
  return copy.release();
}
