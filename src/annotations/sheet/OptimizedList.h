#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <optional>
#include <span>

class GRxDevice;
class TGxDisplayList;

// How one family of nodes optimises. It reads each of the user's two settings when it first needs it, and never again.
class KWTG_API OptimizingRules {
 public:
  explicit constexpr OptimizingRules(std::span<const std::int32_t> passes) : m_passes(passes) {}  // the last one is 0

  bool AreEnabled();
  bool Allow(GRxDevice* device);  // to get the copy; null counts as the default output
  const std::int32_t* Passes() const { return m_passes.data(); }

 private:
  std::span<const std::int32_t> m_passes;
  std::optional<bool> m_areEnabled, m_allowAllDevices;
};

// The optimiser's copy of a node's display list, a member of that node. Never stored or copied.
class KWTG_API OptimizedList {
 public:
  OptimizedList() = default;
  OptimizedList(const OptimizedList&) {}
  OptimizedList& operator=(const OptimizedList&);

  RSeRef<TGxDisplayList> Get() const { return m_copy; }  // empty while there is none
  bool Serves(GRxDevice* device, OptimizingRules& rules) const;
  void MakeIfMissing(RSeRef<TGxDisplayList> source, OptimizingRules& rules);  // after a draw
  void Discard() { m_copy.Reset(); }

 private:
  RSeOwningRef<TGxDisplayList> m_copy;
};
