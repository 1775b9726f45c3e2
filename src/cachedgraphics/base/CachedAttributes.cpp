/*
 * Gives a cached scene node the look of the live node it stands for, by attaching, changing or
 * detaching attributes on it. The copying functions look up the live attribute and leave the rest
 * to CopyOrRemoveAttr, except for work features, which are cloned by exact class. A colour is
 * shown through a transient copy of the style, which a self-deleting observer ties to the node.
 * Switches travel as bits: KindsSwitchedOffBy and SwitchesInForce turn attributes into bits,
 * SwitchOffBelow turns bits into attributes, and the numbering comes from ForEachSwitch.
 */
#include "cachedgraphics/base/CachedAttributes.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/styles/FWxMaterialStyle.h"
#include "modelnodes/part/ModelAttributes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "sketchnodes/work/WorkFeatureNode.h"

#include <type_traits>
#include <typeinfo>
#include <vector>

namespace {

constexpr std::int32_t c_colorPriority = 1;

// --- Colour ----------------------------------------------------------------------------------------------------------

// Ends a node's copy of a style when the node goes, and itself when either does.
class StyleCopyKeeper final : RSeObjectObserver {
 public:
  // One keeper listens to both objects and has no other owner; the first of the two to go calls
  // Erased, which ends it.
  static void Keep(RSeRef<FWxRenderingStyle> copy, const TGxSceneNode& node) {
    auto* keeper = new StyleCopyKeeper(copy);
    RSeNotifier::NotifyOnEventTo(&node, {}, keeper);
    RSeNotifier::NotifyOnEventTo(copy, {}, keeper);
  }

 private:
  explicit StyleCopyKeeper(RSeRef<FWxRenderingStyle> copy) : m_copy(copy) {}

  void Erased(void*) override {
    // The reference is saved first because `delete this` destroys m_copy. The keeper goes before
    // the style since it listens to that too, and deleting the style first would call Erased again
    // from within. When the style itself was what went, there is no target left to delete.
    const RSeRef<FWxRenderingStyle> copy = m_copy;
    delete this;
    if (copy.HasTarget()) copy->Delete();
  }

