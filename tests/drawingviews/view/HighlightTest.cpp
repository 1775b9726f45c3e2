/*
 * Draws the view's highlights, and the covers over the gaps of a broken view, into a recording
 * target, then checks where the primitives land and with which colour, depth state and clipping.
 * The draws under test run inside Balanced, and Drawn gives back the primitives they left. The
 * answers the view asks for, such as its style, edges, border and crop, come from hook, which the
 * tests change between draws.
 */
#include "host/geometry/OlGeCurve3d.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/modeler/bodies/mix.h"
#include "tests/drawingviews/ViewFixture.h"

namespace {

class ViewHighlights : public ViewTest {
 protected:
  TGxPrimAttrCtx* attributes = graphics.GetPrimAttrCtx();
  const GRxColor highlight = drawing.SceneDoc().GetPreSelectionSet()->GetColor();

  // On the sheet, where the device shows it.
  BBox PlaceOfDrawn() const {
    BBox pixels;
    for (const GRxPrimitive& primitive : Drawn())
      for (const GRxPoint3f& point : primitive.points)
        pixels.Extend(primitive.view->ToDevice() * primitive.state->modelingMatrix * OlGePoint3d(point));
    // Ten pixels make one unit of the sheet, and y is turned round at 30: pixel (220, 90) becomes
    // (22, 21).
    return {{pixels.min.x / 10, 30 - pixels.min.y / 10, 0}, {pixels.max.x / 10, 30 - pixels.max.y / 10, 0}};
  }
};

TEST_F(ViewHighlights, OfTheModelLieInPlaceInTheHighlightColour) {
  PMxBodyNode& body = Box();
  DLxBodyDisplayList& list = Add(body, {1, 0, 0});
  DrawBodies();
  // An empty entry stands first among the faces, and another is added at the end of the edges, so
  // the draws have to cope with one in either place.
  std::vector<MIxDualCurrency> faces{{}, {mix::get_all_faces(body.GetBody()->GetBody())[2], 0}}, edges;
  body.GetEdgeList(faces[1], edges);
  edges.emplace_back();
  // Spans the same 4 by 3 as the front of the box, so one expected place serves all cases: x 1
  // lands at 22 on the sheet and x 5 at 30, two units for each one of the model.
  OlGeLineSeg3d diagonal({1, 0, 0}, {5, 0, 3});
  // Ends at pixel 250, in the middle of a highlight that runs from 220 to 300. The points recorded
  // still cover the full width, as clipping is a state and does not cut the geometry.
  const CRect piece(0, 0, 250, 300);

  struct Case {
    const char* name;
    std::function<void()> draw;
    std::int32_t priority = 0;
    bool isClipped = false;
  };
  // The last argument of DrawEdge and DrawCurve decides whether the piece is applied: the edge
  // passes true and expects the clip, the curve passes the same piece with false and expects none.
  // For the edges of a piece the caller sets the clip itself, and DrawEdges has to leave it in
  // force.
  const Case cases[] = {
      {"body", [&] { view.DrawBodies(&graphics, attributes, view.GetFaceList(), {}, false); }},
      {"faces", [&] { view.DrawFaces(&graphics, attributes, &list, &body, faces, {}, false); }},
      {"edges", [&] { view.DrawEdges(&graphics, attributes, &list, &body, edges, {}, false); }},
      {"edges of a piece",
       [&] {
         const GRxPushedState state(&target, GRxState::Clipping);
         target.EnableClipping(true);
         target.SetClipRegion(piece);
         view.DrawEdges(&graphics, attributes, &list, &body, edges, {}, true);
       },
       0, true},
      {"edge",
       [&] {
         for (const MIxDualCurrency& edge : edges)
           view.DrawEdge(&graphics, attributes, &list, &body, edge, {}, piece, true);
       },
       100, true},
      {"curve", [&] { view.DrawCurve(&graphics, attributes, &diagonal, {}, piece, false); }, 100},
  };
  for (const auto style : {DLxViewEnums::eHiddenLine, DLxViewEnums::eHiddenLineRemoved})
    for (const Case& c : cases) {
      SCOPED_TRACE(c.name);
      hook.style = style;
      Balanced(c.draw);
      ASSERT_FALSE(Drawn().empty());
      EXPECT_LT(PlaceOfDrawn().min.distanceTo({22, 15, 0}) + PlaceOfDrawn().max.distanceTo({30, 21, 0}), 1e-6);
      const GRxPrimitive last = Drawn().back();
      EXPECT_EQ(last.state->material.GetColor(), highlight);
      // With hidden lines shown, the highlight is drawn without a depth test and so appears
      // through the body; with them removed it is tested.
      EXPECT_EQ(last.state->depthTest, style != DLxViewEnums::eHiddenLine);
      EXPECT_GE(last.state->depthPriority, c.priority);
      EXPECT_EQ(last.view->isClipping && last.view->clipRegion == piece, c.isClipped);
    }
  EXPECT_FALSE(FindAttr<PMxPartRoleAttr>(body)) << "a look changes nothing about the model";
}

TEST_F(ViewHighlights, OfAnEdgeInAShadedViewTakeOneOfItsLinesOrAll) {
  hook.isShaded = true;
  for (const double length : {1, 2, 3, 4, 5}) hook.edgeItems.push_back(Line(length));
  view.GetDisplayList()->SetTransform(OlGeMatrix3d::translation({0, 7, 0}));
  const auto draw = [&](bool on, std::int32_t index) {
    Balanced([&] { view.DrawEdge(&graphics, nullptr, on, index); });
    return Drawn();
  };
  // Edges count from one. Both 0 and 6 lie outside 1 to 5 and take all five lines, which makes 5 +
  // 5.
  EXPECT_EQ(draw(true, 0).size() + draw(true, 6).size(), 10u);
  hook.crop = {{1.05, 2.05}, {3.05, 4.05}};
  const std::vector<GRxPrimitive> third = draw(true, 3);
  ASSERT_EQ(third.size(), 1u);
  EXPECT_EQ(third[0].points.back().x, 3);
  // The 7 comes from the transform of the view's display list, which the highlight has to follow.
  EXPECT_EQ(third[0].state->modelingMatrix.translation().y, 7);
  EXPECT_TRUE(third[0].state->color == highlight && third[0].state->depthTest && third[0].state->farthest == 0.2);
  // At ten pixels to the unit the crop runs from 10.5 to 30.5 across, widened to 10 and 31.
  // Measured down from 300 it runs from 259.5 to 279.5, taken as 260 and 279.
  EXPECT_EQ(third[0].view->clipRegion, CRect(10, 260, 31, 279));

  const std::vector<GRxPrimitive> undone = draw(false, 3);
  // Undoing gives 1 + 5 primitives: a white one without depth test that covers the highlight, then
  // the five lines again, so that what the white went over is restored.
  ASSERT_EQ(undone.size(), 6u);
  EXPECT_TRUE(undone[0].state->color == c_white && !undone[0].state->depthTest);
  EXPECT_TRUE(undone[5].state->color != c_white && undone[5].state->depthTest);

  hook.isShaded = false;
  EXPECT_TRUE(draw(true, 3).empty()) << "that is the base's to draw, which asks a hook of its own";
}

TEST_F(ViewHighlights, OfTheBorderArePlacedOnceEachTime) {
  hook.border = Line(1);
  for (const bool on : {true, false}) {
    Balanced([&] { view.DrawViewBorder(&graphics, on); });
    ASSERT_EQ(Drawn().size(), 1u);
    // Comparing with the view's own matrix on both rounds shows that the placement is applied once
    // and does not build up from draw to draw.
    EXPECT_EQ(Drawn()[0].state->modelingMatrix, view.Matrix(nullptr));
    EXPECT_EQ(Drawn()[0].state->color == highlight, on);
  }
  view.UseParent(true);
  Balanced([&] { view.DrawViewBorder(&graphics, true); });
  EXPECT_TRUE(Drawn().empty());
}

TEST_F(ViewHighlights, GapsOfABrokenViewAreCoveredFromTheJaggedLineToAStraightEdge) {
  using Quads = std::vector<std::vector<float>>;
  const View::Profile line{{-5, 0, 0}, {-3, 1, 0}, {1, 2, 0}, {3, 1, 0}, {9, 2, 0}, {12, 0, 0}};
  const View::Profile backwards(line.rbegin(), line.rend());
  const View::Profile upright{{0, -3, 0}, {2, 1, 0}, {1, 9, 0}};
  const OlGePoint3d first(0, -1, 0), second(4, 5, 0);
  const auto quads = [&](auto draw) {
    Balanced(draw);
    Quads all;
    for (const GRxPrimitive& fan : Drawn()) {
      all.emplace_back();
      for (const GRxPoint3f& corner : fan.points) all.back().insert(all.back().end(), {corner.x, corner.y});
    }
    // Each quad has its own logical context, which must be closed again.
    EXPECT_EQ(target.Find("UnApplyLogicalContext").size(), all.size());
    return all;
  };
  // The range runs from 0 - 1 to 4 in x, and the straight edge lies at 5 + 2 = 7. Where the range
  // cuts a segment, the quad takes the height of the vertex inside: the segment from (-3, 1) to
  // (1, 2) is cut at -1, and the corner there gets 2, not 1.5.
  EXPECT_EQ(quads([&] { view.DrawZonesIsRemovedEndTreatment(&target, line, first, second, 1, 2); }),
            (Quads{{-1, 7, -1, 2, 1, 2, 1, 7}, {1, 7, 1, 2, 3, 1, 3, 7}, {3, 7, 3, 1, 4, 1, 4, 7}}));
  // Here the cover reaches down to -1 - 2 = -3 and is widened at both ends, from -1 to 5. The
  // profile is given in reverse, yet the quads still come in rising x.
  EXPECT_EQ(quads([&] { view.DrawZonesNoRemovedEndTreatment(&target, backwards, first, second, 1, 2); }),
            (Quads{{-1, -3, -1, 2, 1, 2, 1, -3}, {1, -3, 1, 2, 3, 1, 3, -3}, {3, -3, 3, 1, 5, 1, 5, -3}}));
  // With the flag set, the first quad begins at 0 instead of -1 and its straight edge lies at 6
  // instead of 7.
  EXPECT_EQ(quads([&] { view.DrawZonesIsRemovedEndTreatment(&target, line, first, second, 1, 2, true); })[0],
            (std::vector<float>{0, 6, 0, 2, 1, 2, 1, 6}));
  // For an upright profile x and y change roles: the quads climb from -1 - 1 = -2 to 5, and the
  // straight edge stands at x 4 + 1 = 5.
  EXPECT_EQ(quads([&] { view.DrawZonesIsRemovedEndTreatment(&target, upright, first, second, 1, 1, false); }),
            (Quads{{5, -2, 2, -2, 2, 1, 5, 1}, {5, 1, 2, 1, 2, 5, 5, 5}}));
  // The profile covers x from -5 to 12, so neither range meets it and nothing is drawn.
  for (const double x : {-50, 50})
    EXPECT_TRUE(quads([&] {
                  view.DrawZonesIsRemovedEndTreatment(&target, line, {x, 0, 0}, {x + 1, 0, 0}, 1, 1);
                }).empty());
}

}  // namespace
