/*
 * Applies the same random writes, erasures and bulk erasures to a keyed container and to a plain
 * vector of pairs, and compares the two after each step. The vector is searched in a straight
 * line, so it serves as the simple truth for size, lookup and the result of erasing. After the
 * last step the iteration order is compared too, so erasing must leave the remaining entries in
 * the order of their first insertion.
 */
#include "bodydl/engine/IndexedEntries.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Few home slots, so that searches run into each other and round the end.
struct Crowded {
  // With a bound of 8, keys 0, 1 and 2 start at slots 7, 6 and 5, and key 3 at 7 again. The key
  // must not be negative and the bound must be at least 3, or the unsigned subtraction wraps.
  std::size_t operator()(int key, std::size_t bound) const { return bound - 1 - static_cast<std::size_t>(key % 3); }
};
using Entries = IndexedEntries<int, int, Crowded>;

}  // namespace

TEST(IndexedEntries, AnswersLikeAPlainListWhateverHappens) {
  Entries entries;
  std::vector<std::pair<int, int>> expected;
  const auto at = [&](int key) {
    return std::find_if(expected.begin(), expected.end(), [&](const auto& entry) { return entry.first == key; });
  };
  // The fixed seed gives the same sequence in each run, so the step named in a failure can be
  // reached again.
  std::mt19937 random(7);
  for (int step = 0; step < 4000; ++step) {
    const int key = static_cast<int>(random() % 60);
    if (random() % 5 < 3) {
      entries[key] = step;
      if (at(key) == expected.end()) expected.emplace_back(key, step);
      else at(key)->second = step;
    } else {
      EXPECT_EQ(entries.Erase(key), at(key) != expected.end());
      if (at(key) != expected.end()) expected.erase(at(key));
    }
    if (step % 500 == 499) {
      entries.EraseIf([](const Entries::Entry& entry) { return entry.value % 7 == 0; });
      std::erase_if(expected, [](const auto& entry) { return entry.second % 7 == 0; });
    }
    ASSERT_TRUE(entries.IsConsistent()) << "step " << step;
    ASSERT_EQ(entries.Size(), std::ssize(expected));
    const int* found = entries.Find(key);
    ASSERT_EQ(found != nullptr, at(key) != expected.end());
    EXPECT_TRUE(!found || *found == at(key)->second);
  }
  std::size_t i = 0;
  for (const auto& [key, value] : entries) EXPECT_EQ(std::pair(key, value), expected[i++]) << "in the order they came";
}
