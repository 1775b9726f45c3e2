/*
 * Supplies a process-wide assembly service that knows no live paths, and hands the metadata of
 * cached graphics to a scene builder.
 */
#include "host/framework/IFxAssemblyUtil.h"

#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/framework/FWxSceneDoc.h"
#include "host/scene/retained/TGxCachedGraphicsSceneBuilder.h"

namespace {

class HostAssemblyUtil final : public IFxAssemblyUtil, public RSeStaticInterface {
 public:
  HostAssemblyUtil() : RSeStaticInterface(UTxGuidForIFxAssemblyUtil) {}
  // Leaves the output path untouched, so a caller that ignores the result still holds what it
  // passed in.
  bool GetLivePath(const TGxScenePath&, TGxScenePath&) const override { return false; }
};

HostAssemblyUtil s_assemblyUtil;

}  // namespace

void IFxAssemblyUtil::DeliverMetaData(FWxSceneDoc* document, TGxCachedGraphicsSceneBuilder* builder) const {
  if (!document || !builder || !document->GraphicsFromCache()) return;
  CGx::CacheMetaDataMap metaData;
  document->CacheMetaData()->Fill(metaData);
  builder->ApplyCacheGraphicsMetaData(metaData);
}
