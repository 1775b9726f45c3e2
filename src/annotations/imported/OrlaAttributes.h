#pragma once

#include "framework/attributes/BoolAttr.h"

class TGxTextStyleManager;

// Shows or hides an Orla entity node.
class KWTG_API KWxOrlaNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWxOrlaNodeVisAttribute)
 public:
  using BoolAttr::BoolAttr;
};

// Names the object of a model whose fonts the Orla content below uses.
class KWTG_API KWxOrlaTextStyleMgrAttribute : public TGxAttribute {
  RSE_CLASS(KWxOrlaTextStyleMgrAttribute)
 public:
  explicit KWxOrlaTextStyleMgrAttribute(RSeRef<RSeIDed> owner) : m_owner(owner) {}
  explicit KWxOrlaTextStyleMgrAttribute(const RSeStream* stream) : TGxAttribute(stream) {}

  TGxTextStyleManager* GetTextStyleManager() const;  // null when the owner's document has no standard

 private:
  RSeRef<RSeIDed> m_owner;
};
