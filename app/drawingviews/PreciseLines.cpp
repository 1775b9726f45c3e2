#include "app/drawingviews/PreciseLines.h"

#include "host/modeler/bodies/MIxTessellate.h"
#include "host/modeler/meshes/MIxCut.h"
#include "host/modeler/meshes/QMMesh.h"
#include "host/rtree/CRTree.h"
#include "host/rtree/CRTreeTraverser.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <tuple>
#include <utility>

namespace {

using Line = PreciseLines::Line;

constexpr double c_facetAngle = 10;        // degrees, at most
constexpr double c_smoothCosine = 0.9998;  // between the normals on both sides of an edge that is none to the eye
constexpr double c_parallelSine = 0.2;     // chords of one curve in two tessellations are no farther from parallel
constexpr double c_rounding = 1e-6;        // of the size of all
constexpr double c_leastDoubled = 20;      // tolerances: where less of a line is doubled, it is drawn whole

// --- A body in triangles -------------------------------------------------------------------------------------------

// Made once for all places of a body.
struct Facets {
  static constexpr std::uint32_t c_none = ~0u;

  // Between two triangles. Only those that can become a line: on an edge, or in a curved face.
  struct Side {
    std::uint32_t points[2], triangles[2];
    std::int32_t entity;  // the edge, or else the face
    bool isEdge, isSharp;
  };

  Facets(const MIxBODY& body, double tolerance);

  QMM::MESH mesh;
  std::vector<bool> isFlat;  // of each triangle: in a plane face
  std::vector<Side> sides;
  std::int32_t id = 0;
  bool isClosed = true;

 private:
  struct HalfSide {
    std::uint64_t key;  // both points, the lower first
    std::uint32_t triangle;
    std::uint32_t corner;  // the lower point as its face had it, with its normal
    std::int32_t face;
  };
  static std::uint64_t KeyOf(std::uint64_t a, std::uint64_t b) { return std::min(a, b) << 32 | std::max(a, b); }
  void AddFace(const MIxFaceMesh& face, std::int32_t index);
  std::vector<HalfSide> Weld();
  void PairUp(const MIxShape& shape, std::span<const HalfSide> halves);

  // Until the sides are found.
  std::vector<OlGeVector3d> m_normals;
  std::vector<std::int32_t> m_faceOfTriangle;
  std::vector<std::pair<std::uint64_t, std::int32_t>> m_edgeOfSide;
};

Facets::Facets(const MIxBODY& body, double tolerance) {
  const MIxFound found(body);
  if (!found.Is(MIxKind::Body)) return;
  const MIxShape& shape = *found.shape;
  id = shape.IdOf(MIxKind::Body, 0);
  mesh.size = shape.box.Diagonal();
  MIxFaceMesh face;
  for (std::size_t i = 0; i < shape.faces.size(); ++i) {
    MIxTessellate(shape, shape.faces[i], {.tolerance = tolerance, .angle = c_facetAngle}, face);
    AddFace(face, static_cast<std::int32_t>(i));
    isFlat.resize(mesh.triangles.size() / 3, shape.faces[i].surface->Kind() == MIxSurface::Plane);
  }
  PairUp(shape, Weld());
}

void Facets::AddFace(const MIxFaceMesh& face, std::int32_t index) {
  const auto first = static_cast<std::uint32_t>(mesh.points.size());
  mesh.points.insert(mesh.points.end(), face.points.begin(), face.points.end());
  m_normals.insert(m_normals.end(), face.normals.begin(), face.normals.end());
  for (const std::int32_t corner : face.triangles) mesh.triangles.push_back(first + corner);
  m_faceOfTriangle.resize(mesh.triangles.size() / 3, index);
  for (const MIxFaceMesh::Border& border : face.borders) {
    std::int32_t from = border.a;
    const auto goTo = [&](std::int32_t to) {
      m_edgeOfSide.emplace_back(KeyOf(first + std::exchange(from, to), first + to), border.edge);
    };
    for (std::int32_t i = border.first; i >= 0 && i <= border.last; ++i) goTo(i);
    goTo(border.b);
  }
}

// Lets faces share their points. Answers the sides of all triangles, neighbours next to each other.
std::vector<Facets::HalfSide> Facets::Weld() {
  const std::vector<std::uint32_t> shared = QMM::FindEqualPoints(mesh.points, 1e-9 * mesh.size);
  std::vector<HalfSide> halves;
  halves.reserve(mesh.triangles.size());
  for (std::uint32_t i = 0; i < mesh.triangles.size(); ++i) {
    const std::uint32_t a = mesh.triangles[i], b = mesh.triangles[i % 3 == 2 ? i - 2 : i + 1];
    halves.push_back({KeyOf(shared[a], shared[b]), i / 3, shared[a] < shared[b] ? a : b, m_faceOfTriangle[i / 3]});
  }
  for (std::uint32_t& corner : mesh.triangles) corner = shared[corner];
  for (auto& [key, edge] : m_edgeOfSide) key = KeyOf(shared[key >> 32], shared[static_cast<std::uint32_t>(key)]);
  std::ranges::sort(m_edgeOfSide);
  std::ranges::sort(halves, {}, &HalfSide::key);
  return halves;
}

void Facets::PairUp(const MIxShape& shape, std::span<const HalfSide> halves) {
  auto edge = m_edgeOfSide.begin();
  for (std::size_t i = 0; i < halves.size(); ++i) {
    const HalfSide& one = halves[i];
    const HalfSide* other = i + 1 < halves.size() && halves[i + 1].key == one.key ? &halves[++i] : nullptr;
    isClosed &= other != nullptr;
    while (edge != m_edgeOfSide.end() && edge->first < one.key) ++edge;
    const bool isEdge = edge != m_edgeOfSide.end() && edge->first == one.key;
    if (!isEdge && shape.faces[one.face].surface->Kind() == MIxSurface::Plane) continue;
    const bool isSmooth = other && m_normals[one.corner].dotProduct(m_normals[other->corner]) > c_smoothCosine;
    sides.push_back({{static_cast<std::uint32_t>(one.key >> 32), static_cast<std::uint32_t>(one.key)},
                     {one.triangle, other ? other->triangle : c_none},
                     isEdge ? shape.IdOf(MIxKind::Edge, edge->second) : shape.IdOf(MIxKind::Face, one.face),
                     isEdge,
                     isEdge && !isSmooth});
  }
}

// --- What the eye has before it ------------------------------------------------------------------------------------

// A straight piece of a line.
struct Stroke {
  OlGePoint3d from, to;
  std::int32_t body, entity;
  Line::EKind kind;
  bool isHidden = false;
  std::uint32_t rank = 0;  // among all: the lower stays where two coincide

