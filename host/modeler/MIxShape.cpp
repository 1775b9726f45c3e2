/*
 * Turns a recipe into faces, edges, vertices and coedges, and translates between these and the ids
 * of a partition. The MIxShape constructor builds the simple kinds at once but only counts quads,
 * whose geometry waits for a call of Build. Ids come in two blocks, one for the body as first made
 * and one for what the drilled hole adds. IdOf and Locate work from m_counts and blockStart,
 * without the geometry. MIxFound goes from a handle through its partition to shape, kind and
 * index.
 */
#include "host/modeler/MIxShape.h"

#include "host/modeler/MIxPartition.h"
#include "host/modeler/MIxPatchBorder.h"
#include "host/modeler/MIxQuadPatches.h"
#include "host/modeler/TSxENTITY.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <numbers>

// Puts a body together. Edges come first, then faces, whose loops use them.
class MIxShapeBuilder {
 public:
  explicit MIxShapeBuilder(MIxShape& shape) : m_shape(shape), m_recipe(shape.m_recipe), m_place(m_recipe.placement) {}

  // What Build will make of quads. False when they do not fit together.
  bool CountQuads() {
    const std::size_t edges = MIxQuadPatches::EdgesOf(m_recipe.corners).size();
    if (edges == 0 || (!m_recipe.edgeFlags.empty() && m_recipe.edgeFlags.size() != edges)) return false;
    // In the order of c_order and EndBlock. A lone quad gives 1 face, 4 edges, 4 points and 4
    // coedges. Build must arrive at the same counts, or ids worked out before it would shift.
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
    }
    // Closed before drilling, so that the hole's entities land in block 1 and leave the ids of
    // block 0 alone. For a drilled box the counts are 6, 12, 8 and 24 in block 0, then 1, 2, 2 and
    // 4 in block 1.
    EndBlock(0);
    if (m_recipe.holeRadius > 0) DrillHole();
    EndBlock(1);
    // Comes last because the loops of the hole widen face boxes too. A torus has no loops, so its
    // box comes from the surface alone.
    for (MIxShape::Face& face : m_shape.faces) {
      face.surface->ExtendBox(face.box);
      m_shape.box.Extend(face.box);
    }
  }

 private:
  struct Use {
    std::int32_t edge;
    bool reversed;
  };

  std::int32_t AddVertex(const OlGePoint3d& local) {
    m_shape.vertices.push_back(m_place * local);
    return static_cast<std::int32_t>(m_shape.vertices.size()) - 1;
  }

  std::int32_t AddEdge(std::unique_ptr<OlGeCurve3d> curve, std::int32_t start, std::int32_t end) {
    const auto index = static_cast<std::int32_t>(m_shape.edges.size());
    MIxShape::Edge& edge = m_shape.edges.emplace_back();
    edge.curve = std::move(curve);
    edge.start = start;
    edge.end = end;
    edge.leader = index;
    return index;
  }

  // The vertices are placed already, so the placement must not be applied again here.
  void AddLine(std::int32_t start, std::int32_t end) {
    AddEdge(std::make_unique<OlGeLineSeg3d>(m_shape.vertices[start], m_shape.vertices[end]), start, end);
  }

  // Two circles about the z axis, counter-clockwise, in equal steps: those of the larger.
  std::int32_t AddCircles(const OlGePoint3d& bottom, double bottomRadius, double topRadius, double height) {
    const double radii[] = {bottomRadius, topRadius};
    const auto first = static_cast<std::int32_t>(m_shape.edges.size());
    for (int i = 0; i < 2; ++i) {
      const OlGePoint3d centre = bottom + OlGeVector3d(0, 0, i * height);
      const std::int32_t vertex = AddVertex(centre + OlGeVector3d(radii[i], 0, 0));
      // The axes are scaled by the radius, and the circle starts and ends at its one vertex.
      AddEdge(std::make_unique<OlGeCircArc3d>(m_place * centre, m_place * OlGeVector3d(radii[i], 0, 0),
                                              m_place * OlGeVector3d(0, radii[i], 0), 0, 2 * std::numbers::pi),
              vertex, vertex);
      // Both circles name the larger one, or the lower one on a tie. For the first circle this may
      // be the index of the one still to come.
      m_shape.edges.back().leader = first + (topRadius > bottomRadius);
    }
    return first;
  }

  std::int32_t AddFace(std::unique_ptr<MIxSurface> surface, bool reversed = false) {
    MIxShape::Face& face = m_shape.faces.emplace_back();
    face.surface = std::move(surface);
    face.reversed = reversed;
    return static_cast<std::int32_t>(m_shape.faces.size()) - 1;
  }

  void AddPlane(const OlGePoint3d& origin, const OlGeVector3d& x, const OlGeVector3d& y) {
    AddFace(std::make_unique<MIxPlane>(m_place * origin, m_place * x, m_place * y));
  }

  // A face lies to the left of its loops.
  void AddLoop(std::int32_t face, std::initializer_list<Use> uses) {
    const auto first = static_cast<std::int32_t>(m_shape.coedges.size());
    for (const Use& use : uses) {
      MIxShape::Edge& edge = m_shape.edges[use.edge];
      // The comparison picks the slot: 0 while that is still negative, 1 afterwards. An edge has
      // room for two uses; a third would overwrite the second.
      edge.coedges[edge.coedges[0] >= 0] = static_cast<std::int32_t>(m_shape.coedges.size());
      m_shape.coedges.push_back({use.edge, face, use.reversed});
      m_shape.faces[face].box.Extend(m_shape.BoxOf(edge));
    }
    // A loop is a first index and a count, so its coedges have to be appended without a gap.
    m_shape.faces[face].loops.push_back({first, static_cast<std::int32_t>(uses.size())});
  }

  void EndBlock(int block) {
    const std::size_t sizes[] = {m_shape.faces.size(), m_shape.edges.size(), m_shape.vertices.size(),
                                 m_shape.coedges.size()};
    // Block 1 is what has been added since block 0, which therefore has to be closed first.
    for (int k = 0; k < 4; ++k)
      m_shape.m_counts[block][k] = static_cast<std::int32_t>(sizes[k]) - (block ? m_shape.m_counts[0][k] : 0);
  }

  void BuildBox() {
    const auto [x, y, z] = m_recipe.sizes;
    // Vertices 0 to 3 are the bottom and 4 to 7 the top, each directly above its partner.
    for (double height : {0.0, z})
      for (const OlGePoint3d& corner :
           {OlGePoint3d(0, 0, height), OlGePoint3d(x, 0, height), OlGePoint3d(x, y, height), OlGePoint3d(0, y, height)})
        AddVertex(corner);
    // Edges 0 to 3 go round the bottom, 4 to 7 round the top, and 8 + i rises from vertex i. The
    // loops below count on these numbers.
    for (int i = 0; i < 4; ++i) AddLine(i, (i + 1) % 4);
    for (int i = 0; i < 4; ++i) AddLine(4 + i, 4 + (i + 1) % 4);
    for (int i = 0; i < 4; ++i) AddLine(i, 4 + i);

    const OlGeVector3d right(1, 0, 0), back(0, 1, 0), up(0, 0, 1);
    // Faces 0 and 1 are bottom and top, which DrillHole relies on, and face 2 + i stands on bottom
    // edge i. The bottom swaps its axes so that x cross y points down, out of the body.
    AddPlane({}, back, right);
    AddPlane({0, 0, z}, right, back);
    AddPlane({}, right, up);
    AddPlane({x, 0, 0}, back, up);
    AddPlane({x, y, 0}, -right, up);
    AddPlane({0, y, 0}, -back, up);
    AddLoop(0, {{3, true}, {2, true}, {1, true}, {0, true}});
    AddLoop(1, {{4, false}, {5, false}, {6, false}, {7, false}});
    // Side 0 runs through vertices 0, 1, 5, 4 and back to 0. Over the whole box each edge is used
    // twice, once in each direction.
    for (int i = 0; i < 4; ++i) AddLoop(2 + i, {{i, false}, {8 + (i + 1) % 4, false}, {4 + i, true}, {8 + i, true}});
  }

  void DrillHole() {
    const double radius = m_recipe.holeRadius, height = m_recipe.sizes[2];
    const OlGePoint3d bottom(m_recipe.sizes[0] / 2, m_recipe.sizes[1] / 2, 0);
    const std::int32_t circle = AddCircles(bottom, radius, radius, height);
    const MIxFrame frame(m_place * OlGeMatrix3d::translation(bottom.asVector()));
    // Reversed because the material lies outside this cylinder, not within it.
    const std::int32_t hole = AddFace(std::make_unique<MIxCone>(frame, radius, radius, height), true);
    // Seen from below, this circle runs clockwise, which puts the bottom face outside it. The
    // hole's own loops take both circles the opposite way.
    AddLoop(0, {{circle, false}});
    AddLoop(1, {{circle + 1, true}});
    AddLoop(hole, {{circle, true}});
    AddLoop(hole, {{circle + 1, false}});
  }

  void BuildCone() {
    const auto [bottom, top, height] = m_recipe.sizes;
    const std::int32_t circle = AddCircles({}, bottom, top, height);
    // The side is face 0, the bottom 1 and the top 2; the loops below name them by these numbers.
    AddFace(std::make_unique<MIxCone>(MIxFrame(m_place), bottom, top, height));
    AddPlane({}, {0, 1, 0}, {1, 0, 0});
    AddPlane({0, 0, height}, {1, 0, 0}, {0, 1, 0});
    AddLoop(0, {{circle, false}});
    AddLoop(0, {{circle + 1, true}});
    AddLoop(1, {{circle, true}});
    AddLoop(2, {{circle + 1, false}});
  }

  void BuildTorus() {
    const auto [ring, tube, unused] = m_recipe.sizes;
    // Raised by the tube radius to rest on the local plane z = 0: ring 5 and tube 2 reach from z =
    // 0 to 4. The single face has no edges or vertices.
    const MIxFrame frame(m_place * OlGeMatrix3d::translation({0, 0, tube}));
    AddFace(std::make_unique<MIxTorus>(frame, ring, tube));
  }

  void BuildQuads() {
    const std::vector<std::uint32_t>& flags = m_recipe.edgeFlags;
    std::vector<MIxQuadPatches::Edge> edges = MIxQuadPatches::EdgesOf(m_recipe.corners);
    // Flags can only add sharp edges, never smooth one. They go by position in EdgesOf, and
    // CountQuads has turned away a list of any other length.
    for (std::size_t i = 0; i < flags.size(); ++i) edges[i].isSharp |= (flags[i] & TSxEDGE::Creased) != 0;

    std::vector<OlGePoint3d> cage;
    for (const OlGePoint3d& point : m_recipe.points) cage.push_back(m_place * point);
    const MIxQuadPatches patches(cage, m_recipe.corners, edges);
    m_shape.vertices = patches.Points();
    MIxPatchBorder::Measure measure;
    // Nothing else has added edges yet, so edge i of the cage becomes edge i of the shape, and the
    // loops can use the cage's numbers.
    for (std::int32_t i = 0; i < std::ssize(edges); ++i) {
      auto border = std::make_unique<MIxPatchBorder>(patches.BorderOf(i));
      border->SetUneven(patches.IsUneven(i));
      measure.Include(border->OwnMeasure());
      AddEdge(std::move(border), edges[i].start, edges[i].end);
    }
    // A quad owns four corners in a row: sides 8 to 11 belong to patch 2, which becomes face 2.
    for (std::int32_t side = 0; side < std::ssize(m_recipe.corners); side += 4) {
      auto patch = std::make_unique<MIxPatch>(patches.PatchOf(side / 4));
      measure.Include({patch->Bend(), 0, 0});
      const auto use = [&](std::int32_t k) { return Use{patches.EdgeAt(side + k), patches.RunsAgainst(side + k)}; };
      AddLoop(AddFace(std::move(patch)), {use(0), use(1), use(2), use(3)});
    }
    // Needs a pass of its own, because the measure is complete only after the last border and
    // patch. The cast holds since BuildQuads made all these curves itself.
    for (const MIxShape::Edge& edge : m_shape.edges) static_cast<MIxPatchBorder&>(*edge.curve).SetMeasure(measure);
  }

  MIxShape& m_shape;
  const MIxRecipe& m_recipe;
  OlGeMatrix3d m_place;
};

