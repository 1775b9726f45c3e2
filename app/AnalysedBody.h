#pragma once

#include "bodydl/TGxBodyDLNode.h"

class TGxAnalysisStyle;

// A solid body that shows the analyses in force on it.
class AnalysedBody : public TGxBodyDLNode {
  RSE_CLASS(AnalysedBody)
 public:
  explicit AnalysedBody(const MIxBODY& body) : TGxBodyDLNode(body) {}
  explicit AnalysedBody(const RSeStream* stream) : TGxBodyDLNode(stream) {}

  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;

 private:
  void DrawLines(TGxAnalysisStyle& style, TGxGraphicsContext& view, const OlGeMatrix3d& toWorld);
};
