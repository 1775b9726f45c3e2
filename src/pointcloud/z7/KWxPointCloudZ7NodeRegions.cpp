// The regions and scans of a project: what they are, and which of them show.

#include "pointcloud/z7/KWxPointCloudZ7Node.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

#include <algorithm>

namespace {

using Visibilities = std::map<UTxGUID, bool>;

// Empty for a null or unreadable id, which then matches no choice and no scan.
std::optional<UTxGUID> GuidOf(const char16_t* id) {
  UTxGUID guid;
  if (!KWxPointCloudZ7Node::Z7Guid2UTxGuid(id, guid)) return {};
  return guid;
}

// Leaves visible as it was when nothing was chosen, so callers put the default there first and may
// ignore the result.
bool TakeChoice(const Visibilities& chosen, const std::optional<UTxGUID>& guid, bool& visible) {
  const auto choice = guid ? chosen.find(*guid) : chosen.end();
  if (choice != chosen.end()) visible = choice->second;
  return choice != chosen.end();
}

// A null info gives false. The name is written only after the guid could be read.
template <class Info>
bool Describe(const Info* info, UTxGUID& guid, WString& name) {
  if (!info || !KWxPointCloudZ7Node::Z7Guid2UTxGuid(info->id.c_str(), guid)) return false;
  name = info->name;
  return true;
}

// getScanInfo gives null past the last scan, which ends the loop.
const LVScanInfo* FindScan(const ILVData& data, const UTxGUID& guid) {
  for (std::int32_t i = 0; const LVScanInfo* scan = data.getScanInfo(i); ++i)
    if (GuidOf(scan->id.c_str()) == guid) return scan;
  return nullptr;
}

// As the project has them.
Visibilities ScanDefaults(const ILVData& data) {
  // Scans whose ids cannot be read get no entry; of two with the same guid the later one counts.
  Visibilities scans;
  for (std::int32_t i = 0; const LVScanInfo* scan = data.getScanInfo(i); ++i)
    if (const auto guid = GuidOf(scan->id.c_str())) scans[*guid] = scan->visible;
  return scans;
}

Visibilities RegionDefaults(const ILVData& data) {
  Visibilities regions;
  for (std::int32_t i = 0; const LVRegionInfo* region = data.getRegionInfoAt(i); ++i)
    if (const auto guid = GuidOf(region->id.c_str()); guid && region->valid) regions[*guid] = region->visible;
  // The null guid stands for the engine's slot 0 and is added by hand, visible unless a choice
  // says otherwise. So this map is never empty.
  regions[UTxGUID()] = true;
  return regions;
}

}  // namespace

bool KWxPointCloudZ7Node::Z7Guid2UTxGuid(const char16_t* text, UTxGUID& guid) {
  if (!text) return false;
  WString registryText = text;
  // Ids with underscores are read as the registry form, which has hyphens.
  std::ranges::replace(registryText, u'_', u'-');
  return UTxGUID::FromText(registryText, guid);
}

bool KWxPointCloudZ7Node::UTxGuid2Z7Guid(const UTxGUID& guid, char16_t* buffer, std::uint32_t size) {
  const WString text = LVIdOf(guid);
  // The terminator needs a place too: 36 characters take a size of 37. On failure the buffer is
  // left alone, otherwise the rest of it is filled with zeros.
  if (!buffer || text.size() >= size) return false;
  std::fill(std::ranges::copy(text, buffer).out, buffer + size, u'\0');
  return true;
}

// --- Regions ---------------------------------------------------------------------------------------------------------

std::int32_t KWxPointCloudZ7Node::GetRegionCount() { return GetPointCloudZ7Engine()->Data().getRegionCount(); }

bool KWxPointCloudZ7Node::GetRegionInfo(std::int32_t index, UTxGUID& guid, WString& name) {
  return Describe(GetPointCloudZ7Engine()->Data().getRegionInfoAt(index), guid, name);
}

bool KWxPointCloudZ7Node::GetRegionColor(const UTxGUID& region, GRxColor& color) {
  // The null guid gets the selection colour, made opaque, as its slot 0 does in the engine's
  // region table.
  if (region.IsNull()) {
    color = SelectionColor();
    color.alpha = 1;
    return true;
  }
  const TesPointCloudZ7Engine& engine = *GetPointCloudZ7Engine();
  const std::optional<std::uint8_t> slot = engine.FindRegionSlot(region);
  // Slot 0 belongs to the null guid, so slot 1 is the region at index 0.
  const LVRegionInfo* info = slot ? engine.Data().getRegionInfoAt(*slot - 1) : nullptr;
  if (info) color = {info->red / 255.0f, info->green / 255.0f, info->blue / 255.0f, 1};
  return info != nullptr;
}

bool KWxPointCloudZ7Node::IsRegionVisible(const UTxGUID& region, bool& visible) {
  const TesPointCloudZ7Engine& engine = *GetPointCloudZ7Engine();
  const std::optional<std::uint8_t> slot = engine.FindRegionSlot(region);
  if (!slot) return false;
  visible = engine.Attributes()->IsRegionSlotVisible(*slot);
  // A stored choice outranks what is rendered, so a change of the render status alone does not
  // show here once there is a choice.
  TakeChoice(m_regionVisibilities, region, visible);
  return true;
}

bool KWxPointCloudZ7Node::SetRegionVisible(const UTxGUID& region, bool visible) {
  // Handed over before the map changes, so that Keep sees the old choices.
  RSeTxnMgr::Keep(this, m_regionVisibilities);
  // Stored even if the engine does not know the region; the result tells only of the engine.
  m_regionVisibilities[region] = visible;
  return SetRegionVisibleRenderStatus(region, visible);
}

