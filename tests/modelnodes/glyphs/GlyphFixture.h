#pragma once

#include "app/view/Picking.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/Objects.h"

// Looks down on a document. The origin shows at the pixel 0 0, and a unit is 10 pixels at first.
class TopView : public RecordedView {
 public:
  using Marks = std::multiset<std::string>;

  explicit TopView(Document& document) : RecordedView(document) {
    context.GetCamera().SetPositionTargetUpVector({0, 0, 50}, {}, OlGeVector3d::kYAxis);
    SetScale(10);
  }

  void SetScale(double pixelsPerUnit) {
    m_scale = pixelsPerUnit;
    context.GetCamera().SetFieldOfView(-50 / m_scale, 350 / m_scale, -50 / m_scale, 250 / m_scale);
  }

  // The pictures of the next frame, by their numbers and lower left pixels: "3 at 18 8".
  Marks Markers() {
    Marks marks;
    for (const GRxPrimitive& marker : Frame(GRxPrimitive::Marker)) {
      EXPECT_LE(marker.state->farthest, 0.1) << "in front of the bodies";
      const OlGePoint3d pixel = PixelOf(marker, 0);
      marks.insert(std::to_string(marker.marker) + " at " + std::to_string(std::lround(pixel.x)) + ' ' +
                   std::to_string(std::lround(pixel.y)));
    }
    return marks;
  }

  // What the next frame shows in front of the bodies, of one kind.
  std::vector<GRxPrimitive> InFront(GRxPrimitive::EKind kind) {
    std::vector<GRxPrimitive> shown = Frame(kind);
    std::erase_if(shown, [](const GRxPrimitive& primitive) { return primitive.state->farthest > 0.1; });
    return shown;
  }

  BBox PixelsOf(const std::vector<GRxPrimitive>& primitives) const {
    BBox box;
    for (const GRxPrimitive& primitive : primitives)
      for (std::size_t i = 0; i < primitive.points.size(); ++i) box.Extend(PixelOf(primitive, i));
    return box;
  }

  // The foremost at that pixel; empty without.
  TGxScenePath Pick(double x, double y) {
    TGxSelectionContextBase pick(&context);
    AimAt(pick, {(x + 50) / 400, (y + 50) / 300}, 1);
    walk.Select(&pick);
    const auto foremost =
        std::ranges::max_element(pick.Hits(), {}, [](auto& hit) { return hit.selection->GetPoint().z; });
    return foremost == pick.Hits().end() ? TGxScenePath() : foremost->path;
  }

 private:
  OlGePoint3d PixelOf(const GRxPrimitive& primitive, std::size_t i) const {
    return OlGeMatrix3d::scaling(m_scale) * (primitive.state->modelingMatrix * OlGePoint3d(primitive.points[i]));
  }

  double m_scale;
};

class GlyphTest : public MachineTest {
 protected:
  using Marks = TopView::Marks;

  // The top assembly as another session finds it; once a test.
  Document& Reopened() {
    EXPECT_TRUE(workspace.SaveAll());
    return *later.Open(u"top.assembly");
  }

  std::size_t Objects() { return ObjectsIn(document.Database()).size(); }

  Workspace later{folder.path};
};
