#include "host/pointcloud/capture/LVCellCache.h"

#include <algorithm>
#include <functional>
#include <system_error>
#include <tuple>
#include <utility>

namespace {

constexpr std::uint32_t c_glimpse = 32;             // a first look shows one in so many of the points wanted
constexpr std::uint32_t c_growth = 4;               // of a cell in one batch
constexpr std::uint32_t c_leastStep = 256;          // records: fewer are not worth a read
constexpr std::uint64_t c_batchPoints = 500'000;    // some milliseconds of reading
constexpr std::uint64_t c_viewersRemembered = 256;  // calls of Ask after which a silent viewer counts as gone

// Rounded up, so that a camera that creeps does not have every cell read again for a few points.
std::uint32_t Ample(const LVCellCache::Want& want) {
  return std::min(want.cell->count, (want.count + c_leastStep - 1) / c_leastStep * c_leastStep);
}

std::uint32_t NextLength(std::uint32_t read) { return std::max(read * c_growth, c_leastStep); }

int BatchesToGo(std::uint32_t read, std::uint32_t wanted) {
  int batches = 0;
  for (; read < wanted; read = NextLength(read)) ++batches;
  return batches;
}

// In this order any beginning of the cells is spread evenly over the cloud, as multiples of the golden section are.
std::uint32_t Turn(const LVCellCache::Want& want) {
  return static_cast<std::uint32_t>(want.cell - want.file->Cells().data()) * 0x9e3779b9;
}

}  // namespace

std::vector<LVCellCache::Points> LVCellCache::Ask(const Viewer& viewer, const std::vector<Want>& wants,
                                                  std::uint64_t capacity, Patience patience) {
  std::unique_lock lock(m_mutex);
  m_capacity = capacity;
  m_plans[viewer] = {wants, ++m_time};
  std::erase_if(m_plans, [&](const auto& plan) { return m_time - plan.second.time > c_viewersRemembered; });

  std::vector<Load> atOnce;
  bool readsAll = patience == Patience::Waits || m_hasEnded;
  for (const Want& want : wants) {
    const Entry& entry = m_entries[want.cell];
    if (entry.read >= want.count) continue;
    readsAll = readsAll || !HasThread();
    if (readsAll) atOnce.push_back({want, entry, {}});
    else if (entry.read == 0) atOnce.push_back({{want.file, want.cell, want.count / c_glimpse + 1}, entry, {}});
  }
  if (!readsAll) std::ranges::sort(atOnce, {}, [](const Load& load) { return Turn(load.want); });
  ReadNow(lock, std::move(atOnce), readsAll ? Patience::Waits : Patience::None);

  static const Points nothing = std::make_shared<const std::vector<CellPoint>>();
  std::vector<Points> there;
  there.reserve(wants.size());
  for (const Want& want : wants) {
    Entry& entry = m_entries[want.cell];
    entry.lastUse = m_time;
    there.push_back(entry.points ? entry.points : nothing);
  }

  Settle();
  if (m_pending > 0 && !m_hasEnded && m_thread.joinable()) {
    m_owesNotice = true;
    m_wake.notify_one();
  }
  return there;
}

