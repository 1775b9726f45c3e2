#include "app/BodyGraphics.h"
#include "app/Document.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxDataUtil.h"
#include "host/scene/TGxDisplayListBuilder.h"
#include "host/scene/TGxDisplayListNode.h"
#include "host/scene/TGxDisplayListSymbols.h"
#include "host/scene/TGxPrimAttrs.h"
#include "host/scene/TGxSceneManager.h"
#include "host/scene/TGxTextStyleManager.h"
#include "host/scene/TGxTexturePrimAttr.h"
#include "host/scene/TGxTextureStyleManager.h"

#include <cmath>
#include <functional>
#include <numbers>

namespace {

using Attribute = SmartPtr<TGxPrimitiveAttr>;

// A part that consists of one display list.
struct Model : Document {
  RSeRef<TGxDisplayList> list;

  Model() {
    auto* node = RSe::New<TGxDisplayListNode>(Graphics());
    SceneRoot()->AddChild(node);
    list = node->GetDisplayList();
  }
  template <class A, class... X>
  Attribute New(X&&... arguments) {
    return RSe::New<A>(list, std::forward<X>(arguments)..., 1);
  }
};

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

Attribute MakeWood(Model& model) {
  auto* image = TGxDataUtil::GetSceneManager()->GetGraphicsFactory()->CreateImage();
  image->SetSize(128, 128);
  Wood wood;
  image->Fill(wood);
  TGxDataUtil::GetSceneManager()->GetTextureStyleManager()->AddStyle(TGxTextureStyleManager::Parts);
  const OlGeMatrix3d twoUnits = OlGeMatrix3d::scaling(0.5);  // that the picture measures on a flat face
  auto* texture = RSe::New<TGxTexturePrimAttr>(model.list, -1, TGxTextureStyleManager::Parts, &twoUnits, 1);
  texture->SetTextureID(texture->AddTextureImage(image));
  return texture;
}

void DrawSurfaces(Pictures& pictures) {
  const GRxMaterial brass({0.75f, 0.58f, 0.25f, 1}, {0.6f, 0.42f, 0.15f, 1}, {0.08f, 0.05f, 0, 1}, {}, 0);
  const GRxMaterial lamp({0.2f, 0.2f, 0.1f, 1}, {0.2f, 0.2f, 0.1f, 1}, {0.85f, 0.75f, 0.35f, 1}, {}, 0);
  struct Sample {
    const char16_t* name;
    std::function<void(Model&, BodyGraphics&)> fill;
  };
  const Sample samples[] = {
      {u"colour",
       [](Model& model, BodyGraphics& graphics) {
         graphics.Faces({model.New<TGxColorMaterialPrimAttr>(GRxColor(0.8f, 0.22f, 0.18f, 1))});
         graphics.Add(mix::make_cone(model.Partition(), 1, 0.5, 1.8));
       }},
      {u"material",
       [&](Model& model, BodyGraphics& graphics) {
         graphics.Faces({model.New<TGxColorMaterialPrimAttr>(brass)});
         graphics.Add(mix::make_torus(model.Partition(), 0.8, 0.35));
       }},
      {u"glowing",
       [&](Model& model, BodyGraphics& graphics) {
         graphics.Add(mix::make_cone(model.Partition(), 0.55, 0.4, 0.7));
         graphics.Faces({model.New<TGxColorMaterialPrimAttr>(lamp)});
         graphics.Add(mix::make_torus(model.Partition(), 0, 0.7, OlGeMatrix3d::translation({0, 0, 0.6})));
       }},
      {u"texture",
       [](Model& model, BodyGraphics& graphics) {
         graphics.Faces({model.New<TGxColorMaterialPrimAttr>(GRxColor(1, 1, 1, 1)), MakeWood(model)});
         graphics.Add(mix::make_box(model.Partition(), {2.4, 1.6, 1.2}));
       }},
  };
  Sheet sheet(4, 1, 300, 260);
  for (std::int32_t i = 0; i < 4; ++i) {
    Model model;
    BodyGraphics graphics(model.list);
    graphics.Tolerance(0.002);
    samples[i].fill(model, graphics);
    View(sheet, i, model.SceneRoot()).From({1, -1.6, 1.1}).Draw();
    sheet.Caption(i, samples[i].name);
  }
  pictures.Save(sheet, u"styles", "colour, materials and texture");
}

// A shaft through a glass housing, and a glass ball beside it.
void DrawSeeThrough(Pictures& pictures) {
  Model model;
  const auto color = [&](const GRxColor& rgba) { return model.New<TGxColorMaterialPrimAttr>(rgba); };
  const auto along =
      OlGeMatrix3d::translation({-0.8, 1, 0.9}) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kYAxis);
  BodyGraphics graphics(model.list);
  graphics.Tolerance(0.002);
  graphics.Faces({color({0.9f, 0.5f, 0.12f, 1})}).Add(mix::make_cone(model.Partition(), 0.35, 0.35, 4.6, along));
  graphics.Faces({color({0.3f, 0.6f, 0.85f, 0.35f})}).Add(mix::make_box(model.Partition(), {3, 2, 1.8}));
  graphics.Faces({color({0.3f, 0.75f, 0.35f, 0.45f})})
      .Add(mix::make_torus(model.Partition(), 0, 0.6, OlGeMatrix3d::translation({2.2, -0.9, 0})));

