#pragma once

#include "host/runtime/RSeRef.h"

class IFxDocument;
class TGxGraphicsContext;
class TGxOccurrenceTree;
class TGxSceneNode;
class TGxSpatialDBBridge;

// Where a document's retained graphics are. Scenes that draw at once have none: both answers are empty, and drawing
// views then realize body by body.
struct TGxRenderDataUtil {
  static TGxSpatialDBBridge* GetSpatialDBBridge(IFxDocument*) { return nullptr; }
  static RSeRef<TGxOccurrenceTree> GetOccurrenceTree(TGxGraphicsContext*, RSeRef<TGxSceneNode>, bool, bool) {
    return {};
  }
};