  OlGePoint3d At(double share) const { return from + (to - from) * share; }
  double Length() const { return std::hypot(to.x - from.x, to.y - from.y); }  // as it is seen
  Stroke Part(double begin, double end) const { return {At(begin), At(end), body, entity, kind, isHidden, rank}; }
  auto Owner() const { return std::tuple(isHidden, kind, body, entity); }  // in the order in which they win
};

// A triangle that hides what lies behind it.
struct Screen {
  std::array<OlGePoint3d, 3> corners;  // counter-clockwise
  OlGeVector3d normal;                 // of length 1, towards the eye
  std::int32_t body;
  bool isFlat;         // exactly where the body ends, and not within the tolerance of it
  bool isCap = false;  // what a section has cut
};

class Scene {
 public:
  Scene(double rounding, std::optional<double> cutAt) : m_rounding(rounding), m_cut(cutAt.value_or(BBox::c_far)) {}

  // Answers the loops of the cut, or the outline of what a body that is left whole has before it.
  std::vector<OlGeLoop> Add(const Facets& facets, std::int32_t index, const PreciseLines::Body& body) {
    m_body = index;
    m_top = body.isCut ? m_cut : BBox::c_far;
    Place(facets.mesh, body.toEye);
    if (std::ranges::all_of(m_mesh.points, [&](const OlGePoint3d& point) { return point.z >= m_cut; })) return {};
    const std::size_t screensOfOthers = screens.size();
    const std::vector<bool> facesTheEye = AddTriangles(facets);
    for (const Facets::Side& side : facets.sides) {
      const auto [one, other] = side.triangles;
      if (side.isSharp || other == Facets::c_none || facesTheEye[one] != facesTheEye[other]) AddSide(side);
    }
    std::vector<OlGeLoop> found;
    if (m_cut < BBox::c_far) {
      const std::vector<OlGeLoop> loops = facets.isClosed ? LoopsOfCut() : std::vector<OlGeLoop>();
      AddBorder(loops, facets.id, body.isCut ? strokes : seams);
      found = body.isCut ? loops : OutlineBeforeCut(std::span(screens).subspan(screensOfOthers));
      if (body.isCut) facets.isClosed ? AddCap(loops) : AddCutOfShell(facets.id);
    }
    if (body.isClear) screens.resize(screensOfOthers);
    return found;
  }

  std::vector<Stroke> strokes;
  std::vector<Stroke> seams;  // around whole bodies in the cut, whether that has any material there or not
  std::vector<Screen> screens;

 private:
  void Place(const QMM::MESH& mesh, const OlGeMatrix3d& toEye) {
    m_mesh = mesh;
    for (OlGePoint3d& point : m_mesh.points) {
      point = toEye * point;
      if (std::abs(point.z - m_cut) < m_rounding) point.z = m_cut;
    }
    const OlGeVector3d z = (toEye * OlGeVector3d::kXAxis).crossProduct(toEye * OlGeVector3d::kYAxis);
    if (z.dotProduct(toEye * OlGeVector3d::kZAxis) > 0) return;
    for (std::size_t i = 0; i < m_mesh.triangles.size(); i += 3)
      std::swap(m_mesh.triangles[i], m_mesh.triangles[i + 1]);
  }

