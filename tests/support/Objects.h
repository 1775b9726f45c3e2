#pragma once

#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeSegment.h"

#include <vector>

// The objects of class T that lie in a segment, or in all those of a document.
template <class T = RSeVMeta>
std::vector<T*> ObjectsIn(RSeSegment* segment) {
  std::vector<T*> found;
  for (segment->StartWalk(); const RSePlacement* placement = segment->NextPlacement();)
    if (T* object = dynamic_cast<T*>(placement->Object())) found.push_back(object);
  return found;
}

template <class T = RSeVMeta>
std::vector<T*> ObjectsIn(RSeDatabase& database) {
  std::vector<T*> found;
  for (const auto& segment : database.Segments())
    for (T* object : ObjectsIn<T>(segment.get())) found.push_back(object);
  return found;
}
