/*
 * Keeps one cached part's leaves in step with the model, by dropping stale ones and asking for new
 * ones. Update() passes the part on to CachedSceneUpdater once its instance proves to stand for a
 * part in another document. Invalidate() throws all leaves away, while InvalidateLWRefs() takes
 * only what DropFullGraphics() and the sketch rules pick, and then marks the part dirty.
 */
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"

#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedSceneUpdater.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "framework/core/Children.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "modelnodes/part/PMxBodyNode.h"

RSE_REGISTER_TRANSIENT(PMxCachedGraphicsPartNode, KWxCachedGraphicsComponentNode)

RSeRef<PMxBodyNode> PMxCachedGraphicsPartNode::GetOverrideBody(std::uint32_t bodyId) const {
  const auto entry = m_overrideBodies.find(bodyId);
  return entry == m_overrideBodies.end() ? nullptr : entry->second;
}

// True means that the request reached the scene builder, not that a body has changed.
bool PMxCachedGraphicsPartNode::ReApplyBodyDesignViewModifiers(FWxSceneDoc* document, const RDxPassiveOccPath& path) {
  if (!document || !GetSceneBuilder()) return false;
  GetSceneBuilder()->ReapplyBodyDesignViewModifiers(document, path);
  return true;
}

// False without asking the updater for a local instance, one bound for export, one without a
// component, or one whose document is not a part.
bool PMxCachedGraphicsPartNode::Update(bool full) {
  const AMxCachedGraphicsInstanceNode* node = CachedInstance();
  const UFRxInstance* instance = node ? node->GetUFRxInstance() : nullptr;
  if (!instance || instance->IsLocal() || instance->HasBoundState(UFRx::Export)) return false;
  const UFRxDocument* document = instance->RefdDocument();
  if (!instance->RefdComponent() || !document || document->Type() != UFRxDocument::Part) return false;
  return CachedSceneUpdater::Get().UpdatePart({this, instance->RefdComponent(), node->PassivePath(), full},
                                              IsApplyDV());
}

void PMxCachedGraphicsPartNode::Invalidate(bool deep, std::int32_t code) {
  TGxSpatialDBBridge* bridge = GetSceneBuilder() ? GetSceneBuilder()->GetSpatialDBBridge() : nullptr;
  if (!bridge) return;
  // The ids are read from the children themselves, so the bridge has to forget them before the
  // children go.
  for (const TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*this))
    if (const WString id = child->CacheId(); !id.empty()) bridge->Forget(id);
  RemoveAllChildren();
  // Calls the group's version directly, past KWxCachedGraphicsComponentNode.
  TGxGroupNode::Invalidate(deep, code);
}

void PMxCachedGraphicsPartNode::InvalidateLWRefs() {
  bool hasChanged = false;
  // Last to first, because a child may remove itself from the list during its turn.
  for (const RSeRef<TGxSceneNode>& child : LastToFirst(*this)) {
    if (auto* group = RSe::Cast<TGxGroupNode>(child.GetTarget())) hasChanged |= InvalidateLWRefsIn(*group);
    else hasChanged |= DropFullGraphics(child.GetTarget());
  }
  if (hasChanged) MarkDirty();
}

// One level deep. The group may be gone afterwards.
bool PMxCachedGraphicsPartNode::InvalidateLWRefsIn(TGxGroupNode& group) {
  bool hasChanged = false;
  for (const RSeRef<TGxSceneNode>& child : LastToFirst(group)) hasChanged |= DropFullGraphics(child.GetTarget());

  auto* sketch = RSe::Cast<SCxCachedGraphicsSketchNode>(&group);
  // Asked only after the leaves had their turn. A sketch without its display list node answers
  // false here, and then its rigid set instances go too.
  if (sketch && !sketch->GetUseFullGfxNode())
    for (const RSeRef<TGxSceneNode>& child : LastToFirst(group)) {
      if (!RSe::Cast<SCxCachedGraphicsSketchRigidInstanceNode>(child.GetTarget())) continue;
      // While a local document is externalized the instances stay, but still count as a change, so
      // the part becomes dirty.
      if (!RSe::IsExternalizingLocalDoc()) child->Destroy(true);  // nothing else leads to the sketch that it places
      hasChanged = true;
    }
  // DropEmptySketch() stands on the left so that it runs even when something has already changed.
  // It may end the group, which must not be touched after it.
  return DropEmptySketch(group) || hasChanged;
}

void PMxCachedGraphicsPartNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  KWxCachedGraphicsComponentNode::Dump_Children(kind, name, children);
  if (kind != AllChildren || m_overrideBodies.empty()) return;
  auto heading = std::make_unique<RSeTempDumpObj>(u"OverrideBodyMap");
  for (const auto& [id, body] : m_overrideBodies)
    if (TGxSceneNode* node = body.GetTarget()) heading->Add(node);
  // The list takes over ownership of the heading.
  children.push_back(heading.release());
}

void PMxCachedGraphicsPartNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  KWxCachedGraphicsComponentNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"HasBodyVisColorOverride", HasBodyVisColorOverride());
}
