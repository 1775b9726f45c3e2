#pragma once

#include "app/model/Document.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/work/COGWorkNodes.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"
#include "tests/support/Settings.h"

#include <vector>

inline OlGeMatrix3d At(double x, double y = 0, double z = 0) { return OlGeMatrix3d::translation({x, y, z}); }

inline GRxColor SchemeColor(std::int32_t item) {
  return FWxColorSchemePreferences::GetColorSchemePreferences()->GetCurrentScheme()->GetItemColor(item);
}

template <class Item>
Item& ItemOf(const TGxDisplayListNode& node, std::int32_t index) {
  return dynamic_cast<Item&>(*node.GetDisplayList()->GetItem(index).GetTarget());
}

// Writes down what is drawn, from lists or not.
class LoggedView {
 public:
  using Drawn = std::vector<GRxPrimitive>;

  explicit LoggedView(RSeRef<TGxSceneNode> root) : walk(root, &context) {
    context.GetCamera().SetPositionTargetUpVector({0, 0, 10}, {}, {0, 1, 0});
    context.GetCamera().Fit({{-40, -40, -40}, {40, 40, 40}}, 1);
  }

  Drawn Frame() {
    target.calls.clear();
    walk.Frame();
    Drawn shown;
    for (const GRxCall& call : target.calls)
      if (!call.list) shown.insert(shown.end(), call.primitives.begin(), call.primitives.end());
    return shown;
  }
  Drawn Frame(GRxPrimitive::EKind kind) {
    Drawn shown = Frame();
    std::erase_if(shown, [kind](const GRxPrimitive& primitive) { return primitive.kind != kind; });
    return shown;
  }

  GRxDisplay display{{0, 0, 400, 400}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext context{&target};
  TGxSceneWalk walk;
};

// Nodes of bare model objects, which the application's hooks leave alone.
class BareNodesTest : public SettingsTest {
 protected:
  template <class T>
  RSeRef<T> Model() {
    return RSe::New<T>(document.Model());
  }
  template <class Node, class... A>
  Node& Shown(A&&... arguments) {
    Node* node = RSe::New<Node>(document.Graphics(), std::forward<A>(arguments)...);
    root.AddChild(node);
    return *node;
  }

  KWxWorkplaneNode& Plane() { return Shown<KWxWorkplaneNode>(part, Model<RDxPlane>()); }
  KWxWorkpointNode& Point() { return Shown<KWxWorkpointNode>(part, Model<RDxPoint3>()); }
  KWxWorkaxisNode& Axis(const OlGePoint3d& first = {-1, 0, 0}, const OlGePoint3d& second = {1, 0, 0}) {
    auto& axis = Shown<KWxWorkaxisNode>(part, Model<RDxLine3>());
    KWxWorkaxisNode::BuildDisplayList(axis.GetDisplayList(), first, second, nullptr, false);
    return axis;
  }

  template <class Node>
  static Node& NodeIn(const Document& in) {
    return *FindChild<Node>(*in.SceneRoot().GetTarget()).GetTarget();
  }

  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  const RSeRef<RDxComponent> part = Model<RDxPart>();
};
