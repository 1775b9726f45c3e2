#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"

#include <functional>
#include <memory>

class IFxMeshContext;
class TGxGraphicsContext;
class TGxSceneNode;
class TGxScenePath;
class TGxSceneViewObserver;
class TGxSelectionContextBase;

// Shows a tree of nodes in one view: draws it, bounds it and picks in it. Owns neither; draws with the view's draw
// target, which must outlive the walk.
//
// A frame costs what is in view and what changed, never what exists. What a node can count on:
// - It is compiled and asked for its box once for each occurrence, and again when that changes. Hidden, it is not
//   asked at all, and nothing below it is loaded.
// - It is realized when its box comes into view. Its render list is then replayed until the node or the manner of
//   drawing changes; without IsLODNode, until the camera moves. RendersEveryFrame has Render called instead.
// - With IsLODNode it is asked for its level (EnsureLevel) at tolerances that are new, and draws each level once. With
//   SuitsOtherPlaces it does so for all occurrences of its shape.
// - Without a box it is in every view and met by every pick, unless its first draw drew nothing: then it is left alone.
// - When realizing has pushed a camera state, as a drawing view does, Render is recorded in place of its list.
// - Sections: see TGxSections.h.
class TGxSceneWalk {
 public:
  TGxSceneWalk(RSeRef<TGxSceneNode> root, TGxGraphicsContext* view);  // null: it does nothing
  ~TGxSceneWalk();
  TGxSceneWalk(const TGxSceneWalk&) = delete;
  TGxSceneWalk& operator=(const TGxSceneWalk&) = delete;

  RSeRef<TGxSceneNode> Root() const;

  // Makes the picture. The caller clears the draw target before and shows or saves it afterwards.
  //
  // With TGxGraphicsContext::FacetingTimerArmed set, tessellation may run out of time: a body then keeps its coarser
  // form until the next frame in which nothing else is to be done.
  void Frame();

  BBox Bounds();  // of all nodes that are not hidden, in world space; also of items that are hidden in their lists

  // Has the nodes near the context's ray, or in its frustum, picked, the nearest first. They leave their hits in the
  // context. Caps are not picked: on one, the pick meets what lies behind it.
  void Select(TGxSelectionContextBase* context);

  // This view leaves out the nodes for which the test answers true, with all below them. It is asked before the node
  // is loaded, and again whenever the node above changes.
  using Test = std::function<bool(const TGxScenePath& above, const RSeRef<TGxSceneNode>& node)>;
  void LeaveOut(Test test);

  // Where bodies are cut that have no modeller of their own: the capper context's OverrideMeshContext. Not owned.
  void SetMeshContext(IFxMeshContext* context);

  // Called in the order added; not owned.
  void AddObserver(TGxSceneViewObserver* observer);
  void RemoveObserver(TGxSceneViewObserver* observer);

 private:
  class View;
  std::unique_ptr<View> m_view;
};
