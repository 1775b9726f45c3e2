#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeMetaContext.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

struct Module {
  Module() : handle(dlopen(ToUtf8(TEST_MODULE).c_str(), RTLD_NOW)) { EXPECT_TRUE(handle) << dlerror(); }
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
  database.Restore(bytes);
  auto* group = RSe::Cast<Group>(database.FindSegment(u"Parts")->Root(1).Target());
  ASSERT_TRUE(group);
  EXPECT_EQ(group->number, 7);
  EXPECT_EQ(group->capacity, 440);
  EXPECT_FALSE(group->neighbour.HasTarget());
  EXPECT_EQ(group->friends, (std::list<RSeRef<Shape>>{{}, group}));
}

}  // namespace
