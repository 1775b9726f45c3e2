#include "cachedgraphics/update/PMxCachedGraphicsUpdateHandler.h"

#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "cachedgraphics/update/LoadedTextureStyles.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <algorithm>

namespace {

using Handler = PMxCachedGraphicsUpdateHandler;
using Block = SCxCachedGraphicsSketchRigidInstanceNode;
using Sketch = SCxCachedGraphicsSketchNode;

bool EndsInBlock(const UFRxPassiveOccPath& path) { return path.InstanceIds().size() % 2 == 0; }

bool BeginsWith(const UFRxPassiveOccPath& path, const UFRxPassiveOccPath& beginning) {
  return std::ranges::mismatch(beginning.InstanceIds(), path.InstanceIds()).in1 == beginning.InstanceIds().end();
}

void MoveSketch(Sketch& sketch, const OlGeMatrix3d& matrix) {
  sketch.SetMatrix(matrix);
  sketch.NotifyChanges(TGxSceneNode::Transform);
}

}  // namespace

Handler::PMxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                        const UFRxPassiveOccPath& path, bool full, bool appliesBodyOverrides,
                                        bool appliesDesignView)
    : KWxCachedGraphicsUpdateHandler(node, component, path, full),
      m_appliesBodyOverrides(appliesBodyOverrides),
      m_appliesDesignView(appliesDesignView) {}

bool Handler::NeedsFullGraphics() {
  return m_appliesBodyOverrides ? KWxCachedGraphicsUpdateHandler::NeedsFullGraphics() : m_isFull;
}

bool Handler::ResolveLiveNode() {
  m_liveNode = FindPartSceneNode(m_sceneDoc).GetTarget();
  return m_liveNode;
}

bool KWxCachedGraphicsWeldUpdateHandler::ResolveLiveNode() {
  const TGxGroupNode* root = m_sceneDoc->SceneRoot().GetTarget();
  if (!root) return false;
  for (const Node& child : root->GetChildren()) {
    const auto* beads = RSe::Cast<KWxWeldbeadInstanceNode>(child.GetTarget());
    m_liveNode = beads ? beads->GetComponentNode().GetTarget() : nullptr;
    if (m_liveNode) return true;
  }
  return false;
}

bool Handler::PrepareComponent() {
  if (!m_builder) return false;
  m_key = m_node->PassivePathStr();
  m_wasDeferred = m_builder->IsDeferred(m_key);
  if (auto* part = RSe::Cast<PMxCachedGraphicsPartNode>(m_node.GetTarget()); part && m_appliesBodyOverrides)
    part->SetOverrideBodyMap(m_builder->GetOverrideMap(m_path.MakePassiveKey()));
  return true;
}

