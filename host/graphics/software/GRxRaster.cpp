#include "host/graphics/software/GRxRaster.h"

#include "host/graphics/software/GRxAside.h"
#include "host/graphics/software/GRxCoverage.h"
#include "host/graphics/software/GRxLayers.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

template <class V>
V Load(const void* from) {
  V value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

template <class V>
void Replace(void* there, GRxInt4 mask, V values) {
  values = mask ? values : Load<V>(there);
  std::memcpy(there, &values, sizeof values);
}

// 1 / square root, to five digits: a guess from the exponent, refined twice.
GRxFloat4 InverseRoot(GRxFloat4 value) {
  auto root = reinterpret_cast<GRxFloat4>(0x5f375a86 - (reinterpret_cast<GRxInt4>(value) >> 1));
  root *= 1.5f - 0.5f * value * root * root;
  root *= 1.5f - 0.5f * value * root * root;
  return root;
}

// The cosine between unit normals and a direction; 0 where they look away.
GRxFloat4 Facing(GRxFloat4 x, GRxFloat4 y, GRxFloat4 z, GRxFloat4 direction) {
  return Clamped(x * direction[0] + y * direction[1] + z * direction[2], 0, 1);
}

// Of numbers from 0 to 1; close for those near 1, which make a highlight.
GRxFloat4 Power(GRxFloat4 base, float exponent) {
  constexpr float c_least = 0.05f;  // smaller ones would underflow, which is slow
  GRxFloat4 power = Clamped(1 - (1 - base) * (exponent / 16), c_least, 1);
  for (int i = 0; i < 4; ++i) power *= power;
  return power;
}

// Corners lie on a grid of 1/256 pixel: then the products below are exact, and a line along a row of pixels does not
// waver between two rows.
struct Corner {
  double x, y;
  const GRxRasterVertex* vertex;

  explicit Corner(const GRxRasterVertex& vertex) : x(OnGrid(vertex.x)), y(OnGrid(vertex.y)), vertex(&vertex) {}

  static double OnGrid(double value) {
    constexpr double c_magic = 0x1.8p44;  // so large that just the grid's digits remain
    return (value + c_magic) - c_magic;
  }
};

// A number that is none counts as the low end.
double Within(double value, std::int32_t low, std::int32_t high) {
  if (!(value > low)) return low;
  return value < high ? value : high;
}

// One side of a triangle: a function of the place that is positive inside. The triangle on the other side gets the same
// numbers with the other sign. Pixel centres on the line itself are moved to one side of it, so that just one of the
// two owns them: by less than the smallest number that corners on their grid can give.
class Side {
 public:
  // In a narrow triangle it is quicker to step to the crossing of a row than to work it out.
  Side(const Corner& from, const Corner& to, bool isNarrow)
      : m_a(from.y - to.y),
        m_b(to.x - from.x),
        m_c(from.x * to.y - to.x * from.y),
        m_isNarrow(isNarrow),
        m_toCrossing(isNarrow ? 0 : -1 / m_a) {
    constexpr double c_nudge = 1.0 / (2 * 256 * 256);
    m_c += m_a > 0 || (m_a == 0 && m_b > 0) ? c_nudge : -c_nudge;
  }

  // Narrows the pixels [left, right) of the row with this centre to those inside.
  void Narrow(double y, std::int32_t& left, std::int32_t& right) const {
    const double row = m_b * y + m_c;
    if (m_isNarrow || m_a == 0) {
      const auto inside = [&](std::int32_t x) { return m_a * (x + 0.5) + row > 0; };
      while (left < right && !inside(left)) ++left;
      while (left < right && !inside(right - 1)) --right;
      return;
    }
    const double crossing = Within(row * m_toCrossing - 0.5, left - 1, right - 1);
    (m_a > 0 ? left : right) = static_cast<std::int32_t>(crossing + 1);
  }

 private:
  double m_a, m_b, m_c;
  bool m_isNarrow;
  double m_toCrossing;  // from a row's value to the place where it is 0
};

// The colours of four pixels.
struct Colors {
  GRxFloat4 red, green, blue, opacity;

  Colors() = default;
  explicit Colors(GRxFloat4 all)
      : red(Splat(all[0])), green(Splat(all[1])), blue(Splat(all[2])), opacity(Splat(all[3])) {}
};

struct Change {  // a pixel to the right, a pixel down
  double right, down;
};

// Four values that change evenly over a triangle: at its first corner, and the change a pixel to the right and down.
struct Ramp {
  GRxFloat4 start, right, down;

  GRxFloat4 At(double x, double y) const {
    return start + right * static_cast<float>(x) + down * static_cast<float>(y);
  }
};

constexpr GRxInt4 c_lanes{0, 1, 2, 3};
constexpr GRxFloat4 c_steps{0, 1, 2, 3};

// A triangle being filled. What it needs is worked out once it covers a pixel, and its colours once one is seen: of
// many small triangles most do neither.
struct Face {
  const Corner *a, *b, *c;  // clockwise on the screen
  double area;              // twice

  bool isCovering = false;
  Change ofB, ofC;  // of the corners' weights
  double zRight, zDown;
  double depth, depthRight, depthDown;  // in the frame, at the first corner
  float nearest, farthest;              // depths of its corners
  float tolerance;
  float pixelDepth;  // at the first corner as deep as a pixel is wide

  bool hasAside = false;
  GRxAside aside;
  std::int32_t packedAside;

  bool isSeen = false;
  float side;    // -1 where its normals look away from the eye
  bool isPlain;  // one colour all over:
  Colors plain;
  Ramp normal, color, uv;  // unless plain

  const GRxFloat4* ownColor;  // null: those of its corners

  Face(const Corner& a, const Corner& b, const Corner& c, double area, const GRxFloat4* ownColor)
      : a(&a), b(&b), c(&c), area(area), ownColor(ownColor) {}

  bool HasOneNormal() const {
    const GRxFloat4 one = a->vertex->normal;
    const auto has = [&](GRxFloat4 normal) {
      return normal[0] == one[0] && normal[1] == one[1] && normal[2] == one[2];
    };
    return has(b->vertex->normal) && has(c->vertex->normal);
  }

  // All that varies is measured from the first corner. One close to the eye may lie millions of pixels beside the
  // picture, and what is measured from there is rounded too much.
  void BeginFarthestFromTheEye() {
    const double atA = a->vertex->z, atB = b->vertex->z, atC = c->vertex->z;
    const int first = atC > std::max(atA, atB) ? 2 : atB > atA;
    const Corner* const corners[] = {a, b, c, a, b};
    a = corners[first], b = corners[first + 1], c = corners[first + 2];
  }
};

// Where a mark is measured for a pixel: at its point nearest to the middle of that.
struct Spot {
  double x, y, z;
  std::int32_t bend = GRxAside::c_straight;

  static Spot On(const GRxRasterVertex& from, const GRxRasterVertex& to, double share) {
    return {from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share, from.z + (to.z - from.z) * share,
            from.u > 0 ? GRxAside::c_coarse : GRxAside::c_straight};
  }
};

// Fills pixels, four in a row at a time. A mask holds -1 for each of the four that counts.
class Filler {
 public:
  Filler(GRxFrame& frame, const GRxRasterPaint& paint, GRxLayers* layers = nullptr)
      : m_frame(frame), m_paint(paint), m_layers(layers) {}

  void Fill(Face& face, std::int32_t x, std::int32_t y, GRxInt4 mask) {
    const std::size_t pixel = m_frame.At(x, y);
    if (m_layers && m_layers->IsSecondRound()) {
      mask &= m_layers->AreUnsorted(pixel);
      if (!GRxIsAny(mask)) return;
    }
    if (!face.isCovering) Place(face);
    const GRxRasterVertex& a = *face.a->vertex;
    const double dx = x + 0.5 - a.x, dy = y + 0.5 - a.y;
    if (!m_paint.cuts.empty()) {
      const double z = a.z + face.zRight * dx + face.zDown * dy;
      for (int i = 0; i < 4; ++i) mask[i] &= -!IsCut(x + i + 0.5, y + 0.5, z + i * face.zRight);
    }
    const auto first = static_cast<float>(face.depth + face.depthRight * dx + face.depthDown * dy);
    const auto right = static_cast<float>(face.depthRight);
    const GRxFloat4 depth = Clamped(first + c_steps * right, face.nearest, face.farthest);
    const GRxFloat4 reach = depth * (1 + GRxRasterPaint::c_rounding) - face.tolerance;
    mask &= Passes(face, pixel, depth, reach, a.z + face.zRight * dx + face.zDown * dy);
    if (!GRxIsAny(mask)) return;
    if (m_layers) {
      mask = m_layers->Take(pixel, mask, depth, reach);
      if (!GRxIsAny(mask)) return;
    }
    if (!face.hasAside) FindAside(face);
    if (!face.isSeen) LookInto(face);
    if (face.isPlain) Put(pixel, mask, depth, face.packedAside, face.plain);
    else PutVaried(face, x, y, mask, depth);
  }

  // A mark. Of those in one place the later one shows, but for the points of a scan, which are millions.
  bool Shows(std::int32_t x, std::int32_t y, const Spot& at, bool isSpeck = false) const {
    if (!m_paint.depthTest) return true;
    const std::size_t pixel = m_frame.At(x, y);
    const float there = m_frame.depths[pixel], depth = DepthAt(at.z);
    const std::int32_t aside = m_frame.asides[pixel];
    const bool isBehind = there == 0 || GRxAside::IsMark(aside)
                              ? depth > there && (isSpeck || depth > there + BetweenMarks(at))
                              : depth > there + BetweenFaceAnd(x, y, at, aside);
    return isBehind == m_paint.hidden;
  }

  void Dot(std::int32_t x, std::int32_t y, const Spot& at, GRxFloat4 color) {
    if (!Shows(x, y, at)) return;
    Put(m_frame.At(x, y), GRxInt4{-1, 0, 0, 0}, Splat(DepthAt(at.z)), AsideOf(x, y, at).Packed(true),
        Colors(m_paint.vertexColors ? color : m_paint.diffuse));
  }

  // What shows, in a colour that is ready for the frame.
  void Speck(std::int32_t x, std::int32_t y, const Spot& at, std::uint32_t color) {
    PutDepth(x, y, at);
    m_frame.colors[m_frame.At(x, y)] = color;
  }

  // Lays a colour over what is there by its last number. Only what covers most of its pixel may hide it.
  void Tint(std::int32_t x, std::int32_t y, const Spot& at, GRxFloat4 color, bool hides) {
    if (hides) PutDepth(x, y, at);
    const float opacity = color[3];
    color[3] = 1;
    std::uint32_t& there = m_frame.colors[m_frame.At(x, y)];
    const GRxFloat4 below = GRxUnpackColor(there);
    there = GRxPackColor(below + (Clamped(color, 0, 1) - below) * opacity);
  }

  float DepthAt(double z) const { return m_paint.DepthAt(Splat(static_cast<float>(z)))[0]; }

  // A line is cut where it runs itself: the centres of its pixels lie to either side of a plane that it runs along.
  bool IsCut(const Spot& at) const { return !m_paint.cuts.empty() && IsCut(at.x, at.y, at.z); }

  bool IsCut(double x, double y, double z) const {
    return std::ranges::any_of(m_paint.cuts, [&](const GRxRasterPaint::Cut& cut) {
      const auto negative = [&](const std::array<double, 4>& plane) {
        return plane[0] * x + plane[1] * y + plane[2] * z + plane[3] < 0;
      };
      return cut.all ? std::ranges::all_of(cut.planes, negative) : std::ranges::any_of(cut.planes, negative);
    });
  }

 private:
  void Place(Face& face) const {
    face.BeginFarthestFromTheEye();
    const Corner &a = *face.a, &b = *face.b, &c = *face.c;
    const double share = 1 / face.area;
    face.isCovering = true;
    face.ofB = {(c.y - a.y) * share, (a.x - c.x) * share};
    face.ofC = {(a.y - b.y) * share, (b.x - a.x) * share};
    PlaceInDepth(face, *a.vertex, *b.vertex, *c.vertex);
  }

  // By the corners as they were before they came to their grid, or the depths of thin triangles would blur.
  void PlaceInDepth(Face& face, const GRxRasterVertex& a, const GRxRasterVertex& b, const GRxRasterVertex& c) const {
    const double bx = b.x - a.x, by = b.y - a.y, bz = b.z - a.z, cx = c.x - a.x, cy = c.y - a.y, cz = c.z - a.z;
    const double share = 1 / (bx * cy - cx * by);
    face.zRight = (bz * cy - cz * by) * share;
    face.zDown = (cz * bx - bz * cx) * share;

    const double nearest = std::min({a.z, b.z, c.z}), farthest = std::max({a.z, b.z, c.z});
    face.depthRight = face.zRight * m_paint.scale;
    face.depthDown = face.zDown * m_paint.scale;
    face.pixelDepth = m_paint.PixelAt(a.z);
    face.depth = a.z * m_paint.scale + m_paint.start;
    const GRxFloat4 ends = m_paint.DepthAt(GRxFloat4{static_cast<float>(nearest), static_cast<float>(farthest)});
    face.nearest = std::min(ends[0], ends[1]), face.farthest = std::max(ends[0], ends[1]);
    face.tolerance = m_paint.ToleranceAt(farthest);
  }

  void FindAside(Face& face) const {
    face.hasAside = true;
    if (!m_paint.isMark) {
      constexpr double c_steepest = 4096;  // pixels deep for each to the side
      const double most = c_steepest * m_paint.PixelAt(std::min(face.b->vertex->z, face.c->vertex->z));
      const auto slope = [&](double change) { return static_cast<float>(std::min(std::max(-most, change), most)); };
      face.aside = {slope(face.depthRight), slope(face.depthDown),
                    static_cast<float>(std::clamp(m_paint.priority, 0, GRxAside::c_mostForward)), BendOf(face)};
    }
    face.packedAside = face.aside.Packed(m_paint.isMark);
  }

  // One lies before its surface by a quarter of what a corner rises above the plane that touches that at the first one.
  std::int32_t BendOf(const Face& face) const {
    if (face.HasOneNormal()) return GRxAside::c_straight;
    const GRxRasterVertex &a = *face.a->vertex, &b = *face.b->vertex, &c = *face.c->vertex;
    const float samplesOfDepth = m_paint.scale / face.pixelDepth, mostRise = 4 * m_paint.room.usual;
    const auto isSmall = [&](const GRxRasterVertex& to) {  // so that it would have to turn by 35 degrees
      const double small = 2 * mostRise;
      return std::abs(to.x - a.x) < small && std::abs(to.y - a.y) < small &&
             std::abs(to.z - a.z) * samplesOfDepth < small;
    };
    if (isSmall(b) && isSmall(c)) return GRxAside::c_round;

    const GRxFloat4 normal{a.normal[0], a.normal[1], a.normal[2], 0};
    const float away = ::Dot(normal, Ray(static_cast<float>(a.x), static_cast<float>(a.y)));
    const float most = mostRise * std::sqrt(::Dot(normal, normal));
    const float nearest = std::max(b.normal[3], c.normal[3]);  // where a sample measures least
    const auto rises = [&](const GRxRasterVertex& to) {
      const float along = normal[0] * static_cast<float>(to.x - a.x) + normal[1] * static_cast<float>(a.y - to.y) +
                          away * samplesOfDepth * static_cast<float>(to.z - a.z);
      return (away > 0 ? -along : along) * nearest > most * to.normal[3];
    };
    return rises(b) || rises(c) ? GRxAside::c_coarse : GRxAside::c_round;
  }

  // From the first corner to the others in eye space, in pixels as they are there.
  std::pair<GRxFloat4, GRxFloat4> Ways(const Face& face) const {
    const GRxRasterVertex &a = *face.a->vertex, &b = *face.b->vertex, &c = *face.c->vertex;
    const GRxFloat4 ray = Ray(static_cast<float>(a.x), static_cast<float>(a.y));
    const GRxFloat4 away = ray * (m_paint.scale / face.pixelDepth);
    const auto to = [&](const GRxRasterVertex& corner) {
      return (GRxFloat4{static_cast<float>(corner.x - a.x), static_cast<float>(a.y - corner.y), 0, 0} +
              away * static_cast<float>(corner.z - a.z)) *
             (a.normal[3] / corner.normal[3]);
    };
    return {to(b), to(c)};
  }

  // Along the outline of a round thing normals disagree, and the triangle's own plane decides which side one sees.
  bool LooksAway(const Face& face) const {
    const GRxRasterVertex &a = *face.a->vertex, &b = *face.b->vertex, &c = *face.c->vertex;
    const GRxFloat4 ray = Ray(static_cast<float>(a.x), static_cast<float>(a.y));
    const bool atA = ::Dot(a.normal, ray) > 0;
    if (atA == (::Dot(b.normal, ray) > 0) && atA == (::Dot(c.normal, ray) > 0)) return atA;
    const auto [u, v] = Ways(face);
    const GRxFloat4 plane{u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0], 0};
    return (::Dot(plane, a.normal + b.normal + c.normal) > 0) == (::Dot(plane, ray) > 0);
  }

  void LookInto(Face& face) const {
    face.isSeen = true;
    const GRxRasterVertex &a = *face.a->vertex, &b = *face.b->vertex, &c = *face.c->vertex;
    face.isPlain = !m_paint.vertexColors && !m_paint.texture && (!m_paint.lit || face.HasOneNormal());
    face.side = LooksAway(face) ? -1.0f : 1.0f;
    if (face.isPlain) {
      face.plain = Colors(m_paint.diffuse);
      Shade(Splat(a.normal[0]), Splat(a.normal[1]), Splat(a.normal[2]), face.side, face.plain);
      return;
    }

    // Values shrink with the distance, so that they change evenly on the screen; PutVaried() brings them back.
    const auto ramp = [&](GRxFloat4 atA, GRxFloat4 atB, GRxFloat4 atC) {
      const GRxFloat4 ab = atB - atA, ac = atC - atA;
      return Ramp{atA, ab * static_cast<float>(face.ofB.right) + ac * static_cast<float>(face.ofC.right),
                  ab * static_cast<float>(face.ofB.down) + ac * static_cast<float>(face.ofC.down)};
    };
    const float wa = a.normal[3], wb = b.normal[3], wc = c.normal[3];
    const auto weighted = [](GRxFloat4 normal) { return GRxFloat4{normal[0], normal[1], normal[2], 1} * normal[3]; };
    face.normal = ramp(weighted(a.normal), weighted(b.normal), weighted(c.normal));
    if (m_paint.vertexColors) {
      const auto colorOf = [&](const GRxRasterVertex& v) { return face.ownColor ? *face.ownColor : v.color; };
      face.color = ramp(colorOf(a) * wa, colorOf(b) * wb, colorOf(c) * wc);
    }
    if (m_paint.texture) {
      const auto address = [](const GRxRasterVertex& v) { return GRxFloat4{v.u, v.v, 0, 1} * v.normal[3]; };
      face.uv = ramp(address(a), address(b), address(c));
    }
  }

  void PutVaried(const Face& face, std::int32_t x, std::int32_t y, GRxInt4 mask, GRxFloat4 depth) {
    const double dx = x + 0.5 - face.a->x, dy = y + 0.5 - face.a->y;
    const auto at = [&](const Ramp& ramp, int which) { return ramp.At(dx, dy)[which] + ramp.right[which] * c_steps; };
    const GRxFloat4 normalX = at(face.normal, 0), normalY = at(face.normal, 1), normalZ = at(face.normal, 2);
    Colors colors(m_paint.diffuse);
    GRxFloat4 distance{};
    if (m_paint.vertexColors || m_paint.texture) distance = 1 / at(face.normal, 3);
    if (m_paint.vertexColors) {
      colors.red = at(face.color, 0) * distance;
      colors.green = at(face.color, 1) * distance;
      colors.blue = at(face.color, 2) * distance;
      colors.opacity = at(face.color, 3) * distance;
    }
    Shade(normalX, normalY, normalZ, face.side, colors);
    if (m_paint.texture) {
      const GRxFloat4 u = at(face.uv, 0) * distance, v = at(face.uv, 1) * distance;
      for (int i = 0; i < 4; ++i) {
        if (!mask[i]) continue;
        GRxFloat4 color{colors.red[i], colors.green[i], colors.blue[i], colors.opacity[i]};
        const GRxFloat4 normal{normalX[i], normalY[i], normalZ[i], 0};
        const GRxFloat4 ray = Ray(x + i + 0.5f, y + 0.5f);
        const GRxFloat4 address = m_paint.texture->Address(u[i], v[i], normal, ray);
        const GRxFloat4 here{u[i], v[i], 0, 1};  // which loses its weight on the way to the next pixel
        const GRxFloat4 toRight = (face.uv.right - here * face.uv.right[3]) * distance[i],
                        toBelow = (face.uv.down - here * face.uv.down[3]) * distance[i];
        mask[i] = -m_paint.texture->Apply(address, toRight, toBelow, color);
        colors.red[i] = color[0], colors.green[i] = color[1], colors.blue[i] = color[2], colors.opacity[i] = color[3];
      }
    }
    Put(m_frame.At(x, y), mask, depth, face.packedAside, colors);
  }

  GRxFloat4 Ray(float x, float y) const { return m_paint.ray[0] + m_paint.ray[1] * x + m_paint.ray[2] * y; }

  static GRxAside AsideOf(std::int32_t x, std::int32_t y, const Spot& at) {
    return {static_cast<float>(at.x - x - 0.5), static_cast<float>(at.y - y - 0.5), 0, at.bend};
  }

  // Apart from Shows(), which has to be quick for millions of points that hide each other.
  [[gnu::noinline]] float BetweenMarks(const Spot& mark) const {
    return GRxAside::BetweenMarks(m_paint.DepthsAt(mark.z));
  }
  [[gnu::noinline]] float BetweenFaceAnd(std::int32_t x, std::int32_t y, const Spot& mark, std::int32_t face) const {
    return GRxAside::Between(GRxAside::From(face), AsideOf(x, y, mark), m_paint.DepthsAt(mark.z));
  }

  // Two faces are compared by how far they reach, and so are two texts.
  GRxInt4 Passes(Face& face, std::size_t pixel, GRxFloat4 depth, GRxFloat4 reach, double z) const {
    if (!m_paint.depthTest) return Splat(-1);
    auto there = Load<GRxFloat4>(&m_frame.depths[pixel]);
    const auto aside = Load<GRxInt4>(&m_frame.asides[pixel]);
    const auto depths = [&] {
      return m_paint.DepthsAt(static_cast<float>(z) + c_steps * static_cast<float>(face.zRight));
    };
    const GRxInt4 isOther = (there < 0) & (GRxAside4::IsMark(aside) ^ Splat(-m_paint.isMark));
    if (GRxIsAny(isOther)) {
      if (!face.hasAside) FindAside(face);
      const GRxAside4 own{Splat(face.aside.right), Splat(face.aside.down), Splat(face.aside.forward),
                          Splat(face.aside.bend)},
          other = GRxAside4::From(aside);
      if (m_paint.isMark) there += isOther ? GRxAside4::Between(other, own, depths()) : GRxFloat4{};
      else reach = isOther ? depth + GRxAside4::Between(own, other, depths()) : reach;
    }
    GRxInt4 isBehind = reach > there;
    const GRxInt4 isJustBehind = ~isBehind & ~isOther & (depth * (1 + GRxRasterPaint::c_rounding) > there);
    if (GRxIsAny(isJustBehind) && !m_paint.isMark) isBehind |= isJustBehind & ~IsParallel(face, aside, depths().sample);
    return m_paint.hidden ? isBehind : ~isBehind;
  }

  // To faces that are there. Else what lies just behind them is no part of their plane, but of the far side that begins
  // at their outline.
  GRxInt4 IsParallel(Face& face, GRxInt4 asides, GRxFloat4 pixelDepth) const {
    if (!face.hasAside) FindAside(face);
    const GRxAside4 other = GRxAside4::From(asides);
    const auto size = [](GRxFloat4 number) { return number < 0 ? -number : number; };
    const GRxFloat4 turned = size(other.right - face.aside.right) + size(other.down - face.aside.down);
    return turned * 8 <= size(other.right) + size(other.down) + pixelDepth;
  }

  void PutDepth(std::int32_t x, std::int32_t y, const Spot& at) {
    if (!m_paint.depthTest || !m_paint.depthWrite) return;
    const std::size_t pixel = m_frame.At(x, y);
    m_frame.depths[pixel] = DepthAt(at.z);
    m_frame.asides[pixel] = AsideOf(x, y, at).Packed(true);
  }

  void Put(std::size_t pixel, GRxInt4 mask, GRxFloat4 depth, std::int32_t aside, const Colors& colors) {
    if (m_layers && m_layers->IsSecondRound())
      return m_layers->Keep(pixel, mask, colors.red, colors.green, colors.blue, colors.opacity);
    if (m_paint.depthTest && m_paint.depthWrite) {
      Replace(&m_frame.depths[pixel], mask, depth);
      Replace(&m_frame.asides[pixel], mask, Splat(aside));
    }
    if (!m_paint.colorWrite) return;

    std::uint32_t* const to = &m_frame.colors[pixel];
    const auto there = Load<GRxInt4>(to);
    const auto mixed = [&](GRxFloat4 color, int shift) {
      if (m_paint.blends) {
        const GRxFloat4 below = __builtin_convertvector(there >> shift & 255, GRxFloat4) * (1 / 255.0f);
        color = below + (color - below) * colors.opacity;
      }
      return __builtin_convertvector(Clamped(color, 0, 1) * 255.0f + 0.5f, GRxInt4) << shift;
    };
    GRxInt4 result = mixed(colors.red, 0) | mixed(colors.green, 8) | mixed(colors.blue, 16) | mixed(Splat(1.0f), 24);
    result = mask ? result : there;
    std::memcpy(to, &result, sizeof result);
  }

  void Shade(GRxFloat4 x, GRxFloat4 y, GRxFloat4 z, float side, Colors& colors) const {
    if (!m_paint.lit) return;
    const GRxFloat4 scale = InverseRoot(x * x + y * y + z * z) * side;
    x *= scale, y *= scale, z *= scale;
    GRxFloat4 red{}, green{}, blue{};
    for (const GRxRasterPaint::Light& lamp : m_paint.lights) {
      const GRxFloat4 share = Facing(x, y, z, lamp.direction);
      red += share * lamp.color[0];
      green += share * lamp.color[1];
      blue += share * lamp.color[2];
    }
    if (m_paint.vertexColors) {
      colors.red *= red + m_paint.ambientLight[0];
      colors.green *= green + m_paint.ambientLight[1];
      colors.blue *= blue + m_paint.ambientLight[2];
    } else {
      colors.red = colors.red * red + m_paint.glow[0];
      colors.green = colors.green * green + m_paint.glow[1];
      colors.blue = colors.blue * blue + m_paint.glow[2];
    }
    if (m_paint.shininess > 0) AddHighlights(x, y, z, colors);
  }

  void AddHighlights(GRxFloat4 x, GRxFloat4 y, GRxFloat4 z, Colors& colors) const {
    constexpr float c_fade = 8;  // highlights end softly where the lamp's light does
    for (const GRxRasterPaint::Light& lamp : m_paint.lights) {
      const GRxFloat4 share = Power(Facing(x, y, z, lamp.halfway), m_paint.shininess) *
                              Clamped(Facing(x, y, z, lamp.direction) * c_fade, 0, 1);
      const GRxFloat4 color = lamp.highlight * m_paint.specular;
      colors.red += share * color[0];
      colors.green += share * color[1];
      colors.blue += share * color[2];
    }
  }

  GRxFrame& m_frame;
  const GRxRasterPaint& m_paint;
  GRxLayers* m_layers;
};

