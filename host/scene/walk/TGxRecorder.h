#pragma once

#include "host/graphics/targets/GRxStateTarget.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/walk/TGxShownSet.h"

// Calls nodes to have them draw: each in the context of its occurrence, and none in the state that another has left.
class TGxRecorder {
 public:
  using Action = TGxRealizationContext::ERealizeAction;

  TGxRecorder(TGxGraphicsContext& view, TGxShownSet& shown);

  // Around all calls of a frame: what the context has pushed may change before the next one.
  class Frame {
   public:
    explicit Frame(TGxRecorder& recorder);
    ~Frame();

   private:
    TGxRecorder& m_recorder;
  };

  void ProbeGroups();  // has those without a box shown that turn out to draw

  // With Realize there is always a recording; with EnsureAndPopulate none when the node had nothing new to draw.
  std::shared_ptr<TGxRecording> Record(TGxShown& shown, Action action, bool forceRefaceting = false);
  void Ask(TGxShown& shown, Action action);  // for what draws nothing

  // In the last of these calls.
  std::int32_t LevelChosen() const { return m_realization.GetActiveLOD(); }  // -1: none
  bool HasRunOutOfTime() const { return m_hasRunOutOfTime; }                 // or before

  void Render(TGxShown& shown);

  void SetMeshContext(IFxMeshContext* context);

 private:
  void Enter(const TGxShown& shown);
  TGxRenderList Call(const TGxShown& shown, Action action, std::int32_t modifyList = 0);
  void CallNode(const TGxOccurrence& occurrence, Action action, std::int32_t modifyList);
  void TakeReport(TGxRecording& recording);
  TGxRenderList RecordRender(const TGxOccurrence& occurrence);
  TGxRenderList RecordCaps(const TGxShown& shown, std::int32_t list);
  void DrawCaps();
  GRxStateTarget::Activity Activity();

  TGxGraphicsContext& m_view;
  TGxShownSet& m_shown;
  TGxRenderContext m_context{&m_view};
  TGxOccurrenceCursor m_cursor{m_context};
  TGxRealizationContext m_realization{&m_context};
  const TGxRealizationReport m_noReport;  // copied for each call, which is cheaper than a new one
  TGxRenderList m_capsOfCall;
  bool m_hasRunOutOfTime = false;

  const GRxStateTarget* m_counting = nullptr;  // the frame's target at the bottom; null when that does not count
  GRxStateTarget::Activity m_assumed;          // then every call is taken to draw
};
