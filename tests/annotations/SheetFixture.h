/*
 * Gives sheet tests a drawing, a target that records calls, and helpers to make single nodes and
 * question them. New and Bare create objects in the drawing's segment; Render, BoxOf and IsPicked
 * each build a fresh context, enter the node by way of its parents and then ask that node alone.
 * What it draws passes through graphics into target, from which Drawn gathers the primitives.
 */
#pragma once

#include "app/drawing/Drawing.h"
#include "app/model/Places.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "tests/support/Settings.h"

#include <functional>

// Looks at each logical context as an exporter would: while it is applied.
class ExportingTarget : public GRxRecordingTarget {
 public:
  using GRxRecordingTarget::GRxRecordingTarget;

  // Called before the base class records the context. Reset it before the locals captured by the
  // stored function go away.
  std::function<void(GRxLogicalContext&)> onContext;

  void ApplyLogicalContext(GRxLogicalContext* context) override {
    // The pointer can be null or a mere code, neither of which may be dereferenced; both are still
    // passed on to the recording.
    if (onContext && context && !GRxIsContextCode(context)) onContext(*context);
    GRxRecordingTarget::ApplyLogicalContext(context);
  }
};

// An empty drawing whose nodes are asked one by one.
class SheetTest : public SettingsTest {
 protected:
  // The order matters: target takes the address of display, and graphics that of target.
  Drawing drawing;
  GRxDisplay display{{0, 0, 400, 300}};
  ExportingTarget target{&display};
  TGxGraphicsContext graphics{&target};

  template <class T, class... A>
  T* New(A&&... arguments) {
    return RSe::New<T>(drawing.Segment(), std::forward<A>(arguments)...);
  }

  // On the sheet, with a model object that gives it no content.
  template <class Node>
  Node& Bare() {
    auto* node = New<Node>(RSeRef<typename Node::ModelClass>(New<typename Node::ModelClass>()));
    drawing.SheetNode().AddChild(node);
    return *node;
  }

  template <class Node, class Item>
  static Node& NodeOf(const Item& item) {
    // Throws std::bad_cast if the item's node is of another class.
    return dynamic_cast<Node&>(*item.Node());
  }

  // From (0, y) to (1, y).
  TGxDisplayListItem* AddLine(RSeRef<TGxDisplayList> list, double y, std::uint32_t id = 0) {
    auto* line = New<TGxDisplayListLine>(P(0, y), P(1, y));
    list->Add(line, id);
    return line;
  }
  TGxDisplayList* AddList(RSeRef<TGxDisplayList> list) {
    auto* nested = New<TGxDisplayList>();
    list->Add(nested);
    return nested;
  }

  static void Enter(TGxSceneContext& context, TGxSceneNode& node) {
    // Parents go first, so the context holds the path from the root down to the node.
    if (TGxGroupNode* parent = node.GetParent().GetTarget()) Enter(context, *parent);
    context.Push(&node);
  }

  std::vector<GRxPrimitive> Drawn(const std::function<void()>& draw) {
    // Calls recorded earlier, such as while entering the path, do not count. Afterwards calls
    // holds just this drawing, which tests also inspect directly.
    target.calls.clear();
    draw();
    std::vector<GRxPrimitive> drawn;
    for (const GRxCall& call : target.calls) drawn.insert(drawn.end(), call.primitives.begin(), call.primitives.end());
    EXPECT_EQ(target.Find("Push").size(), target.Find("Pop").size());
    return drawn;
  }
  std::vector<GRxPrimitive> Render(TGxSceneNode& node) {
    TGxRenderContext context(&graphics);
    Enter(context, node);
    return Drawn([&] { node.Render(&context); });
  }
  static std::vector<double> HeightsOf(const std::vector<GRxPrimitive>& lines) {
    std::vector<double> heights;
    for (const GRxPrimitive& line : lines)
      for (std::size_t i = 0; i < line.points.size(); i += 2)
        heights.push_back((line.state->modelingMatrix * OlGePoint3d(line.points[i])).y);
    return heights;
  }

  BBox BoxOf(TGxSceneNode& node) {
    TGxSceneContext context(&graphics);
    Enter(context, node);
    return node.BoundingBox(&context);
  }

  bool IsPicked(TGxSceneNode& node, const OlGePoint3d& at) {
    TGxSelectionContextBase pick(&graphics);
    // Looks straight down from 0.9 above the place, with a tolerance of 0.01.
    pick.PickPoint(at + OlGeVector3d(0, 0, 0.9));
    pick.PickDirection(-OlGeVector3d::kZAxis);
    pick.Aperture(0.01);
    Enter(pick, node);
    node.Select(&pick);
    return !pick.Hits().empty();
  }

  void OnlyPass(std::uint32_t pass) {
    // Switches all passes off first; a pass of 0 therefore leaves none on.
    graphics.SetDrawingPrintPass(~0u, false);
    graphics.SetDrawingPrintPass(pass, true);
  }

  template <class Node>
  Node& CloneOf(Node& node) {
    // The clone lands in the same segment. Tests that need it on the sheet add it themselves.
    return static_cast<Node&>(*RSeCloneCommander().Copy({&node}, drawing.Segment())[0]);
  }
};
