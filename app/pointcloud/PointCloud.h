#pragma once

#include "pointcloud/legacy/KWxPointCloudNode.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

#include <functional>
#include <optional>

class Document;

// What the model knows of a scan: where its file is.
class PointCloudFile : public RDxPointCloudHolder {
  RSE_CLASS(PointCloudFile)
 public:
  explicit PointCloudFile(const WString& path) : path(path) {}
  explicit PointCloudFile(const RSeStream* stream) : RDxPointCloudHolder(stream) {}

  WString path;  // as it was attached; "job/.//scans/hall.pts" belongs to a document in "job", and moves with that

  // Where a file of the same name is looked for when it lies neither beside the document nor where it was attached.
  static std::vector<WString>& SearchFolders();  // each ends with a separator
};

// A scan in a part or an assembly, as the user works with it. Boxes are the unit cube under a matrix, in the model
// frame.
class PointCloud {
 public:
  enum EEngine { Capture, Older };  // only the first reads projects
  enum EKeep { Inside, Outside };

  PointCloud(Document& document, const WString& path, EEngine engine = Capture);  // attaches the file
  static std::vector<PointCloud> AllIn(Document& document);

  KWxPointCloudBaseNode& Node() const { return *m_node.GetTarget(); }
  KWxPointCloudZ7Node* CaptureNode() const { return RSe::Cast<KWxPointCloudZ7Node>(m_node.GetTarget()); }  // or null
  KWxPointCloudNode* OlderNode() const { return RSe::Cast<KWxPointCloudNode>(m_node.GetTarget()); }

  // The crop tool: a rectangle, given by the x and y axes, grows along z to hold the points that it covers.
  std::optional<OlGeMatrix3d> FitBox(const OlGeMatrix3d& rectangle) const;
  void Preview(const OlGeMatrix3d& box, EKeep keep);
  void Crop(const OlGeMatrix3d& box, EKeep keep);  // and ends the preview
  void Uncrop();

  void ShowScan(const UTxGUID& scan, bool visible);
  void ShowRegion(const UTxGUID& region, bool visible);

  // Has node and views follow what was changed behind their backs, and looks for the file again.
  void Refresh();

 private:
  explicit PointCloud(RSeRef<KWxPointCloudBaseNode> node) : m_node(node) {}
  void Change(const std::function<void()>& change);  // refreshes after it, and after each undo and redo of it

  RSeRef<KWxPointCloudBaseNode> m_node;
};
