/*
 * Tests utilities that keep shared state: commands found by name, messages gathered by a listening
 * object, buffers per thread and stored preferences. Commands and listeners count only while their
 * objects live, so inner blocks end those lives before the last checks.
 */
#include "host/utility/UTxResultMessageParent.h"
#include "host/utility/UTxTextCommand.h"
#include "host/utility/UTxThreading.h"
#include "host/utility/UTxUtil.h"

#include "host/utility/UTxState.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

TEST(UTxTextCommand, IsKnownWhileItLives) {
  struct Echo : UTxTextCommand {
    Echo() : UTxTextCommand(u"echo", u"Answers whether it is loud") {}
    WString Execute(UTxTextCommandParameters& parameters) override { return parameters.HasFlag(u"loud") ? u"A" : u"a"; }
  };
  {
    const Echo echo;
    ASSERT_EQ(UTxTextCommand::Find(u"echo"), &echo);
    // A flag has to match a whole word: "loud" is found in "very loud" but not in "louder".
    UTxTextCommandParameters loud(u"  very loud"), almost(u"louder");
    EXPECT_EQ(UTxTextCommand::Find(u"echo")->Execute(loud), u"A");
    EXPECT_EQ(UTxTextCommand::Find(u"echo")->Execute(almost), u"a");
  }
  EXPECT_EQ(UTxTextCommand::Find(u"echo"), nullptr);
}

TEST(UTxResultMessageParent, PassesOnWhatIsLeft) {
  UTxResultMessageParent outer;
  {
    UTxResultMessageParent inner;
    for (int i = 0; i < 3; ++i) UTxResultMessageParent::Raise(1, u"again");
    UTxResultMessageParent::Raise(2, u"other");
    // This thread has no listener of its own. If its message reached inner, it would pass to outer
    // and still be there after RemoveMessages(1).
    std::thread([] { UTxResultMessageParent::Raise(3, u"nobody listens here"); }).join();
    inner.RemoveDuplicateMessages();
    inner.RemoveMessages(2);
    EXPECT_FALSE(outer.HasMessages());
  }
  EXPECT_TRUE(outer.HasMessages());
  outer.RemoveMessages(1);
  EXPECT_FALSE(outer.HasMessages());
}

TEST(UTxThreadVectorData, KeepsSeveralThreadsApart) {
  UTxThreading::UTxThreadVectorData<std::uint32_t> numbers, others;
  std::vector<std::thread> threads;
  for (std::uint32_t t = 0; t < 4; ++t)
    threads.emplace_back([&, t] {
      for (int i = 0; i < 1000; ++i) {
        numbers.Add(t);
        // Were the two objects to share buffers, the sevens would turn up among the numbers and
        // spoil both the count and the total of 4 times 1000.
        others.Add(7);
      }
    });
  for (std::thread& thread : threads) thread.join();
  std::size_t all = 0;
  numbers.ForEach([&](const std::vector<std::uint32_t>& buffer) {
    all += buffer.size();
    EXPECT_EQ(std::count(buffer.begin(), buffer.end(), buffer.front()), static_cast<std::ptrdiff_t>(buffer.size()));
  });
  EXPECT_EQ(all, 4000u);
  numbers.Clear();
  numbers.ForEach([](const auto& buffer) { EXPECT_TRUE(buffer.empty()); });
}

TEST(UTxPref_Reg, AMissingValueChangesNothing) {
  const WString key = UTxUtil::GetSystemPreferencesKeyString();
  UTxPref_Reg preferences;
  EXPECT_FALSE(preferences.OpenKey(UTxUtil::GetSystemKey(), key, true));
  UTxState::Get().preferences[key][u"Fast"] = false;
  EXPECT_TRUE(preferences.OpenKey(UTxUtil::GetSystemKey(), key, true));
  // Both start as true, so a value that was read can be told from one left alone.
  bool fast = true, small = true;
  EXPECT_TRUE(preferences.Read(u"Fast", fast));
  EXPECT_FALSE(preferences.Read(u"Small", small));
  EXPECT_FALSE(fast);
  EXPECT_TRUE(small);
  // The state outlives the test and has to be emptied for those that follow.
  UTxState::Get() = {};
}
