// What the nodes of meshes get from the model: their triangles and edges, their selector, and news of changes.

#include "app/mesh/MeshFolder.h"
#include "app/model/Announce.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/modeler/meshes/QMFacets.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "modelnodes/mesh/MeshAttributes.h"
#include "modelnodes/mesh/TGxMeshSelectData.h"

#include <numeric>

namespace {

using Mesh = TGxDisplayListIndexedMesh;

// --- Folders and features --------------------------------------------------------------------------------------------

template <class Node>
class BranchNodes : public Node::Extra {
  void OnInitialize(Node* node, RSeRef<RSeIDed> model) override { ObserveChanges(model, node); }
  void Erased(Node* node, void*) override { node->Destroy(true); }

  bool SetVisibility(Node* node, RDxNode*, bool visible, bool) override {
    // A node without the attribute stays as it is, and the answer is true all the same.
    if (const auto own = FindAttr<KWxUserVisibilityAttr>(*node)) KWxUserVisibilityAttr::Show(*own, visible);
    return true;
  }
};

class FolderNodes : public BranchNodes<TGxMeshGroupNode> {
  RSeRef<TGxMeshGroupNode> BuildSceneNode(RSeRef<RDxComponent> part, FWxSceneDoc* document,
                                          RSeRef<RDxMeshFolder> folder, bool visible) override {
    auto* node = RSe::New<TGxMeshGroupNode>(document->GetSegment(), part, folder);
    node->SetVisible(visible, folder.GetTarget());
    return node;
  }
} s_folderNodes;

class FeatureNodes : public BranchNodes<TGxMeshFeatureNode> {
  RSeRef<TGxMeshFeatureNode> BuildSceneNode(RSeRef<TGxMeshGroupNode> folder, FWxSceneDoc* document,
                                            RSeRef<RDxMeshFeature> feature, bool visible) override {
    auto* node = RSe::New<TGxMeshFeatureNode>(document->GetSegment(), folder, feature);
    // Starts at zero; CountFacets looks for this attribute and does nothing on a feature without
    // it.
    PushAttr<KWxMeshFeatureAttr>(*node, 0u, 0u);
    node->SetVisible(visible, feature.GetTarget());
    folder->AddChild(node);
    return node;
  }
} s_featureNodes;

// Adds up the scans of the feature's bodies afresh instead of keeping a running sum, so it serves
// alike after a body has come, changed or gone. Bodies of 200 and 300 triangles give 500; a body
// without a scan adds nothing. The feature may be null.
void CountFacets(const TGxMeshFeatureNode* feature) {
  const SmartPtr<KWxMeshFeatureAttr> attribute = feature ? FindAttr<KWxMeshFeatureAttr>(*feature) : nullptr;
  if (!attribute) return;
  std::size_t facets = 0;
  for (const TGxMeshBodyNode* node : ChildrenOf<TGxMeshBodyNode>(*feature))
    if (const ScanBody* body = ScanBodyOf(*node)) facets += body->GetScan().TriangleCount();
  attribute->SetFacetNum(static_cast<std::uint32_t>(facets));
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

void FillTriangles(TGxMeshBodyNode& node, const Scan& scan) {
  constexpr GRxColor c_underTexture{1, 1, 1, 1};
  auto* mesh = RSe::New<Mesh>(&node, Mesh::MeshBodyTriangles);
  mesh->SetPoints(scan.points);
  mesh->SetIndices(scan.triangles);
  mesh->SetColorBinding(Mesh::PerFacet);
  const bool hasTexture = node.GetParent().GetTarget() && node.GetParent()->GetTextureImageId() >= 0;
  // Colours of the scan win over a texture. With a texture alone, a single white serves the whole
  // mesh, and with neither no colour is set.
  if (!scan.colors.empty()) mesh->SetColors(scan.colors);
  else if (hasTexture) mesh->SetColors({&c_underTexture, 1});
  if (!scan.texCoords.empty()) mesh->SetTextureCoordinates(scan.texCoords);
  // This runs for changed scans too, where the former triangles would otherwise stay beside the
  // new ones.
  node.ClearDisplayList();
  node.Add(mesh, -1);
  CountFacets(node.GetParent().GetTarget());
}

// Borders and sharp edges. They are not stored, but found again after loading.
void FindEdges(TGxMeshBodyNode& node, ScanBody& body) {
  constexpr double c_sharp = 0.6;  // radians
  // The old lines go first, whatever follows, so a node that is to have no edges, or whose body
  // gives no mesh, ends up without any.
  delete node.GetEdgeDL().GetTarget();
  node.SetEdgeDL({});
  // IgnoreEdge must be settled by now. Where it is set, the toolkit's mesh is not even built,
  // which spares large scans that work too.
  QMM::MESH* mesh = node.IgnoreEdge() ? nullptr : body.ForToolkit().GetMesh();
  if (!mesh) return;
  std::vector<std::uint32_t> ends = QMM::Facets::Of(*mesh).SharpSides(c_sharp);
  std::vector<GRxPoint3f> points;
  // The ends come in pairs, two to a line, as numbers of points in the mesh. Their points are
  // copied out one for each end, so the indices simply count up: ends 7, 9, 9, 4 become four
  // points with indices 0, 1, 2, 3, and point 9 is there twice.
  for (const std::uint32_t end : ends) points.emplace_back(mesh->points[end]);
  std::iota(ends.begin(), ends.end(), 0);

  auto* list = RSe::New<TGxDisplayList>(RSe::TransientSegment());
  auto* lines = RSe::New<Mesh>(list, Mesh::Segments);
  lines->SetPoints(points);
  lines->SetIndices(ends);
  list->Add(lines);
  list->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(list, GRxColor(0.1f, 0.1f, 0.12f, 1), 0));
  // A drawing view gives its own line styles only to lines that set one.
  list->PushAttribute(RSe::New<TGxLineStylePrimAttr>(list, GRxLineStyle(GRxLineStyle::Solid, 1), 0));
  node.SetEdgeDL(list);
}

MIxBlendrixBody* ToolkitBodyOf(TGxSceneNode& node) {
  const auto* mesh = RSe::Cast<TGxMeshBodyNode>(&node);
  ScanBody* body = mesh ? ScanBodyOf(*mesh) : nullptr;
  return body ? &body->ForToolkit() : nullptr;
}

class BodyNodes : public TGxMeshBodyNode::Extra {
 public:
  // Lets the mesh services get from a scene node to the toolkit's body; it is set as s_bodyNodes
  // is constructed. The answer is null for a node that is no mesh body or shows no scan.
  BodyNodes() { FWxMeshUtil::Get().model.meshBodyOf = &ToolkitBodyOf; }

