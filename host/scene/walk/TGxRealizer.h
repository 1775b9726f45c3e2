#pragma once

#include "host/scene/walk/TGxRecorder.h"
#include "host/scene/walk/TGxViewState.h"

#include <span>

// Sees to it that each occurrence in view has a recording that suits the view: one that it has, one that another has
// made, or a new one. Nodes are asked for their level of detail only where no recording is known to hold.
class TGxRealizer {
 public:
  TGxRealizer(TGxGraphicsContext& view, TGxShownSet& shown, TGxRecorder& recorder)
      : m_view(view), m_shown(shown), m_recorder(recorder), m_sight(view) {}

  // Begins a frame. True when the camera has moved since the last one, or has begun or ceased to be animated.
  bool Look();

  void Add(TGxShown& shown);  // it has changed, or has come into view

  // One that throws shows nothing until it changes, and costs the others nothing but a frame.
  void Realize(std::span<TGxShown* const> inView, bool hasSectionMoved);

 private:
  bool IsCurrent(const TGxShown& shown) const;
  bool IsOfAnotherSight(const TGxShown& shown) const;
  void Bring(TGxShown& shown);
  void SortBySection(TGxShown& shown);
  void ChooseLevel(TGxShown& shown);
  void Record(TGxShown& shown, TGxRecorder::Action action, bool forceRefaceting = false);
  void RecordToTheEnd(TGxShown& shown);
  void Show(TGxShown& shown, const TGxDrawing::Level& recording);
  void TendLevels(std::span<TGxShown* const> inView);

  // In the shape's own frame: occurrences of any size share its drawings.
  double ToleranceOf(const TGxShown& shown) const {
    const double inWorld = m_sight.ToleranceAt(shown.centre, shown.radius);
    return shown.isStretched ? inWorld / shown.stretch : inWorld;
  }

  TGxGraphicsContext& m_view;
  TGxShownSet& m_shown;
  TGxRecorder& m_recorder;
  TGxSharedDrawings m_shared;
  TGxViewSight m_sight;
  std::vector<TGxShown*> m_due;  // some may have left the view

  std::uint32_t m_frame = 0, m_camera = 0;  // counts
  std::uint32_t m_recordingFrames = 0;
  bool m_isAllDue = false;
  bool m_isIdle = true;  // in this frame nothing has changed
  bool m_hasRecorded = false;
};
