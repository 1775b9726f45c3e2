#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <span>
#include <vector>

class MIxMeshData;
class TGxDisplayList;
class TGxDisplayListItem;
class TGxDisplayListSwitch;

// Caps are cut from what is drawn: these append the triangles of display-list items to one mesh. Switches give their
// child of that case. Hidden items count, for they close the body too. False when the item has nothing to give.
KWTG_API bool GatherMeshData(TGxDisplayListItem* anything, std::int32_t shownCase, MIxMeshData& mesh);
KWTG_API bool GatherListMeshData(const TGxDisplayList& list, std::int32_t shownCase, MIxMeshData& mesh);
KWTG_API bool GatherSwitchMeshData(const TGxDisplayListSwitch& choice, std::int32_t shownCase, MIxMeshData& mesh);
KWTG_API bool GatherItemMeshData(const TGxDisplayListItem& leaf, MIxMeshData& mesh);

// Without an incomplete last triangle, and without those that name a point which is not there.
std::vector<std::uint32_t> WholeTriangles(std::span<const std::uint32_t> indices, std::size_t pointCount);
