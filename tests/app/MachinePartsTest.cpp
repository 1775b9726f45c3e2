/*
 * Checks that resizing a machine part in place gives the same picture as making it anew with the
 * new measures. Each case changes one measure from the defaults, and both documents are drawn from
 * the same view and compared as images.
 */
#include "app/model/MachineParts.h"

#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/view/Canvas.h"
#include "host/modeler/bodies/MIxPartition.h"

#include <gtest/gtest.h>

namespace {

auto PictureOf(Document& document) {
  Canvas canvas(1, 1, 160, 120);
  CanvasView(canvas, 0, document.SceneRoot()).From({0.5, -1, 1}, {{-5, -4, 0}, {5, 4, 2.5}}).Draw();
  return canvas.Target().Picture().ToImage();
}

template <class MachinePart>
void ExpectResizedLikeNew(const MachinePart& changed) {
  Document edited, afresh;
  Part part(edited);
  PMxBodyNode& node = part.Add(MakeBody(edited.Partition(), MachinePart{}));
  const auto before = PictureOf(edited);
  ASSERT_TRUE(part.Resize(node, changed.Shape()));
  Part(afresh).Add(MakeBody(afresh.Partition(), changed));
  const auto after = PictureOf(edited);
  // If the changed measure did not show from this side, the comparison below would hold without
  // proving anything.
  EXPECT_TRUE(after != before);
  EXPECT_TRUE(after == PictureOf(afresh));
}

TEST(MachineParts, LookLikeNewOnesWhenTheyAreResized) {
  ExpectResizedLikeNew(Bracket{.bore = 3});
  ExpectResizedLikeNew(Flange{.boltHole = 1.1});
  ExpectResizedLikeNew(Flange{.diameter = 8});
  ExpectResizedLikeNew(Shaft{.steps = {{2, 1}, {3.6, 0.6}, {2.4, 1.6}, {2, 3.4}, {1.6, 2.4}}});
  ExpectResizedLikeNew(Bush{.bore = 1.2});
  ExpectResizedLikeNew(SpurGear{.hole = 1.2});
}

}  // namespace
