/*
 * Keeps planes, axes, points and coordinate systems in place on a component, and describes how
 * they are saved. A feature stands at its base times its offset; the base comes from a face, if it
 * has one, or from the coordinate system that adopted it. The folder observes the component and,
 * after a change, has its features follow their faces and announce themselves. Setters go through
 * Change, which records the old value for the transaction before it writes the new one.
 */
#include "app/work/WorkFeatures.h"

#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "app/work/ComponentMeasures.h"
#include "host/geometry/OlGePlane.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/modeler/bodies/MIxEntityTag.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"
#include "host/utility/FirstFailure.h"

// The types use the same member names, so one list of fields serves them; what a type has beyond
// that comes last. An empty last argument leaves a trailing comma, which a braced list allows.
#define REGISTER_FEATURE(T, ParentClass, ...)                                                           \
  template <>                                                                                           \
  struct RSeRow<T> {                                                                                    \
    using Parent = ParentClass;                                                                         \
    using Embedded = std::tuple<GRxColor>;                                                              \
    static constexpr UTxLiteralStr name = u"" #T;                                                       \
    static constexpr std::tuple fields{                                                                 \
        RSeField(&T::m_folder),    RSeField(&T::m_id),                                                  \
        RSeField(&T::m_name),      RSeField(&T::m_role).Within(WorkRole::Ordinary, WorkRole::OfSystem), \
        RSeField(&T::m_base),      RSeField(&T::m_offset),                                              \
        RSeField(&T::m_body),      RSeField(&T::m_face),                                                \
        RSeField(&T::m_isVisible), RSeField(&T::m_color),                                               \
        RSeField(&T::m_isDashed),  __VA_ARGS__};                                                        \
  };                                                                                                    \
  RSE_REGISTER(T)
REGISTER_FEATURE(WorkPlane, RDxPlane, )
REGISTER_FEATURE(WorkAxis, RDxLine3, )
REGISTER_FEATURE(WorkPoint, RDxPoint3, )
REGISTER_FEATURE(CoordinateSystem, RDxUCS, RSeField(&CoordinateSystem::m_members))

template <>
struct RSeRow<WorkFolder> {
  using Parent = RDxNode;
  static constexpr UTxLiteralStr name = u"WorkFolder";
  // The bounds are not among the fields, so they are measured anew after loading.
  static constexpr std::tuple fields{RSeField(&WorkFolder::m_component), RSeField(&WorkFolder::m_features)};
  static constexpr auto PostRestore = &WorkFolder::PostRestore;
};
RSE_REGISTER(WorkFolder)

static std::vector<WorkFeature*> Living(const std::vector<RSeRef<RDxNode>>& models) {
  std::vector<WorkFeature*> features;
  // A reference that no longer leads to a feature is skipped, but stays in the list.
  for (const RSeRef<RDxNode>& model : models)
    if (WorkFeature* feature = WorkFeature::Of(model)) features.push_back(feature);
  return features;
}

// Frames on a face stand as near to the component's origin as they can, so they do not wander when the face grows.
std::optional<OlGeMatrix3d> FrameOf(const MIxFACE& face) {
  OlGePoint3d point, unused;
  OlGeVector3d direction, u, v;
  if (mix::is_PlanarFace(face)) {
    // The foot of the perpendicular from the origin becomes the frame's origin: a face at z = 3
    // gives (0, 0, 3), however wide it is and wherever its middle lies.
    const OlGePlane plane(mix::face_position(face, {}), mix::plane_normal(face));
    plane.getCoordSystem(unused, u, v);
    return OlGeMatrix3d().setCoordSystem(plane.closestPointTo({}), u, v, plane.normal());
  }
  // Faces with neither a plane nor an axis have no frame.
  if (!mix::get_face_axis(face, point, direction)) return {};
  // The plane through the origin square to the axis meets it at its nearest point: an axis along z
  // through (2, 0, 7) gives (2, 0, 0). The frame's first axis runs along the axis of the face,
  // unlike on a plane, where the third is the normal.
  const OlGePlane across({}, direction);
  across.getCoordSystem(unused, u, v);
  return OlGeMatrix3d().setCoordSystem(across.closestPointTo(point), across.normal(), u, v);
}

// --- Features --------------------------------------------------------------------------------------------------------

WorkFolder* WorkFeature::Folder() const { return m_folder.GetTarget(); }

template <class T>
void WorkFeature::Change(T& field, const T& value) {
  // Holds the old value and exchanges it with the field at each run, so the same function undoes
  // and redoes. Members are moved in the same step, as their bases depend on this feature's frame.
  const auto swap = [this, &field, other = field]() mutable { std::swap(field, other), TakeMembersAlong(); };
  // Must come before the assignment, while the field still has its old value.
  RSeTxnMgr::KeepValue(&Model(), swap, &field, [this] { Announce(); });
  field = value;
  Announce();
}