  RSeRef<FWxRenderingStyle> m_copy;
};

// The application may have given the node a style of a document, which is not ours to change or delete.
bool IsCopy(const RSeRef<FWxRenderingStyle>& style) { return style.GetTargetSegment() == RSe::TransientSegment(); }

// What the node is to show in place of `shown`, which may be empty.
RSeRef<FWxRenderingStyle> CopyFor(const TGxSceneNode& node, FWxRenderingStyle& style, RSeRef<FWxRenderingStyle> shown) {
  // With an equal name the object stays the same and at most its contents are overwritten, so its
  // keeper goes on serving and references to it hold.
  if (shown.HasTarget() && shown->GetStyleName() == style.GetStyleName()) {
    if (IsCopy(shown) && *shown.GetTarget() != style) *shown.GetTarget() = style;  // it was edited since
    return shown;
  }
  if (IsCopy(shown)) shown->Delete();
  const RSeRef<FWxRenderingStyle> copy =
      FWxRenderingStyle::CreateStyle(RSe::TransientSegment(), style.GetStyleName(), 0, &style);
  StyleCopyKeeper::Keep(copy, node);
  return copy;
}

void RemoveColor(TGxSceneNode& node) {
  const SmartPtr<PMxPartDrawAttr> attribute = FindAttr<PMxPartDrawAttr>(node);
  if (!attribute) return;
  // Detached first, so that the node does not show a deleted style; the smart pointer keeps the
  // attribute readable afterwards.
  node.DetachAttribute(attribute);
  if (const RSeRef<FWxRenderingStyle> shown = attribute->GetPartMaterial(); IsCopy(shown)) shown->Delete();
}

// Tells what SwitchOffBelow has attached from switches of the application, which stay.
struct OwnSwitch {
  std::uint32_t kind;
};

// --- Copying ---------------------------------------------------------------------------------------------------------

// Brings the target's attribute of class A in line with `source`, which may be null.
template <class A, class Source, class Make, class Set>
void CopyOrRemoveAttr(TGxSceneNode& target, const SmartPtr<Source>& source, Make make, Set set) {
  const SmartPtr<A> own = FindAttr<A>(target);
  // Leaves before `make` and `set` are called, so these may read the source without a check.
  if (!source) return target.DetachAttribute(own);

  const SmartPtr<A> attribute = own ? own : SmartPtr<A>(make());
  set(*attribute);
  // Value and priority are complete before the node hears of the attribute, be it by the
  // notification or by attaching.
  attribute->SetPriority(source->GetPriority());
  if (own) target.NotifyAttributeChanged(*own);
  else target.AttachAttribute(attribute);
}

// The strongest for the node as a whole, not for something below it. Null without.
template <class A>
SmartPtr<A> AttrForAllOf(const TGxSceneNode& node) {
  TGxScenePath path;
  path.Push(&node);
  TGxAttributesInForce inForce;
  inForce.Push(path, node.Attributes());
  return static_cast<A*>(inForce.Find(typeid(A)));
}

template <class Exact>
SmartPtr<TGxAttribute> CloneAs(const WorkFeatureAttribute& source, const TGxSceneNode& owner) {
  // Compares the exact dynamic class. A SwitchedOff<A> is therefore no A here, and no derived
  // object is cut down to its base by the assignment below.
  if (typeid(source) != typeid(Exact)) return nullptr;
  const SmartPtr<Exact> clone = RSe::New<Exact>(RSe::Unsaved(&owner));
  *clone = static_cast<const Exact&>(source);
  return clone;
}

// Null for one of a class that is in no row.
SmartPtr<TGxAttribute> CloneWorkFeatureAttribute(const WorkFeatureAttribute& source, const TGxSceneNode& owner) {
  // Each row of the .def file expands to three attempts, and once one has succeeded `!clone` skips
  // the rest.
  SmartPtr<TGxAttribute> clone;
#define WORK_FEATURE(Kind, Node, CachedNode, Attribute, OriginAttribute, UCSAttribute) \
  if (!clone) clone = CloneAs<Attribute>(source, owner);                               \
  if (!clone) clone = CloneAs<OriginAttribute>(source, owner);                         \
  if (!clone) clone = CloneAs<UCSAttribute>(source, owner);
#include "framework/attributes/WorkFeatures.def"
  return clone;
}

void RemoveWorkFeatureAttributes(TGxSceneNode& node) {
  if (!node.Attributes()) return;
  // Walks a copy of the stack, since detaching changes the stack itself. What SwitchOffBelow
  // attached may be a work feature attribute too, but is left for that function to take back.
  for (const SmartPtr<TGxAttribute>& attribute : std::vector(node.Attributes()->begin(), node.Attributes()->end()))
    if (dynamic_cast<const WorkFeatureAttribute*>(attribute.get()) && !dynamic_cast<const OwnSwitch*>(attribute.get()))
      node.DetachAttribute(attribute);
}

const FWxMaterialStyle* DefaultMaterial(FWxSceneDoc* document) {
  const auto* styles = RSe::Find<IFxStyles>(FWx::InterfaceSet(document));
  const FBxStylesManager* manager = styles ? styles->GetStylesManager() : nullptr;
  const FWxStylesCollection* all = manager ? manager->GetCollection(FBxStylesManager::c_MaterialCollection) : nullptr;
  return all ? RSe::Cast<FWxMaterialStyle>(all->GetDefaultStyle()) : nullptr;
}

// --- Switches --------------------------------------------------------------------------------------------------------

// Calls `use` with each class of switches that cached leaves heed, and its bit. New ones come last.
template <class F>
void ForEachSwitch(F use) {
  // Bits follow the order of the calls: 1, 2, 4 and 8 for the four classes named here, then three
  // per row of the .def file, 16, 32 and 64 for the first. Inserting or reordering would change
  // the meaning of bits already stored. 32 bits have room for nine rows, as 4 + 27 = 31.
  std::uint32_t kind = 1;
  const auto next = [&]<class... A>(std::type_identity<A>... classes) { ((use(classes, kind), kind <<= 1), ...); };
  next(std::type_identity<KWxSketchNodeVisAttribute>(), std::type_identity<KWxSketch3dNodeVisAttribute>(),
       std::type_identity<KWxCnstrSurfaceVisAttribute>(), std::type_identity<KWxGlobalWeldVisibilityAttribute>());
#define WORK_FEATURE(Kind, Node, CachedNode, Attribute, OriginAttribute, UCSAttribute) \
  next(std::type_identity<Attribute>(), std::type_identity<OriginAttribute>(), std::type_identity<UCSAttribute>());
#include "framework/attributes/WorkFeatures.def"
}

// In look-ups it counts as its base.
template <class A>
class SwitchedOff final : public A, public OwnSwitch {
 public:
  explicit SwitchedOff(std::uint32_t kind) : OwnSwitch{kind} {
    constexpr std::int32_t c_aboveLooks = 1;
    this->SetVisibility(false);
    this->SetPriority(c_aboveLooks);
  }
  // KindsSwitchedOffBy asks this and so counts the object as an A, while typeid, as CloneAs uses
  // it, still tells the two apart.
  const std::type_info& GetTypeId() const override { return typeid(A); }
};

}  // namespace

