#pragma once

#include "bodydl/TGxBodyDLNode.h"

// A solid body that section planes cut: shows what they leave of it, closed by caps.
class SectionedBody : public TGxBodyDLNode {
  RSE_CLASS(SectionedBody)
 public:
  explicit SectionedBody(const MIxBODY& body) : TGxBodyDLNode(body) {}
  explicit SectionedBody(const RSeStream* stream) : TGxBodyDLNode(stream) {}

  // Off: leaves the caps to the view, which collects them from all threads that realize.
  void DrawCapsAtOnce(bool atOnce) { m_capsAtOnce = atOnce; }

  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;

 private:
  bool m_capsAtOnce = true;
};
