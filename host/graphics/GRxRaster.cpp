#include "host/graphics/GRxRaster.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

using Int4 = std::int32_t __attribute__((vector_size(16)));

GRxFloat4 Splat(float value) { return GRxFloat4{value, value, value, value}; }

float Dot(GRxFloat4 a, GRxFloat4 b) {
  const GRxFloat4 product = a * b;
  return product[0] + product[1] + product[2] + product[3];
}

GRxFloat4 Direction(GRxFloat4 normal) { return GRxFloat4{normal[0], normal[1], normal[2], 0}; }

// Screen points lie on a grid of 1/256 pixel: then the products below are exact, and a line along a row of pixels does
// not waver between two rows.
double OnGrid(double value) {
  constexpr double c_magic = 0x1.8p44;
  return (value + c_magic) - c_magic;
}

GRxRasterVertex OnGrid(GRxRasterVertex vertex) {
  vertex.x = OnGrid(vertex.x);
  vertex.y = OnGrid(vertex.y);
  return vertex;
}

// The first pixel whose centre does not lie before the position.
std::int32_t FirstPixel(double position, std::int32_t low, std::int32_t high) {
  const double pixel = std::clamp(position - 0.5, double(low), double(high));
  const auto whole = static_cast<std::int32_t>(pixel);
  return whole + (pixel > whole);
}

// One side of a triangle: positive inside. The triangle on the other side gets the same numbers with the other sign, so
// just one of the two owns the points where it is 0.
class Side {
 public:
  Side(const GRxRasterVertex& from, const GRxRasterVertex& to)
      : m_a(from.y - to.y),
        m_b(to.x - from.x),
        m_c(from.x * to.y - to.x * from.y),
        m_owned(m_a > 0 || (m_a == 0 && m_b > 0)) {}

  // Narrows the pixels [left, right) of the row with this centre to those inside.
  void Narrow(double y, std::int32_t& left, std::int32_t& right) const {
    const double row = m_b * y + m_c;
    const auto inside = [&](std::int32_t x) {
      const double value = m_a * (x + 0.5) + row;
      return value > 0 || (value == 0 && m_owned);
    };
    const bool wide = right - left > 8;  // then jump near the crossing before stepping
    const auto crossing = [&] {
      return static_cast<std::int32_t>(std::clamp(-row / m_a, double(left), double(right)));
    };
    if (m_a > 0) {
      std::int32_t x = wide ? crossing() : left;
      while (x > left && inside(x - 1)) --x;
      while (x < right && !inside(x)) ++x;
      left = x;
    } else if (m_a < 0) {
      std::int32_t x = wide ? crossing() : right;
      while (x < right && inside(x)) ++x;
      while (x > left && !inside(x - 1)) --x;
      right = x;
    } else if (!inside(left)) {
      right = left;
    }
  }

 private:
  double m_a, m_b, m_c;
  bool m_owned;
};

}  // namespace

std::vector<std::uint8_t> GRxFrame::ToImage() const {
  const std::size_t row = std::size_t{4} * width;
  std::vector<std::uint8_t> image(row * height);
  for (std::int32_t y = 0; y < height; ++y) {
    std::memcpy(image.data() + row * (height - 1 - y), colors.data() + At(0, y), row);
  }
  return image;
}

std::uint32_t GRxFrame::Pack(GRxFloat4 color) {
  color = color * 255.0f + 0.5f;
  color = color > 0.0f ? color : Splat(0);
  color = color < 255.0f ? color : Splat(255);
  const Int4 bytes = __builtin_convertvector(color, Int4);
  return static_cast<std::uint32_t>(bytes[0] | bytes[1] << 8 | bytes[2] << 16 | bytes[3] << 24);
}

GRxFloat4 GRxFrame::Unpack(std::uint32_t color) {
  const Int4 bytes{static_cast<std::int32_t>(color & 255), static_cast<std::int32_t>(color >> 8 & 255),
                   static_cast<std::int32_t>(color >> 16 & 255), static_cast<std::int32_t>(color >> 24)};
  return __builtin_convertvector(bytes, GRxFloat4) * (1 / 255.0f);
}

// What changes evenly over a triangle: the value at its first corner, and the change a pixel to the right and down.
struct GRxRaster::Gradients {
  template <class T>
  struct Ramp {
    T start, right, down;
    T At(double x, double y) const { return start + right * static_cast<float>(x) + down * static_cast<float>(y); }
  };

