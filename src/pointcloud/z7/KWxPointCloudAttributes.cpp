/*
 * Keeps the display settings of a Z7 point cloud and answers questions about them: colors, detail,
 * point budget, speed of navigation, clip corners, scans and regions. Scan and region settings are
 * stored by their setters and looked up again by id or slot, while others are worked out from the
 * node when asked for. The node may be gone by then, so the methods that read from it test for it
 * first and have a fallback. The object counts its users and deletes itself with the last Release.
 */
#include "pointcloud/z7/KWxPointCloudAttributes.h"

#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "pointcloud/base/Saturated.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

#include <algorithm>

namespace {

// The values do not rise with speed, as Middling is the highest, so they can be tested for
// equality but not compared by size.
enum ENavigationLevel : std::uint32_t { AtRest = 0, Slow = 1, VerySlow = 2, Fast = 3, VeryFast = 4, Middling = 5 };

ENavigationLevel NavigationLevelOf(const TGxGraphicsContext* view) {
  if (!view || !view->GetIsAnimating()) return AtRest;
  const double wanted = DisplayPreferences().GetMinFrameRate() * 0.5;  // frames a second
  if (wanted < 0.001) return Middling;
  // The limits are at least 10 and at most 4 frames a second. A minimum rate of 20 makes wanted
  // 10, fast 10 and slow 4: below 2 is VerySlow, from there to below 4 Slow, up to 10 Middling, up
  // to 20 Fast, and above that VeryFast.
  const double fast = std::max(10.0, wanted), slow = std::min(4.0, wanted);
  // The draw time is in milliseconds. One that is not positive counts as 1,000 frames a second.
  const double rate = view->GetLastDrawTime() > 0 ? 1000.0 / view->GetLastDrawTime() : 1000.0;
  if (rate < slow) return rate < slow * 0.5 ? VerySlow : Slow;
  if (rate > fast) return rate > fast * 2 ? VeryFast : Fast;
  return Middling;
}

}  // namespace

KWxPointCloudAttributes::KWxPointCloudAttributes(ALVQuery* query, RSeRef<KWxPointCloudZ7Node> node)
    : m_query(query), m_node(node), m_filter(node) {
  if (query) {
    const LVBox extents = query->GetData()->extents();
    const auto [x0, y0, z0] = extents.getMin();
    const auto [x1, y1, z1] = extents.getMax();
    // Goes round the face at the lowest z, then round the one at the highest. SetClipCorners lists
    // a preview's corners in the same pattern, close face first, so an index means a matching
    // corner in both.
    m_extentsCorners = {{{x0, y0, z0},
                         {x1, y0, z0},
                         {x1, y1, z0},
                         {x0, y1, z0},  //
                         {x0, y0, z1},
                         {x1, y0, z1},
                         {x1, y1, z1},
                         {x0, y1, z1}}};
  }
  // Has to follow the filling of m_extentsCorners, which SetClipCorners copies when the preview is
  // empty.
  SetClipCorners({});
}

KWxPointCloudAttributes::~KWxPointCloudAttributes() {
  if (!m_query) return;
  m_query->ResetQuery();
  m_query->SetSpatialFilter(nullptr);  // it may be ours, and the query may live on
}

void KWxPointCloudAttributes::Release() {
  // A count that is already 0 is left alone. After the last release the object no longer exists,
  // so the caller must drop its pointer.
  if (m_count > 0 && --m_count == 0) delete this;
}

// --- Style and amount ------------------------------------------------------------------------------------------------

GRxPointCloudStyle& KWxPointCloudAttributes::GetStyle() {
  // Set anew on each call, so the style follows a change of the selection color.
  m_style.SetColor(KWxPointCloudZ7Node::SelectionColor());
  return m_style;
}

void KWxPointCloudAttributes::GetSelectionColor(GRxColor& color) { color = KWxPointCloudZ7Node::SelectionColor(); }

std::uint32_t KWxPointCloudAttributes::GetLevelOfDetail() {
  constexpr std::int32_t c_coarsest = 10;
  const auto reduction = static_cast<std::int32_t>(m_node.HasTarget() ? m_node->GetLODReduction() : 0);
  // A reduction of 0 gives 10, one of 3 gives 7, and anything from 10 up gives 0. Negative values
  // count as 0.
  return c_coarsest - std::clamp(reduction, 0, c_coarsest);
}

