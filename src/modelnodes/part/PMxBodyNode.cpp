/*
 * Makes body nodes from a model body, from bodies of the modeller or from another node, and
 * answers what they show. Queries here that need a modeller body first go through
 * FetchModelerBody, which has the hook find it and then keeps it. PopulateBodyDL has the hook fill
 * the display list, and m_isDisplayListValid records that this was done. The lists of node ids and
 * modeller bodies are parallel, so a place in one is the place in the other. Use and type have to
 * be set before the special handlers are chosen, since that choice reads them.
 */
#include "modelnodes/part/PMxBodyNode.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/FilledOnce.h"
#include "framework/outlines/PMxBodyOutline.h"
#include "host/framework/model/ModelObjects.h"
#include "host/framework/services/IFxLevelsOfDetail.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxToleranceList.h"
#include "modelnodes/part/BodySpecialHandlers.h"
#include "modelnodes/part/BodyThreads.h"
#include "modelnodes/part/PMxPartNode.h"

// Constant initialization makes the head ready before any static hook is constructed, whatever the
// order in which the sources' statics are made.
constinit HookHead<PMxBodyNode::Extra> PMxBodyNode::c_pExtra{};
static const PMxBodyNode::Extra s_defaultHook(false);

// --- Making one ------------------------------------------------------------------------------------------------------

// For a body that an old part node holds inside it.
PMxBodyNode::PMxBodyNode() {
  PushAttr<KWxUserVisibilityAttr>(*this);
  SetBodyDLSpecialHandlers();
}

// A loaded node stays passive, since m_isActive keeps its default of false. Its passivated id
// starts at 0, not at the default of -1.
PMxBodyNode::PMxBodyNode(const RSeStream* stream) : Observing(stream), m_bodyDL(stream), m_passivatedBodyId(0) {}

PMxBodyNode::PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<RDxBody> body, bool init, EBodySubType subType)
    : m_partNode(part), m_body(body), m_subType(subType), m_isActive(true) {
  // Comes first because the hook may set use and type, which IsConstructionSurface and
  // SetBodyDLSpecialHandlers read further down.
  if (init) c_pExtra->CtorInit(this, body);
  PushAttr<KWxUserVisibilityAttr>(*this);
  const auto* levels = RSe::Service<IFxLevelsOfDetail>(body);
  if (levels) {
    TGxToleranceList tolerances;
    levels->GetTolerances(tolerances);
    m_bodyDL.SetMustBeSavedTolerances(tolerances);
  }
  if (IsConstructionSurface()) c_pExtra->OpacityInit(this);
  Initialize(body);
  SetBodyDLSpecialHandlers();
}

PMxBodyNode::PMxBodyNode(RSeRef<PMxPartNode> part, const MIxBODY& modelerBody)
    : m_partNode(part), m_nodeId(~0u), m_modelerBody(modelerBody), m_modelerBodies{modelerBody}, m_isActive(true) {
  // Use and type are set before the filling, so the hook already meets a construction surface.
  SetUse(FBx::Construction);
  SetType(FBx::Surface);
  PushAttr<KWxUserVisibilityAttr>(*this);
  PMxBodyNode::PopulateBodyDL();
  m_bodyDL.GetAttributes(BodyGroup::Faces, true)->Push(RSe::New<TGxDepthPriorityPrimAttr>(this, 10, 10));
  SetBodyDLSpecialHandlers();
}

PMxBodyNode::PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<RDxBody> body, const MIxBODY& modelerBody)
    : m_partNode(part),
      m_nodeId(~0u),
      m_body(body),
      m_modelerBody(modelerBody),
      m_modelerBodies{modelerBody},
      m_isActive(true) {
  PushAttr<KWxUserVisibilityAttr>(*this);
  PMxBodyNode::PopulateBodyDL();
  SetBodyDLSpecialHandlers();
  m_bodyDL.GetBuilder()->NeedAlwaysClearCachedMesh(true);
}

