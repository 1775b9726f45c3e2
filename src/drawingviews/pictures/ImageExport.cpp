/*
 * Saves an image as a JPEG or PNG file through GDI+. ExportImage copies the pixels into the order
 * that GDI+ expects, wraps a bitmap around the copy, sets its resolution and picks the encoder by
 * the path's extension.
 */
#include "drawingviews/pictures/ImageExport.h"

#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageUtils.h"
#include "host/platform/GdiPlus.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <memory>
#include <new>

WString MimeTypeOf(const WString& path) {
  // The last dot counts, so "a.b.png" is a PNG. A dot in a folder name only yields an extension
  // that matches nothing.
  const std::size_t dot = path.rfind(u'.');
  if (dot == WString::npos) return {};
  const WString extension = path.substr(dot + 1);
  WString lower = extension;
  std::ranges::transform(lower, lower.begin(),
                         [](char16_t c) { return c >= 'A' && c <= 'Z' ? char16_t(c - 'A' + 'a') : c; });
  if (lower == u"jpg") return u"image/jpeg";
  return lower == u"png" ? u"image/" + extension : WString();
}

// As encoders take them: the top row first, blue before red. Null without memory.
static std::unique_ptr<std::uint8_t[]> EncoderPixels(GRxImage& image) {
  const auto row = 4 * static_cast<std::size_t>(image.GetWidth()), rows = static_cast<std::size_t>(image.GetHeight());
  std::unique_ptr<std::uint8_t[]> pixels(new (std::nothrow) std::uint8_t[row * rows]);
  for (std::size_t y = 0; pixels && y < rows; ++y) {
    std::uint8_t* to = &pixels[y * row];
    // Turns the rows over: of three rows, row 0 of the copy is row 2 of the image.
    std::copy_n(image.GetPixels() + (rows - 1 - y) * row, row, to);
    // Swaps the first and third byte of each four-byte pixel; green and alpha stay in place.
    for (std::size_t x = 0; x < row; x += 4) std::swap(to[x], to[x + 2]);
  }
  return pixels;
}

WString ExportImage(GRxImage& image, const WString& path, double dotsPerInch) {
  const std::unique_ptr<std::uint8_t[]> pixels = EncoderPixels(image);
  if (!pixels) return u"Not enough memory!";

  GdiPlusInit encoders;
  // Declared before the bitmap, so that the bitmap is disposed of while GDI+ is still running.
  const Opened running([&] { encoders.Startup(); }, [&] { encoders.Shutdown(); });
  GpBitmap* made = nullptr;
  // GDI+ does not copy these pixels but reads them again when saving, so the buffer has to outlive
  // the bitmap.
  GdipCreateBitmapFromScan0(image.GetWidth(), image.GetHeight(), 4 * image.GetWidth(), PixelFormat32bppARGB,
                            pixels.get(), &made);
  const std::unique_ptr<GpBitmap, decltype(&GdipDisposeImage)> bitmap(made, &GdipDisposeImage);
  if (!bitmap) return u"Not enough memory";
  GdipBitmapSetResolution(made, static_cast<float>(dotsPerInch), static_cast<float>(dotsPerInch));

  CLSID encoder;
  // An extension without a type or encoder ends here, before any file is written. A status of 0 is
  // success.
  const bool isSaved = GRxImageUtils::GetEncoderClsid(MimeTypeOf(path).c_str(), &encoder) &&
                       GdipSaveImageToFile(made, path, &encoder, nullptr) == 0;
  return isSaved ? WString() : u"Save Image file failed!";
}
