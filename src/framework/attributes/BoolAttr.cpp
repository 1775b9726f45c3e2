/*
 * Defines both dump bodies and instantiates them here for the two bases that the header declares
 * extern; a further base needs a line in both files.
 */
#include "framework/attributes/BoolAttr.h"

#include "framework/core/Describe.h"

template <class Base>
void BoolAttr<Base>::Dump_Attributes(RSeDumpAttrs& attrs) {
  Base::Dump_Attributes(attrs);
  attrs.AddAttr(u"Visible", m_isVisible);
}

template <class Base>
void BoolAttr<Base>::AddToXML(TGxXMLContext* xml) const {
  xml->Level(XmlName::Attr, this->GetMeta()->Name(), [&] {
    Base::AddToXML(xml);
    XmlMember(xml, u"m_bVisible", m_isVisible);
  });
}

template class BoolAttr<TGxAttribute>;
template class BoolAttr<TGxOccSpecAttribute>;
