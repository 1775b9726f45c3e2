#pragma once

#include "bodydl/engine/BodyDLDraw.h"
#include "host/framework/styles/FBx.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"

#include <optional>

class PMxCompiledBodyAttribute;
class TGxRealizationContext;
struct GRxChangeData;

// What a body is, as far as that decides how it looks.
struct BodyKind {
  FBx::BodyType type = FBx::Solid;
  bool isConstructionSurface = false;
  bool isShrinkWrap = false, isQ2V = false;  // of a construction surface
  bool isWeldment = false;
  SmartPtr<TGxAttributeStack> ownAttributes = {};  // of its node; may be null

  bool IsWireWeld() const { return isWeldment && type == FBx::Weldment; }
};

// How one drawing of a body looks: what of it is drawn, and in which colours. Plain data, which a kind of node with
// rules of its own fills by itself.
struct KWTG_API BodyLook {
  static float Rounded(float opacity) { return opacity > 0.66f ? 1 : opacity; }  // hardly transparent is opaque

  std::int32_t mask = BodyDrawMask::Faces | BodyDrawMask::Edges;
  FaceMatAndEdgeCol colors;
  bool onlyHides = false;               // faces are there for what lies behind them
  bool addsHiddenLines = false;         // lines that lie behind faces are drawn too, in the view's pattern
  std::optional<std::uint16_t> dashes;  // of all lines
  float lineWidth = 1;
  bool isWeldment = false;
  bool isWireWeld = false;
  bool hasWeldTexture = false;

  bool HasFaces() const { return mask & BodyDrawMask::Faces; }
  bool HasLines() const {
    return mask & (BodyDrawMask::Edges | BodyDrawMask::Silhouettes | BodyDrawMask::SliceOutline);
  }
  bool HasLineStyle() const { return HasLines() && (dashes || lineWidth != 1); }  // of its own, not the view's
  bool HasOpaqueFaces() const { return colors.faceMaterial.GetTransparency() >= 1; }
};

// What closes a body where it is cut, by the colours of its faces and edges: one rule for live, cached and mesh bodies.
struct CapColors {
  GRxMaterial faces;
  GRxColor outline;
};
KWTG_API CapColors CapColorsOf(const FaceMatAndEdgeCol& body);

// The rules for the bodies of parts.
namespace PartBodyLook {

// In a render list, which serves the view until something changes.
KWTG_API BodyLook InList(const BodyKind& kind, const PMxCompiledBodyAttribute& inputs,
                         const TGxRealizationContext& context);

// Drawn at once, as the view's render styles ask.
KWTG_API BodyLook InView(const BodyKind& kind, const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view);

// The body's colours there, for what is drawn beside it: its caps, a highlight.
KWTG_API FaceMatAndEdgeCol ColorsInList(const BodyKind& kind, const PMxCompiledBodyAttribute& inputs,
                                        TGxGraphicsContext& view);

// The colour that one occurrence of a shared drawing gets.
KWTG_API void ColorSharedDrawing(const BodyKind& kind, const PMxCompiledBodyAttribute& inputs, GRxChangeData& changes);

}  // namespace PartBodyLook
