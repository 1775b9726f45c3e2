/*
 * Decides for one primitive at a time whether a draw call goes on to the next target. The draw
 * overrides put the question to the virtual Passes(), which answers from the blending state of the
 * moment and from whether the call stands between the two content codes. Those codes arrive
 * through ApplyLogicalContext, in the same stream as the draw calls, so a primitive is judged by
 * the last code that came before it.
 */
#include "drawingviews/targets/TransparencyFilters.h"

#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

void PrimitiveFilter::DrawLineStrip(Points points, Normals normals, Colors colors, TexCoords texCoords, Indices indices,
                                    GRxGeometryResource* resource) {
  if (Passes()) GRxDrawTargetSurrogate::DrawLineStrip(points, normals, colors, texCoords, indices, resource);
}

void PrimitiveFilter::DrawLineSet(Points points, Indices segments, Normals normals, Colors colors, TexCoords texCoords,
                                  std::int32_t first, std::int32_t count, GRxGeometryResource* resource) {
  if (Passes())
    GRxDrawTargetSurrogate::DrawLineSet(points, segments, normals, colors, texCoords, first, count, resource);
}

void PrimitiveFilter::DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors colors,
                                      TexCoords texCoords, std::int32_t first, std::int32_t count,
                                      GRxGeometryResource* resource) {
  if (Passes())
    GRxDrawTargetSurrogate::DrawIndexedMesh(points, triangles, normals, colors, texCoords, first, count, resource);
}

// A code travels in the pointer argument itself, so the argument is compared as a number and must
// not be dereferenced before this test.
static bool IsCode(const GRxLogicalContext* context, GRxContextCode code) {
  return reinterpret_cast<std::intptr_t>(context) == code;
}

// The codes stop here and are not forwarded. The state is a flag and not a count: one closing code
// ends the content, however many opening codes came before.
void OpaqueContentFilter::ApplyLogicalContext(GRxLogicalContext* context) {
  if (IsCode(context, GRxOpensContent)) m_isInOpaqueContent = true;
  else if (IsCode(context, GRxClosesContent)) m_isInOpaqueContent = false;
  else PrimitiveFilter::ApplyLogicalContext(context);
}

void OpaqueContentFilter::UnApplyLogicalContext(GRxLogicalContext* context) {
  // Taking back a code changes nothing; the content lasts until GRxClosesContent is applied.
  if (!IsCode(context, GRxOpensContent) && !IsCode(context, GRxClosesContent))
    PrimitiveFilter::UnApplyLogicalContext(context);
}

bool TGxOpaqueSurfaceDrawtarget::Passes() {
  if (IsInOpaqueContent() || !IsBlending()) return true;
  // Noted before the derived class has its say: a primitive that TGxOpaqueSurfaceDrawtargetEX lets
  // through after all still counts as transparency seen.
  m_hasSeenTransparency = true;
  return false;
}

bool TGxOpaqueSurfaceDrawtargetEX::Passes() {
  using View = TGxGraphicsContext;
  if (TGxOpaqueSurfaceDrawtarget::Passes()) return true;
  return m_view && m_view->TestFlagAny(View::MakesUnshadedImage | View::MakesShadedImage) &&
         m_view->IsRenderStyleOn(TGxRenderStyle::Edges) &&
         !m_view->IsRenderStyleOn(TGxRenderStyle::Faces | TGxRenderStyle::HiddenLines);
}