  std::array<OlGePoint3d, 3> CornersOf(std::size_t triangle) const {
    const std::uint32_t* corner = &m_mesh.triangles[3 * triangle];
    return {m_mesh.points[corner[0]], m_mesh.points[corner[1]], m_mesh.points[corner[2]]};
  }
  static OlGeVector3d NormalOf(const std::array<OlGePoint3d, 3>& corners) {
    const OlGeVector3d normal = (corners[1] - corners[0]).crossProduct(corners[2] - corners[0]);
    return normal.length() > 0 ? normal / normal.length() : normal;
  }

  // The back of a closed body hides nothing that its front does not.
  std::vector<bool> AddTriangles(const Facets& facets) {
    std::vector<bool> facesTheEye(m_mesh.triangles.size() / 3);
    for (std::size_t i = 0; i < facesTheEye.size(); ++i) {
      const std::array<OlGePoint3d, 3> corners = CornersOf(i);
      const OlGeVector3d normal = NormalOf(corners);
      facesTheEye[i] = normal.z > c_rounding;
      if (facesTheEye[i]) AddScreen(corners, normal, facets.isFlat[i]);
      else if (!facets.isClosed && normal.z < -c_rounding)
        AddScreen({corners[1], corners[0], corners[2]}, -normal, facets.isFlat[i]);
    }
    return facesTheEye;
  }

  OlGePoint3d WhereCut(const OlGePoint3d& a, const OlGePoint3d& b) const {  // to the last bit the same from b to a
    if (a.z > b.z) return WhereCut(b, a);
    return a + (b - a) * ((m_cut - a.z) / (b.z - a.z));
  }

  struct Polygon {
    OlGePoint3d corners[4];
    std::size_t count = 0;
  };
  // What of a triangle lies before the cut, or with a side of -1 behind it.
  Polygon Beside(const std::array<OlGePoint3d, 3>& corners, double side) const {
    Polygon kept;
    for (std::size_t k = 0; k < 3; ++k) {
      const OlGePoint3d &a = corners[k], &b = corners[(k + 1) % 3];
      if ((a.z - m_cut) * side >= 0) kept.corners[kept.count++] = a;
      if (std::min(a.z, b.z) < m_cut && std::max(a.z, b.z) > m_cut) kept.corners[kept.count++] = WhereCut(a, b);
    }
    return kept;
  }

  void AddScreen(const std::array<OlGePoint3d, 3>& corners, const OlGeVector3d& normal, bool isFlat) {
    if (m_top == BBox::c_far) return screens.push_back({corners, normal, m_body, isFlat});
    const auto& [kept, count] = Beside(corners, -1);
    for (std::size_t k = 2; k < count; ++k)
      screens.push_back({{kept[0], kept[k - 1], kept[k]}, normal, m_body, isFlat});
  }

  // The sides that two triangles share cancel out. What is left of all goes on from side to side until it closes.
  std::vector<OlGeLoop> OutlineBeforeCut(std::span<const Screen> ofBody) const {
    using Corner = std::pair<double, double>;
    std::multimap<Corner, Corner> sides;
    const auto add = [&](const Corner& from, const Corner& to) {
      const auto [first, last] = sides.equal_range(to);
      const auto opposite = std::find(first, last, std::pair<const Corner, Corner>(to, from));
      if (opposite != last) sides.erase(opposite);
      else if (from != to) sides.emplace(from, to);
    };
    for (const Screen& screen : ofBody) {
      if (std::ranges::all_of(screen.corners, [&](const OlGePoint3d& corner) { return corner.z <= m_cut; })) continue;
      const auto& [kept, count] = Beside(screen.corners, 1);
      for (std::size_t k = 0, last = count - 1; k < count; last = k++)
        add({kept[last].x, kept[last].y}, {kept[k].x, kept[k].y});
    }
    std::vector<OlGeLoop> loops;
    while (!sides.empty()) {
      OlGeLoop& loop = loops.emplace_back();
      for (auto side = sides.begin(); side != sides.end();) {
        const Corner next = side->second;
        loop.push_back({next.first, next.second});
        sides.erase(side);
        side = sides.find(next);
      }
    }
    return OlGeRegion(loops, OlGeRegion::Positive).Loops();
  }

  bool ReachesBehindCut(std::uint32_t triangle) const {
    return triangle != Facets::c_none &&
           std::ranges::any_of(CornersOf(triangle), [&](const OlGePoint3d& corner) { return corner.z < m_top; });
  }

  // One that lies in the cutting plane stays if it has anything to hold on to.
  void AddSide(const Facets::Side& side) {
    OlGePoint3d from = m_mesh.points[side.points[0]], to = m_mesh.points[side.points[1]];
    if (from.z > to.z) std::swap(from, to);
    if (from.z >= m_top && (to.z > m_top || !std::ranges::any_of(side.triangles, [&](std::uint32_t triangle) {
                              return ReachesBehindCut(triangle);
                            })))
      return;
    const Line::EKind kind = side.isEdge ? Line::Edge : Line::Silhouette;
    AddTo(strokes, {from, to.z > m_top ? WhereCut(from, to) : to, m_body, side.entity, kind});
  }

  void AddTo(std::vector<Stroke>& those, const Stroke& stroke) const {
    if (stroke.Length() > m_rounding) those.push_back(stroke);
  }

