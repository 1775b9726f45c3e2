// The colours of a custom body, and drawing it.

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLRealize.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/model/IFxDocument.h"
#include "host/framework/styles/FBxStylesManager.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/framework/styles/PMxColorStylePrimAttr.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxMarkedStack.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"
#include "modelnodes/custom/TGxCustomBodyNode.h"
#include "modelnodes/mesh/MeshAttributes.h"
#include "modelnodes/mesh/MeshLooks.h"

#include <algorithm>

namespace {

using Mask = BodyDrawMask;
using Realization = TGxRealizationContext;
using Role = PMxPartRoleAttr;
using Style = TGxRenderStyle;
using View = TGxGraphicsContext;

constexpr GRxColor c_grey{0.7529f, 0.7529f, 0.7529f, 1};
// A larger number prevails: a style (3) beats the colour of inactive faces (2), and 10 stands
// above both.
constexpr std::int32_t c_ofInactiveFaces = 2, c_ofStyles = 3, c_aboveAll = 10;  // priorities of colours

// What the part around one occurrence says of it.
struct Surroundings {
  // Both pointers stay null where the part says nothing, and the two methods below treat null as
  // "no say".
  const PMxPartDrawAttr* draw = nullptr;
  const Role* role = nullptr;

  // Where nothing was compiled, the look of the part counts only when it is asked for.
  Surroundings(const TGxSceneContext& context, bool asksForLook) {
    // A compiled attribute settles both values, null ones included: the search further down is
    // then skipped and asksForLook has no effect.
    if (const auto* compiled = RSe::Cast<KWxCompiledMeshAttribute>(context.CompiledAttribute())) {
      draw = compiled->GetDrawAttr();
      role = compiled->GetRoleAttr();
      return;
    }
    role = FindAttr<Role>(&context).get();
    if (asksForLook) draw = FindAttr<PMxPartDrawAttr>(&context).get();
  }

  // The body's own style comes first and the material of the part only fills in for a missing one.
  // The result is null when neither exists.
  FWxRenderingStyle* StyleFor(FWxRenderingStyle* own) const {
    return own || !draw ? own : draw->GetPartMaterial().GetTarget();
  }
  // A body that does not fade counts as Active whatever its part says, and so does one without a
  // role around it.
  std::int32_t RoleFor(bool fades) const { return fades && role ? role->GetRole() : Role::Active; }
};

// Faces and edges are set together, the edges in the line colour that the view derives from the
// material. Whatever was in edgeColor before is lost, alpha included.
void SetMaterial(FaceMatAndEdgeCol& colors, const GRxMaterial& material, const View& view) {
  colors.faceMaterial = material;
  colors.edgeColor = view.LineColor(material.GetColor());
}

// `own`: the colour of the whole list; may be null.
void SetActiveColors(FaceMatAndEdgeCol& colors, TGxColorMaterialPrimAttr* own, const View& view) {
  // The style goes before the colour of the list, and grey is the last resort. In the grey case
  // edgeColor keeps the value it came with.
  if (colors.renderingStyle) SetMaterial(colors, colors.renderingStyle->GetRenderAttributes(), view);
  else if (own) SetMaterial(colors, own->GetMaterial(), view);
  else colors.faceMaterial = GRxMaterial(c_grey);
}

// Handles EnabledInactive and Background; with another role the colours stay as they came.
void SetInactiveColors(FaceMatAndEdgeCol& colors, std::int32_t role, const View& view) {
  constexpr std::uint32_t c_seeThrough = 0x200000;
  // The cast precedes the division, so a preference of 40 gives 0.4 and not a truncated 0.
  const float opacity = static_cast<float>(DisplayPreferences().GetBackgroundOpaquePercentage()) / 100;
  if (role == Role::EnabledInactive) {
    colors.edgeColor = CurrentScheme().GetEnabledInactiveComponentColor();
    colors.faceMaterial = GRxMaterial(colors.edgeColor);
    // Here a style replaces the scheme's colour on faces and edges alike, while the Background
    // branch does not look at the style for its colours.
    if (colors.renderingStyle) SetMaterial(colors, colors.renderingStyle->GetRenderAttributes(), view);
    colors.facePriority = c_ofInactiveFaces;
    // Must follow SetMaterial, which overwrites the whole edge colour and would take this alpha
    // with it.
    colors.edgeColor.alpha = opacity;
    if (DisplayPreferences().IsEnabledDisplayStyleOn(c_seeThrough)) colors.faceMaterial.SetTransparency(opacity);
  } else if (role == Role::Background) {
    colors.edgeColor = CurrentScheme().GetBackgroundComponentColor();
    colors.faceMaterial = GRxMaterial(colors.edgeColor);
    colors.facePriority = c_aboveAll;
    if (DisplayPreferences().IsBackgroundDisplayStyleOn(c_seeThrough)) colors.faceMaterial.SetTransparency(opacity);
  }
}

// Chooses the colours by role first and settles the priorities afterwards, since the later lines
// build on the facePriority that the role has left.
FaceMatAndEdgeCol ColorsOf(FWxRenderingStyle* style, std::int32_t role, TGxColorMaterialPrimAttr* own,
                           const View& view) {
  FaceMatAndEdgeCol colors{.faceMaterial = {}, .renderingStyle = style};
  if (role == Role::Active) SetActiveColors(colors, own, view);
  else SetInactiveColors(colors, role, view);
  // Takes the place of the priority the role has set: inactive faces go from 2 to 3 once they have
  // a style.
  if (style) colors.facePriority = c_ofStyles;
  if (own) {  // it stays on the list, and must not hold over what was made of it
    // With a style (3) and a list colour of priority 5, faces and edges both get 5. With a list
    // colour of priority 1, the faces keep 3 and the edges get 1.
    colors.facePriority = std::max(colors.facePriority, own->GetPriority());
    colors.edgePriority = own->GetPriority();
  }
  return colors;
}

}  // namespace

