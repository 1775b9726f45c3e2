/*
 * Keeps the colour of a mesh feature as attributes on the node's stack, and its parent, feature
 * and texture index as stored fields. SetColor edits the stack, and GetColor and
 * IsStyleAsMeshFeature read the same attributes back, so no member here repeats the colour.
 * Records of older versions come in through LoadMigrate, which must read in the order they were
 * written.
 */
#include "modelnodes/mesh/TGxMeshFeatureNode.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "modelnodes/mesh/MeshAttributes.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"

template <>
struct RSeRow<TGxMeshFeatureNode> {
  using T = TGxMeshFeatureNode;
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"TGxMeshFeatureNode";
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&T::m_parent), RSeField(&T::m_subject), RSeField(&T::m_nodeId),
                                     RSeField(&T::m_textureImageId)};
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto PostRestore = &T::InitializeRestored;
};
RSE_REGISTER(TGxMeshFeatureNode)
KWTG_HOOK(TGxMeshFeatureNode, c_pMeshFeatureExtra)

TGxMeshFeatureNode::TGxMeshFeatureNode() { StartAttributes(); }

TGxMeshFeatureNode::TGxMeshFeatureNode(RSeRef<TGxMeshGroupNode> parent, RSeRef<RDxMeshFeature> feature)
    : MeshBranchNode(feature), m_parent(parent) {
  Start();
}

TGxMeshFeatureNode::~TGxMeshFeatureNode() { Terminate(); }

// The base Extra answers an empty reference, so a node comes only from an override of it.
RSeRef<TGxMeshFeatureNode> TGxMeshFeatureNode::BuildSceneNode(RSeRef<TGxMeshGroupNode> parent, FWxSceneDoc* document,
                                                              RSeRef<RDxMeshFeature> feature, bool flag) {
  return c_pExtra->BuildSceneNode(parent, document, feature, flag);
}

void TGxMeshFeatureNode::SetColor(RSeRef<FWxRenderingStyle> style, bool asMeshFeature) {
  constexpr std::int32_t c_priority = 1;
  const SmartPtr<TGxAttributeStack> stack = GetAttributeStack();
  // Without a stack neither the style nor the flag is kept.
  if (!stack) return;
  SmartPtr<PMxPartDrawAttr> look = stack->Find<PMxPartDrawAttr>();
  if (style.HasTarget() && !asMeshFeature) {
    // An attribute already there is reused, so repeated calls do not pile up more of them.
    if (!look) {
      stack->Push(look = RSe::New<PMxPartDrawAttr>(this));
      look->SetPriority(c_priority);
    }
    look->SetPartMaterial(style);
    look->SetEdgeMaterial(style);
  } else if (look) {
    // Reached with an empty style or with asMeshFeature set. A style passed together with
    // asMeshFeature is therefore not kept, and GetColor then finds no look and answers an empty
    // reference.
    stack->Remove(look.get());
  }
  if (const auto feature = stack->Find<KWxMeshFeatureAttr>()) feature->SetAsMeshFeature(asMeshFeature);
  // Handed back last, once both attributes are settled.
  SetAttributeStack(stack);
}

RSeRef<FWxRenderingStyle> TGxMeshFeatureNode::GetColor(bool& asMeshFeature) const {
  asMeshFeature = IsStyleAsMeshFeature();
  const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(*this);
  return look ? look->GetPartMaterial() : RSeRef<FWxRenderingStyle>();
}

bool TGxMeshFeatureNode::IsStyleAsMeshFeature() const {
  const SmartPtr<KWxMeshFeatureAttr> feature = FindAttr<KWxMeshFeatureAttr>(*this);
  return feature && feature->IsAsMeshFeature();
}

bool TGxMeshFeatureNode::HasDifferentFacetColor() const {
  const RSeRef<TGxMeshBodyNode> first = FindChild<TGxMeshBodyNode>(*this);
  // A feature without bodies answers false, and bodies after the first are not asked.
  return first.HasTarget() && first->HasDifferentFacetColor();
}

void TGxMeshFeatureNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

void TGxMeshFeatureNode::LoadMigrate(RSeStream& stream) {
  stream.Read(m_parent);
  stream.Read(m_subject);
  // Version 0 has a material between the subject and the id. It is read only to move the stream
  // past it, or m_nodeId would be taken from the wrong place.
  if (GRxMaterial dropped; stream.GetMetaContext().GetMT()->Version() == 0)
    RSeCodec<GRxMaterial>::Load(dropped, stream);
  stream.Read(m_nodeId);
  // These records hold no index, and the stream constructor left 0, which would mean the parent's
  // first image.
  m_textureImageId = c_noTexture;
}
