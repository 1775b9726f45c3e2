#pragma once

#include <cstdint>

class BodyDLSliceCapObject;
class GRxSlicerCapper;
class TGxBodyDLBuilder;
class TGxDisplayList;
class TGxGraphicsContext;
class TGxPrimAttrCtx;
class TGxRealizationContext;

// What section planes add to one draw of a solid body's level. Its cut is closed in one of three ways, as the view's
// section state says:
//
//   at once          the caps are cut from the body's triangles and drawn before its faces
//   in two passes    the first hands the capper to the capper context, the second leaves the caps there; neither draws
//   by the capper    which is handed on, with the material of the caps
class BodyDLCutting {
 public:
  // Capper and realization context may be null. Without the latter the cut is left to the capper.
  BodyDLCutting(TGxBodyDLBuilder& builder, std::int32_t level, TGxGraphicsContext& view, TGxPrimAttrCtx& attributes,
                GRxSlicerCapper* capper, TGxRealizationContext* realization)
      : m_builder(builder),
        m_level(level),
        m_view(view),
        m_attributes(attributes),
        m_capper(capper),
        m_realization(realization) {}

  bool TakesPassWithoutDrawing(std::int32_t mask) const;  // false: the body is to be drawn
  void DrawFaces(TGxDisplayList& faces) const;            // needs the capper

 private:
  void WantCapBody() const;
  void HandOverCapper() const;
  void CloseCut(BodyDLSliceCapObject& object) const;
  void CapByBlending(BodyDLSliceCapObject& object) const;
  bool ShowsInside(BodyDLSliceCapObject& object) const;
  bool HasSeeThroughCaps(BodyDLSliceCapObject& object) const;
  void FinishForCapper(TGxDisplayList& faces) const;
  bool IsInSectionState(std::uint8_t bits) const;
  bool AreCapsDone() const;

  TGxBodyDLBuilder& m_builder;
  std::int32_t m_level;
  TGxGraphicsContext& m_view;
  TGxPrimAttrCtx& m_attributes;
  GRxSlicerCapper* m_capper;
  TGxRealizationContext* m_realization;
};

// What the first capping pass tells the capper of a body.
struct CapperFlags {
  enum EFlags : std::uint32_t { IsCutAway = 0x1, IsCut = 0x10, IsWhole = 0x20 };
};
