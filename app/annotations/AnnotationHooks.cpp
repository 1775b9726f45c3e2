/*
 * Fills and draws annotation nodes through hook objects of static lifetime, derived from the
 * nodes' Extra classes. When a node needs its list, Populate measures the body, lays the figure
 * out from that measurement, plots it and leaves the measurement with the node's BodyObserver.
 * When the body changes, the observer measures again and invalidates the node only if the result
 * differs, which leads back to Populate. Annotations of kind Position also own marks and a tinted
 * face, which are filled in Populate but drawn in Render. Annotations of other applications have
 * no content here and are passed over.
 */
#include "annotations/spatial/AnnotationNodes.h"
#include "annotations/spatial/KWxWeldSymbolNode.h"
#include "app/annotations/Annotation.h"
#include "app/drafting/Leaders.h"
#include "app/drafting/TextStyles.h"
#include "app/model/Announce.h"
#include "app/model/StaleAnnotations.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxScreenSpacePrimAttr.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <optional>
#include <tuple>

namespace {

constexpr GRxColor c_ink{0.05f, 0.1f, 0.35f, 1}, c_tint{1, 0.55f, 0.1f, 0.4f};

// Has a node laid out anew when a change of the body touches what it says. Belongs to the node.
class BodyObserver : public RSeOneObjectObserver {
 public:
  BodyObserver(KWx3DAnnotationNode& node, RDxBody& body)
      : RSeOneObjectObserver(&body, c_afterChanges, RSeNotifier::AtOnce, 0, nullptr), m_node(node) {}

  // Null when the node has no observer or one of another class, so callers that use the result
  // have to test it.
  static BodyObserver* Of(const KWx3DAnnotationNode& node) { return dynamic_cast<BodyObserver*>(node.GetObserver()); }

  bool OnEvent(const RSeEvent*) override {
    const Annotation* annotation = ContentOf(m_node.Get3DAnnotation());
    // An empty optional differs from every measurement, so a node whose list was loaded is rebuilt
    // at the first event. A list that is already invalid needs nothing, because Populate measures
    // anew when it fills it.
    if (annotation && m_node.IsDisplayListValid() && shown != Measure(*annotation))
      m_node.Invalidate(false, TGxSceneNode::Rebuild);
    return true;
  }

  std::optional<Measurement> shown;  // unknown of a list that was loaded

 private:
  KWx3DAnnotationNode& m_node;
};

const class : KWx3DAnnotationNode::Extra {
  void OnInitialize(KWx3DAnnotationNode& node, RSeRef<RSeIDed>) const override {
    const Annotation* annotation = ContentOf(node.Get3DAnnotation());
    // A node that already has an observer keeps it, so initializing twice neither replaces nor
    // leaks one. Annotations without a body, such as WindowText and Composite, get none.
    if (!annotation || node.GetObserver()) return;
    if (RDxBody* body = annotation->body.GetTarget()) node.SetObserver(new BodyObserver(node, *body));
  }
  void OnTerminate(KWx3DAnnotationNode& node) const override {
    BodyObserver* observer = BodyObserver::Of(node);
    // The node is told while the observer still exists; only then is it deleted, which ends the
    // ownership begun in OnInitialize.
    node.OnRemoveObs(observer);
    delete observer;
  }
} s_life{};

// --- Filling ---------------------------------------------------------------------------------------------------------

void PutTextStylesOn(TGxDisplayList& list) {
  // Pushed only when the list has no manager yet, so repeated calls do not pile them up.
  if (!list.FindAttribute(TGxPrimitiveAttrType::TextStyleManager))
    list.PushAttribute(RSe::New<TGxTextStyleManagerPrimAttr>(&list, &TextStylesOf(list), 0));
}

// Lettering lies in the xy plane of its list, so each figure gets a list that stands in the annotation's plane.
void Plot(const Figure& figure, const Annotation& annotation, TGxDisplayList& into) {
  // LayOut gives an empty figure when faces are lost, and then no child list is added at all.
  if (figure.IsEmpty()) return;
  auto* list = RSe::New<TGxDisplayList>(&into);
  list->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(list, c_ink, 0));
  // Without culling the figure can also be seen from behind its plane.
  list->PushAttribute(RSe::New<TGxFaceCullingPrimAttr>(list, GRxCulling::Off, 0));
  list->PushAttribute(RSe::New<TGxDepthPriorityPrimAttr>(list, 2, 0));
  if (annotation.kind == Annotation::WindowText) {
    // Here the place is the anchor in the window, so {0.02, 0.95} means 2% and 95% of its extents,
    // and the plane is not used. The narrow depth range keeps the text in a slice of its own from
    // 0 to 0.01.
    list->PushAttribute(RSe::New<TGxScreenSpacePrimAttr>(list, annotation.place.x, annotation.place.y, 0));
    list->PushAttribute(RSe::New<TGxDepthRangePrimAttr>(list, 0.0, 0.01, 0));
  } else {
    list->SetTransform(annotation.plane);
  }
  figure.AddTo(*list, TextStylesOf(into));
  into.Add(list);
}

