// Whoever only looks at a document changes no byte of what is stored next. The application counts on it: a document
// that is stored otherwise than before was edited.
#include "host/runtime/RSeMetaType.h"
#include "tests/documents/Samples.h"
#include "tests/documents/Trial.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Of the first object that is stored otherwise.
std::string ClassThatDiffers(const Sample& before, const Sample& after) {
  constexpr std::size_t c_afterTheHeader = 16;
  std::size_t at = c_afterTheHeader;
  while (at < std::min(before.bytes.size(), after.bytes.size()) && before.bytes[at] == after.bytes[at]) ++at;
  const auto record = std::ranges::find_if(before.layout.records, [at](const auto& each) { return at < each.end; });
  return record == before.layout.records.end() ? "" : ToUtf8(record->type->Name());
}

TEST(Looks, ChangeNothingThatIsStored) {
  for (const auto& [name, seed] : Seeds()) {
    if (!name.starts_with(u"recipe")) continue;
    const std::vector<std::uint8_t> file = StoredAfterLooks(seed.bytes, {}).bytes;  // as the application stores it
    const Sample before = StoredAfterLooks(file, {});
    for (const Manner look : {Manner::Plain, Manner::InLines, Manner::Cut}) {
      const Sample after = StoredAfterLooks(file, {&look, 1});
      EXPECT_TRUE(after.bytes == before.bytes)
          << ToUtf8(name) << ", manner " << static_cast<int>(look) << ": " << ClassThatDiffers(before, after);
    }
  }
}

}  // namespace