  std::vector<OlGeLoop> LoopsOfCut() const {
    const OlGePlane plane({0, 0, m_cut}, OlGeVector3d::kZAxis);
    std::vector<OlGeLoop> loops;
    if (!MIxIntersect(m_mesh, plane, loops)) return {};
    OlGePoint3d origin;
    OlGeVector3d u, v;
    plane.getCoordSystem(origin, u, v);
    for (OlGeLoop& loop : loops)
      for (OlGePoint2d& point : loop) point = {u.x * point.x + v.x * point.y, u.y * point.x + v.y * point.y};
    return loops;
  }

  OlGePoint3d InCut(const OlGePoint2d& point) const { return {point.x, point.y, m_cut}; }

  void AddBorder(std::span<const OlGeLoop> loops, std::int32_t id, std::vector<Stroke>& those) const {
    for (const OlGeLoop& loop : loops)
      for (std::size_t i = 0; i < loop.size(); ++i)
        AddTo(those, {InCut(loop[i]), InCut(loop[(i + 1) % loop.size()]), m_body, id, Line::CutBorder});
  }

  void AddCap(std::span<const OlGeLoop> loops) {
    const OlGeRegion cap(loops, OlGeRegion::Positive);
    const auto corner = [&](std::size_t i) { return InCut(cap.points[cap.triangles[i]]); };
    for (std::size_t i = 0; i < cap.triangles.size(); i += 3)
      screens.push_back({{corner(i), corner(i + 1), corner(i + 2)}, OlGeVector3d::kZAxis, m_body, true, true});
  }

  // It has no inside, even where the line closes.
  void AddCutOfShell(std::int32_t id) {
    std::vector<OlGeLoop> closed;
    std::vector<OlGePoint3d> line;
    MIxIntersectScan(m_mesh, {{0, 0, m_cut}, OlGeVector3d::kZAxis}, closed, line);
    for (std::size_t i = 0; i + 1 < line.size(); i += 2)
      AddTo(strokes, {line[i], line[i + 1], m_body, id, Line::CutBorder});
  }

  double m_rounding, m_cut;  // the latter far away where there is none

  // The body that is being added.
  QMM::MESH m_mesh;
  std::int32_t m_body = 0;
  double m_top = 0;  // what is nearer is taken away
};

// --- Parts of a stroke ---------------------------------------------------------------------------------------------

// In shares of the stroke, from 0 to 1.
struct Range {
  double begin = 0, end = 1;

  // Narrows it to where a value that changes evenly along the stroke is not negative. False when nothing is left.
  bool KeepPositive(double atFrom, double atTo) {
    if (atFrom < 0 && atTo < 0) return false;
    if (atFrom < 0) begin = std::max(begin, atFrom / (atFrom - atTo));
    if (atTo < 0) end = std::min(end, atFrom / (atFrom - atTo));
    return begin < end;
  }
};

Range Between(double a, double b) { return {std::min(a, b), std::max(a, b)}; }

using Ranges = std::vector<Range>;  // in order, and apart

// Those that come within the gap of that one.
std::span<const Range> Near(const Ranges& ranges, Range range, double gap) {
  const auto first = std::ranges::lower_bound(ranges, range.begin - gap, {}, &Range::end);
  const auto last = std::find_if(first, ranges.end(), [&](const Range& r) { return r.begin > range.end + gap; });
  return {first, last};
}

// Gaps up to that length close.
void Unite(Ranges& ranges, Range range, double gap) {
  const std::span<const Range> near = Near(ranges, range, gap);
  if (!near.empty()) range = {std::min(range.begin, near.front().begin), std::max(range.end, near.back().end)};
  const auto first = ranges.begin() + (near.data() - ranges.data());
  ranges.insert(ranges.erase(first, first + std::ssize(near)), range);
}

// What of one stroke is covered so far.
class Cover {
 public:
  // Gaps and specks of cover up to these lengths count as none.
  void Begin(const Stroke& stroke, double gap, double speck) {
    m_gap = std::min(gap / stroke.Length(), 0.25);
    m_speck = speck / stroke.Length();
    m_ranges.clear();
  }

  void Add(Range range) {
    if (range.begin <= m_gap) range.begin = 0;
    if (range.end >= 1 - m_gap) range.end = 1;
    Unite(m_ranges, range, m_gap);
  }
  bool IsEmpty() const { return m_ranges.empty(); }
  bool Has(const Range& range) const {
    const auto found = std::ranges::lower_bound(m_ranges, range.end, {}, &Range::end);
    return found != m_ranges.end() && found->begin <= range.begin;
  }

  // Calls with begin, end and whether it is covered, from one end to the other.
  template <class Take>
  void ForEachPart(Take take) const {
    double at = 0;
    for (const Range& range : m_ranges) {
      if (range.end - range.begin < m_speck && !Has({0, 1})) continue;
      if (range.begin > at) take(at, range.begin, false);
      take(range.begin, at = range.end, true);
    }
    if (at < 1) take(at, 1.0, false);
  }

