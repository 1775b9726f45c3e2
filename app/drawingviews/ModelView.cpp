/*
 * Keeps the scene node of a model's view in step with the model and with the view's own settings.
 * Edits go through Become, which either shifts the node or, by way of Update, gives it all its
 * bodies anew. A model is looked up by name at each use and may not be open; the view then keeps
 * what its node has and can just be moved. The node holds a ViewedBody for each body, which leads
 * back through view and index to the model. All living views are listed, so that those of one
 * model can be found.
 */
#include "app/drawingviews/ModelView.h"

#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <iterator>

// Edge styles are written as an empty list, since StyleOf makes them again from the drawing's
// layers when they are needed.
RSE_REGISTER_FIELDS(sheet::ModelView, DLxViewInstance, RSeField(&Self::m_content), RSeField(&Self::m_bodies),
                    RSeField(&Self::m_edgeStyles).StoredAs(&Self::StoredEdgeStyles))

RSE_REGISTER_FIELDS(sheet::ViewedBody, DLxBodySurrogateRef, RSeField(&Self::m_view), RSeField(&Self::m_index))

namespace sheet {

// In the order in which they were made, since in that order they add what is stored. Never ends: views of static
// documents may outlast any other static.
static std::vector<ModelView*>& AllViews() {
  static auto& views = *new std::vector<ModelView*>;
  return views;
}

ModelView::ModelView(Projection content) : ItemOf(std::move(content)) { AllViews().push_back(this); }
ModelView::ModelView(const RSeStream* stream) : ItemOf(stream) { AllViews().push_back(this); }
ModelView::~ModelView() { std::erase(AllViews(), this); }

ModelView* ModelView::ShownBy(const DLxHLRViewNode& node) { return RSe::Cast<ModelView>(node.Logical().GetTarget()); }

DLxHLRViewNode* ModelView::ViewNode() const { return RSe::Cast<DLxHLRViewNode>(Node()); }

ViewedModel* ModelView::ModelToDraw() const {
  ViewedModel* model = OpenModel();
  // Asked for just by views that draw lines; a raster view does without.
  if (model && !m_content.IsRaster()) model->NeedSolids();
  return model;
}

TGxSceneNode* ModelView::MakeNode() {
  // Before the bodies are added, because AddBodies takes the model's list as it finds it.
  if (ViewedModel* model = ModelToDraw()) model->CatchUp();
  auto* node = RSe::New<DLxHLRViewNode>(this, RSeRef<DLxViewInstance>(this));
  node->SetTransform(m_content.Place());
  AddBodies(*node);
  return node;
}

std::vector<ModelView*> ModelView::AllOf(const WString& model) {
  std::vector<ModelView*> views;
  std::ranges::copy_if(AllViews(), std::back_inserter(views),
                       [&](const ModelView* view) { return view->m_content.model == model; });
  return views;
}

void ModelView::CatchUp() {
  // Without the model Update would end in Shift and announce a change although nothing moved.
  if (OpenModel()) Update();
}

void ModelView::Become(Projection changed) {
  // Taken over first, so that the comparison below ignores it: if only the origin differed, both
  // are now equal and a shift is enough. Without the open model the other changes are dropped.
  m_content.origin = changed.origin;
  if (!OpenModel() || changed == m_content) return Shift();
  m_content = std::move(changed);
  Update();
}

// Lines and picture are kept from the origin, so both stay. Invalidate would have the picture made anew.
void ModelView::Shift() {
  DLxHLRViewNode* node = ViewNode();
  if (!node) return;
  node->SetTransform(m_content.Place());
  // The node also caches the origin as its centre, which must follow the move before observers are
  // told.
  Aim(*node);
  node->NotifyChanges(TGxSceneNode::Transform);
  AnnounceChange(this);
}

void ModelView::Update() {
  DLxHLRViewNode* node = ViewNode();
  if (!node) return;
  // Happens also when an edit has just named a model that is not open. The node then keeps its
  // former bodies.
  if (!OpenModel()) return Shift();
  AddBodies(*node);
  Refresh();
}

void ModelView::Redraw() {
  if (DLxHLRViewNode* node = ViewNode()) node->Invalidate(false, TGxSceneNode::Appearance);
}

void ModelView::AddBodies(DLxHLRViewNode& node) {
  const ViewedModel* model = ModelToDraw();
  if (!model) return;
  Aim(node);
  node.SetBrowserViewName(m_content.label);
  node.UnsetViewFlag(DLxHLRViewNode::Raster | DLxHLRViewNode::Shaded);  // for viewers without these hooks
  if (m_content.IsRaster()) node.SetViewFlag(DLxHLRViewNode::Raster);
  if (m_content.IsShaded()) node.SetViewFlag(DLxHLRViewNode::Shaded);

  node.DeleteBodies();
  // Never shrinks. If a model goes from 3 bodies to 2, the third entry stays, finds no body in the
  // model, and serves again when there are 3.
  m_bodies.resize(std::max(m_bodies.size(), model->Bodies().size()));
  for (std::int32_t i = 0; i < std::ssize(model->Bodies()); ++i) {
    // Made once for an index and then used again, while place and kind are passed anew each time.
    if (!m_bodies[i].HasTarget()) m_bodies[i] = RSe::New<ViewedBody>(this, this, i);
    node.AddBody(m_bodies[i], model->Bodies()[i].place, i, m_bodies[i]->Kind(), false, true, false);
  }
  node.ClearPersistentShadedModelBBox();
}

void ModelView::Aim(DLxHLRViewNode& node) const {
  node.SetViewCamera(m_content.Camera());
  node.SetCachedScale(m_content.Scale());
  node.SetCachedCenter({m_content.origin.x, m_content.origin.y});
}

// The drawing's layer, in the units of the model: lines are as wide on paper at every scale.
RSeRef<FBxLayerStyle> ModelView::StyleOf(EEdges edges) {
  // Indexed by EEdges, so the order must match that enumeration.
  constexpr Layer c_layers[] = {Layer::Outline, Layer::Hidden, Layer::Centre};
  const DrawingDirectory* drawing = DrawingDirectory::Of(this);
  const FBxLayerStyle* layer = drawing ? drawing->Style(c_layers[edges]).GetTarget() : nullptr;
  if (!layer) return {};

  // Reference edges have a line style of their own, but take colour and visibility from the centre
  // line layer.
  GRxLineStyle line = edges == ReferenceEdges ? ReferenceLineStyle() : layer->LineStyle();
  if (m_content.IsRaster() && line.definition) {
    // At scale 0.5 a width of 0.05 becomes 0.1 in the model, which is 0.05 again on paper. Dashes
    // are treated alike.
    line.width = static_cast<float>(line.width / m_content.Scale());
    for (double& dash : line.dashes) dash /= m_content.Scale();
  }
  m_edgeStyles.resize(std::size(c_layers));
  RSeRef<FBxLayerStyle>& style = m_edgeStyles[edges];
  // The same style object is refilled at each call, and it is made as unsaved, so it stays out of
  // the document.
  if (!style.HasTarget()) style = RSe::New<FBxLayerStyle>(RSe::Unsaved(this), WString(u"Edges of a view"));
  style->Color(layer->Color());
  style->Visible(layer->Visible());
  style->LineStyle(line);
  return style;
}

const ViewedBody* ViewedBody::Of(const DLxBodyDisplayList& list) {
  return RSe::Cast<ViewedBody>(list.GetBodySurrogateRef().GetTarget());
}

std::int32_t ViewedBody::Kind() const {
  const ViewedModel::Body* body = InModel();
  // Without the model this counts as a model body. A body that was found implies a view, so View
  // needs no test of its own.
  return body && View()->Get().IsReference(*body) ? DLxViewEnums::ReferenceBody : DLxViewEnums::ModelBody;
}

const ViewedModel::Body* ViewedBody::InModel() const {
  const ViewedModel* model = View() ? View()->OpenModel() : nullptr;
  // The index may lie past the end, since views keep entries for bodies that the model no longer
  // has. The result points into the model's own list, so use it at once and do not store it.
  return model && m_index >= 0 && m_index < std::ssize(model->Bodies()) ? &model->Bodies()[m_index] : nullptr;
}

}  // namespace sheet
