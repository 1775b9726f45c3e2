/*
 * Tests that replacing a file is all or nothing: the new contents arrive with the old owner, mode
 * and access list, and a failed attempt leaves the old file and no draft beside it. An fsync
 * defined here records which names a folder holds when it is flushed. The Files fixture gives each
 * test a fresh folder with one file, and the last test forks children that take on other users'
 * identities to see who can read and write after each save.
 */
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
  // The descriptor's path comes from /proc, which tells folders from ordinary files. Only flushing
  // a folder counts, and it replaces the record, so a rename done after the last such flush would
  // be missing from it.
  const fs::path path = fs::read_symlink("/proc/self/fd/" + std::to_string(file));
  if (!fs::is_directory(path)) return 0;
  s_flushedNames.clear();
  for (const fs::directory_entry& entry : fs::directory_iterator(path)) s_flushedNames.insert(entry.path().filename());
  return 0;
}

namespace {

using Bytes = std::vector<std::uint8_t>;

// What each may do, as the system keeps it with a file.
class AccessList {
 public:
  static constexpr const char *c_own = "system.posix_acl_access", *c_handedOn = "system.posix_acl_default";

  struct Entry {
    enum EKind : std::uint32_t { Owner = 1, User = 2, Group = 4, NamedGroup = 8, Mask = 16, Others = 32 };
    EKind kind;
    // The number is a user or group id; kinds that name nobody keep ~0u.
    std::uint32_t rights, number = ~0u;
  };
  AccessList(std::initializer_list<Entry> entries) {  // in the order of their kinds
    // An entry takes two words: the kind in the low half of the first with the rights in its high
    // half, then the number. User with rights 7 gives 0x70002.
    for (const Entry& entry : entries) m_stored.insert(m_stored.end(), {entry.kind | entry.rights << 16, entry.number});
  }
  // Reads into 100 words and then shrinks to what came. A failed call returns -1, which becomes
  // size 0, so not even the version remains.
  explicit AccessList(const WString& path) : m_stored(100) {  // that of a file; empty without
    const ssize_t size = getxattr(ToUtf8(path).c_str(), c_own, m_stored.data(), 4 * m_stored.size());
    m_stored.resize(std::max<ssize_t>(size, 0) / 4);
  }
  bool SetFor(const WString& path, const char* kind = c_own) const {  // false where the file system has none
    return setxattr(ToUtf8(path).c_str(), kind, m_stored.data(), 4 * m_stored.size(), 0) == 0;
  }
  bool operator==(const AccessList&) const = default;

 private:
  std::vector<std::uint32_t> m_stored{2};  // the version
};
using Let = AccessList::Entry;

// A folder with one file in it.
struct Files : testing::Test {
  Files() { EXPECT_TRUE(ReplaceFile(file, old)); }

  // Counting the entries also catches a draft that was left behind.
  void ExpectUntouched(std::ptrdiff_t entries = 1) {
    Bytes bytes;
    EXPECT_TRUE(ReadWholeFile(file, bytes));
    EXPECT_EQ(bytes, old);
    EXPECT_EQ(std::distance(fs::directory_iterator(ToUtf8(folder)), {}), entries);
  }

