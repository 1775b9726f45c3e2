/*
 * Attaches scan files to a document's component as point cloud nodes, and changes what these show.
 * Lasting changes go through Change, which applies them, refreshes the node and leaves another
 * refresh with the transaction manager. A preview of a crop goes straight to the node without
 * that. Scans and regions are switched only where there is a capture node; elsewhere those calls
 * do nothing.
 */
#include "app/pointcloud/PointCloud.h"

#include "app/model/Document.h"
#include "app/model/Features.h"
#include "app/model/Part.h"
#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"
#include "host/utility/UTx.h"
#include "pointcloud/KWxPointCloudUtil.h"

#include <filesystem>
#include <typeinfo>

RSE_REGISTER_FIELDS(PointCloudFile, RDxPointCloudHolder, RSeField(&Self::path))

std::vector<WString>& PointCloudFile::SearchFolders() {
  static std::vector<WString> folders;
  return folders;
}

void PointCloud::Change(const std::function<void()>& change) {
  change();
  Refresh();
  // Holds a copy of this object, which may be gone by the time of the call. There is no function
  // to swap a value, only the one that refreshes.
  RSeTxnMgr::KeepValue(m_node, nullptr, &typeid(PointCloud), [cloud = *this]() mutable { cloud.Refresh(); });
}

static RSeRef<KWxComponentNode> ComponentOf(Document& document) {
  // Makes the part node if the document has none yet. The scene holds that node, so it outlives
  // the temporary Part.
  if (document.SceneDoc().IsPartDocument()) return &Part(document).Node();
  return RSe::Cast<KWxComponentNode>(document.SceneRoot().GetTarget());
}

// A dot marks the folder of the document when the scan lies in it, or further down. Older releases open such a path
// like any other. The second slash keeps the last of them from storing it otherwise, which it would take for an edit.
static WString PathToAttach(WString path, const WString& document) {
  namespace fs = std::filesystem;
  // Removes "/." and searches again, so "a/././b" ends as "a/b" and the only dot left is the mark
  // added below.
  for (std::size_t dot; (dot = path.find(u"/./")) != WString::npos;) path.erase(dot, 2);  // from a command line, say
  const fs::path scan = ToNativePath(path), folder = fs::path(ToNativePath(document)).parent_path();
  std::error_code isMissing;
  // Climbs from the scan towards the root. For a document in /work/site, the scan
  // /work/site/scans/a becomes /work/site/.//scans/a. Folders are compared on disk, so another
  // spelling of the same one matches too, and a failed comparison counts as no match.
  for (fs::path above = scan.parent_path(); above.has_relative_path(); above = above.parent_path()) {
    if (fs::equivalent(above, folder, isMissing))
      return FromUtf8(above.string() + "/.//" + scan.lexically_relative(above).string());
    // The parent of "a/.." by name is "a", which is not the folder above it, so the climb ends
    // here and the path stays without the mark.
    if (above.filename() == "..") break;
  }
  return path;
}

PointCloud::PointCloud(Document& document, const WString& path, EEngine engine) {
  const RSeRef<KWxComponentNode> component = ComponentOf(document);
  const WString attached = PathToAttach(path, document.SceneDoc().GetPath());
  const RSeRef<RDxPointCloudHolder> file(RSe::New<PointCloudFile>(document.Model(), attached));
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
    // Clears the preview before the lasting box is set. The cache is produced last, since it
    // depends on that box.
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
  // The stamp is renewed first, so that geometry rebuilt after the invalidation finds the new one.
  if (CaptureNode()) CaptureNode()->UpdateDataTimeStamp();
  Node().Invalidate(false, TGxSceneNode::Geometry);
}
