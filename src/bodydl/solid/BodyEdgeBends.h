#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxPoint3f.h"

#include <cstdint>
#include <span>
#include <vector>

class TGxDisplayListEnhancedMesh;

// Finer faces and edges are made without the modeller from the directions in which edges are bent. A gap would show
// where a face and its edge took different ones, so both take them from here. They point either way; 0 is straight.

// At the end of an edge, from the direction in which it leaves there and the way to its next point.
KWTG_API GRxVector3f BendAtEnd(const OlGeVector3d& direction, const OlGeVector3d& chord);

// One a point. Those at the ends are known; between them three points in a row tell.
KWTG_API std::vector<GRxVector3f> BendsAlong(std::span<const GRxPoint3f> line, const GRxVector3f& start,
                                             const GRxVector3f& end);

// The border of a face, piece by piece as its edges come.
class KWTG_API BodyFaceBorder {
 public:
  void Clear();

  // An edge through points of the face, which may run with or against the triangles beside it.
  void AddEdge(std::span<const std::uint32_t> points, std::span<const GRxVector3f> bends);

  // Tells the mesh which edges of its triangles lie on the border, and how these are bent.
  void Mark(std::span<const std::uint32_t> connectivity, TGxDisplayListEnhancedMesh& mesh) const;

 private:
  struct Piece {
    std::uint32_t high;      // from a lower point to this one
    std::uint32_t bends[2];  // packed, at the lower and at the higher point
    std::int32_t next;       // from the same lower point; -1: none
  };
  const Piece* Find(std::uint32_t a, std::uint32_t b) const;  // null: not on the border

  std::vector<Piece> m_pieces;
  std::vector<std::int32_t> m_first;  // by lower point
};
