// What ties the nodes of views, and the lists of their bodies, to the model. Nodes of anything but a ModelView get the
// library's own answers.

#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/ViewPicks.h"
#include "app/model/Document.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/services/IFxDrawingViews.h"
#include "host/scene/retained/TGxRenderDataUtil.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "modelnodes/part/PMxBodyNode.h"

using sheet::ModelView;
using sheet::Projection;
using sheet::ViewedBody;

namespace {

using View = DLxHLRViewNode;

// Null means that no ModelView shows the node. The hooks below rely on that to tell their own
// views from foreign ones, so the pointer has to be tested before it is used.
const Projection* ProjectionOf(const View& node) {
  const ModelView* item = ModelView::ShownBy(node);
  return item ? &item->Get() : nullptr;
}

// Foreign nodes get a null reference, and so the three edge style hooks below name no style for
// them.
RSeRef<FBxLayerStyle> StyleOf(const View& node, ModelView::EEdges edges) {
  ModelView* item = ModelView::ShownBy(node);
  return item ? item->StyleOf(edges) : nullptr;
}

// Found by its fixed number in the node's own display list. A node without a list has no border,
// and the answer is null. Both kinds of view node share this lookup.
RSeRef<TGxDisplayListItem> BorderOf(DLxViewNode& node) {
  const RSeRef<TGxDisplayList> list = node.GetDisplayList();
  return list.HasTarget() ? list->FindItem(static_cast<std::uint32_t>(DLxViewEnums::BorderItem)) : nullptr;
}

class : DLxViewNode::Extra {
  void SetSelector(DLxViewNode* node) override {
    // The hook is handed the base class, so the cast comes first: only an HLR view node can be
    // asked for its ModelView. Aim is also what SynchronizeCameraSettings calls, which keeps both
    // ways of setting up a view the same.
    if (auto* view = RSe::Cast<View>(node); view && ModelView::ShownBy(*view)) ModelView::ShownBy(*view)->Aim(*view);
  }
  void Select(DLxViewNode* node, TGxSelectionContextBase* context) override {
    // The test is on the logical object behind the node, not on the node itself. Naming the class
    // in the call bypasses virtual dispatch; a plain Select could lead back into this hook. Where
    // the logical object is no ModelView, nothing is selected.
    if (RSe::Cast<ModelView>(node->Logical().GetTarget())) node->DLxAnnotationInstanceNode::Select(context);
  }
  RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxViewNode* node) override { return BorderOf(*node); }
} s_viewsOnSheets;

// Whether a view is raster or shaded stands in its node's flags, which the library's answers read.
class : View::Extra {
  // True as well for a node without a ModelView. For the others it depends on whether the model is
  // open at this moment, so the answer can change during the life of a view.
  bool HasDeadBodies(View* node) override {
    const ModelView* item = ModelView::ShownBy(*node);
    return !item || !item->OpenModel();
  }
  bool IsPreR12View(View* node) override { return !ProjectionOf(*node); }
  bool IsViewLabelVisible(View* node) override { return ProjectionOf(*node) && !ProjectionOf(*node)->label.empty(); }
  RSeRef<TGxDisplayListItem> GetBorderDisplay(View* node) override { return BorderOf(*node); }
  void Select(View* node, TGxSelectionContextBase* context) override { ViewPick::Pick(*node, *context); }
  std::int32_t GetPreferCachedImageResolution(View* node) override {
    constexpr std::int32_t c_dotsPerInch = 150;
    return ProjectionOf(*node) ? c_dotsPerInch : Extra::GetPreferCachedImageResolution(node);
  }

  // --- Where it is ---------------------------------------------------------------------------------------------------

