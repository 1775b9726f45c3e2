/*
 * Builds the faces, edges and vertices of a body from its recipe and translates between them and
 * ids. The builder adds vertices, then the edges on them, then faces whose loops refer to edges by
 * index; everything is stored with the placement applied. The order of adding decides the ids, so
 * it must stay the same for a given recipe, or stored handles would name other entities. Entities
 * fall into two blocks, the body as made and the hole drilled into a box, and IdOf and Locate
 * count through them in opposite directions.
 */
#include "host/modeler/bodies/MIxShape.h"

#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/modeler/shapes/MIxPatchBorder.h"
#include "host/modeler/shapes/MIxQuadPatches.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <numbers>
#include <span>

// Puts a body together. Edges come first, then faces, whose loops use them.
class MIxShapeBuilder {
 public:
  explicit MIxShapeBuilder(MIxShape& shape) : m_shape(shape), m_recipe(shape.m_recipe), m_place(m_recipe.placement) {}

  // What Build will make of quads. False when they do not fit together.
  bool CountQuads() {
    const std::size_t edges = MIxQuadPatches::EdgesOf(m_recipe.corners).size();
    // Edge flags are optional, but if there are any, each edge needs its own.
    if (edges == 0 || (!m_recipe.edgeFlags.empty() && m_recipe.edgeFlags.size() != edges)) return false;
    // In the order of c_order: faces, edges, vertices, coedges. A cage like a cube gives 6, 12, 8
    // and 24. BuildQuads must add just as many, since ids are given out from these numbers before
    // it runs.
    const std::size_t sizes[] = {m_recipe.corners.size() / 4, edges, m_recipe.points.size(), m_recipe.corners.size()};
    std::copy(sizes, sizes + 4, m_shape.m_counts[0].begin());
    return true;
  }

  void Build() {
    switch (m_recipe.kind) {
      case MIxRecipe::Empty:
        break;
      case MIxRecipe::Box:
        BuildBox();
        break;
      case MIxRecipe::Cone:
        BuildCone();
        break;
      case MIxRecipe::Torus:
        BuildTorus();
        break;
      case MIxRecipe::Quads:
        BuildQuads();
        break;
      case MIxRecipe::Extrusion:
        BuildExtrusion();
        break;
      case MIxRecipe::Revolution:
        BuildRevolution();
        break;
    }
    // Closed before drilling, so that the hole of a box falls into the second block and the ids of
    // the box stay as they were.
    EndBlock(0);
    if (m_recipe.holeRadius > 0) DrillBox();
    EndBlock(1);
    // Loops have already put their edges into the face boxes. The surface adds what bulges beyond
    // them, and is all there is for a torus, which has no loops.
    for (MIxShape::Face& face : m_shape.faces) {
      face.surface->ExtendBox(face.box);
      m_shape.box.Extend(face.box);
    }
  }

 private:
  static constexpr std::int32_t c_bottom = 0, c_top = 1, c_firstSide = 2;  // faces of a prism

  struct Use {
    std::int32_t edge;
    bool reversed;
  };

  std::int32_t AddVertex(const OlGePoint3d& local) {
    // Takes a point in the body's own coordinates; what is stored is placed. Applying m_place
    // before the call would apply it twice.
    m_shape.vertices.push_back(m_place * local);
    return static_cast<std::int32_t>(m_shape.vertices.size()) - 1;
  }

  std::int32_t AddEdge(std::unique_ptr<OlGeCurve3d> curve, std::int32_t start, std::int32_t end) {
    const auto index = static_cast<std::int32_t>(m_shape.edges.size());
    MIxShape::Edge& edge = m_shape.edges.emplace_back();
    edge.curve = std::move(curve);
    edge.start = start;
    edge.end = end;
    // An edge follows its own steps until a caller names another leader.
    edge.leader = index;
    return index;
  }

  void AddLine(std::int32_t start, std::int32_t end) {
    AddEdge(std::make_unique<OlGeLineSeg3d>(m_shape.vertices[start], m_shape.vertices[end]), start, end);
  }

