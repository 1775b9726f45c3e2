// Writes the files that the fuzzer starts from into a folder.
#include "host/platform/Files.h"
#include "tests/documents/Samples.h"

#include <cstdio>

int main(int count, char** arguments) {
  if (count != 2) return std::fputs("usage: fuzz_seeds FOLDER\n", stderr), 2;
  const WString folder = FromUtf8(arguments[1]) + u"/";
  bool isWritten = CreateFolder(folder);
  for (const auto& [name, sample] : Seeds()) isWritten = isWritten && ReplaceFile(folder + name, sample.bytes);
  if (!isWritten) std::perror(arguments[1]);
  return isWritten ? 0 : 1;
}
