#pragma once

#include "framework/core/Hook.h"
#include "host/geometry/OlGePlane.h"
#include "host/platform/CRect.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneTagMap.h"

#include <memory>

class FWxSceneDoc;
class GRxDrawTarget;
class GRxMarkerStyle;
class TGxGraphicsContext;
class TGxSelection;

// A picture of constant size on the screen, whose lower left pixel stands on a point of the model. Unlike a
// KWxGlyphNode it owns its marker style, and is picked on its picture only.
class KWTG_API NBxGlyphNode : public TGxSceneNode {
  RSE_CLASS(NBxGlyphNode)
 public:
  class Extra;

  explicit NBxGlyphNode(OlGePoint3d location);
  explicit NBxGlyphNode(const RSeStream* stream);
  ~NBxGlyphNode() override;

  void SetLocation(OlGePoint3d location);  // in the node's frame

  // Where the picture is at a UI scale of 1: its first and last pixels, and their rectangle as it faces the viewer. The
  // edges of that are in world space, its origin is the location.
  CRect GetRect(GRxDrawTarget* target, const OlGeMatrix3d& toWorld);
  OlGeBoundedPlane GetPlane(TGxGraphicsContext* view);

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;  // whether it can draw or not
  BBox BoundingBox(TGxSceneContext* context) override;
  bool Has2DComponent() const override { return true; }  // the box holds for one camera only
  const std::type_info& GetTypeId() const override;      // this class's for derived ones too
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

  virtual bool CanDraw() { return true; }
  virtual void OnSelected(TGxSelectionContextBase*, const OlGePoint3d&) {}  // at that point of the world
  virtual void OnNotSelected(TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual OlGePoint3d GetLocation() { return m_location; }
  virtual std::int32_t GetStyleID() { return 0; }                                     // the resource with its picture
  virtual SmartPtr<TGxSelection> CreateSelection(FWxSceneDoc*, const TGxScenePath&);  // null

 private:
  static HookHead<Extra> c_pExtra;

  struct Edges {
    OlGeVector3d up, across;
  };
  Edges EdgesOn(GRxDrawTarget& target, const OlGeMatrix3d& toWorld = OlGeMatrix3d::kIdentity);
  GRxMarkerStyle* StyleFor(GRxDrawTarget& target);

  std::unique_ptr<GRxMarkerStyle> m_style;  // made when it is first needed
  OlGePoint3d m_location;
};

class KWTG_API NBxGlyphNode::Extra : public HookChain<NBxGlyphNode::Extra, NBxGlyphNode::c_pExtra> {
 public:
  virtual void OnInitialize(NBxGlyphNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(NBxGlyphNode*) {}
  virtual bool IsTessaly() const { return false; }
};

class KWTG_API NBxGlyphGroup : public TGxGroupNode {
  RSE_CLASS(NBxGlyphGroup)
 public:
  NBxGlyphGroup() = default;
  explicit NBxGlyphGroup(const RSeStream* stream) : TGxGroupNode(stream) {}
};

// Marks a group of glyphs: its type is its own, not the node's.
class KWTG_API NBxGlyphGroupSceneTag : public TGxSceneTag {
 public:
  using TGxSceneTag::TGxSceneTag;
  const std::type_info& GetTypeId() const override { return typeid(*this); }
};

// A matrix above glyphs that stands for no occurrence.
class KWTG_API NBxTransformNode : public TGxInstanceNode {
  RSE_CLASS(NBxTransformNode)
 public:
  NBxTransformNode() = default;
  explicit NBxTransformNode(const RSeStream* stream) : TGxInstanceNode(stream) {}

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  bool IsUFRxInstancing() const override { return false; }
};
