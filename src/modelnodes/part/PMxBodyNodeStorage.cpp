// What documents hold of a body node, and how it describes itself.

#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/outlines/PMxBodyOutline.h"
#include "host/framework/model/ModelObjects.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/RSeRow.h"
#include "host/utility/UTxUtil.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

// Ties the stored form of the node together: members listed in the fields, and the rest written by
// Save and read by Load in the same order. The version is the number Load compares with, so a new
// value needs a higher version and its own test there.
template <>
struct RSeRow<PMxBodyNode> {
  using T = PMxBodyNode;
  using Parent = TGxSceneNode;
  using Embedded = std::tuple<TGxBodyDisplayList>;
  static constexpr UTxLiteralStr name = u"PMxBodyNode";
  static constexpr std::uint16_t version = 8;
  static constexpr std::tuple fields{RSeField(&T::m_partNode), RSeField(&T::m_nodeId).Named(u"%FN7NodeId"),
                                     RSeField(&T::m_flags), RSeField(&T::m_body), RSeField(&T::m_bodyDL)};
  // How often the body is placed is a matter of the assemblies that are open: saving and loading both forget it.
  static void BeforeSave(T* node, RSeStream&) {
    node->SetSceneFlag(T::c_hasFewInstances | T::c_hasManyInstances, false);
  }
  static constexpr auto Save = &T::Save;
  static constexpr auto Load = &T::Load;
  static constexpr auto FixPtrs = &T::FixPtrs;
  static constexpr auto SeedPtrs = &T::SeedPtrs;
  static constexpr auto PostRestore = &T::PostRestore;
  static constexpr auto Clone = &T::Clone;
  static constexpr auto PostClone = &T::PostClone;
};
RSE_REGISTER(PMxBodyNode)

template <class M>
static void Write(const M& member, RSeStream& stream) {
  RSeCodec<M>::Save(member, stream);
}
template <class M>
static void Read(M& member, RSeStream& stream) {
  RSeCodec<M>::Load(member, stream);
}

// By these ids the entities are found again.
void PMxBodyNode::PassivateIds() {
  // With a null body the face and edge ids are emptied while m_passivatedBodyId keeps its earlier
  // value. The list of ids is cleared first because the transform appends; otherwise each save
  // would make it longer.
  const auto idOf = [](const MIxBODY& body) { return MIxDualCurrency(body, MIxDualCurrency::c_anyType).GetId(); };
  const MIxBODY body = GetModelerBody();
  if (body.IsNULL()) {
    m_faceEdges.Passive() = {};
  } else {
    m_faceEdges.Passivate();
    m_passivatedBodyId = idOf(body);
  }
  m_passivatedBodyIds.clear();
  if (IsMultiBody()) std::ranges::transform(m_modelerBodies, std::back_inserter(m_passivatedBodyIds), idOf);
}

// An inactive node has no live entities to take ids from, so the ids it already holds are written
// back as they are. The order and the IsMultiBody condition are mirrored in Load; changing one
// side alone shifts everything read afterwards.
void PMxBodyNode::Save(RSeStream& stream) {
  if (m_isActive) PassivateIds();
  Write(m_faceEdges.Passive(), stream);
  Write(m_subType, stream);
  Write(m_passivatedBodyId, stream);
  if (IsMultiBody()) {
    Write(m_passivatedBodyIds, stream);
    Write(m_nodeIds, stream);
  }
  Write(m_outline, stream);
  Write(std::uint32_t{IsConsumed()}, stream);
}

