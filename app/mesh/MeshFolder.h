#pragma once

#include "app/mesh/ScanBody.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"

class Document;

// A new folder of meshes in the part of a document: in the model, and in the scene. It stays when this object goes.
//
//   TGxMeshBodyNode& body = MeshFolder(document).Import(scan, u"photo.png");
//   body.GetParent()->SetColor({}, true);
class MeshFolder {
 public:
  explicit MeshFolder(Document& document);

  TGxMeshGroupNode& Node() const { return *m_node.GetTarget(); }

  TGxMeshFeatureNode& AddFeature();
  TGxMeshBodyNode& Add(TGxMeshFeatureNode& feature, Scan scan);

  // A feature with one body. The picture goes into the document as its texture, unless it cannot be read.
  TGxMeshBodyNode& Import(Scan scan, const WString& picture = {});

 private:
  Document& m_document;
  RSeRef<TGxMeshGroupNode> m_node;
};

RSeRef<RDxComponent> PartOf(const TGxSceneNode& mesh);  // or folder, or feature; empty when it stands in none
ScanBody* ScanBodyOf(const TGxMeshBodyNode& node);      // null when it shows none

// Deletes what the node stands for from the model, with all below it. The nodes follow. Pictures stay until their
// folder goes.
void DeleteMeshes(TGxMeshBodyNode& body);
void DeleteMeshes(TGxMeshFeatureNode& feature);
void DeleteMeshes(TGxMeshGroupNode& folder);
