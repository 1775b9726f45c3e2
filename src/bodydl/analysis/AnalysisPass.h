#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxAttribute.h"

#include <functional>
#include <vector>

class TGxAnalysisStyle;
class TGxAnalysisStyleAttribute;
class TGxGraphicsContext;
class TGxSceneContext;

// The analyses of a body while a node draws it, for all kinds of bodies:
//
//   const AnalysisSettingsKept kept(view);
//   const AnalysisPass pass(AnalysisPass::InForce(context));
//   pass.AskForHandlers(view, [&](std::int32_t slot, TGxAnalysisStyle& style) { ... into the body's builder ... });
//   ... draw the body ...
//   pass.Draw(view, 3, [&](TGxAnalysisStyleAttribute& analysis) { ... draw its faces again ... });
class KWTG_API AnalysisPass {
 public:
  using Attributes = std::vector<SmartPtr<TGxAttribute>>;

  // Those that hold where the context stands, and have something to show.
  static Attributes InForce(const TGxSceneContext& context);

  explicit AnalysisPass(const Attributes& attributes);  // passes over all others; they outlive the pass

  bool IsEmpty() const { return m_analyses.empty(); }
  void LookUpFaces() const;  // of those whose setup is for single faces

  // From now on the view asks for facets no longer than the styles and the user allow, and for meshes that the styles'
  // handlers have treated.
  void AskForFacetLength(TGxGraphicsContext& view) const;
  using Install = std::function<void(std::int32_t slot, TGxAnalysisStyle& style)>;
  void AskForHandlers(TGxGraphicsContext& view, const Install& install) const;

  // Brings each style into force, and calls back for those that colour faces. Depth: how far above the body.
  using DrawFaces = std::function<void(TGxAnalysisStyleAttribute& analysis)>;
  void Draw(TGxGraphicsContext& view, std::int32_t depth, const DrawFaces& drawFaces) const;

 private:
  std::vector<TGxAnalysisStyleAttribute*> m_analyses;
};

// When it goes, the view asks for the meshes that it asked for before, however the drawing has ended.
class KWTG_API AnalysisSettingsKept {
 public:
  explicit AnalysisSettingsKept(TGxGraphicsContext& view);
  ~AnalysisSettingsKept();
  AnalysisSettingsKept(const AnalysisSettingsKept&) = delete;
  AnalysisSettingsKept& operator=(const AnalysisSettingsKept&) = delete;

 private:
  TGxGraphicsContext& m_view;
  double m_facetLength;
  std::int32_t m_handlers;
};
