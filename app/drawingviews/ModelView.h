#pragma once

#include "app/drawing/SheetItem.h"
#include "app/drawingviews/Projection.h"
#include "app/drawingviews/ViewedModel.h"
#include "host/framework/model/DrawingObjects.h"

class DLxBodyDisplayList;
class DLxHLRViewNode;

namespace sheet {

class ViewedBody;

// A view of a model on a sheet. ModelViewHooks.cpp answers its node's questions from it.
//
//   ViewedModel model(u"bracket", document);
//   auto& top = drawing.Add<sheet::ModelView>({.model = u"bracket", .origin = {12, 8, 0}, .from = z, .up = y});
//   top.Edit([](sheet::Projection& view) { view.showsHidden = false; });
class ModelView : public ItemOf<DLxViewInstance, Projection> {
  RSE_CLASS(ModelView)
 public:
  explicit ModelView(Projection content);
  explicit ModelView(const RSeStream* stream);
  ModelView(const ModelView&) = delete;
  ~ModelView() override;

  static ModelView* ShownBy(const DLxHLRViewNode& node);  // null for a node of anything else
  TGxSceneNode* MakeNode();
  DLxHLRViewNode* ViewNode() const;
  ViewedModel* OpenModel() const { return ViewedModel::Named(m_content.model); }  // may be null

  // Without the model a view can only be moved.
  template <class Change>
  void Edit(Change change) {
    Projection changed = m_content;
    change(changed);
    Become(std::move(changed));
  }
  static std::vector<ModelView*> AllOf(const WString& model);  // in all drawings
  void Update();                                               // shows the model's bodies as they are now
  void Redraw();                                               // the same where only their looks are new
  void CatchUp() override;

  // For the node: camera, scale and centre, and how it draws the bodies' edges.
  void Aim(DLxHLRViewNode& node) const;
  enum EEdges { VisibleEdges, HiddenEdges, ReferenceEdges };
  RSeRef<FBxLayerStyle> StyleOf(EEdges edges);

 private:
  void Become(Projection changed);
  void Shift();
  ViewedModel* ModelToDraw() const;  // with solids, if this draws lines; may be null
  void AddBodies(DLxHLRViewNode& node);
  std::vector<RSeRef<FBxLayerStyle>> StoredEdgeStyles() const { return {}; }

  std::vector<RSeRef<ViewedBody>> m_bodies;         // by their indices; made when first needed, and kept
  std::vector<RSeRef<FBxLayerStyle>> m_edgeStyles;  // as they were last drawn
};

// What a body's display list keeps of it. A drawing refers to nothing in the model, so that it loads alone.
class ViewedBody : public DLxBodySurrogateRef {
  RSE_CLASS(ViewedBody)
 public:
  ViewedBody(RSeRef<ModelView> view, std::int32_t index) : m_view(view), m_index(index) {}
  explicit ViewedBody(const RSeStream* stream) : DLxBodySurrogateRef(stream) {}

  static const ViewedBody* Of(const DLxBodyDisplayList& list);  // null for a list of anything else
  ModelView* View() const { return m_view.GetTarget(); }
  std::int32_t Kind() const;                 // DLxViewEnums::EBodyKind
  const ViewedModel::Body* InModel() const;  // null without the model, as the next
  TGxSceneNode* Node() const { return InModel() ? InModel()->node.GetTarget() : nullptr; }

 private:
  RSeRef<ModelView> m_view;
  std::int32_t m_index = 0;
};

}  // namespace sheet
