// How a mesh body node is compiled, realized and drawn.

#include "bodydl/caps/BodyDLSliceCapObject.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/NoTextureDrawTarget.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/framework/styles/PMxColorStylePrimAttr.h"
#include "host/graphics/targets/GRxFiltered.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxMarkedItem.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "host/utility/Held.h"
#include "modelnodes/body/BodyDrawing.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/mesh/MeshAttributes.h"
#include "modelnodes/mesh/MeshItems.h"
#include "modelnodes/mesh/MeshLooks.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"

#include <optional>

namespace {

using Mesh = TGxDisplayListIndexedMesh;
using Realization = TGxRealizationContext;
using Type = TGxPrimitiveAttrType;

// The attributes that decide the colours of one occurrence. Each may be null.
struct Inputs {
  // Without it the mesh is drawn in default colours.
  PMxPartDrawAttr* look = nullptr;
  // Null stands for an active part.
  PMxPartRoleAttr* role = nullptr;
  // Where present, it overrules the transparency of the chosen material.
  KWxBodyTransparencyAttr* transparency = nullptr;
};

Inputs InputsAt(const TGxSceneContext& context) {
  const auto take = [](const auto& from) {
    return Inputs{from.GetDrawAttr(), from.GetRoleAttr(), from.GetTransparencyAttr()};
  };
  TGxCompiledAttribute* compiled = context.CompiledAttribute();
  // With nothing compiled, the attributes are gathered from the context itself. A compiled
  // attribute of neither kind below yields none at all.
  if (!compiled) return take(PMxCompiledBodyAttribute(context));
  if (const auto* ofMesh = RSe::Cast<KWxCompiledMeshAttribute>(compiled)) return take(*ofMesh);
  if (const auto* ofBody = RSe::Cast<PMxCompiledBodyAttribute>(compiled)) return take(*ofBody);
  return {};
}

// Changes a colour material that the list has already and adds none. A list without one is drawn
// without these colours.
void SetMaterial(TGxDisplayList& list, const FaceMatAndEdgeCol& colors) {
  auto* material = RSe::Cast<TGxColorMaterialPrimAttr>(list.FindAttribute(Type::ColorMaterial).get());
  if (!material) return;
  material->SetMaterial(colors.faceMaterial);
  material->SetPriority(colors.facePriority);
}

// Null for items of other kinds: lines and what else the application adds.
Mesh* TrianglesAt(const TGxDisplayList& list, std::int32_t index) {
  Mesh* mesh = IndexedMeshAt(list, index);
  return mesh && mesh->GetStyle() == Mesh::MeshBodyTriangles ? mesh : nullptr;
}

TGxTextureStyle* Textures() {
  return TGxSceneManager::Get()->GetTextureStyleManager()->GetStyle(TGxTextureStyleManager::Environment);
}

}  // namespace

// --- Compiling and realizing -----------------------------------------------------------------------------------------

// A body that stays whole must not count as sliced, or views would drop it once the planes have passed it.
void TGxMeshBodyNode::Compile(TGxCompileContext* context) {
  if (!context) return;
  TGxSceneNode::Compile(context);
  KWxCompiledMeshAttribute::Compile(*this, *context);
  // Asks SectionOfMesh with the same arguments as RealizeNode and OnRender do, so that the bit
  // agrees with what is really drawn.
  SetSlicingBit(*context, PMxBodyNodeUtil::IsSliceCappingEnabled(SectionOfMesh(*context, m_allowsSlicing), true));
}

static void ReportRole(const PMxPartRoleAttr* attribute, Realization& context) {
  const std::int32_t role = attribute ? attribute->GetRole() : PMxPartRoleAttr::Active;
  // The comparison relies on the roles being numbered without gaps from Active to Background.
  // Others are not reported.
  if (role >= PMxPartRoleAttr::Active && role <= PMxPartRoleAttr::Background) context.ComponentRole(role);
}

// Its one level serves every camera, unless it has silhouettes; and every place, unless it is cut, which it closes.
static void ReportWhatTheListServes(bool hasSilhouettes, bool isCut, Realization& context) {
  // Uncut and without silhouettes, both answers are true. A cut alone turns off only the second,
  // since the planes meet the mesh differently in each place. Silhouettes turn off both, as they
  // depend on the camera.
  context.IsLODNode(!hasSilhouettes);
  context.SuitsOtherPlaces(!hasSilhouettes && !isCut);
  if (isCut) context.CapperContext()->AddState(TGxCapperContext::CapsDone);
}

