// Drawing a view for its retained scene, or its picture from it.

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "drawingviews/retained/DLxHLRRasterNode3D.h"
#include "drawingviews/retained/RetainedView.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/targets/DrawTargetScopes.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "drawingviews/view/DLxHLRViewNodePainting.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/retained/TGxRetainedRenderContext.h"

using Context = TGxRealizationContext;
using Retained = TGxRetainedSceneNode;

// Tries the retained scene for the faces and falls back to Painting where that cannot serve.
// UsesImage decides `m_mayUseRetained` and DrawRetained reads it, so UsesImage has to run before
// the model is drawn.
class DLxHLRViewNode::RetainedPainting : public Painting {
 public:
  using Painting::Painting;
  void Show() override;

 private:
  std::unique_ptr<GRxOffScreen> Draw(const BBox& box) override;
  bool UsesImage() override;
  void DrawFromImage() override;
  void DrawFromModel() override;

  bool IsNested() const { return m_realization && m_realization->IsNestedViewNode(); }
  void DrawDeferredItem();
  void AnnounceDeferredItems();
  bool DrawRetained();
  bool DrawRetainedZones();
  void RenderRetained(Retained& retained, bool isPlaced, bool isOffScreen);

  // Null when the view is painted outside a realization. It is fetched once, so this object must
  // be created while the realization it belongs to is current.
  Context* const m_realization = GetRealizationContext();
  bool m_mayUseRetained = false;
};

std::unique_ptr<DLxHLRViewNode::Painting> DLxHLRViewNode::NewRetainedPainting(TGxRenderContext& context,
                                                                              TGxPrimAttrCtx* attributes) {
  return std::make_unique<RetainedPainting>(*this, context, attributes);
}

// Where the retained scene makes the view's picture, nobody else does.
void DLxHLRViewNode::RetainedPainting::Show() {
  // Such a realization asks for a single item, so neither the faces nor the other lines are drawn.
  if (RealizationHas(Context::NoCameraOnlyUpdate)) return DrawDeferredItem();
  const bool mayUseRetained =
      !RealizationHas(Context::MayRetain) || m_render.GetStatistics()->flags & TGxRenderStatistics::HostOnly;
  const bool isBody = m_realization && NamesBody(*m_realization);
  // A single body, or a picture that the retained scene can make, goes straight into the frame
  // with the box of the model, bypassing Painting::Show.
  if (isBody || (mayUseRetained && m_view.UseRetainedRenderForImageCache()))
    DrawInFrame(m_view.GetPersistentShadedModelBBox());
  else Painting::Show();
}

std::unique_ptr<GRxOffScreen> DLxHLRViewNode::RetainedPainting::Draw(const BBox& box) {
  // The optional holds the filter until Painting::Draw has returned, and stays empty when the
  // retained scene does not stand for the view.
  std::optional<StackedFilter<OneTile>> whole;
  if (RealizationHas(Context::RetainedSceneStandsForView)) whole.emplace(m_graphics.GetDrawTargetStack());
  if (!m_forImage) AnnounceDeferredItems();
  return Painting::Draw(box);
}

// --- Lines -----------------------------------------------------------------------------------------------------------

// A label that is not there yet, and a border that does not show yet, may come without the rest being realized again.
void DLxHLRViewNode::RetainedPainting::AnnounceDeferredItems() {
  // A missing label is announced, but a missing border is not. A border counts when it exists and
  // either has no visibility attribute or has one that does not show it.
  const TGxDisplayList* list = m_view.GetDisplayList().GetTarget();
  if (!list || !RealizationHas(Context::RetainedSceneStandsForView)) return;
  constexpr auto c_label = std::uint32_t(DLxViewEnums::LabelItem), c_border = std::uint32_t(DLxViewEnums::BorderItem);
  std::vector<std::uint32_t> ids;
  if (!list->FindItem(c_label, TGxDisplayList::c_anyDepth).HasTarget()) ids.push_back(c_label);
  if (const TGxDisplayListItem* border = list->FindItem(c_border, TGxDisplayList::c_anyDepth).GetTarget()) {
    const SmartPtr<TGxPrimitiveAttr> visibility = border->FindAttribute(TGxPrimitiveAttrType::Visibility);
    if (!visibility || !visibility->ShowsItem()) ids.push_back(c_border);
  }
  // With nothing to defer, the target is not given a context at all.
  if (ids.empty()) return;
  DLxDeferRealizedLogicContext deferred(std::move(ids));
  m_target.ApplyLogicalContext(&deferred);
}

// One of those.
void DLxHLRViewNode::RetainedPainting::DrawDeferredItem() {
  const GRxPushedState state(&m_target, GRxState::Depth | GRxState::ModelingMatrix);
  m_target.EnableDepthTest(true);
  m_target.SetColor(DimmedBorderColor());
  const TGxDisplayList* list = m_view.GetDisplayList().GetTarget();
  const auto id = static_cast<std::uint32_t>(m_realization->ItemIDToRealize());
  if (TGxDisplayListItem* item = list ? list->FindItem(id, TGxDisplayList::c_anyDepth).GetTarget() : nullptr)
    item->Draw(&m_graphics, m_attributes);
}

// --- Faces -----------------------------------------------------------------------------------------------------------