  // Counter-clockwise about the z of a frame within the body's own, at that height.
  std::int32_t AddCircle(const OlGeMatrix3d& frame, double radius, double z) {
    const OlGeMatrix3d place = m_place * frame;
    // AddVertex applies the placement itself, so it gets the frame alone, while the curve needs
    // both. The one vertex, at angle 0, is start and end.
    const std::int32_t vertex = AddVertex(frame * OlGePoint3d(radius, 0, z));
    return AddEdge(std::make_unique<OlGeCircArc3d>(place * OlGePoint3d(0, 0, z), place * OlGeVector3d(radius, 0, 0),
                                                   place * OlGeVector3d(0, radius, 0), 0, 2 * std::numbers::pi),
                   vertex, vertex);
  }

  // The two ends of a cone, in equal steps: those of the larger.
  std::int32_t AddCircles(const OlGeMatrix3d& frame, double bottomRadius, double topRadius, double height) {
    // The second circle has the index after the first, and callers count on that when they write
    // circle + 1.
    const std::int32_t first = AddCircle(frame, bottomRadius, 0), second = AddCircle(frame, topRadius, height);
    m_shape.edges[first].leader = m_shape.edges[second].leader = topRadius > bottomRadius ? second : first;
    return first;
  }

  // A reversed face has the material on the side its surface's normal points to, like the wall of
  // a hole.
  std::int32_t AddFace(std::unique_ptr<MIxSurface> surface, bool reversed = false) {
    MIxShape::Face& face = m_shape.faces.emplace_back();
    face.surface = std::move(surface);
    face.reversed = reversed;
    return static_cast<std::int32_t>(m_shape.faces.size()) - 1;
  }

  std::int32_t AddPlane(const OlGePoint3d& origin, const OlGeVector3d& x, const OlGeVector3d& y) {
    return AddFace(std::make_unique<MIxPlane>(m_place * origin, m_place * x, m_place * y));
  }

  std::int32_t AddLevelPlane(double z, bool facesUp) {
    // The normal is x cross y. Swapping the two axes turns it from up to down without marking the
    // face as reversed.
    return facesUp ? AddPlane({0, 0, z}, {1, 0, 0}, {0, 1, 0}) : AddPlane({0, 0, z}, {0, 1, 0}, {1, 0, 0});
  }

  // A face lies to the left of its loops.
  void AddLoop(std::int32_t face, std::initializer_list<Use> uses) { AddLoop(face, std::span(uses)); }
  void AddLoop(std::int32_t face, std::span<const Use> uses) {
    const auto first = static_cast<std::int32_t>(m_shape.coedges.size());
    for (const Use& use : uses) {
      MIxShape::Edge& edge = m_shape.edges[use.edge];
      // The first use of an edge fills slot 0 and the second slot 1. There is no third slot, so an
      // edge can join two faces at most.
      edge.coedges[edge.coedges[0] >= 0] = static_cast<std::int32_t>(m_shape.coedges.size());
      m_shape.coedges.push_back({use.edge, face, use.reversed});
      m_shape.faces[face].box.Extend(m_shape.BoxOf(edge));
    }
    // The uses of a loop lie one after the other in coedges, so the first index and the number
    // describe it.
    m_shape.faces[face].loops.push_back({first, static_cast<std::int32_t>(uses.size())});
  }

  void EndBlock(int block) {
    const std::size_t sizes[] = {m_shape.faces.size(), m_shape.edges.size(), m_shape.vertices.size(),
                                 m_shape.coedges.size()};
    // The second block holds what came after the first. A drilled box has 7 faces, 14 edges, 10
    // vertices and 28 coedges, which leaves 1, 2, 2 and 4 for the hole.
    for (int k = 0; k < 4; ++k)
      m_shape.m_counts[block][k] = static_cast<std::int32_t>(sizes[k]) - (block ? m_shape.m_counts[0][k] : 0);
  }