void SetNodeColor(RSeRef<TGxSceneNode> node, RSeRef<FWxRenderingStyle> style) {
  TGxSceneNode* target = node.GetTarget();
  if (!target) return;
  if (!style.GetTarget()) return RemoveColor(*target);

  const SmartPtr<PMxPartDrawAttr> own = FindAttr<PMxPartDrawAttr>(*target);
  const SmartPtr<PMxPartDrawAttr> attribute = own ? own : SmartPtr<PMxPartDrawAttr>(RSe::New<PMxPartDrawAttr>(target));
  const RSeRef<FWxRenderingStyle> former = attribute->GetPartMaterial();
  // Compared by content, as the node may hold a copy and not the caller's object. The edges must
  // show the same style, or the attribute is set anew.
  const bool staysAsItIs =
      former.HasTarget() && attribute->GetEdgeMaterial() == former && *former.GetTarget() == *style.GetTarget();
  if (staysAsItIs) return;  // as in most refreshes, which then leave the occurrence's drawing alone

  // This may delete the former style, so both materials are replaced before views are told.
  const RSeRef<FWxRenderingStyle> shown = CopyFor(*target, *style.GetTarget(), former);
  attribute->SetPartMaterial(shown);
  attribute->SetEdgeMaterial(shown);
  if (own) return target->NotifyAttributeChanged(*own);
  attribute->SetPriority(c_colorPriority);
  target->AttachAttribute(attribute);
}

void SetNodeUserVisibility(RSeRef<TGxSceneNode> node, bool visible) {
  TGxSceneNode* target = node.GetTarget();
  if (!target) return;
  const SmartPtr<KWxUserVisibilityAttr> own = FindAttr<KWxUserVisibilityAttr>(*target);
  if (visible) target->DetachAttribute(own);
  else if (!own)
    target->AttachAttribute(RSe::New<KWxUserVisibilityAttr>(target, KWxUserVisibilityAttr::c_hiddenFirmly, false));
}

void GetNodeUserVisibility(RSeRef<TGxSceneNode> node, bool& visible) {
  const TGxSceneNode* target = node.GetTarget();
  if (target && FindAttr<KWxUserVisibilityAttr>(*target)) visible = KWxUserVisibilityAttr::IsNodeUserVisible(node);
}

void CopyOpacityAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> source) {
  if (!target.GetTarget() || !source.GetTarget()) return;
  const auto live = FindAttr<KWxOpacityAttr>(*source.GetTarget());
  CopyOrRemoveAttr<KWxOpacityAttr>(
      *target.GetTarget(), live, [&] { return RSe::New<KWxOpacityAttr>(target); },
      [&](KWxOpacityAttr& own) { own.SetOpaque(live->IsOpaque()); });
}

void CopyTransparencyAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> source) {
  if (!target.GetTarget() || !source.GetTarget()) return;
  const auto live = AttrForAllOf<KWxBodyTransparencyAttr>(*source.GetTarget());
  // The 1.f given at creation does not last: the setter writes the live value before the attribute
  // is attached.
  CopyOrRemoveAttr<KWxBodyTransparencyAttr>(
      *target.GetTarget(), live,
      [&] { return RSe::New<KWxBodyTransparencyAttr>(RSe::Unsaved(target.GetTarget()), live->GetPriority(), 1.f); },
      [&](KWxBodyTransparencyAttr& own) { own.SetTransparency(live->GetTransparency()); });
}

void CopyVisibilityAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> source) {
  if (!target.GetTarget() || !source.GetTarget()) return;
  const TGxAttributeStack* stack = source->Attributes();
  // Any scene visibility attribute will do as source, yet the target gets the user's class, so
  // GetNodeUserVisibility finds it and a later SetNodeUserVisibility(node, false) leaves it be.
  const SmartPtr<TGxSceneVisibilityAttr> live = stack ? stack->FindVisibilityAttr() : nullptr;
  CopyOrRemoveAttr<KWxUserVisibilityAttr>(
      *target.GetTarget(), live, [&] { return RSe::New<KWxUserVisibilityAttr>(target, live->GetPriority(), true); },
      [&](KWxUserVisibilityAttr& own) { own.SetVisibility(live->IsVisible()); });
}

void CopyTextStyleMgrAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> sketch) {
  SCxSketchNode* source = RSe::Cast<SCxSketchNode>(sketch.GetTarget());
  if (!target.GetTarget() || !source) return;
  const auto live = FindAttr<KWxTextStyleMgrAttribute>(*source);
  // The sketch is handed over on creation, so for an attribute already there just the priority is
  // brought up to date.
  CopyOrRemoveAttr<KWxTextStyleMgrAttribute>(
      *target.GetTarget(), live,
      [&] { return RSe::New<KWxTextStyleMgrAttribute>(RSe::Unsaved(target.GetTarget()), live->GetPriority(), source); },
      [](KWxTextStyleMgrAttribute&) {});
}

void CopyWorkFeatureAttribute(RSeRef<TGxSceneNode> target, RSeRef<TGxSceneNode> workFeature) {
  TGxSceneNode* node = target.GetTarget();
  if (!node || !workFeature.GetTarget()) return;
  auto* feature = dynamic_cast<WorkFeatureNode*>(workFeature.GetTarget());
  const auto* live = feature ? feature->AttributeIn(feature->GetAttributeStack().get()) : nullptr;
  if (!live) return RemoveWorkFeatureAttributes(*node);

  // Cloned before anything is removed, so a class without a row leaves the target as it was.
  const SmartPtr<TGxAttribute> clone = CloneWorkFeatureAttribute(*live, *node);
  if (!clone) return;
  RemoveWorkFeatureAttributes(*node);
  node->AttachAttribute(clone);
}

std::uint32_t KindsSwitchedOffBy(const TGxAttribute& attribute) {
  const std::type_info& type = attribute.GetTypeId();
  std::uint32_t kinds = 0;
  ForEachSwitch([&]<class A>(std::type_identity<A>, std::uint32_t kind) {
    if (TGxIsSameType(type, typeid(A)) && !static_cast<const A&>(attribute).GetVisibility()) kinds |= kind;
  });
  return kinds;
}

SwitchesInForce::SwitchesInForce(const TGxSceneNode& node) {
  m_path.Push(&node);
  m_inForce.SetLightWeight(true);
  m_inForce.Push(m_path, node.Attributes());
}

std::uint32_t SwitchesInForce::KindsOff() const {
  std::uint32_t kinds = 0;
  ForEachSwitch([&]<class A>(std::type_identity<A>, std::uint32_t kind) {
    // Just the strongest counts: a weaker switch that is off gives no bit while a stronger one
    // shows the kind.
    const auto* strongest = static_cast<const A*>(m_inForce.Find(typeid(A)));
    if (strongest && !strongest->GetVisibility()) kinds |= kind;
  });
  return kinds;
}

std::uint32_t SwitchesInForce::KindsOffAt(const TGxSceneNode& child) {
  // The child is pushed for this question alone and popped in reverse order, so the object stands
  // at its own node again for the next child.
  m_path.Push(&child);
  m_inForce.Push(m_path, child.Attributes());
  const std::uint32_t kinds = KindsOff();
  m_inForce.Pop();
  m_path.Pop();
  return kinds;
}

void SwitchOffBelow(TGxSceneNode& cached, std::uint32_t kinds) {
  // Works out the difference to the last call. With bits 1 and 2 attached and `kinds` 6, 1 goes on
  // the list to be detached, 2 stays and is cleared from `kinds`, and the 4 that remains is
  // attached anew. Detaching waits until the loop is over because it changes the stack being
  // walked.
  std::vector<SmartPtr<TGxAttribute>> toTakeBack;
  if (const TGxAttributeStack* stack = cached.Attributes())
    for (const SmartPtr<TGxAttribute>& attribute : *stack)
      if (const auto* own = dynamic_cast<const OwnSwitch*>(attribute.get())) {
        if (!(kinds & own->kind)) toTakeBack.push_back(attribute);
        kinds &= ~own->kind;
      }
  for (const SmartPtr<TGxAttribute>& attribute : toTakeBack) cached.DetachAttribute(attribute);
  if (kinds)
    ForEachSwitch([&]<class A>(std::type_identity<A>, std::uint32_t kind) {
      if (kinds & kind) cached.AttachAttribute(new SwitchedOff<A>(kind));
    });
}

RSeRef<FWxRenderingStyle> GetBodyColor(FWxSceneDoc* document, RSeRef<PMxBodyNode> body) {
  if (!body.GetTarget()) return {};
  // Just a weld asks the document; if no default material is found there, the body's own colour
  // serves.
  const FWxMaterialStyle* material = body->GetSubType() == PMxBodyNode::Weldment ? DefaultMaterial(document) : nullptr;
  return material ? material->GetRenderingStyle() : body->GetColor();
}
