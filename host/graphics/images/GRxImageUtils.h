#pragma once

#include "host/platform/GdiPlus.h"
#include "host/utility/WString.h"

#include <cstdint>

class GRxImage;

// Spares loading a texture again from the file it already shows. Kept by the scene manager.
struct GRxImageLoadHelper {
  bool IsLoaded(std::int32_t, GRxImage* texture, const WString& path, bool cube) const;
};

// Brackets the use of the picture encoders.
struct GdiPlusInit {
  void Startup() { ++s_users; }
  void Shutdown() { --s_users; }
  [[gnu::visibility("default")]] static inline std::int32_t s_users = 0;
};

struct GRxImageUtils {
  // The encoder of a type such as "image/png", in any case. False for an unknown one.
  static bool GetEncoderClsid(const char16_t* mimeType, CLSID* encoder);
};