// Each test on the stored version guards a value that older documents do not contain. Reading it
// regardless would consume the bytes of whatever comes next.
void PMxBodyNode::Load(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  Read(m_faceEdges.Passive(), stream);
  if (stored >= 4) Read(m_subType, stream);
  // A stored number outside the known range falls back to None, so later comparisons and the dump
  // meet only known subtypes.
  if (m_subType < None || m_subType > Simulation) m_subType = None;
  if (stored >= 6) Read(m_passivatedBodyId, stream);
  else m_passivatedBodyId = -1;
  // Save writes the lists for multi-body nodes only. All others get a list of one, taken from
  // m_nodeId, which must have been read by now.
  if (stored >= 7 && IsMultiBody()) {
    Read(m_passivatedBodyIds, stream);
    Read(m_nodeIds, stream);
  } else {
    m_nodeIds = {m_nodeId};
  }
  if (stored >= 8) {
    std::uint32_t isConsumed;
    Read(m_outline, stream);
    Read(isConsumed, stream);
    SetConsumed(isConsumed > 0);
    SetSceneFlag(c_hasFewInstances | c_hasManyInstances, false);
  }
  // The stored display list counts as usable as it is. DropDisplayList is what takes this back.
  m_isDisplayListValid = true;
  SetBodyDLSpecialHandlers();
}

// The outline needs its own fixing and seeding because Save writes it by hand and the field list
// does not name it.
void PMxBodyNode::FixPtrs(RSeMetaContext& context) { RSeCodec<RSeOwned<PMxBodyOutline>>::Fix(m_outline, context); }
void PMxBodyNode::SeedPtrs(RSeAddrMap& map, std::uint32_t) { RSeCodec<RSeOwned<PMxBodyOutline>>::Seed(m_outline, map); }

// Bodies that old documents hold, and those that lack triangles, are filled anew where the modeller has them.
static void FillAnew(PMxBodyNode& node) {
  const RSePreventVornickChecks unchecked;
  // A Rebuild drops the display list, so a body without faces in the modeller is left alone: it
  // would lose the stored drawing and have nothing to fill it from.
  if (!UTxUtil::IsVornick() && !mix::get_all_faces(node.GetModelerBody()).empty())
    node.Invalidate(false, TGxSceneNode::Rebuild);
}
static Migrator<PMxBodyNode, FillAnew> s_activation(u"KWxBodyNodeActivationMigrator");

UTxResult PMxBodyNode::PostRestore(RSeMetaContext& context) {
  const std::uint16_t stored = context.GetMT()->Version();
  if (m_bodyDL.GetBuilder()->KnowsPlaces()) m_faceEdges.Passive().TakeIdsForPlaces();
  Initialize(m_body);
  constexpr std::int32_t c_activation = 4;
  // Versions up to 4 are queued regardless, versions 5 and 6 not at all, and from 7 on only those
  // whose display list reports incomplete levels of detail. A document of version 8 with complete
  // ones is thus left as stored.
  if (stored <= 4 || (stored >= 7 && m_bodyDL.GetFixIncompleteLODs()))
    QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<PMxBodyNode>::Get(), c_activation}, true);
  return {};
}

UTxResult PMxBodyNode::Clone(PMxBodyNode* target, RSeCloneCommander* commander) {
  // The target receives ids, not live entities, so the source's ids have to be brought up to date
  // before they are copied.
  if (m_isActive) PassivateIds();
  target->m_faceEdges.Passive() = m_faceEdges.Passive();
  target->m_passivatedBodyId = m_passivatedBodyId;
  target->m_passivatedBodyIds = m_passivatedBodyIds;
  target->m_isDisplayListValid = m_isDisplayListValid;
  // An active source with a valid list gives an inactive target; an active one whose list was
  // dropped gives an active target.
  target->m_isActive = m_isActive && !m_isDisplayListValid;  // so it is filled from the modeller, as this one will be
  if (!m_body.Value()) {                                     // nobody else remembers them
    const auto copyOf = [&](const MIxBODY& body) { return MIxBODY(MIxPartition::CopyOf(body, *commander)); };
    target->m_modelerBody = copyOf(m_modelerBody);
    std::ranges::transform(m_modelerBodies, std::back_inserter(target->m_modelerBodies), copyOf);
  }
  target->m_subType = m_subType;
  target->m_nodeIds = m_nodeIds;
  target->SetConsumed(IsConsumed());
  target->SetBodyDLSpecialHandlers();
  RSeCodec<RSeOwned<PMxBodyOutline>>::Clone(m_outline, target->m_outline, *commander);
  return {};
}

