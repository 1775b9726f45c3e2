/*
 * Keeps the stored state of an assembly: its files, instances, patterns, styles and positional
 * states, and tells others of changes. The registrations say which fields are stored; a file's
 * reference to its component is not among them, so it is made anew on demand. Following it leads
 * through LoadNode to the workspace, and from then on changes of the component come back through
 * OnEvent. Members are found by an id that is their position in a list, so entries must not be
 * removed or reordered.
 */
#include "app/assembly/AssemblyModel.h"

#include "app/assembly/Workspace.h"
#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"

#include <numbers>

RSE_REGISTER_FIELDS(ComponentFile, RSeIDed, RSeField(&Self::m_name))
RSE_REGISTER_FIELDS(InstanceModel, RDxComponentInstance, RSeField(&Self::m_id), RSeField(&Self::m_file),
                    RSeField(&Self::m_isSuppressed))

RSE_REGISTER_FIELDS(ElementModel, RDxComponentPatternElement, RSeField(&Self::m_id),
                    RSeField(&Self::m_member).Followed())

template <>
struct RSeCodec<Repetition> : RSeCodecSteps {
  static void Save(const Repetition& repetition, RSeStream& stream) {
    stream.Write(repetition.count);
    stream.Write(repetition.step);
    // Saving and loading ask for the same range, 0 to 100,000, so the two must be changed
    // together.
    stream.RequireWithin(repetition.count, 0, Repetition::c_most);
  }
  static void Load(Repetition& repetition, RSeStream& stream) {
    stream.Read(repetition.count);
    stream.Read(repetition.step);
    stream.RequireWithin(repetition.count, 0, Repetition::c_most);
  }
};

RSE_REGISTER_FIELDS(PatternModel, RDxComponentPattern, RSeField(&Self::m_id), RSeField(&Self::m_file),
                    RSeField(&Self::m_frame), RSeField(&Self::m_seed), RSeField(&Self::m_repetitions),
                    RSeField(&Self::m_elements).Followed())

RSE_REGISTER_FIELDS(AssemblyModel, RDxAssembly, RSeField(&Self::m_members), RSeField(&Self::m_files),
                    RSeField(&Self::m_styles), RSeField(&Self::m_stateNames), RSeField(&Self::m_state))

RSeRef<TGxSceneNode> ComponentFile::Node() {
  if (m_node.IsLoaded()) return RSeRef<TGxSceneNode>::UncheckedCast(m_node.Target());
  // The reference may be followed much later, when this file is gone; so the lambda asks for its
  // target first and answers null without one.
  const auto load = [file = RSeRef<ComponentFile>(this)] { return file.HasTarget() ? file->LoadNode() : nullptr; };
  if (!m_node.Value()) m_node = RSeRefBase::Unloaded(load, RSe::SegmentOf(this));
  return RSeRef<TGxSceneNode>::UncheckedCast(m_node);
}

bool ComponentFile::ForgetFailure() {
  const bool hasFailed = m_node.IsTargetUnresolved();
  // Only an emptied reference makes Node() build a new one; while the failed one stays, Node()
  // hands that out again.
  if (hasFailed) m_node = {};
  return hasFailed;
}

RSeIDed* ComponentFile::LoadNode() {
  Workspace* workspace = Workspace::Of(*this);
  KWxComponentNode* component = workspace ? workspace->ComponentOf(*this) : nullptr;
  if (component) ObserveChanges(component->GetLogicalComponent(), this);
  return component;
}

bool ComponentFile::OnEvent(const RSeEvent*) {
  AnnounceWithIt(this);
  if (const auto* assembly = RSe::Service<AssemblyModel>(this)) AnnounceWithIt(assembly);
  return true;
}

// --- Patterns --------------------------------------------------------------------------------------------------------

Repetition Repetition::Row(std::uint32_t count, const OlGeVector3d& spacing) {
  return {count, OlGeMatrix3d::translation(spacing)};
}

Repetition Repetition::Ring(std::uint32_t count, const OlGeVector3d& axis, const OlGePoint3d& centre) {
  // Spreads the elements over a full turn: a count of 4 gives steps of 90 degrees. A count of 0 is
  // taken as 1 here, so nothing is divided by zero.
  return {count, OlGeMatrix3d::rotation(2 * std::numbers::pi / std::max(count, 1u), axis, centre)};
}

OlGeMatrix3d PatternModel::FrameOf(std::uint32_t element) const {
  OlGeMatrix3d frame = m_frame;
  if (m_repetitions.empty()) return frame;
  // Raises the step to the power of the element by repeated squaring, so that element 100,000
  // takes 17 rounds. Element 5 is binary 101: the frame is multiplied by the step and then by its
  // fourth power, which makes five steps. Element 0 leaves the frame as it is.
  for (OlGeMatrix3d steps = m_repetitions.front().step; element; element /= 2, steps = steps * steps)
    if (element % 2) frame = frame * steps;
  return frame;
}

// --- The assembly ----------------------------------------------------------------------------------------------------

RDxNode* AssemblyModel::Find(std::uint32_t id) const {
  // Id 1 is entry 0. An id of 0 or past the end gives null, as does the gap of a deleted member.
  return id >= 1 && id <= m_members.size() ? m_members[id - 1].GetTarget() : nullptr;
}

RSeRef<ComponentFile> AssemblyModel::FileNamed(const WString& name) {
  RSeRef<ComponentFile>& file = m_files[name];
  if (!file.HasTarget()) file = RSe::New<ComponentFile>(this, name);
  return file;
}

RSeRef<FWxRenderingStyle> AssemblyModel::StyleOf(const GRxColor& color) {
  // Occurrences of equal colour share one style, so a style must not be changed for the sake of
  // one of them.
  for (const RSeRef<FWxRenderingStyle>& style : m_styles)
    if (style.HasTarget() && style->GetRenderAttributes().GetColor() == color) return style;
  auto* style = RSe::New<FWxRenderingStyle>(this, u"Colour");
  style->SetRenderAttributes(GRxMaterial(color));
  return m_styles.emplace_back(style);
}

static void AnnounceMove(const InstanceModel& instance) {
  if (Workspace* workspace = Workspace::Of(instance))
    workspace->Announce(instance, {AssemblyChange::Move, {instance.Id()}});
  AnnounceChange(&instance);
}

void AssemblyModel::Announce(const AssemblyChange& change) const {
  if (Workspace* workspace = Workspace::Of(*this)) workspace->Announce(*this, change);
}

void AssemblyModel::Move(InstanceModel& instance, const OlGeMatrix3d& place) {
  instance.SetTransform(place);
  RSeTxnMgr::KeepValue(&instance, nullptr, &instance.GetTransform(), [&instance] { AnnounceMove(instance); });
  RSeTxnMgr::KeepValue(this, nullptr, &m_members, [this] { AnnounceChange(this); });
  const RSeRef<RDxAssembly> assembly(this);  // observers may end it
  AnnounceMove(instance);
  AnnounceChange(assembly);
}

UTxGUID AssemblyModel::AddPositionalState(const WString& name) {
  const UTxGUID state = UTxGUID::New();
  m_stateNames[state] = name;
  PublishStateNames();
  return state;
}

void AssemblyModel::PublishStateNames() const {
  if (UFRxComponent* component = UFRx::ComponentOf(this))
    for (const auto& [state, name] : m_stateNames) component->SetStateName(state, name);
}
