/*
 * Draws a marker picture at a point in the node's frame and decides whether a pick hits it. Render
 * and Select both go through the virtual GetLocation, so a derived class can place the glyph
 * without touching m_location. Pictures live in marker styles of the scene manager, shared by
 * style id and loaded on first drawing. Initialising and terminating are passed on to the hook
 * c_pExtra.
 */
#include "framework/nodes/KWxGlyphNode.h"

#include "framework/core/Registry.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"

template <>
struct RSeRow<KWxGlyphNode> {
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"KWxGlyphNode";
  static constexpr std::tuple fields{RSeField(&KWxGlyphNode::m_location)};
  static constexpr bool clonesNothing = true;
};
RSE_REGISTER(KWxGlyphNode)
KWTG_HOOK(KWxGlyphNode, c_pExtra)

namespace {

constexpr double c_pickPixels = 10;
constexpr std::uint32_t c_glyphState = 0x80002002;  // modeling matrix, marker style, depth range

// Filled by the first node that draws with it.
GRxMarkerStyle* StyleOf(KWxGlyphNode& node) {
  GRxMarkerStyleManager* styles = TGxSceneManager::Get()->GetMarkerStyleManager();
  const std::int32_t id = node.GetStyleID();
  // AddStyle answers 1 for an id that is new to it. Nodes with the same GetStyleID share the
  // style, so LoadImages of the first one to draw supplies the pictures for the others too.
  const bool isNew = styles->AddStyle(id) == 1;
  GRxMarkerStyle* style = styles->GetStyle(id);
  if (isNew && style) {
    style->Reset();
    node.LoadImages(style);
  }
  return style;
}

}  // namespace

KWxGlyphNode::KWxGlyphNode(OlGePoint3d location) : m_location(location) { Enable2DComponent(true); }

KWxGlyphNode::~KWxGlyphNode() { Terminate(); }

void KWxGlyphNode::SetLocation(OlGePoint3d location) {
  if (location == m_location) return;
  m_location = location;
  Invalidate(false, Geometry);
}

void KWxGlyphNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics || !CanDraw()) return;
  DrawGlyph(graphics->GetDrawTarget(), GetLocation(), context->NetXform(), ImageID(context), burnThroughOnRender());
}

void KWxGlyphNode::DrawGlyph(GRxDrawTarget* target, const OlGePoint3d& point, const OlGeMatrix3d& toWorld,
                             std::int32_t image, bool burnsThrough) {
  GRxMarkerStyle* style = StyleOf(*this);
  const GRxPushedState state(target, c_glyphState);
  target->SetModelingMatrix(toWorld);
  // Squeezes depths into the front tenth of the range: 0.5 becomes 0.05, ahead of anything drawn
  // deeper than 0.1.
  if (burnsThrough) target->SetDepthRange(0.0, 0.1);
  target->SetMarkerStyle(style);
  const double scale = DisplayPreferences().GetUIScaleFactor();
  target->DrawMarker2D(point, image, static_cast<float>(scale), false);
}

void KWxGlyphNode::Select(TGxSelectionContextBase* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return;
  const OlGePoint3d world = context->NetXform() * GetLocation();
  const OlGePoint3d from = context->PickPoint();
  const OlGeVector3d direction = context->PickDirection();
  // Foot of the perpendicular from the glyph to the pick line, for a direction of length one. From
  // (0,0,0) along (0,0,1), a glyph at (3,4,10) gives the dot product 10, the point (0,0,10) and a
  // distance of 5.
  const OlGePoint3d nearest = from + direction * (world - from).dotProduct(direction);

  const double toEye = world.distanceTo(graphics->GetCamera().GetPosition());
  const double pixels = graphics->GetDrawTarget()->WorldToDevice(world.distanceTo(nearest), toEye);
  // Exactly 10 pixels still counts. The line also runs backwards from the pick point, so a glyph
  // behind the eye could lie close to it; IsBehindEye rules that out.
  if (pixels <= c_pickPixels && !context->IsBehindEye(world)) OnSelected(context, GetLocation());
  else OnNotSelected(context, nearest);
}

SmartPtr<TGxSelection> KWxGlyphNode::CreateSelection(FWxSceneDoc*, const TGxScenePath&) { return nullptr; }

BBox KWxGlyphNode::BoundingBox(TGxSceneContext* context) {
  BBox box;
  box.Extend(GetLocation());
  return context ? box.TransformedBy(context->NetXform()) : box;
}

const std::type_info& KWxGlyphNode::GetTypeId() const { return typeid(KWxGlyphNode); }
void KWxGlyphNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }
void KWxGlyphNode::OnTerminate() { c_pExtra->OnTerminate(this, m_model); }
