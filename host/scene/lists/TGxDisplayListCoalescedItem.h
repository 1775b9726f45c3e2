#pragma once

#include "host/graphics/values/GRxDisplayListMeshIds.h"
#include "host/scene/lists/TGxDisplayList.h"

// Faces or edges that are drawn as one without being copied into one array: the items stay remote members of this list.
class TGxDisplayListCoalescedItem : public TGxDisplayList {
  RSE_CLASS(TGxDisplayListCoalescedItem)
 public:
  using TGxDisplayList::TGxDisplayList;

  enum EContent : std::int32_t { Faces = 0, Edges = 1 };
  void SetUp(EContent content) { m_content = content; }

  bool GetEnableSilhouettes() const { return m_silhouettes; }
  void SetEnableSilhouettes(bool enable) { m_silhouettes = enable; }
  std::int32_t GetSetCount() const { return m_sets; }
  std::int32_t GetTransientSetCount() const { return m_transientSets; }
  void SetSetCounts(std::int32_t persistent, std::int32_t transient) {
    m_sets = persistent, m_transientSets = transient;
  }
  bool IsIndexed() const { return m_indexed; }
  void SetIndexed(bool indexed) { m_indexed = indexed; }
  std::int32_t GetStyle() const { return m_style; }
  void SetStyle(std::int32_t style) { m_style = style; }

  // Grow with every piece.
  void AddIds(const GRxDisplayListMeshIds& ids, bool remote = false);
  const std::vector<GRxDisplayListMeshIds>& GetIds() const { return m_ids; }
  std::uint32_t GetPointCount() const { return m_points; }

  // From now on the graphics system must take the faces as one item. True when there are any.
  bool CoalesceFaceItems();
  bool IsOneItem() const { return m_isOneItem; }  // not stored

 private:
  std::int32_t m_content = Faces;
  bool m_silhouettes = false;
  bool m_indexed = true;
  bool m_isOneItem = false;
  std::int32_t m_sets = 0;
  std::int32_t m_transientSets = 0;
  std::int32_t m_style = 0;
  std::uint32_t m_points = 0;
  std::uint32_t m_indices = 0;
  std::vector<GRxDisplayListMeshIds> m_ids;
};
