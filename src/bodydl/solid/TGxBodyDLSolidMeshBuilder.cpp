/*
 * Turns the modeller's facets into display list items for one level. The modeller reports a face
 * through callbacks: OnBeginFace resets the state and decides what is needed, OnPoint, OnIndex and
 * OnEdge collect the mesh and make the edge lines, and OnEndFace makes the mesh item.
 * BodyLevelItems says where items go and how fine they are, and hangs them on their entities. The
 * collected points, border and texture data belong to the face at work, so faces cannot be
 * interleaved.
 */
#include "bodydl/solid/TGxBodyDLSolidMeshBuilder.h"

#include "bodydl/engine/ViewTolerance.h"
#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLEntityMap.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/utility/UTxUtil.h"

#include <tuple>

// --- Level items -----------------------------------------------------------------------------------------------------

// What is 0 or less is no limit.
static double FacetLengthOf(const TGxBodyDLBuilder& builder, std::int32_t level) {
  const double length = builder.GetMaxFacetLengthForLevel(level);
  // The stored length is relative to the body's diagonal: 0.01 on a diagonal of 200 gives 2 model
  // units, provided the finest length is not above 0.01. The floor applies only to real limits, so
  // 0 stays 0.
  return length > 0 ? std::max(length, FinestFacetLength()) * builder.GetDiagonal() : 0;
}

BodyLevelItems::BodyLevelItems(TGxBodyDLBuilder& builder, std::int32_t level)
    : builder(&builder),
      level(level),
      place(builder.PlaceOfItems(level)),
      handlers(static_cast<std::uint32_t>(builder.GetSpecialHandlerMaskForLevel(level))),
      isEnhanced(builder.Levels().IsEnhanced(level)),
      tolerance(std::max(builder.GetToleranceForLevel(level), FinestTolerance()) * builder.GetDiagonal()),
      maxFacetLength(FacetLengthOf(builder, level)) {}

// Null has two meanings here: the entity is unknown, or it has its item at this level. Callers
// treat both alike and make no item.
TGxBodyDLEntity* BodyLevelItems::FindUnfilled(const MIxENTITY& entity) const {
  const TGxBodyDLEntityMap* map = builder->GetEntityMap();
  TGxBodyDLEntity* found = map ? map->Find(MIxDualCurrency(entity, MIxDualCurrency::c_anyType)) : nullptr;
  return found && !found->ItemAt(level) ? found : nullptr;
}

// Takes over the item: if the entity refuses it, it is deleted here, so callers must not touch it
// after this call.
void BodyLevelItems::Attach(TGxBodyDLEntity& entity, TGxDisplayListItem* item) const {
  if (!entity.Add(level, item, 0)) {
    delete item;
    return;
  }
  item->SetModelProxy(entity.GetModelProxy());
  // The entity's own handlers and those of the level are joined, so a handler named by either one
  // is run.
  builder->SpecialHandlers().Process(entity.GetSpecialHandlers() | handlers, entity, item);
}

// --- From the modeller -----------------------------------------------------------------------------------------------

namespace {

// What the modeller takes for 0 is 0.
double Clean(double value) { return std::abs(value) < mix::get_resabs() ? 0 : value; }

template <class V>
V Clean(const V& v) {
  // Each component is cleaned by itself, so a long vector can still lose a tiny component.
  return {Clean(v.x), Clean(v.y), Clean(v.z)};
}

}  // namespace

UTxResult TGxBodyDLSolidMeshBuilder::Facet(std::span<const MIxFACE> faces) {
  // Forgets the answer of an earlier single-face call; otherwise it would override what the
  // entities say.
  m_needsTextureAnyway.reset();
  return m_modeller.compute(faces);
}

UTxResult TGxBodyDLSolidMeshBuilder::Facet(const MIxFACE& face, bool needsTexture) {
  m_needsTextureAnyway = needsTexture;
  return mix::facet_face(face);
}

void TGxBodyDLSolidMeshBuilder::OnBeginFace(const MIxFACE& face) {
  m_face = face;
  m_entity = m_items.FindUnfilled(face);
  const auto geometry = m_entity ? m_entity->GetGeomType() : BodyEntity::UnknownGeom;
  const bool isSpline = geometry == BodyEntity::SplineFace;
  // A fixed answer from the single-face call wins. Without an entity the coordinates are
  // collected, though OnEndFace then makes no mesh.
  m_needsTexture = m_needsTextureAnyway.value_or(!m_entity || m_entity->NeedsTexture());
  m_evaluates = isSpline && m_items.maxFacetLength > 0;

  constexpr std::int32_t c_plainSplines = 21;  // of the debug numbers
  m_needsCurvatures = m_items.isEnhanced && (geometry == BodyEntity::ToroidalFace ||
                                             (isSpline && UTxUtil::GetDebugNumber(c_plainSplines) == 0));
  // One builder serves many faces, and the containers below are only appended to, so leftovers
  // would shift the point numbers of this face.
  m_mesh.Clear();
  m_uvs = {};
  m_announced.clear();
  m_border.Clear();
}

