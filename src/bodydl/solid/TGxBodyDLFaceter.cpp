/*
 * Tessellates faces and edges of solid bodies for one level of detail and attaches the results to
 * their display list entities. A run shares one Pass, which sets up the modeller step by step: an
 * edge needs only the active partition, the first face also needs the faceting session and the
 * mesh manager. Faces go through Facet, which sets their refinement, hides small holes,
 * tessellates and then judges the result. BeginFaceting must come before a run and EndFaceting
 * after it, since dropping the Pass is what releases the modeller again.
 */
#include "bodydl/solid/TGxBodyDLFaceter.h"

#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLSolidMeshBuilder.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/System.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/view/TGxDisplayPreferences.h"

#include <cmath>
#include <optional>

namespace {

// The modeller works on this partition, and keeps no history meanwhile.
class ActivePartition {
 public:
  // The member makes the partition active before this body runs, and it is destroyed after the
  // destructor's body. So both calls fall while the partition is still active.
  explicit ActivePartition(const RSeRef<MIxPartition>& partition) : m_active(partition) { mix::nop_bb_begin(); }
  ~ActivePartition() { mix::nop_bb_end(); }
  ActivePartition(const ActivePartition&) = delete;

 private:
  MIxSetActivePartition m_active;
};

// The modeller is set up for tessellating faces.
struct FacetingSession {
  FacetingSession() { mix::initialize_faceter(); }
  ~FacetingSession() { mix::terminate_faceter(); }
  FacetingSession(const FacetingSession&) = delete;
};

// Holes too small to be seen are left out.
class SmallHolesRemoved {
 public:
  // A size of zero or less leaves an empty span, so nothing is simplified and nothing restored.
  // The faces are not copied and must outlive this object.
  SmallHolesRemoved(std::span<const MIxFACE> faces, double size) : m_faces(size > 0 ? faces : faces.first(0)) {
    for (const MIxFACE& face : m_faces) mix::simplify_face(face, size);
  }
  ~SmallHolesRemoved() {
    for (const MIxFACE& face : m_faces) mix::restore_face(face);
  }
  SmallHolesRemoved(const SmallHolesRemoved&) = delete;

 private:
  std::span<const MIxFACE> m_faces;
};

// Reads a bit field of the options as a small number. The mask's lowest set bit is the divisor
// that shifts the field down: with mask 0x30 and options 0x25 this is 0x20 / 0x10 = 2. The mask
// must not be zero.
std::int32_t Bits(std::uint32_t mask) {
  return static_cast<std::int32_t>((DisplayPreferences().GetFacetingOptions() & mask) / (mask & -mask));
}

void SetFaceRefinement(mix::MIxFACET& modeller, const MIxFACE& face, const BodyLevelItems& items) {
  double tolerance = static_cast<float>(items.tolerance);
  if (DisplayPreferences().IsPreviewDisplay()) tolerance *= DisplayPreferences().FacetDegradeFactor();
  const std::int32_t segments = DisplayPreferences().GetMinCircleSegments();
  // 36 segments to a circle give 10 degrees for each; with 5 or fewer, the angle is passed as 0.
  const double angle = segments > 5 ? 360.0 / segments : 0;

  const std::int32_t ofCones = Bits(TGxDisplayPreferences::ConeRefinement);
  const std::int32_t ofSplines = Bits(TGxDisplayPreferences::SplineRefinement);
  std::int32_t kind = 0;
  if (ofCones && mix::is_StronglyConicalFace(face)) kind = ofCones;
  // Tested last, so the spline setting wins for a face that passes both tests.
  if (ofSplines && mix::is_SplineFace(face)) kind = ofSplines;
  modeller.set_refinement(face, tolerance, angle, kind, items.maxFacetLength, true);
}

}  // namespace

// What the modeller is told around a run of faces and edges, each thing at the first entity that needs it. The members
// end in the order in which the modeller wants them to, which is the reverse of this one.
struct TGxBodyDLSolidFaceter::Pass {
  Pass(TGxBodyDLBuilder& builder, std::int32_t level) : items(builder, level) {}

  // The first entity decides: later calls in the same pass keep the partition that is already
  // active. A pass should therefore stay within one partition.
  void ActivatePartitionOf(const MIxENTITY& entity) {
    if (!partition) partition.emplace(mix::PartitionOf(entity));
  }
  void BeginFaces(const MIxFACE& first) {
    if (session) return;
    session.emplace();
    ActivatePartitionOf(first);
    if (!DisplayPreferences().IsPreviewDisplay()) busy.emplace();
    meshes.emplace(items);
    manager.reset(mix::make_mesh_mgr(&*meshes, mix::PartitionOf(first)));
  }

