/*
 * Nodes are called here to make their render lists and caps, and their answers become recordings.
 * Enter places the context and the section state for one occurrence, Call runs the node and
 * collects its list, caps and dropped levels, and Record puts these together. Counts of the
 * target's activity before and after a call tell whether anything was drawn and whether the camera
 * mattered. A Frame has to stand around this work, since it finds the target that counts and
 * afterwards takes the cursor and the section state back. The realization context is shared by the
 * calls, so an answer must be read before the next one.
 */
#include "host/scene/walk/TGxRecorder.h"

#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

namespace {

using Realization = TGxRealizationContext;

// Groups and instances answer the request for a list by rendering at once. That is no part of the picture.
void ClipAllAway(GRxDrawTarget& target) {
  // Both callers hold a pushed state around this, because nothing here undoes the clipping.
  target.SetClipRegion({});
  target.EnableClipping(true);
}

// Called before the capping passes and again after the caps are drawn, so that the geometry of one
// body does not turn up in the caps of the next.
void ClearCapBuffers(TGxCapperContext& capper) {
  capper.TSCapperFaceCoords.Clear();
  capper.TSCapperFaceConns.Clear();
  capper.TSCapperOutlineCoords.Clear();
  capper.TSCapperOutlineConns.Clear();
}

// Of each thread, the indices go with its own points.
template <class Coordinates, class Indices, class F>
void ForEachBuffer(const Coordinates& coordinates, const Indices& indices, F f) {
  // The spans point into the buffers without copying them, so f must not change the coordinates.
  std::vector<std::span<const float>> points;
  coordinates.ForEach([&](const std::vector<float>& buffer) { points.push_back(buffer); });
  std::size_t thread = 0;
  indices.ForEach([&](const std::vector<std::uint32_t>& buffer) {
    // The count goes on past empty buffers to keep the pairs together. If thread 1 has no indices,
    // f gets points[0] and then points[2].
    if (thread < points.size() && !buffer.empty()) f(points[thread], buffer);
    ++thread;
  });
}

// One that flattens its model cannot be undone.
bool IsInverse(const OlGeMatrix3d& inverse, const OlGeMatrix3d& matrix) {
  // A matrix that scales z by 0 has no inverse, so the product cannot be the identity, and
  // TakeReport keeps that recording to its own place.
  return inverse * matrix == OlGeMatrix3d::kIdentity;
}

}  // namespace

TGxRecorder::TGxRecorder(TGxGraphicsContext& view, TGxShownSet& shown) : m_view(view), m_shown(shown) {}

TGxRecorder::Frame::Frame(TGxRecorder& recorder) : m_recorder(recorder) {
  GRxDrawTarget* bottom = recorder.m_view.GetDrawTarget();
  while (bottom->GetTarget()) bottom = bottom->GetTarget();
  // The count is taken at the end of the chain of targets. If that one does not count, the pointer
  // is null and Activity makes do without it.
  recorder.m_counting = dynamic_cast<GRxStateTarget*>(bottom);
  recorder.m_context.GetStatistics()->drawnBodies = 0;
}

TGxRecorder::Frame::~Frame() {
  // Enter leaves the cursor at the last occurrence and its section state in force, so both are put
  // back when the frame ends.
  m_recorder.m_cursor.MoveTo(nullptr);
  m_recorder.m_view.SectionState(0);
}

void TGxRecorder::SetMeshContext(IFxMeshContext* context) {
  m_realization.CapperContext()->OverrideMeshContext(context);
}

GRxStateTarget::Activity TGxRecorder::Activity() {
  // Without a counting target any two calls differ, say 5 before and 6 after, so a node is taken
  // to have drawn. Its camera states do not change here, so no list is taken to depend on the
  // camera.
  ++m_assumed.drawn;
  return m_counting ? m_counting->GetActivity() : m_assumed;
}

// --- Calling ---------------------------------------------------------------------------------------------------------

void TGxRecorder::Enter(const TGxShown& shown) {
  m_cursor.Enter(*shown.occurrence);
  const bool isCut = shown.sort == TGxCut::Cut;
  m_view.SectionState(isCut ? TGxGraphicsContext::SlicingOn | TGxGraphicsContext::CompleteLevelsOnly : 0);
  m_view.GetPrimAttrCtx()->TakeTypesMet();
  // A sliced body that the planes do not cut has no section faces to cap.
  m_realization.SetFlag(Realization::NoCapping, shown.isSliced && !isCut);
  // Record sets this flag after Enter for the one body that needs it.
  m_realization.SetFlag(Realization::ForceRefaceting, false);
  // Call only adds to this, so Enter belongs once before the calls for a body.
  m_hasRunOutOfTime = false;
}

