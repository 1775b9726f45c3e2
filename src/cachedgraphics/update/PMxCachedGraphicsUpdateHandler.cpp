/*
 * Fills in the steps of the base class's Run for a cached part and for the weld beads of an
 * assembly. First the live node is found and PrepareComponent notes whether the component was
 * already deferred. RefreshNodes then sets what holds for the whole part, and leaves the single
 * bodies to the base class and RefreshBodyNode. Finish defers the component and compares with the
 * earlier note to tell a first update from later ones.
 */
#include "cachedgraphics/update/PMxCachedGraphicsUpdateHandler.h"

#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "cachedgraphics/update/LoadedTextureStyles.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

using PartHandler = PMxCachedGraphicsUpdateHandler;

PartHandler::PMxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                            const UFRxPassiveOccPath& path, bool full, bool appliesBodyOverrides,
                                            bool appliesDesignView)
    : KWxCachedGraphicsUpdateHandler(node, component, path, full),
      m_appliesBodyOverrides(appliesBodyOverrides),
      m_appliesDesignView(appliesDesignView) {}

bool PartHandler::NeedsFullGraphics() {
  // Without body overrides only a full update asks for the model; with them the base class
  // decides.
  return m_appliesBodyOverrides ? KWxCachedGraphicsUpdateHandler::NeedsFullGraphics() : m_isFull;
}

bool PartHandler::ResolveLiveNode() {
  m_liveNode = FindPartSceneNode(m_sceneDoc).GetTarget();
  return m_liveNode;
}

bool KWxCachedGraphicsWeldUpdateHandler::ResolveLiveNode() {
  const TGxGroupNode* root = m_sceneDoc->SceneRoot().GetTarget();
  if (!root) return false;
  for (const Node& child : root->GetChildren()) {
    const auto* beads = RSe::Cast<KWxWeldbeadInstanceNode>(child.GetTarget());
    // Set anew for each child, so a child that is no weld bead node, or has no component node,
    // leaves null and the search goes on.
    m_liveNode = beads ? beads->GetComponentNode().GetTarget() : nullptr;
    if (m_liveNode) return true;
  }
  return false;
}

bool PartHandler::PrepareComponent() {
  if (!m_builder) return false;
  m_key = m_node->PassivePathStr();
  // Has to be read before Finish sets the same flag, or no update would look like the first.
  m_wasDeferred = m_builder->IsDeferred(m_key);
  if (auto* part = RSe::Cast<PMxCachedGraphicsPartNode>(m_node.GetTarget()); part && m_appliesBodyOverrides)
    part->SetOverrideBodyMap(m_builder->GetOverrideMap(m_path.MakePassiveKey()));
  return true;
}

// From its first update on the part may show live bodies, which know nothing of the design view.
bool PartHandler::Finish() {
  KWxCachedGraphicsUpdateHandler::Finish();
  m_builder->SetDeferred(m_key, true);
  auto* part = RSe::Cast<PMxCachedGraphicsPartNode>(m_node.GetTarget());
  UFRxRep* root = m_builder->GetRootRep();
  // Runs only in the update that finds the flag unset; later ones leave the design view's
  // modifiers alone.
  if (!m_wasDeferred && m_appliesDesignView && part && root)
    part->ReApplyBodyDesignViewModifiers(root->SceneDoc(0), RDxPassiveOccPath(UFRxPassiveOccPath(m_key)));
  return true;
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

void PartHandler::RefreshNodes() {
  if (m_appliesBodyOverrides) {
    // Comes before SetColor, so that the style already has its image numbers when it is handed on.
    LoadTextureImages(m_sceneDoc->RenderingStyle());
    m_node->SetColor(m_node, m_sceneDoc->RenderingStyle());
  }
  m_node->SetTransparency(m_node, m_liveNode);
  SwitchesInForce switches(*m_liveNode);
  m_switchedOff = switches.KindsOff();
  // Keeps only the kinds that are off at every child as well: with 6 off for the part and 4 at one
  // child, 4 remains, and the other kind is left to the single nodes.
  if (m_switchedOff)
    for (const TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*m_liveNode))  // some may be shown nevertheless
      m_switchedOff &= switches.KindsOffAt(*child);
  // The mask must be final before the base class refreshes the nodes, which need not repeat what
  // is switched off here for all of them.
  SwitchOffBelow(*m_node.GetTarget(), m_switchedOff);
  KWxCachedGraphicsUpdateHandler::RefreshNodes();
}

void PartHandler::RefreshBodyNode(const Node& cached, const Node& live) {
  // A cached body that does not come to show its live one keeps the look it has.
  if (!ApplyFullGraphics(cached, live)) return;
  const auto* part = m_appliesBodyOverrides ? RSe::Cast<PMxCachedGraphicsPartNode>(m_node.GetTarget()) : nullptr;
  // Must follow ApplyFullGraphics, since it replaces the node shown by the override body. Colour,
  // visibility, opacity and transparency below still come from the live body.
  if (const Node other = part ? part->GetOverrideBody(live->GetNodeId()) : nullptr; other.HasTarget())
    RSe::Cast<TGxCachedGraphicsSceneNode>(cached.GetTarget())->SetFullGfxNode(other);
  m_node->SetColor(cached, GetBodyColor(m_sceneDoc, RSeRef<PMxBodyNode>(live)));
  m_node->SetVisibility(cached, live);
  m_node->SetOpacity(cached, live);
  m_node->SetTransparency(cached, live);
  cached->Invalidate(true, TGxSceneNode::Rebuild);
}
