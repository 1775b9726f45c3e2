#include "framework/core/Registry.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeDatabase.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

std::vector<RSeMetaType*> OwnClasses() {
  std::vector<RSeMetaType*> own;
  for (RSeMetaType* type : RSeMetaType::All())
    if (type->Library() == c_kwtgLibrary && type->IsPersistent()) own.push_back(type);
  return own;
}

// Objects that stand by themselves: the other stored classes are parts of these.
bool StandsAlone(const RSeMetaType* type) { return type->IsObject() && !(type->Flags() & RSeMetaType::Abstract); }

int CountOf(const RSeMetaType* type, RSeSegment* segment) {
  int count = 0;
  segment->StartWalk();
  while (const RSePlacement* placement = segment->NextPlacement()) count += placement->Object()->GetMeta() == type;
  return count;
}

// Every class of the library, as it is made for loading, comes back from a document and can be cloned.
TEST(StoredClasses, AllSurviveADocument) {
  ASSERT_FALSE(OwnClasses().empty());
  for (RSeMetaType* type : OwnClasses()) {
    if (!StandsAlone(type)) continue;
    SCOPED_TRACE(ToUtf8(type->Name()));
    RSeDatabase saved, restored;
    RSeSegment* segment = saved.CreateSegment(u"PmGraphicsSegment");
    auto* object = static_cast<RSeVMeta*>(type->Construct(segment));
    ASSERT_TRUE(object);
    EXPECT_EQ(object->GetMeta(), type);

    const RSeRestoreResult result = restored.Restore(saved.Save());
    ASSERT_FALSE(result.IsError());
    EXPECT_TRUE(result.skippedClasses.empty() && result.reducedClasses.empty());
    EXPECT_EQ(CountOf(type, restored.FindSegment(u"PmGraphicsSegment")), 1);

    RSeCloneCommander commander;
    if (WString(type->Name()) == u"KWxOrlaEntityNode") {  // the one class that refuses
      EXPECT_THROW(commander.Copy({object}, segment), UTxException);
      continue;
    }
    const std::vector<RSeVMeta*> copies = commander.Copy({object}, segment);
    ASSERT_EQ(copies.size(), 1u);
    EXPECT_EQ(copies[0]->GetMeta(), type);
  }
}

}  // namespace
