// What ties the nodes of a sheet to the items that they show.

#include "annotations/emblems/TableNodes.h"
#include "annotations/sheet/DLxSectionViewCutterNode.h"
#include "annotations/sheet/DLxSheetInstanceNode.h"
#include "annotations/sheet/DLxTextStyleManager.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/SketchRegionNodes.h"
#include "annotations/sheet/StructureNodes.h"
#include "app/drafting/TextStyles.h"
#include "app/drawing/ItemFilling.h"
#include "app/drawing/SheetItems.h"
#include "app/model/Announce.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSceneTagMap.h"

namespace {

// Null when the model is of another class. Callers test for that and fall back to the base class's
// answer or a plain default.
template <class Item>
const Item* ItemIn(const RSeRef<RSeIDed>& model) {
  return RSe::Cast<Item>(model.GetTarget());
}

// The view or draft view that a node stands in.
TGxSceneNode* ViewAbove(const TGxSceneNode& node) {
  // Starts at the parent, so a view is not found as its own view. Ends in null when the top of the
  // scene is reached without one.
  TGxGroupNode* above = node.GetParent().GetTarget();
  while (above && !RSe::Cast<DLxViewNode>(above) && !RSe::Cast<DLxDraftViewNode>(above))
    above = above->GetParent().GetTarget();
  return above;
}

// --- Content ---------------------------------------------------------------------------------------------------------

class : DLxAnnotationInstanceNode::Extra {
  void OnInitialize(DLxAnnotationInstanceNode* node, RSeRef<RSeIDed> model) override {
    // A node for which FillIfEmpty() hands back no item keeps the transform it has.
    if (const SheetItem* item = FillIfEmpty(*node, model); item && item->Place()) node->SetTransform(*item->Place());
  }
  bool IsTessaly() const override { return true; }
} s_structure;

class : DUxEmblemNode::Extra {
  void OnInitialize(DUxEmblemNode* node, RSeRef<RSeIDed> model) override { FillIfEmpty(*node, model); }
  bool IsTessaly() const override { return true; }
} s_emblems;

class : DUxTableNode::Extra {
  bool IsTessaly() const override { return true; }
  void OnInitialize(DUxTableNode* node, RSeRef<RSeIDed> model) override {
    // Without an item the attribute below is skipped too, so the text styles are pushed only along
    // with content that was filled in here.
    if (!FillIfEmpty(*node, model)) return;
    // This class does not look for the drawing's fonts by itself.
    node->GetDisplayList()->PushAttribute(RSe::New<TGxTextStyleManagerPrimAttr>(node, &TextStylesOf(*node), 1));
  }
} s_tables;

// The pick has the hits, so one that lives as long as its node need not keep them.
class ForgetfulSelector : public TGxDisplayListSelector {
  void OnHit(TGxDisplayListItem*, const OlGePoint3d&) override {}
};

class : DLxSketchRegionFillNode::Extra {
  // A fill is made with its body, so no list is filled here. The selector set now serves the node
  // from then on, and since it stores nothing, there is nothing to clear between picks.
  void OnInitialize(DLxSketchRegionFillNode* node, RSeRef<RSeIDed>) override {
    node->SetSelector(new ForgetfulSelector);
  }
  bool IsTessaly() const override { return true; }
} s_fills;

// The list's own box has the pattern's transform in it already.
class : DLxSketchRegionHatchNode::Extra {
  bool IsTessaly() const override { return true; }
  BBox BoundingBox(DLxSketchRegionHatchNode* node, TGxSceneContext* context) override {
    // The qualified call goes past the node class's own override, so the pattern's transform is
    // not applied a second time.
    return node->TGxDisplayListNode::BoundingBox(context);
  }
} s_hatches;

// --- Sheets and views ------------------------------------------------------------------------------------------------

class : DLxSheetInstanceNode::Extra {
  bool IsTessaly() const override { return true; }
  void SetUpTextStyleManager(DLxSheetInstanceNode* node, RSeRef<DLxSheetInstance>) override {
    if (DrawingDirectory* drawing = DrawingDirectory::Of(node)) PushAttr<DLxTextStyleMgrAttribute>(*node, drawing);
  }
  double GetSheetWidth(DLxSheetInstanceNode* node) const override {
    const auto* item = ItemIn<sheet::Sheet>(node->Logical());
    // The size is read from the item at each call, so an edit needs no copy brought up to date.
    // Other sheets get the base class's answer.
    return item ? item->Get().width : Extra::GetSheetWidth(node);
  }
  double GetSheetHeight(DLxSheetInstanceNode* node) const override {
    const auto* item = ItemIn<sheet::Sheet>(node->Logical());
    return item ? item->Get().height : Extra::GetSheetHeight(node);
  }
} s_sheets;

class : DLxDraftViewNode::Extra {
  bool IsTessaly() const override { return true; }
  void Select(DLxDraftViewNode* node, TGxSelectionContextBase* context) override {
    node->DLxAnnotationInstanceNode::Select(context);  // by its label
  }
  RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxDraftViewNode* node) override {
    const RSeRef<TGxDisplayList> list = node->GetDisplayList();
    // The border is known by its id alone, so the frame has to be drawn with c_borderId to be
    // found here. Null while the node has no list.
    return list.HasTarget() ? list->FindItem(sheet::ViewFrame::c_borderId) : nullptr;
  }
  double GetViewScale(DLxDraftViewNode* node) override {
    const auto* item = ItemIn<sheet::DraftView>(node->Logical());
    return item ? item->Get().scale : 1;
  }
} s_draftViews;

