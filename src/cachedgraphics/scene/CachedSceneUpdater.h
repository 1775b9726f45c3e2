#pragma once

#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/RSeRef.h"

class KWxCachedGraphicsComponentNode;
class TGxGroupNode;
class UFRxComponent;

// What the nodes of a cached scene ask of the folder above, which compares them with live scenes.
class CachedSceneUpdater {
 public:
  // The node that is to show what the component's model shows now. A full update also adds and removes nodes.
  struct Request {
    RSeRef<KWxCachedGraphicsComponentNode> node;
    UFRxComponent* component;
    UFRxPassiveOccPath occurrence;
    bool full;
  };

  static CachedSceneUpdater& Get();  // there as long as the library is loaded

  // False when the model cannot be had, or is busy.
  virtual bool UpdateAssembly(const Request& request, const OlGeMatrix3d& position) = 0;
  virtual bool UpdatePart(const Request& request, bool withDesignView) = 0;
  virtual bool UpdateWeld(const Request& request) = 0;

  virtual CGx::CacheMetaDataMap CollectLive(RSeRef<TGxGroupNode> placed) = 0;  // with all below it
  virtual void ClearLoadedTextureStyles() = 0;

 protected:
  CachedSceneUpdater() { c_installed = this; }
  ~CachedSceneUpdater() { c_installed = nullptr; }

 private:
  static inline constinit CachedSceneUpdater* c_installed = nullptr;
};

inline CachedSceneUpdater& CachedSceneUpdater::Get() { return *c_installed; }
