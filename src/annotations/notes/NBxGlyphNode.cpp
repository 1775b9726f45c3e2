#include "annotations/notes/NBxGlyphNode.h"

#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

RSE_REGISTER_FIELDS(NBxGlyphNode, TGxSceneNode, RSeField(&Self::m_location).NotCloned())
KWTG_HOOK(NBxGlyphNode, c_pExtra)
RSE_REGISTER_PLAIN(NBxGlyphGroup, TGxGroupNode)
RSE_REGISTER_PLAIN(NBxTransformNode, TGxInstanceNode)

NBxGlyphNode::NBxGlyphNode(OlGePoint3d location) : m_location(location) {}
NBxGlyphNode::NBxGlyphNode(const RSeStream* stream) : TGxSceneNode(stream) {}
NBxGlyphNode::~NBxGlyphNode() { Terminate(); }

void NBxGlyphNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }
void NBxGlyphNode::OnTerminate() { c_pExtra->OnTerminate(this); }
const std::type_info& NBxGlyphNode::GetTypeId() const { return typeid(NBxGlyphNode); }
SmartPtr<TGxSelection> NBxGlyphNode::CreateSelection(FWxSceneDoc*, const TGxScenePath&) { return nullptr; }

void NBxGlyphNode::SetLocation(OlGePoint3d location) {
  if (location == m_location) return;
  m_location = location;
  Invalidate(false, Geometry);
}

// --- Where the picture is --------------------------------------------------------------------------------------------

GRxMarkerStyle* NBxGlyphNode::StyleFor(GRxDrawTarget& target) {
  if (GRxGraphicsFactory* factory = m_style ? nullptr : target.GetFactory()) {
    m_style.reset(factory->CreateMarkerStyle());
    m_style->Reset();
    m_style->AddImage(static_cast<std::uint16_t>(GetStyleID()));
  }
  return m_style.get();
}

CRect NBxGlyphNode::GetRect(GRxDrawTarget* target, const OlGeMatrix3d& toWorld) {
  GRxMarkerStyle* style = target ? StyleFor(*target) : nullptr;
  if (!style) return {};
  const GRxPushedState state(target, GRxState::MarkerStyle);
  target->SetMarkerStyle(style);
  const OlGePoint2d at = target->WorldToDevice(toWorld * GetLocation());
  return {at.x, at.y - (style->GetHeight() - 1), at.x + (style->GetWidth() - 1), at.y};
}

NBxGlyphNode::Edges NBxGlyphNode::EdgesOn(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) {
  const CRect rect = GetRect(&target, toWorld);
  double depth = 0;
  target.WorldToDevice(toWorld * GetLocation(), depth);
  const auto inWorld = [&](double x, double y) { return target.DeviceToWorld(OlGePoint2d(x, y), depth); };
  const OlGePoint3d corner = inWorld(rect.left, rect.bottom);
  return {inWorld(rect.left, rect.top) - corner, inWorld(rect.right, rect.bottom) - corner};
}

OlGeBoundedPlane NBxGlyphNode::GetPlane(TGxGraphicsContext* view) {
  const Edges edges = view ? EdgesOn(*view->GetDrawTarget()) : Edges();
  return {GetLocation(), edges.up, edges.across};
}

BBox NBxGlyphNode::BoundingBox(TGxSceneContext* context) {
  BBox box;
  box.Extend(GetLocation());
  if (!context) return box;
  if (TGxGraphicsContext* view = context->GraphicsContext()) {
    const Edges edges = EdgesOn(*view->GetDrawTarget());
    box.Extend(GetLocation() + edges.up + edges.across);
  }
  return box.TransformedBy(context->NetXform());
}

// --- Drawing and picking ---------------------------------------------------------------------------------------------

void NBxGlyphNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  if (!view || IsLeftOutOfShadows(view, TGxDisplayPreferences::NoteShadow)) return;
  GRxDrawTarget* target = view->GetDrawTarget();
  const GRxPushedState state(target, GRxState::MarkerStyle | GRxState::ModelingMatrix);
  target->SetModelingMatrix(context->NetXform());
  target->SetMarkerStyle(StyleFor(*target));
  const double scale = DisplayPreferences().GetUIScaleFactor();
  if (CanDraw()) target->DrawMarker2D(GetLocation(), 0, static_cast<float>(scale), false);
}

void NBxGlyphNode::Select(TGxSelectionContextBase* context) {
  TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  if (!view) return;
  const OlGeMatrix3d& toWorld = context->NetXform();
  const Edges edges = EdgesOn(*view->GetDrawTarget(), toWorld);
  const OlGeBoundedPlane picture(toWorld * GetLocation(), edges.up, edges.across);
  OlGePoint3d hit;
  const bool isHit = picture.intersectWith(OlGeLine3d(context->PickPoint(), context->PickDirection()), hit);
  if (isHit && !context->IsBehindEye(hit)) OnSelected(context, hit);
  else OnNotSelected(context, OlGePoint3d());
}
