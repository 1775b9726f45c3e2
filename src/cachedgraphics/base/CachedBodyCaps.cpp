/*
 * Closes the cuts that a section makes in a cached body, working from triangles that are in a
 * render list already. Each call builds a CappingPass, which first reports to the context how the
 * body is to look and then takes one of three routes: hand the capper over, collect caps from
 * render items, or have the draw target slice the list. InitCapper has to fill m_capper before any
 * of these. The first two routes belong to the two passes of a walk and share meshes through the
 * body's source mesh map.
 */
#include "cachedgraphics/base/CachedBodyCaps.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/caps/BodyDLSliceCapObject.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "bodydl/solid/BodyDLCutting.h"
#include "cachedgraphics/base/CacheGraphicsSliceCapObject.h"
#include "cachedgraphics/base/CachedBodyLook.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/values/TGxQVRRenderItemData.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxRetainedSceneNode.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

#include <memory>
#include <optional>
#include <vector>

namespace {

using CapObject = CacheGraphicsSliceCapObject;
using Realization = TGxRealizationContext;
using View = TGxGraphicsContext;

// While it lives, the draw target stands where the body does.
class InPlace {
 public:
  // The old matrix is read before the new one is set. The destructor undoes both steps on every
  // return, so a logical context that was opened is also closed.
  InPlace(GRxDrawTarget& target, const OlGeMatrix3d& place) : m_target(target), m_before(target.GetModelingMatrix()) {
    m_target.SetModelingMatrix(place);
    m_target.ApplyLogicalContext(GRxOpensContent);
  }
  ~InPlace() {
    m_target.SetModelingMatrix(m_before);
    m_target.ApplyLogicalContext(GRxClosesContent);
  }
  InPlace(const InPlace&) = delete;
  InPlace& operator=(const InPlace&) = delete;

 private:
  GRxDrawTarget& m_target;
  OlGeMatrix3d m_before;
};

std::uint64_t KeyOf(const TGxRetainedSceneNode* retained) { return reinterpret_cast<std::uintptr_t>(retained); }

class CappingPass {
 public:
  // The render context, its view and the capper context are dereferenced unchecked. m_render is
  // declared ahead of m_view and m_inputs, which are initialized from it.
  CappingPass(const CachedBody& body, Realization& context)
      : m_body(body),
        m_context(context),
        m_render(*context.GetRenderContext()),
        m_view(*m_render.GraphicsContext()),
        m_collected(*context.CapperContext()),
        m_inputs(PMxCompiledBodyAttribute::Of(m_render)) {}

  void OfBody();
  void OfMeshBody();

 private:
  bool IsIn(View::ESectionState state) const { return m_view.SectionState() & state; }
  // An empty function marks a mesh body; calling sourceMeshes without this test would throw
  // std::bad_function_call.
  bool IsMesh() const { return !m_body.sourceMeshes; }
  bool ClosesCuts() const {  // else a cut has an outline alone, which may be open
    return m_body.type != FBx::Surface && TGxVisualStyle::ShowsCaps(m_view.GetVisualStyle());
  }
  bool IsCapped() const { return PMxBodyNodeUtil::IsSliceCappingEnabled(m_inputs->GetSCAttr(), true); }

  TGxCacheLook LookOfList() const;
  void ReportRole();
  void ReportOpacity();
  void ReportColors();
  void EndSlicing();
  void WantSourceMesh();

  void InitCapper(bool hasCapFaces);
  bool TakeWalksPass();
  void HandOverCapper();
  void CollectCaps();
  void CutRenderItems(CapObject& object, const TGxRetainedSceneNode& retained, const TGxQVRRenderItemData& items);
  std::unique_ptr<QMTxBlendrixBody> MeshOf(const TGxQVRRenderItemData& items, QMTxBlendrixContext* context) const;
  void SliceList(bool hasCapFaces, bool tellsCapMaterial);

