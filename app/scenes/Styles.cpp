/*
 * Draws six pictures of how things can look: surfaces, see-through bodies, notes on a plate,
 * lettering, line types and markers. Each function builds what it needs, renders it into a canvas
 * of several panels and saves that, so they don't depend on each other's order. Notes is the
 * shared helper for lines and texts: it hangs a display list under the document's root and fills
 * it. Text styles and textures go through the managers of the scene manager instead, which outlive
 * a single document.
 */
#include "app/model/Document.h"
#include "app/model/Icons.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double c_fine = 0.001;  // a tolerance at which round outlines show no corners

// Planks: darker and lighter ones side by side, with grain along them and a joint between.
class Wood : public GRxImageFilter {
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
    constexpr std::int32_t c_plank = 16;
    for (std::int32_t y = 0; y < height; ++y)
      for (std::int32_t x = 0; x < width; ++x) {
        // Rows are grouped by 16, so the 128 rows of the picture in Clad hold eight whole planks;
        // row 20 falls in plank 1.
        const std::int32_t plank = y / c_plank;
        // The inner sine bends the grain along x, and the plank number shifts it so that
        // neighbours don't match. The result stays within 0.06 either way.
        const double grain = std::sin(y * 2.1 + 1.5 * std::sin(x * 0.1 + plank)) * 0.06;
        // Dark are the first row of a plank and one column across it. The column moves by 37 from
        // plank to plank and wraps: 0, 37, 74, 111, then 148 % 128 = 20.
        const bool isJoint = y % c_plank == 0 || x == plank * 37 % width;
        const double light = isJoint ? 0.45 : 0.85 + 0.07 * (plank % 3) + grain;
        // The light is at most 0.85 + 0.14 + 0.06 = 1.05, and 214 * 1.05 is about 224. The parts
        // must stay below 256, or they would spill into the next channel when shifted.
        const auto part = [&](double full) { return static_cast<std::uint32_t>(full * light); };
        *pixels++ = part(214) | part(160) << 8 | part(104) << 16 | 0xff000000;
      }
  }
};

// Puts wood on all faces of a body.
void Clad(PMxBodyNode& node) {
  auto* image = TGxSceneManager::Get()->GetGraphicsFactory()->CreateImage();
  // The size has to be known before Fill, which hands the filter the width and height to work on.
  image->SetSize(128, 128);
  Wood wood;
  image->Fill(wood);
  TGxSceneManager::Get()->GetTextureStyleManager()->AddStyle(TGxTextureStyleManager::Parts);
  const OlGeMatrix3d twoUnits = OlGeMatrix3d::scaling(0.5);  // that the picture measures on a flat face
  auto* texture = RSe::New<TGxTexturePrimAttr>(&node, -1, TGxTextureStyleManager::Parts, &twoUnits, 1);
  // The id that the attribute returns for the image is the one it then has to be told to use.
  texture->SetTextureID(texture->AddTextureImage(image));

  // The body's display list has to be filled before attributes and face items are looked up in it.
  node.PopulateWhenNeeded();
  node.GetBodyDL()->GetAttributes(BodyGroup::Faces, true)->Push(texture);
  // One texture attribute serves the whole group of faces, but the need for a texture is set face
  // by face.
  for (const MIxFACE& face : mix::get_all_faces(node.GetModelerBody()))
    node.GetBodyDL()->GetEntityItem({face, MIxDualCurrency::c_anyType})->SetNeedsTexture(true);
}

