#pragma once

#include "host/scene/retained/TGxSpatialDBBridge.h"

#include <functional>
#include <memory>

// Makes bridges to the graphics system's spatial databases.
class TGxSpatialDBFactory {
 public:
  // Null while no graphics system retains scenes.
  static std::unique_ptr<TGxSpatialDBBridge> CreateSpatialDBBridge(std::int32_t kind, std::int32_t capacity);

  using Maker = std::function<std::unique_ptr<TGxSpatialDBBridge>(std::int32_t kind, std::int32_t capacity)>;
  static Maker s_maker;  // the graphics system's
};
