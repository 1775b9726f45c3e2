#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"

#include <cstdint>
#include <map>

class TGxDisplayListItem;

// Which item shows which model object. It keeps neither alive: items belong to their list.
template <class Model>
using ItemMap = std::map<RSeRef<Model>, RSeRef<TGxDisplayListItem>>;

// What planar and 3D sketch nodes have in common: a display list that their hook fills, with the dimensions and
// constraint glyphs in a list of their own.
class KWTG_API SketchNodeBase : public TGxSpatialDLNode {
 public:
  static constexpr std::uint32_t c_constraintListId = 1;  // no other item, at any depth, may have it

  SketchNodeBase() = default;
  explicit SketchNodeBase(const RSeStream* stream) : TGxSpatialDLNode(stream) {}
  SketchNodeBase(const SketchNodeBase&) = delete;
  SketchNodeBase& operator=(const SketchNodeBase&) = delete;

  bool GetConstraintsDL(RSeRef<TGxDisplayList>& list) const;  // false and empty without one

  // For the hook: whether the sketch is visible, known also while the model is not in memory.
  bool GetVisibilityCache() const { return m_visibilityCache; }
  void SetVisibilityCache(bool visible) { m_visibilityCache = visible; }

  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  bool Has2DComponent() const override;
  bool PassesVisitFilter(TGxNodeVisitFilter* filter) override;
  void RealizeNode(TGxRealizationContext* context) override;

 protected:
  template <class Map>
  static typename Map::mapped_type Find(const Map& map, const typename Map::key_type& key) {
    const auto found = map.find(key);
    return found == map.end() ? typename Map::mapped_type() : found->second;
  }
  template <class... Maps>
  static void EraseIn(const RSeRefBase& key, Maps&... maps) {
    (maps.erase(Maps::key_type::UncheckedCast(key)), ...);
  }

  // Sketches do not tell construction surfaces from other appearances.
  static std::int32_t CodeForBase(std::int32_t code) { return code == ConstructionSurfaces ? Appearance : code; }

  void PushUserVisibility();

  // For the attributes of one occurrence: in the node's segment, but never saved with it.
  RSe::Owner ForOneOccurrence() const;
  void ShowConstraints(TGxDLNodePrimAttrStack& stack, TGxDisplayList& constraints, bool visible);
  void ShowAndOfferConstraints(TGxDLNodePrimAttrStack& stack, TGxDisplayList& constraints, bool on);

  bool m_visibilityCache = false;
  std::uint32_t m_nodeId = 0;

 private:
  virtual bool IsActive() = 0;  // the hook's word
  bool IsDrawnInEachFrame();
};
