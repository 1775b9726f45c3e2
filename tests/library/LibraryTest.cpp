// The library as its application meets it: loaded at run time, and gone without a trace.

#include "host/platform/Module.h"
#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeMigration.h"

#include <gtest/gtest.h>

#include <set>

namespace {

std::set<WString> ClassNames() {
  std::set<WString> names;
  for (const RSeMetaType* type : RSeMetaType::All()) names.insert(type->Name());
  return names;
}

// Notes what is registered before the library is loaded and expects exactly that again once it is
// unloaded.
TEST(Library, LoadingRegistersAndUnloadingLeavesNothing) {
  const std::set<WString> classes = ClassNames();
  const std::vector<WString> migrators = RSeSegmentMigrator::Names();
  const std::size_t modules = CDynLinkLibrary::All().size();

  // The second round shows that the library can register again after it has been unloaded.
  for (int round = 0; round < 2; ++round) {
    // A mark that is not null, so the check after loading can tell that the load has replaced it.
    AfxGetModuleState()->classes = this;
    void* library = LoadModule(FromUtf8(KWTG_LIBRARY));
    ASSERT_TRUE(library);
    EXPECT_EQ(AfxGetModuleState()->classes, nullptr) << "it registers in a list of its own";
    EXPECT_EQ(CDynLinkLibrary::All().size(), modules + 1);
    // Without this, a library that registered no classes would pass the comparison after
    // unloading.
    EXPECT_GT(ClassNames().size(), classes.size());

    UnloadModule(library);
    EXPECT_EQ(CDynLinkLibrary::All().size(), modules);
    EXPECT_EQ(ClassNames(), classes);
    EXPECT_EQ(RSeSegmentMigrator::Names(), migrators);
  }
}

}  // namespace
