/*
 * Answers two lookups: whether a texture already shows a given file, judged by its recorded source
 * path, and which encoder belongs to a picture type.
 */
#include "host/graphics/images/GRxImageUtils.h"

#include "host/graphics/images/GRxImage.h"

#include <algorithm>

bool GRxImageLoadHelper::IsLoaded(std::int32_t, GRxImage* texture, const WString& path, bool cube) const {
  return texture && texture->GetSource() == path && texture->IsCubeTexture() == cube;
}

bool GRxImageUtils::GetEncoderClsid(const char16_t* mimeType, CLSID* encoder) {
  WString type = mimeType ? mimeType : u"";
  // Only A to Z are lowered, so the result does not depend on the locale. For an unknown or null
  // type the encoder is left untouched.
  std::ranges::transform(type, type.begin(), [](char16_t c) { return c >= 'A' && c <= 'Z' ? char16_t(c + 32) : c; });
  if (type == u"image/png") *encoder = c_pngEncoder;
  else if (type == u"image/jpeg") *encoder = c_jpegEncoder;
  else if (type == u"image/bmp") *encoder = c_bmpEncoder;
  else return false;
  return true;
}
