/*
 * Works out in which directions an instance can still slide and turn, and draws these as arrows at
 * its middle. Freedoms::Of starts with three slides and three turns, and Restrict narrows them for
 * each constraint end that holds the instance. It looks at the instance's own grip alone, as if
 * the other one stood still, so the directions are in the component's frame until PopulateDOF sets
 * the instance's place as the transform. The glyph observes the instance and is rebuilt when that
 * changes, which includes news of its constraints.
 */
#include "app/glyphs/Freedoms.h"

#include "app/drafting/Figure.h"
#include "app/glyphs/ConstraintModel.h"
#include "app/model/Announce.h"
#include "app/work/ComponentMeasures.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/nodes/FilledOnce.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/assembly/AMxDOFNode.h"

#include <cmath>
#include <numbers>

namespace {

using Directions = std::vector<OlGeVector3d>;
constexpr double c_negligible = 1e-6;

Directions AllDirections() { return {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis}; }

// The projection of the vector on the span. It is right only for unit directions at right angles
// to one another, which AllDirections, Forbid and AllowOnly keep up. An empty list gives zero.
OlGeVector3d ShareIn(const Directions& directions, const OlGeVector3d& vector) {
  OlGeVector3d share;
  for (const OlGeVector3d& direction : directions) share += direction * direction.dotProduct(vector);
  return share;
}

// Leaves what of their span is at right angles to the direction.
void Forbid(Directions& directions, const OlGeVector3d& forbidden) {
  const OlGeVector3d share = ShareIn(directions, forbidden);
  // Put as a negation so that a length that is not a number also returns here. A direction that is
  // already forbidden changes nothing.
  if (!(share.length() > c_negligible)) return;
  Directions anew{Unit(share)};
  // Each direction loses what the new list already covers, and is dropped if nothing is left.
  // Forbidding the diagonal of x and y in {x, y} keeps the other diagonal from x, and nothing from
  // y.
  for (const OlGeVector3d& direction : directions)
    if (const OlGeVector3d rest = direction - ShareIn(anew, direction); rest.length() > c_negligible)
      anew.push_back(Unit(rest));
  // The first entry is the forbidden direction itself, which served only to make the others
  // perpendicular to it.
  directions.assign(anew.begin() + 1, anew.end());
}

void AllowOnly(Directions& directions, const OlGeVector3d& allowed) {
  const bool isAmong = (allowed - ShareIn(directions, allowed)).length() < c_negligible;
  // The bool is the count: one copy of the direction, or none. If x and y are left and z is
  // allowed, the list ends up empty, and an empty list stays so.
  directions.assign(isAmong, allowed);
}

void Restrict(Freedoms& freedoms, ConstraintModel::EKind kind, const Grip& grip) {
  using enum ConstraintModel::EKind;
  const OlGeVector3d direction = Unit(grip.direction);
  // A grip without a usable direction restricts nothing.
  if (!(direction.length() > c_negligible)) return;
  // Every kind lines up a direction, so at most the turn about it remains.
  AllowOnly(freedoms.turns, direction);
  if (kind == Mate || kind == Flush || kind == Insert) Forbid(freedoms.slides, direction);
  if (kind != Coaxial && kind != Insert) return;
  // Insert comes here after its direction has been forbidden above, so AllowOnly does not find it
  // and no slide is left. Coaxial keeps the slide along the axis.
  AllowOnly(freedoms.slides, direction);
  // As the direction has length 1, this is the distance between the two parallel axes. With z as
  // the axis, a pivot at the origin and a grip at (3, 0, 0) give 3 and end the turn, while a grip
  // at (0, 0, 5) gives 0 and keeps it.
  if (freedoms.pivot && (*freedoms.pivot - grip.point).crossProduct(direction).length() > c_negligible)
    freedoms.turns.clear();
  freedoms.pivot = grip.point;
}

}  // namespace

