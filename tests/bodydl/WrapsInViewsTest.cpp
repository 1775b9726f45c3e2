// A coarse wrap stands for a body that is far away, where nobody can tell, and nowhere else.
#include "app/custom/ConstructionBodies.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/styles/FBxStylesManager.h"
#include "host/modeler/bodies/MIxMake.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"

namespace {

class WrapsInViews : public SettingsTest {
 protected:
  // The fractions asked for below lie on both sides of this value: 0.00015 and 0.001 under it,
  // 0.05 and 0.5 over it.
  WrapsInViews() { preferences.SetMinIcosaWrapTolerance(0.02); }

  // Of the frame that asks for this fraction of the diagonal.
  static std::vector<GRxPrimitive> FacesAt(RecordedView& view, double tolerance) {
    view.context.SetModelTolerance(2 * tolerance * view.walk.Bounds().Diagonal());
    return view.Frame(GRxPrimitive::Triangles);
  }
};

}  // namespace

TEST_F(WrapsInViews, ALoadedPartIsStillThereFromAfar) {
  preferences.SetFacetingOptions(TGxDisplayPreferences::ChecksCribbingMemory);
  Document made;
  made.SceneDoc().GetStylesManager()->SetUseEnhancedMeshes(true);
  Part part(made);
  part.Add(mix::make_torus(made.Partition(), 2, 1));
  Document loaded(part.Save());
  RecordedView view(loaded);
  // One view goes back and forth between near and far, so each change of detail is also tried with
  // the lists of the previous frame in place.
  for (const double tolerance : {0.00015, 0.05, 0.00015, 0.5}) EXPECT_FALSE(FacesAt(view, tolerance).empty());
}

// It has triangles of its own, also where those that there are must do for the body.
TEST_F(WrapsInViews, WhatIsAnalysedShowsTheCurvatureOfItsSurface) {
  constexpr double c_radius = 2;
  const ScratchFolder folder;
  Workspace workspace(folder.path);
  // A ring of radius 0 whose tube has radius 2 is a ball.
  const auto ballIn = [](Document& document) { return mix::make_torus(document.Partition(), 0, c_radius); };
  const auto analyse = [](Document& document) {
    const RSeRef<TGxAnalysisStyle> curvature = RSe::New<TGxCurvatureAnalysisStyle>(document.Graphics(), u"curvature");
    PushAttr<TGxAnalysisStyleAttribute>(Part(document).Node(), curvature, nullptr, TGxAnalysisSetup::Faces());
  };
  // The same ball is seen in three ways: in its own part, through two levels of assembly, and as a
  // construction body.
  Document& ball = workspace.New(u"ball.part");
  Part(ball).Add(ballIn(ball));
  analyse(ball);
  workspace.NewAssembly(u"inner.assembly").Place(u"ball.part");
  Document& top = workspace.New(u"top.assembly");
  Assembly::In(top).Place(u"inner.assembly");
  Document& construction = workspace.New(u"construction.part");
  ConstructionBodies(construction).Add(ballIn(construction));
  analyse(construction);

  // The texture coordinates carry the curvatures themselves: for radius 2 the Gaussian one is 1/4
  // and the mean one 1/2, everywhere on the ball.
  const auto isOfTheBall = [](const GRxTexCoord2& gaussianAndMean) {
    return std::abs(gaussianAndMean.u - 1 / (c_radius * c_radius)) < 1e-5 &&
           std::abs(gaussianAndMean.v - 1 / c_radius) < 1e-5;
  };
  for (Document* document : {&ball, &top, &construction})
    for (const double tolerance : {0.001, 0.05}) {
      SCOPED_TRACE(ToUtf8(Format(u"%g", tolerance)));
      RecordedView view(*document);
      // Other primitives may be drawn too, so one that fits is enough. The check for emptiness
      // matters because all_of holds for an empty list.
      EXPECT_TRUE(std::ranges::any_of(FacesAt(view, tolerance), [&](const GRxPrimitive& faces) {
        return !faces.texCoords.empty() && std::ranges::all_of(faces.texCoords, isOfTheBall);
      }));
    }
}
