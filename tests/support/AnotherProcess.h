#pragma once

#include "host/platform/Files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A saved document and what it showed, for a test that runs twice: the second time in a process of its own.
//
//   if (const auto handed = HandedOver::Take()) { load handed->document, expect handed->Shows(its picture); return; }
//   build a document; HandedOver::RunAgainWith(its bytes, its picture);
class HandedOver {
 public:
  using Pixels = std::vector<std::uint32_t>;

  // Runs the current test in another process, and expects it to pass there.
  static void RunAgainWith(std::span<const std::uint8_t> document, const Pixels& picture) {
    const ScratchFolder folder;
    const WString file = folder.path + u"document";
    ASSERT_TRUE(ReplaceFile(file, document));
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    const std::string command = "GTEST_TOTAL_SHARDS=1 GTEST_SHARD_INDEX=0 HANDED_DOCUMENT='" + ToUtf8(file) +
                                "' HANDED_PICTURE=" + Digest(picture) + " '" +
                                std::filesystem::read_symlink("/proc/self/exe").string() +
                                "' --gtest_brief=1 --gtest_filter=" + test.test_suite_name() + "." + test.name();
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(FileStamp(file), 0u) << "the other process has not taken it";
  }

  // Nothing in the first process.
  static std::optional<HandedOver> Take() {
    const char* file = std::getenv("HANDED_DOCUMENT");
    if (!file) return {};
    HandedOver handed;
    EXPECT_TRUE(ReadWholeFile(FromUtf8(file), handed.document) && DeleteFile(FromUtf8(file)));
    return handed;
  }

  bool Shows(const Pixels& picture) const { return Digest(picture) == std::getenv("HANDED_PICTURE"); }

  std::vector<std::uint8_t> document;

 private:
  static std::string Digest(const Pixels& pixels) {
    const std::string_view bytes(reinterpret_cast<const char*>(pixels.data()), pixels.size() * sizeof pixels[0]);
    return std::to_string(std::hash<std::string_view>()(bytes));
  }
};
