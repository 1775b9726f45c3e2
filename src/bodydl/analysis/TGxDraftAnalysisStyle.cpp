/*
 * Turns the angle between a face normal and a pull direction into a position on a colour ramp. The
 * direction is either set directly or taken from a model object that TGxDraftAxisData finds; the
 * last one found is kept in m_pullDirection, so that drawing still works when the object cannot be
 * reached. GetPullDirection refreshes it at most once a transaction, and saving and cloning
 * refresh it regardless. On drawing, OnApply lets the base class bind the texture and then sets
 * the matrix that GetTextureMatrix builds from the direction.
 */
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "bodydl/analysis/ColorRamp.h"
#include "framework/core/Registry.h"
#include "host/framework/model/ATxAttribManager.h"
#include "host/framework/styles/FBxStylesManager.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/modeler/bodies/mix.h"

#include <utility>

template <>
struct RSeRow<TGxDraftAnalysisStyle> {
  using Parent = TGxTexturedAnalysisStyle;
  static constexpr UTxLiteralStr name = u"TGxDraftAnalysisStyle";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E899A);
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{
      RSeField(&TGxDraftAnalysisStyle::m_pullDirection), RSeField(&TGxDraftAnalysisStyle::m_flip),
      RSeField(&TGxDraftAnalysisStyle::m_DraftAxisIndex), RSeField(&TGxDraftAnalysisStyle::m_axisType).Since(1)};
  static constexpr auto BeforeSave = &TGxDraftAnalysisStyle::BeforeSave;
  static constexpr auto Clone = &TGxDraftAnalysisStyle::Clone;
};
RSE_REGISTER(TGxDraftAnalysisStyle)

TGxDraftAnalysisStyle::TGxDraftAnalysisStyle(const WString& name, FWxStyleEditFlag flag,
                                             FWxStylesCollection* collection)
    : TGxTexturedAnalysisStyle(name, flag) {
  constexpr double c_threeDegrees = 0.05235987755982988;
  SetTextureGenerator(RSe::New<TGxDraftAnalysisColorTextureGenerator>(this));
  SetColorMapper(RSe::New<TGxStandardHueAnalysisColorMapper>(this, -c_threeDegrees, c_threeDegrees, -0.333, 0.333, 18));
  // Axis objects are then looked up in the collection's database; otherwise GetDb falls back to
  // the one that holds the style.
  if (collection) m_axisData.SetDb(RSe::DatabaseOf(static_cast<const RSeVMeta*>(collection)));
}

TGxDraftAxisData::EDraftAxisType TGxDraftAnalysisStyle::GetDraftAxisType() const {
  // The type may come from a stored byte, so a value outside 0 to 4, such as 7, is answered as
  // NoAxis instead of being cast to a kind that does not exist.
  const bool isKnown = m_axisType >= TGxDraftAxisData::EdgeAxis && m_axisType <= TGxDraftAxisData::WorkPlaneAxis;
  return isKnown ? TGxDraftAxisData::EDraftAxisType{m_axisType} : TGxDraftAxisData::NoAxis;
}

// Nothing where the object is not at hand; along z if it has no direction.
std::optional<OlGeVector3d> TGxDraftAnalysisStyle::DirectionOfAxisObject() {
  OlGeVector3d direction = OlGeVector3d::kZAxis;
  m_axisData.Evaluate();
  // The copy has to come after Evaluate. Its constructor drops references of other kinds, so the
  // branches below can go by which reference is filled without asking for the type again.
  TGxDraftAxisData axis = m_axisData;  // only the reference of the style's kind
  auto* util = RSe::Service<IFxAnalysisUtil>(axis.GetDb());
  if (const MIxFACE face = axis.Face(); mix::is_FACE(face)) {
    OlGePoint3d point;
    if (mix::is_PlanarFace(face)) direction = mix::plane_normal(face);
    else mix::get_face_axis(face, point, direction);
  } else if (const MIxEDGE edge = mix::get_edge(axis.Edge()); !edge.IsNULL()) {
    direction = mix::edge_start_direction(edge);
  } else if (util && axis.Axis().HasTarget()) {
    util->GetAxisDirection(axis.Axis(), direction);
  } else if (util && axis.WorkPlane().HasTarget()) {
    util->GetPlaneNormal(axis.WorkPlane(), direction);
  } else {
    // Empty rather than z, so that FollowAxisObject leaves the last known direction alone.
    return {};
  }
  return direction;
}

bool TGxDraftAnalysisStyle::HasAxisObject() const {
  return m_DraftAxisIndex != -1 && GetDraftAxisType() != TGxDraftAxisData::NoAxis;
}

void TGxDraftAnalysisStyle::FollowAxisObject() {
  if (!HasAxisObject()) return;
  if (const auto direction = DirectionOfAxisObject()) m_pullDirection = *direction;
}

OlGeVector3d TGxDraftAnalysisStyle::GetPullDirection() {
  const std::uint32_t transaction = CurrentTransaction();
  // The transaction is noted before the lookup, so a lookup that finds nothing is not repeated
  // until the next transaction either.
  if (HasAxisObject() && std::exchange(m_evaluatedIn, transaction) != transaction) FollowAxisObject();
  // Flip and length are applied to the answer only. m_pullDirection stays unflipped, so saving or
  // cloning it together with m_flip does not turn it round twice.
  return (m_flip ? -m_pullDirection : m_pullDirection).normalize();
}

// The direction goes along: the object may not be at hand where the document is opened, or the copy is.
void TGxDraftAnalysisStyle::BeforeSave(RSeStream&) { FollowAxisObject(); }

UTxResult TGxDraftAnalysisStyle::Clone(TGxDraftAnalysisStyle* target, RSeCloneCommander*) {
  FollowAxisObject();
  target->m_pullDirection = m_pullDirection;
  return {};
}

const OlGeMatrix3d& TGxDraftAnalysisStyle::GetTextureMatrix() {
  // For a unit normal the product with this vector lies within plus or minus (0.5 - c_rampMargin),
  // and the offset 0.5 moves that to c_rampMargin up to 1 - c_rampMargin. A face square to the
  // pull direction thus lands at one end of the ramp, one parallel to it at 0.5.
  m_textureMatrix = RampMatrix(GetPullDirection() * (0.5 - c_rampMargin), 0.5);
  // The texture is one pixel high, so the second coordinate is put at its middle.
  m_textureMatrix(1, 3) = 0.5;
  return m_textureMatrix;
}

bool TGxDraftAnalysisStyle::operator==(TGxAnalysisStyle& other) {
  if (this == &other) return true;
  if (!TGxTexturedAnalysisStyle::operator==(other)) return false;
  // The cast holds because the base comparison has already refused a style of another class.
  auto& same = static_cast<TGxDraftAnalysisStyle&>(other);
  if (m_flip != same.m_flip || m_DraftAxisIndex != same.m_DraftAxisIndex) return false;
  return TGxDraftAxisData(m_axisData).operator==(same.m_axisData);  // evaluates a copy
}

void TGxDraftAnalysisStyle::OnApply(GRxDrawTarget* target) {
  TGxTexturedAnalysisStyle::OnApply(target);
  // A second push on top of the base class's own, so OnUnApply has to pop this one before it calls
  // the base.
  target->Push(GRxState::TextureMatrix);
  target->SetTextureMatrix(GetTextureMatrix());
}

void TGxDraftAnalysisStyle::OnUnApply(GRxDrawTarget* target) {
  target->Pop();
  TGxTexturedAnalysisStyle::OnUnApply(target);
}
