/*
 * Lets a display list class inherit the calls that its builder answers, plus two ways to draw only
 * a part of it. The deriving class passes itself as `List`, so the casts down to it are resolved
 * at compile time and need no virtual methods. Upkeep and attribute calls go to the builder, while
 * the draw calls go back to `List::Draw` with a mask for faces or edges.
 */
#pragma once

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLEngine.h"

// What the display lists of solid and T-spline bodies hand on to their builder in the same way. `List` has GetBuilder
// and Draw.
template <class List>
class BodyDLOperations {
 public:
  void CompactLists() { Builder().CompactLists(); }
  void InvalidateCoalesced() { Builder().InvalidateCoalesced(); }
  TGxDisplayList* GetCoalescedFaceDL() const { return Builder().GetCoalescedFaceDL(); }
  void DeleteOldCribbedLODs(TGxRealizationContext* context) { Builder().DeleteOldCribbedLODs(context); }

  SmartPtr<TGxPrimAttrStack> GetAttributes(std::int32_t group, bool create) {
    return Builder().GetAttributes(group, create);
  }
  void SetFaceColor(const GRxColor& color, std::int32_t priority) {
    Builder().SetColor(BodyGroup::Faces, color, priority);
  }
  void SetEdgeColor(const GRxColor& color, std::int32_t priority) {
    Builder().SetColor(BodyGroup::Edges, color, priority);
  }
  void SetFaceMaterial(const GRxMaterial& material, std::int32_t priority) {
    Builder().SetMaterial(BodyGroup::Faces, material, priority);
  }

  void DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
    static_cast<List*>(this)->Draw(BodyDrawMask::Faces, graphics, attributes, nullptr);
  }
  void DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
    static_cast<List*>(this)->Draw(BodyDrawMask::Edges, graphics, attributes, nullptr);
  }

 private:
  // The builder is dereferenced unchecked, so GetBuilder may not return null. The const_cast lets
  // const callers use a GetBuilder that is not const itself.
  BodyDLEngine& Builder() const { return *const_cast<List*>(static_cast<const List*>(this))->GetBuilder(); }
};
