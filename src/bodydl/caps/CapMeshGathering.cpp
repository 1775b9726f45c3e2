/*
 * Walks a display list recursively and collects its points and triangles into one mesh.
 * GatherMeshData tells lists, switches and leaves apart and hands each to its function; lists and
 * switches call it again for their children, and leaves end in Append.
 */
#include "bodydl/caps/CapMeshGathering.h"

#include "host/modeler/meshes/MIxMeshData.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"

#include <algorithm>
#include <utility>

std::vector<std::uint32_t> WholeTriangles(std::span<const std::uint32_t> indices, std::size_t pointCount) {
  std::vector<std::uint32_t> whole;
  whole.reserve(indices.size());
  // Adding to i instead of subtracting from the size keeps an empty span from wrapping around.
  // With 5 points, the indices 0 1 2 2 3 9 4 give 0 1 2: the second triangle names point 9, and
  // the last index is alone.
  for (std::size_t i = 0; i + 2 < indices.size(); i += 3)
    if (std::max({indices[i], indices[i + 1], indices[i + 2]}) < pointCount)
      whole.insert(whole.end(), {indices[i], indices[i + 1], indices[i + 2]});
  return whole;
}

static bool Append(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> triangles, MIxMeshData& mesh) {
  // These limits look at the input, before triangles are filtered. The result can therefore be
  // true although no whole triangle was left.
  if (points.size() < 2 || triangles.size() < 2) return false;
  std::vector<float> values;
  values.reserve(3 * points.size());
  for (const GRxPoint3f& point : points) values.insert(values.end(), {point.x, point.y, point.z});
  std::vector<std::uint32_t> indices = WholeTriangles(triangles, points.size());
  if (mesh.IsEmpty()) mesh.SetMeshData(std::move(values), std::move(indices));
  else mesh.Combine({std::move(values), std::move(indices)});
  return true;
}

bool GatherItemMeshData(const TGxDisplayListItem& leaf, MIxMeshData& mesh) {
  std::vector<std::uint32_t> room;
  if (const auto* faces = RSe::Cast<TGxDisplayListMesh>(&leaf))
    return Append(faces->GetPoints(), faces->GetConnectivity().AsSpan(room), mesh);
  if (const auto* indexed = RSe::Cast<TGxDisplayListIndexedMesh>(&leaf)) {
    const TGxCoordinateSet* points = indexed->GetCoordinateSet();
    const TGxCoordinateIndexSet* triangles = indexed->GetCoordinateIndexSet();
    return points && triangles && !indexed->IsLines() && Append(points->Get(), triangles->Get(), mesh);
  }
  // A polyline has no triangles, so its points come with one that names point 0 three times. It
  // passes the check in Append and adds no area.
  constexpr std::uint32_t c_withoutArea[] = {0, 0, 0};
  const auto* line = RSe::Cast<TGxDisplayListPolyLine>(&leaf);
  return line && Append(line->GetPoints(), c_withoutArea, mesh);
}

bool GatherSwitchMeshData(const TGxDisplayListSwitch& choice, std::int32_t shownCase, MIxMeshData& mesh) {
  TGxDisplayListItem* shown = choice.GetItem(shownCase).GetTarget();
  // The same case goes down to nested switches. A null child is harmless here, since
  // GatherMeshData returns at once, and it makes the result false.
  GatherMeshData(shown, shownCase, mesh);
  return shown;
}

bool GatherListMeshData(const TGxDisplayList& list, std::int32_t shownCase, MIxMeshData& mesh) {
  for (std::int32_t i = 0; i < list.Size(); ++i) GatherMeshData(list.GetItem(i).GetTarget(), shownCase, mesh);
  // This tells whether the list has items, not whether they gave triangles.
  return list.Size() > 0;
}

bool GatherMeshData(TGxDisplayListItem* anything, std::int32_t shownCase, MIxMeshData& mesh) {
  if (!anything) return false;
  const TGxDisplayList* list = anything->AsList();
  if (!list) return GatherItemMeshData(*anything, mesh);
  const auto* choice = RSe::Cast<TGxDisplayListSwitch>(list);
  return choice ? GatherSwitchMeshData(*choice, shownCase, mesh) : GatherListMeshData(*list, shownCase, mesh);
}
