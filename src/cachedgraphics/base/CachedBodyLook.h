#pragma once

#include "host/scene/retained/TGxCacheShape.h"

class TGxRenderContext;
class TGxSceneNode;
struct BodyKind;
struct CapColors;
struct TGxCacheLeaf;

// A shape has the colours that its part gave it. What an assembly or a view says of one occurrence is laid over them by
// the rules of live bodies. The owner, which may be null, is the cached part: its own colour is in the shape already.
TGxCacheLook LookOfCachedBody(const TGxCacheLeaf& leaf, const BodyKind& kind, const TGxSceneNode* owner,
                              TGxRenderContext& render);
TGxCacheLook LookOfCachedMesh(const TGxCacheLeaf& leaf, const TGxSceneNode* part, const TGxRenderContext& render);

// Of what closes a shape that is drawn in that look.
CapColors CapColorsOf(const TGxCacheShape& shape, const TGxCacheLook& look, const TGxGraphicsContext& view);
