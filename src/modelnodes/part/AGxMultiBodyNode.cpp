/*
 * Keeps many bodies in one node: a map from entity tags to the collector's references, and one
 * display list that the hook fills from it. Two flags steer the list. Loading leaves the node
 * passive with a valid list, Activate binds that list to the partition, and Invalidate with
 * Rebuild has it filled again by the next PopulateBodyDL. Tags are worked out from the partition,
 * so that has to be set before a body is inserted or looked up.
 */
#include "modelnodes/part/AGxMultiBodyNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FilledOnce.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/services/IFxLevelsOfDetail.h"
#include "host/modeler/bodies/MIxEntityTag.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/CStringArray.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxToleranceList.h"
#include "modelnodes/part/PMxPartNode.h"

#include <ranges>
#include <utility>

template <>
struct RSeRow<AGxMultiBodyNode> {
  using T = AGxMultiBodyNode;
  using Parent = TGxSceneNode;
  using Embedded = std::tuple<TGxBodyDisplayList>;
  static constexpr UTxLiteralStr name = u"AGxMultiBodyNode";
  // The list is kept out of the ordinary cloning because Clone has to fill it first, and then
  // copies it itself.
  static constexpr std::tuple fields{RSeField(&T::m_collector), RSeField(&T::m_partNode), RSeField(&T::m_partition),
                                     RSeField(&T::m_flags), RSeField(&T::m_bodyDL).NotCloned()};
  // The bodies have no container tag in documents, and a copy starts without any.
  static constexpr auto Save = &T::Save;
  static constexpr auto Load = &T::Load;
  static constexpr auto FixPtrs = &T::FixPtrs;
  static constexpr auto PostRestore = &T::InitializeRestored;
  static constexpr auto Clone = &T::Clone;
};
RSE_REGISTER(AGxMultiBodyNode)
KWTG_HOOK(AGxMultiBodyNode, c_pExtra)

AGxMultiBodyNode::AGxMultiBodyNode(RSeRef<PMxPartNode> part, RSeRef<EExCollector> collector)
    : m_collector(collector), m_partNode(part), m_isActive(true) {
  SetUse(FBx::Construction);
  SetType(FBx::Surface);
  // CtorInit runs before the visibility attribute is pushed and the tolerances are set,
  // OpacityInit after both. A hook that looks for either has to use the later call.
  c_pExtra->CtorInit(this);
  KWxUserVisibilityAttr::Show(*PushAttr<AGxVisibilityAttr>(*this), true);
  if (const auto* levels = RSe::Service<IFxLevelsOfDetail>(collector)) {
    TGxToleranceList tolerances;
    levels->GetTolerances(tolerances);
    m_bodyDL.SetMustBeSavedTolerances(tolerances);
  }
  c_pExtra->OpacityInit(this);
  Initialize(collector);
}

// --- Its bodies ------------------------------------------------------------------------------------------------------

std::int32_t AGxMultiBodyNode::TagOf(const MIxBODY& body) const { return MIxEntityTag(m_partition, body).GetNumber(); }
MIxBODY AGxMultiBodyNode::BodyOf(std::int32_t tag) const { return MIxEntityTag(m_partition, tag).GetEntity(); }

void AGxMultiBodyNode::InsertEERef(MIxBODY body, EExRef* reference) { m_bodies.try_emplace(TagOf(body), reference); }

// Null stands for two cases: the body was not inserted, or its reference has no target.
void AGxMultiBodyNode::GetEERef(MIxBODY body, EExRef*& reference) const {
  const auto found = m_bodies.find(TagOf(body));
  reference = found == m_bodies.end() ? nullptr : found->second.GetTarget();
}

void AGxMultiBodyNode::GetAllEERefs(std::vector<EExRef*>& references) const {
  for (const RSeRef<EExRef>& reference : m_bodies | std::views::values)
    if (reference.HasTarget()) references.push_back(reference.GetTarget());
}

void AGxMultiBodyNode::RemoveEERef(MIxBODY body, void (*release)(EExRef*)) {
  // The entry leaves the map before release is called, so the callback finds the node already
  // without this body, while the extracted entry still holds the reference. Unlike
  // RemoveAllEERefs, this does not call the hook's RemoveBody.
  const auto entry = m_bodies.extract(TagOf(body));
  if (entry && release) release(entry.mapped().GetTarget());
}

