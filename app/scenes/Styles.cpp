#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

#include <cmath>
#include <numbers>

namespace {

// Planks: darker and lighter ones side by side, with grain along them and a joint between.
class Wood : public GRxImageFilter {
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
    constexpr std::int32_t c_plank = 16;
    for (std::int32_t y = 0; y < height; ++y)
      for (std::int32_t x = 0; x < width; ++x) {
        const std::int32_t plank = y / c_plank;
        const double grain = std::sin(y * 2.1 + 1.5 * std::sin(x * 0.1 + plank)) * 0.06;
        const bool isJoint = y % c_plank == 0 || x == plank * 37 % width;
        const double light = isJoint ? 0.45 : 0.85 + 0.07 * (plank % 3) + grain;
        const auto part = [&](double full) { return static_cast<std::uint32_t>(full * light); };
        *pixels++ = part(214) | part(160) << 8 | part(104) << 16 | 0xff000000;
      }
  }
};

// Puts wood on all faces of a body.
void Clad(PMxBodyNode& node) {
  auto* image = TGxDataUtil::GetSceneManager()->GetGraphicsFactory()->CreateImage();
  image->SetSize(128, 128);
  Wood wood;
  image->Fill(wood);
  TGxDataUtil::GetSceneManager()->GetTextureStyleManager()->AddStyle(TGxTextureStyleManager::Parts);
  const OlGeMatrix3d twoUnits = OlGeMatrix3d::scaling(0.5);  // that the picture measures on a flat face
  auto* texture = RSe::New<TGxTexturePrimAttr>(&node, -1, TGxTextureStyleManager::Parts, &twoUnits, 1);
  texture->SetTextureID(texture->AddTextureImage(image));

  node.PopulateWhenNeeded();
  node.GetBodyDL()->GetAttributes(BodyGroup::Faces, true)->Push(texture);
  for (const MIxFACE& face : mix::get_all_faces(node.GetModelerBody()))
    node.GetBodyDL()->GetEntityItem({face, MIxDualCurrency::c_anyType})->SetNeedsTexture(true);
}

