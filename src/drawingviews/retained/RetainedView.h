#pragma once

#include "framework/core/Export.h"
#include "host/scene/retained/TGxRetainedParameters.h"

#include <optional>

class DLxHLRViewNode;
class ISpatialDBBridgeNode;
class TGxRetainedSceneNode;
class TGxSceneContext;
class TGxSpatialDBBridge;

// A drawing view in a graphics system that keeps scenes between frames: the retained road.
//
// No program here has such a system: the walk (TGxSceneWalk.h) draws all pictures, and hardly anything in this folder
// runs then. An application may bring one, and tests stand in for it. It makes itself known by
// TGxCompiledSceneNode::s_makeRetainedNode, from which each view gets a node that holds its bodies
// (TGxRetainedSceneNode.h), and drives the views from there:
// - It calls RealizeNode as the walk does, but asks for more: whether the retained node may stand for the view from now
//   on, for one body by its index, for a view within another (RetainedRealization.cpp). While it does, the view draws
//   what the retained node lacks (RetainedPainting.cpp).
// - The view tells its retained node of bodies, cameras and changes, and may have it make the picture that the document
//   stores (DLxHLRViewNodeRetained.cpp, RetainedCamera.cpp). It keeps what it has told in a DLxHLRRasterNode3D.
//
// Below are states that last for a while. Each lives on the stack of the code that draws.

// A retained scene is filled also while its view is hidden: with `force` the view counts as visible.
class KWTG_API ForceRetainedRealization {
 public:
  ForceRetainedRealization(DLxHLRViewNode* view, bool force);
  virtual ~ForceRetainedRealization();
  ForceRetainedRealization(const ForceRetainedRealization&) = delete;
  ForceRetainedRealization& operator=(const ForceRetainedRealization&) = delete;

 private:
  DLxHLRViewNode* m_view;  // null: not forced
  bool m_wasVisible;
};

// The retained node draws a preview, of the box when there is one. Any pointer may be null.
class KWTG_API ForceRetainedRealizationForPreview : public ForceRetainedRealization {
 public:
  ForceRetainedRealizationForPreview(DLxHLRViewNode* view, bool force, TGxRetainedSceneNode* retained,
                                     ISpatialDBBridgeNode* place, const BBox* box);
  ~ForceRetainedRealizationForPreview() override;

 private:
  TGxRetainedSceneNode* m_retained;
  std::optional<TGxOverrideCamera> m_before;
};

// For printing, or with `force`, outside of a realization: the retained node has a place in the database, which it is
// given by the bridge or realized for.
class KWTG_API ForceRetainedRenderingForImageCache : public ForceRetainedRealization {
 public:
  ForceRetainedRenderingForImageCache(TGxSceneContext* context, DLxHLRViewNode* view, bool force);
  ~ForceRetainedRenderingForImageCache() override;

 private:
  ISpatialDBBridgeNode* FindPlace(DLxHLRViewNode& view);
  ISpatialDBBridgeNode* RealizeNow(DLxHLRViewNode& view, TGxSceneContext& context);

  TGxRetainedSceneNode* m_retained = nullptr;
};

// What the view's bodies draw meanwhile is its new content in the spatial database. Without a bridge it takes the
// document's, and without that it does nothing. A copy ends the update again.
class KWTG_API DLxHLRViewNodeCompileContext {
 public:
  DLxHLRViewNodeCompileContext(DLxHLRViewNode* view, TGxSpatialDBBridge* bridge);
  ~DLxHLRViewNodeCompileContext();
  DLxHLRViewNodeCompileContext(const DLxHLRViewNodeCompileContext&) = delete;
  DLxHLRViewNodeCompileContext& operator=(const DLxHLRViewNodeCompileContext&) = default;

  bool InitializeSpatialDB();  // whether there is a bridge

 private:
  DLxHLRViewNode* m_view;
  TGxSpatialDBBridge* m_bridge;
};

// The bridge of the occurrence tree of the scene that the view's document shows; may be null.
TGxSpatialDBBridge* BridgeOfScene(DLxHLRViewNode& view);
