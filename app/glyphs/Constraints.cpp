/*
 * Ties two instances of an assembly and shows the constraint as a small row of marker pictures at
 * its first end. Constrain adds the model, then creates the glyph group or asks it to arrange
 * itself. At the next PreCompile the group adds the glyph nodes that are missing and gives the
 * visible ones their offsets along the row. The Extra at the end draws and picks a single glyph by
 * these offsets, and reports back to the group through ArrangeSoon when its constraint is shown,
 * hidden or erased.
 */
#include "app/glyphs/Constraints.h"

#include "app/hooks/GlyphPicks.h"
#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "app/model/Icons.h"
#include "framework/core/Children.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"

#include <set>
#include <utility>

RSE_REGISTER_PLAIN(ConstraintGlyphs, AMxConstraintGroupNode)

static ConstraintModel* ModelOf(const AMxConstraintNode* glyph) {
  return glyph ? RSe::Cast<ConstraintModel>(glyph->GetConstraint().GetTarget()) : nullptr;
}

ConstraintModel* ConstraintOf(const TGxScenePath& picked) {
  return ModelOf(RSe::Cast<AMxConstraintNode>(picked.Top().GetTarget()));
}

// An id for which no InstanceModel is found leaves the end without an instance, and Constrain then
// answers null.
ConstraintModel::End EndAt(const Assembly& assembly, std::uint32_t instance, const Grip& grip) {
  return {RSe::Cast<InstanceModel>(assembly.Model().Find(instance)), grip};
}

ConstraintModel* Constrain(const Assembly& assembly, ConstraintModel::EKind kind, const ConstraintModel::End& first,
                           const ConstraintModel::End& second, double gap) {
  // Looking the id up again and comparing the objects matters, because an instance of another
  // assembly may bear the same id.
  const auto isOwn = [&](const RSeRef<InstanceModel>& instance) {
    return instance.HasTarget() && assembly.Model().Find(instance->Id()) == instance.GetTarget();
  };
  if (!isOwn(first.instance) || !isOwn(second.instance) || first.instance == second.instance) return nullptr;
  const RSeRef<ConstraintModel> constraint = &assembly.Model().Add<ConstraintModel>(kind, first, second, gap);
  AMxAssmNode& root = assembly.Node();
  // A new group starts out not arranged, so only one that exists already has to be asked.
  if (auto* glyphs = RSe::Cast<ConstraintGlyphs>(root.GetConstraintGroupNode().GetTarget())) glyphs->ArrangeSoon();
  else root.AddChild(RSe::New<ConstraintGlyphs>(&root));

  for (const RSeRef<InstanceModel>& instance : {first.instance, second.instance})
    AnnounceChange(instance);  // observers may delete the constraint
  return constraint.GetTarget();
}

// --- The group -------------------------------------------------------------------------------------------------------

void ConstraintGlyphs::ArrangeSoon() {
  // Only the first call after an arrangement notifies. Five constraints added in a row thus cause
  // one notification, and the next PreCompile handles them together.
  if (std::exchange(m_isArranged, false)) NotifyChanges(Structure);
}

void ConstraintGlyphs::PreCompile(TGxCompileContext*) {
  auto* root = RSe::Cast<AMxAssmNode>(GetParent().GetTarget());
  // The flag is raised before the other tests, so a group that finds no root or model is not tried
  // again until ArrangeSoon lowers it.
  if (std::exchange(m_isArranged, true) || !root || !Assembly::HasModel(*root)) return;
  AddMissing(Assembly(*root).Model());
  LineUp();
}

void ConstraintGlyphs::AddMissing(const AssemblyModel& model) {
  std::set<const ConstraintModel*> known;
  // A glyph whose constraint is gone puts null into the set, which matches no constraint of the
  // model.
  for (const AMxConstraintNode* glyph : ChildrenOf<AMxConstraintNode>(*this)) known.insert(ModelOf(glyph));
  for (ConstraintModel* constraint : model.All<ConstraintModel>())
    if (!known.contains(constraint)) AddChild(RSe::New<AMxConstraintNode>(RSe::TransientSegment(), constraint));
}

