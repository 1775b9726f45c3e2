#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRef.h"

class FWxRenderingStyle;

// A cache holds no pictures: they come with the model. Loads those of the style that the graphics library does not know
// and notes their numbers in it. Each style is looked at once until the next clearing; an empty reference never.
KWTG_API void LoadTextureImages(const RSeRef<FWxRenderingStyle>& style);

KWTG_API void ClearLoadedTextureStyles();
