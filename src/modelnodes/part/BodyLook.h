#pragma once

#include "bodydl/engine/BodyDLDraw.h"
#include "host/framework/PMxColorStylePrimAttr.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/part/PMxBodyNodeUtil.h"

#include <optional>

class PMxBodyNode;
class PMxCompiledBodyAttribute;
class TGxBodyDisplayList;
class TGxRealizationContext;

// How one drawing of a body looks: what of it is drawn, and in which colours.
struct KWTG_API BodyLook {
  static constexpr GRxColor c_weldColor{1, 0.6f, 0, 1};                          // of welds that are drawn as wires
  static float Rounded(float opacity) { return opacity > 0.66f ? 1 : opacity; }  // hardly transparent is opaque

  std::int32_t mask = BodyDrawMask::Faces | BodyDrawMask::Edges;
  FaceMatAndEdgeCol colors;
  float lineWidth = 1;
  bool isWeldBead = false;  // drawn with the texture of weld beads
  bool onlyHides = false;   // faces are there for what lies behind them
  bool isHidden = false;    // these lines are what lies behind, and dashed

  // In a render list, which serves the view until something changes.
  static BodyLook InList(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs,
                         const TGxRealizationContext& context);
  // Drawn at once, as the view's render styles ask.
  static BodyLook InView(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view);

  bool HasFaces() const { return mask & BodyDrawMask::Faces; }
  bool HasLines() const { return mask & (BodyDrawMask::Edges | BodyDrawMask::Silhouettes); }
  bool HasOpaqueFaces() const { return colors.faceMaterial.GetTransparency() >= 1; }

 private:
  BodyLook(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view);
  void BecomeWireFrame(const PMxCompiledBodyAttribute& inputs, const TGxGraphicsContext& view);
  void SetTransparency(const PMxCompiledBodyAttribute& inputs);
  void BecomeWeldment(const PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs);
};

// What the part's role leaves of a body (BodyDrawMask), and whether its faces only hide what lies behind them.
KWTG_API std::int32_t GenerateFilter(const TGxGraphicsContext& view, std::int32_t role);
KWTG_API bool DoBlankFace(const TGxGraphicsContext& view, std::int32_t role);

// Whether lines that lie behind faces are dashed in that view.
bool HasDashedHiddenLines(const TGxGraphicsContext& view);

// While it lives, a display list is drawn in that look.
class BodyLookInForce {
 public:
  BodyLookInForce(const BodyLook& look, const PMxBodyNode& node, TGxBodyDisplayList& list, TGxGraphicsContext& view);
  ~BodyLookInForce();
  BodyLookInForce(const BodyLookInForce&) = delete;
  BodyLookInForce& operator=(const BodyLookInForce&) = delete;

  bool HasLineStyle() const { return m_lineStyle.has_value(); }  // of its own, not the view's

 private:
  void SetLineStyle(const BodyLook& look, const PMxBodyNode& node);

  TGxGraphicsContext& m_view;
  bool m_isOpaque;
  std::optional<GRxPushedState> m_lineStyle;
  PMxColorStylePrimAttr m_style;
  TGxFaceCullingPrimAttr m_bothSides;
  TGxTexturePrimAttr m_weldTexture;
  TGxPrimAttrCtx::Scope m_attributes;
};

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
