/*
 * Builds the triad of a user's coordinate system and keeps it in step with its RDxUCS. The
 * constructor sets the matrix, lets the hook fill in its data, and then builds three arms in the
 * node's own frame, so that m_matrix alone places them. Later changes come in through Invalidate,
 * which refreshes the hook's cache and then the items; UpdateDisplay and ResizeDisplay let the
 * hook change the items and then tell the scene. The RSeRow rows describe the stored fields, and
 * BeforeSave lets the hook refresh its cache before they are written.
 */
#include "sketchnodes/work/KWxUCSNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "sketchnodes/work/WorkGlyphs.h"

using namespace workglyph;

template <>
struct RSeRow<KWxUCSAttribute> {
  using Parent = TGxOccSpecAttribute;
  using Embedded = std::tuple<GRxMaterial, GRxLineStyle>;  // named in documents, though none is stored
  static constexpr UTxLiteralStr name = u"KWxUCSAttribute";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&KWxUCSAttribute::m_isVisible).Since(1),
                                     RSeField(&KWxUCSAttribute::m_useColorScheme).Since(1)};
};
RSE_REGISTER(KWxUCSAttribute)

template <>
struct RSeRow<KWxUCSNode> {
  using Parent = TGxDisplayListNode;
  using N = KWxUCSNode;
  static constexpr UTxLiteralStr name = u"KWxUCSNode";
  static constexpr std::uint16_t version = 4;
  // Each field begins with version 4, the current one. An older record fills none of them, so the
  // members keep their initial values, m_bStoredFlag being false.
  static constexpr std::tuple fields{RSeField(&N::m_component).Since(4), RSeField(&N::m_ucs).Since(4),
                                     RSeField(&N::m_nodeId).Since(4), RSeField(&N::m_matrix).Since(4),
                                     RSeField(&N::m_bStoredFlag).Since(4)};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(KWxUCSNode)
KWTG_HOOK(KWxUCSNode, c_pExtra)

void KWxUCSAttribute::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { XmlMember(xml, u"m_bVisible", m_isVisible); });
}

KWxUCSNode::KWxUCSNode(RSeRef<RDxComponent> component, RSeRef<RDxUCS> ucs, const OlGeMatrix3d& matrix)
    : Observing(component), m_ucs(ucs), m_bStoredFlag(true) {
  m_matrix = matrix;
  c_pExtra->InitializeData(this);
  c_pExtra->UpdateCache(this, WorkCacheReason::Changed);
  c_pExtra->SetupAttributes(this);
  Initialize(ucs);
  if (ucs.HasTarget()) c_pExtra->SetVisible(ucs);
  PushAttr<KWxUserVisibilityAttr>(*this);
  BuildDisplayList(OlGeMatrix3d::kIdentity, m_displayList, true, component, ucs);  // the node's matrix places it
}

// There is no component and no coordinate system yet, so the hook's UpdateCache has to cope with
// an empty GetUCS.
KWxUCSNode::KWxUCSNode() : m_bStoredFlag(true) { c_pExtra->UpdateCache(this, WorkCacheReason::Changed); }

// Terminate must run here, while m_ucs still exists; by the time a base destructor runs, the
// members of this class are gone.
KWxUCSNode::~KWxUCSNode() { Terminate(); }

RSeRef<KWxUCSNode> KWxUCSNode::BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document, RSeRef<RDxUCS> ucs,
                                              const OlGeMatrix3d& matrix, bool flag) {
  return c_pExtra->BuildSceneNode(component, document, ucs, matrix, flag);
}

KWxUCSAttribute* KWxUCSNode::FindAttribute(TGxAttributeStack* stack) {
  return stack ? stack->Find<KWxUCSAttribute>().get() : nullptr;
}

bool KWxUCSNode::GetEditTargetScenePath(TGxScenePath& path) const { return c_pExtra->GetEditTargetScenePath(path); }

