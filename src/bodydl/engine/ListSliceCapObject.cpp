/*
 * Draws a display list for a slice capper, with its own attributes or in one given colour.
 */
#include "bodydl/engine/ListSliceCapObject.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "host/scene/lists/TGxDisplayList.h"

void ListSliceCapObject::Draw(GRxDrawTarget*) { m_list->Draw(m_graphics, m_attributes); }

void BodyDLSilhouetteSliceCapObject::Draw(GRxDrawTarget*) {
  DrawItemWithCapAttributes(m_list, m_color, m_graphics, m_attributes, false);
}
