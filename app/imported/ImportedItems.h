#pragma once

#include "app/drafting/Figure.h"
#include "app/drawing/SheetItem.h"
#include "app/drawing/StoredValue.h"

#include <vector>

class KWxOrlaEntityNode;

// What has come from other files, and from the model, as finished graphics. They are added and edited as the items of a
// sheet are:
//
//   auto& bolts = AddItem<imported::OrlaEntity>(drawing.SheetNode(), {u"2F", Linework::Of(hexagon, red), places});
namespace imported {

// Lines and texts that bring their own colour and width, whatever the layers say.
struct Linework {
  struct Text {
    WString text = {};
    OlGePoint3d origin = {};
    OlGeVector3d direction = OlGeVector3d::kXAxis;
    double height = 0.35;
    STORES(text, origin, direction, height)
  };
  std::vector<std::vector<OlGePoint3d>> lines = {};
  std::vector<Text> texts = {};
  GRxColor color = {0, 0, 0, 1};
  double width = 0.025;
  STORES(lines, texts, color, width)

  static Linework Of(const Figure& figure, const GRxColor& color, double width = 0.025);  // without its fills
  void Fill(TGxDisplayList& list) const;                                                  // as one nested list
};

// An entity of an Orla file, inserted once for each place. Each insert is picked as a whole and names the handle.
struct Inserts {
  WString handle = {};
  Linework block = {};
  std::vector<OlGeMatrix3d> places = {OlGeMatrix3d()};
  STORES(handle, block, places)
  void Fill(TGxDisplayList& list) const;
};

// Graphics of the model, and how they come onto the paper.
struct Recovered {
  Linework graphics = {};
  OlGeMatrix3d place = {};
  STORES(graphics, place)
  OlGeMatrix3d Place() const { return place; }
  void Fill(TGxDisplayList& list) const { graphics.Fill(list); }
};

// A weld seen from above: a row of arcs along its seam.
struct Caterpillar {
  OlGePoint3d from = {}, to = {};
  double width = 0.5;
  STORES(from, to, width)
  Plot Draw() const;
};

#define IMPORTED_ITEMS(ITEM)                              \
  ITEM(OrlaEntity, RDxNode, Inserts)                      \
  ITEM(Underlay, RDxNode, Recovered)                      \
  ITEM(Sketch3d, DLxRecovered3dSketchInstance, Recovered) \
  ITEM(Weld, DLxAnnoWeldInstance, Caterpillar)            \
  ITEM(Captured, DLxSheetInstance, Linework)

#define DECLARE_ITEM(T, ModelClass, ContentClass)     \
  class T : public ItemOf<ModelClass, ContentClass> { \
    RSE_CLASS(T)                                      \
   public:                                            \
    using ItemOf::ItemOf;                             \
    TGxSceneNode* MakeNode();                         \
  };
IMPORTED_ITEMS(DECLARE_ITEM)
#undef DECLARE_ITEM

// An entity may stand in a model too. In a drawing it belongs directly below the sheet.
void Show(const OrlaEntity& entity, bool visible);

}  // namespace imported