// The area of a stroke.
class Bar {
 public:
  Bar(const GRxRasterStroke& stroke, bool isSmooth)
      : m_stroke(stroke),
        m_start(stroke.from),
        m_radius(stroke.width / 2),
        m_wider((stroke.widthAtEnd - stroke.width) / 2),
        m_isSmooth(isSmooth) {
    const Corner end(stroke.to);
    const double x = end.x - m_start.x, y = end.y - m_start.y;
    m_length = std::sqrt(x * x + y * y);
    if (m_length > 0) m_share = 1 / m_length, m_right = x * m_share, m_down = y * m_share;
    if (stroke.right != 0 || stroke.down != 0) m_right = stroke.right, m_down = stroke.down;
    const double half = isSmooth ? 0.5 : c_rounding;
    m_first = -std::min(stroke.beforeStart + half, Reach() + c_rounding);
    m_last = m_length + std::min(stroke.afterEnd + half, Reach() + c_rounding);
  }

  static constexpr double c_rounding = 1.0 / 128;
  double Reach() const {  // to the farthest centre of a pixel it touches
    return m_radius + std::max(m_wider, 0.0) + (m_isSmooth ? 0.5 : 0);
  }

  // Narrows [top, bottom] to the rows that it may touch,
  void NarrowRows(double& top, double& bottom) const {
    const double across = (Reach() + c_rounding) * std::abs(m_right), first = m_first * m_down, last = m_last * m_down;
    top = std::max(top, m_start.y + std::min(first, last) - across);
    bottom = std::min(bottom, m_start.y + std::max(first, last) + across);
  }

