#pragma once

#include "host/runtime/IDumpObj.h"
#include "host/runtime/RSeRef.h"

class TGxGraphicsContext;
class TGxSceneNode;

// Takes part in the frames of a view (TGxSceneWalk::AddObserver, which does not own it). Must outlive the walk or be
// removed from it.
class TGxSceneViewObserver : public IDumpObj {
 public:
  explicit TGxSceneViewObserver(RSeRef<TGxSceneNode> root) : m_root(root) {}

  virtual void OnPreRenderScene(TGxGraphicsContext*) {}  // may rebuild the tree
  virtual void OnRenderScene(TGxGraphicsContext*) {}     // when all nodes are drawn
  virtual void OnPostRenderScene(TGxGraphicsContext*) {}
  virtual void OnPrepareBoundingBox(TGxGraphicsContext*) {}  // may rebuild the tree too

  RSeRef<TGxSceneNode> Root() const { return m_root; }
  bool IsActive() const { return m_isActive; }
  void SetActive(bool active) { m_isActive = active; }  // inactive: not called

 private:
  RSeRef<TGxSceneNode> m_root;
  bool m_isActive = true;
};
