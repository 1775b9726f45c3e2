#pragma once

#include "bodydl/engine/BodyEntity.h"
#include "host/modeler/bodies/MIxDualCurrency.h"

// One face, edge or vertex of a solid body. Belongs to the face, edge or vertex list that it stands in. Its identity is
// active while it is bound to the live entity, else passive: the entity's id in its partition.
class KWTG_API TGxBodyDLEntity : public BodyEntity {
  RSE_CLASS(TGxBodyDLEntity)
 public:
  TGxBodyDLEntity(const MIxENTITY& entity, std::int32_t userData);
  explicit TGxBodyDLEntity(const RSeStream* stream) : BodyEntity(stream) {}

  // The one that an item of a level belongs to, or null.
  static TGxBodyDLEntity* GetEntityItem(const TGxDisplayListItem* item) { return EntityOf<TGxBodyDLEntity>(item); }

  const MIxDualCurrency& GetEntity() const { return m_identity; }
  bool IsActive() const { return m_identity.IsActive(); }

  // True when the identity is in the wanted state afterwards. Whoever changes it enters it in the map again.
  bool Activate(const RSeRef<MIxPartition>& partition);
  bool Activate(MIxEntityFinder& finder);  // also when it is known by its place in the body
  bool Passivate(const RSeRef<MIxPartition>& partition);
  void ActivateExplicitly(const MIxENTITY& entity) { m_identity.ActivateExplicitly(entity); }

  std::int32_t GetPassiveId() const;  // in either state; the identity itself stays as it is
  void TakeIdForPlace();              // what was loaded as its id names a place in the body

  void Dump_Name(std::list<WString>& names) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(TGxBodyDLEntity* target, RSeCloneCommander* commander);

  MIxDualCurrency m_identity;
};
