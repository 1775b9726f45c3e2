#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"

#include <array>
#include <cstdint>
#include <span>

struct CRTreeNode;

// Decides what a walk through an index reaches, and is told of it.
class TraverserContextBase {
 public:
  virtual ~TraverserContextBase() = default;
  virtual bool ContainsBox(const BBox&) { return false; }  // wholly: what lies in the box is not tested any more
  virtual bool IntersectsBox(const BBox&) { return false; }
  virtual bool AcceptBox(const BBox& box) { return IntersectsBox(box); }  // quick; may take a box that just misses

  // 1 goes on, everything else ends the walk.
  virtual std::int32_t VisitEntry(const CRTreeNode&, void*) { return 1; }
  // 1 goes into the node, 0 ends the walk, everything else passes the node over.
  virtual std::int32_t VisitNode(const CRTreeNode&) { return 1; }
};

// What lies on the inner side of up to six planes; everything, when there are none.
class FrustumTraverserContext : public TraverserContextBase {
 public:
  // The normal points inwards. False when there are six already.
  bool AddPlane(const OlGePoint3d& point, const OlGeVector3d& normal);

  bool ContainsBox(const BBox& box) override;
  bool IntersectsBox(const BBox& box) override;  // exact
  bool AcceptBox(const BBox& box) override;
  bool ContainsPoint(const OlGePoint3d& point) const;
  bool IntersectsSegment(OlGePoint3d start, OlGePoint3d end) const;

  struct Plane {
    OlGePoint3d point;
    OlGeVector3d normal;
    double offset;  // of a point on the plane along the normal

    double Height(const OlGePoint3d& p) const { return normal.dotProduct(p.asVector()) - offset; }
  };
  std::span<const Plane> Planes() const { return std::span(m_planes).first(static_cast<std::size_t>(m_planeCount)); }

 private:
  bool IsTriangleLeft(const OlGePoint3d (&corners)[3], std::int32_t plane) const;
  bool HasCornerIn(const BBox& box) const;

  std::array<Plane, 6> m_planes;
  std::int32_t m_planeCount = 0;
};

// What lies within a distance of a line segment.
class RayTraverserContext : public TraverserContextBase {
 public:
  RayTraverserContext(const OlGeLineSeg3d& segment, double tolerance);

  bool ContainsBox(const BBox& box) override;
  bool IntersectsBox(const BBox& box) override;

 protected:
  OlGePoint3d m_start, m_end;
  OlGeVector3d m_direction;  // unit, from start to end
  OlGeLine3d m_line;
  double m_tolerance;
};

// What a traverser is shown.
struct CRTreeRecord {
  BBox box;              // of the node or entry
  void* item = nullptr;  // null for a node
  OlGePoint3d start, end;
  OlGeVector3d direction;
  double tolerance = 0;
};

// Receives what lies along a segment.
class CRTreeTraverser {
 public:
  enum EFlags : std::uint8_t { Entries = 1, Nodes = 2 };

  explicit CRTreeTraverser(std::uint8_t flags = Entries) : m_flags(flags) {}
  virtual ~CRTreeTraverser() = default;

  // They answer as a context's VisitNode and VisitEntry do.
  virtual std::int32_t OnNode(CRTreeRecord&) { return 1; }
  virtual std::int32_t OnEntry(CRTreeRecord& record) = 0;

  bool Wants(EFlags kind) const { return m_flags & kind; }

 private:
  std::uint8_t m_flags;
};

// Hands the visits along a segment to a traverser.
class RTreeRayConnectorContext : public RayTraverserContext {
 public:
  RTreeRayConnectorContext(CRTreeTraverser& traverser, const OlGeLineSeg3d& segment, double tolerance);

  std::int32_t VisitEntry(const CRTreeNode& entry, void* item) override;
  std::int32_t VisitNode(const CRTreeNode& node) override;

 private:
  CRTreeRecord m_record;
  CRTreeTraverser& m_traverser;
};