  BodyLevelItems items;
  std::optional<CWaitCursor> busy;
  std::optional<FacetingSession> session;
  std::unique_ptr<mix::MixTriMeshMgr, void (*)(mix::MixTriMeshMgr*)> manager{nullptr, &mix::clean_mesh_mgr};
  std::optional<TGxBodyDLSolidMeshBuilder> meshes;
  std::optional<ActivePartition> partition;
};

TGxBodyDLSolidFaceter::TGxBodyDLSolidFaceter() = default;
TGxBodyDLSolidFaceter::~TGxBodyDLSolidFaceter() = default;

// The time-out flag is cleared here and not in EndFaceting, so it can still be asked for once the
// run is over.
void TGxBodyDLSolidFaceter::BeginFaceting() {
  m_pass.reset();
  m_hasRunOutOfTime = false;
}
void TGxBodyDLSolidFaceter::EndFaceting() { m_pass.reset(); }

// Null when the level cannot be tessellated.
TGxBodyDLSolidFaceter::Pass* TGxBodyDLSolidFaceter::StartPass() {
  // The pass takes its level when it is made, so SetLevel has to precede the first entity. A
  // tolerance that is not finite gives null at each call.
  if (!m_pass && m_builder) m_pass = std::make_unique<Pass>(*m_builder, m_level);
  return m_pass && std::isfinite(m_pass->items.tolerance) ? m_pass.get() : nullptr;
}

template <class Tessellate>
bool TGxBodyDLSolidFaceter::Facet(std::span<const MIxFACE> faces, Tessellate tessellate) {
  Pass* pass = faces.empty() ? nullptr : StartPass();
  if (!pass) return false;
  pass->BeginFaces(faces.front());

  for (const MIxFACE& face : faces) SetFaceRefinement(pass->meshes->Modeller(), face, pass->items);
  // Named so that it lives until the return: the holes must stay away during tessellation and come
  // back afterwards.
  const SmallHolesRemoved simplified(faces, DisplayPreferences().GetMinLoopDiameterFactor() * pass->items.tolerance);
  const UTxResult result = tessellate(*pass->meshes);
  // Running out of time does not make the level bogus; other errors do. Both still answer true,
  // since some faces may have got their meshes.
  if (result == mix::c_timeIsUp) m_hasRunOutOfTime = true;
  else if (result.IsError()) m_builder->Levels().SetBogus(m_level, true);
  return true;
}

bool TGxBodyDLSolidFaceter::FacetFaces(std::span<const MIxFACE> faces) {
  return Facet(faces, [&](TGxBodyDLSolidMeshBuilder& meshes) { return meshes.Facet(faces); });
}

bool TGxBodyDLSolidFaceter::FacetFace(const MIxFACE& face, bool needsTexture) {
  if (!Facet({&face, 1}, [&](TGxBodyDLSolidMeshBuilder& meshes) { return meshes.Facet(face, needsTexture); }))
    return false;
  mix::set_entity_refinement(face, {}, false);
  return true;
}

bool TGxBodyDLSolidFaceter::FacetEdge(const MIxEDGE& edge, bool isFaceted) {
  Pass* pass = isFaceted ? StartPass() : nullptr;
  TGxBodyDLEntity* entity = pass ? pass->items.FindUnfilled(edge) : nullptr;
  if (!entity) return false;
  pass->ActivatePartitionOf(edge);

  // As many points as the tolerance asks for, unless these are too many.
  constexpr int c_attempts = 32;
  // A result that reaches the limit counts as cut off and is tried again with twice the tolerance
  // and a third more points: 10000, then 13333, then 17777. Even after 32 rounds the limit stays
  // below 100 million, well within 32 bits. The last result is used in any case.
  std::int32_t maxPoints = 10000;
  // The modeller's resolution is the lower bound; a tolerance of zero would stay zero however
  // often it is doubled.
  double tolerance = std::max(pass->items.tolerance, mix::get_resabs());
  std::vector<OlGePoint3d> points;
  for (int i = 0; i < c_attempts; ++i, tolerance *= 2, maxPoints += maxPoints / 3) {
    mix::tessellate_edge(edge, points, tolerance, maxPoints);
    if (points.size() < static_cast<std::size_t>(maxPoints)) break;
  }
  auto* line = RSe::New<TGxDisplayListPolyLine>(pass->items.place);
  line->SetPoints(points);
  // A copy, so that clearing the handlers does not touch the items that later faces of the pass
  // use.
  BodyLevelItems items = pass->items;
  items.handlers = 0;  // those of the level treat only what comes with a face
  items.Attach(*entity, line);
  return true;
}

BBox TGxBodyDLSolidFaceter::GetBoundingBox(const MIxENTITY& entity) { return mix::get_entity_box(entity); }
