// Shows what a design review leaves in a document (app/Review.h).

#include "app/Review.h"

#include "app/BodyGraphics.h"
#include "framework/CAxViewNode.h"
#include "framework/Children.h"
#include "framework/KWxClientFeatureNode.h"
#include "host/framework/FWxSceneDoc.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxDataUtil.h"
#include "host/scene/TGxDisplayListPolyLine.h"
#include "host/scene/TGxDisplayListSymbols.h"
#include "host/scene/TGxPrimAttrs.h"
#include "host/scene/TGxSceneManager.h"
#include "host/scene/TGxTextStyleManager.h"

namespace {

// Three nodes are nested for each feature: the feature's node, a client node below it, and a group
// with the display list below that. OnEvent finds the group again by walking the same two levels,
// so the nesting made in BuildSceneNode and the loops there must agree.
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

  void OnInitialize(KWxClientFeatureNode* node, RSeRef<RSeIDed> feature) override {
    // Each kind of event takes two bits of the set, and the 2 marks the upper one: a kind numbered
    // 3 would be shifted by 6, which sets bit 7.
    constexpr RSeEventSet c_changed = RSeEventSet{2} << 2 * RSeEvent::ObjectChanged;
    RSeNotifier::NotifyOnEventTo(feature, c_changed, node);
  }

  bool OnEvent(KWxClientFeatureNode* node, const RSeEvent*) override {
    for (TGxCustomGraphicsNode* client : ChildrenOf<TGxCustomGraphicsNode>(*node))
      for (TGxCustomGraphicsGroupDLNode* group : ChildrenOf<TGxCustomGraphicsGroupDLNode>(*client)) {
        // Fill only adds to the list. Without this step each change would lay another body over
        // the earlier ones.
        group->ClearDisplayList();
        Fill(group, node->GetClientFeature());
        group->Invalidate(false, TGxSceneNode::Geometry);
      }
    return true;
  }

  void Erased(KWxClientFeatureNode* node, void*) override { node->Destroy(true); }

  // Serves the first build and every later event. A feature that is not a ReviewBody adds nothing,
  // so after an event its group stays empty.
  static void Fill(TGxCustomGraphicsGroupDLNode* group, const RSeRef<RDxClientFeature>& feature) {
    const auto* shown = RSe::Cast<ReviewBody>(feature.GetTarget());
    if (!shown) return;
    BodyGraphics(group->GetDisplayList())
        .Faces({RSe::New<TGxColorMaterialPrimAttr>(group, GRxColor(0.88f, 0.9f, 0.93f, 1), 1)})
        .Tolerance(0.002)
        .Add(shown->GetBody());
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
    // Half sizes, as the frame is centred on the node's origin and SetMatrix does the placing: 4
    // by 3 runs from (-2, -1.5) to (2, 1.5).
    const double x = frame->Width() / 2, y = frame->Height() / 2;

    auto* border = RSe::New<TGxDisplayListPolyLine>(node);
    // The first corner comes again at the end to close the outline.
    border->SetPoints(std::vector<OlGePoint3d>{{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}, {-x, -y, 0}});
    border->PushAttribute(color);
    border->PushAttribute(RSe::New<TGxLineStylePrimAttr>(node, GRxLineStyle(GRxLineStyle::Solid, 2), 1));
    list->Add(border);

    // Starts 0.1 inward from the lower left corner, for 4 by 3 at (-1.9, -1.4).
    auto* title =
        RSe::New<TGxDisplayListText>(node, frame->Title(), OlGePoint3d(-x + 0.1, y + 0.1, 0), OlGeVector3d::kXAxis);
    title->PushAttribute(color);
    list->Add(title);
  }
} s_frame;

}  // namespace
