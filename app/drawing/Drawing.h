#pragma once

#include "annotations/sheet/DLxSheetInstanceNode.h"
#include "app/drawing/SheetItems.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/runtime/RSeDatabase.h"

// A drawing document with one sheet, whose origin is its lower left corner. The items and their nodes lie in the
// segment "DLSheet1", fonts and layers in "DlDirectorySegment".
//
//   Drawing drawing;
//   drawing.AddForms({.title = u"Flange"});
//   auto& view = drawing.Add<sheet::DraftView>({.origin = {12, 17, 0}});
//   AddItem<sheet::LinDim>(Inside(view), {.from = {-7, 0, 0}, .to = {7, 0, 0}, .place = {0, -8, 0}});
class Drawing {
 public:
  explicit Drawing(const sheet::Paper& paper = {});        // an empty sheet, A3 unless said
  explicit Drawing(std::span<const std::uint8_t> stored);  // throws UTxException for data that cannot be read

  RSeBytes Save();

  template <class Item>
  Item& Add(typename Item::Content content) {
    return AddItem<Item>(SheetNode(), std::move(content));
  }
  void AddForms(sheet::Title title);  // the zoned border, and the title block in its corner

  // Of that class, in the order of the scene.
  template <class Item>
  std::vector<Item*> Items() const {
    std::vector<Item*> items;
    for (TGxSceneNode* node : Nodes())
      if (auto* item = dynamic_cast<Item*>(SheetItem::ShownBy(*node))) items.push_back(item);
    return items;
  }
  std::vector<TGxSceneNode*> Nodes() const;  // the sheet's, and all below it

  void ShowLayer(Layer layer, bool visible);

  const sheet::Paper& Paper() const { return m_sheet->Get(); }
  DLxSheetInstanceNode& SheetNode() const { return *m_sheetNode.GetTarget(); }
  RSeRef<TGxGroupNode> SceneRoot() const { return m_sceneDoc.SceneRoot(); }
  DrawingDirectory& Directory() const { return *DrawingDirectory::Of(&SheetNode()); }
  RSeSegment* Segment() const { return m_database.FindSegment(u"DLSheet1"); }
  RSeDatabase& Database() { return m_database; }
  FWxSceneDoc& SceneDoc() { return m_sceneDoc; }

  // For the views of models. Not stored.
  struct Options : IFxDrawingOptions {
    bool drawingOption = false, lightingOption = false;
    bool QueryDrawingOption() override { return drawingOption; }
    bool QueryLightingOption() override { return lightingOption; }
  } options;

 private:
  void OfferServices();
  void FindSheet();

  RSeDatabase m_database;
  FWxSceneDoc m_sceneDoc{&m_database, IFxDocument::Drawing};
  RSeRef<DLxSheetInstanceNode> m_sheetNode;
  RSeRef<sheet::Sheet> m_sheet;
};
