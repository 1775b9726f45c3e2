#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeRow.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace {

struct Module {
  explicit Module(const WString& file = FIRST_VISITORS) : handle(dlopen(ToUtf8(file).c_str(), RTLD_NOW)) {
    EXPECT_TRUE(handle) << dlerror();
  }
  ~Module() { dlclose(handle); }
  void* handle;
};

RSeMetaType* VisitorType() { return RSeMetaType::Get(WString(u"Visitor")); }

std::size_t Registered() {
  const UTxGUID guid = UTxGUID::FromName(u"VisitorInterface");
  return (VisitorType() != nullptr) + (RSeSegmentMigrator::Get(u"VisitorMigrator") != nullptr) +
         (RSe::Find<IFxStaticInterface>(RSe::StaticInterfaceSet(), guid) != nullptr);
}

TEST(Module, TakesItsRegistrationsWithIt) {
  const std::size_t classes = RSeMetaType::All().size();
  for (int round = 0; round < 2; ++round) {
    {
      const Module module;
      EXPECT_EQ(Registered(), 3u);
      EXPECT_TRUE(RSeMeta<Shape>::Get()->IsMetaBaseOf(VisitorType()));
    }
    EXPECT_EQ(Registered(), 0u);
    EXPECT_EQ(RSeMetaType::All().size(), classes);
  }
}

// A document from a program with one class more. It also stood between two classes that are neighbours here.
TEST(Module, MissingOneCostsOnlyItsObjects) {
  RSeBytes bytes;
  {
    const Module module;
    RSeDatabase saved;
    RSeSegment* segment = saved.CreateSegment(u"Parts");
    auto* visitor = static_cast<Shape*>(VisitorType()->Construct(segment));
    auto* group = RSe::New<Group>(segment);
    group->number = 7;
    group->neighbour = visitor;
    group->friends = {visitor, group};
    segment->AddRoot(RSeRef<RSeIDed>(group));
    const auto write = [](const void* object, RSeStream& stream) {
      stream.GetMetaContext().GetBaseMT()->_Save(const_cast<void*>(object), stream);
      stream.Write(std::uint32_t{0});
      stream.Write(std::uint32_t{0});
      stream.Write(std::int32_t{440});
    };
    saved.StoreAs(RSeMeta<Group>::Get(), RSeMeta<Group>::Get()->Version(), write, VisitorType());
    bytes = saved.Save();
  }
  RSeDatabase database;
  const RSeRestoreResult result = database.Restore(bytes);
  EXPECT_EQ(result.skippedClasses, std::vector<WString>{u"Visitor"});
  EXPECT_EQ(result.reducedClasses, std::vector<WString>{u"Visitor"}) << "what the group had of it";
  auto* group = RSe::Cast<Group>(database.FindSegment(u"Parts")->Root(1).Target());
  ASSERT_TRUE(group);
  EXPECT_EQ(group->number, 7);
  EXPECT_EQ(group->capacity, 440);
  EXPECT_FALSE(group->neighbour.HasTarget());
  EXPECT_EQ(group->friends, (std::list<RSeRef<Shape>>{{}, group}));
}

// Two programs may each have a class of one name.
TEST(Module, TakesNoObjectOfAnotherForItsOwn) {
  RSeBytes bytes;
  {
    const Module module;
    RSeDatabase saved;
    VisitorType()->Construct(saved.CreateSegment(u"Parts"));
    bytes = saved.Save();
  }
  // Older documents end where the libraries begin, and the first is that of the root class.
  const std::span<const std::uint8_t> today = bytes;
  const std::span library(reinterpret_cast<const std::uint8_t*>(&c_hostLibrary), sizeof c_hostLibrary);
  const auto older = today.first(std::ranges::search(today, library).begin() - today.begin());
  ASSERT_LT(older.size(), today.size());

  const auto skippedBy = [](const WString& file, std::span<const std::uint8_t> document) {
    const Module module(file);
    return RSeDatabase().Restore(document).skippedClasses;
  };
  const std::vector<WString> none, visitor{u"Visitor"};
  EXPECT_EQ(skippedBy(FIRST_VISITORS, today), none);
  EXPECT_EQ(skippedBy(SECOND_VISITORS, today), visitor);
  EXPECT_EQ(skippedBy(SECOND_VISITORS, older), none) << "it does not tell whose they are";
}

}  // namespace
