// What the fuzzer starts from.
#include "host/runtime/RSeMetaType.h"
#include "tests/documents/Samples.h"
#include "tests/documents/Surroundings.h"
#include "tests/documents/Trial.h"

#include <gtest/gtest.h>

#include <set>

namespace {

TEST(Seeds, HoldEveryStoredClassAndAllLoad) {
  // The set runs over all seeds, since a class may stand in just one of them.
  std::set<const RSeMetaType*> held;
  for (const auto& [name, seed] : Seeds()) {
    // Gathered before the name is asked, so seeds that are not loaded here still count as holding
    // their classes.
    for (const RSeLayout::Record& record : seed.layout.records) held.insert(record.type);
    if (!name.starts_with(u"recipe")) continue;  // the others have tests of their own
    EXPECT_EQ(Try(seed.bytes), Verdict::Loaded) << ToUtf8(name);
  }
  for (const RSeMetaType* type : StoredClasses()) EXPECT_TRUE(held.contains(type)) << ToUtf8(type->Name());
}

TEST(Seeds, StandEveryManner) {
  // Keyed by name: of two files with the same name only the later would be tried.
  std::map<std::string, std::vector<std::uint8_t>> files{{"cache", CachedSample::Get().cache}};
  for (const Recipe& recipe : Recipes()) files[recipe.name] = recipe.Make().bytes;
  for (const auto& [name, bytes] : files)
    for (const Manner manner : c_manners) EXPECT_EQ(Try(bytes, manner), Verdict::Loaded) << name;
}

}  // namespace
