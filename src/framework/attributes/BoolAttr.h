#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxAttribute.h"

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

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  bool m_isVisible = false;
};

extern template class KWTG_API BoolAttr<TGxAttribute>;
extern template class KWTG_API BoolAttr<TGxOccSpecAttribute>;

#define KWTG_REGISTER_BOOL_ATTR(T, ParentClass) RSE_REGISTER_FIELDS(T, ParentClass, RSeField(&Self::m_isVisible))