  const CachedBody& m_body;
  Realization& m_context;
  TGxRenderContext& m_render;
  View& m_view;
  TGxCapperContext& m_collected;
  SmartPtr<PMxCompiledBodyAttribute> m_inputs;
  bool m_hasOpacity = false;                  // in the context's change data
  std::optional<FaceMatAndEdgeCol> m_colors;  // in place of the cached ones
  GRxSlicerCapper1Q1H3Q m_capper;
};

void CappingPass::OfBody() {
  std::optional<InPlace> inPlace;
  // In the second pass the draw target is left where it is; CollectCaps gives the body's matrix to
  // the capper context instead.
  if (!IsIn(View::SecondCappingPass)) inPlace.emplace(*m_view.GetDrawTarget(), m_render.NetXform());
  m_context.SetActiveLOD(0);
  ReportRole();
  ReportOpacity();
  ReportColors();

  if (!IsCapped()) {
    // A list that was sliced earlier has to be made whole once no section applies; the first pass
    // leaves that undone.
    if (!IsIn(View::FirstCappingPass)) EndSlicing();
    return;
  }
  if (m_context.GetRealizeAction() == Realization::CappingMaterial) return WantSourceMesh();

  bool hasCapFaces = ClosesCuts();
  InitCapper(hasCapFaces);
  // Where caps are made directly the walk's passes are not looked at, even if one is on. Otherwise
  // TakeWalksPass says false outside both, and the list gets sliced.
  const bool isDirect = m_view.UsingGPUCapping() || m_context.CappingMode() & Realization::CapsDirectly;
  if (!isDirect && TakeWalksPass()) return;
  const bool capperTakesMatrix = !isDirect && IsIn(View::CapperTakesMatrix);
  if (capperTakesMatrix) {
    m_collected.ModelingMatrix(m_render.NetXform());
    if (m_context.CappingMode() & Realization::WithoutCapFaces) hasCapFaces = false;
  }
  SliceList(hasCapFaces, capperTakesMatrix);
}

void CappingPass::OfMeshBody() {
  const InPlace inPlace(*m_view.GetDrawTarget(), m_render.NetXform());
  m_context.SetActiveLOD(0);
  ReportRole();
  if (!IsCapped()) return EndSlicing();
  InitCapper(false);
  // The order of the test matters: with GPU capping TakeWalksPass must not run, as it would do the
  // pass's work. No colours were reported, so SliceList reads those of the body.
  if (m_view.UsingGPUCapping() || !TakeWalksPass()) SliceList(false, false);
}

// --- How the body's list is to look ----------------------------------------------------------------------------------

TGxCacheLook CappingPass::LookOfList() const {
  // The setter is a named object so that the style is on while look() runs; the caps then go by
  // the look of the recorded list, not by that of the current view.
  const GCRenderStyleSetter asRecorded(&m_view, TGxRenderStyle::RecordingList);
  return m_body.look();
}

void CappingPass::ReportRole() {
  const std::int32_t role = m_inputs->GetRole();
  if (m_inputs->GetRoleAttr() && role >= PMxPartRoleAttr::Active && role <= PMxPartRoleAttr::Background)
    m_context.ComponentRole(role);
}

void CappingPass::ReportOpacity() {
  const auto set = [&](GRxChangeData::EOpacityOp operation, double opacity) {
    m_context.GraphicsChangeData().opacityOp = operation;
    m_context.GraphicsChangeData().opacity = opacity;
    m_hasOpacity = true;
  };
  const TGxDisplayPreferences& preferences = DisplayPreferences();
  const std::int32_t role = m_inputs->GetRole();
  const bool isInactive = role == PMxPartRoleAttr::EnabledInactive || role == PMxPartRoleAttr::Background;
  if (isInactive && preferences.EnableInactiveComponentShaded())
    set(GRxChangeData::ByRole, m_view.IsFeatureEnabled(View::FadesInactiveParts)
                                   ? 1
                                   : preferences.GetInactiveComponentShadedOpqPercent() / 100.);
  // Comes last and so wins: an inactive body at 30 percent is first set to 0.3, ByRole, but its
  // own 0.5 then replaces both value and operation.
  if (KWxBodyTransparencyAttr* own = m_inputs->GetTransparencyAttr())
    set(GRxChangeData::OfBody, own->GetTransparency());
}

void CappingPass::ReportColors() {
  const bool isConstructionSurface = m_body.type == FBx::Surface && m_body.use == FBx::Construction;
  PMxPartDrawAttr* draw = m_inputs->GetDrawAttr();
  // Without these m_colors stays empty, and the cached colours hold. A construction surface passes
  // even without a style of its own.
  if (!draw || !m_inputs->GetRoleAttr() || !(isConstructionSurface || draw->GetPartMaterial().HasTarget())) return;
  m_colors = PMxBodyNodeUtil::GenerateMaterial(&m_view, m_inputs->GetRoleAttr(), draw, nullptr, isConstructionSurface,
                                               false, false, false, {});
  m_context.GraphicsChangeData().ColorOverrideOp = GRxChangeData::TheseColors;
  m_context.GraphicsChangeData().colors = m_colors->faceMaterial;
  m_collected.SetCapperMaterial(CapColorsOf(*m_colors).faces);
}

// The list is whole again.
void CappingPass::EndSlicing() {
  m_context.NeedNodeCleanup(1);
  CapObject(&m_view, nullptr, m_body.box, false, m_context.ModifyList(), 0)
      .ApplySlicing(m_view.GetDrawTargetStack().Top());
}

void CappingPass::WantSourceMesh() {
  const TGxRetainedSceneNode* retained = m_context.GetCurrentRetainedNode();
  // The null only reserves the entry; CutRenderItems builds the mesh once it has the triangles.
  if (retained && !IsMesh()) m_body.sourceMeshes().InsertSourceMesh(KeyOf(retained), nullptr);
}

// --- The two passes of a walk ----------------------------------------------------------------------------------------

void CappingPass::InitCapper(bool hasCapFaces) {
  // Without m_colors these are default colours, which HandOverCapper replaces if there is a shape,
  // and SliceList in any case.
  const CapColors caps = CapColorsOf(m_colors.value_or(FaceMatAndEdgeCol()));
  PMxBodyNodeUtil::InitSlicerCapper(m_capper, m_inputs->GetSCAttr(), &m_render, caps.faces, hasCapFaces, nullptr);
}

bool CappingPass::TakeWalksPass() {
  if (IsIn(View::SecondCappingPass)) CollectCaps();
  else if (IsIn(View::FirstCappingPass)) HandOverCapper();
  else return false;
  return true;
}

void CappingPass::HandOverCapper() {
  // Only a box that tests 0 goes on to be flagged as cut; others neither request a mesh nor hand
  // over a capper.
  if (m_capper.TestBox(m_body.box) != 0) return;
  WantSourceMesh();
  if (m_body.shape) {
    const CapColors colors = CapColorsOf(*m_body.shape, LookOfList(), m_view);
    m_capper.SetCapMaterial(colors.faces);
    if (!IsMesh()) m_capper.DrawOutline(GRxMaterial(colors.outline));
  }
  m_capper.SetFlags(m_capper.GetFlags() | CapperFlags::IsCut);
  m_collected.SlicerCapper(m_capper);
  m_context.CapperState(0);
  m_context.GetCapperInfo()[Realization::CapState] = m_capper.GetCapState();
}

void CappingPass::CollectCaps() {
  TGxRetainedSceneNode* retained = m_context.GetCurrentRetainedNode();
  TGxQVRRenderItemData* items = m_context.SubNodeData();
  // The items must belong to the list being modified. They are dropped from the context once used;
  // the matrix is set even when there were none.
  if (retained && retained->CheckItems(m_context.ModifyList(), items)) {
    CapObject object(&m_view, m_inputs->GetSCAttr(), m_body.box, true, m_context.ModifyList(), CapObject::c_noList);
    CutRenderItems(object, *retained, *items);
    m_context.SubNodeData(nullptr);
  }
  m_collected.ModelingMatrix(m_render.NetXform());
}

void CappingPass::CutRenderItems(CapObject& object, const TGxRetainedSceneNode& retained,
                                 const TGxQVRRenderItemData& items) {
  constexpr std::int32_t c_ofOtherDocuments = 1;
  IFxMeshContext* service = m_collected.MeshContext(c_ofOtherDocuments);
  MIxBlendrixContext* contexts = service ? service->GetBlendrixContext() : nullptr;
  QMTxBlendrixContext* context = GetThreadBlendrixContext(contexts ? contexts->GetMeshContextMap() : nullptr);
  if (!context) return;

  // `mesh` only points: a mesh kept for later passes goes to the map by release(), any other
  // belongs to forThisPass and ends with this call.
  std::unique_ptr<QMTxBlendrixBody> forThisPass;
  QMTxBlendrixBody* mesh = nullptr;
  if (IsIn(View::KeepsSourceMeshes) && !IsMesh()) {
    BLxCGSourceMeshMap& kept = m_body.sourceMeshes();
    // A missing key means that no mesh was asked for; a null mesh means that one was, but has not
    // been built yet.
    if (!kept.FindSourceMesh(KeyOf(&retained), mesh)) return;
    if (!mesh) kept.InsertSourceMesh(KeyOf(&retained), mesh = MeshOf(items, context).release());
  } else {
    mesh = (forThisPass = MeshOf(items, context)).get();
  }

  // A mesh is closed wherever it closes, as a live one is.
  const TGxCacheLook look = LookOfList();
  const bool hasFaces = look.hasFaces && (IsMesh() || ClosesCuts());
  // Transparency 1 is opaque, so the inner sides count as visible below that. A mesh is not
  // tested.
  if (IsMesh() || (m_body.shape && CapColorsOf(*m_body.shape, look, m_view).faces.GetTransparency() < 1))
    m_collected.AddState(TGxCapperContext::InnerSidesShow);
  const auto collect = [&](std::uint8_t caps) {
    object.Capper().SetCaps(caps);
    object.Capper().DrawCaps(m_capper, TGxBodyDLCapper::Source::Deferred(mesh, context), &m_view, object, &m_context);
  };
  if (hasFaces && IsMesh()) collect(TGxBodyDLCapper::Faces);  // apart, or a cut that stays open would lose its outline
  // A mesh has had its faces by now and gets the outline alone; a solid gets both in one call; a
  // surface, for which ClosesCuts is false, just the outline.
  collect(TGxBodyDLCapper::Outlines | (hasFaces && !IsMesh() ? TGxBodyDLCapper::Faces : 0));
}

std::unique_ptr<QMTxBlendrixBody> CappingPass::MeshOf(const TGxQVRRenderItemData& items,
                                                      QMTxBlendrixContext* context) const {
  MIxMeshData all;
  for (const TGxQVRRenderItemData::Item& item : items.items) {
    if (all.IsEmpty()) all.SetMeshData(item.coordinates, item.indices);
    else all.Combine({item.coordinates, item.indices});
  }
  auto mesh = std::make_unique<QMTxBlendrixBody>(context);
  // Triangles that need not enclose a volume, such as a surface's, go in as a scan.
  if (ClosesCuts()) mesh->InitializeMesh(all.GetValues(), all.GetIndices());
  else mesh->InitializeScan(all.GetValues(), all.GetIndices());
  return mesh;
}

// --- For a graphics system that slices its lists ---------------------------------------------------------------------

void CappingPass::SliceList(bool hasCapFaces, bool tellsCapMaterial) {
  // The list stays open until this object goes, so it can take up what the capper draws. Without a
  // valid id nothing is sliced or reported.
  const GRxOpenList list(m_view.GetDrawTarget());
  if (list.Id() <= 0) return;
  CapObject object(&m_view, m_inputs->GetSCAttr(), m_body.box, hasCapFaces, m_context.ModifyList(), list.Id());
  if (!m_colors) {
    // ReadBodyColors has to come before GetCapMaterial, which returns what it mixed. With m_colors
    // set, InitCapper's material stands and ReportColors has told the context already.
    m_capper.SetCapMaterial(GRxMaterial::notAMaterial);
    object.ReadBodyColors();
    if (tellsCapMaterial) {
      GRxMaterial material = object.GetCapMaterial();
      if (m_hasOpacity) material.SetTransparency(static_cast<float>(m_context.GraphicsChangeData().opacity));
      m_collected.SetCapperMaterial(material);
    }
  }
  m_capper.Draw(m_view.GetDrawTargetStack(), object);
  // NotAsked is the initial value, left as it is if the capper does not call the object's Draw;
  // the body then counts as invisible.
  m_context.InvisibleDueToSlicing(object.SlicingResult() == CapObject::NotAsked);
  NoteCutsInView(m_context, m_body.type, m_body.box);
  m_context.SetRenderList(list.Id());
}

}  // namespace

void RealizeCapsOfBody(const CachedBody& body, TGxRealizationContext& context) { CappingPass(body, context).OfBody(); }

void RealizeCapsOfMeshBody(const CachedBody& body, TGxRealizationContext& context) {
  CappingPass(body, context).OfMeshBody();
}