void TGxMeshBodyNode::RealizeNode(TGxRealizationContext* context) {
  const TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (!render) return;
  const Realization::ERealizeAction action = context->GetRealizeAction();
  // There is only level 0, so a request to ensure a level is met by naming it. EnsureLevel ends
  // there; EnsureAndPopulate goes on and fills it.
  if (action == Realization::EnsureAndPopulate || action == Realization::EnsureLevel) {
    context->SetRealizeAction(Realization::Realize);
    context->SetActiveLOD(0);
    if (action == Realization::EnsureLevel) return;
  }

  const std::vector<Mesh*> meshes = IndexedMeshesOf(m_displayList.GetTarget());
  // Only a transient realization lends silhouettes to the triangles. Meshes that have them already
  // are taken out, or switching off at the end would cost them their own.
  std::vector<Mesh*> outlined = context->IsTransient() ? meshes : std::vector<Mesh*>();
  std::erase_if(outlined,
                [](Mesh* mesh) { return mesh->GetStyle() != Mesh::MeshBodyTriangles || mesh->GetEnableSilhouettes(); });
  const auto enable = [&](bool on) {
    for (Mesh* mesh : outlined) mesh->SetEnableSilhouettes(on);
  };
  // Stays open to the end of the method, not just for the base call. The report in the last
  // statement therefore counts the lent silhouettes too, and a transient result is not offered to
  // other cameras.
  const Opened silhouettes([&] { enable(true); }, [&] { enable(false); });
  TGxSceneNode::RealizeNode(context);

  ReportRole(InputsAt(*render).role, *context);
  context->DisplayMode(IgnoreEdge() ? Realization::DisplaysWithoutEdges : Realization::DisplaysBody);
  context->SetActiveLOD(0);
  context->IsActiveLODComplete(true);
  // Being cut is judged by the render context, where the node stands in this view.
  ReportWhatTheListServes(std::ranges::any_of(meshes, &Mesh::GetEnableSilhouettes),
                          SectionOfMesh(*render, m_allowsSlicing), *context);
}

// --- Rendering -------------------------------------------------------------------------------------------------------

void TGxMeshBodyNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx*) {
  if (!context || !context->GraphicsContext()) return;
  TGxGraphicsContext& view = *context->GraphicsContext();
  // The attributes come from the view and not from the second parameter, which is left unused.
  TGxPrimAttrCtx* attributes = view.GetPrimAttrCtx();
  const Inputs inputs = InputsAt(*context);
  FaceMatAndEdgeCol colors = inputs.look ? ColorsOfMeshBody(*inputs.look, inputs.role) : FaceMatAndEdgeCol();
  // Set after the colours are chosen, so that the attribute wins over the style and over the
  // opacity for inactive parts.
  if (inputs.transparency) colors.faceMaterial.SetTransparency(inputs.transparency->GetTransparency());

  TGxDisplayList* list = m_displayList.GetTarget();
  const bool hasItems = list && list->Size() > 0;
  if (list) {
    // Done on the list itself at every draw, because the same list serves occurrences with
    // different looks.
    BindColors(*list, inputs.look);
    SetTextures(*list);
  }
  // Optional since the mark needs a list with items, yet has to last until the method ends.
  std::optional<TGxMarkedItem> marked;
  if (hasItems) marked.emplace(*list);
  // Has to stand before SetMaterial, so that it meets the list's own material and not the one for
  // this occurrence. It shares m_lastColor with Draw, which applies that colour.
  const OwnColorKept own(hasItems ? list->GetAttributes() : nullptr, m_lastColor);
  if (hasItems) SetMaterial(*list, colors);
  // Both attributes are made before the scope, even if neither gets applied. Locals go in reverse
  // order, so the scope ends while what it refers to still exists.
  PMxColorStylePrimAttr style(colors.renderingStyle, 0);
  TGxMeshAspectsPrimAttr withoutFaces(false, true, 0);
  TGxPrimAttrCtx::Scope scope(*attributes, view.GetDrawTarget());
  if (hasItems && colors.renderingStyle) scope.Apply(style);
  if (!view.IsRenderStyleOn(TGxRenderStyle::Faces)) scope.Apply(withoutFaces);

  TGxSceneSliceCapAttr* section = SectionOfMesh(*context, m_allowsSlicing);
  // From here the ways part: uncut meshes are drawn whole with their edge list, cut ones go
  // through Draw, which leaves that list out.
  if (!section) return DrawWhole(*context, attributes);
  GRxSlicerCapper1Q1H3Q capper(GRxSlicerCapper::None);
  const CapColors caps = CapColorsOf(colors);
  TGxDataUtil::InitSlicerCapper(capper, section, context, caps.faces, !view.IsRenderStyleOn(TGxRenderStyle::ShadowPass),
                                nullptr);
  // Passes on the transparency because Draw has no inputs of its own to tell whether the mesh is
  // see-through.
  TGxMeshSlicerCapperContext cut{inputs.transparency, caps.outline};
  Draw(&view, attributes, &capper, &cut);
}

