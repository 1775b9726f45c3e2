#include "bodydl/caps/BLxSourceMeshMap.h"

#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <mutex>
#include <utility>

bool HeldSpatialNode::Reset(ISpatialLODNode* node) {
  if (node) {
    node->MarkReleased(false);
    node->AddRef();
  }
  ISpatialLODNode* old = std::exchange(m_node, node);
  if (!old) return false;
  if (old != node) old->MarkReleased(true);
  old->Release();
  return true;
}

// --- Undo and redo ---------------------------------------------------------------------------------------------------

// Invalidates the map of a builder when the transaction in which it was used is taken back or done again.
class GSxMeshInvalidateBulletin : public RSeTxnBulletin, public GRxNonRSeDataHolderBase {
 public:
  GSxMeshInvalidateBulletin(RSeDatabase* database, RSeSegment* segment, GRxTransactedNonRSeDataPtrBase* pointer)
      : RSeTxnBulletin(database, segment, 0, 1, false), GRxNonRSeDataHolderBase(pointer) {
    SetState(c_watches, true);
  }
  ~GSxMeshInvalidateBulletin() override { Forget(); }

  void Commit() override { Forget(); }
  void Abort() override { Invalidate(), Forget(); }
  void Undo() override { Invalidate(); }
  void Redo() override { Invalidate(); }

 private:
  static constexpr std::int32_t c_watches = 4;

  BLxSourceMeshMap* Map() const { return GetPointer() ? static_cast<BLxSourceMeshMap*>(GetPointer()->Get()) : nullptr; }
  void Invalidate() {
    if (BLxSourceMeshMap* map = Map()) map->Invalidate();
  }
  void Forget() {
    if (BLxSourceMeshMap* map = Map(); map && map->m_bulletin == this) map->m_bulletin = nullptr;
  }
};

void BLxSourceMeshMap::Attach(GRxTransactedNonRSeDataPtrBase* pointer) {
  RSeSegment* segment = m_faceResources->GetSegment();
  if (!m_bulletin && segment && segment->AcceptsTransactions())
    m_bulletin = new GSxMeshInvalidateBulletin(m_faceResources->GetDatabase(), segment, pointer);  // the runtime's
}

// --- The map ---------------------------------------------------------------------------------------------------------

BLxSourceMeshMap::BLxSourceMeshMap()
    : m_faceResources(new GRxGeometryResourceList), m_edgeResources(new GRxGeometryResourceList) {
  m_faceResources->SetFlags(GRxGeometryResourceList::Faces);
  m_edgeResources->SetFlags(GRxGeometryResourceList::Edges);
}

BLxSourceMeshMap::~BLxSourceMeshMap() = default;

void BLxSourceMeshMap::Register(RSeDatabase* database, RSeSegment* segment) {
  for (auto* resources : {FaceResources(), EdgeResources()}) resources->Register(database, segment);
}

bool BLxSourceMeshMap::Invalidate() {
  bool hadAny = !m_blendBodies.empty();
  m_blendBodies.clear();
  hadAny |= ClearCachedQVRNode();
  hadAny |= ClearPatternQVRNode();
  for (auto* resources : {FaceResources(), EdgeResources()}) {
    hadAny |= resources->HasEntries();
    resources->Clear();
  }
  return hadAny;
}

QMTxBlendrixBody* BLxSourceMeshMap::FindBlendBody(std::int32_t level, std::uint32_t facetCount) const {
  const auto known = m_blendBodies.find(level);
  return known != m_blendBodies.end() && known->second.facetCount == facetCount ? known->second.body.get() : nullptr;
}

void BLxSourceMeshMap::SetBlendBody(std::int32_t level, std::uint32_t facetCount,
                                    std::unique_ptr<QMTxBlendrixBody> body) {
  m_blendBodies.insert_or_assign(level, BlendBody{facetCount, std::move(body)});
}

void BLxSourceMeshMap::DropStaleBlendBodies(const std::function<std::uint32_t(std::int32_t level)>& facetCountOf) {
  std::erase_if(m_blendBodies, [&](const auto& entry) { return entry.second.facetCount != facetCountOf(entry.first); });
}

bool BLxSourceMeshMap::SetCachedQVRNode(ISpatialLODNode* node) {
  m_node.Reset(node);
  return node;
}

ISpatialLODNode* BLxSourceMeshMap::GetCachedPatternQVRNode(const PMxPartDrawAttr* look, bool& matches) {
  if (look && !m_look.isSet) m_look = PMxPartDrawAttrData(*look);
  matches = look && (!m_look.isSet || m_look.Matches(*look));
  return matches ? m_lookNode.Get() : nullptr;
}

void BLxSourceMeshMap::SetCachedPatternQVRNode(const PMxPartDrawAttr* look, ISpatialLODNode* node) {
  if (look && node && !m_lookNode && m_look.Matches(*look)) m_lookNode.Reset(node);
}

bool BLxSourceMeshMap::ClearPatternQVRNode() {
  m_look = {};
  return m_lookNode.Reset();
}

// --- The builder's ---------------------------------------------------------------------------------------------------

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
  if (BLxSourceMeshMap* map = GetCachedSourceMesh())
    map->DropStaleBlendBodies([this](std::int32_t level) { return GetIncFacetCount(level); });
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

// --- Cached bodies ---------------------------------------------------------------------------------------------------

bool BLxCGSourceMeshMap::FindSourceMesh(std::uint64_t id, QMTxBlendrixBody*& mesh) const {
  const auto known = m_meshes.find(id);
  if (known == m_meshes.end()) return false;
  mesh = known->second.get();
  return true;
}

bool BLxCGSourceMeshMap::InsertSourceMesh(std::uint64_t id, QMTxBlendrixBody* mesh) {
  auto& held = m_meshes[id];
  if (mesh && mesh != held.get()) held.reset(mesh);
  return true;
}
