// A program that knows nothing of the library until an add-in or a script brings it.

#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

TEST(Plugin, MayBringTheLibrary) { ASSERT_TRUE(dlopen(KWTG_LIBRARY, RTLD_NOW)) << dlerror(); }

}  // namespace
