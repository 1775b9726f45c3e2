#pragma once

#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <string>
#include <vector>

// Looks down on the surroundings of the origin, and writes down what is drawn, from lists or not.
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
  std::vector<std::string> Texts() {
    std::vector<std::string> texts;
    for (const GRxPrimitive& text : Frame(GRxPrimitive::Text)) texts.push_back(ToUtf8(text.writing->text));
    return texts;
  }

  GRxDisplay display{{0, 0, 400, 400}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext context{&target};
  TGxSceneWalk walk;
};