void TGxRecorder::CallNode(const TGxOccurrence& occurrence, Action action, std::int32_t modifyList) {
  TGxCapperContext& capper = *m_realization.CapperContext();
  if (capper.Level() != -1) capper.Level(-1);  // reading an atomic is far cheaper than writing it
  if (capper.State()) capper.State(0);
  // Clears the answers of the node before, which would otherwise be read as those of a node that
  // reports nothing.
  static_cast<TGxRealizationReport&>(m_realization) = m_noReport;
  m_realization.SceneNodeFlags(0);
  m_realization.ModifyList(modifyList);
  m_realization.SetRealizeAction(action);
  // The node may have gone, even during an earlier call for the same occurrence, which is why it
  // is tested each time. The report is then simply empty.
  if (occurrence.node) occurrence.node->RealizeNode(&m_realization);
}

// Answers the list that the node has made, if any.
TGxRenderList TGxRecorder::Call(const TGxShown& shown, Action action, std::int32_t modifyList) {
  const TGxOccurrence& occurrence = *shown.occurrence;
  const GRxPushedState state(m_view.GetDrawTarget());
  if (occurrence.node && occurrence.node->SceneRole() != TGxSceneNode::ESceneRole::Content)
    ClipAllAway(*m_view.GetDrawTarget());
  // Without a drawing there is no map of levels to offer the node.
  m_realization.UseCompactLODMap(shown.drawing ? shown.drawing->LevelMap() : nullptr);
  CallNode(occurrence, action, modifyList);
  m_hasRunOutOfTime |= m_realization.HasRunOutOfTime();  // a section takes several calls
  TGxRenderList list(m_view, m_realization.GetRenderList());

  m_capsOfCall = {};
  // The node asks for a second call by changing the action itself.
  if (occurrence.node && m_realization.GetRealizeAction() == Realization::MakeCaps) {
    // Otherwise the list of the first call would be taken for the caps if the second call made
    // none.
    m_realization.SetRenderList(-1);
    if (list && !modifyList) m_realization.ModifyList(list.Id());
    occurrence.node->RealizeNode(&m_realization);
    m_capsOfCall = {m_view, m_realization.GetRenderList()};
  }

  // Other occurrences may hold drawings with these levels, so the news goes through the watches of
  // the node and of the other nodes that this occurrence depends on.
  if (const std::vector<std::int32_t>& dropped = m_realization.GetDeletedLODs(); !dropped.empty()) {
    const TGxNodeChange change{.kind = TGxNodeChange::LevelsDropped, .levels = dropped};
    if (occurrence.node) occurrence.node->Watches().Tell(change);
    for (const TGxOccurrence::OtherWatch& other : occurrence.others)
      if (other.node) other.node->Watches().Tell(change);
  }
  return list;
}

void TGxRecorder::Ask(TGxShown& shown, Action action) {
  Enter(shown);
  // The list is not kept. Callers want what the node does or what it reports, such as the level
  // chosen.
  Call(shown, action);
}

// Finds the groups that draw something themselves, by rendering them with the picture clipped
// away. Only those are adopted among the shown.
void TGxRecorder::ProbeGroups() {
  const std::vector<TGxOccurrence*> groups = m_shown.TakeToProbe();
  if (groups.empty()) return;
  const GRxPushedState state(m_view.GetDrawTarget());
  ClipAllAway(*m_view.GetDrawTarget());
  m_realization.UseCompactLODMap(nullptr);
  for (TGxOccurrence* group : groups) {
    // Cleared before the call, so that a group that throws is not probed again on that account.
    if (!std::exchange(group->isToProbe, false) || !group->node) continue;
    m_cursor.Enter(*group);
    const GRxStateTarget::Activity before = Activity();
    // Stays true when the node throws, so the group is adopted and meets its error in the ordinary
    // course.
    bool draws = true;
    try {
      CallNode(*group, Realization::Realize, 0);
      const TGxRenderList unused(m_view, m_realization.GetRenderList());
      const GRxStateTarget::Activity after = Activity();
      // A group counts as drawing also when it touches the camera state or wants to be rendered
      // each frame, even if nothing was drawn this time.
      draws = after.drawn != before.drawn || after.cameraStates != before.cameraStates ||
              m_realization.RenderingMode() == Realization::RendersEveryFrame;
    } catch (...) {
      // It throws again when its turn comes, which costs the others nothing.
    }
    if (draws && group->node) m_shown.Adopt(*group, m_context);
  }
}