// Hidden ones take no room.
void ConstraintGlyphs::LineUp() {
  // Offsets are handed out afresh in each pass, so that a glyph that has been hidden or removed
  // leaves no gap.
  ResetRelationshipsMgrStatus();
  for (AMxConstraintNode* glyph : ChildrenOf<AMxConstraintNode>(*this)) {
    const ConstraintModel& constraint = *ModelOf(glyph);
    // The first end alone decides where a glyph stands and which others share its row.
    const ConstraintModel::End& end = *constraint.Ends()[0];
    glyph->SetVisibility(constraint.IsShown() && end.instance.HasTarget());
    if (!glyph->IsVisible()) continue;
    const RDxPassiveOccPath occurrence(InstanceIds{end.instance->Id()});
    const MIxDualCurrency face(MIxDualCurrency::c_anyType, end.grip.face);
    // The last argument tells a glyph of one picture from one with a gap, whose second picture
    // takes the next place as well.
    glyph->SetPositionOffset(GetRelationshipsManagement()->GetXGeometryOffset(occurrence, face, constraint.Gap() == 0));
  }
}

// --- One glyph -------------------------------------------------------------------------------------------------------

namespace {

class ConstraintNodes : public AMxConstraintNode::Extra {
  using Node = AMxConstraintNode;

  // The marker style has a picture for each kind and one more for a gap; their resources count up from its own number.
  static constexpr std::int32_t c_style = 7100, c_gapPicture = ConstraintModel::Insert + 1;
  static constexpr GRxColor c_color{0.85f, 0.3f, 0.08f, 1};
  static constexpr double c_pickPixels = 10;

  struct Picture {
    std::int32_t number;
    OlGeVector3d place;  // of its middle from the grip, on the screen, in widths of a picture
  };
  static std::vector<Picture> PicturesOf(const Node* node) {
    const ConstraintModel* constraint = ModelOf(node);
    // Both drawing and picking go by this list, so a hidden glyph can be neither seen nor hit.
    if (!constraint || !node->IsVisible()) return {};
    const double x = node->GetPositionOffset();
    // A Mate with a gap at offset 2 gives picture 0 at (2, 1) and picture 5 at (3, 1).
    std::vector<Picture> pictures{{static_cast<std::int32_t>(constraint->Kind()), {x, 1, 0}}};
    if (constraint->Gap() != 0) pictures.push_back({c_gapPicture, {x + 1, 1, 0}});
    return pictures;
  }

  void InitializeData(Node* node) override {
    TGxDisplayList& list = *node->GetDisplayList().GetTarget();
    list.PushAttribute(RSe::New<TGxDepthRangePrimAttr>(node, 0.0, 0.1, 1));
    list.PushAttribute(RSe::New<TGxNonScalablePrimAttr>(node, double{GRxMarkerStyle::c_size}, OlGePoint3d(), 1.0, 1));
    list.PushAttribute(RSe::New<TGxSelectablePrimAttr>(node, false, 1));  // Select does it, with a wider aperture
    list.PushAttribute(RSe::New<TGxMarkerStylePrimAttr>(node, c_style, 1));
    list.PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(node, c_color, 1));
    node->Initialize(node->GetConstraint());
  }
  void OnInitialize(Node* node, RSeRef<RSeIDed> constraint) override { ObserveChanges(constraint, node); }

  void LoadImages(Node*) override {
    GRxMarkerStyleManager& styles = *TGxSceneManager::Get()->GetMarkerStyleManager();
    if (styles.AddStyle(c_style) != 1) return;
    // Pictures 0 to 4 are the kinds and 5 is the gap, so the resources run from 7100 to 7105.
    // SignOf has no entry for 5, hence the sign given here.
    for (std::int32_t picture = 0; picture <= c_gapPicture; ++picture) {
      SupplyIcon(c_style + picture, picture == c_gapPicture ? u"\u00b1" : SignOf(ConstraintModel::EKind(picture)),
                 c_color);
      styles.GetStyle(c_style)->AddImage(c_style + picture);
    }
  }

