/*
 * Counts the holds in the image itself, so that separate holders made from the same plain pointer
 * agree on which of them is the last and deletes it.
 */
#include "host/graphics/images/GRxHeldImage.h"

#include "host/graphics/images/GRxImage.h"

GRxHeldImage::GRxHeldImage(GRxImage* image) : m_image(image) {
  if (image && ++image->m_holds.count > 1) image->m_holds.wasShared = true;
}

GRxHeldImage::~GRxHeldImage() {
  if (m_image && --m_image->m_holds.count == 0) delete m_image;
}

void GRxHeldImage::HandOver() {
  // The exchange empties this holder, so its destructor does not count down a second time.
  if (m_image && !m_image->m_holds.wasShared) --std::exchange(m_image, nullptr)->m_holds.count;
  else *this = GRxHeldImage();
}
