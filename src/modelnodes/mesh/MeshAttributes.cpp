/*
 * Gathers for a mesh node what its colours depend on: the primitive attributes that the node
 * translates, and the draw, role and transparency attributes found in the context. The stack has
 * to be filled before the compiled attribute is made from it and given to the context.
 */
#include "modelnodes/mesh/MeshAttributes.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

RSE_REGISTER_TRANSIENT(KWxCompiledMeshAttribute, TGxCompiledPrimAttribute)
RSE_REGISTER_FIELDS(KWxMeshFeatureAttr, TGxAttribute, RSeField(&Self::m_flags), RSeField(&Self::m_facetNum))

void KWxCompiledMeshAttribute::Compile(TGxDisplayListNode& node, TGxCompileContext& context) {
  TGxDLNodePrimAttrStack stack;
  node.TranslateAttributes(&context, &stack);
  context.SetCompiledAttribute(RSe::New<KWxCompiledMeshAttribute>(
      RSe::TransientSegment(0), stack, FindAttr<PMxPartDrawAttr>(&context).get(),
      FindAttr<PMxPartRoleAttr>(&context).get(), FindAttr<KWxBodyTransparencyAttr>(&context).get()));
}
