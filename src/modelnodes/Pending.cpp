// Operations whose source files are on their way. Who adds one takes its section out of here.

#include "modelnodes/BodyDrawing.h"
#include "modelnodes/BodySectionCaps.h"
#include "modelnodes/BodySharing.h"
#include "modelnodes/BodySpecialHandlers.h"
#include "modelnodes/BodyThreads.h"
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

// BodyThreads.cpp
bool GetThreadData(std::int32_t, const MIxFACE&, NMxThreadData*) { return false; }
void ProcessThreadData(const MIxFACE&, TGxBodyDisplayList&) {}
bool DrawThreadedFace(TGxBodyDisplayList&, const MIxDualCurrency&, const NMxThreadData*, TGxGraphicsContext*,
                      TGxPrimAttrCtx*) {
  return false;
}

// BodySpecialHandlers.cpp
WeldBeadSpecialHandler* WeldBeadSpecialHandler::Get() { return nullptr; }
bool WeldBeadSpecialHandler::ProcessFaceMesh(TGxBodyDLEntity&, TGxDisplayListItem*) { return true; }
DecalSpecialHandler* DecalSpecialHandler::Get() { return nullptr; }
bool DecalSpecialHandler::ProcessFaceMesh(TGxBodyDLEntity&, TGxDisplayListItem*) { return true; }

// BodyToleranceStatus.cpp
void DrawToleranceStatus(PMxBodyNode&, TGxRenderContext&) {}

// PMxBodyNodeUpdate.cpp: whatever changed, all is renewed.
void PMxBodyNode::Invalidate(const std::vector<MIxFACE>&, const std::vector<MIxFACE>&, const std::vector<MIxFACE>&,
                             const std::vector<MIxFACE>&) {
  Invalidate(true, Rebuild);
}
