// What a builder keeps for drawing beyond a frame.

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <mutex>

BLxSourceMeshMap* TGxBodyDLBuilder::GetCachedSourceMesh() const {
  m_sourceMesh.Validate();
  return static_cast<BLxSourceMeshMap*>(m_sourceMesh.Get());
}

BLxSourceMeshMap& TGxBodyDLBuilder::CachedSourceMesh() {
  if (!m_sourceMesh.Get()) {
    auto* map = new BLxSourceMeshMap;
    map->Register(RSe::DatabaseOf(this), RSe::SegmentOf(this));
    m_sourceMesh.Set(map);
  }
  return *GetCachedSourceMesh();
}

void TGxBodyDLBuilder::ClearCachedSourceMesh() {
  if (BLxSourceMeshMap* map = GetCachedSourceMesh()) map->Clear();
}

void TGxBodyDLBuilder::ClearCachedQMTSourceMesh() {
  if (BLxSourceMeshMap* map = GetCachedSourceMesh()) map->ClearBlendBodies();
}

void TGxBodyDLBuilder::CleanupCachedQMTSourceMesh() {
  if (BLxSourceMeshMap* map = GetCachedSourceMesh()) map->ReleaseStaleBlendBodies(Levels());
}

bool TGxBodyDLBuilder::HasCachedQVRNode() const {
  const BLxSourceMeshMap* map = GetCachedSourceMesh();
  return map && map->GetCachedQVRNode();
}

bool TGxBodyDLBuilder::HasCachedPatternQVRNode() const {
  const BLxSourceMeshMap* map = GetCachedSourceMesh();
  return map && map->GetSharedPatternQVRNode();
}

// Several threads may do this at once, for bodies of one document and for occurrences of one body. No bulletin is made,
// since nothing comes in that undo would have to take out.
void TGxBodyDLBuilder::ClearCachedQVRNode(bool keepNode) {
  static std::mutex dropping;
  const std::scoped_lock lock(dropping);
  auto* map = static_cast<BLxSourceMeshMap*>(m_sourceMesh.Get());
  if (!map) return;
  map->ClearPatternQVRNode();
  if (!keepNode) map->ClearCachedQVRNode();
}

bool TGxBodyDLBuilder::DirtyCachedQVRNodeAndSourceMesh() {
  BLxSourceMeshMap* map = GetCachedSourceMesh();
  return map && map->Invalidate();
}

void TGxBodyDLBuilder::ReleaseGeometry(TGxDisplayList& merged, std::int32_t level) {
  const auto* map = static_cast<const BLxSourceMeshMap*>(m_sourceMesh.Get());
  if (!map) return;
  for (GRxGeometryResourceList* ofBody : {map->FaceResources(), map->EdgeResources()}) {
    GRxGeometryResourceList* path[] = {ofBody, ofBody->GetChild(level), nullptr};
    CleanupGeometryResource(&merged, path, 1);
  }
}

void TGxBodyDLBuilder::CleanupGeometryResource(TGxDisplayList* list, ResourcePath resources, std::int32_t depth) {
  if (!list || depth < 0 || depth >= std::ssize(resources)) return;
  GRxGeometryResourceList* own = resources[depth];
  for (std::int32_t i = 0; i < list->Size(); ++i) {
    TGxDisplayListItem* item = list->GetItem(i).GetTarget();
    if (!item) continue;
    if (own) item->ReleaseCachedGeometry(own);
    if (!item->AsList() || depth + 1 == std::ssize(resources)) continue;
    // What has no resources of its own uses those of the list that it stands in.
    resources[depth + 1] = own && own->GetChild(i) ? own->GetChild(i) : own;
    CleanupGeometryResource(item->AsList(), resources, depth + 1);
  }
}
