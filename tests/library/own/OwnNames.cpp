// What a program may call its own. No compiler sees this together with the library's headers, so the linker has to tell
// one from the other.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct BBox {
  std::string name;
  void Extend(const BBox& other);
};
void BBox::Extend(const BBox& other) { name += other.name; }

struct CellPoint {
  std::string name;
};
struct Corner {
  std::string name;
};
struct Plane {
  std::string name;
};
template class std::vector<CellPoint>;
template class std::vector<Corner>;
template class std::vector<Plane>;

std::uint32_t Checksum(std::span<const std::uint8_t>) { return 1; }
std::wstring FromUtf8(std::string_view) { return L"own"; }
std::string ToUtf8(std::u16string_view) { return "own"; }
