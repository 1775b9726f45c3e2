#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace UTxThreading {

// What a thread keeps in a map.
class UTxThreadEntry {
 public:
  virtual ~UTxThreadEntry() = default;
  virtual std::int32_t GetClassId() const = 0;  // compared before an entry is cast
};

// One owned entry for each thread, found by the thread's number. Several threads may call it at once.
class UTxThreadMapData {
 public:
  std::size_t Size() const;
  UTxThreadEntry* Find(std::uint32_t threadId) const;          // null when there is none
  void Insert(std::uint32_t threadId, UTxThreadEntry* entry);  // deletes the entry that it replaces

 private:
  mutable std::mutex m_mutex;
  std::map<std::uint32_t, std::unique_ptr<UTxThreadEntry>> m_entries;
};

// One buffer for each thread that adds to it. Clear and ForEach wait for the end of a pass: no other thread may be
// adding then.
template <class T>
class UTxThreadVectorData {
 public:
  void Add(T value) { Own().push_back(value); }

  // The calling thread's. It remembers the one that it used last, so that adding to it takes no lock.
  std::vector<T>& Own() {
    thread_local std::uint64_t owner = 0;
    thread_local std::vector<T>* buffer = nullptr;
    if (owner != m_serial) {
      std::lock_guard lock(m_mutex);
      buffer = &m_buffers[std::this_thread::get_id()];
      owner = m_serial;
    }
    return *buffer;
  }

  void Clear() {
    std::lock_guard lock(m_mutex);
    for (auto& [thread, buffer] : m_buffers) buffer.clear();
  }
  template <class F>
  void ForEach(F f) const {
    std::lock_guard lock(m_mutex);
    for (const auto& [thread, buffer] : m_buffers) f(buffer);
  }

 private:
  [[gnu::visibility("default")]] static inline std::atomic<std::uint64_t> s_count{0};
  const std::uint64_t m_serial = ++s_count;
  mutable std::mutex m_mutex;
  std::map<std::thread::id, std::vector<T>> m_buffers;
};

}  // namespace UTxThreading
