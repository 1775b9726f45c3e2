#include "bodydl/engine/BodyDLDraw.h"

#include "bodydl/engine/BodyDLEngine.h"
#include "bodydl/engine/BodyDLSliceCapObject.h"
#include "bodydl/engine/NoTextureDrawTarget.h"
#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxSliceOutlineDT.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <optional>

std::int32_t BodyDrawMaskOf(const TGxGraphicsContext& graphics) {
  if (graphics.IsRenderStyleOn(TGxRenderStyle::SilhouettesOnly)) return BodyDrawMask::Silhouettes;
  const auto part = [&](TGxRenderStyle::ERenderStyle style, BodyDrawMask::EMask bit) {
    return graphics.IsRenderStyleOn(style) ? bit : 0;
  };
  return part(TGxRenderStyle::Faces, BodyDrawMask::Faces) | part(TGxRenderStyle::Edges, BodyDrawMask::Edges) |
         part(TGxRenderStyle::Vertices, BodyDrawMask::Vertices) |
         part(TGxRenderStyle::Silhouettes, BodyDrawMask::Silhouettes);
}

bool IsTransparent(const TGxDisplayListItem& item) {
  const auto found = item.FindAttribute(TGxPrimitiveAttrType::ColorMaterial);
  return found && static_cast<TGxColorMaterialPrimAttr&>(*found).GetMaterial().GetTransparency() < 1;
}

// What lies behind the faces that are there already, in the pattern that the visual style has for it.
static void HiddenLineStyle(const TGxGraphicsContext& view, GRxDrawTarget& target) {
  constexpr std::int32_t c_farther = 4;
  target.SetDepthFunction(c_farther);
  target.EnableDepthModify(false);
  const std::uint16_t pattern = view.GetVisualStyle() ? view.GetVisualStyle()->GetHiddenLinePattern() : 0;
  if (pattern == 0 || pattern == 0xFFFF) return;
  GRxLineStyle dashed(GRxLineStyle::Custom, 1);
  dashed.SetCustomPattern(1, pattern);
  target.SetLineStyle(dashed);
}

void DrawByStyles(TGxGraphicsContext& view, std::int32_t mask, bool facesOnlyHide,
                  const std::function<void(std::int32_t)>& draw) {
  constexpr std::int32_t c_lines = BodyDrawMask::Edges | BodyDrawMask::Silhouettes;
  const bool showsHidden = view.IsRenderStyleOn(TGxRenderStyle::HiddenLines) && mask & c_lines;
  if (!facesOnlyHide && !showsHidden) return draw(mask);

  GRxDrawTarget* target = view.GetDrawTarget();
  if (mask & ~c_lines) {
    const GRxPushedState state(target);
    if (facesOnlyHide) target->SetDrawTo(GRxDrawTo::DepthOnly);
    draw(mask & ~c_lines);
  }
  // A pixel beside a silhouette the surface may already be much nearer.
  for (const auto& [lines, forward] : {std::pair{BodyDrawMask::Edges, 0}, {BodyDrawMask::Silhouettes, 128}}) {
    if (!(mask & lines)) continue;
    const GRxPushedState state(target);
    target->SetDepthPriority(forward);
    if (showsHidden) {
      const GRxPushedState hidden(target);
      HiddenLineStyle(view, *target);
      draw(lines);
    }
    draw(lines);
  }
}

namespace {

constexpr std::int32_t c_outlinePriority = 100;
constexpr std::int32_t c_silhouettePriority = 20;

// Silhouettes and outlines of a body are in the colour of its edges.
GRxColor SilhouetteColor(BodyDLEngine& engine) {
  const SmartPtr<TGxPrimAttrStack> edges = engine.GetAttributes(BodyGroup::Edges, false);
  const auto found = edges ? edges->Find(TGxPrimitiveAttrType::ColorMaterial) : nullptr;
  return found ? static_cast<TGxColorMaterialPrimAttr&>(*found).GetColor() : GRxColor(0, 0, 0, 1);
}

// Lines are drawn through a filter, with textures off.
class PlainLines {
 public:
  explicit PlainLines(TGxGraphicsContext& graphics)
      : m_targets(graphics.GetDrawTargetStack()), m_state(m_targets.Top(), 0x20000) {
    m_targets.Top()->EnableTexture(false, nullptr, false);
    m_targets.Push(&m_filter);
  }
  ~PlainLines() { m_targets.Pop(); }
  PlainLines(const PlainLines&) = delete;
  PlainLines& operator=(const PlainLines&) = delete;

 private:
  GRxDrawTargetStack& m_targets;
  GRxPushedState m_state;
  NoTextureDrawTarget m_filter;
};

// One draw of a body; the steps are in the order in which they are taken.
class Drawing {
 public:
  Drawing(BodyDLEngine& engine, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper)
      : m_engine(engine), m_graphics(graphics), m_attributes(attributes), m_capper(capper), m_box(engine.GetBBox()) {}

  void Faces(TGxDisplayList& faces, const CloseCut& closeCut) const {
    if (!m_capper || !faces.HasDrawableItems()) return faces.Draw(m_graphics, m_attributes);
    BodyDLSliceCapObject sliced(&faces, m_graphics, m_attributes, m_box);
    sliced.SetTransparent(IsTransparent(faces));
    sliced.SetDrawsCapFaces(true);
    if (closeCut) closeCut(sliced);

    // The cut may show the inside of the body.
    TGxFaceCullingPrimAttr bothSides(0, 2);
    TGxPrimAttrCtx::Scope scope(*m_attributes, m_graphics->GetDrawTarget());
    if (m_capper->TestBox(m_box) == 0) scope.Apply(bothSides);
    Slice(sliced);
  }

