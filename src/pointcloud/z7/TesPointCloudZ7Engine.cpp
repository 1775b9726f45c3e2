/*
 * Holds the open project and its query for one node, and keeps what is drawn in step with the
 * node's choices. The constructor fills the scan and region tables, hands over the crops and reads
 * the extents; SyncWithNode brings all this up to date when the node's time stamp differs.
 * Visibility is kept twice, in the attributes and in the query, so the setters look after both.
 * When the file does not open there is neither, and the setters return false.
 */
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

#include "host/platform/System.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

#include <algorithm>

namespace {

constexpr const char16_t* c_noRegion = u"0";

}  // namespace

TesPointCloudZ7Engine::TesPointCloudZ7Engine(RSeRef<KWxPointCloudZ7Node> node)
    : m_node(node), m_data(new ILVData(node->SourceFileName(true))) {
  if (!m_data->isOpen()) return;
  m_dataTimeStamp = node->GetDataTimeStamp();
  m_query = m_data->createQuery();
  m_attributes.reset(new KWxPointCloudAttributes(m_query.get(), node));
  m_attributes->AddRef();
  m_observer.reset(new KWxPointCloudQueryThreadObserer(node, GetTickCount(), m_query.get()));
  m_observer->AddRef();
  m_query->SetQueryObserver(m_observer->GetQueryObserver());
  m_geometry = std::make_unique<GRxGeometryResource>();

  m_hasScans = m_data->getScanCount() > 0;
  // Query and observer stay in place without scans; only tables, crops and extents are left out.
  if (!m_hasScans) return;
  FillScanTable();
  if (!node->IsIndividualScan()) FillRegionTable();  // before the extents, which leave out what is hidden
  m_query->ResetQuery();
  HandOverCrops();
  ReadExtents();
}

// The query's thread may be inside the observer until EndQuery has returned.
TesPointCloudZ7Engine::~TesPointCloudZ7Engine() {
  // Without a query none of the members used below was made.
  if (!m_query) return;
  m_geometry->SetRenderGeometry(nullptr);
  m_observer->Silence();
  m_query->ResetQuery();
  m_query->EndQuery();
}

void TesPointCloudZ7Engine::SetNode(RSeRef<KWxPointCloudZ7Node> node) {
  m_node = node;
  // The observer is given its node separately and would otherwise stay with the old one.
  if (m_observer) m_observer->SetNode(node);
}

void TesPointCloudZ7Engine::FillScanTable() {
  for (std::int32_t i = 0; const LVScanInfo* scan = m_data->getScanInfo(i); ++i) {
    bool visible = scan->visible;
    // Replaces the project's value only where the node has a choice.
    m_node->GetScanOverrideVisibility(scan->id.c_str(), visible);
    m_attributes->SetScanEntry({scan->id, scan->highlight, visible});
    m_query->SetScanVisibility(scan->id, visible);
  }
}

void TesPointCloudZ7Engine::FillRegionTable() {
  bool visible = true;
  // Null asks for the choice of the null guid, whose slot is 0; without one it stays visible.
  m_node->GetRegionOverrideVisibility(nullptr, visible);
  m_attributes->SetRegionSlot(0, c_noRegion, PointColorBytes(KWxPointCloudZ7Node::SelectionColor()), visible);
  m_query->SetRegionVisibility(c_noRegion, visible);

  for (std::int32_t i = 0; const LVRegionInfo* region = m_data->getRegionInfoAt(i); ++i) {
    if (!region->valid) continue;
    visible = region->visible;
    m_node->GetRegionOverrideVisibility(region->id.c_str(), visible);
    m_attributes->SetRegionSlot(region->slot, region->id, {region->blue, region->green, region->red}, visible);
    m_query->SetRegionVisibility(region->id, visible);
  }
}

// The filter stays with the query when the crops are gone, and then keeps everything.
void TesPointCloudZ7Engine::HandOverCrops() {
  if (m_node.HasTarget() && m_node->IsSpatialFilterEnabled()) m_query->SetSpatialFilter(m_attributes->SpatialFilter());
}