bool TGxBodyDLSolidMeshBuilder::OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) {
  m_mesh.points.reserve(points);
  m_mesh.normals.reserve(points);
  m_mesh.connectivity.reserve(indices);
  return true;
}

// Points are appended without regard to `index`, yet corners and edges refer to them by number, so
// they must arrive numbered 0, 1, 2 and so on.
std::int32_t TGxBodyDLSolidMeshBuilder::OnPoint(std::int32_t index, const OlGePoint3d& point,
                                                const OlGeVector3d& normal, const OlGePoint2d& uv) {
  if (m_evaluates) {
    // The modeller's own point is kept beside the evaluated one, for OnEdge to put back along the
    // borders.
    m_announced.emplace_back(Clean(point), Clean(normal));
    m_mesh.points.emplace_back(Clean(mix::face_position(m_face, uv)));
    m_mesh.normals.emplace_back(Clean(mix::face_normal(m_face, uv)));
  } else {
    m_mesh.points.emplace_back(Clean(point));
    m_mesh.normals.emplace_back(Clean(normal));
  }
  if (m_needsTexture) {
    const OlGePoint2d place{Clean(uv.x), Clean(uv.y)};
    m_mesh.texCoords.push_back({static_cast<float>(place.x), static_cast<float>(place.y)});
    m_uvs.Extend(OlGePoint3d(place.x, place.y, 0));
  }
  if (m_needsCurvatures) {
    OlGeVector3d du, dv;
    mix::eval_surface(MIxSURFACE(m_face), uv, du, dv);
    // Both directions are divided by the longer one, which keeps their ratio: lengths 4 and 2
    // become 1 and 0.5. Where both vanish, zero vectors are packed, so each point still has two
    // entries.
    const double longest = std::max(du.length(), dv.length());
    for (const OlGeVector3d& d : {du, dv})
      m_mesh.curvatures.push_back(
          TGxDisplayListEnhancedMesh::PackUV(GRxVector3f(longest > 0 ? d / longest : OlGeVector3d())));
  }
  return index;
}

void TGxBodyDLSolidMeshBuilder::OnIndex(std::int32_t, std::int32_t corner, std::int32_t point) {
  m_mesh.AddCorner(corner, static_cast<std::uint32_t>(point));
}

void TGxBodyDLSolidMeshBuilder::OnEdge(const MIxEDGE& edge, std::int32_t a, std::int32_t first, std::int32_t last,
                                       std::int32_t b) {
  // With a = 4, first = 7, last = 9, b = 5 the path is 4, 7, 8, 9, 5. With first and last both -1
  // there are no inner points, and the path is 4, 5.
  if (a < 0 || b < 0 || first > last) return;
  m_path.assign(1, a);
  if (first >= 0)
    for (std::int32_t i = first; i <= last; ++i) m_path.push_back(i);
  m_path.push_back(b);
  if (m_evaluates)  // where faces meet, they keep what they have in common
    for (const std::uint32_t i : m_path) std::tie(m_mesh.points[i], m_mesh.normals[i]) = m_announced[i];

  TGxBodyDLEntity* entity = m_items.FindUnfilled(edge);
  // An enhanced level needs the edge for the border of the mesh even when its line exists already
  // or it has no entity.
  if (entity || m_items.isEnhanced) AddLine(edge, entity);
}

void TGxBodyDLSolidMeshBuilder::AddLine(const MIxEDGE& edge, TGxBodyDLEntity* entity) {
  // Lines run as their edges do.
  const OlGePoint3d start = mix::get_position(mix::get_start_vertex(edge));
  // Turning the path itself, not just the line, keeps the border and the line in the same order.
  // On a closed edge both distances are equal and the path stays as it came.
  if (start.distanceTo(m_mesh.points[m_path.back()]) < start.distanceTo(m_mesh.points[m_path.front()]))
    std::reverse(m_path.begin(), m_path.end());
  m_line.clear();
  for (const std::uint32_t i : m_path) m_line.push_back(m_mesh.points[i]);
  const std::span<const GRxPoint3f> points = m_line;

  // The entity cannot be null here: OnEdge passes null for enhanced levels only.
  if (!m_items.isEnhanced) {
    auto* line = RSe::New<TGxDisplayListPolyLine>(m_items.place);
    line->SetPoints(points);
    m_items.Attach(*entity, line);
    return;
  }
  const OlGePoint3d first = points.front(), last = points.back();
  // The path has at least its two end points, so the second and the second last point exist; for a
  // straight two-point edge they are the opposite ends.
  const GRxVector3f atStart = BendAtEnd(mix::edge_start_direction(edge), OlGePoint3d(points[1]) - first);
  const GRxVector3f atEnd = BendAtEnd(mix::edge_end_direction(edge), last - points[points.size() - 2]);
  // Comes before the entity check, so that an edge shared with a face done earlier still shapes
  // this mesh's border.
  m_border.AddEdge(m_path, BendsAlong(points, atStart, atEnd));
  if (!entity) return;
  auto* line = RSe::New<TGxDisplayListEnhancedPolyline>(m_items.place);
  line->SetPoints(points);
  line->SetStartVector(atStart);
  line->SetEndVector(atEnd);
  m_items.Attach(*entity, line);
}