// IsPossible reads m_recipe, so that member has to be initialised before m_good. An impossible
// recipe is neither counted nor built.
MIxShape::MIxShape(MIxPartition* partition, MIxRecipe recipe)
    : m_partition(partition), m_recipe(std::move(recipe)), m_good(m_recipe.IsPossible()) {
  if (m_good && m_recipe.kind == MIxRecipe::Quads) m_good = MIxShapeBuilder(*this).CountQuads();
  else if (m_good) Build();
}

// The first look at the flag takes no lock; the second catches a build that ended while this
// thread waited. The release store pairs with the acquire load, so whoever sees the flag set also
// sees the finished lists. One mutex serves all shapes, so the builder must not call Build on any
// shape.
void MIxShape::Build() {
  const std::atomic_ref isBuilt(m_isBuilt);
  if (isBuilt.load(std::memory_order_acquire)) return;
  static std::mutex s_oneAtATime;
  const std::lock_guard lock(s_oneAtATime);
  if (isBuilt.load(std::memory_order_relaxed)) return;
  MIxShapeBuilder(*this).Build();
  isBuilt.store(true, std::memory_order_release);
}

// The two ends are enough for a straight edge. A full circle has only one vertex, so without its
// reach the box would be a single point.
BBox MIxShape::BoxOf(const Edge& edge) const {
  BBox box(vertices[edge.start], vertices[edge.end]);
  if (edge.curve->type() == OlGeCurve3d::CircArc) {
    const auto& circle = static_cast<const OlGeCircArc3d&>(*edge.curve);
    const OlGeVector3d reach = MIxReachOfCircle(circle.axisU(), circle.axisV());
    box.Extend(BBox(circle.center() - reach, circle.center() + reach));
  }
  if (edge.curve->type() == MIxPatchBorder::c_type) box.Extend(static_cast<const MIxPatchBorder&>(*edge.curve).Box());
  return box;
}

