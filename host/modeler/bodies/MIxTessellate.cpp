/*
 * Turns one face of a shape into triangles with points, normals, parameters and a record of its
 * borders. MIxTessellate empties the mesh and picks a method by the kind of surface. Points along
 * borders come from MIxStepsOf and MIxPointAt, which look at the edge and the refinement but not
 * at the face, so two faces that share an edge place the same points on it. Inner points follow,
 * and the triangles refer to them by position, so the order in which points are added matters
 * throughout.
 */
#include "host/modeler/bodies/MIxTessellate.h"

#include "host/modeler/shapes/MIxPatchBorder.h"
#include "host/modeler/shapes/MIxTriangulate.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace {

constexpr double c_turn = 2 * std::numbers::pi;
constexpr std::int32_t c_mostSteps = 2048;  // round a circle this is finer than single precision can show

std::int32_t Steps(double radius, double angle, const mix::Refinement& r) {
  return std::min(ArcSegments(radius, angle, r.tolerance, r.angle, r.maxEdgeLength), c_mostSteps);
}

// Works for a single face and expects an empty mesh, since several methods take the first point
// added to have index 0. Points, normals and parameters are parallel lists and must be equally
// long at the end.
class Tessellator {
 public:
  Tessellator(const MIxShape& shape, const MIxShape::Face& face, const mix::Refinement& refinement, MIxFaceMesh& mesh)
      : m_shape(shape), m_face(face), m_refinement(refinement), m_mesh(mesh) {}

  void Plane(const MIxPlane& plane) {
    std::vector<std::int32_t> loopEnds;
    for (const MIxShape::Loop& loop : m_face.loops) {
      AddLoop(loop);
      // Running totals, not lengths: an outer loop of 4 points and a hole of 12 give 4 and 16.
      loopEnds.push_back(Count());
    }
    // AddLoop has added bare points, so their normals and parameters are supplied here. The
    // parameters then serve as the flat outline to triangulate.
    const OlGeVector3d normal = plane.Normal();
    for (const OlGePoint3d& point : m_mesh.points) {
      m_mesh.normals.push_back(normal);
      m_mesh.uvs.push_back(plane.ParamOf(point));
    }
    MIxTriangulate(m_mesh.uvs, loopEnds, m_mesh.triangles);
  }

  // The two circles, then what rows of points there are between them. The seam stands at both ends of each row.
  void Cone(const MIxCone& cone) {
    const MIxShape::Edge* circles[2];
    for (int i = 0; i < 2; ++i) circles[i] = &m_shape.edges[m_shape.coedges[m_face.loops[i].first].edge];
    // Both circles take the first one's count, so that the columns line up. A face across the
    // second circle asks MIxStepsOf for that edge, so the two counts have to agree or the points
    // there would not match.
    const std::int32_t columns = MIxStepsOf(m_shape, *circles[0], m_refinement);
    const double length = m_refinement.maxEdgeLength, most = c_mostSteps;
    // The small deduction keeps rounding from adding a row when the length divides the slant
    // evenly: 10 by 2.5 stays 4 rows, while 10 by 3 also becomes 4. Without a length limit one row
    // will do, as the surface is straight in this direction.
    const std::int32_t rows = length > 0 ? std::clamp(std::ceil(cone.Slant() / length - 1e-9), 1.0, most) : 1;

    std::vector<OlGeVector3d> normals;  // the same all along the surface
    for (std::int32_t i = 0; i <= columns; ++i) normals.push_back(cone.NormalAt({0.5, c_turn * i / columns}));
    const auto addRow = [&](double u, auto pointAt) {
      for (std::int32_t i = 0; i <= columns; ++i) Add(pointAt(i), normals[i], {u, c_turn * i / columns});
    };
    // The circles must come first: the rows between are interpolated from points 0 to columns and
    // from the equally many that follow.
    for (int i = 0; i < 2; ++i) {
      const std::int32_t first = Count(), last = first + columns;
      addRow(i, [&](std::int32_t step) { return MIxPointAt(m_shape, *circles[i], step, columns); });
      m_mesh.borders.push_back({m_shape.coedges[m_face.loops[i].first].edge, first, first + 1, last - 1, last});
    }
    for (std::int32_t row = 1; row < rows; ++row) {
      const double u = double(row) / rows;
      addRow(u, [&](std::int32_t i) {
        const OlGePoint3d bottom = m_mesh.points[i];
        return bottom + (m_mesh.points[columns + 1 + i] - bottom) * u;
      });
    }
    // Here i climbs the slant and j goes round, the other way about than on a torus, hence the
    // negated flip.
    AddGrid(rows, columns, !m_face.reversed, [&](std::int32_t row, std::int32_t column) {
      // Finds where a row was stored, as the top circle was added second: with 3 rows, rows 0, 1,
      // 2 and 3 stand at places 0, 2, 3 and 1.
      const std::int32_t place = row == 0 ? 0 : row == rows ? 1 : row + 1;
      return place * (columns + 1) + column;
    });
  }

