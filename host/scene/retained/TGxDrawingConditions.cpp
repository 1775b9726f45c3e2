/*
 * Reads the three display flags of a drawing view from its realization context; a null context
 * gives all false.
 */
#include "host/scene/retained/TGxDrawingConditions.h"

#include "host/scene/nodes/TGxRealizationContext.h"

TGxDrawingSimpleCondition::TGxDrawingSimpleCondition(const TGxRealizationContext* context)
    : TGxDrawingSimpleCondition(context && context->IsShadedView(), context && context->IsTransient(),
                                context && context->IsHLR()) {}
