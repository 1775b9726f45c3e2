/*
 * Provides the host's assembly service and works out scene paths with it. EditedOccurrence asks
 * whichever service is registered for the live nodes, so its answer for cached occurrences depends
 * on that service.
 */
#include "host/framework/documents/IFxAssemblyUtil.h"

#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/retained/TGxCachedGraphicsSceneBuilder.h"

namespace {

class HostAssemblyUtil final : public IFxAssemblyUtil, public RSeStaticInterface {
 public:
  HostAssemblyUtil() : RSeStaticInterface(UTxGuidForIFxAssemblyUtil) {}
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

TGxScenePath EditedOccurrence(TGxEditTargetAttr* target) {
  const TGxScenePath* edited = target ? target->GetOccurrencePath() : nullptr;
  if (!edited) return {};
  const TGxSceneNode* last = edited->Top().GetTarget();
  if (!last || !last->IsCachedNode()) return *edited;
  TGxScenePath live;
  // With the host's own service, live stays empty, and the caller sees no edited occurrence.
  if (const auto* assemblies = RSe::StaticService<IFxAssemblyUtil>()) assemblies->GetLivePath(*edited, live);
  return live;
}

TGxScenePath PathInDocument(const TGxScenePath& path) {
  TGxScenePath own;
  for (const TGxScenePath::Node& node : path)
    if (!own.Empty() || SVxDocUtil::DocumentOf(node)) own.Push(node);
  return own.Empty() ? path : own;
}
