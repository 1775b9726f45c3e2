/*
 * Each frame begins with Look, which compares the sight of the view with the last one, and ends
 * with Realize, which goes through the occurrences queued by Add or, after a change of sight or
 * section, through the whole view. An occurrence that is not current is sorted against its
 * section, takes a shared drawing if one fits, and then either chooses a level or is recorded.
 * Show hands the result to the occurrence and queues it again while it is unfinished, so that
 * later frames refine it.
 */
#include "host/scene/walk/TGxRealizer.h"

#include "host/scene/view/TGxGraphicsContext.h"

#include <cstring>

namespace {

using Realization = TGxRealizationContext;

constexpr std::uint32_t c_tendingPeriod = 100;  // frames that have recorded anything

}  // namespace

// --- A frame ---------------------------------------------------------------------------------------------------------

bool TGxRealizer::Look() {
  const TGxViewSight before = std::exchange(m_sight, TGxViewSight(m_view));
  const bool hasMoved = !m_sight.HasSameCamera(before);
  ++m_frame;
  m_camera += hasMoved;
  // This is set afresh, so only what is added after Look counts against the idleness of the frame.
  m_isIdle = m_sight.HasSamePlace(before) && m_sight.HasSameTolerance(before);
  // Or-ed in, because a frame that was cut short by an exception leaves its demand standing.
  m_isAllDue |= hasMoved || !m_isIdle;
  m_hasRecorded = false;
  return hasMoved;
}

// The flag keeps an occurrence from standing in the queue twice.
void TGxRealizer::Add(TGxShown& shown) {
  m_isIdle = false;
  if (!std::exchange(shown.isDue, true)) m_due.push_back(&shown);
}

void TGxRealizer::Realize(std::span<TGxShown* const> inView, bool hasSectionMoved) {
  m_isIdle &= !hasSectionMoved;
  // If a node throws, this stays true and the next frame goes through the whole view. Those not
  // reached would otherwise be lost, since their queue has been taken away here.
  const bool isAllDue = std::exchange(m_isAllDue, true) || hasSectionMoved;  // until the end is reached
  const std::vector<TGxShown*> due = std::exchange(m_due, {});
  // Cleared before the loop, so that Show can queue an unfinished occurrence for the next frame
  // while the old list is being walked.
  for (TGxShown* shown : due) shown->isDue = false;
  for (TGxShown* shown : isAllDue ? inView : due)
    if (!IsCurrent(*shown) && shown->isInView) Bring(*shown);
  m_isAllDue = false;
  if (m_hasRecorded && ++m_recordingFrames % c_tendingPeriod == 0) TendLevels(inView);
}

// What a moving camera costs each body in view.
inline bool TGxRealizer::IsCurrent(const TGxShown& shown) const {
  // Without a settled level the answer is no, and Bring decides with more care. A settled one
  // needs no question to its node, only a comparison of the section's version and the tolerance.
  return shown.hasSettledLevel && (!shown.isSliced || shown.sortedFor == shown.section->version) &&
         shown.recording->HoldsAt(ToleranceOf(shown));
}

// Marks the levels in use, then has the nodes drop what nobody has used for long.
void TGxRealizer::TendLevels(std::span<TGxShown* const> inView) {
  const auto hasLevels = [](const TGxShown& shown) {
    return shown.drawing && shown.recording && shown.recording->hasLevels;
  };
  // Levels that IsCurrent accepts are not asked for in ordinary frames, so the nodes could take
  // them for unused. Occurrences that share a recording ask once between them.
  for (TGxShown* shown : inView)
    if (hasLevels(*shown) && std::exchange(shown->recording->askedIn, m_frame) != m_frame)
      m_recorder.Ask(*shown, Realization::EnsureLevel);
  // Out of view there are old levels too, hence the walk over the whole set. Each drawing is
  // tended once a frame, however many share it.
  for (std::uint32_t number = 0; number < m_shown.Size(); ++number) {
    TGxShown& shown = m_shown.At(number);
    if (hasLevels(shown) && std::exchange(shown.drawing->tendedIn, m_frame) != m_frame)
      m_recorder.Ask(shown, Realization::DeleteOldCribbedLevels);
  }
}

// --- One occurrence --------------------------------------------------------------------------------------------------

// Of a recording without levels. One that shows a level all the same, with its silhouettes, follows the tolerance too.
bool TGxRealizer::IsOfAnotherSight(const TGxShown& shown) const {
  // A list recorded when m_camera was 7 is stale as soon as Look has counted to 8.
  return shown.drawnForCamera != m_camera ||
         (shown.recording->level >= 0 && !shown.recording->HoldsAt(ToleranceOf(shown)));
}

void TGxRealizer::Bring(TGxShown& shown) try {
  SortBySection(shown);
  if (shown.sort == TGxCut::Gone) return shown.ForgetDrawing();
  if (shown.followsCamera && (shown.isOutOfTime || IsOfAnotherSight(shown))) shown.drawing = nullptr;
  if (shown.drawing && !(shown.recording && shown.recording->hasLevels)) return;

  // Only a body that the section leaves whole may take a shared drawing, as a cut recording holds
  // for its own place alone.
  if (!shown.drawing && shown.sort == TGxCut::Kept) shown.drawing = m_shared.Find(shown.key, shown.changedIn);
  if (shown.drawing) ChooseLevel(shown);
  else if (shown.isOutOfTime && m_isIdle) RecordToTheEnd(shown);
  else Record(shown, Realization::Realize);
} catch (...) {
  shown.ForgetDrawing();
  m_shown.OnNothingDrawn(shown, true);
  throw;
}

