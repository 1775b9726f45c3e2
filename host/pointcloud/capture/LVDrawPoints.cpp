#include "host/pointcloud/capture/LVDrawPoints.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/graphics/values/GRxPointCloud.h"
#include "host/pointcloud/capture/ALVQuery.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace {

using Share = ALVQuery::Share;

// --- How many points of each cell ------------------------------------------------------------------------------------

constexpr double c_pointsPerPixel = 4;     // at the finest level
constexpr double c_mostLayers = 2;         // of so many on average, however many cells cover each other
constexpr double c_cheapPoints = 300'000;  // so many are drawn there however small the cloud appears

constexpr int c_tiles = 64;  // of the picture, each way

// The tiles that a box meets, at least one. The last ones lie before `right` and `bottom`.
struct TileRect {
  int left, top, right, bottom;
  double count;  // with those beside the picture
};

// A number for each tile. Many tiles take no longer than one.
class TileNumbers {
 public:
  void Add(const TileRect& rect, double number) {  // to each, where it stands after SumUp
    At(rect.left, rect.top) += number, At(rect.right, rect.bottom) += number;
    At(rect.right, rect.top) -= number, At(rect.left, rect.bottom) -= number;
  }
  void SumUp() {  // each becomes the sum of all up to its column and row
    for (int y = 0; y <= c_tiles; ++y) {
      for (int x = 1; x <= c_tiles; ++x) At(x, y) += At(x - 1, y);
      for (int x = 0; x <= c_tiles && y > 0; ++x) At(x, y) += At(x, y - 1);
    }
  }
  double Mean(const TileRect& rect) const {  // of what stood there before SumUp
    const auto before = [this](int x, int y) { return x > 0 && y > 0 ? m_numbers[y - 1][x - 1] : 0; };
    return (before(rect.right, rect.bottom) - before(rect.left, rect.bottom) - before(rect.right, rect.top) +
            before(rect.left, rect.top)) /
           ((rect.right - rect.left) * (rect.bottom - rect.top));
  }
  double& At(int x, int y) { return m_numbers[y][x]; }

 private:
  std::array<std::array<double, c_tiles + 1>, c_tiles + 1> m_numbers{};
};

// Measures boxes in pixels.
class Screen {
 public:
  explicit Screen(GRxDrawTarget& target)
      : m_toEye(target.GetCamera().GetViewingMatrix() * target.GetModelingMatrix()),
        m_projection(target.GetCamera().GetProjectionMatrix()),
        m_isPerspective(target.GetCamera().GetProjectionType() == GRxCamera::Perspective),
        m_pixelsPerUnit(std::abs(m_projection(0, 0)) * target.GetViewport().Width() / 2),
        m_pixels(static_cast<double>(target.GetViewport().Width()) * target.GetViewport().Height()) {}

  OlGeMatrix3d ToCube() const { return m_projection * m_toEye; }
  double PixelsOfTile() const { return m_pixels / (c_tiles * c_tiles); }

  // Of its outline, but no less than 1, and a wall seen from its edge keeps a part of its size.
  double Area(const BBox& box) const {
    constexpr double c_fromTheEdge = 0.1, c_largest = 1e12;
    const OlGeVector3d size = box.max - box.min, centre = (m_toEye * box.Center()).asVector();
    const OlGeVector3d x = m_toEye * OlGeVector3d(size.x, 0, 0), y = m_toEye * OlGeVector3d(0, size.y, 0),
                       z = m_toEye * OlGeVector3d(0, 0, size.z);
    const OlGeVector3d sight = m_isPerspective ? OlGeVector3d(centre).normalize() : OlGeVector3d::kZAxis;
    double area = 0;
    for (const OlGeVector3d& face : {x.crossProduct(y), y.crossProduct(z), z.crossProduct(x)})
      area += std::max(std::abs(face.dotProduct(sight)), c_fromTheEdge * face.length());

    const double length = (x + y + z).length();
    const double scale = m_pixelsPerUnit / (m_isPerspective ? std::max(-centre.z, length / 2) : 1);
    return std::fmin(std::fmax(std::fmax(area * scale * scale, length * scale), 1), c_largest);
  }

  TileRect TilesOf(const BBox& box) const {
    constexpr double c_farAway = 1e6;
    const BBox onScreen = OnScreen(box);
    const auto tileAt = [](double inCube) {
      return std::fmin(std::fmax(std::floor((inCube + 1) / 2 * c_tiles), -c_farAway), c_farAway);
    };
    const auto within = [](double tile, int first) {
      return static_cast<int>(std::clamp<double>(tile, first, first + c_tiles - 1));
    };
    const double left = tileAt(onScreen.min.x), right = tileAt(onScreen.max.x) + 1;
    const double top = tileAt(onScreen.min.y), bottom = tileAt(onScreen.max.y) + 1;
    return {within(left, 0), within(top, 0), within(right, 1), within(bottom, 1), (right - left) * (bottom - top)};
  }

