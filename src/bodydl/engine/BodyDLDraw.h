#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <functional>

class BodyDLEngine;
class BodyDLSliceCapObject;
class BodyEntity;
class CRTree;
struct GRxColor;
class GRxSlicerCapper;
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

// Draws a body in as many steps as the view's styles ask for; `draw` is called for each with what is to be drawn. In a
// line drawing faces do not show, but hide what lies behind them. Hidden lines may come dashed.
KWTG_API void DrawByStyles(TGxGraphicsContext& view, std::int32_t mask, bool facesOnlyHide,
                           const std::function<void(std::int32_t mask)>& draw);

// Draws a body at a level that is filled. A capper, which may be null, draws it sliced; `closeCut` is then told what it
// is about to slice.
using CloseCut = std::function<void(BodyDLSliceCapObject& faces)>;
KWTG_API void DrawBody(BodyDLEngine& engine, std::int32_t level, std::int32_t mask, TGxGraphicsContext* graphics,
                       TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper, const CloseCut& closeCut = {});

// Draws one entity at the level that is shown. The mask counts for faces only: 0 or Faces draw the face itself from
// both sides, Silhouettes its silhouettes.
KWTG_API void DrawBodyEntity(BodyDLEngine& engine, BodyEntity& entity, std::int32_t mask, TGxGraphicsContext* graphics,
                             TGxPrimAttrCtx* attributes);

// By its own material; those of items below it may differ.
KWTG_API bool IsTransparent(const TGxDisplayListItem& item);

// The item's silhouettes only, in that colour. In context: under the attributes of the lists above too.
KWTG_API void DrawItemWithCapAttributes(TGxDisplayListItem* item, const GRxColor& color, TGxGraphicsContext* graphics,
                                        TGxPrimAttrCtx* attributes, bool inContext);

// Asks the entities that the spatial index finds for the pick, at the level that is shown.
KWTG_API void PickEntities(CRTree& index, TGxSelectionContextBase* selection, TGxDisplayListSelector* selector);
