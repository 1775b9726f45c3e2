/*
 * Registers the work feature attributes, tells which node kinds are work features, and dumps the
 * attributes. The three plain kinds share one row layout, while their variants and the kinds of
 * node come from WorkFeatures.def, expanded here once for each purpose. The registered parents
 * matter beyond registration, since AddToXML tells a variant from a plain kind by them.
 */
#include "framework/attributes/WorkFeatureAttributes.h"

#include "framework/core/Describe.h"
#include "framework/core/Registry.h"

// The plain class of a kind; they store the same.
#define REGISTER_KIND(T, ...)                                                                              \
  template <>                                                                                              \
  struct RSeRow<T> {                                                                                       \
    using Parent = TGxOccSpecAttribute;                                                                    \
    using Embedded = std::tuple<GRxMaterial, GRxLineStyle>;                                                \
    static constexpr UTxLiteralStr name = u"" #T;                                                          \
    static constexpr std::uint16_t version = 1;                                                            \
    static constexpr std::tuple fields{RSeField(&T::m_isVisible), RSeField(&T::m_useColorScheme).Since(1), \
                                       RSeField(&T::m_material), RSeField(&T::m_lineStyle)};               \
    __VA_ARGS__                                                                                            \
  };                                                                                                       \
  RSE_REGISTER(T)
// The second argument goes into the row as it stands: empty for axes and planes, the Load hook for
// points.
REGISTER_KIND(KWxWorkAxisAttribute, )
REGISTER_KIND(KWxWorkPlaneAttribute, )
REGISTER_KIND(KWxWorkPointAttribute, static constexpr auto Load = &KWxWorkPointAttribute::Load;)

#define WORK_FEATURE(Kind, Node, CachedNode, Attribute, OriginAttribute, UCSAttribute) \
  RSE_REGISTER_PLAIN(OriginAttribute, Attribute)                                       \
  RSE_REGISTER_PLAIN(UCSAttribute, Attribute)
#include "framework/attributes/WorkFeatures.def"

bool IsWorkFeature(TGxSceneNode::ENodeType kind) {
// Turns each entry of the list into one comparison, so Kind must name an enumerator of
// TGxSceneNode.
#define WORK_FEATURE(Kind, ...) \
  if (kind == TGxSceneNode::Kind) return true;
#include "framework/attributes/WorkFeatures.def"
  return false;
}

void WorkFeatureAttribute::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxOccSpecAttribute::Dump_Attributes(attrs);
  attrs.AddAttr(u"Visible", m_isVisible);
  attrs.AddAttr(u"UseColorScheme", m_useColorScheme);
}

// One level for the kind, and one around it for a variant.
void WorkFeatureAttribute::AddToXML(TGxXMLContext* xml) const {
  // Takes the kind as a parameter because its name is the object's own class for a plain kind, but
  // the parent's for a variant.
  const auto addKind = [&](const RSeMetaType& kind) {
    xml->Level(XmlName::Attr, kind.Name(), [&] {
      TGxOccSpecAttribute::AddToXML(xml);
      XmlMember(xml, u"m_bVisible", m_isVisible);
    });
  };
  const RSeMetaType& own = *GetMeta();
  const bool isKind = own.Parent() == RSeMeta<TGxOccSpecAttribute>::Get();
  // KWxWorkAxisAttribute writes one level under its own name; its origin variant writes its name
  // outside and KWxWorkAxisAttribute inside, with the flag there. This looks one step up only, so
  // a class registered below a variant would lose the kind's level.
  if (isKind) addKind(own);
  else xml->Level(XmlName::Attr, own.Name(), [&] { addKind(*own.Parent()); });
}
