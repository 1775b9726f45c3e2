#pragma once

#include "bodydl/engine/BodyEntity.h"
#include "host/modeler/bodies/TSxENTITY.h"

#include <map>

// One face, edge or vertex of a T-spline body, or a whole body shown as one face. Belongs to the face, edge or vertex
// list that it stands in.
class KWTG_API TGxTSBodyDLEntity : public BodyEntity {
  RSE_CLASS(TGxTSBodyDLEntity)
 public:
  TGxTSBodyDLEntity(const TSxENTITY& entity, std::int32_t userData) : m_entity(entity) { m_userData = userData; }
  explicit TGxTSBodyDLEntity(const RSeStream* stream) : BodyEntity(stream) { m_userData = 0; }

  // The one that an item of a level belongs to, or null.
  static TGxTSBodyDLEntity* GetEntityItem(const TGxDisplayListItem* item) { return EntityOf<TGxTSBodyDLEntity>(item); }

  TSxENTITY GetEntity() const { return m_entity; }
  void AddToDump(CStringArray& lines) override;

 private:
  TSxENTITY m_entity;
};

// Finds what a display list shows of the modeller's entities: mostly one item each, two for an edge on the border of
// symmetry. Owns none, and passes over those that have ended. Also finds items of entities that the modeller has
// deleted already.
class KWTG_API TGxTSBodyDLEntityMap : public RSeVMeta {
  RSE_CLASS(TGxTSBodyDLEntityMap)
 public:
  TGxTSBodyDLEntityMap() = default;
  explicit TGxTSBodyDLEntityMap(const RSeStream* stream) : RSeVMeta(stream) {}

  void Add(const TSxENTITY& entity, TGxTSBodyDLEntity* item) { m_items.emplace(entity.GetEntity(), item); }

  // Appends them in the order they came. False when the entity is unknown.
  bool Find(const TSxENTITY& entity, std::vector<TGxTSBodyDLEntity*>& items) const;
  TGxTSBodyDLEntity* FindFirst(const TSxENTITY& entity) const;  // or null

  void Delete(const TSxENTITY& entity) { m_items.erase(entity.GetEntity()); }
  void DeleteAll() { m_items.clear(); }
  std::int32_t Size() const { return static_cast<std::int32_t>(m_items.size()); }

 private:
  std::multimap<MIxENTITY, RSeRef<TGxTSBodyDLEntity>> m_items;
};