void AGxMultiBodyNode::RemoveAllEERefs(void (*release)(EExRef*)) {
  for (const auto& [tag, reference] : std::map(m_bodies)) {  // the hook may remove entries too
    // The entries are still in m_bodies while the hook and release run, and go together at the
    // end. Whatever either of them inserts meanwhile goes too.
    c_pExtra->RemoveBody(this, BodyOf(tag));
    if (release) release(reference.GetTarget());
  }
  m_bodies.clear();
}

// --- Entities --------------------------------------------------------------------------------------------------------

void AGxMultiBodyNode::Activate() {
  // The flag is set before the list is activated, so a nested call returns at once. The list's
  // answer then replaces it: after a failure the node is passive again and the next call makes
  // another attempt.
  if (!std::exchange(m_isActive, true)) m_isActive = m_bodyDL.Activate(m_partition);
}

MIxENTITY AGxMultiBodyNode::Activate(const MIxDualCurrency& identity) {
  Activate();
  // The caller's identity is const, so a copy of it is activated.
  return MIxDualCurrency(identity).Activate(m_partition);
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void AGxMultiBodyNode::PopulateBodyDL() {
  // A passive node keeps its loaded list. Rebuild makes the node active and the list invalid
  // together, which gets the next call past both tests.
  if (!m_isActive) return;
  PopulateOnce(m_isDisplayListValid, [this] {
    // The hook adds bodies to what the list holds, so the old content has to go first.
    c_pExtra->ClearDisplayList(this);
    // A tag whose body is gone is passed over but stays in the map.
    for (const std::int32_t tag : m_bodies | std::views::keys)
      if (const MIxBODY body = BodyOf(tag); !body.IsNULL()) PopulateBodyDL(body);
    m_bodyDL.GetBuilder()->CheckActivate();  // passive entities have given way to live ones
  });
}

void AGxMultiBodyNode::PopulateBodyDL(MIxBODY body) { c_pExtra->PopulateBodyDL(this, body); }

// Entities that are about to be replaced need no binding, so the node is active whatever became of them.
void AGxMultiBodyNode::Invalidate(bool deep, std::int32_t code) {
  Observing::Invalidate(deep, code);
  // Other codes, such as the Appearance that SetVisible sends, leave the list valid.
  if (code != Rebuild) return;
  m_isActive = true;
  m_isDisplayListValid = false;
}

void AGxMultiBodyNode::InvalidateAppearance(const std::vector<MIxFACE>& faces) {
  const TGxDisplayList* shown = m_bodyDL.GetBuilder()->GetFaceList();
  // Without faces in the list there is nothing to colour in place, so the whole list is filled
  // anew. This happens for an empty vector too.
  if (!shown || !shown->Size()) return Invalidate(false, Rebuild);
  Activate();
  for (const MIxFACE& face : faces) c_pExtra->ProcessFaceColorData(this, face, m_bodyDL);
  if (!faces.empty()) m_bodyDL.InvalidateCoalesced();
}

void AGxMultiBodyNode::InvalidateAppearance(const std::vector<MIxBODY>& bodies) {
  Activate();
  std::vector<MIxFACE> faces;
  for (const MIxBODY& body : bodies)
    for (const MIxFACE& face : mix::get_all_faces(body)) faces.push_back(face);
  // The test keeps bodies without faces from causing a Rebuild, which the overload for faces may
  // ask for even when it is given none.
  if (!faces.empty()) InvalidateAppearance(faces);
}

// Unlike the overload for faces, this does not fall back on a Rebuild when the list is empty.
void AGxMultiBodyNode::InvalidateAppearance(const std::vector<MIxEDGE>& edges) {
  Activate();
  for (const MIxEDGE& edge : edges) c_pExtra->ProcessEdgeColorData(this, edge, m_bodyDL);
  if (!edges.empty()) m_bodyDL.InvalidateCoalesced();
}

void AGxMultiBodyNode::ReFacetBeforeSaving() {
  // Filled first, so that an active node makes its required lists from the present bodies.
  PopulateBodyDL();
  m_bodyDL.FillInRequiredDisplayLists();
}

void AGxMultiBodyNode::PrepareForProgramaticSave() {
  PopulateBodyDL();
  const GRxColor color = CurrentScheme().GetSecondarySelectionColor();
  m_bodyDL.SetFaceMaterial(GRxMaterial(color), 0);
  m_bodyDL.SetEdgeColor(color, 0);
}

// --- Looks -----------------------------------------------------------------------------------------------------------

bool AGxMultiBodyNode::IsVisible() const {
  const SmartPtr<AGxVisibilityAttr> visibility = FindAttr<AGxVisibilityAttr>(*this);
  return !visibility || visibility->IsVisible();
}

void AGxMultiBodyNode::SetVisible() {
  if (c_pExtra->SetVisibility(this, true)) Invalidate(false, Appearance);
}

void AGxMultiBodyNode::SetInvisible() {
  if (c_pExtra->SetVisibility(this, false)) Invalidate(false, Appearance);
}

bool AGxMultiBodyNode::Extra::SetVisibility(AGxMultiBodyNode* node, bool visible) {
  const SmartPtr<AGxVisibilityAttr> visibility = FindAttr<AGxVisibilityAttr>(*node);
  // A node without the attribute counts as visible, and this default cannot hide it, as none is
  // pushed here. False for an unchanged state also spares the caller an Appearance invalidation.
  if (!visibility || visibility->IsVisible() == visible) return false;
  KWxUserVisibilityAttr::Show(*visibility, visible);
  return true;
}

bool AGxMultiBodyNode::IsOpaque() const {
  const SmartPtr<KWxOpacityAttr> opacity = FindAttr<KWxOpacityAttr>(*this);
  return opacity && opacity->IsOpaque();
}

void AGxMultiBodyNode::SetOpaque(bool opaque) {
  if (IsOpaque() == opaque || !GetAttributeStack()) return;
  // An attribute that is there is changed in place. One is pushed only to make the node opaque:
  // without an attribute IsOpaque is false, so a request for false has already returned above.
  if (const SmartPtr<KWxOpacityAttr> opacity = FindAttr<KWxOpacityAttr>(*this)) opacity->SetOpaque(opaque);
  else PushAttr<KWxOpacityAttr>(*this, opaque)->SetPriority(1);
  Invalidate(false, Appearance);
}

// --- Documents and descriptions --------------------------------------------------------------------------------------

void AGxMultiBodyNode::Save(RSeStream& stream) {
  // The count comes first, then the pairs in rising order of tag, and Load must read them the same
  // way. Tags 7 and 12 give 2, 7, reference, 12, reference.
  stream.Write(static_cast<std::uint32_t>(m_bodies.size()));
  for (const auto& [tag, reference] : m_bodies) {
    stream.Write(tag);
    stream.Write(reference);
  }
}

void AGxMultiBodyNode::Load(RSeStream& stream) {
  std::uint32_t count = 0;
  for (stream.Read(count); count > 0; --count) {
    std::int32_t tag = 0;
    RSeRef<EExRef> reference;
    stream.Read(tag);
    stream.Read(reference);
    m_bodies.try_emplace(tag, reference);
  }
  // Passive with a valid list: the node draws what was stored and asks nothing of the partition
  // until it is activated.
  m_isActive = false;
  m_isDisplayListValid = true;
}

void AGxMultiBodyNode::FixPtrs(RSeMetaContext& context) {
  // The map is not among the registered fields, so its references have to be fixed here.
  for (RSeRef<EExRef>& reference : m_bodies | std::views::values) context.AddrVector().Fix(reference);
}

// The copy has none of the bodies, so it could not fill its list by itself.
UTxResult AGxMultiBodyNode::Clone(AGxMultiBodyNode* copy, RSeCloneCommander* commander) {
  PopulateBodyDL();
  RSeCodec<TGxBodyDisplayList>::Clone(m_bodyDL, copy->m_bodyDL, *commander);
  // Were it not marked valid, the copy would, once active, clear this list and fill it from its
  // empty map.
  copy->m_isDisplayListValid = true;
  return {};
}

void AGxMultiBodyNode::AddToDump(CStringArray& lines) {
  Observing::AddToDump(lines);
  m_bodyDL.AddToDump(lines);
  lines.Add(u"Entity types");
  lines.Add(m_bodyDL.GetBuilder()->EntityTypesAreOK() ? u"ok" : u"#### ERROR! ####");
  lines.Add(u"AGxMultiBodyNode info");
  lines.Add(u"(still in design)");
}

void AGxMultiBodyNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { m_bodyDL.AddToXML(xml); });
}
