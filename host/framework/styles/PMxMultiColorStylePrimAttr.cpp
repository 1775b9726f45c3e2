/*
 * Registers the attribute under its parent class, naming no fields.
 */
#include "host/framework/styles/PMxMultiColorStylePrimAttr.h"

#include "host/runtime/RSeRow.h"

RSE_REGISTER_PLAIN(PMxMultiColorStylePrimAttr, TGxColorMaterialPrimAttr)
