/*
 * Holds the parts that show a T-spline body and joins them: the top list, the spatial index, the
 * entity map, the faceter and the builder that works on them all. Content calls go to the builder,
 * drawing to the renderer and picking to the selector, and the latter two share that same builder.
 * The parts refer to each other by plain pointers, so they live and end together with this object.
 */
#include "bodydl/tspline/TGxTSBodyDisplayList.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/tspline/NeverStored.h"
#include "host/platform/CStringArray.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxXMLContext.h"

KWTG_REGISTER_NEVER_STORED(TGxTSBodyDisplayList, RSeVMeta, using Embedded = std::tuple<TGxTSBodyDLBuilder>)

TGxTSBodyDisplayList::TGxTSBodyDisplayList(bool faceterMode)
    : m_top(RSe::New<TGxDisplayList>(this)), m_faceter(faceterMode) {
  // Runs in the constructor's body, when all members exist, because it hands out their addresses.
  Wire();
  m_top->PushAttribute(RSe::New<TGxDepthPriorityPrimAttr>(m_top.get(), 3, 1));
  m_builder.SetDisplayList(m_top.get());
}

// No top list is made here, so code that uses it must allow for null, as Dump_Children and
// AddToXML do.
TGxTSBodyDisplayList::TGxTSBodyDisplayList(const RSeStream* stream) : RSeVMeta(stream), m_builder(stream) { Wire(); }

// The merged lists refer to items of the top list, so they go first.
TGxTSBodyDisplayList::~TGxTSBodyDisplayList() { m_builder.InvalidateCoalesced(); }

void TGxTSBodyDisplayList::Wire() {
  m_builder.SetSpatialDB(&m_spatialDB);
  m_builder.SetEntityMap(&m_entityMap);
  m_builder.SetFaceter(&m_faceter);
  // Builder and faceter need each other, so this link closes the circle.
  m_faceter.SetBuilder(&m_builder);
}

void TGxTSBodyDisplayList::SetBody(const TSxBODY& body) {
  // Any body noted before empties the list, even when the same one is set again. Nothing is
  // cleared on the first call, so items added before it stay. Callers therefore set the body first
  // and add its faces, edges and vertices afterwards.
  if (!m_body.IsNULL()) m_builder.ClearAll();
  m_body = body;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

bool TGxTSBodyDisplayList::DrawFace(const TSxENTITY& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  return m_renderer.Draw(face, graphics, attributes, 0);
}

bool TGxTSBodyDisplayList::DrawEdge(const TSxENTITY& edge, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const std::uint32_t options = DisplayPreferences().GetFacetingOptions();
  if (!(options & TGxDisplayPreferences::EdgesLeaveRefaceting)) SetRefacetAtWill(GetRefacetAtWill());
  return m_renderer.Draw(edge, graphics, attributes, 0);
}

bool TGxTSBodyDisplayList::DrawSilhouettes(const TSxENTITY& face, TGxGraphicsContext* graphics,
                                           TGxPrimAttrCtx* attributes) {
  // Goes through the same single-entity drawing as DrawFace, with the silhouette bit as the mode,
  // and likewise returns false for a face that is not in the list.
  return m_renderer.Draw(face, graphics, attributes, BodyDrawMask::Silhouettes);
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

void TGxTSBodyDisplayList::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  RSeVMeta::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  const auto add = [&](const WString& heading, TGxDisplayList* list) {
    // The merged lists may not exist, and a restored object has no top list; such headings are
    // left out.
    if (!list) return;
    auto* entry = new RSeTempDumpObj(heading);
    entry->Add(list);
    children.push_back(entry);
  };
  add(u"[DisplayList]", m_top.get());
  add(u"[CoalescedFaceDL]", m_builder.GetCoalescedFaceDL());
  add(u"[CoalescedEdgeDL]", m_builder.GetCoalescedEdgeDL());
}

void TGxTSBodyDisplayList::AddToDump(CStringArray& lines) {
  lines.Add(u"size");
  lines.Add(Format(u"%d bytes", static_cast<std::int32_t>(GetMeta()->Size())));
  m_builder.AddLevelsToDump(lines);
  lines.Add(u"To add:");
  lines.Add(u"TSpline BODY info, spatial DB info");
}

void TGxTSBodyDisplayList::AddToXML(TGxXMLContext* xml) const {
  const auto element = xml->Level(u"bodydl", u"TGxTSBodyDisplayList");
  for (const TGxDisplayList* list : {m_top.get(), m_builder.GetCoalescedFaceDL(), m_builder.GetCoalescedEdgeDL()})
    if (list) list->AddToXML(xml);
}

// Checks the builder first, then that the top list and the entity map agree in both directions.
bool TGxTSBodyDisplayList::IsConsistent() const {
  bool isSound = m_builder.IsConsistent();
  std::int32_t count = 0;
  ForEachEntity<TGxTSBodyDLEntity>(m_top.get(), [&](TGxTSBodyDLEntity& entity) {
    ++count;
    std::vector<TGxTSBodyDLEntity*> items;
    m_entityMap.Find(entity.GetEntity(), items);
    // Exactly one match: zero means the map has lost the item, two that it was added twice.
    isSound = isSound && std::count(items.begin(), items.end(), &entity) == 1;
  });
  // Catches map entries with no item in the list: 5 entries against 4 items counted gives false,
  // although each of the 4 was found.
  return isSound && m_entityMap.Size() == count;
}