  // Faces: bottom, top, sides.
  void AddPrism(std::span<const OlGePoint2d> outline, double height) {
    // Must come first in a body, as it counts from 0. Corners i below and n + i above; edges i
    // below, n + i above and 2n + i upright.
    const auto n = static_cast<std::int32_t>(outline.size());
    for (double z : {0.0, height})
      for (const OlGePoint2d& corner : outline) AddVertex({corner.x, corner.y, z});
    for (std::int32_t i = 0; i < n; ++i) AddLine(i, (i + 1) % n);
    for (std::int32_t i = 0; i < n; ++i) AddLine(n + i, n + (i + 1) % n);
    for (std::int32_t i = 0; i < n; ++i) AddLine(i, n + i);

    std::vector<Use> bottom, top;
    for (std::int32_t i = 0; i < n; ++i) {
      // The bottom is seen from below, so its edges run backwards: 3, 2, 1, 0 for four corners.
      bottom.push_back({n - 1 - i, true});
      top.push_back({n + i, false});
    }
    AddLoop(AddLevelPlane(0, false), bottom);
    AddLoop(AddLevelPlane(height, true), top);
    for (std::int32_t i = 0; i < n; ++i) {
      // Along the side and then up gives a normal to the right of the side, which is outside for a
      // counter-clockwise outline: a side along x faces towards negative y.
      const OlGeVector2d side = outline[(i + 1) % n] - outline[i];
      const std::int32_t face =
          AddPlane({outline[i].x, outline[i].y, 0}, OlGeVector3d(side.x, side.y, 0).normalize(), OlGeVector3d::kZAxis);
      // Along the bottom, up at the next corner, back along the top and down. The last of four
      // sides uses edges 3, 8, 7 and 11; the remainder leads it back to the first upright.
      AddLoop(face, {{i, false}, {2 * n + (i + 1) % n, false}, {n + i, true}, {2 * n + i, true}});
    }
  }

  // From the frame's origin along its z, into one flat face and out of another.
  void Drill(const OlGeMatrix3d& frame, double radius, double depth, std::int32_t entry, std::int32_t exit) {
    const std::int32_t circle = AddCircles(frame, radius, radius, depth);
    const std::int32_t hole =
        AddFace(std::make_unique<MIxCone>(MIxFrame(m_place * frame), radius, radius, depth), true);
    // Each circle is used once by a flat face and once, the other way, by the wall. The frame's z
    // must point out of the exit face, or the material would lie on the wrong side.
    AddLoop(entry, {{circle, false}});
    AddLoop(exit, {{circle + 1, true}});
    AddLoop(hole, {{circle, true}});
    AddLoop(hole, {{circle + 1, false}});
  }

  // A corner of a profile and the circle that it turns into, which is -1 on the axis.
  struct Rim {
    OlGePoint2d at;
    std::int32_t circle;
  };

  // All take the steps of the largest, so that their polygons never cross, however thin the wall between them.
  std::vector<Rim> AddRims(std::span<const OlGePoint2d> profile, double lift) {
    std::vector<Rim> rims;
    // A corner on the axis sweeps no circle, so it gets neither edge nor vertex.
    for (const auto& [radius, z] : profile)
      rims.push_back({{radius, z + lift}, radius > 0 ? AddCircle({}, radius, z + lift) : -1});
    const std::int32_t leader = std::ranges::max(rims, {}, [](const Rim& rim) { return rim.at.x; }).circle;
    for (const Rim& rim : rims)
      if (rim.circle >= 0) m_shape.edges[rim.circle].leader = leader;
    return rims;
  }

  // With the material to the left of the way. -1 along the axis.
  std::int32_t AddTurnedFace(const Rim& from, const Rim& to) {
    if (from.circle < 0 && to.circle < 0) return -1;
    const bool isFlat = MIxIsLevel(from.at, to.at);
    // A cone is built from its lower end and a flat face from its outer circle, whichever way the
    // profile runs. From (0, 0) to (5, 0) the outer end is `to`, so the face looks down; from (5,
    // 0) up to (5, 10) it is an outer wall, and the same wall run downwards is an inner one,
    // reversed.
    const bool isFromFirst = isFlat ? from.at.x > to.at.x : from.at.y < to.at.y;  // the outer or the lower one
    const Rim &first = isFromFirst ? from : to, &second = isFromFirst ? to : from;
    const MIxFrame frame(m_place * OlGeMatrix3d::translation({0, 0, first.at.y}));
    const std::int32_t face =
        isFlat ? AddLevelPlane(first.at.y, isFromFirst)
               : AddFace(std::make_unique<MIxCone>(frame, first.at.x, second.at.x, second.at.y - first.at.y),
                         !isFromFirst);
    AddLoop(face, {{first.circle, !isFromFirst}});
    // A disc or a tip ends on the axis and has a single loop; a ring or a wall has two.
    if (second.circle >= 0) AddLoop(face, {{second.circle, isFromFirst}});
    return face;
  }

