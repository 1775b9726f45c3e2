#pragma once

#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

#include <cstdint>
#include <typeinfo>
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
  using Position = std::uint32_t;  // of an entry
  static constexpr Position c_none = ~Position{0};

  struct Entry {
    RSeRef<RSeIDed> model;
    RSeRef<TGxSceneNode> node;
    const std::type_info* type = nullptr;
  };

  // The positions of entries by one of their two references: those that hash alike form a chain.
  class Chains {
   public:
    explicit Chains(std::size_t room = 1) : m_first(room, c_none), m_next(room) {}  // a power of two
    std::size_t Room() const { return m_next.size(); }                              // for so many entries
    void Link(const RSeRefBase& key, Position entry);
    void Unlink(const RSeRefBase& key, Position entry);
    template <class Wanted>
    Position Find(const RSeRefBase& key, Wanted wanted) const;

   private:
    std::size_t ChainOf(const RSeRefBase& key) const { return std::hash<RSeRefBase>()(key) & (m_first.size() - 1); }

    std::vector<Position> m_first, m_next;
  };

  Position Find(RSeRef<RSeIDed> model, const std::type_info& type) const;
  void Link(Position entry);
  void Unlink(Position entry);
  void Erase(Position entry);
  void Grow();

  // Every node of a document is here, so an entry allocates nothing, and tags are made only for those who ask.
  std::vector<Entry> m_entries;
  Chains m_byModel, m_byNode;
};
