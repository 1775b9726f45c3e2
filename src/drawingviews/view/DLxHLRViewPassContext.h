#pragma once

#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/scene/walk/TGxBoxIndex.h"

#include <functional>

// One drawing of a view's bodies, or of a highlight among them: looks through the view's camera into the pixels that
// the view covers, and runs the passes. Lives on the stack of the code that draws.
//
// A raster view takes up to four: faces, which fill the depth buffer; lines behind them; lines before them; and what
// can be seen through. A view that is only shaded takes the first and the last.
class KWTG_API DLxHLRViewPassContext {
 public:
  DLxHLRViewPassContext(RSeRef<DLxHLRViewNode> view, TGxRenderContext* context, TGxPrimAttrCtx* attributes,
                        const OlGeMatrix3d& transform, const CRect& clipRect, bool clip, const OlGePoint3d& corner1,
                        const OlGePoint3d& corner2, std::int32_t zoneIndex);
  DLxHLRViewPassContext(RSeRef<DLxHLRViewNode> view, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                        const OlGeMatrix3d& transform, const CRect& clipRect, bool clip,
                        const OlGePoint3d& corner1 = {}, const OlGePoint3d& corner2 = {}, std::int32_t zoneIndex = 1);

  void DrawPasses();  // needs the render context

  // Whether the pass that runs can show any of a body, by its box in the model.
  bool MayShow(const BBox& body) const;

  // In the highlight colour. `heedsClip`: within the clip rectangle, where the view is clipped.
  void DrawHighlight(bool heedsClip, const std::function<void()>& draw);
  void HighlightBodies(const DLxHLRViewNode::BodyLists& lists);

 private:
  class Framing;
  enum EMode { NoBodies, AllAtOnce, ModelBodies, ModelAndReferenceBodies };
  enum EBodies : bool { Model = false, Reference = true };

  EMode ChooseMode();
  bool DrawOpaquePasses(EMode mode);  // true when they have left out what can be seen through
  void AllBodiesPass();
  void FacesPass(EBodies bodies);
  void LinePasses(EBodies bodies);
  template <class Strategy>
  void LinePass(DLxHLRViewNode::EDrawBodiesCase pass, RSeRef<FBxLayerStyle> layer, EBodies bodies);
  void PassesWithReferenceBodies();
  void TransparentPass();
  void Draw(EBodies bodies) { m_view.DrawBodies(m_render, &m_graphics, m_attributes, bodies); }
  void SetStyle(std::uint32_t style, bool on);

  DLxHLRViewNode& m_view;
  TGxRenderContext* m_render = nullptr;
  TGxGraphicsContext& m_graphics;
  TGxPrimAttrCtx* m_attributes;
  GRxDrawTarget& m_target;  // below the filters of the passes
  TGxVolume m_inSight;
  double m_reachOfLines = 0;  // beyond the edges that they show, in the model

  // The piece of a broken view.
  OlGeMatrix3d m_transform;
  CRect m_clipRect;
  bool m_isClipped;
  OlGePoint3d m_corner1, m_corner2;
  std::int32_t m_zoneIndex;
};