  void BuildBox() {
    const auto [x, y, z] = m_recipe.sizes;
    AddPrism(std::vector<OlGePoint2d>{{0, 0}, {x, 0}, {x, y}, {0, y}}, z);
  }

  void DrillBox() {
    const auto [x, y, z] = m_recipe.sizes;
    Drill(OlGeMatrix3d::translation({x / 2, y / 2, 0}), m_recipe.holeRadius, z, c_bottom, c_top);
  }

  void BuildExtrusion() {
    const auto& [outline, height, holes, crossHoles, stud] = m_recipe.extrusion;
    AddPrism(outline, height);
    for (const auto& [centre, radius] : holes)
      Drill(OlGeMatrix3d::translation({centre.x, centre.y, 0}), radius, height, c_bottom, c_top);
    for (const auto& [centre, radius] : crossHoles) {
      // The answer is used without a test, so the recipe must have a wall at that place. The two
      // numbers are sides of the outline, and AddPrism adds the side faces in the same order.
      const auto [lower, upper] = *MIxWallAt(outline, centre.x, radius);
      OlGeMatrix3d frame;
      // The frame's z runs along the body's y and its x along the body's z, so the centre's second
      // coordinate is a height.
      frame.setCoordSystem({centre.x, outline[lower].y, centre.y}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
      Drill(frame, radius, outline[upper].y - outline[lower].y, c_firstSide + lower, c_firstSide + upper);
    }
    if (stud.empty()) return;
    // The stud's profile starts at height 0 and is lifted onto the top.
    const std::vector<Rim> rims = AddRims(stud, height);
    // The foot of the stud cuts its circle out of the top face. The chain of rims is left open,
    // unlike that of a revolution, because the top closes it below.
    AddLoop(c_top, {{rims.front().circle, true}});
    for (std::size_t i = 1; i < rims.size(); ++i) AddTurnedFace(rims[i - 1], rims[i]);
  }

  void BuildRevolution() {
    const auto& [profile, holes] = m_recipe.revolution;
    const std::vector<Rim> rims = AddRims(profile, 0);
    std::vector<std::int32_t> faces;
    // One entry for each side of the profile, -1 for one along the axis, so that the wall numbers
    // found below can be used as indices. The remainder closes the profile.
    for (std::size_t i = 0; i < rims.size(); ++i) faces.push_back(AddTurnedFace(rims[i], rims[(i + 1) % rims.size()]));
    for (const auto& [centre, radius] : holes) {
      // The profile knows only the distance from the axis: a hole at (3, 4) is looked up at 5.
      const double offAxis = std::sqrt(centre.x * centre.x + centre.y * centre.y);
      const auto [lower, upper] = *MIxWallAt(profile, offAxis, radius);
      Drill(OlGeMatrix3d::translation({centre.x, centre.y, profile[lower].y}), radius,
            profile[upper].y - profile[lower].y, faces[lower], faces[upper]);
      KeepChordsBeyond(rims, offAxis + radius);
    }
  }

  void KeepChordsBeyond(std::span<const Rim> rims, double radius) {
    for (const Rim& rim : rims) {
      // Rims that do not reach beyond the hole are left alone. This also keeps the quotient below
      // 1 for acos and passes over corners without a circle.
      if (rim.at.x <= radius) continue;
      // The chords of a circle of radius R in n steps come as near to the axis as R cos(pi / n),
      // and must stay outside the hole. For R = 10 and a hole reaching to 9, pi / acos(0.9) is
      // 6.97, so 7 steps are taken, with chords at 9.01. The limit keeps the conversion to an
      // integer in range when the two radii nearly agree.
      const double steps = std::min(std::numbers::pi / std::acos(radius / rim.at.x) + 1, 1e6);
      // Set on the leader, whose steps the others take. The largest demand of all holes and rims
      // wins.
      std::int32_t& fewest = m_shape.edges[m_shape.edges[rim.circle].leader].fewestSteps;
      fewest = std::max(fewest, static_cast<std::int32_t>(steps));
    }
  }

  void BuildCone() {
    const auto [bottom, top, height] = m_recipe.sizes;
    const std::int32_t circle = AddCircles({}, bottom, top, height);
    AddFace(std::make_unique<MIxCone>(MIxFrame(m_place), bottom, top, height));
    AddLevelPlane(0, false);
    AddLevelPlane(height, true);
    // Faces 0, 1 and 2 are side, bottom and top. The side uses each circle against the direction
    // of the flat face next to it.
    AddLoop(0, {{circle, false}});
    AddLoop(0, {{circle + 1, true}});
    AddLoop(1, {{circle, true}});
    AddLoop(2, {{circle + 1, false}});
  }

  void BuildTorus() {
    const auto [ring, tube, unused] = m_recipe.sizes;
    // Lifted by the tube's radius, so that the lowest point is at height 0.
    const MIxFrame frame(m_place * OlGeMatrix3d::translation({0, 0, tube}));
    AddFace(std::make_unique<MIxTorus>(frame, ring, tube));
  }

  void BuildQuads() {
    const std::vector<std::uint32_t>& flags = m_recipe.edgeFlags;
    std::vector<MIxQuadPatches::Edge> edges = MIxQuadPatches::EdgesOf(m_recipe.corners);
    // Flags can only add sharp edges; one that is already sharp stays so without a flag.
    for (std::size_t i = 0; i < flags.size(); ++i) edges[i].isSharp |= (flags[i] & TSxEDGE::Creased) != 0;

    std::vector<OlGePoint3d> cage;
    // The cage is placed before the patches are made, so borders and patches need no placement of
    // their own.
    for (const OlGePoint3d& point : m_recipe.points) cage.push_back(m_place * point);
    const MIxQuadPatches patches(cage, m_recipe.corners, edges);
    m_shape.vertices = patches.Points();
    std::vector<MIxPatchBorder::Measure> ofBorders;
    for (std::int32_t i = 0; i < std::ssize(edges); ++i) {
      auto border = std::make_unique<MIxPatchBorder>(patches.BorderOf(i));
      border->SetUneven(patches.IsUneven(i));
      // Kept aside because the border moves into the shape on the next line, while the patches
      // below still need its measure. The index is that of the edge.
      ofBorders.push_back(border->OwnMeasure());
      AddEdge(std::move(border), edges[i].start, edges[i].end);
    }
    for (std::int32_t side = 0; side < std::ssize(m_recipe.corners); side += 4) {
      auto patch = std::make_unique<MIxPatch>(patches.PatchOf(side / 4));
      // The sides of the quads are numbered through, four each, in the order of the corners. A
      // side that runs against its edge uses it reversed.
      const auto use = [&](std::int32_t k) { return Use{patches.EdgeAt(side + k), patches.RunsAgainst(side + k)}; };
      const Use uses[] = {use(0), use(1), use(2), use(3)};
      // What a patch asks for takes in its own bend and all four of its borders, and each border
      // is then told the result.
      MIxPatchBorder::Measure measure{patch->Bend(), 0, 0};
      for (const Use& border : uses) measure.Include(ofBorders[border.edge]);
      for (const Use& border : uses)
        static_cast<MIxPatchBorder&>(*m_shape.edges[border.edge].curve).SetMeasureBeside(border.reversed, measure);
      AddLoop(AddFace(std::move(patch)), uses);
    }
  }

  MIxShape& m_shape;
  const MIxRecipe& m_recipe;
  OlGeMatrix3d m_place;
};

MIxShape::MIxShape(MIxPartition* partition, MIxRecipe recipe)
    : m_partition(partition), m_recipe(std::move(recipe)), m_good(m_recipe.IsPossible()) {
  // Quads are only counted here, which is enough to give out ids; Find builds them on first use.
  // Other kinds are built at once.
  if (m_good && m_recipe.kind == MIxRecipe::Quads) m_good = MIxShapeBuilder(*this).CountQuads();
  else if (m_good) Build();
}

void MIxShape::Build() {
  // The flag itself is a plain member, so Change can move a shape; a std::atomic could not be
  // moved.
  const std::atomic_ref isBuilt(m_isBuilt);
  // Whoever sees the flag set here also sees all that the building thread wrote before its release
  // below.
  if (isBuilt.load(std::memory_order_acquire)) return;
  static std::mutex s_oneAtATime;
  const std::lock_guard lock(s_oneAtATime);
  // Asked again under the lock, as another thread may have built the shape during the wait.
  if (isBuilt.load(std::memory_order_relaxed)) return;
  MIxShapeBuilder(*this).Build();
  isBuilt.store(true, std::memory_order_release);
}

BBox MIxShape::BoxOf(const Edge& edge) const {
  BBox box(vertices[edge.start], vertices[edge.end]);
  // The ends are enough for a line. A circle's ends are one and the same point, so its reach
  // around the centre is added.
  if (edge.curve->type() == OlGeCurve3d::CircArc) {
    const auto& circle = static_cast<const OlGeCircArc3d&>(*edge.curve);
    const OlGeVector3d reach = MIxReachOfCircle(circle.axisU(), circle.axisV());
    box.Extend(BBox(circle.center() - reach, circle.center() + reach));
  }
  if (edge.curve->type() == MIxPatchBorder::c_type) box.Extend(static_cast<const MIxPatchBorder&>(*edge.curve).Box());
  return box;
}

namespace {

// The order of ids within a block, and of the numbers in m_counts. Stored handles depend on it.
constexpr MIxKind c_order[] = {MIxKind::Face, MIxKind::Edge, MIxKind::Vertex, MIxKind::Coedge};

}  // namespace

std::int32_t MIxShape::BlockSize(int block) const {
  // The first block has one id more, for the body itself. A plain box takes 1 + 6 + 12 + 8 + 24 =
  // 51.
  std::int32_t size = block == 0;
  for (std::int32_t count : m_counts[block]) size += count;
  return size;
}

std::int32_t MIxShape::IdOf(MIxKind kind, std::int32_t index) const {
  if (kind == MIxKind::Body) return blockStart[0];
  const std::size_t k = std::find(c_order, c_order + 4, kind) - c_order;
  // Indices run on from the first block into the second, while each block has ids of its own. In a
  // box that starts at 1, vertex 0 has id 2 + 6 + 12 = 20. With its hole's block at 52, edge 13
  // has id 52 + 13 - 12 + 1 = 54.
  const int block = index >= m_counts[0][k];
  std::int32_t id = block ? blockStart[1] + index - m_counts[0][k] : blockStart[0] + 1 + index;
  for (std::size_t before = 0; before < k; ++before) id += m_counts[block][before];
  return id;
}

std::uint64_t MIxShape::HandleOf(MIxKind kind, std::int32_t index) const {
  return m_partition->Handle(IdOf(kind, index)).Value();
}

bool MIxShape::Locate(std::int32_t id, MIxKind& kind, std::int32_t& index) const {
  // An empty second block is left out, as its start says nothing: Load does not even check it.
  const int block = BlockSize(1) > 0 && id >= blockStart[1];
  index = id - blockStart[block];
  // The first id is the body's. For the others the same step takes it off, so that index counts
  // from the first face.
  if (block == 0 && index-- == 0) {
    kind = MIxKind::Body;
    index = 0;
    return true;
  }
  // Takes off one kind after the other until the index fits. Id 54 in a block at 52 gives 2, less
  // one face 1, which is the second edge of that block, or edge 13 of the body. An id before the
  // block leaves the index negative and is not found.
  for (int k = 0; k < 4 && index >= 0; ++k) {
    if (index < m_counts[block][k]) {
      kind = c_order[k];
      if (block) index += m_counts[0][k];
      return true;
    }
    index -= m_counts[block][k];
  }
  return false;
}

MIxFound::MIxFound(const MIxENTITY& entity) {
  const MIxPartition* partition = MIxPartition::Of(entity);
  const auto id = static_cast<std::int32_t>(entity.Value());
  MIxShape* owner = partition ? partition->Find(id) : nullptr;
  // The shape is set only when the id leads to an entity; a partition that is gone, an id that was
  // deleted and a null handle all leave it unset.
  if (owner && owner->Locate(id, kind, index)) shape = owner;
}

MIxENTITY MIxENTITY::As(MIxKind kind) const {
  const MIxFound found(*this);
  // An entity that cannot be found keeps its handle, since its kind is unknown. Only one that is
  // found to be of another kind turns into null.
  return !found || found.kind == kind ? *this : MIxENTITY();
}
