#pragma once

#include "app/sketch/Sketch.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/view/TGxSVxClientContext.h"

class S3xSketch3dNode;
class SCxSketchNode;
class TGxAttribute;
class TGxGroupNode;

// Shows the sketch below the parent, in the parent's segment. The node follows the sketch, and goes with it.
SCxSketchNode& Show(const Sketch& sketch, TGxGroupNode& parent);
S3xSketch3dNode& Show(const SpaceSketch& sketch, TGxGroupNode& parent);

// While it lives, the occurrence of a sketch or block at the end of the path is being edited: all other planar sketches
// below the root fade, and it is drawn anew in each frame. There is one at a time.
class EditedSketch : private TGxSVxClientContext {
 public:
  EditedSketch(TGxSceneNode& root, const TGxScenePath& path);
  ~EditedSketch() override;
  EditedSketch(const EditedSketch&) = delete;
  EditedSketch& operator=(const EditedSketch&) = delete;

  static const TGxScenePath& Path();  // empty while nothing is edited
  static bool Is(const TGxSceneNode& sketchNode);

 private:
  bool QueryDocument(FWxSceneDoc* document) override;

  RSeRef<TGxSceneNode> m_root;
  TGxScenePath m_path;
  SmartPtr<TGxAttribute> m_fading;
};
