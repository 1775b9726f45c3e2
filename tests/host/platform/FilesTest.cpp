#include "host/platform/Files.h"

#include "host/platform/ImageFile.h"

#include <grp.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <functional>
#include <set>

namespace fs = std::filesystem;

static std::set<std::string> s_flushedNames;  // what a folder would hold after a power cut

// Stands before that of the system.
extern "C" int fsync(int file) {
  const fs::path path = fs::read_symlink("/proc/self/fd/" + std::to_string(file));
  if (!fs::is_directory(path)) return 0;
  s_flushedNames.clear();
  for (const fs::directory_entry& entry : fs::directory_iterator(path)) s_flushedNames.insert(entry.path().filename());
  return 0;
}

namespace {

using Bytes = std::vector<std::uint8_t>;

// What each may do, by kind and number, as the system keeps it with a file.
struct AccessList {
  struct Entry {
    std::uint16_t kind, rights;
    std::uint32_t number = ~0u;
    bool operator==(const Entry&) const = default;
  };
  static constexpr const char *c_own = "system.posix_acl_access", *c_handedOn = "system.posix_acl_default";

  // Of one colleague; the group and others may do nothing.
  static AccessList With(std::uint32_t colleague) { return {2, {{1, 7}, {2, 7, colleague}, {4, 0}, {16, 7}, {32, 0}}}; }
  static AccessList Of(const WString& path) {
    AccessList list{};
    getxattr(ToUtf8(path).c_str(), c_own, &list, sizeof list);
    return list;
  }
  bool SetFor(const WString& path, const char* kind) const {  // false where the file system has none
    return setxattr(ToUtf8(path).c_str(), kind, this, sizeof *this, 0) == 0;
  }
  bool operator==(const AccessList&) const = default;

  std::uint32_t version;
  Entry entries[5];
};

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
  AccessList::With(1776).SetFor(folder, AccessList::c_handedOn);  // only to what is new
  const auto replace = [&] {
    struct stat former, now;
    ASSERT_EQ(stat(ToUtf8(file).c_str(), &former), 0);
    const AccessList list = AccessList::Of(file);
    const Bytes longer(100000, 7);
    ASSERT_TRUE(ReplaceFile(file, longer));
    Bytes bytes;
    ASSERT_TRUE(ReadWholeFile(file, bytes));
    EXPECT_EQ(bytes, longer);
    ASSERT_EQ(stat(ToUtf8(file).c_str(), &now), 0);
    EXPECT_EQ(std::tuple(now.st_mode, now.st_uid, now.st_gid),
              std::tuple(former.st_mode, former.st_uid, former.st_gid));
    EXPECT_EQ(AccessList::Of(file), list);
  };
  replace();
  if (AccessList::With(1777).SetFor(file, AccessList::c_own)) replace();
}

TEST_F(Files, KeepTheirNewNamesWhenThePowerIsCut) {
  ASSERT_TRUE(ReplaceFile(folder + u"new.bmp", old));
  EXPECT_EQ(s_flushedNames, (std::set<std::string>{"new.bmp", "old.bmp"}));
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

  EXPECT_FALSE(ReplaceFile(link, Bytes{9}));
  EXPECT_FALSE(DeleteFolder(linkToFolder));
  EXPECT_FALSE(DeleteFolder(linkToFolder + u"/"));
  EXPECT_FALSE(DeleteFolder(linkToFolder + u"/."));
  EXPECT_TRUE(HostFile().Open(link));
  ExpectUntouched(3);
}

// --- Several people --------------------------------------------------------------------------------------------------

constexpr uid_t c_anna = 2001, c_ben = 2002, c_stranger = 2003;  // each has a group of his own

bool As(uid_t who, const std::function<bool()>& act) {
  const pid_t child = fork();
  if (child == 0) {
    const bool isWho = setgroups(1, &who) == 0 && setresgid(who, who, who) == 0 && setresuid(who, who, who) == 0;
    _exit(isWho && act() ? 0 : 1);
  }
  int status = 1;
  waitpid(child, &status, 0);
  return status == 0;
}

// Anna needs no name in the list of what is hers.
TEST(FilesWithAccessLists, LetTheAuthorInAfterAColleagueHasSaved) {
  if (getuid() != 0) GTEST_SKIP() << "only root can be several people";
  std::string folder = "/tmp/shared-XXXXXX";  // that for temporary files may be closed to others
  ASSERT_TRUE(mkdtemp(folder.data()));
  fs::permissions(folder, fs::perms::all);
  const WString path = FromUtf8(folder) + u"/salaries";
  const auto opens = [&] {
    Bytes bytes;
    return ReadWholeFile(path, bytes) && access(ToUtf8(path).c_str(), W_OK) == 0;
  };
  if (AccessList::With(c_ben).SetFor(FromUtf8(folder), AccessList::c_handedOn)) {
    EXPECT_TRUE(As(c_anna, [&] { return ReplaceFile(path, Bytes{1}); }));
    for (const uid_t saves : {c_ben, c_anna, c_ben}) {
      EXPECT_TRUE(As(saves, [&] { return ReplaceFile(path, Bytes{2}); })) << saves;
      EXPECT_TRUE(As(c_anna, opens)) << saves;
      EXPECT_TRUE(As(c_ben, opens)) << saves;
      EXPECT_FALSE(As(c_stranger, opens)) << saves;
    }
  }
  fs::remove_all(folder);
}

}  // namespace
