#pragma once

#include "host/scene/view/TGxValue.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <map>

// A picture of surroundings that can light a model.
class FWxIBLSource {
 public:
  TGX_GET(WString, ReflectionImage)  // empty: it has none
  bool DoesReflectionImageExist() const { return !m_ReflectionImage.empty(); }
  TGX_GET(std::int32_t, Dimension, 2)
  TGX_GET(double, ExposureBase, 0)
};

// Those that are installed, by their numbers. One instance.
class FWxIBLMgr {
 public:
  static FWxIBLMgr* Get();

  void SetIBLSource(std::int32_t id, const FWxIBLSource& source) { m_sources[id] = source; }
  const FWxIBLSource* GetIBLSource(std::int32_t id) const;  // null for an unknown one
  TGX_GET(WString, IBLSourceDirectory)

 private:
  std::map<std::int32_t, FWxIBLSource> m_sources;
};
