#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/modeler/shapes/MIxRefinement.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/UTxResult.h"

#include <chrono>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

class MIxPartition;
struct MIxFaceMesh;

// An application may define these itself, for a modeller of its own. They are seen although it hides its other names.
#pragma GCC visibility push(default)

// Turning faces into triangles and edges into points. Neighbouring faces share the points of their common edge exactly.
// One pass:
//
//   initialize_faceter()                        may come again after an unfinished pass
//   MIxSetActivePartition, nop_bb_begin()       also alone, before tessellate_edge
//   MIxFACET(output)                            the output stays the caller's
//   make_mesh_mgr(output, partition)
//     each face: set_refinement, simplify_face
//     compute(faces) or facet_face(face)
//     each face: restore_face, set_entity_refinement
//   nop_bb_end()
//   clean_mesh_mgr(manager)                     the output may be gone by now
//   terminate_faceter()
namespace mix {

// Receives the triangles. For each face: begin, counts, the points 0, 1, 2 ..., indices, one call an edge, end. What is
// reserved is 0.
class MixTriMesh {
 public:
  virtual ~MixTriMesh() = default;
  virtual bool OnCounts(std::int32_t reserved, std::int32_t points, std::int32_t indices) = 0;
  virtual std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                               const OlGePoint2d& uv) = 0;  // answers the index

  // For the corners 0, 1 and 2 of one triangle after the other; counter-clockwise, seen from outside.
  virtual void OnIndex(std::int32_t reserved, std::int32_t corner, std::int32_t point) = 0;

  // Points a and b lie at the edge's ends, `first` to `last` between them, numbered from a to b; -1 when there are
  // none. Edges come in any order and run either way. A closed edge begins and ends at one point, or at two in the same
  // place where a round face has a seam. The seam itself is no edge.
  virtual void OnEdge(const MIxEDGE& edge, std::int32_t a, std::int32_t first, std::int32_t last, std::int32_t b) = 0;
  virtual void OnBeginFace(const MIxFACE& face) = 0;
  virtual void OnEndFace() = 0;
};

inline constexpr std::uint32_t c_timeIsUp = 0xe015032e;

// Turns lists of faces into triangles.
class MIxFACET {
 public:
  explicit MIxFACET(MixTriMesh* output);
  ~MIxFACET();
  MIxFACET(const MIxFACET&) = delete;
  MIxFACET& operator=(const MIxFACET&) = delete;

  // For this face, or all faces of this body, until set again.
  void set_refinement(const MIxENTITY& entity, double tolerance, double angle, std::int32_t kind, double maxEdgeLength,
                      bool);

  // All faces in order. One that fails is announced without points, the others follow, and the answer is the first
  // error. Only a time-out ends the run; then the answer is c_timeIsUp, unless a face failed before.
  UTxResult compute(std::span<const MIxFACE> faces);

 private:
  MixTriMesh* m_output;
  std::unique_ptr<MIxFaceMesh> m_mesh;  // kept from face to face
};

// Where facet_face reports to; made and cleaned in pairs.
class MixTriMeshMgr;
MixTriMeshMgr* make_mesh_mgr(MixTriMesh* output, const RSeRef<MIxPartition>& partition);
void clean_mesh_mgr(MixTriMeshMgr* manager);

UTxResult facet_face(const MIxFACE& face);  // one face, with the same calls as compute
void set_entity_refinement(const MIxENTITY& entity, const Refinement& refinement, bool);

// Points along an edge, its ends included, never more than maxPoints. Larger tolerances give fewer.
void tessellate_edge(const MIxEDGE& edge, std::vector<OlGePoint3d>& points, double tolerance, std::int32_t maxPoints,
                     const OlGeMatrix3d* transform = nullptr);

// The frame of a pass. Nothing here needs it; each call is noted in the log, when one is set.
void initialize_faceter();
void terminate_faceter();
void nop_bb_begin();
void nop_bb_end();
void simplify_face(const MIxFACE& face, double size);
void restore_face(const MIxFACE& face);
void set_faceter_log(std::vector<std::string_view>* log);  // not owned; null ends it

// Gives the runs within its life a time limit.
class zsk_timer_interrupt_enabler {
 public:
  zsk_timer_interrupt_enabler(bool enabled, double seconds, bool, bool, bool);  // 0: no limit
  ~zsk_timer_interrupt_enabler();
  zsk_timer_interrupt_enabler(const zsk_timer_interrupt_enabler&) = delete;
  zsk_timer_interrupt_enabler& operator=(const zsk_timer_interrupt_enabler&) = delete;

  bool SuccessToEnable() const { return m_enabled; }
  bool IsTimeout() const { return m_timedOut; }  // asked after the run

  // Limits that are set from now on are reached after so many faces at the latest; -1 ends that.
  static void ForceTimeoutAfter(std::int32_t faces);

  // Asked before each face.
  static bool TimeIsUp();

 private:
  using Clock = std::chrono::steady_clock;

  bool m_enabled;
  bool m_timedOut = false;
  std::int32_t m_facesLeft;  // negative: the clock alone counts
  std::chrono::time_point<Clock, std::chrono::duration<double>> m_end = Clock::time_point::max();
  zsk_timer_interrupt_enabler* m_outer;
};

}  // namespace mix

// Names the partition that is worked on. At most one lives at a time.
class MIxSetActivePartition {
 public:
  explicit MIxSetActivePartition(const RSeRef<MIxPartition>& partition);
  ~MIxSetActivePartition();
  MIxSetActivePartition(const MIxSetActivePartition&) = delete;
  MIxSetActivePartition& operator=(const MIxSetActivePartition&) = delete;

  static RSeRef<MIxPartition> Current();  // empty when none is named

 private:
  RSeRef<MIxPartition> m_partition;
};

#pragma GCC visibility pop
