#pragma once

#include "framework/core/Export.h"

#include <cstdint>

class TGxDisplayListNode;
class TGxGraphicsContext;
class TGxRealizationContext;
class TGxRenderContext;
class TGxSceneNode;

// What sketches, work geometry and the content of drawings share: how they are layered, and how they are realized.

// Other libraries pass these as numbers; any other number keeps the depth range.
struct DepthBand {
  enum EKind : std::int32_t {
    Annotations = 1,  // in front of the model
    Imported = 3,     // behind everything, unless the user wants it with the annotations
  };
};

// Draws the node as a plain display-list node does, within the band.
KWTG_API void RenderInDepthRange(TGxDisplayListNode* node, TGxRenderContext* context, std::int32_t kind);

// Is the view drawing shadows, which the user does not want of this kind (TGxDisplayPreferences::EShadowOption)?
KWTG_API bool IsLeftOutOfShadows(const TGxGraphicsContext* view, std::int32_t kind);

// How a class of nodes tells what it records.
struct Retained2D {
  bool marksView = false;      // the graphics context says so meanwhile
  std::int32_t contentId = 0;  // for the receiver of the drawing calls
};

// All of RealizeNode: into a render list when the user wants 2D graphics retained, else RealizeEveryFrame.
KWTG_API void Realize2D(TGxSceneNode& node, TGxRealizationContext* context, const Retained2D& how = {});

// Reports that the node has no list: it is asked to render in each frame.
KWTG_API void RealizeEveryFrame(TGxRealizationContext* context);

KWTG_API bool Retains2D();  // the user's choice
