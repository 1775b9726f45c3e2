// Drawing a body node into render lists, which views draw again until something changes.

#include "bodydl/engine/BodyDLRealize.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/model/IFxDocument.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/Held.h"
#include "modelnodes/body/BodyAnalyses.h"
#include "modelnodes/body/BodyDrawing.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <optional>

using Realization = TGxRealizationContext;
using View = TGxGraphicsContext;

// --- What an occurrence is drawn by ----------------------------------------------------------------------------------

void PMxBodyNode::Compile(TGxCompileContext* context) {
  Observing::Compile(context);
  if (!context) return;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = GatherInputs(*context);
  // Inputs() finds these again when the occurrence is drawn, so they need not be gathered a second
  // time.
  context->SetCompiledAttribute(inputs);
  if (inputs->GetOverrideBodyNode() != this) context->Watch(inputs->GetOverrideBodyNode().GetTarget());
  SetSlicingBit(*context, inputs->IsSliced());
}

// A part node that offers no document data counts as standing in a part document.
SmartPtr<PMxCompiledBodyAttribute> PMxBodyNode::GatherInputs(TGxSceneContext& context) {
  const SmartPtr<PMxCompiledBodyAttribute> inputs = new PMxCompiledBodyAttribute(context);
  const auto* document = RSe::Service<IFxDocumentData>(m_partNode);
  inputs->SetOverrideBodyNode(GetOverrideBodyNode(&context));
  inputs->SetPartDocument(!document || document->IsPartDocument());
  return inputs;
}

// Without compiled inputs each call gathers a new set and stores it nowhere, so a caller should
// keep the result for the whole of its pass.
SmartPtr<PMxCompiledBodyAttribute> PMxBodyNode::Inputs(TGxSceneContext& context) {
  if (auto* compiled = RSe::Cast<PMxCompiledBodyAttribute>(context.CompiledAttribute())) return compiled;
  return GatherInputs(context);
}

BodyKind PMxBodyNode::Kind() const {
  return {GetType(), IsConstructionSurface(), IsShrinkWrap(), IsQ2V(), m_subType == Weldment, GetAttributeStack()};
}

// --- Actions ---------------------------------------------------------------------------------------------------------

// Several threads may ask for these at once, so they leave the node as it is.
bool PMxBodyNode::IsMTRealization(Realization::ERealizeAction action) {
  return action == Realization::QueryLevel || action == Realization::ColorOfSharedGeometry ||
         action == Realization::DropCachedNode;
}

static void WantNoCaps(Realization& context) {
  if (GRxSlicerCapper* capper = context.CapperContext()->SlicerCapper()) capper->Reset(0);
}

// Settles who draws before what is drawn: sharing for drawing, then the override node, then
// sharing for modelling, and only then this body's own builder. Each of these may end the call, so
// moving one changes which node answers.
void PMxBodyNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (!render || !render->GraphicsContext()) return;
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const Realization::ERealizeAction action = context->GetRealizeAction();
  // The builder belongs to the node and not to the call, so its aspects are set only for actions
  // that do not run on several threads at once. Those that do also give up with level -1 when
  // nothing was compiled.
  if (!IsMTRealization(action)) {
    builder.SetAspect(BodyDLEngine::CoalescedItemsAspect, true);
    builder.SetAspect(BodyDLEngine::AnalysisAspect, false);
  } else if (!render->CompiledAttribute()) {
    return context->SetActiveLOD(-1);
  }

  if (ShareGeometryForDrawing(action, context)) return;
  if (PMxBodyNode* other = nullptr; IsOverrideBody(render, render->CompiledAttribute(), other))
    return HandOver(*other, *context);
  if (ShareGeometryForModeling(action, context)) return;

  switch (action) {
    case Realization::DeleteOldCribbedLevels:
      return builder.DeleteOldCribbedLODs(context);
    case Realization::ClearSourceMesh:
      return builder.ClearCachedQMTSourceMesh();
    case Realization::DropCachedNode:
      return builder.ClearCachedQVRNode(false);
    case Realization::ColorOfSharedGeometry:
      return PartBodyLook::ColorSharedDrawing(Kind(), *Inputs(*render), context->GraphicsChangeData());
    case Realization::QueryLevel:
      // The builder judges the level from the context, so the place of the occurrence has to be in
      // it first.
      context->CurrentWorldTransform(render->NetXform());
      return context->SetActiveLOD(builder.QueryLevelOfDetail(context));
    default:
      return RealizeInPlace(*context);
  }
}

