/*
 * Shows a component's shared node at one matrix, answers path queries by id and caches the
 * component's box. The box goes round a cycle: RespondToChange marks it out of date, the next
 * Render reaches UpdateBoundingBox, and SetCompBoundingBox stores the answer and clears the mark.
 * The glyph is referred to twice, by m_freedom as the stored link and by m_ownedFreedom as the
 * sign of ownership, which the destructor acts on. Older documents come in through LoadMigrate,
 * and PostRestoreMigrate then queues the rest of the work.
 */
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/services/IFxComponentInstanceUtil.h"
#include "host/utility/UTxUtil.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"

template <>
struct RSeRow<AMxComponentInstanceNode> {
  using T = AMxComponentInstanceNode;
  using Parent = TGxInstanceNode;
  static constexpr UTxLiteralStr name = u"AMxComponentInstanceNode";
  static constexpr std::uint16_t version = 3;
  static constexpr bool finishesNewer = true;
  // Neither m_ownedFreedom nor m_isBoxInvalid is stored: FixPtrs derives the first from m_freedom,
  // and Load the second from the box.
  static constexpr std::tuple fields{RSeField(&T::m_instance), RSeField(&T::m_freedom).Followed(),
                                     RSeField(&T::m_id).Named(u"Id"), RSeField(&T::m_box)};
  static constexpr auto Load = &T::Load;
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto FixPtrs = &T::FixPtrs;
  static constexpr auto PostRestore = &T::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
  static constexpr auto Clone = &T::Clone;
};
RSE_REGISTER(AMxComponentInstanceNode)
KWTG_HOOK(AMxComponentInstanceNode, c_pExtra)

AMxComponentInstanceNode::AMxComponentInstanceNode(RSeRef<RDxComponentInstance> instance, RSeRef<AMxDOFNode> freedom,
                                                   const OlGeMatrix3d& matrix)
    : Observing(matrix), m_instance(instance), m_freedom(freedom), m_isBoxInvalid(true) {
  m_ownedFreedom.value = m_freedom;
  c_pExtra->InitializeData(this);
}

AMxComponentInstanceNode::~AMxComponentInstanceNode() {
  // A plain copy owns no glyph, so the test fails for it and the glyph is not destroyed a second
  // time.
  if (m_ownedFreedom.value.HasTarget()) m_ownedFreedom.value->Destroy(true);
  Terminate();
}

RSeRef<KWxComponentNode> AMxComponentInstanceNode::GetComponentNode() const {
  return RSe::Cast<KWxComponentNode>(InstancedNode().GetTarget());
}

// --- Where it stands -------------------------------------------------------------------------------------------------

void AMxComponentInstanceNode::SetPosition(const OlGeMatrix3d& matrix) {
  // Without this return, setting the same matrix again would send a Transform notification
  // although nothing moved.
  if (matrix == Matrix(nullptr)) return;
  SetMatrix(matrix);
  NotifyChanges(Transform);
}

const OlGeMatrix3d& AMxComponentInstanceNode::Matrix(TGxSceneContext* context) {
  SmartPtr<AMxPositionOverrideAttribute> position;
  if (GetPositionOverrideAttributeFromContext(context, this, position)) return position->GetOverrideMatrix();
  // The context has had its say above, so the base is asked for the plain matrix without one.
  return Observing::Matrix(nullptr);
}

bool AMxComponentInstanceNode::GetEditTargetScenePath(TGxScenePath& path) const {
  return c_pExtra->GetEditTargetScenePath(path);
}

// --- The box of its component ----------------------------------------------------------------------------------------

void AMxComponentInstanceNode::SetCompBoundingBox(const BBox& box) {
  // The two equal corners give a diagonal of 0, which Load takes as a reason to ask again after
  // the next loading.
  m_box = box.IsEmpty() ? BBox(OlGePoint3d(), OlGePoint3d()) : BBox(box.min, box.max);
  m_isBoxInvalid = false;
}

void AMxComponentInstanceNode::UpdateBoundingBox() {
  // On each early return here and below the mark stays set, so a later Render tries again, for
  // instance once the component has been loaded.
  if (!m_isBoxInvalid || !c_pExtra->IsTessaly() || IsInstancedNodeUnresolved()) return;
  const auto* instances = RSe::StaticService<IFxComponentInstanceUtil>();
  if (!instances) return;
  const BBox box = instances->GetBox(this);
  // The service answers in the frame that the instance's matrix leads to, hence the inverse. With
  // an instance moved by 10 along x, a box from 10 to 12 is stored as 0 to 2.
  SetCompBoundingBox(box.TransformedBy(instances->GetMatrix(this).inverse()));
}

