/*
 * Each call makes a new object with plain new and hands over the raw pointer; nothing is kept or
 * deleted here.
 */
#include "host/graphics/values/GRxGraphicsFactory.h"

#include "host/graphics/values/GRxImage.h"
#include "host/graphics/values/GRxMarkerStyle.h"
#include "host/graphics/values/GRxTextStyle.h"

GRxImage* GRxGraphicsFactory::CreateImage() { return new GRxImage; }
GRxMarkerStyle* GRxGraphicsFactory::CreateMarkerStyle() { return new GRxMarkerStyle; }
GRxFontManager* GRxGraphicsFactory::CreateFontManager() { return new GRxFontManager; }
