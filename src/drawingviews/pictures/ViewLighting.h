#pragma once

#include "host/graphics/values/GRxLight.h"

#include <vector>

class FWxLightingStyle;
class FWxSceneDoc;
class GRxDrawTarget;
class TGxGraphicsContext;

// A shaded drawing view is lit like the model that it shows.

// Those of the style that are on, as bright as it says.
std::vector<GRxLight> LampsOf(const FWxLightingStyle& style, bool noSpecular);

// The lamps of the document's lighting style, without highlights.
void SetupLightsForShadedImage(FWxSceneDoc* document, GRxDrawTarget* target);

// The surroundings that shiny things mirror: those of the colour scheme, and those of a document.
void PrepareEnvironmentTexture();
void ChooseEnvironmentOf(FWxSceneDoc* document);
void EnableEnvironmentMap(TGxGraphicsContext& view, FWxSceneDoc* document);