namespace {

// m_counts is indexed by position in this list, so it must agree with the sizes in CountQuads and
// EndBlock.
constexpr MIxKind c_order[] = {MIxKind::Face, MIxKind::Edge, MIxKind::Vertex, MIxKind::Coedge};

}  // namespace

std::int32_t MIxShape::BlockSize(int block) const {
  // Block 0 holds one more, the body itself: 1 + 6 + 12 + 8 + 24 = 51 for a box.
  std::int32_t size = block == 0;
  for (std::int32_t count : m_counts[block]) size += count;
  return size;
}

std::int32_t MIxShape::IdOf(MIxKind kind, std::int32_t index) const {
  if (kind == MIxKind::Body) return blockStart[0];
  const std::size_t k = std::find(c_order, c_order + 4, kind) - c_order;
  // Take a drilled box with blocks at 100 and 200. Edge 3 gets 100 + 1 + 3, plus 6 for the faces
  // before it, so 110. Edge 12 is the first edge of block 1 and gets 200 + 0 + 1 = 201.
  const int block = index >= m_counts[0][k];
  std::int32_t id = block ? blockStart[1] + index - m_counts[0][k] : blockStart[0] + 1 + index;
  for (std::size_t before = 0; before < k; ++before) id += m_counts[block][before];
  return id;
}

std::uint64_t MIxShape::HandleOf(MIxKind kind, std::int32_t index) const {
  return m_partition->Handle(IdOf(kind, index)).Value();
}

bool MIxShape::Locate(std::int32_t id, MIxKind& kind, std::int32_t& index) const {
  // The inverse of IdOf, which counts on the second block starting above the first. With the same
  // box, 201 leaves 1, less one face 0, plus the 12 edges of block 0: edge 12. The index is
  // overwritten even when the answer is false.
  const int block = BlockSize(1) > 0 && id >= blockStart[1];
  index = id - blockStart[block];
  // The decrement also steps over the body. An id below the block turns negative here, and the
  // loop then refuses it.
  if (block == 0 && index-- == 0) {
    kind = MIxKind::Body;
    index = 0;
    return true;
  }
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
  // The shape is set only once Locate succeeds, so kind and index mean something only when there
  // is a shape.
  if (owner && owner->Locate(id, kind, index)) shape = owner;
}

MIxENTITY MIxENTITY::As(MIxKind kind) const {
  const MIxFound found(*this);
  // A handle that finds nothing passes unchanged, because its kind can no longer be told and it
  // may still serve as a key.
  return !found || found.kind == kind ? *this : MIxENTITY();
}