void DrawSurfaces(Pictures& pictures) {
  const GRxMaterial brass({0.75f, 0.58f, 0.25f, 1}, {0.6f, 0.42f, 0.15f, 1}, {0.08f, 0.05f, 0, 1},
                          {0.9f, 0.85f, 0.6f, 1}, 60);
  const GRxMaterial lamp({0.2f, 0.2f, 0.1f, 1}, {0.2f, 0.2f, 0.1f, 1}, {0.85f, 0.75f, 0.35f, 1}, {}, 0);
  Canvas canvas(4, 1, 300, 260);
  // Each panel gets a document of its own, and fill puts the bodies into it. It is a template
  // parameter because every caller passes a different lambda.
  const auto draw = [&](std::int32_t panel, const WString& name, auto fill) {
    Document document;
    Part part(document);
    fill(part, document.Partition());
    CanvasView view(canvas, panel, document.SceneRoot());
    // Set before drawing, so that the round bodies are already faceted finely in this view.
    view.Context().SetModelTolerance(c_fine);
    view.From({1, -1.6, 1.1}).Draw();
    canvas.Caption(panel, name);
  };
  draw(0, u"colour", [](Part& part, const RSeRef<MIxPartition>& partition) {
    part.Add(mix::make_cone(partition, 1, 0.5, 1.8), {0.8f, 0.22f, 0.18f, 1});
  });
  draw(1, u"polished brass", [&](Part& part, const RSeRef<MIxPartition>& partition) {
    part.Add(mix::make_torus(partition, 0.8, 0.35), brass);
  });
  draw(2, u"glowing", [&](Part& part, const RSeRef<MIxPartition>& partition) {
    part.Add(mix::make_cone(partition, 0.55, 0.4, 0.7));
    // With a major radius of 0 the torus closes into a ball of radius 0.7.
    part.Add(mix::make_torus(partition, 0, 0.7, OlGeMatrix3d::translation({0, 0, 0.6})), lamp);
  });
  draw(3, u"texture", [](Part& part, const RSeRef<MIxPartition>& partition) {
    Clad(part.Add(mix::make_box(partition, {2.4, 1.6, 1.2}), {1, 1, 1, 1}));
  });
  pictures.Save(canvas, u"styles", "colour, materials and texture");
}

// A shaft through a glass housing, and a glass ball beside it.
void DrawSeeThrough(Pictures& pictures) {
  Document document;
  Part part(document);
  // The rotation applies first and lays the shaft along x, then the translation moves it to the
  // middle of the housing at y = 1, z = 0.9. It runs from -0.8 to -0.8 + 4.6 = 3.8 and sticks out
  // 0.8 at both ends of the box, which is 3 long.
  const auto along =
      OlGeMatrix3d::translation({-0.8, 1, 0.9}) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kYAxis);
  part.Add(mix::make_cone(document.Partition(), 0.35, 0.35, 4.6, along), {0.9f, 0.5f, 0.12f, 1});
  part.Add(mix::make_box(document.Partition(), {3, 2, 1.8}), {0.3f, 0.6f, 0.85f, 0.5f});
  part.Add(mix::make_torus(document.Partition(), 0, 0.6, OlGeMatrix3d::translation({2.2, -0.9, 0})),
           {0.3f, 0.75f, 0.35f, 0.6f});

  Canvas canvas(2, 2, 500, 360);
  // Each direction is the one before it turned by a quarter about z. Blending depends on which
  // body lies in front, and that order changes from side to side.
  const std::pair<const char16_t*, OlGeVector3d> sides[] = {
      {u"front", {0.5, -2, 1}}, {u"right", {2, 0.5, 1}}, {u"back", {-0.5, 2, 1}}, {u"left", {-2, -0.5, 1}}};
  for (std::int32_t i = 0; i < 4; ++i) {
    CanvasView view(canvas, i, document.SceneRoot());
    view.Context().SetModelTolerance(c_fine);
    view.From(sides[i].second).Draw();
    canvas.Caption(i, sides[i].first);
  }
  pictures.Save(canvas, u"styles_see_through", "an opaque shaft in two see-through bodies");
}

// A node of lines and texts in the making.
class Notes {
 public:
  using Attribute = SmartPtr<TGxPrimitiveAttr>;
  static constexpr GRxColor c_dark{0.1f, 0.13f, 0.2f, 1}, c_red{0.75f, 0.1f, 0.1f, 1};

  explicit Notes(Document& document) {
    auto* node = RSe::New<TGxDisplayListNode>(document.Graphics());
    document.SceneRoot()->AddChild(node);
    // The list is kept for the later calls: every item and attribute is created in it.
    m_list = node->GetDisplayList();
  }

  void Line(const std::vector<OlGePoint3d>& points, const GRxLineStyle& style, const GRxColor& color = c_dark) {
    auto* item = RSe::New<TGxDisplayListPolyLine>(m_list);
    item->SetPoints(points);
    item->PushAttribute(Color(color));
    item->PushAttribute(RSe::New<TGxLineStylePrimAttr>(m_list, style, 1));
    m_list->Add(item);
  }

