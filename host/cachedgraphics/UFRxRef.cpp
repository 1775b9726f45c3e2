/*
 * Registers UFRxRef with m_target as its one field.
 */
#include "host/cachedgraphics/UFRxRef.h"

#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(UFRxRef, RSeVMeta, RSeField(&Self::m_target))
