#pragma once

#include "framework/core/Export.h"
#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/values/GRxColor.h"

class TGxDisplayList;
class TGxGraphicsContext;
class TGxPrimAttrCtx;

// One display list as a slicer capper sees it. Lives on the stack for one draw; no pointer is null.
class KWTG_API ListSliceCapObject : public GRxSliceCapObject {
 public:
  ListSliceCapObject(TGxDisplayList* list, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, const BBox& box,
                     bool isTransparent = false, bool drawsCapFaces = false)
      : m_list(list),
        m_graphics(graphics),
        m_attributes(attributes),
        m_box(box),
        m_isTransparent(isTransparent),
        m_drawsCapFaces(drawsCapFaces) {}

  void Draw(GRxDrawTarget* target) override;
  BBox GetBoundingBox() override { return m_box; }
  bool IsTransparent() override { return m_isTransparent; }
  bool DrawsCapFaces() override { return m_drawsCapFaces; }
  bool IsCappable() override { return m_isCappable; }

  // For a cut that somebody else closes.
  void SetDrawsCapFaces(bool draws) { m_drawsCapFaces = draws; }
  void SetCappable(bool cappable) { m_isCappable = cappable; }

 protected:
  TGxDisplayList* m_list;
  TGxGraphicsContext* m_graphics;
  TGxPrimAttrCtx* m_attributes;

 private:
  BBox m_box;
  bool m_isTransparent, m_drawsCapFaces;
  bool m_isCappable = true;
};

// The silhouettes of the list, in one colour.
class KWTG_API BodyDLSilhouetteSliceCapObject : public ListSliceCapObject {
 public:
  BodyDLSilhouetteSliceCapObject(TGxDisplayList* list, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                                 const BBox& box, const GRxColor& color)
      : ListSliceCapObject(list, graphics, attributes, box), m_color(color) {}

  void Draw(GRxDrawTarget* target) override;

 private:
  GRxColor m_color;
};
