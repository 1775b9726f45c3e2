#pragma once

#include "host/scene/nodes/TGxRenderContext.h"

struct UTxGUID;

// The context in which a retained node draws: stands where another one stands.
class TGxRetainedRenderContext : public TGxRenderContext {
 public:
  explicit TGxRetainedRenderContext(TGxRenderContext* context) : TGxRenderContext(context->GraphicsContext()) {
    Path(context->Path());
    *GetStatistics() = *context->GetStatistics();
  }

  TGX_BOTH(const UTxGUID*, LightingId, nullptr)  // of the style that the picture is lit by

  enum EFlags : std::uint32_t { Preview = 0x4, OffScreen = 0x8 };
  bool TestFlag(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

 private:
  std::uint32_t m_flags = 0;
};