  const Bytes old{1, 2, 3};
  // The order of these members matters: folder is built from scratch, and file from folder.
  const ScratchFolder scratch;
  const WString folder = scratch.path, file = folder + u"old.bmp";
};

TEST_F(Files, AreReplacedWithTheirRights) {
  fs::permissions(ToUtf8(file), fs::perms::owner_read | fs::perms::owner_write);
  const bool mayGiveAway = geteuid() == 0;
  ASSERT_TRUE(!mayGiveAway || chown(ToUtf8(file).c_str(), 1001, 2000) == 0);
  const auto listWith = [](std::uint32_t colleague) {
    return AccessList{{Let::Owner, 7}, {Let::User, 7, colleague}, {Let::Group, 0}, {Let::Mask, 7}, {Let::Others, 0}};
  };
  // A draft created in this folder inherits an entry for 1776, which must not end up on the
  // replaced file.
  listWith(1776).SetFor(folder, AccessList::c_handedOn);  // only to what is new
  // Notes owner, mode and list, replaces the contents and expects the same again. It runs once for
  // a file without a list and, where lists are supported, once with one.
  const auto replace = [&] {
    struct stat former, now;
    ASSERT_EQ(stat(ToUtf8(file).c_str(), &former), 0);
    const AccessList list(file);
    const Bytes longer(100000, 7);
    ASSERT_TRUE(ReplaceFile(file, longer));
    Bytes bytes;
    ASSERT_TRUE(ReadWholeFile(file, bytes));
    EXPECT_EQ(bytes, longer);
    ASSERT_EQ(stat(ToUtf8(file).c_str(), &now), 0);
    EXPECT_EQ(std::tuple(now.st_mode, now.st_uid, now.st_gid),
              std::tuple(former.st_mode, former.st_uid, former.st_gid));
    EXPECT_TRUE(AccessList(file) == list);
  };
  replace();
  if (listWith(1777).SetFor(file)) replace();
}

TEST_F(Files, KeepTheirNewNamesWhenThePowerIsCut) {
  // The new name must be in place before the folder is flushed, and no draft may still be there at
  // that moment.
  ASSERT_TRUE(ReplaceFile(folder + u"new.bmp", old));
  EXPECT_EQ(s_flushedNames, (std::set<std::string>{"new.bmp", "old.bmp"}));
}

TEST_F(Files, StayWhenTheWriterGivesUp) {
  // The comparison with 3 is false after writing 2 bytes, so the writer reports failure. An
  // exception must have the same effect and still reach the caller.
  EXPECT_FALSE(ReplaceFile(file, [](HostFile& draft) { return draft.Write("ab", 2) == 3; }));
  EXPECT_THROW(ReplaceFile(file, [](HostFile&) -> bool { throw std::bad_alloc(); }), std::bad_alloc);
  ExpectUntouched();
}

TEST_F(Files, StayWhenThereIsNoRoomForTheNewPicture) {
  const Bytes pixels(4 * 64 * 64);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit is lowered, so it can be raised again. SIGXFSZ has to be ignored, or going
  // over the limit would kill the process instead of failing with EFBIG.
  const rlimit small{100, before.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const bool largeWasWritten = WriteImageFile(file, 64, 64, pixels.data(), 96);
  const bool smallWasWritten = WriteImageFile(file, 8, 8, pixels.data(), 96);  // fails only when it is flushed
  // Saved at once, as the calls that follow may change errno.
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
  // A trailing slash or /. makes the system follow the link, so looking at the last part of the
  // path alone would find a real folder.
  EXPECT_FALSE(DeleteFolder(linkToFolder + u"/"));
  EXPECT_FALSE(DeleteFolder(linkToFolder + u"/."));
  EXPECT_TRUE(HostFile().Open(link));
  ExpectUntouched(3);
}

// --- Several people --------------------------------------------------------------------------------------------------

constexpr gid_t c_designers = 3001, c_interns = 3002, c_staff = 3003;
struct Person {
  uid_t id;
  std::vector<gid_t> groups;  // that of new files first
};
const Person c_anna{2001, {2001}}, c_ben{2002, {2002, c_designers}}, c_guest{2003, {c_staff}},
    c_intern{2004, {c_staff, c_interns}}, c_stranger{2005, {2005}};

// Runs act in a child process with the person's ids, so the test itself stays root. Groups are set
// before the user, because giving up root also gives up the right to change them. The child leaves
// through _exit to skip the cleanup of the test program, and its result must fit the one byte of
// an exit status.
int As(const Person& who, const std::function<int()>& act) {
  const pid_t child = fork();
  if (child == 0) {
    const gid_t group = who.groups[0];
    const bool isWho = setgroups(who.groups.size(), who.groups.data()) == 0 && setresgid(group, group, group) == 0 &&
                       setresuid(who.id, who.id, who.id) == 0;
    _exit(isWho ? act() : -1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// Anna's file belongs to the designers, of whom she is none.
TEST(FilesOfSeveral, LetInWhomTheyDidWhoeverHasSaved) {
  if (getuid() != 0) GTEST_SKIP() << "only root can be several people";
  std::string folder = "/tmp/shared-XXXXXX";  // that for temporary files may be closed to others
  ASSERT_TRUE(mkdtemp(folder.data()));
  // mkdtemp makes a folder for its owner alone, but everyone here must be able to replace files in
  // it.
  fs::permissions(folder, fs::perms::all);
  const WString path = FromUtf8(folder) + u"/plan";
  constexpr std::uint32_t c_reads = 4, c_writes = 6;
  const Let owner{Let::Owner, c_writes}, ben{Let::User, c_writes, c_ben.id}, guest{Let::User, c_writes, c_guest.id},
      mask{Let::Mask, c_writes}, noOthers{Let::Others, 0};
  // In the third case the intern gets 0 although others may read, because a matching group entry
  // rules out the one for others. A mask of 4 cuts the guest's 6 down to 4. In the last case
  // others lose their reading after Anna's save, which keeps Ben shut out as before.
  const struct {
    const char* what;
    AccessList list;
    std::vector<Person> save;
    std::vector<int> rights;  // of Anna, Ben, the guest, the intern and a stranger, after each save
  } c_cases[]{
      {"a colleague has a name",
       {owner, ben, {Let::Group, 0}, mask, noOthers},
       {c_ben, c_anna, c_ben},
       {6, 6, 0, 0, 0}},
      {"the group has a name besides",
       {owner, guest, {Let::Group, c_reads}, {Let::NamedGroup, c_writes, c_designers}, mask, noOthers},
       {c_guest, c_ben, c_anna},
       {6, 6, 6, 0, 0}},
      {"some of the staff are kept out",
       {owner, guest, {Let::Group, c_reads}, {Let::NamedGroup, 0, c_interns}, mask, {Let::Others, c_reads}},
       {c_guest, c_anna},
       {6, 4, 6, 0, 4}},
      {"a mask lets nobody else write",
       {owner, guest, {Let::Group, c_writes}, {Let::Mask, c_reads}, noOthers},
       {c_anna},
       {6, 4, 4, 0, 0}},
      {"the group may do less than others, and the file has no list, so it gets none",
       {owner, {Let::Group, 0}, {Let::Others, c_reads}},
       {c_anna},
       {6, 0, 0, 0, 0}},
  };
  const auto rights = [&] {
    std::vector<int> all;
    for (const Person& person : {c_anna, c_ben, c_guest, c_intern, c_stranger})
      all.push_back(As(person, [&] {
        // access judges by the real ids, which As sets too. Reading is 4 and writing 2, so both
        // make 6.
        const auto may = [&](int right) { return access(ToUtf8(path).c_str(), right) == 0 ? right : 0; };
        return may(R_OK) | may(W_OK);
      }));
    return all;
  };
  for (const auto& [what, list, save, expected] : c_cases) {
    SCOPED_TRACE(what);
    // Starts each case with a new file, so that neither owner nor list is carried over from the
    // one before.
    DeleteFile(path);
    ASSERT_TRUE(ReplaceFile(path, Bytes{1}) && chown(ToUtf8(path).c_str(), c_anna.id, c_designers) == 0);
    // Without access lists on this file system the remaining cases are skipped.
    if (!list.SetFor(path)) break;
    for (const Person& person : save) {
      EXPECT_TRUE(As(person, [&] { return ReplaceFile(path, Bytes{2}); })) << person.id;
      // Checked after every save, since the rights must hold whoever has saved last.
      EXPECT_EQ(rights(), expected) << person.id;
    }
  }
  fs::remove_all(folder);
}

}  // namespace
