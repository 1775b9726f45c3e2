// How the fuzzer changes a file. Lengths stand all through a document, so that libFuzzer's own insertions and erasures
// are refused at once; these changes keep the size, or mend the lengths.
#include "host/runtime/RSeCodec.h"
#include "host/runtime/RSeLayout.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <random>
#include <span>
#include <vector>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

namespace {

using Dice = std::mt19937;
using Bytes = std::vector<std::uint8_t>;

constexpr std::size_t c_headBytes = 16, c_window = 16;
constexpr std::uint32_t c_fewObjects = 48;

template <class T>
T At(const Bytes& bytes, std::size_t at) {
  T value{};
  if (at + sizeof value <= bytes.size()) std::memcpy(&value, &bytes[at], sizeof value);
  return value;
}
template <class T>
void Put(Bytes& bytes, std::size_t at, T value) {
  if (at + sizeof value <= bytes.size()) std::memcpy(&bytes[at], &value, sizeof value);
}

template <class Range>
auto OneOf(const Range& values, Dice& dice) {
  return values[dice() % std::size(values)];
}

template <class T>
T Extreme(Dice& dice) {
  using Limits = std::numeric_limits<T>;
  const T values[] = {T(0),    T(-1),  Limits::lowest(),   Limits::min(),      Limits::max(),
                      T(1e-9), T(1e9), Limits::infinity(), Limits::quiet_NaN()};
  return OneOf(values, dice);
}

// The stretch of the file in which one change is made.
struct Region {
  std::size_t begin, end;
  bool isRecord = false;

  std::size_t Any(Dice& dice) const { return begin + dice() % (end - begin); }

