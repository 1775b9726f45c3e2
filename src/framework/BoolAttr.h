#pragma once

#include "framework/Describe.h"
#include "host/runtime/RSeMetaType.h"
#include "host/scene/TGxAttribute.h"

// An attribute that says whether something shows. A class of them is a name:
//
//   class KWTG_API KWxSketchNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
//     RSE_CLASS(KWxSketchNodeVisAttribute)
//    public:
//     using BoolAttr::BoolAttr;
//   };
//
// and in the source file KWTG_REGISTER_BOOL_ATTR(KWxSketchNodeVisAttribute, TGxOccSpecAttribute).
template <class Base>
class BoolAttr : public Base {
 public:
  explicit BoolAttr(bool visible = true) : m_isVisible(visible) {}
  explicit BoolAttr(const RSeStream* stream) : Base(stream) {}

  virtual void SetVisibility(bool visible) { m_isVisible = visible; }
  virtual bool GetVisibility() const { return m_isVisible; }

  void Dump_Attributes(RSeDumpAttrs& attrs) override {
    Base::Dump_Attributes(attrs);
    attrs.AddAttr(u"Visible", m_isVisible);
  }
  void AddToXML(TGxXMLContext* xml) const override {
    xml->Level(XmlName::Attr, this->GetMeta()->Name(), [&] {
      Base::AddToXML(xml);
      XmlMember(xml, u"m_bVisible", m_isVisible);
    });
  }

 protected:
  bool m_isVisible = false;
};
