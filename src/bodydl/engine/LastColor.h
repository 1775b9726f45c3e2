#pragma once

#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxPrimAttrStack.h"

#include <limits>

// The colour that a node has drawn a list in, for whoever draws the list by itself later. Any other comes before it:
// the list's own, and that of a highlight. It is never among the list's attributes: whoever colours the list would find
// it there and change it, and no document would hold that.
class LastColor {
 public:
  const SmartPtr<TGxColorMaterialPrimAttr>& Get() const { return m_color; }  // null before the first draw
  void Set(const SmartPtr<TGxColorMaterialPrimAttr>& color) {
    m_color = color;
    m_color->SetPriority(std::numeric_limits<std::int32_t>::min());
  }

  // `ofList` may be null.
  void Apply(TGxPrimAttrCtx::Scope& scope, const SmartPtr<TGxPrimAttrStack>& ofList) const {
    if (m_color && !(ofList && ofList->Find(TGxPrimitiveAttrType::ColorMaterial))) scope.Apply(*m_color);
  }

 private:
  SmartPtr<TGxColorMaterialPrimAttr> m_color;
};
