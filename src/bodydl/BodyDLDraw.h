#pragma once

#include "framework/Export.h"

#include <cstdint>

class BodyDLEngine;
class CRTree;
struct GRxColor;
class TGxDisplayListItem;
class TGxDisplayListSelector;
class TGxGraphicsContext;
class TGxPrimAttrCtx;
class TGxSelectionContextBase;

// What is drawn of a body: several at once.
struct BodyDrawMask {
  enum EMask : std::int32_t {
    Faces = 1,
    Edges = 2,
    Vertices = 4,  // T-spline bodies only
    Silhouettes = 8,
    SliceOutline = 16,  // where a section plane cuts the faces
  };
};

// The item's silhouettes only, in that colour. In context: under the attributes of the lists above too.
KWTG_API void DrawItemWithCapAttributes(TGxDisplayListItem* item, const GRxColor& color, TGxGraphicsContext* graphics,
                                        TGxPrimAttrCtx* attributes, bool inContext);

// That of the edge list; black without one.
KWTG_API GRxColor SilhouetteColor(BodyDLEngine& engine);

// Asks the entities that the spatial index finds for the pick, at the level that is shown.
KWTG_API void PickEntities(CRTree& index, TGxSelectionContextBase* selection, TGxDisplayListSelector* selector);