  double x, y;  // the first corner
  double z, zRight, zDown;
  double bias;
  Ramp<GRxFloat4> normal, color, uv;
  bool isPlain = false;  // one colour all over:
  GRxFloat4 plain{};
};

GRxRaster::GRxRaster(GRxFrame& frame, const GRxRasterPaint& paint)
    : m_frame(frame),
      m_paint(paint),
      m_left(std::max(paint.left, 0)),
      m_top(std::max(paint.top, 0)),
      m_right(std::max(std::min(paint.right, frame.width), m_left)),
      m_bottom(std::max(std::min(paint.bottom, frame.height), m_top)) {}

void GRxRaster::Triangle(const GRxRasterVertex& first, const GRxRasterVertex& second, const GRxRasterVertex& third) {
  const GRxRasterVertex a = OnGrid(first);
  GRxRasterVertex b = OnGrid(second), c = OnGrid(third);
  double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);  // twice; positive when clockwise on the screen
  if (area == 0 || m_paint.culling == (area > 0 ? 1 : 2)) return;
  if (area < 0) {
    std::swap(b, c);
    area = -area;
  }

  const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
  const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
  const std::int32_t left = FirstPixel(minX, m_left, m_right), right = FirstPixel(maxX + 1.0 / 256, m_left, m_right);
  const std::int32_t top = FirstPixel(minY, m_top, m_bottom), bottom = FirstPixel(maxY + 1.0 / 256, m_top, m_bottom);
  if (left >= right || top >= bottom) return;

  // Weights that turn the differences between corners into changes a pixel.
  const double bRight = (c.y - a.y) / area, cRight = (a.y - b.y) / area;
  const double bDown = (a.x - c.x) / area, cDown = (b.x - a.x) / area;
  const auto ramp = [&](GRxFloat4 atA, GRxFloat4 atB, GRxFloat4 atC) {
    const GRxFloat4 ab = atB - atA, ac = atC - atA;
    return Gradients::Ramp<GRxFloat4>{atA, ab * static_cast<float>(bRight) + ac * static_cast<float>(cRight),
                                      ab * static_cast<float>(bDown) + ac * static_cast<float>(cDown)};
  };

  Gradients triangle;
  triangle.x = a.x;
  triangle.y = a.y;
  triangle.z = a.z;
  triangle.zRight = (b.z - a.z) * bRight + (c.z - a.z) * cRight;
  triangle.zDown = (b.z - a.z) * bDown + (c.z - a.z) * cDown;
  triangle.bias =
      std::min(std::max(std::abs(triangle.zRight), std::abs(triangle.zDown)), m_paint.maxSlopeBias) - m_paint.forward;

  // Values shrink with the distance, so that they change evenly on the screen; Span() brings them back.
  const float wa = a.normal[3], wb = b.normal[3], wc = c.normal[3];
  const auto weighted = [](GRxFloat4 normal) { return GRxFloat4{normal[0], normal[1], normal[2], 1} * normal[3]; };
  triangle.normal = ramp(weighted(a.normal), weighted(b.normal), weighted(c.normal));
  if (m_paint.vertexColors) triangle.color = ramp(a.color * wa, b.color * wb, c.color * wc);
  if (m_paint.texture) {
    triangle.uv = ramp(GRxFloat4{a.u, a.v} * wa, GRxFloat4{b.u, b.v} * wb, GRxFloat4{c.u, c.v} * wc);
  }
  const auto same = [](GRxFloat4 p, GRxFloat4 q) { return p[0] == q[0] && p[1] == q[1] && p[2] == q[2]; };
  triangle.isPlain = !m_paint.vertexColors && !m_paint.texture &&
                     (!m_paint.lit || (same(a.normal, b.normal) && same(a.normal, c.normal)));
  if (triangle.isPlain) triangle.plain = Shade(a.normal, a.color);

  const Side sides[] = {{a, b}, {b, c}, {c, a}};
  for (std::int32_t y = top; y < bottom; ++y) {
    std::int32_t from = left, to = right;
    for (const Side& side : sides) {
      side.Narrow(y + 0.5, from, to);
      if (from >= to) break;
    }
    if (from < to) Span(triangle, y, from, to);
  }
}

