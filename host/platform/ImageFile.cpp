/*
 * Turns pixels into PNG, JPEG or BMP bytes and PNG or JPEG bytes back into pixels. Writing checks
 * size and resolution, encodes the whole picture in memory and only then hands it to ReplaceFile,
 * so a failed encoding does not touch the file. An encoder reports failure by an empty result.
 * Reading picks a decoder by the first bytes and passes the pixels on only when the whole picture
 * came through. In memory the bottom row is first, so the PNG and JPEG paths, whose formats begin
 * at the top, turn the rows over.
 */
#include "host/platform/ImageFile.h"

#include "host/platform/Files.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include <jpeglib.h>
// Its numbers depend on what that one defines.
#include <jerror.h>
#include <png.h>
#include <zlib.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

bool SizeIsUsable(std::uint64_t width, std::uint64_t height) {
  // Both sides are limited before they are multiplied, so the product cannot overflow 64 bits.
  // 16384 by 16384 is exactly 2^28 pixels and still passes.
  return width && height && width <= INT32_MAX && height <= INT32_MAX && width * height <= c_mostImagePixels;
}

void AppendBigEndian(Bytes& bytes, std::uint32_t number) {
  // The highest byte goes first, as PNG wants it: 9 becomes 0, 0, 0, 9.
  for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(static_cast<std::uint8_t>(number >> shift));
}

std::uint32_t PixelsPerMetre(double dotsPerInch) {
  // An inch is 0.0254 metres: 96 dots per inch give 3779.5, rounded to 3780.
  return static_cast<std::uint32_t>(std::lround(dotsPerInch / 0.0254));
}

// The PNG library writes no resolution by itself, so its chunk is put behind the header's.
void InsertPngResolution(Bytes& file, double dotsPerInch) {
  // The signature takes 8 bytes and the header chunk 25: size 4, type 4, data 13, checksum 4.
  constexpr std::size_t c_headerEnd = 33;
  Bytes chunk;
  AppendBigEndian(chunk, 9);  // size of the data: two numbers and the unit, the metre
  for (char c : {'p', 'H', 'Y', 's'}) chunk.push_back(c);
  AppendBigEndian(chunk, PixelsPerMetre(dotsPerInch));
  AppendBigEndian(chunk, PixelsPerMetre(dotsPerInch));
  chunk.push_back(1);
  // The checksum covers type and data but not the size in front, hence 13 of the 17 bytes so far.
  AppendBigEndian(chunk, static_cast<std::uint32_t>(crc32(0, chunk.data() + 4, static_cast<uInt>(chunk.size() - 4))));
  file.insert(file.begin() + c_headerEnd, chunk.begin(), chunk.end());
}

Bytes EncodePng(std::int32_t width, std::int32_t height, const std::uint8_t* rgba, double dotsPerInch,
                png_uint_32 flags) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.flags = flags;
  image.width = static_cast<png_uint_32>(width);
  image.height = static_cast<png_uint_32>(height);
  image.format = PNG_FORMAT_RGBA;
  // A negative row step tells the library that the first row in memory is the bottom one. The
  // callers have limited the pixels to 2^28, so four times the width fits.
  const png_int_32 bottomFirst = -4 * width;
  // An upper bound for the finished file, so one pass is enough; the call below replaces it with
  // the size really used.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  const auto room = std::make_unique_for_overwrite<std::uint8_t[]>(size);  // of which most stays untouched
  if (!png_image_write_to_memory(&image, room.get(), &size, 0, rgba, bottomFirst, nullptr)) return {};
  Bytes file(room.get(), room.get() + size);
  InsertPngResolution(file, dotsPerInch);
  return file;
}

bool DecodePng(std::span<const std::uint8_t> bytes, std::int32_t& width, std::int32_t& height, Bytes& rgba) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size())) return false;
  const std::uint64_t pixels = std::uint64_t{image.width} * image.height;
  // One byte can thus stand for at most 8256 pixels. A file of 100 bytes that claims 16384 by
  // 16384 would need more than 32513 bytes, and is refused before memory is taken for its pixels.
  constexpr std::uint64_t c_pixelsPerByte = 1032 * 8;  // the most that compression reaches, at one bit a pixel
  if (!SizeIsUsable(image.width, image.height) || pixels / c_pixelsPerByte > bytes.size()) {
    // The begun read holds memory. png_image_finish_read releases it whether it succeeds or not,
    // but this way out does not get there.
    png_image_free(&image);
    return false;
  }
  image.format = PNG_FORMAT_RGBA;
  image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // or 16 bits without a gamma chunk would be taken for linear light
  rgba.resize(4 * pixels);
  const auto bottomFirst = -static_cast<png_int_32>(4 * image.width);
  if (!png_image_finish_read(&image, nullptr, rgba.data(), bottomFirst, nullptr)) return false;
  // Set only now, so that a failed read leaves the caller's numbers alone.
  width = static_cast<std::int32_t>(image.width);
  height = static_cast<std::int32_t>(image.height);
  return true;
}