Freedoms Freedoms::Of(const InstanceModel& instance, const AssemblyModel& model) {
  Freedoms freedoms{AllDirections(), AllDirections(), {}};
  for (const ConstraintModel* constraint : model.All<ConstraintModel>())
    for (const ConstraintModel::End* end : constraint->Ends())
      if (end->instance.GetTarget() == &instance) Restrict(freedoms, constraint->Kind(), end->grip);
  return freedoms;
}

bool ShowFreedoms(const Assembly& assembly, std::uint32_t instance, bool shown) {
  const AMxComponentInstanceNode* node = assembly.NodeOf(instance);
  AMxDOFNode* glyph = node ? node->GetDOFNode().GetTarget() : nullptr;
  const SmartPtr<AMxDOFAttribute> visibility = glyph ? FindAttr<AMxDOFAttribute>(*glyph) : nullptr;
  // Also the answer for an unknown instance or one without a glyph, as each step above then yields
  // null.
  if (!visibility) return false;
  visibility->SetVisibility(shown);
  glyph->NotifyAttributeChanged(*visibility);
  return true;
}

// --- The glyph -------------------------------------------------------------------------------------------------------

namespace {

class FreedomNodes : public AMxDOFNode::Extra {
  using Node = AMxDOFNode;

  // In lengths of an arrow.
  static constexpr double c_headLength = 0.18, c_headRadius = 0.06, c_arcRadius = 0.19, c_arcHeight = 0.62;

  void InitializeForComponent(Node* node, RSeRef<RDxComponentInstance> instance) override {
    node->Initialize(instance);
  }
  void OnInitialize(Node* node, RSeRef<RSeIDed> instance) override { ObserveChanges(instance, node); }
  bool OnEvent(Node* node, const RSeEvent*) override {
    node->Invalidate(false, TGxSceneNode::Rebuild);
    return true;
  }

  // Of its bodies; of all that it shows where there are none. A component that cannot be read is as it was saved.
  static BBox BoxOf(const AMxComponentInstanceNode& instance) {
    KWxComponentNode* component = instance.GetComponentNode().GetTarget();
    if (!component) return instance.CompBoundingBox();
    const BBox ofBodies = FullBoundsOf(*component);
    return ofBodies.IsEmpty() ? component->NetBoundingBox(nullptr) : ofBodies;
  }

  // The same, but what is not in memory is as it was saved. Empty when it never was.
  static BBox KnownBoxOf(const AMxComponentInstanceNode& instance) {
    const bool isLoaded = instance.InstancedNode().IsLoaded();
    // The component is fetched only when it is loaded, so that asking for a box reads no file.
    const KWxComponentNode* component = isLoaded ? instance.GetComponentNode().GetTarget() : nullptr;
    const BBox box = component ? BoundsOf(component->GetLogicalComponent()) : instance.CompBoundingBox();
    // A box without extent counts as empty, which makes PopulateDOF fall back on BoxOf.
    return box.Diagonal() > 0 ? box : BBox();
  }

  // A light-weight view must not read all that stands in a sub-assembly.
  static bool MayReadAllOf(const AMxComponentInstanceNode& instance, const TGxSceneContext* context) {
    const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
    if (!view || !view->TestFlagAny(TGxGraphicsContext::LightWeight)) return true;
    const UFRxInstance* record = instance.GetUFRxInstance();
    // Only a known document that is no part is held back; a single part may be read even in a
    // light-weight view.
    return !record || !record->RefdDocument() || record->RefdDocument()->Type() == UFRxDocument::Part;
  }

  // The middle of the component, or what is nearest to that on the axis which it turns about.
  static OlGePoint3d CentreOf(const BBox& box, const Freedoms& freedoms) {
    const OlGePoint3d middle = box.IsEmpty() ? OlGePoint3d() : box.Center();
    if (!freedoms.pivot || freedoms.turns.empty()) return middle;
    // With the pivot at the origin, a turn about z and the middle at (2, 3, 4), the arrows stand
    // at (0, 0, 4).
    return *freedoms.pivot + ShareIn(freedoms.turns, middle - *freedoms.pivot);
  }

