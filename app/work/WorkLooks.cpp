/*
 * Decides how work features look, and hides them by kind and role, through attributes on scene
 * nodes. Dress copies colour and dashes from a feature to its own node; SwitchOff hangs an
 * invisible attribute of the same class higher up, with a priority that lets it outweigh the looks
 * below. WithClassOf picks the class for both, so they have to agree on it. For an occurrence
 * deeper in an assembly the switch sits on the root and carries the path of instance ids.
 */
#include "app/work/WorkLooks.h"

#include "app/assembly/OccurrenceLooks.h"
#include "app/model/Features.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/work/KWxUCSNode.h"

#include <concepts>
#include <type_traits>

// The stored class that says the same as A of one occurrence inside a sub-assembly.
template <class A>
struct InOccurrence;

// Declares the stored class, maps A to it through InOccurrence, and registers the assembly and the
// ids as fields, so that a saved switch still knows its occurrence.
#define IN_OCCURRENCE(T, A)                          \
  class T : public AtOccurrence<A> {                 \
    RSE_CLASS(T)                                     \
   public:                                           \
    using AtOccurrence::AtOccurrence;                \
  };                                                 \
  template <>                                        \
  struct InOccurrence<A> : std::type_identity<T> {}; \
  RSE_REGISTER_FIELDS(T, A, RSeField(&Self::m_assembly), RSeField(&Self::m_ids))
// Each class that WithClassOf can pass needs an entry here; without one, SwitchOff does not
// compile, because InOccurrence has no general definition.
IN_OCCURRENCE(OccurrencePlanes, KWxWorkPlaneAttribute)
IN_OCCURRENCE(OccurrenceOriginPlanes, KWxOriginWorkPlaneAttribute)
IN_OCCURRENCE(OccurrenceSystemPlanes, KWxUCSWorkPlaneAttribute)
IN_OCCURRENCE(OccurrenceAxes, KWxWorkAxisAttribute)
IN_OCCURRENCE(OccurrenceOriginAxes, KWxOriginWorkAxisAttribute)
IN_OCCURRENCE(OccurrenceSystemAxes, KWxUCSWorkAxisAttribute)
IN_OCCURRENCE(OccurrencePoints, KWxWorkPointAttribute)
IN_OCCURRENCE(OccurrenceOriginPoints, KWxOriginWorkPointAttribute)
IN_OCCURRENCE(OccurrenceSystemPoints, KWxUCSWorkPointAttribute)
IN_OCCURRENCE(OccurrenceSystems, KWxUCSAttribute)

namespace {

template <class Ordinary, class OfOrigin, class OfSystem, class F>
void WithClassOf(WorkRole role, F use) {
  // The class travels as an empty tag. One branch runs, but `use` is compiled for all three
  // classes and must accept each.
  if (role == WorkRole::OfOrigin) use(std::type_identity<OfOrigin>());
  else if (role == WorkRole::OfSystem) use(std::type_identity<OfSystem>());
  else use(std::type_identity<Ordinary>());
}

// Calls `use` with the class of attribute that such features heed.
template <class F>
void WithClassOf(WorkKind kind, WorkRole role, F use) {
  // The list supplies three classes per kind, in the order ordinary, origin, system.
  switch (kind) {
#define WORK_FEATURE(Kind, Node, CachedNode, ...) \
  case WorkKind::Kind:                            \
    return WithClassOf<__VA_ARGS__>(role, use);
#include "framework/attributes/WorkFeatures.def"
    case WorkKind::System:
      // The role makes no difference here.
      return use(std::type_identity<KWxUCSAttribute>());
  }
}

// --- Looks -----------------------------------------------------------------------------------------------------------

GRxLineStyle LineStyleOf(const WorkFeature& feature) {
  constexpr std::uint16_t c_dashes = 0x07FF;
  GRxLineStyle style;
  // Without dashes the default style is returned, and setting that clears dashes from an attribute
  // that had them.
  if (feature.IsDashed()) style.SetCustomPattern(1, c_dashes);
  return style;
}

void SetLook(KWxWorkPlaneAttribute& look, const WorkFeature& plane) {
  const FWxColorScheme& scheme = CurrentScheme();
  // Only red, green and blue are the feature's own. The alpha comes from the scheme, so even an
  // opaque red plane lets the model show through.
  GRxColor seeThrough = plane.Color();
  seeThrough.alpha = scheme.GetWorkPlaneColor().alpha;
  look.SetPlaneMaterial(GRxMaterial(seeThrough));
  look.SetPlaneLineStyle(LineStyleOf(plane));
}

void SetLook(KWxWorkAxisAttribute& look, const WorkFeature& axis) {
  look.SetAxisMaterial(GRxMaterial(axis.Color()));
  look.SetAxisLineStyle(LineStyleOf(axis));
}

void SetLook(KWxWorkPointAttribute& look, const WorkFeature& point) {
  // A point has no line to dash, so IsDashed is ignored.
  look.SetPointMaterial(GRxMaterial(point.Color()));
}

// --- Switches --------------------------------------------------------------------------------------------------------

// Takes the node's switches of exactly that class away, as far as they pass the test.
template <class Switch, class Test>
void DetachSwitches(TGxSceneNode& node, Test test) {
  // Gathered first and detached afterwards, because detaching changes the stack that is being
  // walked. Comparing the meta leaves derived classes alone, which a cast would not.
  std::vector<SmartPtr<TGxAttribute>> found;
  if (const SmartPtr<TGxAttributeStack> stack = node.GetAttributeStack())
    for (const SmartPtr<TGxAttribute>& attribute : *stack)
      if (attribute->GetMeta() == RSeMeta<Switch>::Get() && test(static_cast<Switch&>(*attribute)))
        found.push_back(attribute);
  for (const SmartPtr<TGxAttribute>& attribute : found) node.DetachAttribute(attribute);
}

template <class Switch, class... A>
void AttachSwitch(TGxSceneNode& node, A&&... arguments) {
  constexpr std::int32_t c_aboveLooks = 1;
  auto* off = RSe::New<Switch>(&node, std::forward<A>(arguments)...);
  // Being invisible is the effect of a switch and also the mark that tells it from a look of the
  // same class.
  off->SetVisibility(false);
  off->SetPriority(c_aboveLooks);
  node.AttachAttribute(off);
}

}  // namespace