void GRxRaster::Span(const Gradients& triangle, std::int32_t y, std::int32_t left, std::int32_t right) {
  const double dy = y + 0.5 - triangle.y;
  const double rowZ = triangle.z + triangle.zDown * dy;
  std::size_t pixel = m_frame.At(left, y);
  for (std::int32_t x = left; x < right; ++x, ++pixel) {
    const double dx = x + 0.5 - triangle.x;
    const double z = rowZ + triangle.zRight * dx;
    if (!m_paint.cuts.empty() && IsCut(x + 0.5, y + 0.5, z)) continue;
    const float depth = Depth(z, triangle.bias);
    if (!Passes(pixel, depth)) continue;
    GRxFloat4 color = triangle.plain;
    if (!triangle.isPlain) {
      const GRxFloat4 normal = triangle.normal.At(dx, dy);
      const GRxFloat4 distance = Splat(1 / normal[3]);
      color = Shade(normal, m_paint.vertexColors ? triangle.color.At(dx, dy) * distance : GRxFloat4{});
      if (m_paint.texture) {
        const GRxFloat4 uv = triangle.uv.At(dx, dy) * distance;
        if (!ApplyTexture(normal, uv, x + 0.5f, y + 0.5f, color)) continue;
      }
    }
    Put(pixel, depth, color);
  }
}

void GRxRaster::Line(const GRxRasterVertex& first, const GRxRasterVertex& second) {
  const GRxRasterVertex a = OnGrid(first), b = OnGrid(second);
  const double width = b.x - a.x, height = b.y - a.y;
  const bool steep = std::abs(height) > std::abs(width);
  const double length = steep ? height : width;
  if (length == 0) return;

  // Pixels whose centre along the longer direction lies in [start, end), or (end, start] when going back.
  const double start = steep ? a.y : a.x, end = steep ? b.y : b.x;
  const std::int32_t low = steep ? m_top : m_left, high = steep ? m_bottom : m_right;
  const std::int32_t from = FirstPixel(std::min(start, end), low, high),
                     to = FirstPixel(std::max(start, end), low, high);
  for (std::int32_t step = from; step < to; ++step) {
    const double t = (step + 0.5 - start) / length;
    const double x = steep ? a.x + width * t : step + 0.5, y = steep ? step + 0.5 : a.y + height * t;
    if (x < m_left || x >= m_right || y < m_top || y >= m_bottom) continue;
    const auto weight = static_cast<float>(t);
    Point(static_cast<std::int32_t>(x), static_cast<std::int32_t>(y), a.z + (b.z - a.z) * t,
          a.color + (b.color - a.color) * weight);
  }
}

void GRxRaster::Square(const GRxRasterVertex& center, std::int32_t size) {
  const double half = size * 0.5;
  const std::int32_t left = FirstPixel(center.x - half, m_left, m_right),
                     top = FirstPixel(center.y - half, m_top, m_bottom);
  const std::int32_t right = FirstPixel(center.x + half, m_left, m_right);
  const std::int32_t bottom = FirstPixel(center.y + half, m_top, m_bottom);
  for (std::int32_t y = top; y < bottom; ++y) {
    for (std::int32_t x = left; x < right; ++x) Point(x, y, center.z, center.color);
  }
}

void GRxRaster::Point(std::int32_t x, std::int32_t y, double z, GRxFloat4 color) {
  if (!m_paint.cuts.empty() && IsCut(x + 0.5, y + 0.5, z)) return;
  const std::size_t pixel = m_frame.At(x, y);
  const float depth = Depth(z, -m_paint.forward);
  if (Passes(pixel, depth)) Put(pixel, depth, m_paint.vertexColors ? color : m_paint.diffuse);
}

bool GRxRaster::IsCut(double x, double y, double z) const {
  return std::ranges::any_of(m_paint.cuts, [&](const GRxRasterPaint::Cut& cut) {
    const auto negative = [&](const std::array<double, 4>& plane) {
      return plane[0] * x + plane[1] * y + plane[2] * z + plane[3] < 0;
    };
    return cut.all ? std::ranges::all_of(cut.planes, negative) : std::ranges::any_of(cut.planes, negative);
  });
}

float GRxRaster::Depth(double z, double bias) const {
  const double moved = std::clamp(std::clamp(z, 0.0, 1.0) + bias, 0.0, 1.0);
  return m_paint.nearest + static_cast<float>(moved) * (m_paint.farthest - m_paint.nearest);
}

bool GRxRaster::Passes(std::size_t pixel, float depth) const {
  return !m_paint.depthTest || (depth <= m_frame.depths[pixel]) != m_paint.hidden;
}

