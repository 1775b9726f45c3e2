#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <span>
#include <vector>

// Pictures in files. Pixels are red, green, blue and alpha bytes, the bottom row first.

enum class EImageFormat { None, Png, Jpeg, Bmp };

inline constexpr std::uint64_t c_mostImagePixels = 1ull << 28;  // of a file that is written or read

EImageFormat ImageFormatOf(const WString& path);  // by its extension, in any case

// By the path's extension: .png with alpha, .jpg, .jpeg and .bmp without. The resolution is recorded in the file.
bool WriteImageFile(const WString& path, std::int32_t width, std::int32_t height, const std::uint8_t* rgba,
                    double dotsPerInch);
bool WriteImageFile(const WString& path, EImageFormat format, std::int32_t width, std::int32_t height,
                    const std::uint8_t* rgba, double dotsPerInch);

// The bytes of such a PNG file; empty for a size that no file can have.
std::vector<std::uint8_t> PngOf(std::int32_t width, std::int32_t height, const std::uint8_t* rgba);

// PNG or JPEG, told by the first bytes. False, with nothing changed, for damaged data and too many pixels.
bool ReadImageFile(const WString& path, std::int32_t& width, std::int32_t& height, std::vector<std::uint8_t>& rgba);
bool ReadImage(std::span<const std::uint8_t> bytes, std::int32_t& width, std::int32_t& height,
               std::vector<std::uint8_t>& rgba);