// The JPEG library reports through these functions and must not get control back after an error, so errors jump. What
// has a destructor therefore lives in the callers of the functions that set the target.
struct JpegErrors : jpeg_error_mgr {
  // Valid only while the function that called setjmp is still running, so Read and Write each set
  // it anew before their first library call.
  std::jmp_buf target;

  JpegErrors() {
    // Fills in all the handlers, so it has to come before the three replacements.
    jpeg_std_error(this);
    error_exit = [](j_common_ptr info) { std::longjmp(static_cast<JpegErrors*>(info->err)->target, 1); };
    output_message = [](j_common_ptr) {};
    emit_message = [](j_common_ptr info, int level) {
      // Warnings come with level -1, mere traces with 0 or more. A warning that is not harmless
      // ends the work like an error.
      if (level < 0 && !IsHarmless(info)) info->err->error_exit(info);  // damage that the library would paint over
    };
  }

 private:
  // What cameras and older programs leave in pictures that are whole.
  static bool IsHarmless(j_common_ptr info) {
    switch (info->err->msg_code) {
      case JWRN_ADOBE_XFORM:
      case JWRN_JFIF_MAJOR:
      case JWRN_NOT_SEQUENTIAL:
        return true;
      case JWRN_EXTRANEOUS_DATA:
        // The message's first number is how many bytes were skipped. This warning arises only
        // while reading, which makes the cast to the decompressor valid.
        return IsPadding(*reinterpret_cast<j_decompress_ptr>(info)->src, info->err->msg_parm.i[0]);
      default:
        return false;
    }
  }

  // The bytes that the library has just passed over: left-over picture data would differ from byte to byte.
  static bool IsPadding(const jpeg_source_mgr& source, int count) {
    // Compares the skipped bytes with the last of them: 0, 0, 0 is padding, 0, 90, 0 is not. They
    // are still there to look at because the whole file lies in memory.
    return std::all_of(source.next_input_byte - count, source.next_input_byte,
                       [&](JOCTET byte) { return byte == source.next_input_byte[-1]; });
  }
};

struct JpegReader : jpeg_decompress_struct {
  JpegErrors errors;
  // A member and not a local of Read, since a jump out of the library would pass over a local's
  // destructor.
  Bytes row;

  // The zeroed base lets the destructor run even when nothing was created. The error handler must
  // be in place before jpeg_create_decompress, which can already report errors and keeps this
  // pointer.
  JpegReader() : jpeg_decompress_struct{} { err = &errors; }
  ~JpegReader() { jpeg_destroy_decompress(this); }

  // The picture grows row by row, so that a damaged size costs no memory.
  bool Read(std::span<const std::uint8_t> bytes, Bytes& rgba) {
    // Answers 0 when called, and 1 when an error jumps back here; every library error below
    // therefore ends as false.
    if (setjmp(errors.target)) return false;
    jpeg_create_decompress(this);
    jpeg_mem_src(this, bytes.data(), static_cast<unsigned long>(bytes.size()));
    jpeg_read_header(this, TRUE);
    if (!SizeIsUsable(image_width, image_height)) return false;
    // The library turns YCCK into CMYK but neither of them into RGB, so AppendRow does that last
    // step.
    out_color_space = jpeg_color_space == JCS_CMYK || jpeg_color_space == JCS_YCCK ? JCS_CMYK : JCS_RGB;
    jpeg_start_decompress(this);
    // The output sizes are known only once decompression has started.
    row.resize(std::size_t{output_width} * output_components);
    while (output_scanline < output_height) {
      JSAMPROW target = row.data();
      jpeg_read_scanlines(this, &target, 1);
      AppendRow(rgba);
    }
    jpeg_finish_decompress(this);
    return true;
  }

 private:
  void AppendRow(Bytes& rgba) const {
    std::size_t at = rgba.size();
    rgba.resize(at + std::size_t{4} * output_width);
    // Steps by 4 bytes a pixel for inks and by 3 for colours, while the target always moves by 4.
    for (std::size_t i = 0; i < row.size(); i += output_components, at += 4) {
      if (out_color_space == JCS_CMYK) MixInks(&row[i], &rgba[at]);
      else std::copy_n(&row[i], 3, &rgba[at]);
      // JPEG has no alpha, so each pixel is opaque.
      rgba[at + 3] = 255;
    }
  }

