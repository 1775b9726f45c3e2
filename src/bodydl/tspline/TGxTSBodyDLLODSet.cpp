/*
 * Registers the level spec, entry and table as never stored; entry and table each name what they
 * embed.
 */
#include "bodydl/tspline/TGxTSBodyDLLODSet.h"

#include "bodydl/tspline/NeverStored.h"

KWTG_REGISTER_NEVER_STORED(TGxTSBodyLODSpec, RSeVMeta)
KWTG_REGISTER_NEVER_STORED(TGxTSBodyLODEntry, RSeVMeta, using Embedded = std::tuple<TGxTSBodyLODSpec>)
KWTG_REGISTER_NEVER_STORED(TGxTSBodyDLLODSet, RSeVMeta, using Embedded = std::tuple<TGxTSBodyLODEntry>)
