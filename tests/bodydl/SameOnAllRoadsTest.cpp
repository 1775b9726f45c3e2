// What is merged shows what the single items show, and what is loaded what a new body shows.

#include "app/model/UserSettings.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/tspline/TGxTSBodyDisplayList.h"
#include "framework/core/Children.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxToleranceList.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Colors.h"
#include "tests/support/PartFixture.h"
#include "tests/support/Settings.h"

#include <algorithm>
#include <array>
#include <set>

namespace {

// A triangle or a piece of a line, with its look.
struct Shape {
  std::vector<std::array<float, 3>> corners;
  std::array<float, 4> color;
  float lineWidth;
  // The multiset sorts by this order, and it compares exactly: two shapes whose coordinates differ
  // in the last bit count as different.
  auto operator<=>(const Shape&) const = default;
};
using Shapes = std::multiset<Shape>;

// Cuts a primitive into single triangles or pieces of line. A strip moves on by one point, so four
// points give 0-1, 1-2 and 2-3; all other kinds of line move on by two and give 0-1 and 2-3.
// Without indices the points count in their own order.
void Add(Shapes& shapes, const GRxPrimitive& primitive) {
  const bool isFilled = primitive.kind == GRxPrimitive::Triangles;
  const std::size_t corners = isFilled ? 3 : 2, step = primitive.kind == GRxPrimitive::LineStrip ? 1 : corners;
  const std::size_t count = primitive.indices.empty() ? primitive.points.size() : primitive.indices.size();
  const GRxColor color = primitive.state->material.GetColor();
  // Adding on the left keeps the unsigned arithmetic from wrapping: with fewer points than one
  // shape needs, nothing is added.
  for (std::size_t first = 0; first + corners <= count; first += step) {
    Shape shape{{},
                {color.red, color.green, color.blue, primitive.state->material.GetTransparency()},
                primitive.state->lineStyle.width};
    for (std::size_t i = first; i < first + corners; ++i) {
      const auto& [x, y, z] = primitive.points[primitive.indices.empty() ? i : primitive.indices[i]];
      shape.corners.push_back({x, y, z});
    }
    // Sorting makes a triangle that starts at another corner, or a line drawn backwards, the same
    // shape. It also means that a triangle turned over goes unnoticed here.
    std::ranges::sort(shape.corners);
    shapes.insert(shape);
  }
}

// What a filled level draws, first merged and then entity by entity.
std::pair<Shapes, Shapes> MergedAndSingle(BodyDLEngine& engine, std::int32_t level, ShownBody& in) {
  const auto draw = [&] {
    in.target.calls.clear();
    DrawBody(engine, level, BodyDrawMask::Faces | BodyDrawMask::Edges, &in.view, in.view.GetPrimAttrCtx(), nullptr);
    Shapes shapes;
    for (const GRxCall& call : in.target.calls)
      for (const GRxPrimitive& primitive : call.primitives) Add(shapes, primitive);
    return shapes;
  };
  // Without merged lists at the start, both draws would go entity by entity and agree without
  // proving anything.
  EXPECT_TRUE(engine.Levels().IsCoalesced(level));
  Shapes merged = draw();
  // Drops the merged lists, so the next draw has to fall back to the single entities. The merged
  // picture must therefore be taken first.
  engine.InvalidateCoalesced();
  return {std::move(merged), draw()};
}

class SameOnAllRoads : public SettingsTest {};

}  // namespace

