/*
 * Counts every call and answers null, whatever the arguments are.
 */
#include "host/utility/UTxDelayLoader.h"

void* UTxDelayLoader::DelayLoadHook(std::uint32_t, DelayLoadInfo*, const WString&) {
  ++m_notifications;
  return nullptr;
}
