/*
 * Implements the attributes that change how items are drawn. A shared template does the applying,
 * undoing, comparing and writing out, and each attribute adds a ToTarget if it has something to
 * set on the draw target. Where attributes affect one another, as line styles or colour and
 * transparency do, ToTarget looks up the others in the context. The placement attributes instead
 * compute a correction from the camera and multiply it into the modeling matrix, so their result
 * holds for one view.
 */
#include "host/scene/attributes/TGxPrimAttrs.h"

#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/platform/CRect.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxScreenSpacePrimAttr.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"

using Attr = TGxPrimitiveAttr;

RSE_REGISTER_FIELDS(TGxVisibilityPrimAttr, Attr, RSeField(&Self::m_on).Named(u"Visible"))
RSE_REGISTER_FIELDS(TGxSelectablePrimAttr, Attr, RSeField(&Self::m_on).Named(u"Selectable"))
RSE_REGISTER_FIELDS(TGxChildrenAreSelectablePrimAttr, Attr, RSeField(&Self::m_on).Named(u"Children selectable"))
RSE_REGISTER_FIELDS(TGxFaceCullingPrimAttr, Attr, RSeField(&Self::m_number).Named(u"Mode"))
RSE_REGISTER_FIELDS(TGxSwitchCasePrimAttr, Attr, RSeField(&Self::m_number).Named(u"Case"))
RSE_REGISTER_FIELDS(TGxDepthPriorityPrimAttr, Attr, RSeField(&Self::m_number).Named(u"Depth"))
RSE_REGISTER_FIELDS(TGxMarkerStylePrimAttr, Attr, RSeField(&Self::m_number).Named(u"Style"))
RSE_REGISTER_FIELDS(TGxMeshAspectsPrimAttr, Attr, RSeField(&Self::m_faces).Named(u"Faces"),
                    RSeField(&Self::m_edges).Named(u"Edges"))
RSE_REGISTER_FIELDS(TGxDepthRangePrimAttr, Attr, RSeField(&Self::m_nearest).Named(u"Nearest"),
                    RSeField(&Self::m_farthest).Named(u"Farthest"))
RSE_REGISTER_FIELDS(TGxNonScalablePrimAttr, Attr, RSeField(&Self::m_pixels).Named(u"Pixels"),
                    RSeField(&Self::m_centre).Named(u"Centre"), RSeField(&Self::m_size).Named(u"Size"))
RSE_REGISTER_FIELDS(TGxBillboardPrimAttr, Attr, RSeField(&Self::m_point).Named(u"Point"))
RSE_REGISTER_FIELDS(TGxScreenSpacePrimAttr, Attr, RSeField(&Self::m_across).Named(u"Across").Finite(),
                    RSeField(&Self::m_up).Named(u"Up").Finite())
RSE_REGISTER_FIELDS(TGxTextStyleManagerPrimAttr, Attr, RSeField(&Self::m_manager))
RSE_REGISTER_FIELDS(TGxTransparencyOverridePrimAttr, Attr, RSeField(&Self::m_alpha).Named(u"Alpha"),
                    RSeField(&Self::m_relative).Named(u"Relative"))
RSE_REGISTER_FIELDS(TGxSlicingPlanePrimAttr, Attr, RSeField(&Self::m_plane).Named(u"Plane"))
RSE_REGISTER_FIELDS(TGxWorkplaneLabelPrimAttr, Attr, RSeField(&Self::m_from).Named(u"From"),
                    RSeField(&Self::m_to).Named(u"To"), RSeField(&Self::m_label).Named(u"Label"))
RSE_REGISTER_FIELDS(TGxColorSchemeLineStylePrimAttr, TGxLineStylePrimAttr,
                    RSeField(&Self::m_item).Named(u"Scheme item"))

template <>
struct RSeRow<TGxLineStylePrimAttr> {
  using Parent = TGxPrimitiveAttr;
  static constexpr UTxLiteralStr name = u"TGxLineStylePrimAttr";
  using Embedded = std::tuple<GRxLineStyle>;
  static constexpr std::tuple fields{RSeField(&TGxLineStylePrimAttr::m_lineStyle),
                                     RSeField(&TGxLineStylePrimAttr::m_aspects).Named(u"Aspects")};
};
RSE_REGISTER(TGxLineStylePrimAttr)

