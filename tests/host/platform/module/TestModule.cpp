// A library that the platform's tests load and unload.

#include "host/platform/Module.h"
#include "host/utility/UTxTextCommand.h"

namespace {

AFX_EXTENSION_MODULE s_module;

// The constructor of s_command runs as the library is loaded, so the command exists without a call
// from ModuleEntry.
struct Command : UTxTextCommand {
  Command() : UTxTextCommand(u"module", u"Shows that the module is there") {}
  WString Execute(UTxTextCommandParameters&) override { return u"here"; }
} s_command;

}  // namespace

// Reason 1 sets the module up and 0 takes it down; others are ignored. Returning 0 reports that
// the setup failed.
extern "C" std::int32_t ModuleEntry(HINSTANCE instance, std::uint32_t reason) {
  if (reason == 0) AfxTermExtensionModule(s_module);
  if (reason != 1) return 1;
  if (!AfxInitExtensionModule(s_module, instance)) return 0;
  new CDynLinkLibrary(s_module, false);
  return 1;
}