  Sheet sheet(2, 2, 500, 360);
  const std::pair<const char16_t*, OlGeVector3d> sides[] = {
      {u"front", {0.5, -2, 1}}, {u"right", {2, 0.5, 1}}, {u"back", {-0.5, 2, 1}}, {u"left", {-2, -0.5, 1}}};
  for (std::int32_t i = 0; i < 4; ++i) {
    View(sheet, i, model.SceneRoot()).From(sides[i].second).Draw();
    sheet.Caption(i, sides[i].first);
  }
  pictures.Save(sheet, u"styles_see_through", "an opaque shaft in two see-through bodies");
}

// A drilled plate with centre lines and bends. One text belongs to the plate, the other to the view.
void DrawLinesAndText(Pictures& pictures) {
  Model model;
  const Attribute dark = model.New<TGxColorMaterialPrimAttr>(GRxColor(0.1f, 0.13f, 0.2f, 1));
  const Attribute red = model.New<TGxColorMaterialPrimAttr>(GRxColor(0.75f, 0.1f, 0.1f, 1));
  const Attribute thick = model.New<TGxLineStylePrimAttr>(GRxLineStyle(GRxLineStyle::Solid, 3));
  const auto pattern = [&](std::uint16_t factor, std::uint16_t bits) {
    GRxLineStyle style(GRxLineStyle::Custom, 1);
    style.SetCustomPattern(factor, bits);
    return model.New<TGxLineStylePrimAttr>(style);
  };
  const Attribute dashed = pattern(1, 0x0ff), dashDotted = pattern(2, 0x4ff);

  const MIxBODY plate = mix::make_box(model.Partition(), {6, 4, 0.4});
  mix::set_hole(plate, 0.8);
  BodyGraphics(model.list)
      .Tolerance(0.001)
      .Faces({model.New<TGxColorMaterialPrimAttr>(GRxColor(0.8f, 0.84f, 0.88f, 1))})
      .Edges({dark, thick})
      .Add(plate);
  const auto line = [&](const OlGePoint3d& from, const OlGePoint3d& to, const Attribute& color,
                        const Attribute& style) {
    const auto item = TGxDisplayListBuilder::GenItemLine(model.list, from, to);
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
    auto* item = RSe::New<TGxDisplayListText>(model.list, words, at, OlGeVector3d::kXAxis);
    item->SetTextStyle(style);
    for (const Attribute& attribute : attributes) item->PushAttribute(attribute);
    model.list->Add(item);
    return item;
  };
  text(u"PLATE 6 x 4", {3, 0.78, top}, 0.3f, {dark})->SetHotSpot(4);  // its centre
  const OlGePoint3d label(4.2, 2.7, 0.6);
  line({3.57, 2.57, top}, label, red, nullptr);
  text(u"hole 1.6", label, 0.3f,
       {red, model.New<TGxBillboardPrimAttr>(label), model.New<TGxNonScalablePrimAttr>(14.0, label, 0.3)});

  Sheet sheet(2, 1, 600, 400);
  View(sheet, 0, model.SceneRoot()).From({0.6, -1.2, 1.6}).Draw();
  View(sheet, 1, model.SceneRoot()).From({0.6, -1.2, 1.6}, BBox({2, 0.8, 0}, {5, 3.2, 0.4})).Draw();
  sheet.Caption(0, u"the whole plate");
  sheet.Caption(1, u"nearer: one text has grown");
  pictures.Save(sheet, u"styles_lines", "line styles, and text at two zooms");
}

}  // namespace

SCENE(styles, "colours, materials, a texture, see-through bodies from four sides, line styles and text") {
  DrawSurfaces(pictures);
  DrawSeeThrough(pictures);
  DrawLinesAndText(pictures);
}
