/*
 * Draws, measures, dumps and restores the wireframes of features, and ends them when their model
 * object goes. A single-feature outline holds wires and a box itself, while composite and assembly
 * outlines hold plain pointers to others and pass Draw and GetBox on to them, each with its place.
 * Geometry and the places in an assembly come from the hooks. News of the model object arrives
 * through OnEvent, which asks the component node to remove the outline, or through Erased, which
 * releases it from its owner and then deletes it.
 */
#include "framework/outlines/PMxFeatureOutline.h"

#include "framework/core/Registry.h"
#include "framework/outlines/KWxComponentNode.h"
#include "framework/outlines/OutlineBudget.h"
#include "framework/outlines/PMxFeatureOutlineCollector.h"
#include "host/framework/model/PartObjects.h"

template <>
struct RSeRow<PMxFeatureOutline> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"PMxFeatureOutline";
  static constexpr UTxGUID guid{0x209F851F, 0x11D4, 0x3807, {0x60, 0x00, 0xB1, 0xB7, 0xB0, 0x35, 0xF1, 0xB0}};
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&PMxFeatureOutline::m_node), RSeField(&PMxFeatureOutline::m_type),
                                     RSeField(&PMxFeatureOutline::m_flags)};
  static constexpr auto LoadMigrate = &PMxFeatureOutline::LoadMigrate;
};
RSE_REGISTER(PMxFeatureOutline)

template <>
struct RSeRow<PMxSingleFeatureOutline> {
  using Parent = PMxFeatureOutline;
  static constexpr UTxLiteralStr name = u"PMxSingleFeatureOutline";
  static constexpr UTxGUID guid{0xA94779E0, 0x11D4, 0x3806, {0x60, 0x00, 0xB1, 0xB7, 0xB0, 0x35, 0xF1, 0xB0}};
  static constexpr std::tuple fields{RSeField(&PMxSingleFeatureOutline::m_model),
                                     RSeField(&PMxSingleFeatureOutline::m_box),
                                     RSeField(&PMxSingleFeatureOutline::m_wires)};
  // The stream constructor observes nothing, so a restored outline subscribes to its model object
  // here, once m_model has been loaded. The composite and assembly rows do the same.
  static constexpr auto PostRestore = &PMxSingleFeatureOutline::PostRestore;
};
RSE_REGISTER(PMxSingleFeatureOutline)
KWTG_HOOK(PMxSingleFeatureOutline, c_pExtra)

template <>
struct RSeRow<PMxCompositeFeatureOutline> {
  using Parent = PMxFeatureOutline;
  static constexpr UTxLiteralStr name = u"PMxCompositeFeatureOutline";
  static constexpr UTxGUID guid{0x7DFC2448, 0x11D4, 0x61A0, {0x10, 0x00, 0xC8, 0x95, 0xBB, 0xA6, 0x47, 0xB5}};
  static constexpr std::tuple fields{RSeField(&PMxCompositeFeatureOutline::m_members).Followed().NotCloned(),
                                     RSeField(&PMxCompositeFeatureOutline::m_model)};
  static constexpr auto PostRestore = &PMxCompositeFeatureOutline::PostRestore;
};
RSE_REGISTER(PMxCompositeFeatureOutline)
KWTG_HOOK(PMxCompositeFeatureOutline, c_pExtra)

template <>
struct RSeRow<AMxAssemblyFeatureOutline> {
  using Parent = PMxFeatureOutline;
  static constexpr UTxLiteralStr name = u"AMxAssemblyFeatureOutline";
  static constexpr UTxGUID guid{0x5FA87956, 0x4912, 0x3CDC, {0x90, 0x09, 0xF9, 0xBF, 0xBB, 0x41, 0x20, 0xDF}};
  static constexpr std::tuple fields{RSeField(&AMxAssemblyFeatureOutline::m_members).Followed().NotCloned(),
                                     RSeField(&AMxAssemblyFeatureOutline::m_model)};
  static constexpr auto PostRestore = &AMxAssemblyFeatureOutline::PostRestore;
};
RSE_REGISTER(AMxAssemblyFeatureOutline)
KWTG_HOOK(AMxAssemblyFeatureOutline, c_pExtra)

PMxFeatureOutline::PMxFeatureOutline(RSeRef<KWxComponentNode> node, RSeRef<RSeIDed> model, EFeatureType type)
    : m_node(node), m_type(type) {
  Observe(model);
}

