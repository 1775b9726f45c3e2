#pragma once

#include "host/framework/model/PartObjects.h"
#include "pointcloud/base/KWxPointCloudBaseNode.h"

namespace KWxPointCloudUtil {

// The node that shows the holder, the older engine's first; empty without one.
KWTG_API RSeRef<KWxPointCloudBaseNode> GetPointCloudBaseNode(RSeRef<RDxPointCloudHolder> holder);

// Appends the group's point clouds. One without a visibility attribute does not count as visible here.
KWTG_API void GetPointCloudNodes(RSeRef<TGxGroupNode> group, std::vector<RSeRef<KWxPointCloudBaseNode>>& nodes,
                                 bool onlyVisible);

// The files of a project's scans.
KWTG_API void GetIndirectRefs(const WString& projectPath, std::vector<WString>& paths);

}  // namespace KWxPointCloudUtil
