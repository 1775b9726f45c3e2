#include "host/graphics/software/GRxRasterTexture.h"

#include "host/graphics/images/GRxSmallerPictures.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

GRxFloat4 Unit(GRxFloat4 vector) { return vector / std::sqrt(std::max(Dot(vector, vector), 1e-30f)); }

GRxFloat4 Texel(const GRxPicture& picture, std::int32_t column, std::int32_t row) {
  std::uint32_t color;
  std::memcpy(&color, picture.At(column, row), 4);
  return GRxUnpackColor(color);
}

// The texels of a row or column that a pixel covers, and how much of each. It covers one at least, so that neighbouring
// texels blend.
struct Covered {
  static constexpr std::int32_t c_most = 64;

  // So many around t, which is 1 at the end of all. Beyond those the frame goes on, or the last one without a frame.
  Covered(float t, float size, std::int32_t all, std::int32_t frame, bool repeats) {
    const auto end = static_cast<float>(all);
    covered = std::clamp(size, 1.0f, repeats ? end : c_most);
    count = static_cast<std::int32_t>(std::ceil(covered)) + 1;  // the last may have no share
    if (repeats) t -= std::floor(t);
    const float half = covered / 2, middle = t * end > -half ? std::min(t * end, end + half) : -half;
    const float start = middle - half, whole = std::floor(start), before = start - whole;
    const auto first = static_cast<std::int32_t>(whole);
    for (std::int32_t i = 0; i < count; ++i) {
      const auto at = static_cast<float>(i);
      shares[i] = std::max(std::min(before + (covered - at), 1.0f) - std::max(before - at, 0.0f), 0.0f);
      texels[i] = first + i;
      if (texels[i] < 0) texels[i] = repeats ? texels[i] + all : -frame;
      if (texels[i] >= all) texels[i] = repeats ? texels[i] - all : all - 1 + frame;
      texels[i] += frame;
    }
  }

  std::int32_t Nearest() const { return texels[shares[1] >= 0.5f]; }  // where it covers one

  float covered;
  std::int32_t count;
  float shares[c_most + 2];
  std::int32_t texels[c_most + 2];
};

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

// Of the picture and its smaller copies the one of which the pixel covers two to four texels, or more in the direction
// in which the face recedes.
const GRxPicture& GRxRasterTexture::SeenWith(float columns, float rows) const {
  constexpr float c_fewest = 2, c_most = Covered::c_most / 2;
  const float size = std::max(std::min(columns, rows) / c_fewest, std::max(columns, rows) / c_most);
  if (size < 2) return picture;
  const std::vector<GRxPicture>& copies = smaller->Of(picture);
  return copies[std::min<std::size_t>(std::ilogb(size), copies.size()) - 1];
}

bool GRxRasterTexture::Apply(GRxFloat4 address, GRxFloat4 toRight, GRxFloat4 toBelow, GRxFloat4& color) const {
  const float u = Dot(matrix[0], address), v = Dot(matrix[1], address);
  const auto outside = [](float t) { return !(t >= 0 && t <= 1); };
  if ((addressU == NothingOutside && outside(u)) || (addressV == NothingOutside && outside(v))) return false;

  const auto spread = [&](const GRxFloat4& row) {
    const float sum = std::abs(Dot(row, toRight)) + std::abs(Dot(row, toBelow));
    return sum > 0 && !UsesNormals(addressU) ? sum : 0;  // also where there is no number
  };
  const float spreadU = spread(matrix[0]), spreadV = spread(matrix[1]);
  constexpr float c_magnified = 1.5f;  // a pixel that covers fewer texels
  const float wholeColumns = spreadU * picture.width, wholeRows = spreadV * picture.height;
  const GRxPicture& seen = SeenWith(wholeColumns, wholeRows);
  const bool isMagnified = wholeColumns < c_magnified && wholeRows < c_magnified;
  const std::int32_t frame = &seen == &picture ? 0 : GRxSmallerPictures::c_frame;
  const std::int32_t width = seen.width - 2 * frame, height = seen.height - 2 * frame;
  const Covered columns(u, wholeColumns < c_magnified ? 1 : spreadU * width, width, frame, addressU == Repeat);
  const Covered rows(v, wholeRows < c_magnified ? 1 : spreadV * height, height, frame, addressV == Repeat);

  GRxFloat4 texel{};
  float alpha = 0;
  for (std::int32_t row = 0; row < rows.count; ++row) {
    for (std::int32_t column = 0; column < columns.count; ++column) {
      const GRxFloat4 one = Texel(seen, columns.texels[column], rows.texels[row]);
      const float weight = one[3] * (columns.shares[column] * rows.shares[row]);
      texel += one * weight;
      alpha += weight;
    }
  }
  const float opacity = alpha / (columns.covered * rows.covered);
  if (!(opacity > tolerance)) return false;
  // Magnified, see-through texels keep their sharp border.
  if (isMagnified && opacity < 1 && !(Texel(seen, columns.Nearest(), rows.Nearest())[3] > tolerance)) return false;

  texel /= alpha;
  const float before = color[3];
  color = replaces ? texel : color * texel;
  color[3] = before * opacity;
  return true;
}
