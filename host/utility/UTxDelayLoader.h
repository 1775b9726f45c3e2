#pragma once

#include "host/utility/WString.h"

#include <atomic>
#include <cstdint>

struct DelayLoadInfo;

// Counts the notifications about libraries that are bound at their first use. Any thread may call it.
class UTxDelayLoader {
 public:
  UTxDelayLoader(const WString& name, bool) : m_name(name) {}

  // Null lets the binding take its normal course.
  void* DelayLoadHook(std::uint32_t notification, DelayLoadInfo* info, const WString& name);

  const WString& Name() const { return m_name; }
  std::uint32_t Notifications() const { return m_notifications; }

 private:
  WString m_name;
  std::atomic<std::uint32_t> m_notifications{0};
};
