#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/SmartPtr.h"

#include <memory>
#include <unordered_map>
#include <vector>

class RSeDatabase;
class RSeSegment;

// Keeps alive what the arrays of a drawing call point into, so that render lists share them instead of copying. Lives
// beside the geometry, or in a segment that ends it.
class GRxGeometryResource : public RSeVMeta {
  RSE_CLASS(GRxGeometryResource)
 public:
  GRxGeometryResource() = default;
  explicit GRxGeometryResource(std::shared_ptr<const void> owner, const BBox& bounds = {})
      : arrays(std::move(owner)), bounds(bounds) {}
  explicit GRxGeometryResource(const RSeStream* stream) : RSeVMeta(stream) {}

  // In the segment, which owns it.
  static GRxGeometryResource* Create(RSeSegment* segment);

  // To be set to null before the last pointer to a resource goes that the segment still owns.
  void SetRenderGeometry(std::shared_ptr<const void> owner) {
    arrays = std::move(owner);
    bounds = {};
  }

  std::shared_ptr<const void> arrays;  // null: render lists copy
  BBox bounds;                         // of all points in them; empty: found anew by each render list
};

// The cached geometry of a body's items, a list below it for each level of detail. Counted.
class GRxGeometryResourceList : public RSeCountedObj {
  RSE_CLASS(GRxGeometryResourceList)
 public:
  enum EFlags : std::uint32_t { Faces = 2, Edges = 4, FaceLevel = 8, EdgeLevel = 16 };

  GRxGeometryResourceList() = default;
  explicit GRxGeometryResourceList(const RSeStream* stream) : RSeCountedObj(stream) {}

  std::uint32_t GetFlags() const { return m_flags; }
  void SetFlags(std::uint32_t flags) { m_flags = flags; }

  GRxGeometryResourceList* EnsureList(std::int32_t level);      // null for a negative level
  GRxGeometryResourceList* GetChild(std::int32_t level) const;  // null where none was made
  GRxGeometryResource* EnsureResource(const void* item);        // the item's own, made at the first call
  bool HasEntries() const { return !m_levels.empty() || !m_items.empty(); }

  // Items below lists of levels are reached through these.
  void Release(const void* item) { m_items.erase(item); }
  using RSeCountedObj::Release;
  void Clear();

  // Whose geometry it holds.
  void Register(RSeDatabase* database, RSeSegment* segment);
  RSeDatabase* GetDatabase() const { return m_database; }
  RSeSegment* GetSegment() const { return m_segment; }

 private:
  std::uint32_t m_flags = 0;
  std::vector<SmartPtr<GRxGeometryResourceList>> m_levels;
  std::unordered_map<const void*, GRxGeometryResource> m_items;
  RSeDatabase* m_database = nullptr;
  RSeSegment* m_segment = nullptr;
};
