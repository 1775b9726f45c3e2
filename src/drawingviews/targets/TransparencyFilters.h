#pragma once

#include "framework/core/Export.h"
#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

class TGxGraphicsContext;

// What can be seen through has to come after everything else, so a drawing view draws its bodies under two filters:
// one for what is opaque, and one for the rest. Each lives on the stack of the code that draws.

// Lets the meshes and lines of scene items pass, or not.
class KWTG_API PrimitiveFilter : public GRxDrawTargetSurrogate {
 public:
  using GRxDrawTargetSurrogate::DrawLineStrip;
  void DrawLineStrip(Points points, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                     Indices indices = {}, GRxGeometryResource* resource = nullptr) override;
  void DrawLineSet(Points points, Indices segments, Normals normals = {}, Colors colors = {}, TexCoords texCoords = {},
                   std::int32_t = 0, std::int32_t = -1, GRxGeometryResource* resource = nullptr) override;
  void DrawIndexedMesh(Points points, Indices triangles, Normals normals = {}, Colors colors = {},
                       TexCoords texCoords = {}, std::int32_t = 0, std::int32_t = -1,
                       GRxGeometryResource* resource = nullptr) override;

 protected:
  bool IsBlending() { return IsTransparencyEnabled() && GetTransparencyType() == GRxTransparency::Blends; }

 private:
  virtual bool Passes() = 0;  // a primitive in the state of the moment
};

// Knows what stands between GRxOpensContent and GRxClosesContent: an opaque body with what blends on it, or a cap.
class KWTG_API OpaqueContentFilter : public PrimitiveFilter {
 public:
  using GRxDrawTargetSurrogate::ApplyLogicalContext;
  void ApplyLogicalContext(GRxLogicalContext* context) override;
  void UnApplyLogicalContext(GRxLogicalContext* context) override;

 protected:
  bool IsInOpaqueContent() const { return m_isInOpaqueContent; }

 private:
  bool m_isInOpaqueContent = false;
};

// Drops what blends, and notes that there was some. Opaque content passes.
class KWTG_API TGxOpaqueSurfaceDrawtarget : public OpaqueContentFilter {
 public:
  bool HasSeenTransparency() const { return m_hasSeenTransparency; }

 protected:
  bool Passes() override;

 private:
  bool m_hasSeenTransparency = false;
};

// The same, but the picture of a raster view gets the visible lines of see-through bodies.
class KWTG_API TGxOpaqueSurfaceDrawtargetEX : public TGxOpaqueSurfaceDrawtarget {
 public:
  explicit TGxOpaqueSurfaceDrawtargetEX(TGxGraphicsContext* view) : m_view(view) {}

 private:
  bool Passes() override;

  TGxGraphicsContext* m_view;  // may be null
};

// Drops all that does not blend.
class KWTG_API TGxBlendedTransparentDrawtargetEX : public PrimitiveFilter {
  bool Passes() override { return IsBlending(); }
};

// Drops opaque content with what blends on it, such as the thread of a bolt: TGxOpaqueSurfaceDrawtarget has let all of
// that pass before.
class KWTG_API NoOpaqueContentFilter : public OpaqueContentFilter {
  bool Passes() override { return !IsInOpaqueContent(); }
};