  // and [left, right] to where it may touch this one.
  void Narrow(double y, double& left, double& right) const {
    const auto keep = [&](double atStart, double slope, double low, double high) {
      if (slope == 0) return;
      const double one = m_start.x + (low - atStart) / slope, other = m_start.x + (high - atStart) / slope;
      left = std::max(left, std::min(one, other)), right = std::min(right, std::max(one, other));
    };
    keep((y - m_start.y) * m_right, -m_down, -Reach(), Reach());
    keep((y - m_start.y) * m_down, m_right, m_first, m_last);
  }

  // How far along it the foot of a point lies, from 0 to 1. Thin and wide lines along one edge agree on the depth
  // there.
  double Foot(double x, double y) const { return std::clamp(Along(x, y) * m_share, 0.0, 1.0); }

  double Coverage(double x, double y) const {  // of the pixel with this centre
    const double along = Along(x, y);
    double across = (y - m_start.y) * m_right - (x - m_start.x) * m_down;
    const double beyond = std::max(m_stroke.beforeStart > 0 ? -along : 0, m_stroke.afterEnd > 0 ? along - m_length : 0);
    if (beyond > 0) across = std::sqrt(across * across + beyond * beyond);
    const double radius = m_wider == 0 ? m_radius : m_radius + m_wider * Foot(x, y);
    return Share(across, -radius, radius) * Share(along, -m_stroke.beforeStart, m_length + m_stroke.afterEnd);
  }

