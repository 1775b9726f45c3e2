/*
 * Builds the interface glyphs of a part and turns picked pairs of them into constraints of an
 * assembly. A glyph refers to a logical node: an InterfaceModel with name, kind and grip, or for a
 * composite a plain node, where the members count instead. A session puts attributes on scene
 * nodes that steer what shows, and takes them off again when it ends. SeekPartnerOf stores the
 * first path and starts the search; JoinWith needs that path, makes one constraint for each pair
 * of interfaces and ends the search. The names written into the ends of constraints are what later
 * tells which glyphs to hide.
 */
#include "app/glyphs/Interfaces.h"

#include "app/hooks/GlyphPicks.h"
#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "app/model/Icons.h"
#include "app/model/Part.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/runtime/RSeRow.h"
#include "modelnodes/glyphs/InterfaceAttributes.h"

#include <algorithm>
#include <utility>

RSE_REGISTER_FIELDS(InterfaceModel, RDxNode, RSeField(&Self::name),
                    RSeField(&Self::kind).Within(ConstraintModel::Mate, ConstraintModel::Insert), RSeField(&Self::grip))

namespace {

using Glyph = KWxCompInterfaceNode;

// Null when the path ends in anything else. A composite passes too, since its class derives from
// Glyph.
Glyph* GlyphAt(const TGxScenePath& path) { return RSe::Cast<Glyph>(path.Top().GetTarget()); }

// Its own, or those of its members.
std::vector<const InterfaceModel*> InterfacesOf(Glyph& glyph) {
  // Begins with the glyph itself. Should a composite still be in the list after GetMembers, the
  // cast below drops it, because its logical node is no InterfaceModel.
  Glyph::Members members{&glyph};
  glyph.GetMembers(members);
  std::vector<const InterfaceModel*> interfaces;
  // Members without a target or without a model are left out, so the result can be shorter than
  // the list, or empty. The order is kept, and JoinWith pairs by it.
  for (const RSeRef<Glyph>& member : members)
    if (const auto* model = member.HasTarget() ? RSe::Cast<InterfaceModel>(member->GetLogical().GetTarget()) : nullptr)
      interfaces.push_back(model);
  return interfaces;
}

class InterfaceNodes : public Glyph::Extra {
  bool IsKopletVisibilityEnabled() override { return true; }
  void OnSelected(Glyph*, TGxSelectionContextBase* pick, const OlGePoint3d&) override { PickGlyph(*pick); }

  std::int32_t ImageID(Glyph* glyph, TGxRenderContext* context) override {
    constexpr GRxColor c_color{0.1f, 0.5f, 0.55f, 1};
    // The icons are supplied at the first request only. One object serves all glyphs, so the flag
    // holds for all of them.
    if (!std::exchange(m_hasIcons, true)) {
      for (std::uint32_t kind = 0; kind <= ConstraintModel::Insert; ++kind)
        SupplyIcon(Glyph::c_firstImages[kind], SignOf(ConstraintModel::EKind{kind}), c_color);
      // std::end is one past the array, so index -1 is its last entry, whatever its length.
      SupplyIcon(std::end(Glyph::c_firstImages)[-1], u"+", c_color);  // of composites
    }
    return Extra::ImageID(glyph, context);
  }

  bool m_hasIcons = false;
} s_interfaceNodes;

// Composites have an Extra of their own, so the override for picks has to be repeated here.
class CompositeNodes : public KWxCompositeCompInterfaceNode::Extra {
  void OnSelected(Glyph*, TGxSelectionContextBase* pick, const OlGePoint3d&) override { PickGlyph(*pick); }
} s_compositeNodes;

}  // namespace

// --- In a part -------------------------------------------------------------------------------------------------------

KWxCompInterfaceNode& AddInterface(Part& part, const WString& name, ConstraintModel::EKind kind, const Grip& grip) {
  auto* model = RSe::New<InterfaceModel>(part.Node().GetPart(), name, kind, grip);
  // The kind is handed on by its number, so EKind and EConstraintType must number their kinds
  // alike.
  auto* glyph = RSe::New<Glyph>(&part.Node(), nullptr, model, grip.point, static_cast<Glyph::EConstraintType>(kind));
  part.Node().AddChild(glyph);
  return *glyph;
}

KWxCompInterfaceNode& AddCompositeInterface(Part& part, const OlGePoint3d& at, const Glyph::Members& members) {
  // A plain node, as a composite has no name, kind or grip of its own.
  auto* model = RSe::New<RDxNode>(part.Node().GetPart());
  auto* glyph = RSe::New<KWxCompositeCompInterfaceNode>(&part.Node(), nullptr, model, at);
  // The order of the members matters: JoinWith joins the first with the first of the partner, and
  // so on.
  for (const RSeRef<Glyph>& member : members) glyph->AddMember(member);
  part.Node().AddChild(glyph);
  return *glyph;
}

// --- In an assembly --------------------------------------------------------------------------------------------------

bool KeepInterfacesShown(const Assembly& assembly, std::uint32_t instance, bool shown) {
  AMxComponentInstanceNode* node = assembly.NodeOf(instance);
  if (!node) return false;
  // The old attribute goes first, so that showing twice leaves one and not two. For shown = false
  // this is all there is to do.
  node->DetachAttribute(FindAttr<KWxKopletVisibilityContextAttr>(*node));
  if (shown) node->AttachAttribute(RSe::New<KWxKopletVisibilityContextAttr>(node));
  return true;
}

InterfaceSession::Attached::Attached(TGxSceneNode& node, TGxAttribute* attribute)
    : m_node(&node), m_attribute(attribute) {
  const RSeFailuresDropped dropped;
  node.AttachAttribute(m_attribute);
}

