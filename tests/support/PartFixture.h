#pragma once

#include "app/model/Document.h"
#include "app/model/Part.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

// A view of a document that writes down what it draws.
class RecordedView {
 public:
  GRxDisplay display{{0, 0, 400, 300}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext context{&target};
  TGxSceneWalk walk;

  explicit RecordedView(Document& document) : walk(document.SceneRoot(), &context) {
    context.GetCamera().SetPositionTargetUpVector({10, -16, 11}, {}, {0, 0, 1});
    context.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  }

  // What the next frame shows: triangles, lines or both.
  std::vector<GRxPrimitive> Frame() {
    target.calls.clear();
    walk.Frame();
    std::vector<GRxPrimitive> shown;
    for (const GRxCall& call : target.calls)
      if (call.operation == "DrawList" || call.operation == "DrawMovedList")
        shown.insert(shown.end(), call.primitives.begin(), call.primitives.end());
    return shown;
  }
  std::vector<GRxPrimitive> Frame(GRxPrimitive::EKind kind) {
    std::vector<GRxPrimitive> shown = Frame();
    std::erase_if(shown, [kind](const GRxPrimitive& primitive) { return primitive.kind != kind; });
    return shown;
  }
  bool HasRecorded() const { return !target.Find("BeginList").empty(); }  // in the last frame
};

// A part with a box of 3 by 2 by 1, in a view.
class ShownPart {
 public:
  Document document;
  Part part{document};
  PMxBodyNode& box = part.Add(mix::make_box(document.Partition(), {3, 2, 1}));
  RecordedView view{document};
};