// Does not call Observe, so an outline made for a collector gets no events of its model object. A
// later SetOwner does not subscribe it either.
PMxFeatureOutline::PMxFeatureOutline(PMxFeatureOutlineCollector* collector, EFeatureType type)
    : m_collector(collector), m_type(type) {}

void PMxFeatureOutline::Observe(RSeRef<RSeIDed> model) { RSeNotifier::NotifyOnEventTo(model, 0, this); }

// Setting one kind of owner clears the other, so that Erased releases the outline from its present
// owner only. The former owner is not told here; it must have let go of the outline before.
void PMxFeatureOutline::SetOwner(RSeRef<KWxComponentNode> node) {
  m_node = node;
  m_collector = nullptr;
}

void PMxFeatureOutline::SetOwner(PMxFeatureOutlineCollector* collector) {
  m_node = {};
  m_collector = collector;
}

bool PMxFeatureOutline::OnEvent(const RSeEvent* event) {
  // Fetched before the outline can be deleted. After DeleteFeatureOutline no member may be
  // touched, which is why the method ends with a constant. Without a node, SubjectGoes has no
  // effect.
  KWxComponentNode* node = m_node.GetTarget();
  if (event->Event() == RSeEvent::DropSubject) RSeNotifier::EraseObserverOf(event->Subject(), this);
  else if (event->Event() == RSeEvent::SubjectGoes && node)
    node->DeleteFeatureOutline(RSeRef<RDxNode>(event->Subject()), false);  // may delete this outline
  return true;
}

// The model object went, and the application left its outline.
void PMxFeatureOutline::Erased(void*) {
  if (!HasSubject()) return;
  // Release comes before delete: the node owns its outlines and would otherwise delete this one a
  // second time, and other outlines may still list it as a member.
  if (KWxComponentNode* node = m_node.GetTarget()) node->ReleaseFeatureOutline(this);
  if (m_collector) m_collector->ReleaseFeatureOutline(this);
  delete this;
}

void PMxFeatureOutline::LoadMigrate(RSeStream& stream) {
  // The type takes one byte in this layout, though EFeatureType is 16 bits wide; reading the wider
  // type would swallow a byte of what follows. The flags are not read and stay 0.
  std::uint8_t type;
  stream.Read(m_node);
  stream.Read(type);
  m_type = static_cast<EFeatureType>(type);
}

void PMxFeatureOutline::Dump_Attributes(RSeDumpAttrs& attrs) {
  // Indexed by the value of EFeatureType, so the order must follow the enum: 3 gives
  // RectangularPattern. A value of 12 or more, which a loaded byte can hold, has no entry and adds
  // no attribute.
  constexpr const char16_t* types[] = {
      u"General",      u"SingleHole",      u"MultiHole",         u"RectangularPattern",
      u"PolarPattern", u"MirrorPattern",   u"GeneralComposite",  u"Flange",
      u"Face",         u"GeneralAssembly", u"DerivedOccurrence", u"SketchDrivenPattern"};
  RSeVMeta::Dump_Attributes(attrs);
  if (m_type < std::size(types)) attrs.AddAttr(u"FeatureType", types[m_type]);
  if (IsComposited()) attrs.AddAttr(u"Flags", u"Composited");
  if (IsSurfaceFeature()) attrs.AddAttr(u"Flags", u"Surface");
  if (IsAssemblyFeature()) attrs.AddAttr(u"Flags", u"AssemblyFeature");
}

void PMxFeatureOutline::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  RSeVMeta::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  DumpSection(children, u"[ComponentNode]", {m_node.Target()});
  for (const RSeRef<RSeIDed>& subject : Subjects()) DumpSection(children, u"[Observed]", {subject.Target()});
}

void PMxFeatureOutline::DumpSection(std::list<IDumpObj*>& children, const WString& heading,
                                    const std::vector<IDumpObj*>& objects) {
  // Held here until it proves to have content: with nothing but null objects it is destroyed on
  // return, otherwise release hands it to the list.
  auto section = std::make_unique<RSeTempDumpObj>(heading);
  bool isEmpty = true;
  for (IDumpObj* object : objects)
    if (object) section->Add(object), isEmpty = false;
  if (!isEmpty) children.push_back(section.release());
}