InterfaceSession::Attached::~Attached() {
  const RSeFailuresDropped dropped;
  // The node may have been deleted while the attribute was on it.
  if (m_node.HasTarget()) m_node->DetachAttribute(m_attribute);
}

// Its attributes are made on the heap, since they are not to be stored.
InterfaceSession::InterfaceSession(const Assembly& assembly, const InstanceIds& edited) : m_root(&assembly.Node()) {
  TGxScenePath active = assembly.PathOf(edited);
  // Where the path ends in an instance, the node that it shows is added, so that the path leads to
  // the edited component itself.
  if (const auto* instance = RSe::Cast<TGxInstanceNode>(active.Top().GetTarget()))
    active.Push(instance->InstancedNode());
  auto* role = new PMxPartRoleAttr(PMxPartRoleAttr::Active);
  role->PersistentPath().LocalPath() = active;
  m_role.emplace(assembly.Node(), role);
  HideUsed();
}

// Members are destroyed in reverse order, and each Attached takes its attribute off its node.
InterfaceSession::~InterfaceSession() = default;

void InterfaceSession::Select(std::uint32_t instance) {
  // Comes before the lookup, so an id without a node leaves nothing selected.
  m_selection.reset();
  if (AMxComponentInstanceNode* node = m_root.HasTarget() ? Assembly(*m_root.GetTarget()).NodeOf(instance) : nullptr)
    m_selection.emplace(*node, new KWxKopletSelectionContextAttr);
}

bool InterfaceSession::SeekPartnerOf(const TGxScenePath& picked) {
  const Glyph* glyph = GlyphAt(picked);
  // Only glyphs directly below an instance of the assembly itself count, not those deeper in a
  // subassembly. On false, a search that is already running stays as it was.
  if (!glyph || !m_root.HasTarget() || OccurrenceAlong(picked).size() != 1) return false;
  m_first = picked;
  m_search.emplace(*m_root.GetTarget(), new KWxConstraintInterfaceVisAttribute(glyph->GetInterfaceType(), picked));
  return true;
}

std::vector<RSeRef<ConstraintModel>> InterfaceSession::JoinWith(const TGxScenePath& picked) {
  if (!m_first.IsValid() || !GlyphAt(picked) || OccurrenceAlong(picked).size() != 1) return {};
  const std::uint32_t one = OccurrenceAlong(m_first).front(), other = OccurrenceAlong(picked).front();
  const auto firsts = InterfacesOf(*GlyphAt(m_first)), seconds = InterfacesOf(*GlyphAt(picked));
  // The kinds must agree in number and order: Mate, Insert fits Mate, Insert, but neither Insert,
  // Mate nor Mate alone. Returning here leaves m_first and m_search untouched, so another partner
  // can be picked.
  if (one == other || !std::ranges::equal(firsts, seconds, {}, &InterfaceModel::kind, &InterfaceModel::kind)) return {};

  const Assembly assembly(*m_root.GetTarget());
  const auto endOf = [&](std::uint32_t instance, const InterfaceModel& interface) {
    ConstraintModel::End end = EndAt(assembly, instance, interface.grip);
    // HideUsed passes over ends without a name, so without this the glyph would go on showing.
    end.interface = interface.name;
    return end;
  };
  std::vector<RSeRef<ConstraintModel>> made;
  for (std::size_t i = 0; i < firsts.size(); ++i)
    made.push_back(Constrain(assembly, firsts[i]->kind, endOf(one, *firsts[i]), endOf(other, *seconds[i])));
  // From here JoinWith returns nothing until SeekPartnerOf is called again. HideUsed comes last,
  // since it has to find the new constraints.
  m_first.Clear();
  m_search.reset();
  HideUsed();
  return made;
}

// Starts afresh each time: all hiding attributes come off, then each end that names an interface
// gets its own again. That way interfaces show again once their constraint is gone.
void InterfaceSession::HideUsed() {
  m_used.clear();
  if (!m_root.HasTarget() || !Assembly::HasModel(*m_root.GetTarget())) return;
  for (ConstraintModel* constraint : Assembly(*m_root.GetTarget()).Model().All<ConstraintModel>())
    for (const ConstraintModel::End* end : constraint->Ends())
      if (!end->interface.empty() && end->instance.HasTarget()) Hide(*constraint, *end);
}

// And the composites that it is a member of.
void InterfaceSession::Hide(ConstraintModel& constraint, const ConstraintModel::End& end) {
  TGxScenePath component = Assembly(*m_root.GetTarget()).PathOf({end.instance->Id()});
  const auto* instance = RSe::Cast<AMxComponentInstanceNode>(component.Top().GetTarget());
  if (!instance || !instance->GetComponentNode().HasTarget()) return;
  component.Push(instance->GetComponentNode());
  // When the constraint is erased, Erased runs HideUsed again.
  ObserveChanges(&constraint, this);

  for (Glyph* glyph : ChildrenOf<Glyph>(*instance->GetComponentNode().GetTarget())) {
    // Comparing names is enough, as they are unique within a part. A composite of A and B goes as
    // soon as a constraint uses A alone.
    if (!std::ranges::count(InterfacesOf(*glyph), end.interface, &InterfaceModel::name)) continue;
    auto* hidden = new KWxInterfaceNeverVisibleAttr(&constraint, false, 0);
    hidden->SetUse(true);
    // The path leads through this one instance, so the same glyph below another instance of the
    // part is not meant.
    hidden->PersistentPath().LocalPath() = component;
    hidden->PersistentPath().LocalPath().Push(glyph);
    // m_used is a list because Attached can be neither copied nor moved, which a vector would need
    // in order to grow.
    m_used.emplace_back(*m_root.GetTarget(), hidden);
  }
}
