#pragma once

#include "host/platform/CRect.h"

#include <cstdint>
#include <vector>

// Pixels in memory: blue, green, red and, with 32 bits a pixel, alpha; rows padded to 4 bytes, the bottom row first.
struct HostBitmap {
  std::int32_t width = 0, height = 0;
  std::int32_t bitsPerPixel = 32;  // or 24
  std::vector<std::uint8_t> bits;

  HostBitmap() = default;
  HostBitmap(std::int32_t width, std::int32_t height, std::int32_t bitsPerPixel);
  std::size_t RowSize() const { return (std::size_t{1} * width * bitsPerPixel / 8 + 3) / 4 * 4; }
  std::uint8_t* Pixel(std::int32_t x, std::int32_t y) { return &bits[y * RowSize() + x * (bitsPerPixel / 8)]; }
};
using HBITMAP = HostBitmap*;

struct HostDC {};  // what handles of device contexts point to: always a CDC
using HDC = HostDC*;

// A device context: draws on the bitmap that is selected into it.
class CDC : public HostDC {
 public:
  HDC m_hDC = this;        // draws
  HDC m_hAttribDC = this;  // answers questions about the device

  CDC() = default;
  CDC(const CDC&) = delete;
  CDC& operator=(const CDC&) = delete;

  static CDC* FromHandle(HDC dc) { return static_cast<CDC*>(dc); }

  static constexpr std::uint32_t c_bitmap = 7;
  HBITMAP GetCurrentObject(std::uint32_t kind) const { return kind == c_bitmap ? m_bitmap : nullptr; }
  HBITMAP SelectBitmap(HBITMAP bitmap);  // not owned; answers the one before

  void GetWindowOrgEx(POINT* origin) const { *origin = {}; }
  void GetWindowExtEx(SIZE* extent) const;  // the bitmap's size

 private:
  HBITMAP m_bitmap = nullptr;
};

struct BITMAPINFO {
  std::uint32_t size = 40;
  std::int32_t width = 0, height = 0;
  std::uint16_t planes = 1, bitsPerPixel = 24;
  std::uint32_t compression = 0, imageSize = 0;
  std::int32_t xPixelsPerMetre = 0, yPixelsPerMetre = 0;
  std::uint32_t colorsUsed = 0, colorsImportant = 0;
};

HDC CreateCompatibleDC(HDC device);
bool DeleteDC(HDC dc);

// A bitmap of the header's size, whose pixels the caller may read and write through `bits`.
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* header, std::uint32_t, void** bits, void*, std::uint32_t);
bool DeleteObject(HBITMAP bitmap);

HBITMAP SelectObject(HDC dc, HBITMAP bitmap);
bool FillRect(HDC dc, const RECT* rect, std::uint32_t color);  // 0xBBGGRR