void AMxComponentInstanceNode::RespondToChange(UFRxNotificationField* change, UFRxNotificationField*) {
  if (!change) return;
  // A Geometry change counts when its cumulative value is true, a Representation change in any
  // case; other fields leave the box as it is.
  const bool hasOtherGeometry = change->FieldID() == EUFRxFieldID::Geometry && change->CumulativeBool();
  if (!hasOtherGeometry && change->FieldID() != EUFRxFieldID::Representation) return;
  // Nothing is computed here, so several changes in a row cost one query at the next Render.
  m_isBoxInvalid = true;
  ClearCompBoundingBox();
}

// --- Paths -----------------------------------------------------------------------------------------------------------

std::uint32_t AMxComponentInstanceNode::GetNodeId() const { return c_pExtra->GetNodeId(this); }

void AMxComponentInstanceNode::FillInstanceScenePath(PassiveOccConstRange& ids, TGxScenePath& path) {
  // A used-up range or a foreign id leaves both the range and the path untouched.
  if (ids.current == ids.end || *ids.current != m_id) return;
  // The range is shared with the caller, so this step also moves it on for the nodes below. With
  // ids 7, 3 and m_id 7, current now stands at 3 and isLast is false.
  const bool isLast = ++ids.current == ids.end;
  // The component is fetched only when the path goes below this node, since fetching may load it.
  if (TGxSceneNode* component = !isLast || ids.withComponent ? InstancedNode().GetTarget() : nullptr) {
    if (isLast) path.Push(component);
    else component->FillInstanceScenePath(ids, path);
  }
  // Pushed after everything below it, so the path is filled from the deepest node upwards. This
  // happens even if the component is a gap or finds no match for the remaining ids.
  path.Push(this);
}

void AMxComponentInstanceNode::FillNodeScenePath(std::uint32_t id, TGxScenePath& path) {
  if (GetNodeId() == id) path.Push(this);
}

// --- Stored form -----------------------------------------------------------------------------------------------------

// A point is what an empty box has been made into, so it may as well be asked for again.
void AMxComponentInstanceNode::Load(RSeStream&) { m_isBoxInvalid = m_box.Diagonal() == 0; }

// Versions 1 and 2 hold a node id, and 2 a box, which is not to be trusted.
void AMxComponentInstanceNode::LoadMigrate(RSeStream& stream) {
  // The stream is read by position, so the order of the reads is the stored order. Version 0 ends
  // after m_id, version 1 after the node id, version 2 after the box.
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  stream.Read(m_instance);
  stream.Read(m_freedom);
  stream.Read(m_id);
  if (stored >= 1) {
    std::uint32_t nodeId;
    // Read even where it is then dropped, because in version 2 the box comes right behind it.
    stream.Read(nodeId);
    if (!UTxUtil::IsVornick()) new AMxComponentInstanceNodeIdPacket(this, nodeId);  // the runtime deletes it
  }
  if (stored >= 2) stream.Read(m_box);
  m_isBoxInvalid = true;
}

// A load fills only m_freedom. Without this step the destructor would leave a loaded glyph behind.
void AMxComponentInstanceNode::FixPtrs(RSeMetaContext&) { m_ownedFreedom.value = m_freedom; }

UTxResult AMxComponentInstanceNode::PostRestoreMigrate(RSeMetaContext& context) {
  Initialize(m_instance);
  // Version 0 held no node id, so it goes to the migrator registered for this type and 0, in the
  // segment of the instance. Versions 1 and 2 go to the named one, in the segment of this node.
  if (context.GetMT()->Version() == 0)
    QueueForMigration(this, RSe::SegmentOf(m_instance), {RSeMeta<AMxComponentInstanceNode>::Get(), 0}, true);
  else QueueForMigration(this, RSe::SegmentOf(this), UTxLiteralStr(u"KWxCacheNodeIdMigrator"), true);
  return {};
}

UTxResult AMxComponentInstanceNode::Clone(AMxComponentInstanceNode* target, RSeCloneCommander*) {
  target->m_isBoxInvalid = m_isBoxInvalid;
  // If cloning gave the target a glyph of its own, the target owns it. If both still name the same
  // glyph, the source remains its sole owner.
  if (target->m_freedom != m_freedom) target->m_ownedFreedom.value = target->m_freedom;
  return {};
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void AMxComponentInstanceNode::Dump_Name(std::list<WString>& names) {
  Observing::Dump_Name(names);
  if (const UFRxInstance* instance = GetUFRxInstance()) names.push_back(u'"' + instance->Name() + u'"');
}

void AMxComponentInstanceNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpLevel(this, attrs);
  attrs.AddAttr(u"Observing", IsObserving());
  attrs.AddAttr(u"Destroy", IsDestroy());
  attrs.AddAttr(u"InvalidCachedBBox", m_isBoxInvalid);
}

void AMxComponentInstanceNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