// --- To the display list ---------------------------------------------------------------------------------------------

void TGxBodyDLSolidMeshBuilder::OnEndFace() {
  if (!m_entity) return;
  if (!m_items.isEnhanced) {
    // Has to precede Fill, since mending seams and scaling change the mesh that Fill copies from.
    FinishTexture();
    auto* mesh = RSe::New<TGxDisplayListMesh>(m_items.place);
    Fill(*mesh);
    m_items.Attach(*m_entity, mesh);
    return;
  }
  auto* mesh = RSe::New<TGxDisplayListEnhancedMesh>(m_items.place);
  m_border.Mark(m_mesh.connectivity, *mesh);  // by the points as they are before seams get some of their own
  FinishTexture();
  Fill(*mesh);
  // Set after FinishTexture, which may have emptied the curvatures.
  mesh->SetInternalCurvatures(m_mesh.curvatures);
  m_items.Attach(*m_entity, mesh);
}

void TGxBodyDLSolidMeshBuilder::Fill(TGxDisplayListMesh& mesh) const {
  mesh.SetPoints(m_mesh.points);
  mesh.SetNormals(m_mesh.normals);
  mesh.SetConnectivity(m_mesh.connectivity);
  if (m_needsTexture) mesh.SetTextureCoordinates(m_mesh.texCoords);
  mesh.SetTextureCoordinateScales(m_mesh.scaleU, m_mesh.scaleV);
  mesh.SetEnableSilhouettes(m_entity->IsCurvedFace());
}

void TGxBodyDLSolidMeshBuilder::FinishTexture() {
  if (m_mesh.texCoords.empty()) return;
  const auto geometry = m_entity->GetGeomType();
  if (m_entity->IsCurvedFace() && geometry != BodyEntity::SplineFace) m_mesh.MendTextureSeams(&GRxTexCoord2::u);
  // Only a torus is mended in v as well. The flag is true when that mending reports success, not
  // for each torus.
  const bool isClosedBothWays = geometry == BodyEntity::ToroidalFace && m_mesh.MendTextureSeams(&GRxTexCoord2::v);

  // In the middle of the face, else at the first of its points where the surface has both directions.
  const MIxSURFACE surface = mix::get_surface_equation(m_face);
  OlGeVector3d du, dv;
  // Leaves its derivatives in `du` and `dv`. The scaling below uses those of the last point
  // tested, which is the first that passed.
  const auto hasBoth = [&](const OlGePoint2d& uv) {
    mix::eval_surface(surface, uv, du, dv);
    return std::min(du.length(), dv.length()) >= OlGeContext::gTol.equalPoint();
  };
  const OlGePoint2d middle{m_uvs.Center().x, m_uvs.Center().y};
  // On a torus closed both ways the middle of the parameter box may lie outside the face, so it is
  // tested; otherwise it is taken as it is.
  const bool isOnFace = !isClosedBothWays || mix::point_in_face(mix::face_position(m_face, middle), m_face) == 1;
  // The points are searched only if the middle fails. If none passes, the method ends with the
  // coordinates unscaled.
  if (!(isOnFace && hasBoth(middle)) &&
      std::none_of(m_mesh.texCoords.begin(), m_mesh.texCoords.end(), [&](const GRxTexCoord2& place) {
        return hasBoth({place.u, place.v});
      }))
    return;

  // Pictures are not mirrored.
  const bool isMirrored = mix::is_ReverseFace(m_face) != mix::is_surface_left_handed(surface) &&
                          !(DisplayPreferences().GetFacetingOptions() & TGxDisplayPreferences::KeepsTextureOrientation);
  // Parameters become lengths: with du of length 3 and dv of length 2, u is scaled by 3, or by -3
  // when mirrored, and v by 2.
  m_mesh.ScaleTextureCoordinates(static_cast<float>(isMirrored ? -du.length() : du.length()),
                                 static_cast<float>(dv.length()));
  if (geometry == BodyEntity::SplineFace && m_mesh.CheckInternalCurvatures()) m_mesh.curvatures.clear();
}
