/*
 * Closes the cut that section planes leave in a solid body and draws the faces that remain.
 * TakesPassWithoutDrawing returns true for passes that only prepare caps, and where it returns
 * false DrawFaces does the work. What the passes share lies in the capper context of the
 * realization: the capper that HandOverCapper puts there is the one CollectCaps reads later, and
 * the CapsDone state decides how DrawFaces treats the cap faces. The triangles to be cut are kept
 * in the builder's cached source mesh, which is cleared where the builder or the context asks for
 * it.
 */
#include "bodydl/solid/BodyDLCutting.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/caps/BodyDLSliceCapObject.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/runtime/RSeInterfaces.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"

namespace {

using Context = TGxCapperContext;
using View = TGxGraphicsContext;

// The graphics system asks for the sliced faces alone, and closes them by itself.
constexpr std::uint8_t c_drawsAgainForStencil = 0x80;
// DrawFaces compares this with the whole section state instead of masking it, so one further bit
// in the state makes the match fail.
constexpr std::uint8_t c_slicesOnly = View::SlicingOn | View::KeepsSourceMeshes | c_drawsAgainForStencil;

template <class Placed>
IFxMeshContext* MeshContextOf(const Placed* placed) {
  return RSe::Service<IFxMeshContext>(placed);
}

// The list as a whole counts as well as its faces: one transparent face is enough, even if the
// list itself is opaque.
bool HasSeeThroughFaces(const TGxBodyDLBuilder& builder) {
  bool isSeeThrough = IsTransparent(*builder.GetFaceList());
  ForEachEntity(builder.GetFaceList(), [&](BodyEntity& face) { isSeeThrough = isSeeThrough || IsTransparent(face); });
  return isSeeThrough;
}

// Caps that are seen through the body show their inner sides.
void NoteSeeThrough(const TGxBodyDLBuilder& builder, Context& context) {
  if (HasSeeThroughFaces(builder)) context.AddState(Context::InnerSidesShow);
}

// The contexts of the threads that cut a body. Where the view has named no service, the body's document serves.
UTxThreading::UTxThreadMapData* ThreadContextsFor(const TGxBodyDLBuilder& builder, const Context& context) {
  // A body whose own mesh context differs from the one in slot 0 asks for slot 1; without one of
  // its own, or with the same one, it asks for slot 0. Null at the end means that CollectCaps cuts
  // no caps for this body.
  IFxMeshContext* own = MeshContextOf(builder.GetFaceList());
  IFxMeshContext* service = context.MeshContext(own && own != context.MeshContext(0) ? 1 : 0);
  if (!service) service = own;
  MIxBlendrixContext* contexts = service ? service->GetBlendrixContext() : nullptr;
  return contexts ? contexts->GetMeshContextMap() : nullptr;
}

}  // namespace

// One of the bits is enough, so a mask of several asks for "at least one of these".
bool BodyDLCutting::IsInSectionState(std::uint8_t bits) const { return m_view.SectionState() & bits; }

bool BodyDLCutting::AreCapsDone() const {
  return m_realization && m_realization->CapperContext()->State() & Context::CapsDone;
}

// --- Passes that draw nothing ----------------------------------------------------------------------------------------

bool BodyDLCutting::TakesPassWithoutDrawing(std::int32_t mask) const {
  // Without a realization context there is nowhere to leave caps or capper, so the body goes on to
  // be drawn.
  if (!m_realization) return false;
  // The order decides when several apply: the capping material goes before the section state, and
  // the second pass before the first.
  if (m_realization->GetRealizeAction() == TGxRealizationContext::CappingMaterial) {
    WantCapBody();
  } else if (IsInSectionState(View::SecondCappingPass)) {
    const TGxDisplayList* faces = DrawnFaces(m_builder, m_level);
    // A body with nothing drawable is skipped here, but the pass still counts as taken and the
    // result stays true.
    if (faces && faces->HasDrawableItems())
      TGxBodyDisplayList::CollectCaps(m_realization, m_builder, &m_view, &m_attributes, mask);
  } else if (IsInSectionState(View::FirstCappingPass)) {
    HandOverCapper();
  } else {
    return false;
  }
  return true;
}

void BodyDLCutting::WantCapBody() const {
  if (const TGxDisplayList* faces = DrawnFaces(m_builder, m_level))
    m_builder.CachedSourceMesh().SetBlendBody({faces, m_level}, nullptr);
}

