#include "app/pointcloud/PointCloud.h"

#include "app/model/Document.h"
#include "app/model/Features.h"
#include "app/model/Part.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"
#include "host/utility/UTx.h"
#include "pointcloud/KWxPointCloudUtil.h"

#include <filesystem>

template <>
struct RSeRow<PointCloudFile> {
  using File = PointCloudFile;
  using Parent = RDxPointCloudHolder;
  static constexpr UTxLiteralStr name = u"PointCloudFile";
  static constexpr std::tuple fields{RSeField(&File::path).StoredAs(&File::StoredPath)};
  static constexpr auto Load = &File::Load;
  static constexpr auto Clone = &File::Clone;
};
RSE_REGISTER(PointCloudFile)

// Older releases would lose the path over a further field. So a scan that lay beside its document is stored as
// "folder/./scan.pts", which they open like any other.
WString PointCloudFile::StoredPath() const {
  const std::size_t name = path.size() - UTxPath::FileName(path).size();
  return wasBeside ? path.substr(0, name) + u"./" + path.substr(name) : path;
}

void PointCloudFile::Load(RSeStream&) {
  const WString name = UTxPath::FileName(path);
  wasBeside = path.ends_with(u"/./" + name);
  if (wasBeside) path.erase(path.size() - name.size() - 2, 2);
}

UTxResult PointCloudFile::Clone(PointCloudFile* target, RSeCloneCommander*) {
  target->wasBeside = wasBeside;
  return {};
}

std::vector<WString>& PointCloudFile::SearchFolders() {
  static std::vector<WString> folders;
  return folders;
}

// Refreshes a cloud once a change of it has been taken back, or made again. Transactions go through their steps in
// either direction, so one of these stands before the change and one behind it.
class PointCloud::Refresher : public RSeTxnBulletin {
 public:
  Refresher(const PointCloud& cloud, bool isBehind)
      : RSeTxnBulletin(nullptr, cloud.m_node.GetTargetSegment(), 0, 0, false), m_cloud(cloud), m_isBehind(isBehind) {}

  void Abort() override { Undo(); }
  void Undo() override { RefreshIf(!m_isBehind); }
  void Redo() override { RefreshIf(m_isBehind); }

 private:
  void RefreshIf(bool isLastStep) {
    if (isLastStep && m_cloud.m_node.HasTarget()) m_cloud.Refresh();
  }

  PointCloud m_cloud;
  bool m_isBehind;
};

void PointCloud::Change(const std::function<void()>& change) {
  new Refresher(*this, false);
  change();
  Refresh();
  new Refresher(*this, true);
}

static RSeRef<KWxComponentNode> ComponentOf(Document& document) {
  if (document.SceneDoc().IsPartDocument()) return &Part(document).Node();
  return RSe::Cast<KWxComponentNode>(document.SceneRoot().GetTarget());
}

static bool AreInOneFolder(const WString& a, const WString& b) {
  const auto folderOf = [](const WString& path) { return std::filesystem::path(ToNativePath(path)).parent_path(); };
  std::error_code isMissing;
  return std::filesystem::equivalent(folderOf(a), folderOf(b), isMissing);
}

PointCloud::PointCloud(Document& document, const WString& path, EEngine engine) {
  const RSeRef<KWxComponentNode> component = ComponentOf(document);
  const bool isBeside = AreInOneFolder(path, document.SceneDoc().GetPath());
  const RSeRef<RDxPointCloudHolder> file(RSe::New<PointCloudFile>(document.Model(), path, isBeside));
  if (engine == Capture) m_node = RSe::New<KWxPointCloudZ7Node>(document.Graphics(), component, file);
  else m_node = RSe::New<KWxPointCloudNode>(document.Graphics(), component, file);
  component->AddChild(m_node);
}

std::vector<PointCloud> PointCloud::AllIn(Document& document) {
  std::vector<RSeRef<KWxPointCloudBaseNode>> nodes;
  KWxPointCloudUtil::GetPointCloudNodes(ComponentOf(document), nodes, false);
  std::vector<PointCloud> clouds;
  for (const RSeRef<KWxPointCloudBaseNode>& node : nodes) clouds.push_back(PointCloud(node));
  return clouds;
}

std::optional<OlGeMatrix3d> PointCloud::FitBox(const OlGeMatrix3d& rectangle) const {
  OlGeMatrix3d box;
  if (!Node().ComputeBox(rectangle, {}, box)) return {};
  return box;
}

void PointCloud::Preview(const OlGeMatrix3d& box, EKeep keep) {
  Node().SetCropBox(KWxPointCloudCropFrustum(box, keep == Inside), true);
}

void PointCloud::Crop(const OlGeMatrix3d& box, EKeep keep) {
  Change([&] {
    Node().SetCropBox({}, true);
    Node().SetCropBox(KWxPointCloudCropFrustum(box, keep == Inside), false);
    Node().ProduceCroppedCache();
  });
}

void PointCloud::Uncrop() {
  Change([&] { Node().ClearCrop(); });
}

void PointCloud::ShowScan(const UTxGUID& scan, bool visible) {
  if (CaptureNode()) Change([&] { CaptureNode()->SetScanVisible(scan, visible); });
}

void PointCloud::ShowRegion(const UTxGUID& region, bool visible) {
  if (CaptureNode()) Change([&] { CaptureNode()->SetRegionVisible(region, visible); });
}

void PointCloud::Refresh() {
  if (CaptureNode()) CaptureNode()->UpdateDataTimeStamp();
  Node().Invalidate(false, TGxSceneNode::Geometry);
}
