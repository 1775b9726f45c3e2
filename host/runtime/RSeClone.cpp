/*
 * Copies objects together with what they own, in phases: empty copies are constructed, then
 * filled, then post-cloned. The map from source to copy lets a reference go to a copy that is not
 * filled yet. Each reference or pointer met while filling can put its copy on the list of wanted
 * ones, and the loops run until that list is done.
 */
#include "host/runtime/RSeClone.h"

#include "host/runtime/RSeSegment.h"

#include <unordered_set>

void RSeCloneCommander::Check(UTxResult result) {
  if (result.IsError()) throw UTxException(result, __FILE__, __LINE__);
}

std::vector<RSeVMeta*> RSeCloneCommander::Copy(const std::vector<RSeVMeta*>& sources, RSeSegment* target) {
  m_segment = target;
  try {
    for (RSeVMeta* source : sources) Want(Make(source));
    // Cloning finds further objects, which lengthens the list.
    for (std::size_t i = 0; i < m_wanted.size(); ++i) Fill(*m_wanted[i]);
    for (std::size_t i = 0; i < m_wanted.size(); ++i) {
      const Copied& copy = *m_wanted[i];
      // Post-cloning can want further objects too. They are filled here before their own turn; for
      // the rest this does nothing. Mind that _PostClone takes the target first, _Clone the
      // source.
      Fill(*m_wanted[i]);
      Check(copy.source->GetMeta()->_PostClone(copy.target, copy.source, this));
    }
  } catch (...) {
    TakeBack();
    throw;
  }
  // Nobody asked for these, so they are still empty.
  std::erase_if(m_copies, [](const auto& entry) {
    const Copied& copy = entry.second;
    if (!copy.isOurs || !copy.target || copy.isWanted) return false;
    delete copy.target;
    return true;
  });

  std::vector<RSeVMeta*> copies;
  for (const RSeVMeta* source : sources) copies.push_back(m_copies.at(source).target);
  return copies;
}

RSeCloneCommander::Copied& RSeCloneCommander::Make(RSeVMeta* source) {
  if (auto found = m_copies.find(source); found != m_copies.end()) return found->second;
  RSeMetaType* type = source->GetMeta();
  auto* target = static_cast<RSeVMeta*>(type->Construct(m_segment));
  // Entered before the owned objects are made, so that a ring of owners comes to an end. The entry
  // stays where it is when the map grows, which m_wanted relies on.
  Copied& copy = m_copies.emplace(source, Copied{source, target, true}).first->second;
  if (!target) return copy;
  // What documents leave out, they leave out of a copy too.
  if (source->Placement() && target->Placement()) target->Placement()->storage = source->Placement()->storage;
  RSeAddrMap map;
  type->SeedPtrs(source, map, 1);
  for (RSeVMeta* owned : map.Owned()) Make(owned);
  return copy;
}

void RSeCloneCommander::Want(Copied& copy) {
  if (!copy.isOurs || !copy.target || copy.isWanted) return;
  copy.isWanted = true;
  m_wanted.push_back(&copy);
}

void RSeCloneCommander::Fill(Copied& copy) {
  // Marked before cloning, so that an object that leads back to itself is not filled twice.
  if (std::exchange(copy.isFilled, true)) return;
  Check(copy.source->GetMeta()->_Clone(copy.source, copy.target, this));
}

void RSeCloneCommander::CloneRef(const RSeRefBase& source, RSeRefBase& target) {
  // A reference that is not loaded stays as it is, and nothing is loaded for it.
  auto found = source.IsLoaded() ? m_copies.find(source.Target()) : m_copies.end();
  if (found == m_copies.end()) {
    target = source;
    return;
  }
  Want(found->second);
  target = static_cast<RSeIDed*>(found->second.target);
}

RSeVMeta* RSeCloneCommander::CloneObject(RSeVMeta* source) {
  if (!source) return nullptr;
  Copied& copy = Make(source);
  Want(copy);
  if (copy.isOurs && copy.target) Fill(copy);
  return copy.target;
}

bool RSeCloneCommander::Map(RSeIDed* source, RSeIDed* target) {
  return source && m_copies.emplace(source, Copied{source, target, false}).second;
}

void RSeCloneCommander::TakeBack() {
  // The addresses are gathered before the map is cleared. Objects named through Map are not among
  // them.
  std::unordered_set<const RSeVMeta*> copies;
  for (const auto& [source, copy] : m_copies)
    if (copy.isOurs) copies.insert(copy.target);
  m_wanted.clear();
  m_copies.clear();
  RSeSegment::EndObjects(std::vector{m_segment},
                         [&](const RSePlacement& placement) { return copies.contains(placement.Object()); });
}
