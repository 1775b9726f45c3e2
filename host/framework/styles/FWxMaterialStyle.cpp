/*
 * Registers the one stored field of material styles, their look.
 */
#include "host/framework/styles/FWxMaterialStyle.h"

#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(FWxMaterialStyle, FWxSilvaneStyleBase, RSeField(&Self::m_look))
