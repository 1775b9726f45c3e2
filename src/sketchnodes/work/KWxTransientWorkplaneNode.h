#pragma once

#include "framework/core/Hook.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "sketchnodes/work/WorkGlyphNode.h"

#include <utility>
#include <vector>

// A plane on a face for the time of a command, in front of the model. Never stored.
class KWTG_API KWxTransientWorkplaneNode : public WorkGlyphNode {
  RSE_CLASS(KWxTransientWorkplaneNode)
 public:
  class Extra;
  using Points = std::vector<OlGePoint3d>;  // the first four are the corners, in order; fewer show nothing

  KWxTransientWorkplaneNode(Points points, const MIxCOEDGE& edge);
  KWxTransientWorkplaneNode(Points points, const MIxFACE& face);

  Points GetPlanePts() const { return m_points; }
  void SetPlanePts(Points points) { m_points = std::move(points); }  // items that are built stay as they are
  const MIxCOEDGE& Edge() const { return m_edge; }                   // empty when made from a face
  const MIxFACE& Face() const { return m_face; }

  static void BuildDisplayList(Points points, RSeRef<TGxDisplayList> list);

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  static HookHead<Extra> c_pExtra;

  void Build(TGxSceneContext*) override { BuildDisplayList(m_points, m_displayList); }

  MIxCOEDGE m_edge;
  MIxFACE m_face;
  Points m_points;
};

class KWTG_API KWxTransientWorkplaneNode::Extra
    : public HookChain<KWxTransientWorkplaneNode::Extra, KWxTransientWorkplaneNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void SetSelector(KWxTransientWorkplaneNode*) {}
};