void TGxMeshBodyNode::DrawWhole(TGxRenderContext& context, TGxPrimAttrCtx* attributes) {
  TGxGraphicsContext* view = context.GraphicsContext();
  // Saves the mesh state around both the edges and the base class's drawing, so nothing they set
  // there leaks into the next node.
  const GRxPushedState state(view->GetDrawTarget(), 0, c_meshState);
  // The edges are drawn first, and only if the view shows edges at all.
  if (m_edges.GetTarget() && view->IsRenderStyleOn(TGxRenderStyle::Edges)) m_edges->Draw(view, attributes);
  TGxDisplayListNode::OnRender(&context, attributes);
}

// --- Colours and textures of the items -------------------------------------------------------------------------------

// The first item without facet colours ends the pass.
void TGxMeshBodyNode::BindColors(TGxDisplayList& list, PMxPartDrawAttr* look) {
  // Binding per point keeps the facet colours from showing without deleting them; the next draw
  // can bring them back by binding per facet.
  const std::int32_t binding = IsColoredAsFeature(look) ? Mesh::PerPoint : Mesh::PerFacet;
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    Mesh* mesh = TrianglesAt(list, i);
    // Lines and other kinds are passed over and do not end the pass.
    if (!mesh) continue;
    if (!mesh->HasFacetColors()) return;
    mesh->SetColorBinding(binding);
  }
}

// A colour that is meant for one occurrence leaves the facets theirs.
bool TGxMeshBodyNode::IsColoredAsFeature(PMxPartDrawAttr* look) const {
  // This level is decided first, before the occurrence path or the feature's setting is looked at.
  if (look && look->GetAttrLevel() == PMxPartDrawAttr::ShouldIgnore) return true;
  const TGxScenePath* occurrence = look ? look->GetOccurrencePath() : nullptr;
  // No look at all counts like an empty path: the feature then decides. Without a parent the
  // facets keep their colours.
  return (!occurrence || occurrence->Empty()) && m_parent.GetTarget() && m_parent->IsStyleAsMeshFeature();
}

// The feature's texture stands in place of those of the items.
void TGxMeshBodyNode::SetTextures(TGxDisplayList& list) {
  constexpr std::int32_t c_none = TGxMeshFeatureNode::c_noTexture;
  const TGxMeshFeatureNode* feature = m_parent.GetTarget();
  const std::int32_t ofAll = feature ? feature->GetTextureImageId() : c_none;
  // A texture for the whole body sits on the list. With none, this call takes away one that an
  // earlier draw put there.
  SetTexture(list, ofAll);
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    // The images can be fewer than the items. With 3 items and the images {4, -1}, the first item
    // gets image 4, the second none, and the third none as it has no entry.
    const bool hasOwn = ofAll == c_none && i < std::ssize(m_itemTextures);
    if (Mesh* mesh = TrianglesAt(list, i))
      SetTexture(*mesh, hasOwn ? m_itemTextures[static_cast<std::size_t>(i)] : c_none);
  }
}

// What the item has of other styles is not for this node to change.
void TGxMeshBodyNode::SetTexture(TGxDisplayListItem& item, std::int32_t imageIndex) {
  constexpr std::int32_t c_style = TGxTextureStyleManager::Environment, c_priority = 1;
  const std::int32_t id = TextureOf(imageIndex);
  const SmartPtr<TGxPrimAttrStack> attributes = item.GetAttributes();
  for (std::int32_t i = 0; attributes && i < attributes->Size(); ++i) {
    auto* texture = RSe::Cast<TGxTexturePrimAttr>(attributes->At(i).get());
    if (!texture || texture->GetStyleId() != c_style) continue;
    // The attribute in place gets the new number. Pushing a fresh one at each draw would let the
    // stack grow without end.
    if (id >= 0) texture->SetTextureID(id);
    else attributes->Remove(texture);
    // Leaves at the first match, so the loop does not walk on through a stack from which it has
    // just removed something.
    return;
  }
  if (id >= 0) item.PushAttribute(RSe::New<TGxTexturePrimAttr>(&item, id, c_style, nullptr, c_priority));
}

// Looked up at each draw: a stored number is another process's, and whoever added the image to the style may have gone
// since. Negative where the group has no image.
std::int32_t TGxMeshBodyNode::TextureOf(std::int32_t imageIndex) {
  // Images belong to the group, two levels up. A missing feature, group, image or style each end
  // in -1, which SetTexture takes as a call to remove.
  TGxMeshGroupNode* group = m_parent.GetTarget() ? m_parent->GetParent().GetTarget() : nullptr;
  GRxImage* image = group ? group->GetTextureImage(imageIndex) : nullptr;
  TGxTextureStyle* textures = image ? Textures() : nullptr;
  if (!textures) return -1;
  // An image that the style knows already is used but not recorded. Only numbers this node added
  // itself go into m_registeredTextures, so it removes no other's image.
  if (const std::int32_t known = textures->Find(*image); known >= 0) return known;
  m_registeredTextures.push_back(textures->AddImage(image));
  group->SetHandleTextureImageRelease(imageIndex, false);
  return m_registeredTextures.back();
}

