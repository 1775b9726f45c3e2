/*
 * Draws a body's list for a slice capper, using the contexts given at construction and not the
 * target passed to Draw; list and contexts are held as plain pointers and have to outlive the
 * object, while the colour is copied.
 */
#include "bodydl/engine/BodyDLSliceCapObject.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "host/scene/lists/TGxDisplayList.h"

BodyDLSliceCapObject::BodyDLSliceCapObject(TGxDisplayList* list, TGxGraphicsContext* graphics,
                                           TGxPrimAttrCtx* attributes, const BBox& box, const GRxColor* silhouettes)
    : m_list(list),
      m_graphics(graphics),
      m_attributes(attributes),
      m_box(box),
      m_silhouetteColor(silhouettes ? *silhouettes : GRxColor()),
      m_onlySilhouettes(silhouettes) {}

void BodyDLSliceCapObject::Draw(GRxDrawTarget*) {
  if (!m_list) return;
  if (m_onlySilhouettes) DrawItemWithCapAttributes(m_list, m_silhouetteColor, m_graphics, m_attributes, false);
  else m_list->Draw(m_graphics, m_attributes);
}
