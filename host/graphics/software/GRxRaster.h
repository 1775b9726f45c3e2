#pragma once

#include "host/graphics/images/GRxFrame.h"
#include "host/graphics/images/GRxPicture.h"
#include "host/graphics/software/GRxAside.h"
#include "host/graphics/software/GRxRasterTexture.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <vector>

class GRxLayers;

// The rasteriser: fills the pixels of a picture with triangles, lines and dots. It knows neither cameras nor scenes;
// whoever uses it has brought every point to the screen.

// A point on the screen and what it carries into the triangle.
struct GRxRasterVertex {
  double x = 0, y = 0;  // pixels, y down; a pixel's centre lies at a half
  double z = 0;         // -1 at the near limit, 0 at the far one, beyond them outside
  float u = 0, v = 0;
  GRxFloat4 normal{0, 0, 0, 1};  // in eye space, of any length; last 1 / distance from the eye, 1 without perspective
  GRxFloat4 color{};

  // A line has another use for u: it is 1 where the line is coarse. See GRxAside.
};

struct GRxRows {
  std::int32_t first = 0, end = std::numeric_limits<std::int32_t>::max();
};

// How something is painted.
struct GRxRasterPaint {
  std::int32_t left = 0, top = 0, right = 0, bottom = 0;  // the pixels that may change,
  GRxRows rows;                                           // as far as they lie in these: others paint the rest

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
  std::int32_t culling = 0;  // 1 hides triangles that turn clockwise on the screen, 2 the others

  // How z becomes a depth of the frame: scale * z + start, within a band.
  float scale = 1, start = 0;
  float nearest = -1, farthest = 0;
  float stepAtNear = 0, stepAtFar = 0;    // the depth that tells two things apart; it changes evenly with z
  float pixelAtNear = 0, pixelAtFar = 0;  // the depth that a pixel is wide, likewise
  std::int32_t priority = 0;              // by which it has come forward, in such steps
  bool isMark = false;                    // which lies on faces; see GRxAside
  GRxRoomBehindRound room;

  // Lit: own light + diffuse x what the lights give to the side that is seen + highlights. Else the diffuse colour.
  struct Light {
    GRxFloat4 direction;  // towards it, in eye space, of unit length, last 0
    GRxFloat4 halfway;    // between that and the direction to the eye: the normal of a highlight
    GRxFloat4 color, highlight;
  };
  std::vector<Light> lights;
  bool lit = false;
  GRxFloat4 glow{};          // what the material shows without any light that has a direction
  GRxFloat4 diffuse{};       // last the opacity
  GRxFloat4 ambientLight{};  // for colours that come with the vertices
  GRxFloat4 specular{};
  float shininess = 0;  // 0: no highlights; higher makes them smaller
  bool vertexColors = false;
  bool blends = false;  // by opacity, else replaces

  std::shared_ptr<const GRxRasterTexture> texture;  // null: none

  // From the eye through pixel (x, y), in eye space: ray[0] + x ray[1] + y ray[2]. Its z is -1.
  std::array<GRxFloat4, 3> ray{GRxFloat4{0, 0, -1, 0}};

  GRxFloat4 DepthAt(GRxFloat4 z) const { return Clamped(Clamped(z, -1, 0) * scale + start, nearest, farthest); }
  GRxFloat4 PixelAt(GRxFloat4 z) const { return pixelAtFar + (pixelAtFar - pixelAtNear) * Clamped(z, -1, 0); }
  GRxFloat4 StepAt(GRxFloat4 z) const { return stepAtFar + (stepAtFar - stepAtNear) * Clamped(z, -1, 0); }
  float PixelAt(double z) const { return Between(pixelAtNear, pixelAtFar, z); }
  float StepAt(double z) const { return Between(stepAtNear, stepAtFar, z); }
  GRxAside4::Depths DepthsAt(GRxFloat4 z) const { return {PixelAt(z), StepAt(z), room}; }
  GRxAside::Depths DepthsAt(double z) const { return {PixelAt(z), StepAt(z), room}; }
  static float Between(float atNear, float atFar, double z) {
    return atFar + (atFar - atNear) * static_cast<float>(std::clamp(z, -1.0, 0.0));
  }

  // Triangles that lie so closely behind others are in their plane, and show: by a share of a step, and by what depths
  // are rounded, which is a share of themselves.
  static constexpr float c_rounding = 0x1p-22f;
  float ToleranceAt(double z) const { return StepAt(z) / 8; }
};

// A straight piece of a line of any width.
struct GRxRasterStroke {
  GRxRasterVertex from, to;
  double width = 1;

  // Its ends are round, but cut off square so far beyond their points.
  static constexpr double c_uncut = 1e9;
  double beforeStart = c_uncut, afterEnd = c_uncut;

  double widthAtEnd = width;  // on the way there it changes evenly

  // The direction of the line that it is a dash of, of unit length: a short one's own ends tell it too roughly for a
  // wide line. 0: as they tell.
  double right = 0, down = 0;
};

// One of millions of points.
struct GRxRasterSpeck {
  double x, y;
  float z;
  std::uint32_t color;  // as the frame has it
};

// Whether a pixel hides all marks from that depth on which run no farther beside its middle than the reach.
bool GRxHidesMarks(const GRxFrame& frame, std::size_t pixel, float depth, double reach, const GRxAside::Depths& depths);

// Paints into a frame. Pixels count as covered by their centre, and of two triangles that share an edge exactly one
// gets a pixel on it: no gaps, nothing blended twice.
class GRxRaster {
 public:
  // All must outlive it. With layers, triangles that let something shine through are sorted with others.
  GRxRaster(GRxFrame& frame, const GRxRasterPaint& paint, GRxLayers* layers = nullptr);

  // With a colour of its own, or null: then its corners have some, as far as the paint asks for them.
  void Triangle(const GRxRasterVertex& a, const GRxRasterVertex& b, const GRxRasterVertex& c,
                const GRxFloat4* color = nullptr);
  void Line(const GRxRasterVertex& from, const GRxRasterVertex& to);       // one pixel wide, without the end point's
  void Square(const GRxRasterVertex& center, std::int32_t size);           // so many pixels wide
  void Specks(std::span<const GRxRasterSpeck> specks, std::int32_t size);  // the same, never blended

  // With smooth edges a pixel takes as much of the colour as the stroke covers of it. What the stroke before it has
  // painted is not painted again, or joints would show as beads; null: none.
  void Stroke(const GRxRasterStroke& stroke, const GRxRasterStroke* before);

  // The same for a small flat area that loops go around, given as in OlGeRegion: all strokes of a letter weigh alike.
  // With hard edges they are a pixel wide at least. Its depth is that of the plane through three points.
  void Area(std::span<const GRxRasterVertex> points, std::span<const std::uint32_t> loopEnds,
            const std::array<GRxRasterVertex, 3>& plane);

  // Fills a square with the picture, blended by its alpha.
  void Stamp(const GRxPicture& picture, const GRxRasterVertex& upperLeft, std::int32_t size);

  bool IsSmooth() const { return m_frame.smoothing > 1; }
  const CRect& Pixels() const { return m_pixels; }  // that may change, in all rows

 private:
  GRxFrame& m_frame;
  const GRxRasterPaint& m_paint;
  GRxLayers* m_layers;                            // null: none
  CRect m_pixels;                                 // the paint's, within the frame,
  std::int32_t m_left, m_top, m_right, m_bottom;  // and those painted now
};