  TGxDisplayListText& Text(const WString& words, const OlGePoint3d& at, const GRxTextStyleTemplate& font,
                           const GRxColor& color = c_dark) {
    // Styles belong to the scene manager and not to this node. A font is added under the free id
    // only if the manager does not have it yet, so repeating a font adds no second style.
    TGxTextStyleManager* styles = TGxSceneManager::Get()->GetTextStyleManager();
    std::int32_t style = styles->GetAvailableId();
    if (!styles->Exists(font, style)) styles->AddStyle(style, font);
    auto* item = RSe::New<TGxDisplayListText>(m_list, words, at, OlGeVector3d::kXAxis);
    item->SetTextStyle(style);
    item->PushAttribute(Color(color));
    m_list->Add(item);
    // The item is in the list already; callers use the reference to set its hot spot or add
    // further attributes.
    return *item;
  }

  // The text turns about the pivot. With its own position as pivot it turns in place, while texts
  // that share one pivot turn together as a block.
  void FaceTheEye(TGxDisplayListText& text, const OlGePoint3d& pivot) {
    text.PushAttribute(RSe::New<TGxBillboardPrimAttr>(m_list, pivot, 1));
  }
  // Ties a height in model units to a number of pixels, about the text's position at the time of
  // the call.
  void KeepSize(TGxDisplayListText& text, double height, double pixels) {
    text.PushAttribute(RSe::New<TGxNonScalablePrimAttr>(m_list, pixels, text.GetPosition(), height, 1));
  }

 private:
  Attribute Color(const GRxColor& color) { return RSe::New<TGxColorMaterialPrimAttr>(m_list, color, 1); }

  RSeRef<TGxDisplayList> m_list;
};

// A drilled plate, and notes on it: centre lines, bends, and two texts. One belongs to the plate, the other to the
// view.
void DrawNotesOnAPlate(Pictures& pictures) {
  Document document;
  Part part(document);
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {6, 4, 0.4}), {0.8f, 0.84f, 0.88f, 1});
  // The hole comes before the display list is filled, so that its edges are there to get the
  // thicker line.
  part.SetHole(plate, 0.8);
  plate.PopulateWhenNeeded();
  plate.GetBodyDL()
      ->GetAttributes(BodyGroup::Edges, true)
      ->Push(RSe::New<TGxLineStylePrimAttr>(&plate, GRxLineStyle(GRxLineStyle::Solid, 2), 1));

  const auto pattern = [](std::uint16_t factor, std::uint16_t bits) {
    GRxLineStyle style(GRxLineStyle::Custom, 1);
    style.SetCustomPattern(factor, bits);
    return style;
  };
  Notes notes(document);
  // The plate is 0.4 thick. Lines lie 0.01 above it, as they would compete with the top face for
  // depth if they were level with it.
  constexpr double top = 0.41;
  // The two lines cross at the hole's centre (3, 2) and reach 0.95 each way, 0.15 beyond its
  // radius of 0.8.
  notes.Line({{3, 1.05, top}, {3, 2.95, top}}, pattern(2, 0x4ff), Notes::c_red);
  notes.Line({{2.05, 2, top}, {3.95, 2, top}}, pattern(2, 0x4ff), Notes::c_red);
  for (const double y : {0.35, 3.65}) notes.Line({{0.3, y, top}, {5.7, y, top}}, pattern(1, 0x0ff));
  notes.Text(u"PLATE 6 \u00d7 4", {3, 0.72, top}, {.height = 0.3f}).SetHotSpot(4);  // its centre

  const OlGePoint3d corner(4.2, 2.7, 0.6);
  // The leader starts on the rim of the hole: 0.57 aside and 0.57 up from the centre is about 0.81
  // away.
  notes.Line({{3.57, 2.57, top}, corner}, {}, Notes::c_red);
  TGxDisplayListText& label = notes.Text(u"\u23001.6", corner, {.height = 0.3f}, Notes::c_red);
  notes.FaceTheEye(label, corner);
  notes.KeepSize(label, 0.3, 14);

  Canvas canvas(2, 1, 600, 400);
  // The second box is half as wide as the first. The text in model units grows with the zoom,
  // while the label stays at 14 pixels.
  const std::pair<BBox, const char16_t*> panels[] = {{{{0, 0, 0}, {6, 4, 0.4}}, u"the whole plate"},
                                                     {{{2, 0.8, 0}, {5, 3.2, 0.4}}, u"nearer: one text has grown"}};
  for (std::int32_t i = 0; i < 2; ++i) {
    CanvasView view(canvas, i, document.SceneRoot());
    view.Context().SetModelTolerance(c_fine);
    view.From({0.6, -1.2, 1.6}, panels[i].first).Draw();
    canvas.Caption(i, panels[i].second);
  }
  pictures.Save(canvas, u"styles_notes", "lines and text on a part, at two zooms");
}

