#pragma once

#include "framework/core/Export.h"

class PMxBodyNode;
class PMxCompiledBodyAttribute;
class TGxRealizationContext;
class TGxRenderContext;
struct BodyLook;

// Draws a body once: in that look, cut by the sections and coloured by the analyses in force. The realization context
// is null when the drawing is for this frame only. True when any other drawing in the same look is the same.
KWTG_API bool DrawBody(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                       TGxRenderContext& render, TGxRealizationContext* realization);

// While a part is edited within an assembly: colours the faces that have tolerances by their state.
KWTG_API void DrawToleranceStatus(PMxBodyNode& node, TGxRenderContext& render);
