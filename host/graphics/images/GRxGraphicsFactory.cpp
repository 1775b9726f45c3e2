/*
 * Each product is a plain new object of which the factory keeps no record.
 */
#include "host/graphics/images/GRxGraphicsFactory.h"

#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/images/GRxTextStyle.h"

GRxImage* GRxGraphicsFactory::CreateImage() { return new GRxImage; }
GRxMarkerStyle* GRxGraphicsFactory::CreateMarkerStyle() { return new GRxMarkerStyle; }
GRxFontManager* GRxGraphicsFactory::CreateFontManager() { return new GRxFontManager; }
