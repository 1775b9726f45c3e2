/*
 * Answers the requests of the cached scene by passing them to the update handlers. An update call
 * builds one handler on the stack, runs it and returns its result, so nothing carries over from
 * one request to the next. CollectLive walks a placed live group with a collector instead and
 * returns the map it has filled.
 */
#include "cachedgraphics/scene/CachedSceneUpdater.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "cachedgraphics/update/AMxCachedGraphicsUpdateHandler.h"
#include "cachedgraphics/update/LoadedTextureStyles.h"
#include "cachedgraphics/update/PMxCachedGraphicsUpdateHandler.h"

namespace {

// Serves each request of a cached node by a handler or collector that lives for that one.
class HandlerUpdater final : public CachedSceneUpdater {
  bool UpdateAssembly(const Request& request, const OlGeMatrix3d& position) override {
    return AMxCachedGraphicsUpdateHandler(request.node, request.component, request.occurrence, request.full, position)
        .Run();
  }

  bool UpdatePart(const Request& request, bool withDesignView) override {
    constexpr bool c_withBodyOverrides = true;
    return PMxCachedGraphicsUpdateHandler(request.node, request.component, request.occurrence, request.full,
                                          c_withBodyOverrides, withDesignView)
        .Run();
  }

  bool UpdateWeld(const Request& request) override {
    return KWxCachedGraphicsWeldUpdateHandler(request.node, request.component, request.occurrence, request.full).Run();
  }

  CGx::CacheMetaDataMap CollectLive(RSeRef<TGxGroupNode> placed) override {
    AMxCachedGraphicsDataCollector collector(AMxCachedGraphicsDataCollector::All);
    collector.SetShownByItself(false);
    collector.TraversePartScene(placed);
    // The map belongs to the collector, which ends with this call, so it is moved out and not
    // copied.
    return std::move(collector.GetPktMap());
  }

  // The leading colons reach the free function; without them the method would call itself without
  // end.
  void ClearLoadedTextureStyles() override { ::ClearLoadedTextureStyles(); }
};

HandlerUpdater s_updater;

}  // namespace