// Sorts the body by where its box lies: 0 is cut, below 0 cut away, above 0 whole. Only a cut body
// needs its triangles prepared for the caps.
void BodyDLCutting::HandOverCapper() const {
  if (!m_capper) return;
  Context& context = *m_realization->CapperContext();
  const TGxDisplayList* faces = DrawnFaces(m_builder, m_level);
  const std::int32_t place = m_capper->TestBox(m_builder.GetBBox());
  std::uint32_t found = 0;
  if (place == 0) {
    // Leaves before the flags are set and before the capper reaches the context, so an incomplete
    // level changes neither.
    if (!m_builder.CheckCompleteness(m_level)) return;
    found = CapperFlags::IsCut;
    WantCapBody();
  } else if (place < 0) {
    found = CapperFlags::IsCutAway;
  } else if (context.State() & Context::ReadsOnly && faces && faces->HasDrawableItems()) {
    found = CapperFlags::IsWhole;
  }
  // Flags are added to those already there, so a capper that meets several bodies gathers them:
  // one cut away (0x1) and one cut (0x10) leave 0x11.
  m_capper->SetFlags(m_capper->GetFlags() | found);
  context.SlicerCapper(*m_capper);
}

void TGxBodyDisplayList::CollectCaps(TGxRealizationContext* realization, TGxBodyDLBuilder& builder,
                                     TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, std::int32_t mask) {
  if (!realization) return;
  Context& context = *realization->CapperContext();
  // When faces are not among what is drawn there is nothing to cap, and the caps count as done at
  // once.
  if (!(mask & BodyDrawMask::Faces)) return context.AddState(Context::CapsDone);
  // The level comes from the builder, as this static method gets none; it has to be set on the cap
  // object too, which is built without it.
  const std::int32_t level = builder.GetShownLevel();
  TGxDisplayList* faces = DrawnFaces(builder, level);
  if (!faces) return;

  BodyDLSliceCapObject object(&builder, faces, graphics, attributes, builder.GetBBox(), false, false);
  object.SetLevel(level);
  const GRxSlicerCapper* capper = context.SlicerCapper();
  // Each step hangs on the one before: no capper or a box that is not cut gives no threads, and no
  // threads give no cap body. Hence the capper can be dereferenced below without another test.
  const bool isCut = capper && capper->TestBox(object.GetBoundingBox()) == 0;
  UTxThreading::UTxThreadMapData* threads = isCut ? ThreadContextsFor(builder, context) : nullptr;
  if (QMTxBlendrixBody* body = threads ? object.GetCapBody(builder.CachedSourceMesh(), threads) : nullptr) {
    NoteSeeThrough(builder, context);
    QMTxBlendrixContext cutting;
    cutting.EnableHistory(false);
    object.Capper().SetCaps(TGxBodyDLCapper::Faces);
    object.Capper().DrawCaps(*capper, TGxBodyDLCapper::Source::Deferred(body, &cutting), graphics, object, realization);
  }
  // CloseCut reads this state after cutting and then clears the cached source mesh.
  if (builder.NeedAlwaysClearCachedMesh()) context.AddState(Context::AlwaysClearsMesh);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void BodyDLCutting::DrawFaces(TGxDisplayList& faces) const {
  BodyDLSliceCapObject object(&m_builder, &faces, &m_view, &m_attributes, m_builder.GetBBox(), IsTransparent(faces),
                              true);
  // Both questions about transparency are settled before the cut is closed. With the capper taking
  // the matrix no caps are cut here: the capper goes to the context and FinishForCapper does the
  // rest.
  const bool showsInside = ShowsInside(object);
  const bool isForCapper = m_realization && IsInSectionState(View::CapperTakesMatrix);
  const bool hasSeeThroughCaps = !isForCapper && HasSeeThroughCaps(object);
  m_capper->SetTextured(m_view.GetVisualStyle() && m_view.GetVisualStyle()->TexturesOnOff());
  if (isForCapper) m_realization->CapperContext()->SlicerCapper(*m_capper);
  else if (m_realization) CloseCut(object);

  // Asked only now, because CloseCut takes CapsDone away and may set it again. The second case is
  // a draw without realization context that wants the slices alone; there the object stays
  // cappable unless its inside shows.
  if (AreCapsDone() || (!m_realization && m_view.SectionState() == c_slicesOnly)) {
    object.SetDrawsCapFaces(false);
    object.SetCappable(!AreCapsDone() && !showsInside);
  }
  {
    // Null unless the caps are done and the inside shows without see-through caps; only then is
    // culling switched off, so that back faces are drawn too. FinishForCapper runs within the same
    // scope and draws with the same culling.
    GRxDrawTarget* twoSided = AreCapsDone() && showsInside && !hasSeeThroughCaps ? m_view.GetDrawTarget() : nullptr;
    const GRxPushedState state(twoSided, GRxState::FaceCulling);
    if (twoSided) twoSided->SetFaceCulling(GRxCulling::Off);
    if (hasSeeThroughCaps) m_capper->Draw(m_view.GetDrawTargetStack(), object);
    else DrawSlicedFaces(*m_capper, object, &m_view, &m_attributes);
    if (isForCapper) FinishForCapper(faces);
  }
  if (m_builder.NeedAlwaysClearCachedMesh()) m_builder.ClearCachedQMTSourceMesh();
}

bool BodyDLCutting::ShowsInside(BodyDLSliceCapObject& object) const {
  constexpr std::int32_t c_firstSeeThroughMode = 3, c_lastSeeThroughMode = 4;
  // Without a visual style the mode is 0, which lies outside the range 3 to 4 and so does not show
  // the inside.
  const std::int32_t mode = m_view.GetVisualStyle() ? m_view.GetVisualStyle()->GetRenderingMode() : 0;
  return object.IsTransparent() || m_capper->CapsItself(object) ||
         (mode >= c_firstSeeThroughMode && mode <= c_lastSeeThroughMode);
}

// Through them one sees the outside of the body, as one does while it is whole. Its inside lies where the outside of
// its neighbours is, with other facets, and both would show in stripes.
bool BodyDLCutting::HasSeeThroughCaps(BodyDLSliceCapObject& object) const {
  return TGxVisualStyle::ShowsCaps(m_view.GetVisualStyle()) && m_capper->WantsCaps(object) &&
         HasSeeThroughFaces(m_builder);
}

void BodyDLCutting::CloseCut(BodyDLSliceCapObject& object) const {
  Context& context = *m_realization->CapperContext();
  // The state may stem from another body that used the same context, so it is dropped first. It
  // comes back at once if the capper wants no caps. An incomplete level or a capper that caps by
  // itself leaves it off, and DrawFaces then keeps the cap faces on.
  context.RemoveState(Context::CapsDone);
  if (!m_capper->WantsCaps(object)) return context.AddState(Context::CapsDone);
  if (!m_builder.IsLODComplete(m_level) || m_capper->CapsItself(object)) return;
  m_builder.CleanupCachedQMTSourceMesh();
  CapByBlending(object);
  // Has to follow CapByBlending, which may itself set this state and which needs the mesh until
  // the caps are drawn.
  if (context.State() & Context::AlwaysClearsMesh) m_builder.ClearCachedQMTSourceMesh();
}

void BodyDLCutting::CapByBlending(BodyDLSliceCapObject& object) const {
  Context& context = *m_realization->CapperContext();
  const TGxRenderContext* render = m_realization->GetRenderContext();
  // A body in a database brings its own mesh context. One outside borrows that of the segment
  // being rendered, or gets the context of a null segment when there is no render context.
  if (RSe::DatabaseOf(m_builder.GetFaceList())) {
    object.SetMeshContext(MeshContextOf(m_builder.GetFaceList()));
  } else {
    object.SetMeshContext(MeshContextOf(render ? render->Segment() : nullptr));
    context.AddState(Context::AlwaysClearsMesh);  // it must not outlive the document that lends its context
  }
  QMTxBlendrixBody* body = object.GetCapBody(m_builder.CachedSourceMesh(), nullptr);
  if (!body) return;
  NoteSeeThrough(m_builder, context);
  BodyDLSliceCapObject::InterimMIMeshContext cutting;
  object.Capper().SetCaps(TGxBodyDLCapper::Faces);
  object.Capper().DrawCaps(*m_capper, TGxBodyDLCapper::Source::Direct(body, &cutting), &m_view, object, m_realization);
}

// Needs the realization context; DrawFaces calls it only where the capper takes the matrix, which
// implies one. Finished caps are turned into an image and an outline, otherwise the faces may be
// drawn a second time, uncut.
void BodyDLCutting::FinishForCapper(TGxDisplayList& faces) const {
  constexpr std::uint8_t c_wantsFacesUncut = 1;
  Context& context = *m_realization->CapperContext();
  if (AreCapsDone()) {
    context.SetCapperImage(m_capper->MakeCapImage(context.GetCapperMaterial()));
    m_capper->DrawOutline(context.GetOutlineMaterial());
  } else if (m_capper->GetCapState() == c_wantsFacesUncut && IsInSectionState(c_drawsAgainForStencil)) {
    faces.Draw(&m_view, &m_attributes);
  }
}

// --- The level that is cut -------------------------------------------------------------------------------------------

std::int32_t TGxBodyDisplayList::ChooseCappingLevel(TGxBodyDLBuilder& builder, TGxGraphicsContext* graphics) {
  // -1 tells the caller that no level was chosen.
  if (!graphics) return -1;
  const TGxBodyDLBuilder::InterruptScope interrupt(builder, graphics);
  const std::int32_t level = builder.TakeLevel(*graphics);
  const TGxDisplayList* merged = builder.GetCoalescedFaceDL();
  // The coalesced mark is withdrawn before populating, so that PopulateLevelOfDetail does not find
  // a level marked as merged whose merged item has no target.
  if (!merged || !merged->GetItem(level).HasTarget()) builder.Levels().SetCoalesced(level, false);
  builder.PopulateLevelOfDetail(graphics, level);
  // The level to show may differ from the one taken above, so callers must use the result.
  return builder.LevelToShow(*graphics, level);
}
