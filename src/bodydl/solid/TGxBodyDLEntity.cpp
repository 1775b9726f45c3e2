/*
 * Ties one item of a display list to a face, edge or vertex of the modeller through an identity
 * that is either active, with a live entity, or passive, with an id only. Activate and Passivate
 * switch between the two and report the state reached. Storage goes by the passive id: Save writes
 * it, and loading makes a passive identity that has to be activated before the live entity can be
 * used. A builder that maps entities by identity must enter them anew after each switch.
 */
#include "bodydl/solid/TGxBodyDLEntity.h"

#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/CStringArray.h"

// The identity is stored as its passive id alone, in the midst of the other values.
template <>
struct RSeRow<TGxBodyDLEntity> {
  using Parent = TGxDisplayListLOD;
  static constexpr UTxLiteralStr name = u"TGxBodyDLEntity";
  static constexpr std::uint16_t version = 4;
  static constexpr auto Save = &TGxBodyDLEntity::Save;
  static constexpr auto Load = &TGxBodyDLEntity::Load;
  static constexpr auto LoadMigrate = &TGxBodyDLEntity::LoadMigrate;
  static constexpr auto PostRestoreMigrate = &TGxBodyDLEntity::PostRestoreMigrate;
  static constexpr auto Clone = &TGxBodyDLEntity::Clone;
};
RSE_REGISTER(TGxBodyDLEntity)

namespace {

// As identities number what they stand for.
std::int32_t IdentityType(const BodyEntity& entity) {
  // Only the id is stored, so the type is derived from the kind of item, which must be known by
  // then. Vertices are 3, not 2.
  return entity.IsFace() ? 0 : entity.IsEdge() ? 1 : entity.IsVertex() ? 3 : MIxDualCurrency::c_anyType;
}

}  // namespace

TGxBodyDLEntity::TGxBodyDLEntity(const MIxENTITY& entity, std::int32_t userData)
    : m_identity(entity, MIxDualCurrency::c_anyType) {
  m_userData = userData;
}

// An entity that is active already is left as it is and gives true: the result tells the state,
// not whether anything changed.
bool TGxBodyDLEntity::Activate(const RSeRef<MIxPartition>& partition) {
  if (!IsActive()) m_identity.Activate(partition);
  return IsActive();
}

bool TGxBodyDLEntity::Activate(MIxEntityFinder& finder) {
  finder.Activate(m_identity);
  return IsActive();
}

bool TGxBodyDLEntity::Passivate(const RSeRef<MIxPartition>& partition) {
  if (IsActive()) m_identity.Passivate(partition);
  return !IsActive();
}

std::int32_t TGxBodyDLEntity::GetPassiveId() const {
  // Works on a copy, so that saving or asking for a mesh id leaves the entity active. The
  // partition is found through the owner of the live entity; a passive identity gives its id
  // directly.
  MIxDualCurrency passive = m_identity;
  if (passive.IsActive()) passive.Passivate(mix::PartitionOf(mix::find_owning_entity(passive.GetEntity())));
  return passive.GetId();
}

void TGxBodyDLEntity::TakeIdForPlace() {
  // Converts the stored id and keeps the type. To be done once after loading, since a second call
  // would convert the result again, and before the map is built, which goes by this identity.
  m_identity = MIxDualCurrency(m_identity.Type(), MIxDualCurrency::IdOfPlace(m_identity.GetId()));
}

// --- Storage ---------------------------------------------------------------------------------------------------------

void TGxBodyDLEntity::Save(RSeStream& stream) {
  // Load must read the same values in this order: id, user data, style name.
  stream.Write(GetPassiveId());
  stream.Write(m_userData);
  stream.Write(GetRenderStyleName());
}

void TGxBodyDLEntity::Load(RSeStream& stream) {
  // The older layout is the beginning of the present one; only the style name follows it.
  LoadMigrate(stream);
  WString styleName;
  stream.Read(styleName);
  SetRenderStyleName(styleName);
}

void TGxBodyDLEntity::LoadMigrate(RSeStream& stream) {
  std::int32_t id;
  stream.Read(id);
  stream.Read(m_userData);
  m_identity = MIxDualCurrency(IdentityType(*this), id);
}

UTxResult TGxBodyDLEntity::PostRestoreMigrate(RSeMetaContext& context) {
  // Only data of version 2 is queued for the step to version 3.
  if (context.GetMT()->Version() == 2)
    QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<TGxBodyDLEntity>::Get(), 3}, true);
  return {};
}

UTxResult TGxBodyDLEntity::Clone(TGxBodyDLEntity* target, RSeCloneCommander* commander) {
  target->m_identity = m_identity;
  // The copied identity still means the source's live entity, so an active target is bound to the
  // copy of that entity instead. A passive one needs no more than its id.
  if (IsActive()) target->ActivateExplicitly(MIxPartition::CopyOf(m_identity.GetEntity(), *commander));
  target->m_userData = m_userData;
  target->SetRenderStyleName(GetRenderStyleName());
  return {};
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void TGxBodyDLEntity::Dump_Name(std::list<WString>& names) {
  BodyEntity::Dump_Name(names);
  names.push_back(u"[" + NameOf(GetGeomType()) + u"]");
}

void TGxBodyDLEntity::Dump_Attributes(RSeDumpAttrs& attrs) {
  BodyEntity::Dump_Attributes(attrs);
  attrs.AddAttr(u"%FN4GeomType", NameOf(GetGeomType()));
  attrs.AddAttr(u"UserData", static_cast<std::uint32_t>(m_userData), true);
  attrs.AddAttr(u"StyleName", GetRenderStyleName());
  attrs.AddAttr(u"NeedsTexture", NeedsTexture());
}

void TGxBodyDLEntity::AddToDump(CStringArray& lines) {
  BodyEntity::AddToDump(lines);
  lines.Add(u"TGxBodyDLEntity info");
  lines.Add(u"still in design");
  lines.Add(IsFace() ? u"FaceType" : IsEdge() ? u"EdgeType" : u"VertexType");
  const MIxENTITY live = m_identity.GetEntity();
  // Only an active entity can be checked against the modeller. A face entity whose live entity is
  // an edge, for example, gets the error line for faces; a passive one just shows its id.
  if (!IsActive()) lines.Add(Format(u"(passive id=%d)", m_identity.GetId()));
  else if (IsFace()) lines.Add(mix::is_FACE(live) ? u"active and ok" : u"### ERROR! ### MIx says not a face");
  else if (IsEdge()) lines.Add(mix::is_EDGE(live) ? u"active and ok" : u"### ERROR! ### MIx says not an edge");
  else lines.Add(mix::is_VERTEX(live) ? u"active and ok" : u"### ERROR! ### MIx says not a vertex");
}
