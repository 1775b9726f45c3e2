#pragma once

#include "host/graphics/software/GRxRasterTexture.h"
#include "host/graphics/values/GRxFrame.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

// The rasteriser: fills the pixels of a picture with triangles, lines and dots. It knows neither cameras nor scenes;
// whoever uses it has brought every point to the screen.

// A point on the screen and what it carries into the triangle.
struct GRxRasterVertex {
  double x = 0, y = 0;  // pixels, y down; a pixel's centre lies at a half
  double z = 0;         // 0 at the near limit, 1 at the far one, beyond them outside
  float u = 0, v = 0;
  GRxFloat4 normal{0, 0, 0, 1};  // in eye space, of any length; last 1 / distance from the eye, 1 without perspective
  GRxFloat4 color{};
};

// How something is painted.
struct GRxRasterPaint {
  // The pixels that may change.
  std::int32_t left = 0, top = 0, right = 0, bottom = 0;

  // Each cut drops what is negative for any of its planes, or only what is negative for all. A plane is a function of
  // (x, y, z, 1) on the screen.
  struct Cut {
    std::vector<std::array<double, 4>> planes;
    bool all = false;
  };
  std::vector<Cut> cuts;

  bool depthTest = true, depthWrite = true;
  bool hidden = false;  // draw what lies farther than what is there, not what lies nearer
  bool colorWrite = true;
  double forward = 0;               // moves everything nearer
  double maxSlopeBias = 0;          // triangles move back by their depth change a pixel, at most so far
  float nearest = 0, farthest = 1;  // the band of depths that 0..1 is mapped into
  std::int32_t culling = 0;         // 1 hides triangles that turn clockwise on the screen, 2 the others

  // Lit: material = own light + diffuse x what the lights give, on both sides. Else the diffuse colour as it is.
  struct Light {
    GRxFloat4 direction;  // in eye space, of unit length, last 0
    GRxFloat4 color;
  };
  std::vector<Light> lights;
  bool lit = false;
  GRxFloat4 glow{};          // what the material shows without any light that has a direction
  GRxFloat4 diffuse{};       // last the opacity
  GRxFloat4 ambientLight{};  // for colours that come with the vertices
  bool vertexColors = false;
  bool blends = false;  // by opacity, else replaces

  std::shared_ptr<const GRxRasterTexture> texture;  // null: none

  // From the eye through pixel (x, y), in eye space: ray[0] + x ray[1] + y ray[2]. Reflections need it.
  std::array<GRxFloat4, 3> ray{GRxFloat4{0, 0, -1, 0}};
};

// Paints into a frame. Pixels count as covered by their centre, and of two triangles that share an edge exactly one
// gets a pixel on it: no gaps, nothing blended twice.
class GRxRaster {
 public:
  // Both must outlive it.
  GRxRaster(GRxFrame& frame, const GRxRasterPaint& paint);

  void Triangle(const GRxRasterVertex& a, const GRxRasterVertex& b, const GRxRasterVertex& c);
  void Line(const GRxRasterVertex& from, const GRxRasterVertex& to);  // one pixel wide, without the end point's
  void Square(const GRxRasterVertex& center, std::int32_t size);      // so many pixels wide

 private:
  GRxFrame& m_frame;
  const GRxRasterPaint& m_paint;
  std::int32_t m_left, m_top, m_right, m_bottom;  // the paint's, within the frame
};
