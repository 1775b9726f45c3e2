/*
 * Fills a builder or a preview node from cache storage, and finds and draws the leaves that came
 * of it. Loading marks each new leaf with this bridge, and Request answers only for leaves that
 * carry that mark. DrawPreview takes the places of such leaves and draws either the cached shape
 * or, without one, the live node. Each load through a builder also leaves a record, which
 * GetDebugInfo hands out by address.
 */
#include "host/scene/retained/TGxSpatialDBBridge.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/runtime/RSeMetaType.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxCachedGraphicsPreviewSceneNode.h"
#include "host/scene/retained/TGxCachedGraphicsSceneBuilder.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxPreviewContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <set>

static WString Joined(const WString& rootKey, const WString& key) {
  // The colon goes in only between two non-empty parts: "a:1" and "b" give "a:1:b", while an empty
  // root gives just "b".
  return rootKey.empty() || key.empty() ? rootKey + key : rootKey + u':' + key;
}

bool TGxSpatialDBBridge::LoadCachedGraphics(TGxCGIOCmdArgs* args) {
  const auto* storage = args ? dynamic_cast<const TGxCacheItemStorage*>(args->storage) : nullptr;
  if (!storage || (!args->previewNode && !args->builder)) return false;
  // The preview node wins when a builder is given too, and such a load leaves no record in
  // m_loads.
  if (args->previewNode) {
    for (const TGxCacheItem& item : storage->Items()) args->previewNode->AddItem(item);
    args->previewNode->ResetBoxIfNecessary();
    return true;
  }

  const WString rootKey = args->builder->GetLocalRootOccPath();
  // Keys can repeat among the items; the set makes a refused path count, and be reported, once.
  std::set<WString> deferred;
  for (const TGxCacheItem& item : storage->Items()) {
    const TGxCacheLeaf& leaf = *item.leaf;
    const WString key = Joined(rootKey, item.key);
    const RSeRef<TGxCachedGraphicsSceneNode> node =
        args->builder->Add(key, leaf.id, leaf.kind, leaf.customIds, leaf.meshIds);
    if (node.GetTarget()) {
      node->SetDbBridge(this);
      node->SetCacheLeaf(item.leaf);
    } else if (deferred.insert(key).second && args->deferredPaths) {
      // The insert comes before the null test in the condition, so the count below is right even
      // when the caller takes no paths.
      args->deferredPaths->push_back(key);
    }
  }
  // Three items of which two are refused under the same key are recorded as 3 items and 1
  // deferred.
  m_loads.push_back({rootKey, storage->Items().size(), deferred.size()});
  return true;
}

void TGxSpatialDBBridge::GetDebugInfo(std::vector<TGxCacheDebugNode*>& loads) {
  // Appending to a deque does not move its elements, so pointers handed out here survive later
  // loads.
  for (TGxCacheDebugNode& load : m_loads) loads.push_back(&load);
}

ISpatialDBBridgeNode* TGxSpatialDBBridge::Request(std::int32_t request, TGxScene2SpatialNodeParameter* parameter) {
  if (request != SpatialNodeOf || !parameter) return nullptr;
  auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(parameter->node.GetTarget());
  return leaf && leaf->GetDbBridge() == this ? leaf->GetSpatialDBBridgeNode() : nullptr;
}

void TGxSpatialDBBridge::DrawPreview(TGxPreviewContext& preview) {
  TGxGraphicsContext* view = preview.GraphicsContext();
  if (!view) return;
  GRxDrawTarget& target = *view->GetDrawTarget();
  // A single item ends the preview: the nodes and the overrides are not looked at.
  if (const TGxCachedRenderItem* item = preview.Item()) return target.DrawLineStrip(item->Line());

  TGxCacheLook look;
  if (preview.OverrideAppearance()) {
    look.lineColor = target.GetColor();
    look.material = GRxMaterial(target.GetColor());
    look.coversAllFaces = true;
  }
  if (preview.OverrideOpacity()) look.opacity = preview.Opacity();
  // The inverse viewing matrix cancels the camera's part of the preview's matrix, which leaves
  // model to world.
  const OlGeMatrix3d modelToWorld = target.GetCamera().GetViewingMatrix().inverse() * preview.Matrix();

  for (ISpatialDBBridgeNode* node : preview.Nodes()) {
    const auto* place = dynamic_cast<const TGxCachedLeafPlace*>(node);
    if (!place) continue;
    const GRxPushedState state(&target);
    if (const TGxCacheShape* shape = place->leaf.ShownShape()) {
      // The shape needs the whole chain in the modeling matrix; the live node below gets
      // modelToWorld as an argument, so there the matrix holds bodyToModel alone.
      target.SetModelingMatrix(modelToWorld * place->bodyToModel * place->leaf.Matrix(nullptr));
      shape->Draw(*view, look);
    } else {  // its live node, which sets its own look
      target.SetModelingMatrix(place->bodyToModel);
      place->leaf.RenderDrawingNode(view, {}, this, modelToWorld, true, false, nullptr);
    }
  }
}
