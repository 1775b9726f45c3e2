#include "host/scene/walk/TGxSceneWalk.h"

#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/platform/CRect.h"
#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxBoxIndex.h"
#include "host/scene/walk/TGxOccurrences.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

#include <algorithm>
#include <array>
#include <unordered_map>

namespace {

using Realization = TGxRealizationContext;

// What render lists depend on besides their nodes.
struct ViewState {
  std::array<double, 16> camera{};
  CRect viewport;
  double tolerance = 0;
  std::uint32_t styles = 0;

  explicit ViewState(const TGxGraphicsContext& view);
  bool HasSameStyles(const ViewState& other) const { return styles == other.styles; }
  bool HasSameCamera(const ViewState& other) const { return camera == other.camera && viewport == other.viewport; }
  bool HasSameTolerance(const ViewState& other) const { return tolerance == other.tolerance; }
};

ViewState::ViewState(const TGxGraphicsContext& view)
    : viewport(view.GetDrawTarget()->GetViewport()), tolerance(view.GetModelTolerance()) {
  const GRxWorldCamera& from = view.GetCamera();
  const OlGePoint3d &position = from.GetPosition(), &target = from.GetTarget();
  const OlGeVector3d& up = from.GetUpVector();
  camera = {position.x, position.y, position.z, target.x, target.y, target.z, up.x, up.y, up.z};
  from.GetFieldOfView(camera[9], camera[10], camera[11], camera[12]);
  from.GetDepthLimits(camera[13], camera[14]);
  camera[15] = from.GetProjectionType();

  // Nodes switch these themselves.
  constexpr std::uint32_t written = TGxRenderStyle::TransparentContent | TGxRenderStyle::RecordingList;
  styles = view.RenderStyles() & ~written;
}

class OpenFrame {
 public:
  explicit OpenFrame(TGxGraphicsContext& view) : m_view(view) { m_view.OnStartingFrame(); }
  ~OpenFrame() { m_view.OnEndingFrame(); }

 private:
  TGxGraphicsContext& m_view;
};

// While it lives, bodies make do with the levels of detail that they have.
class NoFaceting {
 public:
  explicit NoFaceting(TGxGraphicsContext& view) : m_view(view), m_wasAllowed(view.GetOkToFacet()) {
    m_view.SetOkToFacet(false);
  }
  ~NoFaceting() { m_view.SetOkToFacet(m_wasAllowed); }

 private:
  TGxGraphicsContext& m_view;
  bool m_wasAllowed;
};

// A perspective view shows the same width of the model smaller the further away it is.
double ApertureGrowth(const TGxSelectionContextBase& pick) {
  const TGxGraphicsContext* view = pick.GraphicsContext();
  if (!view || view->GetCamera().GetProjectionType() != GRxCamera::Perspective) return 0;
  const double fromEye = view->GetCamera().GetPosition().distanceTo(pick.PickPoint());
  return fromEye > 0 ? pick.Aperture() / fromEye : 0;
}

// Takes the occurrences off the list one by one: one that throws costs the others nothing but time.
template <class F>
void ForEachTaken(std::vector<TGxOccurrence*>& list, F f) {
  std::reverse(list.begin(), list.end());
  while (!list.empty()) {
    TGxOccurrence& occurrence = *list.back();
    list.pop_back();
    f(occurrence);
  }
}

}  // namespace

// What the walk keeps, and the steps of its work.
class TGxSceneWalk::View {
 public:
  View(RSeRef<TGxSceneNode> root, TGxGraphicsContext& view) : m_view(view), m_occurrences(root, &view) {}

  void Frame();
  BBox Bounds();
  void Select(TGxSelectionContextBase& pick);

  std::vector<TGxSceneViewObserver*> observers;

 private:
  using Notice = void (TGxSceneViewObserver::*)(TGxGraphicsContext*);
  void Tell(Notice notice);
  void Update();