  // Of cyan, magenta, yellow and black. Files with this mark say how much light each lets through, others how much ink
  // there is.
  void MixInks(const std::uint8_t* inks, std::uint8_t* rgb) const {
    const auto light = [&](int ink) { return saw_Adobe_marker ? inks[ink] : 255 - inks[ink]; };
    // With the mark, 200 and a black of 128 give 200 * 128 / 255 = 100; without it, 55 and 127
    // mean the same. The product of two bytes divided by 255 fits a byte again.
    for (int part = 0; part < 3; ++part) rgb[part] = static_cast<std::uint8_t>(light(part) * light(3) / 255);
  }
};

// Expects `rgba` to be empty, because the rows are appended to it and its size then serves to find
// the last one.
bool DecodeJpeg(std::span<const std::uint8_t> bytes, std::int32_t& width, std::int32_t& height, Bytes& rgba) {
  JpegReader reader;
  if (!reader.Read(bytes, rgba)) return false;
  width = static_cast<std::int32_t>(reader.output_width);
  height = static_cast<std::int32_t>(reader.output_height);
  const std::size_t rowSize = std::size_t{4} * reader.output_width;
  // Swaps the outermost rows and moves inwards. With three rows of 8 bytes, 0 and 16 change
  // places, then both stand at 8 and the middle row stays.
  for (std::size_t top = 0, bottom = rgba.size() - rowSize; top < bottom; top += rowSize, bottom -= rowSize)
    std::swap_ranges(&rgba[top], &rgba[top] + rowSize, &rgba[bottom]);
  return true;
}

struct JpegWriter : jpeg_compress_struct {
  JpegErrors errors;
  Bytes row;
  char* file = nullptr;
  std::size_t size = 0;
  // Declared after `file` and `size`, so that their initialisers have run before open_memstream
  // gets their addresses.
  std::FILE* stream;  // writes to `file`

  JpegWriter() : jpeg_compress_struct{}, stream(open_memstream(&file, &size)) { err = &errors; }
  ~JpegWriter() {
    jpeg_destroy_compress(this);
    // Closing may still write to the buffer and move it, so the buffer is freed afterwards.
    if (stream) std::fclose(stream);
    std::free(file);
  }

  bool Write(std::int32_t width, std::int32_t height, const std::uint8_t* rgba, double dotsPerInch) {
    if (!stream) return false;
    if (setjmp(errors.target)) return false;
    jpeg_create_compress(this);
    jpeg_stdio_dest(this, stream);
    image_width = static_cast<JDIMENSION>(width);
    image_height = static_cast<JDIMENSION>(height);
    input_components = 3;
    in_color_space = JCS_RGB;
    // Needs the input colour space from above, and resets quality and density, which therefore
    // follow.
    jpeg_set_defaults(this);
    jpeg_set_quality(this, 92, TRUE);
    density_unit = 1;  // dots per inch
    // The fields have 16 bits, while WriteImageFile lets up to a million through: 100000 is
    // recorded as 65535.
    X_density = Y_density = static_cast<UINT16>(std::lround(std::min(dotsPerInch, 65535.0)));
    jpeg_start_compress(this, TRUE);
    row.resize(std::size_t{3} * image_width);
    while (next_scanline < image_height) {
      // Scanlines count from the top: with height 3, scanline 0 comes from row 2 in memory.
      const std::uint8_t* from = rgba + std::size_t{4} * image_width * (image_height - 1 - next_scanline);
      for (std::size_t i = 0; i < row.size(); i += 3, from += 4) std::copy_n(from, 3, &row[i]);
      JSAMPROW source = row.data();
      jpeg_write_scanlines(this, &source, 1);
    }
    jpeg_finish_compress(this);
    // Only a flush brings `file` and `size` up to date, and EncodeJpeg reads them while the stream
    // is still open.
    return std::fflush(stream) == 0;
  }
};

Bytes EncodeJpeg(std::int32_t width, std::int32_t height, const std::uint8_t* rgba, double dotsPerInch) {
  JpegWriter writer;
  if (!writer.Write(width, height, rgba, dotsPerInch)) return {};
  return Bytes(writer.file, writer.file + writer.size);
}

