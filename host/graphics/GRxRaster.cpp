/*
 * Draws triangles, lines and squares into a frame of colours and depths, with the light, texture,
 * cuts and blending that the paint asks for. Triangle() finds the pixels of each row with three
 * Side objects and passes each run to Span(), which takes four at a time. There a mask, -1 in a
 * lane to draw and 0 in one to skip, is narrowed by the end of the run, cuts, depth and texture
 * before Put() writes. Lines and squares go pixel by pixel through Point(), which uses the same
 * cuts, depth test and Put().
 */
#include "host/graphics/GRxRaster.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

template <class V>
V Load(const void* from) {
  V value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

bool IsNone(GRxInt4 mask) {
  using Long2 = std::int64_t __attribute__((vector_size(16)));
  const auto halves = reinterpret_cast<Long2>(mask);
  return (halves[0] | halves[1]) == 0;
}

// 1 / square root, to five digits: a guess from the exponent, refined twice.
GRxFloat4 InverseRoot(GRxFloat4 value) {
  // Zero gives a large but finite number, about 3e19, so a normal of length zero gets no light
  // instead of a colour that is no number.
  auto root = reinterpret_cast<GRxFloat4>(0x5f375a86 - (reinterpret_cast<GRxInt4>(value) >> 1));
  root *= 1.5f - 0.5f * value * root * root;
  root *= 1.5f - 0.5f * value * root * root;
  return root;
}

// Corners lie on a grid of 1/256 pixel: then the products below are exact, and a line along a row of pixels does not
// waver between two rows.
struct Corner {
  double x, y;
  const GRxRasterVertex* vertex;

  explicit Corner(const GRxRasterVertex& vertex) : x(OnGrid(vertex.x)), y(OnGrid(vertex.y)), vertex(&vertex) {}

  static double OnGrid(double value) {
    constexpr double c_magic = 0x1.8p44;  // so large that just the grid's digits remain
    // Around the constant, neighbouring doubles are 1/256 apart, so the sum rounds to the grid:
    // 10.3 becomes 2637 / 256 = 10.30078125. This holds up to about 2^43 either way and needs
    // arithmetic that the compiler may not reorder.
    return (value + c_magic) - c_magic;
  }
};

// A number that is none counts as the low end.
double Within(double value, std::int32_t low, std::int32_t high) {
  if (!(value > low)) return low;
  return value < high ? value : high;
}

// The first pixel whose centre does not lie before the position.
std::int32_t FirstPixel(double position, std::int32_t low, std::int32_t high) {
  // Position 2.5 gives pixel 2, whose centre it is; 2.6 gives 3. The cast cuts towards zero, which
  // is rounding down only because `low` is not negative.
  const double pixel = Within(position - 0.5, low, high);
  const auto whole = static_cast<std::int32_t>(pixel);
  return whole + (pixel > whole);
}

// One side of a triangle: positive inside. The triangle on the other side gets the same numbers with the other sign, so
// just one of the two owns the points where it is 0.
class Side {
 public:
  // The corners must run clockwise on the screen. As y grows downwards, left sides and level top
  // sides are the owned ones: where two triangles share an upright side at x = 2.5, the centre of
  // pixel 2 goes to the right one alone.
  Side(const Corner& from, const Corner& to)
      : m_a(from.y - to.y),
        m_b(to.x - from.x),
        m_c(from.x * to.y - to.x * from.y),
        m_owned(m_a > 0 || (m_a == 0 && m_b > 0)) {}

  // Narrows the pixels [left, right) of the row with this centre to those inside.
  void Narrow(double y, std::int32_t& left, std::int32_t& right) const {
    // Along a row the value changes by m_a per pixel, so the inside is one run. A positive m_a can
    // only move its left end, a negative one only its right end.
    const double row = m_b * y + m_c;
    const auto inside = [&](std::int32_t x) {
      const double value = m_a * (x + 0.5) + row;
      return value > 0 || (value == 0 && m_owned);
    };
    const bool wide = right - left > 8;  // then jump near the crossing before stepping
    // The quotient is rounded, so it is just a guess; the loops step either way from it until
    // inside() has decided. With m_a = 2 and row = -5 it is 2.5, cut to pixel 2, whose value 2 *
    // 2.5 - 5 = 0 is owned.
    const auto crossing = [&] { return static_cast<std::int32_t>(Within(-row / m_a, left, right)); };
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
    // The frame has its top row first, the image its bottom row: of three rows, row 0 lands in row
    // 2.
    std::memcpy(image.data() + row * (height - 1 - y), colors.data() + At(0, y), row);
  }
  return image;
}

// The colours of four pixels.
struct GRxRaster::Colors {
  GRxFloat4 red, green, blue, opacity;

  Colors() = default;
  explicit Colors(GRxFloat4 all)
      : red(Splat(all[0])), green(Splat(all[1])), blue(Splat(all[2])), opacity(Splat(all[3])) {}
};

// Four values that change evenly over a triangle: at its first corner, and the change a pixel to the right and down.
struct GRxRaster::Ramp {
  GRxFloat4 start, right, down;

  GRxFloat4 At(double x, double y) const {
    return start + right * static_cast<float>(x) + down * static_cast<float>(y);
  }
};

struct GRxRaster::Gradients {
  double x, y;  // the first corner
  double z, zRight, zDown;
  double bias;
  bool isPlain;  // one colour all over:
  Colors plain;
  Ramp normal, color, uv;  // unless plain
};

// Right and bottom are raised to at least left and top, so an area off the frame becomes empty and
// Within() gets no reversed range.
GRxRaster::GRxRaster(GRxFrame& frame, const GRxRasterPaint& paint)
    : m_frame(frame),
      m_paint(paint),
      m_left(std::max(paint.left, 0)),
      m_top(std::max(paint.top, 0)),
      m_right(std::max(std::min(paint.right, frame.width), m_left)),
      m_bottom(std::max(std::min(paint.bottom, frame.height), m_top)) {}

void GRxRaster::Triangle(const GRxRasterVertex& first, const GRxRasterVertex& second, const GRxRasterVertex& third) {
  const Corner a(first);
  Corner b(second), c(third);
  const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
  const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
  constexpr double c_last = 1.0 / 256;  // a centre on the last corner may still count
  // The right end is the first pixel left out. A corner at 3.5 would leave out pixel 3, whose
  // centre it hits; with 1/256 more the end is 4, and the sides decide.
  const std::int32_t left = FirstPixel(minX, m_left, m_right), right = FirstPixel(maxX + c_last, m_left, m_right);
  const std::int32_t top = FirstPixel(minY, m_top, m_bottom), bottom = FirstPixel(maxY + c_last, m_top, m_bottom);
  if (left >= right || top >= bottom) return;

  double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);  // twice; positive when clockwise on the screen
  // Culling 1 drops triangles that are clockwise on the screen, 2 the others; this has to come
  // before the swap, which loses the sign. An area of 0 must end here, because the gradients
  // divide by it.
  if (area == 0 || m_paint.culling == (area > 0 ? 1 : 2)) return;
  if (area < 0) {
    std::swap(b, c);
    area = -area;
  }
  // The last two arguments tell how the shares of b and c change per pixel to the right and down.
  // For a = (0, 0), b = (4, 0) and c = (0, 4) the area is 16, so the share of b grows by 4 / 16 =
  // 0.25 to the right and not at all downwards.
  const Gradients triangle =
      GradientsOf(*a.vertex, *b.vertex, *c.vertex, {a.x, a.y}, {(c.y - a.y) / area, (a.x - c.x) / area},
                  {(a.y - b.y) / area, (b.x - a.x) / area});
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

GRxRaster::Gradients GRxRaster::GradientsOf(const GRxRasterVertex& a, const GRxRasterVertex& b,
                                            const GRxRasterVertex& c, Change at, Change ofB, Change ofC) const {
  Gradients triangle;
  triangle.x = at.right;
  triangle.y = at.down;
  triangle.z = a.z;
  triangle.zRight = (b.z - a.z) * ofB.right + (c.z - a.z) * ofC.right;
  triangle.zDown = (b.z - a.z) * ofB.down + (c.z - a.z) * ofC.down;
  // The steeper direction counts, up to the limit: slopes of 0.002 and -0.005, a limit of 0.003
  // and 0.001 forward make 0.003 - 0.001 = 0.002.
  triangle.bias =
      std::min(std::max(std::abs(triangle.zRight), std::abs(triangle.zDown)), m_paint.maxSlopeBias) - m_paint.forward;

  const auto same = [](GRxFloat4 p, GRxFloat4 q) { return p[0] == q[0] && p[1] == q[1] && p[2] == q[2]; };
  triangle.isPlain = !m_paint.vertexColors && !m_paint.texture &&
                     (!m_paint.lit || (same(a.normal, b.normal) && same(a.normal, c.normal)));
  if (triangle.isPlain) {
    triangle.plain = Shade(Splat(a.normal[0]), Splat(a.normal[1]), Splat(a.normal[2]), {});
    return triangle;
  }

  // Values shrink with the distance, so that they change evenly on the screen; Span() brings them back.
  const auto ramp = [&](GRxFloat4 atA, GRxFloat4 atB, GRxFloat4 atC) {
    const GRxFloat4 ab = atB - atA, ac = atC - atA;
    return Ramp{atA, ab * static_cast<float>(ofB.right) + ac * static_cast<float>(ofC.right),
                ab * static_cast<float>(ofB.down) + ac * static_cast<float>(ofC.down)};
  };
  const float wa = a.normal[3], wb = b.normal[3], wc = c.normal[3];
  // The fourth lane becomes the weight itself, which Span() later divides by. With weights 1 and
  // 0.25, a colour that goes from 0 to 1 is 0.125 / 0.625 = 0.2 halfway on the screen, not 0.5.
  const auto weighted = [](GRxFloat4 normal) { return GRxFloat4{normal[0], normal[1], normal[2], 1} * normal[3]; };
  triangle.normal = ramp(weighted(a.normal), weighted(b.normal), weighted(c.normal));
  if (m_paint.vertexColors) triangle.color = ramp(a.color * wa, b.color * wb, c.color * wc);
  if (m_paint.texture) {
    triangle.uv = ramp(GRxFloat4{a.u, a.v} * wa, GRxFloat4{b.u, b.v} * wb, GRxFloat4{c.u, c.v} * wc);
  }
  return triangle;
}

// Four pixels at a time.
void GRxRaster::Span(const Gradients& triangle, std::int32_t y, std::int32_t left, std::int32_t right) {
  constexpr GRxInt4 c_lanes{0, 1, 2, 3};
  constexpr GRxFloat4 c_steps{0, 1, 2, 3};
  const double dx = left + 0.5 - triangle.x, dy = y + 0.5 - triangle.y;
  const GRxFloat4 slope = c_steps * static_cast<float>(triangle.zRight);
  double z = triangle.z + triangle.zRight * dx + triangle.zDown * dy;
  for (std::int32_t x = left; x < right; x += 4, z += 4 * triangle.zRight) {
    const std::size_t pixel = m_frame.At(x, y);
    // The last group may reach past the run: with two pixels left, only lanes 0 and 1 stay.
    GRxInt4 mask = c_lanes < Splat(right - x);
    if (!m_paint.cuts.empty()) {
      for (int i = 0; i < 4; ++i) mask[i] &= -!IsCut(x + i + 0.5, y + 0.5, z + i * triangle.zRight);
    }
    const GRxFloat4 depth = Depth(static_cast<float>(z) + slope, triangle.bias);
    mask &= Passes(pixel, depth);
    if (IsNone(mask)) continue;
    if (triangle.isPlain) {
      Put(pixel, mask, depth, triangle.plain);
      continue;
    }

    const GRxFloat4 step = c_steps + static_cast<float>(x - left);
    const auto at = [&](const Ramp& ramp, int which) { return ramp.At(dx, dy)[which] + ramp.right[which] * step; };
    // Normals stay multiplied by the weight, since Shade() brings them to length 1 anyway.
    const GRxFloat4 normalX = at(triangle.normal, 0), normalY = at(triangle.normal, 1),
                    normalZ = at(triangle.normal, 2);
    Colors colors;
    GRxFloat4 distance{};
    if (m_paint.vertexColors || m_paint.texture) distance = 1 / at(triangle.normal, 3);
    if (m_paint.vertexColors) {
      colors.red = at(triangle.color, 0) * distance;
      colors.green = at(triangle.color, 1) * distance;
      colors.blue = at(triangle.color, 2) * distance;
      colors.opacity = at(triangle.color, 3) * distance;
    }
    colors = Shade(normalX, normalY, normalZ, colors);
    if (m_paint.texture) {
      const GRxFloat4 u = at(triangle.uv, 0) * distance, v = at(triangle.uv, 1) * distance;
      // Taken at the first of the four pixels, the one lane sure to lie within the run, and used
      // for all four.
      const GRxFloat4 toRight = triangle.uv.right * distance[0], toBelow = triangle.uv.down * distance[0];
      for (int i = 0; i < 4; ++i) {
        if (!mask[i]) continue;
        GRxFloat4 color{colors.red[i], colors.green[i], colors.blue[i], colors.opacity[i]};
        const GRxFloat4 normal{normalX[i], normalY[i], normalZ[i], 0};
        const GRxFloat4 ray = m_paint.ray[0] + m_paint.ray[1] * (x + i + 0.5f) + m_paint.ray[2] * (y + 0.5f);
        const GRxFloat4 address = m_paint.texture->Address(u[i], v[i], normal, ray);
        // The answer becomes the mask of the lane, so a pixel that the texture turns down changes
        // neither colour nor depth.
        mask[i] = -m_paint.texture->Apply(address, toRight, toBelow, color);
        colors.red[i] = color[0], colors.green[i] = color[1], colors.blue[i] = color[2], colors.opacity[i] = color[3];
      }
    }
    Put(pixel, mask, depth, colors);
  }
}

void GRxRaster::Line(const GRxRasterVertex& first, const GRxRasterVertex& second) {
  const Corner a(first), b(second);
  const double width = b.x - a.x, height = b.y - a.y;
  const bool steep = std::abs(height) > std::abs(width);
  const double length = steep ? height : width;
  if (length == 0) return;

  // Pixels whose centre along the longer direction lies in [start, end), or (end, start] when going back.
  const double start = steep ? a.y : a.x, end = steep ? b.y : b.x;
  const std::int32_t low = steep ? m_top : m_left, high = steep ? m_bottom : m_right;
  // The lower end counts and the upper one does not, whichever way the line goes: from 1.5 to 4.5
  // it takes pixels 1, 2 and 3.
  const std::int32_t from = FirstPixel(std::min(start, end), low, high),
                     to = FirstPixel(std::max(start, end), low, high);
  for (std::int32_t step = from; step < to; ++step) {
    const double t = (step + 0.5 - start) / length;
    const double x = steep ? a.x + width * t : step + 0.5, y = steep ? step + 0.5 : a.y + height * t;
    // So far just the longer direction is clipped, and Point() checks no bounds itself.
    if (!(x >= m_left && x < m_right && y >= m_top && y < m_bottom)) continue;
    const auto weight = static_cast<float>(t);
    Point(static_cast<std::int32_t>(x), static_cast<std::int32_t>(y), first.z + (second.z - first.z) * t,
          first.color + (second.color - first.color) * weight);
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
  const GRxFloat4 depth = Depth(Splat(static_cast<float>(z)), -m_paint.forward);
  const GRxInt4 mask = GRxInt4{-1, 0, 0, 0} & Passes(pixel, depth);
  if (mask[0]) Put(pixel, mask, depth, Colors(m_paint.vertexColors ? color : m_paint.diffuse));
}

// Takes a position in pixels, with z before clamping and bias. The plane {1, 0, 0, -100} is
// negative left of x = 100. A cut with `all` removes only what is negative for all its planes;
// otherwise one plane is enough.
bool GRxRaster::IsCut(double x, double y, double z) const {
  return std::ranges::any_of(m_paint.cuts, [&](const GRxRasterPaint::Cut& cut) {
    const auto negative = [&](const std::array<double, 4>& plane) {
      return plane[0] * x + plane[1] * y + plane[2] * z + plane[3] < 0;
    };
    return cut.all ? std::ranges::all_of(cut.planes, negative) : std::ranges::any_of(cut.planes, negative);
  });
}

GRxFloat4 GRxRaster::Depth(GRxFloat4 z, double bias) const {
  // Clamping first draws what lies outside the range at its end instead of dropping it. Then the
  // bias is added: z = 0.5 with bias 0.25, between nearest 0.2 and farthest 0.6, becomes 0.2 +
  // 0.75 * 0.4 = 0.5.
  const GRxFloat4 moved = Clamped(Clamped(z, 0, 1) + static_cast<float>(bias), 0, 1);
  return m_paint.nearest + moved * (m_paint.farthest - m_paint.nearest);
}

GRxRaster::Mask GRxRaster::Passes(std::size_t pixel, GRxFloat4 depth) const {
  if (!m_paint.depthTest) return Splat(-1);
  const auto there = Load<GRxFloat4>(&m_frame.depths[pixel]);
  // At equal depth the later drawing wins, while hidden paint shows only strictly behind what is
  // there.
  return m_paint.hidden ? depth > there : depth <= there;
}

// Reads and writes four entries from `pixel` on and gives masked ones their old value back. Both
// arrays must reach that far, and two threads must not draw side by side.
void GRxRaster::Put(std::size_t pixel, Mask mask, GRxFloat4 depth, const Colors& colors) {
  if (m_paint.depthTest && m_paint.depthWrite) {
    float* const to = &m_frame.depths[pixel];
    depth = mask ? depth : Load<GRxFloat4>(to);
    std::memcpy(to, &depth, sizeof depth);
  }
  if (!m_paint.colorWrite) return;

  std::uint32_t* const to = &m_frame.colors[pixel];
  const auto there = Load<GRxInt4>(to);
  const auto mixed = [&](GRxFloat4 color, int shift) {
    if (m_paint.blends) {
      // The shift drags the sign into the upper bits for the top channel; `& 255` removes it
      // again.
      const GRxFloat4 below = __builtin_convertvector(there >> shift & 255, GRxFloat4) * (1 / 255.0f);
      color = below + (color - below) * colors.opacity;
    }
    // Light can push a colour past 1, which would spill into the next channel without the clamp.
    // White over black at opacity 0.5 gives 0.5 * 255 + 0.5 = 128.
    return __builtin_convertvector(Clamped(color, 0, 1) * 255.0f + 0.5f, GRxInt4) << shift;
  };
  GRxInt4 result = mixed(colors.red, 0) | mixed(colors.green, 8) | mixed(colors.blue, 16) | mixed(Splat(1.0f), 24);
  result = mask ? result : there;
  std::memcpy(to, &result, sizeof result);
}

GRxRaster::Colors GRxRaster::Shade(GRxFloat4 x, GRxFloat4 y, GRxFloat4 z, const Colors& vertexColors) const {
  Colors colors = m_paint.vertexColors ? vertexColors : Colors(m_paint.diffuse);
  if (!m_paint.lit) return colors;
  const GRxFloat4 scale = InverseRoot(x * x + y * y + z * z);
  GRxFloat4 red{}, green{}, blue{};
  for (const GRxRasterPaint::Light& lamp : m_paint.lights) {
    GRxFloat4 share = (x * lamp.direction[0] + y * lamp.direction[1] + z * lamp.direction[2]) * scale;
    share = share < 0 ? -share : share;  // both sides are lit
    red += share * lamp.color[0];
    green += share * lamp.color[1];
    blue += share * lamp.color[2];
  }
  // Vertex colours are multiplied by the ambient light too, while the one colour gets its glow
  // added afterwards. Colour 0.5 under light 0.4 becomes 0.5 * (0.4 + 0.1) = 0.25 with ambient
  // light 0.1, but 0.5 * 0.4 + 0.1 = 0.3 with glow 0.1.
  if (m_paint.vertexColors) {
    colors.red *= red + m_paint.ambientLight[0];
    colors.green *= green + m_paint.ambientLight[1];
    colors.blue *= blue + m_paint.ambientLight[2];
  } else {
    colors.red = colors.red * red + m_paint.glow[0];
    colors.green = colors.green * green + m_paint.glow[1];
    colors.blue = colors.blue * blue + m_paint.glow[2];
  }
  return colors;
}
