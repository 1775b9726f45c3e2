#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"

#include <memory>
#include <vector>

class TGxGraphicsContext;
class TGxSceneNode;
class TGxSceneViewObserver;
class TGxSelectionContextBase;

// Shows a tree of nodes in one view: draws it, bounds it and picks in it. Owns neither; draws with the view's draw
// target, which must outlive the walk.
//
// The walk keeps what it knows of every occurrence, and the nodes tell it what changed. Only that is compiled and
// realized anew; a frame in which nothing changed just draws the render lists again.
class TGxSceneWalk {
 public:
  TGxSceneWalk(RSeRef<TGxSceneNode> root, TGxGraphicsContext* view);
  ~TGxSceneWalk();
  TGxSceneWalk(const TGxSceneWalk&) = delete;
  TGxSceneWalk& operator=(const TGxSceneWalk&) = delete;

  // Makes the picture. The caller clears the draw target before and shows or saves it afterwards.
  //
  // With TGxGraphicsContext::FacetingTimerArmed set, tessellation may run out of time: a body then keeps its coarser
  // form until the next frame in which nothing else is to be done.
  void Frame();

  BBox Bounds();  // of all that is visible, in world space

  // Has the nodes near the context's ray, or in its frustum, picked, the nearest first. They leave their hits in the
  // context.
  void Select(TGxSelectionContextBase* context);

  // Called in the order added; not owned.
  void AddObserver(TGxSceneViewObserver* observer);
  void RemoveObserver(TGxSceneViewObserver* observer);

 private:
  class View;
  std::unique_ptr<View> m_view;
};
