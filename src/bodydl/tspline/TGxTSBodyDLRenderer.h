#pragma once

#include "framework/core/Export.h"

#include <cstdint>

class GRxSlicerCapper;
struct OlGePoint3d;
class TGxDLSelectionContext;
class TGxDisplayListSelector;
class TGxGraphicsContext;
class TGxPrimAttrCtx;
class TGxSelectionContextBase;
class TGxTSBodyDLBuilder;
class TSxENTITY;

// Draws a T-spline body's display list. Part of it.
class KWTG_API TGxTSBodyDLRenderer {
 public:
  explicit TGxTSBodyDLRenderer(TGxTSBodyDLBuilder& builder) : m_builder(builder) {}
  virtual ~TGxTSBodyDLRenderer() = default;

  // What the mask (BodyDrawMask) asks for, at the level that suits the view; sliced when there is a capper.
  void Draw(std::int32_t mask, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper);

  // A single entity, never merged. Mode 0 draws it as it is, 8 a face's silhouettes. False when it is not in the list.
  bool Draw(const TSxENTITY& entity, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, std::int32_t mode);

 private:
  TGxTSBodyDLBuilder& m_builder;
};

// Picks in a T-spline body's display list. Part of it.
class KWTG_API TGxTSBodyDLSelector {
 public:
  explicit TGxTSBodyDLSelector(TGxTSBodyDLBuilder& builder) : m_builder(builder) {}
  virtual ~TGxTSBodyDLSelector() = default;

  void Select(TGxSelectionContextBase* selection, TGxDisplayListSelector* selector);
  bool Qualify(const TSxENTITY& entity, TGxDLSelectionContext* selection, OlGePoint3d& hit);

 private:
  TGxTSBodyDLBuilder& m_builder;
};
