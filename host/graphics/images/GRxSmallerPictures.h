#pragma once

#include "host/graphics/images/GRxPicture.h"

#include <atomic>
#include <mutex>
#include <vector>

// Copies of a picture for where it is seen small: each has half the columns and half the rows of the one before, and
// the last is a single pixel. They are made when somebody first asks, on any thread.
class GRxSmallerPictures {
 public:
  // Pixels around each copy, which its size includes: the picture's own border, for whoever goes on beyond it. The
  // outer pixels of a copy show more than that.
  static constexpr std::int32_t c_frame = 1;

  // At least one. The picture is the same each time.
  const std::vector<GRxPicture>& Of(const GRxPicture& picture) const {
    if (!m_areMade.load(std::memory_order_acquire)) Make(picture);
    return m_pictures;
  }

 private:
  void Make(const GRxPicture& picture) const;

  mutable std::mutex m_making;
  mutable std::atomic<bool> m_areMade = false;
  mutable std::vector<GRxPicture> m_pictures;
};
