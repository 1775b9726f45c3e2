#pragma once

#include "framework/core/Export.h"
#include "host/framework/styles/FBx.h"
#include "host/graphics/targets/GRxSlicerCapper.h"

class TGxBodyDisplayList;
class TGxGCAttachedCapper;
class TGxGraphicsContext;
class TGxRealizationContext;
class TGxRenderContext;
class TGxSceneContext;
class TGxSceneSliceCapAttr;
class TGxSectionViewAttr;
struct FaceMatAndEdgeCol;

// Section planes cut bodies; what closes the cut is drawn with the body, or collected in passes of its own.

// For Compile: tells the context's view, if it has one, whether the occurrence is sliced.
KWTG_API void SetSlicingBit(const TGxSceneContext& context, bool isSliced);

// While it lives, what is drawn in the view is cut on behalf of that realization, where that does the work of capping.
// Null: on nobody's.
class KWTG_API CuttingPass {
 public:
  CuttingPass(TGxGraphicsContext& view, TGxRealizationContext* context);
  ~CuttingPass();
  CuttingPass(const CuttingPass&) = delete;
  CuttingPass& operator=(const CuttingPass&) = delete;

 private:
  TGxGCAttachedCapper* m_attachment = nullptr;
};

// The planes of a section, set up for the occurrence where the render context stands. Lives for one drawing.
class KWTG_API BodyCut {
 public:
  // Either attribute may be null. Caps are made only within a realization, and only for a closed body, by its colours.
  BodyCut(TGxSceneSliceCapAttr* section, TGxSectionViewAttr* sectionView, const FaceMatAndEdgeCol& colors,
          bool isClosed, TGxRenderContext& render, TGxRealizationContext* realization = nullptr);

  bool LeavesNothingOf(const BBox& ownBox) const { return m_capper.TestBox(ownBox) < 0; }

  // What the mask (BodyDrawMask) asks for. The realization's capper information gets the capper's state.
  void Draw(TGxBodyDisplayList& list, std::int32_t mask);

 private:
  GRxSlicerCapper1Q1H3Q m_capper;
  TGxGraphicsContext& m_view;
  TGxRealizationContext* m_realization;
};

// Takes note of the cuts that the viewer sees of a body. True when it has to be realized again, for they are others
// than those that it was last closed at. The section is the one that counts for the body, null when none does or the
// body has no caps; the box is in the body's frame. `isSliced`: its realization has heeded a section.
KWTG_API bool NoteCutsInView(TGxRealizationContext& context, TGxSceneSliceCapAttr* section, bool isSliced,
                             const BBox& box);

// The same by the attributes in force and the view's slicing bit. Surfaces have no caps.
KWTG_API bool NoteCutsInView(TGxRealizationContext& context, FBx::BodyType type, const BBox& box);
