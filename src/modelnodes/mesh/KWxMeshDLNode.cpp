/*
 * Draws the indexed meshes of a client in the colours of their part without changing the meshes
 * for good. Compile keeps the attributes in force in a KWxCompiledMeshAttribute on the context.
 * OnRender lets ColorsAt read them back, or look them up when there is no such attribute, and
 * Colored lays the resulting colours over the meshes while the list is drawn, with or without a
 * section. IsVisible can also hide the node outside of what is being edited.
 */
#include "modelnodes/mesh/KWxMeshDLNode.h"

#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxMarkedItem.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/mesh/MeshAttributes.h"
#include "modelnodes/mesh/MeshItems.h"
#include "modelnodes/mesh/MeshLooks.h"

RSE_REGISTER_PLAIN(KWxMeshDLNode, TGxCustomGraphicsGroupDLNode)

namespace {

// The live node of what is being edited; empty when there is none.
RSeRef<TGxSceneNode> EditTargetOf(const TGxSceneContext& context) {
  const SmartPtr<TGxAttributeStack> stack = context.AttributeStack();
  const SmartPtr<TGxEditTargetAttr> target = stack ? stack->FindEditTargetAttr() : nullptr;
  const TGxScenePath* path = target ? target->GetOccurrencePath() : nullptr;
  const TGxSceneNode* top = path ? path->Top().GetTarget() : nullptr;
  // A node that is not cached is live already, and a missing one gives an empty answer. For a
  // cached one the path is translated, and if that fails the answer is empty rather than the
  // cached node.
  if (!top || !top->IsCachedNode()) return top;
  const auto* assemblies = RSe::StaticService<IFxAssemblyUtil>();
  TGxScenePath live;
  return assemblies && assemblies->GetLivePath(*path, live) ? live.Top() : RSeRef<TGxSceneNode>();
}

// In an assembly that is what belongs to the edited document, or to the assembly itself.
bool IsInEditContext(const TGxSceneContext& context) {
  const TGxScenePath path = PathInDocument(context.Path());
  const auto* document = RSe::Service<IFxDocument>(path.Root());
  if (!document) return false;
  if (document->GetDocumentType() != IFxDocument::Assembly) return true;
  const RSeSegment* own = path.Top().GetTargetSegment();
  // own is checked first, or two missing segments could count as equal when nothing is being
  // edited.
  return own && (own == EditTargetOf(context).GetTargetSegment() || own == path.Root().GetTargetSegment());
}

FaceMatAndEdgeCol ColorsAt(const TGxSceneContext& context) {
  // Once there is a compiled attribute, a null in it is final: the context is not searched as
  // well.
  const auto* compiled = RSe::Cast<KWxCompiledMeshAttribute>(context.CompiledAttribute());
  const PMxPartDrawAttr* look = compiled ? compiled->GetDrawAttr() : FindAttr<PMxPartDrawAttr>(&context).get();
  const PMxPartRoleAttr* role = compiled ? compiled->GetRoleAttr() : FindAttr<PMxPartRoleAttr>(&context).get();
  return look ? ColorsOfClientMesh(*look, role) : FaceMatAndEdgeCol();
}

// Whether the triangles are shown in the colours of a client's map, their own or that of the list.
bool HasColorMap(TGxDisplayList& list, TGxDisplayListIndexedMesh& mesh) {
  if (mesh.IsLines()) return false;
  TGxPrimAttrCtx inForce;
  TGxPrimAttrCtx::Scope scope(inForce, nullptr);
  // The list comes first and the mesh second, so that a texture of the mesh itself takes
  // precedence over the list's.
  scope.Apply(list.GetAttributes().get());
  scope.Apply(mesh.GetAttributes().get());
  return RSe::Cast<TGxClientGraphicsTexturePrimAttr>(inForce.Find(TGxPrimitiveAttrType::Texture));
}

// While the answer lives, the indexed meshes of a list have these colours on top of their own attributes. The colours
// of a map are multiplied with those of the material, so they get its opacity alone.
std::vector<TGxMarkedItem> Colored(TGxDisplayList* list, const FaceMatAndEdgeCol& colors) {
  GRxMaterial neutral;
  neutral.SetTransparency(colors.faceMaterial.GetTransparency());
  const SmartPtr<TGxPrimitiveAttr> faces = new TGxColorMaterialPrimAttr(colors.faceMaterial, colors.facePriority);
  const SmartPtr<TGxPrimitiveAttr> mapped = new TGxColorMaterialPrimAttr(neutral, colors.facePriority);
  const SmartPtr<TGxPrimitiveAttr> lines = new TGxColorMaterialPrimAttr(colors.edgeColor, colors.edgePriority);
  std::vector<TGxMarkedItem> marked;
  for (TGxDisplayListIndexedMesh* mesh : IndexedMeshesOf(list)) {
    const bool isLineMesh = mesh->GetStyle() == TGxDisplayListIndexedMesh::LineMesh;
    const SmartPtr<TGxPrimitiveAttr>& color = isLineMesh ? lines : HasColorMap(*list, *mesh) ? mapped : faces;
    marked.emplace_back(*mesh).Push(color);
  }
  return marked;
}

}  // namespace

void KWxMeshDLNode::Compile(TGxCompileContext* context) {
  if (!context) return;
  // This call passes over the direct base class. The compiled attribute is set after it, so that
  // it is the one the context is left with.
  TGxGroupNode::Compile(context);
  KWxCompiledMeshAttribute::Compile(*this, *context);
}

bool KWxMeshDLNode::IsVisible(TGxSceneContext* context) {
  if (!TGxCustomGraphicsGroupDLNode::IsVisible(context)) return false;
  // Without a context there is no telling what is being edited, and the node stays visible.
  return !m_onlyInEditContext || !context || IsInEditContext(*context);
}

void KWxMeshDLNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  if (!context || !context->GraphicsContext() || !IsVisible(context)) return;

  // Has to be a named variable although nothing reads it: the colours are on the meshes only while
  // it lives, and that must last until either way of drawing has returned.
  const auto colored = Colored(GetDisplayList().GetTarget(), ColorsAt(*context));
  if (TGxSceneSliceCapAttr* section = SectionOfMesh(*context, GetAllowSlicing())) {
    GRxSlicerCapper1Q1H3Q capper(GRxSlicerCapper::None);
    InitSlicerCapper(capper, section, context, GRxMaterial(c_capColor));
    return Draw(context, attributes, &capper);
  }
  TGxDisplayListNode::OnRender(context, attributes);
}