  // Realizing
  void Realize();
  void RealizeChanged();
  void RealizeForView(const ViewState& now);
  void CompleteLevels(const std::vector<TGxOccurrence*>& incomplete);
  void TendLevels();
  bool Enter(TGxOccurrence& occurrence);
  void Realize(TGxOccurrence& occurrence, Realization::ERealizeAction action, bool forceRefaceting = false);
  void Call(TGxOccurrence& occurrence, Realization::ERealizeAction action);
  void TakeOver(TGxOccurrence& occurrence, bool isAnew);
  void TakeOverLevel(TGxDrawnForm& drawn, TGxRenderList list, bool isAnew);
  void RealizeCaps(TGxOccurrence& occurrence);
  void DrawCaps();
  void UpdateEntry(TGxOccurrence& occurrence);
  bool FindLook();
  bool DrawLikeTwin(TGxOccurrence& occurrence, bool isAnew);
  void BecomeTwin(TGxOccurrence& occurrence);

  // Drawing
  void Draw();
  void DrawFrame();
  void ListFrame();
  void Render(TGxOccurrence& occurrence);

  // Boxes
  void UpdateBoxes();

  TGxGraphicsContext& m_view;
  TGxOccurrences m_occurrences;
  std::vector<TGxOccurrence*> m_changed;  // as Update tells them
  std::vector<std::uint32_t> m_gone;
  std::vector<TGxOccurrence*> m_toRealize, m_toBound;
  std::vector<TGxOccurrence*> m_incomplete;  // whose level is, or a finer one is due
  ViewState m_drawnFor{m_view};
  std::int32_t m_realizingFrames = 0;
  bool m_hasRealized = false;

  // During one pass: by node, the occurrence that has drawn it, and what others must have in common with it to draw its
  // list at their own place.
  struct Twin {
    const TGxOccurrence* occurrence;
    OlGeMatrix3d worldToModel;
    std::int32_t wantedLevel;
    std::vector<const TGxAttribute*> look;
  };
  std::unordered_map<const TGxSceneNode*, Twin> m_twins;
  std::vector<const TGxAttribute*> m_look;

  TGxRenderContext m_context{&m_view};
  TGxOccurrenceCursor m_cursor{m_context};
  TGxRealizationContext m_realization{&m_context};
  const TGxRealizationReport m_noReport;  // copied for each node, which is cheaper than a new one

  // What the last frame drew, in the order of the tree. Without a list the node renders itself.
  struct Entry {
    std::int32_t list;
    const OlGeMatrix3d* movement;  // of the list; null: none
    TGxOccurrence* occurrence;
  };
  static Entry EntryOf(const TGxRenderList& list, TGxOccurrence& occurrence) {
    return {list.Id(), list.Movement().get(), &occurrence};
  }
  std::vector<Entry> m_frame;
  bool m_isFrameListed = false;
  std::uint64_t m_shape = 0;  // of the tree

  TGxBoxIndex m_boxes;
  std::vector<std::uint32_t> m_withoutExtent;  // what may be picked anywhere
};

// --- The three requests ------------------------------------------------------------------------------------------

void TGxSceneWalk::View::Frame() {
  const OpenFrame frame(m_view);
  ++TGxDataUtil::s_frameCounter;
  m_view.GetDrawTarget()->SetCamera(m_view.GetCamera());
  m_context.GetStatistics()->drawnBodies = 0;
  Tell(&TGxSceneViewObserver::OnPreRenderScene);
  Update();
  Realize();
  Draw();
  Tell(&TGxSceneViewObserver::OnRenderScene);
  Tell(&TGxSceneViewObserver::OnPostRenderScene);
}

BBox TGxSceneWalk::View::Bounds() {
  Tell(&TGxSceneViewObserver::OnPrepareBoundingBox);
  Update();
  UpdateBoxes();
  return m_boxes.Bounds();
}

