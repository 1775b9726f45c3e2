/*
 * Wraps pixels that stay with the caller in a small record and saves them as a picture.
 * GdipCreateBitmapFromScan0 checks the layout once and keeps only the pointer, so the buffer has
 * to stay valid until the last save. Saving turns the blue-first, top-first rows into the
 * red-first, bottom-first ones that WriteImageFile takes. The encoder selects the format; the
 * path's extension has no say.
 */
#include "host/platform/GdiPlus.h"

#include "host/platform/ImageFile.h"

#include <cstdlib>
#include <vector>

struct GpBitmap {
  std::int32_t width, height, stride;
  const std::uint8_t* pixels;
  double dotsPerInch = 96;
};

namespace {

enum EStatus : std::int32_t { Ok = 0, GenericError = 1, InvalidParameter = 2 };

EImageFormat FormatOf(const CLSID& encoder) {
  if (encoder == c_pngEncoder) return EImageFormat::Png;
  if (encoder == c_jpegEncoder) return EImageFormat::Jpeg;
  return encoder == c_bmpEncoder ? EImageFormat::Bmp : EImageFormat::None;
}

}  // namespace

std::int32_t GdipCreateBitmapFromScan0(std::int32_t width, std::int32_t height, std::int32_t stride,
                                       std::int32_t format, std::uint8_t* pixels, GpBitmap** bitmap) {
  // Dividing the stride cannot overflow as multiplying the width could, and it turns away negative
  // strides too. Padded rows pass: width 3 with stride 16 gives 4.
  if (width <= 0 || height <= 0 || stride / 4 < width || format != PixelFormat32bppARGB || !pixels || !bitmap)
    return InvalidParameter;
  *bitmap = new GpBitmap{width, height, stride, pixels};
  return Ok;
}

std::int32_t GdipBitmapSetResolution(GpBitmap* bitmap, float xDotsPerInch, float) {
  // Written as a negation so that NaN fails as well.
  if (!bitmap || !(xDotsPerInch > 0)) return InvalidParameter;
  bitmap->dotsPerInch = xDotsPerInch;
  return Ok;
}

std::int32_t GdipSaveImageToFile(GpBitmap* bitmap, const WString& path, const CLSID* encoder, const void*) {
  if (!bitmap || !encoder) return InvalidParameter;
  std::vector<std::uint8_t> rgba;
  rgba.reserve(std::size_t{4} * bitmap->width * bitmap->height);
  for (std::int32_t y = bitmap->height - 1; y >= 0; --y) {
    const std::uint8_t* pixel = bitmap->pixels + std::size_t{1} * y * bitmap->stride;
    for (std::int32_t x = 0; x < bitmap->width; ++x, pixel += 4)
      rgba.insert(rgba.end(), {pixel[2], pixel[1], pixel[0], pixel[3]});
  }
  const bool written =
      WriteImageFile(path, FormatOf(*encoder), bitmap->width, bitmap->height, rgba.data(), bitmap->dotsPerInch);
  return written ? Ok : GenericError;
}

std::int32_t GdipDisposeImage(GpBitmap* bitmap) {
  delete bitmap;
  return bitmap ? Ok : InvalidParameter;
}
