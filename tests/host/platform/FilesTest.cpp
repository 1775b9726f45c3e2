#include "host/platform/Files.h"

#include "host/platform/ImageFile.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<std::uint8_t>;

// A folder with one file in it.
struct Files : testing::Test {
  Files() { EXPECT_TRUE(ReplaceFile(file, old)); }

  void ExpectUntouched(std::ptrdiff_t entries = 1) {
    Bytes bytes;
    EXPECT_TRUE(ReadWholeFile(file, bytes));
    EXPECT_EQ(bytes, old);
    EXPECT_EQ(std::distance(fs::directory_iterator(ToUtf8(folder)), {}), entries);
  }

  const Bytes old{1, 2, 3};
  const ScratchFolder scratch;
  const WString folder = scratch.path, file = folder + u"old.bmp";
};

TEST_F(Files, AreReplacedWithTheirRights) {
  fs::permissions(ToUtf8(file), fs::perms::owner_read | fs::perms::owner_write);
  const bool mayGiveAway = geteuid() == 0;
  ASSERT_TRUE(!mayGiveAway || chown(ToUtf8(file).c_str(), 1001, 2000) == 0);
  struct stat former, now;
  ASSERT_EQ(stat(ToUtf8(file).c_str(), &former), 0);
  const Bytes longer(100000, 7);
  ASSERT_TRUE(ReplaceFile(file, longer));
  Bytes bytes;
  ASSERT_TRUE(ReadWholeFile(file, bytes));
  EXPECT_EQ(bytes, longer);
  ASSERT_EQ(stat(ToUtf8(file).c_str(), &now), 0);
  EXPECT_EQ(std::tuple(now.st_mode, now.st_uid, now.st_gid), std::tuple(former.st_mode, former.st_uid, former.st_gid));
}

TEST_F(Files, StayWhenTheWriterGivesUp) {
  EXPECT_FALSE(ReplaceFile(file, [](HostFile& draft) { return draft.Write("ab", 2) == 3; }));
  EXPECT_THROW(ReplaceFile(file, [](HostFile&) -> bool { throw std::bad_alloc(); }), std::bad_alloc);
  ExpectUntouched();
}

TEST_F(Files, StayWhenThereIsNoRoomForTheNewPicture) {
  const Bytes pixels(4 * 64 * 64);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit small{100, before.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const bool largeWasWritten = WriteImageFile(file, 64, 64, pixels.data(), 96);
  const bool smallWasWritten = WriteImageFile(file, 8, 8, pixels.data(), 96);  // fails only when it is flushed
  const int reason = errno;
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);

  EXPECT_FALSE(largeWasWritten || smallWasWritten);
  EXPECT_EQ(reason, EFBIG);
  ExpectUntouched();
}

TEST_F(Files, AreNotReachedThroughLinks) {
  const WString link = folder + u"link", linkToFolder = folder + u"up";
  fs::create_symlink(ToUtf8(file), ToUtf8(link));
  fs::create_directory_symlink(ToUtf8(folder), ToUtf8(linkToFolder));

  EXPECT_FALSE(HostFile().Create(link));
  EXPECT_FALSE(ReplaceFile(link, Bytes{9}));
  EXPECT_FALSE(DeleteFolder(linkToFolder));
  EXPECT_FALSE(DeleteFolder(linkToFolder + u"/"));
  EXPECT_FALSE(DeleteFolder(linkToFolder + u"/."));
  EXPECT_TRUE(HostFile().Open(link));
  ExpectUntouched(3);
}

}  // namespace
