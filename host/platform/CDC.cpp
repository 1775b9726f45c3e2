/*
 * Keeps device contexts and bitmaps in plain memory, behind functions named like those of Windows
 * GDI. SelectObject ties a bitmap to a context, and FillRect finds the pixels through that tie.
 * Neither owns the other: each is deleted by its own function, and a context must not be used with
 * a bitmap that is already gone.
 */
#include "host/platform/CDC.h"

#include "host/platform/HostState.h"

#include <utility>

namespace {
constexpr std::int32_t c_longestSide = 1 << 15;
}

// `bits` is declared last, so RowSize already sees the width and depth here. At 24 bits, 5 pixels
// take 15 bytes, padded to 16.
HostBitmap::HostBitmap(std::int32_t width, std::int32_t height, std::int32_t bitsPerPixel)
    : width(width), height(height), bitsPerPixel(bitsPerPixel), bits(RowSize() * height) {}

HBITMAP CDC::SelectBitmap(HBITMAP bitmap) { return std::exchange(m_bitmap, bitmap); }

void CDC::GetWindowExtEx(SIZE* extent) const { *extent = m_bitmap ? SIZE{m_bitmap->width, m_bitmap->height} : SIZE{}; }

HDC CreateCompatibleDC(HDC) { return HostState::Get().failDeviceContexts ? nullptr : new CDC; }

bool DeleteDC(HDC dc) {
  delete CDC::FromHandle(dc);
  return dc != nullptr;
}

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* header, std::uint32_t, void** bits, void*, std::uint32_t) {
  const auto isSide = [](std::int32_t length) { return length > 0 && length <= c_longestSide; };
  if (HostState::Get().failBitmaps || !isSide(header->width) || !isSide(header->height)) return nullptr;
  if (header->bitsPerPixel != 24 && header->bitsPerPixel != 32) return nullptr;
  auto* bitmap = new HostBitmap(header->width, header->height, header->bitsPerPixel);
  if (bits) *bits = bitmap->bits.data();
  return bitmap;
}

bool DeleteObject(HBITMAP bitmap) {
  delete bitmap;
  return bitmap != nullptr;
}

HBITMAP SelectObject(HDC dc, HBITMAP bitmap) { return dc ? CDC::FromHandle(dc)->SelectBitmap(bitmap) : nullptr; }

bool FillRect(HDC dc, const RECT* rect, std::uint32_t color) {
  HBITMAP bitmap = dc ? CDC::FromHandle(dc)->GetCurrentObject(CDC::c_bitmap) : nullptr;
  if (!bitmap) return false;
  const CRect inside = CRect(0, 0, bitmap->width, bitmap->height).Intersect(*rect);
  for (std::int32_t y = inside.top; y < inside.bottom; ++y)
    for (std::int32_t x = inside.left; x < inside.right; ++x) {
      // The rectangle counts rows from the top, the memory from the bottom: with a height of 10, y
      // = 0 is row 9.
      std::uint8_t* pixel = bitmap->Pixel(x, bitmap->height - 1 - y);
      for (int i = 0; i < 3; ++i) pixel[i] = static_cast<std::uint8_t>(color >> (16 - 8 * i));
    }
  return true;
}