 private:
  double Along(double x, double y) const { return (x - m_start.x) * m_right + (y - m_start.y) * m_down; }

  double Share(double centre, double from, double to) const {  // of a pixel that lies between the two
    // So inexact are corners. Without it a line with centres of pixels on both its sides would get none of them, or
    // both.
    constexpr double c_nudge = 1.0 / 300;
    if (!m_isSmooth) return centre + c_nudge >= from && centre + c_nudge < to;
    return std::max(std::min(0.5, to - centre) - std::max(-0.5, from - centre), 0.0);
  }

  const GRxRasterStroke& m_stroke;
  Corner m_start;
  double m_radius, m_length;
  double m_first, m_last;          // how far along it the centres of pixels lie that it may touch
  double m_wider;                  // is the radius at its end
  double m_share = 0;              // of it that a pixel is
  double m_right = 1, m_down = 0;  // its direction
  bool m_isSmooth;
};

}  // namespace

bool GRxHidesMarks(const GRxFrame& frame, std::size_t pixel, float depth, double reach,
                   const GRxAside::Depths& depths) {
  const float there = frame.depths[pixel];
  if (depth <= there) return false;
  if (GRxAside::IsMark(frame.asides[pixel])) return depth > there + GRxAside::BetweenMarks(depths);
  GRxAside face = GRxAside::From(frame.asides[pixel]);
  face.right = std::abs(face.right), face.down = std::abs(face.down);
  const auto most = static_cast<float>(reach);
  return depth > there + GRxAside::Between(face, {most, most, 0, GRxAside::c_coarse}, depths);
}