  void PopulateGlyph(Node* node, TGxSceneContext*) override {
    // Cleared before anything is tested, so that a glyph without a constraint or instance does not
    // keep its old pictures.
    node->ClearDisplayList();
    const ConstraintModel::End* end = ModelOf(node) ? ModelOf(node)->Ends()[0] : nullptr;
    if (!end || !end->instance.HasTarget()) return;
    TGxDisplayList& list = *node->GetDisplayList().GetTarget();
    // The grip is in the component's frame: the translation makes it the origin and the instance's
    // place then carries it into the assembly.
    list.SetTransform(ShownPlaceOf(*end->instance.GetTarget()) * OlGeMatrix3d::translation(end->grip.point.asVector()));

    // The pictures get a list of their own, which turns towards the screen about the grip without
    // turning the instance's transform above it.
    auto* onScreen = RSe::New<TGxDisplayList>(node);
    onScreen->PushAttribute(RSe::New<TGxBillboardPrimAttr>(node, OlGePoint3d(), 1));
    list.Add(onScreen);
    constexpr OlGePoint3d c_lowerLeft{-0.5, -0.5, 0};  // what a picture stands on
    // At offset 1 the middle of the picture is (1, 1) and its lower left corner (0.5, 0.5), so
    // this line from the grip just reaches into it. Glyphs further along the row need none.
    if (node->GetPositionOffset() == 1) TGxDisplayListBuilder::GenItemLine(onScreen, {}, {0.6, 0.6, 0});  // the first
    for (const Picture& picture : PicturesOf(node))
      onScreen->Add(RSe::New<TGxDisplayListPoint>(node, c_lowerLeft + picture.place, picture.number));
  }

  // In the frame of the eye.
  void Select(Node* node, TGxSelectionContextBase* pick) override {
    TGxGraphicsContext* view = pick ? pick->GraphicsContext() : nullptr;
    if (!view) return;
    const OlGeMatrix3d toEye = view->GetCamera().GetViewingMatrix();
    const OlGePoint3d grip = toEye * node->BoundingBox(pick).min, from = toEye * pick->PickPoint();
    const OlGeVector3d along = toEye * pick->PickDirection();
    // The scale is taken at the depth of the grip, so that the aperture is the same number of
    // pixels near and far.
    const double pixelsPerUnit = view->GetDrawTarget()->WorldToDevice(1, -grip.z);
    // Follows the pick ray to the plane through the grip that is parallel to the screen. With
    // from.z = 0, along.z = -1 and grip.z = -10 the factor is 10. What remains is the distance
    // from the grip in pixels, to be compared with the places of the pictures times their size.
    const OlGeVector3d cursor = (from + along * ((grip.z - from.z) / along.z) - grip) * pixelsPerUnit;
    // Returns at the first picture within reach, so a glyph with two pictures is handed over once.
    for (const Picture& picture : PicturesOf(node))
      if ((cursor - picture.place * GRxMarkerStyle::c_size).length() <= c_pickPixels) return PickGlyph(*pick);
  }

  bool OnEvent(Node* node, const RSeEvent*) override {
    node->Invalidate(false, TGxSceneNode::Rebuild);
    // A move rebuilds this glyph alone. Showing or hiding it shifts its neighbours, so the whole
    // row has to be lined up again.
    if (ModelOf(node) && ModelOf(node)->IsShown() != node->IsVisible()) ArrangeAround(node);
    return true;
  }
  void Erased(Node* node, void*) override {
    const RSeFailuresDropped dropped;
    // Before Destroy, while the node can still lead to its group.
    ArrangeAround(node);
    node->Destroy(true);
  }
  static void ArrangeAround(const Node* node) {
    if (auto* glyphs = RSe::Cast<ConstraintGlyphs>(node->GetConstraintGroupNode().GetTarget())) glyphs->ArrangeSoon();
  }
} s_constraintNodes;

}  // namespace