class : DLxDetailViewCalloutNode::Extra {
  bool IsTessaly() const override { return true; }
  double GetParentScale(const DLxDetailViewCalloutNode& node) const override {
    TGxSceneNode* view = ViewAbove(node);
    // A draft view gives its scale directly, while a model view reports it as the last of five
    // values, of which the others are dropped. Without a view, or when GetViewInfo() fails, the
    // scale is 1.
    if (auto* draft = RSe::Cast<DLxDraftViewNode>(view)) return draft->GetViewScale();
    double others[4] = {}, scale = 1;
    auto* ofModel = dynamic_cast<HiddenLineView*>(view);
    return ofModel && ofModel->GetViewInfo(others[0], others[1], others[2], others[3], scale) ? scale : 1;
  }
} s_callouts;

class : public IFxPlotUtil, public RSeStaticInterface {
 public:
  using RSeStaticInterface::RSeStaticInterface;

  // Goes from the annotation to its scene node and from there up to the view. `view` is written in
  // either case, and is null when the result is false.
  bool GetViewNode(RSeRef<DLxAnnotationInstance> annotation, RSeRef<TGxSceneNode>& view) override {
    const RSeRef<TGxSceneNode> node = TGxSceneTagMap::Get().GetScene(annotation, typeid(DLxAnnotationInstanceNode));
    view = node.HasTarget() ? ViewAbove(*node.GetTarget()) : nullptr;
    return view.HasTarget();
  }
} s_plotting(UTxGuidForIFxPlotUtil);

// --- Cutting lines follow their sketches -----------------------------------------------------------------------------

class SketchObserver : public RSeObjectObserver {
 public:
  // Subscribes to the sketch that the node has at this moment, so InitializeCutter() must have set
  // it before ObserveSketch() makes the observer. The node is handed ownership of the observer,
  // which is why a plain reference back to it is enough.
  explicit SketchObserver(DLxSectionViewCutterNode& node) : m_node(node) {
    ObserveChanges(node.GetSketchInstance(), this);
  }
  bool OnEvent(const RSeEvent* event) override { return m_node.OnObserverEvent(event); }

 private:
  DLxSectionViewCutterNode& m_node;
};

class : DLxSectionViewCutterNode::Extra {
  // Refresh() draws the cutting line again after a change and then tells the item's own observers.
  // The result is false for a cutter that has no SheetItem behind it.
  bool OnEvent(DLxSectionViewCutterNode* node, const RSeEvent*) override {
    SheetItem* item = SheetItem::Of(node->Logical());
    if (item) item->Refresh();
    return item != nullptr;
  }
  bool IsTessaly() const override { return true; }
  void InitializeCutter(DLxSectionViewCutterNode* node, RSeRef<DLxSectionViewCutterInstance> cutter) override {
    if (const auto* item = ItemIn<sheet::Cutter>(cutter)) node->SetSketchInstance(item->Get().sketch);
  }
  void ObserveSketch(DLxSectionViewCutterNode* node) override {
    node->SetSketchObserver(std::make_unique<SketchObserver>(*node));
  }
} s_cutters;

}  // namespace
