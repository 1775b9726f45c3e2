/*
 * Keeps what is in view as a list in the order of the tree, and draws from it. Cull first marks
 * what has changed, then searches the box index if the camera has moved, then takes out what has
 * left and merges in what has come. What leaves is at first only marked by isInView, and isListed
 * tells whether it still has a place in the list or among the arrivals.
 */
#include "host/scene/walk/TGxFrameList.h"

#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>

namespace {

constexpr double c_margin = 32;  // pixels: markers and thick lines reach beyond their boxes

bool HasBeenAimed(GRxCamera camera) {
  const GRxCamera unaimed;
  double nearZ, farZ;
  unaimed.GetDepthLimits(nearZ, farZ);
  // The camera is a copy, so the view's own keeps its depth limits. With those of an unaimed
  // camera put in, they cannot make the projections differ.
  camera.SetDepthLimits(nearZ, farZ);  // the walk's own
  return !(camera.GetViewingMatrix() == unaimed.GetViewingMatrix()) ||
         !(camera.GetProjectionMatrix() == unaimed.GetProjectionMatrix());
}

// What lies behind the window, at any depth. A view whose camera nobody has set is no picture, and gets everything.
TGxVolume VolumeSeen(const TGxGraphicsContext& view) {
  const GRxCamera& camera = view.GetCamera();
  const CRect viewport = view.GetDrawTarget()->GetViewport();
  double left, right, bottom, top;
  camera.GetFieldOfView(left, right, bottom, top);
  const bool isPerspective = camera.GetProjectionType() == GRxCamera::Perspective;
  // The distance is a divisor for the slant below, so a perspective camera needs one above 0.
  const bool hasWindow = left < right && bottom < top && (!isPerspective || camera.GetDistance() > 0);
  if (!hasWindow || viewport.IsEmpty() || !HasBeenAimed(camera)) return {};

  const OlGeMatrix3d toEye = camera.GetViewingMatrix();
  const auto axis = [&](int row) { return OlGeVector3d(toEye(row, 0), toEye(row, 1), toEye(row, 2)); };
  TGxFrustumContext frustum;
  const auto addSide = [&](const OlGeVector3d& inwards, double offset) {
    // In perspective the side is tilted to pass through the eye. With left at -5 and a distance of
    // 10, the normal is (1, 0, -0.5) in the eye's axes, and the plane holds both (-5, 0, 0) and
    // the eye at (0, 0, 10), seen from the target.
    const OlGeVector3d slant = isPerspective ? axis(2) * (offset / camera.GetDistance()) : OlGeVector3d();
    frustum.AddPlane(camera.GetTarget() + inwards * offset, inwards + slant);
  };
  // A window 10 units wide on 1000 pixels is widened by 0.32 on each side.
  const double aside = c_margin * (right - left) / viewport.Width();
  const double above = c_margin * (top - bottom) / viewport.Height();
  addSide(axis(0), left - aside);
  // The normal points the other way here, so the right edge changes its sign, while the margin is
  // still subtracted to move the plane outwards.
  addSide(-axis(0), -right - aside);
  addSide(axis(1), bottom - above);
  addSide(-axis(1), -top - above);
  return TGxVolume(frustum);
}

bool IsBefore(const TGxShown* a, const TGxShown* b) { return a->occurrence->IsBefore(*b->occurrence); }

}  // namespace

// --- Culling ---------------------------------------------------------------------------------------------------------

void TGxFrameList::Tidy() {
  m_hasUnseen |= m_shown.TakeHasLost();
  if (!std::exchange(m_hasUnseen, false)) return;
  // Clearing isListed along with the place lets See add the thing again later.
  std::erase_if(m_inView, [](TGxShown* shown) { return !(shown->isListed = shown->isInView); });
}

void TGxFrameList::Cull(bool hasCameraMoved) {
  const bool isFirst = std::exchange(m_isFirst, false);
  if (hasCameraMoved || isFirst) m_volume = VolumeSeen(m_view);
  for (TGxShown* shown : m_shown.TakeChanged()) {
    if (!shown->occurrence) continue;
    if (!shown->isIdle && (shown->isEverywhere || m_volume.Holds(m_shown.BoxOf(*shown)))) {
      See(*shown);
      m_realizer.Add(*shown);
    } else {
      m_hasUnseen |= std::exchange(shown->isInView, false);
      // Something that could be drawn lies outside, so the next search must not take its short way
      // out.
      m_seesAll &= shown->isIdle;
    }
  }
  if (hasCameraMoved && !isFirst) Search();  // at first all have changed
  Tidy();
  MergeArrivals();
}