 private:
  Ranges m_ranges;
  double m_speck = 0, m_gap = 0;  // shares of the stroke
};

// Covers strokes with things of one kind that the eye sees on them or within reach.
template <class Thing>
class Index {
 public:
  template <class BoxOf>
  Index(std::span<Thing> things, BoxOf boxOf) {
    std::vector<CRTree::Item> items;
    items.reserve(things.size());
    for (Thing& thing : things) items.push_back({boxOf(thing), &thing});
    m_tree.Fill(items);
  }

  // `addPartsUnder` adds what a thing covers of the stroke. Only those are asked for that come nearer than `depth`, and
  // lie where the stroke is not covered yet: so it hardly matters how many lie behind each other.
  template <class AddPartsUnder>
  void AddTo(Cover& cover, const Stroke& stroke, double reach, double depth, AddPartsUnder addPartsUnder) const {
    Along<AddPartsUnder> along(cover, stroke, reach, depth, addPartsUnder);
    m_tree.Apply(along);
  }

 private:
  template <class AddPartsUnder>
  class Along final : public TraverserContextBase {
   public:
    Along(Cover& cover, const Stroke& stroke, double reach, double depth, AddPartsUnder& addPartsUnder)
        : m_cover(cover),
          m_stroke(stroke),
          m_box(stroke.from, stroke.to),
          m_across{(stroke.from.y - stroke.to.y) / stroke.Length(), (stroke.to.x - stroke.from.x) / stroke.Length()},
          m_offset(m_across.x * stroke.from.x + m_across.y * stroke.from.y),
          m_reach(reach),
          m_addPartsUnder(addPartsUnder) {
      m_box.min = {m_box.min.x - reach, m_box.min.y - reach, depth};
      m_box.max = m_box.max + OlGeVector3d(reach, reach, 0);
    }

    bool AcceptBox(const BBox& box) override { return IntersectsBox(box); }
    bool IntersectsBox(const BBox& box) override {
      if (box.max.x < m_box.min.x || box.min.x > m_box.max.x || box.max.y < m_box.min.y || box.min.y > m_box.max.y ||
          box.max.z < m_box.min.z)
        return false;
      const OlGePoint3d centre = box.Center();
      const double width =
          std::abs(m_across.x) * (box.max.x - centre.x) + std::abs(m_across.y) * (box.max.y - centre.y);
      return std::abs(m_across.x * centre.x + m_across.y * centre.y - m_offset) <= width + m_reach &&
             (m_cover.IsEmpty() || !m_cover.Has(Beside(box)));
    }
    std::int32_t VisitEntry(const CRTreeNode&, void* item) override {
      m_addPartsUnder(*static_cast<const Thing*>(item));
      return !m_cover.Has({});
    }

   private:
    Range Beside(const BBox& box) const {
      const bool isSteep = std::abs(m_across.x) > std::abs(m_across.y);
      const auto shareAt = [&](const OlGePoint3d& corner, double reach) {
        const OlGePoint3d &from = m_stroke.from, &to = m_stroke.to;
        return isSteep ? (corner.y + reach - from.y) / (to.y - from.y) : (corner.x + reach - from.x) / (to.x - from.x);
      };
      const auto [begin, end] = std::minmax({shareAt(box.min, -m_reach), shareAt(box.max, m_reach)});
      return {std::max(begin, 0.0), std::min(end, 1.0)};
    }

    Cover& m_cover;
    const Stroke& m_stroke;
    BBox m_box;
    OlGeVector2d m_across;
    double m_offset, m_reach;
    AddPartsUnder& m_addPartsUnder;
  };

