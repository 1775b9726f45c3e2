#include "host/scene/nodes/TGxSceneTagMap.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <algorithm>

template <>
struct RSeRow<TGxSceneTag> {
  using Parent = RSeCountedObj;
  static constexpr UTxLiteralStr name = u"TGxSceneTag";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxSceneTag)

const std::type_info& TGxSceneTag::GetTypeId() const {
  const TGxSceneNode* node = m_node.GetTarget();
  return node ? node->GetTypeId() : typeid(*this);
}

TGxSceneTagMap& TGxSceneTagMap::Get() {
  static auto& map = *new TGxSceneTagMap;  // nodes that outlive main still leave it
  return map;
}

RSeRef<TGxSceneNode> TGxSceneTagMap::GetScene(RSeRef<RSeIDed> model, const std::type_info& type) const {
  auto tag = m_tags.find({model, type});
  return tag == m_tags.end() ? RSeRef<TGxSceneNode>() : tag->second->GetScene();
}

void TGxSceneTagMap::AttachScene(RSeRef<RSeIDed> model, RSeRef<TGxSceneNode> node) {
  const TGxSceneNode* target = node.GetTarget();
  if (!target || model == nullptr) return;
  const Key key{model, target->GetTypeId()};
  if (GetScene(model, target->GetTypeId()) == node) return;

  // All that needs memory comes before the two maps change.
  const SmartPtr<TGxSceneTag> made = new TGxSceneTag(node);
  auto& keys = m_keysOf[node];
  if (keys.size() == keys.capacity()) keys.reserve(2 * keys.size() + 1);
  SmartPtr<TGxSceneTag>& tag = m_tags[key];
  if (tag) ForgetKey(tag->GetScene(), key);
  tag = made;
  keys.push_back(key);
}

SmartPtr<TGxSceneTag> TGxSceneTagMap::DetachScene(RSeRef<RSeIDed> model, const std::type_info& type) {
  const Key key{model, type};
  auto entry = m_tags.extract(key);
  if (entry.empty()) return nullptr;
  ForgetKey(entry.mapped()->GetScene(), key);
  return entry.mapped();
}

void TGxSceneTagMap::DetachNode(RSeRef<TGxSceneNode> node) {
  auto keys = m_keysOf.extract(node);
  if (keys.empty()) return;
  for (const Key& key : keys.mapped()) m_tags.erase(key);
}

void TGxSceneTagMap::ForgetKey(RSeRef<TGxSceneNode> node, const Key& key) {
  auto keys = m_keysOf.find(node);
  std::erase(keys->second, key);
  if (keys->second.empty()) m_keysOf.erase(keys);
}
