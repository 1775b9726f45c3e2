#pragma once

#include "framework/attributes/BoolAttr.h"
#include "host/graphics/values/GRxColor.h"
#include "host/graphics/values/GRxLineStyle.h"

#include <cstdint>

class RDxPlanarSketch;
class RSeCloneCommander;
class SCxSketchNode;
class TGxTextStyleManager;
class UTxResult;

// What the application hangs on nodes to say how the sketches below them are shown.

class KWTG_API KWxSketchNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWxSketchNodeVisAttribute)
 public:
  using BoolAttr::BoolAttr;
  std::uint64_t DrawingKey() const override { return 0; }
};

class KWTG_API KWxSketch3dNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWxSketch3dNodeVisAttribute)
 public:
  using BoolAttr::BoolAttr;
  std::uint64_t DrawingKey() const override { return 0; }
};

// Dimensions and constraint glyphs of both kinds of sketch; hidden ones are not picked either.
class KWTG_API KWxSketchDimsVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWxSketchDimsVisAttribute)
 public:
  using BoolAttr::BoolAttr;
};

// Imposes a colour, aspects of a line style or a dimmed look on planar sketches.
class KWTG_API KWxOccGraphicsAttribute : public TGxAttribute {
  RSE_CLASS(KWxOccGraphicsAttribute)
 public:
  enum EFlags : std::uint32_t {
    Color = 0x01,
    LinePattern = 0x02,
    LineWeight = 0x04,
    LineScale = 0x08,
    InferenceScope = 0x10,  // dimmed; never stored
    Line = LinePattern | LineWeight | LineScale,
  };

  KWxOccGraphicsAttribute() = default;
  explicit KWxOccGraphicsAttribute(const GRxColor& color) : m_color(color), m_flags(Color) {}
  KWxOccGraphicsAttribute(const GRxColor& color, const GRxLineStyle& style, std::uint32_t flags)
      : m_color(color), m_lineStyle(style), m_flags(flags) {}
  KWxOccGraphicsAttribute(const GRxLineStyle& style, std::uint32_t flags) : m_lineStyle(style), m_flags(flags) {}
  explicit KWxOccGraphicsAttribute(const RSeStream* stream) : TGxAttribute(stream) {}

  // The setters switch on what they set, and nothing off.
  const GRxColor& GetColor() const { return m_color; }
  void SetColor(const GRxColor& color) { m_color = color, m_flags |= Color; }
  const GRxLineStyle& GetLineStyle() const { return m_lineStyle; }
  void SetLineStyle(const GRxLineStyle& style, std::uint32_t flags) { m_lineStyle = style, m_flags |= flags; }
  std::uint32_t GetClientId() const { return m_clientId; }  // the application's
  void SetClientId(std::uint32_t id) { m_clientId = id; }

  std::uint32_t Flags() const { return m_flags; }
  bool IsColorOn() const { return m_flags & Color; }
  void EnableColor() { m_flags |= Color; }
  void DisableColor() { m_flags &= ~Color; }
  bool IsLinePatternOn() const { return m_flags & LinePattern; }
  void EnableLinePattern() { m_flags |= LinePattern; }
  void DisableLinePattern() { m_flags &= ~LinePattern; }
  bool IsLineWeightOn() const { return m_flags & LineWeight; }
  void EnableLineWeight() { m_flags |= LineWeight; }
  void DisableLineWeight() { m_flags &= ~LineWeight; }
  bool IsLineScaleOn() const { return m_flags & LineScale; }
  void EnableLineScale() { m_flags |= LineScale; }
  void DisableLineScale() { m_flags &= ~LineScale; }
  bool InConstraintInferenceScope() const { return m_flags & InferenceScope; }
  void EnableConstraintInferenceScope() { m_flags |= InferenceScope; }
  void DisableConstraintInferenceScope() { m_flags &= ~InferenceScope; }

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult Clone(KWxOccGraphicsAttribute* target, RSeCloneCommander* commander);

  GRxColor m_color;
  GRxLineStyle m_lineStyle;
  std::uint32_t m_flags = 0;
  std::uint32_t m_clientId = 0;
};

// Names whose text styles the texts and dimensions of a sketch have.
class KWTG_API KWxTextStyleMgrAttribute : public TGxAttribute {
  RSE_CLASS(KWxTextStyleMgrAttribute)
 public:
  explicit KWxTextStyleMgrAttribute(RSeRef<RDxPlanarSketch> sketch) : m_sketch(sketch) {}
  KWxTextStyleMgrAttribute(const TGxAttributePriority& priority, RSeRef<SCxSketchNode> node);
  explicit KWxTextStyleMgrAttribute(const RSeStream* stream) : TGxAttribute(stream) {}

  TGxTextStyleManager* GetTextStyleManager();  // of the node's document, else of the sketch's; may be null

 private:
  UTxResult Clone(KWxTextStyleMgrAttribute* target, RSeCloneCommander* commander);

  RSeRef<RDxPlanarSketch> m_sketch;
  RSeRef<SCxSketchNode> m_node;  // in cached scenes; not stored
};
