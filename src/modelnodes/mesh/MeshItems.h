#pragma once

#include "host/runtime/RSeMetaType.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"

// Null for any other item, and beyond the list.
inline TGxDisplayListIndexedMesh* IndexedMeshAt(const TGxDisplayList& list, std::int32_t index) {
  return RSe::Cast<TGxDisplayListIndexedMesh>(list.GetItem(index).GetTarget());
}

// Those among its own items, in order. The list may be null.
inline std::vector<TGxDisplayListIndexedMesh*> IndexedMeshesOf(const TGxDisplayList* list) {
  std::vector<TGxDisplayListIndexedMesh*> meshes;
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (TGxDisplayListIndexedMesh* mesh = IndexedMeshAt(*list, i)) meshes.push_back(mesh);
  return meshes;
}