// What a position is held by: the hole, tinted, and its centre.
void MarkToleranced(KWx3DAnnotationNode& node, const Annotation& annotation, const Measurement& measured) {
  // Both lists are emptied before the touches are looked at, so a position that has lost its hole
  // does not keep the old mark and tint. With touches present, Faces() must give at least one
  // face, since at(0) throws otherwise.
  TGxDisplayList* marks = node.GetAttachedDisplaylist().GetTarget();
  TGxBodyDLNode* anchor = node.GetAnchorNode().GetTarget();
  if (!marks || !anchor) return;
  TGxBodyDisplayList& faces = *anchor->GetBodyDL();
  marks->RemoveAll(true);
  faces.ClearAll();
  if (measured.touches.empty()) return;

  const Measurement::Touch& hole = measured.touches[0];
  // The radius is the distance from the touched point to the centre: a point at (5, 1) and a
  // centre at (3, 1) give 2.
  Plot(CentreMark(hole.centre, hole.point.distanceTo(hole.centre), DraftStyle(0.25)), annotation, *marks);
  faces.AddFace(annotation.Faces().at(0), nullptr, 0, false);
  // Face 0 is the one just added, as ClearAll has removed the others.
  faces.SetFaceMaterial(GRxMaterial(c_tint), 0);
}

void Populate(KWx3DAnnotationNode& node) {
  const Annotation* annotation = ContentOf(node.Get3DAnnotation());
  TGxDisplayList* list = node.GetDisplayList().GetTarget();
  if (!annotation || !list) return;
  const Measurement measured = Measure(*annotation);
  list->RemoveAll(true);
  Plot(LayOut(*annotation, measured), *annotation, *list);
  if (annotation->kind == Annotation::Position) MarkToleranced(node, *annotation, measured);
  // Records the very measurement that the figure was made from, so that the observer compares
  // later ones with what is on display.
  if (BodyObserver* observer = BodyObserver::Of(node)) observer->shown = measured;
}

void DrawOwnedObjects(KWx3DAnnotationNode& node, TGxRenderContext& context) {
  const Annotation* annotation = ContentOf(node.Get3DAnnotation());
  if (!annotation || annotation->kind != Annotation::Position) return;
  TGxGraphicsContext* view = context.GraphicsContext();
  // The anchor and the attached list are not part of the node's display list, so they have to be
  // drawn by hand here.
  if (TGxBodyDLNode* anchor = node.GetAnchorNode().GetTarget()) {
    // A list that was loaded knows its faces by their ids only.
    if (const RDxBody* body = annotation->body.GetTarget())
      anchor->GetBodyDL()->Activate(mix::PartitionOf(body->GetBody()));
    anchor->Render(&context);
  }
  if (TGxDisplayList* marks = node.GetAttachedDisplaylist().GetTarget()) marks->Draw(view, view->GetPrimAttrCtx());
}

template <class Node>
class Filling : Node::Extra {
  void PopulateDL(Node* node) override { Populate(*node); }
  void Render(Node* node, TGxRenderContext* context) override {
    // Owned objects are drawn before the node's usual rendering, which still runs for annotations
    // of every kind.
    DrawOwnedObjects(*node, *context);
    Node::Extra::Render(node, context);
  }
  void SetTextStyleManagerAttribute(Node* node) override {
    TGxDisplayList* list = node->GetDisplayList().GetTarget();
    // The test for content leaves the lists of other applications' annotations untouched.
    if (list && ContentOf(node->Get3DAnnotation())) PutTextStylesOn(*list);
  }
};

template <class... Nodes>
using Fillings = std::tuple<Filling<Nodes>...>;
// One hook object for each node class with a figure. A new kind needs its class here as well as an
// entry in the table of PartAnnotations::Add.
Fillings<KWx3daLinDimNode, KWx3daDiaDimNode, KWx3daRadDimNode, KWx3daAngDimNode, KWx3daDatumIdNode, KWx3daGDTNode,
         KWx3daSurfTxtNode, KWx3daHoleNoteNode, KWx3daThreadNoteNode, KWx3daChamferNoteNode, KWx3daLeaderTextNode,
         KWx3daTextNode, KWxWeldSymbolNode>
    s_fillings;

class : KWx3daCompositeNode::Extra {
  // A composite has no figure of its own; it only sees to the annotations under it.
  void PopulateDL(KWx3daCompositeNode& node) override { PopulateAnnotationsBelow(node); }
} s_composites;

}  // namespace