void PMxBodyNode::HandOver(PMxBodyNode& other, TGxRealizationContext& context) {
  // Read before the call, because the other node works on the same context and may change its
  // action, as RealizeWhenChanged does.
  const bool isOnAnyThread = IsMTRealization(context.GetRealizeAction());
  other.RealizeNode(&context);
  if (isOnAnyThread) return;
  if (context.TestFlag2(Realization::OverridesMeshContext))
    context.CapperContext()->OverrideMeshContext(RSe::Service<IFxMeshContext>(&other));
  TGxCompiledSceneNode* compiled = context.GetRenderContext()->CompiledSceneNode();
  // The flag goes only into a record that belongs to this node; the compiled scene node at hand
  // may stand for another one.
  if (compiled && compiled->SceneNode() == this) *compiled->RecordFlags() |= TGxCompiledSceneNode::OverrideRealized;
}

// The actions that choose a level by where the body stands, which the draw target has to know for that.
void PMxBodyNode::RealizeInPlace(TGxRealizationContext& context) {
  const OlGeMatrix3d& place = context.GetRenderContext()->NetXform();
  View& view = *context.GetRenderContext()->GraphicsContext();
  const Realization::ERealizeAction action = context.GetRealizeAction();
  view.GetDrawTarget()->SetModelingMatrix(place);

  constexpr std::uint8_t c_collecting = View::SlicingOn | View::SecondCappingPass;
  // Both bits have to be set, hence the comparison with the whole mask: slicing alone gives a
  // non-zero result but does not equal c_collecting, and the body is then realized as usual.
  const bool collectsCaps = action == Realization::Realize && (view.SectionState() & c_collecting) == c_collecting;
  // Work for the caps ends here, before a level is chosen or a view's list is checked for being
  // stale.
  if (action == Realization::CappingMaterial || collectsCaps) {
    RealizeForCaps(context);
    if (collectsCaps) context.CapperContext()->ModelingMatrix(place);
    return;
  }

  if (view.SectionState() & View::CapperTakesMatrix) {
    context.CapperContext()->ModelingMatrix(place);
    SetAccessFlag(CapperNeedsMatrix, false);
  }
  if (view.TestFlagAll(View::FacetsToTheEnd)) Activate();
  PopulateWhenNeeded();
  if (action == Realization::Realize) RealizeLevel(context);
  else if (action == Realization::EnsureAndPopulate) RealizeWhenChanged(context);
  else if (action == Realization::EnsureLevel) ChooseActiveLevel(*m_bodyDL.GetBuilder(), context);
  else if (action == Realization::RealizeWithoutList) _Realize(&context);
}

// The level that was really drawn goes before the chosen one. With 2 chosen and 1 drawn, level 1
// is reported; if DoRealization returns -1, as it does after a capping pass, the report stays at
// 2.
void PMxBodyNode::RealizeLevel(TGxRealizationContext& context) {
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const LevelToRealize chosen(builder, context);
  context.IsLODNode(true);
  const std::int32_t drawn = DoRealization(&context);

  context.SetActiveLOD(drawn >= 0 ? drawn : chosen.Get());
  ReportActiveLevel(builder, context);
  context.DisplayMode(TGxRealizationReport::DisplaysBody);
  context.SetFlag(Realization::WantsCribbedLevelForCapping,
                  builder.CheckingCribbedLevelForCapping(context.GetActiveLOD()));
  // Called for what it notes in the context; the result, whether the cuts changed, matters only to
  // RealizeWhenChanged.
  NoteCutsInView(context, GetType(), m_bodyDL.GetBoundingBox());
  const bool isShared = context.BodyHashCode() || context.TestFlag(Realization::MayShareGeometry);
  if (isShared && context.CurrentSpatialLODNode()) context.CurrentBodyNode(this);
}