void DrawAlphabet(Pictures& pictures) {
  using Font = GRxTextStyleTemplate;
  const std::pair<const char16_t*, Font> rows[] = {
      {u"ABCDEFGHIJKLMNOPQRSTUVWXYZ", {}},
      {u"abcdefghijklmnopqrstuvwxyz \u00e4\u00df\u00b5", {}},
      {u"0123456789 \u230025 \u00b10.1 30\u00b015\u203220\u2033", {}},
      {u"\u23e4 \u23e5 \u25cb \u232d \u2312 \u2313 \u2220", {}},  // the geometric tolerances
      {u"\u27c2 \u2225 \u2316 \u25ce \u232f \u2197 \u2330", {}},
      {u"\u24c2\u24c1\u24c5\u24ba\u24bb\u24c8\u24c9\u24ca \u233411 \u21a76 \u233590\u00b0", {}},
      {u"Bold M8\u00d71.25", {.weight = Font::c_bold}},
      {u"Italic, underlined", {.style = Font::Italic | Font::Underlined}},
      {u"Narrow lettering for a crowded title block", {.aspect = 0.7f}}};

  Canvas canvas(2, 1, 700, 480);
  // The flag is also the panel number: false draws into panel 0, true into panel 1.
  for (const bool facesTheEye : {false, true}) {
    Document document;
    Part part(document);
    if (!facesTheEye) part.Add(mix::make_box(document.Partition(), {7.6, 5, 0.2}), {0.85f, 0.88f, 0.92f, 1});
    Notes notes(document);
    // The middle of the plate, 0.01 above its top. All rows share this pivot, so they keep their
    // spacing when they turn to the eye.
    const OlGePoint3d pivot(3.8, 2.5, 0.21);
    double y = 4.4;
    for (const auto& [words, font] : rows) {
      TGxDisplayListText& text = notes.Text(words, {0.5, y, pivot.z}, font);
      if (facesTheEye) notes.FaceTheEye(text, pivot);
      // Nine rows fit on the plate, from 4.4 down to 4.4 - 8 * 0.5 = 0.4.
      y -= 0.5;
    }
    CanvasView(canvas, facesTheEye, document.SceneRoot())
        .From({0.35, -0.9, 1.6}, {{0, 0, 0}, {7.6, 5, pivot.z}})
        .Draw();
    canvas.Caption(facesTheEye, facesTheEye ? u"the same view, facing the eye" : u"in the plane of a plate");
  }
  pictures.Save(canvas, u"styles_text", "lettering and the symbols of drawings");
}

