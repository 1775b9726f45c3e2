#pragma once

#include "framework/core/Export.h"
#include "host/scene/view/TGxGraphicsContext.h"

class PMxBodyNode;
class PMxCompiledBodyAttribute;
class TGxRealizationContext;
class TGxRenderContext;
class TGxSceneSliceCapAttr;
struct BBox;
struct BodyLook;

// Section planes cut bodies; what closes the cut is drawn with the body, or collected in passes of its own.

// While it lives, the body that is drawn in the view is cut on behalf of that realization; null: on nobody's.
class CuttingPass {
 public:
  CuttingPass(TGxGraphicsContext& view, TGxRealizationContext* context)
      : m_capper(dynamic_cast<TGxGCAttachedCapper*>(view.GetAttachment(TGxGCAttachment::Capper))) {
    if (m_capper) m_capper->Begin(context);
  }
  ~CuttingPass() {
    if (m_capper) m_capper->Begin(nullptr);
  }
  CuttingPass(const CuttingPass&) = delete;
  CuttingPass& operator=(const CuttingPass&) = delete;

 private:
  TGxGCAttachedCapper* m_capper;
};

// Draws the body in a look that is in force, cut and closed as the inputs say. The realization context is null outside
// a realization.
KWTG_API void DrawCutBody(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                          TGxRenderContext& render, TGxRealizationContext* context);

// The passes that only collect caps. False: this is none of them, the body is to be drawn.
KWTG_API bool RealizeSectionCaps(PMxBodyNode& node, TGxRealizationContext& context);

// Hands over the body and its material to whoever makes caps outside.
KWTG_API void RealizeCappingMaterial(PMxBodyNode& node, TGxRealizationContext& context);

// Whether the viewer has come to see other cuts than those that the body was last closed at.
KWTG_API bool IsSCAttrChanged(PMxBodyNode& node, TGxRealizationContext& context);

// Nothing of the box is left.
KWTG_API bool IsCutAway(const TGxSceneSliceCapAttr& section, const BBox& worldBox);