// Draws only when the view's list of that level is stale.
void PMxBodyNode::RealizeWhenChanged(TGxRealizationContext& context) {
  View* view = context.GetRenderContext()->GraphicsContext();
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  {
    // The scope covers the choosing and populating of the level and closes before DoRealization
    // draws.
    const TGxBodyDLBuilder::InterruptScope interrupt(builder, view);
    ChooseActiveLevel(builder, context);
    context.IsLODNode(true);
    context.DisplayMode(TGxRealizationReport::DisplaysBody);
    // Hidden-line drawing is not populated here. It is skipped if the map already marks the active
    // level as done, and otherwise goes straight on to the drawing.
    if (context.IsRealizeHiddenline()) {
      const auto known = context.GetCompactLODMap().find(context.GetActiveLOD());
      if (known != context.GetCompactLODMap().end() && known->second.isHiddenLineDone) return;
    } else if (!PopulateActiveLevel(builder, context, NoteCutsInView(context, GetType(), m_bodyDL.GetBoundingBox()))) {
      // PopulateActiveLevel was told whether the cuts changed. When it still answers false, the
      // list stays as it is and so does the action in the context.
      return;
    }
  }
  // From here on the context has to ask for a plain Realize, since the steps below DoRealization
  // decide by its action.
  context.SetRealizeAction(Realization::Realize);
  DoRealization(&context);
  ReportActiveLevel(builder, context);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

std::int32_t PMxBodyNode::DoRealization(TGxRealizationContext* context) {
  if (!context || !context->GetRenderContext() || !context->GetRenderContext()->GraphicsContext()) return -1;
  // A capping pass feeds the capper instead of a list, so there is no level to return.
  if (TakeCappingPass(*context)) return -1;

  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  // Without a level, a request for a single index must not lose items to the frustum. Level -1
  // with index 0 suppresses culling; level 2 with index 0 leaves the setting alone.
  const bool needsAll = context->GetActiveLOD() < 0 && (context->GetIndex() >= 0 || context->GetIndexRef() >= 0 ||
                                                        context->TestFlag(Realization::NoCullingWithoutLevel));
  // The second operand keeps culling suppressed if a caller has already suppressed it.
  const Held culling(builder.SuppressFrustumCulling(), needsAll || builder.SuppressFrustumCulling(),
                     [&](bool suppress) { builder.SuppressFrustumCulling(suppress); });
  std::int32_t level = -1;
  DrawIntoList(*context, [&] { level = _Realize(context); });
  return level;
}

// What the view needs to know of the occurrence besides its drawing.
static void Report(const PMxCompiledBodyAttribute& inputs, Realization& context) {
  if (!context.GetRenderContext()->CompiledAttribute()) return;
  if (inputs.GetVSAttr()) context.SetPartVisualStyle(inputs.GetVSAttr()->GetStyleId());
  context.SetSectionViewAttr(inputs.GetSectionViewAttr());
  const std::int32_t role = inputs.GetRole();
  // A role outside the span from Active to Background is left unreported instead of being clamped
  // to it.
  if (role >= PMxPartRoleAttr::Active && role <= PMxPartRoleAttr::Background) context.ComponentRole(role);
}

// Draws the occurrence in the order that its parts depend on: inputs, settings, look, analyses,
// cut, body, then the analyses and tolerances on top. At the end it tells the context whether the
// finished list may serve elsewhere. Returns the level shown, or -1 without a view.
std::int32_t PMxBodyNode::_Realize(TGxRealizationContext* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  View* view = render ? render->GraphicsContext() : nullptr;
  if (!view) return -1;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = Inputs(*render);
  ++render->GetStatistics()->drawnBodies;
  PopulateWhenNeeded();
  Report(*inputs, *context);

  // Has to stand before RefacetAtwill: it remembers the refaceting setting that this call changes
  // and puts it back on every way out.
  const DrawingSettingsKept kept(*this, *view);
  RefacetAtwill(render, inputs->GetRoleAttr());
  const bool mayShare = JoinSharers(*context, *inputs) != Sharers::None;
  // Instancing is looked for only if geometry may be shared and slice capping is not enabled for
  // this section and document.
  if (mayShare && !PMxBodyNodeUtil::IsSliceCappingEnabled(inputs->GetSCAttr(), inputs->IsPartDocument()))
    DetectInstancing(*context);
  BodyLook look = PartBodyLook::InList(Kind(), *inputs, *context);
  context->WireWeldNode(look.isWireWeld);
  BodyAnalyses analyses = look.HasFaces() ? AnalysesInForce(*inputs, *render) : BodyAnalyses();
  if (!analyses.empty()) {
    context->IsAnalysisEnabled(true);
    // The aspect stays on after this call; RealizeNode switches it off again before its next
    // action that is not open to several threads.
    m_bodyDL.GetBuilder()->SetAspect(BodyDLEngine::AnalysisAspect, true);
  }

  std::optional<BodyCut> cut;
  if (inputs->IsCapped() && !context->TestFlag(Realization::NoCapping)) {
    // The fourth argument says whether the body encloses a volume, which a surface body does not.
    cut.emplace(inputs->GetSCAttr(), inputs->GetSectionViewAttr(), look.colors, GetType() != FBx::Surface, *render,
                context);
    // Realizing without a list reduces the body to its slice outline. The mask is replaced, not
    // added to, so faces and edges drop out as well.
    if (context->GetRealizeAction() == Realization::RealizeWithoutList) look.mask = BodyDrawMask::SliceOutline;
    const bool isLineDrawing = look.onlyHides;
    if (isLineDrawing && inputs->IsWireFrame()) context->CapperContext()->AddState(TGxCapperContext::CapsDone);
  } else if (view->SectionState() & View::SlicingOn) {
    context->CapperContext()->AddState(TGxCapperContext::CapsDone);  // it stays whole
  }
  {
    // The block ends the override right after the body, so analyses and tolerance colours are
    // drawn without it. A null draw target means that there is nothing to override.
    KWxBodyTransparencyAttr* opacity = inputs->GetTransparencyAttr();
    const PMxBodyTransparencyOverrideLogicContext overrides(opacity && opacity->GetOverride() ? view->GetDrawTarget()
                                                                                              : nullptr);
    DrawInLook(*render, look, cut ? &*cut : nullptr, analyses);
  }
  const std::int32_t level = m_bodyDL.GetBuilder()->GetShownLevel();
  TGxSceneSliceCapAttr* section = context->TestFlag(Realization::NoCapping) ? nullptr : inputs->GetSCAttr();
  EndAnalysisHandling(render, analyses, section, look.colors.faceMaterial, inputs->GetSectionViewAttr());
  ToleranceAnalysisHandling(render, section, look.colors.faceMaterial, inputs->GetSectionViewAttr());

  const bool hasSilhouettes = look.mask & BodyDrawMask::Silhouettes;
  // A list can be reused only if nothing in it hangs on this occurrence or view. One analysis, a
  // cut, a line style or silhouettes is enough to rule that out. RealizeLevel reads
  // MayShareGeometry back; tolerance colours only bar other places.
  const bool isPlain = !cut && analyses.empty() && !look.HasLineStyle() && !hasSilhouettes;
  context->SetFlag(Realization::MayShareGeometry, mayShare && isPlain);
  context->SuitsOtherPlaces(isPlain && !HasToleranceAnalysis());
  if (hasSilhouettes) context->IsLODNode(false);  // another camera needs another list
  return level;
}

// --- Passes that only see to the caps --------------------------------------------------------------------------------

bool PMxBodyNode::IsSCAttrChanged(TGxRealizationContext* context, FBx::BodyType type, const BBox& box) {
  return context && NoteCutsInView(*context, type, box);
}

void PMxBodyNode::RealizeForCaps(TGxRealizationContext& context) {
  // A surface has no inside to fill, so the capper is reset instead of being fed.
  if (GetType() == FBx::Surface) return WantNoCaps(context);
  if (context.GetRealizeAction() == Realization::CappingMaterial) m_bodyDL.GetBuilder()->CleanupCachedQMTSourceMesh();
  PopulateWhenNeeded();
  DoRealization(&context);
}

// Returns true if the pass was for caps alone, which ends DoRealization. The capping material goes
// before the section bits, and the second pass before the first. Slicing with neither pass bit
// gives false, and the body is drawn normally.
bool PMxBodyNode::TakeCappingPass(TGxRealizationContext& context) {
  TGxRenderContext* render = context.GetRenderContext();
  View* view = render->GraphicsContext();
  const std::uint8_t section = view->SectionState();
  if (view->UsingGPUCapping() || context.TestFlag2(Realization::NoSectionCaps) || !(section & View::SlicingOn))
    return false;

  if (context.GetRealizeAction() == Realization::CappingMaterial) {
    RealizeCappingMaterial(context);
  } else if (section & View::SecondCappingPass) {
    _RealizeCappingPlanes(&context, render, view, false);
  } else if (section & View::FirstCappingPass) {
    // Only the first pass drops the cached source mesh; the second leaves it in place.
    m_bodyDL.GetBuilder()->CleanupCachedQMTSourceMesh();
    _RealizeCappingPlanes(&context, render, view, true);
  } else {
    return false;
  }
  return true;
}

void PMxBodyNode::RealizeCappingMaterial(TGxRealizationContext& context) {
  View& view = *context.GetRenderContext()->GraphicsContext();
  const SmartPtr<PMxCompiledBodyAttribute> inputs = Inputs(*context.GetRenderContext());
  if (!inputs->IsCapped()) return WantNoCaps(context);
  // The cutting pass has to be open while the faces are drawn, and the capper gets its material
  // only after them.
  const CuttingPass cutting(view, &context);
  m_bodyDL.DrawFaces(&view, view.GetPrimAttrCtx());
  const FaceMatAndEdgeCol colors = PartBodyLook::ColorsInList(Kind(), *inputs, view);
  context.CapperContext()->SetCapperMaterial(CapColorsOf(colors).faces);
}

// Serves both passes. With the capper, a BodyCut draws the sliced body; without it, the body is
// drawn inside a plain cutting pass in its list colours.
void PMxBodyNode::_RealizeCappingPlanes(TGxRealizationContext* context, TGxRenderContext* render,
                                        TGxGraphicsContext* graphics, bool withCapper) {
  if (!context || !render || !graphics) return;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = Inputs(*render);
  const BodyFilter filter{GenerateFilter(graphics, inputs->GetRoleAttr()),
                          DoBlankFace(graphics, inputs->GetRoleAttr())};
  const std::int32_t mask = filter.mask | (filter.WantsSliceOutline(*graphics) ? BodyDrawMask::SliceOutline : 0);
  const FaceMatAndEdgeCol colors = PartBodyLook::ColorsInList(Kind(), *inputs, *graphics);
  if (!withCapper) {
    // Made before the material is set, so that it can keep the list's own face colour and the
    // change does not reach later drawings.
    const OwnColorKept own(m_bodyDL, BodyGroup::Faces);
    m_bodyDL.SetFaceMaterial(colors.faceMaterial, colors.facePriority);  // tells whether the caps show inner sides
    const CuttingPass cutting(*graphics, context);
    return m_bodyDL.Draw(mask, graphics, graphics->GetPrimAttrCtx(), nullptr);
  }
  // Inputs() would also deliver freshly gathered inputs, so the compiled attribute is asked for
  // separately: the capper works only for compiled, sliced occurrences.
  if (!render->CompiledAttribute() || !inputs->IsSliced()) return;

  BodyCut(inputs->GetSCAttr(), inputs->GetSectionViewAttr(), colors, GetType() != FBx::Surface, *render, context)
      .Draw(m_bodyDL, mask);
  // The body is cut here but gets no caps. The bit is added with an or, so what the state already
  // holds is kept.
  if (!inputs->IsCapped()) context->GetCapperInfo()[Realization::CapState] |= Realization::c_cappingIsOff;
}