RSE_REGISTER_FIELDS(TGxMultiPassPrimAttr, TGxPrimitiveAttr, RSeField(&Self::m_mode).Named(u"Mode"),
                    RSeField(&Self::m_passes).Named(u"Passes").WithoutGaps())

// --- What they have in common ----------------------------------------------------------------------------------------

template <class T>
concept TGxSetsTarget = requires(const T& attribute, GRxDrawTarget& target, const TGxPrimAttrCtx& context) {
  // Tested on a const attribute: a ToTarget that is not const, or takes other parameters, does not
  // count, and the attribute would then set nothing, without an error from the compiler.
  attribute.ToTarget(target, context);
};

template <class T, std::int32_t Type>
void TGxPrimAttrOf<T, Type>::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  if constexpr (TGxSetsTarget<T>) {
    // The state is saved before ToTarget changes it. c_state has to cover what ToTarget sets, or
    // the change would outlast the Pop in OnUnApply.
    target->Push(T::c_state);
    static_cast<const T*>(this)->ToTarget(*target, *context);
  }
}

template <class T, std::int32_t Type>
void TGxPrimAttrOf<T, Type>::OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) {
  // The same condition as in OnApply keeps pushes and pops in balance.
  if constexpr (TGxSetsTarget<T>) target->Pop();
}

template <class T, std::int32_t Type>
bool TGxPrimAttrOf<T, Type>::operator==(TGxPrimitiveAttr& other) {
  // The base comparison goes first, since the casts rely on both being a T. Classes derived from T
  // must compare their additional fields themselves.
  return TGxPrimitiveAttr::operator==(other) &&
         TGxSameFields(static_cast<const T&>(*this), static_cast<const T&>(other));
}

template <class T, std::int32_t Type>
void TGxPrimAttrOf<T, Type>::AddToDump(CStringArray& lines) {
  TGxPrimitiveAttr::AddToDump(lines);
  TGxFieldsToDump(static_cast<const T&>(*this), lines);
}

template <class T, std::int32_t Type>
void TGxPrimAttrOf<T, Type>::AddToXML(TGxXMLContext* xml) const {
  xml->Level(u"attr", WString(RSeRow<T>::name), [&] {
    TGxPrimitiveAttr::AddToXML(xml);
    TGxFieldsToXML(static_cast<const T&>(*this), *xml);
  });
}

// The template's bodies stand in this source file, so an attribute type needs its line here to
// link. The field rows have to come before these lines, because the bodies use them.
template class TGxPrimAttrOf<TGxVisibilityPrimAttr, TGxPrimitiveAttrType::Visibility>;
template class TGxPrimAttrOf<TGxSelectablePrimAttr, TGxPrimitiveAttrType::Selectable>;
template class TGxPrimAttrOf<TGxChildrenAreSelectablePrimAttr, TGxPrimitiveAttrType::ChildrenAreSelectable>;
template class TGxPrimAttrOf<TGxFaceCullingPrimAttr, TGxPrimitiveAttrType::FaceCulling>;
template class TGxPrimAttrOf<TGxSwitchCasePrimAttr, TGxPrimitiveAttrType::SwitchCase>;
template class TGxPrimAttrOf<TGxDepthPriorityPrimAttr, TGxPrimitiveAttrType::DepthPriority>;
template class TGxPrimAttrOf<TGxMarkerStylePrimAttr, TGxPrimitiveAttrType::MarkerStyle>;
template class TGxPrimAttrOf<TGxLineStylePrimAttr, TGxPrimitiveAttrType::LineStyle>;
template class TGxPrimAttrOf<TGxMeshAspectsPrimAttr, TGxPrimitiveAttrType::MeshAspects>;
template class TGxPrimAttrOf<TGxDepthRangePrimAttr, TGxPrimitiveAttrType::DepthRange>;
template class TGxPrimAttrOf<TGxNonScalablePrimAttr, TGxPrimitiveAttrType::NonScalable>;
template class TGxPrimAttrOf<TGxBillboardPrimAttr, TGxPrimitiveAttrType::Billboard>;
template class TGxPrimAttrOf<TGxScreenSpacePrimAttr, TGxPrimitiveAttrType::ScreenSpace>;
template class TGxPrimAttrOf<TGxTextStyleManagerPrimAttr, TGxPrimitiveAttrType::TextStyleManager>;
template class TGxPrimAttrOf<TGxTransparencyOverridePrimAttr, TGxPrimitiveAttrType::TransparencyOverride>;
template class TGxPrimAttrOf<TGxSlicingPlanePrimAttr, TGxPrimitiveAttrType::SlicingPlane>;
template class TGxPrimAttrOf<TGxMultiPassPrimAttr, TGxPrimitiveAttrType::MultiPass>;
template class TGxPrimAttrOf<TGxWorkplaneLabelPrimAttr, TGxPrimitiveAttrType::WorkplaneLabel>;

