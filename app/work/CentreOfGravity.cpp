// What the node of a centre of gravity gets from the model: its place, and a glyph of three arrows and a quartered
// disc.
#include "app/work/CentreOfGravity.h"

#include "app/model/Announce.h"
#include "app/work/ComponentMeasures.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/nodes/FilledOnce.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "sketchnodes/work/KWxCOGNode.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace {

using List = RSeRef<TGxDisplayList>;

// A node without the attribute counts as hidden.
bool IsShown(const KWxCOGNode& node) {
  const SmartPtr<KWxCOGAttribute> visibility = FindAttr<KWxCOGAttribute>(node);
  return visibility && visibility->IsVisible();
}

// Has a shown centre worked out when somebody next needs it.
void Outdate(KWxCOGNode& node) {
  // The flag is set for hidden nodes too, so that BringUpToDate finds work to do once they are
  // shown. Only a shown one is invalidated, which has its glyph built again.
  node.SetFlag(KWxCOGNode::OutofDate);
  if (IsShown(node)) node.Invalidate(true, TGxSceneNode::Geometry);
}

// --- The glyph, in units of the node's list, which keep their size on the screen -------------------------------------

template <class A, class... X>
void Push(const RSeRef<TGxDisplayListItem>& item, X&&... arguments) {
  item->PushAttribute(RSe::New<A>(item, std::forward<X>(arguments)..., 1));
}

// Gives a part of the glyph a list of its own, to carry attributes that its neighbours do not
// share.
List AddList(const List& list) {
  const List inner = RSe::New<TGxDisplayList>(list);
  list->Add(inner);
  return inner;
}

// The sign of a centre of gravity. It faces the eye, before the roots of the arrows and behind the node's point.
void AddQuarteredDisc(const List& list) {
  constexpr double c_radius = 0.26, c_forward = 0.3;
  constexpr std::uint32_t c_stepsOfQuarter = 8;
  constexpr GRxColor c_dark{0.1f, 0.1f, 0.12f, 1}, c_light{1, 0.85f, 0.1f, 1};
  const List disc = AddList(list);
  Push<TGxBillboardPrimAttr>(disc, OlGePoint3d());

  std::vector<OlGePoint3d> points;
  // Four quarters of 8 steps make 33 points. The last falls on the first, which closes the rim and
  // lets each triangle below take i and i + 1 without wrapping round.
  for (std::uint32_t i = 0; i <= 4 * c_stepsOfQuarter; ++i) {
    const double angle = std::numbers::pi / 2 * i / c_stepsOfQuarter;
    points.emplace_back(c_radius * std::cos(angle), c_radius * std::sin(angle), c_forward);
  }
  auto* rim = RSe::New<TGxDisplayListPolyLine>(disc);
  rim->SetPoints(points);
  Push<TGxColorMaterialPrimAttr>(rim, c_dark);
  disc->Add(rim);

  // The middle gets index 33. It is appended only after the rim has taken its points, or the rim
  // would end with a stroke to the centre.
  const auto middle = static_cast<std::uint32_t>(points.size());
  points.emplace_back(0, 0, c_forward);
  for (const bool isDark : {false, true}) {
    std::vector<std::uint32_t> triangles;
    // Steps 0 to 7 and 16 to 23 give an even quotient and are light; 8 to 15 and 24 to 31 are
    // dark. Each colour becomes one mesh of 16 triangles.
    for (std::uint32_t i = 0; i + 1 < middle; ++i)
      if (i / c_stepsOfQuarter % 2 == isDark) triangles.insert(triangles.end(), {middle, i, i + 1});
    Push<TGxColorMaterialPrimAttr>(TGxDisplayListBuilder::GenItemMesh(disc, points, triangles, {}),
                                   isDark ? c_dark : c_light);
  }
}

// One object serves the nodes, so it keeps nothing about any of them: flags and the cached
// position lie in the node itself. Changes merely mark a node, and the weighing waits for
// PopulateDisplayList or a save.
class Centres : public KWxCOGNode::Extra {
  void InitializeNode(KWxCOGNode* node, RSeRef<RDxComponent> component) override { node->Initialize(component); }
  void OnInitialize(KWxCOGNode* node, RSeRef<RSeIDed> component) override {
    // Each event takes two bits in a set. The lower one for saving is asked for, so that the
    // centre is worked out before the document is written.
    constexpr RSeEventSet c_beforeSaving = RSeEventSet{1} << 2 * RSeEvent::DatabaseSaved;
    ObserveChanges(component, node);
    if (RSeDatabase* document = RSe::DatabaseOf(node)) RSeNotifier::NotifyOnEventTo(document, c_beforeSaving, node);
  }
  void Erased(KWxCOGNode* node, void*) override { node->Destroy(true); }

