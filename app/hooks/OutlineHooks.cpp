// Fills the outlines of features from the modeller, and keeps those of a component up to date.

#include "app/model/FeatureOutlinesNode.h"
#include "app/model/Features.h"
#include "framework/core/Children.h"
#include "framework/outlines/KWxComponentNode.h"
#include "framework/outlines/PMxPatternOutline.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"

#include <numbers>

namespace {

// Straight and round edges keep their exact shape, all others become polylines.
void AddEdge(WireGeometry& wires, const MIxEDGE& edge) {
  std::vector<OlGePoint3d> points;
  mix::tessellate_edge(edge, points, 0.01, 1000);
  // An edge that yields fewer than two points leaves no trace in the outline.
  if (points.size() < 2) return;
  if (mix::is_LinearEdge(edge)) {
    wires.AddCurve(std::make_unique<OlGeLineSeg3d>(points.front(), points.back()));
  } else if (mix::is_CircularEdge(edge) && points.size() >= 4) {
    // A circle needs three different points. On a closed edge the last point is the first again,
    // so the arc ends at two thirds: of 10 points it takes 0, 3 and 6. An open edge of 5 points
    // takes 0, 2 and 4. Four points are the least, as a closed edge of three would take its start
    // twice; shorter lists become polylines.
    const bool isClosed = mix::get_start_vertex(edge) == mix::get_end_vertex(edge);
    const std::size_t last = isClosed ? points.size() * 2 / 3 : points.size() - 1;
    wires.AddCurve(std::make_unique<OlGeCircArc3d>(points[0], points[last / 2], points[last], isClosed));
  } else {
    wires.AddPolyline(std::move(points));
  }
}

class ToolOutline : public PMxSingleFeatureOutline::Extra {
  void Refresh(PMxSingleFeatureOutline* outline) override {
    const auto* feature = RSe::Cast<ToolFeature>(outline->GetFeature().GetTarget());
    // An outline of some other kind of feature keeps the geometry that it has.
    if (!feature) return;
    WireGeometry wires;
    for (const MIxEDGE& edge : mix::get_all_edges(feature->Tool())) AddEdge(wires, edge);
    outline->SetGeometry(std::move(wires), mix::get_entity_box(feature->Tool()));
  }
} s_toolOutline;

class CircularPatternOutline : public PMxPolarPatternOutline::Extra {
  void Refresh(PMxPolarPatternOutline* outline) override {
    const auto* pattern = RSe::Cast<CircularPattern>(outline->GetFeature().GetTarget());
    if (!pattern) return;
    outline->SetOccurrenceCount(pattern->Count());
    // A count of 6 gives a step of 60 degrees, in radians. The lower bound of 1 keeps a count of 0
    // from dividing by zero.
    outline->SetAngleStep(2 * std::numbers::pi / std::max(pattern->Count(), 1u));
    outline->SetAxisPoint(pattern->AxisPoint());
    outline->SetAxisDirection(pattern->AxisDirection());
  }
} s_circularPatternOutline;

class Component : public KWxComponentNode::Extra {
  // A surrogate observes the node whose attributes it shares.
  bool OnEvent(KWxComponentNode* node, const RSeEvent*) override {
    // Only a surrogate passes the event on, as a change of its looks; any other node reports it as
    // not handled.
    if (node->IsSurrogate()) node->NotifyChanges(TGxSceneNode::Appearance);
    return node->IsSurrogate();
  }
  void InvalidateFeatureOutline(KWxComponentNode* node, RSeRef<RDxFeature> feature) override {
    PMxFeatureOutline* outline = node->GetFeatureOutline(feature);
    if (!outline) return;
    // The outline itself comes first, since the groups that show it are refreshed from their
    // members.
    outline->Refresh();
    for (const auto& [id, other] : node->FeatureOutlines())  // patterns know how far they reach
      if (auto* group = dynamic_cast<PMxMemberOutline*>(other.get()); group && group->Shows(outline)) group->Refresh();
    DrawAgain(*node);
  }
  void DeleteFeatureOutline(KWxComponentNode* node, RSeRef<RDxNode> feature, bool) override {
    PMxFeatureOutline* outline = node->GetFeatureOutline(feature);
    if (!outline) return;
    // The node has to give the outline up before it is deleted, or it would keep a pointer to
    // freed memory.
    node->ReleaseFeatureOutline(outline);
    delete outline;
    DrawAgain(*node);
  }

  // The outlines are drawn by child nodes, which have to be told that their geometry is out of
  // date.
  static void DrawAgain(const KWxComponentNode& node) {
    for (FeatureOutlinesNode* outlines : ChildrenOf<FeatureOutlinesNode>(node))
      outlines->Invalidate(false, TGxSceneNode::Geometry);
  }
} s_component;

}  // namespace
