// How the library enters and leaves its application. Hooks, descriptors and migrators are static objects beside their
// classes; they are there before the entry function runs and go after it has said goodbye.

#include "host/platform/Module.h"
#include "framework/core/Export.h"
#include "host/utility/UTxDelayLoader.h"
#include "host/utility/UTxProfiler.h"

#include <utility>

namespace {

AFX_EXTENSION_MODULE s_module;
UTxProfiler s_faceting("Faceting");

enum EReason : std::uint32_t { ProcessDetach = 0, ProcessAttach = 1 };

// What others registered with the class library up to now: what the library's own static objects register makes lists
// of its own. So this runs before all of them.
constinit AFX_MODULE_STATE s_registeredBefore;
[[gnu::constructor(101)]] void BeginOwnLists() {
  if (AFX_MODULE_STATE* state = AfxGetModuleState()) s_registeredBefore = std::exchange(*state, {});
}

}  // namespace

// Called by the loader; 0 refuses the load.
extern "C" KWTG_API std::int32_t ModuleEntry(HINSTANCE instance, std::uint32_t reason) {
  if (reason == ProcessAttach) {
    if (!AfxInitExtensionModule(s_module, instance)) return 0;
    new CDynLinkLibrary(s_module, false);  // the class library keeps it
    DisableThreadLibraryCalls(instance);
  } else if (reason == ProcessDetach) {
    AfxTermExtensionModule(s_module);
  }
  return 1;
}

// Told of everything that is bound late; callable from any thread.
extern "C" KWTG_API void* DelayLoadHook(std::uint32_t notification, DelayLoadInfo* info) {
  static UTxDelayLoader loader(u"QuorvexDelayLoader", true);
  return loader.DelayLoadHook(notification, info, u"QuorvexDelayLoader");
}