void GRxRaster::Put(std::size_t pixel, float depth, GRxFloat4 color) {
  if (m_paint.depthTest && m_paint.depthWrite) m_frame.depths[pixel] = depth;
  if (!m_paint.colorWrite) return;
  if (m_paint.blends) {
    const float opacity = color[3];
    color[3] = 1;
    color = color * opacity + GRxFrame::Unpack(m_frame.colors[pixel]) * (1 - opacity);
  } else {
    color[3] = 1;
  }
  m_frame.colors[pixel] = GRxFrame::Pack(color);
}

GRxFloat4 GRxRaster::Shade(GRxFloat4 normal, GRxFloat4 vertexColor) const {
  const GRxFloat4 diffuse = m_paint.vertexColors ? vertexColor : m_paint.diffuse;
  if (!m_paint.lit) return diffuse;
  normal = Direction(normal);
  const float length = std::sqrt(Dot(normal, normal));
  const float scale = length > 0 ? 1 / length : 0;
  GRxFloat4 light{};
  for (const GRxRasterPaint::Light& lamp : m_paint.lights) {
    light += lamp.color * (std::abs(Dot(normal, lamp.direction)) * scale);
  }
  GRxFloat4 color = m_paint.vertexColors ? diffuse * (m_paint.ambientLight + light) : m_paint.glow + diffuse * light;
  color[3] = diffuse[3];
  return color;
}

bool GRxRaster::ApplyTexture(GRxFloat4 normal, GRxFloat4 uv, float x, float y, GRxFloat4& color) const {
  const GRxRasterTexture& texture = *m_paint.texture;
  GRxFloat4 address{uv[0], uv[1], 0, 1};
  if (texture.addressU == GRxRasterTexture::Reflection || texture.addressU == GRxRasterTexture::Normal) {
    normal = Direction(normal);
    normal /= std::sqrt(std::max(Dot(normal, normal), 1e-30f));
    if (texture.addressU == GRxRasterTexture::Normal) {
      address = GRxFloat4{Dot(texture.toModel[0], normal), Dot(texture.toModel[1], normal),
                          Dot(texture.toModel[2], normal), 1};
    } else {
      GRxFloat4 ray = m_paint.ray[0] + m_paint.ray[1] * x + m_paint.ray[2] * y;
      ray /= std::sqrt(Dot(ray, ray));
      GRxFloat4 back = ray - normal * (2 * Dot(ray, normal));
      back[2] += 1;
      const float scale = 0.5f / std::sqrt(std::max(Dot(back, back), 1e-30f));
      address = GRxFloat4{back[0] * scale + 0.5f, back[1] * scale + 0.5f, 0, 1};
    }
  }
  GRxFloat4 texel;
  if (!texture.Sample(Dot(texture.matrix[0], address), Dot(texture.matrix[1], address), texel)) return false;
  const float opacity = color[3] * texel[3];
  color = texture.replaces ? texel : color * texel;
  color[3] = opacity;
  return true;
}

bool GRxRasterTexture::Sample(float u, float v, GRxFloat4& texel) const {
  const auto outside = [](float t) { return !(t >= 0 && t <= 1); };
  if ((addressU == NothingOutside && outside(u)) || (addressV == NothingOutside && outside(v))) return false;

  // The four texels around the point, each by its share.
  struct Neighbours {
    std::int32_t first, second;
    float share;  // of the second
    Neighbours(float t, std::int32_t count, bool repeats) {
      t = (repeats ? t - std::floor(t) : std::clamp(t, 0.0f, 1.0f)) * static_cast<float>(count) - 0.5f;
      const float whole = std::floor(t);
      share = t - whole;
      first = static_cast<std::int32_t>(whole);
      second = first + 1;
      if (first < 0) first = repeats ? count - 1 : 0;
      if (second >= count) second = repeats ? 0 : count - 1;
    }
  };
  const Neighbours column(u, width, addressU == Repeat), row(v, height, addressV == Repeat);
  const auto at = [&](std::int32_t x, std::int32_t y) {
    std::uint32_t color;
    std::memcpy(&color, pixels->data() + (static_cast<std::size_t>(y) * width + x) * 4, 4);
    return GRxFrame::Unpack(color);
  };
  const GRxFloat4 lower =
      at(column.first, row.first) * (1 - column.share) + at(column.second, row.first) * column.share;
  const GRxFloat4 upper =
      at(column.first, row.second) * (1 - column.share) + at(column.second, row.second) * column.share;
  texel = lower * (1 - row.share) + upper * row.share;
  return texel[3] > tolerance;
}