// --- Outlines with members

void PMxMemberOutline::Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) {
  // Nested outlines open budgets of their own but spend from the outermost. A null member costs a
  // visit too, as Spend is asked first. At 16 points a visit, a whole budget of 8,000,000 reaches
  // at most 500,000 members; the rest are skipped.
  OutlineBudget budget;
  for (PMxFeatureOutline* member : m_members)
    if (budget.Spend() && member) member->Draw(context, matrix * PlaceOf(*member), cache);
}

BBox PMxMemberOutline::GetBox() const {
  // Members beyond the budget are left out, so the box then covers only those that were visited.
  OutlineBudget budget;
  BBox box;
  for (const PMxFeatureOutline* member : m_members)
    if (budget.Spend() && member) box.Extend(member->GetBox().TransformedBy(PlaceOf(*member)));
  return box;
}

void PMxMemberOutline::DumpMembers(std::list<IDumpObj*>& children) const {
  // Builds a vector of IDumpObj pointers from the range of members; DumpSection passes over the
  // null ones.
  DumpSection(children, u"[FeatureOutlines]", {m_members.begin(), m_members.end()});
}

// --- Of a single feature

PMxSingleFeatureOutline::PMxSingleFeatureOutline(RSeRef<KWxComponentNode> node, RSeRef<RDxFeature> feature,
                                                 const BBox& box, const std::vector<OlGeCurve3d*>& curves,
                                                 const std::vector<std::vector<OlGePoint3d>>& polylines,
                                                 EFeatureType type)
    : OutlineOf(node, feature, type), m_box(box), m_wires(curves, polylines) {}

void PMxSingleFeatureOutline::SetGeometry(WireGeometry wires, const BBox& box) {
  m_wires = std::move(wires);
  m_box = box;
}

void PMxSingleFeatureOutline::Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) {
  if (m_wires.IsEmpty() && !m_box.IsEmpty()) WireGeometry::Box(m_box).Draw(context, matrix);
  else m_wires.Draw(context, matrix, cache);
}

void PMxSingleFeatureOutline::BuildDisplayList(RSeRef<TGxDisplayList> list, const OlGeMatrix3d* matrix) const {
  // The box does not stand in for missing wires here, as it does in Draw.
  m_wires.AddTo(list, matrix);
}

void PMxSingleFeatureOutline::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  OutlineOf::Dump_Children(kind, name, children);
  if (kind == AllChildren) DumpSection(children, u"[Feature]", {m_model.Target()});
}

// --- Of a composite feature

bool PMxCompositeFeatureOutline::HasMember(PMxFeatureOutline* outline) { return c_pExtra->HasMember(this, outline); }

// Asking has a side effect: a member is marked as composited when it is found. The mark is only
// ever set, so it remains when the outline later leaves m_members.
bool PMxCompositeFeatureOutline::Extra::HasMember(PMxCompositeFeatureOutline* composite, PMxFeatureOutline* outline) {
  if (!composite->Shows(outline)) return false;
  outline->SetComposited();
  return true;
}

void PMxCompositeFeatureOutline::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  OutlineOf::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  DumpSection(children, u"[CompositeFeature]", {m_model.Target()});
  DumpMembers(children);
}

// --- Of a feature of an assembly

OlGeMatrix3d AMxAssemblyFeatureOutline::GetParticipantTransform(RSeRef<RDxFeature> participant) const {
  return c_pExtra->GetParticipantTransform(this, participant);
}

OlGeMatrix3d AMxAssemblyFeatureOutline::PlaceOf(const PMxFeatureOutline& member) const {
  // A composite or assembly outline returns an empty feature, so for such a member the hook is
  // asked with an empty reference.
  return GetParticipantTransform(member.GetFeature());
}

void AMxAssemblyFeatureOutline::BuildDisplayList(RSeRef<TGxDisplayList> list, const OlGeMatrix3d* matrix) const {
  // No budget applies here, unlike in Draw: each member that is not null adds its items. The
  // matrix is handed on untouched and may be null.
  for (const PMxFeatureOutline* member : m_members)
    if (member) member->BuildDisplayList(list, matrix);
}

void AMxAssemblyFeatureOutline::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  OutlineOf::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  DumpSection(children, u"[AssemblyFeature]", {m_model.Target()});
  DumpMembers(children);
}
