#pragma once

#include "host/pointcloud/cells/OlCellFile.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <thread>
#include <unordered_map>

// The beginnings of cells that are in memory, and the thread that reads what drawing missed.
//
// Each viewer says what it wants and gets what is there. The thread lengthens the cells that lag most, batch by batch,
// so the whole picture sharpens evenly, and goes through the files in their order. It knows nothing of filters: what it
// holds stays good whatever is cropped.
class LVCellCache {
 public:
  using Points = std::shared_ptr<const std::vector<CellPoint>>;
  using Viewer = std::pair<const void*, const void*>;  // tells apart those who draw; never followed

  struct Want {
    const OlCellFile* file;  // outlives the cache
    const OlCell* cell;
    std::uint32_t count;  // of its first records
  };
  enum class Patience {
    None,  // takes a short glimpse of cells that it has not seen, and draws again when told; without a thread it waits
    Waits  // reads all itself
  };

  // From a slow disk, many cells take seconds. Whoever waits for them gets those that are there by then.
  static constexpr std::chrono::milliseconds c_longestRead{200};

  // `notify` is called on the thread after each batch, the last time with nothing pending, and after an errand.
  explicit LVCellCache(std::function<void()> notify) : m_notify(std::move(notify)) {}
  ~LVCellCache() { End(); }

  // For each want, what is there of its cell, which may be more, or nothing yet; never null. The wants replace the
  // viewer's earlier ones. Beyond `capacity` points the cache drops what no viewer wants, the longest unused first.
  std::vector<Points> Ask(const Viewer& viewer, const std::vector<Want>& wants, std::uint64_t capacity,
                          Patience patience);
  Points Loaded(const OlCell& cell) const;  // null for nothing
  void ForgetWants();
  // Something else to read, once nothing is pending: called on the thread until it answers true, each time for no
  // longer than the above. It takes the place of the former errand. False when no thread can be had.
  bool SetErrand(std::function<bool()> errand);
  void WaitUntilIdle();  // and the last notice is given
  void End();            // joins the thread and drops everything; none is started afterwards

  std::uint32_t Pending() const { return m_pending; }  // cells that the thread has yet to lengthen
  std::uint64_t LoadedPoints() const;

 private:
  struct Entry {
    Points points;
    std::uint32_t read = 0;  // records; damaged ones count, though they are not among the points
    std::uint64_t lastUse = 0;
  };
  struct Plan {
    std::vector<Want> wants;
    std::uint64_t time = 0;
  };
  struct Load {  // a cell on its way to a greater length
    Want want;
    Entry before;
    Points points;
  };

  void Run();
  bool RunErrand(std::unique_lock<std::mutex>& lock);                                            // true when it is done
  void ReadNow(std::unique_lock<std::mutex>& lock, std::vector<Load> loads, Patience patience);  // all, if it waits

  // With the lock held.
  bool HasThread();  // starts it; false when the system has none left
  Entry EntryOf(const OlCell* cell) const;
  std::vector<Load> Missing() const;
  std::vector<Load> NextBatch() const;
  void Store(Entry& entry, Points points, std::uint32_t read);
  void Shrink();
  void Settle();

  const std::function<void()> m_notify;
  std::atomic<std::uint32_t> m_pending = 0;

  mutable std::mutex m_mutex;  // of all below
  std::condition_variable m_wake, m_idle;
  std::unordered_map<const OlCell*, Entry> m_entries;
  std::map<Viewer, Plan> m_plans;
  std::uint64_t m_time = 0;  // counts the calls of Ask
  std::uint64_t m_loaded = 0, m_capacity = 0;
  const OlCell* m_lastRead = nullptr;  // tells where the disk stands; cells lie in memory as they do in their file
  std::function<bool()> m_errand;      // empty without
  bool m_owesNotice = false;           // somebody waits to hear that nothing is pending
  bool m_isBusy = false;
  bool m_hasEnded = false;
  std::thread m_thread;  // from the first miss on
};
