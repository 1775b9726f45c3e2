#pragma once

#include "host/utility/UTxGUID.h"

#include <cstddef>
#include <cstdint>

// Saves pixels that the caller keeps. All functions but the first two answer 0 for success.

struct GpBitmap;  // from GdipCreateBitmapFromScan0 until GdipDisposeImage
using CLSID = UTxGUID;

inline constexpr std::int32_t PixelFormat32bppARGB = 0x26200A;

inline constexpr CLSID c_bmpEncoder{0x557cf400, 0x1a04, 0x11d3, {0x9a, 0x73, 0x00, 0x00, 0xf8, 0x1e, 0xf3, 0x2e}};
inline constexpr CLSID c_jpegEncoder{0x557cf401, 0x1a04, 0x11d3, {0x9a, 0x73, 0x00, 0x00, 0xf8, 0x1e, 0xf3, 0x2e}};
inline constexpr CLSID c_pngEncoder{0x557cf406, 0x1a04, 0x11d3, {0x9a, 0x73, 0x00, 0x00, 0xf8, 0x1e, 0xf3, 0x2e}};

// Blue, green, red and alpha bytes, the top row first. The buffer stays in use.
std::int32_t GdipCreateBitmapFromScan0(std::int32_t width, std::int32_t height, std::int32_t stride,
                                       std::int32_t format, std::uint8_t* pixels, GpBitmap** bitmap);
std::int32_t GdipBitmapSetResolution(GpBitmap* bitmap, float xDotsPerInch, float yDotsPerInch);
std::int32_t GdipSaveImageToFile(GpBitmap* bitmap, const WString& path, const CLSID* encoder, const void* parameters);
std::int32_t GdipDisposeImage(GpBitmap* bitmap);
