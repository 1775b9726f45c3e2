#pragma once

#include "host/graphics/software/GRxDashes.h"
#include "host/graphics/software/GRxRaster.h"

#include <optional>

class GRxLineStyle;

// Draws lines in one style, segment after segment: gives them their width and lets their dashes run on around corners.
// Made for one primitive.
class GRxPen {
 public:
  // So many samples make a pixel of the device, and a model unit at distance 1. Raster and style must outlive it.
  GRxPen(GRxRaster& raster, const GRxLineStyle& style, double samplesPerPixel, double samplesPerUnit);
  GRxPen(const GRxPen&) = delete;
  GRxPen& operator=(const GRxPen&) = delete;

  // Whether the lengths below count, which are in model units; other patterns are measured on the screen.
  bool MeasuresTheModel() const { return m_measuresTheModel; }

  // In a drawing view: dashes go by where lines are seen around this place on the screen, so that those that lie on
  // each other keep their gaps.
  void CountFrom(double x, double y) { m_origin = {x, y}; }

  void Lift();  // the next segment starts another line, or none comes; dashes are drawn now
  // The way is needed only in a drawing view.
  void Draw(const GRxRasterVertex& from, const GRxRasterVertex& to, double length, const OlGeVector3d& way = {});
  void Skip(double length);  // a piece that cannot be seen

 private:
  struct Dash {
    double start, end;  // within the period
  };
  struct Piece {  // of a dashed line
    GRxRasterVertex from, to;
    double length;
    OlGeVector3d way;
    bool isSeen;
  };
  struct Segment;

  void UseDashes();
  void UseBits();
  double WidthAt(const GRxRasterVertex& point) const;
  void DrawLine();
  void DrawByPlace(const OlGePoint2d& origin);
  bool DrawFromEdge();
  void DrawSolid(const GRxRasterVertex& from, const GRxRasterVertex& to);
  void DrawDashes(const Segment& segment);
  GRxRasterStroke DotAt(const Segment& segment, double place, std::size_t dash, const GRxRasterStroke& there,
                        double shortestDash) const;
  void Ink(GRxRasterStroke part, const GRxRasterVertex& from, const GRxRasterVertex& to);
  void Advance(double length);

  GRxRaster& m_raster;
  const GRxLineStyle& m_style;
  double m_samplesPerPixel, m_samplesPerUnit;

  std::vector<Dash> m_dashes;
  double m_period = 0;  // 0: a solid line
  bool m_measuresTheModel = false;

  std::optional<OlGePoint2d> m_origin;
  std::vector<Piece> m_line;
  std::vector<GRxDashedPiece> m_pieces;   // the same, as seen around the origin
  double m_phase = 0;                     // where in the period the next segment starts
  std::optional<GRxRasterStroke> m_last;  // of this line
};
