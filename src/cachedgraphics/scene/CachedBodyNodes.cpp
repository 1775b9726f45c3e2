/*
 * Compiles and realizes the cached leaves of part bodies and meshes, including the caps that close
 * section cuts. Compile gathers the attributes above a leaf into one compiled attribute.
 * RealizeNode then goes by the action in the context, and the capping test answers by changing
 * that action: EnsureAndPopulate becomes MakeCaps if cuts need closing, otherwise Nothing. What is
 * not about caps goes on to CachedLeafNode. A leaf that shows a live node declines to make caps
 * from its cache.
 */
#include "cachedgraphics/scene/CachedBodyNodes.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/base/CachedBodyCaps.h"
#include "cachedgraphics/base/CachedBodyLook.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Registry.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/ModelAttributes.h"

#include <algorithm>

RSE_REGISTER_TRANSIENT(PMxCachedGraphicsBodyNode, TGxCachedGraphicsSceneNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsMeshBodyNode, TGxCachedGraphicsSceneNode)

namespace {

using Realization = TGxRealizationContext;

enum ESecondaryType : std::int32_t { ConstructionSurface = 1, Weld = 2 };

FBx::BodyUse UseIn(std::int32_t flags) { return static_cast<FBx::BodyUse>(flags & Realization::UsesNodeFlags); }
// The type starts one bit up, above the use, so it is shifted down: if the mask leaves 2, the type
// is 1.
FBx::BodyType TypeIn(std::int32_t flags) {
  return static_cast<FBx::BodyType>((flags & Realization::BodyTypeBits) >> 1);
}

void CompileInputs(TGxCompileContext* context, bool setsSlicingBit) {
  if (!context) return;
  const auto section = FindAttr<TGxSceneSliceCapAttr>(context);
  // An attribute that is not found above the leaf goes in as null.
  context->SetCompiledAttribute(
      new PMxCompiledBodyAttribute(FindAttr<PMxPartDrawAttr>(context).get(), FindAttr<PMxPartRoleAttr>(context).get(),
                                   section.get(), {}, FindAttr<KWxOpacityAttr>(context).get(), nullptr, nullptr,
                                   FindAttr<KWxBodyTransparencyAttr>(context).get(), true, nullptr, nullptr));
  if (setsSlicingBit) SetSlicingBit(*context, PMxBodyNodeUtil::IsSliceCappingEnabled(section.get(), true));
}

// Null, and the action Nothing, for a context that has no view to draw in.
TGxRenderContext* RenderContextOf(Realization* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (render && render->GraphicsContext()) return render;
  if (context) context->SetRealizeAction(Realization::Nothing);
  return nullptr;
}

// Measured in a new context that has only the graphics context, not the path of the running pass.
BBox OwnBox(TGxSceneNode& node, const TGxRenderContext& render) {
  TGxSceneContext nowhere(render.GraphicsContext());
  return node.BoundingBox(&nowhere);
}

// Overwrites the action that the caller has read, so the caller returns straight afterwards and
// realizes nothing in this pass.
void TestCaps(Realization& context, FBx::BodyType type, const BBox& box) {
  context.SetRealizeAction(NoteCutsInView(context, type, box) ? Realization::MakeCaps : Realization::Nothing);
}

// Whether the root of a cached path shows another body in the place of the live one that the path stands for.
bool IsOverridden(const TGxScenePath& cached) {
  const auto* assemblies = RSe::StaticService<IFxAssemblyUtil>();
  const TGxAttributeStack* stack = assemblies && cached.Root().GetTarget() ? cached.Root()->Attributes() : nullptr;
  std::vector<SmartPtr<TGxAttribute>> overrides;
  if (!stack || !stack->FindAll(typeid(AMxNodeOverrideAttribute), overrides)) return false;

  TGxScenePath live;
  const bool isWhole = assemblies->GetLivePath(cached, live);
  // When no whole live path can be had, the part that was filled in still counts. It is made
  // relative to the cached root and compared with the override paths from their root, whereas a
  // whole path is compared by its tail. With nothing filled in, the body counts as not overridden.
  if (!isWhole && live.Empty()) return false;
  if (!isWhole) live.MakeRelativeTo(cached.Root());
  return std::ranges::any_of(overrides, [&](const SmartPtr<TGxAttribute>& attribute) {
    const TGxScenePath* path = attribute->GetOccurrencePath();
    return path && (isWhole ? path->HasSameTailPath(live) : path->HasSameRootPath(live));
  });
}

template <class Attribute>
bool IsShownBy(const TGxSceneContext* context) {
  // Without such an attribute the body is shown; only one that is found and says invisible hides
  // it.
  const SmartPtr<Attribute> attribute = FindAttr<Attribute>(context);
  return !attribute || attribute->GetVisibility();
}

}  // namespace

