/*
 * Checks that printing shows a transparent body in the same colour as the window does, and that
 * the resolution for large paper goes down just as far as the limit on pixels demands.
 */
#include "app/drawing/Printer.h"

#include "app/drawing/SheetStructure.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/view/Canvas.h"
#include "host/platform/ImageFile.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(Printer, ShowsTheGlassOfAModelAsClearAsTheWindowDoes) {
  Document document;
  Part(document).Add(mix::make_box(document.Partition(), {4, 4, 4}), GRxColor(0.2f, 0.4f, 0.9f, 0.3f));
  Canvas canvas(1);
  CanvasView view(canvas, 0, document.SceneRoot());
  view.From({0, -1, 0}).Draw();
  const GRxColor inWindow = canvas.Target().GetPixel(240, 180);
  // Otherwise the picture drawn for the window would remain, and the comparison could pass without
  // any printing.
  canvas.Target().Clear(GRxBuffer::ColorAndDepth);
  PrintPasses(view.Walk(), view.Context());
  EXPECT_NEAR(canvas.Target().GetPixel(240, 180).red, inWindow.red, 0.02);
}

TEST(Printer, GivesLargePaperAsManyDotsAsCanBeSaved) {
  struct Case {
    sheet::Paper paper;
    double wanted;
  };
  for (const auto& [paper, wanted] : {Case{{84.1, 59.4}, 600}, Case{{42, 29.7}, 1200}, Case{{300, 300}, 300}}) {
    // Paper is measured in centimetres, so dots per inch are divided by 2.54.
    const double dots = DotsPerInchFor(paper, wanted) / 2.54;
    const double pixels = std::ceil(paper.width * dots) * std::ceil(paper.height * dots);
    EXPECT_LE(pixels, c_mostImagePixels) << paper.width;
    EXPECT_GT(pixels, 0.99 * c_mostImagePixels) << paper.width;
  }
  // What fits within the limit is returned unchanged.
  EXPECT_EQ(DotsPerInchFor({84.1, 59.4}, 300), 300);
}

}  // namespace
