/*
 * Checks how SharedFile settles who may write when several want to replace one file. Save reads
 * the present contents first and then offers new ones, so that a writer whose knowledge is out of
 * date can be told from one who is up to date.
 */
#include "host/platform/SharedFile.h"

#include "host/platform/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <barrier>
#include <thread>

namespace {

using Bytes = std::vector<std::uint8_t>;
using namespace std::chrono_literals;

struct FileOfSeveral : testing::Test {
  FileOfSeveral() { EXPECT_TRUE(ReplaceFile(path, Bytes{0})); }

  SharedFile::EOutcome Save(const Bytes& bytes, SharedFile::Patience& patience,
                            const std::function<void()>& meet = {}) {
    SharedFile file(path);
    Bytes held;
    if (!file.Read(held)) return SharedFile::Failed;
    if (meet) meet();
    return file.Save(
        Checksum(bytes), [&] { return bytes; }, {}, patience);
  }

  const ScratchFolder folder;
  const WString path = folder.path + u"plan";
  SharedFile::Patience patience;
};

TEST_F(FileOfSeveral, IsWrittenByOneOfThoseWhoDoSoAtOnce) {
  constexpr int c_people = 4;
  for (int round = 0; round < 20; ++round) {
    std::atomic<int> written = 0;
    // All four must have read the old contents before one of them saves; otherwise a late reader
    // would see the new file and could rightly write too.
    std::barrier start(c_people);
    std::vector<std::jthread> people;
    for (std::uint8_t i = 0; i < c_people; ++i)
      people.emplace_back([&, i] {
        SharedFile::Patience own{1min};
        // Even rounds write the values 1 to 4 and odd ones 5 to 8, so nobody offers what the round
        // before left in the file.
        const Bytes bytes(100, 1 + i + c_people * (round % 2));
        written += Save(bytes, own, [&] { start.arrive_and_wait(); }) == SharedFile::Written;
      });
    // Clearing the vector joins the threads, so the count is final.
    people.clear();
    EXPECT_EQ(written, 1);
  }
}

// As in a nightly script: flock FOLDER tar ...
TEST_F(FileOfSeveral, IsWrittenThoughABackupHoldsTheFolder) {
  const int backup = open(ToUtf8(folder.path).c_str(), O_RDONLY);
  ASSERT_EQ(flock(backup, LOCK_SH), 0);
  patience.left = 50ms;
  EXPECT_EQ(Save({1}, patience), SharedFile::Written);
  // The wait is taken off the caller's own patience, which is why it is passed by reference.
  EXPECT_EQ(patience.left, 0ms) << "the next file of the same command would wait again";
  close(backup);
}

}  // namespace
