#pragma once

#include <cstdint>

// The numbers that draw targets are told. Other libraries rely on their values.

// What a Push is to save. Several at once.
struct GRxState {
  enum EMask : std::uint32_t {
    Camera = 0x1,
    ModelingMatrix = 0x2,
    Viewport = 0x4,
    LineStyle = 0x8,
    Color = 0x10,
    Material = 0x20,
    FaceCulling = 0x80,
    DepthTest = 0x100,
    DepthModify = 0x200,
    DepthFunction = 0x400,
    Reserved = 0x800,  // names no state of our targets
    MarkerStyle = 0x2000,
    DrawTo = 0x4000,
    Texture = 0x20000,
    TextureMatrix = 0x40000,
    Transparency = 0x180000,
    DepthPriority = 0x8000000,
    Clipping = 0x30000000,
    DepthRange = 0x80000000,
    Depth = DepthTest | DepthModify | DepthFunction,
    All = ~0u,
  };
  enum ESecondMask : std::uint32_t { ShaderRequest = 0x2 };
};

struct GRxBuffer {
  enum EBuffers : std::uint32_t { Color = 2, Depth = 4, ColorAndDepth = Color | Depth };
};

struct GRxCulling {
  enum EMode : std::int32_t { Off = 0, HidesBackFaces = 1, HidesFrontFaces = 2 };
};

// What passes the depth test.
struct GRxDepthFunction {
  enum EFunction : std::int32_t { NearerOrEqual = 3, Farther = 4 };
};

struct GRxDrawTo {
  enum EMode : std::int32_t {
    DepthOfFacesOnly = -1,  // as the next, and nothing but faces is drawn
    DepthOnly = 0,          // what is drawn hides, but does not show
    ColorAndDepth = 1,
  };
};

struct GRxTransparency {
  enum EType : std::int32_t { Blends = 0, DrawsOpaque = 1 };
};
