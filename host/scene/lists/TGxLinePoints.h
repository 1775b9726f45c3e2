#pragma once

#include "host/graphics/values/GRxPoint3f.h"
#include "host/runtime/RSeCodec.h"

#include <memory>
#include <span>

// The points of one line: in a block of their own, or a slice of those of the set that the line was merged into. Copies
// and render lists share them; whoever changes points that are shared gets new ones first.
class TGxLinePoints {
 public:
  TGxLinePoints() = default;
  TGxLinePoints(const std::shared_ptr<const void>& owner, std::span<const GRxPoint3f> slice);

  std::span<const GRxPoint3f> Get() const { return {m_first.get(), m_count}; }
  std::shared_ptr<const void> Owner() const { return m_first; }

  // Keeps as many of the points as fit, and answers all for writing.
  std::span<GRxPoint3f> Resize(std::size_t count);

 private:
  std::shared_ptr<GRxPoint3f[]> m_first;
  std::uint32_t m_count = 0;
  std::uint32_t m_capacity = 0;  // 0 for a slice, which is never written
};

template <>
struct RSeCodec<TGxLinePoints> : RSeCodecSteps {
  static void Save(const TGxLinePoints& points, RSeStream& stream);
  static void Load(TGxLinePoints& points, RSeStream& stream);
};
