#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/view/TGxValue.h"

#include <cstdint>

// The user's settings for all views. Whoever changes one while a scene is shown invalidates its root node.
class TGxDisplayPreferences {
 public:
  static TGxDisplayPreferences* GetDisplayPreferences();  // never null

  enum EFacetingOptions : std::uint32_t {
    AlwaysRefacets = 0x1,
    EdgesLeaveRefaceting = 0x2,  // drawing edges alone does not change the former
    DropsMessages = 0x4,
    KeepsTextureOrientation = 0x8,
    ConeRefinement = 0xF0,          // four bits: how much finer conical faces are
    SplineRefinement = 0xF00,       // four bits
    FacetLength = 0xF000,           // n in four bits: a facet is at most 1 / 2^n of the body
    ActivatesForQuality = 0x10000,  // bodies, for output of high quality
    MendsMissingIndex = 0x20000,
    MendsIncompleteLevels = 0x40000,
    ChecksCribbingMemory = 0x200000,
  };
  TGX_GET(std::uint32_t, FacetingOptions, MendsMissingIndex | MendsIncompleteLevels)
  TGX_GET(double, MaxFacetingMagnification, 1.0)   // above 0; no view has bodies finer than 0.0003 / this of their size
  TGX_GET(double, LODSpacingFactor, 3.0)           // above 1: how far the tolerances of two levels lie apart
  TGX_GET(double, MinIcosaWrapTolerance, 0)        // 0: bodies are never simplified
  TGX_GET(double, MinLoopDiameterFactor, 0)        // 0: no loop is dropped
  TGX_GET(std::int32_t, MeshCoalesceOptions, 100)  // meshes with at least so many points are referenced, not merged
  TGX_GET(std::int32_t, RefacetingTimeout, 0)      // seconds, 0: none
  TGX_GET(std::int32_t, MinCircleSegments, 0)      // counts above 5
  TGX_GET(double, IncrInvalidateThresh, 0.5)       // share of changed faces up to which an update is incremental
  TGX_GET(bool, DisableAutoRefaceting, false)
  TGX_IS(bool, PreviewDisplay, false)
  TGX_BOTH(double, FacetDegradeFactor, 1.0)

  enum EShadowOption : std::int32_t {
    WorkGeometryShadow = 0,
    NoteShadow = 1,
    SketchShadow = 3,  // and view nodes
    SurfaceBodyShadow = 6,
    TransparentBodyShadow = 13,
    GlyphShadow = 14,
    DimensionShadow = 15,
  };
  bool GetShadowOption(std::int32_t option) const { return !(m_shadowless >> (option & 31) & 1); }
  void SetShadowOption(std::int32_t option, bool on) { Switch(m_shadowless, 1u << (option & 31), !on); }

  TGX_GET(bool, Use2DRetained, false)  // 2D nodes go into render lists
  TGX_GET(bool, DrawOrlaNodeTop, false)
  TGX_GET(bool, DrawViewFrontOfFilledRegion, false)
  TGX_GET(bool, SliceContent, false)
  TGX_BOTH(bool, EnableInactiveComponentShaded, true)
  TGX_BOTH(bool, EnableInactiveComponentEdges, true)
  TGX_GET(std::int32_t, InactiveComponentShadedOpqPercent, 50)  // 0 to 100, as the next two
  TGX_GET(std::int32_t, EnabledOpaquePercentage, 50)
  TGX_GET(std::int32_t, BackgroundOpaquePercentage, 50)

  // Styles of active, enabled and background components: 0x10000 to 0x80000, 0x100000 alternate edge colour, 0x200000
  // opacity. The general word has 128.
  bool IsActiveDisplayStyleOn(std::uint32_t style) const { return m_activeStyles & style; }
  bool IsEnabledDisplayStyleOn(std::uint32_t style) const { return m_enabledStyles & style; }
  bool IsBackgroundDisplayStyleOn(std::uint32_t style) const { return m_backgroundStyles & style; }
  bool IsGeneralDisplayStyleOn(std::uint32_t style) const { return m_generalStyles & style; }
  void SetActiveDisplayStyle(std::uint32_t style, bool on) { Switch(m_activeStyles, style, on); }
  void SetEnabledDisplayStyle(std::uint32_t style, bool on) { Switch(m_enabledStyles, style, on); }
  void SetBackgroundDisplayStyle(std::uint32_t style, bool on) { Switch(m_backgroundStyles, style, on); }
  void SetGeneralDisplayStyle(std::uint32_t style, bool on) { Switch(m_generalStyles, style, on); }

  TGX_GET(GRxColor, ActiveAlternateEdgeColor, 0, 0, 0, 1)
  TGX_GET(GRxColor, EnabledAlternateEdgeColor, 0, 0, 0, 1)
  TGX_GET(GRxColor, InactiveComponentEdgeColor, 0, 0, 0, 1)
  TGX_GET(bool, SolidLinesForHiddenEdges, false)
  TGX_GET(std::uint16_t, HiddenLinePattern, 0)  // 0 and 0xFFFF: not dashed
  TGX_GET(double, UIScaleFactor, 1.0)
  TGX_GET(double, MinFrameRate, 0)

 private:
  static void Switch(std::uint32_t& word, std::uint32_t bits, bool on) { word = on ? word | bits : word & ~bits; }

  std::uint32_t m_shadowless = 0;
  std::uint32_t m_activeStyles = 0, m_enabledStyles = 0, m_backgroundStyles = 0, m_generalStyles = 0;
};

inline TGxDisplayPreferences& DisplayPreferences() { return *TGxDisplayPreferences::GetDisplayPreferences(); }
