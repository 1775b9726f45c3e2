#pragma once

#include <cstdint>
#include <vector>

// The triangles that the graphics system retains for one node.
struct TGxQVRRenderItemData {
  struct Item {
    std::vector<float> coordinates;  // x, y, z of each point
    std::vector<std::uint32_t> indices;
  };
  std::vector<Item> items;
};
