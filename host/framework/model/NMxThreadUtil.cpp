/*
 * Looks up and replaces the threads of a face in a map that belongs to the face's shape, keyed by
 * the face's own number.
 */
#include "host/framework/model/NMxThreadUtil.h"

#include "host/modeler/bodies/MIxShape.h"

static std::int32_t IdOf(const MIxFACE& face) { return static_cast<std::int32_t>(face.Value()); }

bool NMxThreadUtil::GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread) {
  const MIxFound found(face);
  if (!found.Face()) return false;
  const auto threads = found.shape->threads.find(IdOf(face));
  // With two threads on the face, 0 and 1 succeed and 2 gives false.
  if (threads == found.shape->threads.end() || index < 0 || index >= std::ssize(threads->second)) return false;
  if (thread) *thread = threads->second[index];
  return true;
}

void NMxThreadUtil::SetThreads(const MIxFACE& face, std::vector<NMxThreadData> threads) {
  const MIxFound found(face);
  if (!found.Face()) return;
  // An empty list removes the entry, so the map holds none without threads from here.
  if (threads.empty()) found.shape->threads.erase(IdOf(face));
  else found.shape->threads[IdOf(face)] = std::move(threads);
}