  // Closed both ways; the last row and column are followed by the first.
  void Torus(const MIxTorus& torus) {
    const auto [columns, rows] = RoundSteps(torus, c_turn);
    AddRings(torus, columns, rows, 0, c_turn / rows);
    // Indices past the end wrap to the start: with 8 columns and 4 rows, the corner (8, 4) is
    // point 0 again.
    AddGrid(columns, rows, m_face.reversed, [columns = columns, rows = rows](std::int32_t i, std::int32_t j) {
      return (i < columns ? i : 0) + (j < rows ? j * columns : 0);
    });
  }

  // Parallels from south to north, then the poles: one point for each column, in the middle of it.
  void Sphere(const MIxTorus& sphere) {
    const auto [columns, rows] = RoundSteps(sphere, c_turn / 2);
    const double step = std::numbers::pi / rows;
    // The poles are left out, so rows steps need one parallel fewer: 4 rows give parallels at -45,
    // 0 and 45 degrees. There must be at least 2 rows, which give just the equator.
    AddRings(sphere, columns, rows - 1, step - c_turn / 4, step);
    const std::int32_t south = Count(), north = south + columns;
    for (double side : {-1.0, 1.0})
      for (std::int32_t i = 0; i < columns; ++i)
        Add(sphere.Frame().origin + sphere.Frame().z * (side * sphere.TubeRadius()), sphere.Frame().z * side,
            {c_turn * (i + 0.5) / columns, side * c_turn / 4});

    AddGrid(columns, rows - 2, m_face.reversed,
            [columns = columns](std::int32_t i, std::int32_t j) { return (i < columns ? i : 0) + columns * j; });
    for (std::int32_t i = 0; i < columns; ++i) {
      // The fans at the poles close the gaps the grid leaves. Seen from outside, the southern ones
      // have their tip below and the northern ones above, so they take the parallel in opposite
      // directions to face the same way.
      const std::int32_t next = (i + 1) % columns, top = columns * (rows - 2);
      AddTriangle(next, i, south + i, m_face.reversed);
      AddTriangle(top + i, top + next, north + i, m_face.reversed);
    }
  }

