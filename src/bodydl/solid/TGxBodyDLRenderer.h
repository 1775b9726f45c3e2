#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <span>

class GRxSlicerCapper;
class MIxDualCurrency;
class TGxBodyDLBuilder;
class TGxGraphicsContext;
class TGxPrimAttrCtx;

// Draws a solid body's display list. Part of it.
class KWTG_API TGxBodyDLRenderer {
 public:
  explicit TGxBodyDLRenderer(TGxBodyDLBuilder& builder) : m_builder(builder) {}
  virtual ~TGxBodyDLRenderer() = default;

  // What the mask (BodyDrawMask) asks for, at the level that suits the view. The capper may be null; otherwise it draws
  // the geometry sliced, and the caps follow at once or, in a realization pass, later.
  void Draw(std::int32_t mask, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper);

  // Single entities, never merged. Mode 0 draws them as they are; for a face also bit 1 its faces, 2 its edges, 8 its
  // silhouettes. False when one is not in the list. `populateItself`: an edge without a known face is filled alone.
  bool Draw(const MIxDualCurrency& identity, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
            std::int32_t mode, bool populateItself);
  bool Draw(std::span<const MIxDualCurrency> identities, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
            std::int32_t mode);

 private:
  TGxBodyDLBuilder& m_builder;
};