// Turning a model that is in view as a whole takes no search.
void TGxFrameList::Search() {
  ++m_culling;
  const bool seesAll = m_volume.Holds(m_shown.Boxes().Bounds()) == TGxVolume::Whole;
  // Both the former and the present view must hold everything. If only the present one does, what
  // was outside before still has to be found and listed.
  if (std::exchange(m_seesAll, seesAll) && seesAll) return;
  m_found.clear();
  m_shown.Boxes().Within(m_volume, m_found);
  for (const std::uint32_t number : m_found) {
    TGxShown& shown = m_shown.At(number);
    // The number of the search serves as the mark, so marks of earlier searches need no clearing.
    shown.seenIn = m_culling;
    if (!shown.isInView && !shown.isIdle) See(shown);
  }
  TakeOutUnseen();
}

void TGxFrameList::See(TGxShown& shown) {
  // One that has left but was not yet taken out still has its place, and must not get a second
  // one.
  if (!shown.isListed) m_arrivals.push_back(&shown);
  shown.isListed = shown.isInView = true;
}

void TGxFrameList::TakeOutUnseen() {
  const auto isUnseen = [this](TGxShown* shown) {
    // What shows everywhere stays whether or not its box was found.
    if (shown->isInView && (shown->seenIn == m_culling || shown->isEverywhere)) return false;
    shown->isInView = shown->isListed = false;
    return true;
  };
  std::erase_if(m_inView, isUnseen);
  std::erase_if(m_arrivals, isUnseen);
}

// Comparing two occurrences is dear and moving pointers is not: the place of each is looked up, from the last one on.
void TGxFrameList::MergeArrivals() {
  if (!std::ranges::is_sorted(m_arrivals, IsBefore)) std::ranges::sort(m_arrivals, IsBefore);
  const std::size_t former = m_inView.size();
  m_inView.resize(former + m_arrivals.size());
  // The merge runs from the back, so nothing is overwritten before it has moved. With A, C, E in
  // view and B, D arriving, E moves to the fifth place and D goes before it, then C moves to the
  // third and B to the second; A stays. The search ends at unmoved, so it does not meet the null
  // pointers that resize has added.
  auto unmoved = m_inView.begin() + static_cast<std::ptrdiff_t>(former), filled = m_inView.end();
  for (; !m_arrivals.empty(); m_arrivals.pop_back()) {
    const auto place = std::upper_bound(m_inView.begin(), unmoved, m_arrivals.back(), IsBefore);
    filled = std::move_backward(place, std::exchange(unmoved, place), filled);
    *--filled = m_arrivals.back();
  }
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

// The lines of a line drawing hide behind the faces of all nodes, so these come first, for their depth alone.
void TGxFrameList::Draw() {
  if (m_view.IsRenderStyleOn(TGxRenderStyle::Faces) && !m_view.IsRenderStyleOn(TGxRenderStyle::Shaded)) {
    // The state ends with this block, so the second pass draws with the target's former settings.
    const GRxPushedState state(m_view.GetDrawTarget());
    m_view.GetDrawTarget()->SetDrawTo(GRxDrawTo::DepthOfFacesOnly);
    DrawOnce();
  }
  DrawOnce();
}

void TGxFrameList::DrawOnce() {
  GRxDrawTarget& target = *m_view.GetDrawTarget();
  for (TGxShown* shown : m_inView) {
    // The list may still hold things that have left the view since it was last tidied.
    if (!shown->isInView) continue;
    switch (shown->way) {
      case TGxShown::ByMovedList:
        target.DrawMovedList(shown->list, shown->movement);
        if (shown->caps) target.DrawMovedList(shown->caps, shown->movement);
        break;
      case TGxShown::ByList:
        target.DrawList(shown->list);
        if (shown->caps) target.DrawList(shown->caps);
        break;
      case TGxShown::ByRender:
        m_recorder.Render(*shown);
        break;
      case TGxShown::NotAtAll:
        break;
    }
  }
}
