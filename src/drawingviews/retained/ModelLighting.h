#pragma once

#include <cstdint>

class FWxLightingStyle;
class FWxSceneDoc;
class TGxGraphicsContext;
class TGxModelLighting;

// How a retained scene is to be lit, by the lighting style of the model that its view shows.

// False without a style. `lightMoved` is set when a lamp that stands on the ground was brought into the world.
bool SetupModelLighting(FWxLightingStyle* style, TGxModelLighting& lighting, TGxGraphicsContext* view, bool noSpecular,
                        FWxSceneDoc* document, bool& lightMoved);

// As TGxRealizationContext::ELightingChange tells them.
std::uint8_t LightingChanges(const TGxModelLighting& before, const TGxModelLighting& now);
