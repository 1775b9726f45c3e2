/*
 * Makes a chain of ever smaller copies, down to a single pixel inside its frame. Each copy is
 * averaged from the one before, with one set of shares for the columns and one for the row at
 * hand. The whole chain is built under a lock and then published through the atomic flag that Of
 * reads without locking; afterwards it stays as it is.
 */
#include "host/graphics/images/GRxSmallerPictures.h"

#include "host/graphics/values/GRxFloat4.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr std::int32_t c_frame = GRxSmallerPictures::c_frame;

// The pixels of a row, or of a column, that one of the copy stands for: two, or the outer ones in part where their
// number is odd. One of the frame stands for the outermost of all.
struct Merged {
  std::int32_t first = 0, end = 0;
  float shares[3]{};

  Merged(std::int32_t which, std::int32_t ofCopy, std::int32_t ofPicture, std::int32_t frame) {
    if (which < 0 || which == ofCopy) {
      first = which < 0 ? 0 : ofPicture + 2 * frame - 1;
      end = first + 1;
      shares[0] = 1;
      return;
    }
    // Five pixels into two make a size of 2.5: the first takes pixels 0 to 2 by 0.4, 0.4 and 0.2,
    // the second pixels 2 to 4 by 0.2, 0.4 and 0.4. Half is rounded down, so the size is 3 at most
    // and three shares are enough.
    const double size = static_cast<double>(ofPicture) / ofCopy, from = which * size, to = (which + 1) * size;
    first = static_cast<std::int32_t>(from);
    // The product may round to just above the last pixel, and the ceiling would then reach one too
    // far.
    end = std::min(static_cast<std::int32_t>(std::ceil(to)), ofPicture);
    for (std::int32_t i = first; i < end; ++i)
      shares[i - first] = static_cast<float>((std::min(i + 1.0, to) - std::max<double>(i, from)) / size);
    first += frame;
    end += frame;
  }
};

// The mean of its pixels, whose colours count by their alpha.
GRxPicture Halved(const GRxPicture& picture, std::int32_t frame) {
  const std::int32_t fromWidth = picture.width - 2 * frame, fromHeight = picture.height - 2 * frame;
  const std::int32_t width = std::max(fromWidth / 2, 1), height = std::max(fromHeight / 2, 1);
  const std::int32_t widthOfAll = width + 2 * c_frame, heightOfAll = height + 2 * c_frame;
  std::vector<std::uint8_t> pixels(std::size_t{4} * widthOfAll * heightOfAll);
  std::vector<Merged> columns;
  columns.reserve(widthOfAll);
  for (std::int32_t x = -c_frame; x < width + c_frame; ++x) columns.emplace_back(x, width, fromWidth, frame);

  std::uint8_t* to = pixels.data();
  for (std::int32_t y = -c_frame; y < height + c_frame; ++y) {
    const Merged rows(y, height, fromHeight, frame);
    for (const Merged& column : columns) {
      GRxFloat4 sum{};
      float alpha = 0;
      for (std::int32_t row = rows.first; row < rows.end; ++row) {
        const std::uint8_t* from = picture.At(column.first, row);
        for (std::int32_t i = 0; i < column.end - column.first; ++i, from += 4) {
          std::uint32_t color;
          std::memcpy(&color, from, 4);
          const GRxFloat4 pixel = GRxUnpackColor(color);
          const float weight = pixel[3] * (column.shares[i] * rows.shares[row - rows.first]);
          sum += pixel * weight;
          alpha += weight;
        }
      }
      // The shares of a pixel add up to 1, so alpha is already the mean, while the colours must be
      // divided by it. Where all is transparent the sum stays zero.
      if (alpha > 0) sum /= alpha;
      sum[3] = alpha;
      const std::uint32_t mean = GRxPackColor(sum);
      std::memcpy(to, &mean, 4);
      to += 4;
    }
  }
  return {std::make_shared<const std::vector<std::uint8_t>>(std::move(pixels)), widthOfAll, heightOfAll};
}

}  // namespace

void GRxSmallerPictures::Make(const GRxPicture& picture) const {
  const std::lock_guard lock(m_making);
  // Several threads may have found the flag unset and queued at the lock; only the first of them
  // makes the copies.
  if (m_areMade) return;
  std::vector<GRxPicture> pictures{Halved(picture, 0)};
  constexpr std::int32_t c_least = 1 + 2 * c_frame;
  // A side that is down to one pixel stays there while the other goes on: 8 by 2 gives 4 by 1, 2
  // by 1 and 1 by 1, without the frames.
  while (pictures.back().width > c_least || pictures.back().height > c_least)
    pictures.push_back(Halved(pictures.back(), c_frame));
  m_pictures = std::move(pictures);
  // Set last, so whoever sees it set also sees the vector. If making a copy throws, it stays unset
  // and the next call starts afresh.
  m_areMade.store(true, std::memory_order_release);
}
