#pragma once

#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"

// The weld beads of a weldment in a cached scene, below a KWxCachedGraphicsWeldBeadInstanceNode.
class KWTG_API KWxCachedGraphicsWeldBeadNode : public AMxCachedGraphicsComponentNode {
  RSE_CLASS(KWxCachedGraphicsWeldBeadNode)
 public:
  bool Update(bool full) override;
};