namespace {

struct TriadArm {
  OlGeVector3d axis;
  GRxColor color;
  const char16_t* letter;
  OlGeVector3d writing;
};

// With the axis (1,0,0) at the origin, the line ends at x = 0.667 and the letter stands at x =
// 1.3. The cone gets the same shaft value as the line, so head and line stay matched when it is
// changed.
void AddArm(TGxDisplayList& list, const OlGePoint3d& origin, const TriadArm& arm, std::int32_t font) {
  constexpr float shaft = 0.6666666f, headRadius = 0.125f, letterDistance = 1.3f, glow = 0.25f, shininess = 20;
  constexpr std::int32_t centred = 4;
  const GRxColor& color = arm.color;

  auto* head = RSe::New<TGxDisplayListCone>(&list, origin, arm.axis, 1.0f, shaft, headRadius);
  // A quarter of the colour glows by itself: red (1,0,0) gives an emissive (0.25,0,0), so the head
  // keeps its hue where no light falls.
  const GRxColor emissive(glow * color.red, glow * color.green, glow * color.blue, 1);
  Push<TGxColorMaterialPrimAttr>(*head, GRxMaterial(color, color, emissive, GRxColor(1, 1, 1, 1), shininess), c_own);
  list.Add(head);

  auto* line = RSe::New<TGxDisplayListLine>(&list, origin, origin + arm.axis * shaft);
  Push<TGxColorMaterialPrimAttr>(*line, color, c_own);
  list.Add(line);

  const OlGePoint3d place = origin + arm.axis * letterDistance;
  auto* letter = RSe::New<TGxDisplayListText>(&list, arm.letter, place, arm.writing);
  Push<TGxColorMaterialPrimAttr>(*letter, color, c_own);
  Push<TGxBillboardPrimAttr>(*letter, place, c_own);
  letter->SetHotSpot(centred);
  letter->SetTextStyle(font);
  list.Add(letter);
}

}  // namespace

void KWxUCSNode::BuildDisplayList(const OlGeMatrix3d& matrix, RSeRef<TGxDisplayList> list, bool withProxy,
                                  RSeRef<RDxComponent> component, RSeRef<RDxUCS> ucs) {
  // Adds to the list without emptying it, so a second call on the same list would leave two triads
  // there. The component and the coordinate system matter only with withProxy.
  if (!list.HasTarget()) return;
  TGxDisplayList& triad = *list.GetTarget();
  OlGePoint3d origin;
  OlGeVector3d x, y, z;
  matrix.getCoordSystem(origin, x, y, z);
  PushSolidLines(triad, 3);
  const std::int32_t font = CreateFontID(u"KQGDT", 0.26f, false, false, false, 1);
  AddArm(triad, origin, {x, {1, 0, 0, 1}, u"X", OlGeVector3d::kXAxis}, font);
  AddArm(triad, origin, {y, {0, 1, 0, 1}, u"Y", OlGeVector3d::kXAxis}, font);
  AddArm(triad, origin, {z, {0, 0, 1, 1}, u"Z", OlGeVector3d::kZAxis}, font);
  PushScreenSize(triad, origin);
  PushInFront(triad);
  if (withProxy) Tie(list, RSe::New<KWxUCSProxy>(list, component, ucs));
}

std::int32_t KWxUCSNode::CreateFontID(const WString& face, float height, bool bold, bool italic, bool underlined,
                                      float aspect) {
  using Font = GRxTextStyleTemplate;
  Font font{.faceName = face, .height = height, .weight = bold ? Font::c_bold : Font::c_normal, .aspect = aspect};
  if (italic) font.style |= Font::Italic;
  if (underlined) font.style |= Font::Underlined;
  TGxTextStyleManager* styles = TGxSceneManager::Get()->GetTextStyleManager();
  std::int32_t id = -1;
  // Looks for an equal style first, so that building many triads does not add the same style again
  // and again; Exists puts the id it finds into its second argument.
  if (styles->Exists(font, id)) return id;
  id = styles->GetAvailableId();
  return styles->AddStyle(id, font) == Added ? id : -1;
}

void KWxUCSNode::UpdateDisplay() {
  c_pExtra->UpdateDisplay(m_displayList, m_component, m_ucs, this);
  // This must be the base's Invalidate: the node's own calls UpdateDisplay and would never return.
  Observing::Invalidate(false, Geometry);
}

void KWxUCSNode::ResizeDisplay(BBox box) {
  c_pExtra->ResizeDisplay(box, m_ucs, this);
  Observing::Invalidate(false, Geometry);
}

void KWxUCSNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  Observing::Select(context);
}

void KWxUCSNode::Invalidate(bool deep, std::int32_t code) {
  Observing::Invalidate(deep, code);
  c_pExtra->UpdateCache(this, code == Appearance ? WorkCacheReason::Appearance : WorkCacheReason::Changed);
  // This tells the base a second time, now with Geometry, even when the code was Appearance.
  UpdateDisplay();
}

void KWxUCSNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

bool KWxUCSNode::IsVisible(TGxSceneContext* context) {
  const SmartPtr<KWxUCSAttribute> attribute = FindAttr<KWxUCSAttribute>(context);
  // Without an attribute for this context the triad is visible.
  return !attribute || attribute->GetVisibility();
}

void KWxUCSNode::BeforeSave(RSeStream&) { c_pExtra->UpdateCache(this, WorkCacheReason::Saving); }
