/*
 * Provides the one process-wide mesh service, which only records the objects it is asked to mend.
 */
#include "host/framework/IFxMeshUtil.h"

static FWxMeshUtil s_meshUtil;

FWxMeshUtil::FWxMeshUtil() : RSeStaticInterface(UTxGuidForIFxMeshUtil) {}
FWxMeshUtil& FWxMeshUtil::Get() { return s_meshUtil; }

WString FWxMeshUtil::GetClientId(std::int32_t client) const {
  // Any number other than HeadClient gets the member's name.
  return client == HeadClient ? u"MeshObject" : u"MeshObjectMember";
}

void FWxMeshUtil::FixClientFeature(RSeRef<TGxSceneNode> head, const std::vector<RSeRef<TGxSceneNode>>& members) {
  fixed.push_back({head, members});
}