  bool OnEvent(KWxCOGNode* node, const RSeEvent* event) override {
    // Saving needs the true position now. Whatever else is heard of just makes it outdated, so a
    // hundred changes in a row cost a single weighing.
    if (event->Event() == RSeEvent::DatabaseSaved) BringUpToDate(*node);
    else Outdate(*node);
    return true;
  }

  void PopulateDisplayList(KWxCOGNode* node, TGxSceneContext*) override {
    // Has to come before the position is read below, or the glyph would stand at the old place.
    BringUpToDate(*node);
    const List list = node->GetDisplayList();
    list->RemoveAll(true);
    // The list carries the position, so arrows and disc are built around the origin.
    list->SetTransform(OlGeMatrix3d::translation(node->GetCachedCG().asVector()));
    for (const OlGeVector3d& axis : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis}) {
      // Maps 0 to 0.1 and 1 to 0.8: the x arrow becomes (0.8, 0.1, 0.1), a soft red, y green and z
      // blue.
      const auto share = [](double along) { return static_cast<float>(0.1 + 0.7 * along); };
      GRxMaterial material(GRxColor(share(axis.x), share(axis.y), share(axis.z), 1));
      GenVector(node, list, axis, material);
    }
    AddQuarteredDisc(list);
  }

  void GenVector(KWxCOGNode*, List list, const OlGeVector3d& vector, GRxMaterial& material) override {
    constexpr double c_length = 1.3, c_head = 0.3, c_headRadius = 0.1;
    const List arrow = AddList(list);
    Push<TGxColorMaterialPrimAttr>(arrow, material);
    Push<TGxLineStylePrimAttr>(arrow, GRxLineStyle(GRxLineStyle::Solid, 2));
    Push<TGxDepthPriorityPrimAttr>(arrow, c_beforeItsPlanes);
    // The shaft ends at 1.0, where the head of 0.3 begins, so that the tip lies at 1.3.
    TGxDisplayListBuilder::GenItemLine(arrow, {}, OlGePoint3d() + vector * (c_length - c_head));
    AddArrowhead(arrow, OlGePoint3d() + vector * c_length, vector, c_head, c_headRadius);
  }

  bool GetCachedCGWithUnits(const KWxCOGNode* node, CString& text, const OlGeMatrix3d& frame) const override {
    // An outdated position is not given out; the text is then left untouched.
    if (node->IsFlagOn(KWxCOGNode::OutofDate)) return false;
    // Lengths are kept in centimetres: 1.234 becomes 12.34 and is shown as 12.3 mm.
    constexpr double c_millimetres = 10;
    const OlGeVector3d at = (frame * node->GetCachedCG()).asVector() * c_millimetres;
    // A length of -0.04 rounds to -0, and adding 0.0 makes that a plain 0; otherwise the text
    // would read -0.0.
    const auto rounded = [](double length) { return std::round(length * 10) / 10 + 0.0; };  // never -0
    text = Format(u"X %.1f mm, Y %.1f mm, Z %.1f mm", rounded(at.x), rounded(at.y), rounded(at.z));
    return true;
  }

  static constexpr std::int32_t c_beforeItsPlanes = 30;  // whose borders lie on the arrows
} s_centres;

}  // namespace

// Where nothing has a volume, the middle of the box stands in.
void BringUpToDate(KWxCOGNode& centre) {
  auto* component = RSe::Cast<KWxComponentNode>(centre.GetParent().GetTarget());
  // A hidden centre returns with its flag still set, so it is weighed when it is shown later.
  if (!component || !centre.IsFlagOn(KWxCOGNode::OutofDate) || !IsShown(centre)) return;

  const std::optional<OlGePoint3d> centroid = CentroidOf(*component);
  // The box is measured only if there is no centroid. If that is empty as well, the centre goes to
  // the origin.
  const BBox bounds = centroid ? BBox() : BoundsOf(centre.GetComponent());
  centre.SetCachedCG(centroid ? *centroid : bounds.IsEmpty() ? OlGePoint3d() : bounds.Center());
  // Both flags are cleared first, so a component that has gained a volume since no longer counts
  // as placed by its box.
  centre.UnsetFlag(KWxCOGNode::OutofDate | KWxCOGNode::UseBBox);
  if (!centroid) centre.SetFlag(KWxCOGNode::UseBBox);
}

void SetShown(KWxCOGNode& centre, bool shown) {
  const SmartPtr<KWxCOGAttribute> visibility = FindAttr<KWxCOGAttribute>(centre);
  if (!visibility) return;
  visibility->SetVisibility(shown);
  visibility->SetVisibilityCache(shown);
  centre.NotifyAttributeChanged(*visibility);
  // Must follow the change of visibility: Outdate invalidates only what IsShown reports as shown.
  // Hiding needs no weighing.
  if (shown) Outdate(centre);
}
