/*
 * Sets up a document with sketches and gives the tests views, picks and short ways to nodes.
 * PlanView looks down on a scene through a canvas of its own, while the fixtures build on each
 * other: first the document, then the bracket shown in it. Members are initialised in the order
 * they stand in, and later ones use earlier ones.
 */
#pragma once

#include "app/model/Document.h"
#include "app/sketch/SampleSketches.h"
#include "app/sketch/SketchNodes.h"
#include "app/sketch/SketchPicking.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "tests/support/LoggedView.h"
#include "tests/support/Settings.h"

#include <string>
#include <vector>

// Looks down on a part of the xy plane.
class PlanView {
 public:
  using Pixels = std::vector<std::uint32_t>;

  explicit PlanView(RSeRef<TGxSceneNode> root, const BBox& box = {{-3, -3, -1}, {14, 9, 1}}) : view(canvas, 0, root) {
    view.From(OlGeVector3d::kZAxis, box, OlGeVector3d::kYAxis);
  }

  Pixels Picture() {
    view.Draw();
    return canvas.Target().Picture().colors;
  }
  RSeRef<RSeIDed> ModelAt(const OlGePoint3d& point) {
    const std::optional<SketchHit> hit = PickInSketches(view, point);
    return hit ? ModelOf(*hit) : RSeRef<RSeIDed>();
  }

  Canvas canvas{1, 1, 480, 360};
  CanvasView view;
};

class SketchTest : public SettingsTest {
 protected:
  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
};

// The bracket, in the xy plane.
class BracketTest : public SketchTest {
 protected:
  BracketSketch bracket{document};
  SCxSketchNode& node = Show(bracket.sketch, root);
};

template <class Node>
Node& NodeIn(Document& document) {
  return *FindChild<Node>(*document.SceneRoot().GetTarget()).GetTarget();
}

template <class... Nodes>
TGxScenePath PathOf(const Nodes&... nodes) {
  // The comma fold pushes from left to right, so nodes are named from the outermost inwards.
  TGxScenePath path;
  (path.Push(nodes), ...);
  return path;
}