void WorkFeature::SetOffset(const OlGeMatrix3d& offset) { Change(m_offset, offset); }
void WorkFeature::SetVisible(bool visible) { Change(m_isVisible, visible); }
void WorkFeature::SetColor(const GRxColor& color) { Change(m_color, color); }
void WorkFeature::SetDashed(bool dashed) { Change(m_isDashed, dashed); }

void WorkFeature::Announce() { AnnounceChange(&Model()); }

std::optional<OlGeMatrix3d> WorkFeature::FaceFrame() const {
  if (!m_body.HasTarget()) return {};
  // The face is kept as an id and looked up at each call, so the frame is that of the body as it
  // is now.
  return FrameOf(MIxEntityTag(mix::PartitionOf(m_body->GetBody()), m_face).GetEntity());
}

// Whoever hears of something else may ask this one where it stands before the folder has heard of the face.
OlGeMatrix3d WorkFeature::Frame() const { return FaceFrame().value_or(m_base) * m_offset; }

// Keeps the old base when the face is gone, and tells whether there was one to follow.
bool WorkFeature::FollowFace() {
  const std::optional<OlGeMatrix3d> frame = FaceFrame();
  if (frame) m_base = *frame;
  return frame.has_value();
}

std::vector<WorkFeature*> CoordinateSystem::Members() const { return Living(m_members); }

// From here on the member's offset counts from the system's frame, so the member may jump when it
// is adopted.
void CoordinateSystem::Adopt(WorkFeature& member) {
  m_members.push_back(&member.Model());
  member.m_base = Frame();
  member.Announce();
}

void CoordinateSystem::TakeMembersAlong() {
  for (WorkFeature* member : Members()) member->m_base = Frame();
}

void CoordinateSystem::Announce() {
  TakeMembersAlong();
  // The system comes first, then its members, whose bases are already up to date. The references
  // are collected beforehand, and a failure is held back until the rest have been announced.
  std::vector<RSeRef<RDxNode>> changed{&Model()};
  for (WorkFeature* member : Members()) changed.push_back(&member->Model());
  FirstFailure failure;
  for (const RSeRef<RDxNode>& each : changed)  // observers may delete any of them
    failure.Catch([&] { AnnounceChange(each); });
  failure.Throw();
}

// --- The folder ------------------------------------------------------------------------------------------------------

WorkFolder::WorkFolder(RSeRef<RDxComponent> component) : m_component(component) { ObserveChanges(component, this); }

UTxResult WorkFolder::PostRestore(RSeMetaContext&) {
  // Observing is not saved, so it has to be set up again after loading.
  ObserveChanges(m_component, this);
  return {};
}

WorkFolder* WorkFolder::Of(const RSeRef<RDxComponent>& component) {
  const RSeSegment* segment = RSe::SegmentOf(component);
  // Roots are numbered from 1, hence the inclusive end. A component without a segment has no
  // folder.
  for (std::uint32_t number = 1; segment && number <= segment->Roots(); ++number)
    if (auto* folder = RSe::Cast<WorkFolder>(segment->Root(number).GetTarget());
        folder && folder->m_component == component)
      return folder;
  return nullptr;
}

std::vector<WorkFeature*> WorkFolder::Features() const { return Living(m_features); }

const BBox& WorkFolder::Bounds() {
  // Measured when first asked for, then kept until OnEvent drops it.
  if (!m_bounds) m_bounds = BoundsOf(m_component);
  return *m_bounds;
}

void WorkFolder::Enter(WorkFeature& feature, const WString& name, const OlGeMatrix3d& offset, WorkRole role) {
  constexpr std::uint32_t c_firstId = 1'000'000'000;
  feature.m_folder = this;
  // The first feature gets 1000000000, the third 1000000002. The list must not shrink, or an id
  // would be given twice; that is why dead references stay in it.
  feature.m_id = c_firstId + static_cast<std::uint32_t>(m_features.size());
  feature.m_name = name;
  feature.m_offset = offset;
  feature.m_role = role;
  feature.m_isVisible = role == WorkRole::Ordinary;
  m_features.push_back(&feature.Model());
}

void WorkFolder::BuildOn(WorkFeature& feature, const FaceOfBody& face) {
  feature.m_body = face.body;
  feature.m_face = MIxDualCurrency(face.face, MIxDualCurrency::c_anyType).GetId();
  // A face without a frame leaves the base as it was, and nothing is announced.
  if (feature.FollowFace()) feature.Announce();
}

// Hidden features take their size when they are shown, so a component that shows none is never measured.
bool WorkFolder::OnEvent(const RSeEvent*) {
  // Dropped before anything is announced, since observers may ask for the bounds and must not get
  // the old ones.
  m_bounds.reset();
  FirstFailure failure;
  for (const RSeRef<RDxNode>& model : std::vector(m_features))  // observers may delete any of them
    if (WorkFeature* feature = WorkFeature::Of(model); feature && (feature->FollowFace() || feature->IsVisible()))
      failure.Catch([&] { feature->Announce(); });
  // Failures wait until the remaining features have had their turn.
  failure.Throw();
  return true;
}
