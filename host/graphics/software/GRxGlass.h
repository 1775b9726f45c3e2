#pragma once

#include "host/graphics/software/GRxLayers.h"
#include "host/graphics/software/GRxRaster.h"

#include <cstdint>
#include <vector>

// Triangles that let something shine through. They wait here until all is painted that may show behind them.
class GRxGlass {
 public:
  // Painted alike; three corners a triangle. Of those in one plane the later shows over the earlier.
  void Add(const GRxRasterPaint& paint, std::vector<GRxRasterVertex> vertices, std::vector<std::uint32_t> corners);

  // Paints what waits. None of it does any longer, even where this throws.
  void Paint(GRxFrame& frame);

 private:
  struct Batch {
    GRxRasterPaint paint;
    std::vector<GRxRasterVertex> vertices;
    std::vector<std::uint32_t> corners;
    std::uint32_t firstTriangle;  // of all that wait
  };
  struct Triangle {
    float depth;  // halfway between its corners': few pixels need sorting then
    std::uint32_t batch;
    std::uint32_t corner;  // the first of three
  };
  struct Band {  // of rows
    CRect pixels;
    std::vector<Triangle> triangles;
  };

  // Finds the triangles of each band, and answers about how many pixels all of them take.
  double FillBands(const GRxFrame& frame, const std::vector<Batch>& batches);
  static void PaintBand(GRxFrame& frame, GRxLayers& layers, const std::vector<Batch>& batches, Band& band);

  std::vector<Batch> m_batches;

  // Kept for their memory.
  std::vector<Band> m_bands;
  std::vector<GRxLayers> m_layers;  // one a thread
};
