#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <functional>

class BodyDLEngine;
class TGxRealizationContext;
class TGxSceneNode;

// Records what is drawn into a new render list, which goes into the context. Nothing is drawn when the draw target has
// no lists. A list belongs to one view and is drawn as it is, so it holds what the view's styles show; the view records
// another one when they change.
KWTG_API void DrawIntoList(TGxRealizationContext& context, const std::function<void()>& draw);

// The same for what the node draws in a frame.
KWTG_API void DoRealization(TGxSceneNode& node, TGxRealizationContext& context);

// Answers a realize call for a node that shows one body: chooses a level, fills it, and realizes the node only when
// something was added since the view last did. `displayMode` is reported to the context.
KWTG_API void RealizeBody(TGxSceneNode& node, BodyDLEngine& engine, std::int32_t displayMode,
                          TGxRealizationContext& context);