// A drawing that does not suit other places may hold the planes in any way.
void TGxRealizer::SortBySection(TGxShown& shown) {
  const std::uint32_t version = shown.isSliced ? shown.section->version : 0;
  if (shown.isSliced && shown.sortedFor == version) return;
  shown.sortedFor = version;
  shown.sort = shown.isSliced ? shown.section->cut.SortRoughly(m_shown.BoxOf(shown)) : TGxCut::Kept;
  // If the section's version goes from 4 to 5 and the body is still Kept, a drawing that suits
  // other places stays. A body that is now Cut loses it and is recorded again.
  if (shown.isSliced && shown.drawing && (shown.sort != TGxCut::Kept || !shown.drawing->suitsOtherPlaces))
    shown.drawing = nullptr;
}

void TGxRealizer::ChooseLevel(TGxShown& shown) {
  const double tolerance = ToleranceOf(shown);
  TGxDrawing::Level level = shown.drawing->LevelAt(tolerance);
  // The node is asked only when no known level answers this tolerance. Learn then notes the
  // answer, which spares the question next time.
  if (!level) {
    m_recorder.Ask(shown, Realization::EnsureLevel);
    level = shown.drawing->Find(m_recorder.LevelChosen());
    shown.drawing->isOutOfTime = m_recorder.HasRunOutOfTime() || (level && level->ranOutOfTime);
    if (shown.drawing->isOutOfTime && m_isIdle) return RecordToTheEnd(shown);
    if (level) shown.drawing->Learn(*level, tolerance);
  }

  // An incomplete level is filled by the first occurrence that meets it in a frame. Others that
  // share it show it as it is.
  const bool isToFill = !level || (!level->info.isComplete && std::exchange(level->askedIn, m_frame) != m_frame);
  if (!isToFill) return Show(shown, level);
  // The level that ran out of time is gone, and its number may be another's by now.
  if (level && level->ranOutOfTime) shown.drawing->Drop({&level->level, 1});
  Record(shown, shown.sort == TGxCut::Cut ? Realization::Realize : Realization::EnsureAndPopulate);
}

void TGxRealizer::Record(TGxShown& shown, TGxRecorder::Action action, bool forceRefaceting) {
  TGxDrawing::Level recording = m_recorder.Record(shown, action, forceRefaceting);
  if (recording) {
    m_hasRecorded |= static_cast<bool>(recording->list);
    recording->askedIn = m_frame;
    // A drawing holds levels of one kind, either fit for other places or not. A recording without
    // levels gets a drawing of its own.
    const bool belongs =
        shown.drawing && recording->hasLevels && recording->suitsOtherPlaces == shown.drawing->suitsOtherPlaces;
    if (!belongs) {
      shown.drawing = std::make_shared<TGxDrawing>();
      shown.drawing->suitsOtherPlaces = recording->suitsOtherPlaces;
      shown.drawing->madeIn = m_shown.LastUpdate();
      if (recording->suitsOtherPlaces) m_shared.Offer(shown.key, shown.drawing);
    }
    shown.drawing->Add(recording);
  } else {
    // No recording comes back only for an action other than Realize. ChooseLevel alone passes one,
    // and it starts from a drawing in which the named level may be found.
    recording = shown.drawing->Find(m_recorder.LevelChosen());
    // This recursion ends after one step, because Realize does not come back without a recording.
    if (!recording) return Record(shown, Realization::Realize);
  }
  shown.drawing->isOutOfTime = m_recorder.HasRunOutOfTime() || recording->ranOutOfTime;
  shown.drawing->Learn(*recording, ToleranceOf(shown));
  Show(shown, recording);
}

void TGxRealizer::RecordToTheEnd(TGxShown& shown) {
  // While the timer flag is off, a recording is not reported as out of time. Neither flag is set
  // again here.
  m_view.SetFlag(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed, false);
  Record(shown, Realization::Realize, true);
}

void TGxRealizer::Show(TGxShown& shown, const TGxDrawing::Level& wanted) {
  shown.isOutOfTime = shown.drawing->isOutOfTime && !wanted->HoldsAt(ToleranceOf(shown));
  // One without levels cannot be moved.
  const bool keepsCoarserForm =
      wanted->ranOutOfTime && shown.recording && shown.list && (shown.recording->hasLevels || shown.isMovementCurrent);
  if (!keepsCoarserForm && shown.recording != wanted) {
    shown.recording = wanted;
    shown.isMovementCurrent = false;
  }
  // This goes by the wanted level, even if a coarser form stays on show, so that IsCurrent does
  // not take the makeshift for settled.
  shown.hasSettledLevel = wanted->hasLevels && wanted->info.isComplete;
  const bool isDone = wanted->info.isComplete && !shown.isOutOfTime;
  // Queued directly and not through Add, which would end the idleness that RecordToTheEnd waits
  // for.
  if (!isDone && !std::exchange(shown.isDue, true)) m_due.push_back(&shown);
  if (std::exchange(shown.isMovementCurrent, true)) return;

  const TGxRecording& recording = *shown.recording;
  const bool isMoved =
      recording.hasLevels && std::memcmp(&shown.place, &recording.modelToWorld, sizeof shown.place) != 0;
  // Recorded at x = 10 and shown at x = 25, the body goes back by 10 and out by 25, so its list is
  // moved by 15.
  if (isMoved) shown.movement = shown.place * recording.worldToModel;
  shown.list = recording.list.Id();
  shown.caps = recording.caps.Id();
  shown.way = !shown.list ? TGxShown::ByRender : isMoved ? TGxShown::ByMovedList : TGxShown::ByList;
  // A list without levels holds for one camera only, so Bring gives it up when the camera moves.
  shown.followsCamera = shown.list && !recording.hasLevels;
  shown.drawnForCamera = m_camera;
  if (shown.list && !recording.hasDrawn && !recording.hasLevels)
    m_shown.OnNothingDrawn(shown, recording.hasSaidNothingHere);
}
