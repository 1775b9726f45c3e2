/*
 * Hands out bridges through a replaceable maker, and null until one is set.
 */
#include "host/scene/retained/TGxSpatialDBFactory.h"

TGxSpatialDBFactory::Maker TGxSpatialDBFactory::s_maker;

std::unique_ptr<TGxSpatialDBBridge> TGxSpatialDBFactory::CreateSpatialDBBridge(std::int32_t kind,
                                                                               std::int32_t capacity) {
  // Calling an empty std::function throws, hence the test.
  return s_maker ? s_maker(kind, capacity) : nullptr;
}
