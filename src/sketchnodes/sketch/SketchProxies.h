#pragma once

#include "framework/nodes/ModelProxy.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/model/SketchObjects.h"

#include <cstdint>

// What leads from the items of a sketch to its model objects. The application attaches them; an item counts its proxy.

// Those that are nothing but a reference: class, and what it refers to.
#define KWTG_PLAIN_SKETCH_PROXIES(X)                             \
  X(KWxPoint2ModelProxy, RDxGeometry2)                           \
  X(KWxDimensionModelProxy, RDxConstraint2)                      \
  X(KWxGeoConstraintBoxModelProxy, RDxGeometry2)                 \
  X(S3xPoint3ModelProxy, RDxPoint3)                              \
  X(S3xCurve3ModelProxy, RDxCurve3)                              \
  X(KWxFeatureDimensionModelProxy, KWxFeatureDimensionStateAttr) \
  X(KWxGeoConstraint3BoxModelProxy, RDxGeometry3)                \
  /* Nobody makes these any more; stored lists may hold them. */ \
  X(KWxLine2ModelProxy, RSeIDed)                                 \
  X(KWxPolyLineModelProxy, RSeIDed)                              \
  X(KWxArcModelProxy, RSeIDed)                                   \
  X(KWxCircleModelProxy, RSeIDed)                                \
  X(KWxSplineModelProxy, RSeIDed)                                \
  X(S3xLine3ModelProxy, RSeIDed)

#define KWTG_DECLARE_PROXY(Proxy, Model)         \
  class KWTG_API Proxy : public ProxyOf<Model> { \
    RSE_CLASS(Proxy)                             \
   public:                                       \
    using ProxyOf::ProxyOf;                      \
  };
KWTG_PLAIN_SKETCH_PROXIES(KWTG_DECLARE_PROXY)
#undef KWTG_DECLARE_PROXY

class KWTG_API KWxCurve2ModelProxy : public ProxyOf<RDxCurve2> {
  RSE_CLASS(KWxCurve2ModelProxy)
 public:
  KWxCurve2ModelProxy(const RSeRef<RDxCurve2>& curve, bool isEllipticalArc)
      : ProxyOf(curve), m_isEllipticalArc(isEllipticalArc) {}
  explicit KWxCurve2ModelProxy(const RSeStream* stream) : ProxyOf(stream) {}

  bool IsEllipticalArc() const { return m_isEllipticalArc; }

 private:
  bool m_isEllipticalArc = false;
};

class KWTG_API KWxStringProxy : public ProxyOf<RDxString> {
  RSE_CLASS(KWxStringProxy)
 public:
  using ProxyOf::ProxyOf;

  RSeRef<RDxString> GetString() const { return m_model; }
  void Bind() override {}  // the item holds the text
};

// The glyph of a geometric constraint at one of the geometries that it ties.
template <class Constraint, class Geometry, class Sketch, class Type>
class KWTG_API ConstraintGlyphProxy : public ProxyOf<Constraint> {
 public:
  ConstraintGlyphProxy(const RSeRef<Sketch>& sketch, const RSeRef<Constraint>& constraint,
                       const RSeRef<Geometry>& geometry, Type type, std::int32_t index)
      : ProxyOf<Constraint>(constraint), m_geometry(geometry), m_sketch(sketch), m_type(type), m_index(index) {}
  explicit ConstraintGlyphProxy(const RSeStream* stream) : ProxyOf<Constraint>(stream) {}

  RSeRef<Geometry> GetGeom() const { return m_geometry; }
  RSeRef<Sketch> GetSketch() const { return m_sketch; }
  Type GetConType() const { return m_type; }
  std::int32_t GetConNum() const { return m_index; }  // among the glyphs of the geometry

 protected:
  RSeRef<Geometry> m_geometry;
  RSeRef<Sketch> m_sketch;
  Type m_type{};
  std::int32_t m_index = 0;
};

class KWTG_API KWxGeoConstraintModelProxy
    : public ConstraintGlyphProxy<RDxConstraint2, RDxGeometry2, RDxPlanarSketch, RDxConstraint2Type::Constraint2Type> {
  RSE_CLASS(KWxGeoConstraintModelProxy)
 public:
  using ConstraintGlyphProxy::ConstraintGlyphProxy;
};

class KWTG_API KWxGeoConstraint3ModelProxy
    : public ConstraintGlyphProxy<RDxConstraint3, RDxGeometry3, RDxSketch3d, RDxConstraint3::Constraint3Type> {
  RSE_CLASS(KWxGeoConstraint3ModelProxy)
 public:
  using ConstraintGlyphProxy::ConstraintGlyphProxy;
};

// The glyph of a constraint between components. Never stored.
class KWTG_API KWxAssyConstraintGlyphProxy : public ProxyOf<RDxAssyConstraint> {
  RSE_CLASS(KWxAssyConstraintGlyphProxy)
 public:
  enum EGlyphType : std::int32_t { PlainGlyph = 0, ErrorGlyph = 1 };  // other numbers are kept

  KWxAssyConstraintGlyphProxy(const RSeRef<RDxAssyConstraint>& constraint, EGlyphType type)
      : ProxyOf(constraint), m_type(type) {}

  RSeRef<RDxAssyConstraint> GetConstraint() const { return m_model; }
  EGlyphType GetGlyphType() const { return m_type; }
  bool IsErrorGlyph() const { return m_type == ErrorGlyph; }

 private:
  EGlyphType m_type;
};