void TesPointCloudZ7Engine::ReadExtents() {
  m_extents = BoxOf(m_query->MeasureExtents());
  // Until the query has measured them, the extents count as too wide, and TakeExtents replaces
  // them later.
  m_areExtentsWide = !m_query->AreExtentsMeasured();
}

bool TesPointCloudZ7Engine::TakeExtents() {
  // True once per measurement, when the wide extents have been replaced, so a caller can tell that
  // they changed.
  if (!m_areExtentsWide || !m_query->AreExtentsMeasured()) return false;
  m_extents = Extents();
  m_areExtentsWide = false;
  return true;
}

void TesPointCloudZ7Engine::SyncWithNode() {
  if (!m_query || !m_node.HasTarget() || m_node->GetDataTimeStamp() == m_dataTimeStamp) return;
  // Stored first, so a nested call would find equal stamps and return.
  m_dataTimeStamp = m_node->GetDataTimeStamp();
  m_node->SyncAllRegionScanVisibility();
  m_query->ResetQuery();
  HandOverCrops();
  m_query->RealizeViews();
  ReadExtents();
}

std::optional<std::uint8_t> TesPointCloudZ7Engine::FindRegionSlot(const UTxGUID& region) const {
  if (!m_attributes) return {};
  return region.IsNull() ? 0 : m_attributes->FindRegionSlot(LVIdOf(region));
}

static bool HasRegion(const ILVData& data, const WString& id) {
  for (std::int32_t i = 0; const LVRegionInfo* region = data.getRegionInfoAt(i); ++i)
    if (region->valid && LVIsSameName(region->id, id)) return true;
  return false;
}

// Only the first regions have slots, and so colours of their own.
bool TesPointCloudZ7Engine::SetRegionStatus(const UTxGUID& region, KWxPointCloudAttributes::ERegionStatus status) {
  if (!m_attributes) return false;
  const WString id = region.IsNull() ? WString(c_noRegion) : LVIdOf(region);
  // A region without a slot has no status to store; if the project has it, the query still shows
  // or hides it. The null guid always finds slot 0, so HasRegion is never asked for it.
  if (const std::optional<std::uint8_t> slot = FindRegionSlot(region)) m_attributes->SetRegionStatus(*slot, status);
  else if (!HasRegion(*m_data, id)) return false;
  // Highlighted counts as visible, so highlighting a hidden region shows it.
  m_query->SetRegionVisibility(id, status != KWxPointCloudAttributes::Hidden);
  return true;
}

bool TesPointCloudZ7Engine::SetRegionRenderVisibility(const UTxGUID& region, bool visible) {
  return SetRegionStatus(region, visible ? KWxPointCloudAttributes::Visible : KWxPointCloudAttributes::Hidden);
}

KWxPointCloudAttributes::ScanEntry* TesPointCloudZ7Engine::FindScanEntry(const UTxGUID& scan) const {
  return m_attributes ? m_attributes->FindScanEntry(LVIdOf(scan)) : nullptr;
}

bool TesPointCloudZ7Engine::SetScanRenderVisibility(const UTxGUID& scan, bool visible) {
  if (!m_attributes) return false;
  KWxPointCloudAttributes::ScanEntry* entry = FindScanEntry(scan);
  if (!entry) return !visible;  // what is not there is hidden
  // The query hears only of real changes: exchange stores the new value and returns the old one to
  // compare.
  if (std::exchange(entry->visible, visible) != visible) m_query->SetScanVisibility(entry->id, visible);
  return true;
}

TGxScenePath* TesPointCloudZ7Engine::FindOrAddScenePath(const TGxScenePath& path) {
  // Equal paths share one stored copy, which belongs to the engine.
  const auto known = std::ranges::find(m_scenePaths, path);
  return known != m_scenePaths.end() ? &*known : &m_scenePaths.emplace_back(path);
}
