#pragma once

#include <cstdint>

class FWxLightingStyle;
class FWxSceneDoc;
class GRxDrawTarget;
class TGxGraphicsContext;
class TGxModelLighting;

// A shaded drawing view is lit like the model that it shows.

// False without a style. `lightMoved` is set when a lamp that stands on the ground was brought into the world.
bool SetupModelLighting(FWxLightingStyle* style, TGxModelLighting& lighting, TGxGraphicsContext* view, bool noSpecular,
                        FWxSceneDoc* document, bool& lightMoved);

// As TGxRealizationContext::ELightingChange tells them.
std::uint8_t LightingChanges(const TGxModelLighting& before, const TGxModelLighting& now);

// The lamps of the document's lighting style, without highlights.
void SetupLightsForShadedImage(FWxSceneDoc* document, GRxDrawTarget* target);

// The surroundings that shiny things mirror: those of the colour scheme, and those of a document.
void PrepareEnvironmentTexture();
void ChooseEnvironmentOf(FWxSceneDoc* document);
void EnableEnvironmentMap(TGxGraphicsContext& view, FWxSceneDoc* document);
