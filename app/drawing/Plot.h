#pragma once

#include "app/drafting/Leaders.h"
#include "app/drawing/DrawingDirectory.h"

#include <map>

// What something puts on the sheet, layer by layer. A value.
class Plot {
 public:
  Plot() = default;
  Plot(Figure annotation) { On(Layer::Annotation) = std::move(annotation); }

  Figure& On(Layer layer) { return m_figures[layer]; }
  void AddTo(TGxDisplayList& list) const;  // one nested list a layer

 private:
  std::map<Layer, Figure> m_figures;
};

// Appends an empty list whose items lie on that layer of its drawing.
TGxDisplayList& AddLayerList(TGxDisplayList& list, Layer layer);

inline const DraftStyle c_sheetStyle(0.35);
