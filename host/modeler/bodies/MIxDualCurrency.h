#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <limits>
#include <vector>

class MIxPartition;

// The identity of an entity. While the body is at hand it is active, a live handle; otherwise passive, type and id.
class MIxDualCurrency {
 public:
  static constexpr std::int32_t c_anyType = 255;

  MIxDualCurrency() = default;
  MIxDualCurrency(const MIxENTITY& entity, std::int32_t type);
  MIxDualCurrency(std::int32_t type, std::int32_t id) : m_type(type), m_id(id) {}

  // 0 face, 1 edge, 3 vertex, 5 body, 255 any. An active identity of type 255 answers what its entity is.
  std::int32_t Type() const;
  std::int32_t GetId() const { return m_id; }
  MIxENTITY GetEntity() const { return m_entity; }  // null when passive
  bool IsActive() const { return !m_entity.IsNULL(); }
  bool IsNULL() const { return m_entity.IsNULL() && m_id == -1; }

  // The oldest documents name the faces and edges of a body by their places in it. Once loaded, such an id is negative,
  // so that nobody takes it for one of the partition's.
  static std::int32_t IdOfPlace(std::int32_t stored) { return stored | std::numeric_limits<std::int32_t>::min(); }
  static bool IsPlace(std::int32_t id) { return id < 0; }

  // Both change the identity in place and leave it as it was when the entity is not in that partition.
  MIxENTITY Activate(const RSeRef<MIxPartition>& partition);
  void Passivate(const RSeRef<MIxPartition>& partition);
  void ActivateExplicitly(const MIxENTITY& entity);

  // Active identities are equal by entity, others by id. The type never counts: stored ones carry the entity's,
  // look-ups 255.
  friend bool operator==(const MIxDualCurrency& a, const MIxDualCurrency& b) {
    return a.IsActive() && b.IsActive() ? a.m_entity == b.m_entity : a.m_id == b.m_id;
  }
  friend bool operator<(const MIxDualCurrency& a, const MIxDualCurrency& b) {
    return a.m_id != b.m_id ? a.m_id < b.m_id : a.m_entity < b.m_entity;
  }

  // Of the id alone, so that both states of an identity share it; from 0 to below the bound.
  static std::int32_t Hash(const MIxDualCurrency& identity, std::int32_t bound);

 private:
  MIxENTITY m_entity;
  std::int32_t m_type = c_anyType;
  std::int32_t m_id = -1;
};

// Finds the entities of a body by their passive identities, those that name places included.
class MIxEntityFinder {
 public:
  explicit MIxEntityFinder(const MIxBODY& body);
  MIxENTITY Activate(MIxDualCurrency& identity);  // which stays as it is when the body has no such entity

 private:
  MIxENTITY AtPlace(const MIxDualCurrency& identity);

  MIxBODY m_body;
  RSeRef<MIxPartition> m_partition;
  std::vector<MIxFACE> m_faces;  // both are empty until a place is asked for
  std::vector<MIxEDGE> m_edges;
};

// What a body node tells the identities of its entities; part of the node.
class MIxDualCurrencySynchronizer {
 public:
  virtual ~MIxDualCurrencySynchronizer() = default;
  virtual MIxBODY Body() { return {}; }
  virtual bool IsActive() { return false; }
  virtual void* BodyNode() { return nullptr; }
};

// An identity that turns active and passive with its body node. The synchronizer is not owned; null leaves the identity
// as it is.
class MIxSynchronizedDualCurrency : public MIxDualCurrency {
 public:
  MIxSynchronizedDualCurrency() = default;
  MIxSynchronizedDualCurrency(const MIxDualCurrency& identity, MIxDualCurrencySynchronizer* synchronizer,
                              std::int32_t idVersion)
      : MIxDualCurrency(identity), m_synchronizer(synchronizer), m_idVersion(idVersion) {}

  bool IsActive();
  MIxENTITY GetEntity();
  void* BodyNode() const { return m_synchronizer ? m_synchronizer->BodyNode() : nullptr; }
  std::int32_t GetIdVersion() const { return m_idVersion; }  // -1 for the body of an inactive node

 private:
  void Follow();

  MIxDualCurrencySynchronizer* m_synchronizer = nullptr;
  std::int32_t m_idVersion = -1;
};