// --- What an occurrence is drawn by ----------------------------------------------------------------------------------

void TGxCustomBodyNode::Compile(TGxCompileContext* context) {
  TGxSceneNode::Compile(context);
  if (!context) return;
  // The section is looked up here only to record whether this occurrence is sliced; Render and
  // RealizeNode look it up again for themselves.
  SetSlicingBit(*context, SectionOfMesh(*context, GetAllowSlicing()));
  // Only a role leads to a compiled attribute. Without one, Surroundings finds nothing compiled
  // and searches the context itself, where a caller has to ask for the part's look.
  if (const SmartPtr<Role> role = FindAttr<Role>(context))
    context->SetCompiledAttribute(RSe::New<KWxCompiledMeshAttribute>(
        RSe::TransientSegment(0), TGxDLNodePrimAttrStack(), FindAttr<PMxPartDrawAttr>(context).get(), role.get(),
        FindAttr<KWxBodyTransparencyAttr>(context).get()));
}

FWxRenderingStyle* TGxCustomBodyNode::RenderStyle() const {
  // A style that is already linked wins over the name. A style found by name is not kept in
  // m_style, so the search below is repeated on each call. With neither link nor name the answer
  // is null.
  if (m_style.HasTarget() || m_styleName.empty()) return m_style.GetTarget();
  const auto* document = RSe::Service<IFxDocument>(this);
  const auto* styles = RSe::Service<IFxStyles>(this);
  if (!document || !styles || !styles->GetStylesManager()) return nullptr;
  const IFxDocument::EType type = document->GetDocumentType();
  // Names are resolved in parts and assemblies only; in other documents a body with nothing but a
  // name has no style of its own.
  if (type != IFxDocument::Part && type != IFxDocument::Assembly) return nullptr;
  const FWxStylesCollection* all = styles->GetStylesManager()->GetCollection(FBxStylesManager::c_RenderingCollection);
  return all ? RSe::Cast<FWxRenderingStyle>(all->GetStyleByName(m_styleName)) : nullptr;
}

