/*
 * Builds the table from blocks and single rectangles, then samples them and saves the points as
 * one scan. The blocks of the table rise 1.2 from the bottom of the slots at z = -1.2, which puts
 * their top at 0.
 */
#include "app/pointcloud/ScannedTable.h"

#include "app/pointcloud/ScannedSurfaces.h"

using namespace scanned;

static Color Milled(double along, double) { return InStripe(along, 2.4, 1.2) ? 0xB9BDC2 : 0xB0B4BA; }
static Color Warning(double along, double across) { return InStripe(along + across, 3, 1.5) ? 0xE8BE28 : 0x34363A; }

bool WriteScannedTable(const WString& path, std::size_t count) {
  constexpr double c_length = 36, c_land = 4.8, c_slot = 1.5, c_slotDepth = 1.2, c_noise = 0.02;
  constexpr OlGePoint3d c_corner{-18, -15, -c_slotDepth};
  std::vector<Surface> all;
  for (int i = 0; i < 5; ++i) {
    const OlGePoint3d land = c_corner + OlGeVector3d(0, i * (c_land + c_slot), 0);
    AddBlock(all, land, {c_length, c_land, c_slotDepth}, Milled);
    // The bottom of the slot before this land: the second land starts at y = -8.7, and its slot
    // runs from there back to -10.2, where the first land ends.
    if (i > 0) all.push_back({land, {c_length, 0, 0}, {0, -c_slot, 0}, Plain(0x4A4D52)});
  }
  all.push_back({c_corner, {c_length, 0, 0}, {0, 0, -2}, Plain(0x5C8A6A)});
  all.push_back({c_corner + OlGeVector3d(c_length, 0, 0), {0, 30, 0}, {0, 0, -2}, Plain(0x5C8A6A)});
  AddBlock(all, {-18, 13.5, 0}, {c_length, 1.5, 3}, Warning);
  for (const double y : {-4.4, 1.9}) {
    AddBlock(all, {-15, y, 0}, {5, 2.5, 1.6}, Plain(0x555A62));
    all.push_back({{-12.5, y + 1.25, 1.6}, {0, 0, 1.8}, {0.5, 0, 0}, Plain(0x8E949C), 0, true});
  }
  return OlPointFile{.id = UTxGUID::FromName(u"table scan"), .points = Sample(all, count, c_noise)}.Save(path);
}
