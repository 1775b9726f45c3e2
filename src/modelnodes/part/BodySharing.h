#pragma once

#include "framework/core/Export.h"

class PMxBodyNode;
class PMxPartDrawAttr;
class TGxRealizationContext;

// Occurrences of a body that look alike share one retained drawing. It is kept with the body's source mesh.

// Both answer whether they have dealt with the context's action: to offer the shared drawing, or to keep a new one.
KWTG_API bool ShareGeometryForDrawing(PMxBodyNode& node, TGxRealizationContext& context);
KWTG_API bool ShareGeometryForModeling(PMxBodyNode& node, TGxRealizationContext& context);

// Whether the look in force is the part's own, so that others will have the same.
KWTG_API bool UsingBuildinPartDrawAttr(PMxBodyNode& node, TGxRealizationContext& context, PMxPartDrawAttr* look);

// The colour that this occurrence of the shared drawing gets.
KWTG_API void SetColorOfSharedGeometry(PMxBodyNode& node, TGxRealizationContext& context);

// Asks how many identical instances of the body there are, and notes bodies with many in the context's statistic.
KWTG_API void DetectInstancing(PMxBodyNode& node, TGxRealizationContext& context);