void TGxSceneWalk::View::Select(TGxSelectionContextBase& pick) {
  Update();
  UpdateBoxes();

  std::vector<std::uint32_t> met;
  if (pick.IsAreaPick()) {
    m_boxes.InFrustum(*pick.Frustum(), met);
    std::sort(met.begin(), met.end());
  } else {
    std::vector<TGxBoxIndex::Hit> hits;
    m_boxes.AlongLine(pick.PickPoint(), pick.PickDirection(), pick.Aperture(), ApertureGrowth(pick), hits);
    std::sort(hits.begin(), hits.end(), [](const auto& a, const auto& b) { return a.distance < b.distance; });
    for (const TGxBoxIndex::Hit& hit : hits) met.push_back(hit.id);
  }
  const std::size_t withExtent = met.size();
  met.insert(met.end(), m_withoutExtent.begin(), m_withoutExtent.end());
  if (met.empty()) return;

  // Bodies choose their level by the modeling matrix, and hovering never tessellates.
  GRxDrawTarget* target = m_view.GetDrawTarget();
  const GRxPushedState state(target);
  const NoFaceting noFaceting(m_view);
  std::vector<std::uint32_t> withoutExtent;
  TGxOccurrenceCursor cursor(pick);
  for (std::size_t i = 0; i < met.size(); ++i) {
    TGxOccurrence& occurrence = m_occurrences.At(met[i]);
    const bool isWithoutExtent = i >= withExtent;
    if (!occurrence.node || occurrence.isWithoutExtent != isWithoutExtent) continue;
    cursor.MoveTo(&occurrence);
    pick.SetCompiledAttribute(occurrence.compiled);
    pick.TakeNothingHere();
    if (pick.IsNodeSelectable()) {
      target->SetModelingMatrix(pick.NetXform());
      occurrence.node->Select(&pick);
    }
    occurrence.isWithoutExtent = isWithoutExtent && !pick.TakeNothingHere();
    if (occurrence.isWithoutExtent) withoutExtent.push_back(met[i]);
  }
  m_withoutExtent = std::move(withoutExtent);
}

void TGxSceneWalk::View::Tell(Notice notice) {
  const std::vector<TGxSceneViewObserver*> told = observers;
  for (TGxSceneViewObserver* observer : told) {
    const bool isStillThere = std::find(observers.begin(), observers.end(), observer) != observers.end();
    if (isStillThere && observer->IsActive()) (observer->*notice)(&m_view);
  }
}

// Takes over what changed in the tree, for drawing and for picking.
void TGxSceneWalk::View::Update() {
  m_occurrences.Update(m_changed, m_gone);
  for (std::uint32_t number : m_gone) m_boxes.Set(number, {});
  m_gone.clear();
  if (m_shape != m_occurrences.Shape()) m_isFrameListed = false;
  m_shape = m_occurrences.Shape();
  for (TGxOccurrence* occurrence : m_changed) {
    if (!occurrence->node) continue;
    if (!std::exchange(occurrence->isToRealize, true)) m_toRealize.push_back(occurrence);
    if (!std::exchange(occurrence->isToBound, true)) m_toBound.push_back(occurrence);
  }
  m_changed.clear();
}

// --- Realizing ---------------------------------------------------------------------------------------------------

void TGxSceneWalk::View::Realize() {
  const TGxOccurrenceCursor::Trip trip(m_cursor);
  m_twins.clear();
  const ViewState now(m_view);
  const bool isSameView =
      now.HasSameStyles(m_drawnFor) && now.HasSameCamera(m_drawnFor) && now.HasSameTolerance(m_drawnFor);
  m_hasRealized = false;
  const std::vector<TGxOccurrence*> incomplete = std::exchange(m_incomplete, {});
  if (isSameView) {
    CompleteLevels(incomplete);
  } else {
    RealizeForView(now);
  }
  RealizeChanged();
  m_drawnFor = now;
  if (m_hasRealized && ++m_realizingFrames % 100 == 0) TendLevels();
}