// --- Bodies of parts -------------------------------------------------------------------------------------------------

PMxCachedGraphicsBodyNode::PMxCachedGraphicsBodyNode(RSeRef<KWxCachedGraphicsComponentNode> owner)
    : CachedLeafNode(owner) {}

// Defined here because the header only declares BLxCGSourceMeshMap, and unique_ptr needs the
// complete type to delete it.
PMxCachedGraphicsBodyNode::~PMxCachedGraphicsBodyNode() = default;

// Until SetFlags is first called the flags are 0, so type and use both have the value 0.
FBx::BodyType PMxCachedGraphicsBodyNode::GetType() const { return TypeIn(m_bodyFlags); }
FBx::BodyUse PMxCachedGraphicsBodyNode::GetUse() const { return UseIn(m_bodyFlags); }
bool PMxCachedGraphicsBodyNode::IsMultiBody() const { return m_bodyFlags & Realization::OneOfSeveralBodies; }

BLxCGSourceMeshMap& PMxCachedGraphicsBodyNode::CachedCGSourceMesh() {
  if (!m_sourceMeshes) m_sourceMeshes = std::make_unique<BLxCGSourceMeshMap>();
  return *m_sourceMeshes;
}

void PMxCachedGraphicsBodyNode::ClearCachedCGSourceMesh() {
  // Ends the life of a filled map, and with it any reference that CachedCGSourceMesh has returned;
  // the next call there makes a new one.
  if (m_sourceMeshes && !m_sourceMeshes->IsEmpty()) m_sourceMeshes.reset();
}

void PMxCachedGraphicsBodyNode::Compile(TGxCompileContext* context) {
  CachedLeafNode::Compile(context);
  CompileInputs(context, true);
}

bool PMxCachedGraphicsBodyNode::IsVisible(TGxSceneContext* context) {
  if (SecondaryNodeType() == ConstructionSurface) return IsShownBy<KWxCnstrSurfaceVisAttribute>(context);
  // Bodies that are neither construction surfaces nor welds are visible whatever the attributes
  // say.
  return SecondaryNodeType() != Weld || IsShownBy<KWxGlobalWeldVisibilityAttribute>(context);
}

std::int32_t PMxCachedGraphicsBodyNode::GetDrawHints(TGxRenderContext* context) {
  // The search for overrides goes through the root's attributes and works out a live path, so it
  // runs only when the statistics ask for draw hints.
  const bool isAsked = context && context->GetStatistics()->flags & TGxRenderStatistics::WantsDrawHints;
  if (isAsked && context->CompiledSceneNode() && context->Path().IsValid() && IsOverridden(context->Path()))
    *context->CompiledSceneNode()->RecordFlags() |= TGxCompiledSceneNode::OverrideRealized;
  // The base class gets null, so its hints cannot depend on the context passed in.
  return CachedLeafNode::GetDrawHints(nullptr);
}