  CRTree m_tree;
};

// How far to the left of the line from a to b, times its length.
double LeftOf(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& point) {
  return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
}

// --- What is hidden ------------------------------------------------------------------------------------------------

// A screen's border belongs to it, or a line behind the side that two of them share would be seen. The margin
// is far less than other rounding: the slivers beside a silhouette must not reach over it.
std::optional<Range> HiddenBy(const Screen& screen, const Stroke& stroke, double rounding, double clearance) {
  constexpr double c_margin = 1e-4;
  Range range;
  for (std::size_t k = 0; k < 3; ++k) {
    const OlGePoint3d &a = screen.corners[k], &b = screen.corners[(k + 1) % 3];
    const double margin = c_margin * rounding * (std::abs(b.x - a.x) + std::abs(b.y - a.y));
    if (!range.KeepPositive(LeftOf(a, b, stroke.from) + margin, LeftOf(a, b, stroke.to) + margin)) return {};
  }
  const auto behind = [&](const OlGePoint3d& p) { return screen.normal.dotProduct(screen.corners[0] - p) - clearance; };
  return range.KeepPositive(behind(stroke.from), behind(stroke.to)) ? std::optional(range) : std::nullopt;
}

// Where a body that is left whole goes into what is cut, as a screw does into the thread that it sits in, that ends at
// it. Elsewhere the eye sees nothing end there.
std::vector<Stroke> SeamsInMaterial(std::span<const Stroke> seams, const Index<Screen>& index, double tolerance,
                                    double rounding) {
  std::vector<Stroke> found;
  Cover cover;
  for (const Stroke& seam : seams) {
    cover.Begin(seam, tolerance / 2, tolerance / 2);
    index.AddTo(cover, seam, rounding, seam.from.z - rounding, [&](const Screen& screen) {
      const std::optional<Range> part = screen.isCap ? HiddenBy(screen, seam, rounding, -rounding) : std::nullopt;
      if (part) cover.Add(*part);
    });
    cover.ForEachPart([&](double begin, double end, bool isInMaterial) {
      if (isInMaterial) found.push_back(seam.Part(begin, end));
    });
  }
  return found;
}

// The strokes of a body lie exactly on its triangles. Round faces that touch others dip into them by their tolerances;
// nothing dips into a flat one.
std::vector<Stroke> SplitByVisibility(Scene& scene, const PreciseLines::Options& options, double rounding) {
  const Index<Screen> index(scene.screens, [](const Screen& screen) {
    BBox box(screen.corners[0], screen.corners[1]);
    box.Extend(screen.corners[2]);
    return box;
  });
  std::vector<Stroke> parts;
  parts.reserve(scene.strokes.size());
  Cover cover;
  const auto split = [&](const Stroke& stroke, bool keepsHidden) {
    cover.Begin(stroke, options.tolerance / 2, options.tolerance / 2);
    index.AddTo(cover, stroke, rounding, std::min(stroke.from.z, stroke.to.z) + rounding, [&](const Screen& screen) {
      const double clearance = screen.isFlat || screen.body == stroke.body ? rounding : 2 * options.tolerance;
      if (const std::optional<Range> part = HiddenBy(screen, stroke, rounding, clearance)) cover.Add(*part);
    });
    cover.ForEachPart([&](double begin, double end, bool isHidden) {
      if (isHidden && !keepsHidden) return;
      parts.push_back(stroke.Part(begin, end));
      parts.back().isHidden = isHidden;
    });
  };
  for (const Stroke& stroke : scene.strokes) split(stroke, options.keepsHidden);
  for (const Stroke& seam : SeamsInMaterial(scene.seams, index, options.tolerance, rounding)) split(seam, false);
  return parts;
}

// --- What coincides ------------------------------------------------------------------------------------------------

// How far the eye sees a point along a stroke, from its beginning.
double Along(const Stroke& stroke, const OlGePoint3d& point) {
  const OlGeVector3d way = stroke.to - stroke.from, there = point - stroke.from;
  return (way.x * there.x + way.y * there.y) / stroke.Length();
}

std::optional<Range> RunsAlong(const Stroke& other, const Stroke& stroke, double reach) {
  const double length = other.Length();
  const auto left = [&](const OlGePoint3d& p) { return LeftOf(other.from, other.to, p) / length; };
  const double left0 = left(stroke.from), left1 = left(stroke.to), along0 = Along(other, stroke.from),
               along1 = Along(other, stroke.to);
  Range range;
  const bool doesIt = std::abs(left1 - left0) <= c_parallelSine * std::abs(along1 - along0) &&
                      range.KeepPositive(reach - left0, reach - left1) &&
                      range.KeepPositive(reach + left0, reach + left1) && range.KeepPositive(along0, along1) &&
                      range.KeepPositive(length - along0, length - along1);
  return doesIt ? std::optional(range) : std::nullopt;
}

// Answers for each stroke the first that lies on the same straight line.
std::vector<std::uint32_t> FindStraightLines(std::span<const Stroke> strokes, double rounding) {
  double farthest = 0;
  for (const Stroke& stroke : strokes)
    for (const OlGePoint3d& end : {stroke.from, stroke.to})
      farthest = std::max({farthest, std::abs(end.x), std::abs(end.y)});
  std::vector<OlGePoint3d> lines;
  lines.reserve(strokes.size());
  for (const Stroke& stroke : strokes) {
    OlGeVector3d across = OlGeVector3d(stroke.from.y - stroke.to.y, stroke.to.x - stroke.from.x, 0) / stroke.Length();
    if (across.x + 0.618 * across.y < 0) across = -across;  // a slope that few edges have, or rounding would part them
    const double offset = across.dotProduct(stroke.from.asVector());
    lines.emplace_back(across.x * farthest, across.y * farthest, offset);
  }
  return QMM::FindEqualPoints(lines, rounding);
}

// What is left of each stroke beside those before it on the same straight line, of which bodies in a row have very
// many.
std::vector<Stroke> ForemostOnLines(std::span<const Stroke> strokes, double tolerance, double rounding) {
  const std::vector<std::uint32_t> lineOf = FindStraightLines(strokes, rounding);
  std::vector<std::uint32_t> byLine(strokes.size());
  std::iota(byLine.begin(), byLine.end(), 0u);
  std::ranges::stable_sort(byLine, {}, [&](std::uint32_t i) { return lineOf[i]; });

  std::vector<Stroke> foremost;
  foremost.reserve(strokes.size());
  Ranges taken;  // of one line, as lengths along it
  Cover cover;
  for (const std::uint32_t i : byLine) {
    const Stroke& line = strokes[lineOf[i]];
    if (lineOf[i] == i) taken.clear();
    const double from = Along(line, strokes[i].from), way = Along(line, strokes[i].to) - from;
    cover.Begin(strokes[i], tolerance / 2, tolerance / 2);
    for (const auto [begin, end] : Near(taken, Between(from, from + way), 0))
      cover.Add(Between((begin - from) / way, (end - from) / way));
    cover.ForEachPart([&](double begin, double end, bool isTaken) {
      if (isTaken) return;
      foremost.push_back(strokes[i].Part(begin, end));
      Unite(taken, Between(from + begin * way, from + end * way), rounding);
    });
  }
  std::ranges::stable_sort(foremost, {}, &Stroke::rank);
  return foremost;
}

// Each stroke gives way to what is kept of those before it, and not to one that has given way itself: of thin sheets
// side by side, each within reach of the next, only the first would be left. Where they lie shifted, short gaps would
// bring forth ever more of them from line to line.
std::vector<Stroke> WithoutDoubles(std::vector<Stroke> strokes, double tolerance, double rounding) {
  std::ranges::stable_sort(strokes, {}, &Stroke::Owner);
  std::uint32_t rank = 0;
  for (Stroke& stroke : strokes) stroke.rank = rank++;
  strokes = ForemostOnLines(strokes, tolerance, rounding);
  const Index<Stroke> index(strokes, [](const Stroke& stroke) {
    return BBox({stroke.from.x, stroke.from.y, 0}, {stroke.to.x, stroke.to.y, 0});
  });
  const double reach = 2 * tolerance;
  std::vector<Stroke> kept;
  kept.reserve(strokes.size());
  std::vector<std::size_t> firstKept;  // of each stroke so far
  Cover cover;
  for (const Stroke& stroke : strokes) {
    firstKept.push_back(kept.size());
    cover.Begin(stroke, tolerance / 2, c_leastDoubled * tolerance);
    index.AddTo(cover, stroke, reach, 0, [&](const Stroke& other) {
      if (&other >= &stroke) return;
      const std::size_t* first = &firstKept[&other - strokes.data()];
      for (std::size_t i = first[0]; i < first[1]; ++i)
        if (const std::optional<Range> part = RunsAlong(kept[i], stroke, reach)) cover.Add(*part);
    });
    cover.ForEachPart([&](double begin, double end, bool isDoubled) {
      if (!isDoubled) kept.push_back(stroke.Part(begin, end));
    });
  }
  return kept;
}

// --- Strokes into lines, so that dashes run on ---------------------------------------------------------------------

// Whether b lies so near to the straight way from a to c.
bool IsStraight(const OlGePoint2d& a, const OlGePoint2d& b, const OlGePoint2d& c, double distance) {
  const OlGeVector2d in = b - a, out = c - b;
  return std::abs(in.x * out.y - in.y * out.x) <= distance * std::hypot(in.x + out.x, in.y + out.y) &&
         in.x * out.x + in.y * out.y > 0;
}

double LengthOf(std::span<const OlGePoint2d> line) {
  double length = 0;
  for (std::size_t i = 1; i < line.size(); ++i)
    length += std::hypot(line[i].x - line[i - 1].x, line[i].y - line[i - 1].y);
  return length;
}

void Append(std::vector<OlGePoint2d>& points, const OlGePoint2d& next, double rounding) {
  if (points.size() > 1 && IsStraight(points[points.size() - 2], points.back(), next, rounding)) points.pop_back();
  points.push_back(next);
}

// Where the ends of strokes meet. Stroke i has the ends 2i and 2i + 1.
struct Joints {
  Joints(std::span<const OlGePoint3d> ends, double tolerance)
      : jointOf(QMM::FindEqualPoints(ends, tolerance)), endsAt(ends.size()) {
    for (std::uint32_t end = 0; end < ends.size(); ++end)
      if (jointOf[end] != jointOf[end ^ 1]) endsAt[jointOf[end]].push_back(end);
  }