  // A grid as fine as the patch itself asks for, sewn to its borders, which may be finer for a neighbour's sake.
  void Patch(const MIxPatch& patch) {
    AddLoop(m_face.loops.front());
    const std::int32_t around = Count();
    // Where each side begins among the border points, with the total at the end: sides of 4, 2, 4
    // and 2 steps give 0, 4, 6, 10 and 12. The loop's four coedges must follow the order of sides
    // in PlaceOn, or points and parameters would not belong together.
    std::int32_t corners[5] = {0, 0, 0, 0, around};
    for (std::int32_t side = 0; side < 4; ++side) corners[side] = m_mesh.borders[side].a;
    for (std::int32_t side = 0; side < 4; ++side)
      for (std::int32_t steps = corners[side + 1] - corners[side], i = 0; i < steps; ++i)
        m_mesh.uvs.push_back(PlaceOn(side, double(i) / steps));
    for (const OlGePoint2d& uv : m_mesh.uvs) m_mesh.normals.push_back(patch.NormalAt(uv));

    // One step is enough only if each border has one too. Otherwise there must be an inner point
    // to sew to, and n = 2 gives exactly one, with an empty grid around it.
    const std::int32_t n = std::max(OwnSteps(), around > 4 ? 2 : 1);
    for (std::int32_t j = 1; j < n; ++j)
      for (std::int32_t i = 1; i < n; ++i) {
        const OlGePoint2d uv{double(i) / n, double(j) / n};
        const MIxSurface::Point there = patch.At(uv);
        Add(there.position, patch.NormalAt(uv, there), uv);
      }
    // Has to wait until the inner points are in, since it changes their normals too, and must
    // precede the early return.
    EvenOutNormals();

    if (n == 1) return m_mesh.triangles.assign({0, 1, 2, 0, 2, 3});
    const auto inner = [&](std::int32_t i, std::int32_t j) { return around + (n - 1) * j + i; };
    AddGrid(n - 2, n - 2, false, inner);
    for (std::int32_t side = 0; side < 4; ++side)
      Sew(
          corners[side + 1] - corners[side], [&](std::int32_t i) { return (corners[side] + i) % around; }, n,
          [&](std::int32_t k) {
            // Walks the rim of the inner grid in the same direction as the border. For n = 4, side
            // 2 starts at inner point (2, 2), next to the corner (1, 1) where that side of the
            // patch begins.
            const std::int32_t last = n - 2, u[] = {k, last, last - k, 0}, v[] = {0, k, last, last - k};
            return inner(u[side], v[side]);
          });
  }

 private:
  std::int32_t Count() const { return static_cast<std::int32_t>(m_mesh.points.size()); }

  void Add(const OlGePoint3d& point, const OlGeVector3d& own, const OlGePoint2d& uv) {
    m_mesh.points.push_back(point);
    m_mesh.normals.push_back(m_face.reversed ? -own : own);
    m_mesh.uvs.push_back(uv);
  }

  // The points along a loop, each once.
  void AddLoop(const MIxShape::Loop& loop) {
    const std::int32_t begin = Count();
    for (std::int32_t i = 0; i < loop.count; ++i) {
      const MIxShape::Coedge& coedge = m_shape.coedges[loop.first + i];
      const MIxShape::Edge& edge = m_shape.edges[coedge.edge];
      const std::int32_t steps = MIxStepsOf(m_shape, edge, m_refinement), a = Count();
      // Leaves out the last point, which the next coedge adds as its first. A reversed coedge
      // counts down, 4, 3, 2, 1 for 4 steps, and so evaluates the curve at the same steps as the
      // face on the other side.
      for (std::int32_t k = 0; k < steps; ++k)
        m_mesh.points.push_back(MIxPointAt(m_shape, edge, coedge.reversed ? steps - k : k, steps));
      // The last coedge ends where the loop began; a circle alone in its loop therefore starts and
      // ends at one point.
      const std::int32_t b = i + 1 == loop.count ? begin : Count();
      if (steps > 1) m_mesh.borders.push_back({coedge.edge, a, a + 1, a + steps - 1, b});
      else m_mesh.borders.push_back({coedge.edge, a, -1, -1, b});
    }
  }

  // The parameters at a share of a patch's side.
  static OlGePoint2d PlaceOn(std::int32_t side, double t) {
    // Counter-clockwise round the unit square from (0, 0), so each side ends where the next
    // begins.
    const OlGePoint2d places[] = {{t, 0}, {1, t}, {1 - t, 1}, {0, 1 - t}};
    return places[side];
  }

  const MIxPatchBorder& BorderOf(const MIxShape::Coedge& coedge) const {
    // The cast is unchecked, so this is for the edges of a patch only.
    return static_cast<const MIxPatchBorder&>(*m_shape.edges[coedge.edge].curve);
  }

  std::int32_t OwnSteps() const {
    const MIxShape::Coedge& any = m_shape.coedges[m_face.loops.front().first];
    return BorderOf(any)
        .MeasureBeside(any.reversed)
        .StepsFor(m_refinement.tolerance, m_refinement.angle, m_refinement.maxEdgeLength);
  }

