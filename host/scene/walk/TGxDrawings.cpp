/*
 * Keeps the recorded levels of a shape, each with the range of tolerances at which the node is
 * known to choose it, so that LevelAt can answer without asking the node. Add and Drop change the
 * set of levels, and Learn widens a range while keeping it apart from the others.
 * TGxSharedDrawings finds drawings again by key but holds them weakly, so they live only as long
 * as somebody else keeps them.
 */
#include "host/scene/walk/TGxDrawings.h"

#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <cmath>

namespace {

const TGxDrawing::Level c_noLevel;

}  // namespace

TGxRenderList::~TGxRenderList() {
  if (m_id) m_view->GetDrawTarget()->DeleteList(m_id);
}

const TGxDrawing::Level& TGxDrawing::LevelAt(double tolerance) const {
  const auto found = std::ranges::find_if(m_levels, [=](const Level& level) { return level->HoldsAt(tolerance); });
  return found == m_levels.end() ? c_noLevel : *found;
}

const TGxDrawing::Level& TGxDrawing::Find(std::int32_t number) const {
  const auto found = std::ranges::find_if(m_levels, [=](const Level& level) { return level->level == number; });
  return found == m_levels.end() ? c_noLevel : *found;
}

void TGxDrawing::Add(const Level& recording) {
  if (const Level& former = Find(recording->level)) {
    // The range has to be copied before Drop, which makes the former recording forget it.
    recording->finest = former->finest;
    recording->coarsest = former->coarsest;
  } else {
    for (const Level& other : m_levels) other->ForgetRange();  // the node may choose the new one in its place
  }
  Drop({&recording->level, 1});
  m_levels.push_back(recording);
  m_map[recording->level] = recording->info;
}

// A node that has got a new level may choose otherwise than before: what was learnt against that is forgotten.
void TGxDrawing::Learn(TGxRecording& recording, double tolerance) {
  if (isOutOfTime || std::isnan(tolerance)) return;
  recording.finest = std::min(recording.finest, tolerance);
  recording.coarsest = std::max(recording.coarsest, tolerance);
  for (const Level& other : m_levels) {
    // Say this level has learnt 0.5 and another holds from 0.2 to 0.3. Learning 0.1 would stretch
    // this one from 0.1 to 0.5, across the other: that one forgets its range and this one keeps
    // 0.1 alone.
    if (other.get() == &recording || other->coarsest < recording.finest || other->finest > recording.coarsest) continue;
    other->ForgetRange();
    recording.finest = recording.coarsest = tolerance;
  }
}

void TGxDrawing::Drop(std::span<const std::int32_t> levels) {
  for (const std::int32_t number : levels) {
    // A copy, not a reference, since the erasing below moves the elements of m_levels.
    const Level level = Find(number);
    if (!level) continue;
    level->ForgetRange();
    std::erase(m_levels, level);
    m_map.erase(number);
  }
}

std::shared_ptr<TGxDrawing> TGxSharedDrawings::Find(const Key& key, std::uint32_t changedIn) const {
  const auto found = m_drawings.find(key);
  std::shared_ptr<TGxDrawing> drawing = found == m_drawings.end() ? nullptr : found->second.lock();
  return drawing && drawing->madeIn >= changedIn ? drawing : nullptr;
}

void TGxSharedDrawings::Offer(const Key& key, const std::shared_ptr<TGxDrawing>& drawing) {
  m_drawings[key] = drawing;
  constexpr std::size_t few = 64;
  // If 100 were left after the last tidying, the next comes at 264 entries, so its cost is spread
  // over many offers.
  if (m_drawings.size() < few + 2 * m_tidySize) return;
  std::erase_if(m_drawings, [](const auto& entry) { return entry.second.expired(); });
  m_tidySize = m_drawings.size();
}
