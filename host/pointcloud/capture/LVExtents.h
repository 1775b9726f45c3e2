#pragma once

#include "host/pointcloud/capture/LVSieve.h"

#include <atomic>
#include <chrono>
#include <mutex>

// The box of the points that a sieve keeps of some files. Heads answer for files that are kept whole, the index for
// such cells; a cut cell is read if it could widen the box, and until then counts whole. Any thread may read on.
class LVExtents {
 public:
  explicit LVExtents(LVSieve sieve) : m_sieve(std::move(sieve)) {}
  void Add(const OlCellFile& file);  // which outlives it; all of them before anything else

  using Time = std::chrono::steady_clock::time_point;
  bool ReadOn(Time end = Time::max());  // true once nothing is left to read
  bool IsExact() const { return m_isExact; }
  BBox SoFar() const;  // waits for whoever reads on

 private:
  struct Cut {
    const OlCellFile* file;
    const OlCell* cell;
  };

  const LVSieve m_sieve;
  std::vector<Cut> m_cut;
  std::atomic<bool> m_isExact = false;
  mutable std::mutex m_mutex;  // of all below
  std::size_t m_read = 0;      // of the cut cells
  BBox m_known;
};
