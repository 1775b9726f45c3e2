/*
 * Answers questions about the geometry of a face, edge or vertex from its facets, and draws the
 * facets of the level in force. The slots of the list are the levels, and a query without a given
 * item falls back on the lowest filled one. Queries test the item's type and, where it matters,
 * the geometry type before they write, so a failed one leaves its result untouched; only
 * IsFullCircle sets its argument in any case.
 */
#include "bodydl/engine/BodyEntity.h"

#include "bodydl/engine/PMxFaceProxy.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <iterator>

WString TGxBodyDLEntityEnums::NameOf(std::int32_t geomType) {
  // Indexed by the values of EGeomType and therefore in the same order: 7 gives EllipCylFace.
  static constexpr const char16_t* names[] = {
      u"UnknownGeom",   u"LinearEdge",  u"CircularEdge", u"EllipticalEdge", u"SplineEdge",
      u"PlanarFace",    u"CircCylFace", u"EllipCylFace", u"CirConicalFace", u"EllipConicalFace",
      u"SphericalFace", u"SplineFace",  u"ToroidalFace",
  };
  return names[geomType >= 0 && geomType < std::ssize(names) ? geomType : UnknownGeom];
}

std::uint32_t BodyEntity::GetBodyId() const {
  // Holds the proxy while the plain pointer from the cast is in use.
  const SmartPtr<TGxDLModelProxy> proxy = GetModelProxy();
  const auto* face = RSe::Cast<PMxFaceProxy>(proxy.get());
  return face ? face->GetBodyId() : 0;
}

bool BodyEntity::ShareItem(std::int32_t level, TGxDisplayListItem* item) {
  // A filled slot is never replaced. Sharing at level 3 in a list of two slots grows it to four
  // and leaves slot 2 empty.
  if (level < 0 || ItemAt(level)) return false;
  if (level >= Size()) m_slots.resize(static_cast<std::size_t>(level) + 1);
  m_slots[static_cast<std::size_t>(level)] = item;
  return true;
}

TGxDisplayListItem* BodyEntity::FirstItem() const {
  for (std::int32_t i = 0; i < Size(); ++i)
    if (TGxDisplayListItem* item = ItemAt(i)) return item;
  return nullptr;
}

bool BodyEntity::GetEdgeVertices(const TGxDisplayListItem* item, OlGePoint3d& start, OlGePoint3d& end) const {
  const auto* line = RSe::Cast<TGxDisplayListPolyLine>(item ? item : FirstItem());
  if (!line || line->GetPoints().empty()) return false;
  start = OlGePoint3d(line->GetPoints().front());
  end = OlGePoint3d(line->GetPoints().back());
  return true;
}

bool BodyEntity::GetFaceNormal(const TGxDisplayListItem* item, const OlGePoint3d& point, OlGeVector3d& normal) const {
  const auto* mesh = RSe::Cast<TGxDisplayListMesh>(item ? item : FirstItem());
  GRxVector3f found;
  if (!mesh || GetGeomType() != PlanarFace || !mesh->GetNormalAt(point, found)) return false;
  normal = OlGeVector3d(found);
  return true;
}

bool BodyEntity::IsFullCircle(bool& isCircle) const {
  OlGePoint3d start, end;
  // Two answers are given: the argument says that the edge is circular and has points, the return
  // value that it is also closed. An open arc gives true and false. Closed means that the last
  // point equals the first.
  isCircle = GetGeomType() == CircularEdge && GetEdgeVertices(nullptr, start, end);
  return isCircle && start == end;
}

bool BodyEntity::MakeLine(OlGeLineSeg3d& line) const {
  OlGePoint3d start, end;
  if (GetGeomType() != LinearEdge || !GetEdgeVertices(nullptr, start, end)) return false;
  line.set(start, end);
  return true;
}

