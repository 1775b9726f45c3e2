#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <functional>

class BodyDLEngine;
class BodyEntity;
class CRTree;
struct GRxColor;
class GRxSliceCapObject;
class GRxSlicerCapper;
class TGxDisplayList;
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

// What the view's render styles ask for.
KWTG_API std::int32_t BodyDrawMaskOf(const TGxGraphicsContext& graphics);

// The lists that show a level: the merged ones once it is merged. Null before the body has any.
KWTG_API TGxDisplayList* DrawnFaces(const BodyDLEngine& engine, std::int32_t level);
KWTG_API TGxDisplayList* DrawnEdges(const BodyDLEngine& engine, std::int32_t level);

// Draws a body at a level that is filled. A capper, which may be null, draws it sliced. Whoever closes the cut draws
// the sliced faces too, with DrawSlicedFaces.
using DrawClosedFaces = std::function<void(TGxDisplayList& faces)>;
KWTG_API void DrawBody(BodyDLEngine& engine, std::int32_t level, std::int32_t mask, TGxGraphicsContext* graphics,
                       TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper, const DrawClosedFaces& drawClosed = {});

// From both sides where the planes cut them, since a cut may show the inside of the body.
KWTG_API void DrawSlicedFaces(GRxSlicerCapper& capper, GRxSliceCapObject& faces, TGxGraphicsContext* graphics,
                              TGxPrimAttrCtx* attributes);

// The lines in which the capper's planes cut the triangles of a list. In context: under the attributes of the lists
// above too.
KWTG_API void BodyDLDrawSliceOutline(GRxSlicerCapper* capper, TGxDisplayList* list, const GRxColor& color,
                                     TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, bool inContext);

// Draws one entity at the level that is shown. The mask counts for faces only: 0 or Faces draw the face itself from
// both sides, Silhouettes its silhouettes.
KWTG_API void DrawBodyEntity(BodyDLEngine& engine, BodyEntity& entity, std::int32_t mask, TGxGraphicsContext* graphics,
                             TGxPrimAttrCtx* attributes);

// By its own material; those of items below it may differ.
KWTG_API bool IsTransparent(const TGxDisplayListItem& item);

// The item's silhouettes only, in that colour: of all its faces as one surface, without sharp edges where those are
// drawn beside them. In context: under the attributes of the lists above too.
KWTG_API void DrawItemWithCapAttributes(TGxDisplayListItem* item, const GRxColor& color, TGxGraphicsContext* graphics,
                                        TGxPrimAttrCtx* attributes, bool inContext);

// Asks the entities that the spatial index finds for the pick, at the level that is shown.
KWTG_API void PickEntities(CRTree& index, TGxSelectionContextBase* selection, TGxDisplayListSelector* selector);
