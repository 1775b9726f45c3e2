#include "app/Decal.h"

#include "app/Document.h"
#include "app/Part.h"
#include "app/Scenes.h"
#include "app/Sheet.h"
#include "framework/NodeAttributes.h"
#include "framework/TGxPersistentImage.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"

#include <cmath>
#include <numbers>

namespace {

// A round sign of four quarters on a yellow label with a black border.
class Label : public GRxImageFilter {
  void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
    constexpr std::uint32_t black = 0xFF202020, white = 0xFFFFFFFF, yellow = 0xFF20C8FF;
    for (std::int32_t row = 0; row < height; ++row)
      for (std::int32_t column = 0; column < width; ++column) {
        const double x = 2 * (column + 0.5) / width - 1, y = 2 * (row + 0.5) / height - 1;
        const double fromCentre = std::hypot(x, y), fromBorder = 1 - std::max(std::abs(x), std::abs(y));
        const bool isDark = fromCentre < 0.6 ? (x > 0) == (y > 0) : fromCentre < 0.66 || fromBorder < 0.08;
        *pixels++ = isDark ? black : fromCentre < 0.6 ? white : yellow;
      }
  }
};

RSeRef<TGxPersistentImage> DrawLabel(RSeSegment* segment) {
  auto* picture = RSe::New<TGxPersistentImage>(segment);
  GRxImage* image = picture->GetNewBlankImage();
  image->SetSize(256, 256);
  Label label;
  image->Fill(label);
  picture->SetValid(true);
  return picture;
}

// A square label around a point, facing along the cross product of its two directions.
OlGeMatrix3d Placed(const OlGePoint3d& centre, OlGeVector3d right, OlGeVector3d up, double size) {
  right = right.normalize() * size, up = up.normalize() * size;
  OlGeMatrix3d placement;
  return placement.setCoordSystem(centre - right / 2 - up / 2, right, up, right.crossProduct(up) / size);
}

}  // namespace

SCENE(decal, "pictures on faces: flat, wrapped around them, and projected") {
  Document document;
  Part part(document);
  const RSeRef<TGxPersistentImage> label = DrawLabel(document.Graphics());
  const auto add = [&](const MIxBODY& body, std::size_t face, const OlGeMatrix3d& placement, bool isWrapped) {
    PushAttr<Decal>(part.Add(body), mix::get_all_faces(body)[face], label, placement, isWrapped);
  };
  const OlGeVector3d x = OlGeVector3d::kXAxis, z = OlGeVector3d::kZAxis;
  const RSeRef<MIxPartition> partition = document.Partition();
  const auto at = [](double along) { return OlGeMatrix3d::translation({along, 0, 0}); };
  add(mix::make_box(partition, {4, 4, 4}, OlGeMatrix3d::translation({-2, -2, 0})), 2,
      Placed({0, -2, 2}, x + z, z - x, 2), false);
  add(mix::make_cone(partition, 2, 2, 4, at(5)), 0, Placed({5, -2, 2}, x, z, 3), true);
  add(mix::make_cone(partition, 2, 2, 4, at(10)), 0, Placed({10, -2, 2}, x, z, 3), false);
  add(mix::make_cone(partition, 2.4, 1, 4, at(15)), 0, Placed({15, -1.7, 2}, x, OlGeVector3d(0, 0.35, 1), 2.4), true);
  add(mix::make_torus(partition, 0, 2, at(20)), 0, Placed({20, -2, 2}, x, z, 2), false);

  Sheet sheet(1, 3, 1200, 300);
  const auto draw = [&](std::int32_t panel, Document& shown, const OlGeVector3d& from, const WString& caption) {
    View(sheet, panel, shown.SceneRoot()).From(from).Draw();
    sheet.Caption(panel, caption);
  };
  draw(0, document, {0, -1, 0.15}, u"on a box; wrapped around a cylinder, projected onto one; on a cone; on a sphere");
  draw(1, document, {0.9, -1, 0.4}, u"from the side");
  Document loaded(part.Save());
  draw(2, loaded, {-0.9, -1, 0.4}, u"saved and loaded");
  pictures.Save(sheet, u"decal", "5 labels");
}
