/*
 * Keeps a drawing view's bodies in two places that must agree: the lists that own them, sorted by
 * kind, and the raster children that merely refer to them for drawing and picking. AddBody files a
 * new body, PopulateHLRRasterNode refills an emptied child from the owning lists, and the
 * DeleteBodies overloads empty a child before they free what it refers to. Questions about style,
 * placement and colour go to the hook c_pExtra. Extra's own answers about the sheet come from the
 * nearest DLxSheetInstanceNode above the view.
 */
#include "drawingviews/view/DLxHLRViewNode.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/DLxSheetInstanceNode.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRRasterNode.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/core/Describe.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/retained/TGxRenderDataUtil.h"
#include "host/utility/Held.h"

#include <algorithm>

KWTG_HOOK(DLxHLRViewNode, c_pExtra)

std::int32_t DLxHLRViewNode::m_globalStyleRevCounter = 0;

// --- Life ------------------------------------------------------------------------------------------------------------

DLxHLRViewNode::DLxHLRViewNode() { InitializeTransientData(); }

DLxHLRViewNode::DLxHLRViewNode(RSeRef<DLxViewInstance> view) : DLxViewNode(view) { InitializeTransientData(); }

DLxHLRViewNode::DLxHLRViewNode(const RSeStream* stream) : DLxViewNode(stream) { m_isRestoring = true; }

// The bodies go before the transient data because DeleteBodies needs the raster children alive, to
// make them forget the display lists that it is about to delete.
DLxHLRViewNode::~DLxHLRViewNode() {
  LeaveRetainedScene();
  DeleteBodies(m_faceList);
  DeleteBodies(m_referenceBodyList);
  DeleteBodies(m_bodiesOfOtherKinds);
  TerminateTransientData();
}

void DLxHLRViewNode::InitializeTransientData() {
  InitializeRasterNode();
  ClearSceneBoxes();
}

void DLxHLRViewNode::TerminateTransientData() {
  TerminateRasterNode(true);
  ClearSceneBoxes();
}

// --- What the hook answers -------------------------------------------------------------------------------------------

bool DLxHLRViewNode::IsRasterView() const { return c_pExtra->IsRasterView(*this); }
bool DLxHLRViewNode::IsPreview() const { return c_pExtra->IsPreview(*this); }
bool DLxHLRViewNode::IsOverlay() { return c_pExtra->IsOverlay(this); }
bool DLxHLRViewNode::IsRefBodyShaded() const { return c_pExtra->IsRefBodyShaded(this); }
bool DLxHLRViewNode::IsNoAHLCompute() const { return c_pExtra->IsNoAHLCompute(*this); }
bool DLxHLRViewNode::IsRefAndNonRefTreatmentSeparate() { return c_pExtra->IsRefAndNonRefTreatmentSeparate(this); }
bool DLxHLRViewNode::IsDeferredUpdateDocument() const { return c_pExtra->IsDeferredUpdateDocument(this); }
bool DLxHLRViewNode::IsCached() { return c_pExtra->IsCached(this); }
bool DLxHLRViewNode::LoadCachedGraphics() { return c_pExtra->LoadCachedGraphics(this); }
DLxViewEnums::EViewStyleEnumValue DLxHLRViewNode::GetViewStyle() { return c_pExtra->GetViewStyle(this); }
double DLxHLRViewNode::GetReferenceDataCullPercent() const { return c_pExtra->GetReferenceDataCullPercent(*this); }
const WString& DLxHLRViewNode::GetBrowserViewName() const { return c_pExtra->GetBrowserViewName(*this); }
OlGeMatrix3d DLxHLRViewNode::GetPlacementXform() { return c_pExtra->GetViewPlacementXform(this); }
OlGeMatrix3d DLxHLRViewNode::GetViewModelXform(bool scaled) { return c_pExtra->GetViewModelXform(this, scaled); }
GRxColor DLxHLRViewNode::GetBackgroundColor() { return c_pExtra->GetChromaKey(this); }
RSeRef<FBxLayerStyle> DLxHLRViewNode::GetVisibleEdgeStyle() { return c_pExtra->GetVisibleEdgeStyle(this); }
RSeRef<FBxLayerStyle> DLxHLRViewNode::GetHiddenEdgeStyle() { return c_pExtra->GetHiddenEdgeStyle(this); }
RSeRef<FBxLayerStyle> DLxHLRViewNode::GetReferenceBodyEdgeStyle() { return c_pExtra->GetReferenceBodyEdgeStyle(this); }

DLxViewEnums::EViewReferenceDataState DLxHLRViewNode::GetReferenceDataState() {
  return c_pExtra->GetReferenceDataState(this);
}

