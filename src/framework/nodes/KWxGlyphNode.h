#pragma once

#include "framework/core/Hook.h"
#include "host/geometry/OlGePoint3d.h"
#include "host/scene/nodes/TGxSceneNode.h"

class FWxSceneDoc;
class GRxDrawTarget;
class GRxMarkerStyle;
class TGxSelection;

// Shows a small picture at one point, of the same size on the screen at any zoom. Derived classes say which picture and
// what a pick means.
class KWTG_API KWxGlyphNode : public TGxSceneNode {
  RSE_CLASS(KWxGlyphNode)
 public:
  class Extra;

  explicit KWxGlyphNode(OlGePoint3d location);
  explicit KWxGlyphNode(const RSeStream* stream) : TGxSceneNode(stream) {}
  KWxGlyphNode(const KWxGlyphNode&) = default;
  ~KWxGlyphNode() override;

  void SetLocation(OlGePoint3d location);  // in the node's frame

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;  // within 10 pixels of the point
  BBox BoundingBox(TGxSceneContext* context) override;     // the point alone
  const std::type_info& GetTypeId() const override;        // this class's for derived ones too
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

  virtual bool CanDraw() { return true; }
  virtual void Goodbye(RSeRef<TGxSceneNode>) {}

  // A pick met the glyph, or passed it; the point is the glyph's own, or the pick ray's nearest in world space.
  virtual void OnSelected(TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual void OnNotSelected(TGxSelectionContextBase*, const OlGePoint3d&) {}

  virtual OlGePoint3d GetLocation() { return m_location; }

  // The marker style that holds the pictures; it is filled once, when a node first draws with it.
  virtual std::int32_t GetStyleID() { return -1; }
  virtual void LoadImages(GRxMarkerStyle*) {}
  virtual std::int32_t ImageID(TGxRenderContext*) { return -1; }

  virtual SmartPtr<TGxSelection> CreateSelection(FWxSceneDoc*, const TGxScenePath&);  // null
  virtual bool burnThroughOnRender() { return true; }  // shows through what lies before it

 protected:
  void DrawGlyph(GRxDrawTarget* target, const OlGePoint3d& point, const OlGeMatrix3d& toWorld, std::int32_t image,
                 bool burnsThrough);

  RSeRef<RSeIDed> m_model;  // for derived classes to set; the hook gets it at the end

 private:
  static HookHead<Extra> c_pExtra;

  OlGePoint3d m_location;
};

class KWTG_API KWxGlyphNode::Extra : public HookChain<KWxGlyphNode::Extra, KWxGlyphNode::c_pExtra> {
 public:
  virtual void OnInitialize(KWxGlyphNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(KWxGlyphNode*, RSeRef<RSeIDed>) {}
  virtual bool IsTessaly() const { return false; }
};
