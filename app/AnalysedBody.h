#pragma once

#include "bodydl/TGxBodyDLNode.h"
#include "bodydl/tspline/TGxTSBodyDLNode.h"

// A solid body that shows the analyses in force on it.
class AnalysedBody : public TGxBodyDLNode {
  RSE_CLASS(AnalysedBody)
 public:
  explicit AnalysedBody(const MIxBODY& body) : TGxBodyDLNode(body) {}
  explicit AnalysedBody(const RSeStream* stream) : TGxBodyDLNode(stream) {}

  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
};

// A T-spline body that does. The library's node colours it already; lines are added.
class AnalysedTSpline : public TGxTSBodyDLNode {
  RSE_CLASS(AnalysedTSpline)
 public:
  explicit AnalysedTSpline(const TSxBODY& body) : TGxTSBodyDLNode(body, false, false, false, {}) {}
  explicit AnalysedTSpline(const RSeStream* stream) : TGxTSBodyDLNode(stream) {}

  void Render(TGxRenderContext* context) override;
};