 private:
  // In the cube from -1 to 1. A box beside the eye may be anywhere there.
  BBox OnScreen(const BBox& box) const {
    BBox onScreen;
    for (int i = 0; i < 8; ++i) {
      const OlGePoint3d corner = m_toEye * OlGePoint3d(i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y,
                                                       i & 4 ? box.max.z : box.min.z);
      if (m_isPerspective && corner.z >= 0) return {{-1, -1, 0}, {1, 1, 0}};
      onScreen.Extend(m_projection * corner);
    }
    return onScreen;
  }

  OlGeMatrix3d m_toEye, m_projection;
  bool m_isPerspective;
  double m_pixelsPerUnit;  // at distance 1
  double m_pixels;
};

// What a view may show of a cell.
struct Part {
  double area;   // of the whole cell, in pixels
  double most;   // of its points, at the finest level
  double share;  // of them that crops and hidden regions leave
  TileRect tiles;
  bool isGuess = false;  // until its first points are loaded, which tell the share
};

// A thin slice of a cell may have as many pixels as the cell, but few of its points.
Part Measure(const OlCell& cell, const Screen& screen, const LVSieve& kept, const ALVQuery& query) {
  const auto atMost = [&](double area) { return std::min<double>(cell.count, area * c_pointsPerPixel); };
  const double area = screen.Area(cell.Box());
  Part whole{area, atMost(area), 1, screen.TilesOf(cell.Box())};
  if (kept.Cover(cell) == OlCover::All) return whole;
  const BBox slice = kept.Crop(cell.Box());
  if (slice.IsEmpty()) return whole;
  const LVCellCache::Points points = query.Loaded(cell);
  whole.isGuess = !points;
  if (whole.isGuess) return whole;

  constexpr std::size_t c_sample = 256;  // the first points are an even sample of all
  std::vector<std::uint8_t> marks;
  kept.Mark(cell, std::span(*points).first(std::min(points->size(), c_sample)), marks);
  const auto shown = std::ranges::count(marks, 1);
  if (shown == 0 && kept.HidesAll(cell.regions)) return whole;
  const double share = (1.0 + shown) / (1.0 + marks.size());
  return {area, std::max(whole.most, atMost(screen.Area(slice) / share)), share, screen.TilesOf(slice)};
}

// How cells cover each other.
struct Layers {
  Layers(const std::vector<Part>& parts, double pixelsOfTile) {
    constexpr double c_nothing = 1e-6;  // but for rounding
    TileNumbers layers, shares;
    for (const Part& part : parts) layers.Add(part.tiles, std::min(part.area / part.tiles.count / pixelsOfTile, 1.0));
    layers.SumUp();
    for (int y = 0; y < c_tiles; ++y)
      for (int x = 0; x < c_tiles; ++x) {
        if (layers.At(x, y) > c_nothing) covered += pixelsOfTile;
        shares.At(x, y) = 1 / std::max(layers.At(x, y), 1.0);
      }
    shares.SumUp();
    for (const Part& part : parts) shareOfPixels.push_back(shares.Mean(part.tiles));
  }

  double covered = 0;                 // pixels, and a few more at the edges
  std::vector<double> shareOfPixels;  // for each cell: 1 where it is alone
};

// The fraction of the finest picture's points that is drawn now.
double Fineness(GRxPointCloud& cloud) {
  // By the navigation level: at rest; slow, very slow, fast, very fast and middling frames.
  constexpr double c_whileNavigating[] = {1, 1.0 / 8, 1.0 / 16, 1.0 / 3, 1.0 / 2, 1.0 / 4};
  return c_whileNavigating[std::min(cloud.GetNavigationLevel(), 5u)] * std::exp2(-0.5 * cloud.GetLevelOfDetail());
}

// What a cell may get: so much for each unit of its weight, as all others do.
struct Claim {
  double most, weight;
};

void HandOut(double allowance, const std::vector<Claim>& claims, std::vector<Share>& shares) {
  double weight = 0, left = 0;
  for (const Claim& claim : claims) weight += claim.weight, left += claim.most;
  std::vector<std::size_t> leastFirst(claims.size());
  std::iota(leastFirst.begin(), leastFirst.end(), 0);
  std::ranges::sort(leastFirst, {}, [&](std::size_t i) { return claims[i].most / claims[i].weight; });
  for (const std::size_t i : leastFirst) {
    const Claim& claim = claims[i];
    const double fair = allowance >= left ? claim.most : allowance * claim.weight / std::max(weight, claim.weight);
    shares[i].wanted = static_cast<std::uint32_t>(std::round(std::min(claim.most, fair)));
    allowance -= shares[i].wanted;
    weight -= claim.weight;
    left -= claim.most;
  }
}

