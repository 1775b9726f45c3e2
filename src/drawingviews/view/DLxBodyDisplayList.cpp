/*
 * Holds a stored reference to a body and a flag, and turns to the hook c_pExtra for nearly
 * everything else. What the hook answers is fetched on demand: drawing and picking go through
 * IsReadyToDraw, which needs a view, makes the data node and asks for the kind. Saving, loading
 * and cloning put the list back into the unready state, from which the same path brings it up
 * again. For old documents the stored version decides how the body reference is read, whether it
 * needs a second step to be resolved, and whether the flag has to be computed.
 */
#include "drawingviews/view/DLxBodyDisplayList.h"

#include "annotations/sheet/SheetMigration.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "drawingviews/view/DLxHLRBodyDataNode.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Registry.h"
#include "host/framework/model/ComponentDirectory.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/framework/services/IFxDLx1999MigrateUtil.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxVisitor.h"

template <>
struct RSeRow<DLxBodyDisplayList> {
  using L = DLxBodyDisplayList;
  using Parent = TGxDisplayList;
  static constexpr UTxLiteralStr name = u"DLxBodyDisplayList";
  static constexpr std::uint16_t version = 5;
  static constexpr std::tuple fields{RSeField(&L::m_bodySurrogate), RSeField(&L::m_bListFlag)};
  static constexpr auto BeforeSave = &L::BeforeSave;  // these three drop what the hook has answered
  static constexpr auto Load = &L::Load;
  static constexpr auto Clone = &L::Clone;
  static constexpr auto LoadMigrate = &L::LoadMigrate;  // the oldest versions name their body in another way
  static constexpr auto FixPtrsMigrate = &L::FixPtrsMigrate;
  static constexpr auto PostRestoreMigrate = &L::PostRestoreMigrate;
};
RSE_REGISTER(DLxBodyDisplayList)
KWTG_HOOK(DLxBodyDisplayList, c_pExtra)

SmartPtr<TGxAttribute> DLxBodyDisplayList::Extra::GetDrawAttribute(DLxBodyDisplayList*, bool&) { return nullptr; }
SmartPtr<PMxPartDrawAttr> DLxBodyDisplayList::Extra::GetPartDrawAttr(DLxBodyDisplayList*) { return nullptr; }

DLxBodyDisplayList::DLxBodyDisplayList(RSeRef<DLxHLRViewNode> view, RSeRef<DLxBodySurrogateRef> body,
                                       const OlGeMatrix3d& transform, std::int32_t kind, bool listFlag)
    : m_bodySurrogate(body), m_bListFlag(listFlag), m_view(view), m_bReady(true) {
  // A list made here is ready at once, as the caller supplies view and kind. The transform must be
  // set before CreateDataNode, which hands BodyTransform() to the new node.
  SetId(static_cast<std::uint32_t>(kind));
  SetTransform(transform);
  CreateDataNode();
}

DLxBodyDisplayList::~DLxBodyDisplayList() {
  if (m_bodySurrogate.HasTarget()) c_pExtra->OnDestroy(this);
}

// --- What the hook answers -------------------------------------------------------------------------------------------

RSeRef<TGxSceneNode> DLxBodyDisplayList::GetTessellation(BodyRecord* record) {
  return c_pExtra->GetTessellation(this, record);
}

RSeRef<PMxBodyNode> DLxBodyDisplayList::GetPMxBodyNode(BodyRecord* record) {
  return c_pExtra->GetPMxBodyNode(this, record);
}

DLxBodySurrogate* DLxBodyDisplayList::GetBodySurrogate() { return c_pExtra->GetBodySurrogate(this); }

RSeRef<DLxHLRViewNode> DLxBodyDisplayList::GetHLRViewNode() {
  // A failed answer is not remembered: while the view has no target, each call asks the hook
  // again.
  if (!m_view.HasTarget()) m_view = c_pExtra->GetHLRViewNode(this);
  return m_view;
}

RSeRef<DLxViewInstance> DLxBodyDisplayList::GetViewInstance() {
  // The call fills m_view as a side effect, which is why m_view can be dereferenced once the call
  // has given a target.
  return GetHLRViewNode().GetTarget() ? m_view->Logical() : nullptr;
}

std::int32_t DLxBodyDisplayList::GetKind() {
  // The kind is kept in the item's id, with KindNotAsked as the mark for "still to be fetched". If
  // the hook itself answers KindNotAsked, the next call asks again.
  if (static_cast<std::int32_t>(GetId()) == DLxViewEnums::KindNotAsked)
    SetId(static_cast<std::uint32_t>(c_pExtra->GetBodyKind(this)));
  return static_cast<std::int32_t>(GetId());
}

// Once true, the answer holds until ResetTransientData. Without a view instance no data node is
// made. If only the kind is missing, the data node stays and the next call tries again.
bool DLxBodyDisplayList::IsReadyToDraw() {
  if (m_bReady) return true;
  if (!GetViewInstance().HasTarget()) return false;
  CreateDataNode();
  return m_bReady = GetKind() != DLxViewEnums::KindNotAsked;
}

bool DLxBodyDisplayList::HasLiveBody() { return m_bodySurrogate.HasTarget() && IsReadyToDraw(); }