void DrawSurfaces(Pictures& pictures) {
  const GRxMaterial brass({0.75f, 0.58f, 0.25f, 1}, {0.6f, 0.42f, 0.15f, 1}, {0.08f, 0.05f, 0, 1}, {}, 0);
  const GRxMaterial lamp({0.2f, 0.2f, 0.1f, 1}, {0.2f, 0.2f, 0.1f, 1}, {0.85f, 0.75f, 0.35f, 1}, {}, 0);
  Canvas canvas(4, 1, 300, 260);
  const auto draw = [&](std::int32_t panel, const WString& name, auto fill) {
    Document document;
    Part part(document);
    fill(part, document.Partition());
    CanvasView(canvas, panel, document.SceneRoot()).From({1, -1.6, 1.1}).Draw();
    canvas.Caption(panel, name);
  };
  draw(0, u"colour", [](Part& part, const RSeRef<MIxPartition>& partition) {
    part.Add(mix::make_cone(partition, 1, 0.5, 1.8), {0.8f, 0.22f, 0.18f, 1});
  });
  draw(1, u"material", [&](Part& part, const RSeRef<MIxPartition>& partition) {
    part.Add(mix::make_torus(partition, 0.8, 0.35), brass);
  });
  draw(2, u"glowing", [&](Part& part, const RSeRef<MIxPartition>& partition) {
    part.Add(mix::make_cone(partition, 0.55, 0.4, 0.7));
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
  const auto along =
      OlGeMatrix3d::translation({-0.8, 1, 0.9}) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kYAxis);
  part.Add(mix::make_cone(document.Partition(), 0.35, 0.35, 4.6, along), {0.9f, 0.5f, 0.12f, 1});
  part.Add(mix::make_box(document.Partition(), {3, 2, 1.8}), {0.3f, 0.6f, 0.85f, 0.5f});
  part.Add(mix::make_torus(document.Partition(), 0, 0.6, OlGeMatrix3d::translation({2.2, -0.9, 0})),
           {0.3f, 0.75f, 0.35f, 0.6f});

  Canvas canvas(2, 2, 500, 360);
  const std::pair<const char16_t*, OlGeVector3d> sides[] = {
      {u"front", {0.5, -2, 1}}, {u"right", {2, 0.5, 1}}, {u"back", {-0.5, 2, 1}}, {u"left", {-2, -0.5, 1}}};
  for (std::int32_t i = 0; i < 4; ++i) {
    CanvasView(canvas, i, document.SceneRoot()).From(sides[i].second).Draw();
    canvas.Caption(i, sides[i].first);
  }
  pictures.Save(canvas, u"styles_see_through", "an opaque shaft in two see-through bodies");
}

// A drilled plate, and notes on it: centre lines, bends, and two texts. One belongs to the plate, the other to the
// view.
void DrawLinesAndText(Pictures& pictures) {
  Document document;
  Part part(document);
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {6, 4, 0.4}), {0.8f, 0.84f, 0.88f, 1});
  part.SetHole(plate, 0.8);
  auto* notes = RSe::New<TGxDisplayListNode>(document.Graphics());
  part.Node().AddChild(notes);
  const RSeRef<TGxDisplayList> list = notes->GetDisplayList();

  using Attribute = SmartPtr<TGxPrimitiveAttr>;
  const Attribute dark = RSe::New<TGxColorMaterialPrimAttr>(list, GRxColor(0.1f, 0.13f, 0.2f, 1), 1);
  const Attribute red = RSe::New<TGxColorMaterialPrimAttr>(list, GRxColor(0.75f, 0.1f, 0.1f, 1), 1);
  plate.PopulateWhenNeeded();
  plate.GetBodyDL()
      ->GetAttributes(BodyGroup::Edges, true)
      ->Push(RSe::New<TGxLineStylePrimAttr>(&plate, GRxLineStyle(GRxLineStyle::Solid, 3), 1));
  const auto pattern = [&](std::uint16_t factor, std::uint16_t bits) {
    GRxLineStyle style(GRxLineStyle::Custom, 1);
    style.SetCustomPattern(factor, bits);
    return Attribute(RSe::New<TGxLineStylePrimAttr>(list, style, 1));
  };
  const Attribute dashed = pattern(1, 0x0ff), dashDotted = pattern(2, 0x4ff);

  const auto line = [&](const OlGePoint3d& from, const OlGePoint3d& to, const Attribute& color,
                        const Attribute& style) {
    const auto item = TGxDisplayListBuilder::GenItemLine(list, from, to);
    item->PushAttribute(color);
    if (style) item->PushAttribute(style);
  };
  constexpr double top = 0.41;
  line({3, 1.05, top}, {3, 2.95, top}, red, dashDotted);
  line({2.05, 2, top}, {3.95, 2, top}, red, dashDotted);
  for (const double y : {0.35, 3.65}) line({0.3, y, top}, {5.7, y, top}, dark, dashed);

  TGxTextStyleManager* styles = TGxDataUtil::GetSceneManager()->GetTextStyleManager();
  const auto text = [&](const WString& words, const OlGePoint3d& at, float height, std::vector<Attribute> attributes) {
    const std::int32_t style = styles->GetAvailableId();
    styles->AddStyle(style, {.height = height});
    auto* item = RSe::New<TGxDisplayListText>(list, words, at, OlGeVector3d::kXAxis);
    item->SetTextStyle(style);
    for (const Attribute& attribute : attributes) item->PushAttribute(attribute);
    list->Add(item);
    return item;
  };
  text(u"PLATE 6 x 4", {3, 0.78, top}, 0.3f, {dark})->SetHotSpot(4);  // its centre
  const OlGePoint3d label(4.2, 2.7, 0.6);
  line({3.57, 2.57, top}, label, red, nullptr);
  text(u"hole 1.6", label, 0.3f,
       {red, RSe::New<TGxBillboardPrimAttr>(list, label, 1),
        RSe::New<TGxNonScalablePrimAttr>(list, 14.0, label, 0.3, 1)});

  Canvas canvas(2, 1, 600, 400);
  const std::pair<BBox, const char16_t*> panels[] = {{{{0, 0, 0}, {6, 4, 0.4}}, u"the whole plate"},
                                                     {{{2, 0.8, 0}, {5, 3.2, 0.4}}, u"nearer: one text has grown"}};
  for (std::int32_t i = 0; i < 2; ++i) {
    CanvasView view(canvas, i, document.SceneRoot());
    view.Context().SetModelTolerance(0.001);
    view.From({0.6, -1.2, 1.6}, panels[i].first).Draw();
    canvas.Caption(i, panels[i].second);
  }
  pictures.Save(canvas, u"styles_lines", "line styles, and text at two zooms");
}

}  // namespace

SCENE(styles, "colours, materials, a texture, see-through bodies from four sides, line styles and text") {
  DrawSurfaces(pictures);
  DrawSeeThrough(pictures);
  DrawLinesAndText(pictures);
}