// A graphics system that retains drawings finds the silhouettes by itself.
static bool DrawsSilhouettes() { return GetQVRSupport() == GRxQVRSupport::Immediate; }

std::int32_t TGxCustomBodyNode::DrawMask(const TGxGraphicsContext& view) const {
  // This mode is settled before the node's own silhouette setting is read, so that setting does
  // not count here. The mask is 0 when the graphics system finds the silhouettes itself.
  if (view.IsRenderStyleOn(Style::SilhouettesOnly)) return DrawsSilhouettes() ? Mask::Silhouettes : 0;
  const bool isAsked = view.IsRenderStyleOn(Style::Edges) || view.IsRenderStyleOn(Style::Silhouettes);
  // Three things must agree: the view asks for edges or silhouettes, this code has to draw them,
  // and the node allows them.
  const std::int32_t silhouettes = isAsked && DrawsSilhouettes() && GetDisplaySilhouettes() ? Mask::Silhouettes : 0;
  // The silhouette bit of the view's mask is cleared first, so that the three conditions above
  // alone decide it; the other bits pass unchanged.
  return (BodyDrawMaskOf(view) & ~Mask::Silhouettes) | silhouettes;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void TGxCustomBodyNode::Render(TGxRenderContext* context) {
  InitializeNodeId();
  // Direct drawing has no realization to pass on, hence the null. DrawIntoOpenList calls the same
  // Draw with one.
  if (context && context->GraphicsContext()) Draw(*context, SectionOfMesh(*context, GetAllowSlicing()), nullptr);
}

void TGxCustomBodyNode::Draw(TGxRenderContext& render, TGxSceneSliceCapAttr* section,
                             TGxRealizationContext* realization) {
  View& view = *render.GraphicsContext();
  const std::int32_t mask = DrawMask(view);
  // The mask is 0 in this case, so the silhouettes are left to the graphics system, and the style
  // that suppresses them is switched off.
  if (view.IsRenderStyleOn(Style::SilhouettesOnly) && !DrawsSilhouettes())
    view.SetRenderStyle(Style::NoSilhouettes, false);
  // Stands before the new matrix is set, so that the state it pushes is the one from before this
  // body.
  const GRxPushedState state(view.GetDrawTarget(), GRxState::ModelingMatrix);
  view.GetDrawTarget()->SetModelingMatrix(render.NetXform());

  // Both stacks are locals that last until Draw returns, because the drawing at its end has to
  // find the colours pushed below.
  const TGxMarkedStack faces(m_bodyDL.GetAttributes(BodyGroup::Faces, true));
  const TGxMarkedStack edges(m_bodyDL.GetAttributes(BodyGroup::Edges, true));
  const SmartPtr<TGxPrimitiveAttr> ofFaces = FindAttribute(BodyGroup::Faces, TGxPrimitiveAttrType::ColorMaterial);
  // Faces with a colour of their own below priority 3 keep it, and then nothing is pushed for the
  // edges either. With no such colour, or one of 3 and more, the colours are worked out anew.
  if (!ofFaces || ofFaces->GetPriority() >= c_ofStyles) {
    // False: where nothing was compiled, the material of the part is not looked for and only the
    // body's own style counts.
    const Surroundings around(render, false);
    const SmartPtr<TGxPrimitiveAttr> own = FindAttribute(c_wholeList, TGxPrimitiveAttrType::ColorMaterial);
    const FaceMatAndEdgeCol colors =
        ColorsOf(around.StyleFor(RenderStyle()), around.RoleFor(GetTransparentInInactiveMode()),
                 RSe::Cast<TGxColorMaterialPrimAttr>(own.get()), view);
    edges.Push(new TGxColorMaterialPrimAttr(colors.edgeColor, colors.edgePriority));
    faces.Push(new TGxColorMaterialPrimAttr(colors.faceMaterial, colors.facePriority));
    // The style goes on as well as the material taken from it, with priority 3 even if a list
    // colour has raised that of the material.
    if (colors.renderingStyle) faces.Push(new PMxColorStylePrimAttr(colors.renderingStyle, c_ofStyles));
  }

  if (!section) return m_bodyDL.Draw(mask, &view, view.GetPrimAttrCtx(), nullptr);
  // A section without a cap material still cuts the body, but leaves the cut open.
  const bool isCapped = section->GetCapMaterial() != GRxMaterial::notAMaterial;
  BodyCut(section, nullptr, {GRxMaterial(c_grey)}, isCapped, render, realization).Draw(m_bodyDL, mask);
}

void TGxCustomBodyNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (!render) return;
  // These two requests are answered at once: neither needs a node id or a drawing.
  if (context->GetRealizeAction() == Realization::QueryLevel) return context->CurrentWorldTransform(render->NetXform());
  if (context->GetRealizeAction() == Realization::ColorOfSharedGeometry) return ColorSharedDrawing(*context);

  InitializeNodeId();
  // The lambdas capture locals by reference, so they may be called only while RealizeBody runs.
  const auto noteCuts = [&] {
    TGxSceneSliceCapAttr* section = SectionOfMesh(*render, GetAllowSlicing());
    return NoteCutsInView(*context, section, section != nullptr, m_bodyDL.GetBoundingBox());
  };
  RealizeBody(*this, *m_bodyDL.GetBuilder(), Realization::DisplaysBody, *context,
              {.noteCuts = noteCuts, .draw = [&] { return DrawIntoOpenList(*context); }});
}

