#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/modeler/bodies/NMxThreadData.h"
#include "host/modeler/shapes/MIxRecipe.h"
#include "host/modeler/shapes/MIxRefinement.h"
#include "host/modeler/shapes/MIxSurface.h"

#include <array>
#include <map>
#include <memory>
#include <vector>

class MIxPartition;

// A body as it was built from its recipe: faces, edges, vertices and coedges in flat lists, referring to each other by
// index. An edit builds them anew; what was there before keeps its index, so it keeps its id.
class MIxShape {
 public:
  struct Coedge {
    std::int32_t edge, face;
    bool reversed;  // runs from the edge's end to its start
    bool operator==(const Coedge&) const = default;
  };
  struct Edge {
    std::unique_ptr<OlGeCurve3d> curve;
    std::int32_t start, end;             // vertices; the same for a circle
    std::int32_t coedges[2] = {-1, -1};  // the second is -1 on a border
    std::int32_t leader;                 // the edge whose curve says how many steps this one takes; mostly itself
    std::int32_t fewestSteps = 1;        // of a leader: with fewer, a chord would cut into a hole
  };
  struct Loop {
    std::int32_t first, count;  // coedges, with the face to their left
  };
  struct Face {
    std::unique_ptr<MIxSurface> surface;
    bool reversed;            // the material lies on the side of the surface's own normal
    std::vector<Loop> loops;  // of a plane the outer one first, of a cone bottom and top
    BBox box;
    mix::Refinement refinement;
  };

  // IsGood tells at once whether there is such a body. Freeform faces take long to make and wait for Build, which the
  // partition calls before it hands out the shape: a loaded document may never ask.
  MIxShape(MIxPartition* partition, MIxRecipe recipe);
  bool IsGood() const { return m_good; }
  void Build();  // once, whichever thread comes first

  MIxPartition* Partition() const { return m_partition; }
  const MIxRecipe& Recipe() const { return m_recipe; }
  std::uint32_t EdgeFlags(std::int32_t edge) const { return m_recipe.edgeFlags.empty() ? 0 : m_recipe.edgeFlags[edge]; }

  BBox BoxOf(const Edge& edge) const;

  std::vector<Face> faces;
  std::vector<Edge> edges;
  std::vector<OlGePoint3d> vertices;
  std::vector<Coedge> coedges;
  BBox box;
  std::map<std::pair<std::int32_t, std::int32_t>, void*> attributes;  // by id and kind; not owned
  using Threads = std::map<std::int32_t, std::vector<NMxThreadData>>;
  Threads threads;  // by id of their face

  // Ids come in two blocks: for the body as it was made, and for what its hole adds. Each holds faces, edges, vertices
  // and coedges in order; the first begins with the body itself.
  static constexpr int c_blocks = 2;
  std::int32_t BlockSize(int block) const;
  std::int32_t blockStart[c_blocks] = {};

  std::int32_t IdOf(MIxKind kind, std::int32_t index) const;
  std::uint64_t HandleOf(MIxKind kind, std::int32_t index) const;
  bool Locate(std::int32_t id, MIxKind& kind, std::int32_t& index) const;

 private:
  friend class MIxShapeBuilder;
  using Counts = std::array<std::int32_t, 4>;

  MIxPartition* m_partition;
  MIxRecipe m_recipe;
  bool m_good;
  bool m_isBuilt = false;
  Counts m_counts[c_blocks] = {};
};

// An entity that a handle leads to; its shape is null when there is none.
struct MIxFound {
  MIxShape* shape = nullptr;
  MIxKind kind = MIxKind::Body;
  std::int32_t index = 0;

  explicit MIxFound(const MIxENTITY& entity);
  explicit operator bool() const { return shape != nullptr; }
  bool Is(MIxKind wanted) const { return shape && kind == wanted; }

  // Null when the entity is of another kind.
  MIxShape::Face* Face() const { return Is(MIxKind::Face) ? &shape->faces[index] : nullptr; }
  MIxShape::Edge* Edge() const { return Is(MIxKind::Edge) ? &shape->edges[index] : nullptr; }
};