// By the flags of the cache, which hold before any capping pass has brought them.
TGxCacheLook PMxCachedGraphicsBodyNode::LookIn(TGxRenderContext& context) {
  // Tested first, since the cache leaf is dereferenced below.
  if (!ShownShape()) return {};
  const std::int32_t flags = GetCacheLeaf()->bodyFlags;
  const BodyKind kind{.type = TypeIn(flags),
                      .isConstructionSurface = TypeIn(flags) == FBx::Surface && UseIn(flags) == FBx::Construction,
                      .isShrinkWrap = (flags & TGxCacheLeaf::c_isSubstitute) != 0};
  return LookOfCachedBody(*GetCacheLeaf(), kind, ComponentNode().GetTarget(), context);
}

void PMxCachedGraphicsBodyNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = RenderContextOf(context);
  if (!render) return;
  const Realization::ERealizeAction action = context->GetRealizeAction();
  const bool isForCaps = action == Realization::MakeCaps || action == Realization::CappingMaterial;
  // With a live node, MakeCaps is answered by Nothing and the other actions go on to the base
  // class. Without one, EnsureAndPopulate only tests for cuts, while MakeCaps and CappingMaterial
  // both go to the capping code.
  if (TGxSceneNode* live = ShownFullGfxNode()) {
    if (action == Realization::MakeCaps) return context->SetRealizeAction(Realization::Nothing);
    // Reached for CappingMaterial alone, as MakeCaps has returned above.
    if (isForCaps) live->SetAccessFlag(CapperNeedsMatrix, false);
  } else if (action == Realization::EnsureAndPopulate) {
    return TestCaps(*context, GetType(), OwnBox(*this, *render));
  } else if (isForCaps) {
    // Must precede the call below, whose GetType and GetUse read these flags; otherwise the caps
    // would be made with the type and use of an earlier pass.
    SetFlags(context->SceneNodeFlags());
    // The look and the source meshes are passed as functions, so they are made only when asked
    // for. Both capture locals by reference and must not be called after this method has returned.
    return RealizeCapsOfBody(
        {OwnBox(*this, *render), GetType(), GetUse(), ShownShape(), [&] { return LookIn(*render); },
         [&]() -> BLxCGSourceMeshMap& { return CachedCGSourceMesh(); }},
        *context);
  }
  CachedLeafNode::RealizeNode(context);
}

// --- Meshes ----------------------------------------------------------------------------------------------------------

void KWxCachedGraphicsMeshBodyNode::Compile(TGxCompileContext* context) {
  CachedLeafNode::Compile(context);
  CompileInputs(context, !ShownFullGfxNode());  // a live mesh may stay whole, and has said so
}

TGxCacheLook KWxCachedGraphicsMeshBodyNode::LookIn(TGxRenderContext& context) {
  if (!ShownShape()) return {};
  // The owner may itself be a group, so this climbs from group to group until it meets a component
  // that is none, or null. With a mesh feature inside a part, the look comes from the part.
  RSeRef<KWxCachedGraphicsComponentNode> part = ComponentNode();
  while (const auto* group = dynamic_cast<CachedGroupNode*>(part.GetTarget())) part = group->ComponentNode();
  return LookOfCachedMesh(*GetCacheLeaf(), part.GetTarget(), context);
}

void KWxCachedGraphicsMeshBodyNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = RenderContextOf(context);
  if (!render) return;
  const Realization::ERealizeAction action = context->GetRealizeAction();
  if (ShownFullGfxNode()) {
    if (action == Realization::MakeCaps) return context->SetRealizeAction(Realization::Nothing);
  } else if (action == Realization::EnsureAndPopulate) {
    // A mesh body keeps no body flags, so it is tested as a surface.
    return TestCaps(*context, FBx::Surface, OwnBox(*this, *render));
  } else if (action == Realization::MakeCaps) {
    // Only MakeCaps is handled here; CappingMaterial goes on to the base class, unlike in a part
    // body.
    return RealizeCapsOfMeshBody(
        {.box = OwnBox(*this, *render), .shape = ShownShape(), .look = [&] { return LookIn(*render); }}, *context);
  }
  CachedLeafNode::RealizeNode(context);
}
