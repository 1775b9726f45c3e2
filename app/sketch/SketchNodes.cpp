/*
 * Adds sketch nodes to the scene and marks the one occurrence that is being edited. An
 * EditedSketch registers itself in s_edited and as client context, and hangs a fading attribute on
 * the root; its destructor undoes all three. The static queries read s_edited, so they work
 * without access to the object.
 */
#include "app/sketch/SketchNodes.h"

#include "framework/attributes/NodeAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

namespace {

template <class Node, class Model>
Node& AddNode(RSeRef<Model> sketch, TGxGroupNode& parent) {
  Node* node = RSe::New<Node>(&parent, sketch);
  parent.AddChild(node);
  return *node;
}

const EditedSketch* s_edited = nullptr;

}  // namespace

SCxSketchNode& Show(const Sketch& sketch, TGxGroupNode& parent) {
  return AddNode<SCxSketchNode, RDxPlanarSketch>(&sketch, parent);
}

S3xSketch3dNode& Show(const SpaceSketch& sketch, TGxGroupNode& parent) {
  return AddNode<S3xSketch3dNode, RDxSketch3d>(&sketch, parent);
}

// --- Editing ---------------------------------------------------------------------------------------------------------

EditedSketch::EditedSketch(TGxSceneNode& root, const TGxScenePath& path) : m_root(&root), m_path(path) {
  const RSeFailuresDropped dropped;
  s_edited = this;
  Set(this);
  auto* fading = RSe::New<TGxSketchEditTargetAttr>(RSe::Unsaved(&root));
  // The edited occurrence itself is exempt from the fading.
  fading->SetExceptionPaths({path});
  m_fading = fading;
  root.AttachAttribute(m_fading);
}

EditedSketch::~EditedSketch() {
  const RSeFailuresDropped dropped;
  s_edited = nullptr;
  Set(nullptr);
  // The root may have been deleted while editing went on.
  if (m_root.HasTarget()) m_root->DetachAttribute(m_fading);
}

const TGxScenePath& EditedSketch::Path() {
  static const TGxScenePath none;
  return s_edited ? s_edited->m_path : none;
}

// If the path ends at an instance, its block's node is compared, so the answer is the same for
// every occurrence of that block.
bool EditedSketch::Is(const TGxSceneNode& sketchNode) {
  const auto* block = As<TGxInstanceNode>(Path().Top());
  return (block ? block->InstancedNode() : Path().Top()).GetTarget() == &sketchNode;
}

bool EditedSketch::QueryDocument(FWxSceneDoc* document) { return document == SVxDocUtil::DocumentOf(m_path.Top()); }