std::uint32_t KWxPointCloudAttributes::GetPointBudget() {
  if (!m_node.HasTarget()) return 10'000'000;
  // The total is a double and is capped to 32 bits before the comparison: 5,000,000,000 becomes
  // 4,294,967,295 instead of overflowing.
  return std::min(m_node->GetMaxLoadedPoints(), Saturated<std::uint32_t>(m_node->GetTotalPoints()));
}

void KWxPointCloudAttributes::SetNavigationLevel(const TGxGraphicsContext* view) {
  m_navigationLevel = NavigationLevelOf(view);
}

// --- The crop that is being placed -----------------------------------------------------------------------------------

bool KWxPointCloudAttributes::IsPreviewKeepOutside() {
  return m_node.HasTarget() && !m_node->GetCropBox(true).IsRemoveOutside();
}

OlGeVector3d KWxPointCloudAttributes::GetClipCorner(std::uint32_t corner) {
  return corner < m_clipCorners.size() ? m_clipCorners[corner] : OlGeVector3d();
}

void KWxPointCloudAttributes::SetClipCorners(const KWxPointCloudCropFrustum& preview) {
  const std::array corners{preview.BottomLeftClose(), preview.BottomRightClose(), preview.TopRightClose(),
                           preview.TopLeftClose(),    preview.BottomLeftFar(),    preview.BottomRightFar(),
                           preview.TopRightFar(),     preview.TopLeftFar()};
  std::ranges::transform(preview.IsEmpty() ? m_extentsCorners : corners, m_clipCorners.begin(), &OlGePoint3d::asVector);
}

// --- Scans and regions -----------------------------------------------------------------------------------------------

KWxPointCloudAttributes::ScanEntry* KWxPointCloudAttributes::FindScanEntry(UTxLiteralStr id) {
  const auto entry = std::ranges::find_if(m_scans, [&](const ScanEntry& scan) { return LVIsSameName(scan.id, id); });
  // Points into m_scans, so it should not be kept beyond the next change to that list.
  return entry == m_scans.end() ? nullptr : &*entry;
}

void KWxPointCloudAttributes::SetScanEntry(const ScanEntry& entry) {
  // A known id has its entry overwritten in place, so setting a scan twice does not add it twice.
  if (ScanEntry* known = FindScanEntry(entry.id)) *known = entry;
  else m_scans.push_back(entry);
}

std::uint32_t KWxPointCloudAttributes::GetScanHighlight(const char16_t* scan) {
  const ScanEntry* entry = scan ? FindScanEntry(scan) : nullptr;
  return entry ? entry->highlight : 0;
}

std::optional<std::uint8_t> KWxPointCloudAttributes::FindRegionSlot(UTxLiteralStr id) const {
  // The slot has 8 bits, so c_regionSlots must fit in them too, or the loop would not end. With
  // equal ids the lowest slot wins.
  for (std::uint8_t slot = 0; slot < c_regionSlots; ++slot)
    if (LVIsSameName(m_regionIds[slot], id)) return slot;
  return {};
}

void KWxPointCloudAttributes::SetRegionSlot(std::uint32_t slot, const WString& id, GRxColorBGRA32 color, bool visible) {
  if (slot >= c_regionSlots) return;
  // Alpha carries the slot's status here, not its opacity, so whatever alpha the caller passed is
  // replaced.
  color.alpha = visible ? Visible : Hidden;
  m_regionIds[slot] = id;
  m_regionColors[slot] = color;
}

GRxColorBGRA32 KWxPointCloudAttributes::GetRegionSlotColor(std::uint8_t slot) {
  if (slot >= c_regionSlots) return {};
  // Slot 0 shows the current selection color, whatever color SetRegionSlot stored for it.
  GRxColorBGRA32 color = slot == 0 ? PointColorBytes(KWxPointCloudZ7Node::SelectionColor()) : m_regionColors[slot];
  color.alpha = StatusOf(slot);
  return color;
}

const WString KWxPointCloudAttributes::GetRegionSlotName(std::uint8_t slot) {
  return slot < c_regionSlots ? m_regionIds[slot] : WString();
}
