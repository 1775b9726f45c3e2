#pragma once

#include "host/framework/model/PartObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "modelnodes/custom/MBxBodyNode.h"
#include "modelnodes/custom/MBxSketchPlaneNode.h"
#include "modelnodes/custom/TGxCustomBodyNode.h"

#include <vector>

class Document;

// Ways into a part for bodies beside its ordinary ones.

// A client's body, shown at that place in the part. It goes with the last node that shows it.
TGxCustomBodyNode& PlaceCustomBody(Document& document, TGxCustomBodyRef& body, const OlGeMatrix3d& place = {});
TGxCustomBodyRef& HandOver(Document& document, const MIxBODY& body);

// A style that custom bodies find by its name, also after loading.
void AddRenderStyle(Document& document, const WString& name, const GRxMaterial& material);

// Bodies that were drawn from one plane, each with a node of its own.
class BodySet {
 public:
  BodySet(Document& document, const OlGeMatrix3d& sketchPlane);

  MBxSketchPlaneNode& SketchPlane() const { return *m_plane.GetTarget(); }
  MBxBodyNode& Add(const MIxBODY& body, bool isMember = true);

 private:
  Document& m_document;
  RSeRef<RDxBodySet> m_set;
  RSeRef<MBxSketchPlaneNode> m_plane;
};

// One node for all of these, which are at least one. Its node ids name them, in order.
PMxBodyNode& AddSeveralBodies(Document& document, const std::vector<MIxBODY>& bodies);
