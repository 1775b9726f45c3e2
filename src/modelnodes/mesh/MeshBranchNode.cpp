/*
 * Holds what the branches of the mesh tree have in common, a group with its features and a feature
 * with its bodies: start, child lookup, visibility and drawing. Self supplies the hook chain,
 * Subject the model object and Child the type of the nodes below. Start runs the hook first, then
 * makes the attributes, then initialises. Asking for an id can load a model, so the methods that
 * do so walk over copied lists of children.
 */
#include "modelnodes/mesh/MeshBranchNode.h"

#include "framework/core/Children.h"
#include "host/framework/model/PartObjects.h"
#include "modelnodes/mesh/MeshVisibility.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::StartAttributes() {
  // The stack has to be there before PushAttr puts the user's visibility on it.
  this->SetAttributeStack(RSe::New<TGxAttributeStack>(this));
  PushAttr<KWxUserVisibilityAttr>(*this, TGxAttributePriority(0), true);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::Start() {
  MeshBranchNode::CtorInit();
  StartAttributes();
  this->Initialize(m_subject);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::CtorInit() {
  Self::c_pExtra->CtorInit(static_cast<Self*>(this), m_subject);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::SetModelOnce(RSeRef<Subject> subject) {
  if (!m_subject.HasTarget()) m_subject = subject;
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::AddToDump(CStringArray& lines) {
  Self::c_pExtra->AddToDump(static_cast<Self*>(this), lines);
}

// --- Children --------------------------------------------------------------------------------------------------------

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::AppendChildren(std::vector<RSeRef<Child>>& nodes) const {
  for (Child* child : ChildrenOf<Child>(*this)) nodes.push_back(child);
}

// Asking for an id may load a model, which may add nodes.
template <class Self, class Subject, class Child>
RSeRef<Child> MeshBranchNode<Self, Subject, Child>::LastChildWith(std::uint32_t id) const {
  std::vector<RSeRef<Child>> children;
  AppendChildren(children);
  // Goes from the back, so the latest of equal ids wins: with ids 3, 5, 5 a search for 5 gives the
  // third child. Nodes added by GetNodeId do not disturb the loop, as it runs over the copy.
  for (const RSeRef<Child>& child : children | std::views::reverse)
    if (child.GetTarget() && child->GetNodeId() == id) return child;
  return {};
}

template <class Self, class Subject, class Child>
bool MeshBranchNode<Self, Subject, Child>::ForceMigrateLoadDCNode() const {
  // With an id other than 0 there is nothing to load. Otherwise the children are asked in order
  // until one answers true, and the rest are left alone.
  if (m_nodeId != 0) return false;
  std::vector<RSeRef<Child>> children;
  AppendChildren(children);
  return std::ranges::any_of(
      children, [](const RSeRef<Child>& child) { return child.GetTarget() && child->ForceMigrateLoadDCNode(); });
}

template <class Self, class Subject, class Child>
std::uint32_t MeshBranchNode<Self, Subject, Child>::GetNodeId() const {
  // Called for its effect, so it has to come before m_nodeId is read. The id may still be 0
  // afterwards.
  ForceMigrateLoadDCNode();
  return m_nodeId;
}

// --- Showing ---------------------------------------------------------------------------------------------------------

template <class Self, class Subject, class Child>
bool MeshBranchNode<Self, Subject, Child>::IsVisible() const {
  return KWxUserVisibilityAttr::IsNodeUserVisible(this);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::SetVisible(bool visible, RDxNode* model) {
  // The attribute changes in any case, and before the hook runs; the node is invalidated only if
  // the hook returns true.
  VisibilityAttrOf(*this)->SetVisibility(visible);
  if (Self::c_pExtra->SetVisibility(static_cast<Self*>(this), model, visible, true))
    Invalidate(false, TGxSceneNode::Appearance);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::Invalidate(bool deep, std::int32_t code) {
  Base::Invalidate(deep, code);
  // Only a rebuild is handed to the children here, whatever deep says. The Appearance code from
  // SetVisible is left to the base class.
  if (code != TGxSceneNode::Rebuild) return;
  for (Child* child : ChildrenOf<Child>(*this)) child->Invalidate(deep, code);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::Invalidate(const InvalidatedFaceDataMap& faces) {
  Self::c_pExtra->Invalidate(static_cast<Self*>(this), faces);
}

template <class Self, class Subject, class Child>
void MeshBranchNode<Self, Subject, Child>::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                                                GRxSlicerCapper* capper) {
  for (Child* child : ChildrenOf<Child>(*this)) {
    if (!child->IsVisible()) continue;
    // Bodies take a fourth argument that features do not have, and constexpr keeps the call that
    // does not fit from being compiled.
    if constexpr (std::same_as<Child, TGxMeshBodyNode>) child->Draw(graphics, attributes, capper, nullptr);
    else child->Draw(graphics, attributes, capper);
  }
}

// The template's methods are defined here and not in its header, so a further kind of branch needs
// its own line beside these two to link.
template class MeshBranchNode<TGxMeshFeatureNode, RDxMeshFeature, TGxMeshBodyNode>;
template class MeshBranchNode<TGxMeshGroupNode, RDxMeshFolder, TGxMeshFeatureNode>;
