#pragma once

#include "host/graphics/software/GRxGlass.h"
#include "host/graphics/software/GRxProjection.h"
#include "host/graphics/targets/GRxDrawState.h"

#include <optional>

class GRxMesh;
class GRxPen;

// Brings primitives from their model to the screen and has the rasteriser fill them in. What lets something shine
// through waits until Finish(): first such triangles, then such lines, markers and texts, and all markers with
// pictures.
class GRxPainter {
 public:
  // A primitive that is painted later, with copies of what nothing owns.
  struct Later {
    Later(const GRxPrimitive& of, const std::shared_ptr<const GRxDrawView>& seenBy, const OlGeMatrix3d* movedBy);
    const OlGeMatrix3d* Movement() const { return movement ? &*movement : nullptr; }

    GRxPrimitive primitive;
    std::shared_ptr<const GRxDrawView> view;
    std::optional<OlGeMatrix3d> movement;
  };

  // What of it lies in those rows. The movement comes after the modeling matrix; null: none.
  void Paint(GRxFrame& frame, const GRxPrimitive& primitive, const std::shared_ptr<const GRxDrawView>& view,
             const OlGeMatrix3d* movement, const GRxRows& rows = {});
  void Finish(GRxFrame& frame);

  static bool WaitsForOthers(const GRxPrimitive& primitive, const GRxDrawView& view);  // until Finish()
  static bool DividesItself(const GRxPrimitive& primitive);  // among threads, or is not worth being divided

  struct Work {
    CRect pixels;     // that it may change
    double cost = 0;  // about that of filling so many plainly
  };
  Work WorkOf(const GRxFrame& frame, const GRxPrimitive& primitive, const std::shared_ptr<const GRxDrawView>& view,
              const OlGeMatrix3d* movement);

 private:
  struct Extent {  // of what is drawn
    CRect pixels;
    double nearest;   // its z
    double overhang;  // how far it reaches beside its points, in samples
  };

  // Makes all below ready for a primitive; false when it would change nothing.
  bool Use(const GRxFrame& frame, const GRxPrimitive& primitive, const std::shared_ptr<const GRxDrawView>& view,
           const OlGeMatrix3d* movement);
  void UseView(const GRxFrame& frame);
  void UseDepths(const OlGeMatrix3d& projection);
  void UseLights();
  void UseState();
  void UseModel();
  void PaintFaces(const GRxPrimitive& primitive);  // sets the paint for faces,
  void PaintMarks(const GRxPrimitive& primitive);  // and for what lies on them
  void ComeForward(double leastSteps);

  Extent ExtentOf(const GRxPrimitive& primitive) const;
  double FilledBy(const GRxPrimitive& primitive, const Extent& extent) const;
  bool IsHidden(const GRxFrame& frame, const GRxPrimitive& primitive, const Extent& extent) const;

  void Triangles(GRxFrame& frame, const GRxPrimitive& primitive);
  void LargeMesh(GRxFrame& frame, const GRxMesh& mesh) const;
  void Lines(GRxRaster& raster, const GRxPrimitive& primitive);
  void Dots(GRxRaster& raster, const GRxPrimitive& primitive);
  void Cloud(GRxRaster& raster, const GRxPrimitive& primitive) const;
  void Marker(GRxRaster& raster, const GRxPrimitive& primitive);
  double DepthOfSamples(const OlGePoint3d& point, double samples) const;
  void Text(GRxRaster& raster, const GRxPrimitive& primitive);
  static void Picture(GRxFrame& frame, const GRxPrimitive& primitive);

  static bool IsTextured(const GRxPrimitive& primitive);
  void Segment(GRxPen& pen, const GRxPrimitive& primitive, std::uint32_t from, std::uint32_t to,
               const GRxFloat4* color) const;
  double DashedLength(const OlGePoint3d& from, const OlGePoint3d& to) const;
  double Overhang(const GRxPrimitive& primitive, double distance) const;

  // What follows from the view,
  std::shared_ptr<const GRxDrawView> m_view;
  OlGeMatrix3d m_viewing, m_worldToDevice;   // here the device counts in samples
  std::int32_t m_samples = 1;                // of the frame, each way, to a pixel of the device,
  std::int32_t m_smoothing = 1;              // and to a dot of the picture
  double m_samplesPerUnit = 0;               // at distance 1
  double m_stepAtNear = 0, m_stepAtFar = 0;  // of all depths, however small; see GRxRasterPaint
  double m_pixelAtNear = 0, m_pixelAtFar = 0;

  // the state,
  std::shared_ptr<const GRxDrawState> m_state;
  std::shared_ptr<const GRxRasterTexture> m_texture;
  bool m_wasElsewhere = false;  // the texture was for a moved primitive

  // and the model.
  OlGeMatrix3d m_modelToWorld;
  GRxProjection m_projection;
  bool m_isMirrored = false;

  GRxRasterPaint m_paint;
  std::vector<GRxRasterVertex> m_vertices;
  GRxGlass m_glass;
  std::vector<Later> m_waitingMarks;
  bool m_isFinishing = false;
};