// Gives all cells the same number of points a pixel, as far as they have them. When that is more than a frame may have,
// cells that cover each other share what their pixels get.
void Allot(std::vector<Share>& shares, const std::vector<Part>& parts, const Layers& layers, double fineness,
           double budget) {
  double all = 0, finest = 0, shown = 0;
  for (const Share& share : shares) all += share.cell->count;
  for (const Part& part : parts) finest += part.most, shown += part.most * part.share;
  const double byScreen = finest * std::min(1.0, layers.covered * c_pointsPerPixel * c_mostLayers / shown);
  const double allowance = std::floor(std::min({budget, all, std::max(byScreen, c_cheapPoints)}) * fineness);

  std::vector<Claim> claims;
  for (std::size_t i = 0; i < parts.size(); ++i)
    if (allowance >= std::floor(finest)) claims.push_back({static_cast<double>(shares[i].cell->count), parts[i].most});
    else claims.push_back({parts[i].most, parts[i].area * layers.shareOfPixels[i]});
  HandOut(allowance, claims, shares);
}

// --- In which colours ------------------------------------------------------------------------------------------------

// What the crop that is being placed would remove.
LVFilterPtr AboutToBeCropped(GRxPointCloud& cloud) {
  std::array<OlGePoint3d, 8> corners;  // once around one end, then around the other
  OlGePoint3d centre;
  for (std::uint32_t i = 0; i < corners.size(); ++i) {
    corners[i] = OlGePoint3d::kOrigin + cloud.GetClipCorner(i);
    centre = centre + cloud.GetClipCorner(i) / 8;
  }
  const bool removesInside = cloud.IsPreviewKeepOutside();
  auto removed = std::make_unique<LVMultiSpatialFilter>(removesInside ? LVMultiSpatialFilter::KeptByAll
                                                                      : LVMultiSpatialFilter::KeptByAny);
  constexpr int c_faces[6][3] = {{0, 1, 4}, {1, 2, 5}, {2, 3, 6}, {3, 0, 7}, {0, 1, 2}, {4, 5, 6}};
  for (const auto& [a, b, c] : c_faces) {
    const OlHalfSpace inside = OlHalfSpace::Through(corners[a], corners[b], corners[c], centre);
    removed->addFilter(new LVPlaneSpatialFilter(removesInside ? inside : inside.Other()));
  }
  return LVFilterPtr(removed.release());
}

// A point as draw targets take it.
struct Dot {
  float x, y, z;
  std::uint32_t color;
};

// Points keep their own colours unless they are selected, highlighted or about to be cropped.
class Colors {
 public:
  Colors(GRxPointCloud& cloud, const ILVData& data) {
    const GRxPointCloudStyle& style = cloud.GetStyle();
    m_selection = PointColor(PointColorBytes(style.GetColor()));
    for (std::int32_t scan = 0; scan < data.getScanCount(); ++scan)
      m_isScanSelected.push_back(style.GetMode() == GRxPointCloudStyle::Selection ||
                                 cloud.GetScanHighlight(data.getScanInfo(scan)->id.c_str()));
    for (std::uint8_t slot = 0; slot < m_ofRegions.size(); ++slot) {
      if (!cloud.IsRegionSlotHighlighted(slot)) continue;
      m_highlightedBits |= OlCell::RegionBit(slot);
      m_ofRegions[slot] = PointColor(cloud.GetRegionSlotColor(slot));
    }
    if (style.GetFlags() & GRxPointCloudStyle::CropPreview) m_cropped = AboutToBeCropped(cloud);
  }

  // The dots are the share's points, one by one.
  void Paint(const Share& share, std::span<Dot> dots) {
    const std::span<const CellPoint> points = share.Points();
    const OlCover selected = m_isScanSelected[share.scan] ? OlCover::All
                             : m_cropped                  ? m_cropped->cover(share.cell->Box())
                                                          : OlCover::None;
    if (share.cell->regions & m_highlightedBits)
      for (std::size_t i = 0; i < dots.size(); ++i)
        if (const std::uint32_t region = points[i].region; region < m_ofRegions.size() && m_ofRegions[region])
          dots[i].color = m_ofRegions[region];
    if (selected == OlCover::None) return;
    m_marks.assign(dots.size(), 1);
    if (selected == OlCover::Some) m_cropped->checkPointList(share.cell->Box(), points, m_marks.data());
    for (std::size_t i = 0; i < dots.size(); ++i)
      if (m_marks[i]) dots[i].color = m_selection;
  }

