// Operations whose source files are on their way. Who adds one takes its section out of here.

#include "modelnodes/BodySectionCaps.h"
#include "modelnodes/BodySharing.h"
#include "modelnodes/PMxBodyNode.h"

// BodySharing.cpp: every occurrence draws for itself.
bool ShareGeometryForDrawing(PMxBodyNode&, TGxRealizationContext&) { return false; }
bool ShareGeometryForModeling(PMxBodyNode&, TGxRealizationContext&) { return false; }
bool UsingBuildinPartDrawAttr(PMxBodyNode&, TGxRealizationContext&, PMxPartDrawAttr*) { return false; }
void SetColorOfSharedGeometry(PMxBodyNode&, TGxRealizationContext&) {}
void DetectInstancing(PMxBodyNode&, TGxRealizationContext&) {}

// BodySectionCaps.cpp
void RealizeCappingMaterial(PMxBodyNode&, TGxRealizationContext&) {}
bool IsSCAttrChanged(PMxBodyNode&, TGxRealizationContext&) { return false; }
