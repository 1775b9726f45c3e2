#include "framework/nodes/FilledOnce.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

constexpr int c_filled = 2;

// What a hook does when it asks its node for its box, which must be filled for that.
int FillAskingBack(int& flags) {
  int calls = 0;
  const std::function<void()> fill = [&] {
    if (++calls < 9) PopulateOnce(flags, c_filled, fill);
  };
  PopulateOnce(flags, c_filled, fill);
  return calls;
}

TEST(FilledOnce, TheHookMayAskBackTellTheViewsAndFail) {
  int flags = 1;
  EXPECT_THROW(PopulateOnce(flags, c_filled, [] { throw 0; }), int);
  EXPECT_EQ(flags, 1);
  EXPECT_EQ(FillAskingBack(flags), 1);
  EXPECT_EQ(flags, 1 | c_filled);
  EXPECT_EQ(FillAskingBack(flags), 0);

  flags = 1;
  PopulateOnce(flags, c_filled, [&] { flags &= ~c_filled; });  // as invalidating the node does
  EXPECT_EQ(FillAskingBack(flags), 0);
}

}  // namespace
