/*
 * EnsureInstance makes one observer on the application. Notice that the application is about to
 * end makes it delete the folder that CacheFolder names. It then destroys itself through the
 * pointer that owns it.
 */
#include "pointcloud/legacy/KWxCachedDataCleaner.h"

#include "host/framework/documents/SVxApp.h"
#include "host/platform/Files.h"

#include <memory>

namespace {

constexpr RSeEventSet c_beforeApplicationEvents = RSeEventSet{1} << 60;

std::unique_ptr<KWxCachedDataCleaner> s_cleaner;

}  // namespace

KWxCachedDataCleaner::KWxCachedDataCleaner()
    : RSeOneObjectObserver(SVxApp::Get(), c_beforeApplicationEvents, RSeNotifier::AtOnce, 0, nullptr) {}

WString KWxCachedDataCleaner::CacheFolder() {
  WString folder;
  if (!GetTempPath(folder)) return {};
  folder += u"PointCloudCacheData\\";
  return CreateFolder(folder) ? folder : WString();
}

void KWxCachedDataCleaner::EnsureInstance() {
  if (!s_cleaner) s_cleaner.reset(new KWxCachedDataCleaner);
}

bool KWxCachedDataCleaner::OnEvent(const RSeEvent* event) {
  const RSeRef<RSeIDed> application(SVxApp::Get());
  if (event->Subject() != application || event->Event() != RSeEvent::ApplicationEnds || !event->IsPre()) return false;
  DeleteFolder(CacheFolder());
  // The object is gone after this line, so nothing below it may touch a member.
  s_cleaner.reset();  // which is this one, and ends its subscription
  return false;
}
