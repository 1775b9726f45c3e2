#pragma once

#include "host/runtime/RSeRef.h"

#include <functional>

class IFxDocument;
class TGxGraphicsContext;
class TGxOccurrenceTree;
class TGxSceneNode;
class TGxSpatialDBBridge;

// Where a document's retained graphics are. Scenes that draw at once have none, and both answers are empty.
struct TGxRenderDataUtil {
  static TGxSpatialDBBridge* GetSpatialDBBridge(IFxDocument* document);
  static RSeRef<TGxOccurrenceTree> GetOccurrenceTree(TGxGraphicsContext*, RSeRef<TGxSceneNode> root, bool, bool);

  static std::function<TGxSpatialDBBridge*(IFxDocument&)> s_bridgeOf;  // set by whoever keeps bridges
};