PMxBodyNode::PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<PMxBodyNode> source,
                         const std::vector<MIxBODY>& modelerBodies, EBodySubType subType)
    : m_partNode(part),
      m_flags(source->m_flags),
      m_body(source->m_body),
      m_subType(subType),
      m_modelerBodies(modelerBodies),
      m_isActive(true) {
  // With an empty list the modeller's body stays null, and the filling below then asks the hook
  // for it, provided there is a model body.
  if (!modelerBodies.empty()) m_modelerBody = modelerBodies.front();
  c_pExtra->CtorInit(this, m_body);
  // Follows CtorInit because it reads the flags, which the hook may have changed after they were
  // copied from the source.
  ShowLike(*source.GetTarget());
  PMxBodyNode::PopulateBodyDL();
  SetBodyDLSpecialHandlers();
  m_bodyDL.GetBuilder()->NeedAlwaysClearCachedMesh(true);
}

PMxBodyNode::PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<PMxBodyNode> source, const MIxBODY& modelerBody,
                         EBodySubType subType)
    : PMxBodyNode(part, source, std::vector{modelerBody}, subType) {}

PMxBodyNode::PMxBodyNode(RSeRef<PMxBodyNode> source)
    : m_partNode(source->m_partNode),
      m_nodeId(source->m_nodeId),
      m_flags(source->m_flags),
      m_body(source->m_body),
      m_subType(source->m_subType),
      m_passivatedBodyId(source->m_passivatedBodyId),
      m_passivatedBodyIds(source->m_passivatedBodyIds),
      m_nodeIds(source->m_nodeIds),
      m_isActive(source->m_isActive),
      m_isDisplayListValid(source->m_isDisplayListValid),
      m_hasSurrogate(source->m_hasSurrogate),
      m_isSurrogate(source->m_isSurrogate) {
  SetObserving(source->IsObserving());
  SetDestroy(source->IsDestroy());
  ShowLike(*source.GetTarget());
}

// A construction surface is made to be worked with, so its copies start hidden.
void PMxBodyNode::ShowLike(const PMxBodyNode& source) {
  // Goes by the use alone, so a construction body of another type is hidden too, while opacity is
  // taken over for surfaces only. Whether the source itself is visible plays no part.
  const bool isVisible = GetUse() != FBx::Construction;
  PushAttr<KWxUserVisibilityAttr>(*this, isVisible);
  if (IsConstructionSurface()) SetOpaque(source.IsOpaque());
}

PMxBodyNode::~PMxBodyNode() {
  // Comes first, while the outline and the display list still exist for whatever reacts to the end
  // of the node.
  Terminate();
  m_outline.reset();
  m_bodyDL.GetBuilder()->ClearCachedSourceMesh();
}

void PMxBodyNode::SetBodyDLSpecialHandlers() {
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  // Judged by the type at the time of the call. A later SetType or SetTypeAndCullMode does not
  // choose the handlers again.
  if (m_subType == Weldment && GetType() == FBx::Solid)
    builder.SetSpecialHandler(WeldBeadSpecialHandler::c_slot, WeldBeadSpecialHandler::Get());
  builder.SetSpecialHandler(DecalSpecialHandler::c_slot, DecalSpecialHandler::Get());
}

void PMxBodyNode::SetTypeAndCullMode(FBx::BodyType type) {
  SetType(type);
  const SmartPtr<TGxPrimAttrStack> faces = m_bodyDL.GetAttributes(BodyGroup::Faces, true);
  // Without a culling attribute in the stack only the type changes.
  if (auto* culling = RSe::Cast<TGxFaceCullingPrimAttr>(faces->Find(TGxPrimitiveAttrType::FaceCulling).get()))
    culling->SetMode(type != FBx::Surface);
}

// --- The modeller's bodies -------------------------------------------------------------------------------------------

void PMxBodyNode::FetchModelerBody() {
  // A surrogate never asks the hook, because its bodies are handed to it by SetSurrogateBodyDL and
  // the hook would look by the model's body instead. If the hook stores nothing, the body stays
  // null and the next query asks again.
  if (m_modelerBody.IsNULL() && !m_isSurrogate && m_body.Value()) c_pExtra->GetModelerBody(this, m_body);
}

const MIxBODY& PMxBodyNode::GetModelerBody() {
  FetchModelerBody();
  return m_modelerBody;
}

void PMxBodyNode::GetModelerBodies(std::vector<MIxBODY>& bodies) {
  FetchModelerBody();
  bodies = m_modelerBodies;
}

