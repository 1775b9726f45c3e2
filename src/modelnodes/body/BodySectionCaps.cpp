/*
 * Cuts bodies at section planes while they are drawn, and decides when a realized body needs new
 * caps. BodyCut sets up a capper for one drawing; its Draw opens a CuttingPass around the display
 * list, then stores the cap state in the realization's capper information. NoteCutsInView works on
 * that same information from call to call: the first call records which planes are visible and
 * whether the body needs watching, and later calls compare against it.
 */
#include "modelnodes/body/BodySectionCaps.h"

#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

#include <array>
#include <optional>
#include <utility>

using Realization = TGxRealizationContext;
using View = TGxGraphicsContext;

void SetSlicingBit(const TGxSceneContext& context, bool isSliced) {
  // The bool is merged in as 0 or 1, so this relies on SlicingOn being the lowest bit. The other
  // section bits are kept.
  if (View* view = context.GraphicsContext())
    view->SectionState(static_cast<std::uint8_t>((view->SectionState() & ~View::SlicingOn) | isSliced));
}

CuttingPass::CuttingPass(View& view, Realization* context) {
  constexpr std::uint8_t c_capping =
      View::FirstCappingPass | View::SecondCappingPass | View::CapperTakesMatrix | View::CompleteLevelsOnly;
  if (!context || context->TestFlag2(Realization::NoSectionCaps)) return;
  // Capping work is recognised by a bit in the view's section state or by the realization's
  // action; one of them is enough. Otherwise no attachment is held and the destructor does
  // nothing.
  if (!(view.SectionState() & c_capping) && context->GetRealizeAction() != Realization::CappingMaterial) return;
  m_attachment = dynamic_cast<TGxGCAttachedCapper*>(view.GetAttachment(TGxGCAttachment::Capper));
  if (m_attachment) m_attachment->Begin(context);
}

CuttingPass::~CuttingPass() {
  // Ends what the constructor began. A copy would end it a second time, which is why copying is
  // deleted.
  if (m_attachment) m_attachment->Begin(nullptr);
}

BodyCut::BodyCut(TGxSceneSliceCapAttr* section, TGxSectionViewAttr* sectionView, const FaceMatAndEdgeCol& colors,
                 bool isClosed, TGxRenderContext& render, Realization* realization)
    : m_view(*render.GraphicsContext()), m_realization(realization) {
  // Without a realization the capper keeps its own role and plane offset.
  if (realization) {
    m_capper.SetRole(realization->ComponentRole());
    m_capper.PlaneOffset(realization->CappingPlaneOffset());
  }
  PMxBodyNodeUtil::InitSlicerCapper(m_capper, section, &render, CapColorsOf(colors).faces, isClosed, sectionView);
}

void BodyCut::Draw(TGxBodyDisplayList& list, std::int32_t mask) {
  // Must be a named object: a temporary would end the pass before the list is drawn.
  const CuttingPass cutting(m_view, m_realization);
  list.Draw(mask, &m_view, m_view.GetPrimAttrCtx(), &m_capper);
  if (m_realization) m_realization->GetCapperInfo()[Realization::CapState] = m_capper.GetCapState();
}

// --- When caps have to be made again ---------------------------------------------------------------------------------

