// Writes the documents that the fuzzer starts from into a folder: one for each registered class and each recipe.
#include "host/platform/Files.h"
#include "host/runtime/RSeMetaType.h"
#include "tests/documents/Samples.h"

#include <cstdio>

int main(int count, char** arguments) {
  if (count != 2) return std::fputs("usage: fuzz_seeds FOLDER\n", stderr), 2;
  const WString folder = FromUtf8(arguments[1]) + u"/";
  bool isWritten = CreateFolder(folder);
  for (RSeMetaType* type : StoredClasses())
    isWritten = isWritten && ReplaceFile(folder + type->Name(), SampleOf(*type).bytes);
  for (const Recipe& recipe : Recipes())
    isWritten = isWritten && ReplaceFile(folder + FromUtf8(recipe.name), recipe.Make().bytes);
  if (!isWritten) std::perror(arguments[1]);
  return isWritten ? 0 : 1;
}