MIxBODY PMxBodyNode::GetModelerBody(std::uint32_t nodeId) {
  if (!nodeId) return {};
  FetchModelerBody();
  // An id that is not found gives the size of the list, which the check below turns into a null
  // body. With ids 7, 9, 12 and two bodies, 9 gives the second body, while 12 has place 2 and
  // gives null.
  const std::size_t place = std::ranges::find(m_nodeIds, nodeId) - m_nodeIds.begin();
  return place < std::min(m_nodeIds.size(), m_modelerBodies.size()) ? m_modelerBodies[place] : MIxBODY();
}

std::uint32_t PMxBodyNode::GetNodeId(const MIxBODY& body) {
  if (body.IsNULL()) return 0;
  FetchModelerBody();
  // The reverse of the lookup by id. When the list of ids is empty the smaller size is 0, so the
  // answer is 0 even for the body that the node shows; the id of a single body is in m_nodeId.
  const std::size_t place = std::ranges::find(m_modelerBodies, body) - m_modelerBodies.begin();
  return place < std::min(m_nodeIds.size(), m_modelerBodies.size()) ? m_nodeIds[place] : 0;
}

bool PMxBodyNode::Shows(const MIxBODY& body) {
  FetchModelerBody();
  // For several bodies the list decides, since m_modelerBody holds just one of them.
  return IsMultiBody() ? std::ranges::count(m_modelerBodies, body) > 0 : m_modelerBody == body;
}

bool PMxBodyNode::Shows(std::uint32_t nodeId) const {
  // Needs no fetch, as the ids are stored in the node itself.
  return nodeId == m_nodeId || (IsMultiBody() && std::ranges::count(m_nodeIds, nodeId) > 0);
}

bool PMxBodyNode::GetDLEntities(std::uint32_t nodeId, std::vector<TGxBodyDLEntity*>& entities) const {
  const bool isKnown = nodeId == m_nodeId || std::ranges::count(m_nodeIds, nodeId) > 0;
  // A node of a single body asks its list with 0 instead of the id. An unknown id answers false
  // and leaves the entities untouched.
  return isKnown && m_bodyDL.GetDLEntities(IsMultiBody() ? nodeId : 0, entities);
}

// --- Filling ---------------------------------------------------------------------------------------------------------

void PMxBodyNode::PopulateBodyDL() {
  // Marked before the filling, so that a call of PopulateWhenNeeded from within the hook does not
  // start a second one. The function passed last clears the mark, after which PopulateWhenNeeded
  // fills again.
  m_isDisplayListValid = true;
  const auto fill = [this] {
    FetchModelerBody();  // a modeller may know only the bodies that it was asked for
    c_pExtra->PopulateBodyDL(this);
  };
  CallOrTakeBack(fill, [this] { m_isDisplayListValid = false; });
}

void PMxBodyNode::PopulateWhenNeeded() {
  // A passive node is left alone because it draws what was stored. The qualified call bypasses an
  // override in a derived class.
  if (m_isActive && !m_isDisplayListValid) PMxBodyNode::PopulateBodyDL();
}

void PMxBodyNode::ReFacetBeforeSaving() {
  // Activation has to precede the filling, which PopulateWhenNeeded skips for a passive node.
  if (m_bodyDL.GetBuilder()->KnowsPlaces()) Activate();  // whoever reads what is saved expects ids
  PopulateWhenNeeded();
  m_bodyDL.FillInRequiredDisplayLists();
}

void PMxBodyNode::PrepareForProgramaticSave() {
  // Fills even when the list is valid. The colours follow, because the hook puts its own content
  // in place of what the list holds.
  PMxBodyNode::PopulateBodyDL();
  const GRxColor color = CurrentScheme().GetSecondarySelectionColor();
  m_bodyDL.SetFaceMaterial(GRxMaterial(color), 0);
  m_bodyDL.SetEdgeColor(color, 0);
}

void PMxBodyNode::SetBodyOutline(RSeOwned<PMxBodyOutline> outline) { m_outline = std::move(outline); }
void PMxBodyNode::PopulateBodyOutline(bool flag) { c_pExtra->PopulateBodyOutline(this, flag); }

// --- Surrogates ------------------------------------------------------------------------------------------------------