  std::vector<std::uint32_t> jointOf;
  std::vector<std::vector<std::uint32_t>> endsAt;  // none of those that close
};

// The strokes have one owner.
void Join(std::span<const Stroke> strokes, double tolerance, double rounding, std::vector<Line>& lines) {
  std::vector<OlGePoint3d> ends;
  for (const Stroke& stroke : strokes)
    ends.insert(ends.end(), {{stroke.from.x, stroke.from.y, 0}, {stroke.to.x, stroke.to.y, 0}});
  auto [jointOf, endsAt] = Joints(ends, tolerance);

  const auto followFrom = [&](std::uint32_t joint) {
    const Stroke& any = strokes.front();
    Line line{any.body, any.kind, any.entity, any.isHidden, {}};
    while (!endsAt[joint].empty()) {
      const std::uint32_t start = endsAt[joint].back(), end = start ^ 1;
      endsAt[joint].pop_back();
      std::erase(endsAt[joint = jointOf[end]], end);
      if (line.points.empty()) line.points.push_back({ends[start].x, ends[start].y});
      Append(line.points, {ends[end].x, ends[end].y}, rounding);
    }
    lines.push_back(std::move(line));
  };
  for (std::uint32_t joint = 0; joint < ends.size(); ++joint)
    if (endsAt[joint].size() % 2) followFrom(joint);
  for (std::uint32_t joint = 0; joint < ends.size(); ++joint)  // what is left closes
    while (!endsAt[joint].empty()) followFrom(joint);
}

// Of one body. Those that go straight on are one, or each tooth at the end of a gear would begin with a dash. So are
// short ones that meet at a corner.
std::vector<Line> JoinDashed(std::span<const Line> pieces, const PreciseLines::Options& options, double rounding) {
  constexpr std::uint32_t c_none = ~0u;
  const auto fromEnd = [&](std::uint32_t end, std::size_t i) {
    const std::vector<OlGePoint2d>& points = pieces[end / 2].points;
    return end % 2 ? points[points.size() - 1 - i] : points[i];
  };
  std::vector<OlGePoint3d> ends;
  for (std::uint32_t end = 0; end < 2 * pieces.size(); ++end)
    ends.emplace_back(fromEnd(end, 0).x, fromEnd(end, 0).y, 0);

  std::vector<std::uint32_t> next(ends.size(), c_none);  // the end of another piece, if the line goes on there
  for (const std::vector<std::uint32_t>& met : Joints(ends, options.tolerance).endsAt)
    for (const std::uint32_t one : met)
      for (const std::uint32_t other : met) {
        if (one >= other || next[one] != c_none || next[other] != c_none) continue;
        const bool areShort = met.size() == 2 && LengthOf(pieces[one / 2].points) < options.shortLine &&
                              LengthOf(pieces[other / 2].points) < options.shortLine;
        if (areShort || IsStraight(fromEnd(one, 1), fromEnd(one, 0), fromEnd(other, 1), options.tolerance))
          next[one] = other, next[other] = one;
      }

  std::vector<Line> lines;
  std::vector<bool> isUsed(pieces.size());
  const auto followFrom = [&](std::uint32_t end) {
    Line line = pieces[end / 2];
    line.points = {fromEnd(end, 0)};
    for (; end != c_none && !isUsed[end / 2]; end = next[end ^ 1]) {
      isUsed[end / 2] = true;
      for (std::size_t i = 1; i < pieces[end / 2].points.size(); ++i) Append(line.points, fromEnd(end, i), rounding);
    }
    lines.push_back(std::move(line));
  };
  for (std::uint32_t end = 0; end < ends.size(); ++end)
    if (next[end] == c_none && !isUsed[end / 2]) followFrom(end);
  for (std::uint32_t end = 0; end < ends.size(); end += 2)  // what is left closes
    if (!isUsed[end / 2]) followFrom(end);
  return lines;
}

// Hidden ones come last.
std::vector<Line> WithDashesJoined(std::vector<Line> lines, const PreciseLines::Options& options, double rounding) {
  const auto solid = options.areAllDashed ? lines.begin() : std::ranges::find(lines, true, &Line::isHidden);
  std::vector<Line> joined(std::move_iterator(lines.begin()), std::move_iterator(solid));
  for (auto first = solid; first != lines.end();) {
    const auto last = std::find_if(first, lines.end(), [&](const Line& line) {
      return std::tie(line.isHidden, line.kind, line.body) != std::tie(first->isHidden, first->kind, first->body);
    });
    std::ranges::move(JoinDashed({first, last}, options, rounding), std::back_inserter(joined));
    first = last;
  }
  return joined;
}

}  // namespace