  void Edges(TGxDisplayList& edges) const {
    if (!m_capper) return edges.Draw(m_graphics, m_attributes);
    BodyDLSliceCapObject sliced(&edges, m_graphics, m_attributes, m_box);
    Slice(sliced);
  }

  void Silhouettes(TGxDisplayList& faces) const {
    const GRxColor color = SilhouetteColor(m_engine);
    if (!m_capper) return DrawItemWithCapAttributes(&faces, color, m_graphics, m_attributes, false);
    BodyDLSliceCapObject sliced(&faces, m_graphics, m_attributes, m_box, &color);
    Slice(sliced);
  }

  void SliceOutline(TGxDisplayList& faces) const {
    if (!m_capper || m_capper->TestBox(m_box) != 0) return;
    const GRxColor color = SilhouetteColor(m_engine);
    TGxSliceOutlineDT outline(m_capper, color);
    m_graphics->GetDrawTargetStack().Push(&outline);
    {
      const GRxPushedState state(&outline, GRxState::DepthPriority);
      outline.SetDepthPriority(2);
      TGxMeshAspectsPrimAttr onlyFaces(true, false, 1);
      TGxColorMaterialPrimAttr look(color, c_outlinePriority);
      TGxPrimAttrCtx::Scope scope(*m_attributes, &outline);
      scope.Apply(onlyFaces);
      scope.Apply(look);
      faces.DrawInContext(m_graphics, m_attributes);
    }
    m_graphics->GetDrawTargetStack().Pop();
  }

 private:
  void Slice(BodyDLSliceCapObject& object) const { m_capper->Draw(m_graphics->GetDrawTargetStack(), object); }

  BodyDLEngine& m_engine;
  TGxGraphicsContext* m_graphics;
  TGxPrimAttrCtx* m_attributes;
  GRxSlicerCapper* m_capper;
  BBox m_box;
};

}  // namespace

void DrawBody(BodyDLEngine& engine, std::int32_t level, std::int32_t mask, TGxGraphicsContext* graphics,
              TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper, const CloseCut& closeCut) {
  TGxDisplayList* top = engine.GetDisplayList();
  if (!top) return;
  engine.ShowLevel(level);
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  scope.Apply(top->GetAttributes().get());

  const bool isMerged = engine.Levels().IsCoalesced(level);
  TGxDisplayList* faces = isMerged ? engine.GetCoalescedFaceDL() : engine.GetFaceList();
  TGxDisplayList* edges = isMerged ? engine.GetCoalescedEdgeDL() : engine.GetEdgeList();
  const Drawing drawing(engine, graphics, attributes, capper);
  if (faces && mask & BodyDrawMask::Faces) drawing.Faces(*faces, closeCut);

  constexpr std::int32_t lines = BodyDrawMask::Edges | BodyDrawMask::Silhouettes | BodyDrawMask::SliceOutline;
  std::optional<PlainLines> plain;
  if (mask & lines) plain.emplace(*graphics);
  if (edges && mask & BodyDrawMask::Edges) drawing.Edges(*edges);
  TGxDisplayList* vertices = engine.GetVertexList();
  if (vertices && mask & BodyDrawMask::Vertices) vertices->Draw(graphics, attributes);
  if (faces && mask & BodyDrawMask::Silhouettes) drawing.Silhouettes(*faces);
  if (faces && mask & BodyDrawMask::SliceOutline) drawing.SliceOutline(*faces);
}

void DrawBodyEntity(BodyDLEngine& engine, BodyEntity& entity, std::int32_t mask, TGxGraphicsContext* graphics,
                    TGxPrimAttrCtx* attributes) {
  if (!entity.IsFace()) return entity.DrawInContext(graphics, attributes);
  if (mask == 0 || mask & BodyDrawMask::Faces) {
    TGxFaceCullingPrimAttr bothSides(0, 2);
    TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
    scope.Apply(bothSides);
    entity.DrawInContext(graphics, attributes);
  }
  if (mask & BodyDrawMask::Silhouettes)
    DrawItemWithCapAttributes(&entity, SilhouetteColor(engine), graphics, attributes, true);
}

void DrawItemWithCapAttributes(TGxDisplayListItem* item, const GRxColor& color, TGxGraphicsContext* graphics,
                               TGxPrimAttrCtx* attributes, bool inContext) {
  TGxMeshAspectsPrimAttr onlyEdges(false, true, 1);
  TGxColorMaterialPrimAttr look(color, c_silhouettePriority);
  TGxMultiPassPrimAttr onePass(c_silhouettePriority);
  onePass.AddPass(new TGxPrimAttrStack);
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  scope.Apply(onlyEdges);
  scope.Apply(look);
  scope.Apply(onePass);
  if (inContext) item->DrawInContext(graphics, attributes);
  else item->Draw(graphics, attributes);
}

void PickEntities(CRTree& index, TGxSelectionContextBase* selection, TGxDisplayListSelector* selector) {
  const std::optional<TGxPickRegion> region = TGxPickRegion::Of(*selection, selection->NetXform());
  if (!region) return;
  TGxDLSelectionContext pick(selection, selection->GraphicsContext()->GetPrimAttrCtx(), *region);
  pick.SetSelector(selector);
  TGxDLSelectAction().Apply(&index, &pick);
}