void DLxBodyDisplayList::CreateDataNode() {
  if (m_dataNode.HasTarget()) return;
  m_dataNode.Reset(RSe::New<DLxHLRBodyDataNode>(RSe::Unsaved(RSe::SegmentOf(RSe::DatabaseOf(this))),
                                                RSeRef<DLxBodyDisplayList>(this), BodyTransform()));
}

// Clearing m_bReady alone would not do: the id must go back to KindNotAsked as well, or GetKind
// would go on answering with the old kind.
void DLxBodyDisplayList::ResetTransientData() {
  m_dataNode.Exchange({});
  m_bReady = false;
  SetParent({});
  SetId(static_cast<std::uint32_t>(DLxViewEnums::KindNotAsked));
}

void DLxBodyDisplayList::DestroyTransientData() {
  m_dataNode.Reset();
  ResetTransientData();
}

// --- Boxes and picks -------------------------------------------------------------------------------------------------

BBox DLxBodyDisplayList::ComputeBoundingBox(TGxSceneContext* context) {
  // The box is kept in the body's own coordinates, before the transform. An empty box counts as
  // not yet computed, so a body that gives none is asked again at the next call.
  if (!m_bounds.IsEmpty() || !HasLiveBody()) return m_bounds;
  if (TGxSceneNode* node = GetTessellation().GetTarget()) m_bounds = node->BoundingBox(context);
  return m_bounds;
}

BBox DLxBodyDisplayList::BoundingBox(TGxDLContext*) {
  if (m_bounds.IsEmpty()) {
    TGxSceneContext context(nullptr);
    ComputeBoundingBox(&context);
  }
  return m_bounds.TransformedBy(BodyTransform());
}

void DLxBodyDisplayList::Select(TGxSelectionContextBase* context) {
  TGxSceneNode* node = context && IsReadyToDraw() ? GetTessellation().GetTarget() : nullptr;
  if (!node) return;
  const TGxVisitedNode placed(context, m_dataNode);
  // Held until the function returns, so that the pick meets the same unsimplified body that is
  // drawn; its destructor gives the view back its former setting.
  const TrueShape shape(context->GraphicsContext());
  node->Select(context);
}

bool DLxBodyDisplayList::OnQualify(TGxDLSelectionContext* context, OlGePoint3d&) {
  TGxSelectionContextBase* pick = context ? context->GetSelectionContext() : nullptr;
  if (pick) Select(pick);
  // True says only that there was a pick context, not that the body was hit.
  return pick;
}

// --- Documents -------------------------------------------------------------------------------------------------------

static constexpr std::uint16_t c_firstWithSurrogate = 4;

static IFxDLx1999MigrateUtil* OldBodies() { return RSe::StaticService<IFxDLx1999MigrateUtil>(); }

// What is read depends on the version: 1 has the old reference alone, 2 and 3 have the old
// reference and the flag, 4 and later have the surrogate and the flag.
void DLxBodyDisplayList::LoadMigrate(RSeStream& stream) {
  const std::uint16_t version = StoredVersionIn(stream);
  if (version == 0) throw UTxException(UTxException::c_badStoredData, "metaDLxBodyDisplayList", 121);
  if (version >= c_firstWithSurrogate) {
    stream.Read(m_bodySurrogate);
  } else {
    RSeRef<RSeIDed> old;
    // Read even if the migration service is absent, because the flag that follows must be read
    // from the right place in the stream.
    stream.Read(old);
    if (OldBodies()) OldBodies()->Load(this, old, GetMeta());
  }
  if (version >= 2) stream.Read(m_bListFlag);
  ResetTransientData();
}

void DLxBodyDisplayList::FixPtrsMigrate(RSeMetaContext& context) {
  // From version 4 on the surrogate was read directly, so there is no old reference to resolve.
  if (context.GetMT()->Version() >= c_firstWithSurrogate || !OldBodies()) return;
  if (const UTxResult result = OldBodies()->FixPtrs(this, context, GetMeta()); result.IsError())
    throw UTxException(result, __FILE__, __LINE__);
}

UTxResult DLxBodyDisplayList::PostRestoreMigrate(RSeMetaContext& context) {
  // Version 1 stored no flag. It becomes true only if the hook says so and the document has a
  // component directory whose flags are zero.
  if (context.GetMT()->Version() == 1) {
    const ComponentDirectory* components = GetComponentDirectory(RSe::DatabaseOf(this));
    m_bListFlag = c_pExtra->ComputeListFlag(this) && components && components->flags == 0;
  }
  QueueForMigration(this, RSe::SegmentOf(this),
                    {RSeMeta<DLxBodyDisplayList>::Get(), RSeRow<DLxBodyDisplayList>::version}, true);
  return {};
}

void DLxBodyDisplayList::MapParentForClone(RSeCloneCommander* commander) {
  // The parent is mapped to itself, not to a copy. Without a commander or a parent nothing is
  // mapped.
  if (TGxDisplayList* parent = commander ? GetParent().GetTarget() : nullptr) commander->Map(parent, parent);
}

UTxResult DLxBodyDisplayList::Clone(DLxBodyDisplayList* clone, RSeCloneCommander*) {
  // Like a loaded list, the clone starts unready and makes a data node of its own when it is first
  // drawn or picked.
  clone->ResetTransientData();
  return {};
}
