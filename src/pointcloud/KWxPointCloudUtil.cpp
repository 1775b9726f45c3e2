/*
 * Finds point cloud nodes in the scene, by holder or by group, and lists the scan paths that a
 * point cloud project names.
 */
#include "pointcloud/KWxPointCloudUtil.h"

#include "framework/core/Children.h"
#include "host/pointcloud/capture/ILVData.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "pointcloud/legacy/KWxPointCloudNode.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

RSeRef<KWxPointCloudBaseNode> KWxPointCloudUtil::GetPointCloudBaseNode(RSeRef<RDxPointCloudHolder> holder) {
  const TGxSceneTagMap* tags = &TGxSceneTagMap::Get();
  RSeRef<TGxSceneNode> node = tags->GetScene(holder, typeid(KWxPointCloudNode));
  // The other node class is looked up only if the holder has no KWxPointCloudNode, so that one
  // wins if both exist.
  if (!node.HasTarget()) node = tags->GetScene(holder, typeid(KWxPointCloudZ7Node));
  return RSe::Cast<KWxPointCloudBaseNode>(node.GetTarget());
}

void KWxPointCloudUtil::GetPointCloudNodes(RSeRef<TGxGroupNode> group,
                                           std::vector<RSeRef<KWxPointCloudBaseNode>>& nodes, bool onlyVisible) {
  if (!group.GetTarget()) return;
  for (KWxPointCloudBaseNode* node : ChildrenOf<KWxPointCloudBaseNode>(*group.GetTarget())) {
    const SmartPtr<KWxUserVisibilityAttr> visibility = FindAttr<KWxUserVisibilityAttr>(*node);
    // With onlyVisible, a node without a visibility attribute is left out.
    if (!onlyVisible || (visibility && visibility->IsVisible())) nodes.push_back(node);
  }
}

void KWxPointCloudUtil::GetIndirectRefs(const WString& projectPath, std::vector<WString>& paths) {
  paths.clear();
  const LVAutoPtr<ILVData> data(new ILVData(projectPath));
  // The first null scan info ends the list; empty paths are skipped, duplicates stay.
  for (std::int32_t i = 0; const LVScanInfo* scan = data->getScanInfo(i); ++i)
    if (!scan->path.empty()) paths.push_back(scan->path);
}
