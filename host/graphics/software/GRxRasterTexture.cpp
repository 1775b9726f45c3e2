#include "host/graphics/software/GRxRasterTexture.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

GRxFloat4 Unit(GRxFloat4 vector) { return vector / std::sqrt(std::max(Dot(vector, vector), 1e-30f)); }

// From 0 to 1 within the texture.
float Wrapped(float t, bool repeats) {
  if (repeats) t -= std::floor(t);
  return t > 0 ? std::min(t, 1.0f) : 0;  // also where there is no number
}

}  // namespace

GRxFloat4 GRxRasterTexture::Address(float u, float v, GRxFloat4 normal, GRxFloat4 ray) const {
  if (!UsesNormals(addressU)) return GRxFloat4{u, v, 0, 1};
  normal = Unit(normal);
  if (addressU == Normal)
    return GRxFloat4{Dot(toModel[0], normal), Dot(toModel[1], normal), Dot(toModel[2], normal), 1};
  // A polished sphere that mirrors the same direction: the point where it does is the address.
  ray = Unit(ray);
  const GRxFloat4 point = Unit(ray - normal * (2 * Dot(ray, normal)) + GRxFloat4{0, 0, 1, 0});
  return GRxFloat4{point[0] / 2 + 0.5f, point[1] / 2 + 0.5f, 0, 1};
}

GRxFloat4 GRxRasterTexture::Texel(std::int32_t x, std::int32_t y) const {
  std::uint32_t color;
  std::memcpy(&color, pixels->data() + (static_cast<std::size_t>(y) * width + x) * 4, 4);
  return GRxUnpackColor(color);
}

GRxFloat4 GRxRasterTexture::Blended(float u, float v) const {
  struct Neighbours {
    std::int32_t first, second;
    float share;  // of the second
    Neighbours(float t, std::int32_t count, bool repeats) {
      t = t * static_cast<float>(count) - 0.5f;
      const float whole = std::floor(t);
      share = t - whole;
      first = static_cast<std::int32_t>(whole);
      second = first + 1;
      if (first < 0) first = repeats ? count - 1 : 0;
      if (second >= count) second = repeats ? 0 : count - 1;
    }
  };
  const bool repeatsU = addressU == Repeat, repeatsV = addressV == Repeat;
  const Neighbours column(Wrapped(u, repeatsU), width, repeatsU), row(Wrapped(v, repeatsV), height, repeatsV);
  GRxFloat4 sum{};
  const auto add = [&](std::int32_t x, std::int32_t y, float share) {
    GRxFloat4 texel = Texel(x, y);
    const float alpha = texel[3];
    texel[3] = 1;
    sum += texel * (alpha * share);
  };
  add(column.first, row.first, (1 - column.share) * (1 - row.share));
  add(column.second, row.first, column.share * (1 - row.share));
  add(column.first, row.second, (1 - column.share) * row.share);
  add(column.second, row.second, column.share * row.share);
  return sum;
}

bool GRxRasterTexture::Apply(GRxFloat4 address, GRxFloat4 toRight, GRxFloat4 toBelow, GRxFloat4& color) const {
  const float u = Dot(matrix[0], address), v = Dot(matrix[1], address);
  const auto outside = [](float t) { return !(t >= 0 && t <= 1); };
  if ((addressU == NothingOutside && outside(u)) || (addressV == NothingOutside && outside(v))) return false;

  constexpr float c_mostSamples = 8;  // in one direction
  const auto spread = [&](const GRxFloat4& row) { return std::abs(Dot(row, toRight)) + std::abs(Dot(row, toBelow)); };
  const float spreadU = UsesNormals(addressU) ? 0 : spread(matrix[0]),
              spreadV = UsesNormals(addressU) ? 0 : spread(matrix[1]);
  const auto samples = [](float texels) {
    return static_cast<int>(std::fmin(std::fmax(texels + 0.5f, 1.0f), c_mostSamples));
  };
  const int columns = samples(spreadU * width), rows = samples(spreadV * height);

  GRxFloat4 texel{};
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const auto offset = [](int i, int count) {
        return (static_cast<float>(i) + 0.5f) / static_cast<float>(count) - 0.5f;
      };
      texel += Blended(u + spreadU * offset(column, columns), v + spreadV * offset(row, rows));
    }
  }
  texel /= static_cast<float>(rows * columns);
  if (!(texel[3] > tolerance)) return false;
  if (rows * columns == 1) {  // magnified, see-through texels keep their sharp border
    const auto nearest = [](float t, std::int32_t count) {
      return std::min(static_cast<std::int32_t>(t * count), count - 1);
    };
    if (!(Texel(nearest(Wrapped(u, addressU == Repeat), width), nearest(Wrapped(v, addressV == Repeat), height))[3] >
          tolerance)) {
      return false;
    }
  }

  const float alpha = texel[3];
  texel /= alpha;
  const float opacity = color[3] * alpha;
  color = replaces ? texel : color * texel;
  color[3] = opacity;
  return true;
}