void TGxSceneWalk::View::RealizeChanged() {
  ForEachTaken(m_toRealize, [this](TGxOccurrence& occurrence) {
    if (occurrence.isToRealize) Realize(occurrence, Realization::Realize);
  });
}

// Lists may hold screen-sized or view-dependent drawing; levels of detail depend on the view by their choice only.
void TGxSceneWalk::View::RealizeForView(const ViewState& now) {
  for (TGxOccurrence* occurrence = m_occurrences.First(); occurrence; occurrence = TGxOccurrences::Next(occurrence)) {
    const TGxDrawnForm& drawn = occurrence->drawn;
    if (occurrence->isToRealize || drawn.way == TGxDrawnForm::NotAtAll) continue;
    const bool isListStale = drawn.way == TGxDrawnForm::ByList && !drawn.hasLevels && !now.HasSameCamera(m_drawnFor);
    if (isListStale || !now.HasSameStyles(m_drawnFor)) {
      Realize(*occurrence, Realization::Realize);
    } else if (drawn.hasLevels) {
      Realize(*occurrence, Realization::EnsureAndPopulate);
    }
  }
}

// Who ran out of time is tessellated to the end as soon as there is nothing else to do.
void TGxSceneWalk::View::CompleteLevels(const std::vector<TGxOccurrence*>& incomplete) {
  const bool isIdle = m_toRealize.empty();
  for (TGxOccurrence* occurrence : incomplete) {
    const TGxDrawnForm& drawn = occurrence->drawn;
    if (occurrence->isToRealize || (drawn.isComplete && !drawn.ranOutOfTime)) continue;
    if (!drawn.ranOutOfTime) {
      Realize(*occurrence, Realization::EnsureAndPopulate);
    } else if (isIdle) {
      m_view.SetFlag(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed, false);
      Realize(*occurrence, Realization::Realize, true);
    } else {
      m_incomplete.push_back(occurrence);
    }
  }
}

// Marks the levels in use, then has the nodes drop what nobody used for long.
void TGxSceneWalk::View::TendLevels() {
  for (const auto action : {Realization::EnsureAndPopulate, Realization::DeleteOldCribbedLevels}) {
    for (TGxOccurrence* occurrence = m_occurrences.First(); occurrence; occurrence = TGxOccurrences::Next(occurrence)) {
      if (occurrence->drawn.hasLevels) Realize(*occurrence, action);
    }
  }
}

// Brings the context to the occurrence. False when it is hidden.
bool TGxSceneWalk::View::Enter(TGxOccurrence& occurrence) {
  m_cursor.MoveTo(&occurrence);
  m_context.SetCompiledAttribute(occurrence.compiled);
  m_context.TakeNothingHere();
  if (m_context.IsNodeHidden() || !occurrence.node->IsVisible(&m_context)) return false;
  const TGxSceneSliceCapAttr* slice = occurrence.node->IsSlicingIgnored() ? nullptr : m_context.SliceAttribute();
  constexpr std::uint8_t cut = TGxGraphicsContext::SlicingOn | TGxGraphicsContext::CompleteLevelsOnly;
  m_view.SectionState(slice && slice->GetSlicingMode() ? cut : 0);
  return true;
}

