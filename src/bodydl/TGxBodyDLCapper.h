#pragma once

#include "framework/Export.h"
#include "host/geometry/BBox.h"

#include <cstdint>
#include <span>

class BodyDLSliceCapObject;
class GRxSliceCapObject;
class GRxSlicerCapper;
class QMTxBlendrixBody;
class QMTxBlendrixContext;
class TGxBodyDLBuilder;
class TGxGraphicsContext;
class TGxRealizationContext;

// Closes the cut of a sliced body: cuts its triangles with each slicing plane and draws the faces and outlines of the
// cut. Lives on its user's stack; mesh nodes use it too.
class KWTG_API TGxBodyDLCapper {
 public:
  virtual ~TGxBodyDLCapper() = default;

  // What is cut, and when the caps are drawn: at once, or by the walk after the pass, from the capper context's
  // buffers.
  struct Source {
    bool drawsNow;
    QMTxBlendrixBody* body;
    QMTxBlendrixContext* context;  // of this thread
  };

  enum ECaps : std::uint8_t { Faces = 1, Outlines = 2 };
  void SetCaps(std::uint8_t caps) { m_caps = caps; }

  // Of the object's box; nothing for an empty one. False when a plane's cut failed.
  bool DrawCaps(GRxSlicerCapper& capper, const Source& source, TGxGraphicsContext* graphics, GRxSliceCapObject& object,
                TGxRealizationContext* realization);

 private:
  bool DrawPlaneCap(GRxSlicerCapper& capper, const Source& source, TGxGraphicsContext* graphics,
                    GRxSliceCapObject& object, const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon);
  bool CollectPlaneCap(const Source& source, TGxGraphicsContext* graphics, const OlGeVector3d& normal,
                       std::span<const OlGePoint3d> polygon);

  TGxRealizationContext* m_realization = nullptr;  // during DrawCaps; may be null
  std::uint8_t m_caps = Faces;
  BBox* m_referenceBox = nullptr;  // by which later caps are judged; not owned, may be null
};

// The caps of a solid body's faces, for the renderer: drawn at once while the object is drawn, or collected by a
// realization pass. `level` is the one shown; -1: that of the attributes in force.
KWTG_API void CapByBlending(TGxBodyDLBuilder& builder, std::int32_t level, GRxSlicerCapper& capper,
                            BodyDLSliceCapObject& object, TGxRealizationContext& realization);
KWTG_API void CollectCaps(TGxBodyDLBuilder& builder, std::int32_t mask, TGxGraphicsContext* graphics,
                          TGxRealizationContext& realization);
