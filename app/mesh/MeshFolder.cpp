#include "app/mesh/MeshFolder.h"

#include "app/model/Document.h"
#include "app/model/Part.h"
#include "framework/core/Children.h"

// Above those of all that are there, whatever their kind.
static std::uint32_t FreeIdBelow(const TGxGroupNode& group) {
  std::uint32_t id = group.GetNodeId() + 1;
  for (const TGxGroupNode* child : ChildrenOf<TGxGroupNode>(group)) id = std::max(id, FreeIdBelow(*child));
  return id;
}

MeshFolder::MeshFolder(Document& document) : m_document(document) {
  const Part part(document);
  m_node = TGxMeshGroupNode::BuildSceneNode(part.Node().GetLogicalComponent(), &document.SceneDoc(),
                                            RSe::New<RDxMeshFolder>(document.Model()), true);
  m_node->SetNodeId(FreeIdBelow(part.Node()));
  part.Node().AddChild(m_node);
}

TGxMeshFeatureNode& MeshFolder::AddFeature() {
  const RSeRef<TGxMeshFeatureNode> node = TGxMeshFeatureNode::BuildSceneNode(
      m_node, &m_document.SceneDoc(), RSe::New<RDxMeshFeature>(m_document.Model()), true);
  node->SetNodeId(FreeIdBelow(Part(m_document).Node()));
  return *node.GetTarget();
}

TGxMeshBodyNode& MeshFolder::Add(TGxMeshFeatureNode& feature, Scan scan) {
  const RSeRef<TGxMeshBodyNode> node = TGxMeshBodyNode::BuildSceneNode(
      &feature, RSe::New<ScanBody>(m_document.Model(), std::move(scan)), &m_document.SceneDoc(), true);
  node->SetNodeId(FreeIdBelow(Part(m_document).Node()));
  return *node.GetTarget();
}

TGxMeshBodyNode& MeshFolder::Import(Scan scan, const WString& picture) {
  TGxMeshFeatureNode& feature = AddFeature();
  feature.SetTextureImageId(m_node->PushTextureImage(picture));
  return Add(feature, std::move(scan));
}

ScanBody* ScanBodyOf(const TGxMeshBodyNode& node) { return RSe::Cast<ScanBody>(node.GetMeshBody().GetTarget()); }

void DeleteMeshes(TGxMeshBodyNode& body) { delete body.GetMeshBody().GetTarget(); }

void DeleteMeshes(TGxMeshFeatureNode& feature) {
  std::vector<RSeRef<TGxMeshBodyNode>> bodies;
  feature.GetBodyNodes(bodies);
  for (const RSeRef<TGxMeshBodyNode>& body : bodies) DeleteMeshes(*body.GetTarget());
  delete feature.GetMeshFeature().GetTarget();
}

void DeleteMeshes(TGxMeshGroupNode& folder) {
  std::vector<RSeRef<TGxMeshFeatureNode>> features;
  folder.GetFeatureNodes(features);
  for (const RSeRef<TGxMeshFeatureNode>& feature : features) DeleteMeshes(*feature.GetTarget());
  delete folder.GetMeshFolder().GetTarget();
}
