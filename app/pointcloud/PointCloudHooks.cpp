// What the nodes of point clouds get from the application: their files, what picks want, and new frames.

#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/PointCloudPick.h"
#include "app/pointcloud/Redraws.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/platform/Files.h"
#include "host/pointcloud/capture/LVProjectFile.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <filesystem>
#include <map>

namespace {

using Base = KWxPointCloudBaseNode;

WString InFolderOf(const WString& path, const WString& name) {
  return path.substr(0, path.size() - UTxPath::FileName(path).size()) + name;
}

// The one that was attached comes first, unless it lay below the document, with which it moves; or the document is a
// copy, since one of its name lies beside that scan still. Empty when there is none in the other folders either.
WString Find(const PointCloudFile& file) {
  const WString name = UTxPath::FileName(file.path);
  std::vector<WString> places{file.path};
  const FWxSceneDoc* document = SVxDocUtil::DocumentOf(&file);
  if (const WString path = document ? document->GetPath() : WString(); !path.empty()) {
    const bool isCopy = UTx::DoesFileExist(InFolderOf(file.path, UTxPath::FileName(path)));
    places.insert(isCopy ? places.begin() : places.end(), InFolderOf(path, name));
    if (const std::size_t folder = file.path.find(u"/./"); folder != WString::npos)
      places.insert(places.begin(), InFolderOf(path, file.path.substr(folder + 3)));
  }
  for (const WString& folder : PointCloudFile::SearchFolders()) places.push_back(folder + name);
  const auto found = std::ranges::find_if(places, UTx::DoesFileExist);
  return found != places.end() ? *found : WString();
}

bool AreOneFile(const WString& a, const WString& b) {
  std::error_code isMissing;
  return std::filesystem::equivalent(ToNativePath(a), ToNativePath(b), isMissing);
}

// Of a file, and of the scans of a project.
std::vector<std::uint64_t> StampsOf(const WString& path) {
  std::vector<std::uint64_t> stamps{FileStamp(path)};
  LVProjectFile project;
  if (LVProjectFile::IsProjectPath(path)) project.Load(path);
  for (const LVScanInfo& scan : project.scans) {
    const auto file = std::filesystem::path(ToNativePath(path)).replace_filename(ToNativePath(scan.path));
    stamps.push_back(FileStamp(FromUtf8(file.string())));
  }
  return stamps;
}

template <class Node>
class PointCloudNodes : public Node::Extra {
  virtual void OnOtherSource(Node*) = 0;

  void CtorInit(Node* node, RSeRef<RSeIDed> holder) override {
    if (const auto* file = RSe::Cast<PointCloudFile>(holder.GetTarget())) node->SetSourceFileName(file->path);
  }

  void OnInitialize(Node* node, RSeRef<RSeIDed> holder) override {
    if (const auto* file = RSe::Cast<PointCloudFile>(holder.GetTarget())) m_stamps[node] = StampsOf(Find(*file));
  }
  void OnTerminate(Node* node, RSeRef<RSeIDed>) override { m_stamps.erase(node); }

  void RefreshData(Node* node, RSeRef<RSeIDed> holder) override {
    const auto* file = RSe::Cast<PointCloudFile>(holder.GetTarget());
    if (!file) return;
    const WString found = Find(*file);
    // Other releases may have spelled the name of the same file otherwise. To look at it is no edit.
    const WString stored = node->StoredFileName();
    const bool isOther = node->SetSourceFileName(stored, AreOneFile(stored, found) ? stored : found);
    node->SetMissingToday(found.empty());
    const std::vector<std::uint64_t> stamps = StampsOf(found);
    // Undo brings back what was made of the file as it was then.
    RSeTxnMgr::KeepValue(node, [=, this, other = m_stamps[node]]() mutable { std::swap(m_stamps[node], other); });
    const bool isNew = std::exchange(m_stamps[node], stamps) != stamps;
    if (!found.empty() && (isOther || isNew)) OnOtherSource(node);
  }

  bool IsSelected(const TGxScenePath&) override { return true; }  // a cloud is selected wherever it shows

  // --- Picking -------------------------------------------------------------------------------------------------------
  bool IsQualify(Node*, TGxSelectionContextBase* pick) override { return !pick->IsAreaPick(); }

  std::uint32_t GetFilterTypes(TGxSelectionContextBase* pick) override {
    const auto* own = dynamic_cast<PointCloudPick*>(pick);
    return own ? own->wanted : std::uint32_t{Base::ePCFilterPoint};
  }

  void SelectWhole(Node* node, TGxSelectionContextBase* pick) override {
    pick->TakeHit(new PointCloudHit(Base::ePCFilterWhole, node->BoundingBox(pick).Center()));
  }

  void SelectPoint(Node*, TGxSelectionContextBase* pick, const OlGePoint3d& point, const OlGePoint3d&) override {
    pick->TakeHit(new PointCloudHit(Base::ePCFilterPoint, pick->NetXform() * point));
  }

  void SelectPlane(Node*, TGxSelectionContextBase* pick, const OlGePlane& plane, const OlGePoint3d& point,
                   const BBox& extent) override {
    const OlGeMatrix3d& toWorld = pick->NetXform();
    const SmartPtr<PointCloudHit> hit = new PointCloudHit(Base::ePCFilterPlane, toWorld * point);
    hit->plane.set(toWorld * plane.origin(), toWorld * plane.normal());
    OlGePoint3d origin;
    OlGeVector3d u, v;
    plane.getCoordSystem(origin, u, v);
    const auto at = [&](const OlGePoint3d& x, const OlGePoint3d& y) { return toWorld * (origin + u * x.x + v * y.y); };
    hit->corners = {at(extent.min, extent.min), at(extent.max, extent.min), at(extent.max, extent.max),
                    at(extent.min, extent.max)};
    pick->TakeHit(hit);
  }

  std::map<const Node*, std::vector<std::uint64_t>> m_stamps;  // of what it shows
};

class OlderNodes : public PointCloudNodes<KWxPointCloudNode> {
  void OnOtherSource(KWxPointCloudNode* node) override { node->ProduceCroppedCache(); }
};

class CaptureNodes : public PointCloudNodes<KWxPointCloudZ7Node> {
  // An engine object keeps to the file that it has opened, or to none.
  void OnOtherSource(KWxPointCloudZ7Node* node) override { node->FreePointCloudZ7Engine(); }
  void InvalidateView(HWND window, bool, bool) override { Redraws::Get().Request(window); }
};

OlderNodes s_olderNodes;
CaptureNodes s_captureNodes;

}  // namespace
