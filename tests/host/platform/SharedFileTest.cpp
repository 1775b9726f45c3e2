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

  const ScratchFolder folder;
  const WString path = folder.path + u"plan";
  SharedFile::Patience patience;
};

TEST_F(FileOfSeveral, IsWrittenByOneOfThoseWhoDoSoAtOnce) {
  constexpr int c_people = 4;
  for (int round = 0; round < 20; ++round) {
    std::atomic<int> written = 0;
    std::barrier start(c_people);
    std::vector<std::jthread> people;
    for (std::uint8_t i = 0; i < c_people; ++i)
      people.emplace_back([&, i] {
        SharedFile file(path);
        Bytes bytes;
        const bool isRead = file.Read(bytes);
        SharedFile::Patience own{1min};
        start.arrive_and_wait();
        written += isRead && file.Write(Bytes(100, 1 + i + c_people * (round % 2)), false, own) == SharedFile::Written;
      });
    people.clear();
    EXPECT_EQ(written, 1);
  }
}

// As in a nightly script: flock FOLDER tar ...
TEST_F(FileOfSeveral, IsWrittenThoughABackupHoldsTheFolder) {
  const int backup = open(ToUtf8(folder.path).c_str(), O_RDONLY);
  ASSERT_EQ(flock(backup, LOCK_SH), 0);
  patience.left = 50ms;
  SharedFile file(path);
  EXPECT_EQ(file.Write(Bytes{1}, true, patience), SharedFile::Written);
  EXPECT_EQ(patience.left, 0ms) << "the next file of the same command would wait again";
  close(backup);
}

}  // namespace
