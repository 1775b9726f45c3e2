#pragma once

#include "host/framework/styles/FBx.h"
#include "host/geometry/BBox.h"

#include <functional>

class BLxCGSourceMeshMap;
class TGxCacheShape;
class TGxRealizationContext;
struct TGxCacheLook;

// The answer of a cached body to the actions MakeCaps and CappingMaterial. The leaf has drawn itself cut; here the cut
// is closed, from the triangles that the context brings.
//
// A walk sends MakeCaps twice. In its first capping pass the planes and colours go into the capper context, in the
// second the faces and the outline of the cut. Outside these passes, or where the graphics system makes the caps, the
// draw target is only told how to slice the body's list.

struct CachedBody {
  BBox box;  // in its own frame
  FBx::BodyType type = FBx::Surface;
  FBx::BodyUse use = FBx::Normal;
  const TGxCacheShape* shape = nullptr;                    // may be null
  std::function<TGxCacheLook()> look;                      // in which the shape is drawn here
  std::function<BLxCGSourceMeshMap&()> sourceMeshes = {};  // a mesh body has none
};

// The context has a render context, and that a view. Only the first knows CappingMaterial.
void RealizeCapsOfBody(const CachedBody& body, TGxRealizationContext& context);
void RealizeCapsOfMeshBody(const CachedBody& body, TGxRealizationContext& context);