bool DLxHLRViewNode::RetainedPainting::UsesImage() {
  // Chooses between the cached picture and the model, and settles on the way whether DrawRetained
  // may use the retained scene. Without a realization that answer is false.
  const bool isRaster = m_view.IsRasterView();
  m_mayUseRetained =
      m_view.UseRetainedRenderForImageCache() && m_realization && !m_realization->TestFlag(Context::MayRetain);

  bool prefersImage = !isRaster && DLxDisplayListUtils::QueryDrawingOption(&m_view);
  if (prefersImage && m_mayUseRetained && !IsNested()) {  // the retained scene has a picture of its own
    // The wish for a picture is passed to the retained scene, and the child remembers that the
    // option was on. The preference is then dropped, so that it does not select the cached picture
    // here.
    m_realization->SetFlag(Context::WantsRetainedImage, true);
    m_view.ChangeRetainedNodeStatus(DLxHLRRasterNode3D::DrawingOptionWasOn, true, true);
    prefersImage = false;
  }
  // While animating, the picture serves raster views and nested shaded views. A whole view being
  // realized is excepted unless it is nested.
  const bool isAnimating = (isRaster || (c_pExtra->IsShaded(&m_view) && IsNested())) && m_graphics.GetIsAnimating() &&
                           (!IsRealizingWholeView() || IsNested());
  const bool needsBodies = RealizationHas(Context::RetainedSceneStandsForView) &&
                           m_render.GetStatistics()->flags & TGxRenderStatistics::HostOnly;
  // A picture must exist, and a scene that needs the bodies themselves rules it out. After that
  // any one of the three reasons is enough.
  return HasImage() && !needsBodies && (c_pExtra->HasDeadBodies(&m_view) || prefersImage || isAnimating);
}

void DLxHLRViewNode::RetainedPainting::DrawFromImage() {
  // For a raster view with live bodies, a realization that is not nested draws nothing here.
  if (m_view.IsRasterView() && !c_pExtra->HasDeadBodies(&m_view) && m_realization && !IsNested()) return;
  // A nested view draws its cached image directly, without the steps of Painting::DrawFromImage.
  // It is left out only when the view is not shaded and cannot be shaded either.
  if (!IsNested() && !RealizationHas(Context::NestedViewDrawsNothing)) Painting::DrawFromImage();
  else if (m_isShaded || !m_cannotShade) m_view.DrawCachedImage(&m_render);
}

void DLxHLRViewNode::RetainedPainting::DrawFromModel() {
  const TGxPersistentImage* image = m_view.m_cachedImage.GetTarget();
  // Stale means that the view retains in this state and its picture is missing or invalid.
  const bool isStale = m_view.IsViewFlagOn(RetainsWhileImageIsStale) && !(image && image->IsValid());
  const bool force =
      (DLxDisplayListUtils::QueryDrawingOption(&m_view) || isStale) && m_forImage && !m_view.UseRetainedNode();
  // Stays in force until the end of the method, so it covers the retained drawing as well as the
  // fallback to Painting.
  const ForceRetainedRenderingForImageCache placed(&m_render, &m_view, force);
  const bool isDrawn = IsShadedPicture() && (c_pExtra->HasZones(m_view) ? DrawRetainedZones() : DrawRetained());
  if (!isDrawn) Painting::DrawFromModel();
}

bool DLxHLRViewNode::RetainedPainting::DrawRetained() {
  // Outside a realization UsesImage has left `m_mayUseRetained` false, so a linked node asks the
  // view instead. Without a realization and without a link the answer is therefore no.
  const bool isWanted =
      !m_realization && m_view.LinkedRetainedNode() ? m_view.UseRetainedRenderForImageCache() : m_mayUseRetained;
  Retained* retained = isWanted ? m_view.EnabledRetainedNode() : nullptr;
  if (!retained) return false;
  const bool isPlaced = retained->LinkedSpatialDBBridgeNode();
  // A node linked to a bridge is rendered without this test. One without a link must be valid, or
  // the caller draws the model.
  if (!isPlaced && !retained->IsValid(nullptr)) return false;
  RenderRetained(*retained, isPlaced, false);
  return true;
}

bool DLxHLRViewNode::RetainedPainting::DrawRetainedZones() {
  // Zones are drawn this way only outside a realization and with a linked node. MakeImage sets
  // that link for the time in which it generates the picture.
  Retained* retained = m_view.RetainedNode();
  if (m_realization || !retained || !retained->LinkedSpatialDBBridgeNode() || !m_view.UseRetainedRenderForImageCache())
    return false;
  RenderRetained(*retained, true, m_render.GetStatistics()->flags & TGxRenderStatistics::CannotDrawShaded);
  m_view.ChangeRetainedNodeStatus(DLxHLRRasterNode3D::RendersImage, true, true);
  return true;
}

void DLxHLRViewNode::RetainedPainting::RenderRetained(Retained& retained, bool isPlaced, bool isOffScreen) {
  TGxRetainedRenderContext context(&m_render);
  // Passes the address of the view's own style id, not a copy. CheckLighting compares that member
  // with the current style to see whether the picture is out of date.
  context.LightingId(&m_view.m_lightingStyleId);
  context.SetFlag(TGxRetainedRenderContext::Preview, retained.TestFlag(Retained::Preview));
  context.SetFlag(TGxRetainedRenderContext::OffScreen, isOffScreen);
  retained.Render(&context, true, isPlaced);
}