PreciseLines::PreciseLines(std::span<const Body> bodies, const Options& options) {
  std::map<std::pair<MIxBODY, double>, Facets> faceted;
  const auto facetsOf = [&](const Body& body) -> const Facets& {
    const double tolerance = std::max(options.tolerance, body.tolerance);
    return faceted.try_emplace({body.body, tolerance}, body.body, tolerance).first->second;
  };
  double size = 0;
  for (const Body& body : bodies) size = std::max(size, facetsOf(body).mesh.size);
  const double rounding = std::min(c_rounding * size, options.tolerance / 16);

  Scene scene(rounding, options.cutAt);
  for (std::int32_t i = 0; i < std::ssize(bodies); ++i) {
    const Facets& facets = facetsOf(bodies[i]);
    triangleCount += facets.mesh.triangles.size() / 3;
    std::vector<OlGeLoop> loops = scene.Add(facets, i, bodies[i]);
    if (!loops.empty()) (bodies[i].isCut ? cutFaces : wholeFaces).push_back({i, std::move(loops)});
  }

  const std::vector<Stroke> strokes =
      WithoutDoubles(SplitByVisibility(scene, options, rounding), options.tolerance, rounding);
  for (auto first = strokes.begin(); first != strokes.end();) {
    const auto last = std::find_if(first, strokes.end(), [&](const Stroke& s) { return s.Owner() != first->Owner(); });
    Join({first, last}, options.tolerance, rounding, lines);
    first = last;
  }
  lines = WithDashesJoined(std::move(lines), options, rounding);
}
