#pragma once

#include "host/utility/UTx.h"

#include <cstdint>
#include <vector>

// Loads a library and calls its `int32_t ModuleEntry(HINSTANCE, uint32_t reason)` with reason 1; when that answers 0
// the library is told to leave, closed, and the answer is null. A library that is loaded again is only counted.
void* LoadModule(const WString& path);

// Calls ModuleEntry with reason 0, then closes the library, which ends its static objects. Null is allowed.
void UnloadModule(void* module);

// What an extension module keeps about itself; zero at load.
struct AFX_EXTENSION_MODULE {
  bool initialized = false;
  HINSTANCE instance = nullptr;
};

// An extension module in the chain of those that are in use. The chain owns it.
class CDynLinkLibrary {
 public:
  CDynLinkLibrary(AFX_EXTENSION_MODULE& module, bool);
  HINSTANCE Instance() const { return m_instance; }

  static const std::vector<CDynLinkLibrary*>& All();

 private:
  HINSTANCE m_instance;
};

std::int32_t AfxInitExtensionModule(AFX_EXTENSION_MODULE& module, HINSTANCE instance);  // 0 refuses the load
void AfxTermExtensionModule(AFX_EXTENSION_MODULE& module);                              // takes it out of the chain
bool DisableThreadLibraryCalls(HINSTANCE instance);  // nothing is told of threads anyway

// The classes and class factories that were registered since the lists were last moved aside.
struct AFX_MODULE_STATE {
  void* classes = nullptr;
  void* factories = nullptr;
};
AFX_MODULE_STATE* AfxGetModuleState();
