#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"

#include <optional>

class KWxComponentNode;
class RDxComponent;

// In the frame of the component.

// Of the bodies and meshes in it or below it, hidden ones too; empty without any. The first reads no file: what is not
// in memory counts as it was saved. The second reads the parts, so its answer does not depend on what has been seen.
BBox BoundsOf(const RSeRef<RDxComponent>& component);
BBox FullBoundsOf(KWxComponentNode& component);

// Of all solid bodies in it or below it, hidden ones too, as if of one material; none without any. Reads the parts.
std::optional<OlGePoint3d> CentroidOf(KWxComponentNode& component);
