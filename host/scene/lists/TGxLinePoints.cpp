/*
 * Lets lines share point blocks by reference count and gives a line a block of its own before
 * anything is written to it.
 */
#include "host/scene/lists/TGxLinePoints.h"

#include "host/scene/lists/TGxStoredArray.h"

#include <algorithm>

// Holds the owner's count but points at the slice; the capacity stays 0, so Resize copies before
// the points cast from const are written.
TGxLinePoints::TGxLinePoints(const std::shared_ptr<const void>& owner, std::span<const GRxPoint3f> slice)
    : m_first(owner, const_cast<GRxPoint3f*>(slice.data())), m_count(static_cast<std::uint32_t>(slice.size())) {}

std::span<GRxPoint3f> TGxLinePoints::Resize(std::size_t count) {
  if (count > 0 && (count > m_capacity || m_first.use_count() > 1)) {
    // Growth takes at least double the old count: 10 points resized to 11 get room for 20.
    const std::size_t capacity = count > m_count ? std::max<std::size_t>(count, 2 * std::size_t{m_count}) : count;
    auto block = std::make_shared<GRxPoint3f[]>(capacity);
    std::copy_n(m_first.get(), std::min<std::size_t>(m_count, count), block.get());
    m_first = std::move(block);
    m_capacity = static_cast<std::uint32_t>(capacity);
  }
  m_count = static_cast<std::uint32_t>(count);
  return {m_first.get(), count};
}

void RSeCodec<TGxLinePoints>::Save(const TGxLinePoints& points, RSeStream& stream) {
  TGxStoredArray::Save(points.Get(), stream);
}

void RSeCodec<TGxLinePoints>::Load(TGxLinePoints& points, RSeStream& stream) {
  const std::uint32_t count = stream.ReadCount(sizeof(GRxPoint3f));
  stream.Read(points.Resize(count).data(), count);
}