  // Fills the strip between a border and the first row of a grid of n steps, which begins and ends one step inside.
  template <class OnBorder, class InRow>
  void Sew(std::int32_t steps, OnBorder onBorder, std::int32_t n, InRow inRow) {
    for (std::int32_t i = 0, k = 0; i < steps || k < n - 2;) {
      // Advances on whichever side has the nearer middle of its next step: (i + 1/2) / steps on
      // the border against (k + 3/2) / n in the row, multiplied out to stay in integers. Steps and
      // n of 4 give 4 triangles based on the border and 2 on the row. Once one side is used up the
      // other takes the rest.
      const bool isBorderBehind = k == n - 2 || (i < steps && (2 * i + 1) * n <= (2 * k + 3) * steps);  // by middles
      AddTriangle(onBorder(i), isBorderBehind ? onBorder(i + 1) : inRow(k + 1), inRow(k), false);
      ++(isBorderBehind ? i : k);
    }
  }

  // Along uneven borders both patches take the normal between theirs, and lead over to it.
  void EvenOutNormals() {
    for (std::int32_t side = 0; side < 4; ++side) {
      if (!BorderOf(m_shape.coedges[m_face.loops.front().first + side]).IsUneven()) continue;
      std::map<double, OlGeVector3d> shifts;  // a whole row of the grid shares one
      for (std::size_t i = 0; i < m_mesh.uvs.size(); ++i) {
        const auto [u, v] = m_mesh.uvs[i];
        // The squared nearness is 1 on the border, a quarter half way across and 0 on the opposite
        // side, so that side keeps its own normals.
        const double along[] = {u, v, 1 - u, 1 - v}, nearness[] = {1 - v, u, v, 1 - u};
        const auto [shift, isNew] = shifts.try_emplace(along[side]);
        if (isNew) shift->second = HalfWayToNeighbour(side, along[side]);
        m_mesh.normals[i] += shift->second * (nearness[side] * nearness[side]);
      }
    }
    // Sums stay unnormalised until now, because a point can receive shifts from several sides.
    for (OlGeVector3d& normal : m_mesh.normals) normal.normalize();
  }

  // Nothing across a fold, where the two normals would cancel.
  OlGeVector3d HalfWayToNeighbour(std::int32_t side, double t) const {
    const std::int32_t coedge = m_face.loops.front().first + side;
    const MIxShape::Edge& edge = m_shape.edges[m_shape.coedges[coedge].edge];
    // The comparison picks the other slot: 1 if this coedge is in slot 0, else 0. The edge must
    // have a second coedge, as the result is used as an index at once.
    const std::int32_t other = edge.coedges[edge.coedges[0] == coedge];
    const MIxShape::Face& neighbour = m_shape.faces[m_shape.coedges[other].face];
    const OlGeVector3d here = m_face.surface->NormalAt(PlaceOn(side, t));
    // The neighbour runs along the edge the other way, hence 1 - t. Adding half the difference to
    // this normal gives the mean of both, and the neighbour arrives at the same one.
    const OlGeVector3d there = neighbour.surface->NormalAt(PlaceOn(other - neighbour.loops.front().first, 1 - t));
    return here.dotProduct(there) > 0 ? (there - here) / 2 : OlGeVector3d();
  }

  // Both directions bend, so each gets half the tolerance.
  std::pair<std::int32_t, std::int32_t> RoundSteps(const MIxTorus& torus, double turnOfTube) const {
    mix::Refinement half = m_refinement;
    half.tolerance /= 2;
    // Columns first, then rows. The outermost circle decides the columns: a ring of 3 with a tube
    // of 1 is measured at radius 4.
    return {Steps(torus.RingRadius() + torus.TubeRadius(), c_turn, half), Steps(torus.TubeRadius(), turnOfTube, half)};
  }

  void AddRings(const MIxTorus& torus, std::int32_t columns, std::int32_t rows, double firstAngle, double step) {
    const MIxFrame& frame = torus.Frame();
    // Two rows extra leave room for the poles that Sphere adds.
    const std::size_t count = std::size_t(columns) * (rows + 2);
    m_mesh.points.reserve(count);
    m_mesh.normals.reserve(count);
    m_mesh.uvs.reserve(count);
    std::vector<OlGeVector3d> out(columns);
    for (std::int32_t i = 0; i < columns; ++i) out[i] = frame.Around(c_turn * i / columns);
    for (std::int32_t j = 0; j < rows; ++j) {
      const double angle = firstAngle + step * j, c = std::cos(angle), s = std::sin(angle);
      for (std::int32_t i = 0; i < columns; ++i) {
        // At angle 0 this points away from the axis, at a quarter turn along it. Points go in row
        // by row, which the index functions of Torus and Sphere rely on.
        const OlGeVector3d normal = out[i] * c + frame.z * s;
        Add(frame.origin + out[i] * torus.RingRadius() + normal * torus.TubeRadius(), normal,
            {c_turn * i / columns, angle});
      }
    }
  }

