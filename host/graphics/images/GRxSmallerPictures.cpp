#include "host/graphics/images/GRxSmallerPictures.h"

#include "host/graphics/values/GRxFloat4.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// The pixels of a row, or of a column, that one of the copy stands for: two, or the outer ones in part where their
// number is odd.
struct Merged {
  std::int32_t first = 0, end = 0;
  float shares[3]{};

  Merged(std::int32_t which, std::int32_t ofCopy, std::int32_t ofPicture) {
    const double size = static_cast<double>(ofPicture) / ofCopy, from = which * size, to = (which + 1) * size;
    first = static_cast<std::int32_t>(from);
    end = std::min(static_cast<std::int32_t>(std::ceil(to)), ofPicture);
    for (std::int32_t i = first; i < end; ++i)
      shares[i - first] = static_cast<float>((std::min(i + 1.0, to) - std::max<double>(i, from)) / size);
  }
};

// The mean of its pixels, whose colours count by their alpha.
GRxPicture Halved(const GRxPicture& picture) {
  const std::int32_t width = std::max(picture.width / 2, 1), height = std::max(picture.height / 2, 1);
  std::vector<std::uint8_t> pixels(std::size_t{4} * width * height);
  std::vector<Merged> columns;
  columns.reserve(width);
  for (std::int32_t x = 0; x < width; ++x) columns.emplace_back(x, width, picture.width);

  std::uint8_t* to = pixels.data();
  for (std::int32_t y = 0; y < height; ++y) {
    const Merged rows(y, height, picture.height);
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
      if (alpha > 0) sum /= alpha;
      sum[3] = alpha;
      const std::uint32_t mean = GRxPackColor(sum);
      std::memcpy(to, &mean, 4);
      to += 4;
    }
  }
  return {std::make_shared<const std::vector<std::uint8_t>>(std::move(pixels)), width, height};
}

}  // namespace

void GRxSmallerPictures::Make(const GRxPicture& picture) const {
  const std::lock_guard lock(m_making);
  if (m_areMade) return;
  std::vector<GRxPicture> pictures{Halved(picture)};
  while (pictures.back().width > 1 || pictures.back().height > 1) pictures.push_back(Halved(pictures.back()));
  m_pictures = std::move(pictures);
  m_areMade.store(true, std::memory_order_release);
}
