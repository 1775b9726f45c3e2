#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"

#include <optional>

class KWxComponentNode;
class RDxComponent;

// Both are in the frame of the component.

// Of the bodies in it or below it; empty without any. Reads no file: what is not in memory counts as it was saved.
BBox BoundsOf(const RSeRef<RDxComponent>& component);

// Of all solid bodies in it or below it, hidden ones too, as if of one material; none without any. Reads the parts.
std::optional<OlGePoint3d> CentroidOf(KWxComponentNode& component);