  void SynchronizeCameraSettings(View* node) override {
    if (const ModelView* item = ModelView::ShownBy(*node)) item->Aim(*node);
  }
  OlGeMatrix3d GetViewPlacementXform(View* node) override {
    return ProjectionOf(*node) ? ProjectionOf(*node)->Place() : OlGeMatrix3d();
  }
  // The right factor acts first: a point is turned to the eye, then scaled. Only x and y shrink,
  // and depth keeps its length, so at a scale of 0.5 the eye's (40, 20, 8) becomes (20, 10, 8).
  // The place on the sheet is not in here; GetViewPlacementXform answers that.
  OlGeMatrix3d GetViewModelXform(View* node, bool scaled) override {
    const Projection* view = ProjectionOf(*node);
    if (!view) return {};
    OlGeMatrix3d toPaper;
    if (scaled) toPaper(0, 0) = toPaper(1, 1) = view->Scale();
    return toPaper * view->ToEye();
  }
  BBox TransformModelBBoxInViewSpace(const View& node, const BBox& box, bool, bool) override {
    const Projection* view = ProjectionOf(node);
    // An empty box has to leave before the margin is added, or nothing at all would get an extent.
    if (!view || box.IsEmpty()) return {};
    const BBox onPaper = view->OnPaper(box);
    // Added after the projection to paper, so it does not grow or shrink with the view's scale.
    // Each side gets it once, which makes width and height larger by twice the margin; depth stays
    // as it is.
    const OlGeVector3d margin(Projection::c_margin, Projection::c_margin, 0);
    return {onPaper.min - margin, onPaper.max + margin};
  }
  // On false the five results are left untouched. The position is the projection's origin, not a
  // corner of the box, while the size comes from the box. An empty box counts as 0 by 0, since the
  // difference of its corners would mean nothing.
  bool GetViewInfo(View* node, double& x, double& y, double& width, double& height, double& scale) override {
    const Projection* view = ProjectionOf(*node);
    if (!view) return false;
    const BBox box = node->GetPersistentShadedModelBBox();
    x = view->origin.x, y = view->origin.y, scale = view->Scale();
    width = box.IsEmpty() ? 0 : box.max.x - box.min.x, height = box.IsEmpty() ? 0 : box.max.y - box.min.y;
    return true;
  }

  // --- Its lines -----------------------------------------------------------------------------------------------------

  EViewStyleEnumValue GetViewStyle(View* node) override {
    const Projection* view = ProjectionOf(*node);
    return !view ? Extra::GetViewStyle(node) : view->showsHidden ? eHiddenLine : eHiddenLineRemoved;
  }
  RSeRef<FBxLayerStyle> GetVisibleEdgeStyle(View* node) override { return StyleOf(*node, ModelView::VisibleEdges); }
  RSeRef<FBxLayerStyle> GetHiddenEdgeStyle(View* node) override { return StyleOf(*node, ModelView::HiddenEdges); }
  RSeRef<FBxLayerStyle> GetReferenceBodyEdgeStyle(View* node) override {
    return StyleOf(*node, ModelView::ReferenceEdges);
  }
  bool IsRefAndNonRefTreatmentSeparate(View* node) override { return ProjectionOf(*node); }
  EViewReferenceDataState GetReferenceDataState(View* node) override {
    return ProjectionOf(*node) ? ReferenceDataInOwnStyle : Extra::GetReferenceDataState(node);
  }
  double GetReferenceDataCullPercent(const View& node) override {
    constexpr double c_wholeSheet = 1000;
    return ProjectionOf(node) ? c_wholeSheet : 0;
  }

  // --- Broken views: the left piece where it is, the right one moved up to it ----------------------------------------

  bool HasZones(const View& node) override { return ProjectionOf(node) && ProjectionOf(node)->IsBroken(); }
  // Draws each piece with its own box and shift, numbered from 0. Two pieces get the zones 0 and
  // 1, the counter ends at 2, and the answer is 1. It is 0 when nothing was drawn: for a foreign
  // node, without a context, for another draw method, or when there are no pieces.
  std::int32_t DrawClipBrokenShadedZones(View* node, TGxRenderContext* context, TGxGraphicsContext*,
                                         TGxPrimAttrCtx* attributes, bool isShaded, bool, RSeRef<DLxBodyDisplayList>,
                                         RSeRef<TGxSceneNode>, const MIxDualCurrency&, OlGeCurve3d*,
                                         RSeRef<TGxOccurrenceTree>, TGxCachedRenderItem*,
                                         View::EDrawMethod method) override {
    const Projection* view = ProjectionOf(*node);
    if (!view || !context || method != View::DrawsWholeView) return 0;
    std::int32_t zone = 0;
    // The same box that GetViewInfo measures, so the pieces are taken from the extent that is
    // reported as the view's size.
    for (const auto& [box, shift] : view->Pieces(node->GetPersistentShadedModelBBox()))
      node->DoRender(context, attributes, isShaded, shift, true, box.min, box.max, true, false, zone++);
    return zone > 0;
  }
} s_views;

class : DLxBodyDisplayList::Extra {
  static const ViewedBody* BodyOf(DLxBodyDisplayList* list) { return ViewedBody::Of(*list); }
  // Null in two cases: the list belongs to no ViewedBody, or that body has no counterpart in the
  // model. Callers need not tell them apart.
  static const ViewedModel::Body* InModel(DLxBodyDisplayList* list) {
    return BodyOf(list) ? BodyOf(list)->InModel() : nullptr;
  }
  static TGxSceneNode* NodeOf(DLxBodyDisplayList* list) { return BodyOf(list) ? BodyOf(list)->Node() : nullptr; }