// --- What each sets on the draw target -------------------------------------------------------------------------------

void TGxFaceCullingPrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx&) const {
  target.SetFaceCulling(m_number);
}

void TGxDepthPriorityPrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx&) const {
  target.SetDepthPriority(m_number);
}

void TGxDepthRangePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx&) const {
  target.SetDepthRange(m_nearest, m_farthest);
}

void TGxMarkerStylePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx&) const {
  // The number is resolved at each apply, so the style is the one that the manager holds at that
  // moment.
  target.SetMarkerStyle(TGxSceneManager::Get()->GetMarkerStyleManager()->GetStyle(m_number));
}

static std::int32_t AspectsOf(const TGxPrimitiveAttr& attribute) {
  const auto* style = RSe::Cast<TGxLineStylePrimAttr>(&attribute);
  // A line style attribute of another class is taken to set everything, so it leaves nothing to
  // those below it.
  return style ? style->GetAspects() : TGxLineStylePrimAttr::All;
}

// True if this attribute sets an aspect that the winner leaves open. Weight and Pattern beside a
// winner with Pattern alone leaves Weight, so it still counts; beside a winner with All it does
// not.
bool TGxLineStylePrimAttr::CountsBeside(const TGxPrimitiveAttr& winner) const { return m_aspects & ~AspectsOf(winner); }

void TGxLineStylePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const {
  // Starts with the attribute's own aspects and strikes out those that a higher priority claims.
  // With All here and Pattern in a stronger attribute, Weight and Scale remain. Equal priorities
  // take nothing from each other.
  std::int32_t won = m_aspects;
  context.ForEachOf(TGxPrimitiveAttrType::LineStyle, [&](const TGxPrimitiveAttr& other) {
    if (other.GetPriority() > GetPriority()) won &= ~AspectsOf(other);
  });
  const GRxLineStyle own = StyleToDraw();
  if (won == All) return target.SetLineStyle(own);
  // The target's present style is the base, so that aspects set by others survive. If nothing was
  // won, that style is set again unchanged.
  GRxLineStyle style = target.GetLineStyle();
  // Width and definition belong together as the weight; neither is taken over alone.
  if (won & Weight) style.width = own.width, style.definition = own.definition;
  if (won & Pattern) {
    style.pattern = own.pattern;
    style.factor = own.factor;
    style.bits = own.bits;
    style.dashes = own.dashes;
  }
  if (won & Scale) style.scale = own.scale;
  target.SetLineStyle(style);
}

GRxLineStyle TGxColorSchemeLineStylePrimAttr::StyleToDraw() const {
  GRxLineStyle style = m_lineStyle;
  // Any other item leaves the stored style as it is. For this one the width comes from the scheme
  // at the time of drawing, so a change of scheme shows at the next apply.
  if (m_item != FWxColorScheme::LineStyle) return style;
  style.width = CurrentScheme().GetMarkedLineWidth();
  style.SetLineDefinition(0);
  return style;
}

