#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/runtime/RSeRef.h"

class DLxAnnotationInstance;
class TGxSceneNode;

// How a drawing wants its views shown. A service of the document.
class IFxDrawingOptions : public IFxNamedInterface<UTxGuidForIFxDrawingOptions> {
 public:
  virtual bool QueryDrawingOption() = 0;   // true: precise views keep no retained graphics
  virtual bool QueryLightingOption() = 0;  // its opposite goes to the lighting of shaded views
};

// What those who export a sheet ask about it. A service of the process.
class IFxPlotUtil : public IFxNamedInterface<UTxGuidForIFxPlotUtil> {
 public:
  // The node of the view or draft view that the annotation belongs to; false when it stands in none.
  virtual bool GetViewNode(RSeRef<DLxAnnotationInstance> annotation, RSeRef<TGxSceneNode>& view) = 0;
};
