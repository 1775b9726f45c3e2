#pragma once

#include "framework/core/Export.h"
#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/values/GRxColor.h"

class TGxDisplayList;
class TGxGraphicsContext;
class TGxPrimAttrCtx;

// What a slicer capper draws of a body, solid or T-spline: one of its lists, or the list's silhouettes in one colour.
// Lives on the stack for one draw.
class KWTG_API BodyDLSliceCapObject : public GRxSliceCapObject {
 public:
  // Null contexts are not allowed. Without a colour the list itself is drawn.
  BodyDLSliceCapObject(TGxDisplayList* list, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, const BBox& box,
                       const GRxColor* silhouettes = nullptr);

  void Draw(GRxDrawTarget* target) override;
  BBox GetBoundingBox() override { return m_box; }
  bool IsTransparent() override { return m_isTransparent; }
  bool DrawsCapFaces() override { return m_drawsCapFaces; }
  bool IsCappable() override { return true; }

  void SetTransparent(bool transparent) { m_isTransparent = transparent; }
  void SetDrawsCapFaces(bool draws) { m_drawsCapFaces = draws; }

 private:
  TGxDisplayList* m_list;
  TGxGraphicsContext* m_graphics;
  TGxPrimAttrCtx* m_attributes;
  BBox m_box;
  GRxColor m_silhouetteColor;
  bool m_onlySilhouettes;
  bool m_isTransparent = false;
  bool m_drawsCapFaces = false;
};
