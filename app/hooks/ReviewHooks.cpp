// Shows what a design review leaves in a document (app/model/Review.h).

#include "app/model/Review.h"

#include "app/model/Announce.h"
#include "framework/core/Children.h"
#include "framework/nodes/CAxViewNode.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxDataUtil.h"

namespace {

// Clients bring graphics of their own, here a mesh for each face of a body and a line for each edge.
class ClientGraphics : private mix::MixTriMesh {
 public:
  explicit ClientGraphics(RSeRef<TGxDisplayList> list) : m_list(list) {}

  // While compute runs, the facetter calls back into this object: OnBeginFace opens a mesh, and
  // the counts, points and indices that follow go into it. The edges are then tessellated one by
  // one, apart from the faces.
  void Add(const MIxBODY& body) {
    // Shared by faces and edges. They are approximated separately, so different values would let
    // the lines drift further from the borders of the meshes.
    constexpr double c_tolerance = 0.002;
    mix::MIxFACET facet(this);
    facet.set_refinement(body, c_tolerance, 0, 0, 0, true);
    facet.compute(mix::get_all_faces(body));
    for (const MIxEDGE& edge : mix::get_all_edges(body)) {
      std::vector<OlGePoint3d> points;
      mix::tessellate_edge(edge, points, c_tolerance, 1000);
      auto* line = RSe::New<TGxDisplayListPolyLine>(m_list);
      line->SetPoints(points);
      line->PushAttribute(m_edgeColor);
      m_list->Add(line);
    }
  }

 private:
  // Has to come before the other callbacks of a face, which write through m_face without a check.
  // Each face gets a mesh of its own, while all meshes share one colour attribute.
  void OnBeginFace(const MIxFACE&) override {
    m_face = RSe::New<TGxDisplayListMesh>(m_list);
    m_face->PushAttribute(m_faceColor);
    m_list->Add(m_face);
  }
  bool OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) override {
    m_face->SetCounts(points, indices, false);
    return true;
  }
  // Points and normals are appended in the order of arrival, one normal to each point, and the
  // index goes back unchanged. This relies on the points of a face being numbered 0, 1, 2 and so
  // on in that order, because OnIndex passes such numbers straight on as connectivity.
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                       const OlGePoint2d&) override {
    m_face->AddPoint(point);
    m_face->AddNormal(normal);
    return index;
  }
  void OnIndex(std::int32_t, std::int32_t, std::int32_t point) override { m_face->AddConnectivity(point); }
  // Ignored, since Add draws the edges itself as polylines.
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnEndFace() override {}

  // Must stay above the two colours: members are initialized in the order of their declaration,
  // and both initializers use the list.
  RSeRef<TGxDisplayList> m_list;
  SmartPtr<TGxPrimitiveAttr> m_faceColor =
      RSe::New<TGxColorMaterialPrimAttr>(m_list, GRxColor(0.88f, 0.9f, 0.93f, 1), 1);
  SmartPtr<TGxPrimitiveAttr> m_edgeColor =
      RSe::New<TGxColorMaterialPrimAttr>(m_list, GRxColor(0.1f, 0.13f, 0.2f, 1), 1);
  // Null until the first face begins, and replaced with each further face.
  TGxDisplayListMesh* m_face = nullptr;  // at work
};

// Builds a feature node with a client node and a display list group nested in it, and refills that
// group when an event comes. BuildSceneNode and OnEvent share Fill, so a changed body is drawn
// just as a new one is.
class ClientBody : public KWxClientFeatureNode::Extra {
  RSeRef<KWxClientFeatureNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                              RSeRef<RDxClientFeature> feature, bool) override {
    auto* node = RSe::New<KWxClientFeatureNode>(document->GetSegment(), component, feature);
    auto* client = RSe::New<TGxCustomGraphicsNode>(node);
    client->SetClientID(u"Review");
    auto* group = RSe::New<TGxCustomGraphicsGroupDLNode>(node);
    client->AddChild(group);
    node->AddChild(client);
    Fill(group, feature);
    return node;
  }

  // Without this the node would go on showing the body as it was when the node was built.
  void OnInitialize(KWxClientFeatureNode* node, RSeRef<RSeIDed> feature) override { ObserveChanges(feature, node); }

  bool OnEvent(KWxClientFeatureNode* node, const RSeEvent*) override {
    for (TGxCustomGraphicsNode* client : ChildrenOf<TGxCustomGraphicsNode>(*node))
      for (TGxCustomGraphicsGroupDLNode* group : ChildrenOf<TGxCustomGraphicsGroupDLNode>(*client)) {
        // Emptied first, because ClientGraphics appends and would otherwise leave the meshes of
        // the earlier body in place.
        group->ClearDisplayList();
        Fill(group, node->GetClientFeature());
        group->Invalidate(false, TGxSceneNode::Geometry);
      }
    return true;
  }

  void Erased(KWxClientFeatureNode* node, void*) override { node->Destroy(true); }

  // The ClientGraphics is a temporary that lives for this one statement. That is enough, as its
  // meshes and lines have gone into the group's list by then.
  static void Fill(TGxCustomGraphicsGroupDLNode* group, const RSeRef<RDxClientFeature>& feature) {
    if (const auto* shown = RSe::Cast<ReviewBody>(feature.GetTarget()))
      ClientGraphics(group->GetDisplayList()).Add(shown->GetBody());
  }
} s_clientBody;

class Frame : public CAxViewNode::Extra {
  void SetMatrix(CAxViewNode* node) override {
    if (const auto* frame = RSe::Cast<ReviewFrame>(node->Model().GetTarget())) node->SetMatrix(frame->Placement());
  }

  void BuildDisplayList(CAxViewNode* node, TGxGraphicsContext*) override {
    const auto* frame = RSe::Cast<ReviewFrame>(node->Model().GetTarget());
    if (!frame) return;
    const RSeRef<TGxDisplayList> list = node->GetDisplayList();
    const SmartPtr<TGxPrimitiveAttr> color =
        RSe::New<TGxColorMaterialPrimAttr>(node, GRxColor(0.55f, 0.1f, 0.5f, 1), 1);
    // The outline lies around the origin, and SetMatrix brings it to its place. A width of 10 and
    // a height of 6 give x = 5 and y = 3.
    const double x = frame->Width() / 2, y = frame->Height() / 2;

    auto* border = RSe::New<TGxDisplayListPolyLine>(node);
    // Five points for four corners, since the last side needs the first corner again.
    border->SetPoints(std::vector<OlGePoint3d>{{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}, {-x, -y, 0}});
    border->PushAttribute(color);
    border->PushAttribute(RSe::New<TGxLineStylePrimAttr>(node, GRxLineStyle(GRxLineStyle::Solid, 2), 1));
    list->Add(border);

    // The inset of 0.1 keeps the title off the border: at 10 by 6 it starts at (-4.9, -2.9).
    auto* title =
        RSe::New<TGxDisplayListText>(node, frame->Title(), OlGePoint3d(-x + 0.1, y + 0.1, 0), OlGeVector3d::kXAxis);
    title->PushAttribute(color);
    list->Add(title);
  }
} s_frame;

}  // namespace
