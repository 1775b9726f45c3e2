/*
 * Asks the modeller for the points and triangles of a live entity, packs them into a display list
 * item of the current level and hangs that item on the entities which the builder's map finds.
 * Builder and level have to be set first, because tolerance, special handlers and the place of new
 * items all depend on them; without a builder the single requests return false. A run is bracketed
 * by BeginFaceting and EndFaceting, which bound the life of the wait cursor.
 */
#include "bodydl/tspline/TGxBodyDLTSplineFaceter.h"

#include "bodydl/tspline/TGxTSBodyDLBuilder.h"
#include "bodydl/tspline/TGxTSBodyDLEntity.h"
#include "host/platform/System.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxDisplayPreferences.h"

#include <algorithm>

namespace {

// What the modeller makes of a face or of a whole body.
struct Tessellation {
  std::vector<OlGePoint3d> points;
  std::vector<OlGeVector3d> normals;
  std::vector<OlGePoint2d> uvs;  // the principal curvatures, when they were asked for
  std::vector<std::int32_t> indices;

  // Whatever is not a face is taken for a body. The requests with uvs take no mode, so the mode
  // counts only without them.
  bool Make(const TSxENTITY& live, bool mode, double tolerance, bool withUvs) {
    if (live.is_FACE()) {
      const TSxFACE face(live);
      return withUvs ? face.facet_face(tolerance, points, normals, uvs, indices)
                     : face.facet_face(mode, tolerance, points, normals, indices);
    }
    const TSxBODY body(live);
    return withUvs ? body.facet_body(tolerance, points, normals, uvs, indices)
                   : body.facet_body(mode, tolerance, points, normals, indices);
  }

  // A failure may leave anything.
  bool IsSound(bool withUvs) const {
    // Four points with indices 0 1 2 0 2 3 pass; an index of 4, or five indices, fail. The range
    // matters because Fill casts to unsigned, where -1 would become a huge index.
    return normals.size() == points.size() && (!withUvs || uvs.size() == points.size()) && indices.size() % 3 == 0 &&
           std::all_of(indices.begin(), indices.end(),
                       [&](std::int32_t index) { return index >= 0 && index < std::ssize(points); });
  }

  void Fill(TGxDisplayListMesh& mesh) const {
    mesh.SetPoints(points);
    mesh.SetNormals(normals);
    mesh.SetConnectivity(std::vector<std::uint32_t>(indices.begin(), indices.end()));
    if (uvs.empty()) return;
    std::vector<GRxTexCoord2> coordinates;
    coordinates.reserve(uvs.size());
    for (const OlGePoint2d& uv : uvs) coordinates.push_back({static_cast<float>(uv.x), static_cast<float>(uv.y)});
    mesh.SetTextureCoordinates(coordinates);
  }
};

}  // namespace

TGxBodyDLTSplineFaceter::TGxBodyDLTSplineFaceter(bool mode) : m_mode(mode) {}
TGxBodyDLTSplineFaceter::~TGxBodyDLTSplineFaceter() = default;

// Only FacetFace makes the cursor, so a run of edges and vertices shows none.
void TGxBodyDLTSplineFaceter::BeginFaceting() { m_busy.reset(); }
void TGxBodyDLTSplineFaceter::EndFaceting() { m_busy.reset(); }

double TGxBodyDLTSplineFaceter::Tolerance() const {
  // In preview the tolerance is scaled: 0.01 for the level and a factor of 4 give 0.04.
  return m_builder->GetChordalToleranceForLevel(m_level) *
         (DisplayPreferences().IsPreviewDisplay() ? DisplayPreferences().FacetDegradeFactor() : 1);
}

bool TGxBodyDLTSplineFaceter::FacetFace(const TSxENTITY& live, bool) {
  if (!m_builder) return false;
  if (!m_busy && !DisplayPreferences().IsPreviewDisplay()) m_busy = std::make_unique<CWaitCursor>();

  const auto handlers = static_cast<std::uint32_t>(m_builder->GetSpecialHandlerMaskForLevel(m_level));
  // Curvatures serve the special handlers of the level, so without handlers they are not asked
  // for, nor when the mode is on.
  const bool withUvs = !m_mode && handlers;
  Tessellation facets;
  const bool isDone = facets.Make(live, m_mode, Tolerance(), withUvs);
  const bool isSound = facets.IsSound(withUvs);
  // The level is marked, but the mesh is still made and attached. With an item in place the entity
  // counts as done, and the builder's walk does not ask for it again. A result that was reported
  // as failed but passes the checks is still filled in.
  if (!isDone || !isSound) m_builder->Levels().SetBogus(m_level, true);

  const RSe::Owner place = m_builder->PlaceOfItems(m_level);
  TGxDisplayListMesh* mesh = m_builder->Levels().IsEnhanced(m_level) ? RSe::New<TGxDisplayListEnhancedMesh>(place)
                                                                     : RSe::New<TGxDisplayListMesh>(place);
  if (isSound) facets.Fill(*mesh);
  Attach(live, mesh, handlers);
  return true;
}

bool TGxBodyDLTSplineFaceter::FacetFaces(std::span<const TSxFACE> faces) {
  for (const TSxFACE& face : faces) FacetFace(face, false);
  return !faces.empty();
}

bool TGxBodyDLTSplineFaceter::FacetEdge(const TSxEDGE& edge) {
  if (!m_builder) return false;
  std::vector<OlGePoint3d> points;
  edge.facet_edge(m_mode, Tolerance(), points);
  auto* line = RSe::New<TGxDisplayListPolyLine>(m_builder->PlaceOfItems(m_level));
  line->SetPoints(points);
  Attach(edge, line, 0);
  return true;
}

bool TGxBodyDLTSplineFaceter::FacetVertex(const TSxVERTEX& vertex, bool) {
  if (!m_builder) return false;
  auto* point = RSe::New<TGxDisplayListPoint>(m_builder->PlaceOfItems(m_level), vertex.get_position(m_mode),
                                              TGxDisplayListPoint::TSplineVertex);
  point->SetWeighted(m_builder->FindWeight(vertex) != nullptr);
  Attach(vertex, point, 0);
  return true;
}

// The first entity without an item owns the new one, others show it too.
void TGxBodyDLTSplineFaceter::Attach(const TSxENTITY& live, TGxDisplayListItem* item, std::uint32_t handlers) {
  // One live entity can have several display entities: a symmetry edge has two. The first takes
  // the line through Add and becomes the owner, the second gets the same line through ShareItem.
  std::vector<TGxTSBodyDLEntity*> entities;
  if (const TGxTSBodyDLEntityMap* map = m_builder->GetEntityMap()) map->Find(live, entities);
  TGxTSBodyDLEntity* owner = nullptr;
  for (TGxTSBodyDLEntity* entity : entities) {
    if (owner) entity->ShareItem(m_level, item);
    else if (entity->Add(m_level, item, 0)) owner = entity;
  }
  // Nobody took the item, so it has no owner and goes here. Callers must not touch an item after
  // Attach.
  if (!owner) {
    delete item;
    return;
  }
  item->SetModelProxy(owner->GetModelProxy());
  // Entities that kept an earlier item of their own are passed over; handlers see just those that
  // show the new one.
  for (TGxTSBodyDLEntity* entity : entities)
    if (entity->ItemAt(m_level) == item) m_builder->SpecialHandlers().Process(handlers, *entity, item);
}
