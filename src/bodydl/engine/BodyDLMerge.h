#pragma once

#include "framework/core/Export.h"

#include <cstdint>

class BodyDLEngine;
class TGxDisplayList;
class TGxDisplayListItem;

// Merges the items of one level into the two empty lists, which are the level's places in the coalesced lists:
//   faces: a group list for each look, holding the merged mesh first, then remote items that are too large to copy
//   edges: a merged line set for each look
// Either may be null. Merged pieces carry the ids of their entities, so that picks find them. They are given their
// final size beforehand, unless a debug preference forbids it. Of a batched level each batch is merged by itself, if
// it has changed (BodyBatches.h), and the pieces become slices of what they were merged into.
KWTG_API void RunCoalesceAction(BodyDLEngine& engine, std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges);

// The same, but the items are only collected in coalesced items, which refer to them.
KWTG_API void CollectItems(BodyDLEngine& engine, std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges);

// Replaces each group of a merged level's faces by a coarse wrap around them, and the lines at its place by the outline
// of that. Small groups and groups with transient texture coordinates stay as they are; false when all do.
KWTG_API bool WrapGroups(TGxDisplayList& faces, TGxDisplayList& edges);

// One of the item's drawing passes has a decal.
KWTG_API bool HasDecals(TGxDisplayListItem& item);