Bytes EncodeBmp(std::int32_t width, std::int32_t height, const std::uint8_t* rgba, double dotsPerInch) {
  constexpr std::uint32_t c_headerSize = 54;
  // Width 5 has 15 bytes and needs 1 more, width 2 has 6 and needs 2. In general 3 * width + width
  // % 4 is a multiple of 4.
  const std::size_t padding = width % 4;  // brings rows of 3 bytes a pixel to a multiple of 4
  const std::size_t pixelSize = (std::size_t{3} * width + padding) * height;
  // Fits 32 bits: even 2^28 pixels in a single column take 4 bytes each, 2^30 in all.
  const auto fullSize = static_cast<std::uint32_t>(c_headerSize + pixelSize);
  // Thirteen numbers of 4 bytes behind the 2 letters make the 54 bytes. A positive height says
  // that the bottom row is first, so the rows are written in the order they come.
  const std::uint32_t header[] = {fullSize,
                                  0,
                                  c_headerSize,
                                  40,  // from here on
                                  static_cast<std::uint32_t>(width),
                                  static_cast<std::uint32_t>(height),
                                  1 | 24 << 16,  // planes, bits a pixel
                                  0,             // not compressed
                                  fullSize - c_headerSize,
                                  PixelsPerMetre(dotsPerInch),
                                  PixelsPerMetre(dotsPerInch),
                                  0,
                                  0};
  Bytes file{'B', 'M'};
  file.reserve(fullSize);
  for (std::uint32_t number : header)
    for (int shift = 0; shift < 32; shift += 8) file.push_back(static_cast<std::uint8_t>(number >> shift));
  for (std::int32_t y = 0; y < height; ++y) {
    for (std::int32_t x = 0; x < width; ++x, rgba += 4) file.insert(file.end(), {rgba[2], rgba[1], rgba[0]});
    file.insert(file.end(), padding, 0);
  }
  return file;
}

}  // namespace

EImageFormat ImageFormatOf(const WString& path) {
  WString extension = UTxPath(path).Extension();
  // Folds only A to Z, whatever the locale.
  for (char16_t& c : extension)
    if (c >= u'A' && c <= u'Z') c += u'a' - u'A';
  if (extension == u".png") return EImageFormat::Png;
  if (extension == u".jpg" || extension == u".jpeg") return EImageFormat::Jpeg;
  return extension == u".bmp" ? EImageFormat::Bmp : EImageFormat::None;
}

bool WriteImageFile(const WString& path, std::int32_t width, std::int32_t height, const std::uint8_t* rgba,
                    double dotsPerInch) {
  return WriteImageFile(path, ImageFormatOf(path), width, height, rgba, dotsPerInch);
}

bool WriteImageFile(const WString& path, EImageFormat format, std::int32_t width, std::int32_t height,
                    const std::uint8_t* rgba, double dotsPerInch) {
  if (width <= 0 || height <= 0 || !SizeIsUsable(width, height) || !rgba) return false;
  // The negation refuses NaN too. The upper limit keeps dots per metre, at most 39370079, within
  // 32 bits.
  if (!(dotsPerInch >= 1 && dotsPerInch <= 1e6)) return false;
  Bytes bytes;
  if (format == EImageFormat::Png) bytes = EncodePng(width, height, rgba, dotsPerInch, PNG_IMAGE_FLAG_FAST);
  else if (format == EImageFormat::Jpeg) bytes = EncodeJpeg(width, height, rgba, dotsPerInch);
  else if (format == EImageFormat::Bmp) bytes = EncodeBmp(width, height, rgba, dotsPerInch);
  // Format None leaves `bytes` empty, so it fails here without touching the disk.
  return !bytes.empty() && ReplaceFile(path, bytes);
}

std::vector<std::uint8_t> PngOf(std::int32_t width, std::int32_t height, const std::uint8_t* rgba) {
  constexpr double c_screenDotsPerInch = 96;
  if (width <= 0 || height <= 0 || !SizeIsUsable(width, height) || !rgba) return {};
  return EncodePng(width, height, rgba, c_screenDotsPerInch, 0);  // small rather than quick: documents keep it
}

bool ReadImageFile(const WString& path, std::int32_t& width, std::int32_t& height, std::vector<std::uint8_t>& rgba) {
  HostFile file;
  Bytes bytes;
  // The size is asked first, so that a file of 4 GiB or more is refused without being loaded.
  return file.Open(path) && file.Size() <= UINT32_MAX && ReadWholeFile(path, bytes) &&
         ReadImage(bytes, width, height, rgba);
}

bool ReadImage(std::span<const std::uint8_t> bytes, std::int32_t& width, std::int32_t& height,
               std::vector<std::uint8_t>& rgba) {
  constexpr std::uint8_t c_png[] = {0x89, 'P', 'N', 'G'};
  constexpr std::uint8_t c_jpeg[] = {0xff, 0xd8, 0xff};
  const auto begins = [&](std::span<const std::uint8_t> mark) {
    return bytes.size() > mark.size() && std::equal(mark.begin(), mark.end(), bytes.begin());
  };
  // The decoders fill this one, so a picture that breaks off halfway leaves the caller's pixels as
  // they were.
  Bytes pixels;
  const bool read = begins(c_png)    ? DecodePng(bytes, width, height, pixels)
                    : begins(c_jpeg) ? DecodeJpeg(bytes, width, height, pixels)
                                     : false;
  if (read) rgba = std::move(pixels);
  return read;
}
