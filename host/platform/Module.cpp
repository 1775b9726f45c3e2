/*
 * Loads libraries, tells them when they come and go, and keeps the chain of extension modules.
 * Modules() counts users by the loader's handle, which is the same for a library that is already
 * loaded. Neither that table nor the chain has a lock, so calls must not overlap.
 */
#include "host/platform/Module.h"

#include "host/platform/HostState.h"

#include <algorithm>
#include <map>

#include <dlfcn.h>

namespace {

enum EReason : std::uint32_t { Detach = 0, Attach = 1 };
using Entry = std::int32_t (*)(HINSTANCE instance, std::uint32_t reason);

struct LoadedModule {
  Entry entry;
  std::int32_t users;
};

std::map<void*, LoadedModule>& Modules() {
  static auto* modules = new std::map<void*, LoadedModule>;
  return *modules;
}

std::vector<CDynLinkLibrary*>& Chain() {
  static auto* chain = new std::vector<CDynLinkLibrary*>;
  return *chain;
}

}  // namespace

void* LoadModule(const WString& path) {
  void* module = dlopen(ToNativePath(path).c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!module) return nullptr;
  // dlopen has added a reference of its own, which the dlclose in UnloadModule gives back, so both
  // counts stay in step.
  if (const auto loaded = Modules().find(module); loaded != Modules().end()) {
    ++loaded->second.users;
    return module;
  }
  const auto entry = reinterpret_cast<Entry>(dlsym(module, "ModuleEntry"));
  if (entry && entry(module, Attach)) {
    Modules()[module] = {entry, 1};
    return module;
  }
  if (entry) entry(module, Detach);
  dlclose(module);
  return nullptr;
}

void UnloadModule(void* module) {
  const auto loaded = Modules().find(module);
  // Null and handles that are not in the table end here.
  if (loaded == Modules().end()) return;
  if (--loaded->second.users == 0) {
    const Entry entry = loaded->second.entry;
    // The entry was copied out because this ends `loaded`. The library is called before dlclose,
    // while its code is still there.
    Modules().erase(loaded);
    entry(module, Detach);
  }
  dlclose(module);
}

CDynLinkLibrary::CDynLinkLibrary(AFX_EXTENSION_MODULE& module, bool) : m_instance(module.instance) {
  // The object must come from new, since AfxTermExtensionModule deletes it.
  Chain().push_back(this);
}

const std::vector<CDynLinkLibrary*>& CDynLinkLibrary::All() { return Chain(); }

std::int32_t AfxInitExtensionModule(AFX_EXTENSION_MODULE& module, HINSTANCE instance) {
  if (HostState::Get().refuseModules) return 0;
  module = {true, instance};
  return 1;
}

void AfxTermExtensionModule(AFX_EXTENSION_MODULE& module) {
  if (!module.initialized) return;
  // The predicate is asked once for each element, so each library is deleted once.
  std::erase_if(Chain(), [&](CDynLinkLibrary* library) {
    if (library->Instance() != module.instance) return false;
    delete library;
    return true;
  });
  module = {};
}

bool DisableThreadLibraryCalls(HINSTANCE instance) { return instance != nullptr; }

AFX_MODULE_STATE* AfxGetModuleState() {
  static AFX_MODULE_STATE state;
  return &state;
}