  void PopulateDOF(Node* node, TGxSceneContext* context) override {
    node->ClearDisplayList();
    const RSeRef<TGxDisplayList> list = node->GetDisplayList();
    const auto* instance = RSe::Cast<InstanceModel>(node->ComponentInstance().GetTarget());
    auto* root = RSe::Cast<AMxAssmNode>(node->GetParent().GetTarget());
    if (!list.HasTarget() || !instance || !root || !Assembly::HasModel(*root)) return;
    const Assembly assembly(*root);
    AMxComponentInstanceNode* placed = assembly.NodeOf(instance->Id());
    list->SetTransform({});  // of a suppressed one no box tells where it stood
    if (!placed || instance->IsSuppressed()) return;

    ObserveChanges(instance->File(), node);  // from now on the arrows stand where its middle is
    const Freedoms freedoms = Freedoms::Of(*instance, assembly.Model());
    // An empty box means either that reading is allowed or that nothing is known; both lead to
    // BoxOf, so even a light-weight view reads a sub-assembly that has no saved box.
    BBox box = MayReadAllOf(*placed, context) ? BBox() : KnownBoxOf(*placed);
    if (box.IsEmpty()) box = BoxOf(*placed);
    list->SetTransform(ShownPlaceOf(*instance) * OlGeMatrix3d::translation(CentreOf(box, freedoms).asVector()));
    // A direction that is free both ways gets two arrows on the same line, one with a head at its
    // tip and one with an arc.
    for (const OlGeVector3d& direction : freedoms.slides) GenVector(node, list, direction, true, false);
    for (const OlGeVector3d& direction : freedoms.turns) GenVector(node, list, direction, false, true);
  }

  void GenVector(Node* node, RSeRef<TGxDisplayList> list, const OlGeVector3d& direction, bool slides,
                 bool turns) override {
    auto* arrow = RSe::New<TGxDisplayList>(node);
    arrow->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(node, GRxColor(0.05f, 0.6f, 0.15f, 1), 1));
    arrow->PushAttribute(RSe::New<TGxLineStylePrimAttr>(node, GRxLineStyle(GRxLineStyle::Solid, 2), 1));
    list->Add(arrow);
    // The shaft ends at 0.82, where the head begins, so that the tip lies at 1.
    TGxDisplayListBuilder::GenItemLine(arrow, {}, OlGePoint3d() + direction * (1 - c_headLength));
    if (slides) AddArrowhead(arrow, OlGePoint3d() + direction, direction, c_headLength, c_headRadius);
    if (turns) AddArc(*arrow, direction);
  }

  // Three quarters of a turn.
  static void AddArc(TGxDisplayList& arrow, const OlGeVector3d& axis) {
    // Each step is 270 / 18 = 15 degrees.
    constexpr std::int32_t c_segments = 18;
    const OlGeMatrix3d step = OlGeMatrix3d::rotation(1.5 * std::numbers::pi / c_segments, axis);
    Directions across = AllDirections();
    // Leaves two directions perpendicular to the axis, whichever way that points; the first of
    // them is where the arc starts.
    Forbid(across, axis);
    OlGePoint3d point = OlGePoint3d() + axis * c_arcHeight + across.front() * c_arcRadius;
    auto* arc = RSe::New<TGxDisplayListPolyLine>(&arrow);
    arc->AddPoint(point);
    for (std::int32_t i = 0; i < c_segments; ++i) arc->AddPoint(point = step * point);
    arrow.Add(arc);
    // The part of the point along the axis drops out of the cross product, which leaves the
    // tangent in the sense of the rotation. The head thus continues the arc from its last point.
    const OlGeVector3d onwards = Unit(axis.crossProduct(point.asVector()));
    AddArrowhead(&arrow, point + onwards * c_headLength, onwards, c_headLength, c_headRadius);
  }
} s_freedomNodes;

}  // namespace
