#pragma once

#include "bodydl/analysis/TGxAnalysisAttributes.h"

#include <functional>

class TGxGraphicsContext;
class TGxPrimAttrCtx;
class TGxSceneContext;

// The analyses of a body while a node draws it, for all kinds of bodies:
//
//   AnalysisPass analyses(AnalysisPass::InForce(*context), *graphics);
//   analyses.InstallHandlers([&](std::int32_t slot, TGxAnalysisStyle& style) { ... in the body's builder ... });
//   ... draw the body ...
//   analyses.Draw(3, [&](const TGxAnalysisStyleAttribute& analysis) { ... draw its faces again ... });
//
// While it lives the view asks for meshes that suit the analyses.
class KWTG_API AnalysisPass {
 public:
  using Analyses = std::vector<SmartPtr<TGxAnalysisStyleAttribute>>;

  // Those that hold where the context stands. Of setups for single faces these are looked up.
  static Analyses InForce(const TGxSceneContext& context);
  static Analyses Among(const std::vector<SmartPtr<TGxAttribute>>& attributes);

  AnalysisPass(Analyses analyses, TGxGraphicsContext& view);  // those whose style is gone are left out
  ~AnalysisPass();
  AnalysisPass(const AnalysisPass&) = delete;
  AnalysisPass& operator=(const AnalysisPass&) = delete;

  bool IsEmpty() const { return m_analyses.empty(); }
  bool NeedsOwnMeshes() const;  // the body must be at hand, to be faceted
  void LeaveViewAsItIs();       // when it goes: its caller ends the analyses
  void InstallHandlers(const std::function<void(std::int32_t slot, TGxAnalysisStyle& style)>& install) const;

  // Brings each style into force, and calls back for those that colour faces. Depth: how far above the body.
  void Draw(std::int32_t depth, const std::function<void(TGxAnalysisStyleAttribute& analysis)>& drawFaces) const;

 private:
  Analyses m_analyses;
  TGxGraphicsContext& m_view;
  double m_outerFacetLength;
  std::int32_t m_outerHandlers;
};