void TGxSceneWalk::View::Realize(TGxOccurrence& occurrence, Realization::ERealizeAction action, bool forceRefaceting) {
  occurrence.isToRealize = false;
  if (!occurrence.node) return;
  if (!Enter(occurrence)) {
    const std::uint32_t entry = occurrence.drawn.frameEntry;
    occurrence.drawn = {};
    occurrence.drawn.frameEntry = entry;
    return UpdateEntry(occurrence);
  }
  const bool isAnew = action == Realization::Realize;
  const bool isCut = m_view.SectionState() != 0;
  const bool mayShare = !isCut && !forceRefaceting && (isAnew || action == Realization::EnsureAndPopulate);
  if (mayShare && DrawLikeTwin(occurrence, isAnew)) return UpdateEntry(occurrence);
  if (!occurrence.node) return;
  m_realization.SetFlag(Realization::ForceRefaceting, forceRefaceting);
  Call(occurrence, action);
  if (!occurrence.node) return;
  const std::int32_t drawnAnew = m_realization.GetRenderList();
  TakeOver(occurrence, isAnew);
  m_hasRealized |= drawnAnew > 0;
  const bool hasCaps = m_realization.CapperContext()->State() & TGxCapperContext::CapsDone;
  if (isCut && !hasCaps && drawnAnew > 0 && occurrence.drawn.list.Id() == drawnAnew) RealizeCaps(occurrence);
  if (mayShare && occurrence.drawn.suitsOtherPlaces) BecomeTwin(occurrence);
  UpdateEntry(occurrence);
}

void TGxSceneWalk::View::Call(TGxOccurrence& occurrence, Realization::ERealizeAction action) {
  TGxCapperContext& capper = *m_realization.CapperContext();
  capper.Level(-1);
  capper.State(0);
  static_cast<TGxRealizationReport&>(m_realization) = m_noReport;
  m_realization.SetRealizeAction(action);
  m_realization.UseCompactLODMap(occurrence.drawn.levelMap.get());
  const GRxPushedState state(m_view.GetDrawTarget());
  occurrence.node->RealizeNode(&m_realization);
  if (occurrence.node && m_realization.GetRealizeAction() == Realization::MakeCaps) {
    occurrence.node->RealizeNode(&m_realization);  // it has found out that caps are due
  }
}

// Which attributes make the look of the occurrence entered last; others may be hidden or not. False when its place may
// count too.
bool TGxSceneWalk::View::FindLook() {
  m_look.clear();
  const SmartPtr<TGxAttributeStack> attributes = m_context.AttributeStack();
  if (!attributes) return true;
  for (const SmartPtr<TGxAttribute>& attribute : *attributes) {
    const TGxScenePath* only = attribute->GetOccurrencePath();
    if ((only && !only->Empty()) || !attribute->GetExceptionPaths().empty()) {
      if (!attribute->IsVisibilityAttr()) return false;
      if (!m_context.Concerns(*attribute)) continue;
    }
    m_look.push_back(attribute.get());
  }
  return true;
}

void TGxSceneWalk::View::BecomeTwin(TGxOccurrence& occurrence) {
  const TGxDrawnForm& drawn = occurrence.drawn;
  if (!drawn.list || !drawn.hasLevels || !drawn.isComplete || drawn.ranOutOfTime || drawn.caps || !FindLook()) return;
  Call(occurrence, Realization::EnsureLevel);
  if (!occurrence.node) return;
  m_twins[occurrence.node] = {&occurrence, m_context.NetXform().inverse(), m_realization.GetActiveLOD(), m_look};
}

// Ten thousand equal bolts take one list. False when the occurrence has to draw itself.
bool TGxSceneWalk::View::DrawLikeTwin(TGxOccurrence& occurrence, bool isAnew) {
  const auto found = m_twins.find(occurrence.node);
  if (found == m_twins.end()) return false;
  const Twin& twin = found->second;
  const TGxDrawnForm& model = twin.occurrence->drawn;
  const bool isStillThere = twin.occurrence->node == occurrence.node && model.list;
  if (!isStillThere || twin.occurrence->depth != occurrence.depth || !FindLook() || m_look != twin.look) return false;
  Call(occurrence, Realization::EnsureLevel);
  if (!occurrence.node || m_realization.GetActiveLOD() != twin.wantedLevel) return false;
  if (!isAnew && occurrence.drawn.list.Id() == model.list.Id()) return true;
  const auto known = model.levelMap->find(model.level);
  if (known == model.levelMap->end()) return false;

  TGxDrawnForm drawn;
  drawn.way = TGxDrawnForm::ByList;
  drawn.hasLevels = true;
  drawn.level = model.level;
  drawn.list = model.list.MovedBy(m_context.NetXform() * twin.worldToModel);
  drawn.suitsOtherPlaces = true;
  drawn.levelMap = std::make_unique<std::map<std::int32_t, CompactLODInfo>>();
  drawn.levelMap->insert(*known);
  drawn.frameEntry = occurrence.drawn.frameEntry;
  occurrence.drawn = std::move(drawn);
  return true;
}

