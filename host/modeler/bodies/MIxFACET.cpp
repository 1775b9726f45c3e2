/*
 * Turns faces into triangles and hands them to a MixTriMesh, either through a MIxFACET or through
 * make_mesh_mgr, facet_face and clean_mesh_mgr. Both ways meet in Facet, which asks the timer,
 * tessellates with the refinement stored on the face and passes the result to Send. Refinements
 * therefore have to be set before faceting. The log, the current manager, the timer and the active
 * partition are plain statics shared by all callers.
 */
#include "host/modeler/bodies/MIxFACET.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/MIxTessellate.h"
#include "host/modeler/bodies/mix.h"
#include "host/utility/UTxResultMessageParent.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace mix {
namespace {

constexpr std::uint32_t c_faceFailed = 0xe015032f;

// Borrowed from the caller of set_faceter_log, who must pass null before the list goes away.
std::vector<std::string_view>* s_log = nullptr;
void Note(std::string_view call) {
  if (s_log) s_log->push_back(call);
}

UTxResult Fail(std::uint32_t code, const WString& text) {
  UTxResultMessageParent::Raise(code, text);
  return code;
}

void Send(const MIxFACE& face, const MIxShape* shape, const MIxFaceMesh& mesh, MixTriMesh& output) {
  output.OnBeginFace(face);
  const auto points = static_cast<std::int32_t>(mesh.points.size());
  const auto indices = static_cast<std::int32_t>(mesh.triangles.size());
  // A refusal skips the contents, but OnEndFace still follows, so begin and end stay paired.
  if (output.OnCounts(0, points, indices)) {
    for (std::int32_t i = 0; i < points; ++i) output.OnPoint(i, mesh.points[i], mesh.normals[i], mesh.uvs[i]);
    for (std::int32_t i = 0; i < indices; ++i) output.OnIndex(0, i % 3, mesh.triangles[i]);
    // The shape is null for a face that was not found. Facet clears the mesh then, so there is no
    // border to look up.
    for (const MIxFaceMesh::Border& border : mesh.borders)
      output.OnEdge(MIxEDGE(shape->HandleOf(MIxKind::Edge, border.edge)), border.a, border.first, border.last,
                    border.b);
  }
  output.OnEndFace();
}

UTxResult Facet(std::span<const MIxFACE> faces, MIxFaceMesh& mesh, MixTriMesh& output) {
  UTxResult first;
  for (const MIxFACE& face : faces) {
    // Asked before each face, so the faces already sent stay complete. The timeout is returned
    // even if a face failed earlier.
    if (zsk_timer_interrupt_enabler::TimeIsUp()) return Fail(c_timeIsUp, u"Time ran out while faceting.");
    const MIxFound found(face);
    const bool good = found.Face() && MIxTessellate(*found.shape, *found.Face(), found.Face()->refinement, mesh);
    // A failed face is still sent, empty, and the others follow. Only the first failure raises a
    // message and is returned.
    if (!good) mesh.Clear();
    Send(face, found.shape, mesh, output);
    if (!good && !first.IsError()) first = Fail(c_faceFailed, u"A face cannot be faceted.");
  }
  return first;
}

}  // namespace

MIxFACET::MIxFACET(MixTriMesh* output) : m_output(output), m_mesh(std::make_unique<MIxFaceMesh>()) {}
MIxFACET::~MIxFACET() = default;

void MIxFACET::set_refinement(const MIxENTITY& entity, double tolerance, double angle, std::int32_t kind,
                              double maxEdgeLength, bool) {
  set_entity_refinement(entity, {tolerance, angle, kind, maxEdgeLength}, true);
}

UTxResult MIxFACET::compute(std::span<const MIxFACE> faces) { return Facet(faces, *m_mesh, *m_output); }

void set_entity_refinement(const MIxENTITY& entity, const Refinement& refinement, bool isSet) {
  // The flag decides about the log entry alone; the refinement is stored either way.
  if (!isSet) Note("reset_refinement");
  const MIxFound found(entity);
  // A face takes the values itself and a body passes them to all its faces; other kinds are left
  // as they are.
  if (found.Face()) found.Face()->refinement = refinement;
  if (found.Is(MIxKind::Body))
    for (MIxShape::Face& face : found.shape->faces) face.refinement = refinement;
}

class MixTriMeshMgr {
 public:
  // Borrowed; deleting the manager leaves it alone.
  MixTriMesh* output;
  MIxFaceMesh mesh;
};

namespace {

MixTriMeshMgr* s_manager = nullptr;

}  // namespace