  // Where a value of that type stands for which the test holds; any place without one.
  template <class T>
  std::size_t AnyWith(const Bytes& bytes, Dice& dice, auto test) const {
    std::vector<std::size_t> places;
    for (std::size_t at = begin; at + sizeof(T) <= end; ++at)
      if (test(At<T>(bytes, at))) places.push_back(at);
    return places.empty() ? Any(dice) : OneOf(places, dice);
  }
};

// Mostly one object, and a small one as often as a large one.
Region ChooseRegion(const Bytes& bytes, Dice& dice) {
  constexpr std::size_t c_beforeLevel = 3 * sizeof(std::uint32_t), c_recordHead = c_beforeLevel + sizeof(std::uint64_t);
  const std::size_t tables = std::min<std::uint64_t>(At<std::uint64_t>(bytes, RSeLayout::c_tablesAt), bytes.size());
  std::vector<Region> records;
  for (std::size_t at = c_headBytes; at + c_recordHead <= tables; at = records.back().end) {
    const auto length = At<std::uint64_t>(bytes, at + c_beforeLevel);
    if (length > tables - at - c_recordHead) break;
    records.push_back({at, at + c_recordHead + length, true});
  }
  return records.empty() || dice() % 4 == 0 ? Region{0, bytes.size()} : OneOf(records, dice);
}

// Whatever before the place looks like the length of a level that reaches it is taken for one.
void Splice(Bytes& bytes, const Region& region, std::size_t at, std::size_t erased, const Bytes& added) {
  if (at + erased > region.end) return;
  const auto mend = [&](std::size_t length) {
    Put<std::uint64_t>(bytes, length, At<std::uint64_t>(bytes, length) + added.size() - erased);
  };
  for (std::size_t levelAt = region.begin + 8; region.isRecord && levelAt < at; ++levelAt)
    if (const auto length = At<std::uint64_t>(bytes, levelAt - 8);
        length <= region.end - levelAt && levelAt + length >= at + erased)
      mend(levelAt - 8);
  if (region.isRecord) mend(RSeLayout::c_tablesAt);
  bytes.insert(bytes.erase(bytes.begin() + at, bytes.begin() + at + erased), added.begin(), added.end());
}

bool IsContainerTag(std::uint32_t word) { return word >= RSeContainerTag::Vector && word <= RSeContainerTag::MultiMap; }
bool IsSmall(std::uint32_t word) { return word > 0 && word < 250; }

// Gives a list one element more, one less, or none. How large elements are is guessed.
void Recount(Bytes& bytes, const Region& region, Dice& dice) {
  constexpr std::size_t c_elementSizes[] = {1, 2, 4, 4, 4, 4, 8, 8, 12, 12, 16, 20, 24, 32, 48, 128};
  const std::size_t countAt = region.isRecord && dice() % 3
                                  ? region.AnyWith<std::uint32_t>(bytes, dice, IsContainerTag) + 4
                                  : region.AnyWith<std::uint32_t>(bytes, dice, IsSmall);
  const auto tag = At<std::uint32_t>(bytes, countAt - std::min<std::size_t>(countAt, 4));
  const auto count = At<std::uint32_t>(bytes, countAt);
  const std::size_t codes = !IsContainerTag(tag) ? 0 : tag == RSeContainerTag::ReferenceList ? 4 : 8;
  const std::size_t first = countAt + 4 + codes, size = OneOf(c_elementSizes, dice);
  if (count == 0) {
    Bytes element(codes + size);
    for (std::size_t at = 0; at < codes; at += 4) Put(element, at, RSeStream::c_genericType);
    Put<std::uint32_t>(element, codes, dice() % c_fewObjects);
    Put<std::uint32_t>(bytes, countAt, 1);
    Splice(bytes, region, countAt + 4, 0, element);
  } else if (const auto choice = dice() % 3; choice == 0 && first + size <= region.end) {
    Put(bytes, countAt, count + 1);
    Splice(bytes, region, first, 0, Bytes(bytes.begin() + first, bytes.begin() + first + size));
  } else if (choice == 1 && count > 1) {
    Put(bytes, countAt, count - 1);
    Splice(bytes, region, first, size, {});
  } else {
    Put<std::uint32_t>(bytes, countAt, 0);
    Splice(bytes, region, countAt + 4, codes + count * size, {});
  }
}

// Has the objects of one class read as an older version wrote them. In the tables the version stands behind the class's
// name and identifier.
void Age(Bytes& bytes, Dice& dice) {
  std::vector<std::size_t> versions;
  for (std::size_t at = At<std::uint64_t>(bytes, RSeLayout::c_tablesAt); at < bytes.size(); ++at) {
    const auto letters = At<std::uint32_t>(bytes, at);
    const auto first = At<char16_t>(bytes, at + sizeof letters);
    if (!IsSmall(letters) || first < u'A' || first > u'z') continue;
    const std::size_t version = at + sizeof letters + letters * sizeof first + sizeof(UTxGUID);
    if (IsSmall(At<std::uint16_t>(bytes, version))) versions.push_back(version);
  }
  if (versions.empty()) return;
  const std::size_t at = OneOf(versions, dice);
  Put<std::uint16_t>(bytes, at, dice() % At<std::uint16_t>(bytes, at));
}

template <class Real>
void SpoilReal(Bytes& bytes, const Region& region, Dice& dice) {
  const auto isLikely = [](Real value) { return std::abs(value) > 1e-3 && std::abs(value) < 1e4; };
  Put(bytes, dice() % 3 ? region.AnyWith<Real>(bytes, dice, isLikely) : region.Any(dice), Extreme<Real>(dice));
}

void Damage(Bytes& bytes, Dice& dice) {
  const Region region = ChooseRegion(bytes, dice);
  const auto anyNumber = [&] {
    return dice() % 2 ? region.AnyWith<std::uint32_t>(bytes, dice, IsSmall) : region.Any(dice);
  };
  switch (dice() % 11) {
    case 0:
    case 1:
    case 2: {  // another object, class, version, index or enumerator
      const std::size_t at = anyNumber();
      const std::uint32_t near = bytes[at] + dice() % 17 - 8;
      return Put(bytes, at, static_cast<std::uint8_t>(dice() % 2 ? near : dice() % c_fewObjects));
    }
    case 3:
      return Put(bytes, anyNumber(), Extreme<std::int32_t>(dice));
    case 4:
      return SpoilReal<float>(bytes, region, dice);
    case 5:
      return SpoilReal<double>(bytes, region, dice);
    case 6:
    case 7:
      return Recount(bytes, region, dice);
    case 8:
      return Age(bytes, dice);
    default:
      LLVMFuzzerMutate(&bytes[std::min(region.Any(dice), bytes.size() - c_window)], c_window, c_window);
  }
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned int seed) {
  if (size < c_window) return LLVMFuzzerMutate(data, size, maxSize);
  Dice dice(seed);
  Bytes bytes(data, data + size);
  Damage(bytes, dice);
  return bytes.size() > maxSize ? size : std::ranges::copy(bytes, data).out - data;
}
