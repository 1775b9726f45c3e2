#pragma once

#include "host/platform/Files.h"
#include "host/pointcloud/cells/OlPointFile.h"
#include "host/utility/UTx.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>

// Points all over the box from the origin to (10, 6, 3). Each has its number for a colour, which is all that tests need
// to tell which points they got; region 1 lies below a height of 1.
inline std::vector<CellPoint> ScatteredPoints(std::uint32_t count) {
  std::minstd_rand random(7);
  const auto upTo = [&](double most) { return static_cast<float>(most * random() / std::minstd_rand::max()); };
  std::vector<CellPoint> points;
  for (std::uint32_t i = 0; i < count; ++i) {
    const float x = upTo(10), y = upTo(6), z = upTo(3);
    points.push_back({x, y, z, i, z < 1});
  }
  return points;
}

using Numbers = std::vector<std::uint32_t>;

// Sorted.
template <class Points, class Test>
Numbers NumbersOf(const Points& points, Test test) {
  Numbers numbers;
  for (const auto& point : points)
    if (test(point)) numbers.push_back(point.color);
  std::sort(numbers.begin(), numbers.end());
  return numbers;
}
template <class Points>
Numbers NumbersOf(const Points& points) {
  return NumbersOf(points, [](const auto&) { return true; });
}

// A folder for the files of one test.
class CloudFiles {
 public:
  WString Write(const WString& name, std::vector<CellPoint> points, const OlGeVector3d& offset = {}) const {
    OlPointFile file{
        .id = UTxGUID::FromName(name), .offset = {offset.x, offset.y, offset.z}, .points = std::move(points)};
    EXPECT_TRUE(file.Save(folder + name));
    return folder + name;
  }
  static void Overwrite(const WString& path, std::streamoff position, std::string_view bytes) {
    std::fstream(ToNativePath(path), std::ios::in | std::ios::out | std::ios::binary).seekp(position) << bytes;
  }
  static void Cut(const WString& path, std::uintmax_t size) { std::filesystem::resize_file(ToNativePath(path), size); }

  const ScratchFolder scratch;
  const WString folder = scratch.path;
};
