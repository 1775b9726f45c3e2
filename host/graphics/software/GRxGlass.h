#pragma once

#include "host/graphics/software/GRxLayers.h"
#include "host/graphics/software/GRxMesh.h"

#include <cstdint>
#include <vector>

// Triangles that let something shine through. They wait here until all is painted that may show behind them.
class GRxGlass {
 public:
  // Of those in one plane the later shows over the earlier.
  void Add(const GRxRasterPaint& paint, const GRxProjection& projection, const GRxPrimitive& primitive);

  // Paints what waits. None of it does any longer, even where this throws.
  void Paint(GRxFrame& frame);

 private:
  struct Batch {
    GRxMesh Mesh() const { return {primitive, projection, paint, vertices}; }

    GRxRasterPaint paint;
    GRxProjection projection;
    GRxPrimitive primitive;
    std::vector<GRxRasterVertex> vertices;
    std::size_t firstTriangle;  // of all that wait
  };
  struct Piece {  // of a triangle
    float depth;  // halfway between its corners': few pixels need sorting then
    std::uint32_t batch;
    std::uint32_t number;  // two for each triangle of the batch, as the near plane may leave so many
  };
  struct Band {  // of rows
    CRect pixels;
    std::vector<Piece> pieces;
  };
  struct Share {  // of all triangles
    std::vector<Band> bands;
    double cost;  // in pixels
  };

  void FillBands(const GRxFrame& frame, const std::vector<Batch>& batches);
  static void FillBands(const GRxFrame& frame, const std::vector<Batch>& batches, std::size_t first, std::size_t end,
                        Share& share);
  void PaintBand(GRxFrame& frame, GRxLayers& layers, const std::vector<Batch>& batches, std::size_t band) const;

  std::vector<Batch> m_batches;

  // Kept for their memory.
  std::vector<Share> m_shares;      // one a thread
  std::vector<GRxLayers> m_layers;  // likewise
};
