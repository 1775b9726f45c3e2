#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/scene/nodes/TGxAttribute.h"
#include "host/scene/nodes/TGxSceneNode.h"

// How the work features below a node are drawn. Each kind has a class of its own, with two variants for the features of
// the origin and of a user's coordinate system: attributes are found by their exact class.
class KWTG_API WorkFeatureAttribute : public TGxOccSpecAttribute {
 public:
  WorkFeatureAttribute() = default;
  explicit WorkFeatureAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  virtual void SetVisibility(bool visible) { m_isVisible = visible; }
  virtual bool GetVisibility() const { return m_isVisible; }

  bool UseColorScheme() const { return m_useColorScheme; }  // in place of the material
  void SetUseColorScheme(bool use) { m_useColorScheme = use; }

  // It only switches features off; their look is for others to say.
  bool OnlyHides() const { return !m_isVisible && m_useColorScheme; }
  std::uint64_t DrawingKey() const override { return OnlyHides() ? 0 : TGxOccSpecAttribute::DrawingKey(); }
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  bool m_isVisible = true;
  bool m_useColorScheme = true;
  GRxMaterial m_material;
  GRxLineStyle m_lineStyle;  // a solid one leaves lines as they are
};

class KWTG_API KWxWorkAxisAttribute : public WorkFeatureAttribute {
  RSE_CLASS(KWxWorkAxisAttribute)
 public:
  using WorkFeatureAttribute::WorkFeatureAttribute;
  virtual void SetAxisMaterial(const GRxMaterial& material) { m_material = material; }
  virtual const GRxMaterial& GetAxisMaterial() const { return m_material; }
  virtual void SetAxisLineStyle(const GRxLineStyle& style) { m_lineStyle = style; }
  virtual const GRxLineStyle& GetAxisLineStyle() const { return m_lineStyle; }
};

class KWTG_API KWxWorkPlaneAttribute : public WorkFeatureAttribute {
  RSE_CLASS(KWxWorkPlaneAttribute)
 public:
  using WorkFeatureAttribute::WorkFeatureAttribute;
  virtual void SetPlaneMaterial(const GRxMaterial& material) { m_material = material; }
  virtual const GRxMaterial& GetPlaneMaterial() const { return m_material; }
  virtual void SetPlaneLineStyle(const GRxLineStyle& style) { m_lineStyle = style; }
  virtual const GRxLineStyle& GetPlaneLineStyle() const { return m_lineStyle; }
};

// Uses the colour scheme again after loading.
class KWTG_API KWxWorkPointAttribute : public WorkFeatureAttribute {
  RSE_CLASS(KWxWorkPointAttribute)
 public:
  using WorkFeatureAttribute::WorkFeatureAttribute;
  virtual void SetPointMaterial(const GRxMaterial& material) { m_material = material; }
  virtual GRxMaterial GetPointMaterial() const { return m_material; }
  virtual void SetPointLineStyle(const GRxLineStyle& style) { m_lineStyle = style; }
  virtual GRxLineStyle GetPointLineStyle() const { return m_lineStyle; }

 private:
  void Load(RSeStream&) { SetUseColorScheme(true); }
};

// The variants of each kind, and from its plain class to them.
template <class Attribute>
struct WorkFeatureVariants;

#define WORK_FEATURE_VARIANT(T, Base) \
  class KWTG_API T : public Base {    \
    RSE_CLASS(T)                      \
   public:                            \
    using Base::Base;                 \
  };
#define WORK_FEATURE(Kind, Node, CachedNode, Attribute, OriginAttribute, UCSAttribute) \
  WORK_FEATURE_VARIANT(OriginAttribute, Attribute)                                     \
  WORK_FEATURE_VARIANT(UCSAttribute, Attribute)                                        \
  template <>                                                                          \
  struct WorkFeatureVariants<Attribute> {                                              \
    using OfOrigin = OriginAttribute;                                                  \
    using OfUCS = UCSAttribute;                                                        \
  };
#include "framework/attributes/WorkFeatures.def"
#undef WORK_FEATURE_VARIANT

KWTG_API bool IsWorkFeature(TGxSceneNode::ENodeType kind);
