#pragma once

#include "bodydl/TGxBodyDLNode.h"

// A body in a view that people work in: picks hand over its faces and edges, which can be highlighted, and tessellating
// it keeps to the view's time limit.
class InteractiveBody : public TGxBodyDLNode {
  RSE_CLASS(InteractiveBody)
 public:
  explicit InteractiveBody(const MIxBODY& body) : TGxBodyDLNode(body) {}
  explicit InteractiveBody(const RSeStream* stream) : TGxBodyDLNode(stream) {}

  void Highlight(std::vector<MIxDualCurrency> identities);  // these, and no others any more

  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void Select(TGxSelectionContextBase* context) override;

 private:
  std::vector<MIxDualCurrency> m_highlighted;
};