void TGxMeshBodyNode::ReleaseTextures() {
  // Without the style the numbers are kept and nothing is removed.
  if (m_registeredTextures.empty() || !Textures()) return;
  // The member is emptied before the first removal, so a second call finds nothing to do.
  for (const std::int32_t id : std::exchange(m_registeredTextures, {})) Textures()->RemoveImage(id);
}

// --- Cutting ---------------------------------------------------------------------------------------------------------

namespace {

bool IsSeeThrough(const TGxDisplayList& list, const TGxMeshSlicerCapperContext& cut) {
  // The list's material has the last word where there is one. The attribute counts only without
  // it: 0.4 is see-through, 1 is not.
  if (list.FindAttribute(Type::ColorMaterial)) return IsTransparent(list);
  return cut.transparency && cut.transparency->GetTransparency() < 1;
}

// For a graphics system that closes the cut by itself.
void DrawSliceOutline(TGxDisplayList& list, GRxSlicerCapper& capper, const GRxColor& color, TGxGraphicsContext& view,
                      TGxPrimAttrCtx* attributes) {
  // The state puts texturing back afterwards. Switching it off is not enough, as items may bring
  // textures of their own; the filter holds these back while the outline is drawn. The filter is
  // declared after the target it uses and so goes first.
  const GRxPushedState state(view.GetDrawTarget(), GRxState::Texture);
  view.GetDrawTarget()->EnableTexture(false, nullptr, false);
  NoTextureDrawTarget noTexture;
  const GRxFiltered plain(view.GetDrawTargetStack(), noTexture);
  BodyDLDrawSliceOutline(&capper, &list, color, &view, attributes, false);
}

// Faces where the mesh closes around the cut, and the outline of all of it.
void DrawCaps(TGxMeshBodyNode& node, const GRxSlicerCapper& capper, BodyDLSliceCapObject& object,
              TGxGraphicsContext& view) {
  IFxMeshUtil* meshes = IFxMeshUtil::Find();
  MIxBlendrixBody* body = meshes ? meshes->GetMeshBody(&node) : nullptr;
  // Nothing to do without a body to compute the caps from, or where the capper closes this object
  // by itself.
  if (!body || capper.CapsItself(object)) return;
  auto* service = RSe::Service<IFxMeshContext>(node.GetDisplayList());
  const auto draw = [&](TGxBodyDLCapper::ECaps caps) {
    object.Capper().SetCaps(caps);
    object.Capper().DrawCaps(capper, TGxBodyDLCapper::Source::Direct(body, service), &view, object, nullptr);
  };
  // Two passes with the same capper object. A view without faces, such as a wireframe, still gets
  // the outline of the cut.
  if (view.IsRenderStyleOn(TGxRenderStyle::Faces)) draw(TGxBodyDLCapper::Faces);
  draw(TGxBodyDLCapper::Outlines);
}

}  // namespace

void TGxMeshBodyNode::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper,
                           TGxMeshSlicerCapperContext* cut) {
  TGxDisplayList* list = m_displayList.GetTarget();
  if (!list || !graphics) return;
  // Callers may leave the attributes out; those of the graphics context stand in.
  if (!attributes) attributes = graphics->GetPrimAttrCtx();
  const GRxPushedState state(graphics->GetDrawTarget(), 0, c_meshState);
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  // The colour of the last render goes in before the list's own attributes, since OnRender's
  // changes to the material are not there for a call from outside.
  m_lastColor.Apply(scope, list->GetAttributes());
  scope.Apply(list->GetAttributes().get());
  // Without both capper and cut the triangles are drawn whole, and the edge list is not drawn
  // here.
  if (!capper || !cut) return list->Draw(graphics, attributes);

  TGxDLContext request(graphics, attributes);
  BodyDLSliceCapObject object(nullptr, list, graphics, attributes, list->BoundingBox(&request),
                              IsSeeThrough(*list, *cut), true);
  DrawSlicedFaces(*capper, object, graphics, attributes);
  // Only a result of 0 leads on to outlines and caps. For any other, the sliced faces are all
  // there is to draw.
  if (capper->TestBox(object.GetBoundingBox()) != 0) return;
  // One or the other: if the graphics system fills the cut, only its outline is added; if not,
  // DrawCaps makes both faces and outline.
  if (graphics->UsingGPUCapping()) DrawSliceOutline(*list, *capper, cut->edgeColor, *graphics, attributes);
  else if (capper->WantsCaps(object)) DrawCaps(*this, *capper, object, *graphics);
}
