#pragma once

#include "framework/core/Children.h"

#include <cstdint>
#include <functional>
#include <unordered_map>

// Finds a group's child of class T among thousands. It is told whenever a child comes or gets another id; that one has
// gone it notices by itself.
template <class T, auto IdOf>
class ChildrenById {
 public:
  void Note(T& child) {
    RSeRef<T>& entry = m_children[std::invoke(IdOf, child)];
    if (!entry.HasTarget()) entry = &child;
    m_hasTwins |= entry.GetTarget() != &child;
  }

  // Null without one.
  T* Find(const TGxGroupNode& group, std::uint32_t id) {
    const auto entry = m_children.find(id);
    if (entry == m_children.end()) return nullptr;
    const auto hasId = [id](const T& child) { return std::invoke(IdOf, child) == id; };
    T* child = entry->second.GetTarget();
    if (child && hasId(*child) && child->StandsIn(group)) return child;

    child = m_hasTwins ? FindChild<T>(group, hasId).GetTarget() : nullptr;
    if (child) entry->second = child;
    else m_children.erase(entry);
    return child;
  }

 private:
  std::unordered_map<std::uint32_t, RSeRef<T>> m_children;
  bool m_hasTwins = false;  // some child is in no entry, as another had its id first
};
