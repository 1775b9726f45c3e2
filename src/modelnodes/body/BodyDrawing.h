#pragma once

#include "bodydl/engine/LastColor.h"
#include "framework/core/Export.h"
#include "host/framework/styles/PMxColorStylePrimAttr.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <optional>

class BodyCut;
class TGxBodyDisplayList;
class TGxRenderContext;
class TGxSceneContext;
struct BodyLook;

// How a node of any kind draws a body's display list, in a frame or into a render list:
//
//   const BodyLook look = ...;                             BodyLook.h, BodyFilter.h, PMxCompiledBodyAttribute.h
//   std::optional<BodyCut> cut;                            BodySectionCaps.h
//   if (a section cuts it) cut.emplace(...);
//   const BodyLookInForce inForce(look, list, render);
//   DrawBody(list, look, view, cut ? &*cut : nullptr);
//
// Analyses stand around the last line (BodyAnalyses.h), levels of detail around all of it (BodyDLRealize.h).

// Lets a list be drawn in another colour than its own, which is stored with it, and puts that back. Of a list without
// one the other is kept beside it.
class KWTG_API OwnColorKept {
 public:
  OwnColorKept(SmartPtr<TGxPrimAttrStack> ofList, LastColor& last);                 // the stack may be null
  OwnColorKept(TGxBodyDisplayList& body, std::int32_t group, bool isDrawn = true);  // a BodyGroup
  ~OwnColorKept();
  OwnColorKept(const OwnColorKept&) = delete;
  OwnColorKept& operator=(const OwnColorKept&) = delete;

 private:
  SmartPtr<TGxPrimAttrStack> m_stack;
  LastColor& m_last;
  SmartPtr<TGxColorMaterialPrimAttr> m_color;
  std::optional<TGxColorMaterialPrimAttr> m_own;  // none: the list has no colour
};

// While it lives, the list is drawn where the context stands, and in that look.
class KWTG_API BodyLookInForce {
 public:
  BodyLookInForce(const BodyLook& look, TGxBodyDisplayList& list, TGxRenderContext& render);
  ~BodyLookInForce();
  BodyLookInForce(const BodyLookInForce&) = delete;
  BodyLookInForce& operator=(const BodyLookInForce&) = delete;

 private:
  void SetFaces(const BodyLook& look, TGxBodyDisplayList& list);
  void SetLineStyle(const BodyLook& look);

  const OwnColorKept m_faces, m_edges;
  GRxDrawTarget& m_target;
  bool m_isOpaque;
  std::optional<GRxPushedState> m_lineStyle;
  PMxColorStylePrimAttr m_style;
  TGxFaceCullingPrimAttr m_bothSides;
  TGxTexturePrimAttr m_weldTexture;
  TGxPrimAttrCtx::Scope m_attributes;
};

// What the look's mask asks for, in as many steps as it takes: faces that only hide, lines behind them, lines before
// them. Whole without a cut.
KWTG_API void DrawBody(TGxBodyDisplayList& list, const BodyLook& look, TGxGraphicsContext& view, BodyCut* cut);

// Which sides of its faces (GRxCulling) the body hides where the context stands. What draws faces by themselves, and so
// both their sides, has to hide the same ones, or it covers the picture when the eye stands inside a wall. A section
// lays the inside open, unless it is seen through caps, which show what a whole body does.
KWTG_API std::int32_t HiddenSides(TGxBodyDisplayList& list, const TGxSceneContext& occurrence,
                                  bool hasSeeThroughCaps = false);

// Tells receivers that the opacity of a body stands in place of what its faces say.
class PMxBodyTransparencyOverrideLogicContext : public GRxLogicalContext {
 public:
  explicit PMxBodyTransparencyOverrideLogicContext(GRxDrawTarget* target) : m_target(target) {
    if (m_target) m_target->ApplyLogicalContext(this);
  }
  ~PMxBodyTransparencyOverrideLogicContext() override {
    if (m_target) m_target->UnApplyLogicalContext(this);
  }
  PMxBodyTransparencyOverrideLogicContext(const PMxBodyTransparencyOverrideLogicContext&) = delete;
  PMxBodyTransparencyOverrideLogicContext& operator=(const PMxBodyTransparencyOverrideLogicContext&) = delete;

  WString GetName() override { return u"<PMxBodyTransparencyOverride>"; }

 private:
  GRxDrawTarget* m_target;  // null: not wanted
};
