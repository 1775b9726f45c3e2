#pragma once

#include "framework/core/Hook.h"
#include "host/framework/model/SketchObjects.h"
#include "host/runtime/RSeStream.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/utility/UTxResult.h"

// One dimension of a sketch, as an item of its constraint list. Its children are what shows; the application makes
// them, and says whether they are up to date.
class KWTG_API KWxBaseStateDimensionItem : public TGxDisplayListMask {
  RSE_CLASS(KWxBaseStateDimensionItem)
 public:
  KWxBaseStateDimensionItem() { SetMask(1); }
  explicit KWxBaseStateDimensionItem(const RSeStream* stream) : TGxDisplayListMask(stream) {}

  virtual RSeRef<KWxDimensionStateBase> GetDimensionState() { return {}; }
  virtual void BuildDisplayList(TGxGraphicsContext*) {}
  virtual bool IsValid() const { return m_isValid; }
  virtual void SetInvalid() { m_isValid = false; }
  virtual void SetValid() { m_isValid = true; }

 protected:
  void BuildAndDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);

  bool m_isValid = false;  // stored by the derived classes, behind their model
};

// A dimension that has its class's hook build it at each draw until it is valid.
template <class Self, class Model>
class DimensionItemOf : public KWxBaseStateDimensionItem {
 public:
  explicit DimensionItemOf(const RSeRef<Model>& model) : m_model(model) {}
  explicit DimensionItemOf(const RSeStream* stream) : KWxBaseStateDimensionItem(stream) {}

  void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override { BuildAndDraw(graphics, attributes); }
  RSeRef<KWxDimensionStateBase> GetDimensionState() override {
    return Self::c_pExtra->GetDimensionState(static_cast<Self*>(this));
  }
  void BuildDisplayList(TGxGraphicsContext* graphics) override {
    Self::c_pExtra->BuildDisplayList(static_cast<Self*>(this), graphics);
  }

 protected:
  void Save(RSeStream& stream) { stream.Write(m_isValid); }
  void Load(RSeStream& stream) { stream.Read(m_isValid); }
  UTxResult Clone(Self* target, RSeCloneCommander*) {
    target->m_isValid = m_isValid;
    return {};
  }

  RSeRef<Model> m_model;
};

template <class Item, class Extra, HookHead<Extra>& Head>
class DimensionHookOf : public HookChain<Extra, Head> {
 public:
  virtual RSeRef<KWxDimensionStateBase> GetDimensionState(Item*) { return {}; }
  virtual void BuildDisplayList(Item*, TGxGraphicsContext*) {}
  virtual bool IsTessaly() const { return false; }
};

// Each class has a hook of its own, `Item::Extra`. What follows the accessor are further members.
#define KWTG_DIMENSION_ITEM(Item, Model, Accessor, ...)       \
  class KWTG_API Item : public DimensionItemOf<Item, Model> { \
    RSE_CLASS(Item)                                           \
   public:                                                    \
    class Extra;                                              \
    using DimensionItemOf::DimensionItemOf;                   \
    RSeRef<Model> Accessor() const { return m_model; }        \
    __VA_ARGS__                                               \
   private:                                                   \
    friend DimensionItemOf;                                   \
    static HookHead<Extra> c_pExtra;                          \
  };                                                          \
  class KWTG_API Item::Extra : public DimensionHookOf<Item, Item::Extra, Item::c_pExtra> {};

// The dimensions of planar sketches: class, model object, accessor.
#define KWTG_PLANAR_DIMENSION_ITEMS(X)                                     \
  X(KWxLinearDimensionItem, RDxDistance2, GetDistanceConstraint)           \
  X(KWxDirectedDimensionItem, RDxDirectedDistance2, GetDistanceConstraint) \
  X(KWxOffsetDimensionItem, RDxOffsetDistance2, GetOffsetConstraint)       \
  X(KWxAngularDimensionItem, RDxAngle2, GetAngleConstraint)                \
  X(KWx3PtAngularDimensionItem, RDxAngle3Points2, GetAngleConstraint)      \
  X(KWxArcLengthDimensionItem, RDxArcLength2, GetArcLengthConstraint)      \
  X(KWxDiameterDimensionItem, RDxDiameter2, GetDiameterConstraint)         \
  X(KWxRadialDimensionItem, RDxRadius2, GetRadiusConstraint)               \
  X(KWxMajorRadiusDimensionItem, RDxMajorRadius2, GetDistanceConstraint)   \
  X(KWxMinorRadiusDimensionItem, RDxMinorRadius2, GetDistanceConstraint)
KWTG_PLANAR_DIMENSION_ITEMS(KWTG_DIMENSION_ITEM)

// A dimension in space. Whether it casts a shadow is a choice of its own.
KWTG_DIMENSION_ITEM(KWxConstraint3DimensionItem, KWxFeatureDimensionStateAttr, GetDimStateAttr,
                    void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;)
#undef KWTG_DIMENSION_ITEM
