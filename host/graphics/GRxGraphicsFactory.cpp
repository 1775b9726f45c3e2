/*
 * Creates graphics objects with plain new; the factory itself keeps no pointer, so their release
 * is up to the caller.
 */
#include "host/graphics/GRxGraphicsFactory.h"

#include "host/graphics/GRxImage.h"
#include "host/graphics/GRxMarkerStyle.h"
#include "host/graphics/GRxTextStyle.h"

GRxImage* GRxGraphicsFactory::CreateImage() { return new GRxImage; }
GRxMarkerStyle* GRxGraphicsFactory::CreateMarkerStyle() { return new GRxMarkerStyle; }
GRxFontManager* GRxGraphicsFactory::CreateFontManager() { return new GRxFontManager; }