// From its first update on the part may show live bodies, which know nothing of the design view.
bool Handler::Finish() {
  KWxCachedGraphicsUpdateHandler::Finish();
  m_builder->SetDeferred(m_key, true);
  auto* part = RSe::Cast<PMxCachedGraphicsPartNode>(m_node.GetTarget());
  UFRxRep* root = m_builder->GetRootRep();
  if (!m_wasDeferred && m_appliesDesignView && part && root)
    part->ReApplyBodyDesignViewModifiers(root->SceneDoc(0), RDxPassiveOccPath(UFRxPassiveOccPath(m_key)));
  return true;
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

void Handler::RefreshNodes() {
  if (m_appliesBodyOverrides) {
    LoadTextureImages(m_sceneDoc->RenderingStyle());
    m_node->SetColor(m_node, m_sceneDoc->RenderingStyle());
  }
  KWxCachedGraphicsUpdateHandler::RefreshNodes();
}

void Handler::RefreshBodyNode(const Node& cached, const Node& live) {
  if (!ApplyFullGraphics(cached, live)) return;
  const auto* part = m_appliesBodyOverrides ? RSe::Cast<PMxCachedGraphicsPartNode>(m_node.GetTarget()) : nullptr;
  if (const Node other = part ? part->GetOverrideBody(live->GetNodeId()) : nullptr; other.HasTarget())
    RSe::Cast<TGxCachedGraphicsSceneNode>(cached.GetTarget())->SetFullGfxNode(other);
  m_node->SetColor(cached, GetBodyColor(m_sceneDoc, RSeRef<PMxBodyNode>(live)));
  m_node->SetVisibility(cached, live);
  m_node->SetOpacity(cached, live);
  m_node->SetTransparency(cached, live);
  cached->Invalidate(true, TGxSceneNode::Rebuild);
}

// --- Blocks in sketches ----------------------------------------------------------------------------------------------

bool Handler::CollectMetadata() {
  if (!m_component) return false;
  using Collector = AMxCachedGraphicsDataCollector;
  Collector ofCached(Collector::Part, true), ofLive(Collector::Part, false);
  ofCached.SetFrontPendingPath(m_path);
  ofCached.TraversePartScene(m_node);
  ofLive.SetFrontPendingPath(m_path);
  ofLive.TraversePartScene(m_component);
  m_oldMetadata = std::move(ofCached.GetPktMap());
  m_newMetadata = std::move(ofLive.GetPktMap());

  const auto sketchesIn = [](const CGx::CacheMetaDataMap& metadata) {
    return metadata.empty() ? SketchInstances() : metadata.begin()->second->SketchInstances();
  };
  m_oldSketches = sketchesIn(m_oldMetadata);
  m_newSketches = sketchesIn(m_newMetadata);
  return true;
}

WString Handler::SketchKey(const UFRxPassiveOccPath& inPart) const {
  return m_path.MakePassiveKey() + CachedKey::BeforeLeaf + inPart.MakePassiveKey();
}

bool Handler::ApplySketchInstances() {
  AMxCachedGraphicsInstanceNode* instance = m_node->CachedInstance();
  if (m_newSketches.empty() || !instance) return true;
  m_builder->ApplySketchInstances(instance, m_path, m_newSketches, true);
  for (const auto& [path, placed] : m_newSketches) LinkSketchInstance(path, placed);
  return true;
}

void Handler::LinkSketchInstance(const UFRxPassiveOccPath& inPart, const CGx::SketchBundle& placed) {
  const std::uint32_t sketchId = EndsInBlock(inPart) ? placed.nodeId : inPart.Back();
  const Node live = sketchId ? m_liveNode->FindChildNode(sketchId, TGxSceneNode::PlanarSketch) : nullptr;
  if (!RSe::Cast<SCxSketchNode>(live.GetTarget())) return;

  const WString key = SketchKey(inPart);
  TGxSceneNode* cached = m_builder->Find(key).GetTarget();
  if (auto* block = RSe::Cast<Block>(cached)) {
    const auto id = static_cast<std::int32_t>(sketchId);
    const RSeRef<Sketch> sketch = m_builder->GetOrAddSketchNode({}, key, id);
    if (RSe::Cast<SCxSketchNode>(live.GetTarget())->IsFlagOn(SCxSketchNode::ForCachedScenes))
      sketch->GetOrAddCachedBodyNode(id, TGxSceneNode::CachedSketch, true, {}, {});
    block->SetInstancedNode(sketch);
  } else if (auto* sketch = RSe::Cast<Sketch>(cached); sketch && inPart.InstanceIds().size() == 1) {
    MoveSketch(*sketch, MatrixFromCacheTransform(placed.matrix));
  }
}

// Also when the last one has gone, unless the update only refreshes.
void Handler::RemoveStaleSketchInstances() {
  if ((m_newSketches.empty() && !m_isFull) || !m_node->CachedInstance()) return;
  for (const auto& [path, placed] : m_oldSketches) {
    const auto now = m_newSketches.find(path);
    if (now == m_newSketches.end() || now->second.nodeId != placed.nodeId) RemoveStaleBlocksAlong(path);
    // A sketch carries its matrix only while it has an entry; else its leaf does.
    if (now == m_newSketches.end() && path.InstanceIds().size() == 1)
      if (auto* sketch = RSe::Cast<Sketch>(m_builder->Find(SketchKey(path)).GetTarget())) MoveSketch(*sketch, {});
  }
}

// A block that places another sketch than before is another block.
void Handler::RemoveStaleBlocksAlong(const UFRxPassiveOccPath& inPart) {
  UFRxPassiveOccPath toBlock;
  for (const std::uint32_t id : inPart.InstanceIds()) {
    toBlock.PushBack(id);
    if (!EndsInBlock(toBlock)) continue;
    const auto next = m_newSketches.lower_bound(toBlock);
    if (toBlock != inPart && next != m_newSketches.end() && BeginsWith(next->first, toBlock)) continue;
    if (auto* block = RSe::Cast<Block>(m_builder->Find(SketchKey(toBlock)).GetTarget())) block->Destroy(true);
  }
}
