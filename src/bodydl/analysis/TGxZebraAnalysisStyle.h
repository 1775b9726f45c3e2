#pragma once

#include "bodydl/analysis/TGxTexturedAnalysisStyle.h"
#include "host/graphics/targets/GRxLogicalContext.h"

// Stripes that a polished body mirrors. They run on smoothly where faces meet tangentially, and break at a crease.
//
// Where the graphics system can, it draws them itself on request; otherwise they are a texture. The text command
// "zebrashader" switches between the two.
class KWTG_API TGxZebraAnalysisStyle : public TGxTexturedAnalysisStyle {
  RSE_CLASS(TGxZebraAnalysisStyle)
 public:
  // Lights in the mirrored room: bars around an axis, or rings about it. Higher numbers count as bars around Z.
  enum EZebraType : std::int32_t { BarsZ = 0, BarsX = 1, BarsY = 2, RingsZ = 3, RingsY = 4, RingsX = 5 };

  TGxZebraAnalysisStyle(const WString& name, FWxStyleEditFlag flag, EZebraType type);
  explicit TGxZebraAnalysisStyle(const RSeStream* stream) : TGxTexturedAnalysisStyle(stream) {}

  EZebraType GetType() const { return m_type; }
  void SetType(EZebraType type);

  bool operator==(TGxAnalysisStyle& other) override;
  void OnApply(GRxDrawTarget* target) override;
  void OnUnApply(GRxDrawTarget* target) override;
  ATTYPE GetATType() override { return Zebra; }
  void GetTextureSize(std::int32_t& width, std::int32_t& height) override { width = height = 1024; }

 private:
  // The request for stripes, as the graphics system reads it.
  class ShaderContext : public GRxLogicalContext {
   public:
    WString GetName() override { return request; }
    std::int32_t GetKind() override { return ZebraRequest; }

    WString request;
  };
  WString ShaderRequest() const;

  EZebraType m_type{-1};
  ShaderContext m_shader;
  bool m_usesShader = false;  // between OnApply and OnUnApply: which of the two was taken
};