bool BodyEntity::MakeCircle(OlGeCircArc3d& arc) const {
  const auto* line = RSe::Cast<TGxDisplayListPolyLine>(FirstItem());
  if (!line || GetGeomType() != CircularEdge) return false;
  const std::span points = line->GetPoints();
  const auto at = [&](std::size_t i) { return OlGePoint3d(points[i]); };
  const std::size_t count = points.size();
  const bool isClosed = count && at(0) == at(count - 1);
  // A closed line repeats its first point, so it needs four entries to have three different ones.
  // With no points the line counts as open and fails here as well.
  if (count < (isClosed ? 4 : 3)) return false;
  // An open arc is laid through its ends and a point between them: index 1 of 3 points, index 3 of
  // 9. The ends of a closed one coincide and cannot serve, so its first three points are taken.
  arc = isClosed ? OlGeCircArc3d(at(0), at(1), at(2), true)
                 : OlGeCircArc3d(at(0), at(std::max<std::size_t>(count / 2, 2) - 1), at(count - 1));
  return true;
}

bool BodyEntity::GetCircleCenter(OlGePoint3d& center) const {
  OlGeCircArc3d arc({}, {}, {}, 0, 0);
  if (!MakeCircle(arc)) return false;
  center = arc.center();
  return true;
}

// Where the normals of two points meet, which lie as far apart as there are.
bool BodyEntity::GetSphereCenter(OlGePoint3d& center) const {
  const auto* mesh = RSe::Cast<TGxDisplayListMesh>(FirstItem());
  if (!mesh || GetGeomType() != SphericalFace || mesh->GetNormals().empty()) return false;
  const std::span normals = mesh->GetNormals();
  const OlGeVector3d first(normals.front());
  // The smallest dot product marks the normal turned farthest from the first, which keeps the
  // divisor below as large as possible.
  const auto other = std::ranges::min_element(
      normals, {}, [&](const GRxVector3f& normal) { return first.dotProduct(OlGeVector3d(normal)); });
  const OlGeVector3d turn = first - OlGeVector3d(*other);
  // If all normals are alike there is no angle between them to compute a radius from.
  if (turn.isZeroLength()) return false;
  const std::span points = mesh->GetPoints();
  const OlGePoint3d here(points.front()), there(points[static_cast<std::size_t>(other - normals.begin())]);
  // The points differ by the radius times the difference of their normals, which gives the radius.
  // With points (7, 0, 0) and (3, 0, 0) and normals along +x and -x, `turn` is (2, 0, 0), the
  // radius 8 / 4 = 2 and the centre (5, 0, 0). Normals that point inwards give a negative radius
  // and the same centre. Points and normals are matched by index.
  center = here - first * ((here - there).dotProduct(turn) / turn.dotProduct(turn));
  return true;
}

bool BodyEntity::GetVertexPoint(const TGxDisplayListItem* item, OlGePoint3d& point) const {
  const auto* vertex = RSe::Cast<TGxDisplayListPoint>(item ? item : FirstItem());
  if (!vertex) return false;
  point = vertex->GetPosition();
  return true;
}

// What is cached of the level that is drawn, in place of the body's.
static GRxGeometryResourceList* OfLevel(GRxGeometryResourceList* cached, std::int32_t level) {
  using Resources = GRxGeometryResourceList;
  // A null list, or one flagged for neither faces nor edges, is handed back as it is.
  const std::uint32_t ofBody = cached ? cached->GetFlags() & (Resources::Faces | Resources::Edges) : 0;
  if (!ofBody) return cached;
  Resources* ofLevel = cached->EnsureList(level);
  if (ofLevel)
    ofLevel->SetFlags(ofLevel->GetFlags() | (ofBody & Resources::Faces ? Resources::FaceLevel : Resources::EdgeLevel));
  return ofLevel;
}

void BodyEntity::OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const auto* shown = static_cast<TGxSwitchCasePrimAttr*>(attributes->Find(TGxPrimitiveAttrType::SwitchCase));
  // Without a switch-case attribute, or with one that names an unfilled level, nothing is drawn.
  TGxDisplayListItem* item = shown ? ItemAt(shown->GetCase()) : nullptr;
  if (!item) return;
  // Both holders are named objects so that they last until the item has drawn; a temporary would
  // end before that.
  const Held faces(attributes->FaceResources(), OfLevel(attributes->FaceResources(), shown->GetCase()),
                   [&](auto* cached) { attributes->SetFaceResources(cached); });
  const Held edges(attributes->EdgeResources(), OfLevel(attributes->EdgeResources(), shown->GetCase()),
                   [&](auto* cached) { attributes->SetEdgeResources(cached); });
  item->Draw(graphics, attributes);
}