void DLxHLRViewNode::GetSheetInfo(double& zMax, double& zMin, double& width, double& height) {
  c_pExtra->GetSheetInfo(this, zMax, zMin, width, height);
}

bool DLxHLRViewNode::GetViewInfo(double& value1, double& value2, double& value3, double& value4, double& scale) {
  return c_pExtra->GetViewInfo(this, value1, value2, value3, value4, scale);
}

// Both conditions must hold: the context is printing, and the pass at hand is PrintViews2. A null
// context counts as no print pass, so IsShaded then rests on the hook alone.
bool DLxHLRViewNode::IsLinePrintPass(const TGxGraphicsContext* graphics) {
  return graphics && graphics->TestFlagAny(TGxGraphicsContext::Printing) && graphics->IsDrawingPrintPass(PrintViews2);
}

bool DLxHLRViewNode::IsShaded(TGxGraphicsContext* graphics) {
  return !IsLinePrintPass(graphics) && c_pExtra->IsShaded(this);
}

// A view may stand below another one. Parents form no circle.
static DLxSheetInstanceNode* SheetOf(const TGxSceneNode& view) {
  // Starts at the parent, not at the view itself, and stops at the nearest sheet. Null means that
  // the view hangs below none.
  for (TGxGroupNode* above = view.GetParent().GetTarget(); above; above = above->GetParent().GetTarget())
    if (auto* sheet = RSe::Cast<DLxSheetInstanceNode>(above)) return sheet;
  return nullptr;
}

void DLxHLRViewNode::Extra::GetSheetInfo(DLxHLRViewNode* view, double& zMax, double& zMin, double& width,
                                         double& height) {
  DLxSheetInstanceNode* sheet = SheetOf(*view);
  // Without a sheet the four outputs are left as they came, so a caller has to give them sensible
  // values first.
  if (!sheet) return;
  zMax = sheet->GetSheetZMax();
  zMin = sheet->GetSheetZMin();
  width = sheet->GetSheetWidth();
  height = sheet->GetSheetHeight();
}

GRxColor DLxHLRViewNode::Extra::GetChromaKey(DLxHLRViewNode* view) {
  DLxSheetInstanceNode* sheet = SheetOf(*view);
  return sheet ? sheet->GetSheetColor() : GRxColor(1, 1, 1, 1);
}

// --- Its documents ---------------------------------------------------------------------------------------------------

GRxColor DLxHLRViewNode::GetHighlightColor() { return DLxDisplayListUtils::GetPreSelectionColor(Logical()); }

// Prefers the document that stands behind a member representation, the factory's or the one for
// editing, and falls back to the representation's own. The own document is asked for with
// OnlyIfLoaded, so the answer may be null even for a valid representation.
FWxSceneDoc* DLxHLRViewNode::GetModelDoc(UFRxRep* representation) {
  if (!representation) return nullptr;
  FWxSceneDoc* own = representation->SceneDoc(UFRxDocument::OnlyIfLoaded);
  FWxSceneDoc* behind = nullptr;
  if (representation->IsiComponentMemberRep())
    behind = SVxDocUtil::GetFactorySceneDoc(representation, UFRxDocument::MayLoad);
  else if (representation->IsLODMemberRep()) behind = SVxDocUtil::GetEditingLODMemberDoc(representation->Document());
  return behind ? behind : own;
}

TGxSpatialDBBridge* DLxHLRViewNode::GetSpatialDBBridge() {
  return TGxRenderDataUtil::GetSpatialDBBridge(RSe::Service<IFxDocument>(this));
}

// --- Its bodies ------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::AddBody(RSeRef<DLxBodySurrogateRef> body, const OlGeMatrix3d& transform, std::int32_t visibilityId,
                             std::int32_t kind, bool listFlag, bool isOccluder, bool onlyUnlessShaded) {
  const bool isOfModel = kind == DLxViewEnums::ModelBody || kind == DLxViewEnums::SeparatelyBoundedBody;
  const bool isReference = kind == DLxViewEnums::ReferenceBody;
  // Model and reference bodies are saved with the view; a body of any other kind gets an owner
  // that keeps it out of the document.
  const RSe::Owner owner = isOfModel || isReference ? RSe::Owner(this) : RSe::Unsaved(this);
  auto* list = RSe::New<DLxBodyDisplayList>(owner, this, body, transform, kind, listFlag);

  // A child that was emptied gets all bodies at once when it is next needed: with this one alone it would count as
  // full.
  const auto enter = [&](BodyLists& lists, DLxHLRRasterNode* child) {
    // The test for an empty vector must come before push_back, as it asks whether this is the
    // first body. With three bodies listed and the child emptied, a fourth goes into the vector
    // alone, and PopulateHLRRasterNode later adds all four. With none listed, the first goes into
    // both at once.
    if (child && (child->IsPopulated() || lists.empty())) child->AddBody(list, kind);
    lists.push_back(list);
  };
  if (isOfModel) {
    // Both flags apply to model bodies alone; for the other kinds the two arguments have no
    // effect.
    list->SetFlags(list->GetFlags() | (isOccluder ? DLxBodyDisplayList::Occludes : 0u) |
                   (onlyUnlessShaded ? DLxBodyDisplayList::OnlyUnlessShaded : 0u));
    enter(m_faceList, m_rasterNode.GetTarget());
  } else if (isReference) {
    enter(m_referenceBodyList, m_referenceRasterNode.GetTarget());
  } else {
    m_bodiesOfOtherKinds.push_back(list);
  }
  m_bodyDisplayListVisibilityMap[list] = visibilityId;
  SetViewFlag(HasContent);
}

