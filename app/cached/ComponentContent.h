#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

#include <vector>

class AMxAssmNode;
class KWxComponentNode;
class PMxBodyNode;
class UFRxOccurrence;

// A cached leaf finds its live node by an id, among the children of the component. So whatever has none gets one that
// is free, and the definitions of sketch blocks are hung below the component, where they do not show.
void MakeContentFindable(KWxComponentNode& component);

// A body of a part, for which an assembly shows one of its own in one occurrence.
struct ReplacedBody {
  UFRxOccurrence* occurrence;  // until the assembly is edited
  std::uint32_t id;
  RSeRef<PMxBodyNode> by;
};
std::vector<ReplacedBody> ReplacedBodiesOf(const AMxAssmNode& assembly);  // loads nothing