bool TGxColorSchemeLineStylePrimAttr::operator==(TGxPrimitiveAttr& other) {
  // The inherited comparison covers the fields of the plain line style; the scheme item has to be
  // compared here.
  return TGxLineStylePrimAttr::operator==(other) &&
         TGxSameFields(*this, static_cast<TGxColorSchemeLineStylePrimAttr&>(other));
}

void TGxTransparencyOverridePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const {
  // The colour attribute finds this override in the context and applies it to its own opacity.
  // Starting from the target's colour instead could count the override twice, once it is already
  // worked in. This way the order in which the two are applied does not matter.
  if (auto* color = RSe::Cast<TGxColorMaterialPrimAttr>(context.Find(TGxPrimitiveAttrType::ColorMaterial)))
    return color->ToTarget(target, context);
  // Without a colour attribute, the colour now on the target is what gets the imposed opacity.
  GRxColor color = target.GetColor();
  color.alpha = Opacity(color.alpha);
  if (color.alpha < 1) target.EnableTransparency(true);
  target.SetColor(color);
}

void TGxSlicingPlanePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx&) const {
  OlGePlane world = m_plane;
  // The plane is stored in the item's coordinates and handed over in world coordinates, so the
  // modeling matrix must be the item's own at this point. The copy keeps the stored plane fit for
  // other placements.
  world.transformBy(target.GetModelingMatrix());
  target.AddSlicingPlanes({&world, 1});
}

// --- Placement in each view ------------------------------------------------------------------------------------------

OlGeMatrix3d TGxPlacement::Around(const OlGeMatrix3d* transform, GRxDrawTarget& target,
                                  const OlGeMatrix3d& toWorld) const {
  if (!transform) return Placement(target, toWorld);
  // The item's transform is still to be applied to the geometry, inside this result. So the
  // correction is found in the item's own frame and wrapped in the transform and its inverse. With
  // a shift by 10 along x and a doubling about the origin, the item's x = 1 lies at 11 and goes to
  // 12, while its centre stays at 10.
  return *transform * Placement(target, toWorld * *transform) * transform->inverse();
}

// Seen from near enough, nothing is left of it but the centre.
BBox TGxNonScalablePrimAttr::LastingBox(const BBox& box, const OlGeMatrix3d* transform) const {
  // The box is given with the transform applied, so the centre must be brought there too.
  const OlGePoint3d centre = transform ? *transform * m_centre : m_centre;
  return box.IsEmpty() ? box : BBox(centre, centre);
}

OlGeMatrix3d TGxNonScalablePrimAttr::Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const {
  // The camera looks along negative z, so the sign is turned to get a positive distance for what
  // lies in front.
  const double distance = -(target.GetCamera().GetViewingMatrix() * (toWorld * m_centre)).z;
  const double shown = target.WorldToDevice(m_size * toWorld.scale(), distance);
  // If m_size would show as 80 pixels and 20 are wanted, the factor is 0.25. A size of zero makes
  // the division infinite or undefined, and a negative one gives a negative factor; the next line
  // then leaves the item unscaled.
  const double factor = m_pixels / shown;
  return std::isfinite(factor) && factor > 0 ? OlGeMatrix3d::scaling(factor, m_centre) : OlGeMatrix3d::kIdentity;
}

void TGxNonScalablePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const {
  const OlGeMatrix3d toWorld = target.GetModelingMatrix();
  // Multiplies onto the matrix now in force, so a second call without the Pop between would scale
  // again.
  target.SetModelingMatrix(toWorld * Around(context.ItemTransform(), target, toWorld));
}

