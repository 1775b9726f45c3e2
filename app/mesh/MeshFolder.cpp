/*
 * Puts scans into a document as model objects with scene nodes, and takes them out again by way of
 * the model. A folder comes first, features hang below it and bodies below a feature;
 * BuildSceneNode pairs a new model object with its node, which then gets an id still free in the
 * part. Deleting works from the bodies upwards and ends the model objects, upon which the nodes
 * go. The part is announced as changed once a body has been added and once a deletion is through.
 */
#include "app/mesh/MeshFolder.h"

#include "app/model/Announce.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "framework/core/Children.h"

static std::uint32_t HighestIdIn(const TGxGroupNode& group) {
  std::uint32_t id = group.GetNodeId();
  for (const TGxGroupNode* child : ChildrenOf<TGxGroupNode>(group)) id = std::max(id, HighestIdIn(*child));
  return id;
}

// Above those of all that are there, whatever their kind. Thousands of meshes may come in a row, so the last id is
// remembered; for the part, since they may go into several folders.
static std::uint32_t FreeIdIn(const PMxPartNode& part) {
  static RSeRef<const PMxPartNode> s_part;
  static std::uint32_t s_lastId = 0;
  // Only a part other than the last one is searched: with 41 as its highest id, the first call
  // gives 42 and the next 43 without a search.
  if (s_part != &part) s_part = &part, s_lastId = HighestIdIn(part);
  return ++s_lastId;
}

MeshFolder::MeshFolder(Document& document) : m_document(document) {
  const Part part(document);
  m_node = TGxMeshGroupNode::BuildSceneNode(part.Node().GetLogicalComponent(), &document.SceneDoc(),
                                            RSe::New<RDxMeshFolder>(document.Model()), true);
  m_node->SetNodeId(FreeIdIn(part.Node()));
  // The hook that builds a folder node leaves it unattached, whereas the one for features adds the
  // node to its folder itself.
  part.Node().AddChild(m_node);
}

TGxMeshFeatureNode& MeshFolder::AddFeature() {
  const RSeRef<TGxMeshFeatureNode> node = TGxMeshFeatureNode::BuildSceneNode(
      m_node, &m_document.SceneDoc(), RSe::New<RDxMeshFeature>(m_document.Model()), true);
  node->SetNodeId(FreeIdIn(Part(m_document).Node()));
  return *node.GetTarget();
}

TGxMeshBodyNode& MeshFolder::Add(TGxMeshFeatureNode& feature, Scan scan) {
  const RSeRef<TGxMeshBodyNode> node = TGxMeshBodyNode::BuildSceneNode(
      &feature, RSe::New<ScanBody>(m_document.Model(), std::move(scan)), &m_document.SceneDoc(), true);
  const Part part(m_document);
  node->SetNodeId(FreeIdIn(part.Node()));
  AnnounceChange(part.Node().GetLogicalComponent());
  return *node.GetTarget();
}

TGxMeshBodyNode& MeshFolder::Import(Scan scan, const WString& picture) {
  TGxMeshFeatureNode& feature = AddFeature();
  // This must come before Add: as the body node is built, its colours depend on whether the
  // feature has a texture.
  feature.SetTextureImageId(m_node->PushTextureImage(picture));
  return Add(feature, std::move(scan));
}

RSeRef<RDxComponent> PartOf(const TGxSceneNode& mesh) {
  for (const TGxSceneNode* node = &mesh; node; node = node->GetParent().GetTarget())
    if (const auto* part = RSe::Cast<KWxComponentNode>(node)) return part->GetLogicalComponent();
  return {};
}

ScanBody* ScanBodyOf(const TGxMeshBodyNode& node) { return RSe::Cast<ScanBody>(node.GetMeshBody().GetTarget()); }

// --- Deleting --------------------------------------------------------------------------------------------------------

static void Delete(TGxMeshBodyNode& body) { delete body.GetMeshBody().GetTarget(); }

// Observers may end any of them, or the whole document.
static void Delete(TGxMeshFeatureNode& feature) {
  // Taken now, because the feature node may be gone once its bodies are.
  const RSeRef model = feature.GetMeshFeature();
  std::vector<RSeRef<TGxMeshBodyNode>> bodies;
  feature.GetBodyNodes(bodies);
  for (const RSeRef<TGxMeshBodyNode>& body : bodies)
    if (body.HasTarget()) Delete(*body.GetTarget());
  delete model.GetTarget();
}

static void Delete(TGxMeshGroupNode& folder) {
  const RSeRef model = folder.GetMeshFolder();
  std::vector<RSeRef<TGxMeshFeatureNode>> features;
  folder.GetFeatureNodes(features);
  for (const RSeRef<TGxMeshFeatureNode>& feature : features)
    if (feature.HasTarget()) Delete(*feature.GetTarget());
  delete model.GetTarget();
}

template <class Node>
static void DeleteFromPart(Node& node) {
  // Looked up while the node still hangs in the tree. The part is told once, after the whole
  // branch has gone.
  const RSeRef<RDxComponent> part = PartOf(node);
  Delete(node);
  AnnounceChange(part);
}

void DeleteMeshes(TGxMeshBodyNode& body) { DeleteFromPart(body); }
void DeleteMeshes(TGxMeshFeatureNode& feature) { DeleteFromPart(feature); }
void DeleteMeshes(TGxMeshGroupNode& folder) { DeleteFromPart(folder); }