GRxRaster::GRxRaster(GRxFrame& frame, const GRxRasterPaint& paint, GRxLayers* layers)
    : m_frame(frame), m_paint(paint), m_layers(layers) {
  const RECT most = layers ? layers->Pixels() : CRect(0, 0, frame.width, frame.height);
  m_pixels.left = std::max(paint.left, most.left);
  m_pixels.top = std::max(paint.top, most.top);
  m_pixels.right = std::max(std::min(paint.right, most.right), m_pixels.left);
  m_pixels.bottom = std::max(std::min(paint.bottom, most.bottom), m_pixels.top);
  m_left = m_pixels.left, m_right = m_pixels.right;
  m_top = std::clamp(paint.rows.first, m_pixels.top, m_pixels.bottom);
  m_bottom = std::clamp(paint.rows.end, m_top, m_pixels.bottom);
}

void GRxRaster::Triangle(const GRxRasterVertex& first, const GRxRasterVertex& second, const GRxRasterVertex& third,
                         const GRxFloat4* color) {
  const Corner a(first);
  Corner b(second), c(third);
  const double minX = std::min(std::min(a.x, b.x), c.x), maxX = std::max(std::max(a.x, b.x), c.x);
  const double minY = std::min(std::min(a.y, b.y), c.y), maxY = std::max(std::max(a.y, b.y), c.y);
  constexpr double c_last = 1.0 / 256;  // a centre on the last corner may still count
  RECT pixels{FirstPixel(minX, m_left, m_right), FirstPixel(minY, m_top, m_bottom),
              FirstPixel(maxX + c_last, m_left, m_right), FirstPixel(maxY + c_last, m_top, m_bottom)};
  if (pixels.left >= pixels.right || pixels.top >= pixels.bottom) return;
  if (m_layers && m_layers->IsSecondRound() && !m_layers->Narrow(pixels)) return;
  const auto [left, top, right, bottom] = pixels;

  double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);  // twice; positive when clockwise on the screen
  if (!(std::abs(area) > 0) || m_paint.culling == (area > 0 ? 1 : 2)) return;
  if (area < 0) {
    std::swap(b, c);
    area = -area;
  }
  Filler filler(m_frame, m_paint, m_layers);

  Face face(a, b, c, area, color);
  const bool isNarrow = right - left <= 8;
  const Side sides[] = {{a, b, isNarrow}, {b, c, isNarrow}, {c, a, isNarrow}};
  for (std::int32_t y = top; y < bottom; ++y) {
    std::int32_t from = left, to = right;
    for (const Side& side : sides) {
      side.Narrow(y + 0.5, from, to);
      if (from >= to) break;
    }
    for (std::int32_t x = from; x < to; x += 4) filler.Fill(face, x, y, c_lanes < Splat(to - x));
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
  const std::int32_t from = FirstPixel(std::min(start, end), low, high),
                     to = FirstPixel(std::max(start, end), low, high);

  // It is measured at the foot of the pixel's centre, as wide lines are: one line then hides another along it.
  const double length2 = width * width + height * height, right = width / length2, down = height / length2;
  Filler filler(m_frame, m_paint);
  for (std::int32_t step = from; step < to; ++step) {
    const double t = (step + 0.5 - start) / length;
    const double x = steep ? a.x + width * t : step + 0.5, y = steep ? step + 0.5 : a.y + height * t;
    if (!(x >= m_left && x < m_right && y >= m_top && y < m_bottom)) continue;
    const auto weight = static_cast<float>(t);
    const auto column = static_cast<std::int32_t>(x), row = static_cast<std::int32_t>(y);
    const double along = (column + 0.5 - a.x) * right + (row + 0.5 - a.y) * down;
    const Spot at = Spot::On(first, second, std::clamp(along, 0.0, 1.0));
    if (!filler.IsCut(at)) filler.Dot(column, row, at, first.color + (second.color - first.color) * weight);
  }
}