  void AddTriangle(std::int32_t a, std::int32_t b, std::int32_t c, bool flip) {
    if (flip) std::swap(b, c);
    m_mesh.triangles.insert(m_mesh.triangles.end(), {a, b, c});
  }

  // Two triangles a cell, counter-clockwise when i turns to j that way.
  template <class At>
  void AddGrid(std::int32_t cellsI, std::int32_t cellsJ, bool flip, At at) {
    m_mesh.triangles.reserve(m_mesh.triangles.size() + std::size_t{6} * cellsI * cellsJ);
    for (std::int32_t j = 0; j < cellsJ; ++j) {
      // The last two corners of a cell are the first two of the next, so they are carried over
      // instead of looked up again.
      std::int32_t a = at(0, j), d = at(0, j + 1);
      for (std::int32_t i = 1; i <= cellsI; ++i) {
        const std::int32_t b = at(i, j), c = at(i, j + 1);
        AddTriangle(a, b, c, flip);
        AddTriangle(a, c, d, flip);
        a = b;
        d = c;
      }
    }
  }

  const MIxShape& m_shape;
  const MIxShape::Face& m_face;
  const mix::Refinement& m_refinement;
  MIxFaceMesh& m_mesh;
};

}  // namespace

// Vectors keep their capacity when cleared, so a mesh reused for many faces seldom allocates.
void MIxFaceMesh::Clear() {
  points.clear();
  normals.clear();
  uvs.clear();
  triangles.clear();
  borders.clear();
}

// Replaces whatever the mesh held. A refinement with a NaN or an infinity gives false and an empty
// mesh.
bool MIxTessellate(const MIxShape& shape, const MIxShape::Face& face, const mix::Refinement& refinement,
                   MIxFaceMesh& mesh) {
  mesh.Clear();
  if (!std::isfinite(refinement.tolerance) || !std::isfinite(refinement.angle) ||
      !std::isfinite(refinement.maxEdgeLength))
    return false;
  Tessellator tessellator(shape, face, refinement, mesh);
  switch (face.surface->Kind()) {
    case MIxSurface::Plane:
      tessellator.Plane(static_cast<const MIxPlane&>(*face.surface));
      break;
    case MIxSurface::Cone:
      tessellator.Cone(static_cast<const MIxCone&>(*face.surface));
      break;
    case MIxSurface::Torus: {
      const auto& torus = static_cast<const MIxTorus&>(*face.surface);
      if (torus.IsSphere()) tessellator.Sphere(torus);
      else tessellator.Torus(torus);
      break;
    }
    case MIxSurface::Patch:
      tessellator.Patch(static_cast<const MIxPatch&>(*face.surface));
      break;
  }
  return true;
}

std::int32_t MIxStepsOf(const MIxShape& shape, const MIxShape::Edge& edge, const mix::Refinement& refinement) {
  const MIxShape::Edge& leader = shape.edges[edge.leader];
  const std::int32_t steps =
      leader.curve->segmentsFor(refinement.tolerance, refinement.angle, refinement.maxEdgeLength);
  // The cap has the last word: a curve asking for 5 steps with a fewest of 8 gets 8, one asking
  // for 5000 gets 2048.
  return std::min(std::max(steps, leader.fewestSteps), c_mostSteps);
}

OlGePoint3d MIxPointAt(const MIxShape& shape, const MIxShape::Edge& edge, std::int32_t step, std::int32_t steps) {
  // Ends are taken from the vertices rather than evaluated, so edges that meet there share exactly
  // the same point.
  if (step == 0) return shape.vertices[edge.start];
  if (step == steps) return shape.vertices[edge.end];
  return edge.curve->evalPoint(double(step) / steps);
}
