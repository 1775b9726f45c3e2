// Every stored class, with its references led astray. A class is here as soon as it is registered. If its case
// overflows the stack, walks go through a reference that its row does not call Followed().
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeCodec.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "tests/documents/Samples.h"
#include "tests/documents/Trial.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <set>

namespace {

using Bytes = std::vector<std::uint8_t>;
using Words = std::vector<std::uint32_t>;

template <class T>
T At(const Bytes& bytes, std::size_t at) {
  T value;
  std::memcpy(&value, &bytes[at], sizeof value);
  return value;
}
template <class T>
void Put(Bytes& bytes, std::size_t at, T value) {
  std::memcpy(&bytes[at], &value, sizeof value);
}

// Nothing, the object itself, its holder and that one's, and an object of a class that nothing else can stand for.
std::set<std::uint32_t> WrongTargets(const RSeLayout& layout, std::uint32_t object) {
  std::set<std::uint32_t> targets{0, object};
  for (std::int32_t level = 0; level < 2 && object; ++level) {
    const auto reference = std::ranges::find(layout.references, object, &RSeLayout::Reference::target);
    object = reference == layout.references.end() ? 0 : reference->holder;
    if (object) targets.insert(object);
  }
  targets.insert(std::ranges::find(layout.records, RSeMeta<MIxPartition>::Get(), &RSeLayout::Record::type)->index);
  return targets;
}

// What follows the count of a container with that mark when it holds just the reference; nothing for other words.
Words OneEntry(std::uint32_t mark, std::uint32_t target) {
  constexpr std::uint32_t c_any = RSeStream::c_genericType;
  if (mark == RSeContainerTag::Vector) return {1, c_any, target};
  if (mark == RSeContainerTag::ReferenceList) return {c_any, target};
  if (mark == RSeContainerTag::Map || mark == RSeContainerTag::MultiMap) return {c_any, c_any, target, target};
  return {};
}

Bytes Filled(const Sample& sample, std::size_t countAt, const Words& entry) {
  Bytes bytes = sample.bytes;
  const std::span added(reinterpret_cast<const std::uint8_t*>(entry.data()), entry.size() * sizeof entry[0]);
  const auto lengthen = [&](std::size_t at) { Put(bytes, at, At<std::uint64_t>(bytes, at) + added.size()); };
  lengthen(RSeLayout::c_tablesAt);
  for (const RSeLayout::Level& level : sample.layout.levels)
    if (level.begin <= countAt && countAt < level.end) lengthen(level.begin - sizeof(std::uint64_t));
  Put(bytes, countAt, std::uint32_t{1});
  bytes.insert(bytes.begin() + countAt + sizeof(std::uint32_t), added.begin(), added.end());
  return bytes;
}

void Judge(const Bytes& bytes, const RSeLayout::Record& record, std::size_t at, std::uint32_t target) {
  const Manner manner = target ? Manner::Plain : Manner::Changed;  // what is missing is missed when it is filled anew
  EXPECT_NO_THROW(Try(bytes, manner)) << ToUtf8(record.type->Name()) << " " << record.index << ", byte "
                                      << at - record.begin << ", pointed at " << target;
}

void MisleadReferences(const Sample& sample, const RSeLayout::Record& record) {
  for (const std::uint32_t target : WrongTargets(sample.layout, record.index))
    for (const RSeLayout::Reference& reference : sample.layout.references) {
      if (reference.holder != record.index || reference.target == target) continue;
      Bytes bytes = sample.bytes;
      Put(bytes, reference.at, target);
      Judge(bytes, record, reference.at, target);
    }
}

void FillEmptyContainers(const Sample& sample, const RSeLayout::Record& record) {
  for (const std::uint32_t target : WrongTargets(sample.layout, record.index))
    for (std::size_t at = record.begin + 4; at + 4 <= record.end; ++at) {
      const Words entry = OneEntry(At<std::uint32_t>(sample.bytes, at - 4), target);
      if (!entry.empty() && At<std::uint32_t>(sample.bytes, at) == 0)
        Judge(Filled(sample, at, entry), record, at, target);
    }
}

// Where the document says which identifier, and behind it which version, the class has; 0 when it does not mention it.
std::size_t EntryOf(const Bytes& bytes, const RSeMetaType& type) {
  const WString& name = type.Name();
  const std::size_t length = name.size() * sizeof name[0];
  for (std::size_t at = At<std::uint64_t>(bytes, RSeLayout::c_tablesAt); at + length < bytes.size(); ++at)
    if (At<std::uint32_t>(bytes, at - 4) == name.size() && !std::memcmp(&bytes[at], name.data(), length))
      return at + length;
  return 0;
}

void MakeNewer(Bytes& bytes, const RSeMetaType& type) {
  if (const std::size_t entry = EntryOf(bytes, type)) ++bytes[entry + sizeof(UTxGUID)];
}

struct EveryClass : testing::TestWithParam<RSeMetaType*> {};

TEST_P(EveryClass, LoadsOrIsRefusedWhereverItsReferencesLead) {
  const Sample sample = SampleOf(*GetParam());
  ASSERT_EQ(Try(sample.bytes), Verdict::Loaded);
  for (const RSeLayout::Record& record : sample.layout.records) {
    if (record.type != GetParam()) continue;
    MisleadReferences(sample, record);
    FillEmptyContainers(sample, record);
  }
}

TEST_P(EveryClass, LoadsOrIsRefusedFromANewerRelease) {
  Bytes bytes = SampleOf(*GetParam()).bytes;
  MakeNewer(bytes, *GetParam());
  EXPECT_NO_THROW(Try(bytes, Manner::Changed));
}

INSTANTIATE_TEST_SUITE_P(, EveryClass, testing::ValuesIn(StoredClasses()), [](const auto& info) {
  std::string name = ToUtf8(info.param->Name());
  std::ranges::replace_if(
      name, [](unsigned char letter) { return !std::isalnum(letter); }, '_');
  return name;
});

struct EveryRecipe : testing::TestWithParam<const Recipe*> {};

TEST_P(EveryRecipe, LoadsOrIsRefusedWhereverItsReferencesLead) {
  const Sample sample = GetParam()->Make();
  ASSERT_EQ(Try(sample.bytes), Verdict::Loaded);
  std::set<const RSeMetaType*> seen;
  for (const RSeLayout::Record& record : sample.layout.records)
    if (seen.insert(record.type).second) MisleadReferences(sample, record);
}

// As when a library is missing. Of all classes this is the one that most others count on.
TEST_P(EveryRecipe, LoadsOrIsRefusedWithoutItsDisplayLists) {
  Bytes bytes = GetParam()->Make().bytes;
  if (const std::size_t entry = EntryOf(bytes, *RSeMeta<TGxDisplayList>::Get()))
    ++bytes[entry - 1], ++bytes[entry];  // its name, and its identifier
  EXPECT_NO_THROW(Try(bytes, Manner::Changed));
}

TEST_P(EveryRecipe, LoadsOrIsRefusedFromANewerRelease) {
  const Sample sample = GetParam()->Make();
  Bytes all = sample.bytes;
  for (const RSeMetaType* type : RSeMetaType::All()) {
    if (!type->IsPersistent() || !EntryOf(sample.bytes, *type)) continue;
    Bytes one = sample.bytes;
    MakeNewer(one, *type);
    MakeNewer(all, *type);
    EXPECT_NO_THROW(Try(one)) << ToUtf8(type->Name());
  }
  EXPECT_NO_THROW(Try(all, Manner::Changed));
}

std::vector<const Recipe*> AllRecipes() {
  std::vector<const Recipe*> all;
  for (const Recipe& recipe : Recipes()) all.push_back(&recipe);
  return all;
}

INSTANTIATE_TEST_SUITE_P(, EveryRecipe, testing::ValuesIn(AllRecipes()),
                         [](const auto& info) { return info.param->name; });

}  // namespace
