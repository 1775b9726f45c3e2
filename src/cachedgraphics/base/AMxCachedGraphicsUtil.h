#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>

class TGxSceneNode;

namespace AMxCachedGraphicsUtil {

// The first child with that node id. Empty without one, and for a node that is no group.
KWTG_API RSeRef<TGxSceneNode> GetSubNode(RSeRef<TGxSceneNode> node, std::int32_t id);

}  // namespace AMxCachedGraphicsUtil
