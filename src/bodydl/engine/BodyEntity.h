#pragma once

#include "framework/core/Export.h"
#include "host/scene/lists/TGxDisplayList.h"

class OlGeCircArc3d;
class OlGeLineSeg3d;

// What the entities of bodies are, as documents and callers number it.
struct TGxBodyDLEntityEnums {
  enum EGeomType : std::int32_t {
    UnknownGeom = 0,
    LinearEdge,
    CircularEdge,
    EllipticalEdge,
    SplineEdge,
    PlanarFace,
    CircCylFace,
    EllipCylFace,
    CirConicalFace,
    EllipConicalFace,
    SphericalFace,
    SplineFace,
    ToroidalFace,
  };
  static WString NameOf(std::int32_t geomType);  // "UnknownGeom" for numbers beyond
};

// The item identifiers within a body's display list. An item's id holds its kind in the top four bits, an entity's its
// geometry and flags below.
struct BodyItemId {
  enum EKind : std::uint32_t {
    PlainList = 0,
    FaceList = 1,
    EdgeList = 2,
    VertexList = 3,
    Face = 4,
    Edge = 5,
    Vertex = 6,
    CoalescedFaces = 7,
    CoalescedEdges = 8,
  };
  static constexpr std::uint32_t c_needsTexture = 1u << 22;  // faces
  static constexpr std::uint32_t c_isFaceted = 1u << 23;     // edges and vertices; otherwise they never get an item

  static constexpr std::uint32_t Of(EKind kind, std::int32_t geomType = 0, std::uint32_t flags = 0) {
    return std::uint32_t{kind} << 28 | static_cast<std::uint32_t>(geomType) << 24 | flags;
  }
  static EKind KindOf(const TGxDisplayListItem& item) { return static_cast<EKind>(item.GetId() >> 28); }
};

// One face, edge or vertex of a body as its display list shows it: the common half of solid and T-spline entities. The
// child at an index is the entity's mesh, line or point at that level of detail; an empty slot is not filled yet.
class KWTG_API BodyEntity : public TGxDisplayListLOD, public TGxBodyDLEntityEnums {
 public:
  BodyEntity() = default;
  explicit BodyEntity(const RSeStream* stream) : TGxDisplayListLOD(stream) {}

  bool IsFace() const { return BodyItemId::KindOf(*this) == BodyItemId::Face; }
  bool IsEdge() const { return BodyItemId::KindOf(*this) == BodyItemId::Edge; }
  bool IsVertex() const { return BodyItemId::KindOf(*this) == BodyItemId::Vertex; }
  EGeomType GetGeomType() const { return static_cast<EGeomType>(GetId() >> 24 & 0xF); }
  bool IsCurvedFace() const { return GetGeomType() >= CircCylFace && GetGeomType() <= ToroidalFace; }

  bool NeedsTexture() const { return GetId() & BodyItemId::c_needsTexture; }
  void SetNeedsTexture(bool needs) {
    SetId(needs ? GetId() | BodyItemId::c_needsTexture : GetId() & ~BodyItemId::c_needsTexture);
  }
  bool IsFaceted() const { return GetId() & BodyItemId::c_isFaceted; }
  void SetFaceted(bool is) { SetId(is ? GetId() | BodyItemId::c_isFaceted : GetId() & ~BodyItemId::c_isFaceted); }

  // Special handlers that treat every item of this entity, in addition to those of its level; one bit each.
  std::uint32_t GetSpecialHandlers() const { return GetId() >> 8 & 0xFF; }
  void SetSpecialHandlers(std::uint32_t mask) { SetId((GetId() & ~0xFF00u) | (mask & 0xFF) << 8); }

  std::int32_t GetUserData() const { return m_userData; }  // the caller's, -1 without
  void SetUserData(std::int32_t data) { m_userData = data; }
  const WString& GetRenderStyleName() const { return *m_styleName; }
  void SetRenderStyleName(const WString& name) { m_styleName.Set(name); }

  std::uint32_t GetBodyId() const;  // among the bodies of one display list; 0 when the model proxy does not say
  std::uint32_t GetBatch() const { return m_batch; }  // in the builder that owns it (BodyBatches)

  // The item at a level; null when it is not filled or no such level.
  TGxDisplayListItem* ItemAt(std::int32_t level) const { return GetItem(level).GetTarget(); }

  // Shows an item at a further level, or one of another entity's; it stays where it belongs.
  bool ShareItem(std::int32_t level, TGxDisplayListItem* item);

  // Geometry as the items show it: of the given one, else of the first that there is. False when the entity is of
  // another kind, or has no such item.
  bool GetEdgeVertices(const TGxDisplayListItem* item, OlGePoint3d& start, OlGePoint3d& end) const;
  bool GetFaceNormal(const TGxDisplayListItem* item, const OlGePoint3d& point, OlGeVector3d& normal) const;
  bool IsFullCircle(bool& isCircle) const;  // the answer: a closed one
  bool MakeLine(OlGeLineSeg3d& line) const;
  bool MakeCircle(OlGeCircArc3d& arc) const;
  bool GetCircleCenter(OlGePoint3d& center) const;
  bool GetSphereCenter(OlGePoint3d& center) const;
  bool GetVertexPoint(const TGxDisplayListItem* item, OlGePoint3d& point) const;

  // Draws the item of the level that the switch-case attribute in force names, with the level's cached geometry.
  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;

 protected:
  TGxDisplayListItem* FirstItem() const;

  std::int32_t m_userData = -1;

 private:
  friend class BodyBatches;

  std::uint32_t m_batch = 0;
  Seldom<WString> m_styleName;
};

// The entity that an item of a level belongs to, or null.
template <class Entity>
Entity* EntityOf(const TGxDisplayListItem* item) {
  return item ? dynamic_cast<Entity*>(item->GetParent().GetTarget()) : nullptr;
}