void TGxSceneWalk::View::TakeOver(TGxOccurrence& occurrence, bool isAnew) {
  TGxDrawnForm& drawn = occurrence.drawn;
  TGxRenderList list(&m_view, m_realization.GetRenderList());
  if (const auto& dropped = m_realization.GetDeletedLODs(); !dropped.empty()) {
    occurrence.node->Watches().LevelsDropped(dropped);
  }

  drawn.hasLevels = m_realization.IsLODNode() || (drawn.hasLevels && !isAnew);
  if (drawn.hasLevels) {
    TakeOverLevel(drawn, std::move(list), isAnew);
    if (!drawn.isComplete || drawn.ranOutOfTime) m_incomplete.push_back(&occurrence);
  } else {
    drawn.list = std::move(list);
    drawn.caps = {};
  }
  if (m_realization.RenderingMode() == TGxRealizationReport::RendersEveryFrame) drawn.list = {}, drawn.caps = {};
  if (drawn.list) {
    drawn.way = TGxDrawnForm::ByList;
  } else if (isAnew) {
    drawn.way = m_context.TakeNothingHere() ? TGxDrawnForm::NotAtAll : TGxDrawnForm::ByRender;
  }
}

// Realized anew, all that was drawn before is of no use. Otherwise each level keeps its list, and the one that the node
// has chosen comes into use as soon as there is one.
void TGxSceneWalk::View::TakeOverLevel(TGxDrawnForm& drawn, TGxRenderList list, bool isAnew) {
  const bool isDrawn = static_cast<bool>(list);
  const bool isComplete = m_realization.IsActiveLODComplete();
  const bool isInterrupted = isDrawn && !isComplete && m_view.TestFlagAny(TGxGraphicsContext::FacetingTimerArmed);
  drawn.ranOutOfTime = isInterrupted || (drawn.ranOutOfTime && !isAnew && !isDrawn);
  if (isInterrupted && drawn.list) return;  // the coarser form stays for now

  if (isAnew) {
    drawn.list = {};
    drawn.caps = {};
    drawn.otherLevels.clear();
    drawn.levelMap = nullptr;
  }
  if (!drawn.levelMap) drawn.levelMap = std::make_unique<std::map<std::int32_t, CompactLODInfo>>();
  const std::int32_t level = m_realization.GetActiveLOD();
  if (isDrawn) {
    drawn.suitsOtherPlaces = m_realization.SuitsOtherPlaces();
    (*drawn.levelMap)[level] = {m_realization.GetActiveLODIncFacetCount(), isComplete,
                                m_realization.IsRealizeHiddenline()};
  }
  TGxRenderList caps;
  if (level != drawn.level) {
    const auto other = std::find_if(drawn.otherLevels.begin(), drawn.otherLevels.end(),
                                    [level](const auto& candidate) { return candidate.level == level; });
    if (other != drawn.otherLevels.end()) {
      if (!isDrawn) list = std::move(other->list), caps = std::move(other->caps);
      drawn.otherLevels.erase(other);
    }
    if (!list && !isAnew) return;
    if (drawn.list) drawn.otherLevels.push_back({drawn.level, std::move(drawn.list), std::move(drawn.caps)});
    drawn.level = level;
  }
  if (list) drawn.list = std::move(list), drawn.caps = std::move(caps);
  const auto known = drawn.levelMap->find(level);
  drawn.isComplete = known != drawn.levelMap->end() && known->second.isComplete;
}

