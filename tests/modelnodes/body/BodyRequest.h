#pragma once

#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "tests/support/PartFixture.h"

// Compiles one occurrence of a body and asks it, as the walk does for a view, on contexts that the test may change.
class BodyRequest {
 public:
  TGxRenderContext render;
  TGxRealizationContext context{&render};

  BodyRequest(Document& document, PMxBodyNode& body, TGxGraphicsContext& view, const OlGeMatrix3d* place = nullptr)
      : render(&view), m_body(body) {
    if (place) render.Push(RSe::New<TGxInstanceNode>(document.Graphics(), *place, body.GetPartNode()));
    else render.Push(document.SceneRoot());
    render.Push(body.GetPartNode());
    render.Push(&body);
    TGxCompileContext compile(&view);
    compile.Path(render.Path());
    body.Compile(&compile);
    render.SetCompiledAttribute(compile.CompiledAttribute());
  }
  explicit BodyRequest(ShownPart& shown) : BodyRequest(shown.document, shown.box, shown.view.context) {}
  BodyRequest(ShownPart& shown, const OlGeMatrix3d& place)
      : BodyRequest(shown.document, shown.box, shown.view.context, &place) {}

  PMxCompiledBodyAttribute& Inputs() { return static_cast<PMxCompiledBodyAttribute&>(*render.CompiledAttribute()); }

  TGxRealizationContext& Ask(TGxRealizationContext::ERealizeAction action) {
    context.ClearReport();
    context.SetRealizeAction(action);
    m_body.RealizeNode(&context);
    return context;
  }

 private:
  PMxBodyNode& m_body;
};

// All that the target has written down, in a list or not.
inline std::vector<GRxPrimitive> Drawn(const GRxRecordingTarget& target) {
  std::vector<GRxPrimitive> drawn;
  for (const GRxCall& call : target.calls) drawn.insert(drawn.end(), call.primitives.begin(), call.primitives.end());
  return drawn;
}
