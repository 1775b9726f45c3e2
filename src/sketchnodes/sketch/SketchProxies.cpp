/*
 * Tells the runtime which fields each sketch proxy has and how it is stored. The plain proxies
 * come from the same list that declares them in the header, so a new entry there is declared and
 * registered together.
 */
#include "sketchnodes/sketch/SketchProxies.h"

#include "framework/core/Registry.h"

// The list passes two arguments to its macro; registration needs only the class.
#define REGISTER_PLAIN(Proxy, Model) KWTG_REGISTER_PROXY(Proxy)
KWTG_PLAIN_SKETCH_PROXIES(REGISTER_PLAIN)

RSE_REGISTER_FIELDS(KWxCurve2ModelProxy, TGxDLModelProxy, RSeField(&Self::m_model), RSeField(&Self::m_isEllipticalArc))

#define REGISTER_GLYPH(T)                                                                                          \
  RSE_REGISTER_FIELDS(T, TGxDLModelProxy, RSeField(&T::m_model), RSeField(&T::m_geometry), RSeField(&T::m_sketch), \
                      RSeField(&T::m_type), RSeField(&T::m_index))
REGISTER_GLYPH(KWxGeoConstraintModelProxy)
REGISTER_GLYPH(KWxGeoConstraint3ModelProxy)

template <>
struct RSeRow<KWxStringProxy> {
  using Parent = TGxDLModelProxy;
  // This row is written out because the proxy needs flags of its own besides its one field.
  static constexpr UTxLiteralStr name = u"KWxStringProxy";
  static constexpr std::uint32_t flags = c_storedWithIdentity;
  static constexpr std::tuple fields{RSeField(&KWxStringProxy::m_model)};
};
RSE_REGISTER(KWxStringProxy)

template <>
struct RSeRow<KWxAssyConstraintGlyphProxy> {
  using Parent = TGxDLModelProxy;
  static constexpr UTxLiteralStr name = u"KWxAssyConstraintGlyphProxy";
  // Transient and without a field list: the glyph type and the constraint are not written.
  static constexpr std::uint32_t flags = RSeMetaType::Always | RSeMetaType::Identity;
  static constexpr bool transient = true;
};
RSE_REGISTER(KWxAssyConstraintGlyphProxy)
