/*
 * Describes a hall as painted surfaces, samples them and writes the points to disk. Surfaces lists
 * what stands in the hall, Points samples that list and cuts off what lies behind the slanting
 * wall, and both writers start from Points, so that for one count they hold the same points. The
 * outline of the walls serves the surfaces as well as the planes that Walls answers.
 */
#include "app/pointcloud/ScannedHall.h"

#include "app/pointcloud/ScannedSurfaces.h"
#include "host/pointcloud/capture/LVProjectFile.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

using namespace scanned;

namespace {

constexpr double c_height = 6, c_noise = 0.005;
constexpr OlGePoint3d c_outline[] = {{0, 0, 0}, {0, 12, 0}, {12, 12, 0}, {18, 9, 0}};  // along the walls
constexpr OlGePoint3d c_stations[ScannedHall::c_scanCount] = {{3, 5, 1.6}, {9, 7, 1.6}, {15, 4, 1.6}};
constexpr OlGeVector3d c_up = OlGeVector3d::kZAxis;

Color Floor(double x, double y) {
  const bool isLane = Between(y, 1.0, 1.12) || Between(y, 2.4, 2.52);
  return isLane ? 0xE8BE28 : InStripe(x, 3, 0.04) || InStripe(y, 3, 0.04) ? 0x74767A : 0xA6A8AA;
}

Color Wall(double along, double up) {
  // Windows recur every 3 m and are 1.8 m wide: from 0.6 to 2.4, from 3.6 to 5.4 and so on. The
  // shift is 2.4 rather than -0.6 because fmod keeps the sign of its first argument, and a
  // negative remainder would count as inside the stripe.
  if (Between(up, 3.9, 5.4) && InStripe(along + 2.4, 3, 1.8))
    return InStripe(along, 0.6, 0.05) || InStripe(up - 3.9, 0.5, 0.05) ? 0x40464C : 0xA8D0E8;
  // Courses are 0.15 high, and every other one has its upright joints moved by half a brick: at a
  // height of 0.1 they start at 0.2, 0.6 and so on, at a height of 0.2 they start at 0, 0.4 and so
  // on.
  const bool isJoint = InStripe(up, 0.15, 0.02) || InStripe(along + (InStripe(up, 0.3, 0.15) ? 0.2 : 0), 0.4, 0.02);
  return up > 1.5 ? 0xE6DFCE : isJoint ? 0xCFC4B4 : 0xAE5F46;
}

Color WallWithGate(double along, double up) {
  if (Between(along, 1.6, 4.6) && up < 3) return InStripe(up, 0.25, 0.04) ? 0x40525C : 0x6C8794;
  return Wall(along, up);
}

Color Boards(double, double across) { return InStripe(across, 0.2, 0.025) ? 0x7A5630 : 0xCFA264; }

std::vector<Surface> Surfaces() {
  std::vector<Surface> all{{{0, 0, 0}, {18, 0, 0}, {0, 12, 0}, Floor}};
  for (int i = 0; i < 3; ++i)
    all.push_back({c_outline[i], c_outline[i + 1] - c_outline[i], c_up * c_height, i == 2 ? WallWithGate : Wall});
  for (const double x : {6.0, 12.0})
    for (const double y : {3.2, 9.0}) AddBlock(all, {x - 0.15, y, 0}, {0.3, 0.3, c_height}, Plain(0x5C8A6A), 0);

  const auto pipe = [&](OlGePoint3d from, OlGeVector3d along, OlGeVector3d radius, Color color) {
    all.push_back({from, along, radius, Plain(color), ScannedHall::Pipes, true});
  };
  for (const auto& [z, color] : {std::pair<double, Color>{3.0, 0xB4B8BE}, {3.4, 0x8E949C}}) {
    pipe({0.3, 0, z}, {0, 11.7, 0}, c_up * 0.11, color);
    pipe({0.3, 11.7, z}, {11.2, 0, 0}, c_up * 0.11, color);
  }
  pipe({11.5, 11.7, 0}, c_up * 3.5, {0.11, 0, 0}, 0x8E949C);
  pipe({1.5, 10.5, 0}, c_up * 2.6, {0.8, 0, 0}, 0xC4C8CE);  // a tank

  for (const OlGePoint3d corner :
       {OlGePoint3d(14.4, 3.4, 0), {15.8, 3.4, 0}, {15.8, 4.8, 0}, {15.8, 4.8, 1}, {1, 3.4, 0}})
    AddBlock(all, corner, {1.2, 1.2, 1}, Boards, ScannedHall::Stores);
  return all;
}

LVRegionInfo Region(ScannedHall::ERegion region, const WString& name, std::uint8_t red, std::uint8_t green,
                    std::uint8_t blue) {
  return {LVIdOf(ScannedHall::RegionId(region)), name, red, green, blue, true, true, region};
}

// Writes a scan or a project.
template <class File>
WString Written(File&& file, const WString& path) {
  if (!file.Save(path)) throw std::system_error(errno, std::generic_category(), "cannot write " + ToUtf8(path));
  return path;
}

}  // namespace