UTxResult PMxBodyNode::PostClone(PMxBodyNode* source, RSeCloneCommander* commander) {
  const RDxBody* body = m_body.GetTarget();
  // The node id is looked up afresh only when the body resolves and is not bogus. Otherwise the
  // copied id stays.
  if (body && !body->IsBogus()) m_nodeId = c_pExtra->GetNodeId(m_body);
  const bool isSame = m_body == source->m_body;
  // Nothing is refilled if both nodes refer to the same body, or if the target's modeller body is
  // just the commander's copy of the source's. Any other body would not match the copied drawing.
  if (!isSame && GetModelerBody() != MIxPartition::CopyOf(source->GetModelerBody(), *commander)) FillAnew(*this);
  return {};
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

void PMxBodyNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpLevel(this, attrs);
  // Each flag that is on adds an entry of its own under the same name, so a body may show several
  // or none.
  for (const auto& [isOn, name] : {std::pair{IsModelerBodyNull(), u"ModelerBodyNull"},
                                   {IsMultiBody(), u"MultiBody"},
                                   {IsShrinkWrap(), u"Shrinkwrap"},
                                   {IsQ2V(), u"Q2V"}})
    if (isOn) attrs.AddAttr(u"Flags", WString(name));
  // Indexed by subtype, so the order must follow the values from None to Simulation. A new subtype
  // needs a name here and a wider range test both here and in Load.
  static constexpr const char16_t* c_subTypes[] = {u"None", u"Weldment", u"Simulation"};
  if (m_subType >= None && m_subType <= Simulation) attrs.AddAttr(u"SubType", WString(c_subTypes[m_subType]));
  attrs.AddAttr(u"Observing", IsObserving());
  attrs.AddAttr(u"Destroy", IsDestroy());
  attrs.AddAttr(u"Consumed", IsConsumed());
  attrs.AddAttr(u"Active", m_isActive);
  attrs.AddAttr(u"DisplayListValid", m_isDisplayListValid);
  attrs.AddAttr(u"HasSurrogateBodyNode", m_hasSurrogate);
  attrs.AddAttr(u"Surrogate", m_isSurrogate);
  attrs.AddAttr(u"PassivatedBodyId", m_passivatedBodyId);
  for (const std::uint32_t id : m_nodeIds) attrs.AddAttr(u"%FN7NodeIds", id);
  for (const std::int32_t id : m_passivatedBodyIds) attrs.AddAttr(u"PassivatedBodyIds", id);
}

void PMxBodyNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  Observing::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  const auto addBelow = [&](const WString& heading, IDumpObj* object) {
    auto* section = new RSeTempDumpObj(heading);
    section->Add(object);
    children.push_back(section);
  };
  if (m_outline) addBelow(u"[ConsumedBodyOutline]", m_outline.get());
  children.push_back(&m_bodyDL);
  if (m_surrogateNode.HasTarget()) addBelow(u"[SurrogateBodyNode]", m_surrogateNode.GetTarget());
}

void PMxBodyNode::AddToDump(CStringArray& lines) {
  Observing::AddToDump(lines);
  m_bodyDL.AddToDump(lines);
  lines.Add(u"Entity types");
  lines.Add(m_bodyDL.GetBuilder()->EntityTypesAreOK() ? u"ok" : u"#### ERROR! ####");
  const auto handle = static_cast<std::uint32_t>(m_modelerBody.Value());
  lines.Add(u"m_pBody");
  // The handle is given in hexadecimal and in decimal: 26 appears as 0000001a (26 in body dump
  // window).
  lines.Add(handle ? Format(u"%08lx (%d in body dump window)", handle, handle) : u"nullptr");
  lines.Add(u"PMxBodyNode info");
  lines.Add(u"(still in design)");
}

void PMxBodyNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { m_bodyDL.AddToXML(xml); });
}
