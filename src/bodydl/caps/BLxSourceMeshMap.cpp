/*
 * Holds blend bodies, shared drawings and geometry resources between frames. A blend body's key
 * may stand alone as a request; once filled, the body is current or stale according to its dirty
 * flag and the content of its level. Attach ties the map to the open transaction through a
 * bulletin, which calls Invalidate on abort, undo and redo.
 */
#include "bodydl/caps/BLxSourceMeshMap.h"

#include "bodydl/engine/BodyLevelTable.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/runtime/RSeDatabase.h"

#include <utility>

bool HeldSpatialNode::Reset(ISpatialLODNode* node) {
  // The new node gets its reference before the old one loses its own, so setting the node that is
  // already held cannot drop the last reference. In that case it is not marked as released either,
  // for it stays in use.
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
class GSxMeshInvalidateBulletin : public GRxNonRSeDataHolderBase, public RSeTxnBulletin {
 public:
  GSxMeshInvalidateBulletin(RSeDatabase* database, RSeSegment* segment, GRxTransactedNonRSeDataPtrBase* pointer)
      : GRxNonRSeDataHolderBase(pointer), RSeTxnBulletin(database, segment, 0, 1, false) {
    SetState(c_watches, true);
  }
  ~GSxMeshInvalidateBulletin() override { Forget(); }

  void Commit() override { Forget(); }
  void Abort() override { Invalidate(), Forget(); }
  void Undo() override { Invalidate(); }
  void Redo() override { Invalidate(); }
  bool IsForCacheOnly() const override { return true; }

 private:
  static constexpr std::int32_t c_watches = 4;

  BLxSourceMeshMap* Map() const { return GetPointer() ? static_cast<BLxSourceMeshMap*>(GetPointer()->Get()) : nullptr; }
  void Invalidate() {
    if (BLxSourceMeshMap* map = Map()) map->Invalidate();
  }
  void Forget() {
    // Only a bulletin that the map still points to clears the pointer. After a commit the map can
    // attach another one, while the committed bulletin still reaches the map through the holder's
    // pointer for undo and redo.
    if (BLxSourceMeshMap* map = Map(); map && map->m_bulletin == this) map->m_bulletin = nullptr;
  }
};

void BLxSourceMeshMap::Attach(GRxTransactedNonRSeDataPtrBase* pointer) {
  // One bulletin per transaction is enough, so a map that has one makes no second.
  if (m_bulletin || !RSeTxnMgr::IsOpen()) return;
  RSeSegment* segment = m_faceResources->GetSegment();
  if (segment && segment->AcceptsTransactions())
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
  // Keys without a body count as well. They survive, so a request for a mesh outlasts the
  // invalidation.
  bool hadAny = !m_blendBodies.empty();
  for (auto& [key, known] : m_blendBodies)
    if (known.body) known.body->SetDirty(true);
  hadAny |= ClearCachedQVRNode();
  hadAny |= ClearPatternQVRNode();
  for (auto* resources : {FaceResources(), EdgeResources()}) {
    hadAny |= resources->HasEntries();
    resources->Clear();
  }
  return hadAny;
}

void BLxSourceMeshMap::Clear() {
  ClearBlendBodies();
  Invalidate();
}

QMTxBlendrixBody* BLxSourceMeshMap::FindBlendBody(const BlendKey& key) const {
  const auto known = m_blendBodies.find(key);
  return known != m_blendBodies.end() ? known->second.body.get() : nullptr;
}

void BLxSourceMeshMap::SetBlendBody(const BlendKey& key, std::unique_ptr<QMTxBlendrixBody> body) {
  // The entry is made even when body is null, and this is how a mesh is asked for: HasBlendKey
  // then answers true while FindBlendBody gives null.
  BlendBody& known = m_blendBodies[key];
  if (body) known.body = std::move(body);
}

BLxSourceMeshMap::Content BLxSourceMeshMap::ContentOf(const BodyLevelTable& levels, std::int32_t level) {
  const BodyLevel* entry = levels.At(level);
  return {levels.GetIncFacetCount(level), entry && entry->isSimplified};
}

bool BLxSourceMeshMap::IsBlendBodyCurrent(const BlendKey& key, const BodyLevelTable& levels) const {
  const auto known = m_blendBodies.find(key);
  if (known == m_blendBodies.end() || !known->second.body) return false;
  // A clean body can still be out of date: made from 1200 facets, it no longer matches once its
  // level counts 1500.
  return !known->second.body->IsDirty() && known->second.madeFrom == ContentOf(levels, key.level);
}

void BLxSourceMeshMap::SetBlendBodyCurrent(const BlendKey& key, const BodyLevelTable& levels) {
  BlendBody& known = m_blendBodies[key];
  known.madeFrom = ContentOf(levels, key.level);
  if (known.body) known.body->SetDirty(false);
}

void BLxSourceMeshMap::ReleaseStaleBlendBodies(const BodyLevelTable& levels) {
  for (auto& [key, known] : m_blendBodies)
    if (known.body && !IsBlendBodyCurrent(key, levels)) known.body->InvalidateMesh();
}

bool BLxSourceMeshMap::SetCachedQVRNode(ISpatialLODNode* node) {
  m_node.Reset(node);
  return node;
}

bool BLxSourceMeshMap::ClaimPatternQVRNode(const PMxPartDrawAttr* look) {
  // The first look is copied and later ones are compared with the copy. After look A has claimed,
  // a differing look B gets false until ClearPatternQVRNode. A null look claims nothing.
  if (look && !m_look.isSet) m_look = PMxPartDrawAttrData(*look);
  return look && (!m_look.isSet || m_look.Matches(*look));
}

ISpatialLODNode* BLxSourceMeshMap::GetCachedPatternQVRNode(const PMxPartDrawAttr* look, bool& matches) {
  matches = ClaimPatternQVRNode(look);
  return matches ? m_lookNode.Get() : nullptr;
}

void BLxSourceMeshMap::SetCachedPatternQVRNode(const PMxPartDrawAttr* look, ISpatialLODNode* node) {
  // The first node stays until it is cleared; a later one is ignored, even for the same look.
  if (look && node && !m_lookNode && m_look.Matches(*look)) m_lookNode.Reset(node);
}

bool BLxSourceMeshMap::ClearPatternQVRNode() {
  // The look goes together with its node, so that another look can claim the place.
  m_look = {};
  return m_lookNode.Reset();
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
  // Resetting to the pointer already held would delete the mesh and keep a dangling pointer. A
  // null mesh for a new id leaves an empty entry, for which FindSourceMesh answers true with null.
  if (mesh && mesh != held.get()) held.reset(mesh);
  return true;
}
