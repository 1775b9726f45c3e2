/*
 * Links the watches of a node into a list through pointers that they carry themselves, newest
 * first.
 */
#include "host/scene/nodes/TGxNodeWatches.h"

TGxNodeWatches::~TGxNodeWatches() {
  while (TGxNodeWatch* watch = m_first) {
    // Unlinked before it is told, since the watch may be gone after OnNodeGone.
    Remove(*watch);
    watch->OnNodeGone();
  }
}

void TGxNodeWatches::Add(TGxNodeWatch& watch) {
  watch.m_next = m_first;
  if (m_first) m_first->m_previous = &watch;
  m_first = &watch;
}

void TGxNodeWatches::Remove(TGxNodeWatch& watch) {
  (watch.m_previous ? watch.m_previous->m_next : m_first) = watch.m_next;
  if (watch.m_next) watch.m_next->m_previous = watch.m_previous;
  watch.m_previous = watch.m_next = nullptr;
}
