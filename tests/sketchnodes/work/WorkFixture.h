/*
 * Supplies tests with single work nodes that hang under the scene root of a fresh document. Model
 * makes a bare model object in the document's model, and Shown makes a node in its graphics and
 * adds it to root, so a view of root draws it. Plane, Point and Axis join the two with the shared
 * part.
 */
#pragma once

#include "app/model/Document.h"
#include "app/model/Places.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/work/COGWorkNodes.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"
#include "tests/support/LoggedView.h"
#include "tests/support/Settings.h"

#include <vector>

inline GRxColor SchemeColor(std::int32_t item) { return CurrentScheme().GetItemColor(item); }

template <class Item>
Item& ItemOf(const TGxDisplayListNode& node, std::int32_t index) {
  // The cast to a reference throws std::bad_cast for an item of another kind.
  return dynamic_cast<Item&>(*node.GetDisplayList()->GetItem(index).GetTarget());
}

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
    // The list is filled directly with the given ends, so the axis gets its extent without a hook.
    KWxWorkaxisNode::BuildDisplayList(axis.GetDisplayList(), first, second, nullptr, false);
    return axis;
  }

  template <class Node>
  static Node& NodeIn(const Document& in) {
    return *FindChild<Node>(*in.SceneRoot().GetTarget()).GetTarget();
  }

  // Must stay declared ahead of root and part, whose initializers use it.
  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  const RSeRef<RDxComponent> part = Model<RDxPart>();
};