// Where a cut node has not drawn its caps itself, two more passes leave them in the capper context; they get a list of
// their own.
void TGxSceneWalk::View::RealizeCaps(TGxOccurrence& occurrence) {
  TGxCapperContext& capper = *m_realization.CapperContext();
  const auto clearBuffers = [&capper] {
    capper.TSCapperFaceCoords.Clear();
    capper.TSCapperFaceConns.Clear();
    capper.TSCapperOutlineCoords.Clear();
    capper.TSCapperOutlineConns.Clear();
  };
  clearBuffers();
  capper.ClearSlicerCapper();
  for (const std::uint8_t pass : {TGxGraphicsContext::FirstCappingPass, TGxGraphicsContext::SecondCappingPass}) {
    m_view.SectionState(TGxGraphicsContext::SlicingOn | pass);
    Call(occurrence, Realization::Realize);
    const TGxRenderList unused(&m_view, m_realization.GetRenderList());
    if (!occurrence.node) return;
  }
  const GRxOpenList list(m_view.GetDrawTarget());
  if (list.Id() > 0) DrawCaps();
  occurrence.drawn.caps = TGxRenderList(&m_view, list.Id());
  clearBuffers();
}

void TGxSceneWalk::View::DrawCaps() {
  const TGxCapperContext& capper = *m_realization.CapperContext();
  GRxMaterial faces = capper.GetCapperMaterial(), outline = capper.GetOutlineMaterial();
  GRxImage* image = capper.GetCapperImage();
  if (GRxSlicerCapper* slicer = capper.SlicerCapper()) {
    slicer->GetCapMaterial(nullptr, faces, image);
    slicer->GetOutlineMaterial(nullptr, nullptr, outline);
  }

  GRxDrawTarget* target = m_view.GetDrawTarget();
  const GRxPushedState state(target);
  target->SetModelingMatrix(m_context.NetXform());
  // Of each thread, the indices go with its own points.
  const auto draw = [](const auto& coordinates, const auto& indices, auto operation) {
    std::vector<std::span<const float>> points;
    coordinates.ForEach([&](const std::vector<float>& buffer) { points.push_back(buffer); });
    std::size_t thread = 0;
    indices.ForEach([&](const std::vector<std::uint32_t>& buffer) {
      if (thread < points.size() && !buffer.empty()) operation(points[thread], buffer);
      ++thread;
    });
  };
  draw(capper.TSCapperFaceCoords, capper.TSCapperFaceConns, [&](const auto& points, const auto& triangles) {
    TGxCapperContext::DrawFaces(*target, faces, image, points, triangles,
                                capper.State() & TGxCapperContext::InnerSidesShow);
  });
  draw(capper.TSCapperOutlineCoords, capper.TSCapperOutlineConns, [&](const auto& points, const auto& segments) {
    TGxCapperContext::DrawOutline(*target, outline, points, segments);
  });
}

// A new list takes the place of the former one in the frame; what comes or goes has the frame listed again.
void TGxSceneWalk::View::UpdateEntry(TGxOccurrence& occurrence) {
  const TGxDrawnForm& drawn = occurrence.drawn;
  if (!m_isFrameListed) return;
  const bool isListed = drawn.frameEntry != TGxDrawnForm::c_noEntry;
  const bool hadCaps =
      isListed && drawn.frameEntry + 1 < m_frame.size() && m_frame[drawn.frameEntry + 1].occurrence == &occurrence;
  if (isListed != (drawn.way != TGxDrawnForm::NotAtAll) || hadCaps || drawn.caps) {
    m_isFrameListed = false;
  } else if (isListed) {
    m_frame[drawn.frameEntry] = EntryOf(drawn.list, occurrence);
  }
}

// --- Drawing -----------------------------------------------------------------------------------------------------