void GRxRaster::Square(const GRxRasterVertex& center, std::int32_t size) {
  const double half = size * 0.5;
  const std::int32_t left = FirstPixel(center.x - half, m_left, m_right),
                     top = FirstPixel(center.y - half, m_top, m_bottom);
  const std::int32_t right = FirstPixel(center.x + half, m_left, m_right);
  const std::int32_t bottom = FirstPixel(center.y + half, m_top, m_bottom);
  Filler filler(m_frame, m_paint);
  for (std::int32_t y = top; y < bottom; ++y) {
    for (std::int32_t x = left; x < right; ++x)
      if (!filler.IsCut({x + 0.5, y + 0.5, center.z})) filler.Dot(x, y, Spot::On(center, center, 0), center.color);
  }
}

void GRxRaster::Specks(std::span<const GRxRasterSpeck> specks, std::int32_t size) {
  Filler filler(m_frame, m_paint);
  const double before = (size - 1) * 0.5;  // from a speck's point to its first pixel
  for (const GRxRasterSpeck& speck : specks) {
    const double x = speck.x - before + size, y = speck.y - before + size;  // not negative, so that casts round down
    if (!(x >= m_left && x < m_right + size && y >= m_top && y < m_bottom + size)) continue;
    const Spot at{speck.x, speck.y, speck.z};
    if (filler.IsCut(at)) continue;
    const auto right = static_cast<std::int32_t>(x), bottom = static_cast<std::int32_t>(y);
    const std::int32_t first = std::max(right - size, m_left), last = std::min(right, m_right);
    for (std::int32_t row = std::max(bottom - size, m_top); row < std::min(bottom, m_bottom); ++row) {
      for (std::int32_t column = first; column < last; ++column)
        if (filler.Shows(column, row, at, true)) filler.Speck(column, row, at, speck.color);
    }
  }
}

