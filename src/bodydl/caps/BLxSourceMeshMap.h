#pragma once

#include "bodydl/engine/PMxPartDrawAttrData.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/graphics/values/GRxTransactedNonRSeData.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/runtime/RSeTransactions.h"

#include <compare>
#include <map>
#include <memory>
#include <unordered_map>

class BodyLevelTable;
class GSxMeshInvalidateBulletin;
class ISpatialLODNode;
class TGxDisplayList;

// A retained drawing of the graphics system, held: marked as in use, and released when it is dropped.
class HeldSpatialNode {
 public:
  HeldSpatialNode() = default;
  HeldSpatialNode(const HeldSpatialNode&) = delete;
  HeldSpatialNode& operator=(const HeldSpatialNode&) = delete;
  ~HeldSpatialNode() { Reset(); }

  ISpatialLODNode* Get() const { return m_node; }
  explicit operator bool() const { return m_node; }
  bool Reset(ISpatialLODNode* node = nullptr);  // true when one was held

 private:
  ISpatialLODNode* m_node = nullptr;
};

// What is expensive to make for drawing a solid body and outlives a frame: closed meshes that sections are cut from,
// the retained drawings that occurrences share, and the cached geometry of merged items. Belongs to a builder and lies
// outside the document; undo and redo invalidate it.
class KWTG_API BLxSourceMeshMap : public GRxTransactedNonRSeData {
 public:
  BLxSourceMeshMap();
  ~BLxSourceMeshMap() override;

  void Clear() override;
  void Register(RSeDatabase* database, RSeSegment* segment) override;
  void Attach(GRxTransactedNonRSeDataPtrBase* pointer) override;

  bool Invalidate();  // as Clear, but blend bodies only turn dirty; true when there was anything

  // The closed mesh of what a list draws at a level of detail. A key without a body says that one is wanted.
  struct BlendKey {
    const TGxDisplayList* list;  // only compared
    std::int32_t level;
    auto operator<=>(const BlendKey&) const = default;
  };
  bool HasBlendKey(const BlendKey& key) const { return m_blendBodies.contains(key); }
  QMTxBlendrixBody* FindBlendBody(const BlendKey& key) const;                      // null without
  void SetBlendBody(const BlendKey& key, std::unique_ptr<QMTxBlendrixBody> body);  // null leaves what is there
  void ClearBlendBodies() { m_blendBodies.clear(); }

  // A body is current until it turns dirty or its level gets other items. Stale ones stay, without their mesh.
  bool IsBlendBodyCurrent(const BlendKey& key, const BodyLevelTable& levels) const;
  void SetBlendBodyCurrent(const BlendKey& key, const BodyLevelTable& levels);
  void ReleaseStaleBlendBodies(const BodyLevelTable& levels);

  // The drawing that all occurrences share. Null is not taken: false, and none is held.
  ISpatialLODNode* GetCachedQVRNode() const { return m_node.Get(); }
  bool SetCachedQVRNode(ISpatialLODNode* node);
  bool ClearCachedQVRNode() { return m_node.Reset(); }

  // The drawing that the occurrences of one look share: the first that claims it. No other look's is taken.
  bool ClaimPatternQVRNode(const PMxPartDrawAttr* look);
  ISpatialLODNode* GetCachedPatternQVRNode(const PMxPartDrawAttr* look, bool& matches);  // claims it, too
  void SetCachedPatternQVRNode(const PMxPartDrawAttr* look, ISpatialLODNode* node);
  ISpatialLODNode* GetSharedPatternQVRNode() const { return m_look.isSet ? m_lookNode.Get() : nullptr; }
  bool ClearPatternQVRNode();

  GRxGeometryResourceList* FaceResources() const { return m_faceResources.get(); }
  GRxGeometryResourceList* EdgeResources() const { return m_edgeResources.get(); }

 private:
  friend class GSxMeshInvalidateBulletin;

  struct Content {
    std::uint32_t facetCount = 0;
    bool isSimplified = false;
    bool operator==(const Content&) const = default;
  };
  static Content ContentOf(const BodyLevelTable& levels, std::int32_t level);

  struct BlendBody {
    std::unique_ptr<QMTxBlendrixBody> body;
    Content madeFrom;
  };
  std::map<BlendKey, BlendBody> m_blendBodies;
  HeldSpatialNode m_node;
  PMxPartDrawAttrData m_look;
  HeldSpatialNode m_lookNode;
  SmartPtr<GRxGeometryResourceList> m_faceResources, m_edgeResources;
  GSxMeshInvalidateBulletin* m_bulletin = nullptr;  // the transaction's; it and the map forget each other
};

// The closed meshes of cached bodies by their identifiers.
class KWTG_API BLxCGSourceMeshMap : public RSeTransactedData {
 public:
  bool FindSourceMesh(std::uint64_t id, QMTxBlendrixBody*& mesh) const;
  bool InsertSourceMesh(std::uint64_t id, QMTxBlendrixBody* mesh);  // takes it over; null leaves what is there
  bool IsEmpty() const { return m_meshes.empty(); }
  void Clear() { m_meshes.clear(); }
  void InvalidateData() override { Clear(); }

 private:
  std::unordered_map<std::uint64_t, std::unique_ptr<QMTxBlendrixBody>> m_meshes;
};