  // Opaque, whatever its part says. It never ends: views of static documents may outlast any other static.
  static RSeRef<FWxRenderingStyle> LookWithoutShading() {
    static auto* style = new FWxRenderingStyle(WString());
    return style;
  }

  // The record is ignored: whichever one is asked for, the list answers with the one node of its
  // body.
  RSeRef<TGxSceneNode> GetTessellation(DLxBodyDisplayList* list, DLxBodyDisplayList::BodyRecord*) override {
    return NodeOf(list);
  }
  RSeRef<PMxBodyNode> GetPMxBodyNode(DLxBodyDisplayList* list, DLxBodyDisplayList::BodyRecord*) override {
    // The cast gives null when the live target is gone or is some other kind of node.
    return InModel(list) ? RSe::Cast<PMxBodyNode>(InModel(list)->live.GetTarget()) : nullptr;
  }
  RSeRef<View> GetHLRViewNode(DLxBodyDisplayList* list) override {
    return BodyOf(list) && BodyOf(list)->View() ? BodyOf(list)->View()->ViewNode() : nullptr;
  }
  std::int32_t GetBodyKind(DLxBodyDisplayList* list) override {
    return BodyOf(list) ? BodyOf(list)->Kind() : Extra::GetBodyKind(list);
  }

  // The colour that an assembly gives it, else the body's own look, else its part's. Without shading all look alike:
  // glass hides what is behind it, as in a precise view.
  std::int32_t GetAttributeMode(DLxBodyDisplayList* list) override { return BodyOf(list) ? LookOfPart : WithoutLook; }
  // The material goes in and out. For a body in the model it is overwritten, even with an empty
  // colour, and the answer is then false. For others the caller's material stays and decides the
  // answer.
  bool GetShadedMaterial(DLxBodyDisplayList* list, RSeRef<FWxRenderingStyle>& material, std::int32_t&) override {
    if (const ViewedModel::Body* body = InModel(list)) material = body->colorOfOccurrence;
    return material.HasTarget();
  }
  SmartPtr<TGxAttribute> GetDrawAttribute(DLxBodyDisplayList* list, bool& isPartsOwn) override {
    // This has to come before the looks of body and part, or a view without shading would show
    // their colours and transparency. A list without a view node skips it and goes on to those
    // looks.
    if (View* view = list->GetHLRViewNode().GetTarget(); view && !view->IsShaded(nullptr)) {
      isPartsOwn = false;
      return RSe::New<PMxPartDrawAttr>(RSe::TransientSegment(1), LookWithoutShading(), nullptr);
    }
    const SmartPtr<PMxPartDrawAttr> own = NodeOf(list) ? FindAttr<PMxPartDrawAttr>(*NodeOf(list)) : nullptr;
    // Set from the body's lack of a look, not from finding one on the part. With neither, the flag
    // is true and the attribute null.
    isPartsOwn = !own;
    return own ? own : GetPartDrawAttr(list);
  }
  SmartPtr<PMxPartDrawAttr> GetPartDrawAttr(DLxBodyDisplayList* list) override {
    // The part is taken to be the direct parent of the body's node in the scene. Without a node or
    // a parent there is no attribute.
    TGxGroupNode* part = NodeOf(list) ? NodeOf(list)->GetParent().GetTarget() : nullptr;
    return part ? FindAttr<PMxPartDrawAttr>(*part) : nullptr;
  }
} s_bodies;

class : public IFxDrawUtil, public RSeStaticInterface {
 public:
  using RSeStaticInterface::RSeStaticInterface;

  // Null unless the instance is a ModelView whose model is open, so callers must be ready for a
  // view without a document.
  FWxSceneDoc* GetDocument(RSeRef<DLxViewInstance> view) override {
    const auto* item = RSe::Cast<ModelView>(view.GetTarget());
    return item && item->OpenModel() ? &item->OpenModel()->GetDocument().SceneDoc() : nullptr;
  }
} s_models(UTxGuidForIFxDrawUtil);

// Cached bodies are highlighted through the drawing's bridge. Nothing of a sheet is retained, so one serves them all.
// It never ends: views of static documents may outlast any other static.
const struct BridgeOfDrawings {
  BridgeOfDrawings() {
    // Set while statics are initialised, replacing whatever function stood there. The bridge
    // itself is made only at the first call, whatever type of document that call brings; documents
    // other than drawings get null.
    TGxRenderDataUtil::s_bridgeOf = [](IFxDocument& document) {
      static auto* bridge = new TGxSpatialDBBridge;
      return document.GetDocumentType() == IFxDocument::Drawing ? bridge : nullptr;
    };
  }
} s_bridge;

}  // namespace
