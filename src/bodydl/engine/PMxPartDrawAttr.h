#pragma once

#include "framework/core/Export.h"
#include "host/framework/styles/FBxStyleRef.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/nodes/TGxAttribute.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

// How a part is drawn: the styles of its faces and edges, shaded or as a wire frame. Every part node has one, of
// priority 1: one further up, such as that of a single occurrence, counts only with a higher priority.
class KWTG_API PMxPartDrawAttr : public TGxOccSpecAttribute {
  RSE_CLASS(PMxPartDrawAttr)
 public:
  enum EDrawMode : std::int32_t { Shaded = 0, WireFrame = 1 };
  enum EAttrLevel : std::int32_t { Occurrence = 0, Body = 1, ShouldIgnore = 2 };

  PMxPartDrawAttr() = default;
  PMxPartDrawAttr(const RSeRef<FWxRenderingStyle>& faceStyle, const RSeRef<FWxRenderingStyle>& edgeStyle,
                  PMxPartRoleAttr::ERole = PMxPartRoleAttr::Active);
  explicit PMxPartDrawAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  const std::type_info& GetTypeId() const override { return typeid(*this); }
  std::uint64_t DrawingKey() const override;  // by value: each cached occurrence has an attribute of its own
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

  virtual RSeRef<FWxRenderingStyle> GetPartMaterial() const;  // empty when there is no such style, as the next
  virtual void SetPartMaterial(const RSeRef<FWxRenderingStyle>& style);
  virtual RSeRef<FWxRenderingStyle> GetEdgeMaterial() const;
  // Kept, and changes no pixel: edges take their colour from the faces and from the view's TGxVisualStyle.
  virtual void SetEdgeMaterial(const RSeRef<FWxRenderingStyle>& style) { m_edgeStyle = style; }

  // Of the face style; while that is not loaded, as it was when last known.
  virtual const GRxMaterial& GetPartMaterialCache() const;

  virtual EDrawMode GetDrawMode() const { return m_drawMode; }
  virtual void SetDrawMode(EDrawMode mode) { m_drawMode = mode; }

  EAttrLevel GetAttrLevel() const { return m_level; }  // not stored
  void SetAttrLevel(EAttrLevel level) { m_level = level; }

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult Clone(PMxPartDrawAttr* target, RSeCloneCommander* commander);

  FBxStyleRef<FWxRenderingStyle> m_faceStyle, m_edgeStyle;
  GRxMaterial m_material;
  EDrawMode m_drawMode = Shaded;
  EAttrLevel m_level = Occurrence;
};
