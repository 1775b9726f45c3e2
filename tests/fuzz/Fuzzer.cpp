// The target of libFuzzer: any bytes are a document that is refused, or that can be used. See ./test fuzz.
#include "host/runtime/RSeLayout.h"
#include "tests/documents/Trial.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <random>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  Try({data, size});
  return 0;
}

namespace {

using Dice = std::minstd_rand;

template <class T>
void Overwrite(std::span<std::uint8_t> bytes, Dice& dice, T value) {
  std::memcpy(&bytes[dice() % (bytes.size() - sizeof value + 1)], &value, sizeof value);
}

template <class T>
T Extreme(Dice& dice) {
  using Limits = std::numeric_limits<T>;
  const T values[] = {T(-1), Limits::lowest(), Limits::min(), Limits::max(), Limits::infinity(), Limits::quiet_NaN(),
                      T(1e9)};
  return values[dice() % std::size(values)];
}

}  // namespace

// Lengths stand all through a document, so that nearly every change of its size is refused at once. These keep it.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned int seed) {
  constexpr std::size_t c_window = 16;
  constexpr std::uint32_t c_fewObjects = 48;
  if (size < c_window) return LLVMFuzzerMutate(data, size, maxSize);
  Dice dice(seed);
  // Mostly the objects: in the tables behind them stand names, which nothing depends on.
  std::uint64_t tables;
  std::memcpy(&tables, data + RSeLayout::c_tablesAt, sizeof tables);
  const std::span bytes(data, dice() % 8 ? std::clamp<std::uint64_t>(tables, c_window, size) : size);
  switch (dice() % 8) {
    case 0:
    case 1:  // another object, class, version or count
      Overwrite(bytes, dice, static_cast<std::uint8_t>(dice() % c_fewObjects));
      break;
    case 2:
      Overwrite(bytes, dice, Extreme<std::int32_t>(dice));
      break;
    case 3:
      Overwrite(bytes, dice, Extreme<float>(dice));
      break;
    case 4:
      Overwrite(bytes, dice, Extreme<double>(dice));
      break;
    case 5:
      return LLVMFuzzerMutate(data, size, size);
    default:
      LLVMFuzzerMutate(data + dice() % (bytes.size() - c_window + 1), c_window, c_window);
  }
  return size;
}
