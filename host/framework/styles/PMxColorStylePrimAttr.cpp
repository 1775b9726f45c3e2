/*
 * Stores, compares and hashes the attribute; the hash covers the style alone, so attributes that
 * differ only in texture scaling share a hash.
 */
#include "host/framework/styles/PMxColorStylePrimAttr.h"

#include "host/scene/view/TGxFields.h"

RSE_REGISTER_FIELDS(PMxColorStylePrimAttr, TGxPrimitiveAttr, RSeField(&Self::m_style),
                    RSeField(&Self::m_scalesTextures))

bool PMxColorStylePrimAttr::operator==(TGxPrimitiveAttr& other) {
  return TGxPrimitiveAttr::operator==(other) && TGxSameFields(*this, static_cast<PMxColorStylePrimAttr&>(other));
}

std::size_t PMxColorStylePrimAttr::Hash() { return std::hash<RSeRefBase>()(GetColorStyle()); }
