// Writes the documents that the fuzzer starts from into a folder: one for each registered class and each recipe.
#include "host/platform/Files.h"
#include "host/runtime/RSeMetaType.h"
#include "tests/documents/Samples.h"

#include <algorithm>
#include <cstdio>

// More than the lengths of its levels. Many classes of the model store nothing, and would only thin the seeds.
static bool StoresData(const Sample& sample, const RSeMetaType* type) {
  const RSeLayout::Record& record = *std::ranges::find(sample.layout.records, type, &RSeLayout::Record::type);
  const std::size_t levels = std::ranges::count_if(sample.layout.levels, [&](const RSeLayout::Level& level) {
    return level.begin > record.begin && level.end <= record.end;
  });
  return record.end - record.begin > levels * sizeof(std::uint64_t);
}

int main(int count, char** arguments) {
  if (count != 2) return std::fputs("usage: fuzz_seeds FOLDER\n", stderr), 2;
  const WString folder = FromUtf8(arguments[1]) + u"/";
  bool isWritten = CreateFolder(folder);
  for (RSeMetaType* type : StoredClasses())
    if (const Sample sample = SampleOf(*type); StoresData(sample, type))
      isWritten = isWritten && ReplaceFile(folder + type->Name(), sample.bytes);
  for (const Recipe& recipe : Recipes())
    isWritten = isWritten && ReplaceFile(folder + FromUtf8(recipe.name), recipe.Make().bytes);
  if (!isWritten) std::perror(arguments[1]);
  return isWritten ? 0 : 1;
}