// On paper, in centimetres: straight, around a corner and along an arc of many short segments.
void DrawLineTypes(Pictures& pictures) {
  Document document;
  Notes notes(document);
  double y = 8.4;
  for (const auto type : {GRxLineStyle::Continuous, GRxLineStyle::Dashed, GRxLineStyle::Chain}) {
    // Widths are in centimetres like the coordinates, so 0.018 stands for 0.18 mm.
    for (const auto& [width, name] : {std::pair{0.018, u"0.18"}, {0.025, u"0.25"}, {0.05, u"0.5"}}) {
      std::vector<OlGePoint3d> points{{1.2, y, 0}, {5, y, 0}, {5.5, y + 0.5, 0}, {6, y, 0}};
      // 91 points at one degree apart, on a radius of 2. Taking off the root of 2 brings both ends
      // of the arc to the height of the row: at 135 degrees the point is (7.59, y). A segment is
      // only about 0.035 long, so dashes have to run on across the points.
      for (int degrees = 135; degrees >= 45; --degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        points.emplace_back(9 + 2 * std::cos(angle), y + 2 * std::sin(angle) - std::numbers::sqrt2, 0);
      }
      notes.Line(points, GRxLineStyle::Drafting(type, width));
      notes.Text(name, {0, y, 0}, {.height = 0.25f}).SetHotSpot(3);
      y -= 0.8;
    }
    // Sets the next type apart. The rows start at 8.4, 5.6 and 2.8 for the three types, and the
    // last row lies at 1.2.
    y -= 0.4;
  }
  Canvas canvas(2, 1, 600, 560);
  const std::pair<BBox, const char16_t*> panels[] = {
      {{{0, 0.8, 0}, {10.6, 9.2, 0}}, u"0.18, 0.25 and 0.5 mm"},
      {{{3.6, 1, 0}, {8, 5, 0}}, u"nearer: widths and dashes have grown"}};
  for (std::int32_t i = 0; i < 2; ++i) {
    CanvasView(canvas, i, document.SceneRoot()).From({0, 0, 1}, panels[i].first, OlGeVector3d::kYAxis).Draw();
    canvas.Caption(i, panels[i].second);
  }
  pictures.Save(canvas, u"styles_lines", "continuous, dashed and chain lines at three weights and two zooms");
}

void DrawMarkers(Pictures& pictures) {
  GRxMarkerStyle icons;
  std::int32_t resource = 900;
  // Each sign is registered under its resource number before the style refers to it. The images
  // get the indices 0, 1 and 2 in this order, which the table below relies on.
  for (const char16_t* sign : {u"\u27c2", u"\u2225", u"="}) {
    SupplyIcon(resource, sign, {0.2f, 0.4f, 0.7f, 1});
    icons.AddImage(resource++);
  }
  // The number is now 903, for which no icon was supplied. It becomes index 3 and shows what is
  // drawn in that case.
  icons.AddImage(resource);
  // The number means a built-in marker where the style is null, and an index into icons otherwise.
  const struct {
    const char16_t* name;
    GRxMarkerStyle* style;
    std::int32_t number;
  } markers[] = {{u"grip", nullptr, GRxMarker::Dot},
                 {u"work point", nullptr, GRxMarker::Cross},
                 {u"ring", nullptr, GRxMarker::Ring},
                 {u"vertex", nullptr, GRxMarker::Square},
                 {u"square", &icons, 0},
                 {u"parallel", &icons, 1},
                 {u"equal", &icons, 2},
                 {u"no picture", &icons, 3}};

  Canvas canvas(std::size(markers), 1, 100, 130);
  for (std::int32_t panel = 0; const auto& [name, style, number] : markers) {
    CanvasOverlay overlay(canvas, panel++);
    overlay.Write(50, 12, name, 11, true);
    canvas.Target().SetMarkerStyle(style);
    canvas.Target().SetColor({0.85f, 0.45f, 0.05f, 1});
    for (const float scale : {1.0f, 2.0f}) {
      // Pictures are placed by a corner and built-in markers by their centre, so a picture is
      // moved back by half its scaled size to sit on the same spot.
      const double aside = style ? scale * GRxMarkerStyle::c_size / 2 : 0;
      // The two sizes stand one above the other in the middle of the panel, at heights 150 - 45 =
      // 105 and 150 - 90 = 60.
      canvas.Target().DrawMarker2D({50 - aside, 150 - 45 * scale - aside, 0}, number, scale);
    }
  }
  pictures.Save(canvas, u"styles_markers", "built-in markers and the application's pictures, at two scales");
}

}  // namespace

SCENE(styles, "colours, materials, a texture, see-through bodies from four sides, lettering, line types and markers") {
  DrawSurfaces(pictures);
  DrawSeeThrough(pictures);
  DrawNotesOnAPlate(pictures);
  DrawAlphabet(pictures);
  DrawLineTypes(pictures);
  DrawMarkers(pictures);
}
