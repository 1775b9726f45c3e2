#pragma once

#include "framework/core/Export.h"
#include "host/geometry/BBox.h"

#include <cstdint>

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
  // What is cut, and when the caps are drawn: at once, or by the walk after the pass, from the buffers of the capper
  // context. Several threads may collect caps at once.
  struct Source {
    bool drawsNow;
    QMTxBlendrixBody* body;
    QMTxBlendrixContext* context;  // of this thread
  };

  // Drawn at once, faces come without outlines: those of the sliced geometry are there already.
  enum ECaps : std::uint8_t { Faces = 1, Outlines = 2 };
  void SetCaps(std::uint8_t caps) { m_caps = caps; }

  // A box that the capper context's state has either recorded from the cap faces, or compared with them: those that are
  // much smaller are left out. Not owned; null: neither.
  void SetReferenceBox(BBox* box) { m_referenceBox = box; }

  // In the object's box; nothing for an empty one. False when a cut failed. The realization context may be null, but
  // not for collecting.
  bool DrawCaps(const GRxSlicerCapper& capper, const Source& source, TGxGraphicsContext* graphics,
                GRxSliceCapObject& object, TGxRealizationContext* realization);

 private:
  class Pass;

  std::uint8_t m_caps = Faces;
  BBox* m_referenceBox = nullptr;
};

// The caps of a solid body at a level of detail, for the renderer: drawn at once, before the object that shows its
// faces, or collected by a realization pass. Both leave out what needs no caps.
KWTG_API void CapByBlending(TGxBodyDLBuilder& builder, std::int32_t level, const GRxSlicerCapper& capper,
                            GRxSliceCapObject& object, TGxGraphicsContext* graphics,
                            TGxRealizationContext& realization);
KWTG_API void CollectCaps(TGxBodyDLBuilder& builder, std::int32_t level, std::int32_t mask,
                          TGxGraphicsContext* graphics, TGxRealizationContext& realization);