 private:
  RSeRef<TGxMeshBodyNode> BuildSceneNode(RSeRef<TGxMeshFeatureNode> feature, RSeRef<RDxMeshBody> model,
                                         FWxSceneDoc* document, bool visible) override {
    auto* node = RSe::New<TGxMeshBodyNode>(document->GetSegment(), feature, model);
    if (const ScanBody* body = ScanBodyOf(*node)) FillTriangles(*node, body->GetScan());
    node->SetVisible(visible, model.GetTarget());
    return node;
  }

  // Finding the edges of a very large scan would hold up the opening of its document.
  void CtorInit(TGxMeshBodyNode* node, RSeRef<RDxMeshBody>) override {
    constexpr std::size_t c_mostWithEdges = 500'000;
    // A scan of exactly 500,000 triangles still gets its edges; one more and it goes without.
    if (const ScanBody* body = ScanBodyOf(*node)) node->IgnoreEdge(body->GetScan().TriangleCount() > c_mostWithEdges);
  }

  void OnInitialize(TGxMeshBodyNode* node, RSeRef<RSeIDed> model) override {
    ObserveChanges(model, node);
    if (auto* body = RSe::Cast<ScanBody>(model.GetTarget())) FindEdges(*node, *body);
  }

  // Brings the node up to date with a changed body: triangles, edges and selection data are
  // replaced before the node is invalidated and the part is told. False when the node shows no
  // scan.
  bool OnEvent(TGxMeshBodyNode* node, const RSeEvent*) override {
    ScanBody* body = ScanBodyOf(*node);
    if (!body) return false;
    // The new scan may lie on the other side of the limit for edges, so this is decided again
    // before FindEdges reads it.
    node->CtorInit();
    FillTriangles(*node, body->GetScan());
    FindEdges(*node, *body);
    node->SetSelectData(nullptr);  // its fits are those of the former triangles
    node->Invalidate(false, TGxSceneNode::Rebuild);
    // After SetScan the announcement of the body is still running, so the part joins its list and
    // is told after the body's own observers, and only once even if it is asked for again.
    AnnounceWithIt(PartOf(*node));
    return true;
  }

  void Erased(TGxMeshBodyNode* node, void*) override {
    // Fetched before the node is destroyed, and counted after that, so that the facets of this
    // body drop out of the sum. If the feature has ended as well, its target is null and
    // CountFacets returns at once.
    const RSeRef<TGxMeshFeatureNode> feature = node->GetParent();
    node->Destroy(false);
    CountFacets(feature.GetTarget());
  }

  void InitializeData(TGxMeshBodyNode* node) override { node->SetSelectData(new TGxMeshSelectData(node)); }
  MIxMeshFacetSelector* CreateFacetSelector(TGxMeshBodyNode* node) override {
    // Without the mesh service there is no selector, and the caller gets null.
    IFxMeshUtil* meshes = IFxMeshUtil::Find();
    return meshes ? new MIxMeshFacetSelector(meshes->GetMeshBody(node)) : nullptr;
  }
} s_bodyNodes;

}  // namespace
