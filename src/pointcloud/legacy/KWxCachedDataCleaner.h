#pragma once

#include "host/runtime/RSeNotifier.h"
#include "host/utility/WString.h"

// Deletes the folder of all point caches when the application ends. There is one, from the first cache on.
class KWxCachedDataCleaner : public RSeOneObjectObserver {
 public:
  // Among the temporary files, ending with a separator; made if need be. Empty when there can be none.
  static WString CacheFolder();

  static void EnsureInstance();
  bool OnEvent(const RSeEvent* event) override;

 private:
  KWxCachedDataCleaner();
};
