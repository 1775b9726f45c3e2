/*
 * Names each drawing class with its base in one list, which is expanded here into class
 * definitions and once more in ModelObjects.cpp into registrations.
 */
#pragma once

#include "host/framework/model/ModelObjects.h"

// Drawings: their sheets, views and sketches.
#define DRAWING_OBJECTS(X)                               \
  X(DLxDrawing, RSeIDed)                                 \
  X(DLxAnnotationInstance, RSeIDed)                      \
  X(DLxViewInstance, DLxAnnotationInstance)              \
  X(DLxDraftViewInstance, DLxAnnotationInstance)         \
  X(DLxSheetInstance, DLxAnnotationInstance)             \
  X(DLxSketchInstance, DLxAnnotationInstance)            \
  X(DLxDrawBorderInstance, DLxSketchInstance)            \
  X(DLxDefDrawBorderInstance, DLxDrawBorderInstance)     \
  X(DLxTitleBlockInstance, DLxSketchInstance)            \
  X(DLxSketchRegionInstance, DLxAnnotationInstance)      \
  X(DLxCrossHatchInstance, DLxAnnotationInstance)        \
  X(DLxDetailViewCallout, DLxAnnotationInstance)         \
  X(DLxSectionViewCutterInstance, DLxAnnotationInstance) \
  X(DLxPartListTable, DLxAnnotationInstance)             \
  X(DLxAnnoWeldInstance, RSeIDed)                        \
  X(DLxRecovered3dSketchInstance, RSeIDed)               \
  X(DLxBodySurrogate, RSeIDed)                           \
  X(DLxBodySurrogateRef, RSeIDed)                        \
  X(DLxEdgeProxy, RSeIDed)
// Each entry becomes a complete class at this point, so DLxSketchInstance has to precede
// DLxDrawBorderInstance, and that one DLxDefDrawBorderInstance. A new entry gets its registration
// from the same list and needs no line of its own in ModelObjects.cpp.
DRAWING_OBJECTS(MODEL_CLASS)