void Dress(TGxSceneNode& node, const WorkFeature& feature) {
  // Runs at each change of the feature, so an attribute already there is reused rather than
  // stacked. The inner test keeps out the class of coordinate systems, for which there is no
  // SetLook.
  WithClassOf(feature.Kind(), feature.Role(), [&]<class A>(std::type_identity<A>) {
    if constexpr (std::derived_from<A, WorkFeatureAttribute>) {
      SmartPtr<A> look = FindAttr<A>(node);
      if (!look) look = PushAttr<A>(node);
      // The colour {0, 0, 0, 0} stands for the scheme's, so setting it gives up a colour of one's
      // own.
      look->SetUseColorScheme(feature.Color() == WorkFeature::c_ofScheme);
      SetLook(*look, feature);
    }
  });
}

// Parts are watched; an assembly has to be told.
void SwitchOff(TGxSceneNode& above, WorkKind kind, WorkRole role, bool off) {
  if (const auto* assembly = RSe::Service<AssemblyModel>(&above)) assembly->Announce({AssemblyChange::Looks});
  WithClassOf(kind, role, [&]<class A>(std::type_identity<A>) {
    // Old switches go in either case: switching off twice leaves one, switching on leaves none.
    // Visible attributes of this class are looks and stay.
    DetachSwitches<A>(above, [](const A& attribute) { return !attribute.GetVisibility(); });
    if (off) AttachSwitch<A>(above);
  });
}

bool SwitchOff(const Assembly& assembly, const InstanceIds& occurrence, WorkKind kind, WorkRole role, bool off) {
  // An instance directly in the assembly, such as {3}, has a node to carry the switch; the other
  // overload announces the change. A longer path such as {3, 7} goes on to the root.
  if (AMxComponentInstanceNode* own = occurrence.size() == 1 ? assembly.NodeOf(occurrence[0]) : nullptr) {
    SwitchOff(*own, kind, role, off);
    return true;
  }
  // An unknown occurrence is refused before any attribute changes.
  if (assembly.PathOf(occurrence).Empty()) return false;
  const RDxPassiveOccPath ids(occurrence);
  AMxAssmNode& root = assembly.Node();
  WithClassOf(kind, role, [&]<class A>(std::type_identity<A>) {
    using Switch = typename InOccurrence<A>::type;
    // The root holds the switches of many occurrences, so the ids are compared: showing the planes
    // of {3, 7} leaves those of {3, 8} hidden.
    DetachSwitches<Switch>(root, [&](const Switch& attribute) { return attribute.Ids().InstanceIds() == occurrence; });
    if (off) AttachSwitch<Switch>(root, RSeRef<AMxAssmNode>(&root), ids);
  });
  assembly.Model().Announce({AssemblyChange::Looks});
  return true;
}