// All that it reaches as it turns.
BBox TGxBillboardPrimAttr::LastingBox(const BBox& box, const OlGeMatrix3d* transform) const {
  if (box.IsEmpty()) return box;
  const OlGePoint3d pivot = transform ? *transform * m_point : m_point;
  const OlGeVector3d low = pivot - box.min, high = box.max - pivot;
  // The larger distance on each axis leads to the farthest corner of the box, and its length is
  // the radius of the turn. For a pivot at 0 and a box from (-1, -2, 0) to (3, 1, 0) the distances
  // are 3, 2 and 0, so the reach is about 3.61. A pivot outside the box works too: one difference
  // is then negative, and the maximum drops it.
  const double reach = OlGeVector3d(std::max(low.x, high.x), std::max(low.y, high.y), std::max(low.z, high.z)).length();
  return {pivot - OlGeVector3d(reach, reach, reach), pivot + OlGeVector3d(reach, reach, reach)};
}

OlGeMatrix3d TGxBillboardPrimAttr::Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const {
  OlGeMatrix3d toEye = target.GetCamera().GetViewingMatrix() * toWorld;
  // The inverse below is meant to undo rotation and scale. With the translation left in, it would
  // also move the item away from its point.
  toEye.setTranslation({});
  const OlGeVector3d offset = m_point.asVector();
  // Read from the right: the point goes to the origin, the scale is put back that the inverse
  // takes out, the rotation towards the eye is undone, and the point returns to its place. The
  // item so faces the screen at its usual size, turned about m_point.
  return OlGeMatrix3d::translation(offset) * toEye.inverse() * OlGeMatrix3d::scaling(toEye.scale()) *
         OlGeMatrix3d::translation(-offset);
}

void TGxBillboardPrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const {
  const OlGeMatrix3d toWorld = target.GetModelingMatrix();
  target.SetModelingMatrix(toWorld * Around(context.ItemTransform(), target, toWorld));
}

// In the plane of the camera's target, where both kinds of projection show the same.
OlGeMatrix3d TGxScreenSpacePrimAttr::Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const {
  const GRxWorldCamera& camera = target.GetCamera();
  double left, right, bottom, top;
  camera.GetFieldOfView(left, right, bottom, top);
  // Shares of the view's width and height, counted from its left and bottom edges: with left -8,
  // right 8 and m_across 0.25, x is -4.
  const OlGeVector3d origin(left + (right - left) * m_across, bottom + (top - bottom) * m_up, -camera.GetDistance());
  // The world length of one pixel: a width of 16 over 800 pixels gives 0.02. At least 1 is used as
  // divisor, so an empty viewport does not divide by zero.
  const double pixel = (right - left) / std::max(target.GetViewport().Width(), 1);
  // The inverse cancels viewing and modeling, which leaves the item at the origin computed above,
  // with one of its units as large as one pixel. The width sets the scale for both directions, so
  // shapes are not distorted.
  return (camera.GetViewingMatrix() * toWorld).inverse() * OlGeMatrix3d::translation(origin) *
         OlGeMatrix3d::scaling(pixel);
}

void TGxScreenSpacePrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const {
  const OlGeMatrix3d toWorld = target.GetModelingMatrix();
  target.SetModelingMatrix(toWorld * Around(context.ItemTransform(), target, toWorld));
}

// --- The rest --------------------------------------------------------------------------------------------------------

TGxTextStyleManagerPrimAttr::TGxTextStyleManagerPrimAttr(TGxTextStyleManager* manager, std::int32_t priority)
    : TGxPrimAttrOf(priority), m_manager(manager) {}

TGxTextStyleManager* TGxTextStyleManagerPrimAttr::GetTextStyleManager() const { return m_manager.GetTarget(); }

void TGxTextStyleManagerPrimAttr::SetTextStyleManager(TGxTextStyleManager* manager) { m_manager = manager; }

void TGxMultiPassPrimAttr::AddPass(SmartPtr<TGxPrimAttrStack> pass) {
  // Null passes are dropped, which lets Hash rely on the last entry.
  if (pass) m_passes.push_back(std::move(pass));
}

std::size_t TGxMultiPassPrimAttr::Hash() {
  // Built from the address of the last pass, not from its contents, so it changes when a pass is
  // added. Attributes that share their last pass get the same hash, whatever comes before it.
  return m_passes.empty() ? 0 : reinterpret_cast<std::uintptr_t>(m_passes.back().get());
}