void GRxRaster::Stroke(const GRxRasterStroke& stroke, const GRxRasterStroke* before) {
  const GRxRasterVertex &a = stroke.from, &b = stroke.to;
  const Bar bar(stroke, IsSmooth());
  const double reach = bar.Reach() + Bar::c_rounding;
  double highest = std::min(a.y, b.y) - reach, lowest = std::max(a.y, b.y) + reach;
  bar.NarrowRows(highest, lowest);
  const std::int32_t top = FirstPixel(highest, m_top, m_bottom), bottom = FirstPixel(lowest, m_top, m_bottom);
  if (top >= bottom) return;  // as most dashes of a wide line that is seen from near
  const Bar earlier(before ? *before : stroke, IsSmooth());
  Filler filler(m_frame, m_paint);

  // How much of a pixel the stroke before has painted. Where that is hidden or cut away, it has not.
  const auto paintedOf = [&](std::int32_t x, std::int32_t y) {
    const double covered = before ? earlier.Coverage(x + 0.5, y + 0.5) : 0;
    if (!(covered > 0)) return 0.0;
    const auto at = Spot::On(before->from, before->to, earlier.Foot(x + 0.5, y + 0.5));
    return !filler.IsCut(at) && filler.Shows(x, y, at) ? covered : 0.0;
  };

  // Most edges of an assembly are hidden: one look at the end that shows sooner spares the rest.
  const bool mayBeHidden = m_paint.depthTest && !m_paint.hidden;
  const double nearest = std::min(a.z, b.z);
  const float soonest = filler.DepthAt(nearest);
  const GRxAside::Depths depths = m_paint.DepthsAt(nearest);
  const auto paint = [&](std::int32_t x, std::int32_t y) {
    if (mayBeHidden && GRxHidesMarks(m_frame, m_frame.At(x, y), soonest, reach, depths)) return;
    const double covered = bar.Coverage(x + 0.5, y + 0.5);
    if (!(covered > 0)) return;
    const double foot = bar.Foot(x + 0.5, y + 0.5);
    const auto at = Spot::On(a, b, foot);
    if (filler.IsCut(at)) return;
    const double painted = paintedOf(x, y);  // by the stroke before, whose own depth does not hide this one
    if (!(covered > painted) || (painted < 0.5 && !filler.Shows(x, y, at))) return;
    GRxFloat4 color = a.color + (b.color - a.color) * static_cast<float>(foot);
    const double opacity = m_paint.blends ? color[3] : 1;
    color[3] = static_cast<float>((covered - painted) * opacity / (1 - painted * opacity));
    filler.Tint(x, y, at, color, covered >= 0.5);
  };

  for (std::int32_t y = top; y < bottom; ++y) {
    double left = std::min(a.x, b.x) - reach, right = std::max(a.x, b.x) + reach;
    bar.Narrow(y + 0.5, left, right);
    const std::int32_t end = FirstPixel(right + Bar::c_rounding, m_left, m_right);
    for (std::int32_t x = FirstPixel(left - Bar::c_rounding, m_left, m_right); x < end; ++x) paint(x, y);
  }
}

