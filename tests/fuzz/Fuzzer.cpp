// The target of libFuzzer: any bytes are a file that is refused, or that can be used. See ./test fuzz.
#include "tests/documents/Trial.h"

#include <numeric>

// The bytes choose the manner too, so that a finding repeats itself.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  Try({data, size}, c_manners[std::accumulate(data, data + size, std::size_t{0}) % std::size(c_manners)]);
  return 0;
}