void DLxHLRViewNode::DeleteBodies(BodyLists& lists) {
  // The address tells which member was passed, and so which child has to let go. This comes before
  // the deletion, or the child would be left referring to freed lists.
  if (&lists == &m_faceList && m_rasterNode.GetTarget()) m_rasterNode->RemoveAll();
  if (&lists == &m_referenceBodyList && m_referenceRasterNode.GetTarget()) m_referenceRasterNode->RemoveAll();
  // The exchange empties the member before the first delete, so code that runs during a deletion
  // finds no half-deleted vector. The map entry goes first too, while its key still refers to a
  // living list.
  for (const RSeRef<DLxBodyDisplayList>& list : std::exchange(lists, {})) {
    m_bodyDisplayListVisibilityMap.erase(list);
    delete list.GetTarget();
  }
}

// Ends the model and reference bodies, and marks the view as having no content and awaiting new
// bodies. Those in m_bodiesOfOtherKinds are left alone.
void DLxHLRViewNode::DeleteBodies() {
  RemoveAllBodies();
  DeleteBodies(m_faceList);
  DeleteBodies(m_referenceBodyList);
  UnsetViewFlag(HasContent);
  SetViewFlag(BodiesAreNew);
}

// The owning lists stay as they are, so PopulateHLRRasterNode can fill the children again from
// them.
void DLxHLRViewNode::RemoveAllBodies() {
  ClearSceneBoxes();
  TerminateRasterNode(false);
}

// Turning it on gives up the view's own bodies, while turning it off brings none back: it clears
// the flag and asks for a rebuild. This does not itself clear HasContent, as DeleteBodies() does.
void DLxHLRViewNode::UseParent(bool on) {
  if (!on) {
    UnsetViewFlag(UsesParent);
    return Invalidate(false, Rebuild);
  }
  SetViewFlag(UsesParent);
  DeleteBodies(m_faceList);
  DeleteBodies(m_referenceBodyList);
  Invalidate(false, false, Rebuild);
  SetViewFlag(BodiesAreNew);
}

bool DLxHLRViewNode::HasReferenceData() {
  return m_referenceRasterNode.GetTarget() && m_referenceRasterNode->IsPopulated();
}

std::int32_t DLxHLRViewNode::GetBodyDisplayListVisibilityID(RSeRef<DLxBodyDisplayList> list) {
  // Uses find rather than the index operator, which would insert an entry with id 0 for an unknown
  // list.
  const auto found = m_bodyDisplayListVisibilityMap.find(list);
  return found == m_bodyDisplayListVisibilityMap.end() ? -1 : found->second;
}

std::int32_t DLxHLRViewNode::IsBodyVisible(RSeRef<DLxBodySurrogate> body) {
  return m_bodyVisibilityMap.empty() || m_bodyVisibilityMap.contains(body);
}

// Goes by the id that DLxHLRRasterNode::AddBody writes into a list, not by the item's type. Null
// items are skipped, and a SeparatelyBoundedBody does not count, although AddBody files it among
// the model bodies.
bool DLxHLRViewNode::HasBodyDL(const std::vector<RSeRef<TGxDisplayListItem>>& items) {
  return std::ranges::any_of(items, [](const RSeRef<TGxDisplayListItem>& item) {
    if (!item.GetTarget()) return false;
    const auto kind = static_cast<std::int32_t>(item->GetId());
    return kind == DLxViewEnums::ModelBody || kind == DLxViewEnums::ReferenceBody;
  });
}

// --- Its children ----------------------------------------------------------------------------------------------------

void DLxHLRViewNode::InitializeRasterNode() {
  const RSe::Owner owner = RSe::Unsaved(this);
  m_rasterNode.Reset(RSe::New<DLxHLRRasterNode>(owner, this, DLxViewEnums::ModelBody));
  m_referenceRasterNode.Reset(RSe::New<DLxHLRRasterNode>(owner, this, DLxViewEnums::ReferenceBody));
  InitializeRasterNode3D();
}

