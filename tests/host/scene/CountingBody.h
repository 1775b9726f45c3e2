#pragma once

#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxInstanceNode.h"

class TGxCapperContext;

// A unit cube between 0 and 1 that counts what is asked of it. With tolerances it has levels of detail: level i serves
// all views down to tolerances[i].
class CountingBody : public TGxSceneNode {
  RSE_CLASS(CountingBody)
 public:
  CountingBody() = default;
  explicit CountingBody(const RSeStream* stream) : TGxSceneNode(stream) {}

  std::int32_t compiled = 0, realized = 0, ensured = 0, forced = 0, tended = 0, rendered = 0, selected = 0;
  std::int32_t calls = 0;  // to realize, whatever for
  std::vector<double> tolerances;
  bool rendersEachFrame = false;
  bool runsOutOfTime = false;
  bool suitsOtherPlaces = false;
  bool hasExtent = true;
  bool throws = false;  // when it draws
  bool throwsWhenCompiled = false;
  std::vector<std::int32_t> drops;          // levels, at the next call
  std::vector<std::int32_t> sectionStates;  // in which it was realized

  ENodeType NodeType() const override { return Body; }
  void Compile(TGxCompileContext* context) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;

 private:
  void RealizeLevel(TGxRealizationContext* context);
  void MakeCap(TGxCapperContext& capper);
};