void GRxRaster::Area(std::span<const GRxRasterVertex> points, std::span<const std::uint32_t> loopEnds,
                     const std::array<GRxRasterVertex, 3>& plane) {
  const auto& [a, b, c] = plane;
  const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
  if (points.empty() || !(std::abs(area) > 0)) return;
  const double zRight = ((b.z - a.z) * (c.y - a.y) - (c.z - a.z) * (b.y - a.y)) / area;
  const double zDown = ((c.z - a.z) * (b.x - a.x) - (b.z - a.z) * (c.x - a.x)) / area;

  const auto [left, right] = std::ranges::minmax(points, {}, &GRxRasterVertex::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &GRxRasterVertex::y);
  const CRect pixels =
      CRect(left.x, top.y, right.x + 1, bottom.y + 1).Intersect(CRect(m_left, m_top, m_right, m_bottom));
  if (pixels.IsEmpty()) return;
  const auto spotOf = [&](std::int32_t x, std::int32_t y) {
    return Spot{x + 0.5, y + 0.5, a.z + zRight * (x + 0.5 - a.x) + zDown * (y + 0.5 - a.y)};
  };
  const auto addSides = [&](auto& shape) {
    std::uint32_t first = 0;
    for (const std::uint32_t end : loopEnds) {
      for (std::uint32_t i = first, last = end - 1; i < end; last = i++) {
        shape.AddSide({points[last].x, points[last].y}, {points[i].x, points[i].y});
      }
      first = end;
    }
  };

  Filler filler(m_frame, m_paint);
  GRxFloat4 color = m_paint.diffuse;
  if (!IsSmooth()) {
    GRxStrokePixels strokes(pixels);
    addSides(strokes);
    for (const auto& [y, x] : strokes.Take())
      if (!filler.IsCut(spotOf(x, y))) filler.Dot(x, y, spotOf(x, y), color);
    return;
  }
  GRxCoverage coverage(pixels);
  addSides(coverage);
  const float opacity = m_paint.blends ? color[3] : 1;
  coverage.ForEach([&](std::int32_t x, std::int32_t y, float share) {
    color[3] = share * opacity;
    const Spot at = spotOf(x, y);
    if (!filler.IsCut(at) && filler.Shows(x, y, at)) filler.Tint(x, y, at, color, share >= 0.5f);
  });
}

void GRxRaster::Stamp(const GRxPicture& picture, const GRxRasterVertex& upperLeft, std::int32_t size) {
  const std::int32_t left = FirstPixel(upperLeft.x, m_left, m_right),
                     right = FirstPixel(upperLeft.x + size, m_left, m_right);
  const std::int32_t top = FirstPixel(upperLeft.y, m_top, m_bottom),
                     bottom = FirstPixel(upperLeft.y + size, m_top, m_bottom);

  // A pixel shows the texels under it: at least one, weighted by their alpha.
  const auto texels = [&](double pixel, std::int32_t count) {
    const auto first = static_cast<std::int32_t>(Within(pixel * count / size, 0, count - 1));
    return std::pair(first, static_cast<std::int32_t>(Within((pixel + 1) * count / size, first + 1, count)));
  };
  Filler filler(m_frame, m_paint);
  for (std::int32_t y = top; y < bottom; ++y) {
    const auto [firstRow, endRow] = texels(size - 1 - (y - upperLeft.y), picture.height);
    for (std::int32_t x = left; x < right; ++x) {
      const auto [first, end] = texels(x - upperLeft.x, picture.width);
      GRxFloat4 sum{};
      for (std::int32_t row = firstRow; row < endRow; ++row) {
        for (std::int32_t column = first; column < end; ++column) {
          const GRxFloat4 texel = GRxUnpackColor(Load<std::uint32_t>(picture.At(column, row)));
          sum += GRxFloat4{texel[0], texel[1], texel[2], 1} * texel[3];
        }
      }
      if (sum[3] == 0) continue;
      GRxFloat4 color = sum / sum[3];
      color[3] = sum[3] / static_cast<float>((endRow - firstRow) * (end - first));
      const Spot at{x + 0.5, y + 0.5, upperLeft.z};
      if (!filler.IsCut(at) && filler.Shows(x, y, at)) filler.Tint(x, y, at, color, color[3] >= 0.5f);
    }
  }
}
