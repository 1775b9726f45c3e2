#pragma once

#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

#include <typeinfo>
#include <unordered_map>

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
  struct Entry {
    const std::type_info* type;
    RSeRef<TGxSceneNode> node;
  };
  using Entries = std::unordered_multimap<RSeRef<RSeIDed>, Entry>;

  Entries::const_iterator Find(RSeRef<RSeIDed> model, const std::type_info& type) const;
  void Erase(Entries::const_iterator entry);

  // Every node of a document is here, so they are kept small: tags are made only for those who ask.
  Entries m_entries;
  std::unordered_multimap<RSeRef<TGxSceneNode>, RSeRef<RSeIDed>> m_modelsOf;
};
