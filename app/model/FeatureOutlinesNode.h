#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

class KWxComponentNode;

// Draws the outlines of the component that it stands in, those of patterns in another colour. The component's hook
// invalidates it when they change.
class FeatureOutlinesNode : public TGxSceneNode {
  RSE_CLASS(FeatureOutlinesNode)
 public:
  explicit FeatureOutlinesNode(RSeRef<KWxComponentNode> component) : m_component(component) {}
  explicit FeatureOutlinesNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  void Render(TGxRenderContext* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;

 private:
  RSeRef<KWxComponentNode> m_component;
};