// With `destroy` false the children survive empty, ready for a refill; with true they are released
// as well. They are emptied in both cases, since the bodies belong to the view and outlast them.
void DLxHLRViewNode::TerminateRasterNode(bool destroy) {
  for (DLxHLRRasterNode* child : {m_rasterNode.GetTarget(), m_referenceRasterNode.GetTarget()})
    if (child) child->RemoveAll();
  ClearRasterNode3D();
  if (!destroy) return;
  m_rasterNode.Reset();
  m_referenceRasterNode.Reset();
  m_rasterNode3D.Reset();
}

void DLxHLRViewNode::PopulateHLRRasterNode() {
  // Has to run before the vectors are read below: bodies that it loads would otherwise miss this
  // refill.
  PopulateHLRRasterNode3D();  // which may load the bodies first, from cached graphics
  if (m_rasterNode.GetTarget() && !m_rasterNode->IsPopulated())
    PopulateHLRRasterNode(m_faceList, DLxViewEnums::ModelBody);
  // The tests for a filled child keep bodies from being added twice. HasReferenceData is also
  // false when there is no reference child, and the overload then passes over the whole list.
  if (!HasReferenceData()) PopulateHLRRasterNode(m_referenceBodyList, DLxViewEnums::ReferenceBody);
}

void DLxHLRViewNode::PopulateHLRRasterNode(const BodyLists& lists, std::int32_t kind) {
  const bool isOfModel = kind == DLxViewEnums::ModelBody;
  DLxHLRRasterNode* child = (isOfModel ? m_rasterNode : m_referenceRasterNode).GetTarget();
  for (const RSeRef<DLxBodyDisplayList>& list : lists) {
    if (!child || !list.GetTarget()) continue;
    // m_faceList mixes kinds, so a SeparatelyBoundedBody keeps its own as id, while a list marked
    // KindNotAsked is entered as ModelBody. Reference bodies all get the kind that was passed.
    const bool keepsKind = isOfModel && list->GetKind() != DLxViewEnums::KindNotAsked;
    child->AddBody(list, keepsKind ? list->GetKind() : kind);
  }
}

// A view that is neither raster nor shaded needs no bodies in its children and is valid at once.
// Otherwise a child must be filled wherever its vector has entries: three model bodies with an
// emptied child make the answer false, while an empty reference vector asks nothing of its child.
bool DLxHLRViewNode::IsRasterNodeValid(TGxGraphicsContext* graphics) {
  if (!IsRasterView() && !IsShaded(graphics)) return true;
  const bool hasModelBodies = m_rasterNode.GetTarget() && m_rasterNode->IsPopulated();
  return (m_faceList.empty() || hasModelBodies) && (m_referenceBodyList.empty() || HasReferenceData());
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

void DLxHLRViewNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSpatialDLNode::Dump_Attributes(attrs);
  // Reads the member rather than GetPersistentShadedModelBBox, so a dump does not set off the
  // computation of a box. An empty box is written as two default points instead of its raw
  // corners.
  const BBox& box = m_persistentShadedModelBBox;
  attrs.AddAttr(u"BBox_LL", box.IsEmpty() ? OlGePoint3d() : box.min);
  attrs.AddAttr(u"BBox_UR", box.IsEmpty() ? OlGePoint3d() : box.max);
}

static WString NameOf(DLxViewEnums::EViewStyleEnumValue style) {
  switch (style) {
    case DLxViewEnums::eWireframe:
      return u"eWireframe";
    case DLxViewEnums::eHiddenLine:
      return u"eHiddenLine";
    case DLxViewEnums::eHiddenLineRemoved:
      return u"eHiddenLineRemoved";
  }
  return u"none";
}

void DLxHLRViewNode::AddToXML(TGxXMLContext* xml) const {
  xml->Level(XmlName::Node, u"DLxHLRViewNode", [&] {
    {
      // The inner block limits sorting to what the base class writes; it is off again before the
      // member element below.
      const Opened sorting([&] { xml->sortDisplayLists(true); }, [&] { xml->sortDisplayLists(false); });
      DLxAnnotationInstanceNode::AddToXML(xml);
    }
    const auto member = xml->NewElement(XmlName::Member);
    xml->Attribute(XmlName::Name, u"m_eViewStyle");
    xml->Attribute(XmlName::Type, XmlName::Enum);
    // The cast is needed because the hook takes a non-const view, while this method is const.
    xml->Text(NameOf(c_pExtra->GetViewStyle(const_cast<DLxHLRViewNode*>(this))));
  });
}
