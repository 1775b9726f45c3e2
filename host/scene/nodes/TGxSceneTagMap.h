#pragma once

#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

#include <typeindex>
#include <unordered_map>
#include <vector>

class TGxSceneNode;

// One entry of the tag map: how a model object is shown.
class TGxSceneTag : public RSeCountedObj {
  RSE_CLASS(TGxSceneTag)
 public:
  explicit TGxSceneTag(RSeRef<TGxSceneNode> node) : m_node(node) {}
  explicit TGxSceneTag(const RSeStream* stream) : RSeCountedObj(stream) {}

  RSeRef<TGxSceneNode> GetScene() const { return m_node; }
  virtual const std::type_info& GetTypeId() const;  // the node's; of no node, the tag's own

 private:
  RSeRef<TGxSceneNode> m_node;
};

// From a model object and the type of node that shows it to the node. Nodes enter at Initialize and leave at Terminate,
// or when they die.
class TGxSceneTagMap {
 public:
  static TGxSceneTagMap& Get();

  // Empty for an unknown pair.
  RSeRef<TGxSceneNode> GetScene(RSeRef<RSeIDed> model, const std::type_info& type) const;

  void AttachScene(RSeRef<RSeIDed> model, RSeRef<TGxSceneNode> node);  // in place of the pair's former node
  SmartPtr<TGxSceneTag> DetachScene(RSeRef<RSeIDed> model, const std::type_info& type);  // null for an unknown pair
  void DetachNode(RSeRef<TGxSceneNode> node);                                            // from all its entries

 private:
  struct Key {
    RSeRef<RSeIDed> model;
    std::type_index type;
    bool operator==(const Key&) const = default;
  };
  struct KeyHash {
    std::size_t operator()(const Key& key) const noexcept {
      return std::hash<RSeRefBase>()(key.model) * 31 + key.type.hash_code();
    }
  };

  void ForgetKey(RSeRef<TGxSceneNode> node, const Key& key);

  std::unordered_map<Key, SmartPtr<TGxSceneTag>, KeyHash> m_tags;
  std::unordered_map<RSeRef<TGxSceneNode>, std::vector<Key>> m_keysOf;
};
