#pragma once

#include "host/framework/model/DrawingObjects.h"
#include "host/framework/styles/FBxLayerStyle.h"

#include <vector>

class MIxPartition;
class RSeDatabase;

// What kinds of lines a drawing has. Lengths on a sheet are centimetres.
enum class Layer : std::int32_t {
  Outline,       // 0.5 mm: visible edges, frames
  Hidden,        // 0.25 mm, dashed
  Centre,        // 0.25 mm, chain
  Hatching,      // 0.25 mm, as the next two
  Annotation,    // dimensions, symbols, notes
  Form,          // the narrow lines and the texts of border, title block and tables
  Construction,  // never printed
  Count
};

// What all sheets of a drawing share. It is root 2 of the segment "DlDirectorySegment", whose root 1 is the fonts.
class DrawingDirectory : public DLxDrawing {
  RSE_CLASS(DrawingDirectory)
 public:
  DrawingDirectory();
  explicit DrawingDirectory(const RSeStream* stream) : DLxDrawing(stream) {}

  static DrawingDirectory& MakeIn(RSeDatabase& document);  // with its segment
  static DrawingDirectory* Of(const RSeVMeta* object);     // of that object's document; null outside a drawing
  static void OfferFonts(RSeDatabase& document);           // as its IFxStandardUtil; makes nothing

  // Whoever changes one invalidates the sheets. Empty for an unknown layer.
  RSeRef<FBxLayerStyle> Style(Layer layer) const;
  RSeRef<MIxPartition> Partition() const { return m_partition; }  // for the bodies of filled regions

 private:
  std::vector<RSeRef<FBxLayerStyle>> m_layers;
  RSeRef<MIxPartition> m_partition;
};