MixTriMeshMgr* make_mesh_mgr(MixTriMesh* output, const RSeRef<MIxPartition>&) {
  Note("make_mesh_mgr");
  // The newest manager is the one facet_face uses. The caller has to hand it to clean_mesh_mgr,
  // which deletes it.
  return s_manager = new MixTriMeshMgr{output, {}};
}

void clean_mesh_mgr(MixTriMeshMgr* manager) {
  Note("clean_mesh_mgr");
  // Cleaning an older manager leaves the current one in use.
  if (manager == s_manager) s_manager = nullptr;
  delete manager;
}

UTxResult facet_face(const MIxFACE& face) {
  Note("facet_face");
  return s_manager ? Facet({&face, 1}, s_manager->mesh, *s_manager->output)
                   : Fail(c_faceFailed, u"Nothing takes the triangles of a face.");
}

void tessellate_edge(const MIxEDGE& edge, std::vector<OlGePoint3d>& points, double tolerance, std::int32_t maxPoints,
                     const OlGeMatrix3d* transform) {
  points.clear();
  const MIxFound found(edge);
  // The list is already cleared, so each refusal gives an empty result.
  if (!found.Edge() || !std::isfinite(tolerance) || maxPoints < 2) return;
  // A tolerance of zero or below is raised to get_resabs.
  const Refinement refinement{std::max(tolerance, get_resabs())};
  // It takes one point more than steps, so a limit of 10 points allows 9 steps. The limit wins
  // over the tolerance.
  const std::int32_t steps = std::min(MIxStepsOf(*found.shape, *found.Edge(), refinement), maxPoints - 1);
  points.reserve(steps + 1);
  for (std::int32_t i = 0; i <= steps; ++i) {
    points.push_back(MIxPointAt(*found.shape, *found.Edge(), i, steps));
    if (transform) points.back().transformBy(*transform);
  }
}

void initialize_faceter() { Note("initialize_faceter"); }
void terminate_faceter() { Note("terminate_faceter"); }
void nop_bb_begin() { Note("nop_bb_begin"); }
void nop_bb_end() { Note("nop_bb_end"); }
void simplify_face(const MIxFACE&, double) { Note("simplify_face"); }
void restore_face(const MIxFACE&) { Note("restore_face"); }
void set_faceter_log(std::vector<std::string_view>* log) { s_log = log; }

namespace {

zsk_timer_interrupt_enabler* s_timer = nullptr;
std::int32_t s_forcedAfter = -1;

}  // namespace

// Timers form a stack through m_outer and must end in reverse order. The forced count is copied
// here, so ForceTimeoutAfter only affects timers made later.
zsk_timer_interrupt_enabler::zsk_timer_interrupt_enabler(bool enabled, double seconds, bool, bool, bool)
    : m_enabled(enabled), m_facesLeft(s_forcedAfter), m_outer(s_timer) {
  if (enabled && seconds > 0) m_end = Clock::now() + std::chrono::duration<double>(seconds);
  s_timer = this;
}
zsk_timer_interrupt_enabler::~zsk_timer_interrupt_enabler() { s_timer = m_outer; }

void zsk_timer_interrupt_enabler::ForceTimeoutAfter(std::int32_t faces) { s_forcedAfter = faces; }

bool zsk_timer_interrupt_enabler::TimeIsUp() {
  // Only the innermost timer is asked; a disabled one hides those around it.
  if (!s_timer || !s_timer->m_enabled) return false;
  // With a forced count of 2 the first two calls bring it to 0 and the third reports the timeout.
  // A count of -1 never gets there.
  const bool isForced = s_timer->m_facesLeft == 0;
  if (s_timer->m_facesLeft > 0) --s_timer->m_facesLeft;
  // Once set, the flag stays, so each later call on this timer gives the same answer.
  s_timer->m_timedOut |= isForced || Clock::now() >= s_timer->m_end;
  return s_timer->m_timedOut;
}

}  // namespace mix

namespace {

MIxSetActivePartition* s_activePartition = nullptr;

}  // namespace

MIxSetActivePartition::MIxSetActivePartition(const RSeRef<MIxPartition>& partition) : m_partition(partition) {
  // Scopes must not nest, because the destructor sets null and does not bring back an outer one.
  assert(!s_activePartition);
  s_activePartition = this;
}
MIxSetActivePartition::~MIxSetActivePartition() { s_activePartition = nullptr; }

RSeRef<MIxPartition> MIxSetActivePartition::Current() {
  return s_activePartition ? s_activePartition->m_partition : RSeRef<MIxPartition>();
}
