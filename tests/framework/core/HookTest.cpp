#include "framework/core/Hook.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

namespace {

class Plain {
 public:
  class Extra;
  static int Answer();

 protected:
  static HookHead<Extra> c_pExtra;
};
class Plain::Extra : public HookChain<Plain::Extra, Plain::c_pExtra> {
 public:
  virtual int OnAnswer() { return 0; }
};
KWTG_HOOK(Plain, c_pExtra)
int Plain::Answer() { return c_pExtra->OnAnswer(); }

class Guarded {
 public:
  class Extra;
  static int Answer();

 private:
  static HookHead<Extra> c_pExtra;
};
class Guarded::Extra : public HookChain<Guarded::Extra, Guarded::c_pExtra, true> {
 public:
  explicit Extra(bool force = false) : HookChain(force) {}
  virtual bool IsTessaly() const { return false; }
  virtual int OnAnswer() { return 0; }
};
KWTG_HOOK(Guarded, c_pExtra)
int Guarded::Answer() { return c_pExtra->OnAnswer(); }

template <class Base>
struct Numbered : Base {
  template <class... A>
  explicit Numbered(int n, A... arguments) : Base(arguments...), number(n) {}
  int OnAnswer() override { return number; }
  int number;
};

// The application's own hook of the guarded kind.
struct Tessaly : Numbered<Guarded::Extra> {
  using Numbered::Numbered;
  bool IsTessaly() const override { return true; }
};

// The latest hook that is left serves, in whatever order they go.
TEST(Hook, ServesInAnyOrderOfRemoval) {
  std::mt19937 random(7);
  for (int round = 0; round < 200; ++round) {
    std::vector<std::unique_ptr<Numbered<Plain::Extra>>> hooks;
    for (int n = 1; n <= 5; ++n) hooks.push_back(std::make_unique<Numbered<Plain::Extra>>(n));
    while (!hooks.empty()) {
      EXPECT_EQ(Plain::Answer(), hooks.back()->number);
      hooks.erase(hooks.begin() + random() % hooks.size());
    }
    EXPECT_EQ(Plain::Answer(), 0);
  }
}

TEST(Hook, CopiesServeNobodyAndHarmNobody) {
  Numbered<Plain::Extra> first(1);
  Numbered<Plain::Extra> second(2);
  {
    Numbered<Plain::Extra> copy(first);
    EXPECT_EQ(Plain::Answer(), 2);
    copy = second;
    second = first;
  }
  EXPECT_EQ(Plain::Answer(), 1);  // the second one, which took over the number
}

TEST(Hook, AGuardedHeadGivesWayOnlyToForce) {
  auto application = std::make_unique<Tessaly>(1, false);
  EXPECT_EQ(Guarded::Answer(), 1) << "the default gives way";
  auto polite = std::make_unique<Tessaly>(2, false);
  EXPECT_EQ(Guarded::Answer(), 1);
  auto forced = std::make_unique<Tessaly>(3, true);
  EXPECT_EQ(Guarded::Answer(), 3);
  polite.reset();
  application.reset();
  EXPECT_EQ(Guarded::Answer(), 3);
  forced.reset();
  EXPECT_EQ(Guarded::Answer(), 0);
}

}  // namespace