 private:
  std::uint32_t m_selection;
  std::vector<bool> m_isScanSelected;
  std::array<std::uint32_t, 64> m_ofRegions{};  // by slot; 0 unless it is highlighted
  std::uint64_t m_highlightedBits = 0;
  LVFilterPtr m_cropped;  // null without a preview
  std::vector<std::uint8_t> m_marks;
};

// --- How large -------------------------------------------------------------------------------------------------------

// In pixels: where points lie thin they grow until they overlap enough to close the surface.
double PointSize(const GRxPointCloudStyle& style, double area, std::size_t points) {
  constexpr double c_layers = 7;  // scattered at random they miss one pixel in a thousand
  const double spacing = std::sqrt(c_layers * area / static_cast<double>(points));
  return std::fmax(std::fmin(spacing * style.GetPointSize(), style.GetLargestPointSize()),
                   style.GetSmallestPointSize());
}

// Draws points of a size between two whole ones: as many of the larger as cover the same area.
class SizedDots {
 public:
  explicit SizedDots(GRxDrawTarget& target) : m_target(target), m_state(&target, GRxState::LineStyle) {}

  void Draw(std::span<const Dot> dots, double size, bool areAll) {
    const double whole = std::floor(size), share = (size * size - whole * whole) / (2 * whole + 1);
    const auto larger = static_cast<std::size_t>(std::ceil(share * static_cast<double>(dots.size())));
    DrawEqual(dots.first(larger), whole + 1, areAll);
    DrawEqual(dots.subspan(larger), whole, areAll);
  }

 private:
  void DrawEqual(std::span<const Dot> dots, double size, bool areAll) {
    if (dots.empty()) return;
    if (size != std::exchange(m_size, size))
      m_target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, static_cast<float>(size)));
    m_target.DrawRawPointCloudBuffer(dots.data(), static_cast<std::uint32_t>(dots.size()), areAll);
  }

  GRxDrawTarget& m_target;
  GRxPushedState m_state;
  double m_size = 0;  // of the points drawn last
};

}  // namespace

std::uint32_t LVDrawPoints(GRxDrawTarget& target, GRxPointCloudDrawParameters& parameters) {
  ALVQuery* query = parameters.GetQuery();
  GRxPointCloud* cloud = parameters.GetPointCloud();
  if (!query || !cloud) return 0;

  const Screen screen(target);
  const LVSieve kept = query->Sieve();
  LVSieve inView = query->Sieve();
  inView.Narrow(screen.ToCube(), BBox({-1, -1, -1}, {1, 1, 1}), false);
  const auto* display = dynamic_cast<GRxDisplay*>(target.GetDevice());
  const HWND window = display ? display->GetWindow() : nullptr;
  const std::uint32_t budget = cloud->GetPointBudget();

  std::vector<Part> parts;
  const auto ask = [&]() -> const std::vector<Share>& {
    std::vector<Share> shares = query->CellsIn(inView);
    parts.clear();
    for (const Share& share : shares) parts.push_back(Measure(*share.cell, screen, kept, *query));
    Allot(shares, parts, Layers(parts, screen.PixelsOfTile()), Fineness(*cloud), budget);
    return query->Draw({window, parameters.GetScenePath()}, std::move(shares), budget,
                       window ? LVCellCache::Patience::None : LVCellCache::Patience::Waits);
  };
  const std::vector<Share>* asked = &ask();
  if (!window && std::ranges::any_of(parts, &Part::isGuess)) asked = &ask();  // a window is drawn again
  const std::vector<Share>& loaded = *asked;

  const GRxPointCloudStyle style = cloud->GetStyle();
  Colors colors(*cloud, *query->GetData());
  SizedDots sized(target);
  std::vector<Dot> dots(OlCell::c_mostPoints);
  std::vector<std::uint8_t> marks;
  std::uint32_t drawn = 0;
  for (std::size_t i = 0; i < loaded.size(); ++i) {
    const Share& share = loaded[i];
    const std::span<const CellPoint> points = share.Points();
    if (points.empty()) continue;
    std::ranges::transform(points, dots.begin(), [](const CellPoint& p) { return Dot{p.x, p.y, p.z, p.color}; });
    colors.Paint(share, std::span(dots).first(points.size()));

    auto count = static_cast<std::uint32_t>(points.size());
    if (kept.Cover(*share.cell) != OlCover::All) {
      kept.Mark(*share.cell, points, marks);
      count = 0;
      for (std::size_t k = 0; k < points.size(); count += marks[k++]) dots[count] = dots[k];
    }
    sized.Draw(std::span(dots).first(count), PointSize(style, parts[i].area, points.size()),
               points.size() == share.cell->count);
    drawn += count;
  }
  return drawn;
}
