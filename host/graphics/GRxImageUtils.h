#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <map>

class GRxImage;

// Remembers which file each texture was last loaded from. Kept by the scene manager.
class GRxImageLoadHelper {
 public:
  // True when the texture last loaded this path; else it counts as loaded from now on, and the caller loads it.
  bool IsLoaded(std::int32_t, GRxImage* texture, const WString& path, bool cube);

 private:
  struct Source {
    WString path;
    bool cube = false;
    bool operator==(const Source&) const = default;
  };
  std::map<const GRxImage*, Source> m_sources;
};