// Changes what is drawn but not the stored choice, so the next sync brings back the choice or the
// project's default.
bool KWxPointCloudZ7Node::SetRegionVisibleRenderStatus(const UTxGUID& region, bool visible) {
  return GetPointCloudZ7Engine()->SetRegionRenderVisibility(region, visible);
}

bool KWxPointCloudZ7Node::SetRegionHighlightRenderStatus(const UTxGUID& region) {
  TesPointCloudZ7Engine& engine = *GetPointCloudZ7Engine();
  // SetRegionStatus also accepts regions without a slot, which have no status to highlight; asking
  // for the slot first refuses them.
  return engine.FindRegionSlot(region) && engine.SetRegionStatus(region, KWxPointCloudAttributes::Highlighted);
}

bool KWxPointCloudZ7Node::GetRegionOverrideVisibility(const char16_t* id, bool& visible) const {
  // A null id means the null guid, as the engine passes it for slot 0. An unreadable one matches
  // nothing.
  return TakeChoice(m_regionVisibilities, id ? GuidOf(id) : UTxGUID(), visible);
}

// --- Scans -----------------------------------------------------------------------------------------------------------

std::int32_t KWxPointCloudZ7Node::getScanCount() { return GetPointCloudZ7Engine()->Data().getScanCount(); }

bool KWxPointCloudZ7Node::GetScanInfo(std::int32_t index, UTxGUID& guid, WString& name) {
  return Describe(GetPointCloudZ7Engine()->Data().getScanInfo(index), guid, name);
}

bool KWxPointCloudZ7Node::GetScanFullFileName(const UTxGUID& scan, WString& path) {
  const LVScanInfo* info = FindScan(GetPointCloudZ7Engine()->Data(), scan);
  if (info) path = info->path;
  return info != nullptr;
}

bool KWxPointCloudZ7Node::GetScanOrigin(const UTxGUID& scan, OlGePoint3d& origin) {
  const LVScanInfo* info = FindScan(GetPointCloudZ7Engine()->Data(), scan);
  if (info) origin = {info->origin[0], info->origin[1], info->origin[2]};
  return info != nullptr;
}

bool KWxPointCloudZ7Node::IsScanVisible(const UTxGUID& scan, bool& visible) {
  const KWxPointCloudAttributes::ScanEntry* entry = GetPointCloudZ7Engine()->FindScanEntry(scan);
  if (!entry) return false;
  visible = entry->visible;
  TakeChoice(m_scanVisibilities, scan, visible);
  return true;
}

bool KWxPointCloudZ7Node::SetScanVisible(const UTxGUID& scan, bool visible) {
  // The map alone changes nothing drawn, so Keep is also given a way to apply it to the engine
  // again.
  RSeTxnMgr::Keep(this, m_scanVisibilities, [this] { ShowScansAsChosen(); });
  m_scanVisibilities[scan] = visible;
  return SetScanVisibleRenderStatus(scan, visible);
}

bool KWxPointCloudZ7Node::SetScanVisibleRenderStatus(const UTxGUID& scan, bool visible) {
  // Showing or hiding a scan ends its highlight.
  SetScanHighlightRenderStatus(scan, false);
  return GetPointCloudZ7Engine()->SetScanRenderVisibility(scan, visible);
}

bool KWxPointCloudZ7Node::SetScanHighlightRenderStatus(const UTxGUID& scan, bool highlight) {
  KWxPointCloudAttributes::ScanEntry* entry = GetPointCloudZ7Engine()->FindScanEntry(scan);
  if (entry) entry->highlight = highlight;
  return entry != nullptr;
}

bool KWxPointCloudZ7Node::GetScanOverrideVisibility(const char16_t* id, bool& visible) const {
  return TakeChoice(m_scanVisibilities, id ? GuidOf(id) : UTxGUID(), visible);
}

// --- All of them -----------------------------------------------------------------------------------------------------

void KWxPointCloudZ7Node::InitDefaultRegionScanVisibility() {
  if (IsIndividualScan()) return;
  // The file is opened here on its own, so the node's engine is not needed.
  const LVAutoPtr<ILVData> data(new ILVData(SourceFileName(true)));
  m_scanVisibilities = ScanDefaults(*data);
  // RegionDefaults always adds the null guid, so a file that did not open gets an empty map
  // instead.
  m_regionVisibilities = data->isOpen() ? RegionDefaults(*data) : Visibilities();
}

void KWxPointCloudZ7Node::SyncAllRegionScanVisibility() {
  SyncAllRegionVisiblity();
  SyncAllScanVisiblity();
}

void KWxPointCloudZ7Node::SyncAllRegionVisiblity() {
  if (!m_engine) return;
  // The pair is copied, so a choice can replace the default before it goes to the engine.
  for (auto [region, visible] : RegionDefaults(m_engine->Data())) {
    TakeChoice(m_regionVisibilities, region, visible);
    m_engine->SetRegionRenderVisibility(region, visible);
  }
}

// What only the view hides of a single file stays hidden.
void KWxPointCloudZ7Node::SyncAllScanVisiblity() {
  // ShowScansAsChosen is false without an engine or scans, and then no views are realized.
  if (!IsIndividualScan() && ShowScansAsChosen()) RealizeScanViews();
}

bool KWxPointCloudZ7Node::ShowScansAsChosen() {
  if (!m_engine) return false;
  const Visibilities scans = ScanDefaults(m_engine->Data());
  for (auto [scan, visible] : scans) {
    TakeChoice(m_scanVisibilities, scan, visible);
    m_engine->SetScanRenderVisibility(scan, visible);
  }
  // Tells that there were scans, not that one of them changed.
  return !scans.empty();
}