// The lines of a line drawing hide behind the faces of all nodes, so these come first, for their depth alone.
void TGxSceneWalk::View::Draw() {
  const TGxOccurrenceCursor::Trip trip(m_cursor);
  if (!m_isFrameListed) ListFrame();
  if (m_view.IsRenderStyleOn(TGxRenderStyle::Faces) && !m_view.IsRenderStyleOn(TGxRenderStyle::Shaded)) {
    const GRxPushedState state(m_view.GetDrawTarget());
    m_view.GetDrawTarget()->SetDrawTo(GRxDrawTo::DepthOfFacesOnly);
    DrawFrame();
  }
  DrawFrame();
}

void TGxSceneWalk::View::DrawFrame() {
  GRxDrawTarget* target = m_view.GetDrawTarget();
  for (std::size_t i = 0; i < m_frame.size(); ++i) {
    const Entry entry = m_frame[i];
    if (entry.list > 0) {
      entry.movement ? target->DrawMovedList(entry.list, *entry.movement) : target->DrawList(entry.list);
    } else {
      Render(*entry.occurrence);
    }
  }
}

void TGxSceneWalk::View::ListFrame() {
  m_frame.clear();
  for (TGxOccurrence* occurrence = m_occurrences.First(); occurrence; occurrence = TGxOccurrences::Next(occurrence)) {
    TGxDrawnForm& drawn = occurrence->drawn;
    drawn.frameEntry = TGxDrawnForm::c_noEntry;
    if (drawn.way == TGxDrawnForm::NotAtAll) continue;
    drawn.frameEntry = static_cast<std::uint32_t>(m_frame.size());
    m_frame.push_back(EntryOf(drawn.list, *occurrence));
    if (drawn.caps) m_frame.push_back(EntryOf(drawn.caps, *occurrence));
  }
  m_isFrameListed = true;
}

void TGxSceneWalk::View::Render(TGxOccurrence& occurrence) {
  if (!occurrence.node || !Enter(occurrence)) return;
  const GRxPushedState state(m_view.GetDrawTarget());
  occurrence.node->Render(&m_context);
  if (m_context.TakeNothingHere()) {
    occurrence.drawn.way = TGxDrawnForm::NotAtAll;
    m_isFrameListed = false;
  }
}

// --- Boxes -------------------------------------------------------------------------------------------------------

// An instance shows nothing itself: what it instances has its own box, or is hidden.
void TGxSceneWalk::View::UpdateBoxes() {
  const TGxOccurrenceCursor::Trip trip(m_cursor);
  ForEachTaken(m_toBound, [this](TGxOccurrence& occurrence) {
    if (!std::exchange(occurrence.isToBound, false)) return;
    const bool isVisible = Enter(occurrence);
    const bool isBounded = isVisible && !dynamic_cast<TGxInstanceNode*>(occurrence.node);
    const BBox box = isBounded ? occurrence.node->BoundingBox(&m_context) : BBox();
    m_boxes.Set(occurrence.number, box);
    const bool wasWithoutExtent = std::exchange(occurrence.isWithoutExtent, isVisible && box.IsEmpty());
    if (occurrence.isWithoutExtent && !wasWithoutExtent) m_withoutExtent.push_back(occurrence.number);
  });
}

// --- TGxSceneWalk ------------------------------------------------------------------------------------------------

TGxSceneWalk::TGxSceneWalk(RSeRef<TGxSceneNode> root, TGxGraphicsContext* view)
    : m_view(std::make_unique<View>(root, *view)) {}

TGxSceneWalk::~TGxSceneWalk() = default;

void TGxSceneWalk::Frame() { m_view->Frame(); }

BBox TGxSceneWalk::Bounds() { return m_view->Bounds(); }

void TGxSceneWalk::Select(TGxSelectionContextBase* context) {
  if (context) m_view->Select(*context);
}

void TGxSceneWalk::AddObserver(TGxSceneViewObserver* observer) {
  if (observer) m_view->observers.push_back(observer);
}

void TGxSceneWalk::RemoveObserver(TGxSceneViewObserver* observer) { std::erase(m_view->observers, observer); }