namespace {

// At which of two planes a level of detail was closed.
enum ELevelState : std::uint8_t { Both = 0, Neither = 3, First = 5, Second = 6 };

// Empty for levels beyond those that the capper information has room for.
std::optional<std::uint8_t> StateOfActiveLevel(Realization& context) {
  const std::int32_t place = Realization::StateOfLevels + context.GetActiveLOD();
  // A level without room in the information has no byte to read, and a negative one would index
  // before the levels.
  if (context.GetActiveLOD() < 0 || place >= Realization::CapperInfoSize) return {};
  return context.GetCapperInfo()[place];
}

bool IsClosedOtherwise(std::uint8_t state, bool first, bool second) {
  const bool isKnown = state == Both || state == Neither || state == First || state == Second;
  // A byte that is none of the four states never asks for new caps. With First stored and both
  // planes now visible, Both is expected, so the result is true; with only the first visible it is
  // false.
  return isKnown && state != (first && second ? Both : first ? First : second ? Second : Neither);
}

// In the body's frame, each moved by a pixel into what it cuts away.
std::array<OlGePlane, 2> PlanesOf(TGxSceneSliceCapAttr& section, TGxRenderContext& render) {
  GRxSlicerCapper1Q1H3Q capper;
  PMxBodyNodeUtil::InitSlicerCapper(capper, &section, &render, {}, false, nullptr);
  const OlGeMatrix3d worldToModel = render.NetXform().inverse();
  std::array planes{capper.GetPlane(0), capper.GetPlane(1)};
  for (OlGePlane& plane : planes) {
    // The offset is measured in the draw target, so the plane goes to world coordinates first and
    // back to the body's frame afterwards.
    GRxUtil::OffsetPlane(plane.transformBy(render.NetXform()), -1, render.GraphicsContext()->GetDrawTarget());
    plane.transformBy(worldToModel);
  }
  return planes;
}

}  // namespace

bool NoteCutsInView(Realization& context, TGxSceneSliceCapAttr* section, bool isSliced, const BBox& box) {
  TGxRenderContext* render = context.GetRenderContext();
  const View* view = render ? render->GraphicsContext() : nullptr;
  if (!view) return false;
  const std::optional<std::uint8_t> closedAt = StateOfActiveLevel(context);
  const bool isAsked = context.GetRealizeAction() == Realization::EnsureAndPopulate;
  // An empty state also differs from Both, so a level without a byte is realized again here, while
  // the comparison further down takes it as Both. Returning now leaves the stored information
  // untouched.
  if (isSliced && !view->UseRapidRT() && isAsked && closedAt != Both) return true;

  std::uint8_t* info = context.GetCapperInfo();
  const bool wasInitialised = std::exchange(info[Realization::Initialised], true);
  // Once the test is off, later calls stop here until the information is reset elsewhere.
  if (wasInitialised && !info[Realization::TwoPlaneTest]) return false;
  const std::int32_t mode = section ? section->GetSlicingMode() : TGxSceneSliceCapAttr::Off;
  if (mode != TGxSceneSliceCapAttr::CutByEither && mode != TGxSceneSliceCapAttr::CutByBoth) {
    info[Realization::TwoPlaneTest] = false;
    return false;
  }

  const auto [firstPlane, secondPlane] = PlanesOf(*section, *render);
  const bool first = GRxUtil::_CappingPlaneIsVisible(firstPlane, view->GetDrawTarget());
  const bool second = GRxUtil::_CappingPlaneIsVisible(secondPlane, view->GetDrawTarget());
  const bool wasFirst = std::exchange(info[Realization::FirstPlaneVisible], first);
  const bool wasSecond = std::exchange(info[Realization::SecondPlaneVisible], second);
  // Visibility is already stored, so a change is reported once; after that the state of the level
  // keeps the answer true until it was closed at the visible planes.
  if (wasInitialised)
    return first != wasFirst || second != wasSecond || IsClosedOtherwise(closedAt.value_or(Both), first, second);
  // Only on the first call: if neither plane gives 0 for the box, later calls skip the test. The
  // body is still realized this once.
  info[Realization::TwoPlaneTest] =
      GRxUtil::TestExtentVsPlane(box, firstPlane) == 0 || GRxUtil::TestExtentVsPlane(box, secondPlane) == 0;
  return true;
}

bool NoteCutsInView(Realization& context, FBx::BodyType type, const BBox& box) {
  const TGxRenderContext* render = context.GetRenderContext();
  const View* view = render ? render->GraphicsContext() : nullptr;
  // A null section switches the two-plane test off, so the answer for surfaces is false.
  if (!view || type == FBx::Surface) return NoteCutsInView(context, nullptr, false, box);
  return NoteCutsInView(context, PMxCompiledBodyAttribute::Of(*render)->GetSCAttr(),
                        view->SectionState() & View::SlicingOn, box);
}
