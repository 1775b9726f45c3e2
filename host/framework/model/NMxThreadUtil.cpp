#include "host/framework/model/NMxThreadUtil.h"

#include <map>

static std::map<MIxFACE, std::vector<NMxThreadData>>& Threads() {
  static std::map<MIxFACE, std::vector<NMxThreadData>> threads;
  return threads;
}

bool NMxThreadUtil::GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread) {
  const auto found = Threads().find(face);
  if (found == Threads().end() || index < 0 || index >= std::ssize(found->second)) return false;
  if (thread) *thread = found->second[index];
  return true;
}

void NMxThreadUtil::SetThreads(const MIxFACE& face, std::vector<NMxThreadData> threads) {
  if (threads.empty()) Threads().erase(face);
  else Threads()[face] = std::move(threads);
}
