/*
 * Settles the messages gathered during tessellation when their collector dies; in a FacetingRun
 * that is after EndFaceting, so messages from that call are covered too.
 */
#include "bodydl/engine/FacetingRun.h"

#include "host/scene/view/TGxDisplayPreferences.h"

FacetingMessages::~FacetingMessages() {
  constexpr std::uint32_t c_outOfTime = 0xe015032e;
  if (!m_messages.HasMessages()) return;
  const TGxDisplayPreferences& preferences = DisplayPreferences();
  if (preferences.GetFacetingOptions() & TGxDisplayPreferences::DropsMessages) {
    m_messages.AbortMessages();
    return;
  }
  if (preferences.GetRefacetingTimeout()) m_messages.RemoveMessages(c_outOfTime);
  m_messages.RemoveDuplicateMessages();
}