UTxGUID ScannedHall::ScanId(std::int32_t scan) { return UTxGUID::FromName(Format(u"hall scan %d", scan)); }
UTxGUID ScannedHall::RegionId(ERegion region) { return UTxGUID::FromName(Format(u"hall region %u", region)); }

std::array<OlGePlane, 3> ScannedHall::Walls() {
  const auto wall = [](int i, double share, double up) {
    const OlGeVector3d along = c_outline[i + 1] - c_outline[i];
    // In the order of the outline, the cross product with up points into the hall: for the left
    // wall, (0, 12, 0) x (0, 0, 1) gives +x. Reversing the outline would turn all three planes
    // round.
    return OlGePlane(c_outline[i] + along * share + c_up * up, along.crossProduct(c_up).normalize());
  };
  return {wall(0, 0.6, 4.8), wall(1, 0.5, 4.8), wall(2, 0.55, 4.4)};
}

std::vector<CellPoint> ScannedHall::Points(std::size_t count) {
  const OlGePlane slanting = Walls()[2];  // the floor ends there
  // The margin of 10 mm spares the wall's own points, which lie up to 5 mm behind it, while the
  // floor's corner at (18, 12) is 2.7 m behind it and goes. Sample replaces what is refused, so
  // the count is still met.
  return Sample(Surfaces(), count, c_noise,
                [&](const OlGePoint3d& point) { return slanting.signedDistanceTo(point) > -2 * c_noise; });
}

WString ScannedHall::WriteScan(const WString& folder, std::size_t count) {
  return Written(OlPointFile{.id = ScanId(0), .points = Points(count)}, folder + u"hall.pts");
}

WString ScannedHall::WriteProject(const WString& folder, std::size_t count) {
  std::array<OlPointFile, c_scanCount> files;
  for (const CellPoint& point : Points(count)) {
    const auto distance = [&](const OlGePoint3d& station) { return station.distanceTo(point.Point()); };
    // A tie goes to the earlier station. The point is copied whole, with its region.
    files[std::ranges::min_element(c_stations, {}, distance) - c_stations].points.push_back(point);
  }

  LVProjectFile project{{}, {Region(Pipes, u"Pipes", 235, 60, 30), Region(Stores, u"Stores", 40, 170, 70)}};
  for (std::int32_t scan = 0; scan < c_scanCount; ++scan) {
    const auto [x, y, z] = c_stations[scan];
    const WString name = Format(u"station%d.pts", scan + 1);
    files[scan].id = ScanId(scan);
    Written(files[scan], folder + name);
    project.scans.push_back({LVIdOf(ScanId(scan)), Format(u"Station %d", scan + 1), name, true, false, {x, y, z}});
  }
  // Comes last, so that a project is written only after all the scans that it names.
  return Written(project, folder + u"hall.lvp");
}
