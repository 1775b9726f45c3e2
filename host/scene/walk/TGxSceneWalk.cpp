/*
 * Runs the frames, bounds and picks of one view over the same set of shown occurrences. Frame,
 * Bounds and Select first bring that set up to date through View::Update and then work from the
 * boxes it leaves; a frame goes on to cull, realize and draw. While nodes are being called
 * isCallingNodes is held, so a node that calls back into the walk starts neither a nested update
 * nor a nested frame.
 */
#include "host/scene/walk/TGxSceneWalk.h"

#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxFrameList.h"
#include "host/scene/walk/TGxSceneViewObserver.h"
#include "host/scene/walk/TGxShownPick.h"
#include "host/scene/walk/TGxWholeDepth.h"
#include "host/utility/Held.h"

#include <algorithm>

// The parts of the walk, each knowing only those before it.
class TGxSceneWalk::View {
 public:
  View(RSeRef<TGxSceneNode> shownRoot, TGxGraphicsContext& graphics)
      : root(shownRoot), view(graphics), occurrences(root, graphics, shown) {}

  ~View() { shown.Boxes() = {}; }  // at once, rather than box by box as the occurrences go

  void Update();
  void Tell(void (TGxSceneViewObserver::*notice)(TGxGraphicsContext*));

  // Members are built downwards and destroyed upwards, so the occurrences go while shown, which
  // they refer to, still exists.
  RSeRef<TGxSceneNode> root;
  TGxGraphicsContext& view;
  TGxViewManner manner{view};
  TGxSections sections;
  TGxShownSet shown{view, sections};
  TGxOccurrences occurrences;
  TGxRecorder recorder{view, shown};
  TGxRealizer realizer{view, shown, recorder};
  TGxFrameList frame{view, shown, realizer, recorder};

  std::vector<TGxSceneViewObserver*> observers;
  bool isCallingNodes = false;  // one that asks the walk meanwhile is answered from what there is
};

// Takes over what has changed in the tree, for drawing, bounding and picking alike.
void TGxSceneWalk::View::Update() {
  if (isCallingNodes) return;
  const Held calling(isCallingNodes, true);
  if (const TGxViewManner now(view); now != std::exchange(manner, now)) occurrences.ChangeAll();
  if (occurrences.HasChanges()) {
    shown.BeginUpdate();
    occurrences.Update();
    // Before EndUpdate, which recycles the entries given back and may rethrow a node's failure;
    // the sections are then not followed in this call.
    frame.Tidy();
    shown.EndUpdate();
  }
  // Also without changes in the tree, since planes and camera move on their own.
  sections.Follow(view.GetCamera());
}

void TGxSceneWalk::View::Tell(void (TGxSceneViewObserver::*notice)(TGxGraphicsContext*)) {
  // A notice may add or remove observers, so the round runs over a copy and looks each one up
  // again before touching it. One added meanwhile is first told at the next notice.
  for (TGxSceneViewObserver* observer : std::vector(observers)) {
    const bool isStillThere = std::ranges::count(observers, observer) > 0;
    if (isStillThere && observer->IsActive()) (observer->*notice)(&view);
  }
}

TGxSceneWalk::TGxSceneWalk(RSeRef<TGxSceneNode> root, TGxGraphicsContext* view)
    : m_view(view ? std::make_unique<View>(root, *view) : nullptr) {}

TGxSceneWalk::~TGxSceneWalk() = default;

RSeRef<TGxSceneNode> TGxSceneWalk::Root() const { return m_view ? m_view->root : RSeRef<TGxSceneNode>(); }

void TGxSceneWalk::Frame() {
  if (!m_view) return;
  View& it = *m_view;
  if (it.isCallingNodes) return;
  const GCOpenFrame open(it.view);
  ++TGxDataUtil::s_frameCounter;
  it.view.GetDrawTarget()->SetCamera(it.view.GetCamera());
  it.Tell(&TGxSceneViewObserver::OnPreRenderScene);
  it.Update();
  const TGxWholeDepth deep(it.view.GetCamera(), it.shown.Boxes().Bounds());
  it.view.GetDrawTarget()->SetCamera(it.view.GetCamera());
  {
    const Held calling(it.isCallingNodes, true);
    const TGxRecorder::Frame calls(it.recorder);
    // Before culling, or a group found to draw only now would be missing from this frame.
    it.recorder.ProbeGroups();
    it.frame.Cull(it.realizer.Look());
    // Taking the flag clears it. A move noticed by the update of a pick or of Bounds stays noted
    // until a frame gets here.
    it.realizer.Realize(it.frame.InView(), it.sections.TakeHasMoved());
    it.frame.Draw();
  }
  // By now isCallingNodes is released, so observers that ask the walk get a full update.
  it.Tell(&TGxSceneViewObserver::OnRenderScene);
  it.Tell(&TGxSceneViewObserver::OnPostRenderScene);
}

BBox TGxSceneWalk::Bounds() {
  if (!m_view) return {};
  m_view->Tell(&TGxSceneViewObserver::OnPrepareBoundingBox);
  m_view->Update();
  return m_view->shown.Boxes().Bounds();
}

void TGxSceneWalk::Select(TGxSelectionContextBase* context) {
  if (!m_view || !context) return;
  m_view->Update();
  const TGxWholeDepth deep(m_view->view.GetCamera(), m_view->shown.Boxes().Bounds());
  // Held only after Update, which would return at once if it were already set.
  const Held calling(m_view->isCallingNodes, true);
  PickShown(m_view->shown, m_view->view, *context);
}

void TGxSceneWalk::LeaveOut(Test test) {
  if (m_view) m_view->occurrences.LeaveOut(std::move(test));
}

void TGxSceneWalk::SetMeshContext(IFxMeshContext* context) {
  if (m_view) m_view->recorder.SetMeshContext(context);
}

void TGxSceneWalk::AddObserver(TGxSceneViewObserver* observer) {
  if (m_view && observer) m_view->observers.push_back(observer);
}

void TGxSceneWalk::RemoveObserver(TGxSceneViewObserver* observer) {
  if (m_view) std::erase(m_view->observers, observer);
}