TEST_F(SameOnAllRoads, MergedFacesAndEdgesKeepTheirLooks) {
  using Colors = std::vector<std::pair<GRxColor, std::int32_t>>;  // with priorities; the body's own has 2
  // The names say which colour should win; what is asserted is that both roads settle it alike.
  // Blue with priority 2 lies under all cases, so red with 1 is meant to lose and red with 3 to
  // win.
  const struct {
    const char* what;
    Colors first, second;
  } cases[] = {
      {"plain", {}, {}},
      {"two colours", {{c_red, 3}}, {{c_green, 3}}},
      {"the last one shows", {{c_red, 3}}, {{c_red, 3}, {c_green, 3}}},
      {"the stronger one shows", {{c_green, 3}}, {{c_red, 4}, {c_green, 3}}},
      {"one gives way to the body", {{c_red, 1}}, {{c_red, 3}}},
  };
  for (const auto& c : cases)
    for (const std::string road : {"copied", "unsized", "by reference"}) {
      SCOPED_TRACE(std::string(c.what) + ", " + road);
      // A static switch that outlives the body, hence set anew in every round and before the plate
      // is made.
      TGxDebugPreferences::s_okToCoalesce = road != "unsized";
      ShownBody plate([](const auto& partition) {
        const MIxBODY body = mix::make_box(partition, {3, 2, 1});
        mix::set_hole(body, 0.5);
        return body;
      });
      plate.list.SetFaceColor(c_blue, 2);
      plate.list.SetEdgeColor(c_blue, 2);
      const auto paint = [&](const auto& entities) {
        // The first two faces and the first two edges get colours of their own; the others keep
        // the body's blue, so one merged list has to hold several looks.
        for (std::size_t i = 0; i < 2; ++i)
          for (const auto& [color, priority] : i ? c.second : c.first)
            plate.list.GetAttributes(entities[i], true)->Push(new TGxColorMaterialPrimAttr(color, priority));
      };
      paint(mix::get_all_faces(plate.body));
      paint(mix::get_all_edges(plate.body));
      const std::int32_t level = plate.Prepare(0.0005);  // so fine that some faces are too large to be copied
      plate.builder.SetAspect(BodyDLEngine::CoalescedItemsAspect, true);
      plate.builder.BuildCoalescedDLs(level, road == "by reference");

      const auto [merged, single] = MergedAndSingle(plate.builder, level, plate);
      // Two empty sets would be equal as well.
      EXPECT_GT(single.size(), 100u);
      EXPECT_TRUE(merged == single);
    }
}

TEST_F(SameOnAllRoads, OneCreasedBorderEdgeColoursNoOther) {
  ShownBody in;
  const std::vector<OlGePoint3d> points{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 1, 0}, {1, 1, 0}, {2, 1, 0}};
  // Two quads that share the edge from point 1 to point 4, which makes seven edges with six of
  // them on the border.
  const TSxBODY sheet(mix::make_quads(in.part.Partition(), points, std::vector<std::uint32_t>{0, 1, 4, 3, 1, 2, 5, 4}));
  const std::vector<TSxEDGE> edges = sheet.get_all_edges();
  const TSxEDGE border = *std::ranges::find_if(edges, [](const TSxEDGE& edge) { return edge.is_on_border(); });
  mix::set_edge_flags(border, TSxEDGE::Creased);

  TGxTSBodyDisplayList list;
  for (const TSxEDGE& edge : edges) list.AddEdge(edge, nullptr, 0, false);
  TGxTSBodyDLBuilder& builder = *list.GetBuilder();
  const std::int32_t level = builder.AddLevel({});
  builder.PopulateLevelOfDetail(level);

  const auto [merged, single] = MergedAndSingle(builder, level, in);
  EXPECT_TRUE(merged == single);
  const GRxColor crease = CurrentScheme().GetTSplineCreaseColor();
  // The fourth number of a shape's colour is its transparency, and all four must match exactly.
  // One edge of seven is creased, so its pieces should stay well below a third, whereas a colour
  // spilling over to all edges would reach the full count.
  const auto creased =
      std::ranges::count(merged, std::array{crease.red, crease.green, crease.blue, 0.15f}, &Shape::color);
  EXPECT_GT(creased, 0);
  EXPECT_LT(creased, std::ssize(merged) / 3);
}

// --- Loaded ----------------------------------------------------------------------------------------------------------

namespace {

// A ring in a document of its own, new or loaded.
struct Ring {
  // Stands before the part, which is built from it.
  Document document;
  Part part{document};

  explicit Ring(const UserSettings& settings) {
    settings.ApplyTo(document);
    part.Add(mix::make_torus(document.Partition(), 2, 1));
  }
  explicit Ring(const RSeBytes& stored) : document(stored) {}

  PMxBodyNode& Node() const { return *FindChild<PMxBodyNode>(part.Node()).GetTarget(); }