// Returns true only if neither a section nor silhouettes had a part in the drawing, as both tie
// the list to the present view.
bool TGxCustomBodyNode::DrawIntoOpenList(TGxRealizationContext& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  View& view = *render.GraphicsContext();
  // Has to stand before Draw, which reads the view's styles and may itself switch NoSilhouettes
  // off.
  const GCRenderStyleSetter silhouettes(&view, Style::NoSilhouettes, !GetDisplaySilhouettes());
  // With NoCapping the section is null, and Draw then draws the body uncut.
  TGxSceneSliceCapAttr* section =
      context.TestFlag(Realization::NoCapping) ? nullptr : SectionOfMesh(render, GetAllowSlicing());
  Draw(render, section, &context);
  if (view.SectionState() & View::SlicingOn) context.CapperContext()->AddState(TGxCapperContext::CapsDone);

  const bool hasSilhouettes = DrawMask(view) & Mask::Silhouettes;
  if (hasSilhouettes) context.IsLODNode(false);  // another camera needs another list
  return !section && !hasSilhouettes;
}

void TGxCustomBodyNode::ColorSharedDrawing(TGxRealizationContext& context) const {
  // True, unlike in Draw: where nothing was compiled, the material of the part is searched for
  // too.
  const Surroundings around(*context.GetRenderContext(), true);
  const FWxRenderingStyle* style = around.StyleFor(RenderStyle());
  const std::int32_t role = around.RoleFor(GetTransparentInInactiveMode());

  GRxChangeData& changes = context.GraphicsChangeData();
  // Stays all zero for an active body without a style; ColorOverrideOp is then left as it was,
  // though the colour is still handed over at the end.
  GRxColor color{0, 0, 0, 0};
  // A Background body goes to the other branch even if it has a style, and takes the scheme's
  // colour.
  if (style && (role == Role::Active || role == Role::EnabledInactive)) {
    color = style->GetRenderAttributes().GetColor();
    changes.ColorOverrideOp = GRxChangeData::AsTheMaterialHasThem;
  } else if (role == Role::EnabledInactive || role == Role::Background) {
    color = role == Role::Background ? CurrentScheme().GetBackgroundComponentColor()
                                     : CurrentScheme().GetEnabledInactiveComponentColor();
    changes.ColorOverrideOp = GRxChangeData::TheseColors;
  }
  changes.colors.SetColor(color);
}