// --- Recording -------------------------------------------------------------------------------------------------------

std::shared_ptr<TGxRecording> TGxRecorder::Record(TGxShown& shown, Action action, bool forceRefaceting) {
  // Enter comes first, since it clears the refaceting flag that is set next, and so that its own
  // work stays out of the count.
  Enter(shown);
  m_realization.SetFlag(Realization::ForceRefaceting, forceRefaceting);
  const GRxStateTarget::Activity before = Activity();
  TGxRenderList list;
  {
    // The node is to draw the level that it names when it is asked, whichever others it has filled before.
    const GCFlagSetter drawsChosenLevel(&m_view, TGxGraphicsContext::LevelAttached);
    list = Call(shown, action);
  }
  // With Realize a missing list is an answer, and the body is drawn by Render instead. With other
  // actions it means that the node made nothing new, and the caller looks for the level that it
  // named.
  if (!list && action != Realization::Realize) return nullptr;

  auto recording = std::make_shared<TGxRecording>();
  recording->list = std::move(list);
  recording->caps = std::move(m_capsOfCall);
  // The list has to be in place by now, because TakeReport judges it and may throw it away.
  TakeReport(*recording);
  // What the node drew depends on the camera, so the list is made anew by rendering. It then
  // counts as having no levels, which makes the realizer replace it when the camera moves.
  if (Activity().cameraStates != before.cameraStates && !recording->rendersEveryFrame) {
    recording->list = RecordRender(*shown.occurrence);
    recording->hasLevels = recording->suitsOtherPlaces = false;
  }
  recording->hasDrawn = Activity().drawn != before.drawn;
  recording->hasSaidNothingHere = m_context.TakeNothingHere();

  if (shown.sort == TGxCut::Cut) {
    recording->suitsOtherPlaces = false;
    recording->info.isComplete = !recording->ranOutOfTime;  // cutting is dear, and would not come out better
    const bool hasCaps = recording->caps || m_realization.CapperContext()->State() & TGxCapperContext::CapsDone;
    // Must come after the report and the caps have been taken, as the further calls in RecordCaps
    // overwrite both.
    if (recording->list && !hasCaps) recording->caps = RecordCaps(shown, recording->list.Id());
  }
  if (recording->list) m_shown.OnDrawn(shown, m_context);
  return recording;
}

void TGxRecorder::TakeReport(TGxRecording& recording) {
  recording.rendersEveryFrame = m_realization.RenderingMode() == Realization::RendersEveryFrame;
  // A list would freeze what is to be drawn afresh. Without one, Show chooses ByRender.
  if (recording.rendersEveryFrame) recording.list = {};
  recording.hasLevels = m_realization.IsLODNode() && !recording.rendersEveryFrame;
  recording.level = m_realization.GetActiveLOD();
  // A body with silhouettes names its level too, though its list holds for one camera only.
  const bool lacksItems =
      recording.list && (recording.hasLevels || recording.level >= 0) && !m_realization.IsActiveLODComplete();
  // Missing items are put down to the time only while the timer is armed.
  recording.ranOutOfTime = lacksItems && m_view.TestFlagAny(TGxGraphicsContext::FacetingTimerArmed);
  // A body with silhouettes at level 2 that lacks items while the timer is off counts as complete,
  // since hasLevels is false and it has not run out of time. With levels the same lack makes it
  // incomplete.
  const bool isComplete = recording.hasLevels ? !lacksItems : !recording.ranOutOfTime;
  recording.info = {m_realization.GetActiveLODIncFacetCount(), isComplete, m_realization.IsRealizeHiddenline()};
  // Kept with the list, so that Show can tell later whether the body has moved since, and by how
  // much.
  recording.modelToWorld = m_context.NetXform();
  recording.worldToModel = recording.modelToWorld.inverse();
  recording.suitsOtherPlaces = recording.hasLevels && recording.list && m_realization.SuitsOtherPlaces() &&
                               IsInverse(recording.worldToModel, recording.modelToWorld);
}