void PMxBodyNode::SetSurrogateNode(const RSeRef<PMxBodyNode>& surrogate) {
  // An empty reference means that there is to be no surrogate.
  if (!surrogate.HasTarget()) return ClearSurrogateNode();
  m_surrogateNode = surrogate;
  m_hasSurrogate = true;
  surrogate->SetSurrogate();
}

void PMxBodyNode::ClearSurrogateNode() {
  // Touches this node only: the former surrogate keeps its mark and so still asks no hook.
  m_surrogateNode = {};
  m_hasSurrogate = false;
}

void PMxBodyNode::SetSurrogateBodyDL(const std::vector<MIxBODY>& bodies) {
  m_modelerBodies = bodies;
  // An empty list leaves the current body in place and fills from that.
  SetSurrogateBodyDL(bodies.empty() ? m_modelerBody : bodies.front());
}

void PMxBodyNode::SetSurrogateBodyDL(const MIxBODY& body) {
  // The old display list is dropped first, and the new body is stored before the hook is called to
  // fill from it.
  Invalidate(false, Rebuild);
  m_modelerBody = body;
  PopulateBodyDL();
}

// --- Looks -----------------------------------------------------------------------------------------------------------

bool PMxBodyNode::IsOpaque() const {
  const SmartPtr<KWxOpacityAttr> opacity = FindAttr<KWxOpacityAttr>(*this);
  // A body without the attribute does not count as opaque.
  return opacity && opacity->IsOpaque();
}

RSeRef<FWxRenderingStyle> PMxBodyNode::GetColor() const {
  const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(*this);
  return look ? look->GetPartMaterial() : nullptr;
}

void PMxBodyNode::SetColor(RSeRef<FWxRenderingStyle> style) {
  const SmartPtr<TGxAttributeStack> stack = GetAttributeStack();
  if (!stack) return;
  // An attribute that is already there is used again, so repeated calls do not pile up several. An
  // empty style removes it, and GetColor then answers null.
  SmartPtr<PMxPartDrawAttr> look = stack->Find<PMxPartDrawAttr>();
  if (!style.HasTarget()) {
    if (look) stack->Remove(look.get());
  } else {
    if (!look) {
      look = PushAttr<PMxPartDrawAttr>(*this);
      look->SetPriority(1);
    }
    look->SetPartMaterial(style);
    look->SetEdgeMaterial(style);
  }
  SetAttributeStack(stack);
}

bool PMxBodyNode::Extra::SetVisibility(PMxBodyNode* node, RDxNode*, bool visible, bool) {
  const SmartPtr<KWxUserVisibilityAttr> attribute = FindAttr<KWxUserVisibilityAttr>(*node);
  // Answers false before touching anything when there is nothing to change.
  if (!attribute || attribute->IsVisible() == visible) return false;
  KWxUserVisibilityAttr::Show(*attribute, visible);
  return true;
}

// --- Threads ---------------------------------------------------------------------------------------------------------

bool PMxBodyNode::GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread, bool) {
  return ::GetThreadData(index, face, thread);
}

// The leading :: reaches the free function. Without it the name would find this member, which
// would call itself without end; in the functions before and after, whose arguments differ from
// those they pass on, it would not compile.
void PMxBodyNode::ProcessThreadData(const MIxFACE& face, TGxBodyDisplayList& list) { ::ProcessThreadData(face, list); }

bool PMxBodyNode::DrawThreadedFace(const MIxDualCurrency& face, const NMxThreadData* thread,
                                   TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  return ::DrawThreadedFace(m_bodyDL, face, thread, graphics, attributes);
}

// --- As a scene node -------------------------------------------------------------------------------------------------

void PMxBodyNode::FillNodeScenePath(std::uint32_t id, TGxScenePath& path) {
  // Compares with the node's own id only, not with those in m_nodeIds. For another id the path
  // stays as it is.
  if (GetNodeId() == id) path.Push(this);
}

// Gives 2 for a weldment whatever its type, else 1 for a surface and 0 for the rest, the
// comparison being converted to a number.
std::int32_t PMxBodyNode::SecondaryNodeType() const { return m_subType == Weldment ? 2 : GetType() == FBx::Surface; }