  // In a view that asks for this fraction of the diagonal.
  Shapes Shown(double tolerance) {
    RecordedView view(document);
    // The ring is 6 by 6 by 2, with a diagonal of about 8.7, so a fraction of 0.001 asks for a
    // tolerance of about 0.017.
    view.context.SetModelTolerance(2 * tolerance * view.walk.Bounds().Diagonal());
    Shapes shapes;
    for (const GRxPrimitive& primitive : view.Frame(GRxPrimitive::Triangles)) Add(shapes, primitive);
    return shapes;
  }
};

// How far the middles of the triangles lie from the ring's surface.
double Deviation(const Shapes& triangles) {
  double most = 0;
  for (const Shape& triangle : triangles) {
    OlGePoint3d middle;
    for (const auto& [x, y, z] : triangle.corners) middle = middle + OlGeVector3d(x, y, z) / 3;
    // The tube's centre runs at radius 2 and height 1, and the tube's radius is 1. For (3, 0, 1)
    // this gives 3 - 2 = 1 outwards and 0 upwards, so a distance of 1 and a deviation of 0.
    most = std::max(most, std::abs(std::hypot(std::hypot(middle.x, middle.y) - 2, middle.z - 1) - 1));
  }
  return most;
}

}  // namespace

TEST_F(SameOnAllRoads, ALoadedBodyIsAsFineAsANewOneFromNearAndFar) {
  const UserSettings settings;
  Ring loaded(Ring(settings).part.Save());
  TGxToleranceList standard;
  standard.SetStandard();
  // The largest number there is, so that the first step passes; from then on each coarser step
  // must have less than half the triangles of the one before.
  std::size_t nearer = ~std::size_t{0};
  for (std::int32_t i = 0; i < standard.Size(); ++i) {
    SCOPED_TRACE(standard[i]);
    const Shapes shown = loaded.Shown(1.2 * standard[i]);
    EXPECT_TRUE(shown == Ring(settings).Shown(1.2 * standard[i]));
    EXPECT_LT(shown.size(), nearer / 2);
    nearer = shown.size();
  }
  EXPECT_GT(nearer, 0u);
  EXPECT_LT(nearer, 300u);
  EXPECT_FALSE(loaded.Node().IsActive());
}

TEST_F(SameOnAllRoads, ALoadedBodyGetsRounderWhenTheUserWantsIt) {
  for (const bool whenMade : {false, true})
    for (const bool whenLoaded : {false, true}) {
      SCOPED_TRACE(testing::Message() << whenMade << whenLoaded);
      UserSettings settings;
      settings.SetRefinesLoadedParts(whenMade);
      const RSeBytes stored = Ring(settings).part.Save();
      settings.SetRefinesLoadedParts(whenLoaded);
      Ring loaded(stored);
      const Shapes whole = loaded.Shown(0.001), close = loaded.Shown(0.00015);
      if (whenMade && whenLoaded) {
        // The closer view asks for a tolerance nearly seven times finer, so a threefold gain
        // leaves room. In the other three combinations the triangles must stay exactly the same.
        EXPECT_LT(Deviation(close), Deviation(whole) / 3);
      } else {
        EXPECT_TRUE(close == whole);
      }
      EXPECT_FALSE(loaded.Node().IsActive());
    }
}

TEST_F(SameOnAllRoads, APickRightAfterAnEditFindsWhatTheNextFrameShows) {
  ShownPart shown;
  // Shows the uncut box first, so that there are older lists which the pick after the edit could
  // wrongly use.
  shown.view.Frame();
  const auto hitsAt = [&](double x, double y) {
    TGxSelectionContextBase pick(&shown.view.context);
    pick.PickPoint({x, y, 10});
    pick.PickDirection({0, 0, -1});
    pick.Aperture(0.01);
    shown.view.walk.Select(&pick);
    return pick.Hits().size();
  };
  EXPECT_EQ(hitsAt(1.5, 1), 1u);
  shown.part.SetHole(shown.box, 0.5);
  // No frame lies between the edit and this pick, so the pick itself has to bring the body up to
  // date.
  EXPECT_EQ(hitsAt(1.5, 1), 0u) << "through the hole";
  EXPECT_EQ(hitsAt(0.4, 0.4), 1u);
  EXPECT_FALSE(shown.view.Frame(GRxPrimitive::Triangles).empty());
  EXPECT_TRUE(shown.view.HasRecorded()) << "the pick has not used up the news";
}