// Such a list has no levels that an idle frame could refine: what it shows must be whole at once.
TGxRenderList TGxRecorder::RecordRender(const TGxOccurrence& occurrence) {
  const GCFlagSetter toTheEnd(&m_view, TGxGraphicsContext::FacetsToTheEnd);
  const GCRenderStyleSetter recording(&m_view, TGxRenderStyle::RecordingList);
  const GRxPushedState state(m_view.GetDrawTarget());
  TGxRenderList list;  // outlives the open one
  const GRxOpenList open(m_view.GetDrawTarget());
  list = {m_view, open.Id()};
  // Without an open list the node would draw straight into the picture, so it is not called.
  if (list && occurrence.node) occurrence.node->Render(&m_context);
  return list;
}

void TGxRecorder::Render(TGxShown& shown) {
  if (!shown.occurrence->node) return;
  Enter(shown);
  const std::uint64_t before = Activity().drawn;
  {
    const GRxPushedState state(m_view.GetDrawTarget());
    shown.occurrence->node->Render(&m_context);
  }
  const bool hasDrawn = Activity().drawn != before, hasSaidNothingHere = m_context.TakeNothingHere();
  m_shown.OnDrawn(shown, m_context);
  // A node that renders each frame may draw nothing now and something in the next, so it keeps its
  // way of drawing.
  if (hasDrawn || shown.recording->rendersEveryFrame) return;
  shown.way = TGxShown::NotAtAll;
  // Lets the next movement of the camera give up the drawing, so that a body that was merely out
  // of sight gets another chance.
  shown.followsCamera = true;
  m_shown.OnNothingDrawn(shown, hasSaidNothingHere);
}

// --- Caps ------------------------------------------------------------------------------------------------------------

// Two more passes leave them in the capper context.
TGxRenderList TGxRecorder::RecordCaps(const TGxShown& shown, std::int32_t list) {
  TGxCapperContext& capper = *m_realization.CapperContext();
  std::uint8_t& capState = m_realization.GetCapperInfo()[Realization::CapState];
  ClearCapBuffers(capper);
  capper.ClearSlicerCapper();
  // The bit may be left from another body. If it is set again during the first pass, the second is
  // left out.
  capState &= ~Realization::c_cappingIsOff;
  for (const std::uint8_t pass : {TGxGraphicsContext::FirstCappingPass, TGxGraphicsContext::SecondCappingPass}) {
    m_view.SectionState(TGxGraphicsContext::SlicingOn | pass);
    // The list of the body goes along as the one to modify, and what the call answers is not
    // needed.
    if (!(capState & Realization::c_cappingIsOff)) Call(shown, Realization::Realize, list);
  }

  TGxRenderList caps;
  // Counted from after the two passes, so that only the caps themselves decide whether the list is
  // worth keeping.
  const std::uint64_t before = Activity().drawn;
  {
    const GRxOpenList open(m_view.GetDrawTarget());
    caps = {m_view, open.Id()};
    // As in RecordRender, nothing is drawn unless a list could be opened.
    if (caps) DrawCaps();
  }
  ClearCapBuffers(capper);
  // Caps that drew nothing are given back as no list at all, which leaves the recording without
  // caps.
  return Activity().drawn != before ? std::move(caps) : TGxRenderList();
}

void TGxRecorder::DrawCaps() {
  const TGxCapperContext& capper = *m_realization.CapperContext();
  // These are the materials to start from, which a slicer may replace through the references
  // passed to it.
  GRxMaterial faces = capper.GetCapperMaterial(), outline = capper.GetOutlineMaterial();
  GRxImage* image = capper.GetCapperImage();
  if (GRxSlicerCapper* slicer = capper.SlicerCapper()) {
    slicer->GetCapMaterial(nullptr, faces, image);
    slicer->GetOutlineMaterial(nullptr, nullptr, outline);
  }

  GRxDrawTarget& target = *m_view.GetDrawTarget();
  const GRxPushedState state(&target);
  // The cap points are in the frame of the model, so they need the occurrence's own transform,
  // which the pushed state confines to this drawing.
  target.SetModelingMatrix(m_context.NetXform());
  ForEachBuffer(capper.TSCapperFaceCoords, capper.TSCapperFaceConns, [&](const auto& points, const auto& triangles) {
    TGxCapperContext::DrawFaces(target, faces, image, points, triangles,
                                capper.State() & TGxCapperContext::InnerSidesShow);
  });
  ForEachBuffer(capper.TSCapperOutlineCoords, capper.TSCapperOutlineConns,
                [&](const auto& points, const auto& segments) {
                  TGxCapperContext::DrawOutline(target, outline, points, segments);
                });
}