bool LVCellCache::HasThread() {
  if (m_thread.joinable()) return true;
  try {
    m_thread = std::thread(&LVCellCache::Run, this);
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

LVCellCache::Points LVCellCache::Loaded(const OlCell& cell) const {
  const std::lock_guard lock(m_mutex);
  return EntryOf(&cell).points;
}

void LVCellCache::ForgetWants() {
  const std::lock_guard lock(m_mutex);
  m_plans.clear();
  m_pending = 0;
}

bool LVCellCache::SetErrand(std::function<bool()> errand) {
  const std::lock_guard lock(m_mutex);
  if (m_hasEnded || !HasThread()) return false;
  m_errand = std::move(errand);
  m_wake.notify_one();
  return true;
}

void LVCellCache::WaitUntilIdle() {
  std::unique_lock lock(m_mutex);
  m_idle.wait(lock, [&] { return m_hasEnded || !(m_owesNotice || m_errand || m_isBusy); });
}

void LVCellCache::End() {
  {
    const std::lock_guard lock(m_mutex);
    m_hasEnded = true;
  }
  m_wake.notify_one();
  if (m_thread.joinable()) m_thread.join();
  ForgetWants();
  const std::lock_guard lock(m_mutex);
  m_entries.clear();
  m_loaded = 0;
}

std::uint64_t LVCellCache::LoadedPoints() const {
  const std::lock_guard lock(m_mutex);
  return m_loaded;
}

void LVCellCache::Run() {
  std::unique_lock lock(m_mutex);
  while (true) {
    m_wake.wait(lock, [&] { return m_hasEnded || m_owesNotice || m_errand; });
    if (m_hasEnded) return;
    m_isBusy = true;
    bool hasNews = true;
    if (m_owesNotice) {
      ReadNow(lock, NextBatch(), Patience::None);
      Settle();
      m_owesNotice = m_pending > 0;
    } else {
      hasNews = RunErrand(lock);
    }
    if (hasNews) {
      lock.unlock();
      m_notify();
      lock.lock();
    }
    m_isBusy = false;
    m_idle.notify_all();
  }
}

bool LVCellCache::RunErrand(std::unique_lock<std::mutex>& lock) {
  std::function<bool()> errand = std::exchange(m_errand, nullptr);
  lock.unlock();
  const bool isDone = errand();
  lock.lock();
  if (!isDone && !m_errand) m_errand = std::move(errand);
  return isDone;
}

// Lets go of the lock while it reads. Points once handed out never change: a longer cell is a new array.
void LVCellCache::ReadNow(std::unique_lock<std::mutex>& lock, std::vector<Load> loads, Patience patience) {
  if (loads.empty()) return;
  lock.unlock();
  const auto end = std::chrono::steady_clock::now() + c_longestRead;
  for (Load& load : loads) {
    std::vector<CellPoint> points;
    points.reserve(load.want.count);
    if (load.before.points) points.assign(load.before.points->begin(), load.before.points->end());
    load.want.file->Read(*load.want.cell, load.before.read, load.want.count, points);
    load.points = std::make_shared<const std::vector<CellPoint>>(std::move(points));
    if (patience == Patience::None && std::chrono::steady_clock::now() > end) break;
  }
  lock.lock();
  for (Load& load : loads) {
    if (!load.points) break;
    m_lastRead = load.want.cell;
    if (Entry& entry = m_entries[load.want.cell]; entry.read < load.want.count)
      Store(entry, std::move(load.points), load.want.count);
  }
}

LVCellCache::Entry LVCellCache::EntryOf(const OlCell* cell) const {
  const auto entry = m_entries.find(cell);
  return entry == m_entries.end() ? Entry() : entry->second;
}

std::vector<LVCellCache::Load> LVCellCache::Missing() const {
  std::vector<Load> missing;
  for (const auto& [viewer, plan] : m_plans)
    for (const Want& want : plan.wants)
      if (Entry entry = EntryOf(want.cell); entry.read < want.count) missing.push_back({want, std::move(entry), {}});
  return missing;
}

// A disk that turns takes as long to get elsewhere as to read a megabyte. So of the cells that lag most, those come
// first that lie behind the one that was read last.
std::vector<LVCellCache::Load> LVCellCache::NextBatch() const {
  std::vector<Load> batch = Missing();
  std::ranges::sort(batch, {}, [&](const Load& load) {
    const bool isBehind = std::less()(m_lastRead, load.want.cell);
    return std::tuple(-BatchesToGo(load.before.read, load.want.count), !isBehind, load.want.cell);
  });
  std::size_t size = 0;
  for (std::uint64_t points = 0; size < batch.size() && points < c_batchPoints; ++size) {
    Load& load = batch[size];
    load.want.count = std::min(Ample(load.want), NextLength(load.before.read));
    points += load.want.count - load.before.read;
  }
  batch.resize(size);
  return batch;
}

void LVCellCache::Store(Entry& entry, Points points, std::uint32_t read) {
  m_loaded = m_loaded - entry.read + read;
  entry.points = std::move(points);
  entry.read = read;
}

// What a viewer wants stays, even beyond the capacity: it would only be read again, for ever.
void LVCellCache::Shrink() {
  std::unordered_map<const OlCell*, std::uint32_t> wanted;
  for (const auto& [viewer, plan] : m_plans)
    for (const Want& want : plan.wants) wanted[want.cell] = std::max(wanted[want.cell], Ample(want));

  std::vector<std::pair<Entry*, std::uint32_t>> tooLong;
  for (auto& [cell, entry] : m_entries)
    if (const std::uint32_t length = wanted[cell]; entry.read > length) tooLong.emplace_back(&entry, length);
  std::ranges::sort(tooLong, {}, [](const auto& cut) { return cut.first->lastUse; });

  for (const auto& [entry, length] : tooLong) {
    if (m_loaded <= m_capacity) return;
    const std::vector<CellPoint>& points = *entry->points;
    const bool isSound = points.size() == entry->read;  // else nobody knows which records the first points were
    if (length == 0 || !isSound) Store(*entry, nullptr, 0);
    else Store(*entry, std::make_shared<const std::vector<CellPoint>>(points.begin(), points.begin() + length), length);
  }
}

void LVCellCache::Settle() {
  if (m_loaded > m_capacity) Shrink();
  m_pending = static_cast<std::uint32_t>(Missing().size());
}
